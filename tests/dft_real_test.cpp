// Real transforms: the complex half spectrum and the packed formats.
#include "dft_support.h"

namespace qvx::test {
namespace {

template <class R>
class real_transforms : public testing::Test {};
TYPED_TEST_SUITE(real_transforms, real_types);

// Where a packed spectrum of n reals keeps real part (and imaginary part) k; -1: nowhere.
i64 packed_place(std::int32_t format, i64 n, i64 k, bool imaginary) {
  if (format == dft::ccs) return 2 * k + imaginary;
  const bool middle = 2 * k == n;
  if (imaginary && (k == 0 || middle)) return -1;
  if (k == 0) return 0;
  if (middle) return format == dft::pack ? n - 1 : 1;
  return 2 * k + imaginary - (format == dft::pack || n % 2);
}

i64 packed_reals(std::int32_t format, i64 n) {
  return format == dft::ccs ? n / 2 * 2 + 2 : n;
}

// The layouts of both sides of a transform, in reals.
struct sides {
  bool half;
  integers lengths;
  std::int32_t format;
  places reals, spectrum;

  sides(const transform_settings& s, bool forward)
      : half(s.spectrum == dft::half_spectrum),
        lengths(s.lengths),
        format(s.format),
        reals(s.lengths, forward ? s.in : s.out, forward ? s.in_distance : s.out_distance),
        spectrum(s.lengths, forward ? s.out : s.in, forward ? s.out_distance : s.in_distance) {
    if (s.placement == dft::in_place && !half)
      reals = spectrum = places(s.lengths, s.in, s.in_distance);
    spectrum.lengths[0] = half ? s.lengths[0] / 2 + 1 : packed_reals(format, s.lengths[0]);
    if (!half && lengths.size() > 1) spectrum.lengths[1] = packed_reals(format, lengths[1]);
  }

  i64 size(i64 count) const {
    return std::max(reals.size(count), (half ? 2 : 1) * spectrum.size(count));
  }

  // Calls store(place, value) for each real of the spectrum x of transform t.
  template <class Store>
  void each_real(i64 t, const std::vector<wide_complex>& x, Store store) const {
    const auto value = [&](i64 k1, i64 k2) { return x[std::size_t(k1 + lengths[0] * k2)]; };
    if (half) {
      for (i64 i = 0; i < spectrum.points(); i++) {
        const i64 columns = spectrum.lengths[0];
        const auto z = value(i % columns, i / columns);
        store(2 * spectrum(t, i), z.real());
        store(2 * spectrum(t, i) + 1, z.imag());
      }
      return;
    }
    const i64 n = lengths[0], m = lengths.size() > 1 ? lengths[1] : 1;
    const auto at = [&](i64 column, i64 row) {
      return spectrum(t, column + row * spectrum.lengths[0]);
    };
    for (i64 k = 0; k <= n / 2; k++)
      for (const bool imaginary : {false, true}) {
        const i64 column = packed_place(format, n, k, imaginary);
        const bool real_column = k == 0 || 2 * k == n;
        if (column < 0) continue;
        for (i64 row = 0; row < m; row++) {
          const auto z = value(k, row);
          if (real_column && imaginary) {
            store(at(column, row), 0);
          } else if (!real_column || m == 1) {
            store(at(column, row), imaginary ? z.imag() : z.real());
          } else if (row <= m / 2) {
            store(at(column, packed_place(format, m, row, false)), z.real());
            const i64 place = packed_place(format, m, row, true);
            if (place >= 0) store(at(column, place), z.imag());
          }
        }
      }
  }
};

template <class R>
void check(const transform_settings& s, bool forward, int threads) {
  SCOPED_TRACE(testing::Message() << s << (forward ? " forward" : " backward") << " threads "
                                  << threads);
  const memory_balance balance;
  transform d(precision_of<R>, dft::real_domain, s);
  if (threads > 1) core::threads() = {threads, false};
  ASSERT_EQ(d.commit(), 0);
  core::threads() = {};

  const bool same = s.placement == dft::in_place;
  const sides all(s, forward);
  const double scale = forward ? s.forward_scale : s.backward_scale;
  std::vector<R> input(std::size_t(all.size(s.count)), R(7)), output = input;
  std::vector<std::vector<wide_complex>> results;
  std::vector<bool> spare(input.size(), false);  // zeros of the packed formats: free after backward

  for (i64 t = 0; t < s.count; t++) {
    std::vector<wide_complex> x;
    for (const R value : random_values<R>(all.reals.points(), unsigned(t))) x.emplace_back(value);
    auto spectrum = x;
    transform_directly(spectrum, s.lengths, true, forward ? scale : 1);
    if (forward) {
      for (i64 i = 0; i < all.reals.points(); i++)
        input[std::size_t(all.reals(t, i))] = R(x[std::size_t(i)].real());
    } else {
      all.each_real(t, spectrum, [&](i64 place, long double value) {
        const bool unread = value == 0 && (!all.half || s.lengths.size() == 1);
        input[std::size_t(place)] = unread ? nan_value<R>() : R(value);
        spare[std::size_t(place)] = true;
      });
      for (auto& value : x) value *= scale * double(x.size());
    }
    results.push_back(forward ? spectrum : x);
  }

  auto expected = same ? input : output;
  for (i64 t = 0; t < s.count; t++) {
    const auto& x = results[std::size_t(t)];
    if (forward) {
      all.each_real(t, x, [&](auto place, auto value) { expected[std::size_t(place)] = R(value); });
      continue;
    }
    for (i64 i = 0; i < all.reals.points(); i++) {
      expected[std::size_t(all.reals(t, i))] = R(x[std::size_t(i)].real());
      spare[std::size_t(all.reals(t, i))] = false;
    }
  }

  guarded<R> a(input), b(output);
  ASSERT_EQ(d.compute(forward, a.data(), same ? nullptr : b.data()), 0);
  guarded<R>& result = same ? a : b;
  if (same)  // what was spectrum and isn't result may hold anything
    for (std::size_t i = 0; i < spare.size(); i++)
      if (spare[i]) expected[i] = result[i64(i)] = 0;
  expect_close(result, expected, double(all.reals.points()));
  for (i64 i = 0; !same && i < a.size(); i++) ASSERT_TRUE(same_bits(a[i], input[std::size_t(i)]));
}

template <class R>
void check_both(const transform_settings& s) {
  // Backward the sides change places.
  transform_settings back = s;
  std::swap(back.in, back.out);
  std::swap(back.in_distance, back.out_distance);
  for (const int threads : {1, 3}) {
    check<R>(s, true, threads);
    check<R>(back, false, threads);
  }
}

TYPED_TEST(real_transforms, one_dimension) {
  for (i64 n = 1; n <= 40; n++)
    for (const auto placement : {dft::in_place, dft::out_of_place}) {
      transform_settings s = {
          .lengths = {n}, .placement = placement, .forward_scale = 0.5, .backward_scale = 3};
      check_both<TypeParam>(s);
      s.spectrum = dft::packed;
      for (const auto format : {dft::ccs, dft::pack, dft::perm}) {
        s.format = format;
        check_both<TypeParam>(s);
      }
    }
}

// However many the threads get, also fewer than fill a register.
TYPED_TEST(real_transforms, neighbouring_columns) {
  integers lengths(70);
  std::iota(lengths.begin(), lengths.end(), 1);
  lengths.push_back(1001);
  for (const i64 n : lengths) {
    const transform_settings s = {.lengths = {n},
                                  .in = {0, 7},
                                  .out = {0, 7},
                                  .count = 7,
                                  .in_distance = 1,
                                  .out_distance = 1,
                                  .forward_scale = 0.5,
                                  .backward_scale = 3};
    check_both<TypeParam>(s);
    const auto x = random_values<complex<TypeParam>>(7 * n + 7);
    for (const bool forward : {true, false}) {
      auto whole = x, shared = x;
      for (auto* const result : {&whole, &shared}) {
        core::threads() = {result == &whole ? 1 : 5, false};
        transform d(precision_of<TypeParam>, dft::real_domain, s);
        ASSERT_EQ(d.commit(), 0);
        core::threads() = {};
        auto input = x;
        ASSERT_EQ(d.compute(forward, input.data(), result->data()), 0);
      }
      EXPECT_EQ(shared, whole) << n;
    }
  }
}

// A thread's share of one transform has the bits of the whole batch.
TYPED_TEST(real_transforms, planes_of_one_row) {
  const transform_settings s = {.lengths = {5, 1},
                                .in = {0, 2, 0},
                                .out = {0, 2, 0},
                                .count = 8,
                                .in_distance = 10,
                                .out_distance = 6};
  auto x = random_values<TypeParam>(80);
  std::vector<complex<TypeParam>> whole(48), shared = whole;
  for (auto* const result : {&whole, &shared}) {
    core::threads() = {result == &whole ? 1 : 8, false};
    transform d(precision_of<TypeParam>, dft::real_domain, s);
    ASSERT_EQ(d.commit(), 0);
    core::threads() = {};
    ASSERT_EQ(d.compute(true, x.data(), result->data()), 0);
  }
  EXPECT_EQ(shared, whole);
}

TYPED_TEST(real_transforms, half_spectrum_out_of_place) {
  const transform_settings table[] = {
      {.lengths = {12}, .in = {2, 3}, .out = {1, 2}},
      {.lengths = {13},
       .in = {0, 3},
       .out = {1, 1},
       .count = 3,
       .in_distance = 1,
       .out_distance = 8},
      {.lengths = {12},
       .in = {0, 20},
       .out = {0, 20},
       .count = 20,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {194},
       .in = {0, 5},
       .out = {0, 5},
       .count = 5,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {130},
       .in = {0, 33},
       .out = {0, 33},
       .count = 33,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {75}, .in = {0, 5}, .count = 5, .in_distance = 1, .out_distance = 38},
      {.lengths = {4}, .count = 41, .in_distance = 1024, .out_distance = 3},
      {.lengths = {72}, .out = {0, 3}, .count = 3, .in_distance = 72, .out_distance = 1},
      {.lengths = {25},
       .in = {0, 9},
       .out = {0, 9},
       .count = 9,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {39},  // whole pages apart
       .in = {0, 1024},
       .out = {0, 9},
       .count = 9,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {10, 6},
       .in = {0, 1, 10},
       .out = {0, 1, 6},
       .forward_scale = 2,
       .backward_scale = 0.1},
      {.lengths = {45}, .count = 9, .in_distance = 45, .out_distance = 23},
      {.lengths = {9, 7},
       .in = {1, 2, 20},
       .out = {3, 2, 11},
       .count = 2,
       .in_distance = 150,
       .out_distance = 90},
      {.lengths = {8, 5},
       .in = {0, 2, 16},
       .out = {0, 2, 10},
       .count = 2,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {1, 6}, .in = {0, 1, 1}, .out = {0, 1, 1}, .forward_scale = 3},
      {.lengths = {6, 1}, .in = {0, 1, 6}, .out = {0, 1, 4}},
      {.lengths = {6, 5, 4}, .in = {0, 1, 6, 30}, .out = {0, 1, 4, 20}},
      {.lengths = {5, 3, 2, 4},
       .in = {0, 1, 5, 15, 30},
       .out = {0, 1, 4, 12, 25},
       .count = 2,
       .in_distance = 120,
       .out_distance = 100},
      {.lengths = {6, 4, 1}, .in = {0, 1, 6, 24}, .out = {0, 1, 4, 16}},
  };
  for (const auto& s : table) check_both<TypeParam>(s);
}

TYPED_TEST(real_transforms, half_spectrum_in_place) {
  const transform_settings table[] = {
      // Rows that lie under their spectra.
      {.lengths = {12}, .count = 3, .in_distance = 14, .out_distance = 7},
      {.lengths = {35}, .count = 5, .in_distance = 36, .out_distance = 18},
      {.lengths = {9, 4}, .in = {0, 1, 10}, .out = {0, 1, 5}, .in_distance = 7},
      {.lengths = {6, 5, 4},
       .in = {2, 1, 8, 40},
       .out = {1, 1, 4, 20},
       .count = 2,
       .in_distance = 160,
       .out_distance = 80},
      {.lengths = {4, 3, 2, 3}, .in = {0, 1, 6, 18, 36}, .out = {0, 1, 3, 9, 18}},
      // Only the first row lies under its spectrum.
      {.lengths = {12}, .count = 6, .in_distance = 14, .out_distance = 28},
      {.lengths = {6, 6}, .in = {0, 1, 8}, .out = {0, 1, 16}},
      // The end of an output is where the next input begins.
      {.lengths = {8},
       .in = {0, 2},
       .out = {0, 2},
       .count = 2,
       .in_distance = 17,
       .out_distance = 9},
      // Strided, interleaved, shifted.
      {.lengths = {8}, .in = {0, 3}, .out = {0, 2}},
      {.lengths = {8}, .in = {2, 1}, .out = {1, 1}},
      {.lengths = {8},
       .in = {0, 10},
       .out = {0, 5},
       .count = 5,
       .in_distance = 2,
       .out_distance = 1},
      {.lengths = {7},
       .in = {0, 4},
       .out = {0, 4},
       .count = 4,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {5, 3},
       .in = {0, 11, 66},
       .out = {0, 11, 33},
       .count = 11,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {6, 3},
       .in = {0, 2, 16},
       .out = {0, 1, 8},
       .count = 2,
       .in_distance = 48,
       .out_distance = 24},
      {.lengths = {6, 3, 2},
       .in = {0, 2, 16, 48},
       .out = {0, 2, 8, 24},
       .count = 2,
       .in_distance = 96,
       .out_distance = 48},
  };
  for (auto s : table) {
    s.placement = dft::in_place;
    check_both<TypeParam>(s);
  }
}

TYPED_TEST(real_transforms, packed) {
  const transform_settings table[] = {
      {.lengths = {12}, .in = {2, 3}, .out = {1, 2}},
      {.lengths = {12},
       .in = {0, 1},
       .out = {1, 2},
       .count = 3,
       .in_distance = 14,
       .out_distance = 40},
      {.lengths = {9},
       .in = {0, 20},
       .out = {0, 20},
       .count = 20,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {8, 6},
       .in = {0, 1, 10},
       .out = {0, 1, 10},
       .forward_scale = 2,
       .backward_scale = 3},
      {.lengths = {8, 5}, .in = {0, 2, 20}, .out = {0, 1, 10}},
      {.lengths = {6, 75}, .in = {0, 1, 9}, .out = {0, 1, 9}},
      {.lengths = {7, 6},
       .in = {1, 2, 20},
       .out = {1, 3, 30},
       .count = 2,
       .in_distance = 300,
       .out_distance = 301},
      {.lengths = {7, 5}, .in = {0, 8, 1}, .out = {0, 8, 1}},
      {.lengths = {2, 4}, .in = {0, 1, 4}, .out = {0, 1, 4}},
      {.lengths = {1, 4},
       .in = {0, 1, 2},
       .out = {0, 1, 2},
       .forward_scale = 2,
       .backward_scale = 3},
      {.lengths = {6, 1}, .in = {0, 1, 8}, .out = {0, 1, 8}, .backward_scale = 3},
  };
  for (auto s : table) {
    s.spectrum = dft::packed;
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const auto format : {dft::ccs, dft::pack, dft::perm}) {
        s.placement = placement;
        s.format = format;
        check_both<TypeParam>(s);
      }
  }
}

// Without distances all transforms of a batch are the same one, also in place.
TYPED_TEST(real_transforms, batches_in_one_place) {
  const transform_settings table[] = {
      {.lengths = {5}},
      {.lengths = {5}, .in = {0, 2}, .out = {0, 2}},
      {.lengths = {66}},
      {.lengths = {74}},
      {.lengths = {75}},
      {.lengths = {80}, .in = {0, 2}, .out = {0, 2}},
      {.lengths = {74}, .in = {0, 3}, .out = {0, 2}},
      {.lengths = {6, 10}, .in = {0, 1, 16}, .out = {0, 1, 8}},
      {.lengths = {80, 4}, .in = {0, 2, 328}, .out = {0, 2, 164}},
  };
  for (transform_settings s : table)
    for (const i64 count : {3, 9})
      for (const auto placement : {dft::in_place, dft::out_of_place}) {
        s.count = count;
        s.placement = placement;
        s.spectrum = dft::half_spectrum;
        check_both<TypeParam>(s);
        s.spectrum = dft::packed;
        for (const auto format : {dft::ccs, dft::pack, dft::perm}) {
          s.format = format;
          check_both<TypeParam>(s);
        }
      }
}

}  // namespace
}  // namespace qvx::test
