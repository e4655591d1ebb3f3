// Runs a fuzz target over saved inputs, every file of a folder, and over the same with some damage, which is no other
// the next time. None may take more than some time and memory, whatever sizes it states. To search for longer, link the
// target with clang's -fsanitize=fuzzer in place of this file.
#include <sys/time.h>
#include <unistd.h>

#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <set>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

// The font library keeps its settings until the end, and libsndfile what it began with of a damaged Ogg file. Only the
// sanitizer calls these.
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:vorbis_info_init";
}
extern "C" __attribute__((visibility("default"), used)) const char* __lsan_default_options() {
  return "print_suppressions=0";
}

static std::string current;  // what runs, to be named when it is too much

static void StartMeasuring() {
  if (FILE* file = fopen("/proc/self/clear_refs", "w")) fputs("5", file), fclose(file);  // the most so far is forgotten
}
static long Megabytes() {  // the most since then
  std::ifstream file("/proc/self/status");
  long kilobytes = 0;
  for (std::string word; file >> word;)
    if (word == "VmHWM:") file >> kilobytes;
  return kilobytes / 1024;
}

static void Run(const std::string& bytes) {
  constexpr itimerval kLongest{{}, {10, 0}};  // seconds that it computes
  constexpr long kMost = 512;
  StartMeasuring();
  const long before = Megabytes();
  setitimer(ITIMER_PROF, &kLongest, nullptr);
  LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  const itimerval none{};
  setitimer(ITIMER_PROF, &none, nullptr);
  if (const long taken = Megabytes() - before; taken > kMost) {
    fprintf(stderr, "%s takes %ld MB.\n", current.c_str(), taken);
    exit(1);
  }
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
  signal(SIGPROF, [](int) {
    constexpr char kSlow[] = " takes too long.\n";
    if (write(STDERR_FILENO, current.data(), current.size()) >= 0 && write(STDERR_FILENO, kSlow, sizeof kSlow - 1)) {
    }
    _exit(1);
  });
  constexpr int kDamaged = 30;  // of each file
  std::mt19937 random;          // begins the same each time
  std::set<std::filesystem::path> files;
  for (const auto& each : std::filesystem::directory_iterator(values[1])) files.insert(each.path());
  for (const auto& path : files) {
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    current = path.filename();
    Run(bytes);
    for (int i = 0; i < kDamaged; ++i) {
      std::string damaged = bytes;
      for (unsigned times = 1 + random() % 4; times--;) Damage(damaged, random);
      current = path.filename().string() + ", damaged " + std::to_string(i + 1);
      Run(damaged);
    }
  }
}
