// Products of dense blocks, by tiles of the result that stay in registers.
#pragma once

#include "common/matrix_view.h"
#include "spblas/dense_matrix.h"

namespace qvx::sparse {

// A square block whose values lie by rows or by columns.
template <class T>
matrix_view<T> block_view(T* block, i64 size, bool by_columns) {
  return by_columns ? matrix_view<T>{block, 1, size} : matrix_view<T>{block, size, 1};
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

  template <bool Adds>
  QVX_INLINE void store(T* c, i64 ldc) const {
    unroll<Rows>([&](auto i) QVX_INLINE {
      each_pack([&](auto p, auto count) QVX_INLINE {
        T* const to = c + i * ldc + p * width<T>;
        qvx::store<count>(to, Adds ? load<count>(to) + sums_[i][p] : sums_[i][p]);
      });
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

// C += A*B, or C := A*B, for square blocks. The rows of C are contiguous, and `Contiguous` says
// that those of B are, too. The views come by reference: a copy would wait for its own stores.
template <bool Adds, bool Contiguous, class T, class Size>
[[gnu::noinline]] void multiply_blocks(Size size, const matrix_view<const T>& a,
                                       const matrix_view<const T>& b, T* c, i64 ldc) {
  spblas::in_blocks<2 * width<T>>(size, [&](auto columns, i64 j) {
    spblas::in_blocks<4>(size, [&](auto rows, i64 i) {
      block_tile<T, rows, columns> tile;
      tile.template add<Contiguous>(a.sub(i, 0), b.sub(0, j), size);
      tile.template store<Adds>(c + i * ldc + j, ldc);
    });
  });
}

template <bool Adds, class T, class Size>
void multiply_pair(Size size, const matrix_view<const T>& a, const matrix_view<const T>& b, T* c,
                   i64 ldc) {
  if (b.column == 1)
    multiply_blocks<Adds, true>(size, a, b, c, ldc);
  else
    multiply_blocks<Adds, false>(size, a, b, c, ldc);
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
    case 5:
      return body(constant<5>());
    case 6:
      return body(constant<6>());
    default:
      return body(size);
  }
}

}  // namespace qvx::sparse
