// B := op(A), the same in A's place, and C := op(A) + B, all by columns. Lines that are a multiple
// of 4096 bytes apart are the hard case.
#include "qvx/trans.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// A is m x n, and B and C have the shape of op(A).
struct problem {
  std::string name;
  char op;
  i64 m, n;
  bool random = false, from_memory = false;
  // Both are tight by default and computed from the members above, so the order of declaration
  // matters. Changing m or n afterwards leaves them as they were, and they have to be set again.
  i64 lda = m, ldb = rows();

  i64 rows() const { return op == 'N' ? m : n; }
  i64 columns() const { return op == 'N' ? n : m; }
  std::string label(const std::string& p) const {
    const std::string shape =
        p + name + '/' + op + '/' + std::to_string(m) + 'x' + std::to_string(n);
    if (!random) return shape;
    return "random/" + shape + "/ld:" + std::to_string(lda) + ',' + std::to_string(ldb) +
           (from_memory ? "/memory" : "");
  }
};

template <class T>
void measure(const std::string& p, const problem& q) {
  // Captured by copy, as the kernel runs when the caller's problem is long gone.
  benchmark::RegisterBenchmark(q.label(p).c_str(), [=](benchmark::State& state) {
    const std::string routine = "qvx_trans_tq9_qvx_" + p + q.name;
    // Each operand must hold either shape, since imatcopy writes op(A) over A. For 100 x 10
    // doubles with 'T', lda 128 and ldb 512, A spans 1280 elements but the result 51200. More than
    // place::bytes would run into the next operand.
    const i64 room = std::max(q.lda * q.n, q.ldb * q.columns());
    operand<T> a(room, q.from_memory), b(room, q.from_memory), c(room, q.from_memory);
    const double bytes = double(q.m * q.n) * sizeof(T);
    const T one(1);
    // A copy reads and writes m * n elements; a sum reads two matrices and writes a third. Padding
    // isn't counted.
    if (q.name == "omatcopy")
      run_bytes(state, 2 * bytes, [&, copy = entry<signature::omatcopy<T>>(routine)] {
        copy('C', q.op, q.m, q.n, one, a.next(), q.lda, b.next(), q.ldb);
      });
    else if (q.name == "imatcopy")
      run_bytes(state, 2 * bytes, [&, copy = entry<signature::imatcopy<T>>(routine)] {
        copy('C', q.op, q.m, q.n, one, a.next(), q.lda, q.ldb);
      });
    else
      run_bytes(state, 3 * bytes, [&, add = entry<signature::omatadd<T>>(routine)] {
        // Unlike the copies, this takes the shape of the result: 3 x 5 under 'T' is passed as 5
        // and 3.
        add('C', q.op, 'N', q.rows(), q.columns(), one, a.next(), q.lda, one, b.next(), q.ldb,
            c.next(), q.ldb);
      });
  });
}

// Up to a hundred thousand elements.
template <class T>
void measure_random(const std::string& p) {
  // Seeded alike for every type, so only the leading dimensions differ between them.
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    problem q{random.one_of({"omatcopy", "imatcopy", "omatadd"}), random.one_of({'N', 'T'}),
              random.size(1, 3000), random.size(1, 3000)};
    if (random.one_of({false, true})) q.n = q.m;
    while (q.m * q.n > 100000) q.m = q.m / 2 + 1, q.n = q.n / 2 + 1;
    // This has to follow the halving, as lda must cover the final m. A draw of 3000 x 3000 shrinks
    // through 1501, 751 and 376 to 189.
    q.lda = random.leading<T>(q.m);
    // With one leading dimension, a square in place only exchanges elements of A.
    q.ldb = q.name == "imatcopy" && q.m == q.n ? q.lda : random.leading<T>(q.rows());
    q.random = true, q.from_memory = random.one_of({false, true});
    measure<T>(p, q);
  }
}

template <class T>
void measure_all(const std::string& p) {
  for (const i64 n : {4, 7, 16, 50, 64, 256, 1000, 1024, 2000})
    for (const problem& q : {problem{"omatcopy", 'N', n, n},
                             {"omatcopy", 'T', n, n},
                             {"imatcopy", 'T', n, n},
                             {"omatadd", 'N', n, n},
                             {"omatadd", 'T', n, n}})
      measure<T>(p, q);
  measure_random<T>(p);
}

const bool registered = [] {
  measure_all<float>("s");
  measure_all<double>("d");
  measure_all<cfloat>("c");
  measure_all<cdouble>("z");
  return true;
}();

}  // namespace
