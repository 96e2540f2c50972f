#include <array>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <regex>
#include <tuple>

#include "support.h"

#ifndef _WIN32
#include <unistd.h>
#endif

namespace {

using namespace qvx;
using namespace qvx::test;

TEST(Library, TellsItsProcessorTarget) {
  EXPECT_EQ(entry<std::int32_t()>("dll_cpu_version")(), 3);
}

// Names that other processor targets fill: here each can be called with anything.
TEST(Library, EmptyNamesDoNothing) {
  const std::regex empty(
      "qvx_blas.*(_zlw|_bdz|_vfq|gemm_initialize_.*|gemm_map_thread.*|_[sd]gemm_(get|free)bufs)|"
      "qvx_blas.*_internal(_team)?");
  std::ifstream names(QVX_EXPORT_LIST);
  int called = 0;
  double untouched[4] = {1, 2, 3, 4};
  for (std::string name; std::getline(names, name);) {
    if (!std::regex_match(name, empty)) continue;
    entry<void(void*, void*, void*, void*)>(name)(untouched, untouched, untouched, nullptr);
    called++;
  }
  EXPECT_EQ(called, 63);
  EXPECT_EQ(untouched[0] + untouched[1] + untouched[2] + untouched[3], 10);
}

// A size of 0 ends a dense routine before anything behind the sizes is read.
TEST(Library, EmptyProblemsMayLackAllButTheirSizes) {
  const struct {
    std::size_t first, last;  // places of the sizes
    std::string names;
  } groups[] = {
      {0, 0, "[sdcz](lartv|rot[23])"},
      {0, 1, "x?[sdcz]ger[uc]?|[sdcz]gem2v[uc]|[sdcz]lasr_.*|[sd]ptts2|[sdcz]+gemm_mscale"},
      {0, 1, "[sdcz]+gemm[12]?_copyc_(b_)?(bwd|fwd)"},
      {1, 1, "x?[sdcz](sy|he|sp|hp|sb|hb)(mv|r2?(_in_thread)?)|([sd]sy|[sdcz]po)trf_.*"},
      {1, 1, "blas_[sdcz](sy|he)mv2?_x"},
      {1, 2, "[sdcz]+gemm1?_copyb"},
      {1, 2, "x?[sdcz]+g[eb]mv|[sdcz](sy|he)(mv|r2)_nb|[sdcz](gtts2|lacpy.)|[cz]ptts2|x.lange"},
      {2, 2, "x?[sdcz](sy|he)r2?k(_pst|_4k)?|x[sdcz]lan(sy|he)"},
      {2, 3, "x?[sdcz]+gemm(3m|ger|_pst|_par)?|x[sdcz](sy|he)mm|[sdcz](sy|he)r2k_nb"},
      {3, 3, "x?[sdcz]t[rpb][ms]v|x[sdcz]gemmt"},
      {4, 5, "x[sdcz]p?tr[ms]m"}};
  std::ifstream list(QVX_EXPORT_LIST);
  const std::vector<std::string> names(std::istream_iterator<std::string>(list), {});
  const i64 none = 0, one = 1;
  int called = 0;
  for (const auto& group : groups) {
    const std::regex pattern("qvx_(x?blas|lapack_ps)_tq9_(" + group.names + ")");
    for (const std::string& name : names) {
      if (!std::regex_match(name, pattern)) continue;
      for (std::size_t empty = group.first; empty <= group.last; empty++) {
        std::array<const i64*, 16> arguments{};
        std::fill_n(&arguments[group.first], empty - group.first, &one);
        arguments[empty] = &none;
        std::apply([&](auto... a) { entry<void(decltype(a)...)>(name)(a...); }, arguments);
      }
      called++;
    }
  }
  EXPECT_EQ(called, 251);
}

#ifndef _WIN32
TEST(Core, ChildProcessesHaveThreadsOfTheirOwn) {
  const auto count_turns = [] {
    std::atomic<int> turns = 0;
    core::parallel_for(3, [&](int) { turns++; });
    return int(turns);
  };
  EXPECT_EQ(count_turns(), 3);
  EXPECT_EXIT((alarm(10), std::_Exit(count_turns())), testing::ExitedWithCode(3), "");
}
#endif

}  // namespace
