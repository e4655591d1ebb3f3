// Searching and replacing in English-like text, beside the C library and std::string.
#include <cstring>
#include <random>
#include <string>

#include "bench.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/replacing.h"

namespace {
// Random words in which letters are as frequent as in English.
std::string MakeText(size_t length) {
  // A letter is picked by a random index, so its share is the number of times it stands here. The
  // index is taken modulo sizeof - 1, which leaves out the terminating zero.
  constexpr char kLetters[] =
      "eeeeeeeeeeeeetttttttttaaaaaaaaooooooooiiiiiiinnnnnnnsssssshhhhhhrrrrrrddddllllcccuuummmwwffggyyppbbvk";
  // A fixed seed gives the same text in each run.
  std::minstd_rand random(1);
  std::string text;
  // The last round starts below length and adds at most 9 letters and 2 more characters, so 16
  // spare bytes avoid another allocation.
  text.reserve(length + 16);
  while (text.size() < length) {
    for (int letters = 1 + random() % 9; letters; --letters) text += kLetters[random() % (sizeof kLetters - 1)];
    text += random() % 12 ? " " : ". ";
  }
  text.resize(length);
  return text;
}

struct Text {
  explicit Text(const std::string& bytes) : storage(NewText(bytes, kEncodingASCII)) {}
  ~Text() { RuntimeUnlockString(storage); }
  stringStorage* storage;
};

// Goes forward once, with copied just behind the last match, so replacements aren't searched
// again. "the then" becomes "that thatn". The text to find must not be empty, or copied would
// stand still.
std::string ReplaceAll(const std::string& source, const std::string& find, const std::string& replacement) {
  std::string result;
  size_t copied = 0;
  for (size_t place; (place = source.find(find, copied)) != std::string::npos; copied = place + find.size()) {
    result.append(source, copied, place - copied);
    result += replacement;
  }
  return result.append(source, copied);
}

void BenchSize(const std::string& size, std::string source, int64_t repetitions) {
  const std::string find = "to the theatre", often = "the", replacement = "that";
  const Text ourFind(find), ourOften(often), ourReplacement(replacement);
  for (const char* where : {"absent", "at the end"}) {
    // The second letter tells "at the end" from "absent". The last 14 bytes are overwritten, so
    // the size stays the same and a search has to cross the whole text.
    if (where[1] == 't') source.replace(source.size() - find.size(), find.size(), find);
    const Text ours(source);
    auto report = [&](const char* work, double time, const char* peer, double peers) {
      Report((work + size + ", " + where).c_str(), time, peer, peers);
    };
    // InStr is set beside a search that ignores case, InStrB below beside one that compares bytes.
    report("InStr in ", Measure([&] { Keep(StringInStr(1, ours.storage, ourFind.storage)); }, repetitions),
           "strcasestr", Measure([&] { Keep(strcasestr(source.c_str(), find.c_str())); }, repetitions));
    report("InStrB in ", Measure([&] { Keep(StringInStrB(1, ours.storage, ourFind.storage)); }, repetitions), "memmem",
           Measure([&] { Keep(memmem(source.data(), source.size(), find.data(), find.size())); }, repetitions));
  }
  const Text ours(source);
  // The release of each result belongs to the time, as the destruction of the std::string does for
  // the peer.
  auto replace = [&](auto function) {
    return Measure([&] { RuntimeUnlockString(function(ours.storage, ourOften.storage, ourReplacement.storage)); },
                   repetitions);
  };
  double peers = Measure([&] { Keep(ReplaceAll(source, often, replacement)); }, repetitions);
  Report(("ReplaceAll in " + size).c_str(), replace(StringReplaceAll), "std::string", peers);
  Report(("ReplaceAllB in " + size).c_str(), replace(StringReplaceAllB), "std::string", peers);
}
}  // namespace

void BenchSearching() {
  // Repetitions fall as the size grows, so that each call of a function has 100 MB to go through
  // in total: 1 KB x 100,000, 1 MB x 100, 100 MB x 1.
  BenchSize("1 KB", MakeText(1'000), 100'000);
  BenchSize("1 MB", MakeText(1'000'000), 100);
  BenchSize("100 MB", MakeText(100'000'000), 1);
}
