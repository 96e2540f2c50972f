// The names of the routines for handles, which take their scalars by value here. Most are called
// like their types in qvx/sparse.h:
//
//   QVX_HANDLE_TYPES(set_value)    qvx_sparse_{s,d,c,z}_set_value_{i4,i8}_tq9
//   QVX_HANDLE(copy)               qvx_sparse_copy_{i4,i8}_tq9
//
// For others QVX_HANDLE_TYPED has the type and the routine, both templates of T and I.
#pragma once

#include <cstdint>

#include "common/export.h"
#include "common/integers.h"
#include "qvx/sparse.h"

#define QVX_HANDLE_TYPES(stem) QVX_HANDLE_TYPED(stem, stem, stem)
#define QVX_HANDLE_TYPED(stem, type, routine)          \
  QVX_HANDLE_TYPE(s, float, stem, type, routine)       \
  QVX_HANDLE_TYPE(d, double, stem, type, routine)      \
  QVX_HANDLE_TYPE(c, qvx::cfloat, stem, type, routine) \
  QVX_HANDLE_TYPE(z, qvx::cdouble, stem, type, routine)
#define QVX_HANDLE_TYPE(precision, T, stem, type, routine)                                        \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i4_tq9,                                            \
             qvx::signature::sparse::type<T, std::int32_t>,                                       \
             qvx::sparse::by_value<&routine<T, std::int32_t>>)                                    \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i8_tq9, qvx::signature::sparse::type<T, qvx::i64>, \
             qvx::sparse::by_value<&routine<T, qvx::i64>>)
#define QVX_HANDLE(stem)                                                                   \
  QVX_EXPORT(qvx_sparse_##stem##_i4_tq9, qvx::signature::sparse::stem<std::int32_t>, stem) \
  QVX_EXPORT(qvx_sparse_##stem##_i8_tq9, qvx::signature::sparse::stem<qvx::i64>, stem)

namespace qvx::sparse {

template <class A>
A value_of(signature::sparse::scalar<A> argument) {
  if constexpr (std::is_same_v<A, cdouble>)
    return *argument;
  else
    return argument;
}

template <auto Routine, class Result, class... A>
Result call(signature::sparse::scalar<A>... arguments) {
  return Routine(value_of<A>(arguments)...);
}

// A routine with its double complex scalars by address.
template <auto Routine>
constexpr auto by_value = []<class Result, class... A>(Result (*)(A...)) {
  if constexpr ((std::is_same_v<A, cdouble> || ...))
    return &call<Routine, Result, A...>;
  else
    return Routine;
}(Routine);

}  // namespace qvx::sparse
