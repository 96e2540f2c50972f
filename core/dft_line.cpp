// One long complex line on several threads: as a matrix, whose columns and then rows they share.
#include "core/dft_line.h"

#include <cstring>

#include "core/dft_shares.h"

namespace qvx::core {
namespace {

constexpr std::int64_t worth_threads = 1 << 16;

template <class R, bool Forward>
std::int32_t parallel_line(void* source, void* destination, dft_descriptor* d, void*) {
  constexpr bool wide = sizeof(R) == 8;
  constexpr std::int64_t size = 2 * sizeof(R);
  static const std::string name = wide ? "xz_4step_" : "xc_4step_";
  static const auto columns = dft_entry<signature::dft::four_step_columns>(name + "1_2");
  static const auto rows = dft_entry<signature::dft::four_step_rows<R>>(name + "3");
  constexpr auto line =
      wide      ? Forward ? &dft_descriptor::node_forward_z : &dft_descriptor::node_backward_z
      : Forward ? &dft_descriptor::node_forward_c
                : &dft_descriptor::node_backward_c;
  const R scale = wide      ? R(Forward ? d->committed_forward_scale : d->committed_backward_scale)
                  : Forward ? d->committed_forward_scale_s
                            : d->committed_backward_scale_s;

  // The first pass leaves columns one after the other in the destination; the source must lie
  // apart.
  dft_descriptor apart = *d;
  apart.placement = dft::out_of_place;
  auto data = *static_cast<const dft_1d_via_2d_data*>(d->aux_object);
  data.mode = 1;
  const auto n1 = std::int64_t(data.N1), n2 = std::int64_t(data.N2);
  const auto work_bytes = std::max(data.dft_n1->max_work_bytes, data.dft_n2->max_work_bytes);
  auto* const to = static_cast<char*>(destination);
  auto* from = static_cast<char*>(source);
  if (source == destination) {
    from = static_cast<char*>(qvx_serv_allocate(std::uint64_t(n1 * n2 * size), 64));
    if (!from) return dft::no_memory;
  }
  std::int32_t status = dft::success;
  if (source == destination)
    status = in_shares(d, 1, n1 * n2, [&](std::int64_t first, std::int64_t count, void*) {
      std::memcpy(from + first * size, to + first * size, std::size_t(count * size));
      return std::int32_t(dft::success);
    });
  if (!status)
    status = in_shares(d, work_bytes, n2, [&](std::int64_t first, std::int64_t count, void* work) {
      return columns(&apart, n1, n2, from + first * size, to + first * n1 * size,
                     data.dft_n1->*line, count, work, &data, first, Forward ? 1 : -1);
    });
  if (source == destination) qvx_serv_deallocate(from);
  if (status) return status;
  return in_shares(d, work_bytes, n1, [&](std::int64_t first, std::int64_t count, void* work) {
    return rows(to + first * size, n1, n2, std::int64_t(data.ld2), data.dft_n2->*line, count,
                data.dft_n2, work, scale);
  });
}

}  // namespace

void offer_threads(dft_descriptor* d) {
  const bool fits = d->committed_rank == 1 && d->number_of_transforms == 1 &&
                    d->length >= worth_threads && d->input_stride == 1 && d->output_stride == 1 &&
                    d->complex_storage == dft::interleaved && d->ordering == dft::ordered &&
                    d->workspace != dft::workspace_avoided;
  d->parallel_forward_z = fits ? &parallel_line<double, true> : nullptr;
  d->parallel_backward_z = fits ? &parallel_line<double, false> : nullptr;
  d->parallel_forward_c = fits ? &parallel_line<float, true> : nullptr;
  d->parallel_backward_c = fits ? &parallel_line<float, false> : nullptr;
}

void prepare_threads(dft_descriptor* d) {
  if (d->threads < 2 || !d->parallel_forward_z || d->aux_object) return;
  // Without a record the line runs on one thread.
  dft_entry<signature::dft::init_via_2d>(d->precision == dft::double_precision
                                             ? "xz_init_data_1d_via_2d"
                                             : "xc_init_data_1d_via_2d")(d, d);
}

}  // namespace qvx::core
