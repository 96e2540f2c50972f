// The factorisation of small symmetric matrices that needn't be definite: A = L * D * L', with
// blocks of order 1 and 2 in D and partial pivoting after Bunch and Kaufman.
#pragma once

#include <cmath>

#include "blas/level1/search.h"
#include "blas/level2/updates.h"
#include "common/each_pack.h"
#include "common/matrix_view.h"

namespace qvx::lapack {

// In a vector. NaNs don't count.
template <class R>
R largest_magnitude(i64 n, const R* x) {
  pack<R> most = {};
  each_pack<R>(n, [&](auto count, i64 i) QVX_INLINE {
    most = level1::largest::better(level1::magnitude(load<count>(x + i)), most);
  });
  return level1::best_of<level1::largest>(most)[0];
}

// An upper triangle is eliminated from its last column back. Turned by half a circle it is a lower
// one, and `a` shows it like that.
template <class T>
class indefinite {
 public:
  indefinite(bool upper, i64 n, T* a, i64 lda, i64* pivots)
      : upper_(upper), n_(n), lda_(lda), pivots_(pivots), a_{a, 1, lda} {
    if (upper) a_ = {a + (n - 1) * (lda + 1), -1, -lda};
  }

  // Returns the one-based number of the first column that was found to be zero, or 0.
  i64 factorise() {
    i64 zero = 0;
    for (i64 k = 0; k < n_;) {
      const choice next = choose(k);
      if (next.zero) {
        if (zero == 0) zero = number(k);
        pivots_[number(k) - 1] = number(k);
        k++;
        continue;
      }
      interchange(k, next);
      const i64 last = k + next.order - 1;
      for (i64 i = k; i <= last; i++)
        pivots_[number(i) - 1] = next.order == 1 ? number(next.pivot) : -number(next.pivot);
      if (next.order == 1)
        eliminate_one(k);
      else
        eliminate_two(k);
      k = last + 1;
    }
    return zero;
  }

 private:
  struct choice {
    i64 pivot;
    int order = 1;
    bool zero = false;
  };

  T& at(i64 i, i64 j) const { return *a_.at(i, j); }
  i64 number(i64 i) const { return upper_ ? n_ - i : i + 1; }
  // The lowest address of the elements of column j from row `first` on. They lie side by side.
  T* column(i64 first, i64 j) const { return &at(upper_ ? n_ - 1 : first, j); }

  choice choose(i64 k) const {
    constexpr T alpha = T(0.6403882032022076);  // (1 + sqrt(17)) / 8
    const T size = std::fabs(at(k, k));
    const T* const others = column(k + 1, k);
    const T largest = largest_magnitude(n_ - 1 - k, others);
    if (!(size > largest) && largest == 0) return {k, 1, true};
    if (size >= alpha * largest) return {k};

    i64 place = 0;  // Of equal ones the lowest address counts.
    while (std::fabs(others[place]) != largest) place++;
    const i64 row = upper_ ? n_ - 1 - place : k + 1 + place;
    T across = largest_magnitude(n_ - 1 - row, column(row + 1, row));
    for (i64 j = k; j < row; j++) across = std::max(across, std::fabs(at(row, j)));
    if (size >= alpha * largest * (largest / across)) return {k};
    return {row, std::fabs(at(row, row)) >= alpha * across ? 1 : 2};
  }

  // Brings the pivot's row and column to the block's last place.
  void interchange(i64 k, const choice& next) const {
    const i64 to = k + next.order - 1, from = next.pivot;
    if (from == to) return;
    for (i64 i = to + 1; i < from; i++) std::swap(at(i, to), at(from, i));
    for (i64 i = from + 1; i < n_; i++) std::swap(at(i, to), at(i, from));
    std::swap(at(to, to), at(from, from));
    if (next.order == 2) std::swap(at(to, k), at(from, k));
  }

  // Takes from the triangle after the block the products of the block's columns x with what
  // `factors(j, t)` gives for column j of that triangle.
  template <int Order, class Factors>
  void update(i64 k, Factors factors) const {
    const i64 first = k + Order;
    level2::columns<Order, level2::contiguous<const T>> x;
    for (int c = 0; c < Order; c++) x.column[c].start = column(first, k + c);
    level2::update_triangle<false, true, Order, T>(
        upper_, n_ - first, 0, n_ - first,
        level2::full<T>{column(first, upper_ ? n_ - 1 : first), lda_, n_ - first, n_ - first}, x,
        factors);
  }

  template <class Quotient>
  void eliminate_one(i64 k, Quotient by_pivot) const {
    T* const x = column(k + 1, k);
    update<1>(k, [=](i64 j, T(&t)[1]) { t[0] = -by_pivot(x[j]); });
    for (i64 i = 0; i < n_ - 1 - k; i++) x[i] = by_pivot(x[i]);
  }
  void eliminate_one(i64 k) const {
    const T pivot = at(k, k), reciprocal = 1 / pivot;
    if (std::isnormal(reciprocal))
      eliminate_one(k, [=](T x) { return x * reciprocal; });
    else
      eliminate_one(k, [=](T x) { return x / pivot; });
  }

  void eliminate_two(i64 k) const {
    const i64 below = n_ - 2 - k;
    T *const x = column(k + 2, k), *const y = column(k + 2, k + 1);
    const T beside = at(k + 1, k), f = at(k + 1, k + 1) / beside, h = at(k, k) / beside;
    const T scale = 1 / (at(k, k) * f - beside);
    const auto multipliers = [=](i64 j, T(&t)[2]) {
      t[0] = -((f * x[j] - y[j]) * scale);
      t[1] = -((h * y[j] - x[j]) * scale);
    };
    update<2>(k, multipliers);
    for (i64 j = 0; j < below; j++) {
      T t[2];
      multipliers(j, t);
      x[j] = -t[0], y[j] = -t[1];
    }
  }

  bool upper_;
  i64 n_, lda_;
  i64* pivots_;
  matrix_view<T> a_;
};

template <bool Upper, class T>
void sytrf(const char*, extent n, T* a, i64 lda, i64* pivots, i64* info) {
  const i64 zero = indefinite<T>(Upper, n, a, lda, pivots).factorise();
  if (*info == 0) *info = zero;
}

}  // namespace qvx::lapack
