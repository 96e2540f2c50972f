// The discrete Fourier transform of a length known at compile time, without loops or branches:
//
//   small_dft<12>(load, store);   // load(n) gives value n, store(k, z) takes result k
//
// Unscaled, forward, both orders natural. All values are loaded before the first is stored, each
// as late as possible, which keeps the registers free. The values may be of any complex type with
// sums, products with a real constant and times_i(): one or two complex numbers in a register, or
// registers of real parts beside registers of imaginary parts.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>

#include "common/roots.h"
#include "common/unroll.h"

namespace qvx::fft {

constexpr int power(int base, int exponent, int modulus) {
  int result = 1;
  while (exponent-- > 0) result = result * base % modulus;
  return result;
}
constexpr int inverse(int a, int modulus) {
  int b = 0;
  while (a * b % modulus != 1 % modulus) b++;
  return b;
}

// The number below A B with these remainders.
template <int A, int B>
constexpr int chinese_remainder(int a, int b) {
  return (a * B * inverse(B % A, A) + b * A * inverse(A % B, B)) % (A * B);
}

// How a length is taken apart: into coprime factors if there are any, else into near-equal ones.
constexpr int first_factor(int n) {
  int coprime = 1, any = 1;
  for (int a = 2; a * a <= n; a++)
    if (n % a == 0) {
      any = a;
      if (std::gcd(a, n / a) == 1) coprime = a;
    }
  return coprime > 1 ? coprime : any;
}

// Complex additions of a transform, which set its time.
constexpr int additions(int n) {
  const int a = first_factor(n), b = n / a;
  if (n <= 2) return 2 * (n - 1);
  if (std::has_single_bit(unsigned(n)))
    return additions(n / 2) + 2 * additions(n / 4) + 2 * (n - 1);
  if (a == 1) return (n - 1) * (n + 3) / 2;
  return a * additions(b) + b * additions(a) + (std::gcd(a, b) == 1 ? 0 : (a - 1) * (b - 1));
}

// z exp(-2 pi i K / N)
template <int K, int N, class C>
QVX_INLINE inline C rotate(C z) {
  constexpr int k = (K % N + N) % N;
  constexpr cdouble w = constant_root(k, N);
  if constexpr (k == 0)
    return z;
  else if constexpr (2 * k == N)
    return -z;
  else if constexpr (4 * k == N)
    return -times_i(z);
  else if constexpr (4 * k == 3 * N)
    return times_i(z);
  else if constexpr (8 * k % N == 0)
    return 8 * k / N % 4 == 1 ? (z - times_i(z)) * w.re : (z + times_i(z)) * w.re;
  else
    return z * w.re + times_i(z, w.im);
}

template <int N, class Load, class Store>
QVX_INLINE inline void small_dft(Load load, Store store);

constexpr int generator(int prime) {
  for (int g = 2;; g++) {
    int order = 1;
    for (int x = g; x != 1; x = x * g % prime) order++;
    if (order == prime - 1) return g;
  }
}

// The factors of the cyclic convolution below: the spectrum of the roots in the order of the
// generator's inverse powers, over their number. Factor 0 isn't needed.
template <int N>
constexpr auto cyclic_factors = [] {
  using namespace fixed_point;
  std::array<cdouble, N - 1> factors{};
  std::array<complex<number>, N - 1> outer, inner;
  const int step = inverse(generator(N), N);
  for (int t = 0, x = 1; t < N - 1; t++, x = x * step % N) {
    outer[t] = root(x, N);
    inner[t] = root(t, N - 1);
  }
  for (int k = 1; k <= N / 2; k++) {
    complex<number> sum(0);
    for (int t = 0; t < N - 1; t++) {
      const complex<number> a = outer[t], b = inner[t * k % (N - 1)];
      sum += {(product(a.re, b.re) - product(a.im, b.im)) / (N - 1),
              (product(a.re, b.im) + product(a.im, b.re)) / (N - 1)};
    }
    // The other half is set, not summed, so that real values get exactly conjugate results.
    const cdouble factor = rounded(sum);
    factors[N - 1 - k] = k % 2 ? -conj(factor) : conj(factor);
    factors[k] = factor;
  }
  return factors;
}();

template <int N, class C>
QVX_INLINE inline void transform_array(C (&x)[N]) {
  small_dft<N>([&](auto n) QVX_INLINE { return x[n]; }, [&](auto k, C z) QVX_INLINE { x[k] = z; });
}
// A function of its own keeps the code of the largest lengths small.
template <int N, class C>
__attribute__((noinline)) void transform_long_array(C (&x)[N]) {
  transform_array(x);
}

// Larger primes (Rader). In the order of a generator's powers the values other than the first make
// a cyclic convolution, that is two transforms of length N - 1.
template <int N, class Load, class Store>
QVX_INLINE inline void cyclic_dft(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int g = generator(N);
  const auto transform = [](C(&y)[N - 1]) QVX_INLINE {
    if constexpr (N < 45)
      transform_array(y);
    else
      transform_long_array(y);
  };
  const C first = load(constant<0>{});
  C x[N - 1];
  unroll<N - 1>([&](auto n) QVX_INLINE { x[n] = load(constant<power(g, n, N)>{}); });
  transform(x);
  store(constant<0>{}, first + x[0]);
  x[0] = first - x[0] * (1.0 / (N - 1));
  unroll<N - 2>([&](auto k) QVX_INLINE {
    constexpr cdouble factor = cyclic_factors<N>[k + 1];
    x[k + 1] = x[k + 1] * factor.re + times_i(x[k + 1], factor.im);
  });
  transform(x);
  unroll<N - 1>([&](auto k) QVX_INLINE { store(constant<power(g, k, N)>{}, x[k]); });
}

// Harmonic k of a line, with results k and N - k as re + i im and re - i im: of real values the
// parts of result k, of complex ones two complex numbers.
template <class C>
struct harmonic {
  C re, im;

  QVX_INLINE friend harmonic operator+(harmonic a, harmonic b) {
    return {a.re + b.re, a.im + b.im};
  }
  QVX_INLINE friend harmonic operator-(harmonic a, harmonic b) {
    return {a.re - b.re, a.im - b.im};
  }
  QVX_INLINE friend harmonic operator-(harmonic a) { return {-a.re, -a.im}; }
  QVX_INLINE friend harmonic operator*(harmonic a, double c) { return {a.re * c, a.im * c}; }
  QVX_INLINE friend harmonic times_i(harmonic a) { return {-a.im, a.re}; }
  QVX_INLINE friend harmonic times_i(harmonic a, double c) { return {a.im * -c, a.re * c}; }
  QVX_INLINE friend harmonic conj(harmonic a) { return {a.re, -a.im}; }
};

template <int N, class Load, class Store>
QVX_INLINE inline void harmonics(Load load, Store store);

// Split radix, with the values 4 n + 1 and 4 n - 1 turned opposite ways.
template <int N, class Load, class Store>
QVX_INLINE inline void split_radix(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int half = N / 2, quarter = N / 4;
  harmonic<C> next[quarter / 2 + 1], odd[quarter + 1];
  harmonics<quarter>([&](auto n) QVX_INLINE { return load(constant<4 * n + 1>{}); },
                     [&](auto k, harmonic<C> z) QVX_INLINE { next[k] = z; });
  harmonics<quarter>([&](auto n) QVX_INLINE { return load(constant<(4 * n + N - 1) % N>{}); },
                     [&](auto k, harmonic<C> z) QVX_INLINE {
                       const C sum = next[k].re + z.re, difference = z.re - next[k].re;
                       if constexpr (k == 0) {
                         odd[0] = {sum, C{}};
                         odd[quarter] = {C{}, difference};
                       } else if constexpr (2 * k == quarter) {
                         constexpr cdouble w = constant_root(k, N);
                         odd[k] = {sum * w.re, difference * w.re};
                       } else {
                         const harmonic<C> a = rotate<k, N>(next[k]), b = rotate<-k, N>(z);
                         odd[k] = a + b;
                         odd[quarter - k] = {b.im - a.im, b.re - a.re};
                       }
                     });
  harmonics<half>(
      [&](auto n) QVX_INLINE { return load(constant<2 * n>{}); },
      [&](auto k, harmonic<C> even) QVX_INLINE {
        if constexpr (k == quarter) {
          store(k, harmonic<C>{even.re, odd[k].im});
        } else {
          store(k, even + odd[k]);
          store(constant<half - k>{}, harmonic<C>{even.re - odd[k].re, odd[k].im - even.im});
        }
      });
}

// Odd primes. Values n and N - n share their cosines, and their sines up to the sign.
template <int N, class Load, class Store>
QVX_INLINE inline void paired_values(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int pairs = N / 2;
  const C first = load(constant<0>{});
  C sum[pairs + 1], difference[pairs + 1], total = first;
  unroll<pairs>([&](auto i) QVX_INLINE {
    constexpr int n = i + 1;
    const C a = load(constant<n>{}), b = load(constant<N - n>{});
    sum[n] = a + b;
    difference[n] = a - b;
  });
  const auto sines = [&](auto k) QVX_INLINE {
    C im = difference[1] * constant_root(k, N).im;
    unroll<pairs - 1>(
        [&](auto i) QVX_INLINE { im = im + difference[i + 2] * constant_root(k * (i + 2), N).im; });
    return im;
  };
  if constexpr (N % 4 == 3) {
    unroll<pairs>([&](auto i) QVX_INLINE { total = total + sum[i + 1]; });
    store(constant<0>{}, harmonic<C>{total, C{}});
    unroll<pairs>([&](auto i) QVX_INLINE {
      constexpr constant<i + 1> k;
      C re = first;
      unroll<pairs>([&](auto j)
                        QVX_INLINE { re = re + sum[j + 1] * constant_root(k * (j + 1), N).re; });
      store(k, harmonic<C>{re, sines(k)});
    });
  } else {
    // With q^2 = -1 modulo N, harmonic q k has the cosines of harmonic k, but those of the values n
    // and q n exchanged. Sums and differences of such values need half as many products.
    constexpr auto other = [](int n) {
      const int q = power(generator(N), N / 4, N);
      return std::min(q * n % N, N - q * n % N);
    };
    const auto each = [&](auto body) QVX_INLINE {
      unroll<pairs>([&](auto i) QVX_INLINE {
        constexpr int n = i + 1;
        if constexpr (n < other(n)) body(constant<n>{}, constant<other(n)>{});
      });
    };
    each([&](auto n, auto qn) QVX_INLINE {
      const C a = sum[n], b = sum[qn];
      sum[n] = a + b;
      sum[qn] = a - b;
      total = total + sum[n];
    });
    store(constant<0>{}, harmonic<C>{total, C{}});
    each([&](auto k, auto qk) QVX_INLINE {
      C even = first, odd{};
      each([&](auto n, auto qn) QVX_INLINE {
        constexpr double a = constant_root(k * n, N).re, b = constant_root(k * qn, N).re;
        const C product = sum[qn] * ((a - b) / 2);
        even = even + sum[n] * ((a + b) / 2);
        odd = n == 1 ? product : odd + product;
      });
      store(k, harmonic<C>{even + odd, sines(k)});
      store(qk, harmonic<C>{even - odd, sines(qk)});
    });
  }
}

// Lengths without large primes.
constexpr bool has_harmonics(int n) {
  for (int prime = 29; prime <= n; prime++)
    if (n % prime == 0 && first_factor(prime) == 1) return false;
  return true;
}

// store(k, z) takes one harmonic of each pair k and N - k; those of 0 and N / 2 have no imaginary
// part. They need real factors only, so complex numbers aren't multiplied by i before the end.
template <int N, class Load, class Store>
QVX_INLINE inline void harmonics(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int A = first_factor(N), B = N / A;
  if constexpr (N == 1) {
    store(constant<0>{}, harmonic<C>{load(constant<0>{}), C{}});
  } else if constexpr (N == 2) {
    const C a = load(constant<0>{}), b = load(constant<1>{});
    store(constant<0>{}, harmonic<C>{a + b, C{}});
    store(constant<1>{}, harmonic<C>{a - b, C{}});
  } else if constexpr (std::has_single_bit(unsigned(N))) {
    split_radix<N>(load, store);
  } else if constexpr (A == 1) {
    paired_values<N>(load, store);
  } else {
    // Coprime factors (Good and Thomas): value B a + A b; the result is found by its remainders.
    // Others (Cooley and Tukey): value a + A b, result b + B a, and rotations in between.
    constexpr bool coprime = std::gcd(A, B) == 1;
    constexpr auto result = [](int a, int b) {
      return coprime ? chinese_remainder<A, B>(a, b) : b + B * a;
    };
    harmonic<C> part[A][B / 2 + 1];
    unroll<A>([&](auto a) QVX_INLINE {
      constexpr int first = coprime ? B * a : a;
      harmonics<B>([&](auto b) QVX_INLINE { return load(constant<(first + A * b) % N>{}); },
                   [&](auto k, harmonic<C> z)
                       QVX_INLINE { part[a][std::min<int>(k, B - k)] = 2 * k <= B ? z : conj(z); });
    });
    unroll<B / 2 + 1>([&](auto b) QVX_INLINE {
      if constexpr (2 * b % B == 0)
        harmonics<A>([&](auto a) QVX_INLINE { return part[a][b].re; },
                     [&](auto k, harmonic<C> z) QVX_INLINE { store(constant<result(k, b)>{}, z); });
      else
        small_dft<A>([&](auto a)
                         QVX_INLINE { return rotate<(coprime ? 0 : a * b), N>(part[a][b]); },
                     [&](auto k, harmonic<C> z) QVX_INLINE { store(constant<result(k, b)>{}, z); });
    });
  }
}

template <int N, class Load, class Store>
QVX_INLINE inline void small_dft(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int A = first_factor(N), B = N / A;
  if constexpr (has_harmonics(N)) {
    harmonics<N>(load, [&](auto k, harmonic<C> z) QVX_INLINE {
      if constexpr (2 * k % N == 0) {
        store(k, z.re);
      } else {
        const C turned = times_i(z.im);
        store(k, z.re + turned);
        store(constant<N - k>{}, z.re - turned);
      }
    });
  } else if constexpr (A == 1) {
    cyclic_dft<N>(load, store);
  } else {
    C part[A][B];
    unroll<A>([&](auto a) QVX_INLINE {
      small_dft<B>([&](auto b) QVX_INLINE { return load(constant<(B * a + A * b) % N>{}); },
                   [&](auto k, C z) QVX_INLINE { part[a][k] = z; });
    });
    unroll<B>([&](auto b) QVX_INLINE {
      small_dft<A>([&](auto a) QVX_INLINE { return part[a][b]; },
                   [&](auto k, C z)
                       QVX_INLINE { store(constant<chinese_remainder<A, B>(k, b)>{}, z); });
    });
  }
}

}  // namespace qvx::fft
