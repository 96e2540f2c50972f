// Option letters arrive by address; only the first byte counts, in either case.
#pragma once

namespace qvx {

constexpr char upper(char letter) {
  return char(letter & ~0x20);
}

constexpr bool is_letter(const char* option, char letter) {
  return upper(*option) == letter;
}

}  // namespace qvx
