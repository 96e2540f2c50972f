// Products of handles' arrays and a vector, slice by slice, against the dense matrix that the
// kernel and the description stand for. Data are small whole numbers; what must not be read is NaN.
#include <functional>

#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Types>
class SparseVector : public testing::Test {};
TYPED_TEST_SUITE(SparseVector, all_kernels);

// Square blocks in any order, some stored twice. `counts` says of an element whether it is used.
template <class T, class I>
struct block_sample {
  std::vector<T> values;
  std::vector<I> row_ptr, col_ind;
  dense<T> used;

  block_sample(I rows, I order, I base, bool by_rows, const std::function<bool(i64, i64)>& counts)
      : row_ptr{base}, used{rows * order, rows * order} {
    std::mt19937 random(5);
    for (I i = 0; i < rows; i++) {
      for (unsigned k = i == 2 ? 0 : 1 + random() % 5; k > 0; k--) {
        const I column = I(random() % unsigned(rows));
        col_ind.push_back(column + base);
        std::vector<T> block(std::size_t(order * order), nan_value<T>());
        for (I r = 0; r < order; r++)
          for (I j = 0; j < order; j++) {
            const i64 row = i * order + r, place = column * order + j;
            if (!counts(row, place)) continue;
            const T value = random_value<T>(random, true);
            block[std::size_t(by_rows ? r * order + j : r + j * order)] = value;
            used(row, place) += value;
          }
        values.insert(values.end(), block.begin(), block.end());
      }
      row_ptr.push_back(base + I(col_ind.size()));
    }
  }
};

TYPED_TEST(SparseVector, BlockProducts) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  constexpr I rows = 6, cuts[] = {0, 2, 2, 6};
  enum result { own_rows, all_rows, all_rows_conjugated };
  const struct {
    const char* stem;
    sparse_matrix_descr descr;
    int triangle;    // -1 lower, 1 upper, 0 the diagonal, 2 all
    bool in_blocks;  // whole blocks count
    bool mirrored;
    result writes;
  } kernels[] = {
      {"block_mv_a", {}, 2, true, false, own_rows},
      {"triangular_block_mv_a", {25, 40, 51}, -1, true, false, own_rows},
      {"triangular_block_mv_a", {25, 41, 50}, 1, true, false, own_rows},
      {"triangular_block_mv_a", {26, 40, 50}, 0, true, false, own_rows},
      {"triangular_mv_a", {23, 40, 51}, -1, false, false, own_rows},
      {"triangular_mv_a", {23, 41, 50}, 1, false, false, own_rows},
      {"block_symv_a", {0, 40, 51}, -1, false, true, all_rows},
      {"block_symv_a", {0, 41, 50}, 1, false, true, all_rows},
      {"triangular_block_trans_mv_a", {25, 40, 50}, -1, true, false, all_rows},
      {"triangular_block_trans_mv_a", {25, 41, 50}, 1, true, false, all_rows},
      {"triangular_block_trans_mv_a", {26, 41, 50}, 0, true, false, all_rows},
      {"triangular_block_conj_trans_mv_a", {25, 40, 50}, -1, true, false, all_rows_conjugated},
      {"triangular_block_conj_trans_mv_a", {25, 41, 50}, 1, true, false, all_rows_conjugated}};
  for (const auto& kernel : kernels)
    for (const I order : {0, 1, 2, 3, 4, 5, 8, 9})
      for (const bool by_rows : {true, false}) {
        if (kernel.writes == all_rows_conjugated && !is_complex<T>) continue;
        SCOPED_TRACE(std::string(kernel.stem) + " of order " + std::to_string(order));
        const I base = order % 2, n = rows * order;
        const block_sample<T, I> a(rows, order, base, by_rows, [&](i64 i, i64 j) {
          if (kernel.in_blocks) i /= order, j /= order;
          return kernel.triangle == 2 || i == j || (i < j ? 1 : -1) == kernel.triangle;
        });
        dense<T> matrix = a.used;
        if (kernel.writes == all_rows && !kernel.mirrored) matrix = op('T', matrix);
        if (kernel.writes == all_rows_conjugated) matrix = op('C', matrix);
        for (i64 i = 0; kernel.mirrored && i < n; i++)
          for (i64 j = 0; j < i; j++) matrix(i, j) = matrix(j, i) += matrix(i, j);

        const std::string stem = std::string(kernel.stem) + (by_rows ? "_rowmajor" : "_colmajor");
        const auto x = random_values<T>(n, 1, true);
        const auto run = [&](I begin, I end, T beta, T* y) {
          if (std::string(kernel.stem) == "block_mv_a")
            routine_of<signature::sparse::block_mv, T, I>(stem)(
                begin, end, order, base, pass<T>(beta), pass<T>(alpha), y, x.data(),
                a.values.data(), a.row_ptr.data(), a.col_ind.data());
          else
            routine_of<signature::sparse::described_block_mv, T, I>(stem)(
                begin, end, order, base, pass<T>(beta), pass<T>(alpha), y, x.data(),
                a.values.data(), a.row_ptr.data(), a.col_ind.data(), &kernel.descr);
        };
        for (const T beta : {T(0), some_scalar<T>()}) {
          const auto before = old_values(beta, n);
          auto expected = product(alpha, matrix, x, beta, before);
          guarded<T> y(before);
          if (kernel.writes == own_rows) {
            for (int s = 0; s < 3; s++) run(cuts[s], cuts[s + 1], beta, y.data());
          } else {
            // Each slice has an output of its own. The kernels clear some rows themselves.
            const bool clears =
                order != 2 && order != 3 && (kernel.triangle == -1 || kernel.triangle == 0);
            std::vector<std::vector<T>> outputs(3, std::vector<T>(std::size_t(n), T(0)));
            std::vector<const T*> addresses;
            for (int s = 0; s < 3; s++) {
              for (I i = cuts[s] * order; clears && i < cuts[s + 1] * order; i++)
                outputs[s][std::size_t(i)] = nan_value<T>();
              if (!clears && order > 0) {  // what is there already stays
                outputs[s][std::size_t(cuts[s] * order)] = T(3);
                expected[std::size_t(cuts[s] * order)] += T(3);
              }
              run(cuts[s], cuts[s + 1], nan_value<T>(), outputs[s].data());
              addresses.push_back(outputs[s].data());
            }
            for (const auto& [begin, end] : {std::pair<I, I>{0, n / 2}, {n / 2, n / 2}, {n / 2, n}})
              routine_of<signature::sparse::gather_sym_part, T, I>("gather_sym_part")(
                  nullptr, 3, begin, end, addresses.data(), y.data(), pass<T>(beta));
          }
          expect_equal(y, expected);
        }
        // A type that the kernel doesn't know leaves everything alone.
        if (!kernel.descr.type) continue;
        std::vector<T> untouched(std::size_t(n), T(7));
        const sparse_matrix_descr general = {sparse::general, 40, 50};
        const T beta(0);
        routine_of<signature::sparse::described_block_mv, T, I>(stem)(
            0, rows, order, base, pass<T>(beta), pass<T>(alpha), untouched.data(), x.data(),
            a.values.data(), a.row_ptr.data(), a.col_ind.data(), &general);
        EXPECT_EQ(untouched, std::vector<T>(std::size_t(n), T(7)));
        // An empty slice needs none.
        routine_of<signature::sparse::described_block_mv, T, I>(stem)(
            2, 2, order, base, pass<T>(beta), pass<T>(alpha), nullptr, nullptr, nullptr, nullptr,
            nullptr, nullptr);
      }
}

// The sum of negative zeros is one, too.
TYPED_TEST(SparseVector, OutputsKeepNegativeZeros) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I n = 5;
  const std::vector<T> zeros(n, T(-real_of<T>(0)));
  const T* const outputs[] = {zeros.data(), zeros.data()};
  guarded<T> y(std::vector<T>(n, nan_value<T>()));
  routine_of<signature::sparse::gather_sym_part, T, I>("gather_sym_part")(nullptr, 2, 0, n, outputs,
                                                                          y.data(), pass<T>(T(0)));
  for (I i = 0; i < n; i++) EXPECT_TRUE(same_bits(y[i], zeros[0])) << i;
}

// The first output counts, however few there are said to be.
TYPED_TEST(SparseVector, OutputsAreAtLeastOne) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const std::vector<T> output = {T(3)};
  const T* const address = output.data();
  for (const I count : {0, 1})
    for (const T beta : {T(0), T(2)}) {
      T y = T(10);
      routine_of<signature::sparse::gather_sym_part, T, I>("gather_sym_part")(
          nullptr, count, 0, 1, &address, &y, pass<T>(beta));
      EXPECT_EQ(y, beta * T(10) + T(3)) << count;
    }
}

// Far from the matrix's first row pointer, which isn't there.
TYPED_TEST(SparseVector, SlicesReadTheirOwnRowPointers) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const I first = 1 << 28, column = 0;
  const std::vector<I> pointers = {0, 1};
  for (const I order : {2, 9})
    for (const char* stem : {"block_mv_a_rowmajor", "block_mv_a_colmajor"}) {
      const std::vector<T> ones(std::size_t(order * order), T(1));
      std::vector<T> y(std::size_t(order), nan_value<T>());
      routine_of<signature::sparse::block_mv, T, I>(stem)(
          first, first + 1, order, 0, pass<T>(T(0)), pass<T>(T(1)), y.data() - first * i64(order),
          ones.data(), ones.data(), pointers.data() - first, &column);
      EXPECT_EQ(y, std::vector<T>(y.size(), T(real_of<T>(order)))) << stem << " " << order;
    }
}

TYPED_TEST(SparseVector, Rows) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I n = 21;
  for (const I base : {0, 1}) {
    const block_sample<T, I> a(n, 1, base, true, [](i64, i64) { return true; });
    const auto x = random_values<T>(n, 1, true);
    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto before = old_values(beta, n);
      guarded<T> y(before);
      for (const auto& [begin, end] : {std::pair<I, I>{0, 5}, {5, 5}, {5, n}}) {
        const I at = a.row_ptr[std::size_t(begin)] - base;
        routine_of<signature::sparse::csr_gemv_ker, T, I>("csr_gemv_ker")(
            begin, end, base, pass<T>(beta), pass<T>(alpha), y.data(), x.data() - base,
            a.values.data() + at, a.row_ptr.data(), a.col_ind.data() + at);
      }
      expect_equal(y, product(alpha, a.used, x, beta, before));
    }
  }
}

// Pointers only tell how many entries each row takes: none if it ends before it begins.
TYPED_TEST(SparseVector, RowsTakeTheNextEntries) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const std::vector<T> values = {T(1), T(10), T(100), T(1000)}, x = {T(1)};
  const std::vector<I> columns(4, 0);
  const std::pair<std::vector<I>, std::vector<T>> cases[] = {{{0, 2, 1, 3}, {T(11), T(0), T(1100)}},
                                                             {{2, 0, 2}, {T(0), T(11)}}};
  for (const auto& [pointers, expected] : cases) {
    guarded<T> y(std::vector<T>(expected.size(), nan_value<T>()));
    routine_of<signature::sparse::csr_gemv_ker, T, I>("csr_gemv_ker")(
        0, I(expected.size()), 0, pass<T>(T(0)), pass<T>(T(1)), y.data(), x.data(), values.data(),
        pointers.data(), columns.data());
    expect_equal(y, expected);
  }
}

// Slices of several heights. Short rows are filled up with zeros at any column; what the last slice
// has beyond the matrix is never read.
TYPED_TEST(SparseVector, Slices) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I base = 1;
  for (const auto& [n, height] :
       {std::pair<I, I>{45, 1}, {45, 4}, {45, 5}, {45, 8}, {45, 33}, {0, 4}, {0, 5}, {0, 8}}) {
    const block_sample<T, I> a(n, 1, 0, true, [](i64, i64) { return true; });
    const auto x = random_values<T>(n, 1, true);
    const I count = (n + height - 1) / height;
    std::vector<T> values;
    std::vector<I> columns, pointers{base};
    for (I s = 0; s < count; s++) {
      const auto length = [&](I row) {
        return row < n ? a.row_ptr[std::size_t(row) + 1] - a.row_ptr[std::size_t(row)] : 0;
      };
      I longest = 0;
      for (I i = 0; i < height; i++) longest = std::max(longest, length(s * height + i));
      for (I j = 0; j < longest; j++)
        for (I i = 0; i < height; i++) {
          const I row = s * height + i;
          const bool stored = j < length(row);
          const std::size_t at = stored ? std::size_t(a.row_ptr[std::size_t(row)] + j) : 0;
          values.push_back(row >= n ? nan_value<T>() : stored ? a.values[at] : T(0));
          columns.push_back(row >= n ? I(1) << 30 : stored ? a.col_ind[at] : 3);
        }
      pointers.push_back(base + I(values.size()));
    }
    for (const T beta : {T(0), some_scalar<T>()}) {
      const auto before = old_values(beta, n);
      guarded<T> y(before), fixed(before);
      for (const auto& [first, end] : {std::pair<I, I>{0, count / 2}, {count / 2, count}}) {
        routine_of<signature::sparse::esb_spmv, T, I>("xESB_SpMV")(
            height, first, end, n, count, values.data(), columns.data(), pointers.data(),
            pointers.data() + 1, x.data(), y.data(), base, pass<T>(alpha), pass<T>(beta));
        if (height == 4 || height == 8)
          routine_of<signature::sparse::esb_spmv_fixed, T, I>("xESB_SpMV_" +
                                                              std::to_string(height))(
              first, end, n, count, values.data(), columns.data(), pointers.data(),
              pointers.data() + 1, x.data(), fixed.data(), base, pass<T>(alpha), pass<T>(beta));
      }
      const auto expected = product(alpha, a.used, x, beta, before);
      expect_equal(y, expected);
      if (height == 4 || height == 8) expect_equal(fixed, expected);
    }
  }
}

}  // namespace
