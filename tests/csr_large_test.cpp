// So many rows that they may go in batches. Results have the same bits as from fewer at a time, and
// as from several right-hand sides.
#include <algorithm>

#include "sparse_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

constexpr int rows = 45'000;

// The number of columns whose vector no cache holds.
template <class T>
constexpr int many_columns = (24 << 20) / sizeof(T);

// Short rows of varying length and a few long ones.
template <class T, class I>
struct large_rows {
  std::vector<T> values;
  std::vector<I> columns, pointers{0};

 protected:
  i64 length(i64 r) { return r % 500 == 9 ? 40 : i64(random()) % 9; }
  T small() { return T(real_of<T>(i64(random()) % 2000 - 1000) / 9000); }
  void put(i64 column, T value) {
    columns.push_back(I(column));
    values.push_back(value);
  }

  std::mt19937 random{2};
};

// Columns lie near the diagonal, or anywhere if there are more of them than rows.
template <class T, class I>
struct large_matrix : large_rows<T, I> {
  explicit large_matrix(i64 width) {
    for (i64 r = 0; r < rows; r++) {
      // A row that ends before it begins is empty, and the next one has some of its entries again.
      if (r % 100 == 99) this->pointers.back() -= 2;
      for (i64 k = this->length(r); k > 0; k--)
        this->put((r + 1 + i64(this->random()) % (width > rows ? width : 20)) % width,
                  this->small());
      if (r % 1000 == 3) this->put(r, T(std::numeric_limits<real_of<T>>::infinity()));
      this->pointers.push_back(I(this->values.size()));
    }
  }
};

// Entries left of the diagonal come first, those of each side in any order. The other triangle may
// be there, too. On request some rows have the diagonal twice, or behind an entry right of it.
template <class T, class I>
struct large_triangle : large_rows<T, I> {
  large_triangle(const word& w, bool with_other, bool in_any_order = false) {
    const auto put_side = [&](i64 r, bool left) {
      const bool counts = left == w.lower();
      for (i64 k = counts || with_other ? this->length(r) : 0; k > 0; k--) {
        const i64 distance = 1 + i64(this->random()) % 20,
                  column = left ? r - distance : r + distance;
        if (column >= 0 && column < rows)
          this->put(column, counts ? this->small() : nan_value<T>());
      }
    };
    for (i64 r = 0; r < rows; r++) {
      const bool stores_diagonal = !w.unit() || r % 3;
      put_side(r, true);
      // Lower solves stop at the first entry that isn't left of the diagonal, whichever it is.
      if (w.lower() && w.unit() && r % 10 == 4) this->put(r + 1, nan_value<T>());
      if (in_any_order && r % 30 == 17) this->put(r + 1, T(real_of<T>(1.1)));
      if (stores_diagonal) this->put(r, T(real_of<T>(1.1)));
      if (stores_diagonal && w.lower() && r % 50 == 8) this->put(r, T(7));
      put_side(r, false);
      // For upper ones all behind the diagonal count.
      if (stores_diagonal && r % 70 == 9)
        this->put(r - 1, w.lower() ? nan_value<T>() : this->small());
      if (in_any_order && r % 30 == 7)
        for (const i64 column : {r, r - 1})
          this->put(column, w.lower() ? nan_value<T>() : this->small());
      this->pointers.push_back(I(this->values.size()));
    }
  }
};

template <class T>
bool are_same(const std::vector<T>& a, const std::vector<T>& b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), same_bits<T>);
}

template <class Kernels>
class CsrLarge : public testing::Test {};
TYPED_TEST_SUITE(CsrLarge, all_kernels);

TYPED_TEST(CsrLarge, ProductsAreThoseOfSlices) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>(), beta = 1;
  for (const I width : {rows, many_columns<T>})
    for (const word& w : {word{"0ng__c"}, word{"0tg__c"}, word{"0nslnc"}, word{"0nsuuc"}}) {
      if (w.mirrors() && width != rows) continue;
      const large_matrix<T, I> a(width);
      const auto x = random_values<T>(w.transposes() ? rows : width, 5);
      const auto product = [&](I slice) {
        std::vector<T> y(std::size_t(w.transposes() ? width : rows), T(1));
        const I n = I(y.size());
        for (I first = 1, last = slice; first <= rows; first += slice, last += slice)
          entry<signature::csr::mvout_par<T, I>>(TypeParam::prefix() + "csr" + w + "__mvout_par")(
              &first, &last, nullptr, &n, &alpha, a.values.data(), a.columns.data(),
              a.pointers.data(), a.pointers.data() + 1, x.data(), y.data(), &beta);
        return y;
      };
      EXPECT_TRUE(are_same(product(rows), product(rows / 3))) << w << ", " << width;
    }
}

TYPED_TEST(CsrLarge, ProductsWithAFewColumnsAreThoseOfSlices) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>(), beta = alpha;
  const std::pair<I, I> shapes[] = {
      {1, rows}, {2, rows}, {4, rows}, {9, rows}, {3, many_columns<T> / 3}};
  for (const auto& [n, width] : shapes) {
    const large_matrix<T, I> a(width);
    const auto x = random_matrix<T>(width, n, 5), y = random_matrix<T>(rows, n, 6);
    const auto product = [&, n = n](const word& w, I slice) {
      const auto b = laid_out(w, x);
      auto c = laid_out(w, y);
      const I m = rows, ldb = I(b.ld), ldc = I(c.ld), end = w.by_rows() ? m : n;
      for (I first = 1, last = slice; first <= end; first += slice, last += slice)
        entry<signature::csr::mmout_par<T, I>>(TypeParam::prefix() + "csr" + w + "__mmout_par")(
            &first, &last, &m, &n, nullptr, &alpha, a.values.data(), a.columns.data(),
            a.pointers.data(), a.pointers.data() + 1, b.data(), &ldb, c.data(), &ldc, &beta);
      return op(w.by_rows() ? 'T' : 'N', c).cells;
    };
    const auto in_slices = product(word{"0ng__c"}, rows / 3);
    EXPECT_TRUE(are_same(product(word{"0ng__c"}, rows), in_slices)) << n << ", " << width;
    EXPECT_TRUE(are_same(product(word{"0ng__f"}, n), in_slices)) << n << ", " << width;
  }
}

TYPED_TEST(CsrLarge, SolutionsAreThoseOfSeveralSides) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = 1;
  const I n = rows, one = 1, two = 2, none = 0;
  for (const char* letters : {"0ntlnc", "0ntluc", "0ntunc", "0ntuuc"})
    for (const bool with_other : {false, true}) {
      const large_triangle<T, I> a(word{letters}, with_other);
      const std::string name = TypeParam::prefix() + "csr" + letters;
      auto x = random_values<T>(n, 5);
      std::vector<T> both;
      for (const T& value : x) both.insert(both.end(), 2, value);
      entry<signature::csr::svout_seq<T, I>>(name + "__svout_seq")(
          &n, &alpha, a.values.data(), a.columns.data(), a.pointers.data(), a.pointers.data() + 1,
          x.data());
      entry<signature::csr::smout_par<T, I>>(name + "__smout_par")(
          &one, &two, &n, nullptr, &alpha, a.values.data(), a.columns.data(), a.pointers.data(),
          a.pointers.data() + 1, both.data(), &two, &none);
      for (std::size_t i = 0; i < x.size(); i++)
        ASSERT_TRUE(same_bits(x[i], both[2 * i]))
            << letters << (with_other ? ", with the other triangle" : "") << ", row " << i;
    }
}

// Columns are contiguous, so that one alone can take the ways of a vector.
TYPED_TEST(CsrLarge, SidesAloneAreThoseBesideOthers) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = rows, one = 1, two = 2;
  for (const char* letters : {"1ntlnf", "1ntluf", "1ntunf", "1ntuuf"})
    for (const bool with_other : {false, true}) {
      const large_triangle<T, I> a(word{letters}, with_other, true);
      auto x = random_values<T>(n, 5), both = x;
      both.insert(both.end(), x.begin(), x.end());
      const auto solve = [&](const I& last, std::vector<T>& b) {
        entry<signature::csr::smout_par<T, I>>(TypeParam::prefix() + "csr" + letters +
                                               "__smout_par")(
            &one, &last, &n, nullptr, nullptr, a.values.data(), a.columns.data(), a.pointers.data(),
            a.pointers.data() + 1, b.data(), &n, &one);
      };
      solve(one, x), solve(two, both);
      both.resize(x.size());
      EXPECT_TRUE(are_same(x, both)) << letters << (with_other ? ", with the other triangle" : "");
    }
}

}  // namespace
