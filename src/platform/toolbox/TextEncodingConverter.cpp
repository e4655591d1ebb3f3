/*
 * Converts text between encodings by way of UTF-16 in the machine's order: one codec decodes a
 * portion of units, and another encodes it, until the text is used up. UTF-8, UTF-16 and
 * single-byte sets have codecs here, Johab gets its table from iconv, and ICU serves the rest.
 * Codecs are made at the first request and kept in maps without a lock; they carry state from
 * portion to portion, so conversions mustn't overlap. ConvertText first tries without loss and
 * starts again with substitutes if that fails. The other functions count, compose and split
 * characters, or translate between codes and Internet names.
 */
#include "platform/toolbox/TextEncodingConverter.h"

#include <iconv.h>
#include <strings.h>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/unorm2.h>
#include <unicode/uset.h>
#include <unicode/utf.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "platform/Substitutes.h"
#include "platform/toolbox/CharacterSets.h"

namespace qz {
namespace {
struct CharacterSet {
  uint16_t code;
  const char* name;  // as ICU knows it
};
// A name may stand here several times, and the order matters then: FindInternetName searches from
// the end, so Shift_JIS is answered with 0xA01, not with 0x420 or 1. The way from code to name is
// unambiguous.
constexpr CharacterSet kCharacterSets[] = {
    // Mac, by script
    {0, "macintosh"},
    {1, "Shift_JIS"},
    {2, "Big5"},
    {3, "EUC-KR"},
    {6, "x-mac-greek"},
    {7, "x-mac-cyrillic"},
    {25, "GB2312"},
    {29, "x-mac-centraleurroman"},
    {35, "x-mac-turkish"},
    // ISO 8859
    {0x201, "ISO-8859-1"},
    {0x202, "ISO-8859-2"},
    {0x203, "ISO-8859-3"},
    {0x204, "ISO-8859-4"},
    {0x205, "ISO-8859-5"},
    {0x206, "ISO-8859-6"},
    {0x207, "ISO-8859-7"},
    {0x208, "ISO-8859-8"},
    {0x209, "ISO-8859-9"},
    {0x20A, "ISO-8859-10"},
    {0x20B, "ISO-8859-11"},
    {0x20D, "ISO-8859-13"},
    {0x20E, "ISO-8859-14"},
    {0x20F, "ISO-8859-15"},
    // DOS
    {0x400, "ibm-437"},
    {0x405, "ibm-737"},
    {0x406, "ibm-775"},
    {0x410, "ibm-850"},
    {0x411, "ibm-851"},
    {0x412, "ibm-852"},
    {0x413, "ibm-855"},
    {0x414, "ibm-857"},
    {0x415, "ibm-860"},
    {0x416, "ibm-861"},
    {0x417, "ibm-862"},
    {0x418, "ibm-863"},
    {0x419, "ibm-864"},
    {0x41A, "ibm-865"},
    {0x41B, "ibm-866"},
    {0x41C, "ibm-869"},
    {0x41D, "windows-874"},
    {0x420, "Shift_JIS"},
    {0x421, "windows-936"},
    {0x422, "windows-949"},
    {0x423, "windows-950"},
    // Windows
    {0x500, "windows-1252"},
    {0x501, "windows-1250"},
    {0x502, "windows-1251"},
    {0x503, "windows-1253"},
    {0x504, "windows-1254"},
    {0x505, "windows-1255"},
    {0x506, "windows-1256"},
    {0x507, "windows-1257"},
    {0x508, "windows-1258"},
    // ASCII and the national standards
    {0x600, "US-ASCII"},
    {0x631, "GBK"},
    {0x632, "GB18030"},
    {0x820, "ISO-2022-JP"},
    {0x821, "ISO-2022-JP-2"},
    {0x822, "ISO-2022-JP-1"},
    {0x830, "ISO-2022-CN"},
    {0x831, "ISO-2022-CN-EXT"},
    {0x840, "ISO-2022-KR"},
    {0x920, "EUC-JP"},
    {0x930, "GB2312"},
    {0x931, "EUC-TW"},
    {0x940, "EUC-KR"},
    // what the Internet uses besides
    {0xA01, "Shift_JIS"},
    {0xA02, "KOI8-R"},
    {0xA03, "Big5"},
    {0xA05, "HZ-GB-2312"},
    {0xA06, "Big5-HKSCS"},
    {0xA08, "KOI8-U"},
};

bool IsUnicode(uint32_t encoding) { return IsUnicodeBase(GetTextEncodingBase(encoding)); }
constexpr uint32_t kFormUTF8 = 2, kJohab = 0x510;

// Texts pass in portions of UTF-16 units, in the machine's order, which stay in the processor's cache.
constexpr size_t kPortion = 1024;
constexpr size_t kMostBytes = 8;  // that a unit can need in any encoding

// Convert calls Begin before each text, then Decode and Encode in turn until the text is empty,
// with `last` set for the final portion. If a text is converted to its own encoding, one object
// serves both sides, so the state of decoding must stay apart from that of encoding.
class Codec {
 public:
  virtual ~Codec() = default;
  virtual void Begin(char /*lossByte*/) {}
  virtual USet* Characters() { return nullptr; }  // that the encoding has, for the caller to close; null: all
  // Takes characters off the front of the text: at most kPortion units, and at least one byte.
  virtual size_t Decode(std::string_view& text, char16_t* units) = 0;
  // Answers the number of bytes. A surrogate pair comes in one piece. The units may be changed.
  virtual size_t Encode(char16_t* units, size_t count, bool last, char* bytes) = 0;
  virtual size_t MostUnits(size_t length) const { return length; }
  // The worst case, from which Convert decides whether a portion may go straight into the caller's
  // buffer. Too low an answer would let Encode write past its end.
  virtual size_t MostBytes(size_t units) const = 0;

  // Encode only ever sets it; Convert clears it before a text. ICUCodec hands its address to ICU,
  // so such a codec must stay where it was made.
  bool hasLost = false;  // a character that the encoding lacks
};

// Most texts are mostly ASCII, so characters are looked at by eights. These answer how many ASCII characters lead.
int EarlierZeros(uint64_t word) {  // bits, from the byte that comes first in memory
  // The first byte in memory holds the lowest bits on a little-endian machine, and the highest on
  // a big-endian one. A word of zeros gives 64, which the callers turn into "all of them".
  return std::endian::native == std::endian::little ? std::countr_zero(word) : std::countl_zero(word);
}
// Reads eight bytes in any case, so the caller must have that many. The mask keeps the top bit of
// each: for "ab\xE9" and whatever follows, the first one set is bit 23 on a little-endian machine,
// and 23 / 8 = 2 characters lead.
size_t LeadingASCII(const char* bytes) {
  uint64_t eight;
  memcpy(&eight, bytes, 8);
  return EarlierZeros(eight & 0x8080808080808080) / 8;
}
size_t LeadingASCII(const char16_t* units) {
  uint64_t four[2];
  memcpy(four, units, 16);
  // A unit is ASCII if its upper nine bits are zero. The second word counts only when the first
  // has nothing else in its four units.
  int first = EarlierZeros(four[0] & 0xFF80FF80FF80FF80) / 16;
  return first < 4 ? first : 4 + EarlierZeros(four[1] & 0xFF80FF80FF80FF80) / 16;
}
using EightBytes = uint8_t __attribute__((vector_size(8)));
using EightUnits = uint16_t __attribute__((vector_size(16)));
void CopyEight(const char* bytes, char16_t* units) {
  EightBytes narrow;
  memcpy(&narrow, bytes, 8);
  EightUnits wide = __builtin_convertvector(narrow, EightUnits);
  memcpy(units, &wide, 16);
}
// Drops the upper half of each unit, so the result is good only for the ASCII that leads. Callers
// advance by just that many and write over the rest.
void CopyEight(const char16_t* units, char* bytes) {
  EightUnits wide;
  memcpy(&wide, units, 16);
  EightBytes narrow = __builtin_convertvector(wide, EightBytes);
  memcpy(bytes, &narrow, 8);
}

class UTF8Codec : public Codec {
  size_t Decode(std::string_view& text, char16_t* units) override {
    const char* bytes = text.data();
    size_t length = text.size(), read = 0, count = 0;
    // Sixteen units are written below before it is known how many of them count, so there must be
    // room for all of them, even near the end of the portion.
    while (read < length && count <= kPortion - 16) {
      size_t start = read;
      if (length - read >= 16) {
        CopyEight(bytes + read, units + count);
        CopyEight(bytes + read + 8, units + count + 8);
        size_t copied = LeadingASCII(bytes + read);
        if (copied == 8) copied += LeadingASCII(bytes + read + 8);
        read += copied, count += copied;
        if (copied == 16) continue;
      }
      // Well-formed characters of two and three bytes, and what is short between them: a blank, a comma. ICU takes what
      // is rarer.
      while (length - read >= 3 && count <= kPortion - 16) {
        uint32_t first = static_cast<uint8_t>(bytes[read]);
        // Flipping the top bit turns a proper continuation byte into its six bits, 0 to 0x3F, and
        // anything else into 0x40 or more. One comparison then both checks and decodes. For E2 82
        // AC these are 0x02 and 0x2C, and the unit becomes 0x2000 | 0x80 | 0x2C = 0x20AC.
        uint32_t second = static_cast<uint8_t>(bytes[read + 1]) ^ 0x80;
        uint32_t third = static_cast<uint8_t>(bytes[read + 2]) ^ 0x80;
        uint32_t unit;
        if (first >= 0xC2 && first < 0xE0) {
          if (second >= 0x40) break;
          unit = (first & 0x1F) << 6 | second;
          read += 2;
        } else if (first < 0x80) {
          // After the flip, a set top bit means ASCII. Three such characters in a row are reason
          // to go back to copying by sixteens.
          if (second & third & 0x80) break;
          unit = first;
          read += 1;
        } else {
          unit = (first & 0xF) << 12 | second << 6 | third;
          // Turns away other first bytes, broken continuations, characters written longer than
          // needed and halves of surrogate pairs. Nothing has been read yet, so ICU sees the
          // character from its start.
          if ((first & 0xF0) != 0xE0 || (second | third) >= 0x40 || unit < 0x800 || U_IS_SURROGATE(unit)) break;
          read += 3;
        }
        units[count++] = static_cast<char16_t>(unit);
      }
      // Neither way got any further, so one character is taken here whatever it is: malformed
      // bytes become U+FFFD, and four bytes become a surrogate pair. Without this step the outer
      // loop could stand still.
      if (read == start) {
        UChar32 character;
        U8_NEXT_OR_FFFD(bytes, read, length, character);
        U16_APPEND_UNSAFE(units, count, character);
      }
    }
    text.remove_prefix(read);
    return count;
  }
  size_t Encode(char16_t* units, size_t count, bool, char* bytes) override {
    auto* out = reinterpret_cast<uint8_t*>(bytes);
    size_t read = 0, written = 0;
    while (read < count) {
      if (count - read >= 8) {
        CopyEight(units + read, bytes + written);
        size_t copied = LeadingASCII(units + read);
        read += copied, written += copied;
        if (copied == 8) continue;
      }
      // Stays with single characters until ASCII comes again, since trying eight at once would
      // gain nothing before that. Half of a surrogate pair without the other is written as U+FFFD.
      do {
        UChar32 character;
        U16_NEXT_OR_FFFD(units, read, count, character);
        U8_APPEND_UNSAFE(out, written, character);
      } while (read < count && units[read] >= 0x80);
    }
    return written;
  }
  // A unit by itself needs three bytes at most; a surrogate pair needs four, but counts as two
  // units.
  size_t MostBytes(size_t units) const override { return units * 3; }
};

class UTF16Codec : public Codec {
 public:
  explicit UTF16Codec(std::endian order) : swaps_(order != std::endian::native) {}

 private:
  size_t Decode(std::string_view& text, char16_t* units) override {
    size_t count = std::min(text.size() / 2, kPortion);
    if (count == 0) {  // half a unit at the end
      text = {};
      units[0] = 0xFFFD;
      return 1;
    }
    Copy(text.data(), units, count);
    text.remove_prefix(count * 2);
    return count;
  }
  size_t Encode(char16_t* units, size_t count, bool, char* bytes) override {
    Copy(units, bytes, count);
    return count * 2;
  }
  // Rounded up for the odd byte, which Decode answers with a unit of its own: five bytes give
  // three units.
  size_t MostUnits(size_t length) const override { return (length + 1) / 2; }
  size_t MostBytes(size_t units) const override { return units * 2; }

  void Copy(const void* from, void* to, size_t count) const {
    if (!swaps_) return void(memcpy(to, from, count * 2));
    auto* source = static_cast<const char*>(from);
    auto* target = static_cast<char*>(to);
    for (; count >= 8; count -= 8, source += 16, target += 16) {
      EightUnits eight;
      memcpy(&eight, source, 16);
      // The shifts stay within each unit of 16 bits, so its two bytes change places: 0x4100
      // becomes 0x0041.
      eight = eight << 8 | eight >> 8;
      memcpy(target, &eight, 16);
    }
    for (; count; --count, source += 2, target += 2) {
      target[0] = source[1];
      target[1] = source[0];
    }
  }

  bool swaps_;
};

using CharacterTable = std::array<char16_t, 256>;  // by byte; U+FFFD is none

class SingleByteCodec : public Codec {
 public:
  // Builds the way back from the table. Where several bytes mean the same ASCII character, the
  // lowest keeps it; of any other character the last byte wins. The quick copying of ASCII is
  // allowed only if all of the first 128 bytes stand for themselves.
  explicit SingleByteCodec(const CharacterTable& characters) : characters_(characters) {
    for (int byte = 0; byte < 256; ++byte) {
      char16_t character = characters_[byte];
      hasASCII_ &= byte >= 128 || character == byte;
      if (character != 0xFFFD && !(character < 128 && bytes_[character]))
        bytes_[character] = static_cast<uint8_t>(byte);
      if (u_getCombiningClass(character)) mostParts_ = 3;
    }
  }

 private:
  void Begin(char lossByte) override { lossByte_ = lossByte; }
  USet* Characters() override {
    USet* characters = uset_openEmpty();
    for (char16_t each : characters_) uset_add(characters, each);
    // Bytes without a character have put this one in, but the set can't write it.
    uset_remove(characters, 0xFFFD);
    return characters;
  }
  size_t Decode(std::string_view& text, char16_t* units) override {
    size_t count = std::min(text.size(), kPortion), i = 0;
    const char* bytes = text.data();
    while (i < count) {
      if (hasASCII_ && count - i >= 8 && LeadingASCII(bytes + i) == 8) {
        CopyEight(bytes + i, units + i);
        i += 8;
        continue;
      }
      // Takes eight at most through the table before ASCII is looked for again; the last few of a
      // portion come this way, too.
      for (size_t end = std::min(count, i + 8); i < end; ++i) units[i] = characters_[static_cast<uint8_t>(bytes[i])];
    }
    text.remove_prefix(count);
    return count;
  }
  size_t Encode(char16_t* units, size_t count, bool, char* bytes) override {
    size_t read = 0, written = 0;
    bool lost = false;
    while (read < count) {
      if (hasASCII_ && count - read >= 8) {
        CopyEight(units + read, bytes + written);
        size_t copied = LeadingASCII(units + read);
        read += copied, written += copied;
        if (copied == 8) continue;
      }
      UChar32 character;
      U16_NEXT(units, read, count, character);
      uint8_t byte = character < 0x10000 ? bytes_[character] : 0;
      // Zero is also the proper byte for U+0000, which therefore isn't lost. A surrogate pair has
      // been read as one character and leaves a single loss byte.
      const bool isLost = !byte && character;
      lost |= isLost;
      bytes[written++] = isLost ? lossByte_ : static_cast<char>(byte);
    }
    hasLost |= lost;
    return written;
  }
  size_t MostBytes(size_t units) const override { return units * mostParts_; }

  CharacterTable characters_;
  bool hasASCII_ = true;
  size_t mostParts_ = 1;                  // of a letter, where accents have bytes of their own
  std::array<uint8_t, 0x10000> bytes_{};  // 0 for what the set lacks
  char lossByte_ = '?';
};

// Korean in one or two bytes, as DOS and Windows also wrote it. Only the C library knows it; each pair is asked for
// once.
class JohabCodec : public Codec {
 public:
  // Where the C library lacks this encoding, the tables stay empty and isKnown() is false, and
  // MakeCodec then answers that there is no codec.
  JohabCodec() {
    iconv_t converter = iconv_open("UTF-8", "JOHAB");
    isKnown_ = converter != iconv_t(-1);
    for (uint32_t pair = 0x8431; isKnown_ && pair <= 0xF9FE; ++pair) {
      char bytes[] = {static_cast<char>(pair >> 8), static_cast<char>(pair)}, utf8[8];
      char *from = bytes, *to = utf8;
      size_t left = 2, room = sizeof utf8;
      if (iconv(converter, &from, &left, &to, &room) != 0 || to - utf8 != 3) continue;
      int32_t i = 0, character;
      U8_NEXT(utf8, i, 3, character);
      if (character < 0x80) continue;
      characters_[pair] = static_cast<char16_t>(character);
      beginsPair_[pair >> 8] = true;
      pairs_[character] = static_cast<uint16_t>(pair);
    }
    if (isKnown_) iconv_close(converter);
  }
  bool isKnown() const { return isKnown_; }

 private:
  void Begin(char lossByte) override { lossByte_ = lossByte; }
  USet* Characters() override {
    // ASCII passes through without the table, so it has to be added by hand.
    USet* characters = uset_open(0, 0x7F);
    for (char16_t each : characters_)
      if (each) uset_add(characters, each);
    return characters;
  }
  size_t Decode(std::string_view& text, char16_t* units) override {
    size_t count = 0, read = 0;
    while (read < text.size() && count < kPortion) {
      uint8_t first = text[read++];
      char16_t character = first < 0x80 ? first : 0xFFFD;
      if (first >= 0x80 && read < text.size()) {
        const uint8_t second = text[read];
        const char16_t found = characters_[first << 8 | second];
        if (found) character = found;
        // Tells whether the second byte is used up as well. An unknown pair that looks like one is
        // swallowed whole and leaves one U+FFFD; otherwise the second byte is read again by
        // itself. So 0x88 before a blank gives U+FFFD, and the blank survives.
        read += found || (beginsPair_[first] && second >= 0x31);  // one that means nothing is a character, too
      }
      units[count++] = character;
    }
    text.remove_prefix(read);
    return count;
  }
  size_t Encode(char16_t* units, size_t count, bool, char* bytes) override {
    size_t written = 0;
    for (size_t read = 0; read < count;) {
      UChar32 character;
      U16_NEXT(units, read, count, character);
      uint16_t pair = character < 0x10000 ? pairs_[character] : 0;
      if (pair) bytes[written++] = static_cast<char>(pair >> 8);
      const bool isLost = !pair && character >= 0x80;
      hasLost |= isLost;
      bytes[written++] = isLost ? lossByte_ : static_cast<char>(pair ? pair : character);
    }
    return written;
  }
  size_t MostBytes(size_t units) const override { return units * 2; }

  std::vector<char16_t> characters_ = std::vector<char16_t>(0x10000);
  std::vector<uint16_t> pairs_ = std::vector<uint16_t>(0x10000);
  std::array<bool, 256> beginsPair_{};
  bool isKnown_;
  char lossByte_ = '?';
};

// Everything else. Some of ICU's tables exchange three control characters, as IBM's machines do; here they keep their
// places.
class ICUCodec : public Codec {
 public:
  // Takes over the converter. Decoding a single byte shows whether its table exchanges the control
  // characters: 0x1C comes out as 0x7F if it does. This must come while exchanges_ is still false,
  // or Decode would already undo what is looked for.
  explicit ICUCodec(UConverter* converter) : converter_(converter) {
    std::string_view text = "\x1C";
    char16_t units[kPortion];
    exchanges_ = Decode(text, units) == 1 && units[0] == 0x7F;
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setFromUCallBack(converter, NoteLoss, &hasLost, nullptr, nullptr, &error);
  }

 private:
  static void NoteLoss(const void* hasLost, UConverterFromUnicodeArgs* arguments, const UChar* units, int32_t count,
                       UChar32 character, UConverterCallbackReason reason, UErrorCode* error) {
    // ICU also calls this when a converter is reset or closed, with higher reasons, and then
    // nothing has been lost.
    if (reason <= UCNV_IRREGULAR) *static_cast<bool*>(const_cast<void*>(hasLost)) = true;
    UCNV_FROM_U_CALLBACK_SUBSTITUTE(nullptr, arguments, units, count, character, reason, error);
  }
  USet* Characters() override {
    USet* characters = uset_openEmpty();
    UErrorCode error = U_ZERO_ERROR;
    ucnv_getUnicodeSet(converter_.get(), characters, UCNV_ROUNDTRIP_SET, &error);
    return characters;
  }

  void Begin(char lossByte) override {
    // An earlier text may have ended within a character or a shifted state, which mustn't run into
    // this one.
    ucnv_reset(converter_.get());
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setSubstChars(converter_.get(), &lossByte, 1, &error);  // refused by UTF-32, which lacks nothing
  }
  size_t Decode(std::string_view& text, char16_t* units) override {
    size_t length = std::min(text.size(), kPortion / 2);  // leaves room for what an earlier portion began
    const char* bytes = text.data();
    char16_t* end = units;
    UErrorCode error = U_ZERO_ERROR;
    // The converter keeps a character that the portion cuts through and finishes it with the next
    // one. Only the last portion tells it that nothing follows, so that a remainder is given out
    // and not kept.
    ucnv_toUnicode(converter_.get(), &end, units + kPortion, &bytes, bytes + length, nullptr, length == text.size(),
                   &error);
    text.remove_prefix(length);
    // Undoes the table's exchange: ICU makes 0x7F of the byte 0x1C, and here that becomes 0x1C
    // again. Encode applies the opposite exchange beforehand, so both directions must be changed
    // together. Each unit is replaced once, hence the cycle of three doesn't go round further.
    if (exchanges_) Exchange(units, end, {0x1C, 0x7F, 0x1A}, {0x1A, 0x1C, 0x7F});
    return end - units;
  }
  size_t Encode(char16_t* units, size_t count, bool last, char* bytes) override {
    if (exchanges_) Exchange(units, units + count, {0x1A, 0x1C, 0x7F}, {0x1C, 0x7F, 0x1A});
    const char16_t* source = units;
    char* end = bytes;
    UErrorCode error = U_ZERO_ERROR;
    ucnv_fromUnicode(converter_.get(), &end, bytes + MostBytes(count), &source, units + count, nullptr, last, &error);
    return end - bytes;
  }
  size_t MostBytes(size_t units) const override {
    return (units + 10) * ucnv_getMaxCharSize(converter_.get());  // as ICU's macro, which ends at 2^31
  }

  static void Exchange(char16_t* begin, char16_t* end, std::array<char16_t, 3> from, std::array<char16_t, 3> to) {
    for (char16_t* unit = begin; unit < end; ++unit)
      if (auto found = std::find(from.begin(), from.end(), *unit); found != from.end())
        *unit = to[found - from.begin()];
  }

  struct Close {
    void operator()(UConverter* converter) const { ucnv_close(converter); }
  };
  std::unique_ptr<UConverter, Close> converter_;
  bool exchanges_ = false;
};

// Stands in front of one that lacks characters of a text.
class SubstitutingCodec : public Codec {
 public:
  // Johab has no name in ICU, and so no converter is passed on for it.
  SubstitutingCodec(Codec& codec, const char* name) : codec_(codec), substitutes_(codec.Characters(), Open(name)) {}

 private:
  static constexpr size_t kMostHeld = 32;

  static UConverter* Open(const char* name) {
    UErrorCode error = U_ZERO_ERROR;
    return name ? ucnv_open(name, &error) : nullptr;
  }
  void Begin(char lossByte) override {
    codec_.Begin(lossByte);
    held_.clear();
  }
  size_t Decode(std::string_view& text, char16_t* units) override { return codec_.Decode(text, units); }
  size_t Encode(char16_t* units, size_t count, bool last, char* bytes) override {
    held_.append(units, count);
    // A letter at the end of a portion is kept back with what follows it, as its accents may only
    // come with the next portion. The last portion keeps nothing.
    size_t end = last ? held_.size() : Substitutes::LastLetter(held_);  // whose accents may follow
    // Limits what is held between portions to 32 units, whatever the text looks like. MostBytes
    // relies on that, since these units come out together with the next portion.
    if (held_.size() - end > kMostHeld) end = held_.size();
    std::u16string ready = substitutes_.Apply(std::u16string_view(held_).substr(0, end));
    held_.erase(0, end);
    // The codec behind notes losses in its own hasLost, not in this one's. Convert is given this
    // codec only where losses are allowed, and doesn't look then.
    return codec_.Encode(ready.data(), ready.size(), last, bytes);
  }
  size_t MostBytes(size_t units) const override { return codec_.MostBytes(units + kMostHeld); }

  Codec& codec_;
  Substitutes substitutes_;
  std::u16string held_;
};

const CharacterDifferences* FindDifferences(uint32_t set) {
  for (const CharacterDifferences& each : kCharacterDifferences)
    if (each.code == set) return &each;
  return nullptr;
}

CharacterTable ReadTable(UConverter* converter) {
  CharacterTable characters;
  for (int byte = 0; byte < 256; ++byte) {
    char16_t unit[2];
    UErrorCode error = U_ZERO_ERROR;
    char source = static_cast<char>(byte);
    bool known = ucnv_toUChars(converter, unit, 2, &source, 1, &error) == 1 && U_SUCCESS(error);
    // ASCII bytes stand for themselves whatever ICU says, which also keeps control characters in
    // place. A byte counts as known only if it gives exactly one unit.
    characters[byte] = byte < 128 ? byte : known ? unit[0] : 0xFFFD;
  }
  return characters;
}

// Follows `like` down to a set that isn't described by differences, and lays each set's own runs
// over that on the way back. The chain must end: at 0 with ICU's Macintosh table, at any other
// code with plain ASCII, whose upper half is empty.
CharacterTable MakeTable(uint32_t set) {
  if (const CharacterDifferences* differences = FindDifferences(set)) {
    CharacterTable characters = MakeTable(differences->like);
    for (const CharacterRun& run : differences->runs) {
      std::u16string_view other = run.characters ? run.characters : u"";
      std::copy(other.begin(), other.end(), characters.begin() + run.first);
    }
    return characters;
  }
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(set == 0 ? "macintosh" : "US-ASCII", &error);
  CharacterTable characters = ReadTable(converter);
  ucnv_close(converter);
  return characters;
}

// The Unicode names stand by form and must keep that order. Other sets are found by their base
// alone, so variants share a name.
const char* NameOf(uint32_t encoding) {  // null: ICU doesn't know it
  constexpr const char* kForms[] = {"UTF-16BE", "UTF-7",    "UTF-8",    "UTF-32BE",
                                    "UTF-16BE", "UTF-16LE", "UTF-32BE", "UTF-32LE"};
  const uint32_t form = GetTextEncodingFormat(encoding);
  if (IsUnicode(encoding)) return form < std::size(kForms) ? kForms[form] : nullptr;
  for (const CharacterSet& set : kCharacterSets)
    if (set.code == GetTextEncodingBase(encoding)) return set.name;
  return nullptr;
}

// The codecs written here come before ICU, which gets the Unicode forms left over and the sets
// known to it by name. Sets described by differences are looked for first and never reach ICU by
// their own code.
std::unique_ptr<Codec> MakeCodec(uint32_t encoding) {
  if (IsUnicode(encoding)) {
    switch (GetTextEncodingFormat(encoding)) {
      case 0:
      case 4:
        return std::make_unique<UTF16Codec>(std::endian::big);
      case kFormUTF8:
        return std::make_unique<UTF8Codec>();
      case 5:
        return std::make_unique<UTF16Codec>(std::endian::little);
    }
  } else {
    uint32_t base = GetTextEncodingBase(encoding);
    if (FindDifferences(base)) return std::make_unique<SingleByteCodec>(MakeTable(base));
    if (base == kJohab) {
      auto made = std::make_unique<JohabCodec>();
      return made->isKnown() ? std::move(made) : nullptr;
    }
  }
  const char* name = NameOf(encoding);
  if (!name) return nullptr;
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(name, &error);
  if (U_FAILURE(error)) return nullptr;
  // A set of single bytes needs ICU only to read its table, and the converter is closed at once.
  // For longer characters the codec keeps the converter and closes it itself.
  if (ucnv_getMaxCharSize(converter) > 1) return std::make_unique<ICUCodec>(converter);
  auto made = std::make_unique<SingleByteCodec>(ReadTable(converter));
  ucnv_close(converter);
  return made;
}

// A failure is remembered as well, so an unknown encoding is tried only once. Nothing is ever
// removed, and callers may keep the pointer.
Codec* CodecOf(uint32_t encoding) {  // null when nobody knows it
  static auto& codecs = *new std::map<uint32_t, std::unique_ptr<Codec>>;
  auto [place, isNew] = codecs.try_emplace(encoding);
  if (isNew) place->second = MakeCodec(encoding);
  return place->second.get();
}

// Holds a reference to the plain codec, which works because CodecOf never gives one up.
Codec& SubstitutingCodecOf(uint32_t encoding) {  // which has a codec
  static auto& codecs = *new std::map<uint32_t, SubstitutingCodec>;
  return codecs.try_emplace(encoding, *CodecOf(encoding), NameOf(encoding)).first->second;
}

// Nothing where a character would be lost that mustn't.
std::optional<size_t> Convert(std::string_view text, Codec& source, Codec& target, std::span<char> buffer,
                              char lossByte, bool mayLose) {
  source.Begin(lossByte);
  target.Begin(lossByte);
  target.hasLost = false;
  char16_t units[1 + kPortion];
  // Beyond a portion there can be the unit held over, 32 from SubstitutingCodec and the 10 that
  // ICUCodec adds: 1067 in all, which is less than 1088.
  char spare[(kPortion + 64) * kMostBytes];
  size_t length = 0;
  bool held = false;  // the first half of a surrogate pair waits for the second
  while (!text.empty()) {
    size_t count = held + source.Decode(text, units + held);
    // If a portion of 1024 units ends with D83D, only 1023 are encoded; D83D moves to the front,
    // and the next portion is decoded behind it. At the end of the text no second half can come,
    // so a lone one is encoded as it is.
    held = !text.empty() && count && U16_IS_LEAD(units[count - 1]);
    size_t left = buffer.size() > length ? buffer.size() - length : 0;
    // Written in place only if the worst case fits. Otherwise the portion goes to the spare room,
    // and as much as fits is copied. The length grows by everything written, so a buffer that is
    // too small, or none, still yields the full length.
    char* bytes = left >= target.MostBytes(count) ? buffer.data() + length : spare;
    size_t written = target.Encode(units, count - held, text.empty(), bytes);
    if (!mayLose && target.hasLost) return std::nullopt;
    if (bytes == spare && left) memcpy(buffer.data() + length, spare, std::min(written, left));
    length += written;
    if (held) units[0] = units[count - 1];
  }
  return length;
}
}  // namespace

bool CanConvertText(uint32_t from, uint32_t to) { return CodecOf(from) && CodecOf(to); }

// Answers the byte where the character after the first `count` begins. If the text ends earlier,
// that is its length, and `count` becomes the number that there was. Where ICU has no converter,
// each byte passes for a character.
size_t SkipCharacters(std::string_view text, uint32_t encoding, int64_t& count) {
  static auto& converters = *new std::map<uint32_t, UConverter*>;
  auto [place, isNew] = converters.try_emplace(encoding);
  UErrorCode error = U_ZERO_ERROR;
  if (isNew) place->second = NameOf(encoding) ? ucnv_open(NameOf(encoding), &error) : nullptr;
  UConverter* const converter = place->second;
  if (!converter) return static_cast<size_t>(count = std::min(count, std::ssize(text)));

  constexpr int64_t kMost = 256, kMore = 8;  // units; the next character tells where the last one ends
  int64_t passed = 0;
  size_t begin = 0;
  for (;;) {
    char16_t units[kMost + kMore];
    int32_t places[kMost + kMore];
    char16_t* end = units;
    const char* from = text.data() + begin;
    error = U_ZERO_ERROR;
    ucnv_resetToUnicode(converter);
    // Notes for each unit the byte it came from, counted from `begin`. Eight units more than
    // wanted are asked for, so that a following character can show where the last one ended.
    ucnv_toUnicode(converter, &end, units + std::min(count - passed, kMost) + kMore, &from, text.data() + text.size(),
                   places, true, &error);
    int32_t last = 0;
    int64_t beforeLast = passed;
    for (const char16_t* unit = units; unit < end; ++unit) {
      if (U16_IS_TRAIL(*unit)) continue;
      const int32_t at = places[unit - units];
      if (passed == count) return begin + static_cast<size_t>(at);
      // When the room runs out, the last character may be incomplete, so the next round starts
      // from it again. Of 300 single bytes to skip, the first round reads 264 units and goes back
      // to byte 263, with 263 passed; the second finds the place at 263 + 37 = 300.
      if (at != last) last = at, beforeLast = passed;
      ++passed;
    }
    if (error != U_BUFFER_OVERFLOW_ERROR) break;
    passed = beforeLast;
    begin += static_cast<size_t>(last);
  }
  count = passed;
  return text.size();
}

std::optional<size_t> ConvertText(std::string_view text, uint32_t from, uint32_t to, char* buffer, size_t room,
                                  char lossByte) {
  Codec* source = CodecOf(from);
  Codec* target = CodecOf(to);
  if (!source || !target) return std::nullopt;
  const std::span<char> result(buffer, buffer ? room : 0);
  // Without a loss byte one pass is enough, as it may lose characters. With one, the first loss
  // ends the pass, and the text is converted again from its start with substitutes, over what is
  // already in the buffer.
  const std::optional<size_t> length = Convert(text, *source, *target, result, lossByte, !lossByte);
  return length ? length : Convert(text, *source, SubstitutingCodecOf(to), result, lossByte, true);
}

std::u16string ToUTF16(std::string_view utf8) {
  std::u16string units(utf8.size(), 0);  // never more than that
  auto size = ConvertText(utf8, 0x08000100, kHostUTF16, reinterpret_cast<char*>(units.data()), units.size() * 2);
  // The length is in bytes, two for each unit.
  units.resize(*size / 2);
  return units;
}

std::u16string UnitsOf(char32_t character) {
  if (character < 0x10000) return {static_cast<char16_t>(character)};
  // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that surrogate pairs don't count.
  // U+1F600 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 | 0x200 = 0xDE00.
  return {static_cast<char16_t>(0xD7C0 + (character >> 10)), static_cast<char16_t>(0xDC00 | (character & 0x3FF))};
}

// The reverse of UnitsOf, for a text that mustn't be empty. Half of a pair without the other is
// answered as it stands, so a caller's loop gets on by at least one unit.
char32_t TakeCharacter(std::u16string_view& units) {
  const char16_t first = units[0];
  const bool isPair = IsFirstHalf(first) && units.size() > 1 && IsSecondHalf(units[1]);
  const char32_t character = isPair ? 0x10000 + (char32_t{first & 0x3FFu} << 10 | (units[1] & 0x3FF)) : first;
  units.remove_prefix(1 + isPair);
  return character;
}

std::u16string ComposeText(std::u16string_view text) {
  std::u16string composed(text.size() * 3, 0);  // never more than that
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* composer = unorm2_getNFCInstance(&error);
  const int32_t length = unorm2_normalize(composer, text.data(), static_cast<int32_t>(text.size()), composed.data(),
                                          static_cast<int32_t>(composed.size()), &error);
  // A text that ICU can't compose is answered unchanged.
  if (U_FAILURE(error)) return std::u16string(text);
  composed.resize(static_cast<size_t>(length));
  return composed;
}

// An upper limit for setting up a buffer, not the exact length: ten bytes of a single-byte set may
// need thirty in UTF-8. It is 0 if either encoding is unknown.
size_t LongestConversion(size_t length, uint32_t from, uint32_t to) {
  Codec* source = CodecOf(from);
  Codec* target = CodecOf(to);
  return source && target ? target->MostBytes(source->MostUnits(length)) : 0;
}

namespace {
constexpr char kJohabName[] = "Johab";
constexpr const char* kUnicodeNames[] = {"UTF-16",   "UTF-7",    "UTF-8",    "UCS-4",  // by form
                                         "UTF-16BE", "UTF-16LE", "UTF-32BE", "UTF-32LE"};

// Several sets of the systems are read like one of the Internet's, which stand last.
std::optional<uint32_t> FindInternetName(std::string_view wanted) {
  // Compares the names that ICU itself gives its converters, so that any alias of the same
  // converter matches. `wanted` must already be such a name.
  auto isWanted = [&](const char* name) {
    UErrorCode error = U_ZERO_ERROR;
    const char* known = ucnv_getAlias(name, 0, &error);
    return known && known == wanted;
  };
  for (uint32_t form = 0; form < std::size(kUnicodeNames); ++form)
    if (isWanted(kUnicodeNames[form])) return CreateTextEncoding(0x100, 0, form);
  for (size_t i = std::size(kCharacterSets); i-- > 0;)
    if (isWanted(kCharacterSets[i].name)) return kCharacterSets[i].code;
  return std::nullopt;
}
}  // namespace

// Names that don't come from ICU's list are tried first, without regard to case. ICU then reduces
// an alias to its converter's own name, or knows nothing of it.
std::optional<uint32_t> TECGetTextEncodingFromInternetName(const char* name) {
  if (strcasecmp(name, kJohabName) == 0) return kJohab;
  for (const CharacterDifferences& each : kCharacterDifferences)
    if (strcasecmp(name, each.name) == 0) return each.code;
  UErrorCode error = U_ZERO_ERROR;
  const char* standard = ucnv_getAlias(name, 0, &error);
  return standard ? FindInternetName(standard) : std::nullopt;
}

const char* TECGetTextEncodingInternetName(uint32_t code) {
  const uint32_t form = GetTextEncodingFormat(code);
  if (IsUnicode(code)) return form < std::size(kUnicodeNames) ? kUnicodeNames[form] : nullptr;
  if (GetTextEncodingBase(code) == kJohab) return kJohabName;
  if (const CharacterDifferences* known = FindDifferences(GetTextEncodingBase(code))) return known->name;
  for (const CharacterSet& each : kCharacterSets) {
    if (each.code != GetTextEncodingBase(code)) continue;
    UErrorCode error = U_ZERO_ERROR;
    // The name usual in mail comes first, then the registered one; the table's own serves where
    // ICU has neither.
    for (const char* standard : {"MIME", "IANA"})
      if (const char* name = ucnv_getStandardName(each.name, standard, &error)) return name;
    return each.name;
  }
  return nullptr;
}
}  // namespace qz
