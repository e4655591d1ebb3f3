/*
 * Converts texts between encodings and finds out which encoding bytes are in when their label
 * doesn't tell. ConvertEncoding first asks whether there is anything to do, then looks for a
 * remembered result, and only then converts and remembers; ConvertOnce leaves the memory out.
 * Bytes are judged by Reading, which looks for whole letters of UTF-8 and otherwise settles on
 * ASCII or the system's encoding. For long texts that judgement is kept and continued when a text
 * grows. ConvertToSameEncoding builds on all this to give two texts one encoding, or hands both
 * back unchanged if that fails.
 */
#include "strings/TextEncodingUtil.h"

#include <strings.h>

#include <algorithm>
#include <bit>
#include <list>

#include "platform/ByteOrder.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "runtime/HeapAllocator.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/eightbytes.h"
#include "strings/remembered.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// Texts in other encodings, those that were used last: loops over some long texts ask for the same ones in every pass.
// Short ones are soon converted again.
class Conversions {
 public:
  string Find(stringStorage* text, uint32_t encoding) {  // empty: it isn't known
    Conversion* known = known_.Find(text, encoding);
    if (!known) return string();
    // The back of the list is the text used last. splice keeps iterators valid, so the `place` of
    // the entry still points to it.
    byUse_.splice(byUse_.end(), byUse_, known->place);
    string result = known->result;
    known->MarkUsed();
    return result;
  }

  void Add(stringStorage* text, const string& result) {
    const size_t mostBytes = PurgeBudget() / 4;
    // A result above the limit would push out everything else and then itself. As each one kept is
    // within it, the loop below stops at the latest when only the new entry is left.
    if (result.Length() > mostBytes) return;
    if (Conversion* added = known_.Add(text, *this, text, result)) added->LinkObject();
    while (bytes_ > mostBytes || byUse_.size() > kMost) known_.Forget(byUse_.front());
  }

 private:
  static constexpr size_t kMost = 2000;
  using Texts = std::list<stringStorage*, HeapAllocator<stringStorage*>>;

  // The constructor and destructor keep `bytes_` and `byUse_` in step with the entries, so whoever
  // removes an entry has nothing else to update.
  struct Conversion final : purgableObject {
    Conversion(Conversions& owner, stringStorage* text, const string& converted)
        : all(owner), result(converted), place(all.byUse_.insert(all.byUse_.end(), text)) {
      all.bytes_ += result.Length();
      SetHeldBytes(result.Length());
    }
    ~Conversion() override {
      all.bytes_ -= result.Length();
      all.byUse_.erase(place);
    }
    // The label of the result serves as the key, so a result may only be added under the encoding
    // it was asked for in.
    bool IsFor(uint32_t encoding) const { return result.Encoding() == encoding; }
    bool purge() override {
      // Forget destroys this object, so no member may be touched afterwards.
      all.known_.Forget(*place);  // and this with it
      return true;
    }
    // Has to be declared before `place`, whose initializer reaches the list through it.
    Conversions& all;
    const string result;
    const Texts::iterator place;
  };

  Remembered<Conversion> known_;
  Texts byUse_;
  size_t bytes_ = 0;
};

Conversions& AllConversions() {
  // Never destroyed, so code that runs at exit can still use it.
  static auto& conversions = *new Conversions;
  return conversions;
}

// The characters begin at text[1], and text[0] holds the length up to 255. With 4 bytes of UTF-16,
// text[5] and text[6] become 0, so the storage needs room for both.
void SetLength(string& text, size_t length, size_t secondZero) {  // of a text that nobody shares yet
  stringStorage* storage = text.storage();
  storage->length = static_cast<uint32_t>(length);
  storage->text[0] = static_cast<uint8_t>(std::min<size_t>(length, 255));
  memset(storage->text + 1 + length, 0, 1 + secondZero);
}
}  // namespace

string ConvertText(const string& text, uint32_t from, uint32_t to) {
  size_t secondZero = to == kUTF16;  // so that the text ends with a whole unit of 0
  size_t longest = LongestConversion(text.Length(), from, to);
  // The text keeps its old label, by which callers can tell that nothing was converted.
  if (longest == 0) return text;  // nobody knows one of the encodings
  size_t room = std::min(longest + secondZero, kLongestText);
  string result;
  char* bytes = result.AllocateBuffer(room);
  if (!bytes) return result;
  size_t length = *ConvertText(text.Bytes(), from, to, bytes, room);
  if (length + secondZero > room) return RaiseOutOfMemory();
  if (length == 0) return string();
  // The extra byte must survive the shortening: "ab" in UTF-16 has 4 bytes and is cut to 5, and
  // only then does SetLength put the length at 4 and write the zeros.
  result.Shorten(length + secondZero);
  if (result.empty()) return result;  // no memory
  SetLength(result, length, secondZero);
  result.Label(to);
  return result;
}

static uint32_t EncodingOfBytes(stringStorage* text);

namespace {
// Called UTF-8, and not all of it is: an old file that came through a text stream, or a piece of a new one.
bool HasOldLetters(const string& text) {
  if (text.Encoding() != kUTF8) return false;
  const uint32_t read = EncodingOfBytes(text.storage());
  return read != kUTF8 && read != kASCII;
}

// Each byte that is none in UTF-8 becomes its letter of the system's encoding. So none is lost.
string ReadOldLetters(const string& text) {
  // `done` is where the bytes not yet copied begin. With Mac Roman as the system's encoding, 61 8E
  // 62 copies 61, turns 8E into C3 A9, sets `done` to 2 and appends 62 at the end.
  const std::string_view bytes = text.Bytes();
  std::string read;
  size_t done = 0;
  for (std::string_view rest = bytes; !rest.empty();) {
    const size_t at = bytes.size() - rest.size();
    if (UTF8DecodeAndAdvance(rest) < kIllFormed) continue;
    const string letter(bytes.substr(at, 1), GetSystemEncoding());
    read.append(bytes, done, at - done).append(ConvertText(letter, letter.Encoding(), kUTF8).Bytes());
    done = at + 1;
    // Goes on just one byte behind the bad one, however far the decoder went, so a letter that
    // begins there isn't missed.
    rest = bytes.substr(done);
  }
  return string(read.append(bytes, done), kUTF8);
}

bool IsToConvert(const string& text, uint32_t encoding, Unlabelled unlabelled) {
  // Here the label already equals the target, so the comparison of labels below would leave such a
  // text as it is.
  if (encoding == kUTF8 && unlabelled == Unlabelled::kRead && HasOldLetters(text)) return true;
  const bool isRaw = text.Encoding() == kUnknownEncoding && unlabelled == Unlabelled::kRaw;
  return !text.empty() && text.Encoding() != encoding && !isRaw && encoding != kUnknownEncoding;
}

string Convert(const string& text, uint32_t encoding) {
  if (HasOldLetters(text)) return ConvertEncoding(ReadOldLetters(text), encoding);
  // Where both sides share the bytes of ASCII, a new label on the same bytes is enough.
  const bool isASCII = text.ContainsOnlyASCII();
  const uint32_t from = isASCII ? kASCII : EncodingToRead(text);
  const bool sharesBytes = from == encoding || (isASCII && ContainsASCII(encoding));
  return sharesBytes ? string(text.Bytes(), encoding) : ConvertText(text, from, encoding);
}
}  // namespace

string ConvertEncoding(const string& text, uint32_t encoding, Unlabelled unlabelled) {
  if (!IsToConvert(text, encoding, unlabelled)) return text;
  if (string known = AllConversions().Find(text.storage(), encoding); !known.empty()) return known;
  string result = Convert(text, encoding);
  // An empty result would look like "not known" to Find, and one with another label is a failed
  // conversion. Neither is remembered.
  if (!result.empty() && result.Encoding() == encoding) AllConversions().Add(text.storage(), result);
  return result;
}

string ConvertOnce(const string& text, uint32_t encoding) {
  return IsToConvert(text, encoding, Unlabelled::kRaw) ? Convert(text, encoding) : text;
}

// ASCII and Mac Roman give Mac Roman. UTF-8 and Mac Roman have nothing in common unless Unicode is
// allowed, which gives UTF-8. UTF-16 is chosen only where neither side is UTF-8.
uint32_t CommonEncoding(uint32_t first, uint32_t second, bool allowUnicode) {
  auto isASCIIOrUTF8 = [](uint32_t encoding) { return encoding == kASCII || encoding == kUTF8; };
  if (first == second) return first;
  if (isASCIIOrUTF8(first) && isASCIIOrUTF8(second)) return kUTF8;
  if (first == kASCII && ContainsASCII(second)) return second;
  if (second == kASCII && ContainsASCII(first)) return first;
  if (!allowUnicode) return kUnknownEncoding;
  bool hasUTF8 = first == kUTF8 || second == kUTF8, hasUTF16 = first == kUTF16 || second == kUTF16;
  return hasUTF16 && !hasUTF8 ? kUTF16 : kUTF8;
}

uint32_t EncodingForBoth(uint32_t first, uint32_t second) {
  uint32_t common = CommonEncoding(first, second, false);
  return common == kUnknownEncoding && CanConvertText(first, second) ? CommonEncoding(first, second, true) : common;
}

TextPair ConvertToSameEncoding(const string& first, const string& second, Unlabelled unlabelled) {
  auto labelOf = [](const string& text) {  // of a C string, what it holds
    return text.Encoding() == kASCII ? EncodingToRead(text) : text.Encoding();
  };
  auto pair = [&](uint32_t encoding) { return TextPair{first, second, encoding, KindOf(encoding)}; };
  // An empty text takes the encoding of the other one, so it never forces a conversion.
  uint32_t a = labelOf(first.empty() ? second : first), b = labelOf(second.empty() ? first : second);
  uint32_t common = EncodingForBoth(a, b);
  bool isOneUnlabelled = a != b && (a == kUnknownEncoding || b == kUnknownEncoding);
  auto isSearchedAsUTF16 = [](uint32_t encoding) { return encoding == kUTF16 || NeedsUTF16(encoding); };
  if (isOneUnlabelled && unlabelled == Unlabelled::kRead && (isSearchedAsUTF16(a) || isSearchedAsUTF16(b)))
    common = kUTF16;
  if (NeedsUTF16(common)) common = kUTF16;
  TextPair converted = pair(common);
  for (string* text : {&converted.first, &converted.second}) {
    // A text whose bytes already fit is left alone, such as an ASCII one when UTF-8 is the common
    // encoding.
    if (text->empty() || common == kUnknownEncoding || CommonEncoding(labelOf(*text), common, false) == common)
      continue;
    *text = common == kUTF16 ? text->GetUTF16String() : ConvertEncoding(*text, common);
    // `pair` starts again from the arguments, so the caller gets both originals and not one
    // converted text beside an unconverted one.
    if (text->Encoding() != common) return pair(kUnknownEncoding);  // no memory
  }
  return converted;
}

namespace {
bool IsInside(char byte) { return (byte & 0xC0) == 0x80; }  // a letter of UTF-8

bool IsCutLetter(std::string_view rest) {  // that a text ends with
  // The ones in front of the first byte tell the size: E2 is 1110 0010, so 3, and E2 82 is cut.
  // ASCII gives 0 and an inner byte 1, which no rest is shorter than. The rest must not be empty.
  const auto size = static_cast<size_t>(std::countl_one(static_cast<uint8_t>(rest[0])));
  return rest.size() < size && size <= 4 && std::ranges::all_of(rest.substr(1), IsInside);
}

// Of those that eight bytes begin with and that have two or three, as most have.
size_t SizeOfLetters(uint64_t bytes) {
  for (size_t size = 0;;) {
    // The first byte is the lowest one. C3 A9 arrives as A9C3, and its masked bits are 80C0. The
    // second condition refuses C0 and C1, and for three bytes E0 with a second byte below A0.
    // Zeros that are shifted in match neither, so the count stays within the eight bytes.
    const bool isTwo = (bytes & 0xC0E0) == 0x80C0 && (bytes & 0x1E);
    const bool isThree = (bytes & 0xC0C0F0) == 0x8080E0 && (bytes & 0x200F);
    if (!isTwo && !isThree) return size;
    size += isTwo ? 2 : 3;
    bytes >>= isTwo ? 16 : 24;
  }
}

// What the bytes of a text are, as far as they have been read.
class Reading {
 public:
  Reading() = default;
  Reading(const Reading& other, stringStorage*) : Reading(other) {}  // of a text that goes on behind the other's
  bool IsFor() const { return true; }
  bool CanGoOn() const { return true; }

  uint32_t EncodingOf(std::string_view text);  // the same one as before, or one that goes on

 private:
  size_t end_ = 0;  // behind the last whole character
  // Once `isOther_` is set, it stays, and later calls read no further.
  bool beginsInside_ = false, hasLetters_ = false, isOther_ = false;
};

// Whoever counts bytes, or reads them in pieces, cuts letters: beside whole ones, the first and the last may be a part.
uint32_t Reading::EncodingOf(std::string_view text) {
  std::string_view rest = text.substr(end_);
  while (!rest.empty() && text.size() - rest.size() < 3 && IsInside(rest[0])) {
    rest.remove_prefix(1);
    beginsInside_ = true;
  }
  while (!rest.empty() && !isOther_) {
    if (rest.size() >= 8) {
      const auto eight = LoadLittle<uint64_t>(rest.data());
      const int low = std::countr_zero(eight & kHighBits) / 8;  // bytes of ASCII in front
      rest.remove_prefix(static_cast<size_t>(low));
      // Eight low bytes are done with here; the shift below would be by 64 bits, which is
      // undefined.
      if (low == 8) continue;
      if (const size_t letters = SizeOfLetters(eight >> 8 * low)) {
        rest.remove_prefix(letters);
        hasLetters_ = true;
        continue;
      }
    } else if (!(rest[0] & 0x80)) {
      rest.remove_prefix(1);
      continue;
    }
    const std::string_view last = rest;
    if (UTF8DecodeAndAdvance(rest) >= kIllFormed) {
      // The undecoded bytes stay in `rest`, so `end_` is in front of them. If a text ends with E2
      // 82 and later grows by AC, the next call reads the whole letter.
      rest = last;
      isOther_ = !IsCutLetter(last);
      break;
    }
    hasLetters_ = true;
  }
  end_ = text.size() - rest.size();
  if (hasLetters_ && !isOther_) return kUTF8;
  return beginsInside_ || !rest.empty() ? GetSystemEncoding() : kASCII;
}

Remembered<Reading>& AllReadings() {
  static auto& readings = *new Remembered<Reading>;
  return readings;
}
}  // namespace

std::string_view CutLetter(std::string_view text) {
  // Goes back over at most three inner bytes, and the next line adds the one in front. In 61 E2 82
  // that gives E2 82, which is cut; in 61 C3 A9 it gives a whole letter, so the answer is empty.
  size_t start = text.size();
  while (start > 0 && text.size() - start < 3 && IsInside(text[start - 1])) --start;
  const std::string_view last = text.substr(start - std::min<size_t>(start, 1));
  return !last.empty() && IsCutLetter(last) ? last : std::string_view();
}

static uint32_t EncodingOfBytes(stringStorage* text) {
  constexpr uint32_t kLong = 4096;
  // Short texts are read afresh each time. For longer ones the reading is remembered, and without
  // memory for that they are read in full as well.
  if (Length(text) < kLong) return Reading().EncodingOf(Bytes(text));
  Reading* known = AllReadings().Find(text);
  if (!known) known = AllReadings().Add(text);
  return known ? known->EncodingOf(Bytes(text)) : Reading().EncodingOf(Bytes(text));
}
uint32_t EncodingToRead(stringStorage* text) {
  return IsTelling(EncodingOf(text)) ? EncodingOf(text) : EncodingOfBytes(text);
}

void InheritReading(stringStorage* from, stringStorage* made) {
  // `made` has to begin with the bytes of `from`: the reading goes on at its `end_` and doesn't
  // look at what lies before.
  if (from->encoding == made->encoding) AllReadings().HandOn(from, made);
}

uint32_t GetEncodingFromFont(const string& fontName) {
  uint32_t encoding = FontNameToEncoding(fontName.Bytes());
  // Only the beginnings of the names are compared, so "SYSTEM Bold" counts as well.
  if (encoding == kUnknownEncoding &&
      (!strncasecmp(fontName.CString(), "System", 6) || !strncasecmp(fontName.CString(), "SmallSystem", 11)))
    return GetApplicationTextEncoding();
  return encoding;
}

uint32_t GetSystemEncoding() {
  // Determined at the first call and kept from then on.
  static const uint32_t encoding = GetEncodingFromFont("System");
  return encoding;
}

string ConvertToSystemEncoding(const string& text) { return ConvertEncoding(text, GetSystemEncoding()); }

bool ContainsOnlyLowBytes(const char* bytes, size_t length) {
  using SixteenBytes = uint64_t __attribute__((vector_size(16)));
  const char* end = bytes + length;
  // Takes 64 bytes at a time, then 8, then single ones: 100 bytes are one block, four eights and
  // four bytes. memcpy allows any alignment. No bytes at all give true.
  for (; end - bytes >= 64; bytes += 64) {
    SixteenBytes all[4];
    memcpy(all, bytes, 64);
    SixteenBytes any = all[0] | all[1] | all[2] | all[3];
    if ((any[0] | any[1]) & kHighBits) return false;
  }
  for (; end - bytes >= 8; bytes += 8) {
    uint64_t eight;
    memcpy(&eight, bytes, 8);
    if (eight & kHighBits) return false;
  }
  return std::none_of(bytes, end, [](char byte) { return byte & 0x80; });
}
}  // namespace qz
