// The register tile that large products end in: 3 vectors of A by 4 numbers of B. A vector is a
// pack<T>.
//
// A is packed in panels one vector high: for each step of the depth the elements of one vector
// (4 floats, 2 doubles, 2 single-complex or 1 double-complex rows). B is a strip of 4 numbers a
// step (4 real or 2 complex columns), each repeated to fill a vector. So the inner loop is the same
// for every type: sums[q][v] += a[v] * b[q]. Two real columns q make a complex one: the sums with
// the real and with the imaginary parts of B.
//
// Every sum starts at zero and takes the products in the order of the depth, whatever the shape of
// the tile, so that an element of a result doesn't depend on its neighbours.
#pragma once

#include <immintrin.h>

#include <cstddef>
#include <cstdint>

#include "qvx/pack.h"
#include "qvx/unroll.h"

namespace qvx::gemm {

// 8 bytes with one number: a double, or a float twice.
using cell = double;

QVX_INLINE inline cell make_cell(double x) {
  return x;
}
QVX_INLINE inline cell make_cell(float x) {
  return _mm_cvtsd_f64(_mm_castps_pd(_mm_set1_ps(x)));
}
template <class V>
QVX_INLINE inline V repeat_cell(const cell& x) {
  return V(_mm_loaddup_pd(&x));
}

// The longest slice of the depth that is packed at once.
inline constexpr std::int64_t deepest = 256;

template <class T>
struct tile {
  static constexpr int vectors = 3, numbers = 4;
  static constexpr int rows = vectors * width<T>;        // rows in a tile
  static constexpr int columns = is_complex<T> ? 2 : 4;  // columns in a strip
};

// sum += x * y, keeping y or giving it up. Compilers spend one more register or instruction on
// this, and the loop is at the limit of both.
#define ADD_PRODUCT(mul, add) mul " %[x], %[p]\n" add " %[p], %[sum]"
template <class V>
QVX_INLINE inline void add_product(V& sum, V x, V y) {
  V product;
  if constexpr (sizeof(V{}[0]) == sizeof(float))
    asm volatile("movaps %[y], %[p]\n" ADD_PRODUCT("mulps", "addps")
                 : [sum] "+x"(sum), [p] "=&x"(product)
                 : [x] "x"(x), [y] "x"(y));
  else
    asm volatile("movaps %[y], %[p]\n" ADD_PRODUCT("mulpd", "addpd")
                 : [sum] "+x"(sum), [p] "=&x"(product)
                 : [x] "x"(x), [y] "x"(y));
}
template <class V>
QVX_INLINE inline void add_last_product(V& sum, const V& x, V y) {
  if constexpr (sizeof(V{}[0]) == sizeof(float))
    asm volatile(ADD_PRODUCT("mulps", "addps") : [sum] "+x"(sum), [p] "+x"(y) : [x] "m"(x));
  else
    asm volatile(ADD_PRODUCT("mulpd", "addpd") : [sum] "+x"(sum), [p] "+x"(y) : [x] "m"(x));
}
#undef ADD_PRODUCT

// Packed operands: vector v or number q in step l of the next ones.
template <class T>
struct packed_rows {
  const pack<T>* panels;
  std::ptrdiff_t gap;  // vectors from one panel to the next

  packed_rows rows_from(std::int64_t i) const { return {panels + i / width<T> * gap, gap}; }
  QVX_INLINE const pack<T>& operator()(int v, int l) const { return panels[v * gap + l]; }
  QVX_INLINE void advance(std::int64_t steps) { panels += steps; }
  QVX_INLINE static pack<T> in_order(pack<T> sum, bool) { return sum; }
};
template <class T>
struct packed_columns {
  const cell* strip;

  QVX_INLINE pack<T> operator()(int q, int l) const {
    return repeat_cell<pack<T>>(strip[l * tile<T>::numbers + q]);
  }
  QVX_INLINE void advance(std::int64_t steps) { strip += steps * tile<T>::numbers; }
};

// One step of the depth.
template <class B, class V, int Vectors, int Numbers>
QVX_INLINE inline void accumulate_step(const V* const (&a)[Vectors], const B& b, int l,
                                       V (&sums)[Numbers][Vectors]) {
  constexpr int last = Vectors - 1;
  V x[Vectors];
  unroll<last>([&](auto v) QVX_INLINE {
    x[v] = a[v][l];
    asm("" : "+x"(x[v]));
  });
  unroll<Numbers>([&](auto q) QVX_INLINE {
    V y = b(q, l);
    unroll<last>([&](auto v) QVX_INLINE { add_product(sums[q][v], x[v], y); });
    add_last_product(sums[q][last], a[last][l], y);
  });
}

// sums[q][v] = sum over the depth of a[v] * b[q].
template <class A, class B, class V, int Vectors, int Numbers>
QVX_INLINE inline void accumulate(std::int64_t depth, const A& a, B b,
                                  V (&sums)[Numbers][Vectors]) {
  unroll<Numbers>(
      [&](auto q) QVX_INLINE { unroll<Vectors>([&](auto v) QVX_INLINE { sums[q][v] = V{}; }); });
  // A register for each panel: the compiler would rather compute the addresses again in each step.
  const V* panels[Vectors];
  unroll<Vectors>([&](auto v) QVX_INLINE {
    panels[v] = &a(v, 0);
    asm("" : "+r"(panels[v]));
  });
  const auto add = [&](auto steps) QVX_INLINE {
    unroll<steps>([&](auto l) QVX_INLINE { accumulate_step(panels, b, l, sums); });
    unroll<Vectors>([&](auto v) QVX_INLINE { panels[v] += steps; });
    b.advance(steps);
  };
  constexpr int together = 8;
  for (; depth >= together; depth -= together) add(constant<together>{});
  for (; depth > 0; depth--) add(constant<1>{});
}

// Rows of column j: complex ones from (re*b.re, im*b.re) and (re*b.im, im*b.im).
template <class T, int Vectors, int Numbers>
QVX_INLINE inline pack<T> column_sum(const pack<T> (&sums)[Numbers][Vectors], int j, int v) {
  if constexpr (is_complex<T>)
    return subtract_add<real_of<T>>(sums[2 * j][v], exchanged(sums[2 * j + 1][v]));
  else
    return sums[j][v];
}

}  // namespace qvx::gemm
