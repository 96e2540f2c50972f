#include "qvx/dfti.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <vector>

#include "core/dft.h"

namespace qvx::core {
namespace {

// Of the integer parameters; null for others.
std::int32_t* setting(dft_descriptor* d, std::int64_t parameter) {
  switch (parameter) {
    case dft::conjugate_even_storage:
      return &d->conjugate_even_storage;
    case dft::placement:
      return &d->placement;
    case dft::packed_format:
      return &d->packed_format;
    case dft::number_of_user_threads:
      return &d->number_of_user_threads;
    default:
      return nullptr;
  }
}

// All of these answer a null descriptor, as a failed creation leaves it, with an error.
std::int32_t set(dft_descriptor* d, std::int64_t parameter, std::int64_t value) {
  std::int32_t* const field = d ? setting(d, parameter) : nullptr;
  if (!field) return dft::invalid_argument;
  d->reset(d);
  *field = std::int32_t(value);
  return dft::success;
}

std::int32_t set_scale(dft_descriptor* d, std::int32_t which, double value) {
  return d ? d->method_table->set_scale(d, value, which) : dft::invalid_argument;
}

std::int32_t commit(dft_descriptor* d) {
  return d ? d->method_table->commit(d) : dft::invalid_argument;
}

std::int32_t compute(dft_descriptor* d, bool forward, void* input, void* output) {
  if (!d || d->commit_status != dft::committed) return dft::invalid_argument;
  return (forward ? d->compute_forward : d->compute_backward)(d, input, output, nullptr, nullptr);
}

std::int64_t create(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                    std::int64_t rank, const std::int64_t* lengths) {
  std::vector<std::int64_t> fastest_first(lengths, lengths + rank);
  std::reverse(fastest_first.begin(), fastest_first.end());
  return create_transform(handle, precision, domain, std::int32_t(rank), fastest_first.data());
}

}  // namespace
}  // namespace qvx::core

using namespace qvx;

#define DFTI(R, letter)                                                                    \
  std::int32_t qvx_dft_dfti_create_descriptor_##letter##_1d(                               \
      dft_descriptor** handle, const R* precision, const std::int64_t* domain,             \
      const std::int64_t* rank, const std::int64_t* length) {                              \
    return core::create_transform(handle, std::int32_t(*precision), std::int32_t(*domain), \
                                  std::int32_t(*rank), length);                            \
  }                                                                                        \
  std::int32_t qvx_dft_dfti_compute_forward_##letter(dft_descriptor** handle, R* data) {   \
    return core::compute(*handle, true, data, nullptr);                                    \
  }                                                                                        \
  std::int32_t qvx_dft_dfti_compute_backward_##letter(dft_descriptor** handle, R* data) {  \
    return core::compute(*handle, false, data, nullptr);                                   \
  }
DFTI(float, s)
DFTI(double, d)

std::int32_t qvx_dft_dfti_set_value_intval(dft_descriptor** handle, const std::int64_t* parameter,
                                           const std::int64_t* value) {
  return core::set(*handle, *parameter, *value);
}

std::int32_t qvx_dft_dfti_commit_descriptor_external(dft_descriptor** handle) {
  return core::commit(*handle);
}

std::int32_t qvx_dft_dfti_free_descriptor_external(dft_descriptor** handle) {
  if (!*handle) return dft::invalid_argument;
  (*handle)->free(*handle);
  *handle = nullptr;
  return dft::success;
}

std::int32_t qvx_dft_dfti_error_message_external(char* text, std::int64_t size,
                                                 const std::int64_t* status) {
  std::snprintf(text, std::size_t(size), "the transform failed with status %lld",
                static_cast<long long>(*status));
  return dft::success;
}

std::int64_t qvx_dft_dfticreatedescriptor_s_md(dft_descriptor** handle, std::int32_t domain,
                                               std::int64_t rank, const std::int64_t* lengths) {
  return core::create(handle, dft::single_precision, domain, rank, lengths);
}

std::int64_t qvx_dft_dfticreatedescriptor_d_md(dft_descriptor** handle, std::int32_t domain,
                                               std::int64_t rank, const std::int64_t* lengths) {
  return core::create(handle, dft::double_precision, domain, rank, lengths);
}

std::int64_t qvx_dft_dftisetvalue(dft_descriptor* d, std::int32_t parameter, ...) {
  std::va_list values;
  va_start(values, parameter);
  const bool scale = parameter == dft::forward_scale || parameter == dft::backward_scale;
  const auto status = scale ? core::set_scale(d, parameter, va_arg(values, double))
                            : core::set(d, parameter, va_arg(values, std::int32_t));
  va_end(values);
  return status;
}

std::int64_t qvx_dft_dfticommitdescriptor(dft_descriptor* d) {
  return core::commit(d);
}

std::int64_t qvx_dft_dfticomputeforward(dft_descriptor* d, void* input, void* output) {
  return core::compute(d, true, input, output);
}

std::int64_t qvx_dft_dfticomputebackward(dft_descriptor* d, void* input, void* output) {
  return core::compute(d, false, input, output);
}

std::int64_t qvx_dft_dftifreedescriptor(dft_descriptor** handle) {
  return qvx_dft_dfti_free_descriptor_external(handle);
}

std::int64_t qvx_dft_dftierrorclass(std::int64_t status, std::int32_t error_class) {
  return status == error_class;
}
