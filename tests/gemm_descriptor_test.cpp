#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::test;
namespace blas = signature::blas;

std::string name(char precision, const char* routine) {
  return std::string("qvx_blas_tq9_") + precision + "gemm_" + routine;
}

gemm_descriptor bound(char precision) {
  gemm_descriptor d;
  std::memset(&d, 0xFF, sizeof d);
  EXPECT_EQ(entry<blas::gemm_zero_desc>(name(precision, "zero_desc"))(&d), 0);
  entry<blas::gemm_get_optimal_kernel>(name(precision, "get_optimal_kernel"))(&d);
  return d;
}

// The core's processor settings, put back at the end of a test.
class GemmDescriptor : public testing::Test {
 protected:
  ~GemmDescriptor() { core::processor() = before_; }

 private:
  core::processor_settings before_ = core::processor();
};

TEST_F(GemmDescriptor, CarriesTheTileOfItsPrecision) {
  const struct {
    char precision;
    i64 m_r, n_r, min_m;
    std::uint32_t modes;
  } rows[] = {
      {'s', 4, 8, 4, 0x7e}, {'d', 2, 8, 4, 0x7e}, {'c', 2, 4, 2, 0x6a}, {'z', 1, 4, 2, 0x6a}};
  for (const auto& row : rows) {
    const gemm_descriptor d = bound(row.precision);
    EXPECT_EQ(d.m_r, row.m_r);
    EXPECT_EQ(d.n_r, row.n_r);
    EXPECT_EQ(d.k_u, 4);
    EXPECT_EQ(d.min_m, row.min_m);
    EXPECT_EQ(d.mode_mask, row.modes);
    EXPECT_EQ(d.mb + d.nb + d.kb, 0);
    EXPECT_EQ(d.a_buf, nullptr);
  }
}

TEST_F(GemmDescriptor, ChoosesARecordByIndexOrProcessor) {
  const auto choose = entry<blas::gemm_get_kernel>(name('d', "get_kernel"));
  gemm_descriptor d = bound('d');
  EXPECT_EQ(d.kernel_index, 0);
  EXPECT_EQ(choose(1, &d), 0);
  EXPECT_EQ(d.kernel_index, 1);
  EXPECT_EQ(choose(2, &d), 1);
  EXPECT_EQ(d.kernel_index, 1);
  EXPECT_EQ(entry<blas::gemm_get_kernel>(name('s', "get_kernel"))(1, &d), 1);
  core::processor().microarchitecture = 66;
  EXPECT_EQ(bound('d').kernel_index, 1);
  EXPECT_EQ(bound('z').kernel_index, 0);
}

TEST_F(GemmDescriptor, ChoosesBlockSizes) {
  const struct {
    char precision;
    i64 n, k, nb, kb, small_mb, large_mb;
  } rows[] = {{'d', 100, 100, 104, 128, 384, 640},     {'d', 3, 300, 8, 152, 384, 640},
              {'d', 10000, 256, 5000, 256, 384, 640},  {'d', 8, 255, 8, 256, 384, 640},
              {'s', 8, 512, 8, 256, 768, 1280},        {'c', 5, 256, 8, 128, 320, 512},
              {'z', 10000, 1024, 2000, 128, 160, 256}, {'z', 10, 1025, 12, 256, 160, 256}};
  for (const auto& row : rows)
    for (const bool small : {true, false}) {
      core::processor().cache_size = small ? 4 << 20 : 8 << 20;
      gemm_descriptor d = bound(row.precision);
      d.get_blks_size(&row.n, &row.n, &row.k, &d);
      EXPECT_EQ(d.nb, row.nb) << row.precision << " " << row.n;
      EXPECT_EQ(d.kb, row.kb) << row.precision << " " << row.k;
      EXPECT_EQ(d.mb, small ? row.small_mb : row.large_mb) << row.precision;
    }
  // Sizes that the caller chose stay.
  gemm_descriptor d = bound('d');
  entry<blas::gemm_set_blks_size>(name('d', "set_blks_size"))(512, 0, 99, &d);
  const i64 size = 1000;
  d.get_blks_size(&size, &size, &size, &d);
  EXPECT_EQ(d.mb, 512);
  EXPECT_EQ(d.nb, 1000);
  EXPECT_EQ(d.kb, 99);
}

TEST_F(GemmDescriptor, CarvesItsBuffersFromOneBlock) {
  const memory_balance balance;
  const i64 size = 100;
  gemm_descriptor d = bound('d');
  d.get_blks_size(&size, &size, &size, &d);
  EXPECT_EQ(d.get_bufs_size(100, 106, &size, &size, &size, &d), 1);
  EXPECT_EQ(d.a_size, 0u);
  EXPECT_EQ(d.get_bufs_size(100, 107, &size, &size, &size, &d), 0);
  EXPECT_EQ(d.a_size, 80512u);
  EXPECT_EQ(d.a_stride, 200);
  EXPECT_EQ(d.b_size, 83712u);
  EXPECT_EQ(d.b_stride, 800);
  EXPECT_EQ(d.w_size, 6912u);

  void* base = &d;
  EXPECT_EQ(d.get_bufs(103, &base, &d), 1);
  EXPECT_EQ(base, nullptr);
  EXPECT_EQ(d.get_bufs(100, &base, &d), 0);
  ASSERT_NE(base, nullptr);
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(d.a_buf) % 4096, 0u);
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(d.b_buf) % 4096, 0u);
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(d.w_buf) % 128, 0u);
  std::memset(d.a_buf, 1, d.a_size);
  std::memset(d.w_buf, 2, d.w_size);
  std::memset(d.b_buf, 3, d.b_size);
  EXPECT_EQ(static_cast<char*>(d.a_buf)[d.a_size - 1], 1);
  EXPECT_EQ(static_cast<char*>(d.w_buf)[d.w_size - 1], 2);
  entry<blas::gemm_free_bufs>(name('d', "free_bufs"))(base);

  core::refuse_requests(1, 1);
  EXPECT_EQ(d.get_bufs(100, &base, &d), 0);
  EXPECT_EQ(base, nullptr);
}

template <class T>
class GemmScale : public testing::Test {};
TYPED_TEST_SUITE(GemmScale, all_types);

TYPED_TEST(GemmScale, ScalesTheBlockAndNothingElse) {
  using T = TypeParam;
  const i64 m = 5, n = 3, ldc = 7;
  const T infinite(std::numeric_limits<real_of<T>>::infinity());
  const auto scale = entry<blas::gemm_mscale<T>>(name(letter<T>, "mscale"));
  for (const T beta : {T(0), T(-0.0f), T(1), T(2), nan_value<T>()}) {
    const std::vector<T> before(std::size_t(ldc * n), beta == T(2) ? T(3) : infinite);
    guarded<T> c(before);
    scale(&m, &n, &beta, c.data(), &ldc);
    for (i64 i = 0; i < ldc * n; i++) {
      const T expected = i % ldc >= m || beta == T(1) ? before[0] : beta == T(0) ? T(0) : T(6);
      if (i % ldc < m && beta != beta)
        EXPECT_NE(c[i], c[i]);
      else
        EXPECT_TRUE(same_bits(c[i], expected)) << i;
    }
  }
}

}  // namespace
