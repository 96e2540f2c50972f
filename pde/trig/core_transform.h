// The real transform of the core, by precision.
#pragma once

#include "pde/trig/messages.h"
#include "qvx/dfti.h"

namespace qvx::trig {

inline std::int32_t create(dft_descriptor** handle, std::int64_t n, float) {
  const float precision = dft::single_precision;
  const std::int64_t domain = dft::real_domain, rank = 1;
  return qvx_dft_dfti_create_descriptor_s_1d(handle, &precision, &domain, &rank, &n);
}
inline std::int32_t create(dft_descriptor** handle, std::int64_t n, double) {
  const double precision = dft::double_precision;
  const std::int64_t domain = dft::real_domain, rank = 1;
  return qvx_dft_dfti_create_descriptor_d_1d(handle, &precision, &domain, &rank, &n);
}

inline std::int32_t set(dft_descriptor** handle, std::int64_t parameter, std::int64_t value) {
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
std::int64_t status_of(std::int32_t core_status, const trig_transform& t) {
  if (!core_status) return success;
  const std::int64_t failed = core_status;
  char text[80] = {};
  qvx_dft_dfti_error_message_external(text, sizeof(text), &failed);
  report<R>(message::core_failed, t, 0, text);
  return status::core_failed;
}

}  // namespace qvx::trig
