// Transforms on several threads: each takes a share of the batch or, of a single transform, a share
// of every pass.
#include <cstring>

#include "core/dft_shares.h"
#include "qvx/dft_core.h"

namespace qvx::core {
namespace {

using status = std::int32_t;
using node = dft_descriptor;

// The source or the destination: where it begins, the bytes of an element, and its steps.
struct side {
  char* data;
  std::int64_t bytes;
  std::int64_t dft_descriptor::*stride;
  std::int64_t dft_descriptor::*distance;

  char* at(std::int64_t elements) const { return data + elements * bytes; }
};

// A single transform of complex data, or forward of real ones. Rows go from x to y, all that
// follows stays in y. `letters` name the library's passes: z or c, ddz or ssc.
struct passes {
  dft_descriptor* d;
  side x, y;
  std::string letters;
  dft_line_routine* dft_descriptor::*row;
  dft_line_routine* dft_descriptor::*column;

  status plane() const {
    const auto rows = dft_entry<signature::dft::lines>(letters + "2_c_out_dft");
    const auto columns =
        dft_entry<signature::dft::lines_in_place>(letters.back() + std::string("2_c_dft"));
    dft_descriptor* const next = d->next_node;
    const std::int64_t in[] = {d->*x.stride, next->*x.stride};
    const std::int64_t out[] = {d->*y.stride, next->*y.stride};
    const auto failed =
        in_shares(d, d->max_work_bytes, next->length, [&](auto first, auto count, void* own) {
          status result;
          rows(x.at(first * in[1]), y.at(first * out[1]), &in[0], &in[1], &out[0], &out[1], &count,
               d->*row, d, &result, own);
          return result;
        });
    const std::int64_t width = letters.size() == 1 ? d->length : d->length / 2 + 1;
    if (failed) return failed;
    return in_shares(d, d->max_work_bytes, width, [&](auto first, auto count, void* own) {
      status result;
      columns(y.at(first * out[0]), &out[1], &out[0], &count, next->*column, next, &result, own);
      return result;
    });
  }

  // Shares are cut along the last dimension, for its own lines along the one before.
  status solid() const {
    const auto planes = dft_entry<signature::dft::planes>(letters + "2_nd_out_par");
    const auto lines = dft_entry<signature::dft::further_lines>(letters + "1_nd_out_par");
    const dft_descriptor* last = d;
    while (last->next_node) last = last->next_node;
    auto failed =
        in_shares(d, d->max_work_bytes, last->length, [&](auto first, auto count, void* own) {
          return planes(x.at(first * last->*x.stride), y.at(first * last->*y.stride), &count,
                        d->*row, d->next_node->*column, d, own);
        });
    for (dft_descriptor* node = d->next_node->next_node; node && !failed; node = node->next_node) {
      const dft_descriptor* cut = node == last ? last->previous_node : last;
      failed = in_shares(d, d->max_work_bytes, cut->length, [&](auto first, auto count, void* own) {
        return lines(y.at(first * cut->*y.stride), &count, &node->node_index, d, node->*column,
                     node, own);
      });
    }
    return failed;
  }
};

// A single transform from a half spectrum to reals. Complex passes come first, the last dimension
// at their head; in between the values lie densely or, in place, under the rows of reals.
struct backward_passes {
  dft_descriptor* d;
  side x, y;
  std::string letters;  // zzd or ccs
  dft_line_routine* dft_descriptor::*row;
  dft_line_routine* dft_descriptor::*column;

  bool in_place() const { return d->placement == dft::in_place; }

  // Steps between complex values, by dimension.
  std::vector<std::int64_t> steps_between() const {
    std::vector<std::int64_t> steps;
    std::int64_t step = 1;
    for (const dft_descriptor* node = d; node; node = node->next_node) {
      steps.push_back(in_place() ? node->input_stride : step);
      step *= node == d ? node->length / 2 + 1 : node->length;
    }
    steps.push_back(step);
    return steps;
  }

  // Only the pass along the last dimension reads the source as it lies.
  bool possible() const {
    const auto steps = steps_between();
    std::size_t k = 0;
    bool dense = true;
    for (const dft_descriptor* node = d; node; node = node->next_node)
      dense &= node->input_stride == steps[k++];
    return dense || d->committed_rank <= 3;
  }

  status run() const {
    const auto steps = steps_between();
    if (in_place()) return d->committed_rank == 2 ? plane(x.data, steps) : solid(x.data, steps);
    auto* const own = static_cast<char*>(
        qvx_serv_allocate(std::uint64_t(steps.back()) * std::uint64_t(x.bytes), 64));
    if (!own) return dft::no_memory;
    const auto result = d->committed_rank == 2 ? plane(own, steps) : solid(own, steps);
    qvx_serv_deallocate(own);
    return result;
  }

  status plane(char* between, const std::vector<std::int64_t>& steps) const {
    const auto columns =
        dft_entry<signature::dft::lines>(letters.substr(0, 1) + std::string("2_c_out_dft"));
    dft_descriptor* const next = d->next_node;
    const std::int64_t one = 1, n = d->length, pitch = steps[1];
    const auto failed =
        in_shares(d, d->max_work_bytes, n / 2 + 1, [&](auto first, auto count, void* work) {
          status result;
          columns(x.at(first * d->input_stride), between + first * x.bytes, &next->input_stride,
                  &d->input_stride, &pitch, &one, &count, next->*column, next, &result, work);
          return result;
        });
    if (failed) return failed;
    return in_shares(d, d->max_work_bytes, next->length, [&](auto first, auto count, void* work) {
      status result = 0;
      for (std::int64_t i = first; i < first + count && !result; i += 16)
        result = rows(between + i * pitch * x.bytes, 2 * pitch, i,
                      std::min<std::int64_t>(16, first + count - i), work);
      return result;
    });
  }

  // Out of place the node's routine reads n reals: the real value n / 2, if there is one, takes the
  // place of the imaginary part of value 0.
  status rows(char* spectra, std::int64_t distance, std::int64_t first, std::int64_t count,
              void* work) const {
    const auto transform = dft_entry<signature::dft::lines_in_place>(letters + "2_c_dft");
    const std::int64_t one = 1, n = d->length, size = y.bytes;
    for (std::int64_t i = 0; i < count && !in_place(); i++) {
      char* const values = spectra + i * distance * size;
      if (n % 2)
        std::memmove(values + size, values + 2 * size, std::size_t((n - 1) * size));
      else
        std::memcpy(values + size, values + n * size, std::size_t(size));
    }
    status result;
    transform(spectra, &one, &distance, &count, d->*row, d, &result, work);
    for (std::int64_t i = 0; i < count && !in_place(); i++) {
      const char* const values = spectra + i * distance * size;
      char* const to = y.at((first + i) * d->next_node->output_stride);
      if (d->output_stride == 1)
        std::memcpy(to, values, std::size_t(n * size));
      else
        for (std::int64_t k = 0; k < n; k++)
          std::memcpy(to + k * d->output_stride * size, values + k * size, std::size_t(size));
    }
    return result;
  }

  status solid(char* between, const std::vector<std::int64_t>& steps) const {
    const auto lines = dft_entry<signature::dft::further_lines_from_half>(letters + "1_nd_out_par");
    const auto planes = dft_entry<signature::dft::planes_from_half>(letters + "2_nd_out_par");
    dft_descriptor* last = d;
    while (last->next_node) last = last->next_node;
    status failed = 0;
    for (dft_descriptor* node = last; node != d->next_node && !failed; node = node->previous_node) {
      const dft_descriptor* cut = node == last ? last->previous_node : last;
      const char* const from = node == last ? x.data : between;
      const std::int64_t step = steps[std::size_t(cut->node_index)];
      failed =
          in_shares(d, d->max_work_bytes, cut->length, [&](auto first, auto count, void* work) {
            return lines(from + first * cut->input_stride * x.bytes,
                         between + first * step * x.bytes, &count, &node->node_index, node->*column,
                         d, node, work);
          });
    }
    if (failed) return failed;
    const std::int64_t step = steps[std::size_t(last->node_index)];
    return in_shares(d, d->max_work_bytes, last->length, [&](auto first, auto count, void* work) {
      return planes(between + first * step * x.bytes, y.at(first * last->output_stride), &count, d,
                    last, work);
    });
  }
};

// In place, the rows of a half spectrum may lie over reals that are still to be read.
bool independent(const dft_descriptor* d, const side& x, const side& y) {
  if (d->placement == dft::out_of_place || x.bytes == y.bytes) return true;
  bool same = x.data == y.data && d->input_stride == 1 && d->output_stride == 1 &&
              d->*x.distance * x.bytes == d->*y.distance * y.bytes;
  for (const dft_descriptor* node = d->next_node; node; node = node->next_node)
    same &= node->*x.stride * x.bytes == node->*y.stride * y.bytes;
  return same;
}

// `letters` are those of the data: z, c, d, s, or with a half spectrum dz, zd, sc, cs.
status compute(dft_descriptor* d, void* input, void* output, void* work, const std::string& letters,
               const std::string& direction, const std::string& suffix) {
  const auto bytes = [](char letter) { return letter == 'z' ? 16 : letter == 's' ? 4 : 8; };
  const bool one_array = d->placement == dft::in_place && letters.size() == 1;
  const side x = {static_cast<char*>(input), bytes(letters.front()), &dft_descriptor::input_stride,
                  &dft_descriptor::input_distance};
  const side y = {static_cast<char*>(output), bytes(letters.back()),
                  one_array ? &dft_descriptor::input_stride : &dft_descriptor::output_stride,
                  one_array ? &dft_descriptor::input_distance : &dft_descriptor::output_distance};

  if (d->number_of_transforms == 1 && d->committed_rank > 1 && independent(d, x, y)) {
    const bool wide = std::max(x.bytes, y.bytes) == 16, forward = direction == "forward";
    const auto column = wide      ? forward ? &node::node_forward_z : &node::node_backward_z
                        : forward ? &node::node_forward_c
                                  : &node::node_backward_c;
    const std::string twice = letters.substr(0, 1) + letters;
    if (letters == "z" || letters == "c" || letters == "dz" || letters == "sc") {
      const auto row = letters.size() == 1 ? column
                       : wide              ? &node::node_forward_r_d
                                           : &node::node_forward_r_s;
      const passes all = {d, x, y, letters.size() == 1 ? letters : twice, row, column};
      return d->committed_rank == 2 ? all.plane() : all.solid();
    }
    const auto row = wide ? &node::node_backward_r_d : &node::node_backward_r_s;
    const backward_passes all = {d, x, y, twice, row, column};
    if (letters.size() == 2 && all.possible()) return all.run();
  }

  const std::string name = "x" + letters + direction + suffix;
  const auto run = [&](std::int64_t first, std::int64_t count, void* own) {
    char *const from = x.at(first * d->*x.distance), *const to = y.at(first * d->*y.distance);
    return one_array ? dft_entry<signature::dft::batch_in_place>(name)(d, from, count, own)
                     : dft_entry<signature::dft::batch>(name)(d, from, to, count, own);
  };
  return independent(d, x, y) ? in_shares(d, d->max_work_bytes, d->number_of_transforms, run)
                              : run(0, d->number_of_transforms, work);
}

}  // namespace
}  // namespace qvx::core

#define IN_PLACE(direction, letters, ...)                                                         \
  std::int32_t qvx_dft_compute_##direction##_##letters##_par(qvx::dft_descriptor** d, void* data, \
                                                             void* work) {                        \
    return qvx::core::compute(*d, data, data, work, #letters, #direction, "");                    \
  }
#define TWO_VIEWS(direction, letters, out)                                          \
  std::int32_t qvx_dft_compute_##direction##_##letters##out##_par(                  \
      qvx::dft_descriptor** d, void* input, void* output, void* work) {             \
    return qvx::core::compute(*d, input, output, work, #letters, #direction, #out); \
  }
QVX_DFT_PACKED(IN_PLACE)
QVX_DFT_PACKED(TWO_VIEWS, _out)
QVX_DFT_HALF(TWO_VIEWS, )
QVX_DFT_HALF(TWO_VIEWS, _out)
