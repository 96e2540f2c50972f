// Matrices with 27 entries in a row, in order or shuffled. `share` compares the entries a second,
// in each column, with those of a plain compiled loop for y += alpha*A*x.
#include <array>
#include <random>

#include "qvx/spblas.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

constexpr i64 row_length = 27, sides = 16, one = 1;

// Indices count from `base`.
template <class T>
struct loose_entries {
  // Entry e is values[e] at (rows[e], columns[e]). The three vectors must keep the same order and
  // length, which is `count`.
  i64 n;
  std::vector<T> values;
  std::vector<i64> rows, columns;
  i64 count;

  // A band around the diagonal.
  loose_entries(bool shuffled, i64 base) : n(1500) {
    // A row reaches 13 places to each side of the diagonal and is cut at the borders, which leaves
    // 40,318 of the 40,500 entries.
    for (i64 r = 0; r < n; r++)
      for (i64 c = r - row_length / 2; c <= r + row_length / 2; c++)
        if (c >= 0 && c < n) rows.push_back(r + base), columns.push_back(c + base);
    // Both vectors are as long and get a new generator with the same seed, so they are permuted
    // alike and each row keeps its column. One generator for both would tear the pairs apart. The
    // values are equal and need no shuffling.
    for (auto* indices : {&rows, &columns})
      if (shuffled) std::shuffle(indices->begin(), indices->end(), std::mt19937(1));
    count = i64(rows.size());
    values.assign(rows.size(), T(1));
  }

  // A square matrix in some order.
  loose_entries(const sparse_shape& shape, const std::string& order, i64 base) : n(shape.rows) {
    const sparse_rows<T, i64> from(shape);
    std::vector<std::array<i64, 3>> places;  // row, column, position
    for (i64 i = 0; i < shape.rows; i++)
      for (i64 k = from.begin[i]; k < from.begin[i + 1]; k++)
        places.push_back({i, from.columns[k], k});
    // The sort is stable, so entries with equal keys keep the order they had before.
    const auto sort_by = [&](int index) {
      std::stable_sort(places.begin(), places.end(),
                       [=](const auto& a, const auto& b) { return a[index] < b[index]; });
    };
    // "mixed_rows" has ascending rows with columns at random in each, "columns" the same with the
    // roles exchanged. Both need the shuffle first, or the stable sort would leave the other index
    // in order. "shuffled" is not sorted at all.
    if (order != "rows") std::shuffle(places.begin(), places.end(), std::minstd_rand(1));
    if (order == "mixed_rows") sort_by(0);
    if (order == "columns") sort_by(1);
    for (const auto& [row, column, k] : places) {
      rows.push_back(row + base);
      columns.push_back(column + base);
      // The position k leads back to the value that belongs to this place.
      values.push_back(from.values[k]);
    }
    count = i64(places.size());
  }
};

template <class T>
double plain_loop() {
  // Matrix and vectors are made once for each type, outside the time that is measured.
  static const loose_entries<T> a(false, 0);
  static const std::vector<T> x(a.n, T(1));
  static std::vector<T> y(a.n);
  const double time = seconds([&] {
    for (int round = 0; round < 20; round++) {
      for (i64 e = 0; e < a.count; e++) y[a.rows[e]] += T(2) * a.values[e] * x[a.columns[e]];
      // Makes the compiler treat y as read, so that it cannot drop or merge rounds.
      benchmark::ClobberMemory();
    }
  });
  return 20 * double(a.count) / time;
}

template <class T, class Call>
void measure(const std::string& name, i64 columns, Call call) {
  // `made_from` holds the arguments of a constructor of `loose_entries`, less the base, which
  // comes last in both. They are copied into the benchmark and used when it runs.
  const auto add = [=](const std::string& label, const auto&... made_from) {
    benchmark::RegisterBenchmark(label.c_str(), [=](benchmark::State& state) {
      // The digit after "coo" in the kernel's name says where its indices begin: "coo1ng__f"
      // counts from 1.
      const i64 base = name.find("coo1") == name.npos ? 0 : 1;
      const auto& a = kept<loose_entries<T>>(made_from..., base);
      const std::vector<T> x(std::size_t(a.n * columns), T(1));
      std::vector<T> y(x.size());
      // An entry counts once per column, so a kernel for 16 columns is compared with 16 passes of
      // the plain loop.
      run(state, "entry/s", double(a.count * columns), &plain_loop<T>,
          [&] { call(a, x.data(), y.data()); });
    });
  };
  for (const bool shuffled : {false, true})
    add(name + (shuffled ? "/shuffled" : "/ordered"), shuffled);
  if (std::is_same_v<T, double> && columns == 1)
    add("unstructured/" + name + "/" + unstructured[0].label(), unstructured[0],
        std::string("rows"));
}

template <class T>
void measure_all(const std::string& prefix) {
  // Static, as the kernels take their addresses in lambdas that run after this function has ended.
  static const T alpha = 2, beta = 1;
  for (const char* word : {"0ng__c", "0ntlnc", "0nslnc"}) {
    const std::string name = prefix + "coo" + word + "__mvout_par";
    const auto kernel = entry<signature::coo::mvout_par<T, i64>>(name);
    measure<T>(name, 1, [=](const loose_entries<T>& a, const T* x, T* y) {
      kernel(&one, &a.count, &a.n, nullptr, &alpha, a.values.data(), a.rows.data(),
             a.columns.data(), &a.count, x, y);
    });
  }
  for (const char* word : {"0ng__c", "1ng__f"}) {
    const std::string name = prefix + "coo" + word + "__mmout_par";
    const auto kernel = entry<signature::coo::mmout_par<T, i64>>(name);
    measure<T>(name, sides, [=](const loose_entries<T>& a, const T* x, T* y) {
      // Kernels of base 0 take dense rows of 16 numbers, those of base 1 columns of n.
      const i64 ld = word[0] == '0' ? sides : a.n;
      kernel(&one, &sides, &a.n, &a.n, &alpha, a.values.data(), a.rows.data(), a.columns.data(),
             &a.count, x, &ld, y, &ld, &beta);
    });
  }
  const std::string name = prefix + "coo0ntlnc__smout_par";
  const auto kernel = entry<signature::coo::smout_par<T, i64>>(name);
  measure<T>(name, sides, [=](const loose_entries<T>& a, const T*, T* y) {
    kernel(&one, &sides, &a.n, nullptr, nullptr, a.values.data(), a.rows.data(), a.columns.data(),
           &a.count, y, &sides);
  });
}

struct problem {
  // The first character of `word` is the base, the fourth the triangle and the last tells whether
  // rows ('c') or columns ('f') of the dense matrices are contiguous. "1ntunf" thus has base 1, an
  // upper triangle and contiguous columns.
  std::string word, order;
  sparse_shape shape;
  i64 sides, ldb, ldc;
  bool from_memory;  // dense operands of products
};

template <class T>
void run_random(benchmark::State& state, const std::string& name, const problem& p) {
  const auto& a = kept<loose_entries<T>>(p.shape, p.order, i64(p.word[0] - '0'));
  // A line is a contiguous row or column. There are as many as the matrix has rows, or one for
  // each right-hand side, and each takes ldb or ldc places.
  const i64 lines = p.word[5] == 'c' ? p.shape.rows : p.sides;
  operand<T> b(lines * p.ldb, p.from_memory), c(lines * p.ldc, p.from_memory);
  const T alpha(1), beta(1);
  const auto measure = [&](auto* kernel, auto call) {
    run(state, "entry/s", double(a.count * p.sides), &plain_loop<T>, [&] { call(kernel); });
  };
  if (name.ends_with("mvout_par"))
    measure(entry<signature::coo::mvout_par<T, i64>>(name), [&](auto kernel) {
      kernel(&one, &a.count, &p.shape.rows, nullptr, &alpha, a.values.data(), a.rows.data(),
             a.columns.data(), &a.count, b.next(), c.next());
    });
  else if (name.ends_with("mmout_par"))
    measure(entry<signature::coo::mmout_par<T, i64>>(name), [&](auto kernel) {
      kernel(&one, &p.sides, &p.shape.rows, &p.shape.rows, &alpha, a.values.data(), a.rows.data(),
             a.columns.data(), &a.count, b.next(), &p.ldb, c.next(), &p.ldc, &beta);
    });
  else
    measure(entry<signature::coo::smout_par<T, i64>>(name),
            [&, x = std::vector<T>(lines * p.ldc, T(1))](auto kernel) mutable {
              kernel(&one, &p.sides, &p.shape.rows, nullptr, nullptr, a.values.data(),
                     a.rows.data(), a.columns.data(), &a.count, x.data(), &p.ldc);
            });
}

// Products with a vector or with up to 30 columns, and solves. Up to some 300,000 products.
template <class T>
void measure_random(const std::string& prefix) {
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    problem p;
    const std::string operation = random.one_of({"mvout_par", "mmout_par", "smout_par"});
    const bool solves = operation == "smout_par", one_column = operation == "mvout_par";
    p.word = solves ? random.one_of({"0ntlnc", "0ntunc", "1ntlnf", "1ntunf"})
                    : random.one_of({"0ng__c", "1ng__f", "0ntlnc", "1ntunf", "0nslnc", "1nsunf"});
    p.order = random.one_of({"rows", "mixed_rows", "columns", "shuffled"});
    p.sides = one_column ? 1 : random.size(1, 30);
    // The more columns, the smaller the matrix: with 30 columns it is drawn for 10,000 entries. A
    // solve needs the triangle named in its word.
    p.shape = sparse_shape::draw(random, 300'000 / p.sides, solves ? p.word[3] : 'g');
    // The kernels get one number for both rows and columns, and x and y are equally long, so the
    // matrix has to be square.
    p.shape.rows = p.shape.columns = std::min<i64>(p.shape.rows, 16000);  // room for padded ones
    // With one column this is 1 or the number of rows. Multiplied by the lines in `run_random`, it
    // comes to one number per row in both cases.
    const i64 length = p.word[5] == 'c' ? p.sides : p.shape.rows;
    p.ldb = one_column ? length : random.leading<T>(length);
    p.ldc = one_column ? length : random.leading<T>(length);
    p.from_memory = !solves && random.one_of({false, true});

    const std::string name = prefix + "coo" + p.word + "__" + operation;
    const std::string label = "random/" + name + "/" + p.order + "/" + p.shape.label() + "/" +
                              std::to_string(p.sides) + "/ld:" + std::to_string(p.ldb) + "," +
                              std::to_string(p.ldc) + (p.from_memory ? "/memory" : "");
    benchmark::RegisterBenchmark(label.c_str(),
                                 [=](auto& state) { run_random<T>(state, name, p); });
  }
}

const bool registered = [] {
  measure_all<float>("qvx_spblas_tq9_s");
  measure_random<float>("qvx_spblas_tq9_s");
  measure_all<double>("qvx_spblas_tq9_d");
  measure_random<double>("qvx_spblas_tq9_d");
  measure_all<cfloat>("qvx_spblas_tq9_c");
  measure_random<cfloat>("qvx_spblas_tq9_c");
  measure_all<cdouble>("qvx_spblas_tq9_z");
  measure_random<cdouble>("qvx_spblas_tq9_z");
  return true;
}();

}  // namespace
