// The exported products with a choice of inner precision.
#include "common/by_address.h"
#include "common/export.h"
#include "xblas/products.h"

using namespace qvx;
using namespace qvx::xblas;

#define XBLAS(name, type, ...) \
  QVX_EXPORT(qvx_xblas_tq9_blas_##name, signature::type, by_address<&__VA_ARGS__>)

#define ALL_TYPES(p, T)                       \
  XBLAS(p##gemv_x, gemv_x<T>, gemv<T>)        \
  XBLAS(p##gemv2_x, gemv2_x<T>, gemv2<T>)     \
  XBLAS(p##gbmv_x, gbmv_x<T>, gbmv<T>)        \
  XBLAS(p##gbmv2_x, gbmv2_x<T>, gbmv2<T>)     \
  XBLAS(p##symv_x, symv_x<T>, symv<T, false>) \
  XBLAS(p##symv2_x, symv2_x<T>, symv2<T, false>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define COMPLEX_TYPES(p, T)                  \
  XBLAS(p##hemv_x, symv_x<T>, symv<T, true>) \
  XBLAS(p##hemv2_x, symv2_x<T>, symv2<T, true>)
COMPLEX_TYPES(c, cfloat)
COMPLEX_TYPES(z, cdouble)
