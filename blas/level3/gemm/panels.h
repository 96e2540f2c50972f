// The packed panels that the core keeps and passes around. A's are the register tile's own, except
// that full panels of floats hold their rows in the order 0, 2, 1, 3. B's are up to n_r columns
// wide, a row for each step. The depth is filled up with zeros to a multiple of k_u.
#pragma once

#include "blas/level3/gemm/block.h"
#include "blas/level3/gemm/kernel_info.h"
#include "blas/level3/gemm/scale.h"
#include "qvx/gemm_descriptor.h"

namespace qvx::gemm {

QVX_INLINE inline __m128 exchange_middle(__m128 x) {
  return _mm_shuffle_ps(x, x, _MM_SHUFFLE(3, 1, 2, 0));
}

struct float_panels : packed_rows<float> {
  float_panels rows_from(i64 i) const { return {packed_rows::rows_from(i)}; }
  QVX_INLINE static __m128 in_order(__m128 sum, bool full) {
    return full ? exchange_middle(sum) : sum;
  }
};
template <class T>
using a_panels = std::conditional_t<std::is_same_v<T, float>, float_panels, packed_rows<T>>;

template <class T>
a_panels<T> panels_at(const void* a, i64 stride) {
  const packed_rows<T> panels{static_cast<const pack<T>*>(a), stride / width<T>};
  return a_panels<T>{panels};
}

template <class T, class Prepare>
void fill_a_panels(matrix_view<const T> a, i64 rows, i64 depth, T* to, i64 stride,
                   const Prepare& prepare) {
  constexpr i64 height = width<T>;
  if (rows < 1 || depth < 1) return;
  if constexpr (std::is_same_v<T, float>) {
    const i64 full = rows / height * height;
    pack_panels(a, full, depth, to, stride,
                [&](__m128 x) QVX_INLINE { return exchange_middle(prepare(x)); });
    pack_panels(a.sub(full, 0), rows - full, depth, to + full / height * stride, stride, prepare);
  } else {
    pack_panels(a, rows, depth, to, stride, prepare);
  }
  for (i64 i = 0; i < rows; i += height, to += stride)
    std::fill(to + depth * height, to + round_up(depth, info<T>.k_u) * height, T(0));
}

// Calls f(first column, columns, width, offset) for the panels of B. `depth` is the whole depth.
template <class T, class F>
void each_b_panel(i64 columns, i64 depth, i64 stride, F&& f) {
  constexpr i64 widest = info<T>.n_r;
  i64 j = 0, offset = 0;
  for (; j + widest <= columns; j += widest, offset += stride) f(j, widest, widest, offset);
  if (!is_complex<T> && columns - j >= 4) {
    f(j, i64(4), i64(4), offset);
    j += 4, offset += 4 * round_up(depth, info<T>.k_u);
  }
  const i64 left = columns - j;
  if (left > 0) f(j, left, is_complex<T> ? left : round_up(left, 2), offset);
}

// b(step, column) gives the elements.
template <class T, class Element>
void fill_b_panels(i64 depth, i64 columns, T* to, i64 stride, const Element& b) {
  if (depth < 1) return;
  each_b_panel<T>(columns, depth, stride, [&](i64 first, i64 count, i64 width, i64 offset) {
    T* panel = to + offset;
    for (i64 l = 0; l < depth; l++)
      for (i64 j = 0; j < width; j++) *panel++ = j < count ? b(l, first + j) : T(0);
    std::fill_n(panel, (round_up(depth, info<T>.k_u) - depth) * width, T(0));
  });
}

// C += A*B with B in panels, for `depth` steps from step l on.
template <class A, class T>
void add_panels(i64 l, i64 depth, const A& a, const void* b, i64 whole_depth, i64 stride,
                const target<T>& to) {
  each_b_panel<T>(to.columns, whole_depth, stride,
                  [&](auto j, auto columns, auto width, auto offset) {
                    const matrix_view<const T> panel{static_cast<const T*>(b) + offset, width, 1};
                    add_strips<A, T>(depth, a, panel.sub(l, 0), to.columns_from(j, columns));
                  });
}

// The kernel in a descriptor's slot: C += A*B with A in panels, and B too if the mode says so. A
// real beta of zero clears C first, any other scalar has been taken care of.
inline constexpr std::int32_t b_in_panels = 2, b_as_stored = 3;

template <class T>
void add_block(const char*, const char* transb, const i64* m, const i64* n, const i64* k,
               const void*, const void* a, const i64* a_stride, const void* b, const i64* ldb,
               const void* beta, void* c, const i64* ldc, void*, std::int32_t mode) {
  const target<T> to{{static_cast<T*>(c), 1, *ldc}, *m, *n};
  if constexpr (!is_complex<T>)
    if (*static_cast<const T*>(beta) == 0) scale(to.part, *m, *n, T(0), to.c);
  a_panels<T> panels = panels_at<T>(a, *a_stride);
  for (i64 l = 0; l < *k; l += deepest, panels.advance(deepest)) {
    const i64 depth = std::min(deepest, *k - l);
    if (mode == b_in_panels)
      add_panels(l, depth, panels, b, *k, *ldb, to);
    else
      add_strips(depth, panels,
                 operand<T>(operation(transb, static_cast<const T*>(b), *ldb).sub(l, 0)), to);
  }
}

// The packing routines in the slots. `Operation` is the letter of the operand. What the core finds
// in A's panels are plain products with alpha, also where it is one.
template <class T, char Operation>
void copy_a(const i64* rows, const i64* depth, const void* a, const i64* lda, void* panels,
            const i64* stride, const void* alpha) {
  constexpr static char letter = Operation;
  const auto view = operation(&letter, static_cast<const T*>(a), *lda);
  fill_a_panels(view, *rows, *depth, static_cast<T*>(panels), *stride,
                [by = factor<T>(*static_cast<const T*>(alpha), view.conjugate)](pack<T> x)
                    QVX_INLINE { return by * x; });
}

template <class T, char Operation>
void copy_b(const i64* depth, const i64* columns, const void* b, const i64* ldb, void* panels,
            const i64* stride, const void*) {
  constexpr static char letter = Operation;
  fill_b_panels(*depth, *columns, static_cast<T*>(panels), *stride,
                operation(&letter, static_cast<const T*>(b), *ldb));
}

// Two more for the real types, where B is complex: alpha*op(B) becomes panels of its real and of
// its imaginary parts. The core names the format.
inline constexpr std::int32_t panel_format = 4096;

template <class T>
std::int32_t copy_a_ext(std::int32_t format, const char* transa, const void*, const void*,
                        const void*, const i64* rows, const i64* depth, const T* a, const i64* lda,
                        T* const* panels, const i64* stride) {
  if (format != panel_format) return 1;
  fill_a_panels(operation(transa, a, *lda), *rows, *depth, *panels, *stride,
                [](pack<T> x) QVX_INLINE { return x; });
  return 0;
}

// ldb counts real numbers.
template <class R>
std::int32_t copy_b_ext(std::int32_t format, const char* transb, const void*, const void*,
                        const void*, const i64* depth, const i64* columns, const complex<R>* b,
                        const i64* ldb, R* const* panels, const i64* stride,
                        const complex<R>* alpha) {
  if (format != panel_format) return 1;
  const bool plain = is_letter(transb, 'N'), conjugated = !plain && !is_letter(transb, 'T');
  const matrix_view<const R> re{&b->re, plain ? 2 : *ldb, plain ? *ldb : 2};
  for (const bool imaginary : {false, true})
    fill_b_panels(*depth, *columns, panels[imaginary], *stride, [&](i64 l, i64 j) {
      const R* at = re.at(l, j);
      const complex<R> x{at[0], conjugated ? -at[1] : at[1]};
      const complex<R> y = *alpha == complex<R>(1) ? x : *alpha * x;
      return imaginary ? y.im : y.re;
    });
  return 0;
}

}  // namespace qvx::gemm
