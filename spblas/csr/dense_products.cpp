// The exported products with dense matrices. The letters of a name are data here: as parameters of
// the loops they would make a hundred copies of each.
#include "spblas/csr/dense.h"

namespace qvx::spblas::csr {
namespace {

template <kernel_name name, class T, class I>
void mmout_par(const I* first, const I* last, const I* m, const I* n, const I* k, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, const T* b,
               const I* ldb, T* c, const I* ldc, const T* beta) {
  multiply_dense<T, I>(name, {*first - i64(1), *last, m, n, k, alpha, values, columns, row_begin,
                              row_end, b, ldb, c, ldc, beta});
}

template <kernel_name name, class T, class I>
void mmout_seq(const I* m, const I* n, const I* k, const T* alpha, const T* values,
               const I* columns, const I* row_begin, const I* row_end, const T* b, const I* ldb,
               T* c, const I* ldc, const T* beta) {
  multiply_dense<T, I>(
      name, {0, *n, m, n, k, alpha, values, columns, row_begin, row_end, b, ldb, c, ldc, beta});
}

}  // namespace
}  // namespace qvx::spblas::csr

#define DENSE(word, operation) QVX_FOUR_LAYOUTS(QVX_SPARSE_ALL, csr, word, operation)
#define DENSE_COMPLEX(word, operation) QVX_FOUR_LAYOUTS(QVX_SPARSE_COMPLEX, csr, word, operation)

DENSE(ng__, mmout_par)
DENSE(tg__, mmout_par)
DENSE_COMPLEX(sg__, mmout_par)
DENSE_COMPLEX(cg__, mmout_par)
QVX_TRIANGLES(DENSE, nt, mmout_par)
QVX_TRIANGLES(DENSE, tt, mmout_par)
QVX_TRIANGLES(DENSE_COMPLEX, st, mmout_par)
QVX_TRIANGLES(DENSE_COMPLEX, ct, mmout_par)
QVX_TRIANGLES(DENSE, ns, mmout_par)
QVX_TRIANGLES(DENSE_COMPLEX, cs, mmout_par)
QVX_TRIANGLES(DENSE_COMPLEX, nh, mmout_par)
QVX_TRIANGLES(DENSE_COMPLEX, th, mmout_par)
QVX_STRICT_TRIANGLES(DENSE, na, mmout_par)
QVX_STRICT_TRIANGLES(DENSE_COMPLEX, ca, mmout_par)
DENSE(nd_n, mmout_seq)
DENSE(nd_u, mmout_seq)
DENSE_COMPLEX(cd_n, mmout_seq)
