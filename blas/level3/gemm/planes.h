// Complex blocks as real matrices: the real parts, the imaginary parts and, where a third one is
// wanted, their sums.
#pragma once

#include "blas/level3/gemm/packing.h"

namespace qvx::gemm {

template <class R, int Count>
struct planes {
  R* data[Count];
  std::ptrdiff_t row, column;

  R* at(int p, i64 j) const { return data[p] + j * column; }
  planes transposed() const {
    planes result = *this;
    std::swap(result.row, result.column);
    return result;
  }
};

// `prepare` changes the elements, conjugated ones after that. x has contiguous rows or columns.
template <class R, int Count, class Prepare>
void split(const matrix_view<const complex<R>>& x, i64 rows, i64 columns,
           const planes<R, Count>& to, const Prepare& prepare) {
  if (x.row != 1) return split(x.transposed(), columns, rows, to.transposed(), prepare);
  const R sign = x.conjugate ? -1 : 1;
  const auto copy = [&](auto stride) {
    for (i64 j = 0; j < columns; j++) {
      const complex<R>* from = x.at(0, j);
      R* out[Count];
      for (int p = 0; p < Count; p++) out[p] = to.at(p, j);
#pragma GCC ivdep
      for (i64 i = 0; i < rows; i++) {
        const complex<R> value = prepare(complex<R>(from[i].re, sign * from[i].im));
        out[0][i * stride] = value.re, out[1][i * stride] = value.im;
        if constexpr (Count == 3) out[2][i * stride] = value.re + value.im;
      }
    }
  };
  if (to.row == 1)
    copy(unit_stride{});
  else
    copy(to.row);
}

}  // namespace qvx::gemm
