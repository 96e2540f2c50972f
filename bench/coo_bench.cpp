// Matrices with 27 entries in a row, in order or shuffled. `share` compares the entries a second,
// in each column, with those of a plain compiled loop for y += alpha*A*x.
#include <numeric>
#include <random>

#include "qvx/spblas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

constexpr i64 n = 1500, row_length = 27, sides = 16, one = 1;

// A band around the diagonal. Indices count from `base`.
template <class T>
struct band {
  std::vector<T> values;
  std::vector<i64> rows, columns;
  i64 count;

  band(i64 base, bool shuffled) {
    for (i64 r = 0; r < n; r++)
      for (i64 c = r - row_length / 2; c <= r + row_length / 2; c++)
        if (c >= 0 && c < n) rows.push_back(r + base), columns.push_back(c + base);
    for (auto* indices : {&rows, &columns})
      if (shuffled) std::shuffle(indices->begin(), indices->end(), std::mt19937(1));
    count = i64(rows.size());
    values.assign(rows.size(), T(1));
  }
};

template <class T>
double plain_loop() {
  static const band<T> a(0, false);
  static const std::vector<T> x(n, T(1));
  static std::vector<T> y(n);
  const double time = seconds([&] {
    for (int round = 0; round < 20; round++) {
      for (i64 e = 0; e < a.count; e++) y[a.rows[e]] += T(2) * a.values[e] * x[a.columns[e]];
      benchmark::ClobberMemory();
    }
  });
  return 20 * double(a.count) / time;
}

template <class T, class Call>
void measure(const std::string& name, i64 columns, Call call) {
  for (const bool shuffled : {false, true})
    benchmark::RegisterBenchmark(
        (name + (shuffled ? "/shuffled" : "/ordered")).c_str(), [=](benchmark::State& state) {
          const band<T> a(name.find("coo1") == name.npos ? 0 : 1, shuffled);
          const std::vector<T> x(std::size_t(n * columns), T(1));
          std::vector<T> y(x.size());
          run(state, "entry/s", double(a.count * columns), &plain_loop<T>,
              [&] { call(a, x.data(), y.data()); });
        });
}

template <class T>
void measure_all(const std::string& prefix) {
  static const T alpha = 2, beta = 1;
  for (const char* word : {"0ng__c", "0ntlnc", "0nslnc"}) {
    const std::string name = prefix + "coo" + word + "__mvout_par";
    const auto kernel = entry<signature::coo::mvout_par<T, i64>>(name);
    measure<T>(name, 1, [=](const band<T>& a, const T* x, T* y) {
      kernel(&one, &a.count, &n, nullptr, &alpha, a.values.data(), a.rows.data(), a.columns.data(),
             &a.count, x, y);
    });
  }
  for (const char* word : {"0ng__c", "1ng__f"}) {
    const std::string name = prefix + "coo" + word + "__mmout_par";
    const auto kernel = entry<signature::coo::mmout_par<T, i64>>(name);
    measure<T>(name, sides, [=](const band<T>& a, const T* x, T* y) {
      const i64 ld = word[0] == '0' ? sides : n;
      kernel(&one, &sides, &n, &n, &alpha, a.values.data(), a.rows.data(), a.columns.data(),
             &a.count, x, &ld, y, &ld, &beta);
    });
  }
  const std::string name = prefix + "coo0ntlnc__smout_par";
  const auto kernel = entry<signature::coo::smout_par<T, i64>>(name);
  measure<T>(name, sides, [=](const band<T>& a, const T*, T* y) {
    kernel(&one, &sides, &n, nullptr, nullptr, a.values.data(), a.rows.data(), a.columns.data(),
           &a.count, y, &sides);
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
