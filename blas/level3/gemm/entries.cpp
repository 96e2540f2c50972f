// The multiply's entries and the workers that the core's threads run.
#include <atomic>

#include "blas/export.h"
#include "blas/level3/gemm/buffers.h"
#include "blas/level3/gemm/multiply.h"
#include "blas/level3/gemm/panels.h"

using namespace qvx;
using namespace qvx::gemm;
using std::int32_t;

namespace {

template <class T>
void multiply_entry(const char* transa, const char* transb, const i64* m, const i64* n,
                    const i64* k, const T* alpha, const T* a, const i64* lda, const T* b,
                    const i64* ldb, const T* beta, T* c, const i64* ldc) {
  if (*m < 1 || *n < 1) return;  // The rest may be missing then.
  multiply_and_add(*m, *n, *k, *alpha, operation(transa, a, *lda), operation(transb, b, *ldb),
                   *beta, matrix_view<T>{c, 1, *ldc});
}

// A depth of 1 with strides in place of the leading dimensions. The letters say no more than
// whether to conjugate.
template <class T>
void multiply_vectors(const char* transa, const char* transb, const i64* m, const i64* n,
                      const T* alpha, const T* a, const i64* inca, const T* b, const i64* incb,
                      const T* beta, T* c, const i64* ldc) {
  if (*m < 1 || *n < 1) return;
  multiply_and_add(*m, *n, 1, *alpha,
                   matrix_view<const T>{a, *inca, 0, operation(transa, a, 1).conjugate},
                   matrix_view<const T>{b, 0, *incb, operation(transb, b, 1).conjugate}, *beta,
                   matrix_view<T>{c, 1, *ldc});
}

// The block sizes that a descriptor lacks stay in it. Threads may share it: the first one's stay.
template <class T>
void choose_missing_blocks(const i64* m, const i64* n, const i64* k, gemm_descriptor& d) {
  for (const auto size : {&gemm_descriptor::mb, &gemm_descriptor::nb, &gemm_descriptor::kb}) {
    const std::atomic_ref<i64> shared(d.*size);
    i64 known = shared;
    if (known != 0) continue;
    gemm_descriptor chosen{};
    chosen.n_r = d.n_r;
    get_blks_size<T>(m, n, k, &chosen);
    shared.compare_exchange_strong(known, chosen.*size);
  }
}

// The modes say which operands arrive in panels, with the panels' distance in place of the leading
// dimension. The plain modes differ only in what the core expects to be packed first.
struct partition {
  int32_t mode;
  bool a_packed, b_packed;
};
constexpr partition partitions[] = {{0, false, false},   {2, false, false},   {4, false, false},
                                    {128, false, false}, {256, false, false}, {8, true, false},
                                    {16, true, false},   {32, false, true},   {64, true, true}};

template <class T>
int32_t work_on_part(const char* transa, const char* transb, const i64* m, const i64* n,
                     const i64* k, const T* alpha, const T* a, const i64* lda, const T* b,
                     const i64* ldb, const T* beta, T* c, const i64* ldc, int32_t mode,
                     gemm_descriptor* descriptor) {
  if (*m <= 0 || *n <= 0) return 0;
  choose_missing_blocks<T>(m, n, k, *descriptor);
  const auto* found = std::find_if(std::begin(partitions), std::end(partitions),
                                   [&](const partition& p) { return p.mode == mode; });
  if (found == std::end(partitions)) return 1;
  const auto [code, a_packed, b_packed] = *found;

  const T one(1);
  if (a_packed && b_packed) {  // The caller has taken care of alpha and beta.
    add_block<T>(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc, nullptr,
                 b_in_panels);
    return 0;
  }
  const auto left = operation(transa, a, *lda), right = operation(transb, b, *ldb);
  const target<T> to{{c, 1, *ldc}, *m, *n};
  if (!a_packed && !b_packed) {
    multiply_and_add(*m, *n, *k, *alpha, left, right, *beta, to.c);
    return 0;
  }
  scale(to.part, *m, *n, *beta, to.c);
  if (*alpha == T(0)) return 0;

  const i64 most = std::atomic_ref<i64>(descriptor->kb), whole = std::min(*k, most);
  if (a_packed) {
    add_block<T>(transa, transb, m, n, &whole, alpha, a, lda, b, ldb, &one, c, ldc, nullptr,
                 b_as_stored);
  } else {
    alignas(64) T own[stack_panels * deepest * width<T>];
    for (i64 l = 0; l < whole; l += deepest) {
      const i64 depth = std::min(deepest, whole - l);
      each_packed_block(operand<T>(left.sub(0, l)), depth, *alpha, own, stack_panels * width<T>, to,
                        [&](const packed_rows<T>& panels, const target<T>& rows) {
                          add_panels(l, depth, panels, b, whole, *ldb, rows);
                        });
    }
  }
  return 0;
}

}  // namespace

#define ENTRIES(p, T)                               \
  BLAS(x##p##gemm, gemm<T>, multiply_entry)         \
  BLAS(x##p##gemmger, gemmger<T>, multiply_vectors) \
  BLAS(x##p##gemm_par, gemm_par<T>, work_on_part)
ENTRIES(s, float)
ENTRIES(d, double)
ENTRIES(c, cfloat)
ENTRIES(z, cdouble)
