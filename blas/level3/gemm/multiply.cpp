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
              const matrix_view<const T>& b, const matrix_view<T>& c) {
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
way fastest(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a,
            const matrix_view<const T>& b, bool has_columns) {
  constexpr i64 numbers = is_complex<T> ? 2 : 1, never = std::numeric_limits<i64>::max();
  const auto parts = [](i64 count, i64 size) { return (count + size - 1) / size; };
  const i64 packs = parts(m, width<T>), strips = parts(n, tile<T>::columns);

  const i64 tiles = depth * (5 * packs * strips * tile<T>::numbers + 26 * packs + 27 * n);

  // In each step it reads a line here and there. Those that don't stay are read again.
  const auto lines = [&](std::ptrdiff_t stride) {
    return depth > cached_at(stride * i64(sizeof(T))) ? 16 : 8;
  };
  const i64 reads =
      (a.row == 1 ? lines(a.column) : 0) + (b.column == 1 ? lines(b.row) * strips : 0);
  const i64 copies = is_ready(m, n, depth, alpha, a) ? 0 : 23 * packs;
  const i64 direct =
      depth * (7 * packs * n * numbers + copies + reads * parts(m, most_together<T>));

  const auto thin = [&](i64 rows, i64 columns, std::ptrdiff_t row) {
    const i64 times =  // without a division
        row == 1 ? 1 : 1 + ((rows - 1) >> std::countr_zero(std::uint64_t(rows_together<T>(row))));
    return 600 + columns * (depth * numbers * (7 * parts(rows, width<T>) + 16 * times) +
                            72 * parts(rows, width<T>));
  };
  const i64 costs[] = {
      tiles, has_columns ? direct : never, m < width<T> ? never : thin(m, n, a.row),
      n < width<T> || m > most_flat ? never : thin(n, m, b.column) + 9 * m * depth};
  return way(std::min_element(std::begin(costs), std::end(costs)) - std::begin(costs));
}

}  // namespace

template <class T>
void multiply(shape part, i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work) {
  if (m < 1 || n < 1 || k < 1) return;
  if (c.row != 1 && c.column == 1)  // C^T += B^T * A^T, so that a tile's rows are contiguous
    return multiply(transposed(part), n, m, k, alpha, b.transposed(), a.transposed(),
                    c.transposed(), work);

  const bool whole = part == shape::full && a.stored == shape::full && b.stored == shape::full;
  const way how = whole ? fastest<T>(m, n, std::min(k, deepest), alpha, a.view, b.view, c.row == 1)
                        : way::tiles;
  if (how == way::tiles) return add_tiles(k, alpha, a, b, target<T>{c, m, n, part}, work);
  const auto add = how == way::thin   ? &add_thin<T>
                   : how == way::flat ? &add_flat<T>
                                      : &add_direct<T>;
  for (i64 l = 0, most_depth = depth_block<T>(k); l < k; l += most_depth)
    add(m, n, std::min(most_depth, k - l), alpha, a.view.sub(0, l), b.view.sub(l, 0), c);
}

QVX_ALL_TYPES(QVX_MULTIPLY, )

}  // namespace qvx::gemm
