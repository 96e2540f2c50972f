// Block sizes and the work memory of a descriptor. Fixed: the core reads them there.
#pragma once

#include <algorithm>
#include <iterator>

#include "blas/level3/gemm/kernel_info.h"
#include "qvx/core.h"
#include "qvx/gemm_descriptor.h"

namespace qvx::gemm {

// How much of the depth is packed at once. It depends on k and the type alone, so that a result
// doesn't change with the way in which the core cuts C.
template <class T>
constexpr i64 depth_block(i64 k) {
  if (k < 256) return std::max<i64>(128, round_up(k, info<T>.k_u));
  if constexpr (is_complex<T>) return k <= 1024 ? 128 : 256;
  return k == 256 || k >= 512 ? 256 : round_up(k / 2, info<T>.k_u);
}

// Fills those block sizes that are still 0.
template <class T>
void get_blks_size(const i64*, const i64* n, const i64* k, gemm_descriptor* d) {
  if (d->kb == 0) d->kb = depth_block<T>(*k);
  if (d->mb == 0) {
    qvx_cache_record cache;
    qvx_serv_cache_info(&cache);
    d->mb = cache.available && cache.size <= 4 << 20 ? info<T>.small_mb : info<T>.large_mb;
  }
  if (d->nb == 0) d->nb = round_up(std::clamp(*n, d->n_r, info<T>.most_nb), d->n_r);
}

// Which buffers a call needs, by the core's codes: A, B and the kernel's own.
struct buffer_set {
  bool a, b, work;
};
constexpr std::int32_t first_set = 100;
constexpr std::int32_t both_operands = 103;  // for sizes only
constexpr buffer_set buffer_sets[] = {
    {true, true, true},  {true, false, false}, {false, true, false}, {true, true, false},
    {false, true, true}, {true, false, true},  {false, false, true}};
constexpr bool is_set(std::int32_t code) {
  return code >= first_set && code < first_set + std::int32_t(std::size(buffer_sets));
}

// Every buffer is this much longer than its panels: kernels load ahead.
constexpr i64 load_ahead = 512;

// 107 clamps the blocks to the problem, 108 takes them as they are.
template <class T>
std::int32_t get_bufs_size(std::int32_t set, std::int32_t clamp, const i64* m, const i64* n,
                           const i64* k, gemm_descriptor* d) {
  if ((clamp != 107 && clamp != 108) || !is_set(set)) return 1;
  const auto block = [&](i64 size, i64 whole, i64 step) {
    return round_up(clamp == 107 ? std::min(size, whole) : size, step);
  };
  const i64 mb = block(d->mb, *m, d->m_r), nb = block(d->nb, *n, d->n_r),
            kb = block(d->kb, *k, d->k_u), element = sizeof(T);
  const buffer_set named = buffer_sets[set - first_set];
  if (named.a) {
    d->a_stride = d->m_r * kb;
    d->a_size = std::uint64_t(mb * kb * element + load_ahead);
    d->a_align_log2 = 12;
  }
  if (named.b) {
    d->b_stride = d->n_r * kb;
    d->b_size = std::uint64_t(nb * kb * element + load_ahead);
    d->b_align_log2 = 12;
  }
  if (named.work) {
    d->w_size = std::uint64_t(kb * d->n_r * element * d->w_mult + load_ahead);
    d->w_align_log2 = 7;
  }
  return 0;
}

// One allocation for all buffers of a set. A refused one leaves a null base.
std::int32_t get_bufs(std::int32_t set, void** base, gemm_descriptor* d);

}  // namespace qvx::gemm
