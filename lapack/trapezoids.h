// B := beta * B + alpha * A in the upper or the lower trapezoid. B is always read.
#pragma once

#include <algorithm>

#include "blas/level1/walks.h"
#include "common/letters.h"

namespace qvx::lapack {

// Calls use(first row, rows, j) for the part of each column that lies in the trapezoid.
template <class Use>
void each_part(const char* uplo, i64 m, i64 n, Use use) {
  const bool upper = is_letter(uplo, 'U');
  if (!upper && !is_letter(uplo, 'L')) return;
  for (i64 j = 0; j < n; j++) {
    const i64 first = upper ? 0 : j, end = upper ? std::min(j + 1, m) : m;
    if (first < end) use(first, end - first, j);
  }
}

template <class T>
auto scale_and_add(T alpha, T beta) {
  return [a = factor<T>(alpha), b = factor<T>(beta)](auto count, const T* from, T* to) {
    store(count, to, b * load(count, to) + a * load(count, from));
  };
}

template <class T>
void lacpy2(const char* uplo, extent m, extent n, const T* a, i64 lda, T alpha, T* b, i64 ldb,
            T beta) {
  each_part(uplo, m, n, [&](i64 first, i64 rows, i64 j) {
    level1::for_pairs(rows, a + first + j * lda, 1, b + first + j * ldb, 1,
                      scale_and_add(alpha, beta));
  });
}

// The trapezoid of B is packed, column after column.
template <class T>
void lacpy3(const char* uplo, extent m, extent n, const T* a, i64 lda, T alpha, T* packed, T beta) {
  each_part(uplo, m, n, [&](i64 first, i64 rows, i64 j) {
    level1::for_pairs(rows, a + first + j * lda, 1, packed, 1, scale_and_add(alpha, beta));
    packed += rows;
  });
}

}  // namespace qvx::lapack
