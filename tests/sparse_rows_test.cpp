// Rows of sparse products and sums: which entries there are, in which order, and their values.
#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using namespace qvx::signature::sparse;

template <class Types>
class SparseRows : public SparseTest<Types> {
 protected:
  using typename SparseTest<Types>::T, typename SparseTest<Types>::I;

  static std::vector<T> numbers(std::initializer_list<int> values) {
    std::vector<T> result;
    for (int value : values) result.push_back(T(real_of<T>(value)));
    return result;
  }
};
TYPED_TEST_SUITE(SparseRows, all_kernels);

// Columns come in the order in which they are reached, each once; zeros stay.
TYPED_TEST(SparseRows, OfAProduct) {
  USE_TYPES;
  for (const I a_base : {0, 1})
    for (const I b_base : {0, 1})
      for (const I c_base : {0, 1}) {
        const std::vector<I> a_cols = {9, I(2 + a_base), I(0 + a_base), I(2 + a_base),
                                       I(1 + a_base)};
        const std::vector<I> a_start = {-5, I(1 + a_base)}, a_end = {-5, I(5 + a_base)};
        const auto a_values = this->numbers({99, 2, 3, 1, 7});
        const std::vector<I> b_cols = {I(1 + b_base), I(3 + b_base), I(3 + b_base), 99,
                                       I(5 + b_base), I(1 + b_base)};
        const std::vector<I> b_start = {b_base, I(3 + b_base), I(4 + b_base)},
                             b_end = {I(3 + b_base), I(3 + b_base), I(6 + b_base)};
        const auto b_values = this->numbers({10, 20, -20, 99, 30, 0});
        const std::vector<I> c_start = {99, I(2 + c_base)};
        guarded<I> map(std::vector<I>(6, 0)), c_cols(std::vector<I>(5, 77));
        guarded<T> c_values(std::vector<T>(5, T(77)));
        routine_of<csrmultcsr_notr_row, T, I>("csrmultcsr_notr_row")(
            map.data(), 1, nullptr, nullptr, a_base, a_values.data(), a_cols.data(), a_start.data(),
            a_end.data(), b_base, b_values.data(), b_cols.data(), b_start.data(), b_end.data(),
            c_base, c_values.data(), c_cols.data(), c_start.data());
        const I columns[] = {77, 77, I(5 + c_base), I(1 + c_base), I(3 + c_base)};
        const auto values = this->numbers({77, 77, 90, 30, 0});
        for (int k = 0; k < 5; k++) {
          EXPECT_EQ(c_cols[k], columns[k]);
          EXPECT_EQ(c_values[k], values[std::size_t(k)]);
        }
        for (int k = 0; k < 6; k++) EXPECT_EQ(map[k], 0);
      }
}

// alpha*A + B for entries of several sizes. A value tells its place: 100 * column + position.
TYPED_TEST(SparseRows, OfASum) {
  USE_TYPES;
  const struct {
    std::vector<int> a, b;       // columns
    std::vector<int> merged;     // of the result: from sorted rows ...
    std::vector<int> collected;  // ... and with a map
  } cases[] = {{{}, {}, {}, {}},
               {{1, 4}, {}, {1, 4}, {1, 4}},
               {{}, {0, 4, 6}, {0, 4, 6}, {0, 4, 6}},
               {{1, 4, 6}, {0, 4, 9}, {0, 1, 4, 6, 9}, {1, 4, 6, 0, 9}},
               {{0, 2}, {0, 2}, {0, 2}, {0, 2}}};
  const T alpha = some_scalar<T>();
  for (const auto& row : cases)
    for (const I base : {0, 1})
      for (const I size : {0, 1, 2, 4, 9, 17})
        for (const bool with_map : {false, true}) {
          const auto value = [](int column, I t) { return T(real_of<T>(100 * column + t + 1)); };
          const auto entries = [&](const std::vector<int>& columns, I shift) {
            std::pair<std::vector<I>, std::vector<T>> result;
            for (int column : columns) {
              result.first.push_back(I(column + shift));
              for (I t = 0; t < size; t++) result.second.push_back(value(column, t));
            }
            return result;
          };
          const auto [a_cols, a_values] = entries(row.a, base);
          const auto [b_cols, b_values] = entries(row.b, 1 - base);
          const I a_ptr[] = {base, I(a_cols.size()) + base};
          const I b_ptr[] = {1 - base, I(b_cols.size()) + 1 - base};
          const auto& expected = with_map ? row.collected : row.merged;
          const i64 skipped = with_map ? 3 : 0;  // entries of C before this row
          guarded<I> c_cols(std::vector<I>(expected.size(), 77)), map(std::vector<I>(10, 0));
          guarded<T> c_values(std::vector<T>((expected.size() + skipped) * size, nan_value<T>()));
          const I start = I(skipped);
          if (with_map)
            routine_of<add_ker2, T, I>("add_ker2")(size, nullptr, base, 1 - base, map.data(), a_ptr,
                                                   a_cols.data(), a_values.data(), b_ptr,
                                                   b_cols.data(), b_values.data(), &start,
                                                   c_cols.data(), c_values.data(), pass(alpha));
          else
            routine_of<add_ker1, T, I>("add_ker1")(size, 10, base, 1 - base, a_ptr, a_cols.data(),
                                                   a_values.data(), b_ptr, b_cols.data(),
                                                   b_values.data(), nullptr, c_cols.data(),
                                                   c_values.data(), pass(alpha));
          for (std::size_t k = 0; k < expected.size(); k++) {
            const int column = expected[k];
            EXPECT_EQ(c_cols[k], column);
            const bool in_a = std::count(row.a.begin(), row.a.end(), column);
            const bool in_b = std::count(row.b.begin(), row.b.end(), column);
            for (I t = 0; t < size; t++) {
              const T v = value(column, t), sum = in_a && in_b ? alpha * v + v
                                                  : in_a       ? alpha * v
                                                               : v;
              EXPECT_EQ(c_values[(i64(k) + skipped) * size + t], sum);
            }
          }
          for (int k = 0; k < 10; k++) EXPECT_EQ(map[k], 0);
        }
}

// What repeated columns come to differs between the two.
TYPED_TEST(SparseRows, OfASumWithRepeatedColumns) {
  USE_TYPES;
  const I two[] = {4, 4}, ptr_two[] = {0, 2}, ptr_one[] = {0, 1}, start = 0;
  const auto a = this->numbers({1, 2}), b = this->numbers({10, 20});
  const T one(1);
  const struct {
    const I *a_ptr, *b_ptr;
    std::vector<T> merged, collected;
  } cases[] = {{ptr_two, ptr_one, this->numbers({11, 2}), this->numbers({1, 12})},
               {ptr_one, ptr_two, this->numbers({11, 20}), this->numbers({31})}};
  for (const auto& row : cases) {
    std::vector<I> map(5), columns(3);
    std::vector<T> values(row.merged.size());
    routine_of<add_ker1, T, I>("add_ker1")(1, 5, 0, 0, row.a_ptr, two, a.data(), row.b_ptr, two,
                                           b.data(), nullptr, columns.data(), values.data(),
                                           pass(one));
    EXPECT_EQ(values, row.merged);
    values.assign(row.collected.size(), T(0));
    routine_of<add_ker2, T, I>("add_ker2")(1, nullptr, 0, 0, map.data(), row.a_ptr, two, a.data(),
                                           row.b_ptr, two, b.data(), &start, columns.data(),
                                           values.data(), pass(one));
    EXPECT_EQ(values, row.collected);
  }
}

}  // namespace
