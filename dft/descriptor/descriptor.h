// The pieces that create, settings and commit share.
#pragma once

#include "common/integers.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// Descriptors differ in their list of methods by precision, domain and shape.
const dft_method* const* method_list(std::int32_t precision, std::int32_t domain,
                                     bool one_dimension);

// A new transform of one dimension.
std::int32_t create_1d(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                       i64 length);
template <class R>
inline constexpr setting precision_of = sizeof(R) == 8 ? double_precision : single_precision;

std::int32_t commit(dft_descriptor* d);
std::int32_t recommit(dft_descriptor* d);

// What the nodes of a committed transform and the copies of a descriptor have in common.
void copy_settings(dft_descriptor* to, const dft_descriptor* from);

// Back to uncommitted: releases all that a commit built and leaves the settings.
void reset(dft_descriptor* d);

// The engine's specs of one node.
void release_specs(dft_descriptor* node);

std::int32_t copy_descriptor(const dft_descriptor* from, dft_descriptor** handle);

extern const dft_method_table method_table;

// What the core's routine says, or `otherwise` while it has none.
inline std::int32_t answer(std::int32_t (*hook)(const dft_descriptor*), const dft_descriptor* d,
                           std::int32_t otherwise) {
  return hook ? hook(d) : otherwise;
}

inline bool is_complex_domain(const dft_descriptor* d) {
  return d->domain == complex_domain;
}
// Whether complex data are pairs of arrays. The setting means nothing for real data.
inline bool is_split(const dft_descriptor* d) {
  return is_complex_domain(d) && d->complex_storage == split;
}
inline bool is_in_place(const dft_descriptor* d) {
  return d->placement == in_place;
}

}  // namespace qvx::dft
