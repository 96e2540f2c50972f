// Exported transform routines: DFT(name, type from qvx/dft.h, routine). The core hands data over as
// addresses without a type; a routine that has one there is exported by DFT_DATA.
#pragma once

#include <type_traits>

#include "common/export.h"
#include "qvx/dft.h"

#define DFT(name, type, ...) QVX_EXPORT(qvx_dft_tq9_##name, qvx::signature::dft::type, __VA_ARGS__)
#define DFT_DATA(name, type, ...) DFT(name, type, qvx::dft::with_data<&__VA_ARGS__>)

namespace qvx::dft {

template <class To, class From>
To typed(From argument) {
  static_assert(std::is_same_v<To, From> ||
                (std::is_pointer_v<To> && std::is_void_v<std::remove_pointer_t<From>>));
  return (To)argument;
}

template <auto Routine, class Result, class... A>
Result with_data(A... arguments) {
  return [=]<class... Typed>(Result (*)(Typed...)) {
    return Routine(typed<Typed>(arguments)...);
  }(Routine);
}

}  // namespace qvx::dft
