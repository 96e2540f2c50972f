// What the solvers' messages say.
#pragma once

#include <filesystem>
#include <fstream>

#include "support.h"

namespace qvx::test {

// A folder of its own as the current one, for log files.
class temporary_folder {
 public:
  temporary_folder() {
    const auto name = "qvx_test_" + std::to_string(std::random_device()());
    std::filesystem::create_directory(folder_ = std::filesystem::temp_directory_path() / name);
    std::filesystem::current_path(folder_);
  }
  ~temporary_folder() {
    std::filesystem::current_path(before_);
    std::filesystem::remove_all(folder_);
  }

  // The file's text; it is gone afterwards.
  std::string take(const std::string& file) const {
    std::ifstream stream(file);
    const std::string text(std::istreambuf_iterator<char>(stream), {});
    stream.close();
    std::filesystem::remove(file);
    return text;
  }

 private:
  std::filesystem::path before_ = std::filesystem::current_path(), folder_;
};

}  // namespace qvx::test
