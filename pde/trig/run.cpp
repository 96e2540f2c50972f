// Forward and backward transforms.
#include "common/memory.h"
#include "pde/trig/core_transform.h"
#include "pde/trig/passes.h"
#include "pde/trig/tables.h"
#include "pde/trig/trig.h"

namespace qvx::trig {
namespace {

// Each gives the core's status. Whether the real transform goes forward or back is the type's
// affair.
template <class R>
std::int32_t run_dst1(R* x, i64 n, const tables<const R>& t, R scale, dft_descriptor** handle) {
  before_dst1(x, n, t.sines, scale);
  if (const auto failed = transform(handle, x)) return failed;
  after_dst1(x, n);
  return 0;
}

template <class R>
std::int32_t run_dct1(R* x, i64 n, const tables<const R>& t, R scale, dft_descriptor** handle) {
  const R first = before_dct1(x, n, t.rotations, scale);
  if (const auto failed = transform(handle, x)) return failed;
  after_dct1(x, n, first);
  return 0;
}

template <class R>
std::int32_t run_dct2(R* x, i64 n, const tables<const R>& t, R even, R odd,
                      dft_descriptor** handle) {
  before_dct2(x, n, even, odd);
  if (const auto failed = transform_back(handle, x)) return failed;
  after_dct2(x, n, t.rotations, t.halves);
  return 0;
}

template <class R>
std::int32_t run_dct3(R* x, i64 n, const tables<const R>& t, R even, R odd,
                      dft_descriptor** handle) {
  turn_opposites(x, n, t.rotations, t.halves);
  if (const auto failed = transform(handle, x)) return failed;
  after_dct3(x, n, even, odd);
  return 0;
}

template <class R>
std::int32_t run_type_4(R* x, i64 n, const tables<const R>& t, bool sine, R scale,
                        dft_descriptor** handle) {
  const R odd = sine ? -scale : scale;
  if (n % 2 == 0) {
    before_dct4(x, n, t.quarters, sine);
    if (const auto failed = transform(handle, x)) return failed;
    after_dct4(x, n, t.rotations, scale, odd);
    return 0;
  }
  const buffer<R> line(n);
  if (!line) return dft::no_memory;
  before_odd_dct4(x, n, line.get(), sine);
  if (const auto failed = transform(handle, line.get())) return failed;
  after_odd_dct4(line.get(), n, x, scale, odd);
  return 0;
}

// The last two types with a sine are those with a cosine of the reversed line, with every other
// sign changed.
template <class R>
std::int32_t run_type(bool forward, R* f, const trig_transform& transform, const R* numbers,
                      R scale, dft_descriptor** handle) {
  const i64 n = transform.size;
  const tables t(numbers, transform);
  switch (transform.type) {
    case dst1:
      return run_dst1(f, n, t, scale, handle);
    case dct1:
      return run_dct1(f, n, t, scale, handle);
    case dct3:
      return forward ? run_dct3(f, n, t, scale, scale, handle)
                     : run_dct2(f, n, t, scale, scale, handle);
    case dst3: {
      R* const x = transform.raw ? f : f + 1;
      if (forward) {
        reverse(x, n);
        return run_dct3(x, n, t, scale, -scale, handle);
      }
      const auto status = run_dct2(x, n, t, scale, -scale, handle);
      if (!status) reverse(x, n);
      return status;
    }
    default:
      return run_type_4(f, n, t, transform.type == dst4, scale, handle);
  }
}

template <class R>
bool has_zero(const R* table, i64 count) {
  pack<R> zeros{};
  bool found = false;
  upwards<R>(count, [&](auto v, i64 k) QVX_INLINE {
    const auto entry = take<decltype(v)>(table + k);
    if constexpr (std::is_same_v<decltype(v), R>)
      found |= entry == 0;
    else
      zeros = pack<R>(__m128i(zeros) | __m128i(entry == 0));
  });
  return found || _mm_movemask_ps(__m128(zeros));
}

// A boundary value takes no part in the transform, but in the scaling.
template <class R>
void scale_boundary(bool forward, R* f, const trig_transform& t, R scale) {
  if (t.type == dct3 || (t.type == dst1 && forward)) f[t.size] *= scale;
  if (t.type == dst3) f[0] *= scale;
}

template <class R>
i64 checked_run(bool forward, R* f, dft_descriptor** handle, const trig_transform& t,
                const R* numbers) {
  const auto refuse = [&](message reason, i64 status) {
    report<R>(reason, t);
    return status;
  };
  // Before a commit and after a free there is no descriptor.
  if (t.status || !*handle) return refuse(message::run_at_wrong_stage, wrong_stage);
  if (t.type < dst1 || t.type > dst4) return refuse(message::unknown_type, invalid);
  if (t.size < 2) return refuse(message::size_lost, wrong_stage);
  // A table that was filled has no zeros.
  if (forward && t.type > dct1 && has_zero(tables(numbers, t).halves, t.size / 2))
    return refuse(message::zero_in_table, zero_in_table);

  const R scale = t.raw ? 1 : forward ? 1 / R(t.size) : R(0.5);
  const auto status = run_type(forward, f, t, numbers, scale, handle);
  if (!status && !t.raw) scale_boundary(forward, f, t, scale);
  return status_of<R>(status, t);
}

}  // namespace

template <class R>
i64 run(bool forward, R* f, dft_descriptor** handle, trig_transform& t, const R* numbers) {
  return t.status = checked_run(forward, f, handle, t, numbers);
}

template i64 run(bool, float*, dft_descriptor**, trig_transform&, const float*);
template i64 run(bool, double*, dft_descriptor**, trig_transform&, const double*);

}  // namespace qvx::trig
