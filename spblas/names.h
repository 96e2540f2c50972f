// The grammar of the sparse kernels' names:
//
//   qvx_spblas_ tq9_ d csr 0ntlnc __ svout_seq
//               |    | |   |         the operation, on one thread or on a part for one of several
//               |    | |   six letters: what kind of matrix, and what is done with it
//               |    | storage format
//               |    precision: s d c z
//               lp64_tq9_ with 32-bit integers
//
// The six letters are pasted into the name and handed to the kernel's template, so the two can't
// drift apart.
#pragma once

#include <cstdint>

#include "common/export.h"
#include "common/integers.h"
#include "qvx/complex.h"
#include "qvx/spblas.h"

namespace qvx::spblas {

struct kernel_name {
  char base;       // what the stored indices count from: 0 1
  char operation;  // n none, t transposed, c conjugate-transposed, s conjugated
  char kind;      // g general, t triangular, s symmetric, h Hermitian, a skew-symmetric, d diagonal
  char triangle;  // the one that counts: l lower, u upper
  char diagonal;  // n stored, u all ones
  char layout;    // of dense matrices: c rows contiguous, f columns contiguous

  consteval kernel_name(const char (&word)[7])
      : base(word[0]),
        operation(word[1]),
        kind(word[2]),
        triangle(word[3]),
        diagonal(word[4]),
        layout(word[5]) {}

  constexpr int first_index() const { return base - '0'; }
  constexpr bool transposes() const { return operation == 't' || operation == 'c'; }
  constexpr bool conjugates() const { return operation == 'c' || operation == 's'; }
  // Of these matrices one triangle is stored, and each entry stands for two.
  constexpr bool mirrors() const { return kind == 's' || kind == 'h' || kind == 'a'; }
  constexpr bool lower() const { return triangle == 'l'; }
  constexpr bool unit() const { return diagonal == 'u'; }
};

}  // namespace qvx::spblas

// One kernel in both integer widths, and groups of kernels. `EACH` is a macro that takes the
// letters and the operation.
#define QVX_SPARSE(precision, T, format, word, operation)            \
  QVX_SPARSE_NAME(, qvx::i64, precision, T, format, word, operation) \
  QVX_SPARSE_NAME(lp64_, std::int32_t, precision, T, format, word, operation)
#define QVX_SPARSE_NAME(width, I, precision, T, format, word, operation)       \
  QVX_EXPORT(qvx_spblas_##width##tq9_##precision##format##word##__##operation, \
             qvx::signature::format::operation<T, I>, qvx::spblas::format::operation<#word>)

#define QVX_SPARSE_REAL(format, word, operation) \
  QVX_SPARSE(s, float, format, word, operation)  \
  QVX_SPARSE(d, double, format, word, operation)
#define QVX_SPARSE_COMPLEX(format, word, operation)   \
  QVX_SPARSE(c, qvx::cfloat, format, word, operation) \
  QVX_SPARSE(z, qvx::cdouble, format, word, operation)
#define QVX_SPARSE_ALL(format, word, operation) \
  QVX_SPARSE_REAL(format, word, operation) QVX_SPARSE_COMPLEX(format, word, operation)

// Names outside the grammar: a stem after the precision. `type` is one of qvx/spblas.h; it tells a
// function's template T and I.
#define QVX_SPARSE_ROUTINE(precision, T, stem, type, ...)                                      \
  QVX_EXPORT(qvx_spblas_tq9_##precision##stem, qvx::signature::type<T, qvx::i64>, __VA_ARGS__) \
  QVX_EXPORT(qvx_spblas_lp64_tq9_##precision##stem, qvx::signature::type<T, std::int32_t>,     \
             __VA_ARGS__)
#define QVX_SPARSE_ROUTINES(stem, type, ...)                  \
  QVX_SPARSE_ROUTINE(s, float, stem, type, __VA_ARGS__)       \
  QVX_SPARSE_ROUTINE(d, double, stem, type, __VA_ARGS__)      \
  QVX_SPARSE_ROUTINE(c, qvx::cfloat, stem, type, __VA_ARGS__) \
  QVX_SPARSE_ROUTINE(z, qvx::cdouble, stem, type, __VA_ARGS__)

// Dense operands come with their rows contiguous (c) or their columns (f). Most kernels tie that to
// the index base, some have all four pairs. `TYPES` is one of the three macros above.
#define QVX_TWO_LAYOUTS(TYPES, format, word, operation) \
  TYPES(format, 0##word##c, operation) TYPES(format, 1##word##f, operation)
#define QVX_FOUR_LAYOUTS(TYPES, format, word, operation) \
  QVX_TWO_LAYOUTS(TYPES, format, word, operation)        \
  TYPES(format, 0##word##f, operation) TYPES(format, 1##word##c, operation)

#define QVX_TRIANGLES(EACH, word, operation) \
  EACH(word##ln, operation)                  \
  EACH(word##lu, operation) EACH(word##un, operation) EACH(word##uu, operation)
#define QVX_STRICT_TRIANGLES(EACH, word, operation) \
  EACH(word##l_, operation) EACH(word##u_, operation)
