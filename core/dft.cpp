// The core's side of transforms: creating descriptors and building the nodes of a commit.
#include "core/dft.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <vector>

#include "core/dft_line.h"
#include "qvx/dft_core.h"

namespace qvx::core {
namespace {

// The first dimension's node is the descriptor itself.
std::int32_t build_chain(dft_descriptor* root) {
  static const auto create_node = dft_entry<signature::dft::create_node>("dfti_create_node");
  const dft_dim* dims = root->committed_dims.records;
  root->total_points = root->total_conjugate_even_points = 1;
  root->buffer_length = 0;
  dft_descriptor *node = root, *previous = nullptr;
  for (int i = 0; i < root->committed_rank; i++) {
    if (i > 0) {
      const auto status = create_node(&node, root->precision, root->domain, 1, &dims[i].length);
      if (status) return status;
      previous->next_node = node;
      node->previous_node = previous;
    }
    node->length = dims[i].length;
    node->input_stride = dims[i].input_stride;
    node->output_stride = dims[i].output_stride;
    node->length_log2 = std::bit_width(std::uint64_t(node->length)) - 1;
    node->conjugate_even_length = i == 0 ? node->length / 2 + 1 : node->length;
    root->total_points *= node->length;
    root->total_conjugate_even_points *= node->conjugate_even_length;
    root->buffer_length = std::max(root->buffer_length, node->length);
    previous = node;
  }
  return dft::success;
}

std::int32_t commit_node(dft_descriptor* root, const char* kind) {
  if (const auto status = build_chain(root)) return status;
  const bool complex_data = root->domain == dft::complex_domain;
  if (complex_data) offer_threads(root);
  const auto status = dft_entry<signature::dft::change_descriptor>(
      std::string("commit_descriptor_core_") + kind)(root);
  if (complex_data && !status) prepare_threads(root);
  return status;
}

void fill(dft_service_hooks& hooks) {
  hooks.limits_apply = [](const dft_descriptor*) {
    return std::int32_t(threads().fewer_for_small);
  };
  hooks.default_threads = [](const dft_descriptor*) { return threads().most; };
  hooks.small_data_threads = [](const dft_descriptor*) { return 1; };
  hooks.single_thread = [](const dft_descriptor*) { return 0; };
  hooks.parallel_for = [](std::int64_t count, auto body, void* argument) {
    std::vector<std::int32_t> results(std::size_t(std::max<std::int64_t>(count, 1)));
    parallel_for(int(results.size()), [&](int i) {
      results[std::size_t(i)] = body(i, std::int64_t(results.size()), argument);
    });
    const auto failed = std::find_if(results.begin(), results.end(), [](auto s) { return s != 0; });
    return failed == results.end() ? std::int32_t(dft::success) : *failed;
  };
}

}  // namespace

std::int32_t create_transform(dft_descriptor** handle, std::int32_t precision, std::int32_t domain,
                              std::int32_t rank, const std::int64_t* lengths) {
  const std::string kind = {precision == dft::double_precision ? 'd' : 's',
                            domain == dft::complex_domain ? 'c' : 'r'};
  const auto status =
      rank == 1
          ? dft_entry<signature::dft::create_1d>("dfti_create_" + kind + "1d")(handle, lengths[0])
          : dft_entry<signature::dft::create_md>("dfti_create_" + kind + "md")(handle, rank,
                                                                               lengths);
  static std::once_flag filled;
  if (!status) std::call_once(filled, [&] { fill(*(*handle)->service_hooks); });
  return status;
}

}  // namespace qvx::core

using namespace qvx;

#define COMMIT_NODE(kind)                                               \
  std::int32_t qvx_dft_commit_node_##kind##_omp(dft_descriptor* root) { \
    return core::commit_node(root, #kind);                              \
  }
QVX_DFT_KINDS(COMMIT_NODE)
