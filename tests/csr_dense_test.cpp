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

// Runs a kernel on a slice; what it must not read is null.
template <class Kernels>
void run(const word& w, const std::string& name, typename Kernels::I first,
         typename Kernels::I last, typename Kernels::I m, typename Kernels::I n,
         typename Kernels::I k, typename Kernels::T alpha,
         const csr_arrays<typename Kernels::T, typename Kernels::I>& a,
         const dense<typename Kernels::T>& b, typename Kernels::T* c, i64 c_ld,
         typename Kernels::T beta) {
  using T = typename Kernels::T;
  using I = typename Kernels::I;
  const I ldb = I(b.ld), ldc = I(c_ld);
  if (name.ends_with("seq")) {
    const bool none = w.unit();
    entry<signature::csr::mmout_seq<T, I>>(name)(
        &m, &n, nullptr, &alpha, none ? nullptr : a.values.data(),
        none ? nullptr : a.columns.data(), none ? nullptr : a.begin.data(),
        none ? nullptr : a.end.data(), b.data(), &ldb, c, &ldc, &beta);
  } else {
    const bool by_rows = w.kind() == 'g' && w.by_rows() && !w.transposes();
    entry<signature::csr::mmout_par<T, I>>(name)(
        &first, &last, by_rows ? nullptr : &m, by_rows ? &n : nullptr,
        w.transposes() ? &k : nullptr, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
        a.end.data(), b.data(), &ldb, c, &ldc, &beta);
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
    const auto b = whole_matrix<T>(b_rows, n, 5), ab = matrix * b, given = laid_out(w, b);
    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto old = old_matrix(beta, ab.rows, n, ab.rows), before = laid_out(w, old);
      guarded<T> result(before.cells);
      // Slices of columns, or of rows. Without any nothing happens.
      const I length = w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n;
      const std::pair<I, I> slices[] = {{5, 4}, {1, 1}, {2, 19}, {20, length}};
      for (const auto& [first, last] : slices)
        if (!name.ends_with("seq") || last == length)
          run<TypeParam>(w, name, first, last, m, n, k, alpha, a, with_gaps(given, given.ld + 1),
                         result.data(), before.ld, beta);
      expect_equal(result, laid_out(w, sum(alpha, ab, beta, old)).cells);
    }
  };
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mmout_par", test), is_complex<T> ? 160 : 64);
  EXPECT_EQ(for_each_kernel<TypeParam>("csr", "mmout_seq", test), is_complex<T> ? 12 : 8);
}

// Slices, layouts, leading dimensions, index bases and refused memory don't change a bit.
TYPED_TEST(CsrDense, ElementsHaveTheSameBitsHoweverTheyAreReached) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 300, n = 39;  // more rows than are taken at a time
  const T alpha = random_values<T>(1, 3)[0], beta = random_values<T>(1, 4)[0];
  std::map<std::string, std::vector<T>> first_results;

  const auto test = [&](const word& w, const std::string& name) {
    auto entries = random_entries<T>(w, m, m);
    std::mt19937 random(9);
    for (auto& e : entries) e.value *= real_of<T>(1 + random() % 64 / 640.0);
    const csr_arrays<T, I> a(m, entries, w.base());
    const auto b = laid_out(w, random_matrix<T>(m, n, 5));
    const auto before = laid_out(w, random_matrix<T>(m, n, 6));
    const auto result = [&](const std::vector<std::pair<I, I>>& slices, i64 ld = 0) {
      auto c = with_gaps(before, std::max(before.ld, ld));
      const auto operand = with_gaps(b, std::max(b.ld, ld));
      for (const auto& [first, last] : slices)
        run<TypeParam>(w, name, first, last, m, n, m, alpha, a, operand, c.data(), c.ld, beta);
      return op(w.by_rows() ? 'T' : 'N', c).cells;
    };
    const I length = w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n;
    const auto whole = result({{1, length}});
    const auto& expected = first_results.emplace(w.substr(1, 4), whole).first->second;
    const auto same = [&](const std::vector<T>& other) {
      return std::memcmp(expected.data(), other.data(), expected.size() * sizeof(T)) == 0;
    };
    EXPECT_TRUE(same(whole));
    EXPECT_TRUE(same(result({{1, 1}, {2, 4}, {5, length}})));
    EXPECT_TRUE(same(result({{1, 1}, {2, 4}, {5, length}}, 4096 / sizeof(T))));
    core::refuse_requests(1, 100);
    EXPECT_TRUE(same(result({{1, length}})));
    EXPECT_TRUE(same(result({{1, length}}, 4096 / sizeof(T))));
    core::refuse_requests(0, 0);
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
}

// A unit diagonal also meets rows of B that no stored entry names.
TYPED_TEST(CsrDense, OnesBesideFewEntries) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 5, n = 6;
  const std::vector<stored_entry<T>> entries = {{1, 3, T(2)}, {3, 1, T(2)}};
  const auto test = [&](const word& w, const std::string& name) {
    if (!w.unit()) return;
    const auto b = whole_matrix<T>(m, n, 5), old = whole_matrix<T>(m, n, 6);
    const auto before = laid_out(w, old);
    guarded<T> c(before.cells);
    run<TypeParam>(w, name, 1, n, m, n, m, T(2), csr_arrays<T, I>(m, entries, w.base()),
                   laid_out(w, b), c.data(), before.ld, T(1));
    expect_equal(c, laid_out(w, sum(T(2), meaning_of(w, m, m, entries) * b, T(1), old)).cells);
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
}

// Where no entry counts only beta does, however large alpha is, and one leaves all as it is.
TYPED_TEST(CsrDense, RowsWithoutEntries) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I m = 5;
  const T alpha = T(std::numeric_limits<real_of<T>>::infinity());
  const auto test = [&](const word& w, const std::string& name) {
    if (w.unit()) return;
    std::vector<stored_entry<T>> others;
    for (int i = 0; i < m; i += 2)
      for (int j = 0; j < m; j++)
        if (!w.counts(i, j)) others.push_back({i, j, nan_value<T>()});
    const csr_arrays<T, I> a(m, others, w.base());
    for (const auto& [n, beta, old, scaled] :
         {std::tuple<I, T, T, T>{2, 2, 3, 6}, {5, 2, 3, 6}, {5, 1, alpha, alpha}}) {
      const auto filled = [&](T value) {
        return laid_out(w, dense<T>{m, n, m, std::vector<T>(std::size_t(m * n), value)});
      };
      const auto before = filled(old);
      guarded<T> c(before.cells);
      run<TypeParam>(w, name, 1, w.kind() == 'g' && w.by_rows() && !w.transposes() ? m : n, m, n, m,
                     alpha, a, filled(T(1)), c.data(), before.ld, beta);
      expect_equal(c, filled(scaled).cells);
    }
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
  for_each_kernel<TypeParam>("csr", "mmout_seq", test);
}

// An alpha of one is no factor: the other part of a sum that overflows stays zero.
TYPED_TEST(CsrDense, SumsThatOverflow) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  using limits = std::numeric_limits<real_of<T>>;
  const auto test = [&](const word& w, const std::string& name) {
    if (w.kind() != 'g') return;
    const csr_arrays<T, I> a(1, {{0, 0, T(limits::max())}}, w.base());
    std::vector<T> c(1);
    run<TypeParam>(w, name, 1, 1, 1, 1, 1, T(1), a, dense<T>{1, 1, 1, {T(2)}}, c.data(), 1, T(0));
    EXPECT_EQ(c[0], T(limits::infinity()));
  };
  for_each_kernel<TypeParam>("csr", "mmout_par", test);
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
