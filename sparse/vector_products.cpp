// Products of the matrix behind a handle and a vector, for a slice of its rows or block rows.
#include <algorithm>
#include <optional>

#include "sparse/names.h"
#include "spblas/bsr/product.h"
#include "spblas/csr/gather.h"
#include "spblas/formats.h"
#include "spblas/vectors.h"

namespace qvx::sparse {
namespace {

using spblas::diagonals;
using spblas::role;

// Where the blocks are that count, each of them whole, if the description's type says so.
std::optional<diagonals> described_blocks(const sparse_matrix_descr& d) {
  if (d.type == block_diagonal) return diagonals{0, 0};
  if (d.type == block_triangular) return diagonals::triangle(d.fill_mode == lower, true);
  return {};
}

template <class T>
spblas::dense_operands<T> vectors(const T* x, T* y) {
  return {x, 1, y, 1, 1};
}

// Products that add into the whole vector have outputs of their own, which the core clears where
// the kernel doesn't. That does so before each row, but for a few orders.
template <class T, class I>
void clear_own_rows(I begin, I end, I order, T* y) {
  if (order != 2 && order != 3) clear(y + begin * i64(order), (end - begin) * i64(order));
}

// The values of a block lie by rows or by columns.
template <bool ByRows>
struct blocks {
  template <class T, class I>
  static spblas::block_rows<T, I> matrix(I order, I base, const T* values, const I* row_ptr,
                                         const I* col_ind) {
    return {values, col_ind, row_ptr, row_ptr + 1, base, base, ByRows, order};
  }

  // y := alpha*A*x + beta*y
  template <class T, class I>
  static void multiply_rows(I begin, I end, I order, I base, T beta, T alpha, T* y, const T* x,
                            const T* values, const I* row_ptr, const I* col_ind, diagonals which) {
    const i64 size = order;
    spblas::scale((end - begin) * size, beta, y + begin * size);
    spblas::add_products(matrix(order, base, values, row_ptr, col_ind), begin, end,
                         {which, role::value}, alpha, vectors(x, y));
  }
  template <class T, class I>
  static void multiply_all(I begin, I end, I order, I base, T beta, T alpha, T* y, const T* x,
                           const T* values, const I* row_ptr, const I* col_ind) {
    if (begin < end)
      multiply_rows(begin, end, order, base, beta, alpha, y, x, values, row_ptr, col_ind, {});
  }
  template <class T, class I>
  static void multiply_described(I begin, I end, I order, I base, T beta, T alpha, T* y, const T* x,
                                 const T* values, const I* row_ptr, const I* col_ind,
                                 const sparse_matrix_descr* descr) {
    if (begin >= end) return;  // without a look at the description
    if (const auto which = described_blocks(*descr))
      multiply_rows(begin, end, order, base, beta, alpha, y, x, values, row_ptr, col_ind, *which);
  }

  // The same for one triangle of the matrix, whose diagonal blocks count in part.
  template <class T, class I>
  static void multiply_triangle(I begin, I end, I order, I base, T beta, T alpha, T* y, const T* x,
                                const T* values, const I* row_ptr, const I* col_ind,
                                const sparse_matrix_descr* descr) {
    if (begin >= end || descr->type != triangular) return;
    const i64 size = order;
    spblas::scale((end - begin) * size, beta, y + begin * size);
    spblas::bsr::add_matrix(matrix(order, base, values, row_ptr, col_ind), begin, end,
                            {diagonals::triangle(descr->fill_mode == lower, true), role::value,
                             role::nothing, role::value},
                            alpha, vectors(x, y));
  }

  // y += alpha*S*x for the symmetric S of which one triangle is stored.
  template <class T, class I>
  static void multiply_symmetric(I begin, I end, I order, I base, T, T alpha, T* y, const T* x,
                                 const T* values, const I* row_ptr, const I* col_ind,
                                 const sparse_matrix_descr* descr) {
    if (begin >= end) return;
    const bool is_lower = descr->fill_mode == lower;
    if (is_lower) clear_own_rows(begin, end, order, y);
    spblas::bsr::add_matrix(
        matrix(order, base, values, row_ptr, col_ind), begin, end,
        {diagonals::triangle(is_lower, true), role::value, role::value, role::value}, alpha,
        vectors(x, y));
  }

  // y += alpha*op(A)*x for the transpose of the blocks that count.
  template <role Value, class T, class I>
  static void add_transposed(I begin, I end, I order, I base, T alpha, T* y, const T* x,
                             const T* values, const I* row_ptr, const I* col_ind,
                             const sparse_matrix_descr* descr) {
    if (begin >= end) return;
    const auto which = described_blocks(*descr);
    if (!which) return;
    if (descr->type == block_diagonal || descr->fill_mode == lower)
      clear_own_rows(begin, end, order, y);
    spblas::add_products(matrix(order, base, values, row_ptr, col_ind), begin, end,
                         {*which, role::nothing, Value}, alpha, vectors(x, y));
  }
  template <class T, class I>
  static void multiply_transposed(I begin, I end, I order, I base, T, T alpha, T* y, const T* x,
                                  const T* values, const I* row_ptr, const I* col_ind,
                                  const sparse_matrix_descr* descr) {
    add_transposed<role::value>(begin, end, order, base, alpha, y, x, values, row_ptr, col_ind,
                                descr);
  }
  template <class T, class I>
  static void multiply_conjugate_transposed(I begin, I end, I order, I base, T, T alpha, T* y,
                                            const T* x, const T* values, const I* row_ptr,
                                            const I* col_ind, const sparse_matrix_descr* descr) {
    add_transposed<role::conjugate>(begin, end, order, base, alpha, y, x, values, row_ptr, col_ind,
                                    descr);
  }
};

// y := alpha*A*x + beta*y. Values and columns begin with the slice, from which each row takes the
// next ones: none if it ends before it begins. Columns index x as they are stored.
template <class T, class I>
void csr_gemv_ker(I begin, I end, I base, T beta, T alpha, T* y, const T* x, const T* values,
                  const I* row_ptr, const I* col_ind) {
  if (begin >= end) return;
  // Behind a row that ends before it begins, pointers don't tell where the next ones lie.
  if (end - begin > 1 && spblas::has_reversed_line(row_ptr + begin, end - begin)) {
    for (I row = begin; row < end; row++) {
      csr_gemv_ker(row, row + 1, base, beta, alpha, y, x, values, row_ptr, col_ind);
      const i64 taken = std::max<i64>(i64(row_ptr[row + 1]) - row_ptr[row], 0);
      values += taken, col_ind += taken;
    }
    return;
  }
  spblas::csr::gather_product<spblas::diagonals{}>(
      spblas::csr_rows<T, I>(values, col_ind, row_ptr + begin, row_ptr + begin + 1, begin), begin,
      end, false, false, alpha, x, beta, y);
}

// y := beta*y + output 0 + output 1 + ... There is always an output 0.
template <class T, class I>
void gather_sym_part(const void*, I count, I begin, I end, const T* const* outputs, T* y, T beta) {
  if (begin >= end) return;
  const auto output = [&](i64 j) { return outputs[j] + begin; };
  const bool copied = beta == T(0);  // the first output: sums with zeros would lose a negative one
  if (copied)
    std::copy_n(output(0), end - begin, y + begin);
  else
    spblas::scale(end - begin, beta, y + begin);
  spblas::add_outputs(
      end - begin, std::max<I>(count, 1) - copied, [&](i64 j) { return output(j + copied); },
      y + begin);
}

}  // namespace

#define BOTH_LAYOUTS(TYPES, stem, type, routine)                   \
  TYPES(stem##_rowmajor, type, qvx::sparse::blocks<true>::routine) \
  TYPES(stem##_colmajor, type, qvx::sparse::blocks<false>::routine)
#define COMPLEX_TYPES(stem, type, routine)             \
  QVX_HANDLE_TYPE(c, qvx::cfloat, stem, type, routine) \
  QVX_HANDLE_TYPE(z, qvx::cdouble, stem, type, routine)

BOTH_LAYOUTS(QVX_HANDLE_TYPED, block_mv_a, block_mv, multiply_all)
BOTH_LAYOUTS(QVX_HANDLE_TYPED, triangular_block_mv_a, described_block_mv, multiply_described)
BOTH_LAYOUTS(QVX_HANDLE_TYPED, triangular_mv_a, described_block_mv, multiply_triangle)
BOTH_LAYOUTS(QVX_HANDLE_TYPED, block_symv_a, described_block_mv, multiply_symmetric)
BOTH_LAYOUTS(QVX_HANDLE_TYPED, triangular_block_trans_mv_a, described_block_mv, multiply_transposed)
BOTH_LAYOUTS(COMPLEX_TYPES, triangular_block_conj_trans_mv_a, described_block_mv,
             multiply_conjugate_transposed)
QVX_HANDLE_TYPES(csr_gemv_ker)
QVX_HANDLE_TYPES(gather_sym_part)

}  // namespace qvx::sparse
