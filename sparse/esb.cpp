// Products with sliced ELLPACK matrices, whose slices of rows are stored column by column:
// y := alpha*A*x + beta*y.
#include "sparse/names.h"
#include "spblas/dense_matrix.h"
#include "spblas/row_sum.h"

namespace qvx::sparse {
namespace {

// One slice of `height` rows, of which the first `rows` count. Their sums stay in registers.
template <class T, class I, class Height, class Rows>
QVX_INLINE inline void multiply_slice(Height height, Rows rows, i64 entries, const T* values,
                                      const I* columns, const T* x, T* y, T alpha, T beta) {
  const i64 width_of_slice = entries > 0 ? (entries + height - 1) / height : 0;
  const factor<T> by_alpha(alpha), by_beta(beta);
  const auto strip = [&]<int Count>(constant<Count>, i64 row) QVX_INLINE {
    constexpr int packs = (Count + width<T> - 1) / width<T>;
    constexpr auto length = [](int p) { return std::min(width<T>, Count - p * width<T>); };
    spblas::row_sum<T> sums[packs];
    for (i64 j = 0; j < width_of_slice; j++) {
      const i64 at = j * height + row;
      unroll<packs>([&](auto p) QVX_INLINE {
        const T* const v = values + at + p * width<T>;
        const I* const c = columns + at + p * width<T>;
        sums[p].add(load<length(p)>(v), gather<length(p)>([=](int i) { return x + c[i]; }));
      });
    }
    unroll<packs>([&](auto p) QVX_INLINE {
      T* const to = y + row + p * width<T>;
      const pack<T> ax = by_alpha * joined(false, sums[p]);
      store<length(p)>(to, beta == T(0) ? ax : by_beta * load<length(p)>(to) + ax);
    });
  };
  if constexpr (std::is_same_v<Rows, i64>)
    spblas::in_blocks<4 * width<T>>(rows, strip);
  else
    strip(rows, 0);
}

// The slices from `first` on, `end` excluded. Who gets the end of the matrix does its last slice,
// also alone.
template <class T, class I, class Height>
void multiply_slices(Height height, I first, I end, I rows, I slice_count, const T* values,
                     const I* col_indx, const I* slices_start, const I* slices_end, const T* x,
                     T* y, I base, T alpha, T beta) {
  const auto multiply = [&](i64 s, auto rows_of_slice) {
    const i64 begin = slices_start[s] - base;
    multiply_slice(height, rows_of_slice, slices_end[s] - base - begin, values + begin,
                   col_indx + begin, x, y + s * height, alpha, beta);
  };
  const i64 last = slice_count - i64(1);
  for (i64 s = first; s < std::min<i64>(end, last); s++) multiply(s, height);
  const i64 left = rows - last * height;
  if (end > last && last >= 0 && left <= height) multiply(last, left);
}

template <class T, class I>
void esb_product(I slice_height, I first, I end, I rows, I slice_count, const T* values,
                 const I* col_indx, const I* slices_start, const I* slices_end, const T* x, T* y,
                 I base, T alpha, T beta) {
  multiply_slices<T, I, i64>(slice_height, first, end, rows, slice_count, values, col_indx,
                             slices_start, slices_end, x, y, base, alpha, beta);
}

template <int Height>
struct height {
  template <class T, class I>
  static void esb_product(I first, I end, I rows, I slice_count, const T* values, const I* col_indx,
                          const I* slices_start, const I* slices_end, const T* x, T* y, I base,
                          T alpha, T beta) {
    multiply_slices<T, I>(constant<Height>(), first, end, rows, slice_count, values, col_indx,
                          slices_start, slices_end, x, y, base, alpha, beta);
  }
};

}  // namespace

QVX_HANDLE_TYPED(xESB_SpMV, esb_spmv, esb_product)
QVX_HANDLE_TYPED(xESB_SpMV_4, esb_spmv_fixed, height<4>::esb_product)
QVX_HANDLE_TYPED(xESB_SpMV_8, esb_spmv_fixed, height<8>::esb_product)

}  // namespace qvx::sparse
