// Converting texts, beside ICU called directly with room for the longest result; and the search for a byte outside
// ASCII, beside memchr.
#include <unicode/ucnv.h>
#include <unicode/ustring.h>

#include <cstring>
#include <memory>
#include <string>

#include "bench.h"
#include "strings/TextEncodingUtil.h"

namespace {
using namespace qz;

struct Size {
  const char* name;
  size_t bytes;
  int64_t repetitions;
};
// The repetitions fall as the texts grow, so the rows convert about 20, 20 and 100 MB.
constexpr Size kSizes[] = {{"1 KB", 1'000, 20'000}, {"1 MB", 1'000'000, 20}, {"100 MB", 100'000'000, 1}};

// Appends whole samples until the size is reached, so no character of several bytes is cut in
// half. The result may be longer than asked by less than one sample, which the reserved room
// allows for.
string Repeated(const char* sample, size_t bytes, uint32_t encoding) {
  std::string text;
  text.reserve(bytes + strlen(sample));
  while (text.size() < bytes) text += sample;
  return string(text, encoding);
}

// Two equal texts take turns, so that the remembered result doesn't answer.
double Convert(const string& text, uint32_t encoding, int64_t repetitions) {
  // The second string is built from the bytes rather than copied from the first, so that it is an
  // object of its own.
  string texts[] = {text, string(text.Bytes(), text.Encoding())};
  int turn = 0;
  // The index flips between 1 and 0 with each call, starting with 1.
  return Measure([&] { Keep(ConvertEncoding(texts[turn ^= 1], encoding)); }, repetitions);
}

double ICUFromUTF8(const string& text, int64_t repetitions) {
  return Measure(
      [&] {
        // UTF-16 never needs more units than UTF-8 has bytes: one to three bytes become one unit,
        // four become two. The room therefore suffices for any input.
        std::unique_ptr<UChar[]> result(new UChar[text.Length()]);
        UErrorCode error = U_ZERO_ERROR;
        u_strFromUTF8WithSub(result.get(), text.Length(), nullptr, text.CString(), text.Length(), 0xFFFD, nullptr,
                             &error);
        Keep(result);
      },
      repetitions);
}

double ICUFromMacRoman(const string& text, int64_t repetitions) {
  UErrorCode error = U_ZERO_ERROR;
  // Opening a converter involves looking up its name and tables, so both are opened once, outside
  // the measured work.
  UConverter *roman = ucnv_open("macintosh", &error), *utf8 = ucnv_open("UTF-8", &error);
  double time = Measure(
      [&] {
        // A Mac Roman character takes at most three bytes in UTF-8; the dagger, for example,
        // becomes E2 80 A0. The length is widened before it is multiplied.
        size_t room = size_t{text.Length()} * 3;
        std::unique_ptr<char[]> result(new char[room]);
        char* end = result.get();
        const char* source = text.CString();
        // No pivot buffer is passed, so ICU uses its own, which requires the whole input in one
        // call with flush set. The reset makes each repetition start afresh.
        ucnv_convertEx(utf8, roman, &end, end + room, &source, source + text.Length(), nullptr, nullptr, nullptr,
                       nullptr, true, true, &error);
        Keep(result);
      },
      repetitions);
  ucnv_close(roman);
  ucnv_close(utf8);
  return time;
}
}  // namespace

void BenchEncodings() {
  struct {
    const char *name, *text;
  } samples[] = {{"English", "The quick brown fox jumps over the lazy dog, and the dog sleeps on. "},
                 {"German", "Der König überquert die Straße, während fünf Bären Äpfel zählen. "},
                 {"Japanese", "日本語のテキストを変換する。"}};
  for (const Size& size : kSizes) {
    for (auto& sample : samples) {
      string text = Repeated(sample.text, size.bytes, kUTF8);
      std::string work = std::string("UTF-8 to UTF-16, ") + sample.name + ", " + size.name;
      Report(work.c_str(), Convert(text, kUTF16, size.repetitions), "ICU", ICUFromUTF8(text, size.repetitions));
    }
    // German is chosen because Mac Roman has its umlauts and ß. The text is brought into Mac Roman
    // here, before the clock runs.
    string text = ConvertEncoding(Repeated(samples[1].text, size.bytes, kUTF8), kMacRoman);
    std::string work = std::string("Mac Roman to UTF-8, German, ") + size.name;
    Report(work.c_str(), Convert(text, kUTF8, size.repetitions), "ICU", ICUFromMacRoman(text, size.repetitions));

    text = Repeated(samples[0].text, size.bytes, kASCII);
    work = std::string("is it ASCII, ") + size.name;
    // The text is pure ASCII, so neither search finds anything and both have to read to the end.
    Report(work.c_str(), Measure([&] { Keep(ContainsOnlyLowBytes(text.CString(), text.Length())); }, size.repetitions),
           "memchr", Measure([&] { Keep(memchr(text.CString(), 0xFF, text.Length())); }, size.repetitions));
  }
}
