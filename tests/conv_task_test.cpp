// The life of tasks, and what they answer to faults.
#include <cstring>

#include "conv_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

const auto newtask = conv_entry<signature::newtask>("newtask");
const auto newtaskx = conv_entry<signature::newtaskx>("newtaskx");
const auto edittask = conv_entry<signature::edittask>("edittask");
const auto copytask = conv_entry<signature::copytask>("copytask");
const auto deletetask = conv_entry<signature::deletetask>("deletetask");
const auto exec = conv_entry<signature::exec>("exec");
const auto execx = conv_entry<signature::execx>("execx");

// Room for every array of these tests.
constexpr std::size_t room = 4096;

class ConvTask : public testing::Test {
 protected:
  ~ConvTask() {
    for (conv_task* task : tasks_) EXPECT_EQ(deletetask(&task), 0);
  }

  // Real, in double precision.
  conv_task* task(i32 kind, i32 mode, const indices& x, const indices& y, const indices& z) {
    conv_task* made = nullptr;
    EXPECT_EQ(newtask(&made, kind, 7, mode, conv::real_data, conv::double_, i32(x.size()), given(x),
                      given(y), given(z)),
              0);
    tasks_.push_back(made);
    return made;
  }

  std::vector<double> x_ = std::vector<double>(room, 1), y_ = x_, z_ = x_;

 private:
  memory_balance balance_;
  std::vector<conv_task*> tasks_;
};

TEST_F(ConvTask, RecordsKeepTheirOwnVectors) {
  indices x = {3, 4}, z = {5, 6}, stride = {1, 3};
  conv_task* task = nullptr;
  ASSERT_EQ(
      newtaskx(&task, 2, 7, 1, 0, 1, 2, x.data(), nullptr, z.data(), x_.data(), stride.data()), 0);
  x = z = stride = {};
  EXPECT_EQ(task->status, 0);
  EXPECT_EQ(task->aux_code, 7);
  EXPECT_EQ(task->data_precision, 1);
  EXPECT_EQ(task->internal_precision, 1);
  EXPECT_EQ(task->x_shape[1], 4);
  EXPECT_EQ(task->y_shape, nullptr);
  EXPECT_EQ(task->z_shape[0], 5);
  EXPECT_EQ(task->x_stride[1], 3);
  EXPECT_EQ(task->x_data, x_.data());
  EXPECT_EQ(task->start, nullptr);
  EXPECT_EQ(task->committed, 0);

  const indices start = {1, 2};
  EXPECT_EQ(edittask(task, conv::start_setting, start.data()), 0);
  conv_task* copy = nullptr;
  ASSERT_EQ(copytask(&copy, task), 0);
  for (i32* const vector : {task->start, task->x_stride})
    std::memset(vector, 0, sizeof(conv::vector));
  EXPECT_EQ(deletetask(&task), 0);
  EXPECT_EQ(task, nullptr);
  EXPECT_EQ(copy->start[1], 2);
  EXPECT_EQ(copy->x_shape[0], 3);
  EXPECT_EQ(copy->x_stride[1], 3);
  EXPECT_EQ(copy->x_data, x_.data());
  EXPECT_EQ(copy->decimation, nullptr);
  EXPECT_EQ(deletetask(&copy), 0);
  EXPECT_EQ(deletetask(&copy), 0);
}

TEST_F(ConvTask, Edits) {
  conv_task* const t = task(conv::convolve, conv::direct, {3}, {4}, {6});
  const struct {
    i32 setting, status;
  } rows[] = {{0, -2211},  {1, -2212},  {2, -2212},  {3, 0},     {4, 0},
              {5, 0},      {6, 0},      {7, -2212},  {8, -2212}, {9, 0},
              {10, -2212}, {19, -2212}, {20, -2211}, {-1, -2211}};
  const i32 value = 1;
  for (const auto& row : rows) {
    t->committed = 1;
    EXPECT_EQ(edittask(t, row.setting, &value), row.status) << row.setting;
    EXPECT_EQ(t->committed, 0);
  }
  EXPECT_EQ(t->aux_setting, 1);
  EXPECT_EQ(t->data_precision, conv::double_);
  EXPECT_EQ(t->internal_precision, conv::single);
  t->committed = 1;
  EXPECT_EQ(edittask(t, 3, nullptr), conv::null_argument);
  EXPECT_EQ(t->committed, 0);
}

TEST_F(ConvTask, MissingArguments) {
  const i32 n[] = {1, 1, 1, 1, 1, 1, 1, 1};
  conv_task *none = nullptr, *out = nullptr;
  EXPECT_EQ(newtask(nullptr, 1, 0, 0, 0, 0, 1, n, n, n), -5);
  EXPECT_EQ(newtask(&out, 1, 0, 0, 0, 0, 8, n, n, n), -2301);
  EXPECT_EQ(edittask(nullptr, 3, n), -5);
  EXPECT_EQ(copytask(&out, nullptr), -5);
  EXPECT_EQ(copytask(nullptr, task(1, 1, {1}, {1}, {1})), -5);
  EXPECT_EQ(deletetask(nullptr), -5);
  EXPECT_EQ(deletetask(&none), 0);
  EXPECT_EQ(exec(nullptr, n, nullptr, n, nullptr, z_.data(), nullptr), -5);
  EXPECT_EQ(execx(nullptr, n, nullptr, z_.data(), nullptr), -5);
  EXPECT_EQ(out, nullptr);
}

// A failed execution leaves its status; an earlier copy still runs.
TEST_F(ConvTask, StatusStays) {
  conv_task* const t = task(conv::convolve, conv::direct, {3}, {4}, {6});
  conv_task *copy = nullptr, *late = nullptr;
  const i32 value = 1;
  ASSERT_EQ(copytask(&copy, t), 0);
  EXPECT_EQ(exec(t, x_.data(), nullptr, y_.data(), nullptr, nullptr, nullptr), -2333);
  EXPECT_EQ(exec(t, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), -2333);
  EXPECT_EQ(execx(t, y_.data(), nullptr, z_.data(), nullptr), -2333);
  EXPECT_EQ(edittask(t, 3, &value), -2333);
  EXPECT_EQ(copytask(&late, t), -2333);
  EXPECT_EQ(late, nullptr);
  EXPECT_EQ(exec(copy, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), 0);
  EXPECT_EQ(copy->committed, 1);
  EXPECT_EQ(z_[2], 3);
  EXPECT_EQ(deletetask(&copy), 0);
}

// Faults in pairs: the one that counts comes first in the checks.
TEST_F(ConvTask, FaultsInTheirOrder) {
  const indices none;
  const struct {
    i32 status;
    bool x, y, z;
    indices nx, ny, nz, z_stride, start, step;
  } rows[] = {
      // Lines
      {-2331, false, true, true, {0}, {3}, {3}, {1}, none, none},
      {-2311, true, false, true, {0}, {3}, {3}, {1}, none, none},
      {-2332, true, false, true, {3}, {0}, {3}, {1}, none, none},
      {-2312, true, true, false, {3}, {-1}, {3}, {1}, none, none},
      {-2333, true, true, false, {3}, {3}, {0}, {1}, none, none},
      {-2313, true, true, true, {3}, {3}, {0}, {0}, none, none},
      {-2323, true, true, true, {3}, {3}, {1}, {0}, {99}, none},
      {-2302, true, true, true, {3}, {3}, {1}, {1}, {5}, {0}},
      {-2302, true, true, true, {3}, {3}, {1}, {1}, {-1}, none},
      {-2303, true, true, true, {3}, {3}, {1}, {1}, {4}, {0}},
      {-2303, true, true, true, {3}, {3}, {2}, {1}, {4}, none},
      {-2303, true, true, true, {3}, {3}, {3}, {1}, {0}, {1 << 30}},
      {-2311, true, true, true, none, {3}, {3}, none, none, none},
      {-2313, true, true, true, {3}, {3}, none, none, none, none},
      // Planes
      {-2331, false, false, true, {0, 3}, {3, 3}, {3, 3}, {1, 3}, none, none},
      {-2332, true, false, false, {0, 3}, {3, 3}, {3, 3}, {1, 3}, none, none},
      {-2333, true, true, false, {0, 3}, {3, 3}, {3, 3}, {1, 3}, none, none},
      {-2311, true, true, true, {0, 3}, {0, 3}, {3, 3}, {0, 3}, none, none},
      {-2312, true, true, true, {3, 3}, {0, 3}, {0, 3}, {0, 3}, none, none},
      {-2313, true, true, true, {3, 0}, {3, 3}, {0, 3}, {0, 3}, none, none},
      {-2323, true, true, true, {3, 0}, {3, 3}, {3, 3}, {0, 3}, {9, 0}, none},
      {-2302, true, true, true, {3, 0}, {3, 3}, {3, 3}, {1, 3}, {9, 0}, {0, 1}},
      {-2303, true, true, true, {3, 0}, {3, 3}, {3, 3}, {1, 3}, {3, 0}, none},
      {-2311, true, true, true, {3, 0}, {3, 3}, {3, 3}, {1, 3}, {0, 0}, none},
  };
  for (const i32 mode : {conv::direct, conv::by_fft})
    for (const auto& row : rows) {
      const i32 rank = i32(std::max(row.nx.size(), row.ny.size()));
      conv_task* t = nullptr;
      ASSERT_EQ(newtask(&t, conv::convolve, 0, mode, conv::real_data, conv::double_, rank,
                        given(row.nx), given(row.ny), given(row.nz)),
                0);
      if (!row.start.empty()) edittask(t, conv::start_setting, row.start.data());
      if (!row.step.empty()) edittask(t, conv::decimation_setting, row.step.data());
      EXPECT_EQ(exec(t, row.x ? x_.data() : nullptr, nullptr, row.y ? y_.data() : nullptr, nullptr,
                     row.z ? z_.data() : nullptr, given(row.z_stride)),
                row.status)
          << "row " << &row - rows << ", mode " << mode;
      EXPECT_EQ(deletetask(&t), 0);
    }
  EXPECT_EQ(z_, x_);
}

// Ranks outside 1 to 7, and the precisions that only higher ranks take.
TEST_F(ConvTask, RanksAndPrecisions) {
  const i32 n[] = {2, 1, 1}, single = conv::single;
  for (const i32 rank : {-1, 0}) {
    conv_task* t = nullptr;
    ASSERT_EQ(newtask(&t, 1, 0, 1, 0, 2, rank, n, n, n), 0);
    EXPECT_EQ(exec(t, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr), -2301);
    EXPECT_EQ(deletetask(&t), 0);
  }
  conv_task* const line = task(conv::convolve, conv::direct, {2}, {2}, {2});
  conv_task* const solid = task(conv::convolve, conv::direct, {2, 1, 1}, {2, 1, 1}, {2, 1, 1});
  for (conv_task* t : {line, solid}) edittask(t, conv::internal_precision_setting, &single);
  EXPECT_EQ(exec(line, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr), -2000);
  EXPECT_EQ(exec(line, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), -2000);
  EXPECT_EQ(exec(solid, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), 0);
  EXPECT_EQ(z_[1], 2);
}

// Kinds other than 1 and 2 correlate from 0 on.
TEST_F(ConvTask, KindsAndTheirStarts) {
  x_ = {1, 2, 4}, y_ = {1, 10, 100};
  const struct {
    i32 kind;
    double first;
  } rows[] = {{1, 1}, {2, 4}, {3, 421}, {0, 421}};
  for (const auto& row : rows)
    for (const i32 mode : {0, 1, 2, 3}) {
      conv_task* const t = task(row.kind, mode, {3}, {3}, {1});
      EXPECT_EQ(exec(t, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), 0);
      EXPECT_EQ(z_[0], row.first) << row.kind;
    }
}

// A task that runs through transforms keeps their plan, as long as it fits.
TEST_F(ConvTask, PlansFollowTheirTask) {
  const i32 n = 600, z = 601, precisions[] = {conv::single, conv::double_};
  const std::vector<float> ones(std::size_t(n), 1);
  std::vector<float> result(static_cast<std::size_t>(z));
  const auto run = [&](conv_task* t, i32 start) {
    ASSERT_EQ(edittask(t, conv::start_setting, &start), 0);
    ASSERT_EQ(exec(t, ones.data(), nullptr, ones.data(), nullptr, result.data(), nullptr), 0);
    for (i32 m = 0; m < z; m += 100)
      EXPECT_NEAR(result[std::size_t(m)], std::min(m + start + 1, 2 * n - 1 - m - start), 1e-3);
  };
  conv_task *t = nullptr, *copy = nullptr;
  ASSERT_EQ(newtask(&t, 1, 0, 2, 0, conv::single, 1, &n, &n, &z), 0);
  for (const i32 precision : precisions) {
    edittask(t, conv::internal_precision_setting, &precision);
    for (const i32 start : {0, 0, 300, 598}) run(t, start);
  }
  ASSERT_EQ(copytask(&copy, t), 0);
  EXPECT_EQ(deletetask(&t), 0);
  run(copy, 598);
  EXPECT_EQ(deletetask(&copy), 0);
}

// The mixed-case names reach the same routines through the core.
TEST_F(ConvTask, NamesInMixedCase) {
  const i32 n = 2, stride = -1, mode = conv::direct;
  x_ = {1, 2}, y_ = {1, 10};
  conv_task *t = nullptr, *copy = nullptr;
  ASSERT_EQ(conv_entry<signature::newtaskx>("NewTaskX")(&t, 1, 0, 2, 0, 2, 1, &n, &n, &n, x_.data(),
                                                        &stride),
            0);
  EXPECT_EQ(conv_entry<signature::edittask>("EditTask")(t, conv::mode_setting, &mode), 0);
  EXPECT_EQ(t->mode, mode);
  EXPECT_EQ(conv_entry<signature::copytask>("CopyTask")(&copy, t), 0);
  EXPECT_EQ(conv_entry<signature::execx>("ExecX")(copy, y_.data(), nullptr, z_.data(), nullptr), 0);
  EXPECT_EQ(z_[1], 21);
  EXPECT_EQ(conv_entry<signature::exec>("Exec")(t, x_.data(), nullptr, y_.data(), nullptr,
                                                z_.data(), &stride),
            0);
  EXPECT_EQ(z_[0], 12);
  for (conv_task* task : {t, copy})
    EXPECT_EQ(conv_entry<signature::deletetask>("DeleteTask")(&task), 0);
  EXPECT_EQ(conv_entry<signature::newtask>("NewTask")(nullptr, 1, 0, 2, 0, 2, 1, &n, &n, &n), -5);
}

i32 copy_attachment(conv_task*, void** copied, void* source) {
  *copied = qvx_serv_malloc(sizeof(i32), 64);
  std::memcpy(*copied, source, sizeof(i32));
  return 0;
}
i32 released = 0;
i32 release_attachment(conv_task*, void* buffer) {
  released += *static_cast<i32*>(buffer);
  return 0;
}
i32 refuse(conv_task*, void**, void*) {
  return 1;
}

TEST_F(ConvTask, Attachments) {
  conv_task* t = nullptr;
  conv_task* copy = nullptr;
  const i32 n = 1;
  ASSERT_EQ(newtask(&t, 1, 0, 1, 0, 2, 1, &n, &n, &n), 0);
  t->internal_buffer = qvx_serv_malloc(sizeof(i32), 64);
  *static_cast<i32*>(t->internal_buffer) = 5;
  EXPECT_EQ(copytask(&copy, t), -2230);
  t->copy_routine = &refuse;
  EXPECT_EQ(copytask(&copy, t), -2230);
  EXPECT_EQ(copy, nullptr);
  t->copy_routine = &copy_attachment;
  EXPECT_EQ(copytask(&copy, t), 0);
  EXPECT_NE(copy->internal_buffer, t->internal_buffer);
  copy->release_routine = &release_attachment;
  EXPECT_EQ(deletetask(&copy), 0);
  EXPECT_EQ(released, 5);
  EXPECT_EQ(deletetask(&t), -2240);
  EXPECT_EQ(t, nullptr);
}

// Every request for memory fails in its turn: nothing is written and nothing kept. The first one is
// for an array of the task's own, later ones may be for transforms.
TEST_F(ConvTask, RefusedMemory) {
  const i32 one = 1;
  conv_task* t = nullptr;
  core::refuse_requests(1, 1);
  EXPECT_EQ(newtask(&t, 1, 0, 1, 0, 2, 1, &one, &one, &one), -4);
  conv_task* const source = task(1, 1, {1}, {1}, {1});
  core::refuse_requests(1, 1);
  EXPECT_EQ(copytask(&t, source), -4);
  EXPECT_EQ(t, nullptr);

  const struct {
    i32 kind, mode;
    indices x, y, z, strides;
    int requests;  // at least
    std::vector<i32> statuses;
  } rows[] = {
      {conv::correlate, conv::direct, {9}, {20}, {28}, {2}, 2, {-2001}},
      {conv::convolve, conv::direct, {9}, {20}, {28}, {2}, 2, {-2001}},
      {conv::correlate, conv::direct, {4, 3}, {9, 9}, {9, 9}, {2, 20}, 2, {-2001}},
      {conv::convolve, conv::by_fft, {300}, {300}, {599}, {1}, 3, {-2001, -2800}},
      {conv::correlate, conv::by_fft, {9, 9}, {9, 9}, {17, 17}, {1, 20}, 4, {-2001, -2800}},
  };
  const std::vector<double> before = z_;
  for (const auto& row : rows)
    for (int request = 1;; request++) {
      ASSERT_EQ(newtask(&t, row.kind, 0, row.mode, 0, 2, i32(row.x.size()), row.x.data(),
                        row.y.data(), row.z.data()),
                0);
      core::refuse_requests(request, 1);
      const i32 status =
          exec(t, x_.data(), row.strides.data(), y_.data(), row.strides.data(), z_.data(), nullptr);
      core::refuse_requests(0, 0);
      EXPECT_EQ(deletetask(&t), 0);
      if (status == 0) {
        EXPECT_GT(request, row.requests);
        EXPECT_NE(z_, before);
        z_ = before;
        break;
      }
      EXPECT_EQ(std::count(row.statuses.begin(), row.statuses.end(), status), 1) << status;
      EXPECT_TRUE(request > 1 || status == -2001) << status;
      EXPECT_EQ(z_, before);
    }

  // Steps go without the copy that makes them faster.
  const i32 step = 2;
  conv_task* const steps = task(conv::correlate, conv::direct, {9}, {300}, {150});
  ASSERT_EQ(edittask(steps, conv::decimation_setting, &step), 0);
  for (const int request : {1, 2}) {
    core::refuse_requests(request, 1);
    EXPECT_EQ(exec(steps, x_.data(), nullptr, y_.data(), nullptr, z_.data(), nullptr), 0);
    EXPECT_EQ(z_[100], 9);
  }
  core::refuse_requests(0, 0);
}

// With strides of 0 a few values stand for any number of them. No memory holds what has to be made
// of these, also where its number of bytes is a small one modulo 2^64. The result uses all of them.
TEST_F(ConvTask, MoreThanFitsAnyMemory) {
  const i32 n = 1 << 30;
  const indices strides = {0, 0, 0}, start = {n - 1, n - 1, n - 1};
  for (const indices& lengths : {indices{n, n}, {n, n, n}})
    for (const i32 mode : {conv::direct, conv::by_fft}) {
      conv_task* const t = task(conv::convolve, mode, lengths, lengths, {1, 1, 1});
      EXPECT_EQ(edittask(t, conv::start_setting, start.data()), 0);
      EXPECT_EQ(exec(t, x_.data(), strides.data(), y_.data(), strides.data(), z_.data(), nullptr),
                -2001);
    }
}

}  // namespace
