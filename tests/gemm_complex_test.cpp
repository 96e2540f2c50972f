// The complex multiply by three real products, and a real matrix by a complex one.
#include "gemm_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class R>
class GemmComplex : public testing::Test {};
TYPED_TEST_SUITE(GemmComplex, real_types);

constexpr i64 shapes[][3] = {{1, 1, 1},  {9, 9, 9},    {3, 40, 5},     {33, 17, 0},
                             {8, 20, 9}, {70, 70, 70}, {520, 25, 300}, {26, 530, 140}};

// Runs a multiply of A (real or complex) by a complex B over letters, shapes, alpha and beta.
template <class A, class R>
void check_multiply(const std::string& name, int refused) {
  using T = complex<R>;
  const auto multiply = entry<blas::gemm<T, A>>(name);
  const memory_balance balance;
  unsigned seed = 0;
  for (const char* letters : letter_pairs)
    for (const auto& [m, n, k] : shapes) {
      const auto a = stored<A>(letters[0], m, k, ++seed);
      const auto b = stored<T>(letters[1], k, n, seed);
      const auto ab = op(letters[0], a) * op(letters[1], b);
      for (const T alpha : {T(0), T(1), T(1, -2)})
        for (const T beta : {T(0), T(1), T(2, 1)}) {
          const auto before = old_matrix(beta, m, n, m + 3);
          const auto expected = sum(alpha, ab, beta, before);
          guarded<T> c(before.cells);
          core::refuse_requests(1, refused);
          multiply(&letters[0], &letters[1], &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld,
                   &beta, c.data(), &before.ld);
          core::refuse_requests(1, 0);
          expect_equal(c, expected.cells, name + " " + letters + std::to_string(m));
        }
    }
}

TYPED_TEST(GemmComplex, MultipliesByThreeProducts) {
  using T = complex<TypeParam>;
  for (const int refused : {0, 2}) check_multiply<T, TypeParam>(gemm_name<T>("x", "3m"), refused);
}

TYPED_TEST(GemmComplex, WarnsOfMissingMemoryAndLeavesCForUnknownLetters) {
  using T = complex<TypeParam>;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", "3m"));
  const i64 n = 30;
  const T one(1), zero(0);
  const auto a = stored<T>('N', n, n, 1), before = stored<T>('N', n, n, 2);
  const auto run = [&](const char* transa, guarded<T>& c) {
    core::take_message();
    core::refuse_requests(1, 1);
    multiply(transa, "n", &n, &n, &n, &one, a.data(), &a.ld, a.data(), &a.ld, &zero, c.data(),
             &before.ld);
    core::refuse_requests(1, 0);
    return core::take_message();
  };
  guarded<T> c(before.cells);
  EXPECT_EQ(run("R", c), "");
  expect_equal(c, before.cells, "unknown letter");
  EXPECT_EQ(run("t", c), std::string(1, char(letter<T> - 32)) + "GEMM3M");
}

TYPED_TEST(GemmComplex, MultipliesRealByComplex) {
  using R = TypeParam;
  const std::string types = std::is_same_v<R, float> ? "sc" : "dz";
  for (const int refused : {0, 2}) check_multiply<R, R>("qvx_blas_tq9_x" + types + "gemm", refused);
  check_multiply<R, R>("qvx_blas_tq9_" + types + "gemm_pst", 0);
}

TYPED_TEST(GemmComplex, SplitsBlocksIntoPlanes) {
  using R = TypeParam;
  using T = complex<R>;
  const i64 rows = 5, columns = 3, first_row = 2, first_column = 1;
  for (const char letter : {'n', 't', 'c'})
    for (const char operand : {'a', 'b'}) {
      const char operation = char(letter - 32);
      const auto x = stored<T>(operation, rows + first_row, columns + first_column, 1);
      const auto expected = op(letter, x);
      guarded<R> planes(std::vector<R>(std::size_t(3 * rows * columns)));
      R* const re = planes.data();
      entry<blas::gemm3m_copy<T>>(gemm_name<T>("", "3m_copy") + operand + letter)(
          rows, columns, x.data(), x.ld, first_row, first_column, re, re + rows * columns,
          re + 2 * rows * columns);
      for (i64 j = 0, at = 0; j < columns; j++)
        for (i64 i = 0; i < rows; i++, at++) {
          const T value = expected(first_row + i, first_column + j);
          EXPECT_EQ(planes[at], value.re);
          EXPECT_EQ(planes[at + rows * columns], value.im);
          EXPECT_EQ(planes[at + 2 * rows * columns], value.re + value.im);
        }
    }
}

TYPED_TEST(GemmComplex, OffersTheStepsOfARealByComplexProduct) {
  using R = TypeParam;
  using T = complex<R>;
  const std::string name =
      std::string("qvx_blas_tq9_") + (std::is_same_v<R, float> ? "sc" : "dz") + "gemm";
  const memory_balance balance;
  const i64 m = 6, n = 4, ld = 9;
  const R infinity = std::numeric_limits<R>::infinity();
  const auto at = [&](i64 i, i64 j) { return i + j * ld; };
  const auto fresh = [&](i64 columns) { return std::vector<R>(std::size_t(ld * columns), R(77)); };

  for (const char letter : {'N', 'T', 'C'})
    for (const T alpha : {T(1), T(2, -1)}) {
      const auto b = stored<T>(letter, m, n, 1), expected = op(letter, b);
      guarded<R> pairs(fresh(2 * n)), re(fresh(n)), im(fresh(n));
      entry<blas::gemm1_copyb<T>>(name + "1_copyb")(&letter, &m, &n, b.data(), &b.ld, pairs.data(),
                                                    &ld, &alpha);
      entry<blas::gemm_copyb<T>>(name + "_copyb")(&letter, &m, &n, b.data(), &b.ld, re.data(),
                                                  im.data(), &ld, &alpha);
      for (i64 j = 0; j < n; j++)
        for (i64 i = 0; i < ld; i++) {
          const T value = i < m ? alpha * expected(i, j) : T(77, 77);
          EXPECT_EQ(T(pairs[at(i, 2 * j)], pairs[at(i, 2 * j + 1)]), value);
          EXPECT_EQ(T(re[at(i, j)], im[at(i, j)]), value);
        }
    }

  for (const T beta : {T(0), T(1), T(2, 1)}) {
    const auto old = stored<T>('N', m, n, 1);
    const auto re = stored<R>('N', m, n, 2), im = stored<R>('N', m, n, 3);
    auto pairs = stored<R>('N', m, 2 * n, 4);
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < m; i++) pairs(i, 2 * j) = re(i, j), pairs(i, 2 * j + 1) = im(i, j);
    auto expected = old, start = old;
    // One keeps an infinity beside a number, zero reads nothing.
    if (beta == T(1)) expected(0, 0) = start(0, 0) = {infinity, 1};
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < m; i++) {
        const T part(re(i, j), im(i, j)), x = expected(i, j);
        expected(i, j) = beta == T(0) ? part : beta == T(1) ? x + part : beta * x + part;
        if (beta == T(0)) start(i, j) = nan_value<T>();
      }
    guarded<T> joined(start.cells), from_pairs(start.cells), scaled(start.cells);
    entry<blas::gemm2_copyc_b_bwd<T>>(name + "2_copyc_b_bwd")(&m, &n, joined.data(), &old.ld,
                                                              re.data(), im.data(), &re.ld, &beta);
    entry<blas::gemm1_copyc_b_bwd<T>>(name + "1_copyc_b_bwd")(&m, &n, from_pairs.data(), &old.ld,
                                                              pairs.data(), &pairs.ld, &beta);
    expect_equal(joined, expected.cells, "split");
    expect_equal(from_pairs, expected.cells, "paired");
    entry<blas::gemm_mscale<T>>(name + "_mscale")(&m, &n, &beta, scaled.data(), &old.ld);
    EXPECT_EQ(scaled[0], beta == T(0) ? T(0) : beta == T(1) ? start(0, 0) : beta * start(0, 0));
  }

  // Into planes and back.
  const auto x = stored<T>('N', m, n, 1);
  guarded<R> re(fresh(n)), im(fresh(n));
  guarded<T> back(stored<T>('N', m, n, 2).cells);
  entry<blas::gemm_copyc_fwd<T>>(name + "_copyc_fwd")(&m, &n, x.data(), &x.ld, re.data(), im.data(),
                                                      &ld);
  entry<blas::gemm_copyc_bwd<T>>(name + "_copyc_bwd")(&m, &n, back.data(), &x.ld, re.data(),
                                                      im.data(), &ld);
  expect_equal(back, x.cells, "round trip");

  void* memory = nullptr;
  char* planes[4] = {};
  const auto get = entry<blas::gemm_getbufs>(name + "_getbufs");
  const auto release = entry<blas::gemm_free_bufs>(name + "_freebufs");
  get(0, 0, 0, &memory, &planes[0], &planes[1], &planes[2], &planes[3]);
  const i64 sizes[] = {20'000'000, 20'000'000, 640'000 * i64(sizeof(R))};
  for (int p = 0; p < 4; p++) {
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(planes[p]) % 4096, 0u);
    if (p < 3) {
      EXPECT_GE(planes[p + 1] - planes[p], sizes[p]);
    }
  }
  std::memset(planes[3], 0, std::size_t(sizes[2]));
  release(memory);
  core::refuse_requests(1, 1);
  get(0, 0, 0, &memory, &planes[0], &planes[1], &planes[2], &planes[3]);
  EXPECT_EQ(memory, nullptr);
  release(memory);
}

}  // namespace
