// Products into one triangle of C, and products with a symmetric or Hermitian A.
#include "level3_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Symmetric : public testing::Test {};
TYPED_TEST_SUITE(Symmetric, all_types);
template <class T>
class RealSymmetric : public testing::Test {};
TYPED_TEST_SUITE(RealSymmetric, real_types);
template <class T>
class ComplexSymmetric : public testing::Test {};
TYPED_TEST_SUITE(ComplexSymmetric, complex_types);

enum class form { general, rank_k, rank_2k };

struct routine {
  std::string name;
  form terms;
  bool hermitian;
};

template <class T>
std::vector<routine> triangle_routines() {
  const std::string plain = std::string("qvx_blas_tq9_") + letter<T>, x = "qvx_blas_tq9_x";
  const std::string driver = x + letter<T>;
  std::vector<routine> all = {{driver + "gemmt", form::general, false},
                              {driver + "syrk", form::rank_k, false},
                              {plain + "syrk_pst", form::rank_k, false},
                              {driver + "syr2k", form::rank_2k, false}};
  if constexpr (is_complex<T>) {
    all.push_back({driver + "herk", form::rank_k, true});
    all.push_back({plain + "herk_pst", form::rank_k, true});
    all.push_back({driver + "her2k", form::rank_2k, true});
  } else {
    all.push_back({plain + "syrk_4k", form::rank_k, false});
  }
  return all;
}

// One call of any of them; the scalars are real where the routine takes real ones.
template <class T>
struct triangle_call {
  const routine& which;
  char uplo, transa, transb;
  i64 n, k;

  void operator()(cdouble alpha, const std::vector<T>& a, i64 lda, const std::vector<T>& b, i64 ldb,
                  cdouble beta, T* c, i64 ldc) const {
    using R = real_of<T>;
    const T full_alpha = narrow<T>(alpha), full_beta = narrow<T>(beta);
    const R real_alpha = R(alpha.re), real_beta = R(beta.re);
    const auto rank_k = [&]<class Factor>(const Factor& alpha, const Factor& beta) {
      entry<blas::syrk<T, Factor>>(which.name)(&uplo, &transa, &n, &k, &alpha, a.data(), &lda,
                                               &beta, c, &ldc);
    };
    const auto rank_2k = [&]<class Beta>(const Beta& beta) {
      entry<blas::syr2k<T, Beta>>(which.name)(&uplo, &transa, &n, &k, &full_alpha, a.data(), &lda,
                                              b.data(), &ldb, &beta, c, &ldc);
    };
    if (which.terms == form::general)
      EXPECT_EQ(
          entry<blas::gemmt<T>>(which.name)(&uplo, &transa, &transb, &n, &k, &full_alpha, a.data(),
                                            &lda, b.data(), &ldb, &full_beta, c, &ldc),
          0);
    else if (which.terms == form::rank_k)
      which.hermitian ? rank_k(real_alpha, real_beta) : rank_k(full_alpha, full_beta);
    else
      which.hermitian ? rank_2k(real_beta) : rank_2k(full_beta);
  }
};

// The product without alpha and, for rank-2k updates, the second term's.
template <class T>
struct terms {
  dense<T> first, second;
};

template <class T>
terms<T> oracle(const routine& which, char transa, char transb, const dense<T>& a,
                const dense<T>& b) {
  const char flip = which.hermitian ? 'C' : 'T';
  if (which.terms != form::general && transa != 'N') transa = flip;
  const auto left = op(transa, a);
  if (which.terms == form::general) return {left * op(transb, b), {}};
  if (which.terms == form::rank_k) return {left * op(flip, left), {}};
  const auto right = op(transa, b);
  return {left * op(flip, right), right * op(flip, left)};
}

template <class T>
void check_triangle(const routine& which, char transa, char transb, i64 n, i64 k) {
  const auto operand = [&](char trans, unsigned seed, bool tall, i64 gap) {
    const i64 rows = tall == (trans == 'N') ? n : k;
    return with_gaps(whole_matrix<T>(rows, n + k - rows, seed), rows + gap);
  };
  const bool general = which.terms == form::general;
  const auto a = operand(transa, 1, true, 3),
             b = operand(general ? transb : transa, 2, !general, 1);
  const auto expected = oracle(which, transa, transb, a, b);
  const auto old = with_gaps(whole_matrix<T>(n, n, 3), k == 0 ? n : n + 2);

  const cdouble some = {2, which.hermitian && which.terms == form::rank_k ? 0.0 : 1.0};
  const cdouble other = {-3, which.hermitian ? 0.0 : -2.0};
  const cdouble scalars[][2] = {{1, 1}, {0, 0}, {0, 1}, {some, 0}, {some, other}, {0, other}};
  for (const auto& [alpha, beta] : scalars)
    for (const char uplo : {'U', 'l'}) {
      SCOPED_TRACE(testing::Message() << which.name << " " << uplo << transa << transb << " " << n
                                      << " " << k << " " << alpha.re << " " << beta.re);
      const T factor = narrow<T>(alpha), second_factor = which.hermitian ? conj(factor) : factor;
      auto result = sum(factor, expected.first, narrow<T>(beta), old), before = old;
      if (which.terms == form::rank_2k) result = sum(second_factor, expected.second, T(1), result);
      const bool untouched = beta == cdouble(1) && (alpha == cdouble(0) || k == 0);
      for (i64 j = 0; j < n; j++)
        for (i64 i = 0; i < n; i++) {
          const bool inside = in_triangle(uplo, i, j);
          if (!inside)
            before(i, j) = untouchable<T>();
          else if (beta == cdouble(0))
            before(i, j) = nan_value<T>();
          if (untouched || !inside)
            result(i, j) = before(i, j);
          else if (which.hermitian && i == j)
            result(i, j) = real(result(i, j));
        }
      guarded<T> c(std::move(before.cells));
      triangle_call<T>{which, uplo, transa, transb, n, k}(alpha, a.cells, a.ld, b.cells, b.ld, beta,
                                                          c.data(), old.ld);
      expect_equal(c, result.cells);
    }
}

TYPED_TEST(Symmetric, TriangleOfC) {
  const memory_balance balance;
  for (const routine& which : triangle_routines<TypeParam>())
    for (const char transa : {'N', 'T', 'C'}) {
      if (which.hermitian && transa == 'T') continue;
      for (const char transb : {'N', 'T', 'C'}) {
        if (which.terms != form::general && transb != 'N') continue;
        for (const i64 n : {1, 4, 7, 33, 130})
          for (const i64 k : {0, 1, 5, 257}) {
            if (n == 130 && k == 257 && transb == 'T') continue;
            check_triangle<TypeParam>(which, transa, transb, n, k);
          }
      }
    }
}

TYPED_TEST(Symmetric, TriangleOfCWithoutMemory) {
  const memory_balance balance;
  core::refuse_requests(1, 1 << 30);
  for (const routine& which : triangle_routines<TypeParam>())
    check_triangle<TypeParam>(which, 'N', 'N', 300, 70);
  core::refuse_requests(0, 0);
}

// A part of the triangle that is updated alone gets the same bits, wherever it begins.
TYPED_TEST(Symmetric, ElementsDontDependOnTheCut) {
  using T = TypeParam;
  constexpr i64 order = 80;
  for (const routine& which : triangle_routines<T>())
    for (const i64 k : {1, 4, 10, 30, 300})
      for (const char uplo : {'L', 'U'})
        for (const cdouble alpha : {cdouble(1), cdouble(0.7, is_complex<T> ? 0.2 : 0)}) {
          if (which.name.ends_with("_4k")) continue;  // It has an order of its own.
          const std::vector<T> a = random_values<T>(order * k, 1),
                               b = random_values<T>(order * k, 2),
                               before = random_values<T>(order * order, 3);
          const auto run = [&](i64 first, i64 n) {
            std::vector<T> c = before;
            triangle_call<T>{which, uplo, 'N', 'T', n, k}(
                alpha, {a.begin() + first, a.end()}, order, {b.begin() + first, b.end()}, order, 1,
                c.data() + first * (order + 1), order);
            return c;
          };
          const std::vector<T> whole = run(0, order);
          for (const auto& [first, n] : {std::pair<i64, i64>{0, 2}, {0, 33}, {7, 12}, {60, 20}}) {
            const std::vector<T> part = run(first, n);
            for (i64 j = first; j < first + n; j++)
              for (i64 i = first; i < first + n; i++)
                if (in_triangle(uplo, i, j)) {
                  const auto at = std::size_t(i + j * order);
                  ASSERT_TRUE(same_bits(part[at], whole[at]))
                      << which.name << " " << first << " " << n << " " << k;
                }
          }
        }
}

// A call that has no product to form asks for no memory and so can't report any missing.
TYPED_TEST(Symmetric, NothingToMultiplyNeedsNoMemory) {
  core::take_message();
  core::refuse_requests(1, 1 << 30);
  for (const routine& which : triangle_routines<TypeParam>())
    for (const i64 k : {0, 300}) {
      std::vector<TypeParam> a(300 * 300, TypeParam(1)), c = a;
      triangle_call<TypeParam>{which, 'L', 'N', 'N', 300, k}(k == 0, a, 300, a, 300, 2, c.data(),
                                                             300);
      EXPECT_EQ(c[5], TypeParam(2)) << which.name;
    }
  core::refuse_requests(0, 0);
  EXPECT_EQ(core::take_message(), "");
}

// A beta of one isn't multiplied in: an infinite part of an old value stays alone.
TYPED_TEST(ComplexSymmetric, BetaOneLeavesInfinities) {
  using T = TypeParam;
  for (const routine& which : triangle_routines<T>())
    for (const char trans : {'N', which.hermitian ? 'C' : 'T'}) {
      const std::vector<T> a(4, T(1));
      std::vector<T> c(4, T(1, std::numeric_limits<real_of<T>>::infinity()));
      triangle_call<T>{which, 'U', trans, trans, 2, 1}(1, a, 2, a, 2, 1, c.data(), 2);
      EXPECT_EQ(c[2].re, which.terms == form::rank_2k ? 3 : 2) << which.name;
      EXPECT_TRUE(std::isinf(c[2].im)) << which.name;
    }
}

// Nor are the real factors of a Hermitian update multiplied in as complex ones.
TYPED_TEST(ComplexSymmetric, RealFactorsLeaveInfinities) {
  using T = TypeParam;
  for (const routine& which : triangle_routines<T>())
    for (const i64 n : {2, 40})
      for (const i64 k : {1, 5, 30}) {
        if (!which.hermitian || which.terms != form::rank_k) continue;
        std::vector<T> a(std::size_t(n * k), T(1, 1)), c(std::size_t(n * n), T(0));
        a[0].re = std::numeric_limits<real_of<T>>::infinity();
        triangle_call<T>{which, 'L', 'N', 'N', n, k}(2, a, n, a, n, 1, c.data(), n);
        for (i64 i = 1; i < n; i++)
          ASSERT_TRUE(std::isinf(c[i].re) && std::isinf(c[i].im)) << n << " " << k << " " << i;
      }
}

// Zeros aren't skipped in either triangle or operation: next to an infinity they give NaN.
TYPED_TEST(Symmetric, ZeroTimesInfinityIsNan) {
  using T = TypeParam;
  for (const routine& which : triangle_routines<T>())
    for (const char trans : {'N', which.hermitian ? 'C' : 'T'})
      for (const char uplo : {'U', 'L'})
        for (const i64 n : {2, 40})
          for (const i64 k : {1, 30}) {
            const i64 lda = trans == 'N' ? n : k;
            std::vector<T> a(std::size_t(n * k), T(0)), c(std::size_t(n * n), T(0));
            a[0] = T(std::numeric_limits<real_of<T>>::infinity());
            const char other = which.terms != form::general ? trans : trans == 'N' ? 'T' : 'N';
            triangle_call<T>{which, uplo, trans, other, n, k}(1, a, lda, a, lda, 1, c.data(), n);
            const T beside = uplo == 'L' ? c[1] : c[std::size_t(n)];
            EXPECT_NE(beside, beside) << which.name << uplo << trans << n << " " << k;
            EXPECT_EQ(c.back(), T(0));
          }
}

TYPED_TEST(RealSymmetric, InfiniteAlphaReachesEveryRow) {
  using T = TypeParam;
  for (const i64 m : {1, 2, 4, 60})
    for (const char side : {'L', 'R'}) {
      const std::vector<T> ones(std::size_t(m * m), T(1));
      std::vector<T> c(ones);
      const T infinity = std::numeric_limits<T>::infinity(), one(1);
      entry<blas::symm<T>>(std::string("qvx_blas_tq9_x") + letter<T> + "symm")(
          &side, "U", &m, &m, &infinity, ones.data(), &m, ones.data(), &m, &one, c.data(), &m);
      EXPECT_EQ(c, std::vector<T>(ones.size(), infinity)) << side << m;
    }
}

// The one routine that fixes the order of its sums: lanes over the steps, the first step apart.
TYPED_TEST(RealSymmetric, RankKOfOrder4AddsInItsOwnOrder) {
  using T = TypeParam;
  const routine which = {std::string("qvx_blas_tq9_") + letter<T> + "syrk_4k", form::rank_k, false};
  for (const i64 k : {1, 4, 5, 9})
    for (const char trans : {'N', 'T'}) {
      const std::vector<T> a = random_values<T>(4 * k, unsigned(k));
      const i64 lda = trans == 'N' ? 4 : k;
      std::vector<T> c(16, T(0.3));
      triangle_call<T>{which, 'L', trans, 'N', 4, k}(1, a, lda, a, lda, 0.7, c.data(), 4);
      for (i64 j = 0; j < 4; j++)
        for (i64 i = j; i < 4; i++) {
          const auto p = [&](i64 l) {
            const auto at = [&](i64 row) {
              return a[std::size_t(trans == 'N' ? row + l * lda : l + row * lda)];
            };
            return T(at(i) * at(j));
          };
          T sum;
          if (k == 9 && sizeof(T) == 8)
            sum = ((((p(0) + p(1)) + p(3)) + p(5)) + p(7)) + (((p(2) + p(4)) + p(6)) + p(8));
          else if (k == 9)
            sum = (((p(0) + p(1)) + p(5)) + (p(3) + p(7))) + ((p(2) + p(6)) + (p(4) + p(8)));
          else if (k == 5)
            sum = ((p(0) + p(1)) + p(3)) + (p(2) + p(4));
          else
            sum = k == 1 ? p(0) : ((p(0) + p(1)) + p(2)) + p(3);
          EXPECT_EQ(c[std::size_t(i + 4 * j)], T(0.7) * T(0.3) + sum) << k << trans << i << j;
        }
    }
}

// C := alpha*A*B + beta*C and C := alpha*B*A + beta*C. What must not be read of A holds NaN.
template <class T>
void check_product(const std::string& name, bool hermitian, i64 m, i64 n) {
  const T some = narrow<T>({2, 1}), other = narrow<T>({-3, -2});
  const T scalars[][2] = {{T(1), T(1)}, {T(0), T(0)}, {T(0), other}, {some, T(0)}, {some, other}};
  for (const char side : {'L', 'r'})
    for (const char uplo : {'u', 'L'}) {
      const i64 order = side == 'L' ? m : n;
      auto a = whole_matrix<T>(order, order, 4), given = with_gaps(a, order + 1);
      for (i64 j = 0; j < order; j++)
        for (i64 i = 0; i < order; i++) {
          if (!in_triangle(uplo, i, j)) {
            a(i, j) = hermitian ? conj(a(j, i)) : a(j, i);
            given(i, j) = nan_value<T>();
          }
          if constexpr (is_complex<T>)
            if (i == j && hermitian) a(i, i).im = 0, given(i, i).im = nan_value<real_of<T>>();
        }
      const auto b = with_gaps(whole_matrix<T>(m, n, 5), m + 2);
      const auto ab = side == 'L' ? a * b : b * a;
      for (const auto& [alpha, beta] : scalars) {
        const auto old = old_matrix(beta, m, n, m + 3);
        guarded<T> c(old.cells);
        entry<blas::symm<T>>(name)(&side, &uplo, &m, &n, &alpha, given.data(), &given.ld, b.data(),
                                   &b.ld, &beta, c.data(), &old.ld);
        expect_equal(c, sum(alpha, ab, beta, old).cells,
                     testing::Message() << name << " " << side << uplo << " " << m << " " << n
                                        << " " << real(alpha) << " " << real(beta));
      }
    }
}

TYPED_TEST(Symmetric, ProductWithSymmetricOrHermitianA) {
  const memory_balance balance;
  const std::string prefix = std::string("qvx_blas_tq9_x") + letter<TypeParam>;
  for (const bool hermitian : {false, true}) {
    if (hermitian && !is_complex<TypeParam>) continue;
    const std::string name = prefix + (hermitian ? "hemm" : "symm");
    for (const i64 m : {1, 3, 9, 33, 130})
      for (const i64 n : {1, 4, 35, 131}) check_product<TypeParam>(name, hermitian, m, n);
    check_product<TypeParam>(name, hermitian, 7, 290);
    check_product<TypeParam>(name, hermitian, 73, 49);
    check_product<TypeParam>(name, hermitian, 290, 7);

    core::take_message();
    core::refuse_requests(1, 1 << 30);
    check_product<TypeParam>(name, hermitian, 0, 5);
    EXPECT_EQ(core::take_message(), "");
    check_product<TypeParam>(name, hermitian, 170, 150);
    core::refuse_requests(0, 0);
  }
}

// The core's threads take some columns of C each, or rows when A is on the right.
TYPED_TEST(Symmetric, SlicesGiveTheSameBits) {
  using T = TypeParam;
  constexpr i64 all = 61, first = 7;
  const auto symm = entry<blas::symm<T>>(std::string("qvx_blas_tq9_x") + letter<T> + "symm");
  for (const char side : {'L', 'R'})
    for (const i64 order : {8, 30, 150}) {
      const std::vector<T> a = random_values<T>(order * order, 7),
                           b = random_values<T>(order * all, 8);
      const bool left = side == 'L';
      const i64 ld = left ? order : all, next = left ? ld : 1;
      const auto run = [&](i64 from, i64 n) {
        std::vector<T> c = b;
        const T alpha(0.7), beta(0.3);
        symm(&side, "L", left ? &order : &n, left ? &n : &order, &alpha, a.data(), &order,
             b.data() + from * next, &ld, &beta, c.data() + from * next, &ld);
        return c;
      };
      const std::vector<T> whole = run(0, all);
      for (const i64 n : {1, 5, 30}) {
        const std::vector<T> slice = run(first, n);
        for (i64 j = first; j < first + n; j++)
          for (i64 i = 0; i < order; i++) {
            const auto at = std::size_t(left ? i + j * ld : j + i * ld);
            ASSERT_TRUE(same_bits(slice[at], whole[at])) << side << order << " " << n;
          }
      }
    }
}

}  // namespace
