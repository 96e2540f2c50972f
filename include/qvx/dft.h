// The types of the exported transform routines. Names begin with qvx_dft_tq9_; z stands for double
// and c for single complex data, d and s for real ones. Strides and distances count elements, those
// of packed spectra reals.
#pragma once

#include <cstdint>

#include "qvx/complex.h"
#include "qvx/dft_1d_via_2d.h"
#include "qvx/dft_descriptor.h"
#include "qvx/dft_dim_record.h"

namespace qvx::signature::dft {

using i64 = std::int64_t;
using line = dft_line_routine;
using status = std::int32_t;

// Descriptors. The dimensions come fastest first.

// dfti_create_{dc,dr,sc,sr}1d
using create_1d = status(dft_descriptor** handle, i64 length);
// dfti_create_{dc,dr,sc,sr}md
using create_md = status(dft_descriptor** handle, std::int32_t rank, const i64* lengths);
// dfti_create_node
using create_node = status(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                           std::int32_t rank, const i64* lengths);
// commit_descriptor_core_{d,s}_{c2c,r2c}_{1d,md}, free_allocated_buffers
using change_descriptor = status(dft_descriptor*);
// dfti_get_version_string
using get_version_string = status(char* text, std::int32_t length);
// create_descriptor_md
using create_records = status(dft_dim_record** handle, std::int32_t precision, std::int32_t domain,
                              std::int32_t rank, const i64* lengths);
// determine_nioargs
using determine_nioargs = status(const dft_dim_record* first);

// Whole batches on one thread. The work area has max_work_bytes of the descriptor, as everywhere
// below, or is null.

// x{z,c,d,s}{forward,backward}
using batch_in_place = status(dft_descriptor*, void* data, i64 count, void* work);
// x{z,c,d,s}{forward,backward}_out, x{dz,sc}forward, x{zd,cs}backward and these with _out
using batch = status(dft_descriptor*, const void* input, void* output, i64 count, void* work);

// One plane. A descriptor of two dimensions names its routine in driver_2d_*.

// x{z,c}dft2d
using plane_in_place = status(void* data, const i64* stride_1, const i64* stride_2, line* first,
                              line* second, dft_descriptor* root, void* work);
// The same out of place, without a name.
using plane = status(void* input, void* output, const i64* in_1, const i64* in_2, const i64* out_1,
                     const i64* out_2, line* first, line* second, dft_descriptor* root, void* work);
// x{dz,zd,sc,cs}dft2d (packed), x{dzz,zzd,scc,ccs}dft2d (half spectra)
using real_plane = status(const void* input, void* output, const i64* in_1, const i64* in_2,
                          const i64* out_1, const i64* out_2, dft_descriptor* root, void* work);

// The passes that threads share, each for `count` lines or planes.

// {z,c}2_c_dft, {dz,zd,zzd,sc,cs,ccs}2_c_dft
using lines_in_place = void(void* data, const i64* stride, const i64* distance, const i64* count,
                            line*, dft_descriptor* node, status* result, void* work);
// {z,c,dz,zd,sc,cs}2_r_dft
using columns_in_place = void(void* data, const i64* column, const i64* row, const i64* count,
                              line*, dft_descriptor* root, status* result, void* work);
// {z,c}2_c_out_dft, {ddz,ssc}2_c_out_dft
using lines = void(const void* input, void* output, const i64* in_stride, const i64* in_distance,
                   const i64* out_stride, const i64* out_distance, const i64* count, line*,
                   dft_descriptor* node, status* result, void* work);
// {zd,zzd,cs,ccs}2_r_out_dft
using columns = void(const void* input, void* output, const i64* count, line*, dft_descriptor* root,
                     status* result, void* work);
// {z,c}2_nd_par
using planes_in_place = status(void* data, const i64* count, line* first, line* second,
                               dft_descriptor* root, void* work);
// {z,c,ddz,ssc}2_nd_out_par
using planes = status(const void* input, void* output, const i64* count, line* first, line* second,
                      dft_descriptor* root, void* work);
// {zzd,ccs}2_nd_out_par
using planes_from_half = status(const void* input, void* output, const i64* count,
                                dft_descriptor* root, dft_descriptor* node, void* work);
// {z,c}1_nd_par, {z,c,ddz,ssc}1_nd_out_par
using further_lines = status(void* data, const i64* count, const i64* dimension,
                             dft_descriptor* root, line*, dft_descriptor* node, void* work);
// {zzd,ccs}1_nd_out_par
using further_lines_from_half = status(const void* input, void* output, const i64* count,
                                       const i64* dimension, line*, dft_descriptor* root,
                                       dft_descriptor* node, void* work);

// Long lines as a matrix of N1 rows and N2 columns.

// x{z,c}_init_data_1d_via_2d
using init_via_2d = status(dft_descriptor* node, const dft_descriptor* root);
// x{z,c}_4step_1_2: transforms columns and turns them by the twiddles; `sign` is 1 forward. How
// they lie before and after depends on the record's mode. Results of mode 0 have rows that are ld2
// apart.
using four_step_columns = status(const dft_descriptor*, i64 rows, i64 row, const void* input,
                                 void* output, line*, i64 count, void* work,
                                 const dft_1d_via_2d_data*, i64 first, i64 sign);
// x{z,c}_4step_3: transforms rows and scales them.
template <class R>
using four_step_rows = status(void* data, i64 stride, i64 length, i64 pitch, line*, i64 count,
                              dft_descriptor* node, void* work, R scale);

// Copies and scalings of vectors.

// scatter_{z_z,c_c}
template <class T>
using scatter = void(i64 n, i64 count, const T* rows, i64 pitch, T* to, i64 stride, i64 distance);
// dft_{z,c,d,s}copy
template <class T>
using copy = void(const i64* n, const T* x, const i64* incx, T* y, const i64* incy);
// dft_{zdscal,csscal}
template <class R>
using scale = void(const i64* n, const R* factor, complex<R>* x, const i64* incx);

}  // namespace qvx::signature::dft
