// Messages of the solvers: a block of lines from the core's catalogue, shown on the screen or added
// to a log file in the current directory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "common/integers.h"
#include "qvx/core.h"

namespace qvx {

class message_block {
 public:
  explicit message_block(std::string_view start) { add(start); }

  // What no longer fits is left out.
  void add(std::string_view piece) {
    const std::size_t size = std::min(piece.size(), sizeof(text_) - 1 - length_);
    std::memcpy(text_ + length_, piece.data(), size);
    length_ += size;
    text_[length_] = 0;
  }

  // A line of the catalogue with its values: texts or one floating number.
  template <class... Values>
  void add_line(std::int32_t number, std::int32_t count = 0, Values... values) {
    add(std::string_view(qvx_serv_get_msg(number, count, values...)).substr(0, 512));
    add("\n");
  }

  // False when the log file can't be opened.
  bool publish(bool on_screen, const char* log_file) const {
    if (on_screen) {
      qvx_serv_printf_s("%.3079s", text_);  // the core takes no longer texts
      std::fflush(nullptr);
      return true;
    }
    std::FILE* const file = std::fopen(log_file, "a+");
    if (!file) return false;
    std::fputs(text_, file);
    std::fclose(file);
    return true;
  }

 private:
  char text_[4096];
  std::size_t length_ = 0;
};

// A whole number as the catalogue takes it.
struct decimal {
  char text[22];
  explicit decimal(i64 value) {
    std::snprintf(text, sizeof(text), "%lld", static_cast<long long>(value));
  }
};

}  // namespace qvx
