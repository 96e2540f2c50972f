// The names of the routines for handles. `routine` is a template of T and I, or of I alone, that
// takes its scalars by value:
//
//   QVX_HANDLE_TYPES(set_value, set_value)    qvx_sparse_{s,d,c,z}_set_value_{i4,i8}_tq9
//   QVX_HANDLE(copy, copy)                    qvx_sparse_copy_{i4,i8}_tq9
#pragma once

#include <cstdint>

#include "common/export.h"
#include "common/integers.h"
#include "qvx/sparse.h"

#define QVX_HANDLE_TYPES(stem, routine)          \
  QVX_HANDLE_TYPE(s, float, stem, routine)       \
  QVX_HANDLE_TYPE(d, double, stem, routine)      \
  QVX_HANDLE_TYPE(c, qvx::cfloat, stem, routine) \
  QVX_HANDLE_TYPE(z, qvx::cdouble, stem, routine)
#define QVX_HANDLE_TYPE(precision, T, stem, routine)           \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i4_tq9,         \
             qvx::sparse::by_value<&routine<T, std::int32_t>>) \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i8_tq9, qvx::sparse::by_value<&routine<T, qvx::i64>>)
#define QVX_HANDLE(stem, routine)                                \
  QVX_EXPORT(qvx_sparse_##stem##_i4_tq9, &routine<std::int32_t>) \
  QVX_EXPORT(qvx_sparse_##stem##_i8_tq9, &routine<qvx::i64>)
// One routine under the names of all types.
#define QVX_HANDLE_SHARED(stem, routine) \
  QVX_HANDLE(s_##stem, routine)          \
  QVX_HANDLE(d_##stem, routine) QVX_HANDLE(c_##stem, routine) QVX_HANDLE(z_##stem, routine)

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
