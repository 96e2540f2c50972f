// The Cholesky factorisation of small matrices: A = L * L'.
//
// A few columns at a time. First comes their triangle on the diagonal, which tells whether they
// have pivots. Then the rows below, each in registers from the first product to the last scaling.
#pragma once

#include <cmath>

#include "blas/level3/gemm/packing.h"
#include "common/side_by_side.h"

namespace qvx::lapack {

// What is left of x while products a * conj(b) are taken from it.
template <class T>
struct remainder {
  pack<T> value;
  remainder() = default;
  explicit remainder(pack<T> x) : value(x) {}
  void take(pack<T> a, T b) { value -= a * repeated<T>(b); }
  pack<T> result() const { return value; }
};
template <class R>
struct remainder<complex<R>> {
  pack<R> with_re, with_im = {};
  remainder() = default;
  explicit remainder(pack<R> x) : with_re(x) {}
  void take(pack<R> a, complex<R> b) {
    with_re -= a * repeated<R>(b.re);
    with_im += a * repeated<R>(b.im);
  }
  pack<R> result() const { return subtract_add<R>(with_re, exchanged(with_im)); }
};

// One of the strides is unit_stride: the rows' for a lower triangle, the columns' for an
// upper one, whose transpose is factorised. (A' = U' * conj(U), so nothing else changes.)
template <class T, class Row, class Column>
class cholesky {
  using R = real_of<T>;
  static constexpr int lanes = width<T>;
  static constexpr bool transposed = std::is_same_v<Column, unit_stride> && lanes > 1;

 public:
  cholesky(i64 n, T* a, Row row, Column column) : n_(n), a_(a), row_(row), column_(column) {}

  // Returns the one-based number of the first column that has no positive pivot, or 0. That column
  // is left without the share of those before it.
  i64 factorise() {
    constexpr int together = is_complex<T> ? 2 : 4;
    for (i64 j = 0; j < n_;)
      if (j + together <= n_ && factorise_columns<together>(j))
        j += together;
      else if (factorise_columns<1>(j))
        j++;
      else
        return j + 1;
    return 0;
  }

 private:
  template <int Columns>
  struct triangle {
    T entries[Columns][Columns];  // of L, row after row
    R reciprocals[Columns];       // of the diagonal
  };

  T* at(i64 i, i64 j) const { return a_ + i * row_ + j * column_; }

  // `Count` rows of some columns, a pack for each column.
  template <int Count, int Columns>
  QVX_INLINE void read(i64 i, i64 j, pack<T> (&x)[Columns]) const {
    if constexpr (Count == lanes)
      gemm::load_steps(at(i, j), row_, column_, x);
    else
      unroll<Columns>([&](auto c) QVX_INLINE { x[c] = gemm::gather<Count>(at(i, j + c), row_); });
  }
  template <int Count, int Columns>
  QVX_INLINE void write(i64 i, i64 j, const pack<T> (&x)[Columns]) const {
    if constexpr (transposed && Count == lanes && Columns % lanes == 0)
      unroll<Columns / lanes>([&](auto block) QVX_INLINE {
        pack<T> square[lanes];
        std::copy_n(x + block * lanes, lanes, square);
        transpose<T>(square);
        unroll<lanes>([&](auto r) QVX_INLINE { store(at(i + r, j + block * lanes), square[r]); });
      });
    else if constexpr (transposed)
      unroll<Columns>([&](auto c) QVX_INLINE {
        for (int r = 0; r < Count; r++) *at(i + r, j + c) = reinterpret_cast<const T*>(&x[c])[r];
      });
    else
      unroll<Columns>([&](auto c) QVX_INLINE { store<Count>(at(i, j + c), x[c]); });
  }

  // Rows of the columns from j on, less the share of the columns before them.
  template <int Count, int Columns, int Packs>
  QVX_INLINE void reduce(const i64 (&rows)[Packs], i64 j, pack<T> (&x)[Packs][Columns]) const {
    remainder<T> left[Packs][Columns];
    unroll<Packs>([&](auto p) QVX_INLINE {
      read<Count>(rows[p], j, x[p]);
      unroll<Columns>([&](auto c) QVX_INLINE { left[p][c] = remainder<T>(x[p][c]); });
    });
    const auto take = [&](auto steps, i64 k) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        pack<T> earlier[steps.value];
        read<Count>(rows[p], k, earlier);
        unroll<steps>([&](auto u) QVX_INLINE {
          unroll<Columns>([&](auto c)
                              QVX_INLINE { left[p][c].take(earlier[u], *at(j + c, k + u)); });
        });
      });
    };
    i64 k = 0;
    if constexpr (transposed)
      for (; k <= j - lanes; k += lanes) take(constant<lanes>{}, k);
    for (; k < j; k++) take(constant<1>{}, k);
    unroll<Packs>([&](auto p) QVX_INLINE {
      unroll<Columns>([&](auto c) QVX_INLINE { x[p][c] = left[p][c].result(); });
    });
  }

  // The triangle on the diagonal. Answers whether it has positive pivots. One that fails is written
  // only if it is a single element.
  template <int Columns>
  QVX_INLINE bool factorise_triangle(i64 j, triangle<Columns>& l) const {
    constexpr int count = std::min(Columns, lanes), packs = Columns / count;
    i64 rows[packs];
    for (int p = 0; p < packs; p++) rows[p] = j + p * count;
    pack<T> x[packs][Columns];
    reduce<count>(rows, j, x);
    for (int i = 0; i < Columns; i++)
      for (int c = 0; c <= i; c++)
        l.entries[i][c] = reinterpret_cast<const T*>(&x[i / count][c])[i % count];

    bool positive = true;
    for (int c = 0; c < Columns; c++) {
      const R square = real(l.entries[c][c]);
      positive = square > 0;
      if (Columns > 1 && !positive) return false;
      const R pivot = positive ? std::sqrt(square) : square;
      l.entries[c][c] = pivot;
      l.reciprocals[c] = positive ? 1 / pivot : 1;
      for (int i = c + 1; i < Columns; i++) l.entries[i][c] = l.entries[i][c] * l.reciprocals[c];
      for (int i = c + 1; i < Columns; i++)
        for (int k = c + 1; k <= i; k++) l.entries[i][k] -= l.entries[i][c] * conj(l.entries[k][c]);
    }
    for (int i = 0; i < Columns; i++)
      for (int c = 0; c <= i; c++) *at(j + i, j + c) = l.entries[i][c];
    return positive;
  }

  template <int Count, int Columns, int Packs>
  QVX_INLINE void solve_rows(const i64 (&rows)[Packs], i64 j, const triangle<Columns>& l) const {
    pack<T> x[Packs][Columns];
    reduce<Count>(rows, j, x);
    unroll<Columns>([&](auto c) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        unroll<c>([&](auto k)
                      QVX_INLINE { x[p][c] -= factor<T>(conj(l.entries[c][k])) * x[p][k]; });
        x[p][c] *= repeated<T>(l.reciprocals[c]);
      });
    });
    unroll<Packs>([&](auto p) QVX_INLINE { write<Count>(rows[p], j, x[p]); });
  }

  template <int Columns>
  bool factorise_columns(i64 j) const {
    triangle<Columns> l;
    const bool positive = factorise_triangle(j, l);
    if (Columns > 1 && !positive) return false;
    const i64 below = j + Columns, rows = n_ - below;
    if (rows < lanes)
      for (i64 i = below; i < n_; i++) solve_rows<1>({i}, j, l);
    else  // The last pack may take some rows of the one before it again.
      each_few_packs<2, T>(rows, [&](auto packs, i64 first) QVX_INLINE {
        i64 starts[packs.value];
        for (int p = 0; p < packs; p++)
          starts[p] = below + std::min<i64>(first + p * lanes, rows - lanes);
        solve_rows<lanes>(starts, j, l);
      });
    return positive;
  }

  i64 n_;
  T* a_;
  Row row_;
  Column column_;
};

template <bool Upper, class T>
void potrf(const char*, extent n, T* a, i64 lda, i64* info) {
  i64 failed;
  if constexpr (Upper)
    failed = cholesky(n, a, lda, unit_stride{}).factorise();
  else
    failed = cholesky(n, a, unit_stride{}, lda).factorise();
  if (failed != 0) *info = failed;
}

}  // namespace qvx::lapack
