// Joining, copying and releasing texts as compiled code does, beside std::string.
#include <string>

#include "bench.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

namespace {
constexpr int64_t kRepetitions = 5'000'000;

void Compare(const std::string& first, const std::string& second) {
  auto text = [](const std::string& bytes) {
    return RuntimeGetStructureContents(bytes.data(), static_cast<int32_t>(bytes.size()));
  };
  stringStorage *ourFirst = text(first), *ourSecond = text(second);
  double join = Measure([&] { RuntimeUnlockString(RuntimeAddString(ourFirst, ourSecond)); }, kRepetitions);
  double peersJoin = Measure([&] { Keep(first + second); }, kRepetitions);
  RuntimeUnlockString(ourFirst);
  RuntimeUnlockString(ourSecond);

  const std::string both = first + second;
  stringStorage* ours = text(both);
  double copy = Measure([&] { RuntimeUnlockString(RuntimeLockString(ours)); }, kRepetitions);
  double peersCopy = Measure([&] { Keep(std::string(both)); }, kRepetitions);
  RuntimeUnlockString(ours);

  std::string length = std::to_string(both.size()) + " bytes";
  Report(("join two texts to " + length).c_str(), join, "std::string", peersJoin);
  Report(("copy and release " + length).c_str(), copy, "std::string", peersCopy);
}
}  // namespace

void BenchStrings() {
  Compare("Mint", "aro 1");  // fits into a std::string without a block of its own
  Compare("The quick brown fox jumps ", "over the lazy dog");
}
