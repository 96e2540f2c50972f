#include "blas/level3/gemm/multiply.h"

#include "blas/level3/gemm/block.h"
#include "blas/level3/gemm/buffers.h"
#include "blas/level3/gemm/thin.h"

namespace qvx::gemm {

namespace {

// Where products without packing end to be faster, by measurement.
template <class T>
constexpr i64 most_direct_rows = std::is_same_v<T, double> ? 72 : 28;
template <class T>
constexpr i64 most_thin = is_complex<T> ? 5 : 8;  // columns
template <class T>
constexpr i64 most_flat = is_complex<T> ? 8 : 4;  // rows

// How many of these vectors want the same places in the cache: those that lie whole pages apart.
template <class T>
i64 competing(i64 vectors, std::ptrdiff_t stride) {
  const auto bytes = stride * std::ptrdiff_t(sizeof(T));
  return bytes % 4096 == 0 ? vectors : bytes % 2048 == 0 ? vectors / 2 : 0;
}

// A's rows are used where they are if they can be.
template <class T>
void add_direct(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a,
                const matrix_view<const T>& b, const matrix_view<T>& c) {
  T copy[most_together<T> * deepest];
  const bool stays = n <= tile<T>::columns || competing<T>(depth, a.column) < 8;
  const bool ready = (a.row == 1 || m == 1) && alpha.is_unit() && stays;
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
  T scaled[most_flat<T> * deepest];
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

}  // namespace

template <class T>
void multiply(shape part, i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work) {
  if (m < 1 || n < 1 || k < 1) return;
  if (c.row != 1 && c.column == 1)  // C^T += B^T * A^T, so that a tile's rows are contiguous
    return multiply(transposed(part), n, m, k, alpha, b.transposed(), a.transposed(),
                    c.transposed(), work);

  // One to three rows may leave packs partly empty, which columns fill.
  const bool few_rows = m <= 3 && m % width<T> != 0 && n >= 8 * m;
  // For a few columns, rows of A aren't worth a copy.
  const bool few_columns = n <= tile<T>::columns && m >= 4 * width<T> && a.view.row != 1;
  // Read in place, B has to stay in the cache.
  const bool in_reach = n * std::min(k, deepest) <= 128 * deepest;
  const bool stays = m <= most_together<T> || competing<T>(k, b.view.row) < 12;
  const bool small = (m <= most_direct_rows<T> && stays) || k <= 12 ||
                     (n <= most_thin<T> && m * k * i64(sizeof(T)) <= 512 << 10);
  const bool direct = c.row == 1 && !few_rows && !few_columns && in_reach && small;
  const bool thin = !direct && n <= most_thin<T> && (few_columns || m > most_direct_rows<T>);
  const bool flat = !direct && m <= most_flat<T> && (few_rows || n > 128);
  if (part != shape::full || a.stored != shape::full || b.stored != shape::full ||
      !(thin || flat || direct))
    return add_tiles(k, alpha, a, b, target<T>{c, m, n, part}, work);
  const auto add = thin ? &add_thin<T> : flat ? &add_flat<T> : &add_direct<T>;
  for (i64 l = 0, most_depth = depth_block<T>(k); l < k; l += most_depth)
    add(m, n, std::min(most_depth, k - l), alpha, a.view.sub(0, l), b.view.sub(l, 0), c);
}

QVX_ALL_TYPES(QVX_MULTIPLY, )

}  // namespace qvx::gemm
