// Products of blocks and of rows of blocks, with small whole numbers: exact in whatever order they
// are summed.
#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using namespace qvx::signature::sparse;

template <class Types>
class SparseBlocks : public SparseTest<Types> {
 protected:
  using typename SparseTest<Types>::T, typename SparseTest<Types>::I;

  static constexpr std::uint32_t layouts[] = {sparse::by_rows, sparse::by_columns};

  static i64 place(std::uint32_t layout, i64 ld, i64 i, i64 j) {
    return layout == sparse::by_columns ? i + j * ld : i * ld + j;
  }
  // Cells that must keep their values hold 77.
  static std::vector<T> untouched(i64 count) { return std::vector<T>(std::size_t(count), T(77)); }
};
TYPED_TEST_SUITE(SparseBlocks, all_kernels);

TYPED_TEST(SparseBlocks, AreMultiplied) {
  USE_TYPES;
  std::vector<I> flags = {0, 1, -1};
  if (sizeof(I) == 8) flags.push_back(I(i64(1) << 32));
  for (const i64 n : {-1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 17}) {
    const i64 order = std::max<i64>(n, 0), area = order * order;
    const auto a = random_values<T>(area, 1, true), b = random_values<T>(area, 2, true);
    for (const I turned_a : flags)
      for (const I turned_b : flags)
        for (const bool adds : {false, true}) {
          const auto before = old_values(T(adds), area);
          guarded<T> c(before, int(n & 1));
          routine_of<block_mult, T, I>(adds ? "block_mult_add" : "block_mult_set")(
              I(n), turned_a, a.data(), turned_b, b.data(), c.data());
          // By rows, the matrices are the transposed ones: C' = B' * A'.
          const auto block = [&](const std::vector<T>& cells, I turned) {
            return op(turned ? 'T' : 'N', dense<T>{order, order, order, cells});
          };
          const auto product = block(b, turned_b) * block(a, turned_a);
          expect_equal(c, sum(T(1), product, T(adds), block(before, 0)).cells);
        }
  }
}

TYPED_TEST(SparseBlocks, AreCopiedTransposed) {
  USE_TYPES;
  const auto transpose = routine_of<copy_blocks_0t, T, I>("copy_blocks_0t");
  for (const i64 n : {-1, 0, 1, 2, 3, 8}) {
    const auto source = random_values<T>(std::max<i64>(n, 0) * n);
    guarded<T> in_place(source), elsewhere(std::vector<T>(source.size(), nan_value<T>()));
    transpose(I(n), source.data(), elsewhere.data());
    transpose(I(n), in_place.data(), in_place.data());
    for (i64 i = 0; i < n; i++)
      for (i64 j = 0; j < n; j++) {
        EXPECT_TRUE(same_bits(elsewhere[i * n + j], source[j * n + i]));
        EXPECT_TRUE(same_bits(in_place[i * n + j], source[j * n + i]));
      }
  }
}

// A row of the product of two sparse matrices overwrites its own row of the dense result.
TYPED_TEST(SparseBlocks, MakeRowsOfADenseProduct) {
  USE_TYPES;
  for (const bool blocks : {false, true})
    for (const i64 size : {1, 2, 3, 4, 5, 8, 9})
      for (const std::uint32_t base_a : {0, 1})
        for (const std::uint32_t base_b : {0, 1})
          for (const std::uint32_t layout : this->layouts) {
            if (!blocks && size > 1) continue;
            const auto kind = blocks ? sparse::bsr : sparse::csr;
            sample<T, I> a({kind, base_a, size, true}, 5, 4, 1),
                b({kind, base_b, size, true}, 4, 3, 2);
            const auto expected = a.meaning * b.meaning;
            const i64 rows = 5 * size, cols = 3 * size, ld = 2 + std::max(rows, cols);
            const I skipped = 3;  // the first block row that isn't computed
            guarded<T> c(this->untouched(ld * std::max(rows, cols)));
            for (I i = 0; i < skipped; i++) {
              const I length = a.ends[i] - a.starts[i], first = a.starts[i] - I(base_a);
              const I* const columns = a.indices.data() + first;
              const T* const values = a.values.data() + first * size * size;
              const auto answer =
                  blocks ? routine_of<bsr_spmmd_ker, T, I>(layout == sparse::by_rows
                                                               ? "bsr_spmmd_row_major_ker"
                                                               : "bsr_spmmd_column_major_ker")(
                               nullptr, length, i, I(base_a), I(size), I(base_a), columns, values,
                               3, I(base_b), I(base_b), b.values.data(), b.starts.data(),
                               b.ends.data(), b.indices.data(), c.data(), I(ld))
                         : routine_of<csr_spmmd_ker, T, I>("csr_spmmd_ker")(
                               nullptr, length, i, I(base_a), columns, values, 3, I(base_b),
                               b.values.data(), b.starts.data(), b.ends.data(), b.indices.data(),
                               c.data(), layout, I(ld));
              EXPECT_EQ(answer, sparse::success);
            }
            for (i64 i = 0; i < std::max(rows, cols); i++)
              for (i64 j = 0; j < ld; j++) {
                const i64 row = layout == sparse::by_rows ? i : j,
                          col = layout == sparse::by_rows ? j : i;
                const bool inside = row < skipped * size && col < cols;
                ASSERT_EQ(c[i * ld + j], inside ? expected(row, col) : T(77))
                    << size << ' ' << layout << ": " << row << ' ' << col;
              }
          }
}

// C := alpha*A*B + beta*C under both argument lists, in two slices. Without beta the old C is not
// read.
TYPED_TEST(SparseBlocks, MeetDenseMatrices) {
  USE_TYPES;
  const T alpha = some_scalar<T>();
  for (const i64 size : {1, 2, 3, 4, 5, 8, 9})
    for (const std::uint32_t base : {0, 1})
      for (const std::uint32_t layout : this->layouts)
        for (const i64 cols : {0, 1, 2, 3, 7, 12})
          for (const T beta : {T(0), some_scalar<T>()}) {
            sample<T, I> a({sparse::bsr, base, size}, 5, 4);
            const i64 b_rows = 4 * size, c_rows = 5 * size;
            const bool by_rows = layout == sparse::by_rows;
            for (const bool tight : {false, true}) {
              // Only the first argument list tells B's leading dimension from C's.
              const i64 ld = by_rows ? cols + (!tight && base) : tight ? 6 * size : 5 * size + 2;
              const auto arranged = [&](const dense<T>& m, i64 more = 0) {
                return with_gaps(op(by_rows ? 'T' : 'N', m), ld + more);
              };
              const auto right = whole_matrix<T>(b_rows, cols, 4), b = arranged(right, !tight);
              const auto old = old_matrix(beta, c_rows, cols, c_rows);
              guarded<T> c(arranged(old).cells);
              for (const auto& [first, end] : {std::pair<I, I>{0, 3}, {3, 3}, {3, 5}}) {
                const I by_columns = !by_rows;
                const auto answer =
                    tight ? routine_of<bsr_col_row_gemv_ker, T, I>("bsr_col_row_gemv_ker")(
                                first, end, 6, I(base), I(cols), I(size), pass(beta), pass(alpha),
                                c.data(), b.data(), a.values.data(), a.starts.data(),
                                a.indices.data(), I(base), by_columns)
                          : routine_of<compute_bsrgemm_rows, T, I>("compute_bsrgemm_rows")(
                                first, end, nullptr, I(cols), I(size), I(base), a.starts.data(),
                                a.indices.data(), a.values.data(), pass(alpha), by_columns,
                                b.data(), I(b.ld), pass(beta), c.data(), I(ld), I(base));
                EXPECT_EQ(answer, sparse::success);
              }
              expect_equal(c, arranged(sum(alpha, a.meaning * right, beta, old)).cells,
                           testing::Message() << size << ' ' << layout << ' ' << cols);
            }
          }
}

// Also with blocks of a negative order, when the number of rows seems to be positive.
TYPED_TEST(SparseBlocks, SlicesThatEndBeforeTheyBeginAreEmpty) {
  USE_TYPES;
  const T beta(0);
  guarded<T> c({T(7)});
  for (const I by_columns : {0, 1}) {
    routine_of<compute_bsrgemm_rows, T, I>("compute_bsrgemm_rows")(
        3, 1, nullptr, 1, -2, 0, nullptr, nullptr, nullptr, pass(beta), by_columns, nullptr, 1,
        pass(beta), c.data(), 1, 0);
    routine_of<bsr_col_row_gemv_ker, T, I>("bsr_col_row_gemv_ker")(
        3, 1, 1, 0, 1, -2, pass(beta), pass(beta), c.data(), nullptr, nullptr, nullptr, nullptr, 0,
        by_columns);
  }
  EXPECT_EQ(c[0], T(7));
}

// An element's bits depend neither on the layouts nor on the number of columns.
TYPED_TEST(SparseBlocks, HaveOneOrderOfAdditions) {
  USE_TYPES;
  const T alpha = random_values<T>(1, 8)[0], beta = random_values<T>(1, 9)[0];
  for (const i64 size : {1, 2, 3, 4, 5, 8, 9}) {
    sample<T, I> a({sparse::bsr, 0, size}, 5, 4);
    for (T& value : a.values) value = value * alpha;
    std::vector<T> turned = a.values;
    for (i64 k = 0; k < a.nnz(); k++)
      routine_of<copy_blocks_0t, T, I>("copy_blocks_0t")(I(size), &turned[k * size * size],
                                                         &turned[k * size * size]);
    const i64 n = 7, rows = 5 * size;
    const auto x = random_values<T>(rows * n, 4), y = random_values<T>(rows * n, 5);
    std::vector<T> first;
    for (const std::uint32_t layout : this->layouts)
      for (const bool by_columns : {false, true})
        for (const i64 cols : {n, i64(1)}) {
          std::vector<T> b(x), c(y);
          if (layout == sparse::by_columns)
            for (i64 i = 0; i < rows; i++)
              for (i64 j = 0; j < n; j++)
                b[i + j * rows] = x[i * n + j], c[i + j * rows] = y[i * n + j];
          const I ld = I(layout == sparse::by_rows ? n : rows);
          routine_of<compute_bsrgemm_rows, T, I>("compute_bsrgemm_rows")(
              0, 5, nullptr, I(cols), I(size), by_columns, a.starts.data(), a.indices.data(),
              by_columns ? turned.data() : a.values.data(), pass(alpha),
              layout == sparse::by_columns, b.data(), ld, pass(beta), c.data(), ld, 0);
          if (first.empty()) first = c;
          for (i64 i = 0; i < rows; i++)
            for (i64 j = 0; j < cols; j++)
              ASSERT_TRUE(same_bits(c[this->place(layout, ld, i, j)], first[i * n + j]))
                  << size << ' ' << layout << ' ' << by_columns << ' ' << cols;
        }
  }
}

}  // namespace
