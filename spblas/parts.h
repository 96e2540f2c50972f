// Which of the stored entries count for a kernel, and what they stand for.
#pragma once

#include "spblas/names.h"

namespace qvx::spblas {

// The entries of a row that count, by their columns' places beside a limit.
enum class part { all, before, after, at, elsewhere };

template <part Part, class I>
bool counts(I column, I limit) {
  switch (Part) {
    case part::before:
      return column < limit;
    case part::after:
      return column > limit;
    case part::at:
      return column == limit;
    case part::elsewhere:
      return column != limit;
    default:
      return true;
  }
}

// The limit's distance from the diagonal in a triangle: a stored diagonal counts, a unit one
// doesn't.
template <part Part>
constexpr int margin(bool unit) {
  return Part == part::before ? !unit : Part == part::after ? -!unit : 0;
}

constexpr part part_of(kernel_name name) {
  if (name.kind == 'g') return part::all;
  if (name.kind == 'd') return part::at;
  return name.lower() ? part::before : part::after;
}

// What a stored value v off the diagonal stands for: v or its conjugate in its own row, the same
// with either sign in the mirrored one.
struct mirror_rule {
  bool own_conjugate, mirror_conjugate, negative;
  bool unit, stored_diagonal;

  static constexpr mirror_rule named(kernel_name name) {
    // The transpose of a Hermitian matrix is its conjugate.
    const bool conjugate = name.operation != 'n';
    return {conjugate, conjugate != (name.kind == 'h'), name.kind == 'a', name.unit(),
            name.diagonal == 'n'};
  }
};

}  // namespace qvx::spblas
