// The core's public interface to transforms, as far as kernels use it themselves.
#pragma once

#include <cstdint>

#include "qvx/core.h"
#include "qvx/dft_descriptor.h"

extern "C" {

// In one dimension, real and in place. All arguments but the buffer's length go by address, also
// the handle: that of the caller's pointer to the descriptor. Precisions are the codes as numbers.
#define QVX_DFTI(R, letter)                                                                   \
  QVX_CORE_API std::int32_t qvx_dft_dfti_create_descriptor_##letter##_1d(                     \
      qvx::dft_descriptor**, const R* precision, const std::int64_t* domain,                  \
      const std::int64_t* rank, const std::int64_t* length);                                  \
  QVX_CORE_API std::int32_t qvx_dft_dfti_compute_forward_##letter(qvx::dft_descriptor**, R*); \
  QVX_CORE_API std::int32_t qvx_dft_dfti_compute_backward_##letter(qvx::dft_descriptor**, R*);
QVX_DFTI(float, s)
QVX_DFTI(double, d)
#undef QVX_DFTI
QVX_CORE_API std::int32_t qvx_dft_dfti_set_value_intval(qvx::dft_descriptor**,
                                                        const std::int64_t* parameter,
                                                        const std::int64_t* value);
QVX_CORE_API std::int32_t qvx_dft_dfti_commit_descriptor_external(qvx::dft_descriptor**);
QVX_CORE_API std::int32_t qvx_dft_dfti_free_descriptor_external(qvx::dft_descriptor**);
QVX_CORE_API std::int32_t qvx_dft_dfti_error_message_external(char* text, std::int64_t size,
                                                              const std::int64_t* status);

// In any number of dimensions, the last one fastest. Scales are set as doubles, all else as 32-bit
// integers. In place there is no output.
QVX_CORE_API std::int64_t qvx_dft_dfticreatedescriptor_s_md(qvx::dft_descriptor**,
                                                            std::int32_t domain, std::int64_t rank,
                                                            const std::int64_t* lengths);
QVX_CORE_API std::int64_t qvx_dft_dfticreatedescriptor_d_md(qvx::dft_descriptor**,
                                                            std::int32_t domain, std::int64_t rank,
                                                            const std::int64_t* lengths);
QVX_CORE_API std::int64_t qvx_dft_dftisetvalue(qvx::dft_descriptor*, std::int32_t parameter, ...);
QVX_CORE_API std::int64_t qvx_dft_dfticommitdescriptor(qvx::dft_descriptor*);
QVX_CORE_API std::int64_t qvx_dft_dfticomputeforward(qvx::dft_descriptor*, void* input,
                                                     void* output = nullptr);
QVX_CORE_API std::int64_t qvx_dft_dfticomputebackward(qvx::dft_descriptor*, void* input,
                                                      void* output = nullptr);
QVX_CORE_API std::int64_t qvx_dft_dftifreedescriptor(qvx::dft_descriptor**);
// Non-zero when the status belongs to the class; class 0 is success.
QVX_CORE_API std::int64_t qvx_dft_dftierrorclass(std::int64_t status, std::int32_t error_class);
}
