// The products of a few neighbouring rows with a vector. Lanes of a pack are rows, so each sum
// takes its terms in the order of the columns, whatever rows stand beside it.
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "blas/level2/vectors.h"
#include "blas/level3/gemm/operand.h"
#include "common/pack.h"
#include "xblas/double_double.h"

namespace qvx::xblas {

using level2::strided;

// What numbers products are made of and what takes their sum. R is the working type: elements are
// converted to it first.
template <class R>
struct plain {
  using real = R;
  template <class V>
  using element = V;
  template <class V>
  using sum = V;
};
template <template <class> class Element>
struct doubled {
  using real = double;
  template <class V>
  using element = Element<V>;
  template <class V>
  using sum = double_double<V>;
};

// A type with as many parts as T.
template <class T, class Part>
using like = std::conditional_t<is_complex<T>, complex<Part>, Part>;

// A matrix by its rows. Of a band, row i has the columns from i - below to i + above.
template <class T>
struct rows_of {
  gemm::operand<T> matrix;
  i64 rows, columns;
  i64 below = 0, above = 0;
};

// The numbers of type R in V, which is a pack of them or a single one.
template <class V, class R>
inline constexpr int lanes = sizeof(V) / sizeof(R);

// Neighbouring elements in the working type, a lane each.
template <class R, class V, class T, class Stride>
QVX_INLINE inline auto load_lanes(const T* first, Stride stride, bool conjugate) {
  constexpr int count = lanes<V, R>;
  if constexpr (count == 1) {
    return like<T, V>(conjugate ? conj(*first) : *first);
  } else {
    const auto load = [&](auto some, const T* from) QVX_INLINE {
      if constexpr (std::is_same_v<Stride, unit_stride>)
        return qvx::load<some>(from);
      else
        return gather<some>([&](int k) QVX_INLINE { return from + k * stride; });
    };
    const auto widen = [](auto x) QVX_INLINE {
      if constexpr (sizeof(real_of<T>) < sizeof(R))
        return pack<double>(_mm_cvtps_pd(x));
      else
        return x;
    };
    if constexpr (!is_complex<T>) {
      return V(widen(load(constant<count>{}, first)));
    } else {
      // Two packs with the parts in turn become one of each part.
      constexpr int half = std::min(width<T>, count);
      const auto x = load(constant<half>{}, first);
      const auto y = half < count ? load(constant<count - half>{}, first + half * stride) : x;
      const V re = widen(even_places(x, y)), im = widen(odd_places(x, y));
      return complex<V>{re, conjugate ? -im : im};
    }
  }
}

// A number in all lanes.
template <class V, class R>
QVX_INLINE inline auto repeated_lanes(const R& x) {
  if constexpr (is_complex<R>)
    return complex<V>{x.re - V{}, x.im - V{}};
  else
    return x - V{};
}

template <class T, class Arithmetic, class V>
QVX_INLINE inline auto product(const like<T, V>& a, const like<T, V>& b) {
  using element = typename Arithmetic::template element<V>;
  if constexpr (is_complex<T>)
    return multiply(complex<element>{element{a.re}, element{a.im}}, b);
  else
    return multiply(element{a}, b);
}

// The sums of Rows rows. In a band, where all of them have as many columns, the lanes go down its
// diagonals, and the vector is the first factor.
template <class T, class Arithmetic, bool Band, int Rows>
class row_sums {
  using R = typename Arithmetic::real;
  template <class V>
  using sum = like<T, typename Arithmetic::template sum<V>>;

 public:
  static constexpr int parts = sizeof(sum<R>) / sizeof(R);  // numbers in a sum

  // Rows `row` to `row` + Rows of a times x.
  row_sums(const rows_of<T>& a, i64 row, const strided<const T>& x) {
    if constexpr (Band) {
      const i64 begin = std::clamp<i64>(row - a.below, 0, a.columns);
      const i64 end = std::clamp<i64>(row + a.above + 1, 0, a.columns);
      const auto& [data, down, right, conjugate] = a.matrix.view.sub(row, begin);
      add_terms({data, down + right, right, conjugate}, down + right, end - begin, x.from(begin));
    } else if (a.matrix.stored == gemm::shape::full) {
      add_terms(a.matrix.view.sub(row, 0), a.columns, x);
    } else {
      matrix_view<const T> left = a.matrix.view, right = a.matrix.view.transposed();
      right.conjugate ^= a.matrix.hermitian;
      if (a.matrix.stored == gemm::shape::upper) std::swap(left, right);
      add_terms(left.sub(row, 0), row, x);
      add_diagonal(left.sub(row, row), a.matrix.hermitian, x.from(row));
      add_terms(right.sub(row, row + Rows), a.columns - row - Rows, x.from(row + Rows));
    }
  }

  sum<R> operator[](int row) const { return get<R>(row); }

 private:
  // Packs are loaded and stored as such. Copied as bytes they are long integers to the compiler,
  // which may then keep the sums of a loop in memory.
  template <class V>
  QVX_INLINE sum<V> get(int row) const {
    std::array<V, parts> values;
    for (int p = 0; p < parts; p++)
      if constexpr (lanes<V, R> == 1)
        values[p] = parts_[p][row];
      else
        values[p] = load<R>(&parts_[p][row]);
    return std::bit_cast<sum<V>>(values);
  }
  template <class V>
  QVX_INLINE void set(int row, const sum<V>& s) {
    const auto values = std::bit_cast<std::array<V, parts>>(s);
    for (int p = 0; p < parts; p++)
      if constexpr (lanes<V, R> == 1)
        parts_[p][row] = values[p];
      else
        store<R>(&parts_[p][row], values[p]);
  }

  // The square on the diagonal, of which `lower` has the lower triangle.
  void add_diagonal(const matrix_view<const T>& lower, bool hermitian, const strided<const T>& x) {
    T square[Rows * Rows];
    for (int j = 0; j < Rows; j++)
      for (int i = j; i < Rows; i++) {
        const T element = *lower.at(i, j);
        square[i * Rows + j] = hermitian ? conj(element) : element;
        square[j * Rows + i] = element;
      }
    const matrix_view<const T> columns{square, 1, Rows, lower.conjugate};
    if constexpr (is_complex<T>) {
      if (hermitian) {
        // A diagonal element is a real number, whatever imaginary part stands there.
        for (int j = 0; j < Rows; j++) {
          const sum<R> before = get<R>(j);
          add_terms(columns.sub(0, j), 1, x.from(j));
          const typename Arithmetic::template element<R> diagonal{R(columns.at(j, j)->re)};
          set<R>(j, add(before, complex{diagonal * R(x[j].re), diagonal * R(x[j].im)}));
        }
        return;
      }
    }
    add_terms(columns, Rows, x);
  }

  void add_terms(const matrix_view<const T>& a, i64 count, const strided<const T>& x) {
    if (a.row == 1)
      add_terms(a, unit_stride{}, count, x);
    else
      add_terms(a, a.row, count, x);
  }
  template <class Stride>
  void add_terms(const matrix_view<const T>& a, Stride stride, i64 count,
                 const strided<const T>& x) {
    using V = std::conditional_t<Rows == 1, R, pack<R>>;
    constexpr int step = lanes<V, R>, packs = Rows / step;
    sum<V> sums[packs];
    unroll<packs>([&](auto p) QVX_INLINE { sums[p] = get<V>(p * step); });
    for (i64 j = 0; j < count; j++) {
      const auto same = repeated_lanes<V>(like<T, R>(x[j]));
      unroll<packs>([&](auto p) QVX_INLINE {
        const int row = p * step;
        const auto element =
            load_lanes<R, V>(a.data + row * stride + j * a.column, stride, a.conjugate);
        if constexpr (Band) {
          const auto factor = load_lanes<R, V>(&x[row + j], x.stride, false);
          sums[p] = add(sums[p], product<T, Arithmetic, V>(factor, element));
        } else {
          sums[p] = add(sums[p], product<T, Arithmetic, V>(element, same));
        }
      });
    }
    unroll<packs>([&](auto p) QVX_INLINE { set<V>(p * step, sums[p]); });
  }

  R parts_[parts][Rows] = {};
};

}  // namespace qvx::xblas
