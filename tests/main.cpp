#include <gtest/gtest.h>

#include "core/core.h"

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  qvx::core::check_memory();
  return RUN_ALL_TESTS();
}
