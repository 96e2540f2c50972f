// The products of a few neighbouring rows with a vector. Lanes of a pack are rows, so each sum
// takes its terms in the order of the columns, whatever rows stand beside it.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "blas/level3/gemm/operand.h"
#include "common/pack.h"
#include "xblas/double_double.h"

namespace qvx::xblas {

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

// A matrix by its rows, or a band of it: row i has the columns from i - below to i + above.
template <class T>
struct rows_of {
  gemm::operand<T> matrix;
  std::int64_t rows, columns;
  std::int64_t below = columns + rows, above = columns + rows;

  std::int64_t begin(std::int64_t row) const {
    return std::clamp<std::int64_t>(row - below, 0, columns);
  }
  std::int64_t end(std::int64_t row) const {
    return std::clamp<std::int64_t>(row + above + 1, 0, columns);
  }
};

template <class T>
struct vector_view {
  T* start;
  std::int64_t stride;

  // Of a vector that is handed over with the address of its lowest element.
  vector_view(T* lowest, std::int64_t length, std::int64_t step)
      : start(step < 0 ? lowest + (1 - length) * step : lowest), stride(step) {}
  T& operator[](std::int64_t i) const { return start[i * stride]; }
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
      V re, im;
      if constexpr (sizeof(real_of<T>) == 8) {
        re = _mm_unpacklo_pd(x, y), im = _mm_unpackhi_pd(x, y);
      } else {
        re = widen(_mm_shuffle_ps(x, y, _MM_SHUFFLE(2, 0, 2, 0)));
        im = widen(_mm_shuffle_ps(x, y, _MM_SHUFFLE(3, 1, 3, 1)));
      }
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

// a * b or, with the factors in the other order, b * a.
template <class T, class Arithmetic, bool Exchanged, class V>
QVX_INLINE inline auto product(const like<T, V>& a, const like<T, V>& b) {
  using element = typename Arithmetic::template element<V>;
  const auto first = [](const like<T, V>& x) QVX_INLINE {
    if constexpr (is_complex<T>)
      return complex<element>{element{x.re}, element{x.im}};
    else
      return element{x};
  };
  return Exchanged ? multiply(first(b), a) : multiply(first(a), b);
}

// The sums of Rows rows. `VectorFirst` says which factor is the first in a product.
template <class T, class Arithmetic, bool VectorFirst, int Rows>
class row_sums {
  using R = typename Arithmetic::real;
  template <class V>
  using sum = like<T, typename Arithmetic::template sum<V>>;

 public:
  // Rows `row` to `row` + Rows of a times x.
  row_sums(const rows_of<T>& a, std::int64_t row, const vector_view<const T>& x) {
    const std::int64_t last = row + Rows - 1;
    // Columns that only some of the rows have stand at both ends of a band.
    const std::int64_t end = a.end(last);
    const std::int64_t whole_begin = a.begin(last), whole_end = std::max(a.end(row), whole_begin);
    add_single(a, row, a.begin(row), whole_begin, x);
    if (a.matrix.stored == gemm::shape::full) {
      add_whole(a.matrix.view, row, whole_begin, whole_end, x);
    } else {
      matrix_view<const T> mirrored = a.matrix.view.transposed();
      mirrored.conjugate ^= a.matrix.hermitian;
      const bool lower = a.matrix.stored == gemm::shape::lower;
      add_whole(lower ? a.matrix.view : mirrored, row, 0, row, x);
      add_single(a, row, row, row + Rows, x);
      add_whole(lower ? mirrored : a.matrix.view, row, row + Rows, a.columns, x);
    }
    add_single(a, row, whole_end, end, x);
  }

  sum<R> operator[](int row) const { return get<R>(row); }

 private:
  template <class V>
  QVX_INLINE sum<V> get(int row) const {
    std::array<V, parts> values;
    for (int p = 0; p < parts; p++) std::memcpy(&values[p], &parts_[p][row], sizeof(V));
    return std::bit_cast<sum<V>>(values);
  }
  template <class V>
  QVX_INLINE void set(int row, const sum<V>& s) {
    const auto values = std::bit_cast<std::array<V, parts>>(s);
    for (int p = 0; p < parts; p++) std::memcpy(&parts_[p][row], &values[p], sizeof(V));
  }

  // The columns that all rows have, from one matrix.
  void add_whole(const matrix_view<const T>& a, std::int64_t row, std::int64_t begin,
                 std::int64_t end, const vector_view<const T>& x) {
    if (a.row == 1)
      add_whole(a, unit_stride{}, row, begin, end, x);
    else
      add_whole(a, a.row, row, begin, end, x);
  }
  template <class Stride>
  void add_whole(const matrix_view<const T>& a, Stride stride, std::int64_t row, std::int64_t begin,
                 std::int64_t end, const vector_view<const T>& x) {
    using V = std::conditional_t<Rows == 1, R, pack<R>>;
    constexpr int step = lanes<V, R>, packs = Rows / step;
    sum<V> sums[packs];
    unroll<packs>([&](auto p) QVX_INLINE { sums[p] = get<V>(p * step); });
    for (std::int64_t j = begin; j < end; j++) {
      const like<T, V> factor = repeated_lanes<V>(like<T, R>(x[j]));
      unroll<packs>([&](auto p) QVX_INLINE {
        const auto element = load_lanes<R, V>(a.data + (row + p * step) * stride + j * a.column,
                                              stride, a.conjugate);
        sums[p] = add(sums[p], product<T, Arithmetic, VectorFirst, V>(element, factor));
      });
    }
    unroll<packs>([&](auto p) QVX_INLINE { set<V>(p * step, sums[p]); });
  }

  // Each row takes those of the columns that it has. A Hermitian diagonal is real.
  void add_single(const rows_of<T>& a, std::int64_t row, std::int64_t begin, std::int64_t end,
                  const vector_view<const T>& x) {
    for (std::int64_t j = begin; j < end; j++)
      for (int i = 0; i < Rows; i++) {
        if (j < a.begin(row + i) || j >= a.end(row + i)) continue;
        const like<T, R> element(a.matrix(row + i, j)), factor(x[j]);
        if constexpr (is_complex<T>) {
          if (a.matrix.hermitian && row + i == j) {
            const typename Arithmetic::template element<R> diagonal{element.re};
            set<R>(i, add(get<R>(i), complex{diagonal * factor.re, diagonal * factor.im}));
            continue;
          }
        }
        set<R>(i, add(get<R>(i), product<T, Arithmetic, VectorFirst, R>(element, factor)));
      }
  }

  static constexpr int parts = sizeof(sum<R>) / sizeof(R);
  R parts_[parts][Rows] = {};
};

}  // namespace qvx::xblas
