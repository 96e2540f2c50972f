// The real transform of the core, by precision.
#pragma once

#include "pde/trig/messages.h"
#include "qvx/dfti.h"

namespace qvx::trig {

inline std::int32_t create(dft_descriptor** handle, i64 n, float) {
  const float precision = dft::single_precision;
  const i64 domain = dft::real_domain, rank = 1;
  return qvx_dft_dfti_create_descriptor_s_1d(handle, &precision, &domain, &rank, &n);
}
inline std::int32_t create(dft_descriptor** handle, i64 n, double) {
  const double precision = dft::double_precision;
  const i64 domain = dft::real_domain, rank = 1;
  return qvx_dft_dfti_create_descriptor_d_1d(handle, &precision, &domain, &rank, &n);
}

inline std::int32_t set(dft_descriptor** handle, i64 parameter, i64 value) {
  return qvx_dft_dfti_set_value_intval(handle, &parameter, &value);
}

inline std::int32_t transform(dft_descriptor** handle, float* x) {
  return qvx_dft_dfti_compute_forward_s(handle, x);
}
inline std::int32_t transform(dft_descriptor** handle, double* x) {
  return qvx_dft_dfti_compute_forward_d(handle, x);
}
inline std::int32_t transform_back(dft_descriptor** handle, float* x) {
  return qvx_dft_dfti_compute_backward_s(handle, x);
}
inline std::int32_t transform_back(dft_descriptor** handle, double* x) {
  return qvx_dft_dfti_compute_backward_d(handle, x);
}

// Our status for the core's, with its words for a failure.
template <class R>
i64 status_of(std::int32_t core_status, const trig_transform& t) {
  if (!core_status) return success;
  const i64 failed = core_status;
  char text[80] = {};
  qvx_dft_dfti_error_message_external(text, sizeof(text), &failed);
  report<R>(message::core_failed, t, 0, text);
  return status::core_failed;
}

}  // namespace qvx::trig
