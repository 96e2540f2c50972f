// The order in which a direct sum adds its products. Callers see it in the last bits.
#pragma once

#include <type_traits>

#include "conv/array.h"
#include "qvx/complex.h"

namespace qvx::conv {

// Product t goes to partial sum t mod `partials`. The partial sums are added by halves, four of
// them as (s0 + s2) + (s1 + s3). Sums shorter than `from` and what is left over after the last
// whole block are added one by one.
struct sum_rule {
  int partials, from, block;

  constexpr i64 shared(i64 count) const { return count < from ? 0 : count / block * block; }
};

constexpr sum_rule in_turn = {1, 1, 1};
constexpr sum_rule spread(int partials) {
  return {partials, partials, partials};
}

// Four products: one by one, or as two pairs.
enum class four { in_turn, neighbours /* (0 1) (2 3) */, alternate /* (0 2) (1 3) */ };

// All rules of one execution.
struct sum_order {
  bool dense;       // neighbours lie side by side in both operands
  sum_rule common;  // of the products that four neighbours of a line have in common
  sum_rule line;    // any other sum in a line
  four four_in_line;
  sum_rule row;  // a row in higher dimensions, where the running sum is partial sum 0
  four four_in_row;
};

// How the kernels see their operands. A convolution flips one and makes it dense.
enum class layout { dense, strided_correlation, strided_convolution };

// For elements T and arithmetic in W.
template <class T, class W>
constexpr sum_order order_for(layout l) {
  constexpr sum_rule two_from_5 = {2, 5, 2}, four_from_8 = {4, 8, 8}, eight_from_8 = {8, 8, 8},
                     two_from_8 = {2, 8, 8};
  const bool dense = l == layout::dense, correlation = l == layout::strided_correlation;
  if (std::is_same_v<T, double>) {
    const sum_rule rule = dense ? two_from_5 : four_from_8;
    return {dense, spread(2), rule, four::in_turn, rule, four::in_turn};
  }
  if (std::is_same_v<W, double>)
    return {dense,        spread(correlation ? 2 : 4), four_from_8, four::in_turn, four_from_8,
            four::in_turn};
  if (std::is_same_v<T, float>)
    return {dense,        spread(4),
            eight_from_8, correlation ? four::in_turn : four::neighbours,
            eight_from_8, four::in_turn};
  if (std::is_same_v<T, cdouble>)
    return {dense, in_turn, in_turn, four::in_turn, two_from_5, four::in_turn};
  if (std::is_same_v<W, cdouble>)
    return {dense, spread(2), in_turn, four::in_turn, in_turn, four::in_turn};
  return {dense,      spread(2),
          two_from_8, correlation ? four::alternate : four::in_turn,
          two_from_8, dense ? four::in_turn : four::alternate};
}

}  // namespace qvx::conv
