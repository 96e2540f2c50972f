// Matrices of a grid of 60 x 60 x 60 points, which lie in memory, or 10 x 10 x 10, with 7 or 27
// neighbours.
#include "qvx/spblas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

constexpr i64 sides = 16, one = 1;

// Every neighbour is a diagonal; `lower` leaves those up to the main one, which comes last.
std::vector<i64> distances(i64 width, bool corners, bool lower) {
  std::vector<i64> all;
  for (i64 z : {-1, 0, 1})
    for (i64 y : {-1, 0, 1})
      for (i64 x : {-1, 0, 1})
        if (const i64 at = (z * width + y) * width + x;
            (corners || std::abs(x) + std::abs(y) + std::abs(z) < 2) && (!lower || at <= 0))
          all.push_back(at);
  return all;
}

// call(order, diagonals, their number, values, x, y)
template <class T, class Call>
void measure(const std::string& name, bool lower, i64 columns, Call call) {
  for (const i64 width : {60, 10})
    for (const bool corners : {false, true})
      benchmark::RegisterBenchmark(
          (name + "/" + std::to_string(width) + (corners ? "/27" : "/7")).c_str(),
          [=](benchmark::State& state) {
            const auto at = distances(width, corners, lower);
            const i64 n = width * width * width, count = i64(at.size());
            const std::vector<T> values(std::size_t(n * count), T(real_of<T>(0.01)));
            const std::vector<T> x(std::size_t(n * columns), T(1));
            std::vector<T> y(x.size());
            run_bytes(state, double(n * (count + 3 * columns) * i64(sizeof(T))),
                      [&] { call(n, at.data(), count, values.data(), x.data(), y.data()); });
          });
}

template <class T>
void measure_all(const std::string& prefix) {
  static const T alpha = 2;
  const std::string product = prefix + "dia1ng__f__mvout_par";
  const std::string symmetric = prefix + "dia1nslnf__mvout_par";
  for (const auto& name : {product, symmetric})
    measure<T>(name, name == symmetric, 1,
               [=](i64 n, const i64* at, i64 count, const T* a, const T* x, T* y) {
                 const auto kernel = entry<signature::dia::mvout_par<T, i64>>(name);
                 kernel(nullptr, nullptr, &n, &n, &alpha, a, &n, at, &count, x, y);
               });
  const std::string many = prefix + "dia1ng__f__mmout_par";
  measure<T>(many, false, sides,
             [=](i64 n, const i64* at, i64 count, const T* a, const T* x, T* y) {
               static const auto kernel = entry<signature::dia::mmout_par<T, i64>>(many);
               kernel(&one, &sides, &n, &n, &alpha, a, &n, at, &count, x, &n, nullptr, y, &n);
             });
  const std::string solve = prefix + "dia1ntlnf__svout_seq";
  measure<T>(solve, true, 1, [=](i64 n, const i64* at, i64 count, const T* a, const T*, T* y) {
    static const auto kernel = entry<signature::dia::svout_seq<T, i64>>(solve);
    const i64 last = count - 1;
    kernel(&n, a, &n, at, y, &one, &last, &one, &count);
  });
}

const bool registered = [] {
  measure_all<float>("qvx_spblas_tq9_s");
  measure_all<double>("qvx_spblas_tq9_d");
  measure_all<cfloat>("qvx_spblas_tq9_c");
  measure_all<cdouble>("qvx_spblas_tq9_z");
  return true;
}();

}  // namespace
