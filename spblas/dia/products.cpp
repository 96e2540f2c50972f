// Exported products: y += alpha*op(A)*x, and the same for columns of matrices.
#include "spblas/dia/names.h"
#include "spblas/dia/terms.h"
#include "spblas/vectors.h"

namespace qvx::spblas::dia {
namespace {

// Y += alpha*op(A)*X
template <class T, class I>
void add_to_columns(const product_terms<T, I>& terms, i64 columns, const T* x, i64 ldx, T* y,
                    i64 ldy) {
  for (i64 j = 0; terms.name.unit() && j < columns; j++)
    add_multiple(terms.alpha, x + j * ldx, terms.m, y + j * ldy);
  add_terms(terms, 0, std::max(terms.m, terms.k), columns, x, ldx, y, ldy);
}

// Of an empty matrix nothing but its size need be there.
template <kernel_name name, class I>
bool is_empty(const I* m, const I* k) {
  return *m < 1 || (name.kind != 'd' && *k < 1);
}

template <kernel_name name, class T, class I>
product_terms<T, I> terms_of(const I* m, const I* k, const T* alpha, const T* values, const I* ld,
                             const I* distances, const I* count) {
  return {name, {values, *ld, distances}, *count, *m, name.kind == 'd' ? *m : *k, *alpha};
}

template <kernel_name name, class T, class I>
void mvout_par(const void*, const void*, const I* m, const I* k, const T* alpha, const T* values,
               const I* ld, const I* distances, const I* count, const T* x, T* y) {
  if (is_empty<name>(m, k)) return;
  add_to_columns(terms_of<name>(m, k, alpha, values, ld, distances, count), 1, x, 0, y, 0);
}

// The columns from first to last, counted from 1.
template <kernel_name name, class T, class I>
void mmout_par(const I* first, const I* last, const I* m, const I* k, const T* alpha,
               const T* values, const I* ld, const I* distances, const I* count, const T* b,
               const I* ldb, const void*, T* c, const I* ldc) {
  if (*last < *first || is_empty<name>(m, k)) return;
  const i64 column = *first - i64(1);
  // A skew-symmetric entry and its mirror image meet the same two rows of B, which has k, and of C,
  // which has m.
  if constexpr (name.kind == 'a') m = k = *m < *k ? m : k;
  add_to_columns(terms_of<name>(m, k, alpha, values, ld, distances, count), *last - column,
                 b + column * *ldb, *ldb, c + column * *ldc, *ldc);
}

}  // namespace
}  // namespace qvx::spblas::dia

#define PRODUCTS(operation)                        \
  DIA(ng__, operation)                             \
  DIA(tg__, operation)                             \
  DIA_COMPLEX(cg__, operation)                     \
  QVX_TRIANGLES(DIA, nt, operation)                \
  QVX_TRIANGLES(DIA, tt, operation)                \
  QVX_TRIANGLES(DIA_COMPLEX, ct, operation)        \
  QVX_TRIANGLES(DIA, ns, operation)                \
  QVX_TRIANGLES(DIA_COMPLEX, cs, operation)        \
  QVX_TRIANGLES(DIA_COMPLEX, nh, operation)        \
  QVX_TRIANGLES(DIA_COMPLEX, th, operation)        \
  QVX_STRICT_TRIANGLES(DIA, na, operation)         \
  QVX_STRICT_TRIANGLES(DIA_COMPLEX, ca, operation) \
  DIA(nd_n, operation)                             \
  DIA_COMPLEX(cd_n, operation)

PRODUCTS(mvout_par)
PRODUCTS(mmout_par)
QVX_STRICT_TRIANGLES(DIA, ta, mmout_par)
