// Products of sparse with dense matrices, against dense ones that the letters of a name describe.
// All data are small whole numbers, so that results are exact in whatever order they are summed.
#include <algorithm>
#include <map>

#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Kernels>
class CsrDense : public testing::Test {};
TYPED_TEST_SUITE(CsrDense, all_kernels);

// B and C of one product, with room beside them.
template <class T, class I>
struct operand {
  bool by_rows;
  I rows, columns, ld;

  operand(const word& w, I rows, I columns)
      : by_rows(w.by_rows()), rows(rows), columns(columns), ld((by_rows ? columns : rows) + 3) {}
  std::size_t at(I i, I j) const { return std::size_t(by_rows ? i * ld + j : i + j * ld); }
  std::size_t size() const { return std::size_t(ld * (by_rows ? rows : columns)); }
  std::vector<T> column(const T* cells, I j) const {
    std::vector<T> values;
    for (I i = 0; i < rows; i++) values.push_back(cells[at(i, j)]);
    return values;
  }
};

// Runs a kernel on a slice; what it must not read is null.
template <class Kernels>
void run(const word& w, const std::string& name, typename Kernels::I first,
         typename Kernels::I last, typename Kernels::I m, typename Kernels::I n,
         typename Kernels::I k, typename Kernels::T alpha,
         const csr_arrays<typename Kernels::T, typename Kernels::I>& a,
         const typename Kernels::T* b, typename Kernels::I ldb, typename Kernels::T* c,
         typename Kernels::I ldc, typename Kernels::T beta) {
  using T = typename Kernels::T;
  using I = typename Kernels::I;
  if (name.ends_with("seq")) {
    const bool none = w.unit();
    entry<signature::csr::mmout_seq<T, I>>(name)(
        &m, &n, nullptr, &alpha, none ? nullptr : a.values.data(),
        none ? nullptr : a.columns.data(), none ? nullptr : a.begin.data(),
        none ? nullptr : a.end.data(), b, &ldb, c, &ldc, &beta);
  } else {
    const bool by_rows = w.kind() == 'g' && w.by_rows() && !w.transposes();
    entry<signature::csr::mmout_par<T, I>>(name)(
        &first, &last, by_rows ? nullptr : &m, by_rows ? &n : nullptr,
        w.transposes() ? &k : nullptr, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
        a.end.data(), b, &ldb, c, &ldc, &beta);
  }
}

TYPED_TEST(CsrDense, ProductsMatchDenseOnes) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 24, n = 21;
  const T alpha = some_scalar<T>();

  const auto test = [&](const word& w, const std::string& name) {
    const I k = w.kind() == 'g' || w.kind() == 't' ? 31 : m, b_rows = w.transposes() ? m : k;
    auto entries = random_entries<T>(w, m, k);
    const auto matrix = meaning_of(w, m, k, entries);
    // A diagonal matrix's other entries do no harm, wherever they are.
    for (auto& e : entries)
      if (w.kind() == 'd' && e.row != e.column) e.column += 1000000;
    const csr_arrays<T, I> a(m, entries, w.base());
    const operand<T, I> b(w, b_rows, n), c(w, w.transposes() ? k : m, n);
    const auto b_cells = random_values<T>(I(b.size()), 5, true);
    for (const T beta : {T(0), some_scalar<T>()}) {
      std::vector<T> before = random_values<T>(I(c.size()), 6, true);
      for (I i = 0; beta == T(0) && i < c.rows; i++)
        for (I j = 0; j < n; j++) before[c.at(i, j)] = nan_value<T>();
      guarded<T> result(before);
      // Slices of columns, or of rows. Without any nothing happens.
      const I length = w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n;
      const std::pair<I, I> slices[] = {{5, 4}, {1, 1}, {2, 19}, {20, length}};
      for (const auto& [first, last] : slices)
        if (!name.ends_with("seq") || last == length)
          run<TypeParam>(w, name, first, last, m, n, k, alpha, a, b_cells.data(), b.ld,
                         result.data(), c.ld, beta);
      for (I j = 0; j < n; j++) {
        const auto expected =
            product(alpha, matrix, b.column(b_cells.data(), j), beta, c.column(before.data(), j));
        const auto column = c.column(result.data(), j);
        for (I i = 0; i < c.rows; i++) {
          ASSERT_EQ(column[std::size_t(i)], expected[std::size_t(i)])
              << "row " << i << " column " << j;
          before[c.at(i, j)] = column[std::size_t(i)];
        }
      }
      EXPECT_EQ(std::memcmp(before.data(), result.data(), before.size() * sizeof(T)), 0)
          << "beside the matrix";
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mmout_par", test), is_complex<T> ? 160 : 64);
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mmout_seq", test), is_complex<T> ? 12 : 8);
}

// Slices, layouts, index bases and refused memory don't change a bit.
TYPED_TEST(CsrDense, ElementsHaveTheSameBitsHoweverTheyAreReached) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 24, n = 39;
  const T alpha = random_values<T>(1, 3)[0], beta = random_values<T>(1, 4)[0];
  std::map<std::string, std::vector<T>> first_results;

  const auto test = [&](const word& w, const std::string& name) {
    auto entries = random_entries<T>(w, m, m);
    std::mt19937 random(9);
    for (auto& e : entries) e.value *= real_of<T>(1 + random() % 64 / 640.0);
    const csr_arrays<T, I> a(m, entries, w.base());
    const operand<T, I> x(w, m, n);
    const auto b = random_values<T>(m * n, 5), before = random_values<T>(m * n, 6);
    std::vector<T> b_cells(x.size()), cells(x.size());
    for (I i = 0; i < m; i++)
      for (I j = 0; j < n; j++) {
        b_cells[x.at(i, j)] = b[std::size_t(i * n + j)];
        cells[x.at(i, j)] = before[std::size_t(i * n + j)];
      }
    const auto result = [&](const std::vector<std::pair<I, I>>& slices) {
      std::vector<T> c = cells, values;
      for (const auto& [first, last] : slices)
        run<TypeParam>(w, name, first, last, m, n, m, alpha, a, b_cells.data(), x.ld, c.data(),
                       x.ld, beta);
      for (I i = 0; i < m; i++)
        for (I j = 0; j < n; j++) values.push_back(c[x.at(i, j)]);
      return values;
    };
    const I length = w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n;
    const auto whole = result({{1, length}});
    const auto& expected = first_results.emplace(w.substr(1, 4), whole).first->second;
    const auto same = [&](const std::vector<T>& other) {
      return std::memcmp(expected.data(), other.data(), expected.size() * sizeof(T)) == 0;
    };
    EXPECT_TRUE(same(whole));
    EXPECT_TRUE(same(result({{1, 1}, {2, 4}, {5, length}})));
    core::refuse_requests(1, 100);
    EXPECT_TRUE(same(result({{1, length}})));
    core::refuse_requests(0, 0);
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
}

// Where no entry counts only beta does, however large alpha is.
TYPED_TEST(CsrDense, RowsWithoutEntries) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 5;
  const T alpha = T(std::numeric_limits<real_of<T>>::infinity()), beta = 2;
  const auto test = [&](const word& w, const std::string& name) {
    if (w.unit()) return;
    std::vector<stored_entry<T>> others;
    for (int i = 0; i < m; i += 2)
      for (int j = 0; j < m; j++)
        if (!w.counts(i, j)) others.push_back({i, j, nan_value<T>()});
    const csr_arrays<T, I> a(m, others, w.base());
    for (const I n : {2, 5}) {
      const operand<T, I> x(w, m, n);
      std::vector<T> b(x.size(), T(1)), c(x.size(), T(3));
      run<TypeParam>(w, name, 1, w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n, m, n, m,
                     alpha, a, b.data(), x.ld, c.data(), x.ld, beta);
      for (I j = 0; j < n; j++)
        EXPECT_EQ(x.column(c.data(), j), std::vector<T>(std::size_t(m), T(6)));
    }
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
  for_each_kernel<TypeParam>("csr", "mmout_seq", test);
}

// Without rows, transposed products scale the whole result and the others leave it alone.
TYPED_TEST(CsrDense, MatricesWithoutRows) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I one = 1, none = 0, two = 2;
  const auto test = [&](const word& w, const std::string& name) {
    if (w.kind() == 'g' && w.by_rows() && !w.transposes()) return;
    const T alpha = some_scalar<T>(), beta = 0;
    std::vector<T> c = {T(5), T(5), T(5)};
    entry<signature::csr::mmout_par<T, I>>(name)(&one, &one, &none, nullptr, &two, &alpha, nullptr,
                                                 nullptr, nullptr, nullptr, nullptr, &one, c.data(),
                                                 w.by_rows() ? &one : &two, &beta);
    const T scaled = w.transposes() ? T(0) : T(5);
    EXPECT_EQ(c, (std::vector<T>{scaled, scaled, T(5)}));
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
}

}  // namespace
