// Adding the vectors that the slices of a product have written to the result.
#include "spblas/csr/names.h"
#include "spblas/vectors.h"

namespace qvx::spblas::csr {
namespace {

// The rows from first to last, counted from 1. Every output is a whole vector; they lie `stride`
// apart, and y itself counts as the first of them.
template <class T, class I>
void split_par(const I* first, const I* last, const I* outputs, const I* stride, const T* work,
               T* y) {
  const i64 start = *first - i64(1);
  const auto output = [&](i64 j) { return work + start + j * *stride; };
  add_outputs(*last - start, *outputs - i64(1), output, y + start);
}

// Block `block` of n rows, counted from 1, for a stored lower triangle: a slice writes into its own
// block and those before it. The last slice writes y itself; the others' outputs stand in the list.
template <class T, class I>
void split_syml_par(const I* slices, const I* n, const I* block, const void*,
                    const T* const* outputs, T* y) {
  const i64 start = *block - i64(1);
  const auto output = [&](i64 j) { return outputs[start + j] + start * *n; };
  add_outputs(*n, *slices - i64(1) - start, output, y);
}

// The block after `before` others, for a stored upper triangle: a slice writes into its own block
// and those after it, and its output begins with its own. The first slice writes y itself.
template <class T, class I>
void split_symu_par(const I* n, const I* block, const I* before, const void*,
                    const T* const* outputs, T* y) {
  const auto output = [&](i64 j) { return outputs[j + 1] + (*before - 1 - j) * *block; };
  add_outputs(*n, *before, output, y);
}

}  // namespace
}  // namespace qvx::spblas::csr

CSR_ROUTINES(split_par)
CSR_ROUTINES(split_syml_par)
CSR_ROUTINES(split_symu_par)
