// The descriptor's life: clearing it and binding it to the record of an element type.
#include "blas/export.h"
#include "blas/level3/gemm/buffers.h"
#include "blas/level3/gemm/panels.h"
#include "common/by_address.h"

using namespace qvx;
using namespace qvx::gemm;

namespace {

std::int32_t zero_desc(gemm_descriptor* d) {
  *d = {};
  return 0;
}

// Double precision has two records for the core's sake; their kernels are the same.
template <class T>
constexpr std::int32_t records = std::is_same_v<T, double> ? 2 : 1;

template <class T>
void num_kernels(std::int32_t* count) {
  *count = records<T>;
}

template <class T>
std::int32_t get_kernel(std::int32_t index, gemm_descriptor* d) {
  if (index < 0 || index >= records<T>) return 1;
  constexpr kernel_info record = info<T>;
  d->kernel_index = index;
  d->mode_mask = record.mode_mask;
  d->m_r = record.m_r, d->n_r = record.n_r, d->k_u = record.k_u;
  d->min_m = record.min_m, d->min_n = record.min_n, d->min_k = record.min_k;
  d->w_mult = record.w_mult;
  d->get_blks_size = &get_blks_size<T>;
  d->get_bufs_size = &get_bufs_size<T>;
  d->get_bufs = &get_bufs;
  // Real records have the transposing routines in the conjugating slots too.
  d->copyan = &copy_a<T, 'N'>, d->copyat = &copy_a<T, 'T'>;
  d->copybn = &copy_b<T, 'N'>, d->copybt = &copy_b<T, 'T'>;
  if constexpr (is_complex<T>) {
    d->copyac = &copy_a<T, 'C'>, d->copybc = &copy_b<T, 'C'>;
    d->copya_ext = d->copyb_ext = nullptr;
  } else {
    d->copyac = d->copyat, d->copybc = d->copybt;
    d->copya_ext = reinterpret_cast<gemm_copy_ext_routine*>(&copy_a_ext<T>);
    d->copyb_ext = reinterpret_cast<gemm_copy_ext_routine*>(&copy_b_ext<T>);
  }
  d->kernel = &add_block<T>;
  return 0;
}

template <class T>
void get_optimal_kernel(gemm_descriptor* d) {
  constexpr std::int32_t second_record_processor = 66;
  const bool second =
      records<T> == 2 && qvx_serv_get_microarchitecture() == second_record_processor;
  get_kernel<T>(second, d);
}

void set_blks_size(i64 mb, i64 nb, i64 kb, gemm_descriptor* d) {
  d->mb = mb, d->nb = nb, d->kb = kb;
}

std::int32_t api_version() {
  return 1;
}

template <class T>
void mscale(extent m, extent n, T beta, T* c, i64 ldc) {
  scale(shape::full, m, n, beta, matrix_view<T>{c, 1, ldc});
}

}  // namespace

#define DESCRIPTOR(p, T)                                                           \
  BLAS(p##gemm_zero_desc, gemm_zero_desc, zero_desc)                               \
  BLAS(p##gemm_num_kernels, gemm_num_kernels, num_kernels<T>)                      \
  BLAS(p##gemm_get_kernel, gemm_get_kernel, get_kernel<T>)                         \
  BLAS(p##gemm_get_optimal_kernel, gemm_get_optimal_kernel, get_optimal_kernel<T>) \
  BLAS(p##gemm_set_blks_size, gemm_set_blks_size, set_blks_size)                   \
  BLAS(p##gemm_api_support, gemm_api_support, api_version)                         \
  BLAS(p##gemm_mscale, gemm_mscale<T>, by_address<&mscale<T>>)                     \
  BLAS(p##gemm_copyan, gemm_copy, copy_a<T, 'N'>)                                  \
  BLAS(p##gemm_copyat, gemm_copy, copy_a<T, 'T'>)                                  \
  BLAS(p##gemm_copybn, gemm_copy, copy_b<T, 'N'>)                                  \
  BLAS(p##gemm_copybt, gemm_copy, copy_b<T, 'T'>)
DESCRIPTOR(s, float)
DESCRIPTOR(d, double)
DESCRIPTOR(c, cfloat)
DESCRIPTOR(z, cdouble)
BLAS(scgemm_mscale, gemm_mscale<cfloat>, by_address<&mscale<cfloat>>)
BLAS(dzgemm_mscale, gemm_mscale<cdouble>, by_address<&mscale<cdouble>>)
BLAS(cgemm_copyac, gemm_copy, copy_a<cfloat, 'C'>)
BLAS(cgemm_copybc, gemm_copy, copy_b<cfloat, 'C'>)
BLAS(zgemm_copyac, gemm_copy, copy_a<cdouble, 'C'>)
BLAS(zgemm_copybc, gemm_copy, copy_b<cdouble, 'C'>)
BLAS(sgemm_copya_ext, gemm_copya_ext<float>, copy_a_ext)
BLAS(sgemm_copyb_ext, gemm_copyb_ext<float>, copy_b_ext)
BLAS(dgemm_copya_ext, gemm_copya_ext<double>, copy_a_ext)
BLAS(dgemm_copyb_ext, gemm_copyb_ext<double>, copy_b_ext)
BLAS(get_kernel_api_version, gemm_api_support, api_version)
