// The steps of a real-by-complex product through real matrices, for a core that takes them one by
// one: alpha*op(B) is split into its real and imaginary parts, and the products with them are
// joined into C.
#include "blas/level3/gemm/scale.h"
#include "common/export.h"
#include "qvx/core.h"

using namespace qvx;
using namespace qvx::gemm;

namespace {

// The real and the imaginary parts of a complex block. Either as two matrices, or as one with the
// parts of a column in neighbouring columns.
template <class R>
struct planes {
  R *re, *im;
  i64 column;
};
template <class R>
planes<R> paired(R* data, i64 ld) {
  return {data, data + ld, 2 * ld};
}

// f(value, real part, imaginary part) for each element of a block.
template <class T, class R, class F>
void each_element(i64 rows, i64 columns, matrix_view<T> x, const planes<R>& to, F&& f) {
  for (i64 j = 0; j < columns; j++)
    for (i64 i = 0; i < rows; i++)
      f(*x.at(i, j), to.re[i + j * to.column], to.im[i + j * to.column]);
}

// alpha*op(B). An alpha of one may leave infinities as they are.
template <class R>
void split(matrix_view<const complex<R>> b, i64 rows, i64 columns, complex<R> alpha,
           bool always_multiply, const planes<R>& to) {
  const bool copied = !always_multiply && alpha == complex<R>(1);
  each_element(rows, columns, b, to, [&](complex<R> x, R& re, R& im) {
    if (b.conjugate) x = conj(x);
    if (!copied) x = alpha * x;
    re = x.re, im = x.im;
  });
}

template <class R>
void join(i64 rows, i64 columns, matrix_view<complex<R>> c, const planes<R>& from,
          complex<R> beta) {
  using T = complex<R>;
  if (beta == T(0))
    each_element(rows, columns, c, from, [](T& x, R re, R im) { x = {re, im}; });
  else if (beta == T(1))
    each_element(rows, columns, c, from, [](T& x, R re, R im) { x += {re, im}; });
  else
    each_element(rows, columns, c, from, [&](T& x, R re, R im) { x = beta * x + T(re, im); });
}

template <class R>
void copy_b_paired(const char* transb, const i64* k, const i64* n, const complex<R>* b,
                   const i64* ldb, R* to, const i64* ld, const complex<R>* alpha) {
  split(operation(transb, b, *ldb), *k, *n, *alpha, true, paired(to, *ld));
}
template <class R>
void copy_b_split(const char* transb, const i64* k, const i64* n, const complex<R>* b,
                  const i64* ldb, R* re, R* im, const i64* ld, const complex<R>* alpha) {
  split(operation(transb, b, *ldb), *k, *n, *alpha, false, planes<R>{re, im, *ld});
}
template <class R>
void join_paired(const i64* m, const i64* n, complex<R>* c, const i64* ldc, R* from, const i64* ld,
                 const complex<R>* beta) {
  join(*m, *n, matrix_view<complex<R>>{c, 1, *ldc}, paired(from, *ld), *beta);
}
template <class R>
void join_split(const i64* m, const i64* n, complex<R>* c, const i64* ldc, R* re, R* im,
                const i64* ld, const complex<R>* beta) {
  join(*m, *n, matrix_view<complex<R>>{c, 1, *ldc}, planes<R>{re, im, *ld}, *beta);
}
template <class R>
void copy_into_c(const i64* m, const i64* n, complex<R>* c, const i64* ldc, R* re, R* im,
                 const i64* ld) {
  join(*m, *n, matrix_view<complex<R>>{c, 1, *ldc}, planes<R>{re, im, *ld}, complex<R>(0));
}
template <class R>
void copy_from_c(const i64* m, const i64* n, const complex<R>* c, const i64* ldc, R* re, R* im,
                 const i64* ld) {
  split(matrix_view<const complex<R>>{c, 1, *ldc}, *m, *n, complex<R>(1), false,
        planes<R>{re, im, *ld});
}
template <class R>
void scale_c(const i64* m, const i64* n, const complex<R>* beta, complex<R>* c, const i64* ldc) {
  scale(shape::full, *m, *n, *beta, matrix_view<complex<R>>{c, 1, *ldc});
}

// One block of memory for the planes of C and of B, each beginning on a page.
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
void free_planes(void* memory) {
  if (memory) qvx_serv_deallocate(memory);
}

}  // namespace

#define STEPS(p, R)                                                \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm1_copyb, &copy_b_paired<R>)     \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_copyb, &copy_b_split<R>)       \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm1_copyc_b_bwd, &join_paired<R>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm2_copyc_b_bwd, &join_split<R>)  \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_copyc_bwd, &copy_into_c<R>)    \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_copyc_fwd, &copy_from_c<R>)    \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_mscale, &scale_c<R>)           \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_getbufs, &get_planes<R>)       \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm_freebufs, &free_planes)
STEPS(sc, float)
STEPS(dz, double)
