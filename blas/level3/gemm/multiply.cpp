#include "blas/level3/gemm/multiply.h"

#include <bit>
#include <limits>

#include "blas/level3/gemm/block.h"
#include "blas/level3/gemm/buffers.h"
#include "blas/level3/gemm/thin.h"

namespace qvx::gemm {

namespace {

// The rows that `add_flat` has room for.
constexpr i64 most_flat = 12;

// Whether A's rows can be used where they are: they have to stay in the cache from one group of
// columns to the next.
template <class T>
bool is_ready(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a) {
  return (a.row == 1 || m == 1) && alpha.is_unit() &&
         (n <= tile<T>::columns || depth <= cached_at(a.column * i64(sizeof(T))));
}

template <class T>
void add_direct(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a,
                const matrix_view<const T>& b, const matrix_view<T>& c) {
  T copy[most_together<T> * deepest];
  const bool ready = is_ready(m, n, depth, alpha, a);
  direct_operands<T> x{depth, alpha,
                       copy,  ready ? a.column : most_together<T>,
                       b,     {ready && a.conjugate, b.conjugate, ready && alpha == T(-1)}};
  each_part<T>(m, [&](i64 i, i64 rows) {
    if (ready)
      x.a = a.at(i, 0);
    else
      alpha.with_packs(a.conjugate, [&](const auto& multiply) {
        make_columns(a.sub(i, 0), rows, depth, copy, most_together<T>, multiply);
      });
    add_rows<T, summation::as_tiles>[std::size_t(rows - 1)](n, x, c.at(i, 0), c.column);
  });
}

// The same for a C of a few rows, as C^T += B^T * (alpha*A)^T.
template <class T>
void add_flat(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a,
              const operand<T>& b, const matrix_view<T>& c) {
  T scaled[most_flat * deepest];
  for (i64 i = 0; i < m; i++)
    for (i64 l = 0; l < depth; l++) scaled[i * depth + l] = alpha * a(i, l);
  add_thin<T>(n, m, depth, T(1), b.transposed(), {scaled, 1, depth}, c.transposed());
}

template <class T>
void add_tiles(i64 k, const scalar<T>& alpha, const operand<T>& a, const operand<T>& b,
               const target<T>& to, workspace& work) {
  alignas(64) T own[stack_panels * deepest * width<T>];
  const i64 most_depth = std::min(depth_block<T>(k), k);
  const auto rows_in = [&](i64 bytes) {
    return bytes / i64(sizeof(T)) / most_depth / tile<T>::rows * tile<T>::rows;
  };
  T* panels = own;
  i64 most_rows = rows_in(sizeof own);
  if (to.rows > most_rows && to.columns > 100)
    if (void* more = work.get()) panels = static_cast<T*>(more), most_rows = rows_in(work.bytes);
  for (i64 l = 0; l < k; l += most_depth) {
    const i64 depth = std::min(most_depth, k - l);
    each_packed_block(a.sub(0, l), depth, alpha, panels, most_rows, to,
                      [&](const packed_rows<T>& packed, const target<T>& rows) {
                        add_strips(depth, packed, b.sub(l, 0), rows);
                      });
  }
}

enum class way { tiles, direct, thin, flat };

// The fastest way, by what each does for a block of the depth. A pack of A times a number of B
// costs 7; the other weights were measured beside it.
template <class T>
way fastest(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const operand<T>& a,
            const operand<T>& b, bool has_columns) {
  constexpr i64 numbers = is_complex<T> ? 2 : 1, never = std::numeric_limits<i64>::max() / 2;
  const auto parts = [](i64 count, i64 size) { return (count + size - 1) / size; };
  const i64 packs = parts(m, width<T>), strips = parts(n, tile<T>::columns);

  const i64 tiles = depth * (5 * packs * strips * tile<T>::numbers + 26 * packs + 27 * n);

  // In each step it reads a line here and there. Those that don't stay are read again.
  const auto lines = [&](std::ptrdiff_t stride) {
    return depth > cached_at(stride * i64(sizeof(T))) ? 16 : 8;
  };
  const i64 reads = (a.view.row == 1 ? lines(a.view.column) : 0) +
                    (b.view.column == 1 ? lines(b.view.row) * strips : 0);
  const i64 copies = is_ready(m, n, depth, alpha, a.view) ? 0 : 23 * packs;
  const i64 direct =
      depth * (7 * packs * n * numbers + copies + reads * parts(m, most_together<T>));

  const auto thin = [&](i64 rows, i64 columns, const operand<T>& x, const operand<T>& y) {
    // A triangle is copied in part for each few columns.
    if (rows < width<T> || !y.is_whole() || (!x.is_whole() && columns > thin_columns)) return never;
    const std::ptrdiff_t row = row_distance(x);
    const i64 times =  // without a division
        row == 1 ? 1 : 1 + ((rows - 1) >> std::countr_zero(std::uint64_t(rows_together<T>(row))));
    return 600 + columns * (depth * numbers * (7 * parts(rows, width<T>) + 16 * times) +
                            72 * parts(rows, width<T>));
  };
  const i64 costs[] = {tiles, has_columns && a.is_whole() && b.is_whole() ? direct : never,
                       thin(m, n, a, b),
                       m > most_flat ? never : thin(n, m, b.transposed(), a) + 9 * m * depth};
  return way(std::min_element(std::begin(costs), std::end(costs)) - std::begin(costs));
}

}  // namespace

template <class T>
void multiply(shape part, i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work) {
  if (m < 1 || n < 1 || k < 1) return;
  // C^T += B^T * A^T, so that a tile's rows are contiguous. A column whose strides are both one is
  // a row that was transposed.
  if (c.column == 1 && (c.row != 1 || m > n))
    return multiply(transposed(part), n, m, k, alpha, b.transposed(), a.transposed(),
                    c.transposed(), work);

  const way how = part == shape::full
                      ? fastest<T>(m, n, std::min(k, deepest), alpha, a, b, c.row == 1)
                      : way::tiles;
  if (how == way::tiles) return add_tiles(k, alpha, a, b, target<T>{c, m, n, part}, work);
  for (i64 l = 0, most_depth = depth_block<T>(k); l < k; l += most_depth) {
    const i64 depth = std::min(most_depth, k - l);
    const operand<T> x = a.sub(0, l), y = b.sub(l, 0);
    if (how == way::direct)
      add_direct(m, n, depth, alpha, x.view, y.view, c);
    else if (how == way::thin)
      add_thin(m, n, depth, alpha, x, y.view, c);
    else
      add_flat(m, n, depth, alpha, x.view, y, c);
  }
}

QVX_ALL_TYPES(QVX_MULTIPLY, )

}  // namespace qvx::gemm
