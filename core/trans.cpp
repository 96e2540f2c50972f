// Matrix copies on several threads.
#include "qvx/trans.h"

#include <algorithm>

#include "common/export.h"
#include "core/core.h"
#include "qvx/complex.h"

namespace qvx::core {
namespace {

// Each thread takes some rows of a matrix that is stored by rows, else some columns.
template <char Letter, class T>
void copy(char ordering, char operation, std::int64_t rows, std::int64_t columns, T alpha,
          const T* a, std::int64_t lda, std::int64_t stridea, T* b, std::int64_t ldb,
          std::int64_t strideb) {
  static const auto copy_part =
      entry<signature::omatcopy2<T>>(std::string("qvx_trans_tq9_qvx_") + Letter + "omatcopy2_seq");
  const auto is = [](char letter, char upper) { return letter == upper || letter == upper + 32; };
  const bool by_columns = is(ordering, 'C');
  const bool transposes = is(operation, 'T') || is(operation, 'C');
  const std::int64_t lines = by_columns ? columns : rows;
  const int threads = int(std::min<std::int64_t>(core::threads().most, lines));
  parallel_for(threads, [&](int t) {
    const std::int64_t first = lines * t / threads, count = lines * (t + 1) / threads - first;
    copy_part(ordering, operation, by_columns ? rows : count, by_columns ? count : columns, alpha,
              a + first * lda, lda, stridea, b + first * (transposes ? strideb : ldb), ldb,
              strideb);
  });
}

template <class T>
std::int32_t transpose(std::int64_t n, T* a, std::int64_t lda, signature::square_share<T>* share) {
  const int threads = core::threads().most;
  const bool has_border = n * sizeof(T) % 64 != 0;
  if (threads == 1 || has_border) return 0;
  parallel_for(threads, [&](int t) { share(n, a, lda, t, threads); });
  return 1;
}

}  // namespace
}  // namespace qvx::core

using namespace qvx;

QVX_EXPORT(qvx_trans_qvx_somatcopy2_par, signature::omatcopy2<float>, core::copy<'s'>)
QVX_EXPORT(qvx_trans_qvx_domatcopy2_par, signature::omatcopy2<double>, core::copy<'d'>)
QVX_EXPORT(qvx_trans_qvx_comatcopy2_par, signature::omatcopy2<cfloat>, core::copy<'c'>)
QVX_EXPORT(qvx_trans_qvx_zomatcopy2_par, signature::omatcopy2<cdouble>, core::copy<'z'>)

QVX_EXPORT(qvx_trans_qvx_simatcopy_square_t_par, signature::square_driver<float>, core::transpose)
QVX_EXPORT(qvx_trans_qvx_dimatcopy_square_t_par, signature::square_driver<double>, core::transpose)
QVX_EXPORT(qvx_trans_qvx_cimatcopy_square_t_par, signature::square_driver<cfloat>, core::transpose)
QVX_EXPORT(qvx_trans_qvx_zimatcopy_square_t_par, signature::square_driver<cdouble>, core::transpose)
