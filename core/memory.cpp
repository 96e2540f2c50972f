// Aligned blocks for the kernels. Large blocks are kept for reuse, because fresh pages cost more
// than the work that many calls do in them.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <vector>

#include "core/core.h"

#ifdef QVX_SANITIZE
#include <sanitizer/asan_interface.h>
#endif

namespace {

#ifdef QVX_SANITIZE
constexpr std::uint64_t worth_keeping = ~std::uint64_t(0);  // a kept block hides its late users
constexpr std::size_t guard_bytes = 0;                      // and a guard, who reads it
#else
constexpr std::uint64_t worth_keeping = 64 << 10;
constexpr std::size_t guard_bytes = 64;
#endif
constexpr std::size_t most_kept = 16;
constexpr unsigned char guard = 0xA5;
constexpr std::uint64_t guard_before = 0xA5A5A5A5A5A5A5A5;

// Stands directly before each block.
struct header {
  void* start;             // what malloc gave
  std::uint64_t capacity;  // bytes behind the header, the guard included
  std::uint64_t bytes;     // what the caller asked for
  std::uint64_t alignment;
  std::uint64_t before = guard_before;
};

header& header_of(void* block) {
  return static_cast<header*>(block)[-1];
}

std::atomic<std::int64_t> in_use, requests, refused_from, refused_to, largest;
std::atomic<bool> checked;
std::mutex kept_mutex;
std::vector<void*> kept;

bool refused() {
  const std::int64_t number = ++requests;
  return number >= refused_from && number < refused_to;
}

void* take_kept(std::uint64_t bytes, std::uint64_t alignment) {
  const std::lock_guard lock(kept_mutex);
  const auto fits = [&](void* block) {
    const header& h = header_of(block);
    return h.alignment == alignment && h.capacity >= bytes && h.capacity / 2 <= bytes;
  };
  const auto found = std::find_if(kept.begin(), kept.end(), fits);
  if (found == kept.end()) return nullptr;
  void* block = *found;
  kept.erase(found);
  return block;
}

void* fresh(std::uint64_t bytes, std::uint64_t alignment) {
  void* start = std::malloc(bytes + alignment + sizeof(header));
  if (!start) return nullptr;
  const auto first = reinterpret_cast<std::uintptr_t>(start) + sizeof(header);
  void* block = reinterpret_cast<void*>((first + alignment - 1) / alignment * alignment);
  header_of(block) = {start, bytes, 0, alignment};
#ifdef QVX_SANITIZE
  const std::uint64_t unused = alignment - (reinterpret_cast<std::uintptr_t>(block) - first);
  ASAN_POISON_MEMORY_REGION(static_cast<char*>(block) + bytes, unused);
#endif
  return block;
}

void* allocate(std::uint64_t bytes, std::int32_t wanted_alignment) {
  const std::uint64_t alignment = std::max<std::int32_t>(wanted_alignment, alignof(header));
  const std::uint64_t size = bytes + guard_bytes;
  for (auto most = largest.load(); std::int64_t(bytes) > most;)
    if (largest.compare_exchange_weak(most, std::int64_t(bytes))) break;
  if (refused() || size < bytes || bytes > std::uint64_t(1) << 46) return nullptr;
  void* block = bytes >= worth_keeping ? take_kept(size, alignment) : nullptr;
  if (!block) block = fresh(size, alignment);
  if (!block) return nullptr;
  header_of(block).bytes = bytes;
  if (checked) std::memset(block, 0xFF, bytes);
  std::memset(static_cast<char*>(block) + bytes, guard, guard_bytes);
  ++in_use;
  return block;
}

void release(void* block) {
  if (!block) return;
  const header& h = header_of(block);
  const auto* tail = static_cast<unsigned char*>(block) + h.bytes;
  if (checked && std::any_of(tail, tail + guard_bytes, [](auto byte) { return byte != guard; })) {
    std::fprintf(stderr, "a kernel wrote past the end of a block of %llu bytes\n",
                 static_cast<unsigned long long>(h.bytes));
    std::abort();
  }
  if (checked && h.before != guard_before) {
    std::fprintf(stderr, "a kernel wrote before a block of %llu bytes\n",
                 static_cast<unsigned long long>(h.bytes));
    std::abort();
  }
  --in_use;
  if (h.bytes >= worth_keeping) {
    const std::lock_guard lock(kept_mutex);
    kept.push_back(block);
    if (kept.size() <= most_kept) return;
    block = kept.front();
    kept.erase(kept.begin());
  }
  std::free(header_of(block).start);
}

}  // namespace

void* qvx_serv_allocate(std::uint64_t bytes, std::int32_t alignment) {
  return allocate(bytes, alignment);
}
void qvx_serv_deallocate(void* block) {
  release(block);
}

void* qvx_serv_malloc(std::uint64_t bytes, std::int32_t alignment) {
  return allocate(bytes, alignment);
}
void* qvx_serv_calloc(std::uint64_t count, std::uint64_t size, std::int32_t alignment) {
  std::uint64_t bytes;
  if (__builtin_mul_overflow(count, size, &bytes)) return nullptr;
  void* block = allocate(bytes, alignment);
  return block ? std::memset(block, 0, bytes) : nullptr;
}
void qvx_serv_free(void* block) {
  release(block);
}

void* qvx_dft_wvrMalloc(std::int32_t bytes) {
  return bytes > 0 ? allocate(std::uint64_t(bytes), 64) : nullptr;
}
void qvx_dft_wvrFree(void* block) {
  release(block);
}

namespace qvx::core {

std::int64_t blocks_in_use() {
  return in_use;
}

std::int64_t take_largest_request() {
  return largest.exchange(0);
}

void refuse_requests(std::int64_t first, std::int64_t count) {
  refused_from = requests + first;
  refused_to = refused_from + count;
}

void check_memory() {
  checked = true;
}

}  // namespace qvx::core
