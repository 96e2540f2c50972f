// Transforms on several threads: each takes a share of the batch or, of a single transform, a share
// of every pass.
#include <algorithm>
#include <vector>

#include "core/dft.h"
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

// Calls body(first, count, work) for shares of 0 ... total - 1 on the descriptor's threads. The
// caller's work area serves the first one.
template <class Body>
status in_shares(const dft_descriptor* d, void* work, std::int64_t total, const Body& body) {
  const std::int64_t threads = std::min<std::int64_t>(d->threads, total);
  std::vector<status> results(std::size_t(std::max<std::int64_t>(threads, 0)));
  parallel_for(int(threads), [&](int t) {
    const std::int64_t first = total * t / threads, end = total * (t + 1) / threads;
    void* const own = t == 0 ? work : qvx_serv_allocate(d->max_work_bytes, 64);
    results[std::size_t(t)] = own ? body(first, end - first, own) : dft::no_memory;
    if (t > 0 && own) qvx_serv_deallocate(own);
  });
  const auto failed = std::find_if(results.begin(), results.end(), [](status s) { return s != 0; });
  return failed == results.end() ? dft::success : *failed;
}

// A single transform of complex data, or forward of real ones. Rows go from x to y, all that
// follows stays in y. `letters` name the library's passes: z or c, ddz or ssc.
struct passes {
  dft_descriptor* d;
  side x, y;
  void* work;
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
    const auto failed = in_shares(d, work, next->length, [&](auto first, auto count, void* own) {
      status result;
      rows(x.at(first * in[1]), y.at(first * out[1]), &in[0], &in[1], &out[0], &out[1], &count,
           d->*row, d, &result, own);
      return result;
    });
    const std::int64_t width = letters.size() == 1 ? d->length : d->length / 2 + 1;
    if (failed) return failed;
    return in_shares(d, work, width, [&](auto first, auto count, void* own) {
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
    auto failed = in_shares(d, work, last->length, [&](auto first, auto count, void* own) {
      return planes(x.at(first * last->*x.stride), y.at(first * last->*y.stride), &count, d->*row,
                    d->next_node->*column, d, own);
    });
    for (dft_descriptor* node = d->next_node->next_node; node && !failed; node = node->next_node) {
      const dft_descriptor* cut = node == last ? last->previous_node : last;
      failed = in_shares(d, work, cut->length, [&](auto first, auto count, void* own) {
        return lines(y.at(first * cut->*y.stride), &count, &node->node_index, d, node->*column,
                     node, own);
      });
    }
    return failed;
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

  const bool real_source = letters == "dz" || letters == "sc";
  const bool complex_data = letters == "z" || letters == "c";
  if (d->number_of_transforms == 1 && d->committed_rank > 1 && (complex_data || real_source) &&
      independent(d, x, y)) {
    const bool wide = y.bytes == 16, forward = direction == "forward";
    const auto column = wide      ? forward ? &node::node_forward_z : &node::node_backward_z
                        : forward ? &node::node_forward_c
                                  : &node::node_backward_c;
    const auto row = complex_data ? column
                     : wide       ? &node::node_forward_r_d
                                  : &node::node_forward_r_s;
    const passes all = {d,   x,     y, work, (real_source ? letters.substr(0, 1) : "") + letters,
                        row, column};
    return d->committed_rank == 2 ? all.plane() : all.solid();
  }

  const std::string name = "x" + letters + direction + suffix;
  const auto run = [&](std::int64_t first, std::int64_t count, void* own) {
    char *const from = x.at(first * d->*x.distance), *const to = y.at(first * d->*y.distance);
    return one_array ? dft_entry<signature::dft::batch_in_place>(name)(d, from, count, own)
                     : dft_entry<signature::dft::batch>(name)(d, from, to, count, own);
  };
  return independent(d, x, y) ? in_shares(d, work, d->number_of_transforms, run)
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
