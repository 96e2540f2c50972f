// The stand-in core, as its own files, the tests and the benchmarks use it.
#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>

#include "qvx/core.h"

namespace qvx::core {

// The routine that the kernel library exports under a name, or null.
QVX_CORE_API void* find_entry(const char* name);

// The same with its type: entry<void(const std::int64_t*, ...)>("qvx_...").
template <class Signature>
Signature* entry(const std::string& name) {
  void* found = find_entry(name.c_str());
  if (!found) throw std::runtime_error("the library has no " + name);
  return reinterpret_cast<Signature*>(found);
}

// What the core tells the kernels about the processor. Tests may change it.
struct processor_settings {
  std::int32_t microarchitecture = 0;
  bool cache_known = true;
  std::int32_t cache_size = 32 << 20;
};
QVX_CORE_API processor_settings& processor();

// Memory: how many blocks are out, and a way to refuse requests.
QVX_CORE_API std::int64_t blocks_in_use();
QVX_CORE_API std::int64_t take_largest_request();  // in bytes, since the last time
QVX_CORE_API void refuse_requests(std::int64_t first, std::int64_t count);  // first = 1: the next
// From now on new blocks are filled with NaNs, and a write past the end of one ends the program.
QVX_CORE_API void check_memory();

// The last warning or error that the kernels reported: the routine's name. Reading it clears it.
QVX_CORE_API std::string take_message();

// How many threads the core's drivers use, and whether small transforms get fewer. Tests change it.
struct thread_settings {
  std::int32_t most = 1;
  bool fewer_for_small = true;
};
QVX_CORE_API thread_settings& threads();

// Runs body(0) to body(count - 1), each on a thread of its own.
QVX_CORE_API void parallel_for(int count, const std::function<void(int)>& body);

}  // namespace qvx::core
