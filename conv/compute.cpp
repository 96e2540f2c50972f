#include "conv/compute.h"

#include "conv/direct.h"

namespace qvx::conv {

template <class T, class W>
i32 compute(const geometry& g, bool, const void* x, const void* y, void* z) {
  correlation<T> c = {{g.x, static_cast<const T*>(x)},
                      {g.y, static_cast<const T*>(y)},
                      {g.z, static_cast<T*>(z)},
                      {},
                      {}};
  std::copy_n(g.start, g.x.rank, c.start);
  std::copy_n(g.step, g.x.rank, c.step);
  return direct_sums<T, W>(c, g.convolution);
}

template i32 compute<double, double>(const geometry&, bool, const void*, const void*, void*);
template i32 compute<float, double>(const geometry&, bool, const void*, const void*, void*);
template i32 compute<float, float>(const geometry&, bool, const void*, const void*, void*);
template i32 compute<cdouble, cdouble>(const geometry&, bool, const void*, const void*, void*);
template i32 compute<cfloat, cdouble>(const geometry&, bool, const void*, const void*, void*);
template i32 compute<cfloat, cfloat>(const geometry&, bool, const void*, const void*, void*);

}  // namespace qvx::conv
