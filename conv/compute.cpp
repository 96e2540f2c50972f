// Chooses between direct sums and transforms.
#include "conv/compute.h"

#include "conv/arrays_by_fft.h"
#include "conv/direct.h"
#include "conv/line_by_fft.h"

namespace qvx::conv {
namespace {

// Whether direct sums take less time than transforms, a point of which takes as long as so many
// products. Those of planes go by the fastest.
template <class T>
bool is_short(const convolution<T>& c) {
  double points = (is_complex<T> ? 16 : 40) * (c.x.rank == 2 ? 2 : 1);
  for (int d = 0; d < c.x.rank; d++) points *= double(c.cycle(d));
  return c.products() * double(c.z.size()) < points;
}

}  // namespace

template <class T, class W>
i32 compute(const geometry& g, i32 mode, const void* x, const void* y, void* z, line_plans& plans) {
  operands<T> all = {{g.x, static_cast<const T*>(x)},
                     {g.y, static_cast<const T*>(y)},
                     {g.z, static_cast<T*>(z)},
                     {},
                     {}};
  std::copy_n(g.start, g.x.rank, all.start);
  std::copy_n(g.step, g.x.rank, all.step);
  if (mode == direct)
    return g.convolution ? convolve_directly<T, W>({all}) : correlate_directly<T, W>({all});

  // From here on a correlation is a convolution with its shorter operand flipped. If that is y, it
  // is seen from the other end.
  convolution<T> c = {all};
  if (!g.convolution) {
    if (c.x.size() > c.y.size()) {
      for (int d = 0; d < g.x.rank; d++) c.start[d] = -c.last(d);
      std::swap(c.x, c.y);
      c.z = c.z.flipped();
    }
    for (int d = 0; d < g.x.rank; d++) c.start[d] += c.x.length[d] - 1;
    c.x = c.x.flipped();
  }

  // Fixed: direct sums keep small whole numbers exact, which callers with short lines rely on.
  const bool line = g.x.rank == 1;
  const bool exact = line && (c.length(0) < 512 || std::min(g.x.length[0], g.y.length[0]) < 64);
  c.trim();
  if (exact || ((line || mode == automatic) && is_short(c))) return convolve_directly<T, W>(c);
  return line ? line_by_fft<T, W>(c, plans) : arrays_by_fft<T, W>(c);
}

#define COMPUTE(T, W) \
  template i32 compute<T, W>(const geometry&, i32, const void*, const void*, void*, line_plans&);
COMPUTE(double, double)
COMPUTE(float, double)
COMPUTE(float, float)
COMPUTE(cdouble, cdouble)
COMPUTE(cfloat, cdouble)
COMPUTE(cfloat, cfloat)

}  // namespace qvx::conv
