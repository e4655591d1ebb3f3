// Runs a fuzz target over saved inputs, every file of a folder, and over the same with some damage, which is no other
// the next time. To search for longer, link the target with clang's -fsanitize=fuzzer in place of this file.
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <set>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

// The font library keeps its settings until the end. Only the sanitizer calls these.
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig";
}
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_options() {
  return "print_suppressions=0";
}

static void Run(const std::string& bytes) {
  LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
}

static void Damage(std::string& bytes, std::mt19937& random) {
  constexpr unsigned char kOdd[] = {0, 1, 0x7F, 0x80, 0xFF};
  if (bytes.empty()) return;
  const size_t at = random() % bytes.size(), length = random() % 16;
  switch (random() % 6) {
    case 0:
      bytes.erase(at, length);
      break;
    case 1:
      bytes.insert(at, bytes.substr(random() % bytes.size(), length));
      break;
    case 2:
      bytes[at] = static_cast<char>(random());
      break;
    default:
      bytes[at] = static_cast<char>(kOdd[random() % std::size(kOdd)]);
  }
}

int main(int, char** values) {
  constexpr int kDamaged = 30;  // of each file
  std::mt19937 random;          // begins the same each time
  std::set<std::filesystem::path> files;
  for (const auto& each : std::filesystem::directory_iterator(values[1])) files.insert(each.path());
  for (const auto& path : files) {
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    Run(bytes);
    for (int i = 0; i < kDamaged; ++i) {
      std::string damaged = bytes;
      for (unsigned times = 1 + random() % 4; times--;) Damage(damaged, random);
      Run(damaged);
    }
  }
}
