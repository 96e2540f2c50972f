// The record of one packed multiplication. The core creates descriptors, keeps them and hands them
// to the workers, so every offset is fixed.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qvx {

struct gemm_descriptor;

// The routines in the slots, as the core calls them through the record. Scalars go by address.
// Matrices are untyped here; a record serves one element type.
using get_blks_size_routine = void(const std::int64_t* m, const std::int64_t* n,
                                   const std::int64_t* k, gemm_descriptor*);
using get_bufs_size_routine = std::int32_t(std::int32_t set, std::int32_t clamp,
                                           const std::int64_t* m, const std::int64_t* n,
                                           const std::int64_t* k, gemm_descriptor*);
using get_bufs_routine = std::int32_t(std::int32_t set, void** base, gemm_descriptor*);
// A: rows, depth; B: depth, columns. `stride` counts elements from one panel to the next.
using gemm_copy_routine = void(const std::int64_t* rows, const std::int64_t* columns,
                               const void* source, const std::int64_t* ld, void* panels,
                               const std::int64_t* stride, const void* alpha);
using gemm_copy_ext_routine = void();
using gemm_kernel_routine = void(const char* transa, const char* transb, const std::int64_t* m,
                                 const std::int64_t* n, const std::int64_t* k, const void* alpha,
                                 const void* a, const std::int64_t* a_stride, const void* b,
                                 const std::int64_t* b_stride, const void* beta, void* c,
                                 const std::int64_t* ldc, void* w_buf, std::int32_t kmode);

struct gemm_descriptor {
  std::int32_t reserved;
  std::int32_t kernel_index;
  std::uint32_t mode_mask;  // bit value = partition mode
  std::int32_t par_mode;    // kept here by callers between their calls
  std::int64_t mb, nb, kb;  // block sizes; 0 = not chosen
  std::int64_t m_r, n_r, k_u;
  std::int64_t min_m, min_n, min_k;

  void* a_buf;
  std::int64_t a_stride;
  std::uint64_t a_size;
  std::int32_t a_align_log2;

  void* b_buf;
  std::int64_t b_stride;
  std::uint64_t b_size;
  std::int32_t b_align_log2;

  get_blks_size_routine* get_blks_size;
  get_bufs_size_routine* get_bufs_size;
  get_bufs_routine* get_bufs;
  gemm_copy_routine *copyan, *copyat, *copyac;
  gemm_copy_routine *copybn, *copybt, *copybc;
  gemm_copy_ext_routine *copya_ext, *copyb_ext;
  std::uint32_t w_mult;
  gemm_kernel_routine* kernel;

  void* w_buf;
  std::uint64_t w_size;
  std::int32_t w_align_log2;
};

static_assert(sizeof(gemm_descriptor) == 280);
static_assert(offsetof(gemm_descriptor, kernel_index) == 4);
static_assert(offsetof(gemm_descriptor, mode_mask) == 8);
static_assert(offsetof(gemm_descriptor, par_mode) == 12);
static_assert(offsetof(gemm_descriptor, mb) == 16);
static_assert(offsetof(gemm_descriptor, m_r) == 40);
static_assert(offsetof(gemm_descriptor, min_m) == 64);
static_assert(offsetof(gemm_descriptor, a_buf) == 88);
static_assert(offsetof(gemm_descriptor, a_stride) == 96);
static_assert(offsetof(gemm_descriptor, a_size) == 104);
static_assert(offsetof(gemm_descriptor, a_align_log2) == 112);
static_assert(offsetof(gemm_descriptor, b_buf) == 120);
static_assert(offsetof(gemm_descriptor, b_align_log2) == 144);
static_assert(offsetof(gemm_descriptor, get_blks_size) == 152);
static_assert(offsetof(gemm_descriptor, copyan) == 176);
static_assert(offsetof(gemm_descriptor, copybn) == 200);
static_assert(offsetof(gemm_descriptor, copya_ext) == 224);
static_assert(offsetof(gemm_descriptor, w_mult) == 240);
static_assert(offsetof(gemm_descriptor, kernel) == 248);
static_assert(offsetof(gemm_descriptor, w_buf) == 256);
static_assert(offsetof(gemm_descriptor, w_align_log2) == 272);

}  // namespace qvx
