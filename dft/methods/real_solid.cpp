#include <algorithm>
#include <utility>

#include "dft/methods/methods.h"

namespace qvx::dft {
namespace {

// In place, the result begins where the input does, whatever the output's offset is. The input's
// counts elements of `reals` reals each.
void* begin(const dft_descriptor* d, void* data, i64 reals) {
  if (!is_in_place(d)) return data;
  const i64 size = d->precision == double_precision ? 8 : 4;
  return static_cast<char*>(data) + d->input_offset * reals * size;
}

std::int32_t forward(dft_descriptor* d, void* a1, void* a2, void* a3, void* a4) {
  return inner(d)->compute_forward(inner(d), begin(d, a1, 1), a2, a3, a4);
}
std::int32_t backward(dft_descriptor* d, void* a1, void* a2, void* a3, void* a4) {
  return inner(d)->compute_backward(inner(d), begin(d, a1, 2), a2, a3, a4);
}

// Whether rows of `row` values, and planes of them, lie one after the other, or go backwards.
bool has_room(const dft_dim* dims, i64 dft_dim::*stride, i64 row) {
  const auto fits = [](i64 step, i64 values) { return step < 0 || step >= values; };
  return fits(dims[1].*stride, row) && fits(dims[2].*stride, row * dims[1].length);
}

// The reals are on the input's side or, where their strides are even, on the output's.
bool has_known_layout(const dft_dim* dims) {
  constexpr auto in = &dft_dim::input_stride, out = &dft_dim::output_stride;
  const i64 n = dims[0].length, half = n / 2 + 1;
  if (has_room(dims, in, n) && has_room(dims, out, half)) return true;
  const bool even = dims[1].*out % 2 == 0 && dims[2].*out % 2 == 0;
  return has_room(dims, out, n) && has_room(dims, in, half) && even;
}

bool applies_to(const dft_descriptor* d) {
  const dft_dim* const dims = d->committed_dims.records;
  if (d->conjugate_even_storage == half_spectrum || d->complex_storage != interleaved ||
      d->forward_scale != 1 || d->backward_scale != 1 || d->committed_rank != 3 ||
      d->number_of_transforms != 1 || d->input_stride != 1 || d->output_stride != 1)
    return false;
  // Fixed: others are refused, which callers see.
  const auto all = [&](auto test) { return std::all_of(dims, dims + 3, test); };
  if (!all([](const dft_dim& dim) { return dim.length > 8; }) ||
      (d->threads == 1 && all([](const dft_dim& dim) { return dim.length <= 16; })))
    return false;
  return dims[0].length % 2 == 0 && dims[1].input_stride < dims[2].input_stride &&
         dims[1].output_stride < dims[2].output_stride && has_known_layout(dims);
}

}  // namespace

std::int32_t commit_real_solid(const dft_method* method, dft_descriptor* d) {
  if (!applies_to(d)) return not_applicable;
  dft_descriptor* solid;
  if (const auto status = copy_descriptor(d, &solid)) return status;
  // A recommit keeps these, whatever the user has set since.
  std::swap(solid->dims, solid->committed_dims);
  std::swap(solid->howmany, solid->committed_howmany);
  solid->conjugate_even_storage = half_spectrum;
  if (is_in_place(d)) solid->input_offset = solid->output_offset = 0;
  return commit_inner(method, d, solid, &forward, &backward);
}

}  // namespace qvx::dft
