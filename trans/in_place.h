// A := alpha * op(A) in one array.
#pragma once

#include "common/memory.h"
#include "qvx/trans.h"
#include "trans/copy.h"

namespace qvx::trans {

// A square here and its mirror image trade places.
template <int Size, class T, class Change>
QVX_INLINE inline void exchange(T* here, T* there, std::ptrdiff_t ld, const Change& change) {
  const auto load = [&](T* from) QVX_INLINE {
    return term<T, unit_stride, std::ptrdiff_t, Change>{{from, {}, ld}, change}
        .template load<Size, Size>();
  };
  const auto x = load(here), y = load(there);
  unroll<Size>([&](auto k) QVX_INLINE {
    store<Size>(there + k * ld, x.row[k]);
    store<Size>(here + k * ld, y.row[k]);
  });
}

// The same for whole blocks.
template <class T, class Change>
QVX_INLINE inline void exchange_blocks(T* here, T* there, std::ptrdiff_t ld, const Change& change) {
  constexpr int size = width<T>;
#pragma GCC unroll 1
  for (int i = 0; i < block<T>; i += size)
#pragma GCC unroll 4
    for (int j = 0; j < block<T>; j += size)
      exchange<size>(here + i * ld + j, there + j * ld + i, ld, change);
}

// A block on the diagonal.
template <class T, class Change>
QVX_INLINE inline void transpose_block(T* a, std::ptrdiff_t ld, const Change& change) {
  constexpr int size = width<T>;
  unroll<block<T> / size>([&](auto i) QVX_INLINE {
    unroll<i + 1>([&](auto j) QVX_INLINE {
      exchange<size>(a + size * (i * ld + j), a + size * (j * ld + i), ld, change);
    });
  });
}

// Transposes a thread's share of the whole blocks of a square matrix.
//
// Blocks go by along diagonals: a store and a soon following load whose addresses differ by a
// multiple of 4096 bytes would wait for each other, as those in one row or column may do.
template <class T, class Change>
void transpose_blocks(i64 n, T* a, i64 ld, int thread, int threads, const Change& change) {
  constexpr int side = block<T>, tile = 4;
  const bool distant = is_distant<T>(n * n);
  const i64 blocks = n / side, next = 2 * side * (ld + 1);
  i64 number = 0;
  for (i64 top = 0; top < blocks; top += tile)
    for (i64 left = top; left < blocks; left += tile) {
      if (number++ % threads != thread) continue;
      const i64 height = std::min<i64>(tile, blocks - top);
      for (int diagonal = 0; diagonal < height; diagonal++)
        for (int k = 0; k < height; k++) {
          const i64 row = top + k, column = left + (k + diagonal) % tile;
          if (column >= blocks || row > column) continue;
          T* const here = a + (row * ld + column) * side;
          T* const there = a + (column * ld + row) * side;
          if (distant) prefetch_block(here + next, ld), prefetch_block(there + next, ld);
          if (row == column)
            transpose_block(here, ld, change);
          else
            exchange_blocks(here, there, ld, change);
        }
    }
}

template <class T>
void transpose_share(i64 n, T* a, i64 lda, std::int32_t thread, std::int32_t threads) {
  transpose_blocks(n, a, lda, thread, threads, conjugation<T>(false));
}

template <class T, class Change>
void transpose_square(i64 n, T* a, i64 ld, const Change& change) {
  if (n >= block<T>) transpose_blocks(n, a, ld, 0, 1, change);
  i64 i = n / block<T> * block<T>;
  const auto exchange_rows = [&](auto size) QVX_INLINE {
    for (; i <= n - size; i += size)
      for (i64 j = 0; j <= i; j += size) exchange<size>(a + i * ld + j, a + j * ld + i, ld, change);
  };
  exchange_rows(constant<width<T>>{});
  exchange_rows(constant<1>{});
}

// Without memory for a copy the elements move along the cycles of
//   (line i, place j) at i * lda + j  ->  j * ldb + i.
template <class T, class Change>
void transpose_by_cycles(i64 rows, i64 columns, T* a, i64 lda, i64 ldb, const Change& change) {
  const auto next = [=](i64 place) { return place / lda + place % lda * ldb; };
  const auto in_matrix = [=](i64 place) { return place % lda < columns && place / lda < rows; };
  // A cycle is moved when its first element comes up.
  const auto is_first = [&](i64 start) {
    i64 place = next(start);
    while (place > start || !in_matrix(place)) place = next(place);
    return place == start;
  };
  for (i64 i = 0; i < rows; i++)
    for (i64 start = i * lda; start < i * lda + columns; start++) {
      if (!is_first(start)) continue;
      i64 place = start;
      T moving = a[start];
      bool is_element = true;  // or what lies between the lines
      do {
        place = next(place);
        const bool next_is_element = in_matrix(place);
        const T value = next_is_element ? a[place] : T();
        if (is_element) store<1>(a + place, change(load<1>(&moving)));
        moving = value, is_element = next_is_element;
      } while (place != start);
    }
}

template <class T, class Change>
void transpose_any(i64 rows, i64 columns, T* a, i64 lda, i64 ldb, const Change& change) {
  const buffer<T> result(rows * columns);
  if (!result) return transpose_by_cycles(rows, columns, a, lda, ldb, change);
  copy<T>(columns, rows, {a, 1, lda}, {result.get(), rows, 1}, change);
  copy<T>(columns, rows, {result.get(), rows, 1}, {a, ldb, 1}, conjugation<T>(false));
}

template <class T, signature::square_driver<T>* Parallel>
void imatcopy(char ordering, char letter, i64 rows, i64 columns, T alpha, T* a, i64 lda, i64 ldb) {
  const operation op(letter);
  if (!op.is_known() || rows <= 0 || columns <= 0) return;
  const bool is_square = rows == columns && lda == ldb;
  const bool only_transposes = op.transposes() && !(is_complex<T> && op.conjugates());
  const bool any_ordering = is_square && (only_transposes || rows == lda);
  if (!is_ordering(ordering) && !any_ordering) return;
  if (upper(ordering) == 'C') std::swap(rows, columns);

  // Fixed: the core sees which squares it gets.
  if (is_square && only_transposes && alpha == T(1) && rows > 64 &&
      Parallel(rows, a, lda, &transpose_share<T>))
    return;
  if (op.transposes())
    return op.with_change(alpha, [&](const auto& change) {
      if (is_square)
        transpose_square(rows, a, lda, change);
      else
        transpose_any(rows, columns, a, lda, ldb, change);
    });
  const lines<T> result{a, ldb, {}};
  const term<T, std::ptrdiff_t, unit_stride, scaling<T>> old{{a, lda, {}},
                                                             {alpha, op.conjugates()}};
  if (lda >= ldb)
    fill_lines(rows, columns, result, old);
  else
    fill_lines<true>(rows, columns, result, old);
}

}  // namespace qvx::trans
