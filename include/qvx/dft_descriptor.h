// The record behind every Fourier transform. The core writes the settings into it, commits it
// through the method table and runs it through compute_forward and compute_backward; after a
// commit each dimension has a record of its own, chained by next_node.
#pragma once

#include <cstddef>
#include <cstdint>

#include "qvx/core.h"

namespace qvx {

struct dft_descriptor;

namespace dft {

// Codes of the settings.
enum setting : std::int32_t {
  committed = 30,
  uncommitted = 31,
  complex_domain = 32,
  real_domain = 33,
  single_precision = 35,
  double_precision = 36,
  interleaved = 39,    // complex storage: real and imaginary parts side by side
  half_spectrum = 39,  // conjugate-even storage: the first length / 2 + 1 complex values
  packed = 40,         // conjugate-even storage: reals, in one of the packed formats
  split = 42,          // complex storage: an array of real and one of imaginary parts
  in_place = 43,
  out_of_place = 44,
  ordered = 48,  // any other ordering: long spectra may be in the order of reversed digits
  workspace_allowed = 51,
  workspace_avoided = 52,
  not_transposed = 53,
  // Packed formats of a spectrum of real data: r0 i0 r1 i1 ...; r0 r1 i1 ... r(n/2); and
  // r0 r(n/2) r1 i1 ... (the last two are one for odd n).
  ccs = 54,
  pack = 55,
  perm = 56,
  ccs_alias = 57,
};

// Numbers of the settings that are changed by number.
enum parameter : std::int32_t {
  forward_scale = 4,
  backward_scale = 5,
  conjugate_even_storage = 10,
  placement = 11,
  packed_format = 21,
  number_of_user_threads = 26,
};

enum flag : std::uint32_t {
  direct = 1,        // one transform of neighbouring values on one thread
  plane = 2,         // one transform of two dimensions on one thread
  long_line = 4,     // one line that is done as a matrix
  side_of_line = 8,  // made for the columns or rows of such a matrix
};

enum status : std::int32_t {
  success = 0,
  no_memory = 1,
  invalid_size = 2,
  invalid_argument = 3,
  unsupported = 6,
  other_method = 7,  // in charge of the descriptor
  too_long = 9,
  not_applicable = 100,  // a method's answer to a transform that is not its own
  no_split = 102,        // a length without factors can't be a matrix
};

}  // namespace dft

// Lengths with their strides, or numbers of transforms with their distances, in elements.
struct dft_dim {
  std::int64_t length, input_stride, output_stride;
};
struct dft_dims {
  std::int32_t count;
  dft_dim* records;
};

// Runs a committed transform on its one to four data arrays.
using dft_compute_routine = std::int32_t(dft_descriptor*, void*, void*, void*, void*);

// Transforms one line of contiguous values, also in place, and scales it.
using dft_line_routine = std::int32_t(void* source, void* destination, dft_descriptor* node,
                                      void* work);

// A way to run transforms. The first method of a descriptor's list whose commit answers 0 takes it.
struct dft_method {
  std::int32_t (*commit)(const dft_method*, dft_descriptor*);
  std::int32_t (*free)(const dft_method*, dft_descriptor*);  // may be null
};

// Stride arrays begin with the offset.
struct dft_method_table {
  std::int32_t (*commit)(dft_descriptor*);
  std::int32_t (*recommit)(dft_descriptor*);  // keeps the committed dimensions as they are
  std::int32_t (*get_input_strides)(const dft_descriptor*, std::int64_t* strides);
  std::int32_t (*get_output_strides)(const dft_descriptor*, std::int64_t* strides);
  std::int32_t (*set_input_strides)(dft_descriptor*, const std::int64_t* strides);
  std::int32_t (*set_output_strides)(dft_descriptor*, const std::int64_t* strides);
  std::int32_t (*get_lengths)(const dft_descriptor*, std::int64_t* lengths);
  std::int32_t (*get_name)(const dft_descriptor*, char* name, std::int64_t count);
  std::int32_t (*set_name)(dft_descriptor*, const char* name, std::int64_t count, char fill);
  std::int32_t (*get_scale)(const dft_descriptor*, double* scale, std::int32_t which);
  std::int32_t (*set_scale)(dft_descriptor*, double scale, std::int32_t which);
  std::int32_t (*copy)(const dft_descriptor*, dft_descriptor** handle);
  std::int32_t (*get_input_distance)(const dft_descriptor*, std::int64_t* distance);
  std::int32_t (*get_output_distance)(const dft_descriptor*, std::int64_t* distance);
  std::int32_t (*get_number_of_transforms)(const dft_descriptor*, std::int64_t* count);
  std::int32_t (*set_input_distance)(dft_descriptor*, std::int64_t distance);
  std::int32_t (*set_output_distance)(dft_descriptor*, std::int64_t distance);
  std::int32_t (*set_number_of_transforms)(dft_descriptor*, std::int64_t count);
  std::int32_t (*get_thread_limit)(const dft_descriptor*, std::int64_t* limit);
  std::int32_t (*set_thread_limit)(dft_descriptor*, std::int64_t limit);
};

// Routines of the core, one block for all descriptors. The core fills it before the first commit,
// but for cache_size.
struct dft_service_hooks {
  // Non-zero when small transforms get fewer threads.
  std::int32_t (*limits_apply)(const dft_descriptor*);
  void* reserved_1;
  std::int32_t (*default_threads)(const dft_descriptor*);
  std::int32_t (*small_data_threads)(const dft_descriptor*);
  void* reserved_4;
  std::int64_t (*cache_size)();
  // Run body(index, count, argument) for every index below the count, possibly on as many threads,
  // and return when all are done: 0 when all bodies did.
  std::int32_t (*parallel_for)(std::int64_t count,
                               std::int32_t (*body)(std::int64_t, std::int64_t, void*), void*);
  // The same, all at once, with a barrier; there may be fewer threads than asked for.
  std::int32_t (*parallel_team)(std::int64_t count,
                                std::int32_t (*body)(void* barrier, std::int32_t, std::int32_t,
                                                     void*),
                                void*);
  void* reserved_8[2];
  std::int32_t (*single_thread)(const dft_descriptor*);
};

struct dft_descriptor {
  dft_compute_routine *compute_forward, *compute_backward;
  const dft_method* method;  // the one in charge
  void* method_data;
  const dft_method* const* method_list;
  std::int32_t nioargs;  // number of data arrays of a compute call
  std::uint32_t flags;
  std::uint32_t magic;
  std::int32_t commit_status;

  // As the user gave them, and as committed.
  dft_dims dims, howmany;
  std::int32_t rank, committed_rank;
  dft_dims committed_dims, committed_howmany;

  void (*reset)(dft_descriptor*);
  void (*free)(dft_descriptor*);
  const dft_method_table* method_table;
  dft_service_hooks* service_hooks;
  char name[10];

  std::int32_t passthrough_setting_1;
  std::int32_t domain, precision;
  std::int64_t number_of_transforms;
  std::int32_t complex_storage, real_storage, conjugate_even_storage;
  std::int32_t placement, packed_format;
  std::int64_t input_stride, output_stride;  // of this record's dimension
  std::int32_t passthrough_setting_2;
  std::int32_t workspace, ordering, transpose;

  std::int64_t node_index, length;
  std::int64_t conjugate_even_length;
  void* work_buffers[2];
  double committed_forward_scale, committed_backward_scale;
  float committed_forward_scale_s, committed_backward_scale_s;
  double forward_scale, backward_scale;
  std::int64_t length_log2;
  std::int64_t input_offset, output_offset;
  std::int64_t input_distance, output_distance;
  std::int32_t uses_engine;
  std::int64_t total_points, total_conjugate_even_points;
  dft_descriptor *previous_node, *next_node;

  // One line of this record's dimension, by element type.
  dft_line_routine *node_backward_c, *node_forward_c, *node_backward_z, *node_forward_z;
  dft_line_routine *parallel_backward_c, *parallel_forward_c;
  dft_line_routine *parallel_backward_z, *parallel_forward_z;
  dft_line_routine *node_backward_r_s, *node_forward_r_s, *node_backward_r_d, *node_forward_r_d;
  void *driver_2d_c, *driver_2d_z;
  void *driver_2d_forward_s, *driver_2d_forward_d, *driver_2d_backward_s, *driver_2d_backward_d;
  void *engine_backward_r_s, *engine_forward_r_s, *engine_backward_r_d, *engine_forward_r_d;

  std::int64_t buffer_length;
  void *complex_spec, *real_spec;  // the engine's specs for lines of this dimension
  void* reserved_specs[6];
  std::uint64_t work_bytes, max_work_bytes;  // of this node; of all nodes (in the first)
  std::int32_t number_of_user_threads, threads, thread_limit;
  std::int32_t option_flags;
  std::int32_t backward_input_perm;
  void* aux_object;
  void (*aux_release)(dft_descriptor*);
  std::int32_t hook0_answer;
  std::int64_t reserved[13];
};
static_assert(sizeof(dft_descriptor) == 824);
static_assert(offsetof(dft_descriptor, nioargs) == 40);
static_assert(offsetof(dft_descriptor, committed_dims) == 96);
static_assert(offsetof(dft_descriptor, name) == 160);
static_assert(offsetof(dft_descriptor, number_of_transforms) == 184);
static_assert(offsetof(dft_descriptor, input_stride) == 216);
static_assert(offsetof(dft_descriptor, work_buffers) == 272);
static_assert(offsetof(dft_descriptor, input_offset) == 336);
static_assert(offsetof(dft_descriptor, previous_node) == 392);
static_assert(offsetof(dft_descriptor, node_backward_c) == 408);
static_assert(offsetof(dft_descriptor, driver_2d_c) == 504);
static_assert(offsetof(dft_descriptor, complex_spec) == 592);
static_assert(offsetof(dft_descriptor, threads) == 676);
static_assert(offsetof(dft_descriptor, aux_object) == 696);
static_assert(offsetof(dft_descriptor, hook0_answer) == 712);
static_assert(offsetof(dft_method_table, get_thread_limit) == 144);
static_assert(offsetof(dft_service_hooks, parallel_for) == 48);
static_assert(offsetof(dft_service_hooks, single_thread) == 80);

}  // namespace qvx
