// Transforms that go other ways than the general one: very long lines, and what stands in for them
// at lengths that tests can afford.
#include "dft_support.h"

namespace qvx::test {
namespace {

namespace types = signature::dft;
using core::dft_entry;

template <class R>
class dft_methods : public testing::Test {};
TYPED_TEST_SUITE(dft_methods, real_types);

// The largest difference, on the scale of the values.
template <class T>
double difference(const std::vector<T>& a, const std::vector<T>& b) {
  double off = 0, most = 0;
  const auto norm = [](T x) {
    if constexpr (is_complex<T>)
      return std::hypot(double(x.re), double(x.im));
    else
      return std::fabs(double(x));
  };
  for (std::size_t i = 0; i < a.size(); i++) {
    off = worse(off, norm(a[i] - b[i]));
    most = std::max(most, norm(b[i]));
  }
  return off / most;
}

template <class R>
constexpr double tolerance = 16 * std::numeric_limits<R>::epsilon();

// Who avoids work memory gets long lines as matrices.
TYPED_TEST(dft_methods, long_lines_do_with_little_memory) {
  using C = complex<TypeParam>;
  const memory_balance balance;
  for (const i64 n : {65536, 131072, 177147, 66000, 257 * 257})
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const bool forward : {true, false}) {
        SCOPED_TRACE(testing::Message() << n << ' ' << placement << ' ' << forward);
        const auto x = random_values<C>(n);
        std::vector<C> result[2];
        for (const auto workspace : {dft::workspace_allowed, dft::workspace_avoided}) {
          const bool avoided = workspace == dft::workspace_avoided;
          transform d(
              precision_of<TypeParam>, dft::complex_domain,
              {.lengths = {n}, .placement = placement, .forward_scale = 0.5, .backward_scale = 3});
          d->workspace = workspace;
          core::take_largest_request();
          ASSERT_EQ(d.commit(), 0);
          EXPECT_EQ(d->aux_object != nullptr, avoided);
          EXPECT_EQ((d->flags & dft::long_line) != 0, avoided);
          auto input = x, &y = result[avoided];
          y.resize(x.size());
          ASSERT_EQ(d.compute(forward, input.data(), y.data()), 0);
          if (placement == dft::in_place)
            y = input;
          else
            EXPECT_EQ(input, x);
          if (avoided) {
            EXPECT_LT(core::take_largest_request(), 400000);
          }
          for (int request = 1, status = 1; status; request++) {
            auto again = x, other = x;
            core::refuse_requests(request, 1);
            status = d.compute(forward, again.data(), other.data());
            core::refuse_requests(0, 0);
            EXPECT_TRUE(status || (placement == dft::in_place ? again : other) == y) << request;
          }
        }
        EXPECT_LT(difference(result[1], result[0]), tolerance<TypeParam>);
      }
}

// The sides are as close as the factors allow.
TYPED_TEST(dft_methods, sides_of_long_lines) {
  using R = TypeParam;
  const memory_balance balance;
  const auto init = dft_entry<types::init_via_2d>(sizeof(R) == 8 ? "xz_init_data_1d_via_2d"
                                                                 : "xc_init_data_1d_via_2d");
  const i64 table[][3] = {{65536, 256, 256},         {1 << 25, 4096, 8192},
                          {100000000, 10000, 10000}, {43046721, 6561, 6561},
                          {223092870, 9867, 22610},  {16777217, 673, 24929},
                          {2 * 65537, 2, 65537}};
  for (const auto& [n, n1, n2] : table) {
    transform d(precision_of<R>, dft::complex_domain, {.lengths = {n}});
    d->length = n;
    d->length_log2 = 63 - __builtin_clzll(std::uint64_t(n));
    ASSERT_EQ(init(d.get(), d.get()), 0) << n;
    const auto& data = *static_cast<const dft_1d_via_2d_data*>(d->aux_object);
    EXPECT_EQ(i64(data.N1), n1);
    EXPECT_EQ(i64(data.N2), n2);
    EXPECT_EQ(data.dft_n1 == data.dft_n2, n1 == n2);
    EXPECT_EQ(data.ld2 * sizeof(complex<R>) / 64 % 2, 1u);
    const auto* const chirp = static_cast<const complex<R>*>(data.chirp) + 32 / sizeof(R);
    EXPECT_EQ(chirp[0], complex<R>(1));
    EXPECT_EQ(chirp[-3], chirp[3]);
    for (const int time : {1, 2}) {
      d->aux_release(d.get());
      EXPECT_EQ(d->aux_object, nullptr) << time;
    }
  }
  transform prime(precision_of<R>, dft::complex_domain, {.lengths = {65537}});
  prime->length = 65537;
  prime->length_log2 = 16;
  EXPECT_EQ(init(prime.get(), prime.get()), dft::no_split);
  EXPECT_EQ(prime->aux_object, nullptr);
  transform parts(precision_of<R>, dft::complex_domain,
                  {.lengths = {65536}, .complex_storage = dft::split});
  parts->workspace = dft::workspace_avoided;
  ASSERT_EQ(parts.commit(), 0);
  EXPECT_EQ(parts->aux_object, nullptr);
}

// When the core makes the matrix before the commit.
TYPED_TEST(dft_methods, a_matrix_is_worth_twice_the_threads_of_a_line) {
  using R = TypeParam;
  constexpr bool wide = sizeof(R) == 8;
  std::int32_t threads[2];
  for (const bool matrix : {false, true}) {
    transform d(precision_of<R>, dft::complex_domain, {.lengths = {65536}});
    d->committed_rank = 1;
    d->length = 65536;
    d->length_log2 = 16;
    d->threads = 64;
    d->hook0_answer = 1;
    d->parallel_forward_z = d->parallel_forward_c = [](void*, void*, dft_descriptor*, void*) {
      return std::int32_t(0);
    };
    if (matrix) {
      const auto init = wide ? "xz_init_data_1d_via_2d" : "xc_init_data_1d_via_2d";
      ASSERT_EQ(dft_entry<types::init_via_2d>(init)(d.get(), d.get()), 0);
    }
    const auto commit =
        wide ? "commit_descriptor_core_d_c2c_1d" : "commit_descriptor_core_s_c2c_1d";
    ASSERT_EQ(dft_entry<types::change_descriptor>(commit)(d.get()), 0);
    threads[matrix] = d->threads;
  }
  EXPECT_GT(threads[0], 1);
  EXPECT_EQ(threads[1], 2 * threads[0]);
}

// Whatever request is refused, the line is done one way or the other.
TYPED_TEST(dft_methods, long_lines_without_their_record_go_the_general_way) {
  using C = complex<TypeParam>;
  const memory_balance balance;
  transform d(precision_of<TypeParam>, dft::complex_domain, {.lengths = {65536}});
  d->workspace = dft::workspace_avoided;
  bool other_way = false;
  for (int request = 1; request == 1 || !d->aux_object; request++) {
    core::refuse_requests(request, 1);
    ASSERT_EQ(d.commit(), 0) << request;
    core::refuse_requests(0, 0);
    if (d->aux_object) continue;
    other_way = true;
    std::vector<C> x(65536), y(x.size());
    x[1] = 1;
    ASSERT_EQ(d.compute(true, x.data(), y.data()), 0);
    EXPECT_NEAR(y[16384].im, -1, 1e-6);
  }
  EXPECT_TRUE(other_way);
}

// The two passes by name, over uneven shares of columns and of rows.
TYPED_TEST(dft_methods, passes_of_long_lines_in_shares) {
  using R = TypeParam;
  using C = complex<R>;
  const std::string letter = sizeof(R) == 8 ? "xz" : "xc";
  const auto columns = dft_entry<types::four_step_columns>(letter + "_4step_1_2");
  const auto rows = dft_entry<types::four_step_rows<R>>(letter + "_4step_3");
  const auto shares = [](i64 total, auto body) {
    for (i64 first = 0, count = 1; first < total; first += count, count += 37)
      body(first, std::min(count, total - first));
  };
  for (const i64 n : {131072, 177147}) {
    const auto x = random_values<C>(n);
    for (const bool forward : {true, false}) {
      transform d(precision_of<R>, dft::complex_domain,
                  {.lengths = {n}, .forward_scale = 0.5, .backward_scale = 1});
      d->workspace = dft::workspace_avoided;
      ASSERT_EQ(d.commit(), 0);
      std::vector<C> whole(x.size()), parts(x.size());
      ASSERT_EQ(d.compute(forward, const_cast<C*>(x.data()), whole.data()), 0);

      auto& data = *static_cast<dft_1d_via_2d_data*>(d->aux_object);
      const auto n1 = i64(data.N1), n2 = i64(data.N2);
      EXPECT_EQ(n1 * n2, n);
      const auto line = [&](const dft_descriptor* side) {
        return sizeof(R) == 8 ? forward ? side->node_forward_z : side->node_backward_z
               : forward      ? side->node_forward_c
                              : side->node_backward_c;
      };
      const int sign = forward ? 1 : -1;
      const R scale = forward ? R(0.5) : R(1);
      shares(n2, [&](i64 first, i64 count) {
        EXPECT_EQ(columns(d.get(), n1, n2, x.data() + first, parts.data() + first * n1,
                          line(data.dft_n1), count, nullptr, &data, first, sign),
                  0);
      });
      shares(n1, [&](i64 first, i64 count) {
        EXPECT_EQ(rows(parts.data() + first, n1, n2, i64(data.ld2), line(data.dft_n2), count,
                       data.dft_n2, nullptr, scale),
                  0);
      });
      EXPECT_EQ(parts, whole);

      // With a matrix for what is in between, whose rows are ld2 apart.
      data.mode = 0;
      const auto pitch = i64(data.ld2);
      std::vector<C> matrix(std::size_t(n1 * pitch));
      shares(n2, [&](i64 first, i64 count) {
        EXPECT_EQ(columns(d.get(), n1, n2, x.data() + first, matrix.data() + first,
                          line(data.dft_n1), count, nullptr, &data, first, sign),
                  0);
      });
      std::vector<C> other(x.size());
      for (i64 a = 0; a < n1; a++) {
        C* const row = &matrix[std::size_t(a * pitch)];
        EXPECT_EQ(rows(row, 1, n2, pitch, line(data.dft_n2), 1, data.dft_n2, nullptr, scale), 0);
        for (i64 b = 0; b < n2; b++) other[std::size_t(a + n1 * b)] = row[b];
      }
      EXPECT_LT(difference(other, whole), tolerance<R>);
      EXPECT_EQ(
          columns(
              d.get(), n1, n2, x.data(), matrix.data(),
              [](void*, void*, dft_descriptor*, void*) { return 42; }, 1, nullptr, &data, 0, sign),
          42);
    }
  }
}

// Commits for a number of threads, whatever the size.
std::int32_t commit_for(transform& d, int threads) {
  core::threads() = {threads, false};
  const auto status = d.commit();
  core::threads() = {};
  return status;
}

// One transform forward or backward: the output, or the data in place.
template <class R>
std::vector<R> result_of(transform& d, bool forward, const std::vector<R>& x) {
  auto input = x, output = x;
  EXPECT_EQ(d.compute(forward, input.data(), output.data()), 0);
  return d->placement == dft::in_place ? input : output;
}

// However many threads share a transform, its bits are the same, and a refused request ends it.
TYPED_TEST(dft_methods, threads_share_every_pass) {
  using R = TypeParam;
  const auto x = random_values<R>(90000);
  const transform_settings table[] = {
      {.lengths = {20, 30}, .in = {0, 1, 22}, .out = {0, 1, 11}},
      {.lengths = {21, 14}, .in = {0, 1, 22}, .out = {0, 1, 11}},
      {.lengths = {128, 64}, .in = {0, 1, 130}, .out = {0, 1, 65}},
      {.lengths = {128, 64}, .in = {0, 1, 128}, .out = {3, 1, 70}},
      {.lengths = {20, 30, 34}, .in = {0, 1, 22, 660}, .out = {0, 1, 11, 330}},
      {.lengths = {64, 64, 16}, .in = {0, 1, 64, 4096}, .out = {0, 1, 33, 2112}},
      {.lengths = {16, 46, 21}, .in = {0, 1, 16, 736}, .out = {0, 1, 9, 414}},
      {.lengths = {196, 84}, .in = {0, 1, 197}, .out = {0, 1, 99}},
      {.lengths = {20, 30}, .in = {0, 2, 44}, .out = {0, 1, 11}},
      {.lengths = {9, 5, 4, 6}, .in = {0, 1, 10, 50, 200}, .out = {0, 1, 5, 25, 100}},
      {.lengths = {9, 5, 4, 6}, .in = {0, 2, 20, 100, 401}, .out = {0, 1, 5, 25, 101}},
  };
  for (const auto& row : table)
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const bool forward : {true, false}) {
        auto s = row;
        s.placement = placement;
        if (!forward) std::swap(s.in, s.out);
        SCOPED_TRACE(s);
        const memory_balance balance;
        std::vector<R> whole;
        for (const int threads : {1, 2, 3, 8}) {
          transform d(precision_of<R>, dft::real_domain, s);
          if (commit_for(d, threads) == dft::invalid_argument) continue;  // doesn't fit in place
          auto y = result_of(d, forward, x);
          if (!forward) {  // in place, more than the reals may change
            const places reals(s.lengths, s.out, 0);
            std::vector<R> found;
            for (i64 i = 0; i < reals.points(); i++) found.push_back(y[std::size_t(reals(0, i))]);
            y = found;
          }
          if (threads == 1) whole = y;
          EXPECT_EQ(y, whole) << threads;
          for (int request = 1, status = 1; threads == 3 && status; request++) {
            auto input = x, output = x;
            core::refuse_requests(request, 1);
            status = d.compute(forward, input.data(), output.data());
            core::refuse_requests(0, 0);
            EXPECT_LE(status, 1);
          }
        }
      }
}

// Also out of place both sides may be one array.
TYPED_TEST(dft_methods, threads_take_one_array_for_both_sides) {
  using R = TypeParam;
  const auto x = random_values<R>(22 * 30);
  std::vector<R> whole;
  for (const int threads : {1, 3}) {
    transform d(precision_of<R>, dft::real_domain,
                {.lengths = {20, 30}, .in = {0, 1, 11}, .out = {0, 1, 22}});
    ASSERT_EQ(commit_for(d, threads), 0);
    auto y = x;
    ASSERT_EQ(d.compute(false, y.data(), y.data()), 0);
    for (std::size_t i = 0; i < y.size(); i++)
      if (i % 22 >= 20) y[i] = 0;  // beyond the reals
    if (threads == 1) whole = y;
    EXPECT_EQ(y, whole);
  }
}

TYPED_TEST(dft_methods, threads_share_batches_of_parts) {
  using R = TypeParam;
  const auto re = random_values<R>(7 * 12 * 10, 1), im = random_values<R>(7 * 12 * 10, 2);
  for (const integers& n : {integers{120}, {12, 10}}) {
    std::vector<R> whole;
    for (const int threads : {1, 2, 3, 8}) {
      transform d(precision_of<R>, dft::complex_domain,
                  {.lengths = n,
                   .count = 7,
                   .in_distance = 120,
                   .out_distance = 120,
                   .complex_storage = dft::split});
      ASSERT_EQ(commit_for(d, threads), 0);
      auto x = re, y = im, u = re, v = im;
      ASSERT_EQ(d.compute(true, x.data(), y.data(), u.data(), v.data()), 0);
      u.insert(u.end(), v.begin(), v.end());
      if (threads == 1) whole = u;
      EXPECT_EQ(u, whole) << threads;
    }
  }
}

// Long lines take another way with threads. Its bits don't depend on their number. Without memory
// nothing is written.
TYPED_TEST(dft_methods, threads_share_single_lines) {
  using R = TypeParam;
  const memory_balance balance;
  const auto x = random_values<R>(2 * 70000 + 2);
  struct line {
    std::int32_t domain;
    i64 length;
    std::int32_t spectrum = dft::half_spectrum, format = dft::ccs;
    integers in = {}, out = {};
  };
  const line table[] = {
      {dft::complex_domain, 65536},
      {dft::complex_domain, 70000},
      {dft::complex_domain, 65537},  // a prime stays with one thread
      {dft::real_domain, 16384},
      {dft::real_domain, 139998},
      {dft::real_domain, 131072, dft::packed, dft::ccs_alias},
      {dft::real_domain, 20000, dft::packed, dft::perm},
      {dft::real_domain, 20000, dft::packed, dft::pack},
      {dft::real_domain, 20000, dft::half_spectrum, dft::perm},
      {dft::real_domain, 20000, dft::half_spectrum, dft::ccs, {2, 1}, {1, 1}},
  };
  for (const line& l : table)
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const bool forward : {true, false}) {
        SCOPED_TRACE(testing::Message() << l.length << ' ' << l.spectrum << ' ' << l.format << ' '
                                        << placement << ' ' << forward);
        std::vector<R> alone, shared;
        for (const int threads : {1, 2, 3, 8}) {
          transform d(precision_of<R>, l.domain,
                      {.lengths = {l.length},
                       .in = l.in,
                       .out = l.out,
                       .placement = placement,
                       .spectrum = l.spectrum,
                       .format = l.format,
                       .forward_scale = 0.5,
                       .backward_scale = 0.25});
          ASSERT_EQ(commit_for(d, threads), 0);
          auto input = x, output = x;
          core::refuse_requests(1, 1);
          EXPECT_EQ(d.compute(forward, input.data(), output.data()), dft::no_memory);
          core::refuse_requests(0, 0);
          EXPECT_TRUE(input == x && output == x) << threads;
          auto y = result_of(d, forward, x);
          if (!forward && l.domain == dft::real_domain) y.resize(std::size_t(l.length));
          if (threads == 1) alone = y;
          if (threads == 2) shared = y;
          EXPECT_TRUE(threads <= 2 || y == shared) << threads;
        }
        EXPECT_LT(difference(shared, alone), tolerance<R>);
      }
}

// When the engine has no memory for a line, the ways for lengths beyond its limit take it.
TYPED_TEST(dft_methods, lines_beyond_the_engine) {
  using R = TypeParam;
  const memory_balance balance;
  const auto x = random_values<R>(2 * 1009 + 40);
  for (const auto domain : {dft::complex_domain, dft::real_domain})
    for (const i64 n : {3, 1000, 1009})
      for (const auto format : {dft::ccs, dft::pack, dft::perm})
        for (const auto placement : {dft::in_place, dft::out_of_place})
          for (const bool forward : {true, false}) {
            SCOPED_TRACE(testing::Message() << domain << ' ' << n << ' ' << format << ' '
                                            << placement << ' ' << forward);
            transform d(precision_of<R>, domain,
                        {.lengths = {n},
                         .in = {3, 1},
                         .out = {5, 1},
                         .placement = placement,
                         .spectrum = dft::packed,
                         .format = format,
                         .forward_scale = 0.5,
                         .backward_scale = 0.25});
            ASSERT_EQ(d.commit(), 0);
            EXPECT_EQ(d->method, nullptr);
            auto usual = result_of(d, forward, x);
            core::refuse_requests(1, 1);
            ASSERT_EQ(d.commit(), 0);
            core::refuse_requests(0, 0);
            EXPECT_NE(d->method, nullptr);
            auto other = result_of(d, forward, x);
            if (!forward && domain == dft::real_domain)
              for (auto* y : {&usual, &other}) {  // what lies behind n reals is free in place
                const i64 first = placement == dft::in_place ? 3 : 5;
                y->erase(y->begin() + first + n, y->begin() + first + n + 2);
              }
            EXPECT_LT(difference(other, usual), tolerance<R>);
          }
}

// What no cache holds is fetched ahead: long rows, planes and boxes.
TYPED_TEST(dft_methods, data_from_memory_come_back) {
  using R = TypeParam;
  const memory_balance balance;
  const std::pair<integers, i64> table[] = {{{1200}, 500}, {{1000, 600}, 1}, {{120, 90, 72}, 1}};
  for (const auto domain : {dft::complex_domain, dft::real_domain})
    for (const auto placement : {dft::in_place, dft::out_of_place})
      for (const auto& [lengths, count] : table) {
        const bool real = domain == dft::real_domain;
        // A row of reals has room for its half spectrum.
        const i64 n = lengths[0], row = real ? n / 2 + 1 : n, unit = real ? 2 : 1;
        i64 points = row;
        transform_settings s = {.lengths = lengths,
                                .in = {0, 1},
                                .out = {0, 1},
                                .count = count,
                                .placement = placement};
        for (std::size_t k = 1; k < lengths.size(); points *= lengths[k++]) {
          s.in.push_back(unit * points);
          s.out.push_back(points);
        }
        s.in_distance = unit * points;
        s.out_distance = points;
        s.backward_scale = double(row) / double(n * points);
        SCOPED_TRACE(s);

        transform there(precision_of<R>, domain, s);
        std::swap(s.in, s.out);
        std::swap(s.in_distance, s.out_distance);
        transform back(precision_of<R>, domain, s);
        ASSERT_EQ(there.commit() + back.commit(), 0);
        auto x = random_values<R>(2 * points * count);
        auto y = result_of(back, false, result_of(there, true, x));
        for (i64 i = 0; real && i < i64(x.size()); i++)
          if (i % (2 * row) >= n) x[std::size_t(i)] = y[std::size_t(i)] = 0;  // beyond the reals
        EXPECT_LT(difference(y, x), tolerance<R>);
      }
}

// Backward, the half spectra of large ones are kept in the rows of reals.
TYPED_TEST(dft_methods, large_real_arrays_come_back) {
  using R = TypeParam;
  const memory_balance balance;
  const i64 n = 1024, m = 110, layers = 10, points = n * m * layers;
  auto x = random_values<R>(points);
  std::vector<complex<R>> spectrum(std::size_t((n / 2 + 1) * m * layers));
  std::vector<R> y(x.size());
  transform_settings s = {.lengths = {n, m, layers},
                          .in = {0, 1, n, n * m},
                          .out = {0, 1, n / 2 + 1, (n / 2 + 1) * m},
                          .backward_scale = 1 / double(points)};
  transform there(precision_of<R>, dft::real_domain, s);
  std::swap(s.in, s.out);
  transform back(precision_of<R>, dft::real_domain, s);
  ASSERT_EQ(there.commit() + back.commit(), 0);
  ASSERT_EQ(there.compute(true, x.data(), spectrum.data()), 0);
  ASSERT_EQ(back.compute(false, spectrum.data(), y.data()), 0);
  EXPECT_LT(difference(y, x), tolerance<R>);
}

// Real transforms of three dimensions with the default storage.
TYPED_TEST(dft_methods, real_solids_with_packed_storage) {
  using R = TypeParam;
  const memory_balance balance;
  struct row {
    transform_settings s;
    int threads;
    std::int32_t status;
  };
  const integers reals = {0, 1, 10, 90}, half = {0, 1, 6, 54}, small = {10, 9, 9};
  const row table[] = {
      {{.lengths = small, .in = reals, .out = half}, 2, 0},
      {{.lengths = small, .in = half, .out = reals}, 2, 0},
      {{.lengths = small, .in = {0, 1, 12, 108}, .out = half, .placement = dft::in_place}, 2, 0},
      // In place, both sides begin at the input's offset.
      {{.lengths = small, .in = {4, 1, 12, 108}, .out = half, .placement = dft::in_place}, 2, 0},
      {{.lengths = small, .in = {4, 1, 6, 54}, .out = {3, 1, 12, 108}, .placement = dft::in_place},
       2,
       0},
      {{.lengths = {18, 9, 9}, .in = {0, 1, 18, 162}, .out = {0, 1, 10, 90}}, 1, 0},
      {{.lengths = small, .in = half, .out = {0, 1, 12, 108}}, 2, 0},
      {{.lengths = small, .in = reals, .out = {48, 1, -6, 54}}, 2, 0},  // rows go backwards
      // Small ones on one thread, odd or short lengths, scales, batches, strides that don't fit.
      {{.lengths = small, .in = reals, .out = half}, 1, 6},
      {{.lengths = {9, 9, 9}, .in = {0, 1, 9, 81}, .out = {0, 1, 5, 45}}, 2, 6},
      {{.lengths = {10, 8, 9}, .in = {0, 1, 10, 80}, .out = {0, 1, 6, 48}}, 2, 6},
      {{.lengths = small, .in = reals, .out = half, .forward_scale = 0.5}, 2, 6},
      {{.lengths = small, .in = reals, .out = half, .count = 2}, 2, 6},
      {{.lengths = small, .in = {0, 1, 90, 90}, .out = half}, 2, 6},
      {{.lengths = small, .in = half, .out = {0, 1, 11, 99}}, 2, 6},
      {{.lengths = small, .in = {0, 1, 11, 99}, .out = half, .placement = dft::in_place}, 2, 6},
  };
  const auto x = random_values<R>(2000);
  for (const auto& [settings, threads, status] : table) {
    auto s = settings;
    SCOPED_TRACE(s);
    s.spectrum = dft::packed;
    transform d(precision_of<R>, dft::real_domain, s);
    ASSERT_EQ(commit_for(d, threads), status);
    if (status) continue;
    EXPECT_EQ(d->nioargs, s.placement == dft::in_place ? 1 : 2);
    s.spectrum = dft::half_spectrum;
    const bool forward = s.in[2] > s.out[2];
    if (s.placement == dft::in_place) s.out[0] = forward ? s.in[0] / 2 : s.in[0] * 2;
    transform usual(precision_of<R>, dft::real_domain, s);
    ASSERT_EQ(commit_for(usual, threads), 0);
    EXPECT_EQ(result_of(d, forward, x), result_of(usual, forward, x));
    ASSERT_EQ(commit_for(d, threads), 0);  // once more: the first one is released
  }
}

// A recommit keeps the committed dimensions and batch, whatever is set since.
TYPED_TEST(dft_methods, real_solids_recommitted) {
  using R = TypeParam;
  const memory_balance balance;
  const auto x = random_values<R>(2000);
  transform_settings s = {
      .lengths = {18, 9, 9}, .in = {0, 1, 18, 162}, .out = {0, 1, 10, 90}, .spectrum = dft::packed};
  transform d(precision_of<R>, dft::real_domain, s);
  ASSERT_EQ(d.commit(), 0);
  const auto usual = result_of(d, true, x);
  s.out = {0, 1, 11, 99};
  s.count = 2;
  s.out_distance = 100;
  d.change(s);
  ASSERT_EQ(d->method_table->recommit(d.get()), 0);
  EXPECT_EQ(result_of(d, true, x), usual);
}

// Whatever request a commit is refused: it fails, or another way does the transform.
TYPED_TEST(dft_methods, refused_requests_leave_nothing_half_made) {
  using R = TypeParam;
  struct row {
    std::int32_t domain;
    transform_settings s;
    int skipped = 0;  // the first ways
  };
  constexpr auto numbers = dft::complex_domain, reals = dft::real_domain;
  const row table[] = {
      {numbers, {.lengths = {66000}, .placement = dft::in_place}},
      {numbers, {.lengths = {1009}}},
      {numbers, {.lengths = {1009}}, 1},
      {numbers, {.lengths = {60, 1, 70}}},
      {reals, {.lengths = {16384}}},
      {reals, {.lengths = {1009}, .spectrum = dft::packed, .format = dft::pack}},
      {reals, {.lengths = {1009}}, 2},
      {reals, {.lengths = {60, 70}, .in = {0, 1, 60}, .out = {0, 1, 31}}},
      {reals, {.lengths = {10, 9, 9}, .in = {0, 1, 10, 90}, .out = {0, 1, 6, 54}}},
  };
  const auto x = random_values<R>(2 * 66000);
  for (const auto& [domain, s, skipped] : table)
    for (const auto workspace : {dft::workspace_allowed, dft::workspace_avoided})
      for (const int threads : {1, 4}) {
        SCOPED_TRACE(testing::Message() << s << " workspace " << workspace << ' ' << threads);
        const memory_balance balance;
        transform d(precision_of<R>, domain, s);
        d->workspace = workspace;
        d->method_list += skipped;
        ASSERT_EQ(commit_for(d, threads), 0);
        const auto usual = result_of(d, true, x);
        for (int request = 1; request < 25; request++) {
          core::refuse_requests(request, 1);
          const auto status = commit_for(d, threads);
          core::refuse_requests(0, 0);
          EXPECT_EQ(d->commit_status, status ? dft::uncommitted : dft::committed);
          if (status)
            EXPECT_EQ(status, dft::no_memory);
          else
            EXPECT_LT(difference(result_of(d, true, x), usual), tolerance<R>) << request;
        }
      }
}

}  // namespace
}  // namespace qvx::test
