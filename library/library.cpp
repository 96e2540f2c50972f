// What identifies the library to the core, and the names that this processor target leaves empty.
#include <cstdint>

#include "common/export.h"

// The code of the SSE4.2 target.
extern "C" QVX_API std::int32_t dll_cpu_version() {
  return 3;
}

#ifdef _WIN32
// Called on every load and unload; there is nothing to prepare.
extern "C" int __stdcall DllMain(void*, unsigned, void*) {
  return 1;
}
#endif

namespace {
void noop_routine() {}
}  // namespace

// The core binds these names on every processor. They belong to variants for other processors and
// to hooks that this target does not need.
#define NONE_BLAS(name) QVX_EXPORT(qvx_blas_tq9_##name, void(), noop_routine)

NONE_BLAS(cgemm_copyac_zlw)
NONE_BLAS(cgemm_copyan_zlw)
NONE_BLAS(cgemm_copyat_zlw)
NONE_BLAS(cgemm_copybc_zlw)
NONE_BLAS(cgemm_copybn_zlw)
NONE_BLAS(cgemm_copybt_zlw)
NONE_BLAS(cgemm_initialize_buffers)
NONE_BLAS(cgemm_initialize_kernel_info)
NONE_BLAS(cgemm_map_thread_to_kernel)
NONE_BLAS(dgemm_blk_info_0_vfq)
NONE_BLAS(dgemm_blk_info_1_vfq)
NONE_BLAS(dgemm_blk_info_bdz)
NONE_BLAS(dgemm_blk_info_hi_thr_bdz)
NONE_BLAS(dgemm_copyan_zlw)
NONE_BLAS(dgemm_copyat_zlw)
NONE_BLAS(dgemm_copybn_zlw)
NONE_BLAS(dgemm_copybt_zlw)
NONE_BLAS(dgemm_freebufs)
NONE_BLAS(dgemm_getbufs)
NONE_BLAS(dgemm_initialize_buffers)
NONE_BLAS(dgemm_initialize_kernel_info)
NONE_BLAS(dgemm_map_thread_to_kernel)
NONE_BLAS(dgemm_mscale_vfq)
NONE_BLAS(sgemm_blk_info_bdz)
NONE_BLAS(sgemm_blk_info_hi_thr_bdz)
NONE_BLAS(sgemm_copyan_zlw)
NONE_BLAS(sgemm_copyat_zlw)
NONE_BLAS(sgemm_copybn_zlw)
NONE_BLAS(sgemm_copybt_zlw)
NONE_BLAS(sgemm_freebufs)
NONE_BLAS(sgemm_getbufs)
NONE_BLAS(sgemm_initialize_buffers)
NONE_BLAS(sgemm_initialize_kernel_info)
NONE_BLAS(sgemm_map_thread_to_kernel)
NONE_BLAS(xcgemm_internal)
NONE_BLAS(xcgemm_internal_team)
NONE_BLAS(xdgemm0_1_vfq)
NONE_BLAS(xdgemm0_vfq)
NONE_BLAS(xdgemm1_1_vfq)
NONE_BLAS(xdgemm_bdz)
NONE_BLAS(xdgemm_hi_thr_bdz)
NONE_BLAS(xdgemm_internal)
NONE_BLAS(xdgemm_internal_team)
NONE_BLAS(xsgemm0_vfq)
NONE_BLAS(xsgemm_bdz)
NONE_BLAS(xsgemm_hi_thr_bdz)
NONE_BLAS(xsgemm_internal)
NONE_BLAS(xsgemm_internal_team)
NONE_BLAS(xzgemm_bdz)
NONE_BLAS(xzgemm_hi_thr_bdz)
NONE_BLAS(xzgemm_internal)
NONE_BLAS(xzgemm_internal_team)
NONE_BLAS(zgemm_blk_info_bdz)
NONE_BLAS(zgemm_blk_info_hi_thr_bdz)
NONE_BLAS(zgemm_copyac_zlw)
NONE_BLAS(zgemm_copyan_zlw)
NONE_BLAS(zgemm_copyat_zlw)
NONE_BLAS(zgemm_copybc_zlw)
NONE_BLAS(zgemm_copybn_zlw)
NONE_BLAS(zgemm_copybt_zlw)
NONE_BLAS(zgemm_initialize_buffers)
NONE_BLAS(zgemm_initialize_kernel_info)
NONE_BLAS(zgemm_map_thread_to_kernel)
