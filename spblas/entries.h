// Which of a matrix's stored entries count for a kernel, and as what.
#pragma once

#include <limits>

#include "common/integers.h"
#include "common/pack.h"
#include "spblas/names.h"

namespace qvx::spblas {

// Diagonals by their distance from the main one (column less row), `last` included.
struct diagonals {
  i64 first = std::numeric_limits<i64>::min(), last = std::numeric_limits<i64>::max();

  static constexpr diagonals triangle(bool lower, bool with_main) {
    return lower ? diagonals{.last = with_main - 1} : diagonals{.first = !with_main};
  }
  constexpr bool has(i64 distance) const { return first <= distance && distance <= last; }
  constexpr bool operator==(const diagonals&) const = default;
  constexpr bool all() const { return *this == diagonals{}; }
};

// What a stored value counts as in a place of op(A). A one replaces the value.
enum class role { nothing, value, conjugate, negative, negative_conjugate, one };

constexpr bool conjugates(role r) {
  return r == role::conjugate || r == role::negative_conjugate;
}
constexpr bool negates(role r) {
  return r == role::negative || r == role::negative_conjugate;
}

// alpha, as a factor for stored values in a role.
template <class T>
factor<T> factor_for(role r, T alpha) {
  return factor<T>(negates(r) ? -alpha : alpha, conjugates(r));
}

// op(A) in terms of A's stored entries: a(i, j) beside the main diagonal counts as `own` at (i, j)
// and as `mirrored` at (j, i), one on it as `diagonal`. Entries on other diagonals don't count.
struct entry_roles {
  diagonals which;
  role own, mirrored, diagonal;

  constexpr entry_roles(diagonals which, role own, role mirrored = role::nothing,
                        role diagonal = role::nothing)
      : which(which), own(own), mirrored(mirrored), diagonal(diagonal) {}

  constexpr explicit entry_roles(kernel_name name) : entry_roles({}, {}, {}, {}) {
    const bool conjugate = name.conjugates();
    const auto value = [](bool conjugate, bool negative = false) {
      return negative    ? conjugate ? role::negative_conjugate : role::negative
             : conjugate ? role::conjugate
                         : role::value;
    };
    diagonal = name.unit() ? role::one : name.kind == 'a' ? role::nothing : value(conjugate);
    if (name.mirrors()) {
      // The transpose of a Hermitian matrix is its conjugate, that of a skew-symmetric one its
      // negative; kernels for the latter are named after the triangle that it has then.
      const bool hermitian = name.kind == 'h', skew = name.kind == 'a';
      const bool turned = name.operation == 't';
      own = value(conjugate || (hermitian && turned), skew && turned);
      mirrored = value(conjugate || (hermitian && !turned), skew && !turned);
      which = diagonals::triangle(name.lower() != (skew && turned), name.diagonal == 'n');
    } else if (name.kind == 'd') {
      which = {0, -name.unit()};
      own = name.unit() ? role::nothing : diagonal;
    } else {
      if (name.kind == 't') which = diagonals::triangle(name.lower(), !name.unit());
      (name.transposes() ? mirrored : own) = value(conjugate);
    }
  }

  constexpr bool operator==(const entry_roles&) const = default;
  constexpr bool lower() const { return which.has(-1); }
  // The diagonals whose entries count with row and column exchanged. The main one counts once.
  constexpr diagonals mirrored_diagonals() const {
    return own == role::nothing ? which : diagonals::triangle(lower(), false);
  }
};

}  // namespace qvx::spblas
