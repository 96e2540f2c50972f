// Products of dense blocks, by tiles of the result that stay in registers.
#pragma once

#include "common/matrix_view.h"
#include "spblas/dense_matrix.h"

namespace qvx::sparse {

// A square block whose values lie by rows or by columns.
template <class T>
matrix_view<const T> block_view(const T* block, i64 size, bool by_columns) {
  return by_columns ? matrix_view<const T>{block, 1, size} : matrix_view<const T>{block, size, 1};
}

template <class T, int Rows, int Columns>
class block_tile {
 public:
  // Adds A*B, for as many columns of A and rows of B as `depth` says. `Contiguous` are the rows of
  // B.
  template <bool Contiguous, class Depth>
  QVX_INLINE void add(matrix_view<const T> a, matrix_view<const T> b, Depth depth) {
    for (i64 k = 0; k < depth; k++) {
      pack<T> right[packs];
      each_pack([&](auto p, auto count) QVX_INLINE {
        if constexpr (Contiguous)
          right[p] = load<count>(b.data + p * width<T>);
        else
          right[p] = gather<count>([&](int j) { return b.data + (p * width<T> + j) * b.column; });
      });
      unroll<Rows>([&](auto i) QVX_INLINE {
        const split_factor<T> left(a.data[i * a.row]);
        unroll<packs>([&](auto p) QVX_INLINE { sums_[i][p] += left * right[p]; });
      });
      a.data += a.column;
      b.data += b.row;
    }
  }

  // finish(constant<count>, where the elements go, their sums) for each pack.
  template <class Finish>
  QVX_INLINE void store(T* c, i64 ldc, const Finish& finish) const {
    unroll<Rows>([&](auto i) QVX_INLINE {
      each_pack([&](auto p, auto count)
                    QVX_INLINE { finish(count, c + i * ldc + p * width<T>, sums_[i][p]); });
    });
  }

 private:
  static constexpr int packs = (Columns + width<T> - 1) / width<T>;

  // body(constant<pack>, constant<how many elements of it count>)
  template <class Body>
  QVX_INLINE static void each_pack(const Body& body) {
    unroll<packs>([&](auto p) QVX_INLINE {
      constexpr int left = Columns - p * width<T>;
      body(p, constant<(left < width<T> ? left : width<T>)>{});
    });
  }

  pack<T> sums_[Rows][packs] = {};
};

// Finishes the sums of A*B over all pairs, for an m x n result whose rows are contiguous. each_pair
// calls its argument with every A and B. Sizes that the compiler shall know are constants.
template <bool Contiguous, class T, class M, class N, class Depth, class EachPair, class Finish>
[[gnu::noinline]] void multiply_blocks(M m, N n, Depth depth, const EachPair& each_pair, T* c,
                                       i64 ldc, const Finish& finish) {
  spblas::in_blocks<2 * width<T>>(n, [&](auto columns, i64 j) {
    spblas::in_blocks<4>(m, [&](auto rows, i64 i) {
      block_tile<T, rows, columns> tile;
      each_pair([&](const matrix_view<const T>& a, const matrix_view<const T>& b)
                    QVX_INLINE { tile.template add<Contiguous>(a.sub(i, 0), b.sub(0, j), depth); });
      tile.store(c + i * ldc + j, ldc, finish);
    });
  });
}

// body(size), with constants for the sizes that gain most.
template <class Body>
QVX_INLINE inline void with_known_size(i64 size, const Body& body) {
  switch (size) {
    case 2:
      return body(constant<2>());
    case 3:
      return body(constant<3>());
    case 4:
      return body(constant<4>());
    default:
      return body(size);
  }
}

}  // namespace qvx::sparse
