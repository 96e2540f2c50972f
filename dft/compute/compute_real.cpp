#include "dft/compute/compute.h"
namespace qvx::dft {
template <class R, bool Forward>
std::int32_t compute_real(dft_descriptor*, void*, void*, void*, void*) {
  return unsupported;
}
#define COMPUTE(...) \
  template std::int32_t compute_real<__VA_ARGS__>(dft_descriptor*, void*, void*, void*, void*);
COMPUTE(double, true)
COMPUTE(double, false)
COMPUTE(float, true)
COMPUTE(float, false)
}  // namespace qvx::dft
