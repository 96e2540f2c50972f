// Every kernel against a dense matrix that the letters of its name describe. All data are small
// whole numbers, so that results are exact in whatever order they are summed.
#include <algorithm>

#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
T narrow(wide<T> v) {
  if constexpr (is_complex<T>)
    return {real_of<T>(v.real()), real_of<T>(v.imag())};
  else
    return T(v);
}

// An element type with an integer width.
template <class Element, class Integer>
struct kernels_of {
  using T = Element;
  using I = Integer;
  static std::string prefix() {
    return std::string("qvx_spblas_") + (sizeof(I) == 4 ? "lp64_" : "") + "tq9_" + letter<T>;
  }
};

template <class Kernels>
class Csr : public testing::Test {};
using all_kernels =
    testing::Types<kernels_of<float, std::int64_t>, kernels_of<float, std::int32_t>,
                   kernels_of<double, std::int64_t>, kernels_of<double, std::int32_t>,
                   kernels_of<cfloat, std::int64_t>, kernels_of<cfloat, std::int32_t>,
                   kernels_of<cdouble, std::int64_t>, kernels_of<cdouble, std::int32_t>>;
TYPED_TEST_SUITE(Csr, all_kernels);

// Six letters: base, operation, kind, triangle, diagonal, layout.
struct word : std::string {
  char operation() const { return (*this)[1]; }
  char kind() const { return (*this)[2]; }
  bool lower() const { return (*this)[3] == 'l'; }
  bool unit() const { return (*this)[4] == 'u'; }
  int base() const { return (*this)[0] - '0'; }
  bool mirrors() const { return is(kind(), "sha"); }
  bool transposes() const { return !mirrors() && is(operation(), "tc"); }
  bool conjugates() const { return mirrors() ? operation() != 'n' : is(operation(), "cs"); }

  static bool is(char letter, const char* one_of) { return std::strchr(one_of, letter); }

  // Whether a stored entry has a meaning.
  bool counts(int row, int column) const {
    if (kind() == 'g') return true;
    if (row == column) return (*this)[4] == 'n';
    return kind() != 'd' && (column < row) == lower();
  }
};

// Calls body(word, name) for every kernel of an operation that the library has; gives their number.
template <class Kernels, class Body>
int for_each_kernel(const std::string& operation, Body body) {
  int found = 0;
  for (const char* layout : {"0c", "1f"})
    for (char op : std::string("ntcs"))
      for (char kind : std::string("gtshad"))
        for (char triangle : std::string("lu_"))
          for (char diagonal : std::string("nu_")) {
            const word w{{layout[0], op, kind, triangle, diagonal, layout[1]}};
            const std::string name = Kernels::prefix() + "csr" + w + "__" + operation;
            if (!core::find_entry(name.c_str())) continue;
            found++;
            SCOPED_TRACE(name);
            body(w, name);
          }
  return found;
}

template <class T>
struct stored_entry {
  int row, column;
  T value;
};

// Four arrays. Positions start at 7, and between the rows lies what must not be read: a column
// outside of any vector.
template <class T, class I>
struct csr_arrays {
  std::vector<T> values;
  std::vector<I> columns, begin, end;

  csr_arrays(int rows, const std::vector<stored_entry<T>>& entries, int column_offset) {
    for (int r = 0; r < rows; r++) {
      begin.push_back(I(7 + values.size()));
      for (const auto& e : entries)
        if (e.row == r) values.push_back(e.value), columns.push_back(I(e.column + column_offset));
      end.push_back(I(7 + values.size()));
      if (r % 5 == 4 && r + 1 < rows)
        values.push_back(nan_value<T>()), columns.push_back(I(1) << 30);
    }
  }
};

// Rows of 0 to 15 entries in any order; some columns occur twice. What doesn't count is NaN.
template <class T>
std::vector<stored_entry<T>> random_entries(const word& w, int rows, int columns) {
  std::mt19937 random(3);
  std::vector<stored_entry<T>> entries;
  for (int r = 0; r < rows; r++)
    for (unsigned k = random() % 16; k > 0; k--) {
      const int c = int(random() % unsigned(columns));
      entries.push_back({r, c, w.counts(r, c) ? random_value<T>(random, true) : nan_value<T>()});
    }
  return entries;
}

// The dense matrix op(A), by rows.
template <class T>
class dense {
 public:
  dense(const word& w, int rows, int columns, const std::vector<stored_entry<T>>& entries)
      : width_(w.transposes() ? rows : columns), cells_(std::size_t(rows * columns)) {
    for (const auto& e : entries) {
      if (!w.counts(e.row, e.column)) continue;
      const wide<T> v = widen(w.conjugates() ? conj(e.value) : e.value);
      w.transposes() ? at(e.column, e.row) += v : at(e.row, e.column) += v;
      if (w.mirrors() && e.row != e.column) {
        const T mirrored = w.kind() == 'h' ? conj(e.value) : w.kind() == 'a' ? -e.value : e.value;
        at(e.column, e.row) += widen(w.conjugates() ? conj(mirrored) : mirrored);
      }
    }
    for (int i = 0; w.unit() && i < rows; i++) at(i, i) += 1;
  }

  // alpha * op(A) * x + beta * y
  std::vector<wide<T>> product(T alpha, const std::vector<T>& x, T beta,
                               const std::vector<T>& y) const {
    std::vector<wide<T>> result;
    for (std::size_t i = 0; i < y.size(); i++) {
      wide<T> sum = 0;
      for (int j = 0; j < width_; j++) sum += cells_[i * width_ + j] * widen(x[j]);
      result.push_back(widen(alpha) * sum +
                       (beta == T(0) ? wide<T>(0) : widen(beta) * widen(y[i])));
    }
    return result;
  }

 private:
  wide<T>& at(int i, int j) { return cells_[std::size_t(i * width_ + j)]; }
  int width_;
  std::vector<wide<T>> cells_;
};

template <class T, class Actual>
void expect_equal(Actual&& actual, const std::vector<wide<T>>& expected) {
  for (std::size_t i = 0; i < expected.size(); i++)
    ASSERT_EQ(widen(actual.data()[i]), expected[i]) << "element " << i;
}

template <class T>
T some_scalar() {
  if constexpr (is_complex<T>)
    return {2, -1};
  else
    return -2;
}

template <class T, class I>
using mvout_par = void(const I* first, const I* last, const void*, const I* n, const T* alpha,
                       const T* values, const I* columns, const I* begin, const I* end, const T* x,
                       T* y, const T* beta);

// Three slices, one of them empty. The last column of the table says where a kernel's output goes.
TYPED_TEST(Csr, SlicesOfAProductMakeTheWhole) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  constexpr I slices = 4, rows_each = 6, rows = slices * rows_each;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const I columns = w.kind() == 'g' ? 31 : rows, outputs = w.transposes() ? columns : rows;
    const auto entries = random_entries<T>(w, rows, columns);
    const csr_arrays<T, I> a(rows, entries, w.base());
    const auto x = random_values<T>(w.transposes() ? rows : columns, 5, true);
    const bool from_slice = w.kind() == 's' && w.operation() == 'n' && !w.lower() && !w.unit();

    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto before = beta == T(0) ? std::vector<T>(std::size_t(outputs), nan_value<T>())
                                       : random_values<T>(outputs, 6, true);
      const auto expected = dense<T>(w, rows, columns, entries).product(alpha, x, beta, before);
      guarded<T> y(before);
      const auto run = [&](I slice, I n, T* output, T slice_beta) {
        const I first = slice * rows_each + 1, last = first + rows_each - 1;
        const I origin = from_slice ? first - 1 : 0;
        entry<mvout_par<T, I>>(name)(&first, &last, nullptr, &n, &alpha, a.values.data(),
                                     a.columns.data(), a.begin.data(), a.end.data(),
                                     x.data() + origin, output, &slice_beta);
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
            entry<void(const I*, const I*, const I*, const void*, const T* const*, T*)>(
                TypeParam::prefix() + "split_syml_par")(&slices, &rows_each, &block, nullptr,
                                                        own_rows.data(), to);
          else
            entry<void(const I*, const I*, const I*, const void*, const T* const*, T*)>(
                TypeParam::prefix() + "split_symu_par")(&rows_each, &rows_each, &s, nullptr,
                                                        own_rows.data(), to);
        }
      } else if (!gathers) {
        std::vector<T> joined;
        for (I s = 1; s < slices; s++) joined.insert(joined.end(), work[s].begin(), work[s].end());
        const I cuts[] = {1, 10, 11, outputs};
        for (int part : {0, 2})
          entry<void(const I*, const I*, const I*, const I*, const T*, T*)>(TypeParam::prefix() +
                                                                            "split_par")(
              &cuts[part], &cuts[part + 1], &slices, &outputs, joined.data(), y.data());
      }
      expect_equal<T>(y, expected);

      // No rows: kernels that write whole vectors still scale them.
      const I first = 5, last = 4, n = 2;
      std::vector<T> two(3, some_scalar<T>());
      entry<mvout_par<T, I>>(name)(&first, &last, nullptr, &n, &alpha, a.values.data(),
                                   a.columns.data(), a.begin.data(), a.end.data(), x.data(),
                                   two.data(), &beta);
      const T scaled = gathers ? some_scalar<T>() : beta * some_scalar<T>();
      EXPECT_EQ(two, (std::vector<T>{scaled, scaled, some_scalar<T>()}));
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("mvout_par", test), is_complex<T> ? 64 : 24);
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
      const auto before = beta == T(0) ? std::vector<T>(std::size_t(rows), nan_value<T>())
                                       : random_values<T>(rows, 6, true);
      guarded<T> y(before);
      const auto run = [&](I m, I n, T factor) {
        entry<void(const I*, const I*, const T*, const T*, const I*, const I*, const I*, const T*,
                   T*, const T*)>(name)(&m, &n, &alpha, a.values.data(), a.columns.data(),
                                        a.begin.data(), a.end.data(), x.data(), y.data(), &factor);
      };
      run(0, 0, beta);
      // The rows and the length of y are told apart: scaling alone, then rows alone.
      run(0, rows, beta);
      run(rows, 0, T(0));
      expect_equal<T>(y, dense<T>(w, rows, rows, entries).product(alpha, x, beta, before));
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("mvout_seq", test), is_complex<T> ? 22 : 12);
}

// Rows as a solve wants them: what lies left of the diagonal, the diagonal, what lies right of it.
// The quotients of small whole numbers by these diagonals are exact.
template <class T>
std::vector<stored_entry<T>> triangular_entries(const word& w, int n) {
  std::vector<T> diagonals = {T(1), T(-1), T(2), T(-2)};
  if constexpr (is_complex<T>) diagonals = {T(1), {0, 1}, {1, 1}, {0, -2}, {1, -1}};
  std::mt19937 random(4);
  std::vector<stored_entry<T>> entries;
  for (int r = 0; r < n; r++) {
    std::vector<int> columns;
    for (int c = 0; c < n; c++)
      if (c == r ? !w.unit() || random() % 2 : random() % 3 == 0) columns.push_back(c);
    const auto right = std::lower_bound(columns.begin(), columns.end(), r);
    std::shuffle(columns.begin(), right, random);
    std::reverse(std::upper_bound(right, columns.end(), r), columns.end());
    for (int c : columns)
      entries.push_back({r, c,
                         !w.counts(r, c) ? nan_value<T>()
                         : c == r        ? diagonals[random() % diagonals.size()]
                                         : random_value<T>(random, true)});
  }
  return entries;
}

TYPED_TEST(Csr, SolvesUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 23, none = 0;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const auto entries = triangular_entries<T>(w, n);
    const csr_arrays<T, I> a(n, entries, w.base());
    const auto x = random_values<T>(n, 8, true);
    const auto product = dense<T>(w, n, n, entries).product(T(1), x, T(0), x);
    std::vector<T> right;
    for (const auto& v : product) right.push_back(narrow<T>(v));
    guarded<T> y(right);
    for (const I* rows : {&none, &n})
      entry<void(const I*, const T*, const T*, const I*, const I*, const I*, T*)>(name)(
          rows, &alpha, a.values.data(), a.columns.data(), a.begin.data(), a.end.data(), y.data());
    const T scale = w.kind() == 'd' ? alpha : T(1);
    for (I i = 0; i < n; i++) ASSERT_EQ(y[i], scale * x[std::size_t(i)]) << "row " << i;
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("svout_seq", test), is_complex<T> ? 36 : 18);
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
    const dense<T> matrix(w, n, n, entries);
    const bool by_rows = w[5] == 'c';
    const I ld = (by_rows ? sides : n) + 2;
    std::vector<T> b(std::size_t(ld * (by_rows ? n : sides)), nan_value<T>());
    const auto at = [&](I i, I j) { return by_rows ? i * ld + j : i + j * ld; };
    for (I j = first - 1; j < last; j++) {
      const auto x = random_values<T>(n, unsigned(j), true);
      const auto right = matrix.product(T(1), x, T(0), x);
      for (I i = 0; i < n; i++) b[std::size_t(at(i, j))] = narrow<T>(right[std::size_t(i)]);
    }
    const std::vector<T> before = b;
    guarded<T> solved(b);
    const auto run = [&](I rows, I from, I to) {
      entry<void(const I*, const I*, const I*, const void*, const T*, const T*, const I*, const I*,
                 const I*, T*, const I*, const I*)>(name)(
          &from, &to, &rows, nullptr, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
          a.end.data(), solved.data(), &ld, &shift);
    };
    run(0, first, last);
    run(n, last, first);
    run(n, first, last);
    const T scale = w.kind() == 'd' ? alpha : T(1);
    for (I j = first - 1; j < last; j++) {
      const auto x = random_values<T>(n, unsigned(j), true);
      for (I i = 0; i < n; i++) {
        ASSERT_EQ(solved[at(i, j)], scale * x[std::size_t(i)]) << "row " << i << " column " << j;
        b[std::size_t(at(i, j))] = solved[at(i, j)];
      }
    }
    EXPECT_EQ(std::memcmp(b.data(), solved.data(), b.size() * sizeof(T)), 0) << "other columns";
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("smout_par", test), is_complex<T> ? 36 : 18);
}

// A right-hand side's solution is the same, to the last bit, alone and among others.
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
    const I ld = w[5] == 'c' ? sides : n;
    const auto solve = [&](I from, I to, T* b) {
      entry<void(const I*, const I*, const I*, const void*, const T*, const T*, const I*, const I*,
                 const I*, T*, const I*, const I*)>(name)(
          &from, &to, &n, nullptr, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
          a.end.data(), b, &ld, &none);
    };
    auto together = random_values<T>(n * sides), alone = together;
    // 46 and 45 leave blocks of two and of one column.
    solve(1, 46, together.data());
    solve(47, sides, together.data());
    for (I j = 1; j <= sides; j++) solve(j, j, alone.data());
    EXPECT_EQ(std::memcmp(together.data(), alone.data(), alone.size() * sizeof(T)), 0);
  };
  for_each_kernel<TypeParam>("smout_par", test);
}

// Private outputs are added from the first to the last, in stretches or not.
TYPED_TEST(Csr, OutputsAreAddedInOrder) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 3001, first = 2, last = n - 1, outputs = 4;
  const T large = T(real_of<T>(std::ldexp(1.0, std::numeric_limits<real_of<T>>::digits)));
  std::vector<T> work(std::size_t(3 * n));
  std::fill_n(work.begin(), n, large);
  std::fill_n(work.begin() + n, n, -large);
  std::fill_n(work.begin() + 2 * n, n, T(1));
  guarded<T> y(std::vector<T>(std::size_t(n), T(1)));
  const auto split = entry<void(const I*, const I*, const I*, const I*, const T*, T*)>(
      TypeParam::prefix() + "split_par");
  const I one = 1;
  split(&first, &last, &one, &n, work.data(), y.data());
  split(&first, &first, &outputs, &n, work.data(), y.data());
  split(&last, &first, &outputs, &n, work.data(), y.data());
  split(&first, &last, &outputs, &n, work.data(), y.data());
  // 1 + 2^53 - 2^53 + 1: the first 1 is lost.
  for (I i = 0; i < n; i++) ASSERT_EQ(y[i], T(1)) << i;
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
  entry<void(const I*, const I*, const void*, const void*, const void*, const double*, const I*,
             const I*, const void*, const double*, double*)>(
      this->prefix() + "csr1ng__f__gemvout_par")(&first, &last, nullptr, nullptr, nullptr,
                                                 values.data(), columns.data(), pointers.data(),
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
    entry<void(const I*, const double*, const double*, const I*, const I*, const I*, double*)>(
        name + "__svout_seq")(&n, &alpha, values.data(), columns.data(), pointers.data(),
                              pointers.data() + 1, y);
    EXPECT_EQ(y[1], row.result);
    double b[] = {1, 16, 1};
    entry<void(const I*, const I*, const I*, const I*, const double*, const double*, const I*,
               const I*, const I*, double*, const I*, const I*)>(name + "__smout_par")(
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
                  {1, 1, {1, 1, 2, 3}, {0, 1, 3, 4}, {2, 3, 4, 5}},
                  {1, 1, {1, 2, 1, 3}, {0, 1, 3, 4}, {2, 4, 3, 5}}};
  for (const auto& a : matrices) {
    std::vector<double> y = {100, 200, 300};
    const I n = 3;
    entry<void(const I*, const I*, const double*, const I*, const I*, const double*, double*,
               const void*, const I*)>(this->prefix() + "csrsymmvs")(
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
  entry<void(const I*, const T*, const T*, const I*, const I*, const I*, T*)>(
      kernels_of<T, I>::prefix() + "csr0ntlnc__svout_seq")(&n, nullptr, &d, &column, &begin, &n,
                                                           &x);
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
