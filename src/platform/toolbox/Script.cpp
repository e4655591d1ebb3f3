/*
 * Answers questions about case, blanks and order in texts of one- and two-byte encodings by
 * converting them to Unicode and asking ICU. ScriptOf first turns the given encoding into one that
 * can be converted. For single characters, Characters builds a table per script on first use and
 * keeps it, so that later calls are lookups by the character's code; the case functions walk a
 * text through it with ChangeCase. CompareText uses no table: it converts both texts whole and
 * gives them to a collator.
 */
#include "platform/toolbox/Script.h"

#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <map>
#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr uint32_t kRoman = 0, kUSASCII = 0x600, kUnlabelled = 0xFFFF, kUTF32 = 0x0C000100;

// The encoding whose characters a text is read with.
uint32_t ScriptOf(uint32_t encoding) {
  // Replaced first, since the font's own encoding has to pass the two checks below as well.
  if (encoding == kUnlabelled) encoding = FontScript();
  if (IsUnicodeBase(GetTextEncodingBase(encoding))) return kRoman;
  return CanConvertText(encoding, kHostUTF16) ? encoding : kUSASCII;
}

// A character goes by its bytes as a number, the first one highest.
std::string_view Write(uint16_t code, char (&bytes)[2]) {
  bytes[0] = static_cast<char>(code >> 8);
  bytes[1] = static_cast<char>(code);
  // 0x41 gives the single byte 41, 0x8140 the bytes 81 40. The view points into the caller's
  // array, which must outlive it.
  return code < 256 ? std::string_view(bytes + 1, 1) : std::string_view(bytes, 2);
}

UChar32 Decode(uint16_t code, uint32_t script) {  // U_SENTINEL when its bytes make no character, or several
  char bytes[2];
  char16_t units[4];
  // The result is used unchecked, so script must be one that ScriptOf returned. The size counts
  // bytes, two for each unit.
  size_t size = *ConvertText(Write(code, bytes), script, kHostUTF16, reinterpret_cast<char*>(units), sizeof units);
  if (size == 2 && units[0] != 0xFFFD) return units[0];
  // Four bytes are either a surrogate pair, which is one character, or two separate characters,
  // which are refused.
  return size == 4 && U16_IS_LEAD(units[0]) ? U16_GET_SUPPLEMENTARY(units[0], units[1]) : U_SENTINEL;
}

// Whether a byte begins characters of two, also ones that the set has no meaning for.
bool BeginsTwo(char first, uint32_t script) {
  // UTF-32 takes four bytes a character, so 8 means that the three bytes were read as two
  // characters.
  auto makesTwo = [&](std::string_view text) { return ConvertText(text, script, kUTF32, nullptr, 0) == 8; };
  char pair[] = {first, '\xB0', '\n'};      // one character and the line feed
  char longer[] = {first, '\xB0', '\xA1'};  // in EUC some characters have three bytes
  // In EUC-JP 8F B0 A1 is one character, so longer gives 4 and 8F is not taken for the start of a
  // two-byte character.
  return makesTwo({pair, 3}) && makesTwo({longer, 3});
}

// A character's other case where the script has it in as many bytes, else the character itself.
uint16_t InCase(uint16_t code, UChar32 character, UChar32 other, uint32_t script) {
  if (other == character) return code;
  char16_t units[2];
  size_t count = 0;
  U16_APPEND_UNSAFE(units, count, other);
  uint8_t bytes[2];
  size_t size = *ConvertText({reinterpret_cast<char*>(units), count * 2}, kHostUTF16, script,
                             reinterpret_cast<char*>(bytes), sizeof bytes);
  // ChangeCase writes back as many bytes as it read, so a case of another length can't be used.
  if (size != (code < 256 ? 1 : 2)) return code;
  uint16_t found = size == 1 ? bytes[0] : bytes[0] << 8 | bytes[1];
  // The way back catches substitutes. The capital of the micro sign, B5 in Mac Roman, is a Greek
  // letter missing there; whatever byte came instead decodes to something else, and B5 stays.
  return Decode(found, script) == other ? found : code;
}

struct Character {
  uint16_t upper, lower;
  CharacterClass type;
};

// The table of one script, indexed by character code. Tables are never freed, so references to
// them stay good until the process ends.
class Characters {
 public:
  static const Characters& Of(uint32_t encoding) {
    static auto& known = *new std::map<uint32_t, std::unique_ptr<Characters>>;
    static const Characters* last = nullptr;  // some callers ask for each character of a text
    static uint32_t lastEncoding;
    // This comes before the shortcut below, because the current font may have changed since the
    // last call.
    if (encoding == kUnlabelled) encoding = FontScript();
    if (last && encoding == lastEncoding) return *last;
    uint32_t script = ScriptOf(encoding);
    // Encodings that ScriptOf reads alike share one table; those of Unicode use the one for Mac
    // Roman.
    auto& made = known[script];
    if (!made) made.reset(new Characters(script));
    last = made.get();
    lastEncoding = encoding;
    return *last;
  }

  const uint8_t* leadBytes() const { return leadBytes_; }
  uint16_t CodeAt(const char* text, size_t length) const {  // of the first character
    uint8_t first = text[0];
    // The text needs at least one byte. A lead byte at its very end counts as a character of one
    // byte. Lead bytes are 0x80 or higher, so codes of two bytes start at 0x8000 and can't be
    // confused with single ones.
    return leadBytes_[first] && length > 1 ? first << 8 | static_cast<uint8_t>(text[1]) : first;
  }
  const Character& operator[](uint16_t code) const { return characters_[code]; }

 private:
  explicit Characters(uint32_t script) {
    bool hasLeadBytes = false;
    for (int first = 0x80; first < 0x100; ++first) {
      if (Decode(first, script) != U_SENTINEL) continue;
      leadBytes_[first] = BeginsTwo(static_cast<char>(first), script);
      hasLeadBytes |= leadBytes_[first] != 0;
    }
    // Without lead bytes CodeAt stays below 0x100, so 256 entries are enough for any index it
    // gives.
    characters_.resize(hasLeadBytes ? 0x10000 : 0x100);
    for (size_t code = 0; code < characters_.size(); ++code) {
      // Needs leadBytes_ complete. For U_SENTINEL the ICU calls return it unchanged or say no, so
      // such a code keeps its value and is neither letter nor blank.
      UChar32 character = code < 0x100 || leadBytes_[code >> 8] ? Decode(code, script) : U_SENTINEL;
      characters_[code] = {InCase(code, character, u_toupper(character), script),
                           InCase(code, character, u_tolower(character), script),
                           {u_isUWhiteSpace(character) != 0, u_isalpha(character) != 0, u_isupper(character) != 0}};
    }
  }

  uint8_t leadBytes_[0x100] = {};
  std::vector<Character> characters_;
};

template <class Choose>
void ChangeCase(char* text, size_t length, uint32_t encoding, Choose choose) {
  const Characters& characters = Characters::Of(encoding);
  for (size_t i = 0; i < length;) {
    // choose runs once for each character, from first to last; TitlecaseText relies on that order.
    uint16_t code = characters.CodeAt(text + i, length - i), changed = choose(characters[code]);
    if (code >= 0x100) text[i++] = static_cast<char>(changed >> 8);
    text[i++] = static_cast<char>(changed);
  }
}

struct Units {
  // Without memory first is null and count 0, and CompareText then goes by the bytes. first must
  // stay declared before count, whose initializer uses it.
  Units(std::string_view text, uint32_t script)
      : first(new (std::nothrow) char16_t[text.size()]),
        count(first ? *ConvertText(text, script, kHostUTF16, reinterpret_cast<char*>(first.get()), text.size() * 2) / 2
                    : 0) {}
  std::unique_ptr<char16_t[]> first;
  size_t count;
};
}  // namespace

uint32_t GetApplicationTextEncoding() { return kRoman; }

void FillParseTable(uint8_t (&leadBytes)[256], uint32_t encoding) {
  std::copy_n(Characters::Of(encoding).leadBytes(), 256, leadBytes);
}

void UppercaseText(char* text, size_t length, uint32_t encoding) {
  ChangeCase(text, length, encoding, [](const Character& character) { return character.upper; });
}
void LowercaseText(char* text, size_t length, uint32_t encoding) {
  ChangeCase(text, length, encoding, [](const Character& character) { return character.lower; });
}
void TitlecaseText(char* text, size_t length, uint32_t encoding) {
  bool beginsWord = true;
  ChangeCase(text, length, encoding, [&](const Character& character) {
    // exchange returns whether the previous character was blank and stores whether this one is:
    // "o'neil" becomes "O'neil", as the apostrophe is no blank.
    return std::exchange(beginsWord, character.type.blank) ? character.upper : character.lower;
  });
}

CharacterClass CharacterType(std::string_view character, uint32_t encoding) {
  const Characters& characters = Characters::Of(encoding);
  return characters[characters.CodeAt(character.data(), character.size())].type;
}

bool IsWordCharacter(char32_t character) {
  const auto code = static_cast<UChar32>(character);
  // The masks add combining marks and connecting punctuation: U+0301 and the underscore belong to
  // a word, a hyphen doesn't.
  return u_isalnum(code) || (U_GET_GC_MASK(code) & (U_GC_M_MASK | U_GC_PC_MASK));
}

int CompareText(std::string_view first, std::string_view second, uint32_t encoding) {
  static UCollator* const order = [] {
    // The empty name selects ICU's root order, so the result doesn't depend on the user's locale.
    UErrorCode error = U_ZERO_ERROR;
    return ucol_open("", &error);
  }();
  int byBytes = first.compare(second);
  if (!byBytes) return 0;
  uint32_t script = ScriptOf(encoding);
  Units a(first, script), b(second, script);
  if (a.first && b.first)
    if (int found = ucol_strcoll(order, a.first.get(), a.count, b.first.get(), b.count)) return found;
  // Reached when the collator sees no difference or memory ran out. The bytes do differ here, so
  // the answer is never 0.
  return byBytes < 0 ? -1 : 1;
}
}  // namespace qz
