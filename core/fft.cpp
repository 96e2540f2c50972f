#include "core.h"
#include "qvx/dft_memory.h"

void* qvx_dft_wvrMalloc(std::int32_t bytes) {
  return bytes > 0 ? qvx_serv_allocate(std::uint64_t(bytes), 64) : nullptr;
}
void qvx_dft_wvrFree(void* block) {
  qvx_serv_deallocate(block);
}
