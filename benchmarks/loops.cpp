// The loops that everybody writes, at three sizes and in four encodings, as compiled code runs them. The peer is the
// same loop over the smallest text: the time for each byte is to stay within twice that. Then the same with several
// long texts in turn, beside one alone: the time for a step is to stay, however many there are.
#include <memory>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/fields.h"

namespace {
// Common text loops are timed on texts made from one repeated line, to show whether the cost of a
// byte grows with the size of the text. BenchLoops crosses five loops with four encodings and
// three sizes, and sets each time against that of the smallest size. BenchTurns then goes round a
// set of texts, one step on each, and compares the time of a step with that for a single text.
// Texts holds the input of both in the wanted encoding and releases it.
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
    // The same line that was repeated above, so that CollectLines can build up the text again
    // piece by piece.
    line = Convert(std::string(encoding.word) + ",two,three and four\n");
    ending = Convert("\n");
    comma = Convert(",");
  }
  ~Texts() {
    for (stringStorage* each : {text, line, ending, comma}) RuntimeUnlockString(each);
    RuntimeUnlockObject(object);
  }
  // The text is made as UTF-8 and then converted. The intermediate one is released here, while the
  // result belongs to the caller. The encoding object must be set before the first call.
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
  // The length is asked again before every letter, as such loops are usually written, so its cost
  // counts at each step. Going backwards, below, it is asked just once.
  for (int32_t i = 1; i <= StringDBCSLen(t.text); ++i) RuntimeUnlockString(StringDBCSMid3(t.text, i, 1));
}

void EachLetterBackwards(const Texts& t) {
  for (int32_t i = StringDBCSLen(t.text); i > 0; --i) RuntimeUnlockString(StringDBCSMid3(t.text, i, 1));
}

void EachMatch(const Texts& t) {
  // Places count from 1 and 0 means no further match, which ends the loop. Starting one past the
  // last match keeps it from being found again: in ASCII the places are 4, 8, then 27 and 31 in
  // the second line of 23 characters.
  for (int32_t place = 0; (place = StringInStr(place + 1, t.text, t.comma)) > 0;) Keep(place);
}

void EachFieldOfEachLine(const Texts& t) {
  // The fields of a line are cut between two requests to the whole text, so the loop keeps
  // switching between a long text and a short one.
  for (int32_t i = 1; i <= StringCountFields(t.text, t.ending); ++i) {
    stringStorage* line = StringNthField(t.text, t.ending, i);
    for (int32_t n = 1; n <= StringCountFields(line, t.comma); ++n)
      RuntimeUnlockString(StringNthField(line, t.comma, n));
    RuntimeUnlockString(line);
  }
}

void CollectLines(const Texts& t) {
  // Null stands for the empty text at the start.
  stringStorage* all = nullptr;
  for (uint32_t size = 0; size < t.text->length; size += t.line->length) {
    stringStorage* longer = RuntimeAddString(all, t.line);
    // The old text is an operand of the addition, so it is released only after the longer one
    // exists.
    RuntimeUnlockString(all);
    all = longer;
  }
  RuntimeUnlockString(all);
}

// Takes over the reference to the new text. Callers compute that text from the old one, which is
// still there, because arguments are evaluated before the body releases it.
void Assign(stringStorage*& text, stringStorage* made) {
  RuntimeUnlockString(text);
  text = made;
}

void BenchTurns() {
  constexpr struct {
    const char* name;
    void (*step)(Texts&, int32_t);
  } kSteps[] = {
      {"NthField", [](Texts& t, int32_t i) { RuntimeUnlockString(StringNthField(t.text, t.ending, i)); }},
      {"Mid and Len",
       [](Texts& t, int32_t i) { RuntimeUnlockString(StringDBCSMid3(t.text, i % StringDBCSLen(t.text), 1)); }},
      {"s = s + line", [](Texts& t, int32_t) { Assign(t.text, RuntimeAddString(t.text, t.line)); }},
      {"s = Left(s, Len(s) - 1)",
       [](Texts& t, int32_t) { Assign(t.text, StringDBCSLeft(t.text, StringDBCSLen(t.text) - 1)); }},
      {"s = Right(s, Len(s) - 1)",
       [](Texts& t, int32_t) { Assign(t.text, StringDBCSRight(t.text, StringDBCSLen(t.text) - 1)); }}};
  const Encoding kEncoding = {"UTF-8", kEncodingUTF8, "größer 日本"};
  constexpr size_t kSize = 720'000;  // 20,000 lines
  for (auto& each : kSteps) {
    double alone = 0;
    // 1 has to come first, since its time is what the other counts are compared with.
    for (size_t count : {1, 8, 9, 100}) {
      // Some steps lengthen or shorten their text, so each count starts with new ones.
      std::vector<std::unique_ptr<Texts>> texts;
      while (texts.size() < count) texts.push_back(std::make_unique<Texts>(kEncoding, kSize));
      int32_t round = 0;
      auto work = [&] {
        ++round;
        // One step on each text before any gets its second, so every step but those with a single
        // text meets a different text than the one before.
        for (auto& text : texts) each.step(*text, round);
      };
      // One call of work makes as many steps as there are texts, hence the division.
      double time = Measure(work, 1'000) / static_cast<double>(count);
      if (count == 1)
        alone = time;
      else
        Report((each.name + (", " + std::to_string(count)) + " texts in turn, a step").c_str(), time, "1 text", alone);
    }
  }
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
        // Dividing by the converted length gives the time for a byte in the encoding measured, not
        // in UTF-8. The smallest text is run 100 times, as a single pass would be too short to
        // time well.
        double time = Measure([&] { loop.run(texts); }, size < 10'000 ? 100 : 1) / texts.text->length;
        // Zero means not yet measured, so the first size sets the mark and is reported against
        // itself.
        if (!smallest) smallest = time;
        std::string work =
            std::string(loop.name) + ", " + encoding.name + ", " + std::to_string(size / 1000) + " KB, a byte";
        Report(work.c_str(), time, "1 KB", smallest);
      }
    }
  BenchTurns();
}
