#include "packed_storage.h"
#include "qvx/by_address.h"
#include "qvx/export.h"

using namespace qvx;
using namespace qvx::level3;

#define TRIANGULAR(p, T)                                                            \
  QVX_EXPORT(qvx_blas_tq9_x##p##trsm, by_address<&triangular_full<task::solve, T>>) \
  QVX_EXPORT(qvx_blas_tq9_x##p##trmm, by_address<&triangular_full<task::multiply, T>>)
TRIANGULAR(s, float)
TRIANGULAR(d, double)
TRIANGULAR(c, cfloat)
TRIANGULAR(z, cdouble)

QVX_EXPORT(qvx_blas_tq9_xsptrmm, by_address<&triangular_packed<float>>)
QVX_EXPORT(qvx_blas_tq9_xdptrmm, by_address<&triangular_packed<double>>)
