// Complex transforms of all layouts, through descriptors and through the slices that threads take.
#include "dft_support.h"

namespace qvx::test {
namespace {

template <class R>
class complex_transforms : public testing::Test {};
TYPED_TEST_SUITE(complex_transforms, real_types);

// What the whole array holds afterwards. Arrays are reals; `unit` of them make a step.
template <class R>
std::vector<R> expected(const transform_settings& s, bool forward, const R* re, const R* im,
                        i64 unit, const places& from, const places& to, std::vector<R> result,
                        bool imaginary_part) {
  for (i64 t = 0; t < s.count; t++) {
    std::vector<wide_complex> x;
    for (i64 i = 0; i < from.points(); i++)
      x.emplace_back(re[unit * from(t, i)], im[unit * from(t, i)]);
    transform_directly(x, s.lengths, forward, forward ? s.forward_scale : s.backward_scale);
    for (i64 i = 0; i < to.points(); i++) {
      const auto value = x[std::size_t(i)];
      if (unit == 2) {
        result[std::size_t(2 * to(t, i))] = R(value.real());
        result[std::size_t(2 * to(t, i) + 1)] = R(value.imag());
      } else {
        result[std::size_t(to(t, i))] = R(imaginary_part ? value.imag() : value.real());
      }
    }
  }
  return result;
}

template <class R>
void check(const transform_settings& s, bool forward, int threads) {
  SCOPED_TRACE(testing::Message() << s << (forward ? " forward" : " backward") << " threads "
                                  << threads);
  const memory_balance balance;
  transform d(precision_of<R>, dft::complex_domain, s);
  if (threads > 1) core::threads() = {threads, false};
  ASSERT_EQ(d.commit(), 0);
  core::threads() = {};

  const bool same = s.placement == dft::in_place, parts = s.complex_storage == dft::split;
  const i64 unit = parts ? 1 : 2;
  const places from(s.lengths, s.in, s.in_distance);
  const places to = same ? from : places(s.lengths, s.out, s.out_distance);
  const auto length = double(from.points());
  const auto re_in = random_values<R>(unit * from.size(s.count), 1);
  const auto im_in = parts ? random_values<R>(from.size(s.count), 2) : std::vector<R>{};
  const auto re_out = same ? re_in : random_values<R>(unit * to.size(s.count), 3);
  const auto im_out = same ? im_in : parts ? random_values<R>(to.size(s.count), 4) : im_in;
  guarded<R> a1(re_in), a2(im_in), b1(re_out), b2(im_out);

  ASSERT_EQ(d->nioargs, (same ? 1 : 2) * (parts ? 2 : 1));
  if (same)
    ASSERT_EQ(d.compute(forward, b1.data(), parts ? b2.data() : nullptr), 0);
  else if (parts)
    ASSERT_EQ(d.compute(forward, a1.data(), a2.data(), b1.data(), b2.data()), 0);
  else
    ASSERT_EQ(d.compute(forward, a1.data(), b1.data()), 0);

  const R* im = parts ? im_in.data() : re_in.data() + 1;
  expect_close(b1, expected(s, forward, re_in.data(), im, unit, from, to, re_out, false), length);
  if (parts)
    expect_close(b2, expected(s, forward, re_in.data(), im, unit, from, to, im_out, true), length);
  for (i64 i = 0; i < a1.size(); i++) ASSERT_EQ(a1[i], re_in[std::size_t(i)]);
}

template <class R>
void check_all(transform_settings s) {
  for (const bool forward : {true, false})
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const auto storage : {dft::interleaved, dft::split}) {
        s.placement = placement;
        s.complex_storage = storage;
        check<R>(s, forward, 1);
        check<R>(s, forward, 3);
      }
}

TYPED_TEST(complex_transforms, one_dimension) {
  for (i64 n = 1; n <= 70; n++)
    for (const double scale : {1.0, -3.0})
      check_all<TypeParam>({.lengths = {n}, .forward_scale = scale, .backward_scale = scale});
}

TYPED_TEST(complex_transforms, single_lines_have_the_same_bits_at_any_stride) {
  using C = complex<TypeParam>;
  for (i64 n = 1; n <= 130; n++) {
    auto x = random_values<C>(n);
    std::vector<C> apart(std::size_t(3 * n)), y(x.size()), y_apart(apart.size());
    transform row(precision_of<TypeParam>, dft::complex_domain, {.lengths = {n}});
    for (const auto& [in, out] : {std::pair<i64, i64>{3, 2}, {3, 1}, {1, 3}}) {
      for (i64 i = 0; i < n; i++) apart[std::size_t(in * i)] = x[std::size_t(i)];
      transform line(precision_of<TypeParam>, dft::complex_domain,
                     {.lengths = {n}, .in = {0, in}, .out = {0, out}});
      ASSERT_EQ(row.commit() + line.commit(), 0);
      for (const bool forward : {true, false}) {
        ASSERT_EQ(row.compute(forward, x.data(), y.data()), 0);
        ASSERT_EQ(line.compute(forward, apart.data(), y_apart.data()), 0);
        for (i64 i = 0; i < n; i++)
          ASSERT_EQ(y_apart[std::size_t(out * i)], y[std::size_t(i)]) << n;
      }
    }
  }
}

// Parts that lie side by side needn't be complex numbers: here they are two of three in a record.
TYPED_TEST(complex_transforms, parts_in_records) {
  using R = TypeParam;
  for (const i64 n : {20, 160, 1009}) {
    transform d(
        precision_of<R>, dft::complex_domain,
        {.lengths = {n}, .in = {0, 3}, .placement = dft::in_place, .complex_storage = dft::split});
    ASSERT_EQ(d.commit(), 0);
    const auto x = random_values<R>(3 * n);
    auto re = x, im = x, records = x;
    ASSERT_EQ(d.compute(true, re.data(), im.data() + 1), 0);
    ASSERT_EQ(d.compute(true, records.data(), records.data() + 1), 0);
    for (std::size_t i = 1; i < x.size(); i += 3) re[i] = im[i];
    EXPECT_EQ(records, re) << n;
  }
}

TYPED_TEST(complex_transforms, layouts) {
  const transform_settings table[] = {
      // Strided lines; batches one after the other, interleaved, and in steps.
      {.lengths = {12}, .in = {3, 5}, .out = {1, 2}},
      {.lengths = {12}, .in = {0, 1}, .out = {2, 3}},
      {.lengths = {12}, .in = {2, 3}, .out = {0, 1}},
      {.lengths = {15}, .count = 7, .in_distance = 15, .out_distance = 17},
      {.lengths = {8},
       .in = {0, 21},
       .out = {0, 21},
       .count = 21,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {8},
       .in = {0, 5},
       .out = {1, 1},
       .count = 5,
       .in_distance = 1,
       .out_distance = 9},
      {.lengths = {97},
       .in = {0, 5},
       .out = {0, 5},
       .count = 5,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {3}, .count = 19, .in_distance = 512, .out_distance = 4},
      {.lengths = {1}, .count = 3, .in_distance = 1, .out_distance = 1},
      {.lengths = {12}, .in = {33, -3}, .out = {22, -2}},
      // Planes, dense and with gaps; the larger stride first; dimensions of one point.
      {.lengths = {9, 14}, .forward_scale = 2, .backward_scale = 0.25},
      {.lengths = {32, 16}, .in = {1, 1, 33}, .out = {0, 2, 70}},
      {.lengths = {6, 10}, .in = {0, 10, 1}, .out = {0, 10, 1}},
      {.lengths = {1, 10, 1}},
      {.lengths = {1, 1}, .forward_scale = 3},
      // Batches of planes, also with their points side by side.
      {.lengths = {4, 6}, .count = 3, .in_distance = 24, .out_distance = 25},
      {.lengths = {4, 6}, .count = 12, .in_distance = 24, .out_distance = 25},
      {.lengths = {4, 6},
       .in = {0, 3, 12},
       .out = {0, 3, 12},
       .count = 3,
       .in_distance = 1,
       .out_distance = 1},
      // More dimensions.
      {.lengths = {5, 4, 6}, .forward_scale = 0.1},
      {.lengths = {5, 4, 6}, .in = {2, 1, 7, 30}, .out = {0, 2, 11, 50}},
      {.lengths = {3, 4, 2, 5}, .count = 2, .in_distance = 120, .out_distance = 121},
      {.lengths = {2, 3, 2, 2, 3, 2, 2}},
  };
  for (const auto& s : table) check_all<TypeParam>(s);
}

// Without distances all transforms of a batch are the same one, also in place.
TYPED_TEST(complex_transforms, batches_in_one_place) {
  const transform_settings table[] = {
      {.lengths = {5}},
      {.lengths = {5}, .in = {0, 2}, .out = {0, 2}},
      {.lengths = {80}},
      {.lengths = {80}, .in = {0, 2}, .out = {0, 2}},
      {.lengths = {80}, .in = {0, 2}, .out = {0, 1}},
      {.lengths = {74}, .in = {0, 2}, .out = {0, 3}},
      {.lengths = {6, 10}},
      {.lengths = {80, 4}, .in = {0, 2, 160}, .out = {0, 2, 160}},
      {.lengths = {5, 4, 6}},
  };
  for (transform_settings s : table)
    for (const i64 count : {3, 9}) {
      s.count = count;
      check_all<TypeParam>(s);
    }
}

// Columns whose lengths have unusual factors.
TYPED_TEST(complex_transforms, columns_of_many_lengths) {
  for (const i64 length : {65, 121, 143, 169, 243, 257, 323})
    for (const i64 columns : {1, 7, 33})
      for (const bool forward : {true, false})
        check<TypeParam>({.lengths = {columns, length}}, forward, 1);
}

// However the core cuts the work, results have the same bits. A refused request fails the call.
TYPED_TEST(complex_transforms, shares_and_refused_memory) {
  const transform_settings table[] = {
      {.lengths = {300},
       .in = {0, 7},
       .out = {0, 7},
       .count = 7,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {300},
       .in = {0, 2},
       .out = {0, 1},
       .count = 7,
       .in_distance = 600,
       .out_distance = 300},
      {.lengths = {18, 14},
       .in = {0, 7, 126},
       .out = {0, 7, 126},
       .count = 7,
       .in_distance = 1,
       .out_distance = 1},
      {.lengths = {5000}},
      {.lengths = {20, 30, 34}},
      {.lengths = {256, 20, 3}},  // columns whose values are whole pages apart
  };
  for (const auto& s : table) {
    SCOPED_TRACE(testing::Message() << s);
    const memory_balance balance;
    const auto x = random_values<complex<TypeParam>>(20400);
    std::vector<complex<TypeParam>> whole;
    for (const int threads : {1, 2, 5}) {
      core::threads() = {threads, false};
      transform d(precision_of<TypeParam>, dft::complex_domain, s);
      ASSERT_EQ(d.commit(), 0);
      core::threads() = {};
      auto input = x, result = x;
      ASSERT_EQ(d.compute(true, input.data(), result.data()), 0);
      if (threads == 1) whole = result;
      EXPECT_EQ(std::memcmp(result.data(), whole.data(), sizeof(x[0]) * x.size()), 0) << threads;
      for (int request = 1, status = 1; status; request++) {
        core::refuse_requests(request, 1);
        status = d.compute(true, input.data(), result.data());
        core::refuse_requests(0, 0);
        EXPECT_LE(status, 1);
      }
    }
  }
}

// The core may describe a batch by several records: here 2 x 3 transforms of 4 points with gaps.
TYPED_TEST(complex_transforms, batch_of_two_dimensions) {
  using C = complex<TypeParam>;
  transform d(precision_of<TypeParam>, dft::complex_domain, {.lengths = {4}});
  qvx_serv_free(d->howmany.records);
  d->howmany = {3, static_cast<dft_dim*>(qvx_serv_malloc(3 * sizeof(dft_dim), 16))};
  d->howmany.records[0] = {3, 10, 8};
  d->howmany.records[1] = {1, 1, 1};
  d->howmany.records[2] = {2, 5, 4};
  ASSERT_EQ(d.commit(), 0);
  EXPECT_EQ(d->committed_howmany.count, 1);  // 6 transforms, 5 and 4 apart
  d->howmany.records[0].output_stride = 12;
  ASSERT_EQ(d.commit(), 0);
  EXPECT_EQ(d->committed_howmany.count, 2);

  std::vector<C> x(30), y(36, C(7)), expected = y;
  for (std::size_t t = 0; t < 6; t++) {
    x[5 * t] = C(TypeParam(t));
    for (std::size_t k = 0; k < 4; k++) expected[t / 2 * 12 + t % 2 * 4 + k] = x[5 * t];
  }
  ASSERT_EQ(d.compute(true, x.data(), y.data()), 0);
  EXPECT_EQ(y, expected);
}

// Any other ordering leaves long spectra in the order of reversed digits, and takes them back so.
TYPED_TEST(complex_transforms, reversed_spectra) {
  using C = complex<TypeParam>;
  const i64 n = sizeof(TypeParam) == 4 ? 2100 : 8400;
  for (const i64 count : {1, 3}) {
    std::vector<C> x = random_values<C>(n * count, 1), spectrum[2], back(x.size());
    for (const bool reversed : {false, true}) {
      transform d(precision_of<TypeParam>, dft::complex_domain,
                  {.lengths = {n},
                   .count = count,
                   .in_distance = n,
                   .out_distance = n,
                   .backward_scale = 1 / double(n)});
      d->ordering = dft::ordered + reversed;
      ASSERT_EQ(d.commit(), 0);
      auto& y = spectrum[reversed];
      y.resize(x.size());
      ASSERT_EQ(d.compute(true, x.data(), y.data()), 0);
      ASSERT_EQ(d.compute(false, y.data(), back.data()), 0);
      for (std::size_t i = 0; i < x.size(); i++) {
        ASSERT_NEAR(back[i].re, x[i].re, 1e-5);
        ASSERT_NEAR(back[i].im, x[i].im, 1e-5);
      }
    }
    const std::size_t last = std::size_t(n * (count - 1));
    EXPECT_EQ(spectrum[1][last], spectrum[0][last]);
    EXPECT_EQ(spectrum[1][last + 1], spectrum[0][last + std::size_t(n) / 4]);
  }
}

}  // namespace
}  // namespace qvx::test
