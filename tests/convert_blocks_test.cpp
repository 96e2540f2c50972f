// Conversions between CSR and diagonals, blocks and skylines.
#include <map>

#include "convert_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

TYPED_TEST_SUITE(Convert, all_kernels);

// Rows with entries on some of seven diagonals, in any order, some places twice.
template <class T>
entries<T> band_entries(i64 n) {
  std::mt19937 random(11);
  entries<T> all;
  for (i64 i = 0; i < n; i++)
    for (i64 k = i % 5 == 3 ? 0 : i64(random() % 7); k > 0; k--) {
      const i64 j = i + std::array{-9, -2, 0, 0, 0, 1, 30}[random() % 7];
      if (j >= 0 && j < n) all.emplace_back(i, j, random() % 8 ? random_value<T>(random) : T(0));
    }
  return all;
}

TYPED_TEST(Convert, RowsToDiagonals) {
  USE_KIND;
  const memory_balance balance;
  for (const I n : {0, 1, 3, 12, 1100}) {
    const I ld = n + 2;
    const auto all = band_entries<T>(n);
    std::map<i64, i64> population;
    for (const auto& [i, j, value] : all) population[j - i]++;
    std::vector<std::pair<i64, i64>> order;
    for (const auto& [offset, count] : population) order.emplace_back(-count, offset);
    std::sort(order.begin(), order.end());
    indices chosen, given = {0, 30, I(-n), -2, 30, I(n), I(-n - 5)};
    for (const auto& [count, offset] : order) chosen.push_back(I(offset));

    for (const auto& [base, other] : this->base_pairs)
      for (const I mode : {0, 1, 10, 11}) {
        const auto& offsets = mode >= 10 ? chosen : given;
        std::vector<T> expected(std::size_t(ld) * offsets.size());
        entries<T> rest;
        for (const auto& [i, j, value] : all) {
          const auto d = std::find(offsets.begin(), offsets.end(), j - i) - offsets.begin();
          if (d == i64(offsets.size()))
            rest.emplace_back(i, j, value);
          else
            expected[std::size_t(i + d * ld)] = value;
        }
        if (mode % 10 == 0) rest.clear();
        const csr a(all, n, base), expected_rest(rest, n, other);
        guarded<T> values(this->untouched(expected.size())),
            rest_values(this->untouched(rest.size()));
        guarded<I> to_offsets(mode >= 10 ? this->untouched_indices(chosen.size()) : given),
            count({mode >= 10 ? 77 : I(given.size())}), info({77}),
            rest_columns(this->untouched_indices(rest.size())),
            rest_pointers(this->untouched_indices(std::size_t(n) + 1));
        call<TypeParam, signature::conversion::csrdia>(
            "qvx_", "csrdia", job{0, base, other, 77, 77, mode}, n, a.values, a.columns, a.pointers,
            values, ld, to_offsets, count, rest_values, rest_columns, rest_pointers, info);
        EXPECT_EQ(info[0], 77);
        EXPECT_EQ(count[0], I(offsets.size()));
        EXPECT_EQ(this->read(to_offsets), offsets);
        EXPECT_TRUE(this->read(values) == expected) << n << ' ' << mode;
        EXPECT_EQ(this->read(rest_values), expected_rest.values);
        EXPECT_EQ(this->read(rest_columns), expected_rest.columns);
        EXPECT_EQ(this->read(rest_pointers),
                  mode % 10 ? expected_rest.pointers : this->untouched_indices(std::size_t(n) + 1));
      }
  }
}

TYPED_TEST(Convert, DiagonalsToRows) {
  USE_KIND;
  const I n = 40, ld = 43;
  const indices offsets = {3, 0, -39, -1, 39, 12};
  std::mt19937 random(13);
  std::vector<T> values(std::size_t(ld) * offsets.size());
  for (T& value : values) value = random() % 4 ? random_value<T>(random) : -T(0);
  const I count = I(offsets.size());
  T* const no_rest = nullptr;
  for (const I base : {0, 1})
    for (const I with_zeros : {0, 1}) {
      entries<T> all;
      for (i64 i = 0; i < n; i++)
        for (i64 d = 0; d < count; d++) {
          const i64 j = i + offsets[std::size_t(d)];
          const T value = values[std::size_t(i + d * ld)];
          if (j >= 0 && j < n && (with_zeros || !(value == T(0)))) all.emplace_back(i, j, value);
        }
      const csr expected(all, n, base);
      guarded<T> to_values(this->untouched(all.size()));
      guarded<I> columns(this->untouched_indices(all.size())),
          pointers(this->untouched_indices(std::size_t(n) + 1)), info({77});
      call<TypeParam, signature::conversion::csrdia>(
          "qvx_", "csrdia", job{1, base, 77, 77, 77, with_zeros}, n, to_values, columns, pointers,
          values, ld, offsets, count, no_rest, info, info, info);
      EXPECT_EQ(info[0], 77);
      EXPECT_EQ(this->read(to_values), expected.values);
      EXPECT_EQ(this->read(columns), expected.columns);
      EXPECT_EQ(this->read(pointers), expected.pointers);
    }
}

TYPED_TEST(Convert, BlocksBothWays) {
  USE_KIND;
  const memory_balance balance;
  const I m = 47;
  const auto all = this->random_entries(m, 100);  // more columns than rows
  for (const I size : {1, 2, 5, 8, 50})
    for (const auto& [base, other] : this->base_pairs) {
      const I ld = size * size + 2, block_rows = (m + size - 1) / size;
      const auto slot = [&](i64 r, i64 q) { return other == 0 ? r * size + q : r + q * size; };
      // Blocks in the order in which the rows of their block row meet them.
      indices block_columns, block_pointers{other};
      std::vector<T> block_values;
      std::size_t next = 0;
      for (i64 row = 0; row < block_rows; row++) {
        const std::size_t before = block_columns.size();
        for (; next < all.size() && all[next].row / size == row; next++) {
          const auto& [i, j, value] = all[next];
          const auto begin = block_columns.begin() + i64(before);
          const auto b =
              std::find(begin, block_columns.end(), I(j / size + other)) - block_columns.begin();
          if (b == i64(block_columns.size())) {
            block_columns.push_back(I(j / size + other));
            block_values.resize(block_values.size() + std::size_t(size * size));
            block_values.resize(block_values.size() + 2, T(77));
          }
          block_values[std::size_t(b * ld + slot(i % size, j % size))] = value;
        }
        block_pointers.push_back(I(block_columns.size()) + other);
      }
      const csr a(all, m, base);
      for (const I fill : {3, 0, -2, -1}) {
        guarded<T> values(this->untouched(block_values.size()));
        guarded<I> columns(this->untouched_indices(block_columns.size())),
            pointers(this->untouched_indices(block_pointers.size())), info({77});
        call<TypeParam, signature::conversion::csrbsr>(
            "qvx_", "csrbsr", job{0, base, other, 77, 77, fill}, m, size, ld, a.values, a.columns,
            a.pointers, values, columns, pointers, info);
        EXPECT_EQ(info[0], 0);
        EXPECT_TRUE(this->read(values) ==
                    (fill > 0 ? block_values : this->untouched(block_values.size())));
        auto expected_pointers = block_pointers;
        if (fill == -1) {
          expected_pointers = this->untouched_indices(block_pointers.size());
          expected_pointers[0] = I(block_columns.size());
        }
        EXPECT_EQ(this->read(columns),
                  fill == -1 ? this->untouched_indices(block_columns.size()) : block_columns);
        EXPECT_EQ(this->read(pointers), expected_pointers);
      }

      for (const I without_zeros : {0, 1})
        for (const I with_values : {0, 1}) {
          entries<T> expanded;
          for (i64 row = 0; row < block_rows; row++)
            for (i64 r = 0; r < size; r++)
              for (i64 b = block_pointers[std::size_t(row)] - other;
                   b < block_pointers[std::size_t(row) + 1] - other; b++)
                for (i64 q = 0; q < size; q++) {
                  const T value = block_values[std::size_t(b * ld + slot(r, q))];
                  const i64 column = (block_columns[std::size_t(b)] - other) * size + q;
                  if (!without_zeros || !(value == T(0)))
                    expanded.emplace_back(row * size + r, column, value);
                }
          const csr expected(expanded, block_rows * size, base);
          guarded<T> values(this->untouched(expanded.size()));
          guarded<I> columns(this->untouched_indices(expanded.size())),
              pointers(this->untouched_indices(expected.pointers.size())), info({77});
          call<TypeParam, signature::conversion::csrbsr>(
              "qvx_", "csrbsr", job{2, base, other, without_zeros, 77, with_values}, block_rows,
              size, ld, values, columns, pointers, block_values, block_columns, block_pointers,
              info);
          EXPECT_EQ(info[0], 0);
          EXPECT_EQ(this->read(values),
                    with_values ? expected.values : this->untouched(expanded.size()));
          EXPECT_EQ(this->read(columns), expected.columns);
          EXPECT_EQ(this->read(pointers), expected.pointers);
        }
    }
}

TYPED_TEST(Convert, RefusalsChangeNothing) {
  USE_KIND;
  const memory_balance balance;
  const I n = 4;
  const csr a({{0, 0, T(1)}, {3, 1, T(2)}}, n, 0);
  const struct {
    I size, ld, info;
    bool refused;
  } cases[] = {{0, 4, 1, true}, {2, 3, -1, true}, {2, 4, -1, true}, {2, 3, 2, false}};
  for (const auto& c : cases) {
    guarded<T> values({T(77)});
    guarded<I> columns({77}), pointers({77}), info({77});
    if (c.refused) core::refuse_requests(1, 1);
    call<TypeParam, signature::conversion::csrbsr>("qvx_", "csrbsr", job{0, 0, 0, 0, 0, 1}, n,
                                                   c.size, c.ld, a.values, a.columns, a.pointers,
                                                   values, columns, pointers, info);
    core::refuse_requests(0, 0);
    EXPECT_EQ(info[0], c.info);
    EXPECT_EQ(columns[0], 77);
    EXPECT_EQ(pointers[0], 77);
  }
  guarded<T> values({T(77)});
  guarded<I> offsets({77}), count({77}), pointers({77}), info({77});
  core::refuse_requests(1, 1);
  call<TypeParam, signature::conversion::csrdia>("qvx_", "csrdia", job{0, 0, 0, 0, 0, 11}, n,
                                                 a.values, a.columns, a.pointers, values, n,
                                                 offsets, count, values, offsets, pointers, info);
  core::refuse_requests(0, 0);
  EXPECT_EQ(info[0], -1);
  EXPECT_EQ(count[0], 77);
  EXPECT_EQ(pointers[0], 77);
}

TYPED_TEST(Convert, NegativeSizesCountAsZero) {
  USE_KIND;
  const I n = -1, one = 1;
  const indices cells = {1000000, 0};  // the first isn't the matrix's
  const I *pointers = &cells[1], *missing = nullptr;
  guarded<T> values({});
  guarded<I> none({}), to({77}), count({77}), info({77});
  call<TypeParam, signature::conversion::csrcoo>("qvx_", "csrcoo", job{0, 0, 0, 0, 0, 3}, n, values,
                                                 none, pointers, count, values, none, none, info);
  EXPECT_EQ(info[0], 0);
  EXPECT_EQ(count[0], 0);
  call<TypeParam, signature::conversion::csrcsc>("qvx_", "csrcsc", job{0, 0, 1, 0, 0, 1}, n, values,
                                                 none, pointers, values, none, to, info);
  EXPECT_EQ(to[0], 1);
  call<TypeParam, signature::conversion::csrbsr>("qvx_", "csrbsr", job{0, 0, 0, 0, 0, 1}, n, one,
                                                 one, values, none, missing, values, none, to,
                                                 info);
  EXPECT_EQ(to[0], 0);
  call<TypeParam, signature::conversion::csrdia>("qvx_", "csrdia", job{0, 0, 1, 0, 0, 11}, n,
                                                 values, none, pointers, values, one, none, count,
                                                 values, none, to, info);
  EXPECT_EQ(to[0], 1);
  EXPECT_EQ(info[0], 0);
}

TYPED_TEST(Convert, SkylinesBothWays) {
  USE_KIND;
  for (const I n : {0, 1, 70}) {
    const auto all = n ? this->random_entries(n, n) : entries<T>();
    for (const I upper : {0, 1}) {
      // Each line from its first entry to the diagonal.
      std::vector<std::vector<T>> lines(std::size_t(n), {T(0)});
      for (const auto& [i, j, value] : all) {
        if (upper ? j < i : j > i) continue;
        auto& line = lines[std::size_t(upper ? j : i)];
        const std::size_t distance = std::size_t(std::abs(i - j));
        if (line.size() <= distance) line.insert(line.begin(), distance + 1 - line.size(), T(0));
        line[line.size() - 1 - distance] = value;
      }
      std::vector<T> profile;
      indices lengths{0};
      entries<T> back;
      for (i64 l = 0; l < n; l++) {
        const auto& line = lines[std::size_t(l)];
        profile.insert(profile.end(), line.begin(), line.end());
        lengths.push_back(I(profile.size()));
        for (std::size_t k = 0; k < line.size(); k++) {
          const i64 other = l + 1 - i64(line.size() - k);
          if (!(line[k] == T(0))) back.emplace_back(upper ? other : l, upper ? l : other, line[k]);
        }
      }
      std::sort(back.begin(), back.end(), sorted_place<T>);
      const auto from = [&](I base) {
        auto pointers = lengths;
        for (I& pointer : pointers) pointer += base;
        return pointers;
      };
      const I total = I(profile.size());
      for (const auto& [base, other] : this->base_pairs) {
        const csr a(all, n, base), expected(back, n, base);
        for (const auto& [capacity, fill] : {std::pair<I, I>{total, 0}, {total - 1, 0}, {0, 1}}) {
          const bool full = fill == 0 && capacity < total;
          guarded<T> values(this->untouched(profile.size()));
          guarded<I> pointers(this->untouched_indices(lengths.size())), info({77});
          call<TypeParam, signature::conversion::csrsky>(
              "qvx_", "csrsky", job{0, base, other, upper, capacity, fill}, n, a.values, a.columns,
              a.pointers, values, pointers, info);
          EXPECT_EQ(info[0], fill ? 77 : full);
          EXPECT_EQ(this->read(pointers), from(full && !upper ? 1 : other));
          EXPECT_EQ(this->read(values), full || fill ? this->untouched(profile.size()) : profile);
        }
        for (const I skipped : {0, 2}) {  // the first line may lie behind strangers
          auto given = profile;
          given.insert(given.begin(), std::size_t(skipped), T(55));
          guarded<T> values(this->untouched(back.size()));
          guarded<I> columns(this->untouched_indices(back.size())),
              pointers(this->untouched_indices(lengths.size())), info({77});
          call<TypeParam, signature::conversion::csrsky>(
              "qvx_", "csrsky", job{1, base, other, upper, 0, 0}, n, values, columns, pointers,
              given, from(other + skipped), info);
          EXPECT_EQ(info[0], 77);
          EXPECT_EQ(this->read(values), expected.values);
          EXPECT_EQ(this->read(columns), expected.columns);
          EXPECT_EQ(this->read(pointers), expected.pointers);
        }
      }
    }
  }
}

// A profile of more than 2^31 places, from an entry in the first column of every row.
TEST(ConvertSkyline, TellsThatAHugeProfileDoesNotFit) {
  const i32 n = 66000, job[] = {0, 0, 0, 0, std::numeric_limits<i32>::max(), 0};
  std::vector<float> values(std::size_t(n), 1);
  std::vector<i32> columns(std::size_t(n), 0), pointers(std::size_t(n) + 1),
      sky_pointers(pointers.size());
  for (i32 i = 0; i <= n; i++) pointers[std::size_t(i)] = i;
  i32 info = 77;
  entry<signature::conversion::csrsky<float, i32>>("qvx_spblas_lp64_tq9_qvx_scsrsky")(
      job, &n, values.data(), columns.data(), pointers.data(), nullptr, sky_pointers.data(), &info);
  EXPECT_EQ(info, 1);
}

}  // namespace
