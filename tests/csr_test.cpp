// Every kernel against a dense matrix that the letters of its name describe. All data are small
// whole numbers, so that results are exact in whatever order they are summed.
#include <algorithm>

#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Kernels>
class Csr : public testing::Test {};
TYPED_TEST_SUITE(Csr, all_kernels);

// Three slices, one of them empty. The last column of the table says where a kernel's output goes.
TYPED_TEST(Csr, SlicesOfAProductMakeTheWhole) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  constexpr I slices = 4, rows_each = 7, rows = slices * rows_each;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const I columns = w.kind() == 'g' ? 31 : rows, outputs = w.transposes() ? columns : rows;
    const auto entries = random_entries<T>(w, rows, columns);
    const csr_arrays<T, I> a(rows, entries, w.base());
    const auto matrix = meaning_of(w, rows, columns, entries);
    const auto x = random_values<T>(w.transposes() ? rows : columns, 5, true);
    const bool from_slice = w.kind() == 's' && w.operation() == 'n' && !w.lower() && !w.unit();

    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto before = old_values(beta, outputs);
      guarded<T> y(before);
      const auto run = [&](I slice, I n, T* output, T slice_beta) {
        const I first = slice * rows_each + 1, last = first + rows_each - 1;
        const I origin = from_slice ? first - 1 : 0;
        // Only entries that don't count stand beyond the slice's part of a triangle.
        auto met = x;
        if (w.kind() == 't' && w.lower()) std::fill(met.begin() + last, met.end(), nan_value<T>());
        if (w.kind() == 't' && !w.lower()) std::fill_n(met.begin(), first - 1, nan_value<T>());
        entry<signature::csr::mvout_par<T, I>>(name)(
            &first, &last, nullptr, &n, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
            a.end.data(), met.data() + origin, output, &slice_beta);
      };
      const bool gathers = !w.mirrors() && !w.transposes();
      const I direct = w.mirrors() && w.lower() ? slices - 1 : 0;  // this slice writes y itself
      std::vector<std::vector<T>> work(slices,
                                       std::vector<T>(std::size_t(outputs), nan_value<T>()));
      std::vector<const T*> own_rows;
      for (I s = 0; s < slices; s++) {
        const I origin = from_slice ? s * rows_each : 0;
        if (gathers || s == direct)
          run(s, outputs, y.data(), beta);
        else
          run(s, outputs - origin, work[s].data(), T(0));
        own_rows.push_back(work[s].data() +
                           (w.mirrors() && !w.lower() ? s * rows_each - origin : 0));
      }
      if (w.mirrors()) {
        for (I s = 0; s < slices; s++) {
          const I block = s + 1;
          T* const to = y.data() + s * rows_each;
          if (w.lower())
            entry<signature::csr::split_syml_par<T, I>>(TypeParam::prefix() + "split_syml_par")(
                &slices, &rows_each, &block, nullptr, own_rows.data(), to);
          else
            entry<signature::csr::split_symu_par<T, I>>(TypeParam::prefix() + "split_symu_par")(
                &rows_each, &rows_each, &s, nullptr, own_rows.data(), to);
        }
      } else if (!gathers) {
        std::vector<T> joined;
        for (I s = 1; s < slices; s++) joined.insert(joined.end(), work[s].begin(), work[s].end());
        const I cuts[] = {1, 10, 11, outputs};
        for (int part : {0, 2})
          entry<signature::csr::split_par<T, I>>(TypeParam::prefix() + "split_par")(
              &cuts[part], &cuts[part + 1], &slices, &outputs, joined.data(), y.data());
      }
      expect_equal(y, product(alpha, matrix, x, beta, before));

      // No rows: kernels that write whole vectors still scale them.
      const I first = 5, last = 4, n = 2;
      std::vector<T> two(3, some_scalar<T>());
      entry<signature::csr::mvout_par<T, I>>(name)(
          &first, &last, nullptr, &n, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
          a.end.data(), x.data(), two.data(), &beta);
      const T scaled = gathers ? some_scalar<T>() : beta * some_scalar<T>();
      EXPECT_EQ(two, (std::vector<T>{scaled, scaled, some_scalar<T>()}));
      const I none = 0;
      entry<signature::csr::mvout_par<T, I>>(name)(&first, &last, nullptr, &none, nullptr, nullptr,
                                                   nullptr, nullptr, nullptr, nullptr, nullptr,
                                                   nullptr);
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mvout_par", test), is_complex<T> ? 64 : 24);
}

TYPED_TEST(Csr, WholeProductsMatchDenseOnes) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I rows = 24;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const auto entries = random_entries<T>(w, rows, rows);
    const csr_arrays<T, I> a(rows, entries, w.base());
    const auto x = random_values<T>(rows, 5, true);
    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto before = old_values(beta, rows);
      guarded<T> y(before);
      const auto run = [&](I m, I n, const T* factor) {
        entry<signature::csr::mvout_seq<T, I>>(name)(
            &m, &n, m > 0 ? &alpha : nullptr, a.values.data(), a.columns.data(), a.begin.data(),
            a.end.data(), x.data(), y.data(), factor);
      };
      run(0, 0, nullptr);
      // The rows and the length of y are told apart: scaling alone, then rows alone.
      run(0, rows, &beta);
      run(rows, 0, nullptr);
      expect_equal(y, product(alpha, meaning_of(w, rows, rows, entries), x, beta, before));
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mvout_seq", test), is_complex<T> ? 22 : 12);
}

// A narrow band: nearly every row waits for the one solved before.
template <class T>
std::vector<stored_entry<T>> band_entries(const word& w, int n) {
  std::mt19937 random(5);
  std::vector<stored_entry<T>> entries;
  for (int r = 0; r < n; r++)
    for (int c = std::max(r - 3, 0); c <= std::min(r + 3, n - 1); c++)
      if (c == r ? !w.unit() || r % 2 : std::abs(c - r) == 1 ? r % 8 != 5 : random() % 2)
        entries.push_back({r, c,
                           !w.counts(r, c) ? nan_value<T>()
                           : c == r        ? exact_divisor<T>(random)
                                           : random_value<T>(random, true)});
  return entries;
}

TYPED_TEST(Csr, SolvesUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 40, none = 0;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    for (const auto& entries : {triangular_entries<T>(w, n), band_entries<T>(w, n)}) {
      const csr_arrays<T, I> a(n, entries, w.base());
      const auto x = random_values<T>(n, 8, true);
      guarded<T> y(meaning_of(w, n, n, entries) * x);
      for (const I* rows : {&none, &n})
        entry<signature::csr::svout_seq<T, I>>(name)(rows, &alpha, a.values.data(),
                                                     a.columns.data(), a.begin.data(), a.end.data(),
                                                     y.data());
      const T scale = w.kind() == 'd' ? alpha : T(1);
      for (I i = 0; i < n; i++) ASSERT_EQ(y[i], scale * x[std::size_t(i)]) << "row " << i;
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "svout_seq", test), is_complex<T> ? 36 : 18);
}

// As many right-hand sides as make every width of a stretch occur, between columns that stay as
// they are.
TYPED_TEST(Csr, SolvesOfManyUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 23, sides = 66, first = 2, last = sides - 2, shift = 3;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const auto entries = triangular_entries<T>(w, n);
    const csr_arrays<T, I> a(n, entries, w.base() == 0 ? shift : 1 - shift);
    const auto x = whole_matrix<T>(n, sides);
    const auto right = with_columns(x, first, last, meaning_of(w, n, n, entries) * x);
    const auto b = laid_out(w, right);
    const I ld = I(b.ld);
    guarded<T> solved(b.cells);
    const auto run = [&](I rows, I from, I to) {
      const bool empty = rows < 1 || to < from;
      entry<signature::csr::smout_par<T, I>>(name)(
          &from, &to, &rows, nullptr, &alpha, a.values.data(), a.columns.data(),
          empty ? nullptr : a.begin.data(), a.end.data(), solved.data(), &ld, &shift);
    };
    run(0, first, last);
    run(n, last, first);
    run(n, first, last);
    const T scale = w.kind() == 'd' ? alpha : T(1);
    const auto solution = with_columns(x, first, last, sum(scale, x, T(0), x));
    expect_equal(solved, laid_out(w, solution).cells);
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "smout_par", test), is_complex<T> ? 36 : 18);
}

// A right-hand side's solution is the same, to the last bit, alone and among others, also if rows
// or columns lie a page apart.
TYPED_TEST(Csr, SolvesDontDependOnNeighbours) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 23, sides = 91, none = 0;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    auto entries = triangular_entries<T>(w, n);
    std::mt19937 random(9);
    for (auto& e : entries) e.value *= real_of<T>(1 + random() % 64 / 640.0);
    const csr_arrays<T, I> a(n, entries, w.base());
    const auto solve = [&](I from, I to, dense<T>& b) {
      const I ld = I(b.ld);
      entry<signature::csr::smout_par<T, I>>(name)(&from, &to, &n, nullptr, &alpha, a.values.data(),
                                                   a.columns.data(), a.begin.data(), a.end.data(),
                                                   b.data(), &ld, &none);
    };
    auto together = w.by_rows() ? random_matrix<T>(sides, n) : random_matrix<T>(n, sides);
    auto alone = with_gaps(together, 4096 / sizeof(T)), apart = alone;
    // 46 and 45 leave blocks of two and of one column.
    for (auto* b : {&together, &apart}) solve(1, 46, *b), solve(47, sides, *b);
    for (I j = 1; j <= sides; j++) solve(j, j, alone);
    for (const auto& b : {alone, apart})
      EXPECT_EQ(std::memcmp(together.data(), with_gaps(b, together.ld).data(),
                            together.cells.size() * sizeof(T)),
                0);
  };
  for_each_kernel<TypeParam>("csr", "smout_par", test);
}

// The arrays of pointers are independent: rows may lie in any order, and empty ones anywhere. One
// that ends before it begins is empty.
TEST(CsrRows, NeedNotLieInStorageOrder) {
  const i64 n = 200000, each = 5, last = n, first = 1;
  std::vector<double> values(std::size_t(n * each), 1), x(std::size_t(n), 1), y(std::size_t(n), 0);
  std::vector<i64> columns(values.size()), begin(std::size_t(n), 0), end(begin);
  for (i64 k = 0; k < n * each; k++) columns[std::size_t(k)] = k / each;
  for (i64 r = 0; r < n; r++) begin[std::size_t(r)] = r * each;
  std::shuffle(begin.begin() + 1, begin.end(), std::mt19937(1));
  for (std::size_t r = 0; r < begin.size(); r++) end[r] = begin[r] ? begin[r] + each : 0;
  end[1] = begin[1] - 1;
  const auto product =
      entry<signature::csr::mvout_par<double, i64>>("qvx_spblas_tq9_dcsr0ng__c__mvout_par");
  const double alpha = 1, beta = 0;
  product(&first, &last, nullptr, &last, &alpha, values.data(), columns.data(), begin.data(),
          end.data(), x.data(), y.data(), &beta);
  for (std::size_t r = 0; r < y.size(); r++) ASSERT_EQ(y[r], r < 2 ? 0 : each) << r;
}

// Private outputs are added from the first to the last, in stretches or not.
TYPED_TEST(Csr, OutputsAreAddedInOrder) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 3001, first = 2, last = n - 1, outputs = 5;
  const T large = T(real_of<T>(std::ldexp(1.0, std::numeric_limits<real_of<T>>::digits)));
  std::vector<T> work(std::size_t(4 * n));
  std::fill_n(work.begin(), n, large);
  std::fill_n(work.begin() + n, n, -large);
  std::fill_n(work.begin() + 2 * n, 2 * n, T(1));
  guarded<T> y(std::vector<T>(std::size_t(n), T(1)));
  const auto split = entry<signature::csr::split_par<T, I>>(TypeParam::prefix() + "split_par");
  const I one = 1;
  split(&first, &last, &one, &n, work.data(), y.data());
  split(&first, &first, &outputs, &n, work.data(), y.data());
  split(&last, &first, &outputs, &n, work.data(), y.data());
  split(&first, &last, &outputs, &n, work.data(), y.data());
  // 1 + 2^53 - 2^53 + 1 + 1: the first 1 is lost. One row has it all twice.
  for (I i = 1; i <= n; i++)
    ASSERT_EQ(y[i - 1], T(i < first || i > last ? 1 : i == first ? 4 : 2)) << i;
}

template <class I>
class CsrDouble : public testing::Test {
 protected:
  static std::string prefix() { return kernels_of<double, I>::prefix(); }
};
using widths = testing::Types<std::int64_t, std::int32_t>;
TYPED_TEST_SUITE(CsrDouble, widths);

TYPED_TEST(CsrDouble, PlainProductWithOneArrayOfPointers) {
  using I = TypeParam;
  const std::vector<double> values = {2, 3, 4, 5}, x = {1, 10, 100};
  const std::vector<I> columns = {1, 3, 2, 2}, pointers = {5, 7, 7, 9};
  const I first = 1, last = 3;
  std::vector<double> y(3, nan_value<double>());
  entry<signature::csr::gemvout_par<double, I>>(this->prefix() + "csr1ng__f__gemvout_par")(
      &first, &last, nullptr, nullptr, nullptr, values.data(), columns.data(), pointers.data(),
      nullptr, x.data(), y.data());
  EXPECT_EQ(y, (std::vector<double>{302, 0, 90}));
}

// What takes the diagonal's place, and which entries take part, in rows that aren't in order.
TYPED_TEST(CsrDouble, SolvesGoByTheOrderInARow) {
  using I = TypeParam;
  constexpr double infinity = std::numeric_limits<double>::infinity();
  const struct {
    const char* word;
    std::vector<I> columns;  // of the row in the middle; their values are 2, 4, 8, ...
    double result;           // its right-hand side is 16, its neighbours' solutions are 1
  } rows[] = {{"0ntlnc", {0, 1, 2}, 3.5},   {"0ntlnc", {0, 2}, 3.5},
              {"0ntlnc", {1, 0}, 8},        {"0ntlnc", {2, 0, 1}, 8},
              {"0ntlnc", {0, 1, 1}, 3.5},   {"0ntlnc", {0}, infinity},
              {"0ntlnc", {}, infinity},     {"0ntlnc", {0, 1, 0, 0}, 3.5},
              {"0ntluc", {0, 2, 0, 1}, 14}, {"0ntluc", {0, 1}, 14},
              {"0ntluc", {0, 2}, 14},       {"0ntluc", {0}, 14},
              {"0ntluc", {1, 0}, 16},       {"0ntluc", {}, 16},
              {"0ntunc", {0, 1, 2}, 2},     {"0ntunc", {2}, 8},
              {"0ntunc", {1, 0, 2}, 2},     {"0ntunc", {0}, infinity},
              {"0ntuuc", {0, 1, 2}, 8},     {"0ntuuc", {0, 2}, 12},
              {"0ntuuc", {2}, 14},          {"0ntuuc", {0}, 16},
              {"0ttlnc", {0, 1, 2}, 4},     {"0ttlnc", {0, 2}, 8},
              {"0ttlnc", {2}, infinity},    {"0ttunc", {0, 1, 2}, 4},
              {"0ttunc", {0, 2}, 4},        {"0ttunc", {}, infinity},
              {"0nd_nc", {0, 1, 2}, 4},     {"0nd_nc", {0, 2}, 4},
              {"0nd_nc", {0}, infinity}};
  for (const auto& row : rows) {
    std::vector<I> columns = {0}, pointers = {0, 1, I(1 + row.columns.size())};
    columns.insert(columns.end(), row.columns.begin(), row.columns.end());
    columns.push_back(2);
    pointers.push_back(I(columns.size()));
    std::vector<double> values(columns.size(), 1);
    for (std::size_t k = 0; k < row.columns.size(); k++) values[k + 1] = double(2 << k);
    const I n = 3, one = 1, none = 0;
    const double alpha = 1;
    const std::string name = this->prefix() + "csr" + row.word;
    SCOPED_TRACE(name + ", " + std::to_string(&row - rows));
    double y[] = {1, 16, 1};
    entry<signature::csr::svout_seq<double, I>>(name + "__svout_seq")(
        &n, &alpha, values.data(), columns.data(), pointers.data(), pointers.data() + 1, y);
    EXPECT_EQ(y[1], row.result);
    double b[] = {1, 16, 1};
    entry<signature::csr::smout_par<double, I>>(name + "__smout_par")(
        &one, &one, &n, &one, &alpha, values.data(), columns.data(), pointers.data(),
        pointers.data() + 1, b, &one, &none);
    EXPECT_EQ(b[1], row.result);
  }
}

// The diagonal entry counts once wherever it stands in its row.
TYPED_TEST(CsrDouble, SymmetricProductAddsToTheResult) {
  using I = TypeParam;
  const std::vector<double> x = {1, 2, 3};
  const struct {
    I lower, base;
    std::vector<I> columns, pointers;
    std::vector<double> values;
  } matrices[] = {{0, 0, {0, 1, 1, 2}, {0, 2, 3, 4}, {2, 3, 4, 5}},
                  {0, 0, {1, 0, 1, 2}, {0, 2, 3, 4}, {3, 2, 4, 5}},
                  {0, 0, {9, 0, 1, 1, 2}, {1, 3, 4, 5}, {9, 2, 3, 4, 5}},
                  {1, 1, {1, 1, 2, 3}, {0, 1, 3, 4}, {2, 3, 4, 5}},
                  {1, 1, {1, 2, 1, 3}, {0, 1, 3, 4}, {2, 4, 3, 5}}};
  for (const auto& a : matrices) {
    std::vector<double> y = {100, 200, 300};
    const I n = 3;
    entry<signature::csr::csrsymmvs<double, I>>(this->prefix() + "csrsymmvs")(
        &a.lower, &n, a.values.data(), a.columns.data(), a.pointers.data(), x.data(), y.data(),
        nullptr, &a.base);
    EXPECT_EQ(y, (std::vector<double>{108, 211, 315}));
  }
}

// Squares of these diagonals leave the range of their type.
template <class T>
void expect_quotient(T x, T d, T quotient) {
  using I = std::int64_t;
  const I n = 1, column = 0, begin = 0;
  entry<signature::csr::svout_seq<T, I>>(kernels_of<T, I>::prefix() + "csr0ntlnc__svout_seq")(
      &n, nullptr, &d, &column, &begin, &n, &x);
  EXPECT_NEAR(x.re, quotient.re, 1e-15);
  EXPECT_NEAR(x.im, quotient.im, 1e-15);
}

TEST(CsrPivot, DividesOverTheWholeRange) {
  expect_quotient<cfloat>({1e30f, 0}, {1e30f, 0}, {1, 0});
  expect_quotient<cfloat>({0, 1e-40f}, {1e-40f, 0}, {0, 1});
  for (double d : {1e200, 1.7e308, 1e-200, 5e-324, 2.3e-308, 1.0})
    for (cdouble direction : {cdouble{1, 0}, cdouble{0, 1}, cdouble{1, -1}}) {
      expect_quotient<cdouble>(d * direction, d * direction, {1, 0});
      expect_quotient<cdouble>({d, 0}, {0, d}, {0, -1});
    }
}

}  // namespace
