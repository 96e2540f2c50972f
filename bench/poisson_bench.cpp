// What a commit does with a new right-hand side: it is scaled and takes the boundary values in. The
// bytes are those of reading and writing it once.
#include "qvx/poisson.h"
#include "support.h"

namespace qvx::bench {
namespace {

template <class R>
void new_right_hand_side(benchmark::State& state, i64 n, const char* sides) {
  const std::string letter = sizeof(R) == 8 ? "d_" : "s_";
  const R zero = 0, one = 1;
  std::vector<i64> integers(120);
  auto* const p = reinterpret_cast<poisson_problem*>(integers.data());
  std::vector<R> numbers(std::size_t(6 * n + 30)), side(std::size_t((n + 1) * (n + 1)));
  std::vector<R> f(std::size_t((n + 1) * (n + 1) * (n + 1)));
  dft_descriptor *x = nullptr, *y = nullptr;
  i64 status;
  entry<signature::poisson::init_3d<R>>("qvx_pdepl_tq9_" + letter + "init_helmholtz_3d")(
      &zero, &one, &zero, &one, &zero, &one, &n, &n, &n, sides, &one, p, numbers.data(), &status);
  const auto commit =
      entry<signature::poisson::run_3d<R>>("qvx_pdepl_tq9_" + letter + "commit_helmholtz_3d");
  const auto run = [&] {
    const R* const s = side.data();
    commit(f.data(), s, s, s, s, s, s, &x, &y, p, numbers.data(), &status);
    if (status) throw std::runtime_error("not committed");
    p->status = 9;
  };
  run();
  run_bytes(state, 2.0 * sizeof(R) * double(f.size()), run);
  entry<signature::poisson::free_two>("qvx_pdepl_tq9_free_helmholtz_3d")(&x, &y, p, &status);
}

const bool registered = [] {
  for (const i64 n : {32, 128, 256})
    for (const char* sides : {"dddddd", "nnnnnn"}) {
      const std::string name = std::to_string(n) + "/" + sides;
      benchmark::RegisterBenchmark((name + "/double").c_str(), new_right_hand_side<double>, n,
                                   sides);
      benchmark::RegisterBenchmark((name + "/single").c_str(), new_right_hand_side<float>, n,
                                   sides);
    }
  return true;
}();

}  // namespace
}  // namespace qvx::bench
