// Work memory that lives as long as one call.
#pragma once

#include <cstdint>
#include <utility>

#include "qvx/core.h"

namespace qvx {

// An array from the core's memory, not initialised. It is empty when the request was refused.
template <class T>
class buffer {
 public:
  buffer() = default;
  explicit buffer(std::int64_t count, int alignment = 128)
      : data_(static_cast<T*>(
            qvx_serv_allocate(std::uint64_t(count) * sizeof(T), std::int32_t(alignment)))) {}
  buffer(buffer&& other) noexcept : data_(std::exchange(other.data_, nullptr)) {}
  buffer& operator=(buffer&& other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  ~buffer() {
    if (data_) qvx_serv_deallocate(data_);
  }

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  T& operator[](std::int64_t i) const { return data_[i]; }

 private:
  T* data_ = nullptr;
};

}  // namespace qvx
