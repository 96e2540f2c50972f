// Making, copying and releasing descriptors.
#include <algorithm>
#include <cstring>

#include "dft/descriptor/descriptor.h"
#include "dft/descriptor/dims.h"
#include "dft/export.h"

namespace qvx::dft {
namespace {

i64 cache_size() {
  return qvx_serv_get_cache_size(0);
}

constinit dft_service_hooks service_hooks = [] {
  dft_service_hooks hooks{};
  hooks.cache_size = &cache_size;
  return hooks;
}();

void free_descriptor(dft_descriptor* d) {
  d->reset(d);
  for (dft_dims* dims : {&d->dims, &d->howmany, &d->committed_dims, &d->committed_howmany})
    release(*dims);
  qvx_serv_free(d);
}

// A record with nothing but what all descriptors share.
dft_descriptor* blank() {
  auto* d = static_cast<dft_descriptor*>(qvx_serv_calloc(1, sizeof(dft_descriptor), 16));
  if (!d) return nullptr;
  d->magic = 0x544644;
  d->commit_status = uncommitted;
  d->reset = &reset;
  d->free = &free_descriptor;
  d->method_table = &method_table;
  d->service_hooks = &service_hooks;
  return d;
}

// The dimensions lie densely, the first one fastest.
bool set_lengths(dft_descriptor* d, const i64* lengths) {
  if (!allocate(d->dims, d->rank) || !allocate(d->howmany, 1)) return false;
  i64 stride = 1;
  for (int i = 0; i < d->rank; i++) {
    d->dims.records[i] = {lengths[i], stride, stride};
    stride *= lengths[i];
  }
  d->howmany.records[0] = {1, 0, 0};
  return copy(d->committed_dims, d->dims) && copy(d->committed_howmany, d->howmany);
}

std::int32_t create_node(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                         std::int32_t rank, const i64* lengths) {
  if (std::any_of(lengths, lengths + rank, [](i64 length) { return length < 1; }))
    return invalid_size;
  dft_descriptor* d = blank();
  if (!d) return no_memory;
  d->precision = precision;
  d->domain = domain;
  d->rank = rank;
  d->ordering = ordered;
  d->complex_storage = interleaved;
  d->real_storage = split;
  d->conjugate_even_storage = packed;
  d->packed_format = ccs;
  d->placement = in_place;
  d->transpose = not_transposed;
  d->workspace = workspace_allowed;
  d->number_of_transforms = 1;
  d->number_of_user_threads = 1;
  d->forward_scale = d->backward_scale = 1;
  if (!set_lengths(d, lengths)) {
    d->free(d);
    return no_memory;
  }
  *handle = d;
  return success;
}

std::int32_t create(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                    std::int32_t rank, const i64* lengths, bool one_dimension) {
  if (!handle) return invalid_argument;
  if (rank < 1) return invalid_size;
  const std::int32_t status = create_node(handle, precision, domain, rank, lengths);
  if (status == success) (*handle)->method_list = method_list(precision, domain, one_dimension);
  return status;
}

template <setting Precision, setting Domain>
std::int32_t create_line(dft_descriptor** handle, i64 length) {
  return create_1d(handle, Precision, Domain, length);
}

template <setting Precision, setting Domain>
std::int32_t create_md(dft_descriptor** handle, std::int32_t rank, const i64* lengths) {
  return create(handle, Precision, Domain, rank, lengths, false);
}

std::int32_t free_allocated_buffers(dft_descriptor* d) {
  if (d->method && d->method->free) d->method->free(d->method, d);
  d->method_data = nullptr;
  return success;
}

// The text is not terminated.
std::int32_t get_version_string(char* text, std::int32_t length) {
  char version[198] = {};
  qvx_serv_get_version_string_c(version, sizeof version);
  std::memcpy(
      text, version,
      strnlen(version, std::min<std::size_t>(sizeof version, std::size_t(std::max(0, length)))));
  return success;
}

}  // namespace

std::int32_t create_1d(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                       i64 length) {
  return create(handle, precision, domain, 1, &length, true);
}

void copy_settings(dft_descriptor* to, const dft_descriptor* from) {
  to->precision = from->precision;
  to->domain = from->domain;
  to->complex_storage = from->complex_storage;
  to->real_storage = from->real_storage;
  to->conjugate_even_storage = from->conjugate_even_storage;
  to->packed_format = from->packed_format;
  to->placement = from->placement;
  to->ordering = from->ordering;
  to->transpose = from->transpose;
  to->workspace = from->workspace;
  to->option_flags = from->option_flags;
  to->committed_rank = from->committed_rank;
  to->number_of_transforms = from->number_of_transforms;
  to->input_offset = from->input_offset;
  to->output_offset = from->output_offset;
  to->input_distance = from->input_distance;
  to->output_distance = from->output_distance;
}

// The settings go along, but for the name and nothing that a commit made.
std::int32_t copy_descriptor(const dft_descriptor* from, dft_descriptor** handle) {
  dft_descriptor* d = blank();
  if (!d) return no_memory;
  copy_settings(d, from);
  d->method_list = from->method_list;
  d->rank = from->rank;
  d->nioargs = from->nioargs;
  d->thread_limit = from->thread_limit;
  d->number_of_user_threads = from->number_of_user_threads;
  d->forward_scale = from->forward_scale;
  d->backward_scale = from->backward_scale;
  if (!copy(d->dims, from->dims) || !copy(d->howmany, from->howmany) ||
      !copy(d->committed_dims, from->committed_dims) ||
      !copy(d->committed_howmany, from->committed_howmany)) {
    d->free(d);
    return no_memory;
  }
  *handle = d;
  return success;
}

void reset(dft_descriptor* d) {
  if (d->next_node) d->next_node->free(d->next_node);
  d->next_node = nullptr;
  if (d->method && d->method->free) d->method->free(d->method, d);
  d->method = nullptr;
  if (d->aux_object && d->aux_release) d->aux_release(d);
  d->aux_object = nullptr;
  d->aux_release = nullptr;
  release_specs(d);
  for (void*& buffer : d->work_buffers) {
    if (buffer) qvx_serv_free(buffer);
    buffer = nullptr;
  }
  d->work_bytes = d->max_work_bytes = 0;
  d->backward_input_perm = 0;
  d->commit_status = uncommitted;
  d->compute_forward = d->compute_backward = nullptr;
  d->flags &= ~direct;
}

}  // namespace qvx::dft

using namespace qvx::dft;

DFT(dfti_create_node, create_node, create_node)

#define CREATE(letters, precision, domain)                                  \
  DFT(dfti_create_##letters##1d, create_1d, create_line<precision, domain>) \
  DFT(dfti_create_##letters##md, create_md, create_md<precision, domain>)
CREATE(dc, double_precision, complex_domain)
CREATE(dr, double_precision, real_domain)
CREATE(sc, single_precision, complex_domain)
CREATE(sr, single_precision, real_domain)

DFT(free_allocated_buffers, change_descriptor, free_allocated_buffers)
DFT(dfti_get_version_string, get_version_string, get_version_string)
