// The discrete Fourier transform of a length known at compile time, without loops or branches:
//
//   small_dft<12>(load, store);   // load(n) gives value n, store(k, z) takes result k
//
// Unscaled, forward, both orders natural. All values are loaded before the first is stored, each
// as late as possible, which keeps the registers free. The values may be of any complex type with
// sums, products with a real constant and times_i(): one or two complex numbers in a register, or
// registers of real parts beside registers of imaginary parts.
#pragma once

#include <utility>

#include "dft/kernels/roots.h"

// For the small functions and lambdas that unrolled code consists of. Left to itself the compiler
// calls some of them, at several times the cost.
#define QVX_INLINE __attribute__((always_inline))

namespace qvx {

template <int Value>
using constant = std::integral_constant<int, Value>;

// body(constant<0>), body(constant<1>), ...
template <int Count, class Body>
QVX_INLINE inline void unroll(Body&& body) {
  [&]<int... I>(std::integer_sequence<int, I...>) QVX_INLINE {
    (body(constant<I>{}), ...);
  }
  (std::make_integer_sequence<int, Count>{});
}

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
    return C{} - z;
  else if constexpr (4 * k == N)
    return C{} - times_i(z);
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
    paired_dft<N>(load, store);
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

}  // namespace qvx
