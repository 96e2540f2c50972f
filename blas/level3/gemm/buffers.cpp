#include "blas/level3/gemm/buffers.h"

#include "blas/export.h"

namespace qvx::gemm {

std::int32_t get_bufs(std::int32_t set, void** base, gemm_descriptor* d) {
  *base = nullptr;
  if (!is_set(set) || set == both_operands) return 1;
  const buffer_set named = buffer_sets[set - first_set];
  struct {
    bool wanted;
    void*& buffer;
    std::uint64_t size, alignment;
  } const parts[] = {{named.a, d->a_buf, d->a_size, 1ull << d->a_align_log2},
                     {named.work, d->w_buf, d->w_size, 1ull << d->w_align_log2},
                     {named.b, d->b_buf, d->b_size, 1ull << d->b_align_log2}};
  std::uint64_t bytes = 0;
  for (const auto& part : parts)
    if (part.wanted) bytes += part.size + 2 * part.alignment;
  *base = qvx_serv_allocate(bytes, 128);
  if (!*base) return 0;
  auto next = reinterpret_cast<std::uintptr_t>(*base);
  for (const auto& part : parts) {
    if (!part.wanted) continue;
    next = (next + part.alignment - 1) & ~(part.alignment - 1);
    part.buffer = reinterpret_cast<void*>(next);
    next += part.size;
  }
  return 0;
}

// After a refused request there is no memory.
static void free_bufs(void* base) {
  if (base) qvx_serv_deallocate(base);
}

}  // namespace qvx::gemm

using namespace qvx;

#define BUFFERS(p, T)                                                     \
  BLAS(p##gemm_get_blks_size, gemm_get_blks_size, gemm::get_blks_size<T>) \
  BLAS(p##gemm_get_bufs_size, gemm_get_bufs_size, gemm::get_bufs_size<T>) \
  BLAS(p##gemm_get_bufs, gemm_get_bufs, gemm::get_bufs)                   \
  BLAS(p##gemm_free_bufs, gemm_free_bufs, gemm::free_bufs)
BUFFERS(s, float)
BUFFERS(d, double)
BUFFERS(c, cfloat)
BUFFERS(z, cdouble)
BLAS(scgemm_freebufs, gemm_free_bufs, gemm::free_bufs)
BLAS(dzgemm_freebufs, gemm_free_bufs, gemm::free_bufs)
