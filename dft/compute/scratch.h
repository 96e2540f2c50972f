// Work memory of one call: on the stack when it is small.
#pragma once

#include "common/integers.h"
#include "common/memory.h"

namespace qvx::dft {

template <class T>
class scratch {
 public:
  static constexpr i64 on_stack = 32768 / sizeof(T);  // so many don't need the heap

  explicit scratch(i64 count) {
    if (count > on_stack) far_ = buffer<T>(count);
    data_ = count > on_stack ? far_.get() : near_;
  }
  scratch(const scratch&) = delete;

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }

 private:
  alignas(64) T near_[on_stack];
  buffer<T> far_;
  T* data_;
};

}  // namespace qvx::dft
