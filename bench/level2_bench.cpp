// Orders up to 100 lie in the first cache, 400 in the second; 2000 waits for the memory, and so do
// the largest matrices, of which a few columns fill a cache.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

// The columns of a matrix, a band's diagonals beside the main one, and the rows.
struct shape {
  // Later defaults build on earlier members, so their order matters. {400} is a square matrix with
  // ld 400; {1000, 5} is a band stored in 6 rows, with 2 diagonals below the main one and 3 above
  // it for gbmv.
  i64 n, k = 0, m = n;
  i64 ld = k ? k + 1 : m, incx = 1, incy = 1;
  bool random = false, from_memory = false;
  i64 below = k / 2, above = k - below;  // the diagonals of a general band

  // A band counts its k + 1 stored diagonals at full length, corners included: 6000 elements for
  // {1000, 5}.
  double elements() const { return double(n) * double(k ? k + 1 : m); }

  std::string label(const std::string& name) const {
    const auto diagonals = k ? "/" + std::to_string(k) : "";
    if (!random) return name + "/" + std::to_string(n) + diagonals;
    return "random/" + name + "/" + std::to_string(m) + "x" + std::to_string(n) + diagonals +
           "/ld:" + std::to_string(ld) + "/inc:" + std::to_string(incx) + "," +
           std::to_string(incy) + (from_memory ? "/memory" : "");
  }
};

enum kind { general, square, band };

// The largest matrices share one place, since new pages take longer than measuring.
constexpr std::size_t largest_bytes = 400'000'000;

std::byte* largest_matrix() {
  static std::vector<std::byte> memory(largest_bytes, std::byte{0x3a});  // small numbers
  return memory.data();
}

// A few regular shapes, and two random ones of up to half a million elements.
template <class T>
std::vector<shape> shapes_of(kind kind, random_shapes& random) {
  // The largest order whose square fits the shared place: 10,000 for float, 7071 for double and
  // cfloat, 5000 for cdouble.
  const i64 largest = i64(std::sqrt(largest_bytes / sizeof(T)));
  std::vector<shape> shapes = {{4}, {10}, {100}, {400}, {2000}, {largest}};
  if (kind == band) shapes = {{1000, 1}, {1000, 5}, {1000, 20}, {1000, 200}};
  for (int i = 0; i < 2; i++) {
    i64 n = random.size(2, kind == band ? 10000 : 3000);
    // Outside the general kind m equals n, and the loop below halves both alike, so a square stays
    // square. As k is at most 200, that loop halves a band only while n is above 2500, which
    // leaves n larger than k.
    i64 m = kind == general ? random.size(1, 3000) : n;
    const i64 k = kind == band ? random.size(1, std::min<i64>(n, 200)) : 0;
    while (n * (k ? k : m) > 500'000) n = n / 2 + 1, m = m / 2 + 1;
    shapes.push_back({n, k, m, random.leading<T>(k ? k + 1 : m), random.one_of<i64>({1, 1, 3}),
                      random.one_of<i64>({1, 1, 2}), true, random.one_of({false, true})});
  }
  return shapes;
}

// Times call(routine, shape, matrix, x, y), which multiplies and adds `per_element` times for each
// element.
template <class Routine, class T, class Call>
void measure(const std::string& name, const std::string& form, const std::vector<shape>& shapes,
             double per_element, Call call) {
  for (const shape& s : shapes)
    benchmark::RegisterBenchmark(s.label(name + form).c_str(), [=](benchmark::State& state) {
      const auto routine = entry<Routine>("qvx_blas_tq9_" + name);
      const i64 size = s.ld * s.n;
      // A matrix beyond place::bytes comes from largest_matrix, and a is then made with no
      // elements. Hence a.next() is called only if the matrix fits.
      const bool fits = size * i64(sizeof(T)) <= place::bytes;
      operand<T> a(fits ? size : 0, s.from_memory);
      // Transposing swaps the lengths that x and y need, so both get the longer one.
      operand<T> x(std::max(s.m, s.n) * s.incx, s.from_memory);
      operand<T> y(std::max(s.m, s.n) * s.incy, s.from_memory);
      T* const largest = fits ? nullptr : reinterpret_cast<T*>(largest_matrix());
      // Each product with its addition is two operations, or eight if complex. A real trmv of
      // order 100 thus has 10,000 * 0.5 * 2 = 10,000.
      run_flops<T>(state, s.elements() * per_element * (is_complex<T> ? 8 : 2),
                   [&] { call(routine, s, fits ? a.next() : largest, x.next(), y.next()); });
    });
}

template <class T>
void measure_all(const std::string& p, random_shapes& random) {
  using R = real_of<T>;
  // Each call goes on from the y that the last one left. With only 1e-9 of the product added each
  // time, y hardly grows.
  static const T factor = T(R(1e-9)), unit = T(1);
  // Every use draws two new random shapes from the shared generator, so routines get different
  // ones, and a measure added in between shifts the draws of all that follow.
  const auto shapes = [&](kind kind) { return shapes_of<T>(kind, random); };
  const std::string he = is_complex<T> ? p + "he" : "x" + p + "sy";
  const std::string hp = p + (is_complex<T> ? "hp" : "sp"), hb = p + (is_complex<T> ? "hb" : "sb");
  for (const char* trans : {"N", "T"}) {
    measure<blas::gemv<T>, T>("x" + p + "gemv", trans, shapes(general), 1,
                              [=](auto gemv, const shape& s, T* a, T* x, T* y) {
                                gemv(trans, &s.m, &s.n, &factor, a, &s.ld, x, &s.incx, &unit, y,
                                     &s.incy);
                              });
    measure<blas::gbmv<T>, T>(p + "gbmv", trans, shapes(band), 1,
                              [=](auto gbmv, const shape& s, T* a, T* x, T* y) {
                                gbmv(trans, &s.m, &s.n, &s.below, &s.above, &factor, a, &s.ld, x,
                                     &s.incx, &unit, y, &s.incy);
                              });
    // With a unit diagonal x stays finite, however often it is taken.
    for (const char* uplo : {"U", "L"}) {
      // trmv and trsv take the same arguments and overwrite x, so one call serves both and y stays
      // unused.
      const auto triangle = [=](auto trmv, const shape& s, T* a, T* x, T*) {
        trmv(uplo, trans, "U", &s.n, a, &s.ld, x, &s.incx);
      };
      const std::string form = std::string(uplo) + trans;
      measure<blas::trmv<T>, T>("x" + p + "trmv", form, shapes(square), 0.5, triangle);
      measure<blas::trmv<T>, T>((p == "d" ? "x" : "") + p + "trsv", form, shapes(square), 0.5,
                                triangle);
    }
    const auto triangle = [=](auto tbmv, const shape& s, T* a, T* x, T*) {
      tbmv("L", trans, "U", &s.n, &s.k, a, &s.ld, x, &s.incx);
    };
    measure<blas::tbmv<T>, T>(p + "tbmv", trans, shapes(band), 1, triangle);
    measure<blas::tbmv<T>, T>(p + "tbsv", trans, shapes(band), 1, triangle);
  }
  // Only a triangle is read, but each element beside the diagonal takes part in two products, so
  // the whole square counts.
  measure<blas::symv<T>, T>(he + "mv", "", shapes(square), 1,
                            [](auto symv, const shape& s, T* a, T* x, T* y) {
                              symv("L", &s.n, &factor, a, &s.ld, x, &s.incx, &unit, y, &s.incy);
                            });
  // A packed triangle has no ld and needs only n * (n + 1) / 2 of the elements allocated for the
  // square: 5050 of 10,000 for order 100.
  measure<blas::spmv<T>, T>(hp + "mv", "", shapes(square), 1,
                            [](auto spmv, const shape& s, T* a, T* x, T* y) {
                              spmv("L", &s.n, &factor, a, x, &s.incx, &unit, y, &s.incy);
                            });
  // Here elements() has only the stored diagonals, each of which is used twice, hence the 2:
  // {1000, 5} gives 6000 * 2 * 2 = 24,000 real operations.
  measure<blas::sbmv<T>, T>(
      hb + "mv", "", shapes(band), 2, [](auto sbmv, const shape& s, T* a, T* x, T* y) {
        sbmv("L", &s.n, &s.k, &factor, a, &s.ld, x, &s.incx, &unit, y, &s.incy);
      });
  measure<blas::syr2<T>, T>(he + "r2", "", shapes(square), 1,
                            [](auto syr2, const shape& s, T* a, T* x, T* y) {
                              syr2("L", &s.n, &factor, x, &s.incx, y, &s.incy, a, &s.ld);
                            });
  measure<blas::ger<T>, T>("x" + p + (is_complex<T> ? "geru" : "ger"), "", shapes(general), 1,
                           [](auto ger, const shape& s, T* a, T* x, T* y) {
                             ger(&s.m, &s.n, &factor, x, &s.incx, y, &s.incy, a, &s.ld);
                           });
}

const bool registered = [] {
  random_shapes random;
  measure_all<float>("s", random);
  measure_all<double>("d", random);
  measure_all<cfloat>("c", random);
  measure_all<cdouble>("z", random);
  return true;
}();

}  // namespace
