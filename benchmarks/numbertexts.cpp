// Numbers to text and back.
#include "qzruntime/strings/numbertexts.h"

#include <charconv>
#include <cstdio>
#include <cstring>

#include "bench.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

namespace {
constexpr int64_t kRepetitions = 1'000'000;
// Four numbers, so that i++ & 3 goes round them without a division.
constexpr double kNumbers[] = {1234.5, 0.000123456, 42, 98765.4321};

void BenchStr() {
  int i = 0;
  // The new text is released in the same call, so its allocation and its release are both
  // measured.
  double ours = Measure([&] { RuntimeUnlockString(StringStrDouble(kNumbers[i++ & 3])); }, kRepetitions);
  char text[32];
  // Seven significant digits: 98765.4321 becomes 98765.43.
  double theirs =
      Measure([&] { Keep(std::to_chars(text, text + 32, kNumbers[i++ & 3], std::chars_format::general, 7).ptr); },
              kRepetitions);
  Report("Str", ours, "std::to_chars", theirs);
}

void BenchVal() {
  constexpr const char* kTexts[] = {"1234.5", "0.000123456", "42", "98765.4321"};
  stringStorage* texts[4];
  // Made beforehand, so that reading alone is measured.
  for (int i = 0; i < 4; ++i) texts[i] = NewText(kTexts[i]);
  int i = 0;
  double ours = Measure([&] { Keep(StringVal(texts[i++ & 3])); }, kRepetitions);
  double value;
  double theirs = Measure(
      [&] {
        // from_chars needs the end of the text, so strlen belongs to the measured work; our own
        // texts carry their length.
        const char* text = kTexts[i++ & 3];
        std::from_chars(text, text + strlen(text), value);
        Keep(value);
      },
      kRepetitions);
  Report("Val", ours, "std::from_chars", theirs);
  for (stringStorage* each : texts) RuntimeUnlockString(each);
}

void BenchFormat() {
  stringStorage* format = NewText("#,##0.00");
  int i = 0;
  double ours = Measure([&] { RuntimeUnlockString(StringFormat(kNumbers[i++ & 3], format)); }, kRepetitions);
  char text[32];
  // The apostrophe asks for thousands to be grouped as the current locale has it. Even
  // "98,765.43", the longest result, is far shorter than the buffer.
  double theirs = Measure([&] { Keep(snprintf(text, 32, "%'.2f", kNumbers[i++ & 3])); }, kRepetitions);
  Report("Format", ours, "snprintf", theirs);
  RuntimeUnlockString(format);
}
}  // namespace

void BenchNumberTexts() {
  BenchStr();
  BenchVal();
  BenchFormat();
}
