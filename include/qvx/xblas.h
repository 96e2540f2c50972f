// The types of the matrix-vector products whose inner precision the caller chooses. The codes are
// those of the BLAS Technical Forum's standard.
#pragma once

#include <cstdint>

namespace qvx::xblas {

enum transposition : std::int32_t { no_transpose = 111, transpose, conjugate_transpose };
enum triangle : std::int32_t { upper = 121, lower };
// The third is as good as double; the last keeps sums of two doubles.
enum precision : std::int32_t { single_precision = 211, double_precision, indigenous, extra };

}  // namespace qvx::xblas

namespace qvx::signature {

// qvx_xblas_tq9_blas_{s,d,c,z}gemv_x: y := alpha * op(A) * x + beta * y
template <class T>
using gemv_x = void(const std::int32_t* trans, const std::int64_t* m, const std::int64_t* n,
                    const T* alpha, const T* a, const std::int64_t* lda, const T* x,
                    const std::int64_t* incx, const T* beta, T* y, const std::int64_t* incy,
                    const std::int32_t* precision);

// ...gemv2_x: y := alpha * op(A) * (head + tail) + beta * y
template <class T>
using gemv2_x = void(const std::int32_t* trans, const std::int64_t* m, const std::int64_t* n,
                     const T* alpha, const T* a, const std::int64_t* lda, const T* head,
                     const T* tail, const std::int64_t* incx, const T* beta, T* y,
                     const std::int64_t* incy, const std::int32_t* precision);

// ...gbmv_x, ...gbmv2_x: the same with a band matrix
template <class T>
using gbmv_x = void(const std::int32_t* trans, const std::int64_t* m, const std::int64_t* n,
                    const std::int64_t* kl, const std::int64_t* ku, const T* alpha, const T* a,
                    const std::int64_t* lda, const T* x, const std::int64_t* incx, const T* beta,
                    T* y, const std::int64_t* incy, const std::int32_t* precision);
template <class T>
using gbmv2_x = void(const std::int32_t* trans, const std::int64_t* m, const std::int64_t* n,
                     const std::int64_t* kl, const std::int64_t* ku, const T* alpha, const T* a,
                     const std::int64_t* lda, const T* head, const T* tail,
                     const std::int64_t* incx, const T* beta, T* y, const std::int64_t* incy,
                     const std::int32_t* precision);

// ...symv_x, ...hemv_x, ...symv2_x, ...hemv2_x: with a matrix of which a triangle is stored
template <class T>
using symv_x = void(const std::int32_t* uplo, const std::int64_t* n, const T* alpha, const T* a,
                    const std::int64_t* lda, const T* x, const std::int64_t* incx, const T* beta,
                    T* y, const std::int64_t* incy, const std::int32_t* precision);
template <class T>
using symv2_x = void(const std::int32_t* uplo, const std::int64_t* n, const T* alpha, const T* a,
                     const std::int64_t* lda, const T* head, const T* tail,
                     const std::int64_t* incx, const T* beta, T* y, const std::int64_t* incy,
                     const std::int32_t* precision);

}  // namespace qvx::signature
