// Dot products, sums of magnitudes and norms.
//
// The order of the additions is part of each routine's contract: the same numbers give the same
// bits at any address. Terms go to packs of running sums, block by block; these are added up, and
// the last terms follow one by one. Only the norms are free to choose.
#pragma once

#include <cmath>
#include <cstdlib>

#include "blas/level1/walks.h"

namespace qvx::level1 {

// Running sums take their terms from term(whole or single, i). This makes them from the numbers
// term(i), for elements that don't lie side by side.
template <class R, class Term>
auto gathered(Term term) {
  return [term](auto count, i64 i) {
    if constexpr (std::is_same_v<decltype(count), single>)
      return pack<R>{term(i)};
    else if constexpr (is_double<R>)
      return pack<R>{term(i), term(i + 1)};
    else
      return pack<R>{term(i), term(i + 1), term(i + 2), term(i + 3)};
  };
}

struct no_prefetch {
  void operator()(i64) const {}
};

// Adds the first terms to the running sums in turn, as many whole blocks of `Block` packs as
// there are, and returns where it stopped. Additions that keep their order don't wait for each
// other. prefetch(i) precedes the block from i on.
template <int Block, class V, int Count, class Term, class Prefetch = no_prefetch>
QVX_INLINE inline i64 add_blocks(V (&sums)[Count], i64 n, Term term, Prefetch prefetch = {}) {
  constexpr i64 step = sizeof(V) / sizeof(sums[0][0]);
  i64 i = 0;
  for (; i <= n - Block * step; i += Block * step) {
    prefetch(i);
#pragma GCC unroll 16
    for (int k = 0; k < Block; k++) {
      sums[k % Count] += term(whole{}, i + k * step);
      asm volatile("" : "+x"(sums[k % Count]));
    }
  }
  return i;
}

// Adds the whole packs from i on, most of them four at a time, and returns where it stopped.
template <class V, class Term>
QVX_INLINE inline i64 add_packs(V& sum, i64 i, i64 n, Term term) {
  constexpr i64 step = sizeof(V) / sizeof(sum[0]);
  for (; i <= n - 4 * step; i += 4 * step)
#pragma GCC unroll 4
    for (int k = 0; k < 4; k++) sum += term(whole{}, i + k * step);
  for (; i <= n - step; i += step) sum += term(whole{}, i);
  return i;
}

template <class R, class Term>
R add_singly(R sum, i64 i, i64 n, Term term) {
  for (; i < n; i++) sum += term(single{}, i)[0];
  return sum;
}

// The running sums in one pack: neighbours first, then their sums, and so on.
template <int Count, class V>
V merge(const V* sums) {
  if constexpr (Count == 1)
    return sums[0];
  else
    return merge<Count / 2>(sums) + merge<Count / 2>(sums + Count / 2);
}

// first + all terms, in `Count` packs of running sums, the last terms one by one.
template <int Count, class R, class Term>
QVX_INLINE inline R sum_in_blocks(R first, i64 n, Term term) {
  i64 i = 0;
  if (n >= Count * width<R>) {
    pack<R> sums[Count] = {{first}};
    i = add_blocks<Count>(sums, n, term);
    first = add_places(merge<Count>(sums));
  }
  return add_singly(first, i, n, term);
}

// The four running sums and the terms from i on: whole packs go to the first sum, the last terms
// follow one by one.
template <class R, class Term>
QVX_INLINE inline R finish_sum(pack<R> (&sums)[4], i64 i, i64 n, Term term) {
  i = add_packs(sums[0], i, n, term);
  const pack<R> v = merge<4>(sums);
  if constexpr (is_double<R>)
    return add_singly(v[0] + v[1], i, n, term);
  else
    return add_singly((v[0] + v[1]) + (v[2] + v[3]), i, n, term);
}

// first + term(i) and so on, in one running sum or in two that take turns.
template <int Sums, class T, class Term>
QVX_INLINE inline T sum_in_turn(T first, i64 i, i64 n, Term term) {
  if (Sums == 2 && i <= n - 2) {
    T second{};
    for (; i <= n - 2; i += 2) {
      first += term(i);
      second += term(i + 1);
    }
    first += second;
  }
#pragma GCC unroll 4
  for (; i < n; i++) first += term(i);
  return first;
}

template <class R>
R dot(i64 n, const R* x, i64 incx, const R* y, i64 incy) {
  if (incx == 1 && incy == 1) {
    const auto term = [=](auto count, i64 i) { return load(count, x + i) * load(count, y + i); };
    const auto prefetch = [=, distant = are_distant<R>(n)](i64 i) QVX_INLINE {
      if (distant) prefetch_lines<4>(x + i), prefetch_lines<4>(y + i);
    };
    pack<R> sums[4] = {};
    return finish_sum<R>(sums, add_blocks<16>(sums, n, term, prefetch), n, term);
  }
  x = first_element(n, x, incx);
  y = first_element(n, y, incy);
  const auto product = [=](i64 i) { return x[i * incx] * y[i * incy]; };
  if constexpr (is_double<R>)
    return sum_in_blocks<4>(R(0), n, gathered<R>(product));
  else
    return sum_in_turn<1>(R(0), 0, n, product);
}

// first + the dot product of single-precision vectors, in double precision.
inline double dot_in_double(double first, i64 n, const float* x, i64 incx, const float* y,
                            i64 incy) {
  if (incx == 1 && incy == 1)
    return sum_in_blocks<4>(first, n, [=](auto count, i64 i) {
      return load_double(count, x + i) * load_double(count, y + i);
    });
  x = first_element(n, x, incx);
  y = first_element(n, y, incy);
  return sum_in_blocks<4>(
      first, n, gathered<double>([=](i64 i) { return double(x[i * incx]) * double(y[i * incy]); }));
}

// The products of two packs, each times the other as it lies and with its parts exchanged.
template <class T, class V>
QVX_INLINE inline void add_two_packs(V (&straight)[2], V (&crossed)[2], const T* x, const T* y) {
  const auto u = load(whole{}, x), v = load(whole{}, y);
  const auto next_u = load(whole{}, x + width<T>), next_v = load(whole{}, y + width<T>);
  // The compiler's own order takes an eighth more time.
  auto swapped = exchanged(u), next_swapped = exchanged(next_u);
  asm volatile("" : "+x"(swapped), "+x"(next_swapped));
  V a = u * v, b = swapped * v, c = next_u * next_v, d = next_swapped * next_v;
  asm volatile("" : "+x"(a), "+x"(b), "+x"(c), "+x"(d));
  straight[0] += a;
  crossed[0] += b;
  straight[1] += c;
  crossed[1] += d;
}

// For complex vectors side by side. The products re*re and im*im, im*re and re*im stay apart until
// the end.
template <bool Conjugate, class T>
QVX_INLINE inline T dot_contiguous(i64 n, const T* x, const T* y) {
  pack<T> straight[2] = {}, crossed[2] = {};
  const auto add = [&](auto count, i64 i) {
    const auto u = load(count, x + i), v = load(count, y + i);
    straight[0] += u * v;
    crossed[0] += exchanged(u) * v;
  };
  constexpr i64 block = is_double<T> ? 2 : 32, size = width<T>;
  const i64 end = n / block * block;
  i64 i = 0;
  const bool distant = are_distant<T>(n);
  for (; i <= end - 16 * size; i += 16 * size) {
    if (distant) prefetch_lines<4>(x + i), prefetch_lines<4>(y + i);
#pragma GCC unroll 2
    for (i64 k = i; k < i + 16 * size; k += 2 * size)
      add_two_packs(straight, crossed, x + k, y + k);
  }
  for (; i < end; i += 2 * size) add_two_packs(straight, crossed, x + i, y + i);
  for (; i <= n - size; i += size) add(whole{}, i);
  if (i < n) add(single{}, i);

  const auto sum = [](const pack<T>* sums) -> T {
    const pack<T> v = sums[0] + sums[1];
    if constexpr (is_double<T>)
      return {v[0], v[1]};
    else
      return {v[0] + v[2], v[1] + v[3]};
  };
  const T s = sum(straight), c = sum(crossed);
  if constexpr (!Conjugate)
    return {s.re - s.im, c.re + c.im};
  else if constexpr (is_double<T>)
    return {s.re + s.im, c.im - c.re};
  else  // Equal sums give -0 here.
    return {s.re + s.im, -(c.re - c.im)};
}

template <bool Conjugate, class R>
QVX_INLINE inline complex<R> dot(i64 n, const complex<R>* x, i64 incx, const complex<R>* y,
                                 i64 incy) {
  if (n < 1) return {};
  if (incx == 1 && incy == 1) return dot_contiguous<Conjugate>(n, x, y);
  x = first_element(n, x, incx);
  y = first_element(n, y, incy);
  return sum_in_turn<(is_double<R> ? 2 : 1)>(
      complex<R>(0), 0, n, [=](i64 i) { return conj<Conjugate>(x[i * incx]) * y[i * incy]; });
}

// The dot product of a sparse vector x and the elements of y that its one-based indices name.
template <bool Conjugate, class T>
T doti(i64 count, const T* x, const i64* indices, const T* y) {
  const auto product = [=](i64 i) { return conj<Conjugate>(x[i]) * y[indices[i] - 1]; };
  if constexpr (!is_complex<T>) {
    return sum_in_blocks<8 / width<T>>(T(0), count, gathered<T>(product));
  } else if constexpr (is_double<T>) {
    return sum_in_turn<1>(T(0), 0, count, product);
  } else {
    const i64 eights = count / 8 * 8;
    return sum_in_turn<2>(sum_in_turn<2>(T(0), 0, eights, product), eights, count, product);
  }
}

// The 16 bytes from byte `start` on of two packs in a row.
template <class V>
V bytes_from(i64 start, V low, V high) {
  alignas(16) static constexpr std::int8_t numbers[48] = {
      -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1,  //
      0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,  //
      -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
  const auto moved = [](V v, const std::int8_t* to) {
    return _mm_shuffle_epi8(__m128i(v), _mm_loadu_si128(reinterpret_cast<const __m128i*>(to)));
  };
  return V(moved(low, numbers + 16 + start) | moved(high, numbers + start));
}

// The same as add_blocks<8>, but with loads from multiples of 16 bytes, which are faster. `ahead`
// elements precede the first of them. Until the end the sums are turned by as many places, so that
// each receives the same terms.
template <class R, class Term>
QVX_INLINE inline i64 add_aligned_blocks(pack<R> (&sums)[4], i64 n, i64 ahead, Term term) {
  constexpr i64 step = width<R>, block = 8 * step;
  const i64 end = n / block * block, bytes = ahead * i64(sizeof(R));
  const auto later = [=](auto count, i64 i) { return term(count, ahead + i); };
  sums[3] = bytes_from(bytes, pack<R>{}, term(whole{}, 0));
  const i64 i = add_blocks<8>(sums, end - ahead, later);
#pragma GCC unroll 7
  for (int k = 0; k < 7; k++) sums[k % 4] += later(whole{}, i + k * step);
  sums[3] += bytes_from(bytes, term(whole{}, end - step), pack<R>{});
  const pack<R> turned[] = {sums[0], sums[1], sums[2], sums[3]};
#pragma GCC unroll 4
  for (int k = 0; k < 4; k++) sums[k] = bytes_from(16 - bytes, turned[(k + 3) % 4], turned[k]);
  return end;
}

// The sum of |x| over elements side by side.
template <class R>
R sum_magnitudes(i64 n, const R* x) {
  const auto term = [=](auto count, i64 i) { return magnitude(load(count, x + i)); };
  pack<R> sums[4] = {};
  const i64 ahead = -std::uintptr_t(x) % 16 / sizeof(R);
  const i64 i = n >= 128 * width<R> && ahead > 0 ? add_aligned_blocks<R>(sums, n, ahead, term)
                                                 : add_blocks<8>(sums, n, term);
  return finish_sum<R>(sums, i, n, term);
}

// The same with an increment, from the first element on. Complex elements go as |re| + |im|.
template <class T>
real_of<T> sum_strided_magnitudes(i64 n, const T* x, i64 incx) {
  using R = real_of<T>;
  const auto term = [=](auto count, i64 i) {
    if constexpr (std::is_same_v<decltype(count), single>)
      return pack<R>{magnitude(x[i * incx])};
    else
      return magnitudes(x + i * incx, incx);
  };
  constexpr int packs = is_complex<T> ? 8 / width<R> : 8;
  if constexpr (!is_double<T>) {
    if (n < packs * width<R>)
      return sum_in_turn<1>(R(0), 0, n, [=](i64 i) { return magnitude(x[i * incx]); });
    return sum_in_blocks<packs>(R(0), n, term);
  } else {
    pack<R> sums[packs] = {};
    i64 i = add_blocks<packs>(sums, n, term);
    pack<R> rest = merge<packs>(sums);
    if constexpr (is_complex<T>) rest = pack<R>{add_places(rest)};
    for (; i <= n - width<R>; i += width<R>) rest += term(whole{}, i);
    return add_singly(add_places(rest), i, n, term);
  }
}

// The sum of |x|, for complex elements of |re| + |im|.
template <class T>
real_of<T> asum(i64 n, const T* x, i64 incx) {
  if (incx != 1) return sum_strided_magnitudes(n, first_element(n, x, incx), incx);
  if constexpr (is_complex<T>) n *= 2;
  return sum_magnitudes(n, parts(x));
}

// The sum of (scale * |x|)^2, in double precision.
template <class T, class Scale>
QVX_INLINE inline double sum_of_squares(i64 n, const T* x, i64 incx, Scale scale) {
  // In one piece, the sum of many doubles would lose digits. All parts are calls of the same loop:
  // with two that take turns, vectors come from memory a tenth slower.
  const auto part = [=](i64 first, i64 end) __attribute__((noinline)) {
    return sum_of_squares(end - first, x + first * incx, incx, scale);
  };
  if (is_double<T> && n > 16000) {
    const i64 half = n / 16 * 8;
    return part(0, half) + part(half, n);
  }
  const auto square = [=](auto v) { return scale(v) * scale(v); };
  const auto sum = [=](i64 n, auto at) {
    const auto term = [=](auto count, i64 i) { return square(load_double(count, at(i))); };
    pack<double> sums[8] = {};
    i64 i = add_blocks<8>(sums, n, term);
#pragma GCC unroll 8
    for (auto& sum : sums)
      if (i <= n - 2) {
        sum += term(whole{}, i);
        i += 2;
      }
    return add_singly(add_places(merge<8>(sums)), i, n, term);
  };
  const auto* const values = parts(x);
  if (incx == 1) return sum(is_complex<T> ? 2 * n : n, [=](i64 i) { return values + i; });
  if constexpr (is_complex<T>)
    return sum(2 * n, [=](i64 i) { return values + i * incx; });  // i is even
  else
    return sum_in_blocks<4>(0.0, n,
                            gathered<double>([=](i64 i) { return square(double(x[i * incx])); }));
}

// The Euclidean norm. Squares of floats fit into a double; those of doubles may need a second pass.
template <class T>
QVX_INLINE inline real_of<T> nrm2(i64 n, const T* x, i64 incx) {
  incx = std::abs(incx);
  const double sum = sum_of_squares(n, x, incx, [](auto v) { return v; });
  if (!is_double<T> || (sum > 1e-290 && sum < 1e300)) return real_of<T>(std::sqrt(sum));
  const double scale = sum < 1 ? 0x1p600 : 0x1p-600;
  return real_of<T>(std::sqrt(sum_of_squares(n, x, incx, [=](auto v) { return scale * v; })) /
                    scale);
}

}  // namespace qvx::level1
