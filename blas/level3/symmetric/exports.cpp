#include "blas/level3/symmetric/order_4.h"
#include "blas/level3/symmetric/symmetric_a.h"
#include "blas/level3/symmetric/triangle_of_c.h"
#include "common/by_address.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level3;

#define LEVEL3(name, ...) QVX_EXPORT(qvx_blas_tq9_##name, by_address<&__VA_ARGS__>)

#define ALL_TYPES(p, T)                  \
  LEVEL3(x##p##gemmt, gemmt<T>)          \
  LEVEL3(x##p##syrk, rank_k<false, T>)   \
  LEVEL3(p##syrk_pst, rank_k<false, T>)  \
  LEVEL3(x##p##syr2k, rank_2k<false, T>) \
  LEVEL3(x##p##symm, multiply_symmetric<false, T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

LEVEL3(ssyrk_4k, rank_k_of_order_4<float>)
LEVEL3(dsyrk_4k, rank_k_of_order_4<double>)

#define COMPLEX_TYPES(p, T)             \
  LEVEL3(x##p##herk, rank_k<true, T>)   \
  LEVEL3(p##herk_pst, rank_k<true, T>)  \
  LEVEL3(x##p##her2k, rank_2k<true, T>) \
  LEVEL3(x##p##hemm, multiply_symmetric<true, T>)
COMPLEX_TYPES(c, cfloat)
COMPLEX_TYPES(z, cdouble)
