// The message catalogue. The stand-in's messages are their numbers and values.
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>
#include <string>

#include "core/core.h"

namespace {

// The messages of the solvers whose values are floating numbers. The other sets have them at other
// places.
constexpr int poisson[] = {54, 59, 64, 69, 74, 162, 171, 185, 194};
constexpr int transforms[] = {467, 471, 473, 476, 479, 485};

bool shows_floating(int number) {
  const auto in = [&](const auto& list, int offset) {
    return std::find(std::begin(list), std::end(list), number - offset) != std::end(list);
  };
  return in(poisson, 0) || in(poisson, 193) || in(transforms, -39) || in(transforms, 0) ||
         in(transforms, 39) || in(transforms, 78);
}

std::string text_of(int number, int count, std::va_list values) {
  std::string text = "message " + std::to_string(number);
  for (int i = 0; i < count; i++) {
    if (shows_floating(number)) {
      char digits[32];
      std::snprintf(digits, sizeof(digits), " %g", va_arg(values, double));
      text += digits;
    } else {
      text += std::string(" ") + va_arg(values, const char*);
    }
  }
  return text;
}

}  // namespace

const char* qvx_serv_get_msg(std::int32_t number, std::int32_t count, ...) {
  thread_local std::string text;
  std::va_list values;
  va_start(values, count);
  text = text_of(number, count, values);
  va_end(values);
  return text.c_str();
}

std::int32_t qvx_serv_printf_s(const char* format, ...) {
  std::va_list values;
  va_start(values, format);
  const int written = std::vprintf(format, values);
  va_end(values);
  return written;
}

std::int32_t qvx_serv_print(std::int32_t, std::int32_t number, std::int32_t count, ...) {
  std::va_list values;
  va_start(values, count);
  const int written = std::printf("%s\n", text_of(number, count, values).c_str());
  va_end(values);
  return written;
}
