#include "level2_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Level2Symmetric : public testing::Test {};
TYPED_TEST_SUITE(Level2Symmetric, all_types);

// The whole matrix of a triangle: symmetric, for complex elements Hermitian.
template <class T>
dense<T> mirrored(const dense<T>& a, const triangle<T>& stored) {
  dense<T> result{a.rows, a.rows};
  for (i64 j = 0; j < a.rows; j++)
    for (i64 i = 0; i < a.rows; i++)
      if (i == j)
        result(i, j) = real(a(i, j));
      else
        result(i, j) = stored.has(i, j) ? a(i, j) : stored.has(j, i) ? conj(a(j, i)) : T(0);
  return result;
}

// The imaginary parts of a Hermitian diagonal may hold anything.
template <class T>
dense<T> random_hermitian(i64 n) {
  auto a = whole_matrix<T>(n, n);
  if constexpr (is_complex<T>)
    for (i64 i = 0; i < n; i++) a(i, i).im = NAN;
  return a;
}

const i64 orders[] = {0, 1, 2, 3, 4, 5, 7, 8, 9, 33, 70};

template <class T>
void check_products(storage kind, i64 width, const std::string& routine) {
  for (const i64 n : orders)
    for (const char uplo : std::string("UuLl"))
      for (const T beta : {T(0), T(1), T(-2)})
        for (const auto& [incx, incy] : strides) {
          const triangle<T> stored(kind, uplo, n, width);
          const auto a = random_hermitian<T>(n);
          const auto memory = stored.memory(a);
          const T alpha = n == 5 ? T(0) : some_factor<T>();
          const auto x = random_values<T>(n, 2, true);
          const auto y = old_values(beta, n);
          const auto source = spread(x, incx);
          guarded<T> target(spread(y, incy));
          if (kind == storage::full)
            entry<blas::symv<T>>(routine)(&uplo, &n, &alpha, memory.data(), &stored.ld,
                                          source.data(), &incx, &beta, target.data(), &incy);
          else if (kind == storage::packed)
            entry<blas::spmv<T>>(routine)(&uplo, &n, &alpha, memory.data(), source.data(), &incx,
                                          &beta, target.data(), &incy);
          else
            entry<blas::sbmv<T>>(routine)(&uplo, &n, &width, &alpha, memory.data(), &stored.ld,
                                          source.data(), &incx, &beta, target.data(), &incy);
          expect_equal(
              target, spread(product(alpha, mirrored(a, stored), x, beta, y), incy),
              routine + " " + uplo + std::to_string(n) + " width " + std::to_string(width));
        }
}

TYPED_TEST(Level2Symmetric, MatrixTimesVector) {
  using T = TypeParam;
  check_products<T>(storage::full, 0, name<T>(is_complex<T> ? "*hemv" : "x*symv"));
  check_products<T>(storage::packed, 0, name<T>(is_complex<T> ? "*hpmv" : "*spmv"));
  for (const i64 width : {0, 1, 2, 3, 4, 11, 100})
    check_products<T>(storage::band, width, name<T>(is_complex<T> ? "*hbmv" : "*sbmv"));
}

TYPED_TEST(Level2Symmetric, OneElementTakesAllTerms) {
  using T = TypeParam;
  const auto symv = entry<blas::symv<T>>(name<T>(is_complex<T> ? "*hemv" : "x*symv"));
  const i64 n = 11, one = 1, none = 0;
  const T alpha(2), beta(1);
  const auto a = random_hermitian<T>(n);
  const auto x = random_values<T>(n, 3, true);
  for (const char uplo : std::string("UL")) {
    const triangle<T> stored(storage::full, uplo, n);
    T y(5);
    symv(&uplo, &n, &alpha, stored.memory(a).data(), &stored.ld, x.data(), &one, &beta, &y, &none);
    EXPECT_EQ(y, total_product(alpha, mirrored(a, stored), x, T(5)));
  }
}

// A + alpha * x * y' in the triangle; the diagonal of a Hermitian result is real.
template <class T, class Alpha>
void add_outer_product(dense<T>& a, Alpha alpha, const std::vector<T>& x, const std::vector<T>& y,
                       bool hermitian = is_complex<T>) {
  for (i64 j = 0; j < a.rows; j++)
    for (i64 i = 0; i < a.rows; i++) {
      const T factor = y[std::size_t(j)];
      a(i, j) += alpha * x[std::size_t(i)] * (hermitian ? conj(factor) : factor);
      if constexpr (is_complex<T>)
        if (hermitian && i == j) a(i, j).im = 0;
    }
}

TYPED_TEST(Level2Symmetric, RankOneAndTwoUpdates) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto syr = entry<blas::syr<T>>(name<T>(is_complex<T> ? "*her" : "x*syr"));
  const auto spr = entry<blas::spr<T>>(name<T>(is_complex<T> ? "*hpr" : "*spr"));
  const auto syr2 = entry<blas::syr2<T>>(name<T>(is_complex<T> ? "*her2" : "x*syr2"));
  const auto spr2 = entry<blas::spr2<T>>(name<T>(is_complex<T> ? "*hpr2" : "*spr2"));
  for (const i64 n : orders)
    for (const char uplo : std::string("UuLl"))
      for (const auto& [incx, incy] : strides)
        for (const storage kind : {storage::full, storage::packed}) {
          const triangle<T> stored(kind, uplo, n);
          auto a = random_hermitian<T>(n);
          auto x = random_values<T>(n, 2, true), y = random_values<T>(n, 3, true);
          if (n > 2) x[1] = y[1] = y[2] = T(0);
          const auto u = spread(x, incx), v = spread(y, incy);
          const std::string what = uplo + std::to_string(n);

          const R real_alpha = -2;
          guarded<T> once(stored.memory(a));
          if (kind == storage::full)
            syr(&uplo, &n, &real_alpha, u.data(), &incx, once.data(), &stored.ld);
          else
            spr(&uplo, &n, &real_alpha, u.data(), &incx, once.data());
          auto updated = a;
          add_outer_product(updated, real_alpha, x, x);
          expect_equal(once, stored.memory(updated), "rank 1 " + what);

          T alpha(3);
          if constexpr (is_complex<T>) alpha.im = 2;
          guarded<T> twice(stored.memory(a));
          if (kind == storage::full)
            syr2(&uplo, &n, &alpha, u.data(), &incx, v.data(), &incy, twice.data(), &stored.ld);
          else
            spr2(&uplo, &n, &alpha, u.data(), &incx, v.data(), &incy, twice.data());
          add_outer_product(a, alpha, x, y);
          add_outer_product(a, conj(alpha), y, x);
          expect_equal(twice, stored.memory(a), "rank 2 " + what);
        }
}

TEST(Level2SymmetricPacked, ComplexUpdateWithoutConjugation) {
  using T = cfloat;
  const auto cspr = entry<blas::spr<T, T>>("qvx_lapack_ps_tq9_cspr");
  for (const i64 n : orders)
    for (const char uplo : std::string("UL"))
      for (const i64 stride : {1, -2}) {
        const triangle<T> stored(storage::packed, uplo, n);
        auto a = whole_matrix<T>(n, n);
        const auto x = random_values<T>(n, 2, true);
        const T alpha{2, -1};
        guarded<T> memory(stored.memory(a));
        cspr(&uplo, &n, &alpha, spread(x, stride).data(), &stride, memory.data());
        add_outer_product(a, alpha, x, x, false);
        expect_equal(memory, stored.memory(a), uplo + std::to_string(n));
      }
}

// Zeros in the vectors keep their columns from infinities elsewhere; alpha = 0 changes nothing, not
// even the diagonal's imaginary parts.
TYPED_TEST(Level2Symmetric, UpdatesAndZeros) {
  using T = TypeParam;
  const auto syr2 = entry<blas::syr2<T>>(name<T>(is_complex<T> ? "*her2" : "x*syr2"));
  const i64 n = 2, one = 1;
  const T x[] = {T(INFINITY), T(0)}, y[] = {T(1), T(0)}, alpha(1), zero(0);
  T diagonal(5);
  if constexpr (is_complex<T>) diagonal.im = 7;
  guarded<T> a({diagonal, T(1), T(2), diagonal});
  syr2("U", &n, &zero, x, &one, y, &one, a.data(), &n);
  const real_of<T> none = 0;
  entry<blas::syr<T>>(name<T>(is_complex<T> ? "*her" : "x*syr"))("U", &n, &none, x, &one, a.data(),
                                                                 &n);
  EXPECT_EQ(a[3], diagonal);
  syr2("U", &n, &alpha, x, &one, y, &one, a.data(), &n);
  EXPECT_FALSE(std::isfinite(real(a[0])));
  EXPECT_EQ(a[2], T(2));
  EXPECT_EQ(a[3], T(5));
}

template <class T>
class Level2Slices : public testing::Test {};
TYPED_TEST_SUITE(Level2Slices, real_types);

const i64 cuts[] = {0, 3, 4, 11, 12, 21};  // slices of uneven width

TYPED_TEST(Level2Slices, OfAProductAddUp) {
  using T = TypeParam;
  const auto slice = entry<blas::symv_kernel<T>>(name<T>("x*symv_kernel"));
  const i64 n = 21, clear = 1, keep = 0, one = 1;
  const T alpha = 2;
  const auto x = random_values<T>(n, 2, true);
  for (const char uplo : std::string("UL")) {
    const triangle<T> stored(storage::full, uplo, n);
    const auto a = whole_matrix<T>(n, n);
    const auto memory = stored.memory(a);
    std::vector<T> sum(std::size_t(n), T(0));
    for (int s = 0; s < 5; s++) {
      const i64 first = cuts[s] + 1, last = cuts[s + 1];
      guarded<T> part(std::vector<T>(std::size_t(n), T(NAN)));
      slice(&uplo, &n, &first, &last, &alpha, memory.data(), &stored.ld, x.data(), &clear,
            part.data());
      for (i64 i = 0; i < n; i++) {
        const bool reached = stored.upper ? i < last : i >= first - 1;
        ASSERT_EQ(std::isnan(part[i]), !reached) << uplo << first << " at " << i;
        if (reached) sum[std::size_t(i)] += part[i];
      }
    }
    EXPECT_EQ(sum, product(alpha, mirrored(a, stored), x, T(0), x));
    guarded<T> whole(x);
    slice(&uplo, &n, &one, &n, &alpha, memory.data(), &stored.ld, x.data(), &keep, whole.data());
    expect_equal(whole, product(alpha, mirrored(a, stored), x, T(1), x), "whole");
  }
}

// Threads that are left over come with columns beyond the last one, or before the first.
TYPED_TEST(Level2Slices, OfNoColumnsReachNothing) {
  using T = TypeParam;
  const auto slice = entry<blas::symv_kernel<T>>(name<T>("x*symv_kernel"));
  const i64 n = 5, clear = 1;
  const T alpha = 2;
  const struct {
    char uplo;
    i64 first, last;
  } ranges[] = {{'L', n + 3, n}, {'L', n + 3, n + 2}, {'U', 1, 0}, {'U', -2, -3}};
  for (const auto& range : ranges) {
    const auto old = random_values<T>(n);
    guarded<T> part(old);
    slice(&range.uplo, &n, &range.first, &range.last, &alpha, nullptr, &n, nullptr, &clear,
          part.data());
    expect_equal(part, old, range.uplo + std::to_string(range.first));
  }
}

TYPED_TEST(Level2Slices, OfAnUpdateMakeTheWhole) {
  using T = TypeParam;
  const auto syr = entry<blas::syr_in_thread<T>>(name<T>("x*syr_in_thread"));
  const auto syr2 = entry<blas::syr2_in_thread<T>>(name<T>("x*syr2_in_thread"));
  const i64 n = 21;
  const T alpha = 2;
  for (const char uplo : std::string("UL"))
    for (const i64 stride : {1, 2, -1}) {
      const triangle<T> stored(storage::full, uplo, n);
      auto a = whole_matrix<T>(n, n);
      auto x = random_values<T>(n, 2, true);
      const auto y = random_values<T>(n, 3, true);
      x[5] = 0;
      guarded<T> once(stored.memory(a)), twice(stored.memory(a));
      for (int s = 0; s < 5; s++) {
        const i64 first = cuts[s], count = cuts[s + 1] - first;
        const i64 offset = stored.upper ? first : n - cuts[s + 1];
        const i64 corner = stored.upper ? first * stored.ld : first * (stored.ld + 1);
        const auto seen = [&](const std::vector<T>& v) {
          return spread(std::vector<T>(v.begin() + (stored.upper ? 0 : first),
                                       v.begin() + (stored.upper ? cuts[s + 1] : n)),
                        stride);
        };
        syr(&uplo, &count, &alpha, seen(x).data(), &stride, once.data() + corner, &stored.ld,
            &offset);
        syr2(&uplo, &count, &alpha, seen(x).data(), &stride, seen(y).data(), &stride,
             twice.data() + corner, &stored.ld, &offset);
      }
      auto updated = a;
      add_outer_product(updated, alpha, x, x);
      expect_equal(once, stored.memory(updated), "rank 1");
      add_outer_product(a, alpha, x, y);
      add_outer_product(a, alpha, y, x);
      expect_equal(twice, stored.memory(a), "rank 2");
    }
}

// The panels of k columns: nothing outside them is read or written, no factor is a short cut.
template <class T>
struct panel {
  triangle<T> stored;
  i64 k;

  bool has(i64 i, i64 j) const {
    return stored.has(i, j) && (stored.upper ? j >= stored.n - k : j < k);
  }
  // The panel's elements, `outside` elsewhere.
  dense<T> cut(dense<T> a, T outside) const {
    for (i64 j = 0; j < a.rows; j++)
      for (i64 i = 0; i < a.rows; i++)
        if (!has(i, j)) a(i, j) = outside;
    return a;
  }
};

template <class T, class Check>
void for_panels(Check&& check) {
  for (const i64 n : {1, 2, 5, 8, 13, 30})
    for (const i64 k : {i64(1), i64(2), i64(3), i64(4), i64(7), n})
      for (const char uplo : std::string("UuLx"))
        if (k <= n) check(uplo, panel<T>{triangle<T>(storage::full, uplo, n), k});
}

std::string panel_name(char precision, const char* routine) {
  return std::string("qvx_lapack_ps_tq9_") + precision + routine;
}

TYPED_TEST(Level2Symmetric, PanelTimesVector) {
  using T = TypeParam;
  const auto symv =
      entry<blas::symv_nb<T>>(panel_name(letter<T>, is_complex<T> ? "hemv_nb" : "symv_nb"));
  const T alpha = some_factor<T>(), zero(0), nan = nan_value<T>();
  for_panels<T>([&](char uplo, const panel<T>& p) {
    const i64 n = p.stored.n;
    const auto a = random_hermitian<T>(n);
    const auto x = random_values<T>(n, 2, true);
    const auto memory = p.stored.memory(p.cut(a, nan));
    for (const T beta : {T(0), T(-1)}) {
      const auto y = old_values(beta, n);
      guarded<T> target(y);
      symv(&uplo, &n, &p.k, &alpha, memory.data(), &p.stored.ld, x.data(), nullptr, &beta,
           target.data());
      expect_equal(target, product(alpha, mirrored(p.cut(a, T(0)), p.stored), x, beta, y),
                   uplo + std::to_string(n) + " panel " + std::to_string(p.k));
    }
  });
  const i64 n = 1, none = 0;
  T y(5);
  symv("U", &n, &none, &alpha, &nan, &n, &alpha, nullptr, &zero, &y);
  EXPECT_EQ(y, T(5));
  symv("U", &n, &n, &zero, &nan, &n, &alpha, nullptr, &zero, &y);
  EXPECT_TRUE(std::isnan(real(y)));
}

TYPED_TEST(Level2Symmetric, PanelUpdates) {
  using T = TypeParam;
  const auto syr2 =
      entry<blas::syr2_nb<T>>(panel_name(letter<T>, is_complex<T> ? "her2_nb" : "syr2_nb"));
  const auto syr2k =
      entry<blas::syr2k_nb<T>>(panel_name(letter<T>, is_complex<T> ? "her2k_nb" : "syr2k_nb"));
  for_panels<T>([&](char uplo, const panel<T>& p) {
    const i64 n = p.stored.n;
    const std::string what = uplo + std::to_string(n) + " panel " + std::to_string(p.k);
    const auto a = whole_matrix<T>(n, n);
    const auto x = random_values<T>(n, 2, true), y = random_values<T>(n, 3, true);
    const auto inside = [&](const dense<T>& updated) {
      auto result = a;
      for (i64 j = 0; j < n; j++)
        for (i64 i = 0; i < n; i++)
          if (p.has(i, j)) result(i, j) = updated(i, j);
      return p.stored.memory(result);
    };

    for (const T alpha : {T(2), T(0)}) {
      guarded<T> found(p.stored.memory(a));
      syr2(&uplo, &n, &p.k, &alpha, x.data(), nullptr, y.data(), nullptr, found.data(),
           &p.stored.ld);
      auto updated = a;
      add_outer_product(updated, alpha, x, y);
      add_outer_product(updated, alpha, y, x);
      expect_equal(found, inside(updated), "rank 2 " + what);
    }

    for (const i64 terms : {0, 1, 3, 9}) {
      const auto b = with_gaps(whole_matrix<T>(n, terms, 5), n + 1),
                 c = with_gaps(whole_matrix<T>(n, terms, 6), n + 2);
      guarded<T> found(p.stored.memory(a));
      syr2k(&uplo, nullptr, &n, &terms, &p.k, nullptr, b.data(), &b.ld, c.data(), &c.ld, nullptr,
            found.data(), &p.stored.ld);
      const auto first = sum(T(-1), b * op('C', c), T(1), a);
      expect_equal(found, inside(sum(T(-1), c * op('C', b), T(1), first)), "rank 2k " + what);
    }
  });
}

}  // namespace
