// Triangular systems with many right-hand sides, which the solutions replace.
#pragma once

#include <type_traits>

#include "solve.h"

namespace qvx::spblas::csr {

// A dense matrix of which neighbouring columns are taken in packs, or one alone.
template <class T, bool RowsContiguous>
struct panel {
  T* cells;
  std::int64_t ld;

  T* at(std::int64_t row, std::int64_t column) const {
    return RowsContiguous ? cells + row * ld + column : cells + row + column * ld;
  }

  // The i-th pack of a row from an element on.
  template <bool One>
  pack<T> load(const T* from, int i) const {
    if constexpr (One) return qvx::load<1>(from);
    if constexpr (RowsContiguous) return qvx::load(from + i * width<T>);
    const std::int64_t columns[] = {0, ld, 2 * ld, 3 * ld};
    return gather(from + i * width<T> * ld, columns);
  }

  template <bool One>
  void store(T* to, int i, pack<T> v) const {
    if constexpr (One)
      qvx::store<1>(to, v);
    else if constexpr (RowsContiguous)
      qvx::store(to + i * width<T>, v);
    else
      for (int j = 0; j < width<T>; j++) {
        qvx::store<1>(to + (i * width<T> + j) * ld, v);
        v = pack<T>(_mm_bsrli_si128(__m128i(v), sizeof(T)));
      }
  }
};

// Calls part(column, packs) for all columns from first to last, with as many packs as fit into the
// registers, then with fewer, then without any for single columns.
template <class T, int Packs = 8, class Part>
void for_columns(std::int64_t first, std::int64_t last, Part part) {
  constexpr int count = Packs == 0 ? 1 : Packs * width<T>;
  for (; first + count <= last; first += count) part(first, std::integral_constant<int, Packs>());
  if constexpr (Packs > 0) for_columns<T, Packs / 2>(first, last, part);
}

// The columns of row r, for which the entries from begin to end are to be used.
template <int Packs, bool RowsContiguous, class T, class I>
void solve_part(csr_rows<T, I> a, std::int64_t begin, std::int64_t end, triangle t,
                const pivot<T>& divisor, panel<T, RowsContiguous> b, std::int64_t r,
                std::int64_t column) {
  constexpr bool one = Packs == 0;
  constexpr int packs = one ? 1 : Packs;
  T* const own = b.at(r, column);
  pack<T> x[packs];
#pragma GCC unroll 8
  for (int i = 0; i < packs; i++) x[i] = b.template load<one>(own, i);
  const auto divide = [&] {
    if (t.unit) return;
#pragma GCC unroll 8
    for (int i = 0; i < packs; i++) x[i] = divisor.divide(x[i]);
  };
  [[maybe_unused]] const real_of<T> sign = t.conjugate ? -1 : 1;
  const auto entry = [&](std::int64_t k) {
    T v = a.values[k];
    if constexpr (is_complex<T>) v.im *= sign;
    return factor<T>(v);
  };
  if (t.transposed) {
    divide();
    for (std::int64_t k = begin; k < end; k++) {
      const factor<T> v = entry(k);
      T* const other = b.at(a.columns[k] - a.base, column);
#pragma GCC unroll 8
      for (int i = 0; i < packs; i++)
        b.template store<one>(other, i, b.template load<one>(other, i) - v * x[i]);
    }
  } else {
    for (std::int64_t k = begin; k < end; k++) {
      const factor<T> v = entry(k);
      T* const other = b.at(a.columns[k] - a.base, column);
#pragma GCC unroll 8
      for (int i = 0; i < packs; i++) x[i] -= v * b.template load<one>(other, i);
    }
    divide();
  }
#pragma GCC unroll 8
  for (int i = 0; i < packs; i++) b.template store<one>(own, i, x[i]);
}

// op(A)*X = B for the columns from first on, `last` excluded.
template <bool RowsContiguous, class T, class I>
void solve(csr_rows<T, I> a, std::int64_t n, triangle t, std::int64_t first, std::int64_t last,
           panel<T, RowsContiguous> b) {
  const auto pivot_of = [&](T divisor) { return pivot<T>(t.conjugate ? conj(divisor) : divisor); };
  if constexpr (RowsContiguous)
    sweep(a, n, t, [&](std::int64_t r, std::int64_t begin, std::int64_t end, T divisor) {
      const pivot<T> d = pivot_of(divisor);
      for_columns<T>(first, last, [&](std::int64_t column, auto packs) {
        solve_part<packs>(a, begin, end, t, d, b, r, column);
      });
    });
  else
    // Columns that lie apart are solved one stretch after the other, so that they stay in the
    // cache.
    for_columns<T>(first, last, [&](std::int64_t column, auto packs) {
      if constexpr (packs == 0)
        solve(a, n, t, b.at(0, column));
      else
        sweep(a, n, t, [&](std::int64_t r, std::int64_t begin, std::int64_t end, T divisor) {
          solve_part<packs>(a, begin, end, t, pivot_of(divisor), b, r, column);
        });
    });
}

// The same for a diagonal matrix: B is multiplied by alpha/op(d), formed once in a row.
template <bool RowsContiguous, class T, class I>
void solve_diagonal(csr_rows<T, I> a, std::int64_t n, bool conjugate, T alpha, std::int64_t first,
                    std::int64_t last, panel<T, RowsContiguous> b) {
  for (std::int64_t r = 0; r < n; r++) {
    const std::int64_t diagonal = find_from(I(r + a.base), a, a.begin(r), a.end(r));
    const T d = diagonal < a.end(r) ? a.values[diagonal] : T(0);
    T quotient;
    qvx::store<1>(&quotient, pivot<T>(conjugate ? conj(d) : d).divide(load<1>(&alpha)));
    const factor<T> f(quotient);
    for_columns<T, 1>(first, last, [&](std::int64_t column, auto packs) {
      constexpr bool one = packs == 0;
      T* const own = b.at(r, column);
      b.template store<one>(own, 0, f * b.template load<one>(own, 0));
    });
  }
}

}  // namespace qvx::spblas::csr
