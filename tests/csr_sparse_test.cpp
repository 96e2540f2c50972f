// Products and sums of two sparse matrices, against dense ones. All data are small whole numbers,
// so that results are exact.
#include <numeric>

#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

// Three arrays that count from 1. Columns come in no order unless they are sorted, and may repeat.
template <class T, class I>
struct csr_matrix {
  I rows, columns;
  std::vector<T> values;
  std::vector<I> indices, pointers;

  csr_matrix(I rows, I columns, std::size_t room)
      : rows(rows), columns(columns), pointers(rows + 1, I(1) << 30) {
    values.resize(room, nan_value<T>());
    indices.resize(room, 99);
  }
  csr_matrix(I rows, I columns, unsigned seed, bool sorted)
      : rows(rows), columns(columns), pointers{1} {
    std::mt19937 random(seed);
    for (I i = 0; i < rows; i++) {
      for (unsigned k = i % 5 == 2 ? 0 : random() % 6; k > 0; k--) {
        indices.push_back(I(random() % unsigned(columns)) + 1);
        values.push_back(random_value<T>(random, true));
      }
      if (sorted) std::sort(indices.begin() + pointers.back() - 1, indices.end());
      pointers.push_back(I(indices.size() + 1));
    }
  }

  std::size_t count() const { return std::size_t(pointers.back() - 1); }

  dense<T> meaning() const {
    dense<T> a{rows, columns};
    for (I i = 0; i < rows; i++)
      for (I k = pointers[std::size_t(i)] - 1; k < pointers[std::size_t(i) + 1] - 1; k++)
        a(i, indices[std::size_t(k)] - 1) += values[std::size_t(k)];
    return a;
  }

  bool operator==(const csr_matrix&) const = default;
};

template <class Kernels>
class CsrSparse : public testing::Test {
 protected:
  using T = typename Kernels::T;
  using I = typename Kernels::I;
  using sparse = csr_matrix<T, I>;
  static constexpr I one = 1, m = 40, k = 33, n = 37;

  // How a call went, and the result with as many entries as the caller made room for.
  struct outcome {
    I info = 77;
    sparse c;
    bool operator==(const outcome&) const = default;
  };

  template <template <class, class> class Signature, class... A>
  static void call(const char* stem, A... arguments) {
    entry<Signature<T, I>>(Kernels::prefix() + stem)(arguments...);
  }

  // `run(request, capacity, result)` is one of the kernels. Whatever way a result is formed, it is
  // the same; one entry less than it has ends with a row's number.
  template <class Run>
  static sparse in_all_ways(I rows, I columns, bool finished_pointers, Run run) {
    const memory_balance balance;
    const I enough = 5000, none = 0;
    outcome counted{77, sparse(rows, columns, 0)};
    run(1, none, counted);
    EXPECT_EQ(counted.info, 0);
    I* const pointers = counted.c.pointers.data();
    if (!finished_pointers) {
      pointers[0] = 1;
      std::partial_sum(pointers, pointers + rows + 1, pointers);
    }
    const std::size_t entries = counted.c.count();
    outcome filled{77, sparse(rows, columns, entries)}, at_once = filled, short_of_one = filled;
    filled.c.pointers = counted.c.pointers;
    run(2, none, filled);
    run(0, I(entries), at_once);
    EXPECT_EQ(filled.info, 0);
    EXPECT_TRUE(filled == at_once);
    run(0, I(at_once.c.count() - 1), short_of_one);
    EXPECT_GT(short_of_one.info, 0);

    outcome roomy{77, sparse(rows, columns, std::size_t(enough))};
    run(0, enough, roomy);
    EXPECT_EQ(roomy.c.pointers, at_once.c.pointers);
    return at_once.c;
  }

  static bool ascending(const sparse& c) {
    for (std::size_t i = 0; i < std::size_t(c.rows); i++)
      if (!std::is_sorted(c.indices.begin() + c.pointers[i] - 1,
                          c.indices.begin() + c.pointers[i + 1] - 1))
        return false;
    return true;
  }
};
TYPED_TEST_SUITE(CsrSparse, all_kernels);

#define USE_FIXTURE                                               \
  using T [[maybe_unused]] = typename TestFixture::T;             \
  using I = typename TestFixture::I;                              \
  using sparse = typename TestFixture::sparse;                    \
  using outcome [[maybe_unused]] = typename TestFixture::outcome; \
  [[maybe_unused]] constexpr I one = 1, m = this->m, k = this->k, n = this->n

TYPED_TEST(CsrSparse, DenseProducts) {
  USE_FIXTURE;
  const sparse a(m, k, 1, false), b(k, n, 2, false), b_of_a(m, n, 3, false);
  for (const I conjugate : {0, 1}) {
    const char across = conjugate ? 'C' : 'T';
    const I ld = m + 2, middle = 17, next = middle + 1, before = middle - 1;
    guarded<T> c(old_matrix(T(0), m, n, ld).cells);
    const auto rows = [&](const I& first, const I& last) {
      TestFixture::template call<signature::csr::csrmultd_ker>(
          "csrmultd_ker", &conjugate, &first, &last, &n, a.values.data(), a.indices.data(),
          a.pointers.data(), b.values.data(), b.indices.data(), b.pointers.data(), c.data(), &ld);
    };
    rows(one, middle), rows(next, m), rows(middle, before);
    // A alone is conjugated.
    const auto expected = op('T', op(across, a.meaning())) * b.meaning();
    expect_equal(c, with_gaps(expected, ld).cells);

    TestFixture::template call<signature::csr::csrmultd_ker_t>(
        "csrmultd_ker_t", &conjugate, &m, &k, &n, a.values.data(), a.indices.data(),
        a.pointers.data(), b_of_a.values.data(), b_of_a.indices.data(), b_of_a.pointers.data(),
        c.data(), &ld);
    const auto transposed = op(across, a.meaning()) * b_of_a.meaning();
    for (I i = 0; i < m; i++)
      for (I j = 0; j < n; j++) ASSERT_EQ(c[i + j * ld], i < k ? transposed(i, j) : expected(i, j));
  }
}

TYPED_TEST(CsrSparse, Products) {
  USE_FIXTURE;
  const sparse a(m, k, 1, false), b(k, n, 2, false);
  // Two slices, the second behind the first one's entries.
  const auto run = [&](const I request, const I capacity, outcome& to) {
    I stored = 0;
    for (const auto& [first, last] : {std::pair<I, I>{1, 17}, {18, m}, {7, 6}}) {
      if (first == 7 && request != 2) continue;
      TestFixture::template call<signature::csr::mcsr_notr>(
          "mcsr_notr", &first, &last, &n, &request, nullptr, a.values.data(), a.indices.data(),
          a.pointers.data(), b.values.data(), b.indices.data(), b.pointers.data(),
          to.c.values.data(), to.c.indices.data(), to.c.pointers.data(),
          request == 0 ? &capacity : nullptr, &stored, nullptr, &to.info);
      if (request == 0 && to.info == 0) stored = to.c.pointers[std::size_t(last)] - 1;
    }
  };
  const auto c = TestFixture::in_all_ways(m, n, false, run);
  EXPECT_TRUE(c.meaning() == a.meaning() * b.meaning());
}

TYPED_TEST(CsrSparse, TransposedProducts) {
  USE_FIXTURE;
  sparse a(m, k, 4, true), b(m, n, 5, false);
  for (std::size_t q = 0; q < b.values.size(); q += 3) b.values[q] = T(0);
  for (const I conjugate : {0, 1}) {
    if (conjugate) a.pointers.back() = 1;  // a row that ends before it begins is empty
    const char across = conjugate ? 'C' : 'T';
    const auto expected = op(across, a.meaning()) * b.meaning();
    std::vector<sparse> without_zeros, with_zeros;
    for (const I window : {1, 4, 100}) {
      // A count includes the zeros that aren't stored.
      outcome counted{77, sparse(k, n, 0)}, c{77, sparse(k, n, 5000)};
      const auto run = [&](const I request, const I* capacity, outcome& to) {
        TestFixture::template call<signature::csr::multcsr_tr>(
            "multcsr_tr", &conjugate, &m, &k, &n, &request, &window, a.values.data(),
            a.indices.data(), a.pointers.data(), b.values.data(), b.indices.data(),
            b.pointers.data(), to.c.values.data(), to.c.indices.data(), to.c.pointers.data(),
            capacity, &to.info);
      };
      run(1, nullptr, counted), run(2, nullptr, c);
      EXPECT_GT(counted.c.count(), c.c.count());
      EXPECT_TRUE(TestFixture::ascending(c.c));
      EXPECT_EQ(std::count(c.c.values.begin(), c.c.values.begin() + i64(c.c.count()), T(0)), 0);
      const I exact = I(c.c.count()), too_few = exact - 1;
      outcome at_once{77, sparse(k, n, 5000)}, overfull = at_once;
      run(0, &exact, at_once), run(0, &too_few, overfull);
      EXPECT_EQ(at_once.info, 0);
      EXPECT_EQ(overfull.info, k + 1);  // the last row, and one
      without_zeros.push_back(at_once.c);
      without_zeros.back().values.resize(std::size_t(exact));

      const auto run_windows = [&](const I request, const I capacity, outcome& to) {
        const I sort = 3;
        I hint = 1000;
        TestFixture::template call<signature::csr::multcsr_trom>(
            "multcsr_trom", &conjugate, &m, &k, &n, &request, &sort, &window, a.values.data(),
            a.indices.data(), a.pointers.data(), b.values.data(), b.indices.data(),
            b.pointers.data(), to.c.values.data(), to.c.indices.data(), to.c.pointers.data(),
            &capacity, &hint, &to.info);
        EXPECT_EQ(hint, std::max(k / window, I(1)));
      };
      with_zeros.push_back(TestFixture::in_all_ways(k, n, true, run_windows));
      EXPECT_EQ(with_zeros.back().count(), counted.c.count());
      EXPECT_TRUE(TestFixture::ascending(with_zeros.back()));
      // A row without room counts from the beginning of its window.
      for (const I row : {I(4), k}) {
        outcome full{77, sparse(k, n, 5000)};
        run_windows(0, with_zeros.back().pointers[std::size_t(row)] - 2, full);
        const I before = std::min((row - 1) / window, std::max(k / window, I(1)) - 1);
        EXPECT_EQ(full.info, row - before * window);
      }
    }
    for (const auto& all : {without_zeros, with_zeros})
      for (const sparse& c : all) {
        EXPECT_TRUE(c.meaning() == expected);
        EXPECT_EQ(c.values, all[0].values);
      }
  }
}

TYPED_TEST(CsrSparse, Sums) {
  USE_FIXTURE;
  const T beta = some_scalar<T>();
  const I first = 3, last = m + 2;  // whatever they are, the rows stand at the beginning
  const auto expect_sum = [&](const sparse& c, const sparse& a, const dense<T>& b) {
    EXPECT_TRUE(c.meaning() == sum(beta, b, T(1), a.meaning()));
    EXPECT_TRUE(TestFixture::ascending(c));
  };
  for (const I sort : {0, 1, 2, 3}) {
    sparse a(m, n, 6, sort == 0 || sort == 2), b(m, n, 7, sort < 2);
    const auto run = [&](const I request, const I capacity, outcome& to) {
      TestFixture::template call<signature::csr::mcsradd_notr>(
          "mcsradd_notr", &first, &last, &request, &sort, a.values.data(), a.indices.data(),
          a.pointers.data(), &beta, b.values.data(), b.indices.data(), b.pointers.data(),
          to.c.values.data(), to.c.indices.data(), to.c.pointers.data(), &capacity, &to.info);
      EXPECT_TRUE(to.info == 0 || to.info == m);  // there is no room for the last row
    };
    expect_sum(TestFixture::in_all_ways(m, n, false, run), a, b.meaning());

    sparse other(n, m, 8, sort < 2);
    for (const I conjugate : {0, 1}) {
      const auto run_transposed = [&](const I request, const I capacity, outcome& to) {
        TestFixture::template call<signature::csr::mcsradd_tr>(
            "mcsradd_tr", &conjugate, &m, &n, &request, &sort, a.values.data(), a.indices.data(),
            a.pointers.data(), &beta, other.values.data(), other.indices.data(),
            other.pointers.data(), to.c.values.data(), to.c.indices.data(), to.c.pointers.data(),
            &capacity, nullptr, &to.info);
      };
      expect_sum(TestFixture::in_all_ways(m, n, false, run_transposed), a,
                 op(conjugate ? 'C' : 'T', other.meaning()));
      EXPECT_TRUE(sort < 2 || TestFixture::ascending(other));
    }
  }
}

// Operands without rows have no arrays. The result has as many rows as they have columns.
TYPED_TEST(CsrSparse, NothingToTranspose) {
  USE_FIXTURE;
  const I none = 0, rows = 3;
  const T beta = 1;
  for (const I request : {0, 1}) {
    outcome c{77, sparse(rows, n, 0)}, by_windows = c, sum = c;
    I hint = 5;
    TestFixture::template call<signature::csr::multcsr_tr>(
        "multcsr_tr", &none, &none, &rows, &n, &request, &one, nullptr, nullptr, nullptr, nullptr,
        nullptr, nullptr, nullptr, nullptr, c.c.pointers.data(), nullptr, &c.info);
    TestFixture::template call<signature::csr::multcsr_trom>(
        "multcsr_trom", &none, &none, &rows, &n, &request, &none, &one, nullptr, nullptr, nullptr,
        nullptr, nullptr, nullptr, nullptr, nullptr, by_windows.c.pointers.data(), nullptr, &hint,
        &by_windows.info);
    EXPECT_EQ(c.info, 0);
    EXPECT_EQ(c.c.pointers, std::vector<I>(4, 1));
    EXPECT_TRUE(c == by_windows);
    TestFixture::template call<signature::csr::mcsradd_tr>(
        "mcsradd_tr", &none, &rows, &none, &request, &none, nullptr, nullptr,
        std::vector<I>(4, 1).data(), &beta, nullptr, nullptr, nullptr, nullptr, nullptr,
        sum.c.pointers.data(), &none, nullptr, &sum.info);
    EXPECT_EQ(sum.info, 0);
    EXPECT_EQ(sum.c.pointers.back(), request == 0 ? 1 : 0);
  }
}

// A missing block is reported, whichever it is, and nothing stays behind.
TYPED_TEST(CsrSparse, RefusedMemory) {
  USE_FIXTURE;
  const memory_balance balance;
  sparse a(m, k, 4, true), b(m, n, 5, true), c(k, n, 5000);
  const I all = 0, sort = 0, capacity = 5000;
  const T beta = 1;
  std::vector<I> status;
  for (i64 refused = 1; refused <= 4; refused++) {
    I info = 0, hint = 1;
    core::refuse_requests(refused, 1);
    TestFixture::template call<signature::csr::multcsr_trom>(
        "multcsr_trom", &all, &m, &k, &n, &all, &sort, &one, a.values.data(), a.indices.data(),
        a.pointers.data(), b.values.data(), b.indices.data(), b.pointers.data(), c.values.data(),
        c.indices.data(), c.pointers.data(), &capacity, &hint, &info);
    status.push_back(info);
  }
  EXPECT_EQ(status, (std::vector<I>{-1, -1, -3, -1}));
  for (i64 refused = 1; refused <= 6; refused++) {
    I info = 0;
    core::refuse_requests(refused, 1);
    TestFixture::template call<signature::csr::multcsr_tr>(
        "multcsr_tr", &all, &m, &k, &n, &all, &one, a.values.data(), a.indices.data(),
        a.pointers.data(), b.values.data(), b.indices.data(), b.pointers.data(), c.values.data(),
        c.indices.data(), c.pointers.data(), &capacity, &info);
    EXPECT_EQ(info, -1) << refused;
  }
  for (i64 refused = 1; refused <= 3; refused++) {
    I info = 0;
    core::refuse_requests(refused, 1);
    TestFixture::template call<signature::csr::mcsradd_tr>(
        "mcsradd_tr", &all, &n, &m, &all, &sort, b.values.data(), b.indices.data(),
        b.pointers.data(), &beta, b.values.data(), b.indices.data(), b.pointers.data(),
        c.values.data(), c.indices.data(), c.pointers.data(), &capacity, &one, &info);
    EXPECT_EQ(info, -1) << refused;
  }
  core::refuse_requests(0, 0);
}

}  // namespace
