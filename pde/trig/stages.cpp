// Init, commit and free.
#include <cmath>
#include <cstdio>

#include "pde/trig/core_transform.h"
#include "pde/trig/tables.h"
#include "pde/trig/trig.h"

namespace qvx::trig {
namespace {

// Fixed: callers read it among their numbers.
template <class R>
R standard_tolerance(i64 n) {
  return R(n) * R(sizeof(R) == 8 ? 1e-12 : 1e-5);
}

// Whether a boundary value is zero, within the tolerance.
template <class R>
bool vanishes(R value, message otherwise, const trig_transform& t, R tolerance) {
  if (!(std::fabs(value) > tolerance)) return true;
  char text[20];
  std::snprintf(text, sizeof(text), "%e", std::fabs(double(value)));
  report(otherwise, t, tolerance, text);
  return false;
}

template <class R>
bool boundary_vanishes(const R* f, const trig_transform& t, R tolerance) {
  if (t.type == dst1) {
    const bool first = vanishes(f[0], message::dst1_first_not_zero, t, tolerance);
    return vanishes(f[t.size], message::dst1_last_not_zero, t, tolerance) && first;
  }
  if (t.type == dct3) return vanishes(f[t.size], message::dct3_last_not_zero, t, tolerance);
  return vanishes(f[0], message::dst3_first_not_zero, t, tolerance);
}

template <class R>
i64 create_descriptor(dft_descriptor** handle, const trig_transform& t) {
  auto status = create(handle, t.size, R());
  if (!status) status = set(handle, dft::packed_format, dft::perm);
  if (!status && t.threads > 1) status = set(handle, dft::number_of_user_threads, t.threads);
  if (!status) status = qvx_dft_dfti_commit_descriptor_external(handle);
  return status_of<R>(status, t);
}

template <class R>
i64 prepare(const R* f, dft_descriptor** handle, trig_transform& t, R* numbers) {
  R& tolerance = numbers[0];
  const auto refuse = [&](message reason, i64 status) {
    report(reason, t, tolerance);
    return status;
  };
  if (t.status) return refuse(message::commit_at_wrong_stage, wrong_stage);
  if (t.size < 2) return refuse(message::size_too_small, invalid);
  if (t.type < dst1 || t.type > dst4) return refuse(message::unknown_type, invalid);

  i64 result = success;
  const bool has_boundary = t.type == dst1 || t.type == dct3 || t.type == dst3;
  if (has_boundary && tolerance < 0) {
    report(message::negative_tolerance, t, tolerance);
    tolerance = standard_tolerance<R>(t.size);
    result = corrected;
  }
  const bool zero_ends = !has_boundary || t.raw || boundary_vanishes(f, t, tolerance);
  if (t.threads < 0) {
    report<R>(message::negative_threads, t);
    t.threads = 1;
    result = corrected;
  }
  if (t.with_tables) {
    fill_tables(numbers, t);
    if (const i64 failed = create_descriptor<R>(handle, t)) return failed;
  }
  return result + (zero_ends ? success : boundary_not_zero);
}

}  // namespace

template <class R>
void init(i64 n, i64 type, trig_transform& t, R* numbers) {
  t.size = n;
  t.type = type;
  t.error_messages = t.warning_messages = 1;
  t.with_tables = t.message_set = t.threads = 1;
  t.raw = 0;
  t.status = success;
  numbers[0] = standard_tolerance<R>(n);
}

template <class R>
i64 commit(const R* f, dft_descriptor** handle, trig_transform& t, R* numbers) {
  return t.status = prepare(f, handle, t, numbers);
}

i64 free(dft_descriptor** handle, trig_transform& t) {
  t.status = in_progress;
  return t.status = status_of<double>(qvx_dft_dfti_free_descriptor_external(handle), t);
}

template void init(i64, i64, trig_transform&, float*);
template void init(i64, i64, trig_transform&, double*);
template i64 commit(const float*, dft_descriptor**, trig_transform&, float*);
template i64 commit(const double*, dft_descriptor**, trig_transform&, double*);

}  // namespace qvx::trig
