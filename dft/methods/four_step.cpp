#include "dft/methods/four_step.h"

#include <bit>
#include <cmath>

#include "common/roots.h"
#include "dft/export.h"
#include "dft/methods/transpose.h"

namespace qvx::dft {
namespace {

// The smaller one of two factors that are as close as taking the primes in turn, the largest first,
// gets them.
i64 smaller_side(i64 n) {
  if (std::has_single_bit(std::uint64_t(n)))
    return i64(1) << std::countr_zero(std::uint64_t(n)) / 2;
  const auto root = i64(std::ceil(std::sqrt(double(n))));
  i64 primes[64], sides[2] = {1, 1};
  int count = 0;
  for (i64 p = 2; n > 1; p += p == 2 ? 1 : 2) {
    if (p * p > n) p = n;
    for (; n % p == 0; n /= p) primes[count++] = p;
  }
  while (count > 0) {
    const i64 prime = primes[--count];
    sides[sides[1] < sides[0] || sides[0] * prime > root] *= prime;
  }
  return std::min(sides[0], sides[1]);
}

// An odd number of cache lines.
template <class R>
i64 padded(i64 n) {
  constexpr i64 line = 64 / sizeof(complex<R>);
  return ((n + line - 1) / line | 1) * line;
}

void release(dft_1d_via_2d_data* data) {
  if (data->dft_n1) data->dft_n1->free(data->dft_n1);
  if (data->dft_n2 && data->dft_n2 != data->dft_n1) data->dft_n2->free(data->dft_n2);
  if (data->chirp) qvx_serv_free(data->chirp);
  qvx_serv_free(data);
}

void release_aux(dft_descriptor* d) {
  if (d->aux_object) release(static_cast<dft_1d_via_2d_data*>(d->aux_object));
  d->aux_object = nullptr;
}

template <class R>
complex<R>* chirp_table(i64 n1, i64 n2) {
  constexpr i64 centre = 32 / sizeof(R);
  const i64 modulus = 4 * n1 * n2;
  auto* const table = static_cast<complex<R>*>(
      qvx_serv_malloc(std::uint64_t(n1 + n2 + centre) * sizeof(complex<R>), 64));
  if (!table) return nullptr;
  const roots_of_unity root(modulus);
  for (i64 k = 0, square = 0; k < n1 + n2; k++) {
    table[centre + k] = complex<R>(root(square));
    if (k <= centre) table[centre - k] = table[centre + k];
    square = (square + 2 * k + 1) % modulus;
  }
  return table;
}

// A transform of columns or rows, which uses no threads of its own.
template <class R>
std::int32_t create_side(dft_descriptor** side, i64 length) {
  const auto status = create_1d(side, precision_of<R>, complex_domain, length);
  if (status) return status;
  (*side)->thread_limit = 1;
  (*side)->flags |= side_of_line;
  return (*side)->method_table->commit(*side);
}

template <class R>
std::int32_t build(dft_1d_via_2d_data& data) {
  const auto n1 = i64(data.N1), n2 = i64(data.N2);
  data.ld1 = std::uint64_t(padded<R>(n1));
  data.ld2 = std::uint64_t(padded<R>(n2));
  data.chirp = chirp_table<R>(n1, n2);
  if (!data.chirp) return no_memory;
  if (const auto status = create_side<R>(&data.dft_n1, n1)) return status;
  if (n1 != n2) return create_side<R>(&data.dft_n2, n2);
  data.dft_n2 = data.dft_n1;
  return success;
}

}  // namespace

template <class R>
std::int32_t init_four_step(dft_descriptor* node, const dft_descriptor* root) {
  const i64 side = smaller_side(node->length);
  if (side == 1) return no_split;
  auto* const data =
      static_cast<dft_1d_via_2d_data*>(qvx_serv_calloc(1, sizeof(dft_1d_via_2d_data), 64));
  if (!data) return no_memory;
  data->N1 = std::uint64_t(std::min(side, node->length / side));
  data->N2 = std::uint64_t(node->length) / data->N1;
  data->mode = root->workspace == workspace_avoided;
  if (const auto status = build<R>(*data)) {
    release(data);
    return status;
  }
  if (node->aux_object) node->aux_release(node);
  node->aux_object = data;
  node->aux_release = &release_aux;
  return success;
}

template <class R, bool Forward>
std::int32_t four_step_line(void* source, void* destination, dft_descriptor* node, void*) {
  const auto& data = *static_cast<const dft_1d_via_2d_data*>(node->aux_object);
  const auto n1 = i64(data.N1), n2 = i64(data.N2);
  auto* const x = static_cast<complex<R>*>(source);
  auto* const y = static_cast<complex<R>*>(destination);
  const buffer<char> work(i64(std::max(data.dft_n1->max_work_bytes, data.dft_n2->max_work_bytes)));
  if (!work) return no_memory;
  // Columns become lines of neighbouring values, in the destination or, where it holds the source,
  // in a place of their own. To save that one, the source itself can be brought into this order.
  complex<R>* between = y;
  auto from = fft_values(x, n2, 1);
  buffer<complex<R>> own;
  if (x == y && data.mode == 0) {
    own = buffer<complex<R>>(n1 * n2);
    if (!own) return no_memory;
    between = own.get();
  } else if (x == y) {
    transpose(x, n1, n2);
    from = fft_values(x, 1, n1);
  }
  const auto line = fields<R>::complex_line[Forward];
  const auto status = transform_columns<R>(data, data.dft_n1->*line, Forward, from,
                                           fft_values(between, 1, n1), n1, 0, n2, work.get());
  if (status) return status;
  return transform_rows<R>(data.dft_n2, data.dft_n2->*line, node->*fields<R>::scale[Forward],
                           fft_values(between, n1, 1), fft_values(y, n1, 1), n2, n1, work.get());
}

#define INSTANTIATE(R)                                                             \
  template std::int32_t init_four_step<R>(dft_descriptor*, const dft_descriptor*); \
  template dft_line_routine four_step_line<R, true>;                               \
  template dft_line_routine four_step_line<R, false>;
INSTANTIATE(float)
INSTANTIATE(double)

namespace {

// The passes for ranges of columns and of rows, as threads share them.
template <class R>
std::int32_t share_columns(const dft_descriptor* d, i64 rows, i64 row, complex<R>* from,
                           complex<R>* to, dft_line_routine* routine, i64 count, void* work,
                           const dft_1d_via_2d_data* data, i64 first, i64 sign) {
  const auto in_matrix = fft_values(from, row, 1), in_lines = fft_values(from, 1, rows);
  const bool lies_ready = data->mode != 0 && (data->mode != 1 || is_in_place(d));
  const auto result = data->mode == 0 ? fft_values(to, i64(data->ld2), 1)
                      : lies_ready    ? in_lines
                                      : fft_values(to, 1, rows);
  return transform_columns<R>(*data, routine, sign == 1, lies_ready ? in_lines : in_matrix, result,
                              rows, first, count, work);
}

template <class R>
std::int32_t share_rows(complex<R>* data, i64 stride, i64 length, i64, dft_line_routine* routine,
                        i64 count, dft_descriptor* node, void* work, R scale) {
  const auto rows = fft_values(data, stride, 1);
  return transform_rows<R>(node, routine, scale, rows, rows, length, count, work);
}

}  // namespace
}  // namespace qvx::dft

using namespace qvx::dft;

#define FOUR_STEP(z, R)                                           \
  DFT(x##z##_init_data_1d_via_2d, init_via_2d, init_four_step<R>) \
  DFT_DATA(x##z##_4step_1_2, four_step_columns, share_columns<R>) \
  DFT_DATA(x##z##_4step_3, four_step_rows<R>, share_rows<R>)
FOUR_STEP(z, double)
FOUR_STEP(c, float)
