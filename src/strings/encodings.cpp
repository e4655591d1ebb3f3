/*
 * Gives programs objects for encodings, for converters and for the list of named encodings, and
 * the functions that read, set or convert the encoding of a text. An encoding object wraps one
 * code: GetEncodingFromTEObject takes it out, GetEncodingObjectFromCode and NewEncoding put it in,
 * and for the first two null stands for the unknown encoding. Some objects are shared and others
 * are new for each call, so the code tells whether two mean the same, not the object. Each class
 * is defined at its first use and kept.
 */
#include "strings/encodings.h"

#include <array>

#include "platform/ByteOrder.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/strings/charsets.h"
#include "qzruntime/strings/encodings.h"
#include "runtime/IntegerMap.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
namespace {
struct TextEncoding {
  RuntimeObject object;
  // Set by NewEncoding, and read-only for programs. The shared objects rely on that: a change
  // would reach everybody who holds one.
  uint32_t code;
};
struct TextConverter {
  RuntimeObject object;
  // Set once, by getTextConverter, which gives no converter for a pair that CanConvertText
  // refuses.
  uint32_t from, to;
};

// Null if no instance could be made. Whoever sets the code does it here, before anybody else sees
// the object.
RuntimeObject* NewEncoding(uint32_t code) {
  RuntimeObject* made = CreateInstance(TextEncodingClass());
  if (made) Instance<TextEncoding>(made)->code = code;
  return made;
}

// The properties of the Encodings object.
struct NamedEncoding {
  const char* declaration;
  // kUnknownEncoding means that EncodingsGetter finds the encoding at the time it is asked.
  uint32_t code;
};
// A row's place, counted from 1, is the number that EncodingsClass gives its property and
// EncodingsGetter gets back. Both take it from this table, so a row can be added anywhere. Two
// names may share a code, as WindowsLatin1 and WindowsANSI do.
constexpr NamedEncoding kEncodings[] = {
    {"UTF8 As TextEncoding", kCharsetUTF8},
    {"UTF16 As TextEncoding", kCharsetUTF16},
    {"UCS4 As TextEncoding", kCharsetUCS4},
    {"MacRoman As TextEncoding", kCharsetMacRoman},
    {"MacJapanese As TextEncoding", kCharsetMacJapanese},
    {"MacChineseTrad As TextEncoding", kCharsetMacChineseTrad},
    {"MacKorean As TextEncoding", kCharsetMacKorean},
    {"MacArabic As TextEncoding", kCharsetMacArabic},
    {"MacHebrew As TextEncoding", kCharsetMacHebrew},
    {"MacGreek As TextEncoding", kCharsetMacGreek},
    {"MacCyrillic As TextEncoding", kCharsetMacCyrillic},
    {"MacDevanagari As TextEncoding", kCharsetMacDevanagari},
    {"MacGurmukhi As TextEncoding", kCharsetMacGurmukhi},
    {"MacGujarati As TextEncoding", kCharsetMacGujarati},
    {"MacOriya As TextEncoding", kCharsetMacOriya},
    {"MacBengali As TextEncoding", kCharsetMacBengali},
    {"MacTamil As TextEncoding", kCharsetMacTamil},
    {"MacTelugu As TextEncoding", kCharsetMacTelugu},
    {"MacKannada As TextEncoding", kCharsetMacKannada},
    {"MacMalayalam As TextEncoding", kCharsetMacMalayalam},
    {"MacSinhalese As TextEncoding", kCharsetMacSinhalese},
    {"MacBurmese As TextEncoding", kCharsetMacBurmese},
    {"MacKhmer As TextEncoding", kCharsetMacKhmer},
    {"MacThai As TextEncoding", kCharsetMacThai},
    {"MacLaotian As TextEncoding", kCharsetMacLaotian},
    {"MacGeorgian As TextEncoding", kCharsetMacGeorgian},
    {"MacArmenian As TextEncoding", kCharsetMacArmenian},
    {"MacChineseSimp As TextEncoding", kCharsetMacChineseSimp},
    {"MacTibetan As TextEncoding", kCharsetMacTibetan},
    {"MacMongolian As TextEncoding", kCharsetMacMongolian},
    {"MacEthiopic As TextEncoding", kCharsetMacEthiopic},
    {"MacCentralEurRoman As TextEncoding", kCharsetMacCentralEurRoman},
    {"MacVietnamese As TextEncoding", kCharsetMacVietnamese},
    {"MacExtArabic As TextEncoding", kCharsetMacExtArabic},
    {"MacSymbol As TextEncoding", kCharsetMacSymbol},
    {"MacDingbats As TextEncoding", kCharsetMacDingbats},
    {"MacTurkish As TextEncoding", kCharsetMacTurkish},
    {"MacCroatian As TextEncoding", kCharsetMacCroatian},
    {"MacIcelandic As TextEncoding", kCharsetMacIcelandic},
    {"MacRomanian As TextEncoding", kCharsetMacRomanian},
    {"MacCeltic As TextEncoding", kCharsetMacCeltic},
    {"MacGaelic As TextEncoding", kCharsetMacGaelic},
    {"ISOLatin1 As TextEncoding", kCharsetISOLatin1},
    {"ISOLatin2 As TextEncoding", kCharsetISOLatin2},
    {"ISOLatin3 As TextEncoding", kCharsetISOLatin3},
    {"ISOLatin4 As TextEncoding", kCharsetISOLatin4},
    {"ISOLatinCyrillic As TextEncoding", kCharsetISOLatinCyrillic},
    {"ISOLatinArabic As TextEncoding", kCharsetISOLatinArabic},
    {"ISOLatinGreek As TextEncoding", kCharsetISOLatinGreek},
    {"ISOLatinHebrew As TextEncoding", kCharsetISOLatinHebrew},
    {"ISOLatin5 As TextEncoding", kCharsetISOLatin5},
    {"ISOLatin6 As TextEncoding", kCharsetISOLatin6},
    {"ISOLatin7 As TextEncoding", kCharsetISOLatin7},
    {"ISOLatin8 As TextEncoding", kCharsetISOLatin8},
    {"ISOLatin9 As TextEncoding", kCharsetISOLatin9},
    {"DOSLatinUS As TextEncoding", kCharsetDOSLatinUS},
    {"DOSGreek As TextEncoding", kCharsetDOSGreek},
    {"DOSBalticRim As TextEncoding", kCharsetDOSBalticRim},
    {"DOSLatin1 As TextEncoding", kCharsetDOSLatin1},
    {"DOSGreek1 As TextEncoding", kCharsetDOSGreek1},
    {"DOSLatin2 As TextEncoding", kCharsetDOSLatin2},
    {"DOSCyrillic As TextEncoding", kCharsetDOSCyrillic},
    {"DOSTurkish As TextEncoding", kCharsetDOSTurkish},
    {"DOSPortuguese As TextEncoding", kCharsetDOSPortuguese},
    {"DOSIcelandic As TextEncoding", kCharsetDOSIcelandic},
    {"DOSHebrew As TextEncoding", kCharsetDOSHebrew},
    {"DOSCanadianFrench As TextEncoding", kCharsetDOSCanadianFrench},
    {"DOSArabic As TextEncoding", kCharsetDOSArabic},
    {"DOSNordic As TextEncoding", kCharsetDOSNordic},
    {"DOSRussian As TextEncoding", kCharsetDOSRussian},
    {"DOSGreek2 As TextEncoding", kCharsetDOSGreek2},
    {"DOSThai As TextEncoding", kCharsetDOSThai},
    {"DOSJapanese As TextEncoding", kCharsetDOSJapanese},
    {"DOSChineseSimplif As TextEncoding", kCharsetDOSChineseSimplif},
    {"DOSKorean As TextEncoding", kCharsetDOSKorean},
    {"DOSChineseTrad As TextEncoding", kCharsetDOSChineseTrad},
    {"WindowsLatin1 As TextEncoding", kCharsetWindowsLatin1},
    {"WindowsANSI As TextEncoding", kCharsetWindowsLatin1},
    {"WindowsLatin2 As TextEncoding", kCharsetWindowsLatin2},
    {"WindowsCyrillic As TextEncoding", kCharsetWindowsCyrillic},
    {"WindowsGreek As TextEncoding", kCharsetWindowsGreek},
    {"WindowsLatin5 As TextEncoding", kCharsetWindowsLatin5},
    {"WindowsHebrew As TextEncoding", kCharsetWindowsHebrew},
    {"WindowsArabic As TextEncoding", kCharsetWindowsArabic},
    {"WindowsBalticRim As TextEncoding", kCharsetWindowsBalticRim},
    {"WindowsVietnamese As TextEncoding", kCharsetWindowsVietnamese},
    {"WindowsKoreanJohab As TextEncoding", kCharsetWindowsKoreanJohab},
    {"ASCII As TextEncoding", kCharsetASCII},
    {"ShiftJIS As TextEncoding", kCharsetShiftJIS},
    {"KOI8_R As TextEncoding", kCharsetKOI8_R},
    {"MacRomanLatin1 As TextEncoding", kCharsetMacRomanLatin1},
    {"SystemDefault As TextEncoding", kUnknownEncoding},
};

// Which of the encodings that Japanese is written in do these bytes belong to? 0: nobody can tell.
uint32_t GuessJapanese(std::string_view bytes) {
  // Reads from the front until a byte or a pair speaks for one of the three. A pair that fits
  // several is used up as a whole, so that its second byte isn't taken for a first one: in A4 A2
  // both lie in A1 to DF, and nothing is decided.
  constexpr uint32_t kJIS = 0x820, kEUC = 0x920, kShiftJIS = 0xA01;
  size_t at = 0;
  // -1 marks the end. Bytes are read unsigned, as 0 to 255, so none of them looks like it, and no
  // range below contains it.
  auto next = [&]() -> int { return at < bytes.size() ? static_cast<unsigned char>(bytes[at++]) : -1; };
  auto in = [](int c, int low, int high) { return c >= low && c <= high; };
  for (int c = next(); c >= 0; c = next()) {
    if (c == 0x1B) {
      c = next();
      if (c == 0x4B) return kJIS;
      // The third byte is read only after "$": 1B 24 42 is JIS. Any other sequence is passed over,
      // and the search goes on behind it.
      if (c == '$' && (c = next(), c == 0x42 || c == 0x40)) return kJIS;
    } else if (in(c, 0x81, 0x8D) || in(c, 0x8F, 0x9F)) {
      // 82 A0 is decided here by its first byte, whatever follows.
      return kShiftJIS;
    } else if (c == 0x8E) {
      // In EUC, 8E stands before a byte from A1 to DF, and Shift-JIS allows that as a second byte,
      // too, so such a pair leaves it open. 8E 41 is taken for Shift-JIS.
      c = next();
      if (in(c, 0x40, 0x7E) || in(c, 0x80, 0xA0) || in(c, 0xE0, 0xFC)) return kShiftJIS;
    } else if (in(c, 0xA1, 0xDF)) {
      // The byte before is either a whole character in Shift-JIS, a half-width katakana, or the
      // first half of one in EUC; this one may tell which.
      c = next();
      if (in(c, 0xF0, 0xFE)) return kEUC;
      if (in(c, 0xE0, 0xEF)) {
        // E0 to EF fits both, so the search runs on through bytes from 0x40 up: B1 E0 82 ends as
        // Shift-JIS, B1 E0 FD as EUC. A lower byte or the end stops it, and the outer loop takes
        // over behind that byte.
        for (; c >= 0x40; c = next()) {
          if (in(c, 0x81, 0x8D) || in(c, 0x8F, 0x9F)) return kShiftJIS;
          if (in(c, 0xFD, 0xFE)) return kEUC;
        }
      } else if (c >= 0 && c <= 0x9F) {
        // An ASCII byte behind a single katakana, for example. The test for c >= 0 keeps a text
        // that ends after its first byte from counting as this.
        return kShiftJIS;
      }
    } else if (in(c, 0xF0, 0xFE)) {
      return kEUC;
    } else if (in(c, 0xE0, 0xEF)) {
      // Second bytes from A1 to FC fit both encodings and leave it open.
      c = next();
      if (in(c, 0x40, 0x7E) || in(c, 0x80, 0xA0)) return kShiftJIS;
      if (in(c, 0xFD, 0xFE)) return kEUC;
    }
  }
  // Text in ASCII alone ends here, too, unless it has one of the escape sequences.
  return 0;
}
}  // namespace

// ---- TextEncoding ----

ObjectDefinition* TextEncodingClass() {
  // Made at the first call; later calls get the same definition. Each declaration says in the
  // language what the bound function takes and returns in C++, so the two have to be changed
  // together.
  static ObjectDefinition* const definition =
      Define({.name = "TextEncoding",
              .objectSize = sizeof(TextEncoding),
              .properties = {Property<textEncodingBaseGetter>("base As Integer"),
                             Property<textEncodingVariantGetter>("variant As Integer"),
                             Property<textEncodingFormatGetter>("format As Integer"),
                             Property<textEncodingInternetName>("internetName As String"),
                             ReadOnlyField("code As Integer", QZ_FIELD(TextEncoding, code))},
              .methods = {Method<TextEncodingChr>("Chr(codePoint As Integer) As String"),
                          Method<TextEncodingEquals>("Equals(otherEncoding As TextEncoding) As Boolean")}});
  return definition;
}

QZ_EXPORT RuntimeObject* GetEncodingObjectFromCode(uint32_t code) {
  if (code == kUnknownEncoding) return nullptr;
  // The map is never deleted, so the shared objects stay until the program ends.
  static auto& shared = *new IntegerMap<RuntimeObject*>;
  RuntimeObject* known = nullptr;
  // If no object could be made, nothing is inserted, and the next call for this code tries again.
  if (!shared.Lookup(code, known) && (known = NewEncoding(code))) shared.Insert(code, known);
  // The map keeps the reference that the object was made with; the caller gets one of its own.
  return RuntimeLockObject(known);
}
QZ_EXPORT uint32_t GetEncodingFromTEObject(RuntimeObject* encoding) {
  // An unlabelled text has null as its encoding, so null leads back to kUnknownEncoding. The
  // getters below take it that way, too.
  return encoding ? Instance<TextEncoding>(encoding)->code : kUnknownEncoding;
}

QZ_EXPORT RuntimeObject* getTextEncoding(int32_t base, int32_t variant, int32_t format) {
  // Two calls with the same numbers give two objects, which Equals finds equal.
  return NewEncoding(
      CreateTextEncoding(static_cast<uint32_t>(base), static_cast<uint32_t>(variant), static_cast<uint32_t>(format)));
}
QZ_EXPORT RuntimeObject* getInternetTextEncoding(stringStorage* name) {
  auto code = TECGetTextEncodingFromInternetName(CString(name));
  // Asks whether there is an answer, not what it is, so a code of 0 counts as found.
  return code ? NewEncoding(*code) : nullptr;
}
QZ_EXPORT RuntimeObject* getFontTextEncoding(stringStorage* fontName) {
  uint32_t code = GetEncodingFromFont(string(fontName));
  return code == kUnknownEncoding ? nullptr : NewEncoding(code);
}
QZ_EXPORT RuntimeObject* guessJapaneseEncoding(stringStorage* text) {
  // A label weighs more than the bytes, which are looked at only in an unlabelled text.
  if (EncodingOf(text) != kUnknownEncoding) return NewEncoding(EncodingOf(text));
  uint32_t guess = GuessJapanese(Bytes(text));
  return guess ? NewEncoding(guess) : nullptr;
}

// The second parameter is the number of a property. EncodingsGetter needs it to tell its many
// properties apart; here one function serves one property and ignores it.
QZ_EXPORT int32_t textEncodingBaseGetter(RuntimeObject* encoding, intptr_t) {
  return static_cast<int32_t>(GetTextEncodingBase(GetEncodingFromTEObject(encoding)));
}
QZ_EXPORT int32_t textEncodingVariantGetter(RuntimeObject* encoding, intptr_t) {
  return static_cast<int32_t>(GetTextEncodingVariant(GetEncodingFromTEObject(encoding)));
}
QZ_EXPORT int32_t textEncodingFormatGetter(RuntimeObject* encoding, intptr_t) {
  return static_cast<int32_t>(GetTextEncodingFormat(GetEncodingFromTEObject(encoding)));
}
QZ_EXPORT stringStorage* textEncodingInternetName(RuntimeObject* encoding, intptr_t) {
  const char* name = TECGetTextEncodingInternetName(GetEncodingFromTEObject(encoding));
  // Detach hands the storage over to the caller. An encoding without a name gives null, the empty
  // text.
  return name ? string(name).Detach() : nullptr;
}

// In a set that isn't Unicode, the number is the character's own bytes.
QZ_EXPORT stringStorage* TextEncodingChr(RuntimeObject* encoding, int32_t codePoint) {
  if (!encoding) return nullptr;
  uint32_t code = GetEncodingFromTEObject(encoding), character = static_cast<uint32_t>(codePoint);
  if (IsUnicodeBase(GetTextEncodingBase(code))) return UnicodeChar(character, code).Detach();
  char bytes[4];
  StoreBig<uint32_t>(bytes, character);
  // Leading zeros go, but the last byte stays: 0x82A0 gives the bytes 82 A0, 0x41 gives one byte,
  // and 0 gives a single zero byte instead of an empty text.
  int zeros = 0;
  while (zeros < 3 && !bytes[zeros]) ++zeros;
  return string({bytes + zeros, static_cast<size_t>(4 - zeros)}, code).Detach();
}
QZ_EXPORT uint8_t TextEncodingEquals(RuntimeObject* encoding, RuntimeObject* other) {
  // Null equals null and nothing else.
  if (!encoding || !other) return encoding == other;
  return GetEncodingFromTEObject(encoding) == GetEncodingFromTEObject(other);
}

// ---- The encodings of texts ----

QZ_EXPORT RuntimeObject* StringGetEncoding(stringStorage* text) { return GetEncodingObjectFromCode(EncodingOf(text)); }

QZ_EXPORT stringStorage* StringSetEncoding(stringStorage* text, RuntimeObject* encoding) {
  uint32_t code = GetEncodingFromTEObject(encoding);
  // Bytes stay as they are: C3 A9 labelled MacRoman is still C3 A9, but reads as two characters.
  // Others may hold the text, so another label means a new text, and the same label one more
  // reference to the old one. A null encoding takes the label away.
  return EncodingOf(text) == code || !text ? AddReference(text) : string(Bytes(text), code).Detach();
}
QZ_EXPORT stringStorage* StringConvertEncoding(stringStorage* text, RuntimeObject* encoding) {
  // Here the characters stay and the bytes change: C3 A9 in UTF-8 becomes 8E in MacRoman.
  return ConvertEncoding(string(text), GetEncodingFromTEObject(encoding)).Detach();
}

// ---- TextConverter ----

ObjectDefinition* TextConverterClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TextConverter",
              .objectSize = sizeof(TextConverter),
              .methods = {Method<textConverterConvert>("convert(text As String) As String"),
                          Method<textConverterClear>("clear()")}});
  return definition;
}

QZ_EXPORT RuntimeObject* getTextConverter(RuntimeObject* from, RuntimeObject* to) {
  if (!from || !to) return nullptr;
  uint32_t source = GetEncodingFromTEObject(from), target = GetEncodingFromTEObject(to);
  // Equal encodings need no conversion, so CanConvertText isn't asked; such a converter just sets
  // the label.
  if (source != target && !CanConvertText(source, target)) return nullptr;
  RuntimeObject* made = CreateInstance(TextConverterClass());
  if (!made) return nullptr;
  Instance<TextConverter>(made)->from = source;
  Instance<TextConverter>(made)->to = target;
  return made;
}

QZ_EXPORT stringStorage* textConverterConvert(RuntimeObject* converter, stringStorage* text) {
  if (!converter || !text) return nullptr;
  auto [object, from, to] = *Instance<TextConverter>(converter);
  // What the text is labelled plays no part here: its bytes are read as `from`.
  if (from != to) return ConvertText(string(text), from, to).Detach();
  // As in StringSetEncoding, the same label gives the same text with one more reference.
  return EncodingOf(text) == to ? AddReference(text) : string(Bytes(text), to).Detach();
}
QZ_EXPORT void textConverterClear(RuntimeObject*) {}  // it converts whole texts, and keeps nothing between them

// ---- Encodings ----

ObjectDefinition* EncodingsClass() {
  // The properties are made from kEncodings, which takes a loop; as the start value of a static,
  // this function runs once.
  static ObjectDefinition* const definition = [] {
    ObjectDefinition* made =
        Define({.name = "_Encodings",
                .methods = {Method<EncodingsGetFromCode>("GetFromCode(encodingCode As Integer) As TextEncoding")}});
    std::array<ObjectInstanceTemplate, std::size(kEncodings)> properties;
    // All these properties share one getter and differ by their number: 1 is UTF8, 2 is UTF16.
    for (size_t i = 0; i < properties.size(); ++i)
      properties[i] = {kEncodings[i].declaration, Code<EncodingsGetter>(), {}, static_cast<intptr_t>(i + 1)};
    FillInstances(made, properties);
    return made;
  }();
  return definition;
}

// A new object for each call. The class declares no fields, so one serves as well as another.
QZ_EXPORT RuntimeObject* GetEncodingsObject() { return CreateInstance(EncodingsClass()); }

QZ_EXPORT RuntimeObject* EncodingsGetter(RuntimeObject*, intptr_t number) {
  // Numbers begin at 1, so number 1 is row 0 below.
  if (number < 1 || number > static_cast<intptr_t>(std::size(kEncodings))) return nullptr;
  uint32_t code = kEncodings[number - 1].code;
  // Found anew at each call from the font "System"; null if that has no known encoding. The
  // temporary text lives until the call has returned.
  if (code == kUnknownEncoding) return getFontTextEncoding(string("System").storage());  // SystemDefault
  // These three are the very objects that StringGetEncoding gives for texts with such labels. The
  // others are new at each call, and have to be compared by Equals.
  bool isShared = code == kUTF8 || code == kUTF16 || code == kASCII;
  return isShared ? GetEncodingObjectFromCode(code) : NewEncoding(code);
}
QZ_EXPORT RuntimeObject* EncodingsGetFromCode(RuntimeObject*, int32_t code) {
  // The code isn't looked up in kEncodings, so it may be one that has no name there. A negative
  // Integer keeps its bits, and kUnknownEncoding gives null.
  return GetEncodingObjectFromCode(static_cast<uint32_t>(code));
}
}  // namespace qz
