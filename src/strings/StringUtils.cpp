/*
 * Finds one text in another regardless of case and across encodings. The exported functions count
 * from 1 and return 0 for no match; inside, positions count from 0 and -1 means none. FindText
 * brings both texts to one encoding and turns character positions into bytes and back, while
 * SearchFor decides how unlabelled text is read. TextSearch then tests two rare bytes at 16 places
 * at a time and compares fully only where both fit. Double-byte text, and searches with too many
 * false hits, go through capitals piece by piece instead.
 */
#include "strings/StringUtils.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <bit>

#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/strings/basicstr.h"
#include "strings/TextEncodingUtil.h"
#include "strings/bytetext.h"
#include "strings/characters.h"
#include "strings/comparison.h"
#include "strings/lettercase.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// How common a byte is in texts, whatever its case. Of UTF-8 characters the first byte is the common one.
constexpr auto kFrequency = [] {
  std::array<uint8_t, 256> frequency{};
  constexpr std::string_view kRising = "zqjxkvbpygfwmucldrhsnioate ";
  // Later letters rank higher: 'z' gets 1, 'e' 26 and the space 27. Bytes not listed stay at 0 and
  // count as rarest. The space also sets entry 0, which is why the zero byte gets its value only
  // afterwards.
  for (size_t i = 0; i < kRising.size(); ++i) frequency[kRising[i]] = frequency[kRising[i] & ~0x20] = i + 1;
  std::fill(frequency.begin() + 0xC0, frequency.end(), kRising.size());
  frequency[0] = 255;  // half of a UTF-16 text
  return frequency;
}();

// Calls `use` for each character that has the same capital.
template <class Use>
void EachCase(uint32_t character, Use use) {
  // `use` may get the same character twice, when capital and small are one. The callers only
  // gather differing bits, so a repeat changes nothing.
  uint32_t capital = UnicodeCharToUpper(character), small = UnicodeCharToLower(capital);
  use(capital);
  if (UnicodeCharToUpper(small) == capital) use(small);
  for (auto& letters : kSecondSmallLetters)
    if (small == letters.letter) use(letters.other);
}

// In UTF-8 the bytes 0x80 to 0xBF continue a character. The end of the text counts as a border
// too, so that a match may end there.
bool BeginsCharacter(std::string_view text, size_t at) { return at == text.size() || (text[at] & 0xC0) != 0x80; }

int64_t FindBytes(int64_t start, std::string_view source, std::string_view find) {
  if (source.empty()) return -1;
  // The start comes back as it was given, before any clamping, even if it lies outside the source.
  if (find.empty()) return start;
  size_t from = std::clamp<int64_t>(start, 0, source.size());
  int64_t found = umemcmp(source.substr(from), find);
  return found < 0 ? -1 : from + found;
}

// The first match at or behind a byte of a text; -1 when there is none.
int64_t Find(const string& text, const string& find, size_t start) {
  if (start >= text.Length()) return -1;
  TextSearch search = SearchFor(find, text, start);
  // Second bytes can look like first ones, so the walk has to set out from the border of the
  // character that holds `start`.
  if (KindOf(text) == TextKind::kDoubleByte) search.GoTo(CharacterAt(text.storage(), start).begin);
  return search.Next(start);
}

// In characters, except in double-byte text.
int64_t FindText(int64_t start, const string& source, const string& find) {
  if (source.empty()) return -1;
  if (find.empty()) return start;
  // Each character is one in UTF-8 too, but some are two in UTF-16.
  if (NeedsUTF16(source.Encoding()) && CanConvertText(source.Encoding(), kUTF8))
    return FindText(start, source.GetUTF8String(), ReadAsUTF8(find));
  start = std::max<int64_t>(start, 0);
  TextPair both = IsTelling(source.Encoding())
                      ? ConvertToSameEncoding(source, find, Unlabelled::kRead)
                      : TextPair{source, find, source.Encoding(), KindOf(source)};  // its positions are its own
  stringStorage* text = both.first.storage();
  bool countsCharacters = both.kind != TextKind::kDoubleByte;
  // Characters become bytes for the search and the hit becomes a character again. Looking for "a"
  // in the UTF-8 text "éa" hits byte 2, which is character 1, and StringInStr returns 2.
  int64_t found = Find(both.first, both.second, countsCharacters ? CharacterStart(text, start) : start);
  return found < 0 || !countsCharacters ? found : CharacterAt(text, found).number;
}
}  // namespace

// Converts the text in place, or returns false and leaves it as it was when characters would be
// lost.
bool ConvertWhole(string& text, uint32_t encoding) {
  if (text.Encoding() == encoding) return true;
  if (encoding == kUTF16) return text = text.GetUTF16String(), true;  // unlabelled bytes would break its units
  if (encoding == kUnknownEncoding && !ContainsASCII(text.Encoding())) encoding = GetSystemEncoding();
  string converted = ConvertEncoding(text, encoding);
  bool isUnicode = (encoding & 0xFF00) == 0x100;
  // A character that the encoding lacks is replaced on the way there, so converting back gives
  // other bytes than before. Unicode encodings skip this test.
  if (!isUnicode && converted.Encoding() != text.Encoding() && !text.ContainsOnlyASCII() &&
      ConvertText(converted, encoding, text.Encoding()).Bytes() != text.Bytes())
    return false;
  text = converted;
  return true;
}

TextSearch::TextSearch(std::string_view text, uint32_t encoding, const string& find)
    : encoding_(encoding), find_(find), kind_(KindOf(encoding)), tables_(SelectCharTables(encoding)) {
  if (!IsTelling(find.Encoding()) && encoding != kUnknownEncoding && !find.ContainsOnlyASCII())
    find_ = string(find.Bytes(), EncodingToRead(find));
  bool shareBytes = CommonEncoding(encoding, find_.Encoding(), false) != kUnknownEncoding;
  // What the text's encoding can't express can't occur in the text. what_ stays empty, and Next
  // then returns -1.
  if (!shareBytes && !ConvertWhole(find_, encoding)) return;
  text_ = text;
  what_ = find_.Bytes();
  if (kind_ == TextKind::kUTF16) what_.remove_suffix(what_.size() % 2);
  if (what_.empty()) return;
  if (kind_ == TextKind::kDoubleByte) {
    UseCapitals(0);
  } else {
    // The rarest byte of each half is tested, as two bytes far apart seldom fit by chance. For
    // "queen" these are the 'q' of "que" and the 'n' of "en". A single byte serves as both
    // samples.
    size_t half = (what_.size() + 1) / 2;
    first_ = TakeSample(0, half);
    second_ = TakeSample(std::min(half, what_.size() - 1), what_.size());
  }
}

// For double-byte text `character` must be the first byte of a character. Dropping the piece makes
// the next search read afresh from there.
void TextSearch::GoTo(size_t character) {
  character_ = pieceStart_ = character;
  piece_ = string();
}

void TextSearch::UseCapitals(size_t start) {
  find_ = Uppercase(string(what_, encoding_));
  // what_ pointed into the old find_, so it must be set again.
  what_ = find_.Bytes();
  inCapitals_ = true;
  pieceStart_ = start;
}

// Searches the text in pieces turned into capitals. A place in a piece is used as a place in the
// text, so capitals must take as many bytes as the letters they replace.
int64_t TextSearch::NextInCapitals(size_t start) {
  start = std::max(start, pieceStart_);  // before that there is no match any more
  for (;;) {
    size_t pieceEnd = pieceStart_ + piece_.Length();
    if (start + what_.size() <= pieceEnd) {
      int64_t found = FindBytes(start - pieceStart_, piece_.Bytes(), what_);
      while (found >= 0 && !IsWhole(pieceStart_ + found)) found = FindBytes(found + 1, piece_.Bytes(), what_);
      if (found >= 0) return pieceStart_ + found;
      // Goes on at the first place whose match would run past this piece. With a piece ending at
      // 100 and 4 bytes to find, place 96 was still covered and 97 is next.
      start = pieceEnd + 1 - what_.size();
    }
    if (start + what_.size() > text_.size()) return -1;
    WalkTo(start);
    // A piece must begin with a whole character, or its bytes would be paired wrongly when they
    // are turned into capitals.
    pieceStart_ = kind_ == TextKind::kDoubleByte ? character_ : start;
    if (kind_ == TextKind::kUTF16) pieceStart_ += start % 2;
    start = std::max(start, pieceStart_);
    // Pieces start small, so an early hit costs little, and double up to 65536 bytes. The extra
    // length taken below leaves room for a match in even the smallest piece.
    pieceSize_ = std::min<size_t>(pieceSize_ * 2, 1 << 16);
    piece_ = Uppercase(string(text_.substr(pieceStart_, pieceSize_ + 2 * what_.size()), encoding_));
    if (piece_.empty()) return -1;  // the end, or no memory
  }
}

TextSearch::Sample TextSearch::TakeSample(size_t begin, size_t end) const {
  auto isRarer = [](uint8_t a, uint8_t b) { return kFrequency[a] < kFrequency[b]; };
  size_t at = std::min_element(what_.begin() + begin, what_.begin() + end, isRarer) - what_.begin();
  uint8_t caseBits = CaseBits(at);
  // Setting the case bits makes both cases equal: 'Q' (0x51) and 'q' (0x71) both give 0x71 with
  // the bits 0x20.
  return {at, caseBits, static_cast<uint8_t>(what_[at] | caseBits)};
}

// The bits by which the bytes that match this one differ.
uint8_t TextSearch::CaseBits(size_t at) const {
  uint8_t byte = what_[at];
  if (kind_ == TextKind::kUTF16) {
    uint32_t unit = UTF16Units(what_)[at / 2], differences = 0;
    EachCase(unit, [&](uint32_t other) { differences |= unit ^ other; });
    // The high byte comes first, so odd offsets hold the low one.
    return at % 2 ? differences : differences >> 8;
  }
  if (kind_ == TextKind::kUTF8) {
    if (byte < 0x80) return (byte | 0x20) >= 'a' && (byte | 0x20) <= 'z' ? 0x20 : 0;
    size_t begin = BackupUTF8(what_, at + 1, 1);
    uint8_t differences = 0;
    EachCase(UTF8Decode(what_.substr(begin)), [&](uint32_t other) {
      char bytes[5];
      // Another case may take fewer bytes, and then it has none at this offset to compare. For é
      // (C3 A9) and É (C3 89) the second bytes differ by 0x20 and the first not at all.
      if (at - begin < UTF8Encode(other, bytes)) differences |= byte ^ bytes[at - begin];
    });
    return differences;
  }
  return tables_.caseBits[byte];
}

size_t TextSearch::CharacterEnd(size_t character) const {
  // A lead byte at the very end has no partner, so the character stops with the text.
  return std::min(character + 1 + tables_.leadByte[static_cast<uint8_t>(text_[character])], text_.size());
}

// Walks only forward and may step over `at`, when that is the second byte of a character. Places
// must therefore be asked for in rising order, or GoTo called first.
void TextSearch::WalkTo(size_t at) {
  if (kind_ == TextKind::kDoubleByte)
    while (character_ < at) character_ = CharacterEnd(character_);
}

bool TextSearch::IsWhole(size_t at) {
  size_t end = at + what_.size();
  switch (kind_) {
    case TextKind::kUTF8:
      return BeginsCharacter(text_, at) && BeginsCharacter(text_, end);
    case TextKind::kUTF16:
      return at % 2 == 0;
    case TextKind::kDoubleByte: {
      WalkTo(at);
      // In the bytes 83 41 41, where 83 is a lead byte, an "A" (41) seems to be at 1, but the walk
      // goes from 0 to 2. Only the one at 2 is real.
      if (character_ != at) return false;
      size_t last = at;
      while (last < end) last = CharacterEnd(last);
      return last == end;
    }
    default:
      return true;
  }
}

// The samples only show where a match is possible; this compares the whole length. The comparing
// functions return 0 for equal texts, hence the negation.
bool TextSearch::HasSameCapitals(size_t at) const {
  std::string_view found = text_.substr(at, what_.size());
  if (kind_ == TextKind::kUTF8) return !UTF8StringCompare(found, what_, true);
  if (kind_ == TextKind::kUTF16) return !UCS2StringCompare(found, what_, true);
  return std::equal(found.begin(), found.end(), what_.begin(),
                    [&](uint8_t a, uint8_t b) { return tables_.uppercase[a] == tables_.uppercase[b]; });
}

bool TextSearch::Begin(size_t start) {
  found_ = Next(start);
  // Set after the search, since Next returns found_ at once when it is asked for start_. Set
  // earlier, it would hand back the old answer.
  start_ = start;
  return found_ >= 0;
}

int64_t TextSearch::Next(size_t start) {
  if (start == start_) return found_;
  if (what_.empty() || start + what_.size() > text_.size()) return -1;
  if (inCapitals_) return NextInCapitals(start);
  size_t end = text_.size() - what_.size() + 1;  // of the places where it can begin
  // With fewer than 16 places a block of 16 would read past the text, so they are tested one by
  // one.
  if (end < 16) {
    auto has = [&](const Sample& sample, size_t at) {
      return (static_cast<uint8_t>(text_[at + sample.at]) | sample.caseBits) == sample.value;
    };
    for (size_t at = start; at < end; ++at)
      if (has(first_, at) && has(second_, at) && IsWhole(at) && HasSameCapitals(at)) return at;
    return -1;
  }
  auto each = [](uint8_t byte) { return _mm_set1_epi8(static_cast<char>(byte)); };
  const __m128i bits1 = each(first_.caseBits), value1 = each(first_.value);
  const __m128i bits2 = each(second_.caseBits), value2 = each(second_.value);
  const char *text1 = text_.data() + first_.at, *text2 = text_.data() + second_.at;
  for (size_t at = start; at < end; at += 16) {
    // The last block is moved back to stay inside the text, and the shift below clears the places
    // already tested. With 20 places the second block begins at 4 instead of 16, and its first 12
    // bits are dropped.
    size_t block = std::min(at, end - 16);
    auto load = [&](const char* text) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(text + block)); };
    __m128i has1 = _mm_cmpeq_epi8(_mm_or_si128(load(text1), bits1), value1);
    __m128i has2 = _mm_cmpeq_epi8(_mm_or_si128(load(text2), bits2), value2);
    unsigned places = _mm_movemask_epi8(_mm_and_si128(has1, has2)) & ~0u << (at - block);
    for (; places; places &= places - 1) {
      size_t place = block + std::countr_zero(places);
      if (!IsWhole(place)) continue;
      if (HasSameCapitals(place)) return place;
      compared_ += what_.size();
      // Full comparisons that fail add up over all calls. Beyond about 16 times the text's length,
      // capitals are cheaper: with 1000 bytes of text and 100 to find, that is the 161st failure.
      if (compared_ / 16 > text_.size() && (kind_ != TextKind::kSingleByte || ContainsASCII(encoding_))) {
        UseCapitals(place);
        return Next(place + 1);
      }
    }
  }
  return -1;
}

TextSearch SearchFor(const string& find, const string& text, size_t start) {
  if (IsTelling(text.Encoding()) || find.ContainsOnlyASCII()) return {text.Bytes(), text.Encoding(), find};
  if (!IsTelling(find.Encoding()) && EncodingToRead(find) != kUTF8) {
    // Programs mark places among received bytes by others, such as Chr(200). One alone is no letter.
    TextSearch marks(text.Bytes(), kUnknownEncoding, find);
    // The search is returned with its first answer, so the caller's Next(start) doesn't repeat it.
    if (marks.Begin(start) || find.Length() == 1) return marks;
    return {text.Bytes(), EncodingToRead(text), find};
  }
  TextSearch search(text.Bytes(), kUTF8, find);
  // Unlabelled text is tried as UTF-8 first. The system's encoding gets its turn only if that
  // finds nothing and the text itself reads that way.
  if (search.Begin(start) || EncodingToRead(text) != GetSystemEncoding()) return search;
  return {text.Bytes(), GetSystemEncoding(), find};
}

// Counts bytes from 0 and, unlike FindText, leaves the source in its own encoding, so the result
// can be used on its bytes directly.
int InStr(int start, const string& source, const string& find) {
  if (source.empty()) return -1;
  return find.empty() ? start : Find(source, find, std::max(start, 0));
}
int InStrB(int start, const string& source, const string& find) {
  return FindBytes(start, source.Bytes(), find.Bytes());
}

QZ_EXPORT int32_t StringInStr(int32_t start, stringStorage* source, stringStorage* find) {
  // Widened before subtracting, as INT32_MIN - 1 doesn't fit an int32_t. Adding 1 turns the -1 for
  // no match into 0.
  return FindText(int64_t{start} - 1, string(source), string(find)) + 1;
}
QZ_EXPORT int32_t StringExtendsInStr(stringStorage* source, int32_t start, stringStorage* find) {
  return StringInStr(start, source, find);
}

QZ_EXPORT int32_t StringDBCSInStr(int32_t start, stringStorage* source, stringStorage* find) {
  const bool isDoubleByte = KindOf(source) == TextKind::kDoubleByte && !NeedsUTF16(EncodingOf(source));
  // StringInStr counts double-byte text in bytes. Only when the font's tables are double-byte too
  // does the code below count its characters instead.
  if (!SelectFontCharTables().doubleByte || !isDoubleByte || !Length(find)) return StringInStr(start, source, find);
  size_t from = CharacterStart(source, int64_t{start} - 1);
  int found = InStr(static_cast<int>(from), string(source), string(find));
  return found < 0 ? 0 : CharacterAt(source, found).number + 1;
}

QZ_EXPORT int32_t StringInStrB(int32_t start, stringStorage* source, stringStorage* find) {
  return FindBytes(int64_t{start} - 1, Bytes(source), Bytes(find)) + 1;
}
QZ_EXPORT int32_t StringExtendsInStrB(stringStorage* source, int32_t start, stringStorage* find) {
  return StringInStrB(start, source, find);
}
}  // namespace qz
