// Matrices of a grid of 60 x 60 x 60 points, which lie in memory, or 10 x 10 x 10, with 7 or 27
// neighbours.
#include <set>

#include "qvx/spblas.h"
#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// At namespace scope the lambdas below can pass the addresses of these without capturing them.
constexpr i64 sides = 16, one = 1;

// Every neighbour is a diagonal; `lower` leaves those up to the main one, which comes last.
std::vector<i64> distances(i64 width, bool corners, bool lower) {
  std::vector<i64> all;
  // The nesting makes the distances ascend, given a width of at least 3. For 60 and 7 neighbours
  // they are -3600, -60, -1, 0, 1, 60 and 3600; `lower` keeps the first four. With corners it
  // keeps 14 of 27.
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
  const auto add = [=](const std::string& label, i64 n, const std::vector<i64>& at) {
    benchmark::RegisterBenchmark(label.c_str(), [=](benchmark::State& state) {
      const i64 count = i64(at.size());
      // Every diagonal is stored at the full length n, including places that lie outside the
      // matrix.
      const std::vector<T> values(std::size_t(n * count), T(real_of<T>(0.01)));
      const std::vector<T> x(std::size_t(n * columns), T(1));
      std::vector<T> y(x.size());
      // Per row, the matrix is read once, and each column counts three times: x read, y read and
      // written. The grid of 60 with 7 diagonals in double gives 216,000 * (7 + 3) * 8 =
      // 17,280,000 bytes.
      run_bytes(state, double(n * (count + 3 * columns) * i64(sizeof(T))),
                [&] { call(n, at.data(), count, values.data(), x.data(), y.data()); });
    });
  };
  for (const i64 width : {60, 10})
    for (const bool corners : {false, true})
      add(name + "/" + std::to_string(width) + (corners ? "/27" : "/7"), width * width * width,
          distances(width, corners, lower));
  // Diagonals at irregular distances.
  if (std::is_same_v<T, double> && columns == 1)
    add("unstructured/" + name, 500'000, {-345'678, -98'765, -4'321, -765, -54, -3, 0});
}

template <class T>
void measure_all(const std::string& prefix) {
  static const T alpha = 2;
  const std::string product = prefix + "dia1ng__f__mvout_par";
  const std::string symmetric = prefix + "dia1nslnf__mvout_par";
  for (const auto& name : {product, symmetric})
    measure<T>(name, name == symmetric, 1,
               [=](i64 n, const i64* at, i64 count, const T* a, const T* x, T* y) {
                 // Not static, unlike the kernels further down: both names of the loop share this
                 // one lambda type, and a static would keep the kernel of the first for the second
                 // as well.
                 const auto kernel = entry<signature::dia::mvout_par<T, i64>>(name);
                 kernel(nullptr, nullptr, &n, &n, &alpha, a, &n, at, &count, x, y);
               });
  const std::string many = prefix + "dia1ng__f__mmout_par";
  measure<T>(many, false, sides,
             [=](i64 n, const i64* at, i64 count, const T* a, const T* x, T* y) {
               // A static is kept per T, which works because each T has a single prefix and
               // therefore a single name here.
               static const auto kernel = entry<signature::dia::mmout_par<T, i64>>(many);
               kernel(&one, &sides, &n, &n, &alpha, a, &n, at, &count, x, &n, nullptr, y, &n);
             });
  const std::string solve = prefix + "dia1ntlnf__svout_seq";
  measure<T>(solve, true, 1, [=](i64 n, const i64* at, i64 count, const T* a, const T*, T* y) {
    static const auto kernel = entry<signature::dia::svout_seq<T, i64>>(solve);
    // Counted from 0, this is the place of the main diagonal, which `lower` has put at the end.
    // The solve ignores x and works on y in place; y starts as zeros, so the solution stays zero
    // however often it repeats.
    const i64 last = count - 1;
    kernel(&n, a, &n, at, y, &one, &last, &one, &count);
  });
}

// One randomly drawn case, kept by value in its benchmark. `word` is the middle of the kernel's
// name, and measure_random() reads the kind of matrix from its letters.
struct problem {
  std::string word;
  i64 n;
  std::vector<i64> distances;  // ascending; in a triangle the main diagonal comes last
  i64 sides, lda, ldb, ldc;
  bool from_memory;
};

// A product with the matrix, or for triangles also a solve.
template <class T>
void run_random(benchmark::State& state, const std::string& name, const problem& p) {
  const i64 count = i64(p.distances.size()), beside = count - 1;
  const double bytes = double(p.n * (count + 3 * p.sides) * i64(sizeof(T)));
  const T alpha(1);
  // The end of the name selects the branch. A solve works in place on x, so `ldc` describes it and
  // `ldb` has no part.
  if (name.ends_with("smout_par")) {
    std::vector<T> a(std::size_t(p.lda * count), T(real_of<T>(1e-6)));
    // The last diagonal is the main one and gets ones, beside 1e-6 elsewhere. Repeated solves in
    // place then change x only slightly each time, instead of overflowing or vanishing soon.
    std::fill_n(a.data() + beside * p.lda, p.n, T(1));
    std::vector<T> x(std::size_t(p.ldc * p.sides), T(1));
    const auto kernel = entry<signature::dia::smout_par<T, i64>>(name);
    run_bytes(state, bytes, [&] {
      kernel(&one, &p.sides, &p.n, a.data(), &p.lda, p.distances.data(), nullptr, x.data(), &p.ldc,
             &one, &beside, &one, &count);
    });
  } else {
    operand<T> a(p.lda * count, p.from_memory), b(p.ldb * p.sides, p.from_memory),
        c(p.ldc * p.sides, p.from_memory);
    const auto kernel = entry<signature::dia::mmout_par<T, i64>>(name);
    run_bytes(state, bytes, [&] {
      kernel(&one, &p.sides, &p.n, &p.n, &alpha, a.next(), &p.lda, p.distances.data(), &count,
             b.next(), &p.ldb, nullptr, c.next(), &p.ldc);
    });
  }
}

// Diagonals near and far, up to some 500,000 products.
template <class T>
void measure_random(const std::string& prefix) {
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    problem p;
    p.word = random.one_of({"1ng__f", "1tg__f", "1ntlnf", "1ttlnf", "1nslnf"});
    // Only the words with 't' in third place, the triangles, may become solves; the others are
    // always products.
    const bool solves = p.word[2] == 't' && random.one_of({false, true});
    p.n = random.size(10, 100'000), p.sides = random.one_of<i64>({1, random.size(1, 30)});
    const i64 others = random.size(1, 30);
    // Bounds rows times diagonals times columns, so the columns and `others` must be drawn first.
    // With 30 others and 30 columns, n is at most 500,000 / 930 + 1 = 538; the added 1 keeps it
    // above zero.
    p.n = std::min(p.n, 500'000 / ((others + 1) * p.sides) + 1);
    const i64 farthest = random.one_of({std::min<i64>(p.n, 40), p.n});
    // The set sorts the distances and drops duplicates, so there may be fewer than others + 1
    // diagonals; the label therefore shows its size.
    std::set<i64> distances{0};
    for (int k = 0; k < others; k++) {
      const i64 distance = random.size(1, farthest) - 1;
      // Only the words with '_' in fourth place get diagonals above the main one. For the rest all
      // distances are at most 0, which puts 0 last, where run_random() expects the main diagonal
      // of a solve.
      distances.insert(p.word[3] == '_' && random.one_of({false, true}) ? distance : -distance);
    }
    p.distances.assign(distances.begin(), distances.end());
    p.lda = random.leading<T>(p.n), p.ldb = random.leading<T>(p.n), p.ldc = random.leading<T>(p.n);
    // Solves never set this, as their branch in run_random() uses plain vectors.
    p.from_memory = !solves && random.one_of({false, true});

    const std::string name = prefix + "dia" + p.word + (solves ? "__smout_par" : "__mmout_par");
    const std::string label = "random/" + name + "/" + std::to_string(p.n) + "/" +
                              std::to_string(distances.size()) + (farthest < p.n ? "near/" : "/") +
                              std::to_string(p.sides) + "/ld:" + std::to_string(p.lda) + "," +
                              std::to_string(p.ldb) + "," + std::to_string(p.ldc) +
                              (p.from_memory ? "/memory" : "");
    benchmark::RegisterBenchmark(label.c_str(),
                                 [=](auto& state) { run_random<T>(state, name, p); });
  }
}

const bool registered = [] {
  // The letter at the end of the prefix must agree with the template argument, since entry() is
  // given the signature and the name separately.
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
