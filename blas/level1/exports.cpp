/*
 * Gives the level 1 templates their exported names, one instance for each element type. A list
 * macro pastes a type's prefix into the names and passes each pair of signature and routine on to
 * BLAS. Every routine goes through by_address, so callers pass pointers while the routines
 * themselves may take values. Names that don't follow the pattern of a list, such as xcdotc beside
 * zdotc, are exported singly.
 */
#include "blas/export.h"
#include "blas/level1/rotations.h"
#include "blas/level1/search.h"
#include "blas/level1/sums.h"
#include "blas/level1/updates.h"
#include "common/by_address.h"

using namespace qvx;
using namespace qvx::level1;

namespace {

// by_address needs a parameter taken by value, as it can't form a pointer to the reference that
// magnitude takes. For 3 - 4i the result is 7, not the modulus 5.
template <class R>
R cabs1(complex<R> z) {
  return magnitude(z);
}

double dsdot(i64 n, const float* x, i64 incx, const float* y, i64 incy) {
  return dot_in_double(0, n, x, incx, y, incy);
}

// `first` joins the sum in double precision and only the total is rounded. With 16777216 and two
// products of 1 this gives 16777218, where adding them in float would stay at 16777216.
float sdsdot(i64 n, float first, const float* x, i64 incx, const float* y, i64 incy) {
  return float(dot_in_double(first, n, x, incx, y, incy));
}

}  // namespace

// Most routines are called like their types.
#define LEVEL1(name, ...) BLAS(name, __VA_ARGS__, by_address<&level1::__VA_ARGS__>)
// For routines whose signature has another name, as idamin has that of amax. The routine comes
// last because its template arguments may contain commas; `type` may not, so xdsdot with
// dot<float, double> uses BLAS directly.
#define TYPED(name, type, ...) BLAS(name, type, by_address<&__VA_ARGS__>)

#define ALL_TYPES(p, T)                              \
  LEVEL1(x##p##axpy, axpy<T>)                        \
  LEVEL1(x##p##axpby, axpby<T>)                      \
  LEVEL1(x##p##copy, copy<T>)                        \
  LEVEL1(x##p##swap, swap<T>)                        \
  LEVEL1(p##scal, scal<T, T>)                        \
  TYPED(i##p##amax, amax<T>, find_best<largest, T>)  \
  TYPED(i##p##amin, amax<T>, find_best<smallest, T>) \
  LEVEL1(p##axpyi, axpyi<T>)                         \
  LEVEL1(p##gthr, gthr<T>)                           \
  LEVEL1(p##gthrz, gthrz<T>)                         \
  LEVEL1(p##sctr, sctr<T>)
// With d this makes xdaxpy, dscal and idamax, among others. Dot products, norms and rotations
// differ between real and complex types and follow in their own lists.
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_TYPES(p, R)                  \
  LEVEL1(x##p##dot, dot<R>)               \
  TYPED(p##doti, doti<R>, doti<false, R>) \
  LEVEL1(p##asum, asum<R>)                \
  TYPED(x##p##nrm2, asum<R>, nrm2<R>)     \
  LEVEL1(p##rotg, rotg<R>)                \
  LEVEL1(x##p##rot, rot<R, R>)            \
  LEVEL1(p##roti, roti<R>)                \
  LEVEL1(p##rotmg, rotmg<R>)              \
  LEVEL1(p##rotm, rotm<R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)
BLAS(xdsdot, dot<float, double>, by_address<&dsdot>)
TYPED(sdsdot, sdsdot, sdsdot)

// `pr` names complex vectors with real factors or results.
#define COMPLEX_TYPES(p, r, pr, rp, R)                               \
  TYPED(p##dotu, complex_dot<complex<R>>, dot<false, R>)             \
  TYPED(p##dotui, complex_doti<complex<R>>, doti<false, complex<R>>) \
  TYPED(p##dotci, complex_doti<complex<R>>, doti<true, complex<R>>)  \
  LEVEL1(rp##asum, asum<complex<R>>)                                 \
  TYPED(x##rp##nrm2, asum<complex<R>>, nrm2<complex<R>>)             \
  TYPED(r##cabs1, cabs1<complex<R>>, cabs1<R>)                       \
  TYPED(p##rotg, complex_rotg<complex<R>>, complex_rotg<R>)          \
  LEVEL1(x##p##rot, rot<complex<R>, complex<R>>)                     \
  LEVEL1(x##pr##rot, rot<complex<R>, R>)                             \
  LEVEL1(pr##scal, scal<complex<R>, R>)
COMPLEX_TYPES(c, s, cs, sc, float)
COMPLEX_TYPES(z, d, zd, dz, double)
TYPED(xcdotc, complex_dot<cfloat>, dot<true, float>)
TYPED(zdotc, complex_dot<cdouble>, dot<true, double>)
