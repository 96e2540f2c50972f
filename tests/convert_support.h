// What the tests of the sparse conversions share: calls with arrays and scalars, random matrices.
#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include "sparse_support.h"

namespace qvx::test {

template <class T>
using entries = std::vector<stored_entry<T>>;

// What an argument is passed as: its address, or that of its first element.
template <class X>
auto pointer_to(X& x) {
  if constexpr (std::is_pointer_v<X>) {
    return const_cast<std::remove_const_t<std::remove_pointer_t<X>>*>(x);
  } else if constexpr (requires { x.data(); }) {
    auto* const first = x.data();  // null when there is none
    return pointer_to(first);
  } else {
    return const_cast<std::remove_const_t<X>*>(&x);
  }
}

// call<Kernels, its type>(what stands before the precision, what stands after it, arguments...)
template <class Kernels, template <class, class> class Signature, class... Arguments>
void call(const std::string& before, const std::string& after, Arguments&&... arguments) {
  using T = typename Kernels::T;
  entry<Signature<T, typename Kernels::I>>(Kernels::family() + before + letter<T> +
                                           after)(pointer_to(arguments)...);
}

template <class Kernels>
class Convert : public testing::Test {
 protected:
  using T = typename Kernels::T;
  using I = typename Kernels::I;
  using indices = std::vector<I>;
  using job = std::array<I, 6>;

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
      for (i64 k = i % 4 == 2 ? 0 : i64(random() % 6); k > 0; k--) {
        const int column = int(random() % unsigned(columns));
        all.push_back({int(i), column, random() % 8 ? random_value<T>(random) : T(0)});
      }
    return all;
  }

  static std::vector<T> untouched(std::size_t count) { return std::vector<T>(count, T(77)); }
  static indices untouched_indices(std::size_t count) { return indices(count, 77); }
  static std::vector<T> read(guarded<T>& x) { return {x.data(), x.data() + x.size()}; }
  static indices read(guarded<I>& x) { return {x.data(), x.data() + x.size()}; }

  static constexpr std::pair<I, I> base_pairs[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}};
};

#define USE_KIND                                          \
  using T = typename TestFixture::T;                      \
  using I = typename TestFixture::I;                      \
  using job [[maybe_unused]] = typename TestFixture::job; \
  using csr [[maybe_unused]] = typename TestFixture::csr; \
  using indices [[maybe_unused]] = typename TestFixture::indices

template <class T>
bool sorted_place(const stored_entry<T>& a, const stored_entry<T>& b) {
  return std::pair(a.row, a.column) < std::pair(b.row, b.column);
}

}  // namespace qvx::test
