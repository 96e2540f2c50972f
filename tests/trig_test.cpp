// Trigonometric transforms against their formulas, and what their stages check.
#include "messages_support.h"
#include "trig_support.h"

namespace qvx::test {
namespace {

constexpr const char* log_file = "QVX_Trig_Transforms_Log.txt";

template <class R>
class Trig : public testing::Test {};
TYPED_TEST_SUITE(Trig, real_types);

// Boundary values that have to be zero are, and n values of types that have no more.
template <class R>
std::vector<R> data_for(i64 n, i64 type) {
  auto f = random_values<R>(n + (type < trig::dct4), unsigned(n));
  if (type == trig::dst1 || type == trig::dst3) f[0] = 0;
  if (type == trig::dst1 || type == trig::dct3) f[std::size_t(n)] = 0;
  return f;
}

TYPED_TEST(Trig, transforms_have_their_formulas) {
  using R = TypeParam;
  const memory_balance balance;
  std::vector<i64> sizes = {64, 1000, 1001};
  for (i64 n = 2; n <= 17; n++) sizes.push_back(n);
  for (const i64 n : sizes)
    for (i64 type = 0; type < 6; type++) {
      const auto data = data_for<R>(n, type);
      trig_line<R> line(n, type);
      guarded<R> f(data, int(n) % 3);
      ASSERT_EQ(line.commit(f.data()), 0);
      // Several transforms in a row: there, back, and there once more without a scale.
      for (const bool forward : {true, false, true}) {
        SCOPED_TRACE(testing::Message() << "n " << n << " type " << type << " forward " << forward);
        const auto wanted = trig_formula(type, forward, n, f.data());
        const long double scale = line.t.raw ? 1 : forward ? 1.0L / n : 0.5L;
        ASSERT_EQ(forward ? line.forward(f.data()) : line.backward(f.data()), 0);
        long double most = 0, error = 0;
        for (i64 k = 0; k < f.size(); k++) {
          const long double value = wanted[std::size_t(k)] * scale;
          most = std::max(most, std::fabs(value));
          error = worse(error, std::fabs(value - f[k]));
        }
        // The first two types add up, the others don't lose anything.
        const double lost = type < trig::dct3 ? 4 + double(n) / 4 : 8;
        EXPECT_LE(error, most * lost * std::numeric_limits<R>::epsilon());
        // The unscaled DST-III works from the first element on, as if f began one earlier.
        line.t.raw = !forward && type != trig::dst3;
      }
    }
}

// What a division by small sines or a long sum loses grows with the length.
TYPED_TEST(Trig, long_lines_come_back_with_all_digits) {
  using R = TypeParam;
  for (const i64 n : {30000, 30001})
    for (i64 type = trig::dct3; type <= trig::dst4; type++) {
      const auto data = data_for<R>(n, type);
      auto f = data;
      trig_line<R> line(n, type);
      ASSERT_EQ(line.commit(f.data()), 0);
      ASSERT_EQ(line.forward(f.data()), 0);
      ASSERT_EQ(line.backward(f.data()), 0);
      double error = 0;
      for (std::size_t k = 0; k < f.size(); k++)
        error = worse(error, std::fabs(double(f[k]) - double(data[k])));
      EXPECT_LE(error, 20 * std::numeric_limits<R>::epsilon()) << "n " << n << " type " << type;
    }
}

TYPED_TEST(Trig, raw_dst3_begins_with_the_first_element) {
  using R = TypeParam;
  for (const i64 n : {7, 16})
    for (const bool forward : {true, false}) {
      std::vector<R> padded = random_values<R>(n + 1);
      guarded<R> f({padded.begin() + 1, padded.end()});
      trig_line<R> line(n, trig::dst3);
      line.t.raw = 1;
      ASSERT_EQ(line.commit(f.data()), 0);
      ASSERT_EQ(forward ? line.forward(f.data()) : line.backward(f.data()), 0);
      const auto wanted = trig_formula(trig::dst3, forward, n, padded.data());
      for (i64 k = 0; k < n; k++)
        EXPECT_NEAR(f[k], double(wanted[std::size_t(k) + 1]),
                    100 * std::numeric_limits<R>::epsilon());
    }
}

TYPED_TEST(Trig, only_the_scale_reaches_a_boundary_value) {
  using R = TypeParam;
  const i64 n = 8;
  struct {
    i64 type, place;
    R forward, backward;
  } const cases[] = {
      {trig::dst1, n, R(1) / n, 1}, {trig::dct3, n, R(1) / n, 0.5}, {trig::dst3, 0, R(1) / n, 0.5}};
  for (const auto& c : cases)
    for (const bool forward : {true, false}) {
      auto f = random_values<R>(n + 1);
      trig_line<R> line(n, c.type);
      line.numbers[0] = 2;
      ASSERT_EQ(line.commit(f.data()), 0);
      const R before = f[std::size_t(c.place)];
      ASSERT_EQ(forward ? line.forward(f.data()) : line.backward(f.data()), 0);
      EXPECT_EQ(f[std::size_t(c.place)], before * (forward ? c.forward : c.backward));
    }
}

TYPED_TEST(Trig, tables_are_rounded_once) {
  using R = TypeParam;
  for (const i64 n : {2, 9, 1000})
    for (i64 type = 0; type < 6; type++) {
      SCOPED_TRACE(testing::Message() << "n " << n << " type " << type);
      trig_line<R> line(n, type);
      std::vector<R> f(std::size_t(n) + 1);
      ASSERT_EQ(line.commit(f.data()), 0);
      std::vector<long double> wanted(std::size_t(line.numbers.size()), -77);
      const auto at = [&](i64 i) -> long double& { return wanted[std::size_t(i)]; };
      const long double h = 3.14159265358979323846L / n;
      at(0) = line.numbers[0];
      for (i64 k = 1; k <= n / 2; k++) {
        if (type == trig::dst1) at(k + 1) = std::sin(k * h);
        if (type != trig::dst1) at(2 * k) = std::cos(k * h), at(2 * k + 1) = std::sin(k * h);
        if (type > trig::dct1)
          at((type < trig::dct4 ? n : 2 * n) + 1 + k) = std::sin((k - .5L) * h);
      }
      for (i64 k = 1; k <= n && type >= trig::dct4; k++)
        at(n + 1 + k) = std::sin((k - .5L) * h / 2);
      for (i64 i = 0; i < line.numbers.size(); i++)
        EXPECT_NEAR(line.numbers[i], double(at(i)), std::numeric_limits<R>::epsilon()) << i;
    }
}

TYPED_TEST(Trig, commit_checks_and_corrects) {
  using R = TypeParam;
  struct {
    i64 n, type;
    R tolerance;
    i64 threads;
    R first, last;
    i64 raw, status;
  } const cases[] = {
      {1, 0, 1, 1, 0, 0, 0, -100},
      {-5, 0, 1, 1, 0, 0, 0, -100},
      {8, 6, 1, 1, 0, 0, 0, -100},
      {8, -1, 1, 1, 0, 0, 0, -100},
      {8, 0, -1, 1, 0, 0, 0, 10},
      {8, 1, -1, 1, 0, 0, 0, 0},
      {8, 0, -1, 1, 1, 0, 0, 11},
      {8, 0, -1, 1, 1, 1, 1, 10},
      {8, 0, 0.5, 1, 0.5, 0, 0, 0},
      {8, 0, 0.5, 1, 0, -1, 0, 1},
      {8, 2, 0.5, 1, 1, 0, 0, 0},
      {8, 2, 0.5, 1, 0, 1, 0, 1},
      {8, 3, 0.5, 1, 0, 1, 0, 0},
      {8, 3, 0.5, 1, 1, 0, 0, 1},
      {8, 4, 0.5, 1, 1, 1, 0, 0},
      {8, 1, 1, -3, 0, 0, 0, 10},
      {8, 1, 1, 0, 0, 0, 0, 0},
      {8, 1, 1, 3, 0, 0, 0, 0},
      {8, 2, nan_value<R>(), 1, 0, 9, 0, 0},
  };
  const memory_balance balance;
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    trig_line<R> line(c.n, c.type);
    EXPECT_EQ(line.status, 0);
    EXPECT_EQ(line.numbers[0], R(c.n) * R(sizeof(R) == 8 ? 1e-12 : 1e-5));
    line.t.error_messages = line.t.warning_messages = 0;
    line.t.threads = c.threads;
    line.t.raw = c.raw;
    line.numbers[0] = c.tolerance;
    std::vector<R> f(9);
    f[0] = c.first, f[8] = c.last;
    EXPECT_EQ(line.commit(f.data()), c.status);
    if (c.tolerance < 0 && c.type != trig::dct1) {
      EXPECT_EQ(line.numbers[0], R(8) * R(sizeof(R) == 8 ? 1e-12 : 1e-5));
    }
    EXPECT_EQ(line.t.threads, c.threads < 0 ? 1 : c.threads);
    // Only a clean commit lets a transform run.
    const auto before = f;
    if (c.status) {
      EXPECT_EQ(line.forward(f.data()), -10000);
      EXPECT_EQ(line.commit(f.data()), -10000);
      EXPECT_EQ(f, before);
    }
  }
}

TYPED_TEST(Trig, failures_leave_the_data_alone) {
  using R = TypeParam;
  const memory_balance balance;
  const auto data = data_for<R>(9, trig::dst1);
  auto f = data;
  for (i64 type = 0; type < 6; type++) {
    trig_line<R> line(9, type);
    line.t.error_messages = 0;
    ASSERT_EQ(line.commit(f.data()), 0);
    const auto refuses = [&](i64 status, bool forward) {
      EXPECT_EQ(forward ? line.forward(f.data()) : line.backward(f.data()), status);
      EXPECT_EQ(f, data) << "type " << type;
      line.t.status = 0;
    };
    line.t.type = 9;
    refuses(-100, true), refuses(-100, false);
    line.t.type = type;
    line.t.size = 0;
    refuses(-10000, true), refuses(-10000, false);
    line.t.size = 9;
    if (type >= trig::dct4) {
      core::refuse_requests(1, 1);
      refuses(-1000, true);
      core::refuse_requests(0, 0);
    }
    if (type > trig::dct1) {
      line.numbers[line.numbers.size() - 1] = 0;
      refuses(-200, true);
      EXPECT_EQ(line.backward(f.data()), 0);
      f = data;
    }
    line.handle->commit_status = dft::uncommitted;
    EXPECT_EQ(line.backward(f.data()), -1000);
    f = data;
  }
  trig_line<R> line(9, trig::dst1);
  line.t.error_messages = 0;
  core::refuse_requests(1, 1);
  EXPECT_EQ(line.commit(f.data()), -1000);
  core::refuse_requests(0, 0);
}

TYPED_TEST(Trig, without_tables_commit_only_checks) {
  using R = TypeParam;
  trig_line<R> line(8, trig::dct4);
  line.t.with_tables = 0;
  std::vector<R> f(8);
  EXPECT_EQ(line.commit(f.data()), 0);
  EXPECT_EQ(line.handle, nullptr);
  for (i64 i = 1; i < line.numbers.size(); i++) EXPECT_EQ(line.numbers[i], R(-77));
}

TYPED_TEST(Trig, runs_only_between_commit_and_free) {
  using R = TypeParam;
  trig_line<R> line(8, trig::dct4);
  line.t.error_messages = 0;
  std::vector<R> f(8);
  const auto refuses = [&] {
    EXPECT_EQ(line.forward(f.data()), -10000);
    line.t.status = 0;
    EXPECT_EQ(line.backward(f.data()), -10000);
    line.t.status = 0;
  };
  refuses();
  ASSERT_EQ(line.commit(f.data()), 0);
  EXPECT_EQ(line.forward(f.data()), 0);
  ASSERT_EQ(line.free(), 0);
  refuses();
}

TYPED_TEST(Trig, messages_go_where_the_switches_say) {
  using R = TypeParam;
  const temporary_folder folder;
  const bool wide = sizeof(R) == 8;
  const auto lines = [](std::initializer_list<std::string> wanted) {
    std::string text = "\n";
    for (const auto& line : wanted) text += "message " + line + "\n";
    return text + "\n";
  };
  const auto number = [&](int first_set, int offset) { return std::to_string(first_set + offset); };
  for (const i64 set : {1, 0}) {
    const int o = (wide ? 0 : 78) - (set ? 0 : 39);
    std::vector<R> f(1001);
    trig_line<R> line(1000, trig::dst1);
    line.t.message_set = set;
    line.t.error_messages = line.t.warning_messages = -1;
    line.numbers[0] = -1;
    f[0] = f[1000] = 1;
    EXPECT_EQ(line.commit(f.data()), 11);
    const std::string standard = wide ? " 1e-09" : " 0.01";
    EXPECT_EQ(folder.take(log_file),
              lines({"396", "398", number(467, o) + " -1", number(468, o), number(469, o),
                     number(470, o), number(471, o) + standard}) +
                  lines({"396", "398", number(472, o) + " 1.000000e+00", number(473, o) + standard,
                         number(474, o)}) +
                  lines({"396", "398", number(475, o) + " 1.000000e+00", number(476, o) + standard,
                         number(477, o)}));
    EXPECT_EQ(line.forward(f.data()), -10000);
    EXPECT_EQ(folder.take(log_file), lines({"396", "397", number(460, o), number(461, o) + " 11",
                                            number(462, o), number(463, o)}));
    line.t.error_messages = 1;
    testing::internal::CaptureStdout();
    EXPECT_EQ(line.commit(f.data()), -10000);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              lines({"396", "397", number(449, o) + " -10000", number(450, o)}));
    EXPECT_EQ(folder.take(log_file), "");
  }
}

TEST(TrigMessages, a_log_file_that_cannot_be_written_is_reported) {
  const temporary_folder folder;
  std::filesystem::create_directory(log_file);
  trig_line<double> line(1, trig::dst1);
  line.t.error_messages = -1;
  testing::internal::CaptureStdout();
  EXPECT_EQ(line.commit(nullptr), -100);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            std::string("message 0\nmessage 408 ") + log_file + "\nmessage 409\n");
}

TEST(Trig, names_have_twins) {
  for (const std::string name : {"d_forward", "s_commit", "free"})
    EXPECT_NE(core::find_entry(("qvx_pdett_tq9__" + name + "_trig_transform").c_str()), nullptr);
}

}  // namespace
}  // namespace qvx::test
