// Trigonometric transforms as the tests call them, and their formulas.
#pragma once

#include "qvx/trig.h"
#include "support.h"

namespace qvx::test {

template <class Signature>
Signature* trig_entry(const std::string& name) {
  return entry<Signature>("qvx_pdett_tq9_" + name + "_trig_transform");
}

// A transform with its arrays, all full of garbage at first.
template <class R>
class trig_line {
 public:
  trig_line(i64 n, i64 type) : numbers(std::vector<R>(std::size_t(table_end(n, type)), R(-77))) {
    std::memset(&t, 0xAB, sizeof(t));
    trig_entry<signature::trig::init<R>>(name("init"))(&n, &type, &t, numbers.data(), &status);
  }
  ~trig_line() {
    if (handle) free();
  }

  i64 commit(R* f) { return call("commit", f); }
  i64 forward(R* f) { return call("forward", f); }
  i64 backward(R* f) { return call("backward", f); }
  i64 free() {
    trig_entry<signature::trig::free>("free")(&handle, &t, &status);
    return checked();
  }

  // What the tables of a type fill.
  static i64 table_end(i64 n, i64 type) {
    const i64 half = std::max<i64>(n, 0) / 2;
    const i64 ends[] = {half + 2, 2 * half + 2, n + half + 2, n + half + 2, 2 * n + half + 2};
    return std::max<i64>(2, ends[std::clamp<i64>(type, 0, 4)]);
  }

  trig_transform t;
  guarded<R> numbers;
  dft_descriptor* handle = nullptr;
  i64 status = 1;

 private:
  static std::string name(const std::string& stage) {
    return std::string(1, letter<R>) + "_" + stage;
  }
  i64 call(const std::string& stage, R* f) {
    trig_entry<signature::trig::run<R>>(name(stage))(f, &handle, &t, numbers.data(), &status);
    return checked();
  }
  i64 checked() {
    EXPECT_EQ(status, t.status);
    return status;
  }
};

// The transform by its formula, not scaled. Angles are whole multiples of pi / 4n.
template <class R>
std::vector<long double> trig_formula(i64 type, bool forward, i64 n, const R* f) {
  std::vector<long double> cosines(std::size_t(8 * n)), result(f, f + n + (type < trig::dct4));
  for (i64 i = 0; i < 8 * n; i++)
    cosines[std::size_t(i)] = std::cos(3.14159265358979323846L * i / (4 * n));
  const auto cosine = [&](i64 i) { return cosines[std::size_t(i % (8 * n))]; };
  const auto sine = [&](i64 i) { return cosine(i + 6 * n); };
  // sum over j = first ... last of 2 f(j) factor(j)
  const auto sum = [&](i64 first, i64 last, auto factor) {
    long double total = 0;
    for (i64 j = first; j <= last; j++) total += 2 * (long double)f[j] * factor(j);
    return total;
  };
  const auto at = [&](i64 k) -> long double& { return result[std::size_t(k)]; };
  switch (type) {
    case trig::dst1:
      for (i64 k = 0; k < n; k++) at(k) = sum(1, n - 1, [&](i64 j) { return sine(4 * j * k); });
      break;
    case trig::dct1:
      for (i64 k = 0; k <= n; k++)
        at(k) =
            f[0] + (k % 2 ? -f[n] : f[n]) + sum(1, n - 1, [&](i64 j) { return cosine(4 * j * k); });
      break;
    case trig::dct3:
      for (i64 k = 0; k < n; k++)
        at(k) = forward ? f[0] + sum(1, n - 1, [&](i64 j) { return cosine(2 * j * (2 * k + 1)); })
                        : sum(0, n - 1, [&](i64 j) { return cosine(2 * k * (2 * j + 1)); });
      break;
    case trig::dst3:
      for (i64 k = 1; k <= n; k++)
        at(k) = forward ? sum(1, n - 1, [&](i64 j) { return sine(2 * j * (2 * k - 1)); }) +
                              (k % 2 ? f[n] : -f[n])
                        : sum(1, n, [&](i64 j) { return sine(2 * k * (2 * j - 1)); });
      break;
    default:
      for (i64 k = 0; k < n; k++)
        at(k) = sum(0, n - 1, [&](i64 j) {
          const i64 angle = (2 * k + 1) * (2 * j + 1);
          return type == trig::dct4 ? cosine(angle) : sine(angle);
        });
  }
  return result;
}

}  // namespace qvx::test
