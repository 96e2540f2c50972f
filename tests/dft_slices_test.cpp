// The passes that threads take, called by name with shares of the work: together they must do what
// the whole transform does. And the copies that others borrow.
#include "dft_support.h"

namespace qvx::test {
namespace {

namespace types = signature::dft;
using core::dft_entry;
using types::line;
using types::status;

template <class R>
struct letters;
template <>
struct letters<double> {
  static constexpr const char *real = "d", *complex = "z";
};
template <>
struct letters<float> {
  static constexpr const char *real = "s", *complex = "c";
};

template <class R>
line* complex_line(const dft_descriptor* node, bool forward) {
  return sizeof(R) == 8 ? forward ? node->node_forward_z : node->node_backward_z
         : forward      ? node->node_forward_c
                        : node->node_backward_c;
}
template <class R>
line* real_line(const dft_descriptor* node, bool forward) {
  return sizeof(R) == 8 ? forward ? node->node_forward_r_d : node->node_backward_r_d
         : forward      ? node->node_forward_r_s
                        : node->node_backward_r_s;
}

// Calls body(first, count) for uneven shares.
template <class Body>
void shares(i64 total, Body body) {
  for (i64 first = 0, count = 1; first < total; first += count++)
    body(first, std::min(count, total - first));
}

template <class R>
class slices : public testing::Test {
 protected:
  const std::string c = letters<R>::complex, r = letters<R>::real;

  void commit(transform& d) {
    ASSERT_EQ(d.commit(), 0);
    work_.resize(d->max_work_bytes + 1);
  }
  void* work() { return work_.data(); }

 private:
  std::vector<char> work_;
};
TYPED_TEST_SUITE(slices, real_types);

TYPED_TEST(slices, of_complex_transforms) {
  using R = TypeParam;
  const std::string c = this->c;
  const transform_settings s = {
      .lengths = {5, 4, 6, 3}, .in = {0, 1, 5, 20, 130}, .out = {0, 1, 7, 30, 180}};
  for (const bool same : {false, true})
    for (const bool forward : {true, false}) {
      auto settings = s;
      settings.placement = same ? dft::in_place : dft::out_of_place;
      transform d(precision_of<R>, dft::complex_domain, settings);
      this->commit(d);
      const auto x = random_values<complex<R>>(600);
      auto whole = x, parts = x;
      ASSERT_EQ(
          d.compute(forward, same ? whole.data() : const_cast<complex<R>*>(x.data()), whole.data()),
          0);

      const dft_descriptor* const last = d->next_node->next_node->next_node;
      const auto stride = [&](const dft_descriptor* n) {
        return same ? n->input_stride : n->output_stride;
      };
      shares(last->length, [&](i64 first, i64 count) {
        line *const one = complex_line<R>(d.get(), forward), *const two = complex_line<R>(
                                                                 d->next_node, forward);
        complex<R>* const to = parts.data() + first * stride(last);
        if (same)
          EXPECT_EQ(dft_entry<types::planes_in_place>(c + "2_nd_par")(to, &count, one, two, d.get(),
                                                                      this->work()),
                    0);
        else
          EXPECT_EQ((dft_entry<types::planes>(c + "2_nd_out_par")(
                        x.data() + first * last->input_stride, to, &count, one, two, d.get(),
                        this->work())),
                    0);
      });
      for (dft_descriptor* node = d->next_node->next_node; node; node = node->next_node) {
        const dft_descriptor* const cut = node == last ? last->previous_node : last;
        shares(cut->length, [&](i64 first, i64 count) {
          EXPECT_EQ((dft_entry<types::further_lines>(c + (same ? "1_nd_par" : "1_nd_out_par"))(
                        parts.data() + first * stride(cut), &count, &node->node_index, d.get(),
                        complex_line<R>(node, forward), node, this->work())),
                    0);
        });
      }
      EXPECT_EQ(parts, whole);
    }
}

TYPED_TEST(slices, of_planes) {
  using R = TypeParam;
  const std::string c = this->c;
  transform d(precision_of<R>, dft::complex_domain,
              {.lengths = {9, 8}, .placement = dft::in_place});
  this->commit(d);
  const auto x = random_values<complex<R>>(72);
  auto whole = x, plane = x, parts = x;
  d.compute(true, whole.data());
  const i64 s1 = 1, s2 = 9;
  dft_descriptor* const next = d->next_node;
  EXPECT_EQ((dft_entry<types::plane_in_place>("x" + c + "dft2d")(
                plane.data(), &s1, &s2, complex_line<R>(d.get(), true), complex_line<R>(next, true),
                d.get(), this->work())),
            0);
  EXPECT_EQ(plane, whole);

  // The same out of place, as the descriptor names it.
  transform out(precision_of<R>, dft::complex_domain, {.lengths = {9, 8}});
  this->commit(out);
  auto apart = x;
  const auto driver =
      reinterpret_cast<types::plane*>(sizeof(R) == 8 ? out->driver_2d_z : out->driver_2d_c);
  EXPECT_EQ(driver(const_cast<complex<R>*>(x.data()), apart.data(), &s1, &s2, &s1, &s2,
                   complex_line<R>(out.get(), true), complex_line<R>(out->next_node, true),
                   out.get(), this->work()),
            0);
  EXPECT_EQ(apart, whole);
  out->complex_storage = dft::split;
  EXPECT_EQ(dft_entry<types::batch>("x" + c + "forward_out")(out.get(), apart.data(), apart.data(),
                                                             1, this->work()),
            dft::unsupported);

  const auto run = dft_entry<types::lines_in_place>(c + "2_c_dft");
  status result = -1;
  shares(8, [&](i64 first, i64 count) {
    run(parts.data() + first * s2, &s1, &s2, &count, complex_line<R>(d.get(), true), d.get(),
        &result, this->work());
    EXPECT_EQ(result, 0);
  });
  shares(9, [&](i64 first, i64 count) {
    run(parts.data() + first * s1, &s2, &s1, &count, complex_line<R>(next, true), next, &result,
        this->work());
    EXPECT_EQ(result, 0);
  });
  EXPECT_EQ(parts, whole);
}

// Threads that are left over come with no transforms, or fewer. One alone has no distance to
// others.
TYPED_TEST(slices, of_nothing) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  const i64 one = 1, two = 2;
  const auto x = random_values<R>(2160);
  for (const bool reals : {false, true})
    for (const integers& n : {integers{360}, {6, 360}})
      for (const i64 count : {0, -1}) {
        SCOPED_TRACE(testing::Message() << n[0] << ' ' << reals << ' ' << count);
        transform d(precision_of<R>, reals ? dft::real_domain : dft::complex_domain,
                    {.lengths = n,
                     .in = n.size() == 1 ? integers{0, 2} : integers{0, 1, 6},
                     .placement = dft::in_place,
                     .spectrum = dft::packed});
        this->commit(d);
        auto y = x;
        for (const char* direction : {"forward", "backward"})
          EXPECT_EQ(dft_entry<types::batch_in_place>("x" + (reals ? r : c) + direction)(
                        d.get(), y.data(), count, this->work()),
                    0);
        status result = 0;
        if (reals && n.size() > 1)
          dft_entry<types::columns_in_place>(r + c + "2_r_dft")(y.data(), &one, &two, &count,
                                                                complex_line<R>(d->next_node, true),
                                                                d.get(), &result, this->work());
        EXPECT_EQ(result, 0);
        EXPECT_EQ(y, x);
      }
}

// Forward and backward of a half spectrum in three and more dimensions.
TYPED_TEST(slices, of_half_spectra) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  for (const bool same : {false, true}) {
    const integers reals = same ? integers{0, 1, 8, 40, 80} : integers{0, 1, 7, 36, 80};
    const integers half = {0, 1, 4, 20, 40};
    transform_settings s = {.lengths = {6, 5, 2, 4},
                            .in = reals,
                            .out = half,
                            .placement = same ? dft::in_place : dft::out_of_place};
    transform forward(precision_of<R>, dft::real_domain, s);
    std::swap(s.in, s.out);
    transform backward(precision_of<R>, dft::real_domain, s);
    this->commit(backward);
    this->commit(forward);
    const auto x = random_values<R>(320);

    auto whole = x, parts = x;
    forward.compute(true, same ? whole.data() : const_cast<R*>(x.data()), whole.data());
    const auto planes = dft_entry<types::planes>(r + r + c + "2_nd_out_par");
    shares(4, [&](i64 first, i64 count) {
      const R* const from = (same ? parts : x).data() + 80 * first;
      EXPECT_EQ(planes(from, parts.data() + 80 * first, &count, nullptr, nullptr, forward.get(),
                       this->work()),
                0);
    });
    const auto lines = dft_entry<types::further_lines>(r + r + c + "1_nd_out_par");
    for (dft_descriptor* node = forward->next_node->next_node; node; node = node->next_node) {
      const bool last = !node->next_node;
      shares(last ? 2 : 4, [&](i64 first, i64 count) {
        EXPECT_EQ(lines(parts.data() + (last ? 40 : 80) * first, &count, &node->node_index,
                        forward.get(), complex_line<R>(node, true), node, this->work()),
                  0);
      });
    }
    EXPECT_EQ(parts, whole);

    // Back: the last dimension first, into a dense array or in place under the rows.
    const auto spectrum = whole;
    std::vector<R> back = x, between = same ? spectrum : std::vector<R>(320);
    auto expected = same ? spectrum : x;
    ASSERT_EQ(backward.compute(false, same ? expected.data() : const_cast<R*>(spectrum.data()),
                               expected.data()),
              0);
    const auto return_lines = dft_entry<types::further_lines_from_half>(c + c + r + "1_nd_out_par");
    const auto return_planes = dft_entry<types::planes_from_half>(c + c + r + "2_nd_out_par");
    dft_descriptor *const third = backward->next_node->next_node, *const fourth = third->next_node;
    shares(2, [&](i64 first, i64 count) {
      const R* const from = (same ? between : spectrum).data() + 40 * first;
      EXPECT_EQ(return_lines(from, between.data() + 40 * first, &count, &fourth->node_index,
                             complex_line<R>(fourth, false), backward.get(), fourth, this->work()),
                0);
    });
    shares(4, [&](i64 first, i64 count) {
      R* const place = between.data() + 80 * first;
      // Both sides have the dense strides here.
      EXPECT_EQ(return_lines(place, place, &count, &third->node_index,
                             complex_line<R>(third, false), backward.get(), third, this->work()),
                0);
    });
    shares(4, [&](i64 first, i64 count) {
      R* const from = between.data() + 80 * first;
      R* const to = same ? from : back.data() + 80 * first;
      EXPECT_EQ(return_planes(from, to, &count, backward.get(), fourth, this->work()), 0);
    });
    EXPECT_EQ(same ? between : back, expected);
  }
}

// A half spectrum in two dimensions, backward: the columns go to rows of n reals in the order r0,
// r(n/2), r1, i1, ..., which the committed row routine reads.
TYPED_TEST(slices, with_permuted_rows) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  const i64 n = 8, m = 5, half = 5;
  transform d(precision_of<R>, dft::real_domain,
              {.lengths = {n, m}, .in = {0, 1, half}, .out = {0, 1, n}, .backward_scale = 0.5});
  this->commit(d);
  const auto x = random_values<R>(n * m);
  transform there(precision_of<R>, dft::real_domain,
                  {.lengths = {n, m}, .in = {0, 1, n}, .out = {0, 1, half}});
  ASSERT_EQ(there.commit(), 0);
  std::vector<complex<R>> spectrum(static_cast<std::size_t>(half * m));
  there.compute(true, const_cast<R*>(x.data()), spectrum.data());

  std::vector<R> y(static_cast<std::size_t>(n * m));
  dft_descriptor* const next = d->next_node;
  status result = -1;
  const i64 columns = 3, one = 1;
  dft_entry<types::columns>(c + c + r + "2_r_out_dft")(
      &spectrum[1], &y[2], &columns, complex_line<R>(next, false), d.get(), &result, this->work());
  EXPECT_EQ(result, 0);
  for (const i64 k : {0, 4}) {  // the real columns, with their own odd length
    std::vector<R> column = {spectrum[std::size_t(k)].re};
    for (std::size_t i = 1; i <= 2; i++) {
      const auto value = spectrum[std::size_t(k) + i * half];
      column.insert(column.end(), {value.re, value.im});
    }
    real_line<R>(next, false)(column.data(), column.data(), next, this->work());
    for (std::size_t i = 0; i < 5; i++) y[i * n + (k ? 1 : 0)] = column[i];
  }
  dft_entry<types::lines_in_place>(c + c + r + "2_c_dft")(
      y.data(), &one, &n, &m, real_line<R>(d.get(), false), d.get(), &result, this->work());
  EXPECT_EQ(result, 0);
  for (std::size_t i = 0; i < y.size(); i++)
    EXPECT_NEAR(y[i], x[i] * R(n * m) / 2, R(n * m) * 4 * std::numeric_limits<R>::epsilon());
}

// Packed planes, forward and back in place, pass by pass.
TYPED_TEST(slices, of_packed_planes) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  const i64 n = 6, m = 4, one = 1, row = 8, complex_columns = 2, two = 2;
  const auto x = random_values<R>(row * (m + 2));
  for (const auto format : {dft::pack, dft::ccs}) {
    transform d(precision_of<R>, dft::real_domain,
                {.lengths = {n, m},
                 .in = {0, 1, row},
                 .placement = dft::in_place,
                 .spectrum = dft::packed,
                 .format = format});
    this->commit(d);
    dft_descriptor* const next = d->next_node;
    auto whole = x, parts = x;
    d.compute(true, whole.data());

    status result = -1;
    const i64 apart = format == dft::pack ? n - 1 : n;  // from the first real column to the other
    const i64 first = format == dft::pack ? 1 : 2;
    dft_entry<types::lines_in_place>(r + c + "2_c_dft")(
        parts.data(), &one, &row, &m, real_line<R>(d.get(), true), d.get(), &result, this->work());
    dft_entry<types::lines_in_place>(r + c + "2_c_dft")(
        parts.data(), &row, &apart, &two, real_line<R>(next, true), next, &result, this->work());
    dft_entry<types::columns_in_place>(r + c + "2_r_dft")(
        &parts[first], &one, &row, &complex_columns, complex_line<R>(next, true), d.get(), &result,
        this->work());
    EXPECT_EQ(parts, whole);

    whole[4 * row] = parts[4 * row] = 5;  // not what a block may still hold
    d.compute(false, whole.data());
    dft_entry<types::columns_in_place>(c + r + "2_r_dft")(
        &parts[first], &one, &row, &complex_columns, complex_line<R>(next, false), d.get(), &result,
        this->work());
    dft_entry<types::lines_in_place>(c + r + "2_c_dft")(
        parts.data(), &row, &apart, &two, real_line<R>(next, false), next, &result, this->work());
    dft_entry<types::lines_in_place>(c + r + "2_c_dft")(
        parts.data(), &one, &row, &m, real_line<R>(d.get(), false), d.get(), &result, this->work());
    EXPECT_EQ(result, 0);
    EXPECT_EQ(parts, whole);
  }
}

// Planes of reals by name, there and back, and the other ways to their columns.
TYPED_TEST(slices, of_real_planes) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  const i64 one = 1, row = 8, columns = 2;
  const auto x = random_values<R>(54);
  for (const bool packed : {true, false}) {
    const i64 spectrum_row = packed ? 9 : row / 2;
    transform_settings s = {.lengths = {6, 4},
                            .in = {0, 1, row},
                            .out = {0, 1, spectrum_row},
                            .spectrum = packed ? dft::packed : dft::half_spectrum};
    transform there(precision_of<R>, dft::real_domain, s);
    std::swap(s.in, s.out);
    transform back(precision_of<R>, dft::real_domain, s);
    this->commit(there);
    this->commit(back);
    const auto plane = [&](const std::string& name, transform& d, const std::vector<R>& from) {
      std::vector<R> whole(x.size()), to = whole;
      d.compute(&d == &there, const_cast<R*>(from.data()), whole.data());
      const dft_descriptor* const next = d->next_node;
      EXPECT_EQ(dft_entry<types::real_plane>("x" + name + "dft2d")(
                    from.data(), to.data(), &one, &next->input_stride, &one, &next->output_stride,
                    d.get(), this->work()),
                0);
      EXPECT_EQ(to, whole) << name;
      return to;
    };
    plane(packed ? c + r : c + c + r, back, plane(packed ? r + c : r + c + c, there, x));

    auto usual = x, other = x;
    status result = -1;
    line* const column = complex_line<R>(back->next_node, false);
    if (packed) {
      dft_entry<types::columns_in_place>(c + r + "2_r_dft")(
          usual.data(), &one, &spectrum_row, &columns, column, back.get(), &result, this->work());
      dft_entry<types::columns>(c + r + "2_r_out_dft")(x.data(), other.data(), &columns, column,
                                                       back.get(), &result, this->work());
      auto shorter = x;  // rows
      for (std::size_t i = 0; i < 4; i++) std::copy_n(&usual[9 * i], 4, &shorter[8 * i]);
      usual = shorter;
    } else {
      dft_entry<types::lines_in_place>(c + "2_c_dft")(usual.data(), &spectrum_row, &one, &columns,
                                                      column, back->next_node, &result,
                                                      this->work());
      dft_entry<types::columns_in_place>(c + "2_r_dft")(other.data(), &one, &spectrum_row, &columns,
                                                        column, back.get(), &result, this->work());
    }
    EXPECT_EQ(result, 0);
    EXPECT_EQ(other, usual);
    EXPECT_NE(other, x);
  }
}

// Whoever has no work area passes null. Each routine runs on lengths that need one.
TYPED_TEST(slices, work_areas_are_optional) {
  using R = TypeParam;
  const std::string c = this->c, r = this->r;
  const memory_balance balance;
  const auto x = random_values<R>(20000);
  // Calls run(data, result, work) with a work area and without, and once without memory.
  const auto check = [&](const std::string& what, auto run) {
    SCOPED_TRACE(what);
    auto input = x;
    std::vector<R> with(x.size()), without = with;
    EXPECT_EQ(run(input.data(), with.data(), this->work()), 0);
    input = x;
    EXPECT_EQ(run(input.data(), without.data(), nullptr), 0);
    EXPECT_EQ(with, without);
    core::refuse_requests(1, 1);
    EXPECT_EQ(run(input.data(), without.data(), nullptr), 1);
    core::refuse_requests(0, 0);
  };
  const auto check_batch = [&](const std::string& name, dft_descriptor* d) {
    check(name, [&](R* from, R* to, void* work) {
      return dft_entry<types::batch>(name)(d, from, to, d->number_of_transforms, work);
    });
  };

  for (const integers& n : {integers{65}, {110}, {360}, {1009}, {4096}, {16, 110}, {110, 16}}) {
    SCOPED_TRACE(n[0]);
    const bool line = n.size() == 1;
    transform d(precision_of<R>, dft::complex_domain, {.lengths = n});
    this->commit(d);
    check_batch("x" + c + "forward_out", d.get());
    check_batch("x" + c + "backward_out", d.get());
    if (!line) continue;
    check("a node's routine", [&](R* from, R* to, void* work) {
      return complex_line<R>(d.get(), true)(from, to, d.get(), work);
    });
    check("rows", [&](R* from, R* to, void* work) {
      const i64 one = 1, two = 2;
      status result = -1;
      dft_entry<types::lines>(c + "2_c_out_dft")(from, to, &one, &n[0], &one, &n[0], &two,
                                                 complex_line<R>(d.get(), true), d.get(), &result,
                                                 work);
      return result;
    });
  }

  for (const integers& n : {integers{75}, {130}, {1000}, {16, 100}, {130, 16}})
    for (const auto spectrum : {dft::half_spectrum, dft::packed}) {
      SCOPED_TRACE(n[0]);
      const bool half = spectrum == dft::half_spectrum;
      transform d(precision_of<R>, dft::real_domain, {.lengths = n, .spectrum = spectrum});
      this->commit(d);
      check_batch("x" + r + (half ? c : "") + "forward_out", d.get());
      check_batch("x" + (half ? c + r : r) + "backward_out", d.get());
      if (n.size() > 1) continue;
      check("a node's routine", [&](R* from, R* to, void* work) {
        return real_line<R>(d.get(), true)(from, to, d.get(), work);
      });
    }
}

// Real data have no parts to be split, whatever the setting for complex ones says.
TYPED_TEST(slices, of_real_data_ignore_the_storage_of_complex_ones) {
  using R = TypeParam;
  const auto x = random_values<R>(96);
  std::vector<R> usual(140), odd(140);
  for (const auto storage : {dft::interleaved, dft::split}) {
    transform d(precision_of<R>, dft::real_domain,
                {.lengths = {8, 12}, .out = {0, 1, 5}, .complex_storage = storage});
    this->commit(d);
    auto& result = storage == dft::split ? odd : usual;
    d.compute(true, const_cast<R*>(x.data()), result.data());
    dft_descriptor* const next = d->next_node;
    EXPECT_EQ(complex_line<R>(next, true)(result.data(), result.data(), next, this->work()), 0);
  }
  EXPECT_EQ(usual, odd);
}

// A routine of the caller's own: the first failure ends the pass, and its block is not stored.
int lines_until_failure;
status doubling(void* source, void* destination, dft_descriptor* node, void*) {
  if (lines_until_failure-- == 0) return 42;
  for (i64 i = 0; i < 2 * node->length; i++)
    static_cast<double*>(destination)[i] = 2 * static_cast<double*>(source)[i];
  return 0;
}

TEST(slices_with_own_routines, report_the_first_failure) {
  const memory_balance balance;
  transform d(dft::double_precision, dft::complex_domain,
              {.lengths = {3, 40}, .placement = dft::in_place});
  ASSERT_EQ(d.commit(), 0);
  const auto run = dft_entry<types::lines_in_place>("z2_c_dft");
  const i64 one = 1, three = 3, forty = 40;
  const auto x = random_values<cdouble>(120);
  for (const bool rows : {true, false})
    for (const int failing : {0, 7, 100}) {
      SCOPED_TRACE(failing);
      auto y = x;
      status result = -1;
      lines_until_failure = failing;
      dft_descriptor* const node = rows ? d.get() : d->next_node;
      run(y.data(), rows ? &one : &three, rows ? &three : &one, rows ? &forty : &three, doubling,
          node, &result, nullptr);
      const bool fails = failing < (rows ? 40 : 3);
      EXPECT_EQ(result, fails ? 42 : 0);
      for (std::size_t i = 0; i < y.size(); i++) {
        const bool done = rows ? i64(i) < 3 * failing : !fails;
        ASSERT_EQ(y[i], done ? 2.0 * x[i] : x[i]) << i;
      }
    }
  lines_until_failure = 41;
  auto y = x;
  EXPECT_EQ(dft_entry<types::plane_in_place>("xzdft2d")(y.data(), &one, &three, doubling, doubling,
                                                        d.get(), nullptr),
            42);

  transform large(dft::double_precision, dft::complex_domain, {.lengths = {5000}});
  ASSERT_EQ(large.commit(), 0);
  std::vector<cdouble> z(10000);
  const i64 two = 2;
  status result = -1;
  core::refuse_requests(1, 1);
  run(z.data(), &two, &one, &one, doubling, large.get(), &result, nullptr);
  EXPECT_EQ(result, 1);
}

TYPED_TEST(slices, copies_and_scalings) {
  using R = TypeParam;
  using C = complex<R>;
  const std::string c = this->c;
  const auto x = random_values<C>(40);
  const std::vector<C> blank(40, C(7));
  for (const i64 count : {1, 3, 8}) {
    auto y = blank, expected = blank;
    dft_entry<types::scatter<C>>("scatter_" + c + "_" + c)(4, count, x.data(), 5, y.data(), 9, 1);
    for (i64 j = 0; j < count; j++)
      for (i64 i = 0; i < 4; i++) expected[std::size_t(9 * i + j)] = x[std::size_t(5 * j + i)];
    EXPECT_EQ(y, expected);
  }

  const i64 n = 5, zero = 0, two = 2, down = -3;
  const auto copy = dft_entry<types::copy<C>>("dft_" + c + "copy");
  auto y = blank, expected = blank;
  copy(&n, x.data(), &zero, y.data(), &two);
  copy(&n, x.data(), &two, y.data(), &zero);
  EXPECT_EQ(y, blank);
  copy(&n, x.data(), &two, &y[20], &down);
  for (std::size_t i = 0; i < 5; i++) expected[20 - 3 * i] = x[2 * i];
  EXPECT_EQ(y, expected);

  const R factor = y[20].re;  // a part of the first value
  dft_entry<types::scale<R>>("dft_" + c + (c == "z" ? "dscal" : "sscal"))(&n, &y[20].re, &y[20],
                                                                          &down);
  for (std::size_t i = 0; i < 5; i++) expected[20 - 3 * i] *= factor;
  EXPECT_EQ(y, expected);
}

}  // namespace
}  // namespace qvx::test
