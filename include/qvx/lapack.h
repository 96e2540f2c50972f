// The types of the exported LAPACK routines, whose names begin qvx_lapack_ps_tq9_. All scalars are
// passed by address. T is the element type, R its real type.
#pragma once

#include <cstdint>

#include "qvx/complex.h"

namespace qvx::signature {

using i64 = std::int64_t;

// {s,d,c,z}potrf_{l,u}_small
template <class T>
using potrf = void(const char* uplo, const i64* n, T* a, const i64* lda, i64* info);

// {s,d}sytrf_{l,u}_small
template <class T>
using sytrf = void(const char* uplo, const i64* n, T* a, const i64* lda, i64* pivots, i64* info);

// {s,d,c,z}getc2
template <class T>
using getc2 = void(const i64* n, T* a, const i64* lda, i64* row_pivots, i64* column_pivots,
                   i64* info);

// {s,d,c,z}dttrfb
template <class T>
using dttrfb = void(const i64* n, T* dl, T* d, const T* du, i64* info);

// x{s,d,c,z}dttrsb
template <class T>
using dttrsb = void(const char* trans, const i64* n, const i64* columns, const T* dl, const T* d,
                    const T* du, T* b, const i64* ldb, i64* info);

// {s,d,c,z}dtsvb
template <class T>
using dtsvb = void(const i64* n, const i64* columns, T* dl, T* d, const T* du, T* b, const i64* ldb,
                   i64* info);

// {s,d,c,z}gtts2
template <class T>
using gtts2 = void(const i64* code, const i64* n, const i64* columns, const T* dl, const T* d,
                   const T* du, const T* du2, const i64* pivots, T* b, const i64* ldb);

// {s,d}ptts2
template <class R>
using ptts2 = void(const i64* n, const i64* columns, const R* d, const R* e, R* b, const i64* ldb);

// {c,z}ptts2
template <class T>
using complex_ptts2 = void(const i64* form, const i64* n, const i64* columns, const real_of<T>* d,
                           const T* e, T* b, const i64* ldb);

// {s,d}gtsv_small
template <class R>
using gtsv = void(const i64* n, const i64* columns, R* dl, R* d, R* du, R* b, const i64* ldb,
                  i64* info);

// {s,d,c,z}lasr_l{v,t,b}{f,b}
template <class T>
using lasr = void(const i64* m, const i64* n, const real_of<T>* c, const real_of<T>* s, T* a,
                  const i64* lda);

// {s,d,c,z}lartv
template <class T>
using lartv = void(const i64* n, T* x, const i64* incx, T* y, const i64* incy, const real_of<T>* c,
                   const T* s, const i64* incc);

// {s,d,c,z}rot2, {s,d,c,z}rot3: the untyped arguments aren't read.
template <class T>
using rot2 = void(const i64* n, T* x, const void*, T* y, const void*, const T* tau, const T* w2);
template <class T>
using rot3 = void(const i64* n, T* x, const void*, T* y, const void*, T* z, const void*,
                  const T* tau, const T* w2, const T* w3);

// {d,c}larfx
template <class T>
using larfx = void(const char* side, const i64* m, const i64* n, const T* v, const T* tau, T* c,
                   const i64* ldc, T* work);

// {s,d,c,z}lacpy2, {s,d,c,z}lacpy3
template <class T>
using lacpy2 = void(const char* uplo, const i64* m, const i64* n, const T* a, const i64* lda,
                    const T* alpha, T* b, const i64* ldb, const T* beta);
template <class T>
using lacpy3 = void(const char* uplo, const i64* m, const i64* n, const T* a, const i64* lda,
                    const T* alpha, T* packed, const T* beta);

// x{s,d,c,z}lange
template <class T>
using lange = real_of<T>(const char* norm, const i64* m, const i64* n, const T* a, const i64* lda,
                         real_of<T>* work);

// x{s,d,c,z}lansy, x{c,z}lanhe
template <class T>
using lansy = real_of<T>(const char* norm, const char* uplo, const i64* n, const T* a,
                         const i64* lda, real_of<T>* work);

// {s,d}lasd4
template <class R>
using lasd4 = void(const i64* n, const i64* i, const R* d, const R* z, R* delta, const R* rho,
                   R* sigma, R* work, i64* info);

// {s,d}lasd3
template <class R>
using lasd3 = void(const i64* nl, const i64* nr, const i64* sqre, const i64* k, R* d, R* q,
                   const i64* ldq, const R* dsigma, R* u, const i64* ldu, R* u2, const i64* ldu2,
                   R* vt, const i64* ldvt, R* vt2, const i64* ldvt2, const i64* idxc,
                   const i64* ctot, R* z, i64* info);

}  // namespace qvx::signature
