// The multiply's entries and workers.
#include "gemm_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class GemmEntries : public testing::Test {};
TYPED_TEST_SUITE(GemmEntries, all_types);

TYPED_TEST(GemmEntries, MultipliesAllShapes) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", ""));
  const memory_balance balance;
  T other(-2);
  if constexpr (is_complex<T>) other = {1, -2};
  unsigned seed = 0;
  for (const i64 m : {1, 2, 3, 5, 9, 17, 70})
    for (const i64 n : {1, 2, 3, 5, 9, 17, 70})
      for (const i64 k : {0, 1, 2, 3, 5, 9, 17, 70, 300}) {
        const char* letters = letter_pairs[++seed % 9];
        const auto a = stored<T>(letters[0], m, k, seed), b = stored<T>(letters[1], k, n, seed + 1);
        const auto ab = op(letters[0], a) * op(letters[1], b);
        for (const T alpha : {T(0), T(1), other})
          for (const T beta : {T(0), T(1), other}) {
            const auto before = old_matrix(beta, m, n, m + 3);
            const auto expected = sum(alpha, ab, beta, before);
            guarded<T> c(before.cells, int(seed % 4));
            multiply(&letters[0], &letters[1], &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld,
                     &beta, c.data(), &before.ld);
            expect_equal(c, expected.cells,
                         letters + (" " + std::to_string(m)) + "x" + std::to_string(n) + "x" +
                             std::to_string(k));
          }
      }
}

// An element's bits depend on its row of A, its column of B and k only.
TYPED_TEST(GemmEntries, GivesTheSameBitsHoweverCIsCut) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", ""));
  const i64 m = 150, n = 130;
  const T beta(0);
  int turn = 0;
  for (const char* letters : letter_pairs)
    for (const i64 k : {1, 6, 10, 11, 37, 300}) {
      const T alpha(std::array{1.3f, 1.f, -1.f}[std::size_t(++turn % 3)]);
      const auto a = stored<T>(letters[0], m, k, 1, false),
                 b = stored<T>(letters[1], k, n, 2, false);
      const auto run = [&](i64 rows, i64 columns) {
        std::vector<T> c(std::size_t(m * n));
        for (i64 i = 0; i < m; i += rows)
          for (i64 j = 0; j < n; j += columns) {
            const i64 some_rows = std::min(rows, m - i), some_columns = std::min(columns, n - j);
            const T* from_a = &a.cells[std::size_t(letters[0] == 'N' ? i : i * a.ld)];
            const T* from_b = &b.cells[std::size_t(letters[1] == 'N' ? j * b.ld : j)];
            multiply(&letters[0], &letters[1], &some_rows, &some_columns, &k, &alpha, from_a, &a.ld,
                     from_b, &b.ld, &beta, &c[std::size_t(i + j * m)], &m);
          }
        return c;
      };
      const auto whole = run(m, n);
      for (const auto& [rows, columns] :
           {std::pair<i64, i64>{1, n}, {3, 7}, {2, 41}, {m, 1}, {70, 4}, {m, 33}}) {
        const auto cut = run(rows, columns);
        EXPECT_EQ(std::memcmp(whole.data(), cut.data(), whole.size() * sizeof(T)), 0)
            << letters << " in pieces of " << rows << "x" << columns;
      }
      if (k < 300) continue;
      core::refuse_requests(1, 1);
      const auto refused = run(m, n);
      EXPECT_EQ(core::take_message(), std::string(1, char(letter<T> - 32)) + "GEMM");
      EXPECT_EQ(std::memcmp(whole.data(), refused.data(), whole.size() * sizeof(T)), 0);
    }
}

// An alpha of one or minus one leaves the other part of an infinite element alone.
TYPED_TEST(GemmEntries, TakesInfinitiesTheSameWayInAllShapes) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", ""));
  T infinite(std::numeric_limits<real_of<T>>::infinity());
  if constexpr (is_complex<T>) infinite.im = 1;
  for (const T alpha : {T(1), T(-1)})
    for (const char* letters : {"NN", "TN"})
      for (const i64 m : {1, 5, 30, 200})
        for (const i64 n : {1, 5, 200}) {
          const i64 k = 20;
          auto a = stored<T>(letters[0], m, k, 1), b = stored<T>('N', k, n, 2),
               c = stored<T>('N', m, n, 3);
          a(0, 0) = infinite;
          for (i64 j = 0; j < n; j++) b(0, j) = T(1);
          const T zero(0);
          multiply(&letters[0], &letters[1], &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld,
                   &zero, c.data(), &c.ld);
          for (i64 j = 0; j < n; j++)
            ASSERT_EQ(real(c(0, j)), real(alpha * real(infinite))) << m << "x" << n;
        }
}

// Operands packed by the exported routines give the bits of the plain modes, except where these
// take the way of the small depths.
TYPED_TEST(GemmEntries, WorksOnPartsInEveryMode) {
  using T = TypeParam;
  const auto work = entry<blas::gemm_par<T>>(gemm_name<T>("x", "_par"));
  const memory_balance balance;
  const T one(1), zero(0);
  for (const auto& [m, n, k] :
       {std::array<i64, 3>{7, 13, 5}, {64, 64, 128}, {101, 31, 100}, {9, 7, 300}})
    for (const char* letters : letter_pairs) {
      const bool exact = k <= 10 || k > 256;
      const i64 kb = k > 256 ? k : 0;  // A core may choose longer blocks.
      const T alpha(exact ? 3 : 1.3f);
      const auto a = stored<T>(letters[0], m, k, 1, exact),
                 b = stored<T>(letters[1], k, n, 2, exact);
      gemm_descriptor d = gemm_description<T>();
      d.kb = kb;
      d.get_blks_size(&m, &n, &k, &d);
      ASSERT_EQ(d.get_bufs_size(100, 107, &m, &n, &k, &d), 0);
      void* base = nullptr;
      ASSERT_EQ(d.get_bufs(100, &base, &d), 0);
      const auto slot = [](char operation, auto* plain, auto* transposed, auto* conjugated) {
        return operation == 'N' ? plain : operation == 'T' ? transposed : conjugated;
      };
      slot(letters[0], d.copyan, d.copyat, d.copyac)(&m, &k, a.data(), &a.ld, d.a_buf, &d.a_stride,
                                                     &alpha);
      slot(letters[1], d.copybn, d.copybt, d.copybc)(&k, &n, b.data(), &b.ld, d.b_buf, &d.b_stride,
                                                     nullptr);
      std::vector<T> plain;
      for (const i32 mode : {2, 0, 4, 8, 16, 32, 64, 128, 256}) {
        const bool a_packed = mode == 8 || mode == 16 || mode == 64,
                   b_packed = mode == 32 || mode == 64;
        const auto before = stored<T>('N', m, n, 3, exact);
        guarded<T> c(before.cells);
        gemm_descriptor own = gemm_description<T>();
        own.kb = kb;
        EXPECT_EQ(
            work(&letters[0], &letters[1], &m, &n, &k, &alpha,
                 a_packed ? static_cast<T*>(d.a_buf) : a.data(), a_packed ? &d.a_stride : &a.ld,
                 b_packed ? static_cast<T*>(d.b_buf) : b.data(), b_packed ? &d.b_stride : &b.ld,
                 &one, c.data(), &before.ld, mode, &own),
            0);
        EXPECT_EQ(own.kb, d.kb);
        if (mode == 2) plain.assign(c.data(), c.data() + c.size());
        expect_equal(c, plain, letters + (" mode " + std::to_string(mode)));
      }
      // The kernel itself, with B in both forms.
      const i64 whole = (k + 3) / 4 * 4;
      for (const i32 mode : {2, 3}) {
        if (is_complex<T> && mode == 3) continue;
        guarded<T> c(std::vector<T>(std::size_t(m * n), is_complex<T> ? T(0) : nan_value<T>()));
        d.kernel(&letters[0], &letters[1], &m, &n, mode == 2 ? &whole : &k, nullptr, d.a_buf,
                 &d.a_stride, mode == 2 ? d.b_buf : b.data(), mode == 2 ? &d.b_stride : &b.ld,
                 &zero, c.data(), &m, d.w_buf, mode);
        guarded<T> expected(std::vector<T>(std::size_t(m * n)));
        gemm_descriptor own = gemm_description<T>();
        work(&letters[0], &letters[1], &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld, &zero,
             expected.data(), &m, 2, &own);
        expect_equal(c, std::vector<T>(expected.data(), expected.data() + m * n), "kernel");
      }
      entry<blas::gemm_free_bufs>(gemm_name<T>("", "_free_bufs"))(base);
    }
}

TYPED_TEST(GemmEntries, WorkersKeepTheirManners) {
  using T = TypeParam;
  const auto work = entry<blas::gemm_par<T>>(gemm_name<T>("x", "_par"));
  const i64 size = 12, none = 0;
  const T zero(0), one(1);
  const auto a = stored<T>('N', size, size, 1), before = stored<T>('N', size, size, 2);
  const auto run = [&](i32 mode, const i64& m, const T& alpha, const T& beta, guarded<T>& c) {
    gemm_descriptor d = gemm_description<T>();
    return work("N", "N", &m, &size, &size, &alpha, a.data(), &a.ld, a.data(), &a.ld, &beta,
                c.data(), &before.ld, mode, &d);
  };
  guarded<T> c(before.cells);
  for (const i32 mode : {3, 5, 512}) EXPECT_EQ(run(mode, size, one, zero, c), 1);
  EXPECT_EQ(run(3, none, one, zero, c), 0);
  expect_equal(c, before.cells, "nothing to do");
  for (const i32 mode : {2, 4, 8, 16, 32, 128, 256}) {
    guarded<T> cleared(std::vector<T>(before.cells.size(), nan_value<T>()));
    EXPECT_EQ(run(mode, size, zero, zero, cleared), 0);
    for (i64 j = 0; j < size; j++)
      for (i64 i = 0; i < size; i++) EXPECT_EQ(cleared[i + j * before.ld], T(0)) << mode;
  }
}

// Each thread has its own columns, all use one descriptor.
TYPED_TEST(GemmEntries, ThreadsMayShareADescriptor) {
  using T = TypeParam;
  const auto work = entry<blas::gemm_par<T>>(gemm_name<T>("x", "_par"));
  const i64 m = 60, n = 64, k = 90;
  const int threads = 8;
  const i64 own = n / threads;
  const T one(1), zero(0);
  const auto a = stored<T>('N', m, k, 1), b = stored<T>('N', k, n, 2), expected = a * b;
  auto c = stored<T>('N', m, n, 3);
  gemm_descriptor d = gemm_description<T>();
  core::parallel_for(threads, [&](int thread) {
    const i64 j = thread * own;
    work("N", "N", &m, &own, &k, &one, a.data(), &a.ld, &b(0, j), &b.ld, &zero, &c(0, j), &c.ld,
         thread % 2 ? 2 : 128, &d);
  });
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < m; i++) ASSERT_EQ(c(i, j), expected(i, j));
}

TYPED_TEST(GemmEntries, MultipliesColumnsByRows) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemmger<T>>(gemm_name<T>("x", "ger"));
  T other(-2);
  if constexpr (is_complex<T>) other = {1, -2};
  for (const char* letters : letter_pairs)
    for (const i64 m : {1, 2, 7, 12})
      for (const i64 inca : {1, 3, 0})
        for (const T alpha : {T(0), T(1), other})
          for (const T beta : {T(0), T(1), other}) {
            const i64 n = 3, incb = 2, ldc = m + 1;
            const auto x = random_values<T>(m * 3, 1, true),
                       y = random_values<T>(n * incb, 2, true);
            auto expected = random_values<T>(ldc * n, 3, true), before = expected;
            const auto conjugated = [](char letter, T value) {
              return letter == 'C' ? conj(value) : value;
            };
            for (i64 j = 0; j < n; j++)
              for (i64 i = 0; i < m; i++) {
                const auto at = std::size_t(i + j * ldc);
                const T xy = conjugated(letters[0], x[std::size_t(i * inca)]) *
                             conjugated(letters[1], y[std::size_t(j * incb)]);
                expected[at] = alpha * xy + (beta == T(0) ? T(0) : beta * before[at]);
                if (beta == T(0)) before[at] = nan_value<T>();
              }
            guarded<T> c(before);
            multiply(&letters[0], &letters[1], &m, &n, &alpha, x.data(), &inca, y.data(), &incb,
                     &beta, c.data(), &ldc);
            expect_equal(c, expected, letters + std::to_string(m));
          }
}

}  // namespace
