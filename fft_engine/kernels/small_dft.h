// The discrete Fourier transform of a length known at compile time, without loops or branches:
//
//   small_dft<12>(load, store);   // load(n) gives value n, store(k, z) takes result k
//
// Unscaled, forward, both orders natural. All values are loaded before the first is stored, each
// as late as possible, which keeps the registers free. The values may be of any complex type with
// sums, products with a real constant and times_i(): one or two complex numbers in a register, or
// registers of real parts beside registers of imaginary parts.
#pragma once

#include <array>

#include "common/unroll.h"
#include "fft_engine/kernels/roots.h"

namespace qvx::fft {

constexpr int gcd(int a, int b) {
  return b ? gcd(b, a % b) : a;
}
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

// How a length is taken apart: into coprime factors if there are any, else into near-equal ones.
constexpr int first_factor(int n) {
  int coprime = 1, any = 1;
  for (int a = 2; a * a <= n; a++)
    if (n % a == 0) {
      any = a;
      if (gcd(a, n / a) == 1) coprime = a;
    }
  return coprime > 1 ? coprime : any;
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

// Odd primes. Values n and N - n share their cosines, and their sines up to the sign.
template <int N, class Load, class Store>
QVX_INLINE inline void paired_dft(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int pairs = (N - 1) / 2;
  const C first = load(constant<0>{});
  C sum[pairs], difference[pairs], total = first;
  unroll<pairs>([&](auto j) QVX_INLINE {
    const C a = load(constant<j + 1>{}), b = load(constant<N - 1 - j>{});
    sum[j] = a + b;
    difference[j] = a - b;
    total = total + sum[j];
  });
  store(constant<0>{}, total);
  unroll<pairs>([&](auto k) QVX_INLINE {
    C even = first, odd{};
    unroll<pairs>([&](auto j) QVX_INLINE {
      constexpr cdouble w = constant_root((k + 1) * (j + 1), N);
      even = even + sum[j] * w.re;
      odd = j == 0 ? difference[j] * w.im : odd + difference[j] * w.im;
    });
    odd = times_i(odd);
    store(constant<k + 1>{}, even + odd);
    store(constant<N - 1 - k>{}, even - odd);
  });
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
// generator's inverse powers, over their number.
template <int N>
constexpr auto cyclic_factors = [] {
  std::array<cdouble, N - 1> factors;
  std::array<complex<fixed>, N - 1> outer, inner;
  const int step = inverse(generator(N), N);
  for (int t = 0, x = 1; t < N - 1; t++, x = x * step % N) {
    outer[t] = fixed_root(x, N);
    inner[t] = fixed_root(t, N - 1);
  }
  for (int k = 0; k < N - 1; k++) {
    complex<fixed> sum(0);
    for (int t = 0; t < N - 1; t++) {
      const complex<fixed> a = outer[t], b = inner[t * k % (N - 1)];
      sum += {(product(a.re, b.re) - product(a.im, b.im)) / (N - 1),
              (product(a.re, b.im) + product(a.im, b.re)) / (N - 1)};
    }
    factors[k] = rounded(sum);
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

// Larger primes. In the order of a generator's powers the values other than the first make a cyclic
// convolution, that is two transforms of length N - 1.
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

template <int N, class Load, class Store>
QVX_INLINE inline void small_dft(Load load, Store store) {
  using C = decltype(load(constant<0>{}));
  constexpr int A = first_factor(N), B = N / A;
  if constexpr (N == 1) {
    store(constant<0>{}, load(constant<0>{}));
  } else if constexpr (N == 2) {
    const C a = load(constant<0>{}), b = load(constant<1>{});
    store(constant<0>{}, a + b);
    store(constant<1>{}, a - b);
  } else if constexpr (N == 4) {
    const C a = load(constant<0>{}), c = load(constant<2>{});
    const C b = load(constant<1>{}), d = load(constant<3>{});
    const C even = a - c, odd = times_i(b - d);
    store(constant<0>{}, (a + c) + (b + d));
    store(constant<2>{}, (a + c) - (b + d));
    store(constant<1>{}, even - odd);
    store(constant<3>{}, even + odd);
  } else if constexpr (A == 1) {
    if constexpr (N < 29)
      paired_dft<N>(load, store);
    else
      cyclic_dft<N>(load, store);
  } else if constexpr (gcd(A, B) == 1) {
    // Value B a + A b; the result is found by its remainders modulo A and B. No rotations.
    C part[A][B];
    unroll<A>([&](auto a) QVX_INLINE {
      small_dft<B>([&](auto b) QVX_INLINE { return load(constant<(B * a + A * b) % N>{}); },
                   [&](auto k, C z) QVX_INLINE { part[a][k] = z; });
    });
    unroll<B>([&](auto b) QVX_INLINE {
      small_dft<A>([&](auto a) QVX_INLINE { return part[a][b]; },
                   [&](auto k, C z) QVX_INLINE {
                     constexpr int from_a = k * B * inverse(B % A, A);
                     constexpr int from_b = b * A * inverse(A % B, B);
                     store(constant<(from_a + from_b) % N>{}, z);
                   });
    });
  } else {
    // Value a + A b, result kb + B ka. With remainders around zero in place of 0 to A - 1 real
    // data give exactly conjugate results.
    C part[A][B];
    unroll<A>([&](auto i) QVX_INLINE {
      constexpr int a = 2 * i > A ? i - A : i;
      small_dft<B>([&](auto b) QVX_INLINE { return load(constant<(a + A * b + N) % N>{}); },
                   [&](auto k, C z) QVX_INLINE { part[i][k] = z; });
    });
    unroll<B>([&](auto i) QVX_INLINE {
      constexpr int b = 2 * i > B ? i - B : i;
      small_dft<A>(
          [&](auto j) QVX_INLINE {
            constexpr int a = 2 * j > A ? j - A : j;
            return rotate<a * b, N>(part[j][i]);
          },
          [&](auto k, C z) QVX_INLINE { store(constant<(b + B * k + N) % N>{}, z); });
    });
  }
}

}  // namespace qvx::fft
