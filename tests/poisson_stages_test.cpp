// What the stages of Poisson problems leave in their arrays, check and say.
#include <functional>

#include "messages_support.h"
#include "poisson_support.h"
#include "qvx/dfti.h"

namespace qvx::test {
namespace {

constexpr const char* log_file = "QVX_Poisson_Library_Log.txt";

template <class R>
class PoissonStages : public testing::Test {};
TYPED_TEST_SUITE(PoissonStages, real_types);

// From position 13 on, where 0 stands for a word that stays as it was.
template <class P>
void expect_tables(P&& p, std::initializer_list<i64> wanted) {
  const i64 garbage = p.arrays.word(27 + 1);
  ASSERT_EQ(p.commit(), 0);
  i64 i = 13;
  for (const i64 value : wanted) {
    EXPECT_EQ(p.arrays.word(i), value ? value : garbage) << "position " << i;
    i += i == 20 ? 3 : 1;
  }
}

TYPED_TEST(PoissonStages, tables_have_their_places) {
  using R = TypeParam;
  expect_tables(grid_problem<R>({9, 5}, "ddpp", 1), {6, 15, 0, 0, 16, 29, 0, 0, 0, 0, 0, 0});
  expect_tables(grid_problem<R>({9, 5}, "nnpp", 1), {6, 15, 0, 0, 16, 29, 0, 0, 0, 0, 0, 0});
  expect_tables(grid_problem<R>({9, 5}, "dnpp", 1), {6, 15, 0, 0, 15, 29, 0, 0, 0, 0, 0, 0});
  expect_tables(grid_problem<R>({4, 5}, "ppdn", 1), {6, 11, 12, 18, 19, 22, 0, 0, 23, 26, 0, 0});
  expect_tables(grid_problem<R>({8, 5, 3}, "ddndpp", 1),
                {6, 14, 15, 20, 21, 34, 35, 43, 34, 34, 0, 0});
  expect_tables(grid_problem<R>({8, 8, 3}, "ppppdd", 1),
                {6, 14, 15, 23, 24, 30, 38, 44, 31, 37, 45, 51});
  expect_tables(sphere_problem<R>(true, 6, 5, 1, 1, 2, 1),
                {6, 13, 14, 20, 21, 25, 0, 0, 26, 30, 0, 0});
  sphere_problem<R> patch(false, 7, 5, 1, 1, 2, 1);
  EXPECT_EQ(patch.commit(), 0);
  EXPECT_EQ(patch.arrays->transforms[0], (poisson_table{22, 32}));
  EXPECT_EQ(patch.arrays->transforms[1], (poisson_table{0, 0}));
  EXPECT_EQ(patch.arrays.numbers[13], 0);  // the last place of the first table
}

TYPED_TEST(PoissonStages, inits_take_letters_in_either_case) {
  using R = TypeParam;
  grid_problem<R> p({3, 4}, "dNpX", 2);
  EXPECT_EQ(p.arrays.status, 0);
  const i64 wanted[] = {0, 1, 1, 0, 0, 1, 2, -1};
  for (i64 i = 0; i < 8; i++) EXPECT_EQ(p.arrays.word(i), wanted[i]) << i;
  EXPECT_EQ(p.arrays->message_set, 1);
  EXPECT_EQ(p.arrays->threads, core::threads().most);
  EXPECT_EQ(p.arrays.numbers[3], 2);
  EXPECT_EQ(p.arrays.numbers[4], R(sizeof(R) == 8 ? 1e-10 : 1e-4));
  EXPECT_EQ(grid_problem<R>({3, 4, 5}, "dddddd", 2).arrays.numbers[4], R(1e-10));

  const R pi = R(3.14159265358979323846);
  EXPECT_EQ(sphere_problem<R>(true, 4, 4, 1, R(1e-11), pi, 0).arrays->has_edges, 0);
  EXPECT_EQ(sphere_problem<R>(true, 4, 4, 1, 0, pi / 2, 0).arrays->has_edges, 1);
  EXPECT_EQ(sphere_problem<R>(false, 4, 4, 1, 0, pi, 0).arrays->has_edges, 1);
}

// Checks that a stage answers a change with a status and with a line in the log file.
template <class P>
struct refusals {
  const temporary_folder& folder;
  std::function<P()> create;
  i64 (P::*stage)();

  void operator()(std::function<void(P&)> change, i64 status, const std::string& line) const {
    SCOPED_TRACE(line);
    P p = create();
    p.arrays->error_messages = -1;
    if (stage == &P::solve) {
      EXPECT_EQ(p.commit(), 0);
    }
    change(p);
    EXPECT_EQ((p.*stage)(), status);
    EXPECT_EQ(p.arrays->status, status);
    const std::string text = folder.take(log_file);
    EXPECT_NE(text.find("message " + line + "\n"), std::string::npos) << text;
  }
};

TYPED_TEST(PoissonStages, commits_refuse_what_they_cannot_use) {
  using R = TypeParam;
  using grid = grid_problem<R>;
  using sphere = sphere_problem<R>;
  const memory_balance balance;
  const temporary_folder folder;
  const auto warn = [](auto& p) { p.arrays->warning_messages = -1, p.arrays->error_messages = 1; };

  const refusals<grid> rectangle = {folder, [] { return grid({8, 6}, "dddd", 1); }, &grid::commit};
  rectangle([](grid& p) { p.arrays->status = 5; }, -10000, "121");
  rectangle([](grid& p) { p.arrays->status = -9; }, -10000, "121");
  rectangle([](grid& p) { p.arrays->status = 9999; }, -10000, "121");
  rectangle([](grid& p) { p.arrays->sizes[0] = 0; }, -100, "13 0");
  rectangle([](grid& p) { p.arrays->sizes[1] = -2; }, -100, "18 -2");
  rectangle([](grid& p) { p.arrays->sides[0] = -1; }, -100, "87 -1");
  rectangle([](grid& p) { p.arrays->sides[3] = 3; }, -100, "99 3");
  rectangle([](grid& p) { p.arrays->sides[0] = 2; }, -100, "1171 2 0");
  rectangle([](grid& p) { p.arrays->sides[3] = 2; }, -100, "1177 0 2");
  rectangle([](grid& p) { p.arrays.numbers[0] = 0; }, -100, "54 0");
  rectangle([](grid& p) { p.arrays.numbers[1] = -1; }, -100, "59 -1");
  rectangle([](grid& p) { p.arrays.numbers[1] = nan_value<R>(); }, -100, "59 nan");
  rectangle([&](grid& p) { warn(p), p.arrays.numbers[3] = -1; }, 1, "171 -1");
  rectangle([](grid& p) { p.arrays->has_edges = 16, p.arrays->status = 9; }, -100, "79 16");
  rectangle([](grid& p) { p.arrays.numbers[1] = 0, p.arrays->status = 99; }, -100, "162 0");
  rectangle([](grid&) { core::refuse_requests(1, 1); }, -1000, "134 -1000");

  const refusals<grid> ring = {folder, [] { return grid({8, 6}, "pppp", 1); }, &grid::commit};
  ring([](grid&) { core::refuse_requests(1, 1); }, -1000, "142 -1000");

  const refusals<grid> box = {folder, [] { return grid({8, 6, 4}, "dddddd", 1); }, &grid::commit};
  box([](grid& p) { p.arrays->sizes[2] = 0; }, -100, "33 0");
  box([](grid& p) { p.arrays->has_edges = 64; }, -100, "83 64");
  box([](grid& p) { p.arrays->has_edges = -1; }, -100, "83 -1");
  box([](grid& p) { p.arrays->sides[4] = -1; }, -100, "107 -1");
  box([](grid& p) { p.arrays->sides[5] = -1; }, -100, "111 -1");
  box([](grid& p) { p.arrays->sides[5] = 2; }, -100, "1183 0 2");
  box([](grid& p) { p.arrays.numbers[2] = 0; }, -100, "74 0");
  box([](grid& p) { p.arrays.numbers[2] = 0, p.arrays->status = 9; }, -100, "197");

  const refusals<sphere> whole = {folder, [] { return sphere(true, 8, 6, 6, 0, 3, 1); },
                                  &sphere::commit};
  whole([](sphere& p) { p.arrays->status = 1; }, -10000, "124");
  whole([](sphere& p) { p.arrays->sizes[0] = 0; }, -100, "23 0");
  whole([](sphere& p) { p.arrays->sizes[1] = 0; }, -100, "28 0");
  whole([](sphere& p) { p.arrays->sizes[0] = 7; }, -100, "42 7");
  whole([](sphere& p) { p.arrays->warning_messages = 2; }, -100, "103 2");
  whole([](sphere& p) { p.arrays.numbers[0] = -1; }, -100, "64 -1");
  whole([](sphere& p) { p.arrays.numbers[1] = 0; }, -100, "69 0");
  whole([](sphere& p) { p.arrays.numbers[1] = 0, p.arrays->status = 9; }, -100, "185 0");
  whole([](sphere& p) { p.arrays.numbers[1] = nan_value<R>(), p.arrays->status = 9; }, -100,
        "185 nan");
  for (const i64 code : {9, 99}) whole([=](sphere& p) { p.arrays->status = code; }, -10000, "124");
  whole([](sphere&) { core::refuse_requests(1, 1); }, -1000, "142 -1000");
  core::refuse_requests(0, 0);
}

TYPED_TEST(PoissonStages, stage_codes_skip_steps) {
  using R = TypeParam;
  for (const i64 code : {0, 90, 900, 990, 9, 99, 909, 999}) {
    SCOPED_TRACE(code);
    grid_problem<R> p({4, 4}, "nnnn", 1);
    p.arrays->status = 990;
    ASSERT_EQ(p.commit(), 0);
    if (code % 10 == 0) p.free(), p.arrays.numbers[0] = p.lengths[0], p.arrays.numbers[1] = 1;
    p.arrays->status = code;
    const auto before = p.f;
    ASSERT_EQ(p.commit(), 0);
    // The node in the middle is only scaled, one on a side also takes its value and is halved.
    const R scaled = before[12] * (code / 100 ? 1 : R(1) / 16);
    EXPECT_EQ(p.f[12], scaled);
    EXPECT_EQ(p.f[10] == before[10] * (code / 100 ? 1 : R(1) / 16), code / 10 % 10 == 9);
  }
}

TYPED_TEST(PoissonStages, solves_report_failed_steps) {
  using R = TypeParam;
  using grid = grid_problem<R>;
  using sphere = sphere_problem<R>;
  const memory_balance balance;
  const temporary_folder folder;
  const auto lose_transform = [](auto& p) {
    p.arrays.handles[0]->commit_status = dft::uncommitted;
  };

  const refusals<grid> rectangle = {folder, [] { return grid({8, 6}, "dddd", 1); }, &grid::solve};
  rectangle([](grid& p) { p.arrays->status = -100; }, -10000, "121");
  rectangle([](grid& p) { p.arrays->spectra[0].first = 0; }, -10000, "121");
  rectangle([](grid& p) { p.free(); }, -10000, "121");
  rectangle([](grid& p) { p.arrays->sizes[1] = 0; }, -100, "18 0");
  rectangle([](grid& p) { p.arrays->sides[0] = 2; }, -100, "127 0");
  rectangle([](grid& p) { p.arrays->sides[0] = 200; }, -100, "127 0");
  rectangle(lose_transform, -100, "145");

  const refusals<grid> box = {folder, [] { return grid({8, 6, 4}, "dddddd", 1); }, &grid::solve};
  box([](grid& p) { p.free(); }, -10000, "121");
  box([](grid& p) { p.arrays->sizes[2] = 0; }, -100, "33 0");
  box(lose_transform, -100, "149 0 0");

  const refusals<sphere> band = {folder, [] { return sphere(true, 8, 6, 6, 1, 2, 1); },
                                 &sphere::solve};
  band([](sphere& p) { p.arrays->status = 9; }, -10000, "124");
  band([](sphere& p) { p.free(); }, -10000, "124");
  band([](sphere& p) { p.arrays->sizes[0] = 0; }, -100, "23 0");
  band([](sphere& p) { p.arrays->has_edges = 2; }, -100, "127 2");
  band([](sphere& p) { p.arrays->warning_messages = -1, p.arrays->transforms[0].last--; }, 1,
       "169");
}

// Nothing is left of a right-hand side at the poles.
TEST(PoissonStages, a_sphere_without_rings_has_no_solution) {
  sphere_problem<double> p(true, 4, 1, 6, 0, 3.14159265358979, 1);
  p.arrays->error_messages = 0;
  p.set([](double, double) { return 1; });
  ASSERT_EQ(p.commit(), 0);
  EXPECT_EQ(p.solve(), -100);
}

// A vanishing pivot: q makes the matrix singular.
TEST(PoissonStages, an_unsolvable_system_is_a_failure) {
  grid_problem<double> p({2, 2}, "nndd", -2);
  p.arrays->error_messages = p.arrays->warning_messages = 0;
  p.arrays.numbers[1] = 2;
  ASSERT_EQ(p.commit(), 1);
  EXPECT_EQ(p.solve(), -100);
}

TEST(PoissonStages, a_failed_release_is_reported) {
  const temporary_folder folder;
  const char* const transforms_log = "QVX_Trig_Transforms_Log.txt";
  const refusals<grid_problem<double>> rectangle = {
      folder,
      [] {
        return grid_problem<double>({8, 6}, "dddd", 1);
      },
      &grid_problem<double>::free};
  rectangle([](auto& p) { p.arrays->blocks[0].transform.error_messages = 0; }, -1000, "152 -1000");

  grid_problem<double> box({8, 6, 4}, "dddddd", 1);
  ASSERT_EQ(box.commit(), 0);
  box.arrays->error_messages = box.arrays->blocks[0].transform.error_messages = 0;
  qvx_dft_dfti_free_descriptor_external(&box.arrays.handles[0]);
  EXPECT_EQ(box.free(), -1000);

  for (const i64 messages : {-1, 0}) {
    sphere_problem<double> p(true, 8, 6, 6, 1, 2, 1);
    ASSERT_EQ(p.commit(), 0);
    p.arrays->error_messages = messages;
    // The second transform is gone already, and the block for its release holds garbage.
    qvx_dft_dfti_free_descriptor_external(&p.arrays.handles[1]);
    EXPECT_EQ(p.free(), -1000);
    EXPECT_EQ(p.arrays->status, -1000);
    EXPECT_EQ(
        folder.take(log_file),
        messages ? " message 10\nmessage 11\nmessage 176\nmessage 177 0 -1000\nmessage 178\n" : "");
    EXPECT_EQ(folder.take(transforms_log).empty(), messages == 0);
  }
}

TEST(PoissonStages, printers_show_every_set) {
  const temporary_folder folder;
  i64 integers[120];
  for (i64 i = 0; i < 120; i++) integers[i] = i;
  auto& p = *reinterpret_cast<poisson_problem*>(integers);
  p.error_messages = p.warning_messages = 0;
  const float numbers[] = {0, 0, 0, 0.5f};
  const auto print = [&](const std::string& set, i64 code) {
    poisson_entry<signature::poisson::print<float>>("s_pl_print_diagnostics_" + set)(
        &code, &p, numbers, nullptr, 0);
    return folder.take(log_file);
  };
  EXPECT_EQ(print("c", 22),
            " message 10\nmessage 11\nmessage 118 3 4 5 6 7 8 9\nmessage 119\nmessage 120\n");
  EXPECT_EQ(print("f", 904),
            " message 203\nmessage 205\nmessage 364 0.5\nmessage 365\n"
            "message 366\n");
  EXPECT_EQ(print("f", 10020),
            " message 203\nmessage 204\nmessage 1201 8 9\nmessage 1202\n"
            "message 1203\nmessage 1204\nmessage 1205\nmessage 1206\n");
  EXPECT_EQ(print("c", 10900), " message 10\nmessage 12\nmessage 190\nmessage 191\n");
  for (const i64 code : {33, -1, 10905})
    EXPECT_EQ(print("c", code),
              " message 10\nmessage 12\nmessage 197\nmessage 198\nmessage 199\n"
              "message 200\n");

  std::filesystem::create_directory(log_file);
  testing::internal::CaptureStdout();
  const i64 code = 12;
  poisson_entry<signature::poisson::print<float>>("s_pl_print_diagnostics_c")(&code, &p, numbers,
                                                                              nullptr, 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "message 0\nmessage 201\nmessage 202\n");
}

}  // namespace
}  // namespace qvx::test
