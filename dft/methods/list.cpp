// Which methods a transform is offered to, and in which order.
#include "dft/methods/methods.h"
#include "qvx/dft_core.h"

namespace qvx::dft {
namespace {

// The method that serves every transform: the core builds a node for each dimension and has them
// prepared by commit_nodes.
template <auto CommitNode>
constexpr dft_method general = {[](const dft_method*, dft_descriptor* d) { return CommitNode(d); },
                                nullptr};

}  // namespace

const dft_method* const* method_list(std::int32_t precision, std::int32_t domain,
                                     bool one_dimension) {
#define METHODS(R, s)                                                                              \
  static constexpr const dft_method* const s##_lines[] = {                                         \
      &general<qvx_dft_commit_node_##s##_c2c_1d_omp>, &chirp_line<R>, nullptr};                    \
  static constexpr const dft_method* const s##_complex[] = {                                       \
      &general<qvx_dft_commit_node_##s##_c2c_md_omp>, nullptr};                                    \
  static constexpr const dft_method* const s##_real_lines[] = {                                    \
      &halved_line<R>, &general<qvx_dft_commit_node_##s##_r2c_1d_omp>, &widened_line<R>, nullptr}; \
  static constexpr const dft_method* const s##_real[] = {                                          \
      &real_solid, &general<qvx_dft_commit_node_##s##_r2c_md_omp>, nullptr};
  METHODS(float, s)
  METHODS(double, d)
#undef METHODS
  static constexpr const dft_method* const* lists[2][2][2] = {
      {{s_complex, s_lines}, {s_real, s_real_lines}},
      {{d_complex, d_lines}, {d_real, d_real_lines}}};
  return lists[precision == double_precision][domain == real_domain][one_dimension];
}

}  // namespace qvx::dft
