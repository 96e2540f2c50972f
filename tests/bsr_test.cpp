// Every block kernel against the single values that its codes make of the stored ones. All data are
// small whole numbers, so that results are exact in whatever order they are summed.
#include <algorithm>
#include <array>

#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Kernels>
class Bsr : public testing::Test {};
TYPED_TEST_SUITE(Bsr, all_kernels);

constexpr int orders[] = {1, 2, 3, 4, 5, 6, 9, 17};
constexpr int block_rows = 4;

struct place {
  int row, column;  // of a block, or of a value
};

// Both triangles, in no order, with an empty row and a block that is stored twice.
const std::vector<place> any_blocks = {{0, 2}, {0, 0}, {0, 3}, {0, 1}, {2, 3}, {2, 1},
                                       {2, 2}, {2, 1}, {3, 3}, {3, 0}, {3, 2}};

// Positions start at 7; between the rows lies what must not be read.
template <class T, class I>
struct block_arrays {
  std::vector<T> values;
  std::vector<I> columns, begin, end;

  // value(place) for every value of every block. By columns or by rows, as the blocks' values are.
  template <class Value>
  block_arrays(const std::vector<place>& blocks, int order, bool by_columns, int column_offset,
               Value value) {
    for (int r = 0; r < block_rows; r++) {
      begin.push_back(I(7 + columns.size()));
      for (const place& b : blocks) {
        if (b.row != r) continue;
        columns.push_back(I(b.column + column_offset));
        for (int i = 0; i < order; i++)
          for (int j = 0; j < order; j++) {
            const int row = by_columns ? j : i, column = by_columns ? i : j;
            values.push_back(value({b.row * order + row, b.column * order + column}));
          }
      }
      end.push_back(I(7 + columns.size()));
      if (r == 0) {
        columns.push_back(I(1) << 30);
        values.resize(values.size() + std::size_t(order * order), nan_value<T>());
      }
    }
  }
};

// The arrays from a block row on. Kernels take them as a matrix of its own, whose columns a shift
// moves back: so blocks before the first row have negative numbers.
template <class T, class I>
struct rows_from {
  const T* values;
  const I *columns, *begin, *end;

  rows_from(const block_arrays<T, I>& a, I row, I order)
      : values(a.values.data() + i64(a.begin[std::size_t(row)] - 7) * order * order),
        columns(a.columns.data() + (a.begin[std::size_t(row)] - 7)),
        begin(a.begin.data() + row),
        end(a.end.data() + row) {}
};

// A small whole number, seldom zero, that goes with the place.
template <class T>
T whole_value(place at) {
  const auto part = [&](int shift) {
    return real_of<T>(int((at.row * 37u + at.column * 101u + 7) * 2654435761u >> shift & 7) - 3);
  };
  if constexpr (is_complex<T>)
    return {part(13), part(21)};
  else
    return part(13);
}

template <class T>
using single_values = std::vector<stored_entry<T>>;

// C + alpha * A * B for a matrix of single values. B and C are read through at(row, column).
template <class T, class At>
std::vector<T> add_product(const single_values<T>& a, T alpha, const std::vector<T>& b,
                           std::vector<T> c, int columns, At at) {
  for (const auto& e : a) {
    const T factor = alpha * e.value;
    for (int j = 0; j < columns; j++)
      c[std::size_t(at(e.row, j))] += factor * b[std::size_t(at(e.column, j))];
  }
  return c;
}

// What a stored value at a place becomes: single values, or none when it must not be read.
template <class T>
single_values<T> meaning(const std::string& kind, std::array<int, 3> codes, int base, place p,
                         T a) {
  const auto [code, lower, diagonal] = codes;
  const stored_entry<T> own{p.row, p.column, a}, mirrored{p.column, p.row, a};
  const auto conjugate = [](stored_entry<T> e, bool yes) {
    if (yes) e.value = conj(e.value);
    return e;
  };
  if (kind == "gen") {
    if (code == 1) return {own};
    if (code == 0) return {mirrored};
    if (code == 2 || base == 1) return {conjugate(mirrored, true)};
    return {};
  }
  const bool on_diagonal = p.row == p.column;
  if (kind == "diag") return on_diagonal && code == 1 ? single_values<T>{own} : single_values<T>{};
  const bool inside = (kind == "skew" ? code : lower) == 1 ? p.row > p.column : p.row < p.column;
  if (!inside && !on_diagonal) return {};
  if (kind == "skew")
    return on_diagonal ? single_values<T>{}
                       : single_values<T>{own, {mirrored.row, mirrored.column, -a}};
  if (kind == "tr") {
    if (on_diagonal && diagonal != 1) return {{p.row, p.row, T(1)}};
    return {code == 1 ? own : mirrored};
  }
  if (code < 0 || code > 2) return {};
  if (on_diagonal)
    return diagonal ? single_values<T>{conjugate(own, code == 2)} : single_values<T>{};
  const bool hermitian = kind == "her";
  return {conjugate(own, code == 2 || (hermitian && code == 1)),
          conjugate(mirrored, code == 2 || (hermitian && code == 0))};
}

TYPED_TEST(Bsr, ProductsMatchSingleValues) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I mb = block_rows, shift = 2, senseless = -77;

  // In two calls, whose blocks name each other's rows.
  const auto test = [&](const std::string& kind, std::array<int, 3> codes, int base, I lb, I n) {
    const I cut = n % 2 + 1;
    const std::string name =
        TypeParam::family() + (base == 0 ? "cspblas_" : "") + letter<T> + "bsrmm" + kind;
    SCOPED_TRACE(name + " codes " + std::to_string(codes[0]) + std::to_string(codes[1]) +
                 std::to_string(codes[2]) + " lb " + std::to_string(lb) + " n " +
                 std::to_string(n));
    single_values<T> counted;
    const bool all_ones = kind == "diag" && codes[0] != 1;
    for (int i = 0; all_ones && i < mb * lb; i++) counted.push_back({i, i, T(1)});
    const block_arrays<T, I> a(
        any_blocks, lb, base == 1, base == 1 ? 1 - shift : shift, [&](place p) {
          const T v = whole_value<T>(p);
          const auto means = meaning(kind, codes, base, p, v);
          counted.insert(counted.end(), means.begin(), means.end());
          const bool replaced =
              means.size() == 1 && kind == "tr" && p.row == p.column && codes[2] != 1;
          return means.empty() || replaced ? nan_value<T>() : v;
        });
    const bool one_column = base == 1 && (kind == "diag" || kind == "skew" || kind == "tr");
    const I columns = one_column ? 1 : n, rows = mb * lb;
    const I ld = (columns == 1 ? rows : base == 0 ? columns : rows) + 3;
    const auto at = [&](int i, int j) {
      return base == 0 && columns > 1 ? i * ld + j : i + j * ld;
    };
    const auto cells = std::size_t(base == 0 && columns > 1 ? ld * rows : ld * columns);
    const auto b = random_values<T>(I(cells), 5, true),
               before = random_values<T>(I(cells), 6, true);
    guarded<T> c(before);
    // B gets a leading dimension of its own.
    const I ldb = ld + 1;
    const auto apart = with_gaps(dense<T>{ld - 3, I(cells) / ld, ld, b}, ldb);
    const I* const given_ld = one_column ? nullptr : columns == 1 ? &senseless : &ld;
    const I* const given_ldb = given_ld == &ld ? &ldb : given_ld;
    const I* const given_n = one_column ? nullptr : &n;
    const I given[] = {I(codes[0]), I(codes[1]), I(codes[2])};
    for (const auto& [first, last] : {std::pair<I, I>{0, cut}, {cut, mb}}) {
      const I count = last - first, moved = base == 1 ? shift - first : shift + first;
      const rows_from<T, I> part(a, first, lb);
      const auto place = at(first * lb, 0);
      const T* const from = apart.data() + place / ld * ldb + place % ld;
      if (kind == "tr" || kind == "sym" || kind == "her")
        entry<signature::bsr::triangle_mm<T, I>>(name)(
            &given[0], &given[1], &given[2], &count, given_n, &lb, &alpha, part.values,
            part.columns, part.begin, part.end, from, given_ldb, c.data() + place, given_ld,
            &moved);
      else
        entry<signature::bsr::mm<T, I>>(name)(&given[0], &count, given_n, &lb, &alpha, part.values,
                                              part.columns, part.begin, part.end, from, given_ldb,
                                              c.data() + place, given_ld, &moved);
    }
    expect_equal(c, add_product(counted, alpha, b, before, columns, at));
  };

  for (const int base : {0, 1})
    for (const int lb : orders)
      for (const int n : {1, 2, 5, 17}) {
        for (const int code : {1, 0, 2, 3}) {
          test("gen", {code, 0, 0}, base, lb, n);
          if (code > 1) continue;
          test("diag", {code, 0, 0}, base, lb, n);
          test("skew", {code, 0, 0}, base, lb, n);
        }
        for (const int operation : {0, 1, 2, 3})
          for (const int lower : {1, 2})
            for (const int diagonal : {0, 1}) {
              test("tr", {operation, lower, diagonal}, base, lb, n);
              test("sym", {operation, lower, diagonal}, base, lb, n);
              if (is_complex<T>) test("her", {operation, lower, diagonal}, base, lb, n);
            }
      }
  for (const int n : {1, 2}) test("gen", {0, 0, 0}, 0, 35, n);  // more rows than go at a time
}

// Two slices with outputs of their own.
TYPED_TEST(Bsr, SlicesMatchSingleValues) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  for (const int base : {0, 1})
    for (const std::string kind : {"ng__", "nsln", "nsun"})
      for (const I lb : orders) {
        const std::string name = TypeParam::prefix() + "bsr" + std::to_string(base) + kind +
                                 (base == 0 ? "c__" : "f__") +
                                 (kind == "ng__" ? "gemvout_par" : "mvout_par");
        SCOPED_TRACE(name + " lb " + std::to_string(lb));
        const bool general = kind == "ng__";
        single_values<T> counted;
        block_arrays<T, I> a(any_blocks, lb, base == 1, base, [&](place p) {
          const T v = whole_value<T>(p);
          const auto means = meaning(general ? "gen" : "sym", {1, kind == "nsln", 1}, base, p, v);
          counted.insert(counted.end(), means.begin(), means.end());
          return means.empty() ? nan_value<T>() : v;
        });
        // The general kernels read either the ends, or where the next row begins.
        const bool one_array = general && lb >= 2 && lb <= 6;
        if (one_array) {
          a.begin = {7, 11, 11, 15, 18};
          a.columns.erase(a.columns.begin() + 4);
          a.values.erase(a.values.begin() + 4 * lb * lb, a.values.begin() + 5 * lb * lb);
        }
        const I rows = block_rows * lb;
        const auto x = random_values<T>(rows, 5, true);
        std::vector<T> sum(std::size_t(rows), T(0));
        for (const auto& [first, last] : {std::pair<I, I>{1, 2}, {3, 4}, {3, 2}}) {
          const I skipped = kind == "nsun" ? (first - 1) * lb : 0;
          guarded<T> y(std::vector<T>(std::size_t(rows - skipped), general ? T(9) : T(0)));
          entry<signature::bsr::mvout_par<T, I>>(name)(
              &first, &last, nullptr, &lb, general ? nullptr : &alpha, a.values.data(),
              a.columns.data(), a.begin.data(), one_array ? nullptr : a.end.data(),
              x.data() + skipped, y.data());
          for (I i = skipped; i < rows; i++)
            if (!general || (i >= (first - 1) * lb && i < last * lb))
              sum[std::size_t(i)] += y[i - skipped];
            else
              ASSERT_EQ(y[i], T(9));
        }
        EXPECT_EQ(sum,
                  add_product(counted, general ? T(1) : alpha, x, std::vector<T>(x.size(), T(0)), 1,
                              [](int i, int) { return i; }));
      }
}

// In each row (of BSC: column) the blocks before the diagonal come first. One has none on it, which
// counts as the identity.
TYPED_TEST(Bsr, SolvesUndoProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const std::vector<place> blocks = {{0, 0}, {0, 2}, {0, 1}, {1, 0}, {1, 1}, {1, 3},
                                     {2, 1}, {2, 0}, {2, 3}, {3, 2}, {3, 0}, {3, 3}};
  const I mb = block_rows, shift = 2, senseless = -77;
  std::vector<T> diagonals = {T(1), T(-1), T(2), T(-2)};
  if constexpr (is_complex<T>) diagonals = {T(1), {0, 1}, {1, 1}, {0, -2}, {1, -1}};

  const auto test = [&](bool by_columns, int base, bool scaling, I lower, I stored, I lb, I n) {
    const std::string name = TypeParam::prefix() + (by_columns ? "bsc_" : "bsr_") +
                             (base == 0 ? "cspblas_" : "") + (scaling ? "invdiag" : "gauss");
    SCOPED_TRACE(name + " lower " + std::to_string(lower) + " stored " + std::to_string(stored) +
                 " lb " + std::to_string(lb) + " n " + std::to_string(n));
    const I rows = mb * lb;
    single_values<T> counted;
    for (int i = 0; i < rows; i++)
      if (i / lb == 2 || !stored) counted.push_back({i, i, T(1)});
    const block_arrays<T, I> a(blocks, lb, base == 1, base == 1 ? 1 - shift : shift, [&](place p) {
      if (by_columns) std::swap(p.row, p.column);
      const bool on_diagonal = p.row == p.column;
      if (on_diagonal ? !stored : scaling || (p.row > p.column) != bool(lower))
        return nan_value<T>();
      const T v =
          on_diagonal ? diagonals[std::size_t(p.row) % diagonals.size()] : whole_value<T>(p);
      counted.push_back({p.row, p.column, v});
      return v;
    });
    const bool one_column = base == 1 && scaling;
    const I columns = one_column ? 1 : n;
    const bool by_rows = base == 0 && columns > 1;
    const I ld = (by_rows ? columns : rows) + 3;
    const auto at = [&](int i, int j) { return by_rows ? i * ld + j : i + j * ld; };
    const auto x = random_values<T>(by_rows ? ld * rows : ld * columns, 5, true);
    std::vector<T> none = x;
    for (I i = 0; i < rows; i++)
      for (I j = 0; j < columns; j++) none[std::size_t(at(i, j))] = T(0);
    guarded<T> solved(add_product(counted, T(1), x, none, columns, at));
    const I* const given_ld = columns == 1 ? &senseless : &ld;
    // In two calls, of which the second needs the first one's results.
    const I cut = n % 2 + 1;
    std::pair<I, I> calls[] = {{0, cut}, {cut, mb}};
    if (!lower) std::swap(calls[0], calls[1]);
    for (const auto& [first, last] : calls) {
      const I count = last - first, moved = base == 1 ? shift - first : shift + first;
      const rows_from<T, I> part(a, first, lb);
      T* const to = solved.data() + at(first * lb, 0);
      if (scaling)
        entry<signature::bsr::invdiag<T, I>>(name)(&count, &n, &lb, part.values, part.columns,
                                                   part.begin, part.end, to, given_ld, &moved);
      else
        entry<signature::bsr::gauss<T, I>>(name)(&lower, &stored, &count, &n, &lb, part.values,
                                                 part.columns, part.begin, part.end, to, given_ld,
                                                 &moved);
    }
    expect_equal(solved, x);
  };

  for (const int base : {0, 1})
    for (const I lb : orders)
      for (const I n : {1, 2, 5, 17}) {
        test(false, base, true, 0, 1, lb, n);
        for (const bool by_columns : {false, true})
          for (const I lower : {0, 3})
            for (const I stored : {0, 2}) test(by_columns, base, false, lower, stored, lb, n);
      }
  for (const I n : {1, 2}) test(true, 0, false, 0, 2, 35, n);  // as for products
}

// Rows without blocks belong to others, here to the neighbouring columns: only the elements of the
// first and the last block row lie apart.
TYPED_TEST(Bsr, OnlyNamedRowsAreWritten) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I mb = 4, n = 9, shift = 0, one = 1;
  const std::vector<I> columns = {1, 4}, begin = {0, 1, 1, 1}, end = {1, 1, 1, 2};
  const std::string products = TypeParam::family() + letter<T> + "bsrmm";
  for (const I lb : orders) {
    const I ld = 2 * lb, rows = mb * lb;
    std::vector<T> values;  // twos on the diagonal
    for (I k = 0; k < 2 * lb * lb; k++) values.push_back(T(k % (lb * lb) % (lb + 1) ? 0 : 2));
    const std::vector<T> ones(std::size_t(rows * n), T(1)), before(std::size_t(n * ld + ld), T(8));
    std::vector<T> sums = before, solved = before;
    for (I j = 0; j < n; j++)
      for (I i = 0; i < lb; i++)
        for (const I row : {i, 3 * lb + i})
          sums[std::size_t(row + j * ld)] = T(10), solved[std::size_t(row + j * ld)] = T(4);
    for (const int refused : {0, 1})  // with memory for the marks of rows, and without
      for (const I code : {0, 1}) {
        SCOPED_TRACE("lb " + std::to_string(lb) + " code " + std::to_string(code));
        const T alpha = 1;
        auto c = before;
        core::refuse_requests(refused, 1);
        entry<signature::bsr::mm<T, I>>(products + "gen")(
            &code, &mb, &n, &lb, &alpha, values.data(), columns.data(), begin.data(), end.data(),
            ones.data(), &rows, c.data(), &ld, &shift);
        EXPECT_EQ(c, sums);
        c = before;
        core::refuse_requests(refused, 1);
        entry<signature::bsr::triangle_mm<T, I>>(products + "sym")(
            &one, &code, &one, &mb, &n, &lb, &alpha, values.data(), columns.data(), begin.data(),
            end.data(), ones.data(), &rows, c.data(), &ld, &shift);
        EXPECT_EQ(c, sums);
        for (const char* solve : {"bsr_gauss", "bsc_gauss"}) {
          c = before;
          core::refuse_requests(refused, 1);
          entry<signature::bsr::gauss<T, I>>(TypeParam::prefix() + solve)(
              &code, &one, &mb, &n, &lb, values.data(), columns.data(), begin.data(), end.data(),
              c.data(), &ld, &shift);
          EXPECT_EQ(c, solved);
        }
      }
  }
  core::refuse_requests(0, 0);
}

// An unknown operation ends the call before it looks at the matrix.
TYPED_TEST(Bsr, UnknownOperations) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I unknown = 3, one = 1, n = 5, shift = 0;
  const T alpha = 1;
  for (const std::string base : {"cspblas_", ""})
    for (const std::string kind : {"sym", "her"})
      if (is_complex<T> || kind == "sym")
        entry<signature::bsr::triangle_mm<T, I>>(TypeParam::family() + base + letter<T> + "bsrmm" +
                                                 kind)(&unknown, &one, &one, &n, &n, &n, &alpha,
                                                       nullptr, nullptr, nullptr, nullptr, nullptr,
                                                       &n, nullptr, &n, &shift);
}

// Where no block counts nothing is added, not even the product of zero and infinity.
TYPED_TEST(Bsr, RowsWithoutBlocksStayAsTheyAre) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I mb = 3, one = 1, none = 0, shift = 0;
  const T infinite = T(std::numeric_limits<real_of<T>>::infinity());
  for (const int base : {0, 1})
    for (const I lb : orders)
      for (const I n : {1, 2, 5}) {
        // Above the diagonal, and on it where that doesn't count.
        const std::vector<T> values(std::size_t(2 * lb * lb), nan_value<T>());
        const std::vector<I> columns = {I(1 + base), I(1 + base)},
                             pointers = {0, 1, I(1 + (lb == 1)), I(1 + (lb == 1))};
        const I rows = mb * lb, ld = base == 0 ? n : rows;
        const auto b = random_values<T>(rows * n, 5), before = random_values<T>(rows * n, 6);
        auto c = before;
        entry<signature::bsr::triangle_mm<T, I>>(
            TypeParam::family() + (base == 0 ? "cspblas_" : "") + letter<T> + "bsrmmsym")(
            &one, &one, &none, &mb, &n, &lb, &infinite, values.data(), columns.data(),
            pointers.data(), pointers.data() + 1, b.data(), &ld, c.data(), &ld, &shift);
        EXPECT_EQ(c, before) << "base " << base << " lb " << lb << " n " << n;
      }
}

// B and C may end with the last row that a block names. Without any there need be none.
TYPED_TEST(Bsr, OperandsEndWithTheLastNamedRow) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I mb = block_rows, one = 1, shift = 0;
  const T alpha = 1;
  for (const int base : {0, 1})
    for (const I lb : orders)
      for (const I n : {1, 2, 5})
        for (const I named : {0, 2}) {
          SCOPED_TRACE("lb " + std::to_string(lb) + " n " + std::to_string(n));
          // Below the diagonal only the first one, if any.
          const std::vector<I> columns = {I(base), I(3 + base)},
                               pointers = {0, 0, named / 2, named / 2 + 1, named / 2 + 1};
          const I* const used = named ? columns.data() : columns.data() + 1;
          const std::vector<T> values(std::size_t(2 * lb * lb), T(1)),
              b(std::size_t(named * lb * n), T(1));
          const I ld = base == 0 ? n : std::max(named * lb, I(1));
          const auto run = [&](const std::string& kind, std::array<I, 3> codes) {
            std::vector<T> c(b.size());
            entry<signature::bsr::triangle_mm<T, I>>(
                TypeParam::family() + (base == 0 ? "cspblas_" : "") + letter<T> + "bsrmm" + kind)(
                &codes[0], &codes[1], &codes[2], &mb, &n, &lb, &alpha, values.data(), used,
                pointers.data(), pointers.data() + 1, b.data(), &ld, c.data(), &ld, &shift);
            return c;
          };
          std::vector<T> expected(b.size(), T(real_of<T>(lb)));
          EXPECT_EQ(run("sym", {one, one, one}), expected);
          // The transpose has the block above the diagonal.
          std::fill(expected.begin() + i64(b.size() / 2), expected.end(), T(0));
          if (base == 0 || n == 1) {
            EXPECT_EQ(run("tr", {0, one, one}), expected);
          }
          std::vector<T> y(std::size_t(named * lb));
          entry<signature::bsr::mvout_par<T, I>>(TypeParam::prefix() + "bsr" +
                                                 (base == 0 ? "0nslnc" : "1nslnf") + "__mvout_par")(
              &one, &mb, nullptr, &lb, &alpha, values.data(), used, pointers.data(),
              pointers.data() + 1, b.data(), y.data());
          EXPECT_EQ(y, std::vector<T>(y.size(), T(real_of<T>(lb))));
        }
}

// A column's result is the same, to the last bit, alone and among others, and without memory for
// copies.
TYPED_TEST(Bsr, ColumnsDontDependOnNeighbours) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I mb = block_rows, one = 1, shift = 0, n = 23;
  const T alpha = random_values<T>(1, 3)[0];
  const std::string prefix = TypeParam::family();
  for (const int base : {0, 1})
    for (const I lb : orders) {
      std::mt19937 random(1);
      const block_arrays<T, I> a(any_blocks, lb, base == 1, base,
                                 [&](place) { return random_value<T>(random); });
      const I rows = mb * lb, ld = base == 0 ? n : rows;
      const auto b = random_values<T>(rows * n, 5), c = random_values<T>(rows * n, 6);
      const auto at = [&](I i, I j) { return std::size_t(base == 0 ? i * ld + j : i + j * ld); };
      const std::string product = prefix + (base == 0 ? "cspblas_" : "") + letter<T> + "bsrmmsym",
                        solve =
                            TypeParam::prefix() + (base == 0 ? "bsr_cspblas_gauss" : "bsr_gauss");
      const auto run = [&](const I& columns, const std::vector<T>& from, std::vector<T>& to) {
        entry<signature::bsr::triangle_mm<T, I>>(product)(
            &one, &one, &one, &mb, &columns, &lb, &alpha, a.values.data(), a.columns.data(),
            a.begin.data(), a.end.data(), from.data(), &ld, to.data(), &ld, &shift);
        entry<signature::bsr::gauss<T, I>>(solve)(&one, &one, &mb, &columns, &lb, a.values.data(),
                                                  a.columns.data(), a.begin.data(), a.end.data(),
                                                  to.data(), &ld, &shift);
      };
      std::vector<T> together = c, without_memory = c;
      run(n, b, together);
      core::refuse_requests(1, 100);
      run(n, b, without_memory);
      core::refuse_requests(0, 0);
      EXPECT_EQ(std::memcmp(together.data(), without_memory.data(), c.size() * sizeof(T)), 0);
      for (I j = 0; j < n; j++) {
        std::vector<T> from, to;
        for (I i = 0; i < rows; i++) from.push_back(b[at(i, j)]), to.push_back(c[at(i, j)]);
        run(1, from, to);
        for (I i = 0; i < rows; i++)
          ASSERT_TRUE(same_bits(to[std::size_t(i)], together[at(i, j)]))
              << "lb " << lb << " row " << i << " column " << j;
      }
    }
}

}  // namespace
