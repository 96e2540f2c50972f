// Trigonometric transforms beside the real transform that each of them contains: 2.5 n log2(n)
// operations for all.
#include <cmath>

#include "qvx/dfti.h"
#include "qvx/trig.h"
#include "support.h"

namespace qvx::bench {
namespace {

// The constructor's order matters: init fills t and numbers, then commit uses them to make the
// handle. The destructor frees that handle, so a copy would free it twice. Later calls need the
// same t, handle and numbers, which is why they are kept together.
template <class R>
struct committed {
  committed(i64 n, i64 type) : f(std::size_t(n) + 1), numbers(std::size_t(3 * n) + 2) {
    i64 status;
    named<signature::trig::init<R>>("init")(&n, &type, &t, numbers.data(), &status);
    named<signature::trig::run<R>>("commit")(f.data(), &handle, &t, numbers.data(), &status);
    if (status) throw std::runtime_error("not committed");
  }
  committed(const committed&) = delete;
  ~committed() { qvx_dft_dfti_free_descriptor_external(&handle); }

  template <class Signature>
  static Signature* named(const std::string& stage) {
    return entry<Signature>(std::string("qvx_pdett_tq9_") + (sizeof(R) == 8 ? "d_" : "s_") + stage +
                            "_trig_transform");
  }

  trig_transform t;
  dft_descriptor* handle = nullptr;
  std::vector<R> f, numbers;
};

// At n = 1024 this is 2.5 * 1024 * 10 = 25600. At n = 1 it would be 0 and so would the speed,
// hence random sizes start at 2.
double flops(i64 n) {
  return 2.5 * double(n) * std::log2(double(n));
}

template <class R>
void trigonometric(benchmark::State& state, i64 n, i64 type, bool forward) {
  committed<R> c(n, type);
  // Looked up before the clock starts, so that only the transform is timed.
  const auto run = c.template named<signature::trig::run<R>>(forward ? "forward" : "backward");
  i64 status;
  run_flops<R>(state, flops(n),
               [&] { run(c.f.data(), &c.handle, &c.t, c.numbers.data(), &status); });
}

// The baseline borrows the handle that commit made for a DST-I and calls the real transform
// directly, without the steps around it.
template <class R>
void real(benchmark::State& state, i64 n) {
  committed<R> c(n, trig::dst1);
  run_flops<R>(state, flops(n), [&] {
    if constexpr (sizeof(R) == 8)
      qvx_dft_dfti_compute_forward_d(&c.handle, c.f.data());
    else
      qvx_dft_dfti_compute_forward_s(&c.handle, c.f.data());
  });
}

struct kind {
  const char* name;
  i64 type;
  bool forward;
};
// DCT-II and DCT-III undo each other up to a factor, so they share a type and differ in direction,
// as do DST-II and DST-III. The other four are their own inverses up to a factor, so one direction
// is enough.
constexpr std::initializer_list<kind> kinds = {
    {"DCT-I", trig::dct1, true},   {"DCT-II", trig::dct3, false}, {"DCT-III", trig::dct3, true},
    {"DCT-IV", trig::dct4, true},  {"DST-I", trig::dst1, true},   {"DST-II", trig::dst3, false},
    {"DST-III", trig::dst3, true}, {"DST-IV", trig::dst4, true}};

template <class R>
void add(const std::string& precision) {
  const auto add_one = [&](const std::string& group, const kind& k, i64 n) {
    benchmark::RegisterBenchmark((group + k.name + "/" + std::to_string(n) + precision).c_str(),
                                 trigonometric<R>, n, k.type, k.forward);
  };
  // Powers of two, beside 1000 = 2^3 * 5^3 and 1001 = 7 * 11 * 13 with other prime factors.
  for (const i64 n : {64, 1000, 1001, 1024, 65536}) {
    benchmark::RegisterBenchmark(("real/" + std::to_string(n) + precision).c_str(), real<R>, n);
    for (const kind& k : kinds) add_one("", k, n);
  }
  // The generator starts afresh in each call, so both precisions get the same kinds and sizes.
  random_shapes random;
  for (int i = 0; i < 15; i++) {
    const kind k = random.one_of(kinds);
    add_one("random/", k, random.size(2, 20000));
  }
}

const bool registered = [] {
  add<double>("/double");
  add<float>("/single");
  return true;
}();

}  // namespace
}  // namespace qvx::bench
