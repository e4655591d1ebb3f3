// The loops that everybody writes, at three sizes and in four encodings, as compiled code runs them. The peer is the
// same loop over the smallest text: the time for each byte is to stay within twice that.
#include <string>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/fields.h"

namespace {
struct Encoding {
  const char* name;
  uint32_t code;
  const char* word;  // in UTF-8
};

struct Texts {
  Texts(const Encoding& encoding, size_t size) {
    object = GetEncodingObjectFromCode(encoding.code);
    std::string lines;
    while (lines.size() < size) lines += std::string(encoding.word) + ",two,three and four\n";
    text = Convert(lines);
    line = Convert(std::string(encoding.word) + ",two,three and four\n");
    ending = Convert("\n");
    comma = Convert(",");
  }
  ~Texts() {
    for (stringStorage* each : {text, line, ending, comma}) RuntimeUnlockString(each);
    RuntimeUnlockObject(object);
  }
  stringStorage* Convert(const std::string& utf8) const {
    stringStorage* made = NewText(utf8, kEncodingUTF8);
    stringStorage* converted = StringConvertEncoding(made, object);
    RuntimeUnlockString(made);
    return converted;
  }
  RuntimeObject* object;
  stringStorage *text, *line, *ending, *comma;
};

void EachLetter(const Texts& t) {
  for (int32_t i = 1; i <= StringDBCSLen(t.text); ++i) RuntimeUnlockString(StringDBCSMid3(t.text, i, 1));
}

void EachLetterBackwards(const Texts& t) {
  for (int32_t i = StringDBCSLen(t.text); i > 0; --i) RuntimeUnlockString(StringDBCSMid3(t.text, i, 1));
}

void EachMatch(const Texts& t) {
  for (int32_t place = 0; (place = StringInStr(place + 1, t.text, t.comma)) > 0;) Keep(place);
}

void EachFieldOfEachLine(const Texts& t) {
  for (int32_t i = 1; i <= StringCountFields(t.text, t.ending); ++i) {
    stringStorage* line = StringNthField(t.text, t.ending, i);
    for (int32_t n = 1; n <= StringCountFields(line, t.comma); ++n)
      RuntimeUnlockString(StringNthField(line, t.comma, n));
    RuntimeUnlockString(line);
  }
}

void CollectLines(const Texts& t) {
  stringStorage* all = nullptr;
  for (uint32_t size = 0; size < t.text->length; size += t.line->length) {
    stringStorage* longer = RuntimeAddString(all, t.line);
    RuntimeUnlockString(all);
    all = longer;
  }
  RuntimeUnlockString(all);
}
}  // namespace

void BenchLoops() {
  constexpr struct {
    const char* name;
    void (*run)(const Texts&);
  } kLoops[] = {{"Mid letter by letter", EachLetter},
                {"Mid from the last letter", EachLetterBackwards},
                {"InStr from match to match", EachMatch},
                {"NthField in NthField", EachFieldOfEachLine},
                {"s = s + line", CollectLines}};
  const Encoding kEncodings[] = {{"ASCII", kEncodingASCII, "one"},
                                 {"UTF-8", kEncodingUTF8, "größer 日本"},
                                 {"UTF-16", kEncodingUTF16, "größer 日本"},
                                 {"Shift JIS", 0xA01, "日本の"}};
  for (auto& loop : kLoops)
    for (const Encoding& encoding : kEncodings) {
      double smallest = 0;
      for (size_t size : {1'000, 100'000, 10'000'000}) {
        Texts texts(encoding, size);
        double time = Measure([&] { loop.run(texts); }, size < 10'000 ? 100 : 1) / texts.text->length;
        if (!smallest) smallest = time;
        std::string work =
            std::string(loop.name) + ", " + encoding.name + ", " + std::to_string(size / 1000) + " KB, a byte";
        Report(work.c_str(), time, "1 KB", smallest);
      }
    }
}
