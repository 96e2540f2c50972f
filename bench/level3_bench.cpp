// Square problems, and narrow triangles with 1,000 right-hand sides. Only the operations that are
// needed count: half as many for a triangle as for a whole matrix.
#include <random>

#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

template <class T>
struct problem {
  i64 m, n;
  std::vector<T> a, b, c;

  problem(i64 rows, i64 columns) : m(rows), n(columns) {
    const i64 order = std::max(m, n);
    std::mt19937 random(1);
    for (auto* x : {&a, &b, &c})
      for (i64 i = 0; i < order * order; i++)
        x->push_back(T(real_of<T>((random() / 4294967296.0 - 0.5) / double(order))));
    for (i64 i = 0; i < order; i++) a[std::size_t(i * (order + 1))] = T(1);
  }
};

// `products` counts the multiplications with an addition. A last letter stands for the arguments:
// L, R: a triangle on that side; K, 2: an update of rank n or 2n; M: a product.
template <class T>
void measure(const std::string& name, char kind, i64 m, i64 n, double products) {
  const auto run = [=](benchmark::State& state) {
    problem<T> p(m, n);
    const T one(1), half(real_of<T>(0.5));
    T *const a = p.a.data(), *const b = p.b.data(), *const c = p.c.data();
    const i64 ld = std::max(m, n);
    const std::string full_name = "qvx_blas_tq9_x" + name;
    const auto time = [&](auto* routine, auto... arguments) {
      run_flops<T>(state, products * (is_complex<T> ? 8 : 2), [&] { routine(arguments...); });
    };
    if (kind == 'K')
      time(entry<blas::syrk<T>>(full_name), "L", "N", &n, &n, &half, a, &ld, &one, c, &ld);
    else if (kind == '2')
      time(entry<blas::syr2k<T>>(full_name), "L", "N", &n, &n, &half, a, &ld, b, &ld, &one, c, &ld);
    else if (kind == 'M')
      time(entry<blas::symm<T>>(full_name), "L", "L", &m, &n, &half, a, &ld, b, &ld, &one, c, &ld);
    else
      time(entry<blas::trmm<T>>(full_name), kind == 'L' ? "L" : "R", "L", "N", "N", &m, &n, &one, a,
           &ld, b, &ld);
  };
  const std::string size = std::to_string(m) + "x" + std::to_string(n);
  benchmark::RegisterBenchmark((name + "/" + kind + "/" + size).c_str(), run);
}

template <class T>
void measure_all(const std::string& p) {
  for (const i64 n : {8, 100, 1000}) {
    const double cube = double(n) * double(n) * double(n);
    measure<T>(p + "trsm", 'L', n, n, cube / 2);
    measure<T>(p + "trmm", 'L', n, n, cube / 2);
    measure<T>(p + "syrk", 'K', n, n, cube / 2);
    measure<T>(p + "syr2k", '2', n, n, cube);
    measure<T>(p + "symm", 'M', n, n, cube);
  }
  for (const i64 order : {8, 32}) {
    const double products = double(order * order) * 1000 / 2;
    measure<T>(p + "trsm", 'L', order, 1000, products);
    measure<T>(p + "trsm", 'R', 1000, order, products);
    measure<T>(p + "trmm", 'R', 1000, order, products);
  }
}

const bool registered = [] {
  measure_all<float>("s");
  measure_all<double>("d");
  measure_all<cfloat>("c");
  measure_all<cdouble>("z");
  return true;
}();

}  // namespace
