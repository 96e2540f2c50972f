// Preparing a committed chain of nodes: threads, the engine's specs and the compute routines.
#include <algorithm>
#include <bit>
#include <cmath>

#include "dft/compute/compute.h"
#include "dft/compute/node.h"
#include "dft/compute/passes.h"
#include "dft/export.h"
#include "dft/methods/four_step.h"
#include "dft/methods/methods.h"

namespace qvx::dft {
namespace {

// How many threads are worth their start. 0: as many as there are. Fixed: who commits a descriptor
// can read the answer.
std::int32_t threads_for_size(const dft_descriptor* root) {
  const bool complex_data = is_complex_domain(root), one = root->number_of_transforms == 1;
  i64 points = 1;
  for (const dft_descriptor* node = root; node; node = node->next_node) points *= node->length;

  if (one && root->committed_rank == 2) {
    const i64 enough = complex_data && root->precision == double_precision ? 625
                       : std::has_single_bit(std::uint64_t(points))        ? 2048
                                                                           : 343;
    if (points < enough) return 1;
  }

  const i64 bytes = points * root->number_of_transforms * (is_in_place(root) ? 1 : 2) *
                    (complex_data ? 2 : 1) * (root->precision == double_precision ? 8 : 4);
  const std::int32_t few = answer(root->service_hooks->small_data_threads, root, 0);
  if (bytes <= i64(few) * 16384) return few;
  if (!one) return 0;
  const double size = double(bytes);
  // A line that is a matrix already is shared in two passes, as a plane is.
  const std::int32_t passes = std::max(root->committed_rank, root->aux_object ? 2 : 1);
  return std::int32_t(std::sqrt(size * std::log(size) / 313600) + 0.5) * passes;
}

// A single line has several threads only where the core has a routine for that. Also notes in the
// flags what kind of transform it is.
void limit_threads(dft_descriptor* root) {
  const bool one = root->number_of_transforms == 1, one_dimension = root->committed_rank == 1;
  const auto parallel_line =
      root->precision == double_precision ? root->parallel_forward_z : root->parallel_forward_c;
  const bool can_share = is_complex_domain(root) && parallel_line;
  if ((one && one_dimension && !can_share) || root->number_of_user_threads > 1) root->threads = 1;
  if (root->hook0_answer) {
    const std::int32_t most = threads_for_size(root);
    if (most > 0) root->threads = std::min(root->threads, most);
  }
  const bool alone = one && root->threads == 1;
  root->flags &= ~(direct | plane | long_line);
  if (alone && one_dimension && root->input_stride == 1 && root->output_stride == 1)
    root->flags |= direct;
  if (alone && root->committed_rank == 2) root->flags |= plane;
}

// How many lines of a node lie side by side, along the dimensions before it or the batch.
i64 neighbours(const dft_descriptor* node) {
  const dft_descriptor *first = node, *const next = node->next_node;
  i64 lines = 1;
  while (first->previous_node) {
    first = first->previous_node;
    lines *= is_complex_domain(first) ? first->length : first->conjugate_even_length;
  }
  const bool batch = std::abs(first->output_distance) < std::abs(first->output_stride);
  if (node == first && next && !batch) return next->length;
  return batch || node == first ? lines * node->number_of_transforms : lines;
}

// Whether strided values of the node's lines have few places in the first cache. This must not
// depend on where a pass keeps its values in between: threads have other places than one thread,
// but the same results.
template <class R>
bool has_crowded_lines(const dft_descriptor* node, bool forward) {
  const auto apart = [&](i64 stride, std::size_t size) {
    return node->length > cached_at(stride * i64(size));
  };
  const bool complex_data = is_complex_domain(node);
  // Backward, real data are transformed where the rows of reals will be.
  const std::size_t out_size = complex_data || forward ? sizeof(complex<R>) : sizeof(R);
  const bool reads_input = complex_data || !forward, one_side = complex_data && is_in_place(node);
  return (reads_input && apart(node->input_stride, sizeof(complex<R>))) ||
         (!one_side && apart(node->output_stride, out_size));
}

// Whether the node's lines have left the caches when their turn comes. The second dimension follows
// the first one plane by plane, each further one when all before are done.
template <class R>
bool comes_from_memory(const dft_descriptor* node) {
  const dft_descriptor* root = node;
  while (root->previous_node) root = root->previous_node;
  double points = double(root->total_points);
  if (node == root) points *= double(root->number_of_transforms);
  if (node == root->next_node) points = double(root->length) * double(node->length);
  return points * sizeof(complex<R>) > 4 * own_cache;
}

template <class R>
std::int32_t make_spec(dft_descriptor* node, fft_kind kind, void*& made) {
  fft_dft_spec<R>* spec;
  const bool alone = node->committed_rank == 1 && node->number_of_transforms == 1;
  const bool in_rows = node->input_stride == 1 && node->output_stride == 1;
  // Lines side by side should fill registers. Fewer ones are faster one after the other.
  const i64 lines = neighbours(node);
  const bool columns = node->flags & side_of_line || (!alone && !in_rows && lines >= width<R>);
  // Rows whole pages apart drive each other out of the first cache, and long strided lines become
  // rows one after the other.
  const dft_descriptor* const next = node->next_node;
  const auto pages = [](i64 step) { return are_pages_apart(step * i64(sizeof(complex<R>))); };
  const bool many = lines >= 2 * width<R>;
  const bool rows = many && (in_rows || node->length <= longest_moved_together) &&
                    !pages(next ? next->input_stride : node->input_distance) &&
                    !pages(next ? next->output_stride : node->output_distance);
  const fft_places places = {columns,
                             rows,
                             {has_crowded_lines<R>(node, false), has_crowded_lines<R>(node, true)},
                             many && are_pages_apart(node->output_stride * i64(sizeof(R))),
                             comes_from_memory<R>(node)};
  const fft_status status = fft_dft_spec_init(&spec, kind, node->length, places);
  if (status != fft_status::done) return status == fft_status::no_memory ? no_memory : too_long;
  made = spec;
  node->work_bytes = std::max(node->work_bytes, std::uint64_t(fft_dft_spec_buffer_size(*spec)));
  return success;
}

// Both directions of the nodes' routines.
template <class R>
std::int32_t prepare_complex(dft_descriptor* node) {
  node->*fields<R>::complex_line[1] = &complex_line<R, true>;
  node->*fields<R>::complex_line[0] = &complex_line<R, false>;
  // Another order is open to interleaved complex data alone.
  const bool reversed =
      node->ordering != ordered && is_complex_domain(node) && node->complex_storage == interleaved;
  return make_spec<R>(node, reversed ? fft_kind::unordered : fft_kind::complex, node->complex_spec);
}

// Lines that are too long for the engine, or for its work memory.
template <class R>
bool wants_four_steps(const dft_descriptor* root) {
  return root->committed_rank == 1 && root->ordering == ordered && !is_split(root) &&
         root->input_stride == 1 && root->output_stride == 1 && root->length_log2 >= 16 &&
         (is_very_long<R>(root->length) || root->workspace == workspace_avoided);
}

template <class R>
std::int32_t prepare_first(dft_descriptor* root) {
  if (!wants_four_steps<R>(root) || init_four_step<R>(root, root)) return prepare_complex<R>(root);
  root->*fields<R>::complex_line[1] = &four_step_line<R, true>;
  root->*fields<R>::complex_line[0] = &four_step_line<R, false>;
  if (root->number_of_transforms == 1) root->flags |= long_line;
  return success;
}

template <class R>
std::int32_t prepare_real(dft_descriptor* node) {
  node->*fields<R>::real_line[1] = &real_line<R, true>;
  node->*fields<R>::real_line[0] = &real_line<R, false>;
  node->backward_input_perm = !is_in_place(node) && node->committed_rank > 1 && is_ccs(node);
  return make_spec<R>(node, fft_kind::real, node->real_spec);
}

// The scale belongs to the first dimension.
void share_settings(const dft_descriptor* root, dft_descriptor* node) {
  copy_settings(node, root);
  node->passthrough_setting_1 = root->passthrough_setting_1;
  node->passthrough_setting_2 = root->passthrough_setting_2;
  node->committed_forward_scale = node->committed_backward_scale = 1;
  node->committed_forward_scale_s = node->committed_backward_scale_s = 1;
}

template <class R, bool Complex>
std::int32_t commit_nodes(dft_descriptor* root) {
  if (root->committed_rank > most_dimensions) return unsupported;
  if (!Complex && root->conjugate_even_storage != half_spectrum &&
      (root->committed_rank > 2 || !is_packed_format(root)))
    return unsupported;
  // Transforms that all lie in one place are the same one, so it is done once.
  if (root->input_distance == 0 && root->output_distance == 0)
    root->number_of_transforms = std::min<i64>(root->number_of_transforms, 1);
  limit_threads(root);

  i64 index = 0;
  for (dft_descriptor* node = root; node; node = node->next_node) {
    if (node != root) share_settings(root, node);
    node->node_index = index++;
    node->uses_engine = 1;
    std::int32_t status = success;
    if (node != root)
      status = prepare_complex<R>(node);
    else if (Complex)
      status = prepare_first<R>(root);
    if (!Complex && !status) status = prepare_real<R>(node);
    if (status) return status;
    node->commit_status = committed;
    root->max_work_bytes = std::max(root->max_work_bytes, node->work_bytes);
  }

  (Complex ? choose_complex_routines<R> : choose_real_routines<R>)(root);
  if (root->committed_rank == 2) (Complex ? set_complex_driver<R> : set_real_drivers<R>)(root);
  root->nioargs = (is_in_place(root) ? 1 : 2) * (is_split(root) ? 2 : 1);
  return success;
}

template <class R>
void release_specs_of(dft_descriptor* node) {
  for (void** spec : {&node->complex_spec, &node->real_spec}) {
    fft_dft_spec_free(static_cast<fft_dft_spec<R>*>(*spec));
    *spec = nullptr;
  }
}

}  // namespace

void release_specs(dft_descriptor* node) {
  (node->precision == double_precision ? release_specs_of<double> : release_specs_of<float>)(node);
}

}  // namespace qvx::dft

#define COMMIT(kind, ...)                                                                         \
  DFT(commit_descriptor_core_##kind##_1d, change_descriptor, qvx::dft::commit_nodes<__VA_ARGS__>) \
  DFT(commit_descriptor_core_##kind##_md, change_descriptor, qvx::dft::commit_nodes<__VA_ARGS__>)
COMMIT(d_c2c, double, true)
COMMIT(d_r2c, double, false)
COMMIT(s_c2c, float, true)
COMMIT(s_r2c, float, false)
