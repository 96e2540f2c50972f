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

#include "common/integers.h"
#include "common/pack.h"
#include "common/unroll.h"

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
inline constexpr i64 deepest = 256;

template <class T>
struct tile {
  static constexpr int vectors = 3, numbers = 4;
  static constexpr int rows = vectors * width<T>;        // rows in a tile
  static constexpr int columns = is_complex<T> ? 2 : 4;  // columns in a strip
};

// The inner loop's instructions. A compiler would load a vector once and copy it more often, at a
// fifth of the speed less.
template <class V>
QVX_INLINE inline V load_again(const V& x) {
  V result;
  asm volatile("movaps %1, %0" : "=x"(result) : "m"(x));
  return result;
}
template <class V>
QVX_INLINE inline V copy(V x) {
  V result;
  asm volatile("movaps %1, %0" : "=x"(result) : "x"(x));
  return result;
}

// sum += x * y in the register of x, with y in another one ("x") or in memory ("m").
#define MULTIPLY_ADD(place)                                                      \
  if constexpr (sizeof(V{}[0]) == sizeof(float))                                 \
    asm volatile("mulps %2, %1\n addps %1, %0" : "+x"(sum), "+x"(x) : place(y)); \
  else                                                                           \
    asm volatile("mulpd %2, %1\n addpd %1, %0" : "+x"(sum), "+x"(x) : place(y))
template <class V>
QVX_INLINE inline void multiply_add(V& sum, V x, V y) {
  MULTIPLY_ADD("x");
}
template <class V>
QVX_INLINE inline void multiply_add_memory(V& sum, V x, const V& y) {
  MULTIPLY_ADD("m");
}
#undef MULTIPLY_ADD

// Packed operands: vector v or number q in step l of the next ones.
template <class T>
struct packed_rows {
  const pack<T>* panels;
  std::ptrdiff_t gap;  // vectors from one panel to the next

  packed_rows rows_from(i64 i) const { return {panels + i / width<T> * gap, gap}; }
  QVX_INLINE const pack<T>& operator()(int v, int l) const { return panels[v * gap + l]; }
  QVX_INLINE void advance(i64 steps) { panels += steps; }
  QVX_INLINE static pack<T> in_order(pack<T> sum, bool) { return sum; }
};
template <class T>
struct packed_columns {
  const cell* strip;

  QVX_INLINE pack<T> operator()(int q, int l) const {
    return repeat_cell<pack<T>>(strip[l * tile<T>::numbers + q]);
  }
  QVX_INLINE void advance(i64 steps) { strip += steps * tile<T>::numbers; }
};

// One step of the depth. A loaded vector serves two numbers, the last one is used from memory: so
// loads and other instructions are in balance.
template <class B, class V, int Vectors, int Numbers>
QVX_INLINE inline void accumulate_step(const V* const (&a)[Vectors], const B& b, int l,
                                       V (&sums)[Numbers][Vectors]) {
  constexpr int last = Vectors - 1;
  V x[Vectors];
  unroll<Numbers>([&](auto q) QVX_INLINE {
    constexpr bool first_use = q % 2 == 0;
    const V y = b(q, l);
    unroll<last>([&](auto v) QVX_INLINE {
      if constexpr (first_use) x[v] = load_again(a[v][l]);
      multiply_add(sums[q][v], first_use ? copy(x[v]) : x[v], y);
    });
    multiply_add_memory(sums[q][last], y, a[last][l]);
  });
}

// sums[q][v] = sum over the depth of a[v] * b[q].
template <class A, class B, class V, int Vectors, int Numbers>
QVX_INLINE inline void accumulate(i64 depth, const A& a, B b, V (&sums)[Numbers][Vectors]) {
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
