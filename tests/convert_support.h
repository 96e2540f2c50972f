// What the tests of the sparse conversions share: calls by name for every element type and integer
// width, random sparse matrices.
#pragma once

#include <algorithm>
#include <array>
#include <tuple>
#include <utility>

#include "support.h"

namespace qvx::test {

template <class T>
using entries = std::vector<std::tuple<i64, i64, T>>;  // row, column, value

template <class T, class Integer>
struct kind {
  using value = T;
  using integer = Integer;
};

// Calls entries with arrays and scalars, all by address.
template <class Kind>
class Convert : public testing::Test {
 protected:
  using T = typename Kind::value;
  using I = typename Kind::integer;
  using indices = std::vector<I>;
  using job = std::array<I, 6>;

  template <class... Arguments>
  static void call(const std::string& before, const std::string& after, Arguments&&... arguments) {
    const std::string family = sizeof(I) == 4 ? "qvx_spblas_lp64_tq9_" : "qvx_spblas_tq9_";
    entry<void(decltype(address(arguments))...)>(family + before + letter<T> +
                                                 after)(address(arguments)...);
  }

  template <class X>
  static void* address(X& x) {
    if constexpr (std::is_pointer_v<X>)
      return const_cast<void*>(static_cast<const void*>(x));
    else if constexpr (requires { x.data(); })
      return const_cast<void*>(static_cast<const void*>(x.data()));
    else
      return const_cast<void*>(static_cast<const void*>(&x));
  }

  // Rows one after another in compressed arrays.
  struct csr {
    std::vector<T> values;
    indices columns, pointers;

    csr(const entries<T>& all, i64 rows, I base) : pointers(std::size_t(rows) + 1, base) {
      for (const auto& [row, column, value] : all) {
        values.push_back(value);
        columns.push_back(I(column + base));
        pointers[std::size_t(row) + 1]++;
      }
      for (std::size_t i = 1; i < pointers.size(); i++) pointers[i] += pointers[i - 1] - base;
    }
  };

  // Rows in order, columns not; empty rows, repeated places and stored zeros.
  static entries<T> random_entries(i64 rows, i64 columns, unsigned seed = 1) {
    std::mt19937 random(seed);
    entries<T> all;
    for (i64 i = 0; i < rows; i++)
      for (i64 k = i % 4 == 2 ? 0 : i64(random() % 6); k > 0; k--)
        all.emplace_back(i, random() % unsigned(columns),
                         random() % 8 ? random_value<T>(random) : T(0));
    return all;
  }

  static std::vector<T> untouched(std::size_t count) { return std::vector<T>(count, T(77)); }
  static indices untouched_indices(std::size_t count) { return indices(count, 77); }
  static std::vector<T> read(guarded<T>& x) { return {x.data(), x.data() + x.size()}; }
  static indices read(guarded<I>& x) { return {x.data(), x.data() + x.size()}; }

  static constexpr std::pair<I, I> base_pairs[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}};
};

using kinds =
    testing::Types<kind<float, i64>, kind<double, i64>, kind<cfloat, i64>, kind<cdouble, i64>,
                   kind<float, i32>, kind<double, i32>, kind<cfloat, i32>, kind<cdouble, i32>>;

#define USE_KIND                                          \
  using T = typename TestFixture::T;                      \
  using I = typename TestFixture::I;                      \
  using job [[maybe_unused]] = typename TestFixture::job; \
  using csr [[maybe_unused]] = typename TestFixture::csr; \
  using indices [[maybe_unused]] = typename TestFixture::indices

template <class T>
bool sorted_place(const std::tuple<i64, i64, T>& a, const std::tuple<i64, i64, T>& b) {
  return std::tie(std::get<0>(a), std::get<1>(a)) < std::tie(std::get<0>(b), std::get<1>(b));
}

}  // namespace qvx::test
