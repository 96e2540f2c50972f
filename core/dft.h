// Transforms in the stand-in core.
#pragma once

#include "core/core.h"
#include "qvx/dft.h"

namespace qvx::core {

// A new descriptor from the library's constructor of the kind, dimensions listed fastest first.
QVX_CORE_API std::int32_t create_transform(dft_descriptor** handle, std::int32_t precision,
                                           std::int32_t domain, std::int32_t rank,
                                           const std::int64_t* lengths);

template <class Signature>
Signature* dft_entry(const std::string& name) {
  return entry<Signature>("qvx_dft_tq9_" + name);
}

}  // namespace qvx::core
