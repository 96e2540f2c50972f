// Work memory of one call: on the stack when it is small.
#pragma once

#include <cstdint>

#include "qvx/memory.h"

namespace qvx::dft {

template <class T>
class scratch {
 public:
  explicit scratch(std::int64_t count) {
    if (count > std::int64_t(sizeof(near_) / sizeof(T))) far_ = buffer<T>(count);
    data_ =
        count > std::int64_t(sizeof(near_) / sizeof(T)) ? far_.get() : reinterpret_cast<T*>(near_);
  }
  scratch(const scratch&) = delete;

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }

 private:
  alignas(64) char near_[8192];
  buffer<T> far_;
  T* data_;
};

}  // namespace qvx::dft
