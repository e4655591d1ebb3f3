// Bringing texts into other encodings, and choosing one that two texts can share.
#pragma once
#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/KOVAstring.h"
#include "strings/TextKind.h"

namespace qz {
// What bytes without a label are beside a text whose characters aren't bytes: UTF-16, UTF-32 and the mail encodings.
enum class Unlabelled {
  kRaw,   // bytes, for joining and comparing
  kRead,  // characters as EncodingToRead tells, for searching and replacing, which would find halves otherwise
};

// The text in that encoding. Comes back as it is when either encoding is unknown or there is no such conversion. The
// last results are remembered, so that a label which is converted at each redraw costs nothing.
string ConvertEncoding(const string& text, uint32_t encoding, Unlabelled unlabelled = Unlabelled::kRaw);

// The same for many texts that are read once: nothing is remembered.
string ConvertOnce(const string& text, uint32_t encoding);

// The same for bytes that are known to be in the first encoding, whatever their label; nothing is remembered.
string ConvertText(const string& text, uint32_t from, uint32_t to);

// The encoding in which texts of these two can share their bytes; kEncodingUnknown when there is none.
uint32_t CommonEncoding(uint32_t first, uint32_t second, bool allowUnicode);

// Two texts that are joined, compared or searched together.
struct TextPair {
  string first, second;
  uint32_t encoding;  // of both; kEncodingUnknown where there is none: then their bytes are taken as they are
  TextKind kind;
};

// Both in one encoding; each is converted only where it must be. What NeedsUTF16 becomes UTF-16, so whoever joins texts
// asks CommonEncoding first.
TextPair ConvertToSameEncoding(const string& first, const string& second, Unlabelled unlabelled = Unlabelled::kRaw);

// Which encoding that is; kEncodingUnknown where one is unlabelled, or nobody knows how to convert one.
uint32_t EncodingForBoth(uint32_t first, uint32_t second);

// UTF-32 and the mail encodings make other characters of ASCII's bytes too, and GB18030 and EUC have long ones. Such
// texts are searched, compared and changed as UTF-16.
inline bool NeedsUTF16(uint32_t encoding) {
  return encoding != kUTF16 && (HasLongCharacters(encoding) || !ContainsASCII(encoding));
}

template <class Change>
string ChangeAsUTF16(const string& text, Change change) {
  if (!CanConvertText(text.Encoding(), kUTF16)) return text;
  string units = text.GetUTF16String();
  if (units.empty()) return units;  // no memory
  string changed = change(units);
  return changed.storage() == units.storage() ? text : ConvertEncoding(changed, text.Encoding());
}

// The encoding in which a text's bytes are read. It is the label, except where that tells nothing: files, sockets and
// plug-ins give none, and C strings are called ASCII, whatever they hold. Then the text is ASCII or UTF-8 where that is
// what it holds, and else in the system's encoding. Whatever changes, compares or finds characters goes by this;
// positions in such text count bytes all the same. Of long texts it is remembered.
uint32_t EncodingToRead(stringStorage* text);
inline uint32_t EncodingToRead(const string& text) { return EncodingToRead(text.storage()); }
inline bool IsTelling(uint32_t label) { return label != kUnknownEncoding && label != kASCII; }  // else its bytes do
void InheritReading(stringStorage* from, stringStorage* made);  // which begins with all of the other

// The part of a letter that a piece of UTF-8 text ends with; empty: it ends with a whole one.
std::string_view CutLetter(std::string_view text);

uint32_t GetEncodingFromFont(const string& fontName);  // kEncodingUnknown when nobody knows the font
uint32_t GetSystemEncoding();                          // that of the font "System"
string ConvertToSystemEncoding(const string& text);

bool ContainsOnlyLowBytes(const char* bytes, size_t length);  // no byte of 0x80 or more
}  // namespace qz
