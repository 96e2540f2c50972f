#include <fstream>
#include <regex>

#include "support.h"

namespace {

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

}  // namespace
