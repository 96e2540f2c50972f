// The merge step of the divide-and-conquer singular value decomposition: from those of two blocks
// and the row between them to that of the whole.
//
// The singular vectors of the blocks come in groups: first the row between, then those of the upper
// block, those of the lower, and those with both. What a group has no part in is zero, or free for
// other use, and left out of the products.
#pragma once

#include "blas/level1/sums.h"
#include "blas/level3/gemm/multiply.h"
#include "lapack/secular.h"

namespace qvx::lapack {

struct group_sizes {
  i64 upper, lower, both;
};

// C := A * B, or C += A * B, over `depth` terms.
template <class R>
void multiply(i64 m, i64 n, i64 depth, matrix_view<R> a, matrix_view<R> b, matrix_view<R> c,
              bool add = false) {
  gemm::multiply_and_add<R>(m, n, depth, 1, a, b, add, c);
}

template <class R>
void copy_block(i64 m, i64 n, matrix_view<R> from, matrix_view<R> to) {
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < m; i++) *to.at(i, j) = *from.at(i, j);
}

// The problem of order k between the old singular values and the new ones.
template <class R>
struct merged_values {
  i64 k;
  const R* poles;
  R* z;
  R* values;
  // First poles(i) - values(j) and poles(i) + values(j), then the left and the right vectors.
  matrix_view<R> left, right;

  // Returns the status of the first root that isn't found, or 0.
  i64 find() const {
    const R norm = level1::nrm2(k, z, 1);
    for (i64 i = 0; i < k; i++) z[i] /= norm;
    for (i64 j = 0; j < k; j++) {
      i64 failed;
      lasd4(k, j + 1, poles, z, left.at(0, j), norm * norm, &values[j], right.at(0, j), &failed);
      if (failed != 0) return failed;
    }
    return 0;
  }

  // Makes z the vector for which the values found are exact, after Gu and Eisenstat: the singular
  // vectors that belong to it are orthogonal. The signs stay.
  void renew() const {
    for (i64 i = 0; i < k; i++) {
      const auto product = [&](i64 j) { return *left.at(i, j) * *right.at(i, j); };
      R square = product(k - 1);
      for (i64 j = 0; j < k - 1; j++) {
        const R pole = poles[j < i ? j : j + 1];
        square *= product(j) / (poles[i] - pole) / (pole + poles[i]);
      }
      const R size = std::sqrt(std::fabs(square));
      z[i] = z[i] < 0 ? -size : size;
    }
  }

  void make_vectors() const {
    for (i64 j = 0; j < k; j++)
      for (i64 i = 0; i < k; i++) {
        const R x = z[i] / *left.at(i, j) / *right.at(i, j);
        *right.at(i, j) = x;
        *left.at(i, j) = i == 0 ? -1 : poles[i] * x;
      }
  }
};

// The vectors as columns, of length one and in the order of the groups.
template <class R>
void sort_vectors(i64 k, matrix_view<R> from, const i64* order, matrix_view<R> to) {
  for (i64 j = 0; j < k; j++) {
    const R norm = level1::nrm2(k, from.at(0, j), 1);
    for (i64 i = 0; i < k; i++) *to.at(i, j) = *from.at(i == 0 ? 0 : order[i] - 1, j) / norm;
  }
}

template <class R>
struct merge {
  i64 upper_rows, lower_rows, columns, k;  // `columns` of the whole matrix
  group_sizes groups;
  matrix_view<R> q;  // work

  i64 rows() const { return upper_rows + lower_rows + 1; }

  // U := U2 * Q
  void multiply_left(matrix_view<R> u2, matrix_view<R> u) const {
    if (k == 2) return multiply(rows(), k, k, u2, q, u);
    const auto [upper, lower, both] = groups;
    const i64 with_both = 1 + upper + lower;
    if (upper > 0) multiply(upper_rows, k, upper, u2.sub(0, 1), q.sub(1, 0), u);
    if (both > 0)
      multiply(upper_rows, k, both, u2.sub(0, with_both), q.sub(with_both, 0), u, upper > 0);
    if (upper == 0 && both == 0) copy_block(upper_rows, k, u2, u);
    copy_block(1, k, q, u.sub(upper_rows, 0));
    multiply(lower_rows, k, lower + both, u2.sub(upper_rows + 1, 1 + upper), q.sub(1 + upper, 0),
             u.sub(upper_rows + 1, 0));
  }

  // V' := Q * V2'
  void multiply_right(matrix_view<R> vt2, matrix_view<R> vt) const {
    if (k == 2) return multiply(k, columns, k, q, vt2, vt);
    const auto [upper, lower, both] = groups;
    const i64 split = upper_rows + 1, with_both = 1 + upper + lower;
    multiply(k, split, 1 + upper, q, vt2, vt);
    if (both > 0) multiply(k, split, both, q.sub(0, with_both), vt2.sub(with_both, 0), vt, true);
    if (upper > 0) {  // The first row moves beside the groups that it is multiplied with.
      copy_block(k, 1, q, q.sub(0, upper));
      copy_block(1, columns - split, vt2.sub(0, split), vt2.sub(upper, split));
    }
    multiply(k, columns - split, 1 + lower + both, q.sub(0, upper), vt2.sub(upper, split),
             vt.sub(0, split));
  }
};

// The place of the first argument that is invalid, from the fourth on if one of those is, or 0.
inline i64 invalid_argument(i64 upper_rows, i64 lower_rows, i64 extra, i64 k, i64 ldq, i64 ldu,
                            i64 ldu2, i64 ldvt, i64 ldvt2) {
  const i64 rows = upper_rows + lower_rows + 1, columns = rows + extra;
  if (k < 1 || k > rows) return 4;
  if (ldq < k) return 7;
  if (ldu < rows) return 10;
  if (ldu2 < rows) return 12;
  if (ldvt < columns) return 14;
  if (ldvt2 < columns) return 16;
  return upper_rows < 1 ? 1 : lower_rows < 1 ? 2 : extra != 0 && extra != 1 ? 3 : 0;
}

template <class R>
void lasd3(i64 upper_rows, i64 lower_rows, i64 extra, i64 k, R* d, R* q, i64 ldq, const R* poles,
           R* u, i64 ldu, R* u2, i64 ldu2, R* vt, i64 ldvt, R* vt2, i64 ldvt2, const i64* order,
           const i64* sizes, R* z, i64* info) {
  const i64 invalid =
      invalid_argument(upper_rows, lower_rows, extra, k, ldq, ldu, ldu2, ldvt, ldvt2);
  *info = -invalid;
  if (invalid != 0)
    return qvx_serv_xerbla(std::is_same_v<R, float> ? "SLASD3" : "DLASD3", &invalid, 6);

  const i64 rows = upper_rows + lower_rows + 1, columns = rows + extra;
  const matrix_view<R> left{u, 1, ldu}, right{vt, 1, ldvt}, old_left{u2, 1, ldu2},
      old_right{vt2, 1, ldvt2}, work{q, 1, ldq};
  if (k == 1) {
    d[0] = std::fabs(z[0]);
    copy_block(1, columns, old_right, right);
    for (i64 i = 0; i < rows; i++) u[i] = z[0] > 0 ? u2[i] : -u2[i];
    return;
  }
  const merged_values<R> values{k, poles, z, d, left, right};
  *info = values.find();
  if (*info != 0) return;
  values.renew();
  values.make_vectors();
  const merge<R> products{upper_rows, lower_rows, columns, k, {sizes[0], sizes[1], sizes[2]}, work};
  sort_vectors(k, left, order, work);
  products.multiply_left(old_left, left);
  sort_vectors(k, right, order, work.transposed());
  products.multiply_right(old_right, right);
}

}  // namespace qvx::lapack
