// Square matrices: a copy, a transposition out of place and in place, a sum. Small ones lie in the
// caches; lines that are a multiple of 4096 bytes apart are the hard case.
#include "qvx/trans.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

template <class T>
void measure(const std::string& p) {
  static std::vector<T> a(std::size_t(16) << 20, T(1)), b(a), c(a);
  const std::string prefix = "qvx_trans_tq9_qvx_" + p;
  const auto copy = entry<signature::omatcopy<T>>(prefix + "omatcopy");
  const auto in_place = entry<signature::imatcopy<T>>(prefix + "imatcopy");
  const auto add = entry<signature::omatadd<T>>(prefix + "omatadd");
  const auto add_benchmark = [&](const std::string& name, i64 n, int matrices, auto kernel) {
    const double bytes = double(matrices * n * n) * sizeof(T);
    benchmark::RegisterBenchmark((p + name + "/" + std::to_string(n)).c_str(),
                                 [=](benchmark::State& state) { run_bytes(state, bytes, kernel); });
  };
  for (const i64 n : {4, 7, 16, 50, 64, 256, 1000, 1024, 4000}) {
    T *const x = a.data(), *const y = b.data(), *const z = c.data();
    const T one = T(1);
    add_benchmark("omatcopy", n, 2, [=] { copy('C', 'N', n, n, one, x, n, y, n); });
    add_benchmark("omatcopy_transposed", n, 2, [=] { copy('C', 'T', n, n, one, x, n, y, n); });
    add_benchmark("imatcopy_transposed", n, 2, [=] { in_place('C', 'T', n, n, one, x, n, n); });
    add_benchmark("omatadd", n, 3, [=] { add('C', 'N', 'N', n, n, one, x, n, one, y, n, z, n); });
    add_benchmark("omatadd_transposed", n, 3,
                  [=] { add('C', 'N', 'T', n, n, one, x, n, one, y, n, z, n); });
  }
}

const bool registered = [] {
  measure<float>("s");
  measure<double>("d");
  measure<cfloat>("c");
  measure<cdouble>("z");
  return true;
}();

}  // namespace
