// Handles in other formats, and the products of two handles.
#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using namespace qvx::signature::sparse;

template <class Types>
class SparseProducts : public SparseTest<Types> {
 protected:
  using typename SparseTest<Types>::T, typename SparseTest<Types>::I,
      typename SparseTest<Types>::handle;

  // The status of a routine that makes a handle, which is given to the second argument.
  template <class Make>
  static std::uint32_t make(Make&& routine, owned_handle<I>* result) {
    handle* made = nullptr;
    const auto answer = routine(&made);
    EXPECT_EQ(made != nullptr, answer == sparse::success);
    result->reset(made);
    return answer;
  }
  static std::uint32_t to_csr(const handle* a, std::uint32_t operation, owned_handle<I>* result) {
    return make(
        [&](handle** to) { return routine_of<convert_csr, I>("convert_csr")(a, operation, to); },
        result);
  }
  static std::uint32_t to_bsr(const handle* a, i64 size, std::uint32_t layout,
                              std::uint32_t operation, owned_handle<I>* result) {
    return make(
        [&](handle** to) {
          return routine_of<convert_bsr, I>("convert_bsr")(a, I(size), layout, operation, to);
        },
        result);
  }
  static std::uint32_t product(std::uint32_t operation, const handle* a, const handle* b,
                               owned_handle<I>* result) {
    return make([&](handle** to) { return routine_of<spmm, I>("spmm")(operation, a, b, to); },
                result);
  }

  static constexpr std::uint32_t operations[] = {sparse::plain, sparse::transposed,
                                                 sparse::conjugate_transposed};
};
TYPED_TEST_SUITE(SparseProducts, all_kernels);

// The source's arrays and the source itself are gone before the result is read, unless the result
// borrows the caller's arrays.
TYPED_TEST(SparseProducts, EveryFormatBecomesCsr) {
  USE_TYPES;
  for (const storage& how : all_storages())
    for (const auto& [rows, cols] : {std::pair{5, 3}, {3, 6}, {0, 3}, {3, 0}})
      for (const std::uint32_t operation : this->operations) {
        SCOPED_TRACE(testing::PrintToString(how) + " " + std::to_string(operation));
        sample<T, I> a(how, rows, cols);
        auto source = a.handle();
        owned_handle<I> result;
        ASSERT_EQ(this->to_csr(source.get(), operation, &result), sparse::success);
        source.reset();
        const bool borrows = how.format == sparse::csr && !how.gaps && operation == sparse::plain;
        EXPECT_EQ(result->owns_arrays, !borrows);
        if (!borrows) std::fill(a.indices.begin(), a.indices.end(), I(-1));
        EXPECT_EQ(result->format, sparse::csr);
        EXPECT_EQ(result->index_base, how.base);
        EXPECT_TRUE(meaning_of<T>(*result) == op(operation, a.meaning));

        // A handle's own arrays aren't lent to another handle.
        owned_handle<I> again;
        ASSERT_EQ(this->to_csr(result.get(), sparse::plain, &again), sparse::success);
        if (!borrows) result.reset();
        EXPECT_TRUE(meaning_of<T>(*again) == op(operation, a.meaning));
      }
}

TYPED_TEST(SparseProducts, EveryFormatBecomesBsr) {
  USE_TYPES;
  for (const storage& how : all_storages())
    for (const std::uint32_t operation : this->operations)
      for (const i64 size : {1, 2, 3, 4}) {
        SCOPED_TRACE(testing::PrintToString(how) + " " + std::to_string(operation) + " " +
                     std::to_string(size));
        const bool tall = operation != sparse::plain;
        sample<T, I> a(how, tall ? 12 : 6, tall ? 6 : 12);
        auto source = a.handle();
        owned_handle<I> result;
        const std::uint32_t layout = how.block_layout();
        const bool divides = 6 * how.size % size == 0;
        ASSERT_EQ(this->to_bsr(source.get(), size, layout, operation, &result), divides ? 0u : 3u);
        EXPECT_EQ(this->to_bsr(source.get(), size, how.base ? 60 : 61, operation, &result), 6u);
        if (!divides) continue;
        ASSERT_EQ(this->to_bsr(source.get(), size, layout, operation, &result), 0u);
        source.reset();
        std::fill(a.indices.begin(), a.indices.end(), I(-1));
        const auto& arrays = *static_cast<sparse_bsr_block<I>*>(result->arrays);
        EXPECT_EQ(result->format, sparse::bsr);
        EXPECT_EQ(result->owns_arrays, 1);
        EXPECT_EQ(result->index_base, how.base);
        EXPECT_EQ(arrays.block_size, size);
        EXPECT_EQ(arrays.block_layout, layout != sparse::by_rows);
        EXPECT_TRUE(meaning_of<T>(*result) == op(operation, a.meaning));
      }
}

TYPED_TEST(SparseProducts, CsrArraysAreHandedOut) {
  USE_TYPES;
  const auto release = [](auto... arrays) { (qvx_serv_free(arrays), ...); };
  for (const storage& how : all_storages())
    for (const std::uint32_t operation : this->operations) {
      SCOPED_TRACE(testing::PrintToString(how) + " " + std::to_string(operation));
      sample<T, I> a(how, 5, 3);
      const auto source = a.handle();
      I rows, cols, borrowed, *pointers, *indices;
      T* values;
      const auto export_data = [&] {
        return routine_of<export_csr_data, T, I>("export_csr_data")(
            source.get(), operation, &rows, &cols, &pointers, &indices, &values, &borrowed);
      };
      ASSERT_EQ(export_data(), sparse::success);
      sparse_csr_block<I> block{1, 0, pointers, pointers + 1, indices, values};
      const handle read{.value_type = source->value_type,
                        .format = sparse::csr,
                        .index_base = how.base,
                        .rows = rows,
                        .cols = cols,
                        .arrays = &block};
      EXPECT_TRUE(meaning_of<T>(read) == op(operation, a.meaning));
      EXPECT_EQ(borrowed, pointers == a.starts.data());
      if (borrowed) continue;
      release(pointers, indices, values);
      core::refuse_requests(2, 1);
      EXPECT_EQ(export_data(), sparse::no_memory);
      EXPECT_TRUE(!pointers && !indices && !values && !borrowed);
      EXPECT_EQ(rows, 5 * how.size);
    }
}

TYPED_TEST(SparseProducts, ConversionsRefuse) {
  USE_TYPES;
  owned_handle<I> result;
  EXPECT_EQ(this->to_csr(nullptr, 10, &result), 1u);
  EXPECT_EQ(this->to_bsr(nullptr, 2, 60, 10, &result), 1u);
  for (const storage& how : all_storages()) {
    sample<T, I> a(how, 4, 4);
    const auto source = a.handle();
    EXPECT_EQ(this->to_bsr(source.get(), 0, how.block_layout(), 10, &result), 3u);
    void* const arrays = std::exchange(source->arrays, nullptr);
    EXPECT_EQ(this->to_csr(source.get(), 10, &result), 5u);
    EXPECT_EQ(this->to_bsr(source.get(), 2, how.block_layout(), 10, &result), 5u);
    source->arrays = arrays;

    for (const std::uint32_t operation : {10, 11})
      for (const bool blocks : {false, true})
        for (int request = 1, refused = 1; refused; request++) {
          core::refuse_requests(request, 1);
          const auto answer =
              blocks ? this->to_bsr(source.get(), 2, how.block_layout(), operation, &result)
                     : this->to_csr(source.get(), operation, &result);
          refused = answer == sparse::no_memory;
          EXPECT_TRUE(refused || answer == sparse::success);
        }
    core::refuse_requests(1, 0);
  }
}

// Blocks of more rows than 32 bits can count.
using SparseProductsOfLargeBlocks = SparseProducts<kernels_of<float, i32>>;
TEST_F(SparseProductsOfLargeBlocks, NeedNoRows) {
  constexpr i32 n = 5000000, size = 500, row = n - 2;
  std::vector<i32> pointers(std::size_t(n) + 1), columns = {7};
  std::fill(pointers.begin() + row + 1, pointers.end(), 1);
  std::vector<float> values(std::size_t(size) * size);
  values[2 * size + 3] = 5;
  sparse_bsr_block<i32> arrays{
      size, 0, pointers.data(), pointers.data() + 1, columns.data(), values.data()};
  const handle a{.value_type = sparse::single_real,
                 .format = sparse::bsr,
                 .rows = n,
                 .cols = n,
                 .arrays = &arrays};
  handle wide = a;
  wide.rows = 1;
  owned_handle<i32> result;
  EXPECT_EQ(to_csr(&wide, sparse::plain, &result), sparse::no_memory);
  for (const std::uint32_t operation : operations) {
    EXPECT_EQ(to_csr(&a, operation, &result), sparse::no_memory);
    EXPECT_EQ(to_bsr(&a, size / 2, sparse::by_rows, operation, &result), sparse::no_memory);
  }
  const auto expect_block = [&](i32 block_row, i32 column, i32 place, float value) {
    const auto& found = *static_cast<const sparse_bsr_block<i32>*>(result->arrays);
    EXPECT_EQ(found.rows_start[block_row], 0);
    EXPECT_EQ(found.rows_end[block_row], 1);
    EXPECT_EQ(found.rows_end[n - 1], 1);
    EXPECT_EQ(found.col_indx[0], column);
    EXPECT_EQ(static_cast<const float*>(found.values)[place], value);
  };
  ASSERT_EQ(to_bsr(&a, size, sparse::by_rows, sparse::transposed, &result), sparse::success);
  expect_block(7, row, 3 * size + 2, 5);
  ASSERT_EQ(product(sparse::transposed, &a, &a, &result), sparse::success);
  expect_block(7, 7, 3 * size + 3, 25);
}

// Both kinds of products, for all operations, with different bases and layouts, on several threads.
TYPED_TEST(SparseProducts, AreThoseOfDenseMatrices) {
  USE_TYPES;
  for (const sparse::format format : {sparse::csr, sparse::bsr})
    for (const i64 size : {1, 2, 5})
      for (const std::uint32_t base : {0, 1})
        for (const std::uint32_t operation : this->operations)
          for (const auto& [m, k, n] : {std::array{5, 4, 6}, {0, 3, 2}, {3, 0, 2}, {13, 9, 11}}) {
            if (format == sparse::csr && size > 1) continue;
            SCOPED_TRACE(std::to_string(format) + ' ' + std::to_string(size) + ' ' +
                         std::to_string(operation) + ' ' + std::to_string(m));
            core::threads().most = m > 10 ? 3 : 1;
            const bool turned = operation != sparse::plain;
            sample<T, I> left({format, base, size, m == 5}, turned ? k : m, turned ? m : k, 1);
            sample<T, I> right({format, 1 - base, size}, k, n, 2);
            const auto a = left.handle(), b = right.handle();
            const auto expected = op(operation, left.meaning) * right.meaning;

            owned_handle<I> c;
            ASSERT_EQ(this->product(operation, a.get(), b.get(), &c), sparse::success);
            EXPECT_EQ(c->index_base, 0u);
            EXPECT_EQ(c->owns_arrays, 1);
            EXPECT_EQ(c->format, format);
            EXPECT_TRUE(meaning_of<T>(*c) == expected);

            for (const std::uint32_t layout : {60, 61}) {
              const i64 ld = (layout == 60 ? n : m) * size + 1;
              guarded<T> dense(
                  std::vector<T>(std::size_t(ld * (layout == 60 ? m : n) * size), nan_value<T>()));
              const auto answer = routine_of<spmmd, T, I>("spmmd")(operation, a.get(), b.get(),
                                                                   layout, dense.data(), I(ld));
              if (format == sparse::csr && operation == 12) {
                EXPECT_EQ(answer, 6u);
                continue;
              }
              ASSERT_EQ(answer, sparse::success);
              for (i64 i = 0; i < m * size; i++)
                for (i64 j = 0; j < n * size; j++)
                  ASSERT_EQ(dense[layout == 60 ? i * ld + j : i + j * ld], expected(i, j));
            }
          }
  core::threads().most = 1;
}

// Blocks by columns that count from 0.
TYPED_TEST(SparseProducts, TakeUnusualLayouts) {
  USE_TYPES;
  sample<T, I> left({sparse::bsr, 0, 2, false, 62}, 4, 5, 1), right({sparse::bsr, 0, 2}, 4, 3, 2);
  const auto a = left.handle(), b = right.handle();
  const auto expected = op(sparse::transposed, left.meaning) * right.meaning;
  std::vector<T> dense(60);
  ASSERT_EQ((routine_of<spmmd, T, I>("spmmd")(11, a.get(), b.get(), 60, dense.data(), 6)), 0u);
  EXPECT_EQ(dense, op('T', expected).cells);
  owned_handle<I> c;
  ASSERT_EQ(this->product(11, a.get(), b.get(), &c), 0u);
  EXPECT_TRUE(meaning_of<T>(*c) == expected);
  ASSERT_EQ(this->to_bsr(a.get(), 2, 60, 10, &c), 0u);
  EXPECT_EQ(static_cast<sparse_bsr_block<I>*>(c->arrays)->block_layout, 0);
  EXPECT_TRUE(meaning_of<T>(*c) == left.meaning);
}

// The first thing that is wrong decides the status.
TYPED_TEST(SparseProducts, RefuseInOrder) {
  USE_TYPES;
  sample<T, I> csr({}, 3, 4), csr_too({}, 4, 4), csc({sparse::csc}, 3, 4), coo({sparse::coo}, 3, 4),
      bsr({sparse::bsr, 0, 2}, 3, 4), larger({sparse::bsr, 0, 3}, 4, 4);
  const auto a = csr.handle(), b = csr_too.handle(), c = csc.handle(), d = coo.handle(),
             e = bsr.handle(), f = larger.handle(), without_arrays = csr_too.handle(),
             other_type = csr_too.handle();
  void* const arrays = std::exchange(without_arrays->arrays, nullptr);
  other_type->value_type ^= 1;
  const struct {
    std::uint32_t operation;
    const handle *a, *b;
    std::uint32_t sparse_status, dense_status;
  } cases[] = {{10, nullptr, b.get(), 1, 1},
               {10, c.get(), nullptr, 1, 1},
               {10, a.get(), e.get(), 6, 6},
               {10, c.get(), c.get(), 6, 6},
               {10, d.get(), d.get(), 6, 6},
               {10, a.get(), other_type.get(), 6, 6},
               {11, a.get(), without_arrays.get(), 5, 5},
               {10, without_arrays.get(), a.get(), 5, 5},
               {10, e.get(), f.get(), 6, 6},
               {10, a.get(), a.get(), 3, 3},
               {11, a.get(), b.get(), 3, 3},
               {12, a.get(), b.get(), 3, 3},
               {12, a.get(), a.get(), 0, 6},
               {13, a.get(), a.get(), 6, 6},
               {10, a.get(), b.get(), 0, 0}};
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    owned_handle<I> result;
    EXPECT_EQ(this->product(row.operation, row.a, row.b, &result), row.sparse_status);
    std::vector<T> dense(16);
    const auto answer =
        routine_of<spmmd, T, I>("spmmd")(row.operation, row.a, row.b, 60, dense.data(), 4);
    EXPECT_EQ(answer, row.dense_status);
  }
  without_arrays->arrays = arrays;

  for (const auto* x : {a.get(), e.get()})
    for (const std::uint32_t operation : {11, 10})
      for (int request = 1, refused = 1; refused; request++) {
        owned_handle<I> result;
        const auto* y = operation == 11 ? x : x == e.get() ? nullptr : b.get();
        if (!y) break;
        core::refuse_requests(request, 1);
        const auto answer = this->product(operation, x, y, &result);
        refused = answer == sparse::no_memory;
        EXPECT_TRUE(refused || answer == sparse::success);
      }
  std::vector<T> dense(64);
  core::refuse_requests(2, 1);
  const auto answer = routine_of<spmmd, T, I>("spmmd")(11, e.get(), e.get(), 60, dense.data(), 8);
  EXPECT_EQ(answer, sparse::no_memory);
  core::refuse_requests(1, 0);
}

}  // namespace
