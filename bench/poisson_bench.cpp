// What a commit does with a new right-hand side: it is scaled and takes the boundary values in. The
// bytes are those of reading and writing it once.
#include "qvx/poisson.h"
#include "support.h"

namespace qvx::bench {
namespace {

// The sizes count intervals, so an axis has one node more: 32 in each direction make 33 * 33 * 33
// = 35,937 nodes.
struct box {
  i64 x, y, z;
  const char* sides;
};

template <class R>
void new_right_hand_side(benchmark::State& state, const box& b) {
  const std::string letter = sizeof(R) == 8 ? "d_" : "s_";
  const R zero = 0, one = 1;
  std::vector<i64> integers(120);
  // p is a view of the storage of integers, which must therefore outlive every call that gets p.
  auto* const p = reinterpret_cast<poisson_problem*>(integers.data());
  const i64 longest = std::max({b.x, b.y, b.z});
  const auto nodes = std::size_t((b.x + 1) * (b.y + 1) * (b.z + 1));
  std::vector<R> numbers(std::size_t(6 * longest + 30)), f(nodes), side(nodes);
  dft_descriptor *x = nullptr, *y = nullptr;
  i64 status;
  entry<signature::poisson::init_3d<R>>("qvx_pdepl_tq9_" + letter + "init_helmholtz_3d")(
      &zero, &one, &zero, &one, &zero, &one, &b.x, &b.y, &b.z, b.sides, &one, p, numbers.data(),
      &status);
  const auto commit =
      entry<signature::poisson::run_3d<R>>("qvx_pdepl_tq9_" + letter + "commit_helmholtz_3d");
  // Commit changes f in place, and each call goes on from the last. f and the one array that
  // serves as all six sides begin as zeros, so repeated scaling can't drive the numbers out of
  // range.
  const auto run = [&] {
    const R* const s = side.data();
    commit(f.data(), s, s, s, s, s, s, &x, &y, p, numbers.data(), &status);
    if (status) throw std::runtime_error("not committed");
    p->status = 9;
  };
  // The first call is not timed. It gets null descriptors, while later ones get whatever it left
  // in x and y, which are freed after the measurement.
  run();
  run_bytes(state, 2.0 * sizeof(R) * double(f.size()), run);
  entry<signature::poisson::free_two>("qvx_pdepl_tq9_free_helmholtz_3d")(&x, &y, p, &status);
}

void add(std::string name, const box& b) {
  name += std::string("/") + b.sides;
  benchmark::RegisterBenchmark((name + "/double").c_str(), new_right_hand_side<double>, b);
  benchmark::RegisterBenchmark((name + "/single").c_str(), new_right_hand_side<float>, b);
}

const bool registered = [] {
  for (const i64 n : {32, 128, 256})
    for (const char* sides : {"dddddd", "nnnnnn"}) add(std::to_string(n), {n, n, n, sides});
  random_shapes random;
  for (int i = 0; i < 8; i++) {
    const box b{random.size(3, 200), random.size(3, 200), random.size(3, 200),
                random.one_of({"dddddd", "nnnnnn", "dnnddd", "ppddnn", "ppppdn"})};
    add("random/" + std::to_string(b.x) + "x" + std::to_string(b.y) + "x" + std::to_string(b.z), b);
  }
  return true;
}();

}  // namespace
}  // namespace qvx::bench
