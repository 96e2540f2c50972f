// Every kernel against the dense matrix that its name describes, as in csr_test.cpp. Entries come
// in any order and may repeat.
#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Kernels>
class Coo : public testing::Test {};
TYPED_TEST_SUITE(Coo, all_kernels);

// Three arrays, in the order of a seed or, for 0, by rows and columns. An entry that doesn't count
// may have any place.
template <class T, class I>
struct coo_arrays {
  std::vector<T> values;
  std::vector<I> rows, columns;
  I count;

  coo_arrays(const word& w, std::vector<stored_entry<T>> entries, unsigned seed = 1) {
    if (seed > 0)
      std::shuffle(entries.begin(), entries.end(), std::mt19937(seed));
    else
      std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) {
        return std::pair(a.row, a.column) < std::pair(b.row, b.column);
      });
    for (const auto& e : entries) {
      const bool far_away = !w.counts(e.row, e.column) && e.row != e.column;
      const I distance = I(far_away ? 1 << 29 : 0);
      values.push_back(e.value);
      rows.push_back(I(e.row + w.base()) + (w.lower() ? 0 : distance));
      columns.push_back(I(e.column + w.base()) + (w.lower() ? distance : 0));
    }
    count = I(entries.size());
  }
};

// Two slices, one of one entry, and an empty one, of entries in order and in disorder.
TYPED_TEST(Coo, SlicesOfAProductAddUp) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I n = 24;
  const auto test = [&](const word& w, const std::string& name) {
    const I columns = w.kind() == 'g' ? 31 : n;
    const auto entries = random_entries<T>(w, n, columns);
    const auto x = random_values<T>(columns, 5, true), before = random_values<T>(n, 6, true);
    const bool own_arrays = w.kind() == 't' || (w.kind() == 'g' && w.base() == 0);
    for (const unsigned seed : {0, 1}) {
      const coo_arrays<T, I> a(w, entries, seed);
      guarded<T> y(before);
      const I cuts[] = {0, 1, 1, a.count / 2, a.count};
      for (int s = 0; s < 4; s++) {
        const I first = cuts[s] + 1, last = cuts[s + 1], count = last - cuts[s];
        const I from = own_arrays ? cuts[s] : 0;
        // The unit diagonal counts in every call: it is asked for in one only.
        const I m = s == 1 ? n : 0;
        const T* const factor = count > 0 || (w.unit() && m > 0) ? &alpha : nullptr;
        entry<signature::coo::mvout_par<T, I>>(name)(
            &first, &last, &m, nullptr, factor, a.values.data() + from, a.rows.data() + from,
            a.columns.data() + from, &count, x.data(), y.data());
      }
      expect_equal(y, product(alpha, meaning_of(w, n, columns, entries), x, T(1), before));
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("coo", "mvout_par", test), is_complex<T> ? 52 : 22);

  const auto test_diagonal = [&](const word& w, const std::string& name) {
    const auto entries = random_entries<T>(w, n, n);
    const coo_arrays<T, I> a(w, entries);
    const auto x = random_values<T>(n, 5, true), before = random_values<T>(n, 6, true);
    guarded<T> y(before);
    const auto run = [&](I m, I count, const T* factor) {
      entry<signature::coo::mvout_seq<T, I>>(name)(&m, nullptr, factor, a.values.data(),
                                                   a.rows.data(), a.columns.data(), &count,
                                                   x.data(), y.data());
    };
    run(n, a.count, &alpha);
    run(0, 0, nullptr);
    expect_equal(y, product(alpha, meaning_of(w, n, n, entries), x, T(1), before));
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("coo", "mvout_seq", test_diagonal), is_complex<T> ? 6 : 4);
}

// So many that a branch for each would be mispredicted, where they are in disorder.
TYPED_TEST(Coo, ManyEntries) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I n = 150, one = 1;
  for_each_kernel<TypeParam>("coo", "mvout_par", [&](const word& w, const std::string& name) {
    const auto some = random_entries<T>(w, n, n);
    auto entries = some;
    while (entries.size() <= 20000) entries.insert(entries.end(), some.begin(), some.end());
    const auto x = random_values<T>(n, 5, true), before = random_values<T>(n, 6, true);
    const auto expected = product(alpha, meaning_of(w, n, n, entries), x, T(1), before);
    for (const unsigned seed : {0, 1}) {
      const coo_arrays<T, I> a(w, entries, seed);
      guarded<T> y(before);
      entry<signature::coo::mvout_par<T, I>>(name)(&one, &a.count, &n, nullptr, &alpha,
                                                   a.values.data(), a.rows.data(), a.columns.data(),
                                                   &a.count, x.data(), y.data());
      expect_equal(y, expected);
    }
  });
}

// Slices of all widths, between columns that stay as they are.
TYPED_TEST(Coo, ProductsWithDenseMatrices) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I m = 11, sides = 50;
  const auto test = [&](const word& w, const std::string& name) {
    if (w.base() == 1 && w.by_rows()) return;  // this one has other arguments
    const I k = w.kind() == 'g' ? 14 : m;
    const auto entries = random_entries<T>(w, m, k);
    const coo_arrays<T, I> a(w, entries);
    const auto matrix = meaning_of(w, m, k, entries);
    const auto operand = whole_matrix<T>(k, sides, 7), other = whole_matrix<T>(m, sides, 8);
    const auto b = laid_out(w, operand);
    // Triangles tell their order twice; one number of rows is for a unit diagonal alone.
    const I* const rows = w.kind() == 't' && !w.unit() ? nullptr : &m;
    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto old = with_columns(other, 2, sides - 1, old_matrix(beta, m, sides, m));
      const auto result = sum(alpha, matrix * operand, beta, old);
      const auto expected = laid_out(w, with_columns(old, 2, sides - 1, result));
      const I ldb = I(b.ld), ldc = I(expected.ld);
      guarded<T> c(laid_out(w, old).cells);
      for (const auto& [first, last] :
           {std::pair<I, I>{2, 36}, {40, 37}, {37, 37}, {38, sides - 1}})
        entry<signature::coo::mmout_par<T, I>>(name)(
            &first, &last, rows, &k, &alpha, a.values.data(), a.rows.data(), a.columns.data(),
            &a.count, b.data(), &ldb, c.data(), &ldc, &beta);
      expect_equal(c, expected.cells);
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("coo", "mmout_par", test), is_complex<T> ? 59 : 27);
}

// A single column of B that is a vector, and one of C that isn't.
TEST(CooProducts, OneColumnWithGaps) {
  const double alpha = 1, beta = 1, values[] = {2, 3}, b[] = {1, 10};
  const i64 one = 1, n = 2, places[] = {0, 1};
  double c[] = {5, 6, 7, 8};
  entry<signature::coo::mmout_par<double, i64>>("qvx_spblas_tq9_dcoo0ng__c__mmout_par")(
      &one, &one, &n, &n, &alpha, values, places, places, &n, b, &one, c, &n, &beta);
  EXPECT_EQ(std::vector<double>(c, c + 4), (std::vector<double>{7, 6, 37, 8}));
}

TYPED_TEST(Coo, GeneralProductByRows) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const word w{{"1ng__c"}};
  for (const auto& [m, k] : {std::pair<I, I>{14, 11}, {11, 14}}) {
    const I last = 9, height = std::max(m, k), ldb = k;
    const auto entries = random_entries<T>(w, m, k);
    const coo_arrays<T, I> a(w, entries);
    const auto b = random_values<T>(k * last, 7, true),
               before = random_values<T>(height * last, 8, true);
    for (const I first : {4, 10}) {
      guarded<T> sums(before), result(std::vector<T>(before.size(), nan_value<T>()));
      entry<signature::coo::general_by_rows<T, I>>(TypeParam::prefix() + "coo1ng__c__mmout_par")(
          &first, &last, &m, &k, &alpha, a.values.data(), a.rows.data(), a.columns.data(), &a.count,
          b.data(), &ldb, nullptr, nullptr, result.data(), sums.data());
      for (I j = 0; j < last; j++) {
        std::vector<T> y;
        for (I i = 0; i < height; i++) y.push_back(before[std::size_t(i * last + j)]);
        const std::vector<T> x(b.begin() + j * k, b.begin() + (j + 1) * k);
        const std::vector<T> of_matrix(y.begin(), y.begin() + m);
        const auto column = product(alpha, meaning_of(w, m, k, entries), x, T(1), of_matrix);
        for (I i = 0; i < m && j >= first - 1; i++) y[std::size_t(i)] = column[std::size_t(i)];
        for (I i = 0; i < height; i++) {
          ASSERT_EQ(result[i + j * height], y[std::size_t(i)]);
          ASSERT_EQ(sums[i * last + j], y[std::size_t(i)]);
        }
      }
    }
  }
}

// With memory and, more slowly, without; and entries that already lie by rows.
TYPED_TEST(Coo, SolvesUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const memory_balance balance;
  const I n = 23, sides = 40, first = 3, last = sides - 1;
  for (const auto& [refused, seed] : {std::pair{0, 1u}, {1, 1u}, {2, 1u}, {0, 0u}}) {
    const auto given = [&](const word& w) {
      auto entries = triangular_entries<T>(w, n);
      coo_arrays<T, I> a(w, entries, seed);
      if (w.kind() == 't' && !w.unit() && seed > 0) {  // the last entry on a diagonal divides
        a.values.insert(a.values.begin(), nan_value<T>());
        a.rows.insert(a.rows.begin(), I(3 + w.base()));
        a.columns.insert(a.columns.begin(), I(3 + w.base()));
        a.count++;
      }
      return std::pair(a, meaning_of(w, n, n, entries));
    };
    const auto test = [&](const word& w, const std::string& name) {
      const auto& [a, matrix] = given(w);
      const auto x = random_values<T>(n, 8, true);
      guarded<T> y(matrix * x);
      core::refuse_requests(refused, 1);
      entry<signature::coo::svout_seq<T, I>>(name)(&n, nullptr, nullptr, a.values.data(),
                                                   a.rows.data(), a.columns.data(), &a.count,
                                                   nullptr, y.data());
      for (I i = 0; i < n; i++) ASSERT_EQ(y[i], x[std::size_t(i)]) << "row " << i;
    };
    EXPECT_EQ(for_each_kernel<TypeParam>("coo", "svout_seq", test), is_complex<T> ? 20 : 10);

    const auto test_many = [&](const word& w, const std::string& name) {
      const auto& [a, matrix] = given(w);
      const auto x = whole_matrix<T>(n, sides, 9);
      const auto b = laid_out(w, with_columns(x, first, last, matrix * x));
      const I ld = I(b.ld);
      guarded<T> solved(b.cells);
      core::refuse_requests(refused, 1);
      const auto solve = entry<signature::coo::smout_par<T, I>>(name);
      solve(&last, &first, &n, nullptr, nullptr, nullptr, nullptr, nullptr, &a.count, nullptr, &ld);
      solve(&first, &last, &n, nullptr, nullptr, a.values.data(), a.rows.data(), a.columns.data(),
            &a.count, solved.data(), &ld);
      expect_equal(solved, laid_out(w, x).cells);
    };
    EXPECT_EQ(for_each_kernel<TypeParam>("coo", "smout_par", test_many), is_complex<T> ? 20 : 18);
  }
  core::refuse_requests(0, 0);
}

// A row without a diagonal entry has the divisor zero; a diagonal matrix leaves it as it is.
TEST(CooSolves, MissingDiagonal) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  const double values[] = {2}, large[] = {std::ldexp(1.0, 127)};
  const i64 rows[] = {0}, n = 2, count = 1, none = 0, one = 1;
  for (const auto& [word, second] :
       {std::pair{"0ntlnc", infinity}, {"0ntunc", infinity}, {"0nd_nc", 4.0}}) {
    double y[] = {4, 4};
    entry<signature::coo::svout_seq<double, i64>>(std::string("qvx_spblas_tq9_dcoo") + word +
                                                  "__svout_seq")(&n, nullptr, nullptr, values, rows,
                                                                 rows, &count, nullptr, y);
    EXPECT_EQ(y[0], 2);
    EXPECT_EQ(y[1], second);
    entry<signature::coo::svout_seq<double, i64>>(std::string("qvx_spblas_tq9_dcoo") + word +
                                                  "__svout_seq")(
        &n, nullptr, nullptr, nullptr, nullptr, nullptr, &none, nullptr, y);
    EXPECT_EQ(y[0], word[2] == 'd' ? 2 : infinity);
  }
  // Neither what stands right of it nor another one that is stored twice makes up for it.
  const double three[] = {8, 1, 2};
  const i64 rows_of_three[] = {0, 1, 1}, columns[] = {1, 1, 1};
  for (const i64 stored : {2, 3}) {
    double y[] = {4, 4};
    entry<signature::coo::svout_seq<double, i64>>("qvx_spblas_tq9_dcoo0ntlnc__svout_seq")(
        &n, nullptr, nullptr, three, rows_of_three, columns, &stored, nullptr, y);
    EXPECT_EQ(y[0], infinity);
    EXPECT_EQ(y[1], 4 / three[stored - 1]);
  }
  // Quotients stay quotients near the ends of the range.
  const float divisor = float(large[0]);
  float x = divisor;
  entry<signature::coo::smout_par<float, i64>>("qvx_spblas_tq9_scoo0ntlnc__smout_par")(
      &one, &one, &one, nullptr, nullptr, &divisor, rows, rows, &one, &x, &one);
  EXPECT_EQ(x, 1);
}

}  // namespace
