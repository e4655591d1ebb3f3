// Sorting arrays, beside std::sort. Times are for each element.
#include <strings.h>

#include <cstring>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

namespace {
// Sorts the same million elements with the runtime's arrays and with std::sort. MeasureSort hands
// each run a new copy of the unsorted elements, as the run before has left its copy in order.
// MeasureOurs moves that copy into a runtime array, and the Compare functions report its time
// beside that of the peer. BenchSorting makes the data from a fixed seed, so runs can be compared.
constexpr int32_t kCount = 1'000'000;

template <class T, class Sort>
double MeasureSort(const std::vector<T>& unsorted, Sort sort) {
  std::vector<T> copy;
  // The first function refills the copy, the second is the work. The division turns the time of a
  // run into that of one element.
  return MeasurePrepared([&] { copy = unsorted; }, [&] { sort(copy); }) / kCount;
}

template <class T>
double MeasureOurs(int32_t elementType, const std::vector<T>& unsorted) {
  // The last argument is the highest index, not the count.
  RuntimeArray* array = CreateArray(1, elementType, kCount - 1);
  double best = MeasureSort(unsorted, [&](std::vector<T>& copy) {
    // Overwrites the elements without counting references. For strings that works because each
    // copy holds the same pointers, so each text is still in the array once at the end and is
    // released with it.
    memcpy(array->data, copy.data(), kCount * sizeof(T));
    array->table->Sort(array);
  });
  RuntimeUnlockArray(array);  // with the elements
  return best;
}

template <class T>
void CompareNumbers(const char* work, int32_t elementType, const std::vector<T>& numbers) {
  double peers = MeasureSort(numbers, [](std::vector<T>& copy) { std::sort(copy.begin(), copy.end()); });
  Report(work, MeasureOurs(elementType, numbers), "std::sort", peers);
}

void CompareTexts(const char* work, const std::vector<std::string>& texts, bool everyFourthInMacRoman = false) {
  std::vector<stringStorage*> storages;
  for (auto& text : texts) {
    // The size is the index of the text about to be added, so 0, 4, 8 and so on are chosen.
    const bool isRoman = everyFourthInMacRoman && storages.size() % 4 == 0;
    // The extra byte lies above 0x7F, so these texts are more than plain ASCII, and their encoding
    // matters.
    storages.push_back(isRoman ? NewText(text + "\x8E", kEncodingMacRoman) : NewText(text, kEncodingUTF8));
  }
  double ours = MeasureOurs(kElementString, storages);
  // Our time is measured once and set beside two orders: one that ignores case and one that
  // compares bytes.
  auto peers = [&](auto precedes) {
    return MeasureSort(texts, [&](std::vector<std::string>& copy) { std::sort(copy.begin(), copy.end(), precedes); });
  };
  auto ignoringCase = [](const std::string& a, const std::string& b) { return strcasecmp(a.c_str(), b.c_str()) < 0; };
  Report(work, ours, "std::sort, strcasecmp", peers(ignoringCase));
  Report(work, ours, "std::sort, operator<", peers(std::less<>()));
}
}  // namespace

void BenchSorting() {
  std::mt19937_64 random(1);
  std::vector<int32_t> integers;
  std::vector<double> doubles;
  std::vector<std::string> words, known, paths;
  for (int i = 0; i < 1000; ++i) {
    std::string word(4 + random() % 8, ' ');
    // Seven letters of eight are small on average.
    for (char& letter : word) letter = static_cast<char>((random() % 8 ? 'a' : 'A') + random() % 26);
    known.push_back(word);
  }
  auto any = [&] { return known[random() % known.size()]; };
  for (int32_t i = 0; i < kCount; ++i) {
    integers.push_back(static_cast<int32_t>(random()));
    // Dividing an integer gives finite numbers up to about 9.2e9 either way. Random bits taken as
    // a double could be NaN, which has no place in an order.
    doubles.push_back(static_cast<double>(static_cast<int64_t>(random())) / 1e9);
    // Known words have 4 to 11 letters, so cutting off up to 3 leaves at least one.
    words.push_back(any().substr(random() % 4) + any());
    // All paths begin with the same 21 characters, which each comparison has to pass before it
    // finds a difference.
    paths.push_back("/home/anna/Documents/" + any() + "/" + any() + "/" + any() + ".txt");
  }
  CompareNumbers("sort a million Int32", kElementInt32, integers);
  CompareNumbers("sort a million Double", kElementDouble, doubles);
  CompareTexts("sort a million words", words);
  CompareTexts("sort a million words in two encodings", words, true);
  CompareTexts("sort a million paths", paths);
}
