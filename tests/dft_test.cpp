// Descriptors: creation, settings through the table, and what a commit makes of them.
#include "dft_support.h"
#include "qvx/dfti.h"

namespace qvx::test {
namespace {

using dft::complex_domain;
using dft::double_precision;
using dft::real_domain;
using dft::single_precision;

TEST(descriptors, constructors_check_the_handle_first) {
  const memory_balance balance;
  for (const std::string kind : {"dc", "dr", "sc", "sr"}) {
    SCOPED_TRACE(kind);
    const auto one = core::dft_entry<signature::dft::create_1d>("dfti_create_" + kind + "1d");
    const auto many = core::dft_entry<signature::dft::create_md>("dfti_create_" + kind + "md");
    dft_descriptor* d = nullptr;
    const i64 lengths[] = {4, -1};
    EXPECT_EQ(one(nullptr, 0), 3);
    EXPECT_EQ(one(&d, 0), 2);
    EXPECT_EQ(one(&d, -4), 2);
    EXPECT_EQ(many(nullptr, 0, lengths), 3);
    EXPECT_EQ(many(&d, 0, lengths), 2);
    EXPECT_EQ(many(&d, 2, lengths), 2);
    for (int request = 1; request <= 5; request++) {
      core::refuse_requests(request, 1);
      EXPECT_EQ(many(&d, 1, lengths), 1) << "request " << request;
    }
    core::refuse_requests(0, 0);
    EXPECT_EQ(d, nullptr);
  }
}

TEST(descriptors, defaults_and_settings) {
  const memory_balance balance;
  transform d(double_precision, complex_domain, {.lengths = {4, 5, 6}, .placement = dft::in_place});
  const auto& table = *d->method_table;
  i64 got[4];
  const auto expect = [&](std::initializer_list<i64> wanted) {
    EXPECT_TRUE(std::equal(wanted.begin(), wanted.end(), got));
  };
  table.get_lengths(d.get(), got), expect({4, 5, 6});
  table.get_input_strides(d.get(), got), expect({0, 1, 4, 20});
  table.get_output_strides(d.get(), got), expect({0, 1, 4, 20});
  table.get_number_of_transforms(d.get(), got), expect({1});
  table.set_number_of_transforms(d.get(), 3);
  EXPECT_EQ(d->number_of_transforms, 3);
  EXPECT_EQ(d->commit_status, dft::uncommitted);
  EXPECT_EQ(d->magic, 0x544644u);

  const i64 strides[] = {7, 1, 8, 80};
  ASSERT_EQ(d.commit(), 0);
  table.set_output_strides(d.get(), strides);
  EXPECT_EQ(d->commit_status, dft::uncommitted);
  table.get_output_strides(d.get(), got), expect({7, 1, 8, 80});

  // Only a change of a scale undoes the commit.
  ASSERT_EQ(d.commit(), 0);
  EXPECT_EQ(table.set_scale(d.get(), 1, dft::forward_scale), 0);
  EXPECT_EQ(d->commit_status, dft::committed);
  EXPECT_EQ(table.set_scale(d.get(), 2, dft::backward_scale), 0);
  EXPECT_EQ(d->commit_status, dft::uncommitted);
  double scale = 0;
  EXPECT_EQ(table.get_scale(d.get(), &scale, dft::backward_scale), 0);
  EXPECT_EQ(scale, 2);
  EXPECT_EQ(table.set_scale(d.get(), 2, 6), 3);
  EXPECT_EQ(table.get_scale(d.get(), &scale, 3), 3);

  char name[20] = {};
  table.set_name(d.get(), "abcdefgh", 3, ' ');
  table.get_name(d.get(), name, 20);
  EXPECT_EQ(std::string(name), "abc       ");

  EXPECT_EQ(table.set_thread_limit(d.get(), -1), 3);
  EXPECT_EQ(table.set_thread_limit(d.get(), 3), 0);
  table.get_thread_limit(d.get(), got), expect({3});
}

TEST(descriptors, a_copy_has_the_settings_but_no_commit) {
  const memory_balance balance;
  transform d(single_precision, complex_domain,
              {.lengths = {8}, .in = {2, 3}, .placement = dft::in_place, .forward_scale = 0.5});
  ASSERT_EQ(d.commit(), 0);
  d->option_flags = 5;
  dft_descriptor* copy = nullptr;
  for (int request = 1; request <= 5; request++) {
    core::refuse_requests(request, 1);
    EXPECT_EQ(d->method_table->copy(d.get(), &copy), 1);
  }
  core::refuse_requests(0, 0);
  ASSERT_EQ(d->method_table->copy(d.get(), &copy), 0);
  EXPECT_EQ(copy->commit_status, dft::uncommitted);
  EXPECT_EQ(copy->compute_forward, nullptr);
  EXPECT_EQ(copy->option_flags, 5);
  ASSERT_EQ(copy->method_table->commit(copy), 0);

  auto one = random_values<cfloat>(24), other = one;
  d.compute(true, one.data());
  copy->compute_forward(copy, other.data(), nullptr, nullptr, nullptr);
  EXPECT_EQ(one, other);
  copy->free(copy);
}

TEST(descriptors, commit_puts_complex_dimensions_in_order) {
  const auto dims = [](const dft_descriptor* d) {
    integers list;
    for (int i = 0; i < d->committed_dims.count; i++) {
      const dft_dim& dim = d->committed_dims.records[i];
      list.insert(list.end(), {dim.length, dim.input_stride, dim.output_stride});
    }
    return list;
  };
  const transform_settings s = {
      .lengths = {3, 1, 8, 4}, .in = {0, 32, 9, 1, 8}, .out = {0, 1, 2, 3, 24}};
  transform d(double_precision, complex_domain, s);
  ASSERT_EQ(d.commit(), 0);
  EXPECT_EQ(dims(d.get()), (integers{8, 1, 3, 4, 8, 24, 3, 32, 1}));
  d->placement = dft::in_place;
  ASSERT_EQ(d.commit(), 0);
  EXPECT_EQ(dims(d.get()), (integers{8, 1, 1, 4, 8, 8, 3, 32, 32}));
  EXPECT_EQ(d->dims.records[0].length, 3);

  transform ones(double_precision, complex_domain, {.lengths = {1, 1}});
  ASSERT_EQ(ones.commit(), 0);
  EXPECT_EQ(dims(ones.get()), (integers{1, 1, 1}));
}

TEST(descriptors, commit_starts_anew_every_time) {
  const memory_balance balance;
  transform d(double_precision, complex_domain, {.lengths = {6, 10, 7}});
  for (const auto storage : {dft::interleaved, dft::split, dft::interleaved})
    for (const auto placement : {dft::in_place, dft::out_of_place}) {
      d->complex_storage = storage;
      d->placement = placement;
      ASSERT_EQ(d.commit(), 0);
      ASSERT_EQ(d.commit(), 0);
    }
}

TEST(descriptors, a_batch_of_no_transforms_touches_no_data) {
  const auto x = random_values<double>(2 * 360);
  const transform_settings table[] = {
      {.lengths = {1}},
      {.lengths = {8}},
      {.lengths = {60}},
      {.lengths = {360}},
      {.lengths = {100}, .in = {0, 3}, .out = {0, 3}},
      {.lengths = {360}, .spectrum = dft::packed},
      {.lengths = {6, 5}, .in = {0, 1, 8}, .out = {0, 1, 4}},
      {.lengths = {6, 5}, .in = {0, 1, 8}, .out = {0, 1, 8}, .spectrum = dft::packed},
      {.lengths = {6, 5, 4}, .in = {0, 1, 8, 40}, .out = {0, 1, 4, 20}},
  };
  for (transform_settings s : table)
    for (const auto domain : {complex_domain, real_domain})
      for (const auto placement : {dft::in_place, dft::out_of_place})
        for (const int threads : {1, 4}) {
          s.count = 0;
          s.placement = placement;
          SCOPED_TRACE(testing::Message() << domain << ' ' << s << " threads " << threads);
          core::threads() = {threads, false};
          transform d(double_precision, domain, s);
          ASSERT_EQ(d.commit(), 0);
          auto y = x;
          EXPECT_EQ(d.compute(true, y.data(), y.data()), 0);
          EXPECT_EQ(d.compute(false, y.data(), y.data()), 0);
          EXPECT_EQ(y, x);
        }
  core::threads() = {};
}

TEST(descriptors, a_refused_request_fails_the_commit_and_leaks_nothing) {
  const memory_balance balance;
  for (const auto domain : {complex_domain, real_domain}) {
    transform d(single_precision, domain, {.lengths = {34, 10, 97}});
    int request = 1;
    for (;; request++) {
      core::refuse_requests(request, 1);
      const auto status = d.commit();
      core::refuse_requests(0, 0);
      if (status == 0) break;
      EXPECT_EQ(status, 1) << "request " << request;
      EXPECT_EQ(d->commit_status, dft::uncommitted);
      EXPECT_EQ(d->next_node, nullptr);
    }
    EXPECT_GT(request, 3);
  }
}

TEST(descriptors, lines_of_several_dimensions_may_be_too_long) {
  const memory_balance balance;
  for (const auto domain : {complex_domain, real_domain}) {
    transform d(double_precision, domain, {.lengths = {i64(1) << 28, 2}});
    EXPECT_EQ(d.commit(), dft::too_long);
    EXPECT_EQ(d->commit_status, dft::uncommitted);
    transform line(double_precision, domain, {.lengths = {i64(1) << 28}});
    EXPECT_EQ(line.commit(), 0);  // as a matrix
  }
}

TEST(descriptors, small_transforms_get_fewer_threads) {
  const struct {
    transform_settings s;
    std::int32_t threads;
  } table[] = {
      {{.lengths = {24, 25}}, 1},
      {{.lengths = {100, 100}}, 8},
      {{.lengths = {100, 100}, .placement = dft::in_place}, 4},
      {{.lengths = {100}, .count = 10, .in_distance = 100, .out_distance = 100}, 16},
      {{.lengths = {100}, .count = 10, .in_distance = 100, .placement = dft::in_place}, 1},
  };
  core::threads() = {16, true};
  for (const auto& [s, threads] : table) {
    transform d(double_precision, complex_domain, s);
    ASSERT_EQ(d.commit(), 0);
    EXPECT_EQ(d->threads, threads) << s;
  }
  core::threads() = {};
}

TEST(descriptors, unknown_packed_formats_are_refused) {
  transform d(double_precision, real_domain,
              {.lengths = {8}, .spectrum = dft::packed, .format = 1});
  EXPECT_EQ(d.commit(), dft::unsupported);
}

TEST(descriptors, version_text_has_no_end) {
  const auto get = core::dft_entry<signature::dft::get_version_string>("dfti_get_version_string");
  std::vector<char> text(300, '*');
  EXPECT_EQ(get(text.data(), -1) + get(text.data(), 0), 0);
  EXPECT_EQ(text[0], '*');
  EXPECT_EQ(get(text.data(), 3), 0);
  EXPECT_NE(text[2], '*');
  EXPECT_EQ(text[3], '*');
}

TEST(descriptors, dimension_records) {
  const memory_balance balance;
  const auto create = core::dft_entry<signature::dft::create_records>("create_descriptor_md");
  const auto arrays = core::dft_entry<signature::dft::determine_nioargs>("determine_nioargs");
  const i64 lengths[] = {4, 6, 10, 2};
  dft_dim_record* r = nullptr;
  EXPECT_EQ(create(&r, double_precision, real_domain, 4, lengths), 6);
  ASSERT_EQ(create(&r, double_precision, complex_domain, 3, lengths), 0);
  EXPECT_EQ(r[2].input_stride, 24);
  EXPECT_EQ(r[0].total_points, 240);
  EXPECT_EQ(r[1].total_points, 24);
  EXPECT_EQ(r[0].total_conjugate_even_points, 180);
  EXPECT_EQ(r[2].previous_record, &r[1]);
  EXPECT_EQ(r[2].next_record, nullptr);
  EXPECT_EQ(arrays(r), 1);
  r->placement = dft::out_of_place;
  r->complex_storage = dft::split;
  EXPECT_EQ(arrays(r), 4);
  qvx_serv_free(r);
}

// What trigonometric transforms and convolutions ask of the core.
TEST(core_interface, runs_transforms) {
  const memory_balance balance;
  dft_descriptor* d = nullptr;
  const double precision = dft::double_precision;
  const i64 domain = real_domain, rank = 1, n = 4, format = dft::packed_format,
            permuted = dft::perm, unknown = 99;
  ASSERT_EQ(qvx_dft_dfti_create_descriptor_d_1d(&d, &precision, &domain, &rank, &n), 0);
  EXPECT_EQ(qvx_dft_dfti_set_value_intval(&d, &format, &permuted), 0);
  EXPECT_NE(qvx_dft_dfti_set_value_intval(&d, &unknown, &permuted), 0);
  std::vector<double> x = {1, 2, 3, 5};
  EXPECT_NE(qvx_dft_dfti_compute_forward_d(&d, x.data()), 0);
  ASSERT_EQ(qvx_dft_dfti_commit_descriptor_external(&d), 0);
  EXPECT_EQ(qvx_dft_dfti_compute_forward_d(&d, x.data()), 0);
  EXPECT_EQ(x, (std::vector<double>{11, -3, -2, 3}));
  EXPECT_EQ(qvx_dft_dfti_compute_backward_d(&d, x.data()), 0);
  EXPECT_EQ(x, (std::vector<double>{4, 8, 12, 20}));
  qvx_dft_dfti_free_descriptor_external(&d);

  // Rows of 3 reals, of which 2 complex values are stored within rows of 3.
  const i64 lengths[] = {2, 3};
  ASSERT_EQ(qvx_dft_dfticreatedescriptor_s_md(&d, real_domain, 2, lengths), 0);
  EXPECT_EQ(qvx_dft_dftisetvalue(d, dft::placement, dft::out_of_place), 0);
  EXPECT_EQ(qvx_dft_dftisetvalue(d, dft::packed_format, dft::ccs_alias), 0);
  EXPECT_EQ(qvx_dft_dftisetvalue(d, dft::conjugate_even_storage, dft::half_spectrum), 0);
  EXPECT_EQ(qvx_dft_dftisetvalue(d, dft::backward_scale, 0.5), 0);
  ASSERT_EQ(qvx_dft_dfticommitdescriptor(d), 0);
  std::vector<float> reals = {1, 1, 1, 2, 2, 2};
  std::vector<cfloat> spectrum(6);
  EXPECT_TRUE(
      qvx_dft_dftierrorclass(qvx_dft_dfticomputeforward(d, reals.data(), spectrum.data()), 0));
  EXPECT_EQ(spectrum, (std::vector<cfloat>{9, 0, 0, -3, 0, 0}));
  EXPECT_EQ(qvx_dft_dfticomputebackward(d, spectrum.data(), reals.data()), 0);
  EXPECT_EQ(reals, (std::vector<float>{3, 3, 3, 6, 6, 6}));
  qvx_dft_dftifreedescriptor(&d);

  // Without a descriptor.
  ASSERT_EQ(d, nullptr);
  for (const i64 status :
       {i64(qvx_dft_dfti_set_value_intval(&d, &format, &permuted)),
        i64(qvx_dft_dfti_commit_descriptor_external(&d)),
        i64(qvx_dft_dfti_compute_forward_d(&d, x.data())),
        i64(qvx_dft_dfti_free_descriptor_external(&d)),
        qvx_dft_dftisetvalue(d, dft::placement, dft::in_place),
        qvx_dft_dftisetvalue(d, dft::forward_scale, 0.5), qvx_dft_dfticommitdescriptor(d),
        qvx_dft_dfticomputebackward(d, x.data()), qvx_dft_dftifreedescriptor(&d)})
    EXPECT_FALSE(qvx_dft_dftierrorclass(status, dft::success));
}

}  // namespace
}  // namespace qvx::test
