// Sparse matrices whose rows vary in length, in a band or with columns anywhere: of random shapes,
// and as large as users have them.
#pragma once

#include <malloc.h>

#include <algorithm>
#include <climits>
#include <optional>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "support.h"

namespace qvx::bench {

// The heap keeps what is freed, since new pages would take longer than measuring.
inline const bool heap_keeps_pages = mallopt(M_MMAP_MAX, 0) && mallopt(M_TRIM_THRESHOLD, INT_MAX);

struct sparse_shape {
  i64 rows, columns, length;  // of an average row
  bool uneven = false;        // a quarter of the rows is empty, and a few are very long
  bool band = false;
  char triangle = 'g';  // l lower, u upper, each with its diagonal; g all of the matrix

  // Up to some `most` entries. A triangle is square.
  static sparse_shape draw(random_shapes& random, i64 most, char triangle = 'g') {
    sparse_shape s{random.size(1, 100'000), random.size(1, 100'000), random.size(1, 100)};
    s.rows = std::min(s.rows, most / s.length + 1);
    if (triangle != 'g') s.columns = s.rows;
    s.uneven = random.one_of({false, true}), s.band = random.one_of({false, true});
    s.triangle = triangle;
    return s;
  }
  std::string label() const {
    return std::to_string(rows) + "x" + std::to_string(columns) + "/" + std::to_string(length) +
           (uneven ? "/uneven" : "") + (band ? "/band" : "");
  }
  bool operator==(const sparse_shape&) const = default;
};

// The processor learns the rows of a small matrix by heart, but not so many. The last cache holds
// the first of these, the others come from memory. Their benchmarks' names begin with
// "unstructured/".
inline const sparse_shape unstructured[] = {
    {.rows = 60'000, .columns = 60'000, .length = 4, .band = true},
    {.rows = 500'000, .columns = 500'000, .length = 4},
    {.rows = 150'000, .columns = 150'000, .length = 15, .band = true},
};

// A matrix made from these arguments. It's kept until others are asked for, so neighbouring
// benchmarks share it.
template <class Matrix, class... Arguments>
Matrix& kept(const Arguments&... arguments) {
  static std::optional<Matrix> matrix;
  static std::tuple<Arguments...> made_from;
  if (!matrix || made_from != std::tie(arguments...))
    matrix.emplace(arguments...), made_from = {arguments...};
  return *matrix;
}

// Row i has the entries begin[i] to begin[i + 1] - 1 by ascending columns, counted from 0.
template <class T, class I>
struct sparse_rows {
  std::vector<I> begin{0}, columns;
  std::vector<T> values;

  explicit sparse_rows(const sparse_shape& s) {
    std::minstd_rand random(1);
    for (i64 i = 0; i < s.rows; i++) {
      const i64 kind = s.uneven ? i64(random() % 128) : 127;
      const i64 length = kind == 0   ? 30 * s.length
                         : kind < 32 ? 0
                                     : 1 + i64(random()) % (2 * s.length);
      if (s.triangle == 'u') put(i, T(1));
      i64 first = s.triangle == 'u' ? i + 1 : 0, last = s.triangle == 'l' ? i : s.columns;
      if (s.band) first = std::max(first, i - 2 * length), last = std::min(last, i + 2 * length);
      // One entry in each of so many stretches.
      const i64 count = std::min(length, last - first);
      for (i64 k = 0; k < count; k++) {
        const i64 from = first + (last - first) * k / count;
        put(from + i64(random()) % ((last - first) / count), T(real_of<T>(1e-6)));
      }
      if (s.triangle == 'l') put(i, T(1));
      begin.push_back(I(columns.size()));
    }
  }

 private:
  void put(i64 column, const T& value) { columns.push_back(I(column)), values.push_back(value); }
};

// The matrix in the cache, or from memory: then each call gets another copy.
template <class T, class I>
class sparse_operand {
 public:
  sparse_operand(const sparse_shape& shape, bool from_memory) {
    copies_.emplace_back(shape);
    const std::size_t bytes = copies_[0].values.size() * (sizeof(T) + sizeof(I)) + 10'000;
    if (from_memory) copies_.resize(std::size_t(place::bytes) / bytes + 1, copies_[0]);
  }
  const sparse_rows<T, I>& next() { return copies_[at_ = (at_ + 1) % copies_.size()]; }

 private:
  std::vector<sparse_rows<T, I>> copies_;
  std::size_t at_ = 0;
};

}  // namespace qvx::bench
