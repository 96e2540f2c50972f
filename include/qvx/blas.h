// The types of the exported dense routines: vectors, matrices and vectors, matrices, and the
// multiply's parts. A comment gives the names, which begin with qvx_blas_tq9_ unless it says more.
// ? stands for s, d, c and z, the letters of T; an x before it belongs to some of the names.
//
// Scalars go by address, and a complex result has its address first.
#pragma once

#include <cstdint>

#include "qvx/complex.h"
#include "qvx/gemm_descriptor.h"

namespace qvx::signature::blas {

using i64 = std::int64_t;

// Vectors. Where I is a parameter, the core has the routine with 32-bit integers too, by the name
// of qvx_blas_lp64_ and the rest without an x.

// x?axpy
template <class T, class I = i64>
using axpy = void(const I* n, const T* alpha, const T* x, const I* incx, T* y, const I* incy);
// x?axpby
template <class T>
using axpby = void(const i64* n, const T* alpha, const T* x, const i64* incx, const T* beta, T* y,
                   const i64* incy);
// x?copy
template <class T, class I = i64>
using copy = void(const I* n, const T* x, const I* incx, T* y, const I* incy);
// x?swap
template <class T>
using swap = void(const i64* n, T* x, const i64* incx, T* y, const i64* incy);
// ?scal; csscal and zdscal with a real factor
template <class T, class Factor = T, class I = i64>
using scal = void(const I* n, const Factor* alpha, T* x, const I* incx);
// i?amax, i?amin
template <class T>
using amax = i64(const i64* n, const T* x, const i64* incx);
// ?asum, x?nrm2, for complex vectors with sc and dz as letters
template <class T>
using asum = real_of<T>(const i64* n, const T* x, const i64* incx);
// {s,d}cabs1
template <class T>
using cabs1 = real_of<T>(const T* z);
// x{s,d}dot, and xdsdot with a double for a result
template <class T, class Result = T, class I = i64>
using dot = Result(const I* n, const T* x, const I* incx, const T* y, const I* incy);
// sdsdot
using sdsdot = float(const i64* n, const float* first, const float* x, const i64* incx,
                     const float* y, const i64* incy);
// cdotu, xcdotc, zdotu, zdotc
template <class T, class I = i64>
using complex_dot = void(T* result, const I* n, const T* x, const I* incx, const T* y,
                         const I* incy);

// {s,d}rotg
template <class T>
using rotg = void(T* a, T* b, T* c, T* s);
// {c,z}rotg
template <class T>
using complex_rotg = void(T* a, const T* b, real_of<T>* c, T* s);
// x?rot; xcsrot and xzdrot with a real sine
template <class T, class Sine = T>
using rot = void(const i64* n, T* x, const i64* incx, T* y, const i64* incy, const real_of<T>* c,
                 const Sine* s);
// {s,d}rotmg
template <class T>
using rotmg = void(T* d1, T* d2, T* x1, const T* y1, T* h);
// {s,d}rotm
template <class T>
using rotm = void(const i64* n, T* x, const i64* incx, T* y, const i64* incy, const T* h);

// Sparse vectors: x has the elements of y that the one-based indices name.

// ?axpyi
template <class T>
using axpyi = void(const i64* count, const T* alpha, const T* x, const i64* indices, T* y);
// {s,d}doti
template <class T>
using doti = T(const i64* count, const T* x, const i64* indices, const T* y);
// {c,z}dotui, {c,z}dotci
template <class T>
using complex_doti = void(T* result, const i64* count, const T* x, const i64* indices, const T* y);
// ?gthr
template <class T>
using gthr = void(const i64* count, const T* y, T* x, const i64* indices);
// ?gthrz
template <class T>
using gthrz = void(const i64* count, T* y, T* x, const i64* indices);
// ?sctr
template <class T>
using sctr = void(const i64* count, const T* x, const i64* indices, T* y);
// {s,d}roti
template <class T>
using roti = void(const i64* count, T* x, const i64* indices, T* y, const T* c, const T* s);

// Products of matrices and vectors.

// x?gemv; scgemv and dzgemv with a real matrix
template <class T, class Matrix = T>
using gemv = void(const char* trans, const i64* m, const i64* n, const T* alpha, const Matrix* a,
                  const i64* lda, const T* x, const i64* incx, const T* beta, T* y,
                  const i64* incy);
// ?gbmv
template <class T>
using gbmv = void(const char* trans, const i64* m, const i64* n, const i64* kl, const i64* ku,
                  const T* alpha, const T* a, const i64* lda, const T* x, const i64* incx,
                  const T* beta, T* y, const i64* incy);
// {s,d}gem2vu, {c,z}gem2vc
template <class T>
using gem2v = void(const i64* m, const i64* n, const T* alpha, const T* a, const i64* lda,
                   const T* x1, const i64* incx1, const T* x2, const i64* incx2, const T* beta,
                   T* y1, const i64* incy1, T* y2, const i64* incy2);
// x{s,d}symv, {c,z}hemv
template <class T>
using symv = void(const char* uplo, const i64* n, const T* alpha, const T* a, const i64* lda,
                  const T* x, const i64* incx, const T* beta, T* y, const i64* incy);
// {s,d}spmv, {c,z}hpmv
template <class T>
using spmv = void(const char* uplo, const i64* n, const T* alpha, const T* ap, const T* x,
                  const i64* incx, const T* beta, T* y, const i64* incy);
// {s,d}sbmv, {c,z}hbmv
template <class T>
using sbmv = void(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* a,
                  const i64* lda, const T* x, const i64* incx, const T* beta, T* y,
                  const i64* incy);
// x{s,d}symv_kernel: the columns first..last
template <class T>
using symv_kernel = void(const char* uplo, const i64* n, const i64* first, const i64* last,
                         const T* alpha, const T* a, const i64* lda, const T* x, const i64* clear,
                         T* y);
// qvx_lapack_ps_tq9_{s,d}symv_nb, qvx_lapack_ps_tq9_{c,z}hemv_nb: the last or the first k columns
template <class T>
using symv_nb = void(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* a,
                     const i64* lda, const T* x, const i64*, const T* beta, T* y);
// x?trmv, ?trsv but xdtrsv
template <class T>
using trmv = void(const char* uplo, const char* trans, const char* diag, const i64* n, const T* a,
                  const i64* lda, T* x, const i64* incx);
// ?tpmv, ?tpsv
template <class T>
using tpmv = void(const char* uplo, const char* trans, const char* diag, const i64* n, const T* ap,
                  T* x, const i64* incx);
// ?tbmv, ?tbsv
template <class T>
using tbmv = void(const char* uplo, const char* trans, const char* diag, const i64* n, const i64* k,
                  const T* a, const i64* lda, T* x, const i64* incx);
// x?trmv_in_thread: m elements of the result; `entry` is the whole x as it was
template <class T>
using trmv_in_thread = void(const char* uplo, const char* trans, const char* diag, const i64* n,
                            const T* a, const i64* lda, T* x, const i64* incx, const i64* m,
                            const T* entry);

// Updates of matrices by vectors.

// x{s,d}ger, x{c,z}geru, x{c,z}gerc
template <class T>
using ger = void(const i64* m, const i64* n, const T* alpha, const T* x, const i64* incx,
                 const T* y, const i64* incy, T* a, const i64* lda);
// x{s,d}syr, {c,z}her
template <class T>
using syr = void(const char* uplo, const i64* n, const real_of<T>* alpha, const T* x,
                 const i64* incx, T* a, const i64* lda);
// {s,d}spr, {c,z}hpr; qvx_lapack_ps_tq9_cspr with a complex factor
template <class T, class Factor = real_of<T>>
using spr = void(const char* uplo, const i64* n, const Factor* alpha, const T* x, const i64* incx,
                 T* ap);
// x{s,d}syr2, {c,z}her2
template <class T>
using syr2 = void(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx,
                  const T* y, const i64* incy, T* a, const i64* lda);
// {s,d}spr2, {c,z}hpr2
template <class T>
using spr2 = void(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx,
                  const T* y, const i64* incy, T* ap);
// x{s,d}syr_in_thread: n columns, which have `offset` more rows than their block on the diagonal
template <class T>
using syr_in_thread = void(const char* uplo, const i64* n, const T* alpha, const T* x,
                           const i64* incx, T* a, const i64* lda, const i64* offset);
// x{s,d}syr2_in_thread
template <class T>
using syr2_in_thread = void(const char* uplo, const i64* n, const T* alpha, const T* x,
                            const i64* incx, const T* y, const i64* incy, T* a, const i64* lda,
                            const i64* offset);
// qvx_lapack_ps_tq9_{s,d}syr2_nb, qvx_lapack_ps_tq9_{c,z}her2_nb: the last or the first k columns
template <class T>
using syr2_nb = void(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* x,
                     const i64*, const T* y, const i64*, T* a, const i64* lda);
// qvx_lapack_ps_tq9_{s,d}syr2k_nb, qvx_lapack_ps_tq9_{c,z}her2k_nb
template <class T>
using syr2k_nb = void(const char* uplo, const char*, const i64* n, const i64* k,
                      const i64* columns_of_c, const T*, const T* a, const i64* lda, const T* b,
                      const i64* ldb, const T*, T* c, const i64* ldc);

// Products of matrices.

// x?gemm, x{c,z}gemm3m; x{sc,dz}gemm and {sc,dz}gemm_pst with a real A
template <class T, class A = T>
using gemm = void(const char* transa, const char* transb, const i64* m, const i64* n, const i64* k,
                  const T* alpha, const A* a, const i64* lda, const T* b, const i64* ldb,
                  const T* beta, T* c, const i64* ldc);
// x?gemmger
template <class T>
using gemmger = void(const char* transa, const char* transb, const i64* m, const i64* n,
                     const T* alpha, const T* a, const i64* inca, const T* b, const i64* incb,
                     const T* beta, T* c, const i64* ldc);
// x?gemmt
template <class T>
using gemmt = std::int32_t(const char* uplo, const char* transa, const char* transb, const i64* n,
                           const i64* k, const T* alpha, const T* a, const i64* lda, const T* b,
                           const i64* ldb, const T* beta, T* c, const i64* ldc);
// x?symm, x{c,z}hemm
template <class T>
using symm = void(const char* side, const char* uplo, const i64* m, const i64* n, const T* alpha,
                  const T* a, const i64* lda, const T* b, const i64* ldb, const T* beta, T* c,
                  const i64* ldc);
// x?syrk, ?syrk_pst, {s,d}syrk_4k; x{c,z}herk and {c,z}herk_pst with real factors
template <class T, class Factor = T>
using syrk = void(const char* uplo, const char* trans, const i64* n, const i64* k,
                  const Factor* alpha, const T* a, const i64* lda, const Factor* beta, T* c,
                  const i64* ldc);
// x?syr2k; x{c,z}her2k with a real beta
template <class T, class Beta = T>
using syr2k = void(const char* uplo, const char* trans, const i64* n, const i64* k, const T* alpha,
                   const T* a, const i64* lda, const T* b, const i64* ldb, const Beta* beta, T* c,
                   const i64* ldc);
// x?trmm, x?trsm
template <class T>
using trmm = void(const char* side, const char* uplo, const char* transa, const char* diag,
                  const i64* m, const i64* n, const T* alpha, const T* a, const i64* lda, T* b,
                  const i64* ldb);
// x{s,d}ptrmm
template <class T>
using ptrmm = void(const char* side, const char* uplo, const char* transa, const char* diag,
                   const i64* m, const i64* n, const T* alpha, const T* ap, T* b, const i64* ldb);

// The multiply's parts.

// ?gemm_get_blks_size, ?gemm_get_bufs_size, ?gemm_get_bufs, ?gemm_copy{a,b}{n,t,c}: as in the
// descriptor's slots
using gemm_get_blks_size = get_blks_size_routine;
using gemm_get_bufs_size = get_bufs_size_routine;
using gemm_get_bufs = get_bufs_routine;
using gemm_copy = gemm_copy_routine;
// x?gemm_par: a part of C in one of the partition modes
template <class T>
using gemm_par = std::int32_t(const char* transa, const char* transb, const i64* m, const i64* n,
                              const i64* k, const T* alpha, const T* a, const i64* lda, const T* b,
                              const i64* ldb, const T* beta, T* c, const i64* ldc,
                              std::int32_t mode, gemm_descriptor*);
// ?gemm_zero_desc
using gemm_zero_desc = std::int32_t(gemm_descriptor*);
// ?gemm_num_kernels
using gemm_num_kernels = void(std::int32_t* count);
// ?gemm_get_kernel
using gemm_get_kernel = std::int32_t(std::int32_t index, gemm_descriptor*);
// ?gemm_get_optimal_kernel
using gemm_get_optimal_kernel = void(gemm_descriptor*);
// ?gemm_set_blks_size
using gemm_set_blks_size = void(i64 mb, i64 nb, i64 kb, gemm_descriptor*);
// ?gemm_api_support, get_kernel_api_version
using gemm_api_support = std::int32_t();
// ?gemm_free_bufs, {sc,dz}gemm_freebufs
using gemm_free_bufs = void(void* memory);
// ?gemm_mscale, {sc,dz}gemm_mscale
template <class T>
using gemm_mscale = void(const i64* m, const i64* n, const T* beta, T* c, const i64* ldc);
// {s,d}gemm_copya_ext
template <class T>
using gemm_copya_ext = std::int32_t(std::int32_t format, const char* transa, const void*,
                                    const void*, const void*, const i64* rows, const i64* depth,
                                    const T* a, const i64* lda, T* const* panels,
                                    const i64* stride);
// {s,d}gemm_copyb_ext: a complex B, with ldb in real numbers
template <class T>
using gemm_copyb_ext = std::int32_t(std::int32_t format, const char* transb, const void*,
                                    const void*, const void*, const i64* depth, const i64* columns,
                                    const complex<T>* b, const i64* ldb, T* const* panels,
                                    const i64* stride, const complex<T>* alpha);
// {c,z}gemm3m_copy{a,b}{n,t,c}
template <class T>
using gemm3m_copy = void(i64 rows, i64 columns, const T* x, i64 ld, i64 first_row, i64 first_column,
                         real_of<T>* re, real_of<T>* im, real_of<T>* sum);

// The steps of a real matrix times a complex one. In pairs, the parts of a column are neighbouring
// columns of one matrix.

// {sc,dz}gemm1_copyb
template <class T>
using gemm1_copyb = void(const char* transb, const i64* k, const i64* n, const T* b, const i64* ldb,
                         real_of<T>* pairs, const i64* ld, const T* alpha);
// {sc,dz}gemm_copyb
template <class T>
using gemm_copyb = void(const char* transb, const i64* k, const i64* n, const T* b, const i64* ldb,
                        real_of<T>* re, real_of<T>* im, const i64* ld, const T* alpha);
// {sc,dz}gemm1_copyc_b_bwd
template <class T>
using gemm1_copyc_b_bwd = void(const i64* m, const i64* n, T* c, const i64* ldc,
                               const real_of<T>* pairs, const i64* ld, const T* beta);
// {sc,dz}gemm2_copyc_b_bwd
template <class T>
using gemm2_copyc_b_bwd = void(const i64* m, const i64* n, T* c, const i64* ldc,
                               const real_of<T>* re, const real_of<T>* im, const i64* ld,
                               const T* beta);
// {sc,dz}gemm_copyc_bwd
template <class T>
using gemm_copyc_bwd = void(const i64* m, const i64* n, T* c, const i64* ldc, const real_of<T>* re,
                            const real_of<T>* im, const i64* ld);
// {sc,dz}gemm_copyc_fwd
template <class T>
using gemm_copyc_fwd = void(const i64* m, const i64* n, const T* c, const i64* ldc, real_of<T>* re,
                            real_of<T>* im, const i64* ld);
// {sc,dz}gemm_getbufs
using gemm_getbufs = void(const void*, const void*, const void*, void** memory, char** c_re,
                          char** c_im, char** b_re, char** b_im);

}  // namespace qvx::signature::blas
