// Matrices with 27 entries in a row. With 700 rows they lie in the cache, where `share` compares
// the entries a second with those of a plain compiled loop for A*x. With 300,000 rows they lie in
// memory. Rows may lie there in any order (`shuffled`).
#include <random>

#include "qvx/spblas.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// `sides` is the number of right-hand sides for the kernels that take many.
constexpr i64 row_length = 27, sides = 50;

// A band around the diagonal, or what of it lies below, the diagonal last.
template <class T, class I>
struct band {
  i64 rows;
  std::vector<T> values;
  // Row r occupies the positions from begin[r] up to end[r]. Both are stored because rows that are
  // shuffled do not end where the next one begins.
  std::vector<I> columns, begin, end;

  band(i64 rows, bool lower, bool shuffled = false) : rows(rows) {
    for (i64 r = 0; r < rows; r++) {
      begin.push_back(I(values.size()));
      // A lower triangle reaches from r - 27 to r, which makes 28 entries with the diagonal; a
      // full band from r - 13 to r + 13.
      for (i64 c = r - row_length / (lower ? 1 : 2); c <= r + (lower ? 0 : row_length / 2); c++)
        if (c >= 0 && c < rows)
          columns.push_back(I(c)), values.push_back(T(real_of<T>(c == r ? 2 : 0.01)));
      end.push_back(I(values.size()));
    }
    if (!shuffled) return;
    // Positions count from the first row's.
    std::shuffle(begin.begin() + 1, begin.end(), std::mt19937(1));
    // A new generator with the same seed permutes the ends exactly as the beginnings. If the
    // permutations differed, begin and end would belong to different rows.
    std::shuffle(end.begin() + 1, end.end(), std::mt19937(1));
  }
};

template <class T, class I>
double plain_loop() {
  // Has the same 700 rows as the small matrices in `measure`, so that both lie in the cache. One
  // matrix serves all calls for these types.
  static const band<T, I> a(700, false);
  static const std::vector<T> x(700, T(1));
  static std::vector<T> y(700);
  constexpr int rounds = 20;
  const double time = seconds([&] {
    for (int round = 0; round < rounds; round++) {
      for (i64 r = 0; r < a.rows; r++) {
        T sum = 0;
        for (i64 k = a.begin[r]; k < a.end[r]; k++) sum += a.values[k] * x[a.columns[k]];
        y[r] = sum;
      }
      // Without this the compiler could see that each round gives the same y and drop all but one.
      benchmark::ClobberMemory();
    }
  });
  return rounds * double(a.values.size()) / time;
}

// call(kernel, matrix, x, y): y has a column for each right-hand side.
template <class T, class I, class Kernel, class Call>
void measure(const std::string& name, Kernel* kernel, bool lower, i64 columns, Call call,
             bool shuffled = false) {
  for (const i64 rows : {700, 300000}) {
    // Many columns are measured in the cache alone.
    if (columns > 1 && rows > 700) continue;
    const auto run_one = [=](benchmark::State& state) {
      // Made when the benchmark runs, not when it is registered: the large band of doubles with
      // 64-bit indices has nearly 130 MB, and all of them at once would fill the memory.
      const band<T, I> a(rows, lower, shuffled);
      const std::vector<T> x(std::size_t(rows * columns), T(1));
      std::vector<T> y(std::size_t(rows * columns), T(1));
      // Per row there are its begin and end, an element of x that is read and one of y that is
      // read and written. For doubles and 64-bit indices this is 40 bytes, beside 27 * 16 for the
      // entries.
      const double entries = double(a.values.size()), vectors = 2 * sizeof(I) + 3 * sizeof(T);
      const auto work = [&] { call(kernel, a, x.data(), y.data()); };
      if (rows > 700)
        run_bytes(state, entries * (sizeof(T) + sizeof(I)) + double(rows) * vectors, work);
      else
        run(state, "entry/s", entries * double(columns), &plain_loop<T, I>, work);
    };
    const char* const order = shuffled ? "/shuffled/" : "/";
    benchmark::RegisterBenchmark((name + order + std::to_string(rows)).c_str(), run_one);
  }
}

template <class T, class I>
void measure_all(const std::string& prefix) {
  const auto product = [](auto kernel, const band<T, I>& a, const T* x, T* y) {
    const I first = 1, last = I(a.rows);
    const T alpha = 1, beta = 0;
    kernel(&first, &last, nullptr, &last, &alpha, a.values.data(), a.columns.data(), a.begin.data(),
           a.end.data(), x, y, &beta);
  };
  // Solves in place in y and ignores the x that `measure` passes to each call.
  const auto solve = [](auto kernel, const band<T, I>& a, const T*, T* y) {
    const I n = I(a.rows);
    kernel(&n, nullptr, a.values.data(), a.columns.data(), a.begin.data(), a.end.data(), y);
  };
  const auto solve_many = [](auto kernel, const band<T, I>& a, const T*, T* b) {
    const I first = 1, last = sides, n = I(a.rows), shift = 0;
    // `last` serves twice: as the last right-hand side and as the distance between rows, which
    // hold just these 50 numbers.
    kernel(&first, &last, &n, nullptr, nullptr, a.values.data(), a.columns.data(), a.begin.data(),
           a.end.data(), b, &last, &shift);
  };
  // One slice, of all rows or columns. The letter at the end tells whether rows are contiguous.
  const auto multiply_dense = [](const std::string& word) {
    // The lambda that is returned outlives the call, so it holds its own copy of the word.
    return [=](auto kernel, const band<T, I>& a, const T* b, T* c) {
      const I first = 1, rows = I(a.rows), n = sides, ld = word[5] == 'c' ? n : rows;
      const T alpha = 1, beta = 0;
      // The first two arguments bound the slice. For "0ng__c" they count rows of the matrix, for
      // the other kernels here right-hand sides.
      kernel(&first, word == "0ng__c" ? &rows : &n, &rows, &n, &rows, &alpha, a.values.data(),
             a.columns.data(), a.begin.data(), a.end.data(), b, &ld, c, &ld, &beta);
    };
  };
  for (const char* word : {"0ng__c", "0tg__c", "0ntlnc", "0nslnc"}) {
    const std::string name = prefix + "csr" + word + "__mvout_par";
    // A symmetric kernel ("0nslnc") gets half of the band, as the lower triangle stands for both.
    measure<T, I>(name, entry<signature::csr::mvout_par<T, I>>(name), std::string(word) == "0nslnc",
                  1, product);
  }
  // Rows in any order are measured with the plain product alone.
  const std::string plain = prefix + "csr0ng__c__mvout_par";
  measure<T, I>(plain, entry<signature::csr::mvout_par<T, I>>(plain), false, 1, product, true);
  for (const char* word : {"0ng__c", "0ng__f", "0tg__c", "0nslnc"}) {
    const std::string name = prefix + "csr" + word + "__mmout_par";
    measure<T, I>(name, entry<signature::csr::mmout_par<T, I>>(name), word[2] == 's', sides,
                  multiply_dense(word));
  }
  const std::string one = prefix + "csr0ntlnc__svout_seq", many = prefix + "csr0ntlnc__smout_par";
  measure<T, I>(one, entry<signature::csr::svout_seq<T, I>>(one), true, 1, solve);
  measure<T, I>(many, entry<signature::csr::smout_par<T, I>>(many), true, sides, solve_many);
}

// A product or solve with n columns.
struct problem {
  std::string letters;
  sparse_shape shape;
  i64 n = 1;
  bool by_rows = true;  // the dense matrices
  // Defaults are set in the order of declaration, so this can use n. {"ng__", shape} thus means
  // one vector with its elements adjacent.
  i64 ld = n;
  bool from_memory = false;  // the sparse matrix

  // The letters begin with whether the matrix is transposed; the second is 'g' for a general
  // matrix, 's' for a symmetric one and 't' for a triangle, which is solved with.
  bool solves() const { return letters[1] == 't'; }
  // Enough for x and y alike, also when the matrix is wider than high.
  i64 cells() const { return (by_rows ? std::max(shape.rows, shape.columns) : n) * ld; }
};

template <class T, class I>
void run_problem(benchmark::State& state, const std::string& name, const problem& p) {
  using namespace signature::csr;
  const I one = 1, none = 0, rows = I(p.shape.rows), columns = I(p.shape.columns), n = I(p.n),
          ld = I(p.ld);
  const T alpha = 1, beta = 0;
  auto& matrix = kept<sparse_operand<T, I>>(p.shape, p.from_memory);
  const std::vector<T> b(std::size_t(p.cells()), T(1));
  std::vector<T> c(b);
  const T* const x = b.data();
  T* const y = c.data();
  // Takes a call that lacks the matrix and supplies its four arrays as the pack `a...`. The ends
  // of the rows are the beginnings shifted by one, as these rows lie one after another.
  const auto measure = [&](auto call) {
    const double steps = double(matrix.next().values.size()) * double(n);
    const auto work = [&] {
      const sparse_rows<T, I>& a = matrix.next();
      call(a.values.data(), a.columns.data(), a.begin.data(), a.begin.data() + 1);
    };
    work();  // the first call may need new pages
    run(state, "entry/s", steps, &plain_loop<T, I>, work);
  };
  // Vectors and dense matrices have kernels with different signatures, so the branches here must
  // agree with the names that `add` puts together.
  if (p.solves() && n == 1)
    measure(
        [&, solve = entry<svout_seq<T, I>>(name)](auto... a) { solve(&rows, &alpha, a..., y); });
  else if (p.solves())
    measure([&, solve = entry<smout_par<T, I>>(name)](auto... a) {
      solve(&one, &n, &rows, nullptr, &alpha, a..., y, &ld, &none);
    });
  else if (n == 1)
    measure([&, multiply = entry<mvout_par<T, I>>(name)](auto... a) {
      multiply(&one, &rows, nullptr, &columns, &alpha, a..., x, y, &beta);
    });
  else
    measure([&, multiply = entry<mmout_par<T, I>>(name)](auto... a) {
      // Just the plain product with contiguous rows is sliced by rows of the matrix; the others
      // are sliced by right-hand sides.
      multiply(&one, p.letters == "ng__" && p.by_rows ? &rows : &n, &rows, &n, &columns, &alpha,
               a..., x, &ld, y, &ld, &beta);
    });
}

template <class T, class I>
void add(const std::string& group, const std::string& prefix, const problem& p) {
  // The letters "ntln" with one column give "csr0ntlnc__svout_seq", with several
  // "csr0ntlnc__smout_par".
  const std::string name = prefix + "csr0" + p.letters + (p.by_rows ? "c__" : "f__") +
                           (p.solves() ? p.n == 1 ? "svout_seq" : "smout_par"
                            : p.n == 1 ? "mvout_par"
                                       : "mmout_par");
  const std::string label = group + name + "/" + p.shape.label() + "/" + std::to_string(p.n) +
                            "/ld:" + std::to_string(p.ld) + (p.from_memory ? "/memory" : "");
  benchmark::RegisterBenchmark(label.c_str(),
                               [=](auto& state) { run_problem<T, I>(state, name, p); });
}

// Up to some 300,000 steps each.
template <class T, class I>
void measure_random(const std::string& prefix) {
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    problem p;
    // Every third problem is a solve, the others are products.
    p.letters = i % 3 == 0 ? random.one_of({"ntln", "ntun", "ttln", "ttun"})
                           : random.one_of({"ng__", "tg__", "nsln", "nsun"});
    p.n = random.one_of({0, 1, 2}) ? random.size(2, 60) : 1;
    // Solves and single vectors use the names with 'c'. With n = 1 the elements are then ld apart,
    // which may be more than one for solves and products alike.
    p.by_rows = p.solves() || p.n == 1 || random.one_of({false, true});
    // The work grows with the columns, so the entries are limited to 300,000 / n. For a general
    // matrix the third letter names no triangle, hence the 'g'.
    p.shape = sparse_shape::draw(random, 300'000 / p.n, p.letters[1] == 'g' ? 'g' : p.letters[2]);
    p.ld = random.leading<T>(p.by_rows ? p.n : std::max(p.shape.rows, p.shape.columns));
    p.from_memory = p.shape.rows * p.shape.length > 10'000 && random.one_of({false, true});
    // Problems whose dense matrices would be too large are left out, so there may be fewer than
    // 30.
    if (p.cells() * i64(sizeof(T)) <= place::bytes) add<T, I>("random/", prefix, p);
  }
}

template <class T, class I>
void measure_unstructured(const std::string& prefix) {
  // A copy, because its triangle is changed below. The general products come first and see the
  // shape as it is in the table.
  for (sparse_shape shape : unstructured) {
    for (const char* letters : {"ng__", "tg__"})
      add<T, I>("unstructured/", prefix, {letters, shape});
    for (const i64 n : {4, 16})
      for (const bool by_rows : {false, true})
        add<T, I>("unstructured/", prefix, {"ng__", shape, n, by_rows, by_rows ? n : shape.rows});
    for (const char* letters : {"nsln", "ntln", "ntun"}) {
      shape.triangle = letters[2];
      add<T, I>("unstructured/", prefix, {letters, shape});
    }
  }
}

// A mesh in the plane, of so many points on a side: each is joined with some of the eight around
// it. Of its matrix there may be the lower triangle, the upper one, or both.
template <class T, class I>
struct mesh {
  std::vector<I> begin{0}, columns;
  std::vector<T> values;

  mesh(i64 side, bool lower, bool upper) {
    // These are the distances to the four neighbours with higher numbers; the other four are the
    // same edges seen from the far end. They must ascend, which holds for a side above 2.
    const i64 points = side * side, distances[] = {1, side - 1, side, side + 1};
    std::mt19937 random(1);
    std::vector<std::array<bool, 4>> joined(points);  // with the points behind
    // An edge exists in three of four cases. The seed is fixed, so a side gives the same edges
    // each time, and a single triangle is exactly a part of the full matrix.
    for (auto& point : joined)
      for (bool& edge : point) edge = random() % 4 > 0;
    const auto put = [&](i64 i, i64 j) {
      // With ones on the diagonal and 1e-6 beside it, a solve hardly changes its vector, so many
      // in a row neither overflow nor vanish.
      columns.push_back(I(j)), values.push_back(T(real_of<T>(i == j ? 1 : 1e-6)));
    };
    for (i64 i = 0; i < points; i++) {
      // Going down from the largest distance puts the columns in ascending order. With side 71 and
      // all edges present, row 100 has 28, 29, 30, 99, then 100, then 101, 170, 171, 172.
      for (int k = 3; lower && k >= 0; k--)
        if (const i64 j = i - distances[k]; j >= 0 && joined[j][k]) put(i, j);
      put(i, i);
      for (int k = 0; upper && k < 4; k++)
        if (const i64 j = i + distances[k]; j < points && joined[i][k]) put(i, j);
      begin.push_back(I(columns.size()));
    }
  }
};

// Kernels by turns on the same matrix, as solvers call them. Alone, each would find that the
// processor knows its branches by heart.
template <class T, class I>
void measure_in_turn(const std::string& label, const std::vector<std::string>& names, i64 side,
                     bool lower, bool upper) {
  using namespace signature::csr;
  const auto run_all = [=](benchmark::State& state) {
    const mesh<T, I> a(side, lower, upper);
    const I one = 1, rows = I(side * side);
    const T alpha = 1, beta = 0;
    const std::vector<T> x(std::size_t(rows), T(1));
    std::vector<T> y(x);
    // The end of the name decides between the two signatures, so other kinds of kernels must not
    // be listed in `names`.
    const auto call = [&](const std::string& name) {
      const I* const begin = a.begin.data();
      if (name.ends_with("svout_seq"))
        entry<svout_seq<T, I>>(name)(&rows, &alpha, a.values.data(), a.columns.data(), begin,
                                     begin + 1, y.data());
      else
        entry<mvout_par<T, I>>(name)(&one, &rows, nullptr, &rows, &alpha, a.values.data(),
                                     a.columns.data(), begin, begin + 1, x.data(), y.data(), &beta);
    };
    // Each kernel counts all entries of the matrix, even one that uses a single triangle of it.
    // They run in the order of `names` and share y, so a solve goes on from what the kernel before
    // it left.
    run(state, "entry/s", double(a.values.size() * names.size()), &plain_loop<T, I>, [&] {
      for (const std::string& name : names) call(name);
    });
  };
  benchmark::RegisterBenchmark((label + "/" + std::to_string(side * side)).c_str(), run_all);
}

// A step with incomplete factors that lie in one matrix, and solves with a factor and its
// transpose.
template <class T, class I>
void measure_solvers(const std::string& prefix) {
  const std::string csr = prefix + "csr0", solve = "__svout_seq";
  // The matrices have 5,041, 14,884 and 499,849 rows.
  for (const i64 side : {71, 122, 707}) {
    measure_in_turn<T, I>("unstructured/solver_step",
                          {csr + "ntluc" + solve, csr + "ntunc" + solve, csr + "ng__c__mvout_par"},
                          side, true, true);
    measure_in_turn<T, I>("unstructured/lower_solves",
                          {csr + "ntlnc" + solve, csr + "ttlnc" + solve}, side, true, false);
    measure_in_turn<T, I>("unstructured/upper_solves",
                          {csr + "ntunc" + solve, csr + "ttunc" + solve}, side, false, true);
  }
}

// The type of the indices must go with the prefix: names with "lp64" take 32-bit indices, the
// others 64-bit ones. `entry` takes the signature from the template arguments and the kernel from
// the name, so a wrong pair would still compile.
const bool registered = [] {
  measure_all<double, std::int64_t>("qvx_spblas_tq9_d");
  measure_all<double, std::int32_t>("qvx_spblas_lp64_tq9_d");
  measure_all<float, std::int64_t>("qvx_spblas_tq9_s");
  measure_all<cfloat, std::int64_t>("qvx_spblas_tq9_c");
  measure_all<cdouble, std::int64_t>("qvx_spblas_tq9_z");
  measure_unstructured<double, std::int64_t>("qvx_spblas_tq9_d");
  measure_solvers<double, std::int64_t>("qvx_spblas_tq9_d");
  measure_random<double, std::int64_t>("qvx_spblas_tq9_d");
  measure_random<float, std::int32_t>("qvx_spblas_lp64_tq9_s");
  measure_random<cfloat, std::int64_t>("qvx_spblas_tq9_c");
  measure_random<cdouble, std::int32_t>("qvx_spblas_lp64_tq9_z");
  return true;
}();

}  // namespace
