// Sparse matrices of small square blocks, and what their products and solves consist of. C grows by
//
//   add_products      alpha * (what the blocks in some of A's rows stand for) * B
//   add_triangle      alpha * (what one triangle of a block stands for) * B
//   solve_triangle    solves with one triangle of a block, in place
//
// A block of order 1 is an element, so this is also how a CSR matrix meets a dense one.
//
// Only what is asked for is read: a NaN elsewhere, or in B beside it, doesn't matter. In a row of C
// the products are summed in the order of storage and multiplied by alpha at the end; each
// transposed block adds the sum of its values times alpha*B. So an element has the same bits
// whatever the number of columns, the order of a block's values and the width of the integers.
#pragma once

#include <algorithm>
#include <cstring>
#include <limits>
#include <type_traits>

#include "common/cache.h"
#include "common/integers.h"
#include "common/matrix_view.h"
#include "common/unroll.h"
#include "spblas/entries.h"
#include "spblas/row_batches.h"

namespace qvx::spblas {

// Rows or columns from `first` on, `end` excluded.
struct range {
  i64 first = 0, end = 0;

  i64 size() const { return std::max<i64>(end - first, 0); }
  range times(i64 n) const { return {first * n, end * n}; }
  // The least one that has both.
  range with(range other) const {
    if (size() == 0 || other.size() == 0) return size() == 0 ? other : *this;
    return {std::min(first, other.first), std::max(end, other.end)};
  }
};

// The rows of a sparse matrix of blocks. Rows and columns are those of blocks and count from 0.
// Some loops know the order when they are compiled; it is a constant<> there.
template <class T, class I, class Order = i64>
struct block_rows {
  const T* values;
  const I* columns;
  const I* row_begin;
  const I* row_end;
  i64 origin;    // what the positions in row_begin and row_end count from
  i64 base;      // what the stored columns count from
  bool by_rows;  // a block's values
  Order order;
  const row_batches* batches = nullptr;  // for elements whose rows go in batches

  i64 begin(i64 row) const { return row_begin[row] - origin; }
  i64 end(i64 row) const { return row_end[row] - origin; }
  bool rows_adjoin() const { return row_end == row_begin + 1; }
  i64 column(i64 position) const { return columns[position] - base; }
  matrix_view<const T> block(i64 position) const {
    return {values + position * order * order, down(), right()};
  }
  // From a block's value to the next in its column, and in its row.
  i64 down() const { return by_rows ? i64(order) : 1; }
  i64 right() const { return by_rows ? 1 : i64(order); }

  template <class Known>
  block_rows<T, I, Known> with_order(Known known) const {
    return {values, columns, row_begin, row_end, origin, base, by_rows, known, batches};
  }

  // body(position, column) for the blocks of a row on some of the diagonals. Columns are left as
  // they are stored: whatever they index is moved back by the base. Says whether there are any.
  template <class Body>
  QVX_INLINE bool each_block(i64 row, diagonals which, const Body& body) const {
    // Without a sign, so that the sums may wrap around.
    const std::uint64_t first = which.first, size = which.last - first, start = base + row + first;
    const i64 p_end = end(row);
    bool any = false;
    const auto visit = [&](i64 p) QVX_INLINE {
      const i64 column = columns[p];
      if (column - start > size) return;
      body(p, column);
      any = true;
    };
    if constexpr (std::is_same_v<Order, constant<1>>) {
      // The test would take as long as a few products of an element.
      if (which.all()) {
#pragma GCC unroll 2
        for (i64 p = begin(row); p < p_end; p++) body(p, columns[p]);
        return begin(row) < p_end;
      }
#pragma GCC unroll 4  // so that the speed doesn't depend on the loop's place in the cache's lines
      for (i64 p = begin(row); p < p_end; p++) visit(p);
    } else {
      for (i64 p = begin(row); p < p_end; p++) visit(p);
    }
    return any;
  }

  // body(constant<r>, position, column) for all blocks of two rows, one of each in turn for as long
  // as both last: a row alone would wait for its last addition. Says whether both have any.
  template <class Body>
  QVX_INLINE bool each_of_two(i64 row, const Body& body) const {
    const constant<0> upper;
    const constant<1> lower;
    i64 p = begin(row), q = begin(row + 1);
    const i64 p_end = end(row), q_end = end(row + 1), both = std::min(p_end - p, q_end - q);
    for (i64 k = 0; k < both; k++, p++, q++) body(upper, p, columns[p]), body(lower, q, columns[q]);
    for (; p < p_end; p++) body(upper, p, columns[p]);
    for (; q < q_end; q++) body(lower, q, columns[q]);
    return both > 0;
  }

  // Whether each_block has any. In sorted rows it stands at one of the ends.
  QVX_INLINE bool has_blocks(i64 row, diagonals which) const {
    i64 p = begin(row);
    const i64 p_end = end(row);
    if (which.all() || p >= p_end) return p < p_end;
    if (which.has(column(p_end - 1) - row)) return true;
    while (p < p_end && !which.has(column(p) - row)) p++;
    return p < p_end;
  }

  // The columns between which the first `rows` rows have their blocks. Rows that follow each other
  // in memory are taken as one.
  range find_columns(i64 rows) const {
    using lanes [[gnu::vector_size(16)]] = I;
    constexpr int size = 16 / sizeof(I);
    constexpr lanes greatest = lanes{} + std::numeric_limits<I>::max();
    constexpr int count = 4;  // independent chains
    lanes least[count], most[count];
    std::fill_n(least, count, greatest);
    std::fill_n(most, count, ~greatest);
    const auto add = [&](int k, lanes v) QVX_INLINE {
      least[k] = v < least[k] ? v : least[k];
      most[k] = v > most[k] ? v : most[k];
    };
    for (i64 i = 0; i < rows;) {
      i64 p = begin(i), p_end = std::max(end(i), p);
      for (i++; i < rows && begin(i) == p_end; i++) p_end = std::max(end(i), p_end);
      for (; p + count * size <= p_end; p += count * size)
        unroll<count>([&](auto k) QVX_INLINE {
          lanes v;
          std::memcpy(&v, columns + p + k * size, sizeof(v));
          add(k, v);
        });
      for (; p < p_end; p++) add(0, lanes{} + columns[p]);
    }
    I first = greatest[0], last = ~first;
    for (int k = 0; k < count * size; k++) {
      first = std::min(first, least[k / size][k % size]);
      last = std::max(last, most[k / size][k % size]);
    }
    return first <= last ? range{first - base, last - base + 1} : range{};
  }

  // Whether the first `rows` rows are more than a core's own caches hold. Only the end of the last
  // one is read: those before a slice may not be there. Asking ahead may be in vain, but that costs
  // little beside a block that isn't there.
  bool is_large(i64 rows) const {
    return rows > 0 && end(rows - 1) * order * order > own_cache / i64(sizeof(T));
  }

  // Asks for as much as a block, a little further on. Whoever goes over the blocks with a few
  // of their rows at a time leaves gaps, and the processor doesn't see what comes.
  QVX_INLINE void fetch_ahead(i64 position) const {
    const char* const ahead = reinterpret_cast<const char*>(block(position).data) + 8192;
    for (i64 k = 0; k < order * order * i64(sizeof(T)); k += 64)
      _mm_prefetch(ahead + k, _MM_HINT_T0);
  }

  // The first `rows` rows and their blocks.
  i64 count_steps(i64 rows) const {
    i64 count = rows;
    for (i64 i = 0; i < rows; i++) count += std::max<i64>(end(i) - begin(i), 0);
    return count;
  }

  // body(first, end) for pieces of the rows that stay in the cache while several loops go over
  // them.
  template <class Body>
  void in_pieces(i64 first, i64 end, const Body& body) const {
    const i64 rows = std::max<i64>(256 / (order * order), 1);
    for (; first < end; first += rows) body(first, std::min(first + rows, end));
  }
};

// B and C with contiguous rows. They may be one matrix, as long as no row is read and written at
// once.
template <class T>
struct dense_operands {
  const T* b;
  i64 ldb;
  T* c;
  i64 ldc, columns;

  dense_operands rows_from(i64 row) const {
    return {b + row * ldb, ldb, c + row * ldc, ldc, columns};
  }
  // A single column is a plain vector.
  bool are_vectors() const { return columns == 1 && ldb == 1 && ldc == 1; }
};

// Blocks on the main diagonal have the role of those beside it, but are never mirrored as well.
template <class T, class I>
void add_products(const block_rows<T, I>& a, i64 first, i64 end, const entry_roles& roles, T alpha,
                  const dense_operands<T>& to);
// For elements that aren't mirrored, with B and C whose columns are contiguous instead.
template <class T, class I>
void add_to_columns(const block_rows<T, I>& a, i64 first, i64 end, diagonals which, role use,
                    T alpha, const dense_operands<T>& to);

// For a single block, whose rows B and C begin with.
template <class T>
void add_triangle(matrix_view<const T> a, i64 order, entry_roles roles, T alpha,
                  const dense_operands<T>& to);
template <class T>
void solve_triangle(matrix_view<const T> a, i64 order, bool lower, bool unit,
                    const dense_operands<T>& x);

}  // namespace qvx::spblas
