// Products of blocks, of block matrices with dense ones and vectors, and of two handles, in the
// cache. The share is that of the processor's peak.
#include <numeric>

#include "qvx/sparse.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
using namespace qvx::signature::sparse;

using I = std::int32_t;

template <class T>
std::string name(const std::string& stem) {
  // type_of<T> is used as an index into the letters, so its values must follow their order, d
  // first. For double, "csr_gemv_ker" becomes qvx_sparse_d_csr_gemv_ker_i4_tq9.
  return std::string("qvx_sparse_") + "dszc"[sparse::type_of<T>] + "_" + stem + "_i4_tq9";
}

template <class T>
constexpr double flops = is_complex<T> ? 8 : 2;  // of a product and its addition

template <class T>
void multiply(benchmark::State& state) {
  const I n = I(state.range(0));
  const std::vector<T> a(std::size_t(n * n), T(1));
  // The result needs its own memory, since a serves as both factors and must stay as it is. For
  // order 4, the n * n * n products of a call count as 128 operations in double.
  std::vector<T> c(a);
  const auto kernel = entry<block_mult<T, I>>(name<T>("block_mult_add"));
  run_flops<T>(state, flops<T> * n * n * n, [&] { kernel(n, 0, a.data(), 0, a.data(), c.data()); });
}

// A band of blocks around the diagonal, eleven in a row.
template <class T>
struct band {
  // 60 can be divided by 4, 5 and 12, the heights that multiply_slices is run with, so no slice is
  // left partly filled.
  static constexpr I rows = 60, blocks = 11;
  std::vector<I> pointers = {0}, columns;
  std::vector<T> values;

  explicit band(I size) {
    for (I i = 0; i < rows; i++) {
      // Columns wrap at the right edge, so that each row has exactly eleven blocks: row 55 holds
      // 55 to 59 and then 0 to 5. The pointers therefore rise by 11, from 0 to 660.
      for (I k = 0; k < blocks; k++) columns.push_back((i + k) % rows);
      pointers.push_back(I(columns.size()));
    }
    values.assign(columns.size() * std::size_t(size * size), T(real_of<T>(0.01)));
  }
};

template <class T>
void multiply_dense(benchmark::State& state) {
  const I size = I(state.range(0)), columns = I(state.range(1)), by_columns = I(state.range(2));
  const band<T> a(size);
  const std::vector<T> b(std::size_t(a.rows * size * columns), T(1));
  std::vector<T> c(b);
  const auto kernel = entry<compute_bsrgemm_rows<T, I>>(name<T>("compute_bsrgemm_rows"));
  // The distance between columns is the full height of the matrix, that between rows their length:
  // for blocks of 2 and 16 columns, 120 or 16. Neither leaves a gap, so b and c need no more than
  // rows * size * columns elements.
  const I ld = by_columns ? a.rows * size : columns;
  run_flops<T>(state, flops<T> * double(a.values.size()) * columns, [&] {
    kernel(0, a.rows, nullptr, columns, size, by_columns, a.pointers.data(), a.columns.data(),
           a.values.data(), 1, by_columns, b.data(), ld, 0, c.data(), ld, 0);
  });
}

// Products with a vector: of blocks, and of rows (order 1) as CSR or in slices of some height.
template <class T>
void multiply_vector(benchmark::State& state) {
  const I size = I(state.range(0)), by_columns = I(state.range(1));
  const band<T> a(size);
  const std::vector<T> x(std::size_t(a.rows * size), T(1));
  std::vector<T> y(x);
  const auto kernel =
      entry<block_mv<T, I>>(name<T>(by_columns ? "block_mv_a_colmajor" : "block_mv_a_rowmajor"));
  run_flops<T>(state, flops<T> * double(a.values.size()), [&] {
    kernel(0, a.rows, size, 0, 0, 1, y.data(), x.data(), a.values.data(), a.pointers.data(),
           a.columns.data());
  });
}

template <class T>
void multiply_rows(benchmark::State& state) {
  const band<T> a(1);
  const std::vector<T> x(std::size_t(a.rows), T(1));
  std::vector<T> y(x);
  const auto kernel = entry<csr_gemv_ker<T, I>>(name<T>("csr_gemv_ker"));
  run_flops<T>(state, flops<T> * double(a.values.size()), [&] {
    kernel(0, a.rows, 0, 0, 1, y.data(), x.data(), a.values.data(), a.pointers.data(),
           a.columns.data());
  });
}

template <class T>
void multiply_slices(benchmark::State& state) {
  const I height = I(state.range(0)), slices = band<T>::rows / height;
  const band<T> a(1);
  std::vector<I> pointers;
  // Every row has eleven entries, so slices need no padding and begin height * 11 apart: 0, 44, 88
  // for height 4. One pointer more than there are slices lets pointers + 1 serve as their ends.
  for (I s = 0; s <= slices; s++) pointers.push_back(s * height * a.blocks);
  const std::vector<T> x(std::size_t(a.rows), T(1));
  std::vector<T> y(x);
  const auto kernel = entry<esb_spmv<T, I>>(name<T>("xESB_SpMV"));
  const auto fixed = entry<esb_spmv_fixed<T, I>>(name<T>("xESB_SpMV_4"));
  run_flops<T>(state, flops<T> * double(a.values.size()), [&] {
    // Height 4 has a kernel of its own, which takes the same arguments except the height.
    if (height == 4)
      fixed(0, slices, a.rows, slices, a.values.data(), a.columns.data(), pointers.data(),
            pointers.data() + 1, x.data(), y.data(), 0, 1, 0);
    else
      kernel(height, 0, slices, a.rows, slices, a.values.data(), a.columns.data(), pointers.data(),
             pointers.data() + 1, x.data(), y.data(), 0, 1, 0);
  });
}

// The square of a matrix. A size of 1 is a CSR matrix.
void square(benchmark::State& state) {
  const I size = I(state.range(0));
  band<double> a(size);
  // The end of a row is the beginning of the next, so one array, shifted by one, gives both.
  // handle points to block and block into a, so both must live as long as the handle is used.
  sparse_bsr_block<I> block{
      size, 0, a.pointers.data(), a.pointers.data() + 1, a.columns.data(), a.values.data()};
  const sparse_matrix_handle<I> handle{.format = size == 1 ? sparse::csr : sparse::bsr,
                                       .rows = a.rows,
                                       .cols = a.rows,
                                       .arrays = &block};
  const auto kernel = entry<spmm<I>>("qvx_sparse_spmm_i4_tq9");
  const auto release = entry<destroy<I>>("qvx_sparse_destroy_i4_tq9");
  // Each stored value meets one row of a second block in each of eleven blocks, so it takes 11 *
  // size products. For size 1 that is 660 * 11 * 2 = 14,520 operations.
  run_flops<double>(state, 2.0 * double(a.values.size()) * a.blocks * size, [&] {
    // Each call creates a new result, which is released at once. Otherwise memory would grow with
    // every repetition; the release is part of the time.
    sparse_matrix_handle<I>* result;
    kernel(sparse::plain, &handle, &handle, &result);
    release(result);
  });
}

struct problem {
  std::string kernel;
  sparse_shape shape;  // of blocks
  I size, columns;
  bool by_columns;  // the blocks and the dense matrices
  i64 ld;
  sparse::format format;  // of what is transposed
};

template <class T>
void run_problem(benchmark::State& state, const problem& p) {
  const auto& a = kept<sparse_rows<T, I>>(p.shape);
  // The shape describes blocks, so each entry stands for size * size values: nine for blocks of 3.
  // They are small and all alike; only with size 1 are the matrix's own values used, which the
  // triangular solve gets too.
  std::vector<T> values(a.columns.size() * std::size_t(p.size * p.size), T(real_of<T>(1e-6)));
  if (p.size == 1) values = a.values;
  const I rows = I(p.shape.rows), *const begin = a.begin.data(), *const at = a.columns.data();
  const i64 order = i64(rows) * p.size;
  // ld is the distance between columns or between rows, so it is multiplied by the number of the
  // one or the other. With order 120, 16 columns and ld 20, storage by rows takes 120 * 20 = 2400
  // elements.
  const std::vector<T> b(std::size_t((p.by_columns ? p.columns : order) * p.ld), T(1));
  std::vector<T> c(b);
  const auto measure = [&](const auto& call) {
    call();  // the first one may need new pages
    // All kernels share this count, two real operations for each stored value and column.
    // convert_csr multiplies nothing, so its rate only tells how many values it moves.
    run_flops<T>(state, flops<T> * double(values.size()) * p.columns, call);
  };
  if (p.kernel == "csr_gemv_ker") {
    const auto kernel = entry<csr_gemv_ker<T, I>>(name<T>(p.kernel));
    measure([&] { kernel(0, rows, 0, 0, 1, c.data(), b.data(), values.data(), begin, at); });
  } else if (p.kernel == "csr_ntl_sv_ker") {  // a call for each row
    const auto kernel = entry<csr_nt_sv_ker<T, I>>(name<T>(p.kernel));
    // The rows are solved in their natural order, so this list is the identity. The loop must go
    // upwards: in a lower triangle a row needs the results of those above it.
    std::vector<I> order_of_rows(a.begin.size());
    std::iota(order_of_rows.begin(), order_of_rows.end(), 0);
    measure([&] {
      for (I i = 0; i < rows; i++)
        kernel(0, i, 1, values.data(), at, begin, order_of_rows.data(), begin + 1, b.data(),
               c.data(), 0);
    });
  } else if (p.kernel == "compute_bsrgemm_rows") {
    const auto kernel = entry<compute_bsrgemm_rows<T, I>>(name<T>(p.kernel));
    measure([&] {
      kernel(0, rows, nullptr, p.columns, p.size, p.by_columns, begin, at, values.data(), 1,
             p.by_columns, b.data(), I(p.ld), 0, c.data(), I(p.ld), 0);
    });
  } else if (p.kernel == "convert_csr") {
    // The block takes pointers through which it could write, while a is const, so the handle gets
    // copies. The same three arrays pass for CSR, CSC or blocks, as p.format says.
    std::vector<I> pointers(a.begin), columns(a.columns);
    sparse_bsr_block<I> block{p.size,         p.by_columns, pointers.data(), pointers.data() + 1,
                              columns.data(), values.data()};
    const sparse_matrix_handle<I> handle{.value_type = sparse::type_of<T>,
                                         .format = p.format,
                                         .rows = rows,
                                         .cols = rows,
                                         .arrays = &block};
    const auto kernel = entry<convert_csr<I>>("qvx_sparse_convert_csr_i4_tq9");
    const auto release = entry<destroy<I>>("qvx_sparse_destroy_i4_tq9");
    measure([&] {
      sparse_matrix_handle<I>* result;
      kernel(&handle, sparse::transposed, &result);
      release(result);
    });
  } else {
    const auto kernel = entry<block_mv<T, I>>(name<T>(p.kernel));
    measure(
        [&] { kernel(0, rows, p.size, 0, 0, 1, c.data(), b.data(), values.data(), begin, at); });
  }
}

// Up to some 300,000 products.
template <class T>
void measure_random() {
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    problem p;
    p.kernel = random.one_of({"csr_gemv_ker", "csr_ntl_sv_ker", "block_mv_a_rowmajor",
                              "block_mv_a_colmajor", "compute_bsrgemm_rows", "convert_csr"});
    // The kernel decides the format: those whose names begin with csr take rows, convert_csr takes
    // any of the three, and the others take blocks. Only blocks get a size above 1 below.
    p.format = p.kernel.starts_with("csr") ? sparse::csr
               : p.kernel == "convert_csr" ? random.one_of({sparse::csr, sparse::csc, sparse::bsr})
                                           : sparse::bsr;
    const bool dense = p.kernel == "compute_bsrgemm_rows";
    p.size = p.format == sparse::bsr ? I(random.size(1, 12)) : 1;
    p.columns = dense ? I(random.size(1, 30)) : 1;
    // What one block costs is taken off the limit first: blocks of 12 with 30 columns leave
    // 300,000 / (12 * 12 * 30) = 69 for the shape. The lower triangle is what csr_ntl_sv_ker
    // needs.
    p.shape = sparse_shape::draw(random, 300'000 / (p.size * p.size * p.columns), 'l');
    // Without dense matrices no choice is drawn and the flag is true, so that ld becomes the
    // length of the one vector. For convert_csr it also sets the order within blocks.
    p.by_columns = !dense || random.one_of({false, true});
    const i64 length = p.by_columns ? p.shape.rows * p.size : p.columns;
    p.ld = dense ? random.leading<T>(length) : length;
    std::string label = "random/" + name<T>(p.kernel) + "/" + p.shape.label();
    if (p.format == sparse::bsr) label += "/blocks:" + std::to_string(p.size);
    if (p.format == sparse::csc) label += "/from_csc";
    if (dense)
      label += "/" + std::to_string(p.columns) + (p.by_columns ? "/by_columns" : "/by_rows") +
               "/ld:" + std::to_string(p.ld);
    benchmark::RegisterBenchmark(label.c_str(), [=](auto& state) { run_problem<T>(state, p); });
  }
}

void measure_unstructured() {
  // A copy, so that setting the triangle leaves the shared entry as it was. All three kernels then
  // run on the same lower triangle, which the solve requires.
  sparse_shape shape = unstructured[0];
  shape.triangle = 'l';
  for (const std::string kernel : {"csr_gemv_ker", "csr_ntl_sv_ker", "convert_csr"})
    benchmark::RegisterBenchmark(
        ("unstructured/" + name<double>(kernel) + "/" + shape.label()).c_str(), [=](auto& state) {
          run_problem<double>(state, {kernel, shape, 1, 1, true, shape.rows, sparse::csr});
        });
}

const bool registered = [] {
  measure_unstructured();
  measure_random<double>();
  measure_random<float>();
  return true;
}();

// These macros register at program start, as `registered` does. Size 1 makes square use the CSR
// format, the others blocks.
BENCHMARK(square)->ArgName("size")->Arg(1)->Arg(2)->Arg(4)->Arg(8);
BENCHMARK(multiply<double>)->ArgName("size")->DenseRange(2, 9)->Arg(16);
BENCHMARK(multiply<float>)->ArgName("size")->Arg(4)->Arg(8);
BENCHMARK(multiply<cfloat>)->ArgName("size")->Arg(4)->Arg(8);
BENCHMARK(multiply<cdouble>)->ArgName("size")->Arg(4)->Arg(8);
BENCHMARK(multiply_rows<double>);
BENCHMARK(multiply_rows<float>);
// Height 4 takes the fixed kernel, 5 and 12 the general one. Another height must divide 60, or the
// last rows would be left out.
BENCHMARK(multiply_slices<double>)->ArgName("height")->Arg(4)->Arg(5)->Arg(12);
BENCHMARK(multiply_slices<float>)->ArgName("height")->Arg(4)->Arg(5)->Arg(12);
BENCHMARK(multiply_vector<double>)
    ->ArgNames({"size", "by_columns"})
    ->ArgsProduct({{2, 3, 4, 8}, {0, 1}});
BENCHMARK(multiply_vector<float>)
    ->ArgNames({"size", "by_columns"})
    ->ArgsProduct({{2, 3, 4, 8}, {0, 1}});
// Every combination is run, 6 * 2 * 2 = 24 in all. The order of the lists must match the ranges
// that multiply_dense reads.
BENCHMARK(multiply_dense<double>)
    ->ArgNames({"size", "columns", "by_columns"})
    ->ArgsProduct({{1, 2, 3, 4, 5, 8}, {1, 16}, {0, 1}});

}  // namespace
