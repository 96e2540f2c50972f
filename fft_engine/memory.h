// The engine's memory: blocks from the core, 64-byte aligned.
#pragma once

#include <cstdint>
#include <limits>
#include <utility>

#include "qvx/dft_memory.h"

namespace qvx {

// An array that lives as long as the record that owns it. Empty when there was no memory.
template <class T>
class fft_table {
 public:
  fft_table() = default;
  explicit fft_table(std::int64_t count) {
    if (count <= std::numeric_limits<std::int32_t>::max() / std::int64_t(sizeof(T)))
      data_ = static_cast<T*>(qvx_dft_wvrMalloc(std::int32_t(count * std::int64_t(sizeof(T)))));
  }
  fft_table(fft_table&& other) noexcept : data_(std::exchange(other.data_, nullptr)) {}
  fft_table& operator=(fft_table&& other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  ~fft_table() {
    if (data_) qvx_dft_wvrFree(data_);
  }

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  T& operator[](std::int64_t i) const { return data_[i]; }

 private:
  T* data_ = nullptr;
};

}  // namespace qvx
