// The packed panels, element by element.
#include "gemm_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class GemmPanels : public testing::Test {};
TYPED_TEST_SUITE(GemmPanels, all_types);

constexpr i64 padded(i64 depth) {
  return (depth + 3) / 4 * 4;
}

// Where the panels hold something, what it is; all else must stay untouched.
template <class T>
std::vector<T> untouched(i64 count) {
  std::vector<T> cells(static_cast<std::size_t>(count));
  std::memset(static_cast<void*>(cells.data()), 0x5A, cells.size() * sizeof(T));
  return cells;
}

template <class T>
std::vector<T> expected_a(i64 stride, const dense<T>& a) {
  const i64 m = a.rows, k = a.columns;
  const i64 height = 16 / i64(sizeof(T));
  auto cells = untouched<T>((m + height - 1) / height * stride);
  for (i64 i = 0; i < (m + height - 1) / height * height; i++)
    for (i64 l = 0; l < padded(k); l++) {
      i64 lane = i % height;
      const bool full = i / height < m / height;
      if (std::is_same_v<T, float> && full && (lane == 1 || lane == 2)) lane = 3 - lane;
      cells[std::size_t(i / height * stride + l * height + lane)] = i < m && l < k ? a(i, l) : T(0);
    }
  return cells;
}

template <class T>
std::vector<T> expected_b(i64 stride, const dense<T>& b) {
  const i64 k = b.rows, n = b.columns;
  const i64 widest = is_complex<T> ? 4 : 8;
  auto cells = untouched<T>((n + widest - 1) / widest * stride);
  i64 first = 0, offset = 0;
  const auto panel = [&](i64 columns, i64 width) {
    for (i64 l = 0; l < padded(k); l++)
      for (i64 j = 0; j < width; j++)
        cells[std::size_t(offset + l * width + j)] = j < columns && l < k ? b(l, first + j) : T(0);
    first += columns;
  };
  for (; n - first >= widest; offset += stride) panel(widest, widest);
  if (!is_complex<T> && n - first >= 4) {
    panel(4, 4);
    offset += 4 * padded(k);
  }
  const i64 left = n - first;
  if (left > 0) panel(left, is_complex<T> ? left : left == 3 ? 4 : 2);
  return cells;
}

TYPED_TEST(GemmPanels, HoldTheirElementsInPlace) {
  using T = TypeParam;
  T alpha(3);
  if constexpr (is_complex<T>) alpha = {2, -1};
  for (const char letter : {'n', 't', 'c'})
    for (i64 size = 1; size <= 17; size++)
      for (const i64 k : {1, 3, 4, 6}) {
        if (!is_complex<T> && letter == 'c') continue;
        const char operation = char(letter - 32);
        const std::string what = letter + std::to_string(size) + " by " + std::to_string(k);
        const i64 stride_a = 16 / i64(sizeof(T)) * (padded(k) + 4);
        const i64 stride_b = (is_complex<T> ? 4 : 8) * (padded(k) + 4);
        const auto a = stored<T>(operation, size, k, 1), b = stored<T>(operation, k, size, 2);

        auto scaled = op(letter, a);
        for (T& value : scaled.cells) value = alpha * value;
        const auto in_a = expected_a(stride_a, scaled);
        guarded<T> panels_a(untouched<T>(i64(in_a.size())), 1);
        entry<gemm_copy_routine>(gemm_name<T>("", "_copya") + letter)(
            &size, &k, a.data(), &a.ld, panels_a.data(), &stride_a, &alpha);
        expect_equal(panels_a, in_a, "A " + what);

        const auto in_b = expected_b(stride_b, op(letter, b));
        guarded<T> panels_b(untouched<T>(i64(in_b.size())), 1);
        entry<gemm_copy_routine>(gemm_name<T>("", "_copyb") + letter)(
            &k, &size, b.data(), &b.ld, panels_b.data(), &stride_b, nullptr);
        expect_equal(panels_b, in_b, "B " + what);
      }
}

template <class R>
class GemmRealPanels : public testing::Test {};
TYPED_TEST_SUITE(GemmRealPanels, real_types);

TYPED_TEST(GemmRealPanels, TakeAComplexBInParts) {
  using R = TypeParam;
  using T = complex<R>;
  const auto copy_a = entry<blas::gemm_copya_ext<R>>(gemm_name<R>("", "_copya_ext"));
  const auto copy_b = entry<blas::gemm_copyb_ext<R>>(gemm_name<R>("", "_copyb_ext"));
  const i64 size = 13, k = 5, stride = 100;
  for (const char letter : {'N', 'T', 'C'})
    for (const T alpha : {T(1), T(2, -1)}) {
      const auto a = stored<R>(letter, size, k, 1);
      auto b = stored<T>(letter, k, size, 2);
      b(0, 0) = {std::numeric_limits<R>::infinity(), 1};  // passes where alpha is one
      const i64 ldb = 2 * b.ld;
      const auto in_a = expected_a(stride, op(letter, a));
      guarded<R> panels_a(untouched<R>(i64(in_a.size())));
      R* const list_a[] = {panels_a.data()};
      EXPECT_EQ(copy_a(4095, &letter, 0, 0, 0, &size, &k, a.data(), &a.ld, list_a, &stride), 1);
      EXPECT_EQ(copy_a(4096, &letter, 0, 0, 0, &size, &k, a.data(), &a.ld, list_a, &stride), 0);
      expect_equal(panels_a, in_a, "A");

      const auto op_b = op(letter, b);
      dense<R> real_part{k, size}, imaginary_part{k, size};
      for (i64 j = 0; j < size; j++)
        for (i64 l = 0; l < k; l++) {
          const T x = alpha == T(1) ? op_b(l, j) : alpha * op_b(l, j);
          real_part(l, j) = x.re, imaginary_part(l, j) = x.im;
        }
      const auto in_re = expected_b(stride, real_part), in_im = expected_b(stride, imaginary_part);
      guarded<R> re(untouched<R>(i64(in_re.size()))), im(untouched<R>(i64(in_im.size())));
      R* const list_b[] = {re.data(), im.data()};
      EXPECT_EQ(copy_b(1, &letter, 0, 0, 0, &k, &size, b.data(), &ldb, list_b, &stride, &alpha), 1);
      EXPECT_EQ(copy_b(4096, &letter, 0, 0, 0, &k, &size, b.data(), &ldb, list_b, &stride, &alpha),
                0);
      expect_equal(re, in_re, "real parts");
      expect_equal(im, in_im, "imaginary parts");
    }
}

}  // namespace
