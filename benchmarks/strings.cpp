// Joining, copying and releasing texts as compiled code does, beside std::string.
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

namespace {
constexpr int64_t kRepetitions = 5'000'000;

// Texts take turns, as they do in a program: counting the same one again and again would wait for itself.
constexpr int kTexts = 16;

void Compare(const std::string& first, const std::string& second) {
  const std::string both = first + second;
  std::string length = std::to_string(both.size()) + " bytes";
  std::vector<std::string> peers(kTexts, first), joined(kTexts, both);
  std::vector<stringStorage*> ours, ourJoined;
  for (int i = 0; i < kTexts; ++i) ours.push_back(NewText(first)), ourJoined.push_back(NewText(both));
  stringStorage* ourSecond = NewText(second);

  int turn = 0;
  auto next = [&] { return turn = (turn + 1) % kTexts; };
  double join = Measure([&] { RuntimeUnlockString(RuntimeAddString(ours[next()], ourSecond)); }, kRepetitions);
  double peersJoin = Measure([&] { Keep(peers[next()] + second); }, kRepetitions);
  Report(("join two texts to " + length).c_str(), join, "std::string", peersJoin);

  double copy = Measure([&] { RuntimeUnlockString(RuntimeLockString(ourJoined[next()])); }, kRepetitions);
  double peersCopy = Measure([&] { Keep(std::string(joined[next()])); }, kRepetitions);
  Report(("copy and release " + length).c_str(), copy, "std::string", peersCopy);

  for (stringStorage* each : ours) RuntimeUnlockString(each);
  for (stringStorage* each : ourJoined) RuntimeUnlockString(each);
  RuntimeUnlockString(ourSecond);
}
}  // namespace

void BenchStrings() {
  Compare("Mint", "aro 1");  // fits into a std::string without a block of its own
  Compare("The quick brown fox jumps ", "over the lazy dog");
}
