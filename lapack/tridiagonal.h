// Tridiagonal systems that are eliminated from the first row to the last, with and without row
// interchanges.
#pragma once

#include "common/pivot.h"
#include "lapack/recurrence.h"

namespace qvx::lapack {

// x / d, for an element or a real number d.
template <class D, int Packs, class T>
QVX_INLINE inline row<Packs, T> exact_quotient(row<Packs, T> x, D d) {
  const pivot<D> divisor(d);
  for (pack<T>& part : x.part) part = divisor.divide(part, width<D>);
  return x;
}

// The same up to the last bit, and faster: the reciprocal needn't wait for the row. Where it isn't
// accurate the row is divided.
template <class D, int Packs, class T>
QVX_INLINE inline row<Packs, T> quotient(row<Packs, T> x, D d) {
  const D reciprocal = divide(D(1), d);
  if (is_accurate(reciprocal)) [[likely]]
    return factor<D>(reciprocal) * x;
  return exact_quotient(x, d);
}

// U with the diagonals d, du and du2. Solves with it go up the rows, those with its transpose down.
// What needn't wait for the latest row is taken first, unless `Exact` asks for the textbook's bits.
template <int Direction, int Packs, bool Exact = false, class T>
QVX_INLINE inline void solve_upper(i64 n, const T* d, const T* du, const T* du2, bool conjugate,
                                   T* b, i64 ld, i64 columns) {
  const diagonal<Direction, T> pivots{d, n, conjugate}, next{du, n - 1, conjugate},
      second{du2, n - 2, conjugate};
  row<Packs, T> latest, before;
  run(0, n,
      make_recurrence(
          rows_from<Direction, Packs>(Direction > 0 ? b : b + n - 1, ld, columns),
          [&](i64 i, row<Packs, T>& x) QVX_INLINE {
            if constexpr (Exact)
              x = exact_quotient(x - next(i - 1) * latest - second(i - 2) * before, pivots[i]);
            else
              x = quotient(x - second(i - 2) * before - next(i - 1) * latest, pivots[i]);
            before = latest;
            latest = x;
          }));
}

// A choice between two rows without a branch: interchanges follow no pattern.
class selection {
 public:
  explicit selection(bool first) : mask_(_mm_set1_epi32(-int(first))) {}
  template <int Packs, class T>
  QVX_INLINE row<Packs, T> operator()(row<Packs, T> first, const row<Packs, T>& second) const {
    unroll<first.packs>([&](auto v) QVX_INLINE {
      first.part[v] = pack<T>(
          _mm_blendv_ps(__m128(second.part[v]), __m128(first.part[v]), _mm_castsi128_ps(mask_)));
    });
    return first;
  }

 private:
  __m128i mask_;
};

// Some steps of an elimination, from row 0 of B on. Step i may exchange the rows i and i + 1, then
// takes a multiple of the upper one from the lower one.
template <int Packs, class T, class Exchanged>
QVX_INLINE inline void eliminate(i64 steps, const T* multipliers, Exchanged exchanged, T* b, i64 ld,
                                 i64 columns) {
  const auto rows = rows_from<1, Packs>(b, ld, columns);
  auto lower = read_row(rows, 0);
  run(1, steps + 1, make_recurrence<1>(rows, [&](i64 i, row<Packs, T>& x) QVX_INLINE {
        const selection exchange(exchanged(i - 1));
        const auto upper = exchange(x, lower);
        lower = exchange(lower, x) - factor<T>(multipliers[i - 1]) * upper;
        x = upper;
      }));
  write_row(rows, steps, lower);
}

// The transposed steps, last one first.
template <int Packs, class T, class Exchanged>
QVX_INLINE inline void eliminate_transposed(i64 steps, const T* multipliers, bool conjugate,
                                            Exchanged exchanged, T* b, i64 ld, i64 columns) {
  const diagonal<-1, T> factors{multipliers, steps, conjugate};
  const auto rows = rows_from<-1, Packs>(b + steps, ld, columns);
  auto upper = read_row(rows, 0);
  run(1, steps + 1, make_recurrence<1>(rows, [&](i64 k, row<Packs, T>& x) QVX_INLINE {
        const selection exchange(exchanged(steps - k));
        const auto reduced = x - factors(k - 1) * upper;
        x = exchange(reduced, upper);
        upper = exchange(upper, reduced);
      }));
  write_row(rows, steps, upper);
}

// Solves with the factors of a pivoted elimination. For real matrices any code but 0 transposes;
// for complex ones 1 transposes, and any other but 0 conjugates too.
template <class T>
void gtts2(i64 code, extent n, extent columns, const T* dl, const T* d, const T* du, const T* du2,
           const i64* pivots, T* b, i64 ld) {
  const auto exchanged = [=](i64 i) { return pivots[i] != i + 1; };
  const bool conjugate = is_complex<T> && code != 0 && code != 1;
  each_columns<most_packs<T>>(b, ld, columns, [&](auto packs, T* b, i64 left) QVX_INLINE {
    if (code == 0) {
      eliminate<packs>(n - 1, dl, exchanged, b, ld, left);
      solve_upper<-1, packs>(n, d, du, du2, false, b, ld, left);
    } else {
      solve_upper<1, packs>(n, d, du, du2, conjugate, b, ld, left);
      eliminate_transposed<packs>(n - 1, dl, conjugate, exchanged, b, ld, left);
    }
  });
}

// Solves with L * D * L', or with U' * D * U, where e holds the diagonal beside the ones.
template <class T>
void solve_definite(bool upper, i64 n, i64 columns, const real_of<T>* d, const T* e, T* b, i64 ld) {
  const diagonal<1, T> above{e, n - 1, upper};
  const diagonal<-1, T> below{e, n - 1, !upper};
  const diagonal<-1, real_of<T>> pivots{d, n};
  each_columns<most_packs<T>>(b, ld, columns, [&](auto packs, T* b, i64 left) QVX_INLINE {
    using row = lapack::row<packs, T>;
    row latest;
    run(0, n, make_recurrence(rows_from<1, packs>(b, ld, left), [&](i64 i, row& x) QVX_INLINE {
          x = latest = x - above(i - 1) * latest;
        }));
    latest = {};
    run(0, n,
        make_recurrence(rows_from<-1, packs>(b + n - 1, ld, left), [&](i64 i, row& x) QVX_INLINE {
          x = latest = quotient(x, pivots[i]) - below(i - 1) * latest;
        }));
  });
}

template <class R>
void ptts2(extent n, extent columns, const R* d, const R* e, R* b, i64 ld) {
  solve_definite(false, n, columns, d, e, b, ld);
}
template <class T>
void complex_ptts2(i64 form, extent n, extent columns, const real_of<T>* d, const T* e, T* b,
                   i64 ld) {
  solve_definite(form == 1, n, columns, d, e, b, ld);
}

// Factorises a matrix and solves with it. U replaces the diagonals, its second one dl. The
// multipliers are kept only for the next few steps, which all columns of B go through at once. The
// processor begins with those after them while B still waits for its last results.
template <class R>
void gtsv(i64 n, const i64* columns, R* dl, R* d, R* du, R* b, const i64* ldb, i64* info) {
  *info = 0;
  if (n < 1) return;
  const i64 ld = *ldb;
  constexpr i64 most_steps = 32;
  R multipliers[most_steps];
  bool exchanged[most_steps];
  R pivot = d[0];  // d[i] stays in its register: all else waits for it
  // Answers whether the step has a pivot.
  const auto step = [&](i64 i, R& multiplier, bool& exchange) {
    R below = dl[i], beside = du[i], next = d[i + 1];
    exchange = !(std::fabs(pivot) >= std::fabs(below));
    if (exchange)
      std::swap(pivot, below), std::swap(beside, next);
    else if (pivot == 0)
      return false;
    multiplier = below / pivot;
    d[i] = pivot, du[i] = beside;
    d[i + 1] = pivot = next - multiplier * beside;
    if (i < n - 2) {
      dl[i] = exchange ? du[i + 1] : 0;
      if (exchange) du[i + 1] = -multiplier * dl[i];
    }
    return true;
  };
  for (i64 first = 0; first < n - 1 && *info == 0; first += most_steps) {
    i64 steps = 0;
    while (steps < std::min(most_steps, n - 1 - first) && *info == 0)
      if (step(first + steps, multipliers[steps], exchanged[steps]))
        steps++;
      else
        *info = first + steps + 1;
    each_columns<most_packs<R>>(
        b + first, ld, *columns, [&](auto packs, R* b, i64 left) QVX_INLINE {
          eliminate<packs>(
              steps, multipliers, [&](i64 i) { return exchanged[i]; }, b, ld, left);
        });
  }
  if (*info != 0) return;
  if (d[n - 1] == 0) {
    *info = n;
    return;
  }
  each_columns<most_packs<R>>(b, ld, *columns, [&](auto packs, R* b, i64 left) QVX_INLINE {
    solve_upper<-1, packs, true>(n, d, du, dl, false, b, ld, left);
  });
}

}  // namespace qvx::lapack
