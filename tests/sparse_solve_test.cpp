// Triangular and diagonal solves with handles' arrays, row by row as the core runs them. Solutions
// are small whole numbers, and so that quotients are exact, the divisors are powers of two.
#include <numeric>

#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class Types>
class SparseSolve : public testing::Test {};
TYPED_TEST_SUITE(SparseSolve, all_kernels);

// A small matrix of whole numbers as the product of its factors, which are kept as LAPACK would.
template <class T>
struct factorised_block {
  dense<T> lu, product;
  std::vector<i64> pivots;

  factorised_block(i64 order, std::mt19937& random) : lu{order, order} {
    dense<T> lower{order, order}, upper{order, order};
    for (i64 i = 0; i < order; i++)
      for (i64 j = 0; j < order; j++) {
        lu(i, j) = i == j ? exact_divisor<T>(random) : T(real_of<T>(int(random() % 3) - 1));
        (i > j ? lower : upper)(i, j) = lu(i, j);
      }
    for (i64 i = 0; i < order; i++) lower(i, i) = T(1);
    product = lower * upper;
    for (i64 i = 0; i < order; i++) pivots.push_back(i + 1 + i64(random() % unsigned(order - i)));
    for (i64 i = order; i-- > 0;)
      for (i64 j = 0; j < order; j++)
        std::swap(product(i, j), product(pivots[std::size_t(i)] - 1, j));
  }
};

// A block triangle with its diagonal at the end of the lower rows or at the start of the upper
// ones.
template <class T, class I>
struct block_system {
  std::vector<T> values, lu;
  std::vector<i64> pivots;
  std::vector<I> starts, ends, columns;
  dense<T> matrix;

  // Diagonal blocks count whole or as triangles, whose other half is NaN.
  block_system(I rows, I order, I base, bool by_rows, bool lower, bool whole, bool unit)
      : matrix{rows * order, rows * order} {
    std::mt19937 random(7);
    for (I i = 0; i < rows; i++) {
      starts.push_back(base + I(columns.size()));
      std::vector<I> in_row;
      for (I j = lower ? 0 : rows - 1; j != i; lower ? j++ : j--)
        if (random() % 2) in_row.push_back(j);
      std::shuffle(in_row.begin(), in_row.end(), random);
      in_row.insert(lower ? in_row.end() : in_row.begin(), i);
      const factorised_block<T> own(order, random);
      lu.insert(lu.end(), own.lu.cells.begin(), own.lu.cells.end());
      pivots.insert(pivots.end(), own.pivots.begin(), own.pivots.end());
      for (const I j : in_row) {
        columns.push_back(j + base);
        std::vector<T> block(std::size_t(order * order), nan_value<T>());
        for (I r = 0; r < order; r++)
          for (I c = 0; c < order; c++) {
            const bool used = i != j || whole || (r == c ? !unit : (c < r) == lower);
            if (!used) continue;
            const T value = i != j   ? T(real_of<T>(int(random() % 3) - 1))
                            : whole  ? own.product(r, c)
                            : r == c ? exact_divisor<T>(random)
                                     : random_value<T>(random, true);
            block[std::size_t(by_rows ? r * order + c : r + c * order)] = value;
            if (i != j || !(whole && unit)) matrix(i * order + r, j * order + c) = value;
          }
        values.insert(values.end(), block.begin(), block.end());
      }
      for (I r = 0; unit && r < order; r++) matrix(i * order + r, i * order + r) = 1;
      ends.push_back(base + I(columns.size()));
    }
  }
};

template <class T>
void expect_solution(guarded<T>& y, const std::vector<T>& x, T alpha, double tolerance = 0) {
  for (i64 i = 0; i < y.size(); i++)
    ASSERT_LE(std::abs(widen(y[i]) - widen(alpha * x[std::size_t(i)])), tolerance) << i;
}

TYPED_TEST(SparseSolve, Triangles) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I rows = 5;
  for (const bool lower : {true, false})
    for (const I unit : {0, 1})
      for (const std::uint32_t type : {23, 25})
        for (const I order : {1, 2, 3, 5})
          for (const I by_columns : {0, 1}) {
            const I base = order % 2, n = rows * order;
            const bool whole = type == 25;
            const block_system<T, I> a(rows, order, base, !by_columns, lower, whole, unit);
            const auto x = random_values<T>(n, 3, true);
            std::vector<I> row_order(std::size_t(rows), 0);
            std::iota(row_order.begin(), row_order.end(), I(0));
            if (!lower) std::reverse(row_order.begin(), row_order.end());
            const auto &first = lower ? a.starts : a.ends, &second = lower ? a.ends : a.starts;
            const std::string triangle = lower ? "ntl" : "ntu";

            guarded<T> y(a.matrix * x);
            const sparse_diag_factors<T> factors = {a.lu.data(), a.pivots.data()};
            for (I pos = 0; pos < rows; pos++)
              EXPECT_EQ((routine_of<signature::sparse::bsr_nt_sv_ker, T, I>("bsr_" + triangle +
                                                                            "_sv_ker")(
                            unit, pos, order, by_columns, pass<T>(alpha), a.values.data(),
                            a.columns.data(), first.data(), row_order.data(), second.data(),
                            y.data(), y.data(), base, &factors, type, !by_columns)),
                        sparse::success);
            expect_solution(y, x, alpha);

            if (order == 1 && !whole) {
              guarded<T> by_row(a.matrix * x);
              for (I pos = 0; pos < rows; pos++)
                routine_of<signature::sparse::csr_nt_sv_ker, T, I>("csr_" + triangle + "_sv_ker")(
                    unit, pos, pass<T>(alpha), a.values.data(), a.columns.data(), first.data(),
                    row_order.data(), second.data(), by_row.data(), by_row.data(), base);
              expect_solution(by_row, x, alpha);
            }
            if (whole) {
              const memory_balance balance;
              guarded<T> at_once(a.matrix * x);
              const auto solve = [&] {
                return routine_of<signature::sparse::bsr_nt_sv_noopt, T, I>("bsr_nt_sv_noopt")(
                    rows, order, by_columns, pass<T>(alpha), a.values.data(), a.columns.data(),
                    a.starts.data(), a.ends.data(), at_once.data(), at_once.data(),
                    unit ? sparse::unit_diagonal : sparse::stored_diagonal, base,
                    lower ? 'L' : 'U');
              };
              for (const i64 refused : {1, 2}) {
                core::refuse_requests(refused, 1);
                EXPECT_EQ(solve(), sparse::no_memory);
              }
              core::refuse_requests(0, 0);
              EXPECT_EQ(solve(), sparse::success);
              expect_solution(at_once, x, alpha, sizeof(real_of<T>) == 8 ? 1e-9 : 1e-1);
            }
          }
}

TYPED_TEST(SparseSolve, NeitherTriangle) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T values[] = {T(1), T(5), T(4), T(2)};  // of two diagonal blocks the last one counts
  const I columns[] = {0, 0, 1, 1}, pointers[] = {0, 1, 4};
  guarded<T> x({T(1), T(6)});
  EXPECT_EQ((routine_of<signature::sparse::bsr_nt_sv_noopt, T, I>("bsr_nt_sv_noopt")(
                2, 1, 0, pass<T>(T(1)), values, columns, pointers, pointers + 1, x.data(), x.data(),
                sparse::stored_diagonal, 0, 'l')),
            sparse::success);
  expect_solution(x, {T(1), T(3)}, T(1));
}

TYPED_TEST(SparseSolve, Diagonals) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T alpha = some_scalar<T>();
  const I rows = 3, order = 4, columns = 5, n = rows * order;
  const block_system<T, I> a(rows, order, 0, false, true, true, false);
  const sparse_diag_factors<T> factors = {a.lu.data(), a.pivots.data()};
  auto diagonal = a.matrix;
  for (I i = 0; i < n; i++)
    for (I j = 0; j < n; j++)
      if (i / order != j / order) diagonal(i, j) = T(0);

  const auto x = random_values<T>(n, 3, true);
  for (const std::string letters : {"NTC", "ctn"}) {  // one for each block
    guarded<T> y(x);
    for (I r = 0; r < rows; r++) {
      const char letter = letters[std::size_t(r)];
      const auto right = op(letter, diagonal) * x;
      std::copy_n(right.data() + r * order, order, y.data() + r * order);
      routine_of<signature::sparse::bsr_ntd_sv_ker, T, I>("bsr_ntd_sv_ker")(
          letter, r, order, pass<T>(alpha), nullptr, y.data(), y.data(), &factors);
    }
    expect_solution(y, x, alpha);
  }

  for (const std::uint32_t layout : {sparse::by_rows, sparse::by_columns}) {
    const char letter = layout == sparse::by_rows ? 'T' : 'N';
    const auto many = whole_matrix<T>(n, columns, 3);
    guarded<T> solved(op(letter, diagonal * many).cells);
    for (I r = 0; r < rows; r++)
      routine_of<signature::sparse::bsr_ntd_sm_ker, T, I>("bsr_ntd_sm_ker")(
          r, rows, order, layout, columns, pass<T>(alpha), solved.data(), solved.data(), &factors);
    expect_solution(solved, op(letter, many).cells, alpha);
  }

  // Single entries: stored, missing, or taken for one.
  const std::vector<T> values = {alpha, alpha};
  const std::vector<I> column = {1, 1}, places = {1, 2};
  for (const char* stem : {"csr_ntd_sv_ker", "csr_ctd_sv_ker"}) {
    const bool conjugates = stem[4] == 'c';
    if (conjugates && !is_complex<T>) continue;
    const T one(1), d = conjugates ? conj(alpha) : alpha;
    T solution[] = {d * d, T(3)};
    const auto solve = routine_of<signature::sparse::csr_diagonal_sv_ker, T, I>(stem);
    solve(0, 0, pass<T>(one), values.data(), column.data(), nullptr, places.data(), solution,
          solution, 1);
    EXPECT_LT(std::abs(widen(solution[0]) - widen(d)), 1e-6);
    solve(1, 1, pass<T>(one), values.data(), column.data(), nullptr, places.data(), solution,
          solution, 1);
    EXPECT_EQ(solution[1], T(3));
    solve(0, 1, pass<T>(one), values.data(), column.data(), nullptr, places.data(), solution,
          solution, 1);
    EXPECT_FALSE(std::isfinite(real(solution[1])));
  }
}

// A block row without its diagonal block is divided by one or by zero, each part for itself.
TYPED_TEST(SparseSolve, MissingDiagonalBlocks) {
  using T = typename TypeParam::T;
  using I = typename TypeParam::I;
  const T one(1);
  const I row = 0, empty[] = {0, 0};
  for (const I unit : {1, 0}) {
    T y[] = {T(2), T(-3)};
    routine_of<signature::sparse::bsr_nt_sv_ker, T, I>("bsr_ntl_sv_ker")(
        unit, 0, 2, 0, pass<T>(one), nullptr, nullptr, empty, &row, empty, y, y, 0, nullptr, 25, 0);
    EXPECT_EQ(real(y[0]), unit ? 2 : std::numeric_limits<real_of<T>>::infinity());
    EXPECT_EQ(real(y[1]), unit ? -3 : -std::numeric_limits<real_of<T>>::infinity());
  }
  // In a matrix that hasn't been analysed it is the identity.
  const T values[] = {T(2), T(3)};
  const I columns[] = {0, 0}, pointers[] = {0, 1, 2};
  T y[] = {T(4), T(10)};
  routine_of<signature::sparse::bsr_nt_sv_noopt, T, I>("bsr_nt_sv_noopt")(
      2, 1, 0, pass<T>(one), values, columns, pointers, pointers + 1, y, y, 50, 0, 'L');
  EXPECT_EQ(y[1], T(4));
}

}  // namespace
