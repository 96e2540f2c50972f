#include "common/integers.h"
#include "dft/export.h"
#include "qvx/dft_descriptor.h"
#include "qvx/dft_dim_record.h"

namespace qvx::dft {

namespace {

std::int32_t create_descriptor_md(dft_dim_record** handle, std::int32_t precision,
                                  std::int32_t domain, std::int32_t rank, const i64* lengths) {
  if (domain == real_domain && rank > 3) return unsupported;
  auto* const records = static_cast<dft_dim_record*>(
      qvx_serv_calloc(std::uint64_t(rank), sizeof(dft_dim_record), 16));
  if (!records) return no_memory;

  i64 points = 1, half_points = 1;
  for (int i = 0; i < rank; i++) {
    dft_dim_record& r = records[i];
    r.magic = 0x544644;
    r.input_stride = r.output_stride = points;
    r.rank = rank;
    r.node_index = i;
    r.length = lengths[i];
    r.conjugate_even_length = i == 0 ? r.length / 2 + 1 : r.length;
    r.forward_scale_s = r.backward_scale_s = 1;
    r.forward_scale = r.backward_scale = 1;
    r.total_points = points *= r.length;
    r.total_conjugate_even_points = half_points *= r.conjugate_even_length;
    r.previous_record = i > 0 ? &r - 1 : nullptr;
    r.next_record = i + 1 < rank ? &r + 1 : nullptr;
  }

  dft_dim_record& first = records[0];
  first.commit_status = uncommitted;
  first.domain = domain;
  first.precision = precision;
  first.number_of_transforms = 1;
  first.complex_storage = interleaved;
  first.real_storage = split;
  first.conjugate_even_storage = packed;
  first.placement = in_place;
  first.packed_format = ccs;
  first.workspace = workspace_allowed;
  first.ordering = ordered;
  first.transpose = not_transposed;
  first.total_points = points;
  first.total_conjugate_even_points = half_points;
  first.number_of_user_threads = first.threads = 1;
  *handle = records;
  return success;
}

// How many data arrays a compute call takes.
std::int32_t determine_nioargs(const dft_dim_record* first) {
  const bool parts = first->domain == complex_domain && first->complex_storage == split;
  return (first->placement == out_of_place ? 2 : 1) * (parts ? 2 : 1);
}

}  // namespace
}  // namespace qvx::dft

DFT(create_descriptor_md, create_records, qvx::dft::create_descriptor_md)
DFT(determine_nioargs, determine_nioargs, qvx::dft::determine_nioargs)
