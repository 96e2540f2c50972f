// A plain description of a transform for the core: an array with one record for each dimension.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qvx {

struct dft_dim_record {
  // Of the first record only, but for magic.
  std::int32_t nioargs;
  std::uint32_t magic;
  std::int32_t commit_status;
  std::int32_t domain, precision;
  std::int64_t number_of_transforms;
  std::int32_t complex_storage, real_storage, conjugate_even_storage, placement, packed_format;

  std::int64_t input_stride, output_stride;
  std::int32_t workspace, ordering, transpose;  // first record
  std::int64_t rank, node_index, length;
  std::int64_t conjugate_even_length;
  float forward_scale_s;
  double forward_scale;
  float backward_scale_s;
  double backward_scale;
  // Products of the lengths up to this record; in the first one, of all.
  std::int64_t total_points, total_conjugate_even_points;
  dft_dim_record *previous_record, *next_record;
  std::int32_t number_of_user_threads, threads;  // first record
};

static_assert(sizeof(dft_dim_record) == 192);
static_assert(offsetof(dft_dim_record, domain) == 12);
static_assert(offsetof(dft_dim_record, number_of_transforms) == 24);
static_assert(offsetof(dft_dim_record, input_stride) == 56);
static_assert(offsetof(dft_dim_record, rank) == 88);
static_assert(offsetof(dft_dim_record, forward_scale_s) == 120);
static_assert(offsetof(dft_dim_record, total_points) == 152);
static_assert(offsetof(dft_dim_record, threads) == 188);

}  // namespace qvx
