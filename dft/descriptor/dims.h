// Arrays of lengths and strides.
#pragma once

#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// Room for `count` records, not initialised. False when there is no memory.
bool allocate(dft_dims& dims, std::int32_t count);
void release(dft_dims& dims);

// Copies the records. In place, what holds for the input holds for the output.
bool copy(dft_dims& to, const dft_dims& from, bool same_strides = false);

// The smallest input stride first.
void sort(dft_dims& dims);
// Removes the records of length 1; the last one left stays.
void drop_unit(dft_dims& dims);
// Makes one record of two where the second continues the first.
void merge(dft_dims& dims);

}  // namespace qvx::dft
