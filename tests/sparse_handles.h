// What the tests of sparse handles share: routines by name, matrices in every format beside the
// dense ones that they stand for.
#pragma once

#include <algorithm>
#include <memory>

#include "qvx/sparse.h"
#include "sparse_support.h"

namespace qvx::test {

// The fixture of tests for each element type and integer width. Every test starts with USE_TYPES.
template <class Types>
class SparseTest : public testing::Test {
 protected:
  using T = typename Types::T;
  using I = typename Types::I;
  using handle = sparse_matrix_handle<I>;

  memory_balance balance_;
};
#define USE_TYPES                    \
  using T = typename TestFixture::T; \
  using I = typename TestFixture::I; \
  using handle [[maybe_unused]] = typename TestFixture::handle

template <class I>
const std::string width = sizeof(I) == 4 ? "_i4_tq9" : "_i8_tq9";

// routine_of<signature::sparse::set_value, T, I>("set_value"), routine_of<..., I>("destroy")
template <template <class, class> class Signature, class T, class I>
auto* routine_of(const std::string& stem) {
  return entry<Signature<T, I>>(std::string("qvx_sparse_") + letter<T> + "_" + stem + width<I>);
}
template <template <class> class Signature, class I>
auto* routine_of(const std::string& stem) {
  return entry<Signature<I>>("qvx_sparse_" + stem + width<I>);
}

// A scalar as the routines take it.
template <class T>
signature::sparse::scalar<T> pass(const T& value) {
  if constexpr (std::is_same_v<T, cdouble>)
    return &value;
  else
    return value;
}

template <class I>
struct destroyer {
  void operator()(sparse_matrix_handle<I>* handle) const {
    const auto destroy = routine_of<signature::sparse::destroy, I>("destroy");
    EXPECT_EQ(destroy(handle), sparse::success);
  }
};
template <class I>
using owned_handle = std::unique_ptr<sparse_matrix_handle<I>, destroyer<I>>;

// op(A) for the code of an operation.
template <class T>
dense<T> op(std::uint32_t operation, const dense<T>& a) {
  return op("NTC"[operation - sparse::plain], a);
}

// How a matrix is stored.
struct storage {
  sparse::format format = sparse::csr;
  std::uint32_t base = 0;
  i64 size = 1;              // of blocks
  bool gaps = false;         // two arrays of pointers, and strangers also between the rows
  std::uint32_t layout = 0;  // of blocks; 0: the one that goes with the base

  std::uint32_t block_layout() const {
    return layout ? layout : base == 0 ? sparse::by_rows : sparse::by_columns;
  }
  friend void PrintTo(const storage& s, std::ostream* out) {
    *out << "format " << s.format << " base " << s.base << " size " << s.size << " gaps " << s.gaps
         << " layout " << s.layout;
  }
};

// A random sparse matrix of small whole numbers, some places stored twice, with the arrays for a
// handle. Rows and columns are those of blocks.
template <class T, class I>
struct sample {
  storage as;
  I rows, cols;
  std::vector<I> starts, ends, indices;  // of COO: the row of each entry in `starts`
  std::vector<T> values;
  dense<T> meaning{i64(rows) * as.size, i64(cols) * as.size};

  sample(const storage& how, i64 block_rows, i64 block_cols, unsigned seed = 1)
      : as(how), rows(I(block_rows)), cols(I(block_cols)) {
    std::mt19937 random(seed);
    const bool by_columns = as.format == sparse::csc;
    const I lines = by_columns ? cols : rows, length = by_columns ? rows : cols;
    if (as.format != sparse::coo) add_stranger();  // the first line needn't come first
    for (I i = 0; i < lines; i++) {
      if (as.format != sparse::coo) starts.push_back(I(indices.size() + as.base));
      for (unsigned k = i % 4 == 2 || length == 0 ? 0 : random() % 5; k > 0; k--) {
        const I j = I(random() % unsigned(length));
        if (as.format == sparse::coo) starts.push_back(I(i + as.base));
        add_block(random, by_columns ? j : i, by_columns ? i : j, I(j + as.base));
      }
      ends.push_back(I(indices.size() + as.base));
      if (as.gaps) {
        // Where a row without entries lies doesn't matter.
        if (starts.back() == ends.back()) starts.back() = ends.back() = I(1) << 29;
        add_stranger();
      }
    }
    if (as.format == sparse::coo) shuffle(random);
    if (!as.gaps && as.format != sparse::coo) starts.push_back(I(indices.size() + as.base));
  }

  I nnz() const { return I(indices.size()); }
  I* rows_end() { return as.gaps ? ends.data() : starts.data() + 1; }

  sparse::status create(sparse_matrix_handle<I>** handle) {
    using namespace signature::sparse;
    switch (as.format) {
      case sparse::coo:
        return routine_of<create_coo, T, I>("create_coo")(
            handle, as.base, rows, cols, nnz(), starts.data(), indices.data(), values.data());
      case sparse::bsr:
        return routine_of<create_bsr, T, I>("create_bsr")(
            handle, as.base, as.block_layout(), rows, cols, I(as.size), starts.data(), rows_end(),
            indices.data(), values.data());
      default:
        return routine_of<create_csr, T, I>(as.format == sparse::csr ? "create_csr" : "create_csc")(
            handle, as.base, rows, cols, starts.data(), rows_end(), indices.data(), values.data());
    }
  }
  owned_handle<I> handle() {
    sparse_matrix_handle<I>* made = nullptr;
    EXPECT_EQ(create(&made), sparse::success);
    return owned_handle<I>(made);
  }

 private:
  void add_stranger() {
    indices.push_back(I(1) << 30);
    values.insert(values.end(), std::size_t(as.size * as.size), nan_value<T>());
  }
  void add_block(std::mt19937& random, i64 row, i64 col, I index) {
    indices.push_back(index);
    const bool by_rows = as.size == 1 || as.block_layout() == sparse::by_rows;
    for (i64 a = 0; a < as.size; a++)
      for (i64 b = 0; b < as.size; b++) {
        values.push_back(random_value<T>(random, true));
        meaning(row * as.size + (by_rows ? a : b), col * as.size + (by_rows ? b : a)) +=
            values.back();
      }
  }
  void shuffle(std::mt19937& random) {
    for (std::size_t k = indices.size(); k > 1; k--) {
      const std::size_t other = random() % k;
      std::swap(starts[k - 1], starts[other]);
      std::swap(indices[k - 1], indices[other]);
      std::swap(values[k - 1], values[other]);
    }
  }
};

// What a handle's arrays stand for.
template <class T, class I>
dense<T> meaning_of(const sparse_matrix_handle<I>& a) {
  const i64 base = a.index_base;
  if (a.format == sparse::coo) {
    dense<T> result{a.rows, a.cols};
    const auto& entries = *static_cast<const sparse_coo_block<I>*>(a.arrays);
    for (I k = 0; k < a.nnz; k++)
      result(entries.row_indx[k] - base, entries.col_indx[k] - base) +=
          static_cast<const T*>(entries.values)[k];
    return result;
  }
  const auto& lines = *static_cast<const sparse_bsr_block<I>*>(a.arrays);
  const i64 size = a.format == sparse::bsr ? lines.block_size : 1;
  const bool turned = a.format == sparse::bsr && lines.block_layout;
  dense<T> result{a.rows * size, a.cols * size};
  for (i64 i = 0; i < (a.format == sparse::csc ? a.cols : a.rows); i++)
    for (i64 k = lines.rows_start[i] - base; k < lines.rows_end[i] - base; k++)
      for (i64 e = 0; e < size * size; e++) {
        const i64 row = i * size + (turned ? e % size : e / size);
        const i64 col = (lines.col_indx[k] - base) * size + (turned ? e / size : e % size);
        (a.format == sparse::csc ? result(col, row) : result(row, col)) +=
            static_cast<const T*>(lines.values)[k * size * size + e];
      }
  return result;
}

// Each format with both bases, one array of pointers or two, blocks of several sizes.
inline std::vector<storage> all_storages() {
  std::vector<storage> all;
  for (const std::uint32_t base : {0, 1}) {
    all.push_back({sparse::coo, base});
    for (const bool gaps : {false, true}) {
      all.push_back({sparse::csr, base, 1, gaps});
      all.push_back({sparse::csc, base, 1, gaps});
      for (const i64 size : {1, 2, 3}) all.push_back({sparse::bsr, base, size, gaps});
    }
  }
  all.push_back({sparse::bsr, 0, 2, false, 62});
  return all;
}

}  // namespace qvx::test
