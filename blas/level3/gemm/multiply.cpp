#include "multiply.h"

#include "block.h"
#include "buffers.h"

namespace qvx::gemm {

namespace {

// C += A*B with both read in place, A's vectors after `prepare`.
template <class T, class Prepare>
void add_in_place(std::int64_t depth, matrix_view<const T> a, const Prepare& prepare,
                  matrix_view<const T> b, target<T> to) {
  to.repeated = -to.rows & (tile<T>::height - 1);
  const auto add = [&](auto row) {
    const rows_in_place<T, decltype(row), Prepare> rows{a.data, row, a.column, prepare};
    add_product_in_place(depth, rows, b, to);
  };
  if (a.row == 1)
    add(unit_stride{});
  else
    add(a.row);
}

// C^T += B^T * (alpha*A)^T for a C of fewer rows than a vector.
template <class T>
void add_flat(std::int64_t depth, T alpha, matrix_view<const T> a, matrix_view<const T> b,
              const target<T>& to) {
  T rows[tile<T>::height * deepest];
  for (std::int64_t i = 0; i < to.rows; i++)
    for (std::int64_t l = 0; l < depth; l++) rows[i * depth + l] = alpha * a(i, l);
  add_in_place(depth, b.transposed(), sign_change<T>(b.conjugate),
               matrix_view<const T>{rows, 1, depth},
               target<T>{to.c.transposed(), to.columns, to.rows, transposed(to.part)});
}

}  // namespace

template <class T>
void multiply(shape part, std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work) {
  if (c.row != 1 && c.column == 1)  // C^T += B^T * A^T, so that a tile's rows are contiguous
    return multiply(transposed(part), n, m, k, alpha, b.transposed(), a.transposed(),
                    c.transposed(), work);

  // Packing pays when a packed number is used often enough.
  constexpr std::int64_t height = tile<T>::height, few_rows = 8;
  const bool plain = a.stored == shape::full && b.stored == shape::full && !b.view.conjugate;
  const std::int64_t small = !is_complex<T> && a.view.row == 1 ? 24 : 10;
  const bool thin = n <= tile<T>::columns || m * n * k <= small * small * small;
  const std::int64_t most_depth = depth_block<T>(k);
  const target<T> all{c, m, n, part};
  const auto each_depth = [&](auto&& add) {
    for (std::int64_t l = 0; l < k; l += most_depth) add(l, std::min(most_depth, k - l));
  };
  if (plain && m < height && n >= height)
    return each_depth([&](std::int64_t l, std::int64_t depth) {
      add_flat(depth, alpha, a.view.sub(0, l), b.view.sub(l, 0), all);
    });
  if (plain && thin && m >= height)
    return each_depth([&](std::int64_t l, std::int64_t depth) {
      add_in_place(depth, a.view.sub(0, l), scaling<T>(alpha, a.view.conjugate), b.view.sub(l, 0),
                   all);
    });

  alignas(64) T own[stack_panels * deepest * height];
  T* panels = own;
  std::int64_t most_rows = stack_panels * height;
  if (m > most_rows && n > 100 && k > 32)
    if (void* more = work.get()) {
      panels = static_cast<T*>(more);
      most_rows = workspace::bytes / deepest / sizeof(T);
    }
  each_depth([&](std::int64_t l, std::int64_t depth) {
    each_packed_block(a.sub(0, l), depth, alpha, panels, most_rows, all,
                      [&](const packed_rows<T>& packed, const target<T>& rows) {
                        if (plain && (thin || m <= few_rows))
                          add_product_in_place(depth, packed, b.view.sub(l, 0), rows);
                        else
                          add_product(depth, packed, b.sub(l, 0), rows);
                      });
  });
}

template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, float, operand<float>,
                       operand<float>, matrix_view<float>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, double, operand<double>,
                       operand<double>, matrix_view<double>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cfloat, operand<cfloat>,
                       operand<cfloat>, matrix_view<cfloat>, workspace&);
template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cdouble, operand<cdouble>,
                       operand<cdouble>, matrix_view<cdouble>, workspace&);

}  // namespace qvx::gemm
