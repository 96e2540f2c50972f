// Products and sums of a sparse matrix with itself. `share` compares the bytes of the operands'
// rows and of the result with the memory's bandwidth.
#include "qvx/spblas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// Counts from 1: the entries of a row lie in bands of `width` around the diagonal and two others.
struct bands {
  i64 rows;
  std::vector<double> values;
  std::vector<i64> columns, pointers{1};

  bands(i64 rows, i64 width) : rows(rows) {
    for (i64 r = 0; r < rows; r++) {
      for (i64 distance : {-30, 0, 30})
        for (i64 c = r + distance - width / 2; c <= r + distance + width / 2; c++)
          if (c >= 0 && c < rows) columns.push_back(c + 1), values.push_back(1);
      pointers.push_back(i64(values.size()) + 1);
    }
  }
  i64 entries() const { return pointers.back() - 1; }
};

template <class Call>
void measure(const std::string& name, Call call) {
  for (const i64 rows : {1000, 100000})
    benchmark::RegisterBenchmark(
        (name + "/" + std::to_string(rows)).c_str(), [=](benchmark::State& state) {
          const bands a(rows, 3);
          const i64 room = 40 * rows;
          std::vector<double> values(static_cast<std::size_t>(room));
          std::vector<i64> columns(values.size()), pointers(a.pointers.size());
          const auto work = [&] { call(a, values.data(), columns.data(), pointers.data(), room); };
          work();
          run_bytes(state, 16 * double(10 * a.entries() + pointers.back()), work);
        });
}

const bool registered = [] {
  static constexpr i64 none = 0, one = 1;
  static i64 info;
  measure("dmcsr_notr", [](const bands& a, double* c, i64* columns, i64* pointers, i64 room) {
    static const auto kernel =
        entry<signature::csr::mcsr_notr<double, i64>>("qvx_spblas_tq9_dmcsr_notr");
    kernel(&one, &a.rows, &a.rows, &none, nullptr, a.values.data(), a.columns.data(),
           a.pointers.data(), a.values.data(), a.columns.data(), a.pointers.data(), c, columns,
           pointers, &room, &none, nullptr, &info);
  });
  measure("dmultcsr_tr", [](const bands& a, double* c, i64* columns, i64* pointers, i64 room) {
    static const auto kernel =
        entry<signature::csr::multcsr_tr<double, i64>>("qvx_spblas_tq9_dmultcsr_tr");
    kernel(&none, &a.rows, &a.rows, &a.rows, &none, &one, a.values.data(), a.columns.data(),
           a.pointers.data(), a.values.data(), a.columns.data(), a.pointers.data(), c, columns,
           pointers, &room, &info);
  });
  return true;
}();

}  // namespace
