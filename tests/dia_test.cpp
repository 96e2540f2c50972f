// Every kernel against the dense matrix that its name describes, as in csr_test.cpp.
#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Kernels>
class Dia : public testing::Test {};
TYPED_TEST_SUITE(Dia, all_kernels);

// Diagonals at given distances, some in the matrix only in part. What lies outside is NaN, and so
// are all values of diagonals that don't count.
template <class T, class I>
struct dia_arrays {
  std::vector<T> values;
  std::vector<I> distances;
  I ld, count;
  std::vector<stored_entry<T>> entries;  // as the oracle wants them

  dia_arrays(const word& w, I rows, I columns, std::vector<I> at, unsigned seed = 1)
      : values(std::size_t((rows + 3) * I(at.size())), nan_value<T>()),
        distances(std::move(at)),
        ld(rows + 3),
        count(I(distances.size())) {
    std::mt19937 random(seed);
    // These kernels are named after the triangle that the transposed matrix has.
    const bool other = w.kind() == 'a' && w.operation() == 't';
    for (I d = 0; d < count; d++)
      for (I i = 0; i < rows; i++) {
        const I j = i + distances[std::size_t(d)];
        if (j < 0 || j >= columns || !(other ? w.counts(int(j), int(i)) : w.counts(int(i), int(j))))
          continue;
        T value = i == j ? exact_divisor<T>(random) : random_value<T>(random, true);
        values[std::size_t(i + d * ld)] = value;
        // A Hermitian matrix keeps its diagonal when it is transposed.
        if (i == j && w.kind() == 'h' && w.operation() == 't') value = conj(value);
        other ? entries.push_back({int(j), int(i), value})
              : entries.push_back({int(i), int(j), value});
      }
  }
};

word oracle_word(word w) {
  if (w.kind() == 'a') w[1] = w[1] == 't' ? 'n' : w[1];
  return w;
}

TYPED_TEST(Dia, Products) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const auto test = [&](const word& w, const std::string& name, bool vector) {
    const I m = 11, k = w.kind() == 'g' ? 14 : m, columns = vector ? 1 : 5;
    const I rows = w.transposes() ? k : m, width = w.transposes() ? m : k;  // as stored
    const dia_arrays<T, I> a(w, rows, width, {3, -2, 0, 20, 1, -10, -2, -30, 9, 0});
    const auto matrix = meaning_of(oracle_word(w), rows, width, a.entries);
    const I first = vector ? 1 : 3, last = first + columns - 1;
    const auto b = with_gaps(whole_matrix<T>(k, 9, 5), k + 1);
    const auto before = with_gaps(whole_matrix<T>(m, 9, 6), m + 2);
    const I ldb = I(b.ld), ldc = I(before.ld);
    guarded<T> c(before.cells);
    if (vector)
      entry<signature::dia::mvout_par<T, I>>(name)(nullptr, nullptr, &m, &k, &alpha,
                                                   a.values.data(), &a.ld, a.distances.data(),
                                                   &a.count, b.data(), c.data());
    else
      for (const I end : {I(first - 1), last})  // no column, then all
        entry<signature::dia::mmout_par<T, I>>(name)(&first, &end, &m, &k, &alpha, a.values.data(),
                                                     &a.ld, a.distances.data(), &a.count, b.data(),
                                                     &ldb, nullptr, c.data(), &ldc);
    expect_equal(c, with_columns(before, first, last, sum(alpha, matrix * b, T(1), before)).cells);
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("dia", "mvout_par",
                                       [&](auto& w, auto& name) { test(w, name, true); }),
            is_complex<T> ? 37 : 17);
  EXPECT_EQ(for_each_kernel<TypeParam>("dia", "mmout_par",
                                       [&](auto& w, auto& name) { test(w, name, false); }),
            is_complex<T> ? 39 : 19);
}

// More rows than are taken at once, more diagonals too. The matrix is symmetric with unit diagonal.
TYPED_TEST(Dia, LongDiagonals) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const word w{{"1nsluf"}};
  const I n = 1100, columns = 5, one = 1;
  const dia_arrays<T, I> a(w, n, n, {-1050, -700, -513, -512, -7, -6, -5, -4, -3, -2, -1, 0, 1});
  const auto b = random_values<T>(n * columns, 5, true);
  guarded<T> c(std::vector<T>(b.size(), T(0)));
  entry<signature::dia::mmout_par<T, I>>(TypeParam::prefix() + "dia1nsluf__mmout_par")(
      &one, &columns, &n, &n, &alpha, a.values.data(), &a.ld, a.distances.data(), &a.count,
      b.data(), &n, nullptr, c.data(), &n);
  std::vector<T> expected;
  for (const T& x : b) expected.push_back(alpha * x);
  for (const auto& e : a.entries)
    for (I j = 0; j < columns; j++) {
      expected[std::size_t(e.row + j * n)] += alpha * e.value * b[std::size_t(e.column + j * n)];
      expected[std::size_t(e.column + j * n)] += alpha * e.value * b[std::size_t(e.row + j * n)];
    }
  expect_equal(c, expected);
}

// Near diagonals, where rows wait for their neighbours, distant ones, and none; many outside.
TYPED_TEST(Dia, TriangularSolvesUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 43, sides = 7, first_side = 2, last_side = sides - 1;
  std::vector<I> outside = {0};
  for (I d = n; d < n + 40; d++) outside.insert(outside.begin(), -d), outside.push_back(d);
  std::vector<I> repeated(81, 0);  // more than the rows take one by one
  std::fill_n(repeated.begin(), 40, -2), std::fill_n(repeated.end() - 40, 40, 2);
  const auto test = [&](const word& w, const std::string& name, I first, I last) {
    for (const auto& distances : {std::vector<I>{-30, -5, -1, 0, 2, 31},
                                  {-42, -20, -9, 0, 12, 50},
                                  {0},
                                  outside,
                                  repeated}) {
      const dia_arrays<T, I> a(w, n, n, distances);
      const auto matrix = meaning_of(w, n, n, a.entries);
      const auto solution = whole_matrix<T>(n, sides, 8);
      guarded<T> x(with_columns(solution, first, last, matrix * solution).cells);
      I at[4], status;
      entry<void(const I*, const I*, I*, I*, I*, I*, I*)>(
          TypeParam::prefix().substr(0, TypeParam::prefix().size() - 1) + "find_diag_par_" + w[3] +
          w[4])(a.distances.data(), &a.count, &at[0], &at[1], &at[2], &at[3], &status);
      ASSERT_EQ(status, 0);
      if (name.ends_with("seq"))
        entry<signature::dia::svout_seq<T, I>>(name)(&n, a.values.data(), &a.ld, a.distances.data(),
                                                     x.data(), &at[0], &at[1], &at[2], &at[3]);
      else
        for (const I end : {I(first - 1), last})
          entry<signature::dia::smout_par<T, I>>(name)(&first, &end, &n, a.values.data(), &a.ld,
                                                       a.distances.data(), nullptr, x.data(), &n,
                                                       &at[0], &at[1], &at[2], &at[3]);
      expect_equal(x, solution.cells);
    }
  };
  for (const auto& [operation, first, last] :
       {std::tuple<const char*, I, I>{"svout_seq", 1, 1}, {"smout_par", first_side, last_side}}) {
    int found = 0;
    for_each_kernel<TypeParam>("dia", operation, [&](const word& w, const std::string& name) {
      if (w.kind() == 't') found++, test(w, name, first, last);
    });
    EXPECT_EQ(found, is_complex<T> ? 12 : 8);
  }
}

// Without rows or columns only their number is read.
TEST(DiaProducts, EmptyMatrices) {
  const i64 none = 0, one = 1;
  for (const auto& [m, k] : {std::pair{&none, &one}, {&one, &none}}) {
    entry<signature::dia::mvout_par<double, i64>>("qvx_spblas_tq9_ddia1ntluf__mvout_par")(
        nullptr, nullptr, m, k, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    entry<signature::dia::mmout_par<double, i64>>("qvx_spblas_tq9_ddia1ntluf__mmout_par")(
        &one, &one, m, k, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
        nullptr, nullptr);
  }
}

// The columns of a result may all lie in one place, which gets their sum.
TEST(DiaProducts, ColumnsInOnePlace) {
  const double alpha = 1, values[] = {2, 3}, b[] = {1, 10, 100, 1000, 10000, 100000};
  const i64 one = 1, n = 2, columns = 3, distance = 0, together = 0;
  double c[] = {5, 7};
  entry<signature::dia::mmout_par<double, i64>>("qvx_spblas_tq9_ddia1ng__f__mmout_par")(
      &one, &columns, &n, &n, &alpha, values, &n, &distance, &one, b, &n, nullptr, c, &together);
  EXPECT_EQ(c[0], 5 + 2 * 10101);
  EXPECT_EQ(c[1], 7 + 3 * 101010);
}

// B has k rows and C has m, also where these differ.
TEST(DiaProducts, SkewSymmetricMatricesAreSquare) {
  const double alpha = 1, nan = nan_value<double>(), b[] = {10, 20, nan},
               values[] = {nan, 1, 1, 1, 1, nan};
  const i64 one = 1, distances[] = {-1, 1}, two = 2, ld = 3;
  for (const auto& [m, k] : {std::pair<i64, i64>{2, 3}, {3, 2}})
    for (const std::string letters : {"nal", "nau", "tal", "tau"}) {
      SCOPED_TRACE(letters + " " + std::to_string(m) + " x " + std::to_string(k));
      guarded<double> c(std::vector<double>(std::size_t(m), 0));
      entry<signature::dia::mmout_par<double, i64>>("qvx_spblas_tq9_ddia1" + letters +
                                                    "_f__mmout_par")(
          &one, &one, &m, &k, &alpha, values, &ld, distances, &two, b, &k, nullptr, c.data(), &m);
      const double sign = letters[2] == 'l' ? 1 : -1, expected[] = {-20 * sign, 10 * sign, 0};
      for (i64 i = 0; i < m; i++) EXPECT_EQ(c[i], expected[i]);
    }
}

// Where the position next to the main diagonal is the main diagonal's own, there is no other one.
TEST(DiaSolves, NothingBesideTheDiagonal) {
  const double values[] = {2, 4, 1, 1};
  const i64 n = 2, distances[] = {0, 1}, one = 1, two = 2, none = 0;
  const auto solve =
      entry<signature::dia::svout_seq<double, i64>>("qvx_spblas_tq9_ddia1ntunf__svout_seq");
  for (const i64 first : {none, one}) {
    double x[] = {2, 4};
    solve(&n, values, &n, distances, x, &first, &two, &one, &two);
    EXPECT_EQ(x[0], 1);
    EXPECT_EQ(x[1], 1);
  }
  solve(&none, nullptr, &n, nullptr, nullptr, &two, &two, &one, &two);
}

// A right-hand side has the same bits alone and among others, in whatever order the diagonals lie
// and the rows are solved.
TEST(DiaSolves, SidesAloneAndTogether) {
  const i64 n = 200, distances[] = {-3, -40, -1, -100, 0}, one = 1, three = 3, four = 4, five = 5;
  auto values = random_values<double>(5 * n, 1);
  std::fill_n(values.end() - n, n, 3.0);
  for (const std::string word : {"1ntlnf", "1ttlnf"}) {
    auto together = random_values<double>(3 * n, 2), alone = together;
    const auto solve = [&](const i64& first, const i64& last, std::vector<double>& x) {
      entry<signature::dia::smout_par<double, i64>>("qvx_spblas_tq9_ddia" + word + "__smout_par")(
          &first, &last, &n, values.data(), &n, distances, nullptr, x.data(), &n, &one, &four, &one,
          &five);
    };
    solve(one, three, together);
    for (const i64 side : {1, 2, 3}) solve(side, side, alone);
    EXPECT_EQ(alone, together) << word;
  }
}

// All diagonals at distance 0 divide.
TYPED_TEST(Dia, DiagonalSolves) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 11, sides = 3, ld = n, count = 3;
  const std::vector<I> distances = {0, 1, 0};
  const std::vector<T> values(std::size_t(n * count), some_scalar<T>());
  const auto solution = random_values<T>(n * sides, 8, true);
  const auto test = [&](const word& w, const std::string& name) {
    const T d = w.conjugates() ? conj(some_scalar<T>()) : some_scalar<T>();
    std::vector<T> right = solution;
    const I columns = name.find("__sv") == name.npos ? sides : 1;
    for (I i = 0; i < n * columns; i++) right[std::size_t(i)] *= d * d;
    guarded<T> x(right);
    if (columns == 1)
      entry<signature::dia::diagonal_svout_seq<T, I>>(name)(&n, values.data(), &ld,
                                                            distances.data(), &count, x.data());
    else
      entry<signature::dia::smout_seq<T, I>>(name)(&n, &sides, values.data(), &ld, distances.data(),
                                                   &count, x.data(), &n);
    const I none = 0;  // right-hand sides, so there are no values either
    if (columns > 1)
      entry<signature::dia::smout_seq<T, I>>(name)(&n, &none, nullptr, &ld, distances.data(),
                                                   &count, nullptr, &n);
    for (std::size_t i = 0; i < solution.size(); i++)
      ASSERT_LT(std::abs(widen(x[i64(i)]) - widen(solution[i])), 1e-5) << i;
  };
  for (const char* operation : {"svout_seq", "smout_seq"}) {
    int found = 0;
    for_each_kernel<TypeParam>("dia", operation, [&](const word& w, const std::string& name) {
      if (w.kind() == 'd') found++, test(w, name);
    });
    EXPECT_EQ(found, is_complex<T> ? 2 : 1);
  }
}

}  // namespace
