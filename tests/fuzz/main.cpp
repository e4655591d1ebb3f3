// Runs a fuzz target over saved inputs: every file of a folder. To search for new ones, link the target with clang's
// -fsanitize=fuzzer in place of this file.
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

// The font library keeps its settings until the end. Only the sanitizer calls these.
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig";
}
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_options() {
  return "print_suppressions=0";
}

int main(int, char** values) {
  for (const auto& each : std::filesystem::directory_iterator(values[1])) {
    std::ifstream file(each.path(), std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(file), {}};
    LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  }
}
