// Orders for which the core calls the small factorisations, systems of 1000 rows, and matrices of
// order 300, which lie in the second cache. Chains of divisions and of results that wait for each
// other keep some far from the peak, and so does a single column.
#include <algorithm>
#include <cmath>

#include "qvx/lapack.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

template <class T, class Signature, class Kernel>
void measure(const std::string& name, const std::string& form, double flops, Kernel kernel) {
  benchmark::RegisterBenchmark((name + form).c_str(), [=](benchmark::State& state) {
    const auto routine = entry<Signature>("qvx_lapack_ps_tq9_" + name);
    run_flops<T>(state, flops * (is_complex<T> ? 4 : 1), [&] { kernel(routine); });
  });
}

i64 info, pivots[1000], more_pivots[1000];

// Each call gets the matrix anew; the copy is part of the time.
template <class T>
void measure_factorisations(const std::string& p) {
  static std::vector<T> work(3600);
  for (const i64 n : {8, 16, 32, 60}) {
    std::vector<T> a;
    for (i64 i = 0; i < n * n; i++) a.push_back(T(real_of<T>(std::cos(i))));
    for (i64 i = 0; i < n; i++) a[std::size_t(i * (n + 1))] = T(real_of<T>(n));
    const std::string form = '/' + std::to_string(n);
    const double cube = double(n) * double(n) * double(n);
    const auto with_copy = [=](auto call) {
      return [=](auto* routine) {
        std::copy(a.begin(), a.end(), work.begin());
        call(routine, work.data());
      };
    };
    for (const std::string uplo : {"l", "u"}) {
      measure<T, signature::potrf<T>>(
          p + "potrf_" + uplo + "_small", form, cube / 3,
          with_copy([=](auto* potrf, T* x) { potrf(nullptr, &n, x, &n, &info); }));
      if constexpr (!is_complex<T>)
        measure<T, signature::sytrf<T>>(
            p + "sytrf_" + uplo + "_small", form, cube / 3,
            with_copy([=](auto* sytrf, T* x) { sytrf(nullptr, &n, x, &n, pivots, &info); }));
    }
    measure<T, signature::getc2<T>>(
        p + "getc2", form, cube * 2 / 3,
        with_copy([=](auto* getc2, T* x) { getc2(&n, x, &n, pivots, more_pivots, &info); }));
  }
}

template <class T>
void measure_solves(const std::string& p) {
  static const i64 n = 1000, code = 0;
  static std::vector<T> ones(1000, T(1)), small(1000, T(real_of<T>(1e-3))), b(8000, T(1));
  for (i64 i = 0; i < n; i++) pivots[i] = i + 1 + i * i % 7 % 2;
  T *const d = ones.data(), *const e = small.data(), *const x = b.data();
  for (const i64 columns : {1, 8}) {
    const std::string form = '/' + std::to_string(columns);
    const double elements = double(n) * double(columns);
    measure<T, signature::gtts2<T>>(p + "gtts2", form, elements * 7, [=](auto* gtts2) {
      gtts2(&code, &n, &columns, e, d, e, e, pivots, x, &n);
    });
    measure<T, signature::dttrsb<T>>('x' + p + "dttrsb", form, elements * 5, [=](auto* dttrsb) {
      dttrsb("N", &n, &columns, e, d, e, x, &n, &info);
    });
    if constexpr (!is_complex<T>)
      measure<T, signature::ptts2<T>>(p + "ptts2", form, elements * 5,
                                      [=](auto* ptts2) { ptts2(&n, &columns, d, e, x, &n); });
  }
}

template <class T>
void measure_matrices(const std::string& p) {
  using R = real_of<T>;
  static const i64 n = 300;
  static std::vector<T> a(90000, T(R(0.5)));
  static std::vector<R> c(300, R(0.6)), s(300, R(0.8)), sums(300);
  const double elements = double(n) * double(n), parts = is_complex<T> ? 0.5 : 1;
  for (const std::string kind : {"vf", "vb", "tf", "bb"})
    measure<T, signature::lasr<T>>(p + "lasr_l" + kind, "", elements * 6 * parts, [](auto* lasr) {
      lasr(&n, &n, c.data(), s.data(), a.data(), &n);
    });
  for (const char* norm : {"M", "O", "I", "F"}) {
    measure<T, signature::lange<T>>('x' + p + "lange", norm, elements, [=](auto* lange) {
      benchmark::DoNotOptimize(lange(norm, &n, &n, a.data(), &n, sums.data()));
    });
    measure<T, signature::lansy<T>>('x' + p + "lansy", norm, elements / 2, [=](auto* lansy) {
      benchmark::DoNotOptimize(lansy(norm, "L", &n, a.data(), &n, sums.data()));
    });
  }
}

// An elementary reflector of some order, applied to 300 columns or rows.
template <class T>
void measure_reflectors(const std::string& p) {
  using R = real_of<T>;
  static const i64 others = 300;
  static std::vector<T> v(300, T(R(0.1))), c(90000, T(1)), work(300);
  for (const char* side : {"L", "R"})
    for (const i64 order : {1, 2, 3, 4, 8, 30, 300}) {
      const bool left = *side == 'L';
      measure<T, signature::larfx<T>>(
          p + "larfx", side + ('/' + std::to_string(order)), 4. * double(order * others),
          [=](auto* larfx) {
            const i64 m = left ? order : others, n = left ? others : order;
            const T tau = T(R(2 / (0.01 * double(order))));
            larfx(side, &m, &n, v.data(), &tau, c.data(), &m, work.data());
          });
    }
}

const bool registered = [] {
  measure_factorisations<double>("d");
  measure_factorisations<cdouble>("z");
  measure_solves<double>("d");
  measure_solves<cfloat>("c");
  measure_matrices<double>("d");
  measure_matrices<cfloat>("c");
  measure_reflectors<double>("d");
  measure_reflectors<cfloat>("c");
  return true;
}();

}  // namespace
