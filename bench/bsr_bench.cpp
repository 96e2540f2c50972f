// Matrices with 27 blocks in a row, as meshes of bricks give them. `share` is that of the memory's
// bandwidth for one column (a matrix in the cache can be faster), else that of the processor's
// peak.
#include "qvx/spblas.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// Blocks are stored row after row. Block b has its column in `columns[b]` and its order * order
// numbers in `values` from b * order * order on. `begin` has rows + 1 elements, so `begin.data() +
// 1` can be passed as the ends of the rows.
struct block_matrix {
  i64 rows, order;
  std::vector<double> values;
  std::vector<i64> columns, begin;  // the last of `begin` is the end

  // A mesh of bricks.
  block_matrix(i64 side, i64 order) : rows(side * side * side), order(order) {
    for (i64 row = 0; row < rows; row++) {
      begin.push_back(i64(columns.size()));
      // The number of a brick is taken apart with x running fastest: with side 8, brick 100 lies
      // at x = 4, y = 4, z = 1.
      const i64 place[] = {row % side, row / side % side, row / side / side};
      // The ranges are cut at the faces, so a corner brick has 8 neighbours, itself included, and
      // an inner one 27. With z outermost the columns of a row come out in ascending order.
      for (i64 z = std::max<i64>(place[2] - 1, 0); z <= std::min(place[2] + 1, side - 1); z++)
        for (i64 y = std::max<i64>(place[1] - 1, 0); y <= std::min(place[1] + 1, side - 1); y++)
          for (i64 x = std::max<i64>(place[0] - 1, 0); x <= std::min(place[0] + 1, side - 1); x++) {
            columns.push_back(x + side * (y + side * z));
            // `k % (order + 1) == 0` finds the diagonal of a block: for order 3 these are k = 0, 4
            // and 8. With 30 there and at most 26 * 8 numbers of 0.01 beside it in a row, the
            // diagonal outweighs the rest, which solves need.
            for (i64 k = 0; k < order * order; k++)
              values.push_back(columns.back() != row ? 0.01 : k % (order + 1) == 0 ? 30 : 0);
          }
    }
    begin.push_back(i64(columns.size()));
  }
  // Each entry of the shape becomes a block with the entry's value on its diagonal and zeros
  // elsewhere. Such a block reads the same by rows and by columns.
  block_matrix(const sparse_shape& shape, i64 order) : rows(shape.rows), order(order) {
    const sparse_rows<double, i64> from(shape);
    columns = from.columns, begin = from.begin;
    for (const double value : from.values)
      for (i64 k = 0; k < order * order; k++) values.push_back(k % (order + 1) == 0 ? value : 0);
  }
};

// call(matrix, x, y): both have a row for each of the matrix.
template <class Call, class Shape>
void add(const std::string& name, i64 columns, Call call, const Shape& shape, i64 order) {
  // The lambda runs long after `add` has returned, so it must hold copies of the call, the shape
  // and the order.
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    const auto& a = kept<block_matrix>(shape, order);
    std::vector<double> x(std::size_t(a.rows * order * columns), 1), y(x);
    const auto work = [&] { call(a, x.data(), y.data()); };
    // This counts the numbers stored in blocks, zeros included. Indices are left out of the bytes,
    // so `share` for one column refers to the values alone.
    const double values = double(a.values.size());
    if (columns == 1)
      run_bytes(state, values * sizeof(double), work);
    else
      run_flops<double>(state, 2 * values * double(columns), work);
  });
}

template <class Call>
void measure(const std::string& name, i64 columns, Call call) {
  // A mesh with side s has (3s - 2)^3 blocks. Side 8 gives 10,648 of them, side 34 gives
  // 1,000,000, which with order 3 take 72 MB of values.
  for (const i64 side : {8, 34})
    for (const i64 order : {2, 3, 4, 8}) {
      // The large mesh is there to measure memory, so one order and one column are enough for it.
      if (side > 8 && (order != 3 || columns > 1)) continue;
      add(name + "/" + std::to_string(side * side * side) + "/" + std::to_string(order), columns,
          call, side, order);
    }
  if (columns > 1) return;
  sparse_shape shape = unstructured[0];
  // The triangle must fit what the kernel reads. The solve has no "nsun" in its name and so gets
  // the lower one, as its first flag demands.
  shape.triangle = name.find("nsun") == name.npos ? 'l' : 'u';
  add("unstructured/" + name + "/" + shape.label() + "/2", columns, call, shape, 2);
}

// Products and solves with blocks of any order, up to some 300,000 steps each. All diagonals count
// as ones in solves, so that their results stay moderate.
template <class T>
void measure_random(const std::string& precision) {
  random_shapes random;
  for (int i = 0; i < 24; i++) {
    const std::string stem = random.one_of({"bsrmmgen", "bsrmmsym", "bsr_gauss", "bsc_gauss"});
    const bool by_rows = random.one_of({false, true}), solves = stem.ends_with("gauss");
    // One draw in three or so has a single column, the others have 2 to 60.
    const i64 order = random.size(1, 20), n = random.one_of({0, 1, 2}) ? random.size(2, 60) : 1;
    const char triangle = stem == "bsrmmgen" ? 'g' : random.one_of({'l', 'u'});
    // A block costs order * order * n steps, so the limit is divided by that. For order 20 and 60
    // columns it is 300,000 / 24,000 + 1 = 13; the 1 keeps it above zero.
    const sparse_shape shape =
        sparse_shape::draw(random, 300'000 / (order * order * n) + 1, triangle);
    // `most` is long enough for both x and y, even if the matrix is not square. By rows there are
    // `most` lines of at least n numbers, by columns n lines of at least `most`, and `cells`
    // covers either.
    const i64 rows = shape.rows, most = std::max(rows, shape.columns) * order,
              ld = random.leading<T>(by_rows ? n : most), cells = (by_rows ? most : n) * ld;
    // A draw whose dense operands would not fit is dropped, so there can be fewer than 24
    // benchmarks.
    if (cells * i64(sizeof(T)) > place::bytes) continue;
    const bool from_memory = rows * shape.length > 1'000 && random.one_of({false, true});
    const std::string spaced = by_rows ? "cspblas_" : "";
    // The place of "cspblas_" differs: a solve is called "dbsr_cspblas_gauss", a product
    // "cspblas_dbsrmmgen".
    const std::string name =
        "qvx_spblas_tq9_" +
        (solves ? precision + stem.substr(0, 4) + spaced + "gauss" : spaced + precision + stem);

    const auto run_one = [=](benchmark::State& state) {
      using namespace signature::bsr;
      // From base 1 the stored columns are shifted up.
      const i64 none = 0, one = 1, lower = triangle == 'l', shift = by_rows ? 0 : 1;
      const T alpha = 1;
      // Just the pattern of this matrix is used. The numbers in the blocks come from `values`,
      // which has room for order * order of them per entry.
      const sparse_rows<T, i64> a(shape);
      const i64 blocks = i64(a.columns.size());
      // The maximum with 1 keeps the operand from being empty when the matrix has no entries.
      operand<T> values(std::max<i64>(blocks, 1) * order * order, from_memory), b(cells, false),
          c(cells, false);
      const T* const x = b.next();
      T* const y = c.next();
      // Hands the four arrays of the matrix to `call`, which takes them as one pack and puts them
      // between the kernel's other arguments. `values.next()` is asked for anew in each run, while
      // x and y stay the same.
      const auto measure = [&](auto call) {
        run_flops<T>(state, (is_complex<T> ? 8.0 : 2.0) * double(blocks * order * order * n), [&] {
          call(values.next(), a.columns.data(), a.begin.data(), a.begin.data() + 1);
        });
      };
      // The kernels differ in their signatures, so each branch looks up its own. A solve has no x:
      // it overwrites y, and the next run goes on from that result.
      if (solves)
        measure([&, solve = entry<gauss<T, i64>>(name)](auto... matrix) {
          solve(&lower, &none, &rows, &n, &order, matrix..., y, &ld, &shift);
        });
      else if (triangle == 'g')
        measure([&, multiply = entry<mm<T, i64>>(name)](auto... matrix) {
          multiply(&one, &rows, &n, &order, &alpha, matrix..., x, &ld, y, &ld, &shift);
        });
      else
        measure([&, multiply = entry<triangle_mm<T, i64>>(name)](auto... matrix) {
          multiply(&one, &lower, &one, &rows, &n, &order, &alpha, matrix..., x, &ld, y, &ld,
                   &shift);
        });
    };
    const std::string label = "random/" + name + "/" + std::to_string(order) + "/" + shape.label() +
                              "/" + std::to_string(n) + "/ld:" + std::to_string(ld) +
                              (from_memory ? "/memory" : "");
    benchmark::RegisterBenchmark(label.c_str(), run_one);
  }
}

const bool registered = [] {
  // The kernels take their arguments by address. These are static because the lambdas below run
  // after this function has ended; a static variable is not captured, so its address stays valid.
  static const i64 one = 1, none = 0, many = 16;
  static const double alpha = 1;
  for (const char* kernel : {"bsr0ng__c__gemvout_par", "bsr0nsunc__mvout_par"}) {
    const std::string name = std::string("qvx_spblas_tq9_d") + kernel;
    const auto product = entry<signature::bsr::mvout_par<double, i64>>(name);
    measure(name, 1, [=](const block_matrix& a, const double* x, double* y) {
      product(&one, &a.rows, nullptr, &a.order, &alpha, a.values.data(), a.columns.data(),
              a.begin.data(), a.begin.data() + 1, x, y);
    });
  }
  // From base 1 the columns of the dense matrices are contiguous.
  for (const bool by_columns : {false, true}) {
    const std::string name =
        std::string("qvx_spblas_tq9_") + (by_columns ? "" : "cspblas_") + "dbsrmmgen";
    const auto product = entry<signature::bsr::mm<double, i64>>(name);
    measure(name, many, [=](const block_matrix& a, const double* x, double* y) {
      // By columns the distance is the full height, such as 512 * 3 = 1536; by rows it is the 16
      // numbers of a row.
      const i64 ld = by_columns ? a.rows * a.order : many;
      product(&one, &a.rows, &many, &a.order, &alpha, a.values.data(), a.columns.data(),
              a.begin.data(), a.begin.data() + 1, x, &ld, y, &ld, by_columns ? &one : &none);
    });
  }
  const std::string solve = "qvx_spblas_tq9_dbsr_cspblas_gauss";
  measure(solve, 1,
          [=, gauss = entry<signature::bsr::gauss<double, i64>>(solve)](const block_matrix& a,
                                                                        const double*, double* y) {
            // The second flag is one here but zero in `measure_random`, where diagonals count as
            // ones. This solve thus uses the stored 30s. It works in place, on y.
            gauss(&one, &one, &a.rows, &one, &a.order, a.values.data(), a.columns.data(),
                  a.begin.data(), a.begin.data() + 1, y, &one, &none);
          });
  measure_random<float>("s");
  measure_random<double>("d");
  measure_random<cfloat>("c");
  measure_random<cdouble>("z");
  return true;
}();

}  // namespace
