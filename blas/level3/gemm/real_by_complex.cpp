// C := alpha*op(A)*op(B) + beta*C with a real A.
//
// Seen as real, C has twice as many rows: in turn the products with the real and with the imaginary
// parts of B. The real multiply's tile makes both at once, if each number of A stands twice in its
// panels and a number of B is a complex one.
#include "blas/export.h"
#include "blas/level3/gemm/block.h"
#include "blas/level3/gemm/kernel_info.h"
#include "blas/level3/gemm/scale.h"
#include "common/memory.h"

using namespace qvx;
using namespace qvx::gemm;

namespace {

constexpr i64 depth_slice = 128;

// Each vector of A makes two, which go to neighbouring panels.
template <class R>
void pack_twice(matrix_view<const R> a, i64 rows, i64 depth, R* panels) {
  const i64 panel = depth * width<R>;
  fill_panels(a, rows, depth, panels, 2 * panel, [&](R* to, pack<R> x) QVX_INLINE {
    store(to, interleave_low<sizeof(R)>(x, x));
    store(to + panel, interleave_high<sizeof(R)>(x, x));
  });
}

// Four columns of alpha*B.
template <class R>
class complex_strip {
  using T = complex<R>;
  static constexpr i64 height = width<T>, panel = depth_slice * height;

 public:
  static constexpr int columns = tile<R>::numbers;

  // Columns that B lacks are zero.
  complex_strip(T* memory, matrix_view<const T> b, i64 depth, i64 width, const scalar<T>& alpha)
      : data_(memory) {
    for (i64 j = round_up(width, height); j < columns; j += height)
      std::fill_n(memory + j / height * panel, depth * height, T(0));
    alpha.with_packs(b.conjugate, [&](const auto& multiply) {
      pack_panels(b.transposed(), std::min<i64>(width, columns), depth, memory, panel, multiply);
    });
  }
  QVX_INLINE pack<R> operator()(int q, int l) const {
    const T* at = data_ + q / height * panel + l * height + q % height;
    if constexpr (height == 2)
      return repeat_cell<pack<R>>(*reinterpret_cast<const cell*>(at));
    else
      return load(&at->re);
  }
  QVX_INLINE void advance(i64 steps) { data_ += steps * height; }

 private:
  const T* data_;
};

template <class R, bool OnStack>
void multiply_real_by_complex(const char* transa, const char* transb, const i64* m, const i64* n,
                              const i64* k, const complex<R>* alpha, const R* a, const i64* lda,
                              const complex<R>* b, const i64* ldb, const complex<R>* beta,
                              complex<R>* c, const i64* ldc) {
  using T = complex<R>;
  constexpr i64 few = 32, many = 256;  // rows of A that are packed at once
  if (*m <= 0 || *n <= 0) return;
  scale(shape::full, *m, *n, *beta, matrix_view<T>{c, 1, *ldc});
  if (*k <= 0 || (!OnStack && *alpha == T(0)))
    return;  // On the stack zero is a factor like others.

  const auto left = operation(transa, a, *lda);
  const auto right = operation(transb, b, *ldb);
  alignas(64) R own[2 * few * depth_slice];
  alignas(64) T strip[complex_strip<R>::columns * depth_slice];
  buffer<R> more;
  if (!OnStack && *m > few && *n > few) more = buffer<R>(2 * many * depth_slice);
  R* const panels = more ? more.get() : own;
  const i64 most_rows = more ? many : few;
  const target<R> whole{{&c->re, 1, 2 * *ldc}, 2 * *m, *n};
  for (i64 l = 0; l < *k; l += depth_slice) {
    const i64 depth = std::min(depth_slice, *k - l);
    for (i64 i = 0; i < *m; i += most_rows) {
      pack_twice(left.sub(i, l), std::min(most_rows, *m - i), depth, panels);
      const packed_rows<R> rows{reinterpret_cast<const pack<R>*>(panels), depth};
      const target<R> part = whole.rows_from(2 * i, 2 * most_rows);
      for (i64 j = 0; j < *n; j += complex_strip<R>::columns)
        add_strip(depth, rows, complex_strip<R>(strip, right.sub(l, j), depth, *n - j, *alpha),
                  part.columns_from(j, complex_strip<R>::columns));
    }
  }
}

}  // namespace

#define REAL_BY_COMPLEX(p, R)                                               \
  BLAS(x##p##gemm, gemm<complex<R>, R>, multiply_real_by_complex<R, false>) \
  BLAS(p##gemm_pst, gemm<complex<R>, R>, multiply_real_by_complex<R, true>)
REAL_BY_COMPLEX(sc, float)
REAL_BY_COMPLEX(dz, double)
