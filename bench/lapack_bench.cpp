// Orders for which the core calls the small factorisations, systems of 1000 rows, and matrices of
// order 300, which lie in the second cache, or 7000, which no cache holds. Chains of divisions and
// of results that wait for each other keep some far from the peak, and so does a single column.
// Random rows have any order, number of columns and distance between them.
#include <algorithm>
#include <cmath>

#include "qvx/lapack.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// Registers one benchmark of the routine that `name` completes. `flops` counts one call in real
// arithmetic, and `kernel` makes that call with the routine it is given. `[=]` copies all three,
// since the benchmark runs after the caller's locals are gone.
template <class T, class Signature, class Kernel>
void measure(const std::string& name, const std::string& form, double flops, Kernel kernel) {
  const bool random = form.find("/ld:") != form.npos;
  benchmark::RegisterBenchmark(
      ((random ? "random/" : "") + name + form).c_str(), [=](benchmark::State& state) {
        const auto routine = entry<Signature>("qvx_lapack_ps_tq9_" + name);
        kernel(routine);  // some make their matrix at the first call
        // A complex product with its addition takes eight real operations instead of two, hence
        // the factor 4: 8 * 8 * 8 / 3, some 171 for a real matrix of order 8, become some 683.
        run_flops<T>(state, flops * (is_complex<T> ? 4 : 1), [&] { kernel(routine); });
      });
}

// Shared by the benchmarks here: info and both pivot arrays receive results, while exchanges is
// input that measure_solves fills. No order may exceed 1000.
i64 info, pivots[1000], more_pivots[1000], exchanges[1000];

// Each call gets the matrix anew; the copy is part of the time.
template <class T>
void measure_factorisations(const std::string& p, i64 n, i64 lda, const std::string& form) {
  // One buffer for each T, which every factorisation overwrites. 60 columns that begin 512
  // elements apart fill it, so n * lda must not exceed 30,720.
  static std::vector<T> work(512 * 60);
  std::vector<T> a;
  // No element exceeds 1 in size, and the next loop puts n on the diagonal. The other elements of
  // a row then sum to n - 1 at most, so either triangle stands for a positive definite matrix and
  // potrf runs to its end.
  for (i64 i = 0; i < n * lda; i++) a.push_back(T(real_of<T>(std::cos(i))));
  for (i64 i = 0; i < n; i++) a[std::size_t(i * (lda + 1))] = T(real_of<T>(n));
  const double cube = double(n) * double(n) * double(n);
  // Turns call(routine, matrix) into a kernel for measure. A factorisation overwrites its matrix,
  // so without the copy the second call would factor the first one's result. Of each column only n
  // elements are copied, not the gap up to lda.
  const auto with_copy = [=](auto call) {
    return [=](auto* routine) {
      for (i64 j = 0; j < n; j++) std::copy_n(a.begin() + j * lda, n, work.begin() + j * lda);
      call(routine, work.data());
    };
  };
  for (const std::string uplo : {"l", "u"}) {
    measure<T, signature::potrf<T>>(
        p + "potrf_" + uplo + "_small", form, cube / 3,
        with_copy([=](auto* potrf, T* x) { potrf(nullptr, &n, x, &lda, &info); }));
    if constexpr (!is_complex<T>)
      measure<T, signature::sytrf<T>>(
          p + "sytrf_" + uplo + "_small", form, cube / 3,
          with_copy([=](auto* sytrf, T* x) { sytrf(nullptr, &n, x, &lda, pivots, &info); }));
  }
  measure<T, signature::getc2<T>>(
      p + "getc2", form, cube * 2 / 3,
      with_copy([=](auto* getc2, T* x) { getc2(&n, x, &lda, pivots, more_pivots, &info); }));
}

template <class T>
void measure_solves(const std::string& p, i64 n, i64 columns, i64 ldb, const std::string& form) {
  static const i64 code = 0;
  // ones is the diagonal and small lies beside it, so a solve changes numbers of like size by only
  // some thousandths. This matters because x is solved in place and is the next call's right-hand
  // side. b has room for 25 columns 1024 apart.
  static std::vector<T> ones(1000, T(1)), small(1000, T(real_of<T>(1e-3))), b(1024 * 25, T(1));
  // Rows count from 1, and a row is exchanged with the next or stays. The last term is 1 where i
  // leaves 1 or 6 when divided by 7: exchanges[1] is 3, so rows 2 and 3 change places, and
  // exchanges[2] is 3, so row 3 stays.
  for (i64 i = 0; i < 1000; i++) exchanges[i] = i + 1 + i * i % 7 % 2;
  T *const d = ones.data(), *const e = small.data(), *const x = b.data();
  const double elements = double(n) * double(columns);
  // Seven operations an element: a product and a subtraction on the way down, two of each and a
  // division on the way up. The solves below have one diagonal less and need five.
  measure<T, signature::gtts2<T>>(p + "gtts2", form, elements * 7, [=](auto* gtts2) {
    gtts2(&code, &n, &columns, e, d, e, e, exchanges, x, &ldb);
  });
  measure<T, signature::dttrsb<T>>('x' + p + "dttrsb", form, elements * 5, [=](auto* dttrsb) {
    dttrsb("N", &n, &columns, e, d, e, x, &ldb, &info);
  });
  if constexpr (!is_complex<T>)
    measure<T, signature::ptts2<T>>(p + "ptts2", form, elements * 5,
                                    [=](auto* ptts2) { ptts2(&n, &columns, d, e, x, &ldb); });
}

template <class T>
void measure_matrices(const std::string& p) {
  using R = real_of<T>;
  static const i64 n = 300;
  static std::vector<T> a(90000, T(R(0.5)));
  static std::vector<R> c(300, R(0.6)), s(300, R(0.8)), sums(300);
  // Rotations are real even for complex T, so a complex element costs twice a real one, not four
  // times. The 0.5 offsets the factor in measure: 6 * 0.5 * 4 = 12.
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
            // 2 / (v'v) makes the reflector orthogonal, so c can be changed in place by every call
            // without growing. For order 4, v'v is 4 * 0.01 = 0.04 and tau is 50.
            const T tau = T(R(2 / (0.01 * double(order))));
            larfx(side, &m, &n, v.data(), &tau, c.data(), &m, work.data());
          });
    }
}

// What reads a matrix once or twice, from memory.
template <class T>
void measure_largest(const std::string& p) {
  using R = real_of<T>;
  static const i64 n = 7000;
  static std::vector<T> v(7000, T(R(0.1))), work(7000);
  static std::vector<R> sums(7000);
  static const T tau = T(R(2 / (0.01 * double(n))));
  // Made at the first call, so that a run of other benchmarks need not allocate its 49,000,000
  // elements, 392 MB for types of 8 bytes. The untimed call in measure bears that cost.
  const auto matrix = [] {
    static std::vector<T> a(std::size_t(n * n), T(R(0.5)));
    return a.data();
  };
  const double elements = double(n) * double(n);
  for (const char* norm : {"M", "O", "I", "F"}) {
    const std::string form = norm + std::string("/7000");
    measure<T, signature::lange<T>>('x' + p + "lange", form, elements, [=](auto* lange) {
      benchmark::DoNotOptimize(lange(norm, &n, &n, matrix(), &n, sums.data()));
    });
    measure<T, signature::lansy<T>>('x' + p + "lansy", form, elements / 2, [=](auto* lansy) {
      benchmark::DoNotOptimize(lansy(norm, "L", &n, matrix(), &n, sums.data()));
    });
  }
  for (const char* side : {"L", "R"})
    measure<T, signature::larfx<T>>(
        p + "larfx", side + std::string("/7000x7000"), 4 * elements,
        [=](auto* larfx) { larfx(side, &n, &n, v.data(), &tau, matrix(), &n, work.data()); });
}

// Norms of any matrix, and small factorisations and solves.
template <class T>
void measure_random(const std::string& p) {
  random_shapes random;
  const auto form = [](i64 m, i64 n, i64 ld) {
    return '/' + std::to_string(m) + 'x' + std::to_string(n) + "/ld:" + std::to_string(ld);
  };
  for (int i = 0; i < 16; i++) {
    const char* const norm = random.one_of({"M", "O", "I", "F"});
    // Both sizes are halved until the product fits: 3000 x 3000 goes through 1501, 751 and 376 to
    // 189 x 189. Adding 1 keeps them above 0.
    i64 m = random.size(1, 3000), n = random.size(1, 3000);
    while (m * n > 100000) m = m / 2 + 1, n = n / 2 + 1;
    const i64 lda = random.leading<T>(m);
    const bool from_memory = random.one_of({false, true});
    const std::string name = 'x' + p + "lange";
    const std::string label = "random/" + name + norm + form(m, n, lda);
    benchmark::RegisterBenchmark(
        (label + (from_memory ? "/memory" : "")).c_str(), [=](benchmark::State& state) {
          const auto lange = entry<signature::lange<T>>("qvx_lapack_ps_tq9_" + name);
          operand<T> a(lda * n, from_memory);
          std::vector<real_of<T>> sums(std::size_t(m), 0);
          run_bytes(state, double(m * n) * sizeof(T), [&] {
            benchmark::DoNotOptimize(lange(norm, &m, &n, a.next(), &lda, sums.data()));
          });
        });
  }
  for (int i = 0; i < 3; i++) {
    const i64 order = random.size(1, 60), lda = random.leading<T>(order);
    measure_factorisations<T>(p, order, lda, form(order, order, lda));
    const i64 n = random.size(2, 1000), columns = random.size(1, 25), ldb = random.leading<T>(n);
    measure_solves<T>(p, n, columns, ldb, form(n, columns, ldb));
  }
}

// The initialiser runs at program start, so the benchmarks are registered before main looks for
// them. It stands last because the calls need everything above.
const bool registered = [] {
  for (const i64 n : {8, 16, 32, 60}) {
    measure_factorisations<double>("d", n, n, '/' + std::to_string(n));
    measure_factorisations<cdouble>("z", n, n, '/' + std::to_string(n));
  }
  for (const i64 columns : {1, 8}) {
    measure_solves<double>("d", 1000, columns, 1000, '/' + std::to_string(columns));
    measure_solves<cfloat>("c", 1000, columns, 1000, '/' + std::to_string(columns));
  }
  measure_matrices<double>("d");
  measure_matrices<cfloat>("c");
  measure_reflectors<double>("d");
  measure_reflectors<cfloat>("c");
  measure_largest<double>("d");
  measure_largest<cfloat>("c");
  measure_random<double>("d");
  measure_random<cfloat>("c");
  return true;
}();

}  // namespace
