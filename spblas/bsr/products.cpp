// Products of a block matrix with dense ones: C := alpha*op(A)*B + C.
#include "spblas/bsr/matrix.h"
#include "spblas/bsr/product.h"
#include "spblas/vectors.h"

namespace qvx::spblas::bsr {
namespace {

// What each kind of kernel makes of its codes. From base 1 some kinds take a single column.

struct general {
  static constexpr bool many_columns = true;
  static entry_roles of(int base, i64 operation) {
    if (operation == 1) return {{}, role::value, role::nothing, role::value};
    if (operation == 0) return {{}, role::nothing, role::value, role::value};
    const role known = operation == 2 || base == 1 ? role::conjugate : role::nothing;
    return {{}, role::nothing, known, known};
  }
};

struct skew_symmetric {
  static constexpr bool many_columns = false;
  static entry_roles of(int, i64 lower) {
    return {diagonals::triangle(lower == 1, false), role::value, role::negative, role::nothing};
  }
};

struct triangular {
  static constexpr bool many_columns = false;
  static entry_roles of(int, i64 operation, i64 lower, i64 stored_diagonal) {
    const diagonals which = diagonals::triangle(lower == 1, stored_diagonal == 1);
    const role diagonal = stored_diagonal == 1 ? role::value : role::one;
    if (operation == 1) return {which, role::value, role::nothing, diagonal};
    return {which, role::nothing, role::value, diagonal};
  }
};

// Operation 2 conjugates every value: of a Hermitian matrix it makes neither that nor its
// transpose.
template <bool Hermitian>
struct mirrored {
  static constexpr bool many_columns = true;
  static entry_roles of(int, i64 operation, i64 lower, i64 with_diagonal) {
    if (operation < 0 || operation > 2) return {{}, {}, {}, {}};
    const auto conjugated = [](bool yes) { return yes ? role::conjugate : role::value; };
    return {diagonals::triangle(lower == 1, with_diagonal),
            conjugated(operation == 2 || (Hermitian && operation == 1)),
            conjugated(operation == 2 || (Hermitian && operation == 0)),
            with_diagonal ? conjugated(operation == 2) : role::nothing};
  }
};

template <class Kind, int Base, class T, class I, class... Codes>
struct kernel {
  static void run(const Codes*... codes, const I* mb, const I* n, const I* lb, const T* alpha,
                  const T* values, const I* columns, const I* row_begin, const I* row_end,
                  const T* b, const I* ldb, T* c, const I* ldc, const I* shift) {
    const entry_roles roles = Kind::of(Base, *codes...);
    if (roles == entry_roles({}, role::nothing)) return;  // an unknown operation
    const i64 count = Base == 1 && !Kind::many_columns ? 1 : *n;
    if (*mb < 1 || count < 1 || *lb < 1) return;
    const auto a = matrix<Base>(values, columns, row_begin, row_end, *lb, *shift);
    const i64 rows = end_of_counted(a, 0, *mb, roles);
    const auto work = [&](i64, i64, const dense_operands<T>& to) {
      add_matrix(a, 0, rows, roles, *alpha, to);
    };
    if (count == 1) return work(0, 0, {b, 1, c, 1, 1});
    const dense_operands<T> to{b, *ldb, c, *ldc, count};
    if (Base == 0) return work(0, 0, to);
    const touched_rows touched =
        count > 3 ? find_touched_rows(a, rows, roles, false) : touched_rows{};
    with_row_copies(to, touched, touched.c.size(), work);
  }
};

// C := alpha*D*B + C for the matrix's diagonal D, or for the identity. From base 1 there is a
// single column.
template <int Base, class T, class I>
void add_diagonal(const I* stored, const I* mb, const I* n, const I* lb, const T* alpha,
                  const T* values, const I* columns, const I* row_begin, const I* row_end,
                  const T* b, const I* ldb, T* c, const I* ldc, const I* shift) {
  const i64 rows = *mb, order = *lb, count = Base == 1 ? 1 : *n;
  if (rows < 1 || order < 1 || count < 1) return;
  const i64 b_row = count == 1 ? 1 : *ldb, c_row = count == 1 ? 1 : *ldc;
  const auto add_row = [&](i64 i, T factor) QVX_INLINE {
    add_multiple(factor, b + i * b_row, count, c + i * c_row);
  };
  if (*stored == 1) {
    const auto a = matrix<Base>(values, columns, row_begin, row_end, *lb, *shift);
    for (i64 i = 0; i < rows; i++)
      for (i64 p = a.begin(i); p < a.end(i); p++)
        if (a.column(p) == i)
          for (i64 k = 0; k < order; k++) add_row(i * order + k, *a.block(p).at(k, k) * *alpha);
  } else if (count == 1) {
    add_multiple(*alpha, b, rows * order, c);
  } else {
    for (i64 i = 0; i < rows * order; i++) add_row(i, *alpha);
  }
}

// One slice of block rows, counted from 1, times a vector.

// y := A*x
template <kernel_name name, class T, class I>
void gemvout_par(const I* first, const I* last, const void*, const I* lb, const T*, const T* values,
                 const I* columns, const I* row_begin, const I* row_end, const T* x, T* y) {
  if (*last < *first || *lb < 1) return;
  // Callers have one array of pointers and may leave out one of its two ends.
  if (*lb > 1 && *lb < 7) row_end = row_begin + 1;
  const auto a = matrix<name.first_index()>(values, columns, row_begin, row_end, *lb, I(0));
  const i64 from = *first - i64(1);
  clear(y + from * a.order, (*last - from) * a.order);
  add_matrix(a, from, *last, entry_roles(name), T(1), {x, 1, y, 1, 1});
}

// y += alpha*A*x for a symmetric matrix. With an upper triangle x and y begin at the slice's rows.
template <kernel_name name, class T, class I>
void mvout_par(const I* first, const I* last, const void*, const I* lb, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, const T* x,
               T* y) {
  if (*last < *first || *lb < 1) return;
  const auto a = matrix<name.first_index()>(values, columns, row_begin, row_end, *lb, I(0));
  constexpr entry_roles roles(name);
  const i64 from = *first - i64(1), skipped = name.lower() ? 0 : from * a.order;
  add_matrix(a, from, end_of_counted(a, from, *last, roles), roles, *alpha,
             {x - skipped, 1, y - skipped, 1, 1});
}

template <int Base>
struct products {
  template <class T, class I>
  static constexpr auto gen = &kernel<general, Base, T, I, I>::run;
  template <class T, class I>
  static constexpr auto diag = &add_diagonal<Base, T, I>;
  template <class T, class I>
  static constexpr auto skew = &kernel<skew_symmetric, Base, T, I, I>::run;
  template <class T, class I>
  static constexpr auto tr = &kernel<triangular, Base, T, I, I, I, I>::run;
  template <class T, class I>
  static constexpr auto sym = &kernel<mirrored<false>, Base, T, I, I, I, I>::run;
  template <class T, class I>
  static constexpr auto her = &kernel<mirrored<true>, Base, T, I, I, I, I>::run;
};

}  // namespace
}  // namespace qvx::spblas::bsr

#define PRODUCT(width, I, precision, T, kind, type)                                             \
  QVX_EXPORT(qvx_spblas_##width##tq9_##precision##bsrmm##kind, qvx::signature::bsr::type<T, I>, \
             qvx::spblas::bsr::products<1>::kind<T, I>)                                         \
  QVX_EXPORT(qvx_spblas_##width##tq9_cspblas_##precision##bsrmm##kind,                          \
             qvx::signature::bsr::type<T, I>, qvx::spblas::bsr::products<0>::kind<T, I>)
#define PRODUCTS(precision, T, kind, type)      \
  PRODUCT(, qvx::i64, precision, T, kind, type) \
  PRODUCT(lp64_, std::int32_t, precision, T, kind, type)
#define ALL_PRODUCTS(precision, T) \
  PRODUCTS(precision, T, gen, mm)  \
  PRODUCTS(precision, T, diag, mm) \
  PRODUCTS(precision, T, skew, mm) \
  PRODUCTS(precision, T, tr, triangle_mm) PRODUCTS(precision, T, sym, triangle_mm)

ALL_PRODUCTS(s, float)
ALL_PRODUCTS(d, double)
ALL_PRODUCTS(c, qvx::cfloat)
ALL_PRODUCTS(z, qvx::cdouble)
PRODUCTS(c, qvx::cfloat, her, triangle_mm)
PRODUCTS(z, qvx::cdouble, her, triangle_mm)

QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, bsr, ng__, gemvout_par)
QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, bsr, nsln, mvout_par)
QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, bsr, nsun, mvout_par)
