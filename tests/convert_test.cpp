#include "convert_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

TYPED_TEST_SUITE(Convert, all_kernels);

TYPED_TEST(Convert, FillsAndChecksValues) {
  USE_KIND;
  T x = nan_value<T>();
  call<TypeParam, signature::conversion::ones>("", "ones", x);
  EXPECT_TRUE(same_bits(x, T(1)));
  call<TypeParam, signature::conversion::ones>("", "neones", x);
  EXPECT_TRUE(same_bits(x, -T(1)));

  std::vector<std::pair<T, I>> cases = {{T(0), 0}, {-T(0), 0}, {nan_value<T>(), 1}, {T(3), 1}};
  if constexpr (is_complex<T>) {
    cases.push_back({{0, 1}, 1});
    cases.push_back({{0, nan_value<real_of<T>>()}, 1});
  }
  for (const auto& [value, expected] : cases) {
    guarded<I> flag({77});
    call<TypeParam, signature::conversion::zerocheck>("", "zerocheck", value, flag);
    EXPECT_EQ(flag[0], expected);
  }

  for (const I count : {-1, 0, 5}) {
    guarded<T> values(this->untouched(7));
    call<TypeParam, signature::conversion::zeros>("", "zeros", values, count);
    for (i64 k = 0; k < 7; k++) EXPECT_TRUE(same_bits(values[k], k < count ? T(0) : T(77)));
  }
}

TYPED_TEST(Convert, UpdatesDenseMatrices) {
  USE_KIND;
  const I m = 7, n = 3, ldy = 9, ldx = 8;
  std::vector<T> factors = {T(0), -T(0), T(1), random_values<T>(1)[0]};
  if constexpr (is_complex<T>) factors.push_back({0, 1});
  const auto x = random_values<T>(ldx * n);
  for (const T& beta : factors) {
    const bool zero = beta == T(0);
    const auto before =
        zero ? std::vector<T>(std::size_t(ldy * n), nan_value<T>()) : random_values<T>(ldy * n, 2);
    guarded<T> y(before);
    call<TypeParam, signature::conversion::matcopy>("", "matcopy", m, n, y, ldy, x, ldx, beta);
    for (I j = 0; j < n; j++)
      for (I i = 0; i < ldy; i++) {
        const T old = before[std::size_t(i + j * ldy)], added = x[std::size_t(i % m + j * ldx)];
        const T expected = i >= m ? old : zero ? added : beta * old + added;
        EXPECT_TRUE(same_bits(y[i + j * ldy], expected)) << i << ' ' << j;
      }
  }
}

TYPED_TEST(Convert, SortsRowsAndKeepsEqualColumnsInOrder) {
  USE_KIND;
  std::mt19937 random(3);
  entries<T> all;
  for (const auto& [row, count] : {std::pair{0, 4}, {2, 1}, {3, 50}, {4, 6000}, {5, 30}})
    for (int k = 0; k < count; k++)
      all.emplace_back(row, int(random() % (row < 5 ? 3000 : 9)) - 99, T(real_of<T>(all.size())));
  auto expected = all;
  std::stable_sort(expected.begin(), expected.end(), sorted_place<T>);

  for (const I base : {0, 1}) {
    csr a(all, 6, base), sorted(expected, 6, base);
    // Columns differ in all of their bytes, whose lower ones alone would give another order.
    for (auto* columns : {&a.columns, &sorted.columns})
      for (I& column : *columns) column = (column << (8 * sizeof(I) - 13)) - column;
    const auto before = a.columns;
    call<TypeParam, signature::conversion::sortrow>("", "sortrow", I(1), I(0), a.pointers,
                                                    a.columns, a.values);
    EXPECT_EQ(a.columns, before);
    call<TypeParam, signature::conversion::sortrow>("", "sortrow", I(1), I(base == 1 ? 3 : 6),
                                                    a.pointers, a.columns, a.values);
    if (base == 1)
      call<TypeParam, signature::conversion::sortrow>("", "sortrow", I(4), I(6), a.pointers,
                                                      a.columns, a.values);
    EXPECT_EQ(a.columns, sorted.columns);
    EXPECT_EQ(a.values, sorted.values);
  }
}

TYPED_TEST(Convert, CoordinatesBothWays) {
  USE_KIND;
  const I n = 23;
  const auto all = this->random_entries(n, 40);
  const I count = I(all.size());
  for (const auto& [base, other] : this->base_pairs) {
    csr a(all, n, base), in_other_base(all, n, other);
    indices rows;
    for (const auto& e : all) rows.push_back(I(e.row + other));

    for (I fill = 0; fill < 5; fill++)
      for (const I capacity : {count, I(count - 1)}) {
        guarded<T> values(this->untouched(all.size()));
        guarded<I> to_rows(this->untouched_indices(all.size())),
            to_columns(this->untouched_indices(all.size())), found({77}), info({77});
        call<TypeParam, signature::conversion::csrcoo>(
            "qvx_", "csrcoo", job{0, base, other, 77, capacity, fill}, n, a.values, a.columns,
            a.pointers, found, values, to_rows, to_columns, info);
        const I expected = capacity < count ? 1 : fill < 1 || fill > 3 ? 2 : 0;
        const auto kept = this->untouched_indices(all.size());
        EXPECT_EQ(info[0], expected);
        EXPECT_EQ(found[0], expected ? 77 : count);
        EXPECT_EQ(this->read(to_rows), expected ? kept : rows);
        EXPECT_EQ(this->read(to_columns), expected || fill < 2 ? kept : in_other_base.columns);
        EXPECT_EQ(this->read(values),
                  expected || fill < 3 ? this->untouched(all.size()) : a.values);
      }

    auto shuffled = all;
    std::shuffle(shuffled.begin(), shuffled.end(), std::mt19937(5));
    indices from_rows, from_columns;
    std::vector<T> from_values;
    for (const auto& [row, column, value] : shuffled) {
      from_rows.push_back(I(row + other));
      from_columns.push_back(I(column + other));
      from_values.push_back(value);
    }
    auto by_row = shuffled;
    std::stable_sort(by_row.begin(), by_row.end(), [](auto& x, auto& y) { return x.row < y.row; });
    auto by_place = shuffled;
    std::stable_sort(by_place.begin(), by_place.end(), sorted_place<T>);

    for (const I direction : {1, 2, 3})
      for (I fill = 0; fill < 4; fill++)
        for (const I capacity : {count, I(count - 1)}) {
          guarded<T> values(this->untouched(all.size()));
          indices kept(std::size_t(n) + 1, base + count);  // all in the first row
          kept[0] = base;
          guarded<I> columns(this->untouched_indices(all.size())),
              pointers(fill == 2 ? kept : this->untouched_indices(kept.size())), info({77});
          call<TypeParam, signature::conversion::csrcoo>(
              "qvx_", "csrcoo", job{direction, base, other, 77, capacity, fill}, n, values, columns,
              pointers, count, from_values, from_rows, from_columns, info);
          const bool full = fill == 0 && capacity < count;
          EXPECT_EQ(info[0], full);
          if (full) continue;
          const csr expected(fill == 2 ? shuffled : direction == 2 ? by_place : by_row, n, base);
          EXPECT_EQ(this->read(pointers), fill == 2 ? kept : expected.pointers);
          EXPECT_EQ(this->read(columns),
                    fill == 1 ? this->untouched_indices(all.size()) : expected.columns);
          EXPECT_EQ(this->read(values), fill == 1 ? this->untouched(all.size()) : expected.values);
        }
  }
}

// A unit matrix, whose structure is wanted in every format. What a job doesn't need is null.
TYPED_TEST(Convert, StructureNeedsNoValues) {
  USE_KIND;
  using namespace signature::conversion;
  const I n = 2, one = 1, count = 2;
  const indices pointers = {0, 1, 2}, places = {0, 1};
  const std::vector<T> unit = {T(1), T(0), T(0), T(1)};
  T* const no_values = nullptr;
  I* const none = nullptr;
  I info, number;
  indices to(3), to_places(2);
  const auto check = [&](bool also_places = true) {
    EXPECT_EQ(std::exchange(to, indices(3)), pointers);
    EXPECT_EQ(std::exchange(to_places, indices(2)), also_places ? places : indices(2));
  };
  call<TypeParam, csrcoo>("qvx_", "csrcoo", job{0, 0, 0, 0, count, 1}, n, no_values, none, pointers,
                          number, no_values, to_places, none, info);
  call<TypeParam, csrcoo>("qvx_", "csrcoo", job{1, 0, 0, 0, 0, 1}, n, no_values, none, to, count,
                          no_values, places, none, info);
  check();
  call<TypeParam, csrcsc>("qvx_", "csrcsc", job{0, 0, 0, 0, 0, 0}, n, no_values, places, pointers,
                          no_values, to_places, to, info);
  check();
  call<TypeParam, csrbsr>("qvx_", "csrbsr", job{0, 0, 0, 0, 0, 0}, n, one, one, no_values, places,
                          pointers, no_values, to_places, to, info);
  check();
  call<TypeParam, csrbsr>("qvx_", "csrbsr", job{0, 0, 0, 0, 0, -1}, n, one, one, no_values, places,
                          pointers, no_values, none, number, info);
  EXPECT_EQ(number, count);
  call<TypeParam, csrbsr>("qvx_", "csrbsr", job{1, 0, 0, 0, 0, 0}, n, one, one, no_values,
                          to_places, to, no_values, places, pointers, info);
  check();
  call<TypeParam, csrsky>("qvx_", "csrsky", job{0, 0, 0, 0, 0, 1}, n, no_values, places, pointers,
                          no_values, to, none);
  check(false);
  call<TypeParam, dnscsr>("qvx_", "dnscsr", job{0, 0, 0, 2, 0, 0}, n, n, unit, n, no_values, none,
                          to, info);
  check(false);
}

// Such a row is empty, wherever the pointers of the others lead.
TYPED_TEST(Convert, RowsMayEndBeforeTheyBegin) {
  USE_KIND;
  const memory_balance balance;
  const I n = 4, two = 2, four = 4;
  const std::vector<T> values = {T(5)};
  const indices columns = {3}, pointers = {0, 1, 0, 0, 0};
  I info = 77;
  std::vector<T> turned = {T(0)}, block(4, T(7));
  indices rows = {9}, turned_pointers(5, 9), block_columns = {9}, block_pointers(3, 9);
  call<TypeParam, signature::conversion::csrcsc>("qvx_", "csrcsc", job{0, 0, 0, 0, 0, 1}, n, values,
                                                 columns, pointers, turned, rows, turned_pointers,
                                                 info);
  EXPECT_EQ(turned, values);
  EXPECT_EQ(rows, indices{0});
  EXPECT_EQ(turned_pointers, (indices{0, 0, 0, 0, 1}));
  call<TypeParam, signature::conversion::csrbsr>("qvx_", "csrbsr", job{0, 0, 0, 0, 0, 1}, n, two,
                                                 four, values, columns, pointers, block,
                                                 block_columns, block_pointers, info);
  EXPECT_EQ(info, 0);
  EXPECT_EQ(block, (std::vector<T>{T(0), T(5), T(0), T(0)}));
  EXPECT_EQ(block_columns, indices{1});
  EXPECT_EQ(block_pointers, (indices{0, 1, 1}));
}

TYPED_TEST(Convert, ColumnsBothWays) {
  USE_KIND;
  for (const I n : {0, 1, 29}) {
    const auto all = n ? this->random_entries(n, n) : entries<T>();
    entries<T> turned;
    for (const auto& [row, column, value] : all) turned.emplace_back(column, row, value);
    std::stable_sort(turned.begin(), turned.end(), sorted_place<T>);
    for (const auto& [base, other] : this->base_pairs)
      for (const I direction : {0, 1, 2})
        for (const I fill : {0, 1}) {
          const I from_base = direction ? other : base, to_base = direction ? base : other;
          csr from(all, n, from_base);
          const csr expected(turned, n, to_base);
          guarded<T> values(this->untouched(all.size()));
          guarded<I> lines(this->untouched_indices(all.size())),
              pointers(this->untouched_indices(std::size_t(n) + 1)), info({77});
          const job j{direction, base, other, 77, 77, fill};
          if (direction == 0)
            call<TypeParam, signature::conversion::csrcsc>("qvx_", "csrcsc", j, n, from.values,
                                                           from.columns, from.pointers, values,
                                                           lines, pointers, info);
          else
            call<TypeParam, signature::conversion::csrcsc>("qvx_", "csrcsc", j, n, values, lines,
                                                           pointers, from.values, from.columns,
                                                           from.pointers, info);
          EXPECT_EQ(info[0], 0);
          EXPECT_EQ(this->read(pointers), expected.pointers);
          EXPECT_EQ(this->read(lines), expected.columns);
          EXPECT_EQ(this->read(values), fill ? expected.values : this->untouched(all.size()));
        }
  }
}

// Matrices beyond the cache take a way of their own, which needs memory.
TYPED_TEST(Convert, LargeMatricesToColumns) {
  USE_KIND;
  const memory_balance balance;
  const I n = 20000, row_length = I((17 << 20) / (sizeof(T) + sizeof(I)) / n + 1);
  std::mt19937 random(1);
  entries<T> all;
  for (I i = 0; i < n; i++)
    for (I k = 0; k < row_length; k++)
      all.emplace_back(i, k % 4 ? random() % n : k % 8 ? n - 1 : 0, T(real_of<T>(k)));
  csr from(all, n, 1);
  for (auto& [row, column, value] : all) std::swap(row, column);
  std::stable_sort(all.begin(), all.end(), sorted_place<T>);
  const csr expected(all, n, 0);
  for (const bool refused : {false, true}) {
    std::vector<T> values(all.size());
    indices rows(all.size()), pointers(std::size_t(n) + 1);
    I info = 77;
    if (refused) core::refuse_requests(2, 1);
    call<TypeParam, signature::conversion::csrcsc>("qvx_", "csrcsc", job{0, 1, 0, 0, 0, 1}, n,
                                                   from.values, from.columns, from.pointers, values,
                                                   rows, pointers, info);
    core::refuse_requests(0, 0);
    EXPECT_EQ(info, 0);
    EXPECT_TRUE(pointers == expected.pointers && rows == expected.columns);
    EXPECT_TRUE(values == expected.values);
  }
}

// The part of a matrix that a dense conversion takes.
bool in_part(i64 part, i64 i, i64 j) {
  return part == 0 ? j <= i : part == 1 ? j >= i : part == 2;
}

TYPED_TEST(Convert, DenseToRows) {
  USE_KIND;
  for (const auto& [m, n] : {std::pair<I, I>{0, 3}, {1, 1}, {150, 40}, {40, 150}, {5, 0}}) {
    const I ld = std::max(m, n) + 3;
    std::vector<T> matrix(std::size_t(ld * ld), nan_value<T>());  // NaN where nothing may be read
    std::mt19937 random(7);
    for (const I by_columns : {0, 1}) {
      const auto at = [&](i64 i, i64 j) -> T& {
        return matrix[std::size_t(by_columns ? i + j * ld : i * ld + j)];
      };
      std::fill(matrix.begin(), matrix.end(), nan_value<T>());
      for (I i = 0; i < m; i++)
        for (I j = 0; j < n; j++) {
          at(i, j) = random() % 5 ? random() % 2 ? T(0) : -T(0) : random_value<T>(random);
          if constexpr (is_complex<T>)
            if (random() % 16 == 0) at(i, j) = T(0, 1);
        }
      for (const I part : {0, 1, 2, 3})
        for (const I base : {0, 1}) {
          entries<T> all;
          for (I i = 0; i < m; i++)
            for (I j = 0; j < n; j++)
              if (in_part(part, i, j) && !(at(i, j) == T(0))) all.emplace_back(i, j, at(i, j));
          const csr expected(all, m, base);
          const I count = I(all.size());
          for (const I limit : {count, I(count / 2), I(0), I(-1)})  // a negative one is none
            for (const I storing : {0, 1}) {
              const I capacity = limit < 0 ? count : limit;
              guarded<T> values(this->untouched(std::size_t(capacity)));
              guarded<I> columns(this->untouched_indices(std::size_t(capacity))),
                  pointers(this->untouched_indices(std::size_t(m) + 1)), info({77});
              call<TypeParam, signature::conversion::dnscsr>(
                  "qvx_", "dnscsr", job{0, by_columns, base, part, limit, storing}, m, n, matrix,
                  ld, values, columns, pointers, info);
              // Rows that are complete, from 0 to `rows` - 1.
              const bool full = storing && capacity < count;
              const I rows = part == 3 ? 0 : full ? I(all[std::size_t(capacity)].row) : m;
              EXPECT_EQ(info[0], full ? rows + 1 : 0);
              auto expected_pointers = this->untouched_indices(std::size_t(m) + 1);
              std::copy_n(expected.pointers.begin(), rows + 1, expected_pointers.begin());
              EXPECT_EQ(this->read(pointers), expected_pointers);
              for (I k = 0; k < capacity; k++) {
                EXPECT_EQ(columns[k], storing ? expected.columns[std::size_t(k)] : 77);
                EXPECT_EQ(values[k], storing ? expected.values[std::size_t(k)] : T(77));
              }
            }
        }
    }
  }
}

// Columns go by in pieces.
TYPED_TEST(Convert, LongColumnsToRows) {
  USE_KIND;
  const I m = 10000, n = 2, count = m * n;
  std::vector<T> matrix, values(count);
  for (I k = 1; k <= count; k++) matrix.push_back(T(real_of<T>(k)));
  indices columns(count), pointers(m + 1);
  I info = 77;
  call<TypeParam, signature::conversion::dnscsr>("qvx_", "dnscsr", job{0, 1, 0, 2, count, 1}, m, n,
                                                 matrix, m, values, columns, pointers, info);
  EXPECT_EQ(info, 0);
  for (I i = 0; i < m; i++) {
    ASSERT_EQ(pointers[std::size_t(i) + 1], 2 * i + 2);
    for (I j = 0; j < n; j++) {
      ASSERT_EQ(columns[std::size_t(2 * i + j)], j);
      ASSERT_EQ(values[std::size_t(2 * i + j)], matrix[std::size_t(i + j * m)]);
    }
  }
}

TYPED_TEST(Convert, RowsToDense) {
  USE_KIND;
  const I m = 170, n = 90, ld = 171;
  const auto all = this->random_entries(m, n);
  for (const I by_columns : {0, 1})
    for (const I part : {0, 1, 2, 7})
      for (const I base : {0, 1})
        for (const I wrong_row : {I(0), I(all[all.size() / 2].row + 1)}) {
          csr a(all, m, base);
          const auto wrong = wrong_row ? a.pointers[std::size_t(wrong_row) - 1] - base : I(0);
          if (wrong_row) a.columns[std::size_t(wrong)] = wrong % 2 ? n + base : base - 1;
          const std::size_t size = std::size_t(ld * (by_columns ? n : m));
          auto expected = this->untouched(size);
          const auto at = [&](i64 i, i64 j) -> T& {
            return expected[std::size_t(by_columns ? i + j * ld : i * ld + j)];
          };
          for (I i = 0; i < m; i++)
            for (I j = 0; j < n; j++)
              if (in_part(part, i, j)) at(i, j) = T(0);
          for (std::size_t k = 0; k < (wrong_row ? std::size_t(wrong) : all.size()); k++)
            at(all[k].row, all[k].column) = all[k].value;
          guarded<T> dense(this->untouched(size));
          guarded<I> info({77});
          call<TypeParam, signature::conversion::dnscsr>(
              "qvx_", "dnscsr", job{1, by_columns, base, part, 0, 77}, m, n, dense, ld, a.values,
              a.columns, a.pointers, info);
          EXPECT_EQ(info[0], wrong_row);
          EXPECT_TRUE(this->read(dense) == expected) << by_columns << part << base << wrong_row;
        }
}

template <class I>
void check_search(const std::string& prefix) {
  const struct {
    std::vector<I> distances;
    std::array<I, 5> ln, lu, un, uu;
  } cases[] = {
      {{-2, -1, 0, 1, 3}, {1, 2, 1, 3, 0}, {1, 2, 1, 3, 0}, {4, 5, 3, 5, 0}, {4, 5, 3, 5, 0}},
      {{0, 2}, {1, 0, 1, 1, 0}, {1, 0, 1, 1, 0}, {2, 2, 1, 2, 0}, {2, 2, 1, 2, 0}},
      {{-3, 0}, {1, 1, 1, 2, 0}, {1, 1, 1, 2, 0}, {2, 2, 2, 2, 0}, {2, 2, 2, 2, 0}},
      {{-3, -1}, {1, 2, 1, 3, -1}, {1, 2, 1, 3, 0}, {2, 2, 3, 2, -1}, {2, 2, 3, 2, 0}},
      {{-1, 1, 3}, {1, 1, 1, 2, -1}, {1, 1, 1, 2, 0}, {3, 3, 2, 3, -1}, {2, 3, 2, 3, 0}},
  };
  for (const auto& c : cases)
    for (const auto& [name, expected] :
         {std::pair{"ln", c.ln}, {"lu", c.lu}, {"un", c.un}, {"uu", c.uu}}) {
      const I count = I(c.distances.size());
      std::array<I, 5> found;
      entry<signature::conversion::find_diag_par<I>>(prefix + "find_diag_par_" + name)(
          c.distances.data(), &count, &found[0], &found[1], &found[2], &found[3], &found[4]);
      EXPECT_EQ(found, expected) << name << " from " << c.distances[0];
    }
}

TEST(ConvertServices, FindStoredDiagonals) {
  check_search<i64>("qvx_spblas_tq9_");
  check_search<i32>("qvx_spblas_lp64_tq9_");
}

TEST(ConvertServices, HandOutMemory) {
  const memory_balance balance;
  for (const std::string prefix : {"qvx_spblas_tq9_", "qvx_spblas_lp64_tq9_"}) {
    const auto allocate = entry<signature::conversion::spmalloc>(prefix + "spmalloc");
    const auto release = entry<signature::conversion::spfree>(prefix + "spfree");
    std::uint64_t bytes = 0;
    EXPECT_EQ(allocate(&bytes), nullptr);
    bytes = 1;
    void* block = allocate(&bytes);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 128, 0u);
    release(&block);
    EXPECT_NE(block, nullptr);
    block = nullptr;
    release(&block);
    bytes = std::uint64_t(1) << 60 | 1;
    EXPECT_EQ(allocate(&bytes), nullptr);
  }
}

}  // namespace
