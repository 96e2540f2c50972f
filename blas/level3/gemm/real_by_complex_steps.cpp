// The steps of a real-by-complex product through real matrices, for a core that takes them one by
// one: alpha*op(B) is split into its real and imaginary parts, and the products with them are
// joined into C.
#include "blas/export.h"
#include "blas/level3/gemm/planes.h"
#include "common/by_address.h"
#include "qvx/core.h"

using namespace qvx;
using namespace qvx::gemm;

namespace {

// The parts of a column in neighbouring columns of one matrix.
template <class R>
planes<R, 2> paired(R* data, i64 ld) {
  return {{data, data + ld}, 1, 2 * ld};
}

// alpha*op(B). An alpha of one may leave infinities as they are.
template <class R>
void split_product(matrix_view<const complex<R>> b, i64 rows, i64 columns, complex<R> alpha,
                   bool always_multiply, const planes<R, 2>& to) {
  if (!always_multiply && alpha == complex<R>(1))
    split(b, rows, columns, to, [](complex<R> x) { return x; });
  else
    split(b, rows, columns, to, [=](complex<R> x) { return alpha * x; });
}

// f(element of C, its new value) for each element of a block.
template <class R, class F>
void each_element(i64 rows, i64 columns, matrix_view<complex<R>> c, const planes<const R, 2>& from,
                  F&& f) {
  for (i64 j = 0; j < columns; j++)
    for (i64 i = 0; i < rows; i++) f(*c.at(i, j), complex<R>(from.at(0, j)[i], from.at(1, j)[i]));
}

template <class R>
void join(i64 rows, i64 columns, matrix_view<complex<R>> c, const planes<const R, 2>& from,
          complex<R> beta) {
  using T = complex<R>;
  if (beta == T(0))
    each_element(rows, columns, c, from, [](T& x, T y) { x = y; });
  else if (beta == T(1))
    each_element(rows, columns, c, from, [](T& x, T y) { x += y; });
  else
    each_element(rows, columns, c, from, [&](T& x, T y) { x = beta * x + y; });
}

template <class R>
void copy_b_paired(const char* transb, extent k, extent n, const complex<R>* b, i64 ldb, R* to,
                   i64 ld, complex<R> alpha) {
  split_product(operation(transb, b, ldb), k, n, alpha, true, paired(to, ld));
}
template <class R>
void copy_b_split(const char* transb, extent k, extent n, const complex<R>* b, i64 ldb, R* re,
                  R* im, i64 ld, complex<R> alpha) {
  split_product(operation(transb, b, ldb), k, n, alpha, false, planes<R, 2>{{re, im}, 1, ld});
}
template <class R>
void join_paired(extent m, extent n, complex<R>* c, i64 ldc, const R* from, i64 ld,
                 complex<R> beta) {
  join(m, n, matrix_view<complex<R>>{c, 1, ldc}, paired(from, ld), beta);
}
template <class R>
void join_split(extent m, extent n, complex<R>* c, i64 ldc, const R* re, const R* im, i64 ld,
                complex<R> beta) {
  join(m, n, matrix_view<complex<R>>{c, 1, ldc}, planes<const R, 2>{{re, im}, 1, ld}, beta);
}
template <class R>
void copy_into_c(extent m, extent n, complex<R>* c, i64 ldc, const R* re, const R* im, i64 ld) {
  join(m, n, matrix_view<complex<R>>{c, 1, ldc}, planes<const R, 2>{{re, im}, 1, ld},
       complex<R>(0));
}
template <class R>
void copy_from_c(extent m, extent n, const complex<R>* c, i64 ldc, R* re, R* im, i64 ld) {
  split_product(matrix_view<const complex<R>>{c, 1, ldc}, m, n, complex<R>(1), false,
                planes<R, 2>{{re, im}, 1, ld});
}

// One block of memory for the planes of C and of B, each beginning on a page. Fixed: the core fills
// them with blocks of these sizes.
template <class R>
void get_planes(const void*, const void*, const void*, void** memory, char** c_re, char** c_im,
                char** b_re, char** b_im) {
  constexpr i64 page = 4096, c_size = 20'000'000, b_size = 128 * 5000 * i64(sizeof(R));
  const auto on_page = [](char* at) {
    return at + (-reinterpret_cast<std::uintptr_t>(at) & (page - 1));
  };
  *c_re = *c_im = *b_re = *b_im = nullptr;
  *memory = qvx_serv_allocate(2 * (c_size + b_size) + 4 * page, 128);
  if (!*memory) return;
  *c_re = on_page(static_cast<char*>(*memory));
  *c_im = on_page(*c_re + c_size);
  *b_re = on_page(*c_im + c_size);
  *b_im = on_page(*b_re + b_size);
}

}  // namespace

#define STEPS(p, R)                                                                      \
  BLAS(p##gemm1_copyb, gemm1_copyb<complex<R>>, by_address<&copy_b_paired<R>>)           \
  BLAS(p##gemm_copyb, gemm_copyb<complex<R>>, by_address<&copy_b_split<R>>)              \
  BLAS(p##gemm1_copyc_b_bwd, gemm1_copyc_b_bwd<complex<R>>, by_address<&join_paired<R>>) \
  BLAS(p##gemm2_copyc_b_bwd, gemm2_copyc_b_bwd<complex<R>>, by_address<&join_split<R>>)  \
  BLAS(p##gemm_copyc_bwd, gemm_copyc_bwd<complex<R>>, by_address<&copy_into_c<R>>)       \
  BLAS(p##gemm_copyc_fwd, gemm_copyc_fwd<complex<R>>, by_address<&copy_from_c<R>>)       \
  BLAS(p##gemm_getbufs, gemm_getbufs, get_planes<R>)
STEPS(sc, float)
STEPS(dz, double)
