// Products of a sparse matrix and a vector: y := alpha*op(A)*x + beta*y.
#include "spblas/csr/gather.h"
#include "spblas/csr/mirror.h"
#include "spblas/csr/names.h"
#include "spblas/csr/scatter.h"
#include "spblas/vectors.h"

namespace qvx::spblas::csr {
namespace {

// One slice of rows, counted from 1. Without transposition it writes its own elements of y. A
// general matrix transposed, or one of which a triangle is stored, takes a whole vector that the
// caller adds to the other slices'.
template <kernel_name name, class T, class I>
void mvout_par(const I* first, const I* last, const void*, const I* n, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, const T* x,
               T* y, const T* beta) {
  if constexpr (name.mirrors() || name.transposes())
    if (*n > 0) scale<T>(*n, *beta, y);  // else there may be no beta
  if (*last < *first) return;
  constexpr int base = name.first_index();
  const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
  const i64 from = *first - i64(1) + base, end = *last + i64(base);
  x -= base, y -= base;
  constexpr entry_roles roles(name);
  if constexpr (name.mirrors()) {
    // Upper symmetric matrices with a stored diagonal get x and y from the slice's first row on.
    if constexpr (name.kind == 's' && name.operation == 'n' && !name.lower() && !name.unit())
      x -= from - base, y -= from - base;
    mirror_product<roles>(a, from, end, *alpha, x, y);
  } else if constexpr (name.transposes()) {
    scatter_product<roles.which>(a, from, end, name.conjugates(), false, *alpha, x, y);
  } else {
    gather_product<roles.which>(a, from, end, name.conjugates(), name.unit(), *alpha, x, *beta, y);
  }
}

// The whole matrix: a transposed triangle or a diagonal.
template <kernel_name name, class T, class I>
void mvout_seq(const I* m, const I* n, const T* alpha, const T* values, const I* columns,
               const I* row_begin, const I* row_end, const T* x, T* y, const T* beta) {
  if (*n > 0) scale<T>(*n, *beta, y);
  if (*m < 1) return;
  if constexpr (name.kind == 'd' && name.unit()) {
    add_multiple<T>(*alpha, x, *m, y);
  } else {
    constexpr int base = name.first_index();
    const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
    scatter_product<entry_roles(name).which>(a, base, *m + i64(base), name.conjugates(),
                                             name.unit(), *alpha, x - base, y - base);
  }
}

// y := A*x, with one array of row pointers.
template <kernel_name name, class T, class I>
void gemvout_par(const I* first, const I* last, const void*, const void*, const void*,
                 const T* values, const I* columns, const I* row_pointers, const void*, const T* x,
                 T* y) {
  const T one = 1, zero = 0;
  mvout_par<name>(first, last, first, first, &one, values, columns, row_pointers, row_pointers + 1,
                  x, y, &zero);
}

// y += A*x for a symmetric matrix of which one triangle is stored, in whichever order. Positions
// count from 0.
template <class T, class I>
void csrsymmvs(const void*, const I* n, const T* values, const I* columns, const I* row_pointers,
               const T* x, T* y, const void*, const I* base) {
  if (*n < 1) return;
  const I first = row_pointers[0];
  const csr_rows<T, I> a(values + first, columns + first, row_pointers, row_pointers + 1, *base);
  constexpr entry_roles symmetric({}, role::value, role::value, role::value);
  mirror_product<symmetric>(a, a.base, a.base + *n, T(1), x - a.base, y - a.base);
}

}  // namespace
}  // namespace qvx::spblas::csr

CSR(ng__, mvout_par)
CSR_COMPLEX(sg__, mvout_par)
CSR(tg__, mvout_par)
CSR_COMPLEX(cg__, mvout_par)
QVX_TRIANGLES(CSR, nt, mvout_par)
QVX_TRIANGLES(CSR_COMPLEX, st, mvout_par)
QVX_TRIANGLES(CSR, tt, mvout_seq)
QVX_TRIANGLES(CSR_COMPLEX, ct, mvout_seq)
CSR(nd_n, mvout_seq)
CSR(nd_u, mvout_seq)
CSR_COMPLEX(cd_n, mvout_seq)
QVX_TRIANGLES(CSR, ns, mvout_par)
QVX_TRIANGLES(CSR_COMPLEX, cs, mvout_par)
QVX_TRIANGLES(CSR_COMPLEX, nh, mvout_par)
QVX_TRIANGLES(CSR_COMPLEX, th, mvout_par)
QVX_STRICT_TRIANGLES(CSR, na, mvout_par)
QVX_STRICT_TRIANGLES(CSR_COMPLEX, ca, mvout_par)
QVX_SPARSE(d, double, csr, 1ng__f, gemvout_par)
QVX_SPARSE_ROUTINE(d, double, csrsymmvs, csr::csrsymmvs, qvx::spblas::csr::csrsymmvs)
