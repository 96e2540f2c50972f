#include "blas/export.h"
#include "blas/level3/symmetric/order_4.h"
#include "blas/level3/symmetric/symmetric_a.h"
#include "blas/level3/symmetric/triangle_of_c.h"
#include "common/by_address.h"

using namespace qvx;
using namespace qvx::level3;

#define LEVEL3(name, type, ...) BLAS(name, type, by_address<&__VA_ARGS__>)

#define ALL_TYPES(p, T)                            \
  LEVEL3(x##p##gemmt, gemmt<T>, gemmt<T>)          \
  LEVEL3(x##p##syrk, syrk<T>, rank_k<false, T>)    \
  LEVEL3(p##syrk_pst, syrk<T>, rank_k<false, T>)   \
  LEVEL3(x##p##syr2k, syr2k<T>, rank_2k<false, T>) \
  LEVEL3(x##p##symm, symm<T>, multiply_symmetric<false, T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

LEVEL3(ssyrk_4k, syrk<float>, rank_k_of_order_4<float>)
LEVEL3(dsyrk_4k, syrk<double>, rank_k_of_order_4<double>)

#define COMPLEX_TYPES(p, R)                                                       \
  BLAS(x##p##herk, syrk<complex<R>, R>, by_address<&rank_k<true, complex<R>>>)    \
  BLAS(p##herk_pst, syrk<complex<R>, R>, by_address<&rank_k<true, complex<R>>>)   \
  BLAS(x##p##her2k, syr2k<complex<R>, R>, by_address<&rank_2k<true, complex<R>>>) \
  LEVEL3(x##p##hemm, symm<complex<R>>, multiply_symmetric<true, complex<R>>)
COMPLEX_TYPES(c, float)
COMPLEX_TYPES(z, double)
