#include "multiply.h"

#include "buffers.h"
#include "pack.h"

namespace qvx::gemm {

namespace {

// One tile of C: where it begins, how much of it there is, and where the diagonal runs.
template <class T>
struct target {
  matrix_view<T> c;
  std::int64_t rows, columns;
  shape part;
  std::int64_t below;  // row - column of the first element

  bool has(std::int64_t i, std::int64_t j) const {
    return part == shape::lower ? i + below >= j : part == shape::upper ? i + below <= j : true;
  }
  bool empty() const {
    return !has(part == shape::lower ? rows - 1 : 0, part == shape::upper ? columns - 1 : 0);
  }
  bool whole() const { return has(0, columns - 1) && has(rows - 1, 0); }
};

// C += panels * strip for one tile.
template <int Vectors, class T>
__attribute__((noinline)) void add_tile(std::int64_t depth, const vector<T>* panels,
                                        std::ptrdiff_t gap, const cell* strip,
                                        const target<T>& to) {
  using V = vector<T>;
  constexpr int height = tile<T>::height, columns = tile<T>::columns;
  V sums[tile<T>::numbers][Vectors];
  accumulate<T>(depth, panels, gap, strip, sums);
  const auto each_vector = [&](auto&& use) __attribute__((always_inline)) {
    unroll<columns>([&](auto j) __attribute__((always_inline)) {
      unroll<Vectors>([&](auto v) __attribute__((always_inline)) {
        use(j, v * height, column_sum<T>(sums, j, v));
      });
    });
  };
  if (to.c.row == 1 && to.rows == Vectors * height && to.columns == columns && to.whole()) {
    each_vector([&](int j, int i, V sum) __attribute__((always_inline)) {
      auto* at = reinterpret_cast<real_of<T>*>(to.c.at(i, j));
      store(at, load(at) + sum);
    });
  } else {
    T sum_of[columns][Vectors * height];
    each_vector([&](int j, int i, V sum) __attribute__((always_inline)) {
      store(reinterpret_cast<real_of<T>*>(&sum_of[j][i]), sum);
    });
    for (std::int64_t j = 0; j < to.columns; j++)
      for (std::int64_t i = 0; i < to.rows; i++)
        if (to.has(i, j)) *to.c.at(i, j) += sum_of[j][i];
  }
}

}  // namespace

template <class T>
void multiply(shape part, std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace&) {
  using V = vector<T>;
  using tile = gemm::tile<T>;
  if (c.row != 1 && c.column == 1) {  // C^T += B^T * A^T, so that a tile's rows are contiguous
    const auto left = b.transposed();
    b = a.transposed(), a = left, c = c.transposed(), part = transposed(part);
    std::swap(m, n);
  }
  constexpr std::int64_t deepest = 256, most_panels = 30;
  alignas(64) V panels[most_panels * deepest];
  alignas(64) cell strip[deepest * tile::numbers];
  for (std::int64_t l = 0, kb = depth_block<T>(k); l < k; l += kb) {
    const std::int64_t depth = std::min(kb, k - l);
    for (std::int64_t i = 0; i < m; i += most_panels * tile::height) {
      const std::int64_t rows = std::min(most_panels * tile::height, m - i);
      pack_panels(a.sub(i, l), rows, depth, alpha, panels, depth);
      for (std::int64_t j = 0; j < n; j += tile::columns) {
        const std::int64_t columns = std::min<std::int64_t>(tile::columns, n - j);
        pack_strip(b.sub(l, j), depth, columns, strip);
        for (std::int64_t r = 0; r < rows; r += tile::rows) {
          const target<T> to{c.sub(i + r, j), std::min<std::int64_t>(tile::rows, rows - r), columns,
                             part, i + r - j};
          if (to.empty()) continue;
          const V* first = panels + r / tile::height * depth;
          if (to.rows > 2 * tile::height)
            add_tile<3>(depth, first, depth, strip, to);
          else if (to.rows > tile::height)
            add_tile<2>(depth, first, depth, strip, to);
          else
            add_tile<1>(depth, first, depth, strip, to);
        }
      }
    }
  }
}

template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, float, operand<float>,
                       operand<float>, matrix_view<float>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, double, operand<double>,
                       operand<double>, matrix_view<double>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cfloat, operand<cfloat>,
                       operand<cfloat>, matrix_view<cfloat>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cdouble, operand<cdouble>,
                       operand<cdouble>, matrix_view<cdouble>, workspace&);

}  // namespace qvx::gemm
