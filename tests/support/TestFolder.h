// A folder of the test's own, which goes away with all that is in it.
#pragma once
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

class TestFolder {
 public:
  TestFolder() : path_((std::filesystem::temp_directory_path() / "qztest-XXXXXX").string()) {
    // Replaces the six X in place, so path_ then holds the real, unique name.
    if (!mkdtemp(path_.data())) abort();
  }
  ~TestFolder() {
    // With an error code remove_all reports failure there instead of throwing out of the
    // destructor.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;

  std::string operator/(const std::string& name) const { return path_ + "/" + name; }
  const std::string& path() const { return path_; }

  // Replaces a file of that name. The temporary stream closes at the end of its statement, so the
  // bytes are written out before the path is answered.
  std::string Write(const std::string& name, std::string_view bytes) const {  // answers its path
    std::ofstream(*this / name, std::ios::binary) << bytes;
    return *this / name;
  }
  // A file that can't be opened reads as empty.
  std::string Read(const std::string& name) const {
    std::ifstream file(*this / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  std::ptrdiff_t Count() const { return std::distance(std::filesystem::directory_iterator(path_), {}); }

 private:
  std::string path_;
};
