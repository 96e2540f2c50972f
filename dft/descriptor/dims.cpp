#include "dft/descriptor/dims.h"

#include <algorithm>
#include <utility>

namespace qvx::dft {

bool allocate(dft_dims& dims, std::int32_t count) {
  dims.records = static_cast<dft_dim*>(
      qvx_serv_malloc(std::uint64_t(count) * sizeof(dft_dim), alignof(dft_dim)));
  dims.count = dims.records ? count : 0;
  return dims.records;
}

void release(dft_dims& dims) {
  if (dims.records) qvx_serv_free(dims.records);
  dims = {};
}

bool copy(dft_dims& to, const dft_dims& from, bool same_strides) {
  if (from.count > to.count) {
    dft_dims larger;
    if (!allocate(larger, from.count)) return false;
    release(to);
    to = larger;
  }
  to.count = from.count;
  std::copy_n(from.records, from.count, to.records);
  if (same_strides)
    for (int i = 0; i < to.count; i++) to.records[i].output_stride = to.records[i].input_stride;
  return true;
}

void sort(dft_dims& dims) {
  for (int i = 0; i < dims.count; i++)
    for (int j = i + 1; j < dims.count; j++)
      if (dims.records[j].input_stride < dims.records[i].input_stride)
        std::swap(dims.records[i], dims.records[j]);
}

void drop_unit(dft_dims& dims) {
  dft_dim* const end = std::remove_if(dims.records, dims.records + dims.count,
                                      [](const dft_dim& dim) { return dim.length == 1; });
  dims.count = std::max<std::int32_t>(1, std::int32_t(end - dims.records));
}

void merge(dft_dims& dims) {
  for (int i = dims.count - 1; i > 0; i--) {
    dft_dim &inner = dims.records[i - 1], &outer = dims.records[i];
    if (inner.input_stride * inner.length != outer.input_stride ||
        inner.output_stride * inner.length != outer.output_stride)
      continue;
    inner.length *= outer.length;
    std::copy(&outer + 1, dims.records + dims.count, &outer);
    dims.count--;
    i = dims.count;
  }
}

}  // namespace qvx::dft
