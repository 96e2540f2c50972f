// Products and sums of a sparse matrix with itself and its transpose. `share` compares the bytes of
// the operands' rows and of the result with the memory's bandwidth.
#include "qvx/spblas.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// Counts from 1.
struct matrix {
  i64 rows;
  std::vector<double> values;
  // Row r, counted from 0, owns the entries pointers[r] to pointers[r + 1] - 1, counted from 1.
  // The list starts with 1 and gains one value per row, so it holds rows + 1 values.
  std::vector<i64> columns, pointers{1};

  // The entries of a row lie in bands of `width` around the diagonal and two others.
  matrix(i64 rows, i64 width) : rows(rows) {
    for (i64 r = 0; r < rows; r++) {
      // Columns ascend within a row as long as width / 2 stays below 15, where the bands would
      // meet. What falls outside the matrix is dropped: with width 3, row 0 keeps columns 1, 2,
      // 30, 31 and 32, while an inner row has nine entries.
      for (i64 distance : {-30, 0, 30})
        for (i64 c = r + distance - width / 2; c <= r + distance + width / 2; c++)
          if (c >= 0 && c < rows) columns.push_back(c + 1), values.push_back(1);
      pointers.push_back(i64(values.size()) + 1);
    }
  }
  explicit matrix(const sparse_shape& shape) : rows(shape.rows) {
    const sparse_rows<double, i64> from(shape);
    values = from.values, columns = from.columns, pointers = from.begin;
    // Columns and pointers move from 0 to 1 together, since entries() and products() rely on both.
    for (i64& column : columns) column++;
    for (i64& pointer : pointers) pointer++;
  }

  i64 entries() const { return pointers.back() - 1; }
  i64 products() const {
    i64 count = 0;
    // An entry in column c meets the whole of row c. As c counts from 1, pointers[c] is already
    // the end of that row. The sum is the number of multiplications in A * A, and so a bound for
    // the entries of that product.
    for (const i64 c : columns) count += pointers[c] - pointers[c - 1];
    return count;
  }
};

template <class Call, class... Arguments>
void add(const std::string& name, Call call, const Arguments&... arguments) {
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    matrix& a = kept<matrix>(arguments...);
    // The name selects the bound, so "add" must not occur in the name or label of a product. A sum
    // has at most the entries of both operands together.
    const i64 others = name.find("add") == name.npos ? a.products() : a.entries(),
              room = others + a.entries();
    std::vector<double> values(static_cast<std::size_t>(room));
    std::vector<i64> columns(values.size()), pointers(a.pointers.size());
    const auto work = [&] { call(a, values.data(), columns.data(), pointers.data(), room); };
    // Run once before timing: it looks up the kernel and fills `pointers`, whose last value enters
    // the byte count in the next line. An entry takes 16 bytes, a double and an i64.
    work();
    run_bytes(state, 16 * double(a.entries() + others + pointers.back()), work);
  });
}

template <class Call>
void measure(const std::string& name, Call call) {
  for (const i64 rows : {1000, 100000}) add(name + "/" + std::to_string(rows), call, rows, i64(3));
  add("unstructured/" + name + "/" + unstructured[0].label(), call, unstructured[0]);
}

const bool registered = [] {
  // The kernels take addresses. Static variables need no capture and still exist when the
  // benchmarks run, long after this initializer has returned.
  static constexpr i64 none = 0, one = 1;
  static constexpr double beta = 1;
  static i64 info;
  measure("dmcsr_notr", [](matrix& a, double* c, i64* columns, i64* pointers, i64 room) {
    static const auto kernel =
        entry<signature::csr::mcsr_notr<double, i64>>("qvx_spblas_tq9_dmcsr_notr");
    kernel(&one, &a.rows, &a.rows, &none, nullptr, a.values.data(), a.columns.data(),
           a.pointers.data(), a.values.data(), a.columns.data(), a.pointers.data(), c, columns,
           pointers, &room, &none, nullptr, &info);
  });
  measure("dmultcsr_tr", [](matrix& a, double* c, i64* columns, i64* pointers, i64 room) {
    static const auto kernel =
        entry<signature::csr::multcsr_tr<double, i64>>("qvx_spblas_tq9_dmultcsr_tr");
    kernel(&none, &a.rows, &a.rows, &a.rows, &none, &one, a.values.data(), a.columns.data(),
           a.pointers.data(), a.values.data(), a.columns.data(), a.pointers.data(), c, columns,
           pointers, &room, &info);
  });
  measure("dmcsradd_tr", [](matrix& a, double* c, i64* columns, i64* pointers, i64 room) {
    static const auto kernel =
        entry<signature::csr::mcsradd_tr<double, i64>>("qvx_spblas_tq9_dmcsradd_tr");
    kernel(&none, &a.rows, &a.rows, &none, &none, a.values.data(), a.columns.data(),
           a.pointers.data(), &beta, a.values.data(), a.columns.data(), a.pointers.data(), c,
           columns, pointers, &room, nullptr, &info);
  });
  return true;
}();

}  // namespace
