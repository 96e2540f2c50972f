// Arrays that free themselves.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "common/integers.h"
#include "qvx/core.h"

namespace qvx {

// Work memory for one call.
struct call_memory {
  static void* take(std::uint64_t bytes, std::int32_t alignment) {
    return qvx_serv_allocate(bytes, alignment);
  }
  static void give_back(void* block) { qvx_serv_deallocate(block); }
};

// Memory that lasts, or that the other side gives back.
struct lasting_memory {
  static void* take(std::uint64_t bytes, std::int32_t alignment) {
    return qvx_serv_malloc(bytes, alignment);
  }
  static void give_back(void* block) { qvx_serv_free(block); }
};

// The elements of an array with these dimensions. If their number doesn't fit it is negative, and a
// buffer refuses it.
template <class... Lengths>
i64 elements(i64 count, Lengths... lengths) {
  return (__builtin_mul_overflow(count, lengths, &count) || ...) ? -1 : count;
}

// An array from the core's memory, not initialised. It is null when the request was refused, and
// only then: at least one element is asked for. Counts whose bytes don't fit 64 bits are refused
// here, negative ones too: they are products that have overflowed.
template <class T, class Memory = call_memory>
class buffer {
 public:
  buffer() = default;
  explicit buffer(i64 count, std::int32_t alignment = 128) {
    std::uint64_t bytes;
    if (!__builtin_mul_overflow(count, sizeof(T), &bytes))
      data_ = static_cast<T*>(Memory::take(std::max(bytes, sizeof(T)), alignment));
  }
  buffer(buffer&& other) noexcept : data_(std::exchange(other.data_, nullptr)) {}
  buffer& operator=(buffer&& other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  ~buffer() {
    if (data_) Memory::give_back(data_);
  }

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  // Hands the array over to the caller, who gives it back to the same memory.
  T* release() { return std::exchange(data_, nullptr); }
  T& operator[](i64 i) const { return data_[i]; }

 private:
  T* data_ = nullptr;
};

template <class T>
using lasting = buffer<T, lasting_memory>;

}  // namespace qvx
