// The multiply for a depth of one: C := alpha*x*y^T + beta*C, each of x and y perhaps conjugated.
#include "pack.h"
#include "qvx/export.h"
#include "scale.h"

using namespace qvx;
using namespace qvx::gemm;
using std::int64_t;

namespace {

template <class T>
void multiply_rank_one(const char* transa, const char* transb, const int64_t* m, const int64_t* n,
                       const T* alpha, const T* a, const int64_t* inca, const T* b,
                       const int64_t* incb, const T* beta, T* c, const int64_t* ldc) {
  if (*m < 1 || *n < 1) return;
  const matrix_view<T> result{c, 1, *ldc};
  if (*alpha == T(0)) return scale(shape::full, *m, *n, *beta, result);

  constexpr int height = tile<T>::height;
  const matrix_view<const T> x{a, *inca, 0, operation(transa, a, 0).conjugate};
  const matrix_view<const T> y{b, *incb, 0, operation(transb, b, 0).conjugate};
  const scaling<T> by_beta(*beta, false);
  const auto update = [&](auto stride, auto&& old_part) {
    for (int64_t j = 0; j < *n; j++) {
      const T factor = *alpha * y(j, 0);
      const scaling<T> times(factor, x.conjugate);
      T* column = result.at(0, j);
      int64_t i = 0;
      for (; i + height <= *m; i += height) {
        auto* at = reinterpret_cast<real_of<T>*>(column + i);
        store(at, old_part(times(gather(x.data + i * stride, stride)), at));
      }
      for (; i < *m; i++) {
        T one[height] = {column[i]};
        auto* at = reinterpret_cast<real_of<T>*>(one);
        const T last[height] = {*x.at(i, 0)};
        store(at, old_part(times(gather(last, unit_stride{})), at));
        column[i] = one[0];
      }
    }
  };
  const auto with_beta = [&](auto stride) {
    if (*beta == T(0))
      update(stride, [](vector<T> x, const auto*) { return x; });
    else if (*beta == T(1))
      update(stride, [](vector<T> x, const auto* old) { return load(old) + x; });
    else
      update(stride, [&](vector<T> x, const auto* old) { return by_beta(load(old)) + x; });
  };
  if (*inca == 1)
    with_beta(unit_stride{});
  else
    with_beta(*inca);
}

}  // namespace

QVX_EXPORT(qvx_blas_tq9_xsgemmger, &multiply_rank_one<float>)
QVX_EXPORT(qvx_blas_tq9_xdgemmger, &multiply_rank_one<double>)
QVX_EXPORT(qvx_blas_tq9_xcgemmger, &multiply_rank_one<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xzgemmger, &multiply_rank_one<cdouble>)
