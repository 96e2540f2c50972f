// Triangular solve and multiply with many right-hand sides.
#include "level3_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Triangular : public testing::Test {};
TYPED_TEST_SUITE(Triangular, all_types);

struct options {
  bool solve;
  char side, uplo, trans, diag;
};

template <class T>
void call(const options& o, i64 m, i64 n, T alpha, const T* a, i64 lda, T* b, i64 ldb) {
  const std::string name = std::string("qvx_blas_tq9_x") + letter<T> + (o.solve ? "trsm" : "trmm");
  entry<blas::trmm<T>>(name)(&o.side, &o.uplo, &o.trans, &o.diag, &m, &n, &alpha, a, &lda, b, &ldb);
}

template <class T>
void call_packed(const options& o, i64 m, i64 n, T alpha, const T* a, T* b, i64 ldb) {
  entry<blas::ptrmm<T>>(std::string("qvx_blas_tq9_x") + letter<T> + "ptrmm")(
      &o.side, &o.uplo, &o.trans, &o.diag, &m, &n, &alpha, a, b, &ldb);
}

std::vector<options> all_options(bool solve) {
  std::vector<options> all;
  for (const char side : {'L', 'r'})
    for (const char uplo : {'U', 'l'})
      for (const char trans : {'N', 't', 'C'})
        for (const char diag : {'u', 'N'}) all.push_back({solve, side, uplo, trans, diag});
  return all;
}

// A triangle whose diagonal has exact reciprocals.
template <class T>
dense<T> random_triangle(const options& o, i64 order) {
  auto a = whole_matrix<T>(order, order, 7);
  const cdouble diagonal[] = {1, -2, {0, 2}, {1, 1}};
  for (i64 j = 0; j < order; j++)
    for (i64 i = 0; i < order; i++)
      if (i == j)
        a(i, i) = upper(o.diag) == 'U' ? T(1) : narrow<T>(diagonal[i % (is_complex<T> ? 4 : 2)]);
      else if (!in_triangle(o.uplo, i, j))
        a(i, j) = T(0);
  return a;
}

// The triangle as stored, column by column, with NaN (or nothing, when packed) for the rest.
template <class T>
std::vector<T> given_triangle(const options& o, const dense<T>& a, i64 lda, bool packed) {
  dense<T> full = with_gaps(a, lda);
  std::vector<T> values;
  for (i64 j = 0; j < a.columns; j++)
    for (i64 i = 0; i < a.rows; i++) {
      T& value = full(i, j);
      const bool inside = in_triangle(o.uplo, i, j);
      if (!inside || (i == j && upper(o.diag) == 'U')) value = nan_value<T>();
      if (inside) values.push_back(value);
    }
  return packed ? values : full.cells;
}

// B = op(A)*X and X are both known exactly, so either operation has to give the other exactly.
template <class T>
void check(const options& o, i64 m, i64 n, bool packed = false) {
  const i64 order = o.side == 'L' ? m : n, lda = order + 2, ldb = m + 3;
  const auto a = random_triangle<T>(o, order), x = whole_matrix<T>(m, n, 8);
  const auto op_a = op(o.trans, a), y = o.side == 'L' ? op_a * x : x * op_a;
  const std::vector<T> a_given = given_triangle(o, a, lda, packed);
  const cdouble scalars[][2] = {{1, 1}, {0.5, 2}, {{0, 0.5}, {0, -2}}};  // alpha and 1/alpha
  for (const auto& [alpha, inverse] : scalars) {
    if (alpha.im != 0 && !is_complex<T>) continue;
    auto start = o.solve ? y : x;
    for (T& value : start.cells) value *= narrow<T>(inverse);
    guarded<T> b(with_gaps(start, ldb).cells);
    if constexpr (!is_complex<T>)
      if (packed) call_packed<T>(o, m, n, narrow<T>(alpha), a_given.data(), b.data(), ldb);
    if (!packed) call<T>(o, m, n, narrow<T>(alpha), a_given.data(), lda, b.data(), ldb);
    expect_equal(b, with_gaps(o.solve ? x : y, ldb).cells,
                 testing::Message()
                     << (o.solve ? "solve " : "multiply ") << o.side << o.uplo << o.trans << o.diag
                     << " " << m << " " << n << " " << alpha.re);
  }
}

TYPED_TEST(Triangular, SolvesAndMultiplies) {
  const memory_balance balance;
  for (const bool solve : {false, true})
    for (const options& o : all_options(solve)) {
      for (const i64 m : {1, 2, 3, 5, 8, 9, 33, 130})
        for (const i64 n : {1, 2, 3, 4, 7, 8, 9, 33, 130}) check<TypeParam>(o, m, n);
      check<TypeParam>(o, 300, 10);
      check<TypeParam>(o, 10, 300);
    }
}

TYPED_TEST(Triangular, FinishesWithoutMemory) {
  core::refuse_requests(1, 1 << 30);
  for (const bool solve : {false, true})
    for (const options& o : all_options(solve)) check<TypeParam>(o, 200, 210);
  core::refuse_requests(0, 0);
}

TYPED_TEST(Triangular, AlphaZeroReadsNothing) {
  using T = TypeParam;
  const std::vector<T> a(9, nan_value<T>());
  for (const bool solve : {false, true}) {
    guarded<T> b(a);
    call<T>({solve, '?', '?', '?', '?'}, 2, 3, T(-0.0f), a.data(), 3, b.data(), 3);
    for (i64 i = 0; i < 9; i++) EXPECT_TRUE(same_bits(b[i], i % 3 < 2 ? T(0) : a[0])) << i;
    call<T>({solve, 'L', 'U', 'N', 'N'}, 0, 3, T(0), a.data(), 3, b.data(), 3);
    call<T>({solve, 'L', 'U', 'N', 'N'}, 3, 0, T(1), a.data(), 3, b.data(), 3);
  }
}

// Where a unit triangle has nothing but its diagonal, B keeps its bits.
TYPED_TEST(Triangular, KeepsNegativeZeros) {
  using T = TypeParam;
  for (const options& o : all_options(false))
    for (const i64 order : {1, 8, 40}) {
      if (upper(o.diag) != 'U') continue;
      const i64 m = o.side == 'L' ? order : 5, n = o.side == 'L' ? 5 : order;
      const std::vector<T> a(std::size_t(order * order), T(1)), zeros(std::size_t(m * n), -T(0));
      auto b = zeros;
      call<T>(o, m, n, T(1), a.data(), order, b.data(), m);
      const bool last = (upper(o.uplo) == 'U') == ((upper(o.trans) == 'N') == (o.side == 'L'));
      EXPECT_TRUE(same_bits(last ? b.back() : b.front(), zeros[0])) << o.side << o.uplo << o.trans;
    }
}

// From the right alpha goes into a small A, so a B that it would take out of range is multiplied
// well.
TYPED_TEST(Triangular, MultiplyFromTheRightScalesA) {
  using T = TypeParam;
  const real_of<T> huge = std::numeric_limits<real_of<T>>::max() / 4 * 3;
  for (const i64 n : {2, 40}) {
    std::vector<T> a(std::size_t(n * n), T(0)), b(std::size_t(5 * n), T(huge));
    for (i64 i = 0; i < n; i++) a[i + i * n] = T(0.125);
    call<T>({false, 'R', 'U', 'N', 'N'}, 5, n, T(4), a.data(), n, b.data(), 5);
    for (const T value : b) ASSERT_EQ(value, T(huge / 2)) << n;
  }
}

// A single row of B may have its elements side by side.
TYPED_TEST(Triangular, OneRowRoundsTheSameAtAnyDistance) {
  using T = TypeParam;
  const i64 n = 150;
  const auto a = random_values<T>(n * n, 1);
  auto close = random_values<T>(n, 2);
  std::vector<T> apart(std::size_t(2 * n));
  for (i64 j = 0; j < n; j++) apart[2 * j] = close[j];
  const options o{false, 'R', 'U', 'N', 'N'};
  call<T>(o, 1, n, T(1.3f), a.data(), n, close.data(), 1);
  call<T>(o, 1, n, T(1.3f), a.data(), n, apart.data(), 2);
  for (i64 j = 0; j < n; j++) ASSERT_TRUE(same_bits(close[j], apart[2 * j])) << j;
}

// The error of a solution stays within that of its sums, for arbitrary diagonals.
TYPED_TEST(Triangular, SolvesAccurately) {
  using T = TypeParam;
  using R = real_of<T>;
  for (const i64 m : {1, 5, 40, 150}) {
    const i64 n = 11;
    std::vector<T> a = random_values<T>(m * m, 9), b = random_values<T>(m * n, 10), x = b;
    for (i64 j = 0; j < m; j++)
      for (i64 i = 0; i < m; i++) a[i + j * m] = a[i + j * m] * R(i == j ? 1 : 2.0 / double(m));
    call<T>({true, 'L', 'L', 'N', 'N'}, m, n, T(1), a.data(), m, x.data(), m);
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < m; i++) {
        wide<T> sum = -widen(b[i + j * m]);
        long double size = std::abs(sum);
        for (i64 l = 0; l <= i; l++) {
          const wide<T> term = widen(a[i + l * m]) * widen(x[l + j * m]);
          sum += term;
          size += std::abs(term);
        }
        const long double limit = 4 * std::numeric_limits<R>::epsilon() * size;
        ASSERT_LE(std::abs(sum), limit * (1 + std::sqrt((long double)i))) << m << " " << i;
      }
  }
}

// Quotients that fit are found, also where the reciprocal of the diagonal doesn't fit.
TYPED_TEST(Triangular, SolvesWithTinyAndHugeDiagonals) {
  using T = TypeParam;
  using R = real_of<T>;
  using limits = std::numeric_limits<R>;
  const R huge = limits::max() / 4 * 3, tiny = limits::denorm_min();
  const struct {
    R diagonal, right, x;
  } cases[] = {{3 * tiny, 15 * tiny, 5},
               {huge, huge / 2, 0.5},
               {4, tiny * 32, tiny * 8},
               {limits::min() / 4, limits::min() / 2, 2}};
  for (const auto& [diagonal, right, x] : cases)
    for (const i64 m : {1, 3, 9, 40})
      for (const i64 n : {1, 9}) {
        std::vector<T> a(std::size_t(m * m), T(0)), b(std::size_t(m * n), T(right));
        for (i64 i = 0; i < m; i++) a[i + i * m] = T(i == m / 2 ? diagonal : R(1));
        call<T>({true, 'L', 'U', 'N', 'N'}, m, n, T(1), a.data(), m, b.data(), m);
        for (i64 i = 0; i < m * n; i++)
          ASSERT_EQ(b[i], T(i % m == m / 2 ? x : right)) << m << " " << n << " " << x;
      }
}

// An infinity spreads along the triangle only, and no right-hand side feels another one. The
// result is the same to the bit in whatever company it is computed.
TYPED_TEST(Triangular, RightSidesAreIndependent) {
  using T = TypeParam;
  const i64 n = 50, spoilt = 17;
  for (const bool solve : {false, true})
    for (const i64 m : {3, 7, 30, 150}) {
      std::vector<T> a = random_values<T>(m * m, 11), b = random_values<T>(m * n, 12);
      for (i64 i = 0; i < m; i++) a[i + i * m] = T(2);
      for (T& value : a) value = value * real_of<T>(0.5);
      const i64 row = m / 2;
      std::vector<T> together = b, with_infinity = b;
      with_infinity[row + spoilt * m] = T(std::numeric_limits<real_of<T>>::infinity());
      const options o = {solve, 'L', 'L', 'N', 'N'};
      call<T>(o, m, n, T(1), a.data(), m, together.data(), m);
      call<T>(o, m, n, T(1), a.data(), m, with_infinity.data(), m);
      for (i64 j = 0; j < n; j++) {
        std::vector<T> alone(b.begin() + j * m, b.begin() + (j + 1) * m);
        call<T>(o, m, 1, T(1), a.data(), m, alone.data(), m);
        for (i64 i = 0; i < m; i++) {
          ASSERT_TRUE(same_bits(alone[i], together[i + j * m])) << m << " " << i << " " << j;
          if (j != spoilt || i < row)
            ASSERT_TRUE(same_bits(with_infinity[i + j * m], together[i + j * m])) << i << " " << j;
          else
            ASSERT_NE(with_infinity[i + j * m] * T(0), T(0)) << i;
        }
      }
    }
}

// The core's threads take some right-hand sides each: rows of B when A is on the right.
TYPED_TEST(Triangular, SlicesGiveTheSameBits) {
  using T = TypeParam;
  constexpr i64 all = 61, first = 7;
  for (const options& o : all_options(true))
    for (const i64 order : {8, 30, 150}) {
      std::vector<T> a = random_values<T>(order * order, 13);
      for (T& value : a) value = value * real_of<T>(0.1);
      for (i64 i = 0; i < order; i++) a[i + i * order] = T(2);
      const std::vector<T> b = random_values<T>(order * all, 14);
      const bool left = o.side == 'L';
      const i64 ldb = left ? order : all, next = left ? ldb : 1;
      for (const bool solve : {false, true}) {
        const auto run = [&](i64 from, i64 n) {
          std::vector<T> result = b;
          call<T>({solve, o.side, o.uplo, o.trans, o.diag}, left ? order : n, left ? n : order,
                  T(0.7), a.data(), order, result.data() + from * next, ldb);
          return result;
        };
        const std::vector<T> whole = run(0, all);
        for (const i64 n : {1, 5, 30}) {
          const std::vector<T> slice = run(first, n);
          for (i64 j = first; j < first + n; j++)
            for (i64 i = 0; i < order; i++) {
              const auto at = std::size_t(left ? i + j * ldb : j + i * ldb);
              ASSERT_TRUE(same_bits(slice[at], whole[at])) << o.side << order << " " << n;
            }
        }
      }
    }
}

// Zeros in B aren't skipped: next to an infinity in A they give NaN in every column.
TYPED_TEST(Triangular, ZeroTimesInfinityIsNan) {
  using T = TypeParam;
  for (const bool solve : {false, true})
    for (const i64 m : {2, 9, 40, 150})
      for (const i64 n : {1, 5, 18}) {
        std::vector<T> a(std::size_t(m * m), T(1)), b(std::size_t(m * n), T(0));
        a[m - 1] = T(std::numeric_limits<real_of<T>>::infinity());
        call<T>({solve, 'L', 'L', 'N', 'N'}, m, n, T(1), a.data(), m, b.data(), m);
        for (i64 i = 0; i < m * n; i++)
          ASSERT_EQ(b[i] == T(0), i % m != m - 1) << solve << " " << m << " " << n << " " << i;
      }
}

template <class T>
class PackedTriangle : public testing::Test {};
TYPED_TEST_SUITE(PackedTriangle, real_types);

TYPED_TEST(PackedTriangle, Multiplies) {
  const memory_balance balance;
  for (const options& o : all_options(false)) {
    for (const i64 m : {1, 3, 4, 33, 130})
      for (const i64 n : {1, 3, 4, 9, 131}) check<TypeParam>(o, m, n, true);
    check<TypeParam>(o, 300, 10, true);
    check<TypeParam>(o, 10, 300, true);
    core::refuse_requests(1, 1 << 30);
    check<TypeParam>(o, 150, 140, true);
    core::refuse_requests(0, 0);
  }
}

TYPED_TEST(PackedTriangle, AlphaZeroReadsNothing) {
  using T = TypeParam;
  std::vector<T> b(6, nan_value<T>());
  call_packed<T>({false, '?', '?', '?', '?'}, 2, 3, T(0), nullptr, b.data(), 2);
  EXPECT_EQ(b, std::vector<T>(6, T(0)));
}

}  // namespace
