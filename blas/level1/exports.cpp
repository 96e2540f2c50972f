#include "blas/level1/rotations.h"
#include "blas/level1/search.h"
#include "blas/level1/sums.h"
#include "blas/level1/updates.h"
#include "common/by_address.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level1;

namespace {

template <class R>
R cabs1(complex<R> z) {
  return magnitude(z);
}

double dsdot(i64 n, const float* x, i64 incx, const float* y, i64 incy) {
  return dot_in_double(0, n, x, incx, y, incy);
}

float sdsdot(i64 n, float first, const float* x, i64 incx, const float* y, i64 incy) {
  return float(dot_in_double(first, n, x, incx, y, incy));
}

}  // namespace

#define LEVEL1(name, ...) QVX_EXPORT(qvx_blas_tq9_##name, by_address<&__VA_ARGS__>)

#define ALL_TYPES(p, T)                      \
  LEVEL1(x##p##axpy, axpy<T>)                \
  LEVEL1(x##p##axpby, axpby<T>)              \
  LEVEL1(x##p##copy, level1::copy<T>)        \
  LEVEL1(x##p##swap, level1::swap<T>)        \
  LEVEL1(p##scal, scal<T, T>)                \
  LEVEL1(i##p##amax, find_best<largest, T>)  \
  LEVEL1(i##p##amin, find_best<smallest, T>) \
  LEVEL1(p##axpyi, axpyi<T>)                 \
  LEVEL1(p##gthr, gthr<T>)                   \
  LEVEL1(p##gthrz, gthrz<T>)                 \
  LEVEL1(p##sctr, sctr<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_TYPES(p, R)          \
  LEVEL1(x##p##dot, dot<R>)       \
  LEVEL1(p##doti, doti<false, R>) \
  LEVEL1(p##asum, asum<R>)        \
  LEVEL1(x##p##nrm2, nrm2<R>)     \
  LEVEL1(p##rotg, rotg<R>)        \
  LEVEL1(x##p##rot, rot<R, R>)    \
  LEVEL1(p##roti, roti<R>)        \
  LEVEL1(p##rotmg, rotmg<R>)      \
  LEVEL1(p##rotm, rotm<R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)
LEVEL1(xdsdot, dsdot)
LEVEL1(sdsdot, sdsdot)

// `pr` names complex vectors with real factors or results.
#define COMPLEX_TYPES(p, r, pr, rp, R)           \
  LEVEL1(p##dotu, dot<false, R>)                 \
  LEVEL1(p##dotui, doti<false, complex<R>>)      \
  LEVEL1(p##dotci, doti<true, complex<R>>)       \
  LEVEL1(rp##asum, asum<complex<R>>)             \
  LEVEL1(x##rp##nrm2, nrm2<complex<R>>)          \
  LEVEL1(r##cabs1, cabs1<R>)                     \
  LEVEL1(p##rotg, complex_rotg<R>)               \
  LEVEL1(x##p##rot, rot<complex<R>, complex<R>>) \
  LEVEL1(x##pr##rot, rot<complex<R>, R>)         \
  LEVEL1(pr##scal, scal<complex<R>, R>)
COMPLEX_TYPES(c, s, cs, sc, float)
COMPLEX_TYPES(z, d, zd, dz, double)
LEVEL1(xcdotc, dot<true, float>)
LEVEL1(zdotc, dot<true, double>)
