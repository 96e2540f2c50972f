// Plane rotations: sequences for the rows of a matrix, and vectors of them.
#pragma once

#include "blas/level2/vectors.h"
#include "common/each_pack.h"
#include "lapack/recurrence.h"

namespace qvx::lapack {

// Applies m - 1 rotations to the rows of A. Rotation k takes the rows k and k + 1 (pivot 'v'), the
// first row and k + 1 ('t'), or k and the last row ('b'), in forward ('f') or backward order ('b').
// One of two rows is always at hand: each rotation leaves one that the next takes as well.
template <char Pivot, char Order, class T>
void lasr(extent m, extent n, const real_of<T>* c, const real_of<T>* s, T* a, i64 lda) {
  constexpr bool forward = Order == 'f';
  constexpr bool from_top = Pivot == 'v' ? forward : Pivot == 't';  // the row at hand is the upper
  constexpr int direction = forward ? 1 : -1;
  if (m < 2) return;
  const i64 first = forward ? from_top : m - 1 - !from_top;  // of the rows that come by
  const i64 start = from_top ? 0 : m - 1, end = Pivot == 'v' ? m - 1 - start : start;
  each_columns<most_packs<T>>(a, lda, n, [&](auto packs, T* a, i64 left) QVX_INLINE {
    using row = lapack::row<packs, T>;
    const auto rows = rows_from<1, packs>(a, lda, left);
    row held = read_row(rows, start);
    const auto rotate = [&](i64 i, row& x) QVX_INLINE {
      const i64 k = forward ? i : m - 2 - i;
      const pack<T> cosine = repeated<T>(c[k]), sine = repeated<T>(s[k]);
      const row &above = from_top ? held : x, &below = from_top ? x : held;
      const row upper = cosine * above + sine * below, lower = cosine * below - sine * above;
      constexpr bool keep_upper = (Pivot == 'v') != from_top;
      held = keep_upper ? upper : lower;
      x = keep_upper ? lower : upper;
    };
    run(0, m - 1,
        make_recurrence<Pivot == 'v'>(rows_from<direction, packs>(a + first, lda, left), rotate));
    write_row(rows, end, held);
  });
}

// Loads of whole or single packs of a complex type's real factors.
template <int Count, class T>
pack<T> load_real(const real_of<T>* x) {
  const auto v = load<Count>(x);
  if constexpr (!is_complex<T>)
    return v;
  else
    return interleave_low<sizeof(real_of<T>)>(v, v);
}

// Rotation i turns element i of x and y: x = c*x + s*y, y = c*y - conj(s)*x.
template <int Count, class T>
QVX_INLINE inline void rotate(T* x, T* y, const real_of<T>* c, const T* s) {
  const pack<T> u = load<Count>(x), v = load<Count>(y), cosine = load_real<Count, T>(c),
                sine = load<Count>(s);
  store<Count>(x, cosine * u + level2::multiplier<T>(sine) * v);
  store<Count>(y, cosine * v - level2::multiplier<T>(level2::conjugated<T>(sine)) * u);
}

// A vector with a negative increment goes down from the address given.
template <class T>
void lartv(extent n, T* x, i64 incx, T* y, i64 incy, const real_of<T>* c, const T* s, i64 incc) {
  if (incx == 1 && incy == 1 && incc == 1)
    return each_pack<T>(
        n, [&](auto count, i64 i) QVX_INLINE { rotate<count>(x + i, y + i, c + i, s + i); });
  for (i64 i = 0; i < n; i++) rotate<1>(x + i * incx, y + i * incy, c + i * incc, s + i * incc);
}

}  // namespace qvx::lapack
