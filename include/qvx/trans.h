// The types of the matrix copies. Letters and scalars come by value.
#pragma once

#include <cstdint>

namespace qvx::signature {

// qvx_trans_tq9_qvx_{s,d,c,z}omatcopy: B := alpha * op(A)
template <class T>
using omatcopy = void(char ordering, char operation, std::int64_t rows, std::int64_t columns,
                      T alpha, const T* a, std::int64_t lda, T* b, std::int64_t ldb);

// qvx_trans_tq9_qvx_{s,d,c,z}omatcopy2 and ...omatcopy2_seq. The strides lead from one element of a
// row (by columns: of a column) to the next.
template <class T>
using omatcopy2 = void(char ordering, char operation, std::int64_t rows, std::int64_t columns,
                       T alpha, const T* a, std::int64_t lda, std::int64_t stridea, T* b,
                       std::int64_t ldb, std::int64_t strideb);

// qvx_trans_tq9_qvx_{s,d,c,z}imatcopy: A := alpha * op(A)
template <class T>
using imatcopy = void(char ordering, char operation, std::int64_t rows, std::int64_t columns,
                      T alpha, T* a, std::int64_t lda, std::int64_t ldb);

// qvx_trans_tq9_qvx_{s,d,c,z}omatadd: C := alpha * op(A) + beta * op(B)
template <class T>
using omatadd = void(char ordering, char operation_a, char operation_b, std::int64_t rows,
                     std::int64_t columns, T alpha, const T* a, std::int64_t lda, T beta,
                     const T* b, std::int64_t ldb, T* c, std::int64_t ldc);

// One thread's share of transposing a square matrix in place. What lies outside whole blocks of 64
// bytes a side is left alone.
template <class T>
using square_share = void(std::int64_t n, T* a, std::int64_t lda, std::int32_t thread,
                          std::int32_t threads);

// Runs a share for each of its threads. Zero says that the matrix is as it was, any other number
// that all of it is transposed.
template <class T>
using square_driver = std::int32_t(std::int64_t n, T* a, std::int64_t lda, square_share<T>* share);

}  // namespace qvx::signature
