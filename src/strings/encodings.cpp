#include "strings/encodings.h"

#include <array>

#include "platform/ByteOrder.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/strings/encodings.h"
#include "runtime/IntegerMap.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
namespace {
struct TextEncoding {
  RuntimeObject object;
  uint32_t code;
};
struct TextConverter {
  RuntimeObject object;
  uint32_t from, to;
};

RuntimeObject* NewEncoding(uint32_t code) {
  RuntimeObject* made = CreateInstance(TextEncodingClass());
  if (made) Instance<TextEncoding>(made)->code = code;
  return made;
}

// The properties of the Encodings object.
struct NamedEncoding {
  const char* declaration;
  uint32_t code;
};
constexpr NamedEncoding kEncodings[] = {
    {"UTF8 As TextEncoding", kUTF8},
    {"UTF16 As TextEncoding", kUTF16},
    {"UCS4 As TextEncoding", kUTF32},
    {"MacRoman As TextEncoding", 0},
    {"MacJapanese As TextEncoding", 1},
    {"MacChineseTrad As TextEncoding", 2},
    {"MacKorean As TextEncoding", 3},
    {"MacArabic As TextEncoding", 4},
    {"MacHebrew As TextEncoding", 5},
    {"MacGreek As TextEncoding", 6},
    {"MacCyrillic As TextEncoding", 7},
    {"MacDevanagari As TextEncoding", 9},
    {"MacGurmukhi As TextEncoding", 10},
    {"MacGujarati As TextEncoding", 11},
    {"MacOriya As TextEncoding", 12},
    {"MacBengali As TextEncoding", 13},
    {"MacTamil As TextEncoding", 14},
    {"MacTelugu As TextEncoding", 15},
    {"MacKannada As TextEncoding", 16},
    {"MacMalayalam As TextEncoding", 17},
    {"MacSinhalese As TextEncoding", 18},
    {"MacBurmese As TextEncoding", 19},
    {"MacKhmer As TextEncoding", 20},
    {"MacThai As TextEncoding", 21},
    {"MacLaotian As TextEncoding", 22},
    {"MacGeorgian As TextEncoding", 23},
    {"MacArmenian As TextEncoding", 24},
    {"MacChineseSimp As TextEncoding", 25},
    {"MacTibetan As TextEncoding", 26},
    {"MacMongolian As TextEncoding", 27},
    {"MacEthiopic As TextEncoding", 28},
    {"MacCentralEurRoman As TextEncoding", 29},
    {"MacVietnamese As TextEncoding", 30},
    {"MacExtArabic As TextEncoding", 31},
    {"MacSymbol As TextEncoding", 33},
    {"MacDingbats As TextEncoding", 34},
    {"MacTurkish As TextEncoding", 35},
    {"MacCroatian As TextEncoding", 36},
    {"MacIcelandic As TextEncoding", 37},
    {"MacRomanian As TextEncoding", 38},
    {"MacCeltic As TextEncoding", 39},
    {"MacGaelic As TextEncoding", 40},
    {"ISOLatin1 As TextEncoding", 0x201},
    {"ISOLatin2 As TextEncoding", 0x202},
    {"ISOLatin3 As TextEncoding", 0x203},
    {"ISOLatin4 As TextEncoding", 0x204},
    {"ISOLatinCyrillic As TextEncoding", 0x205},
    {"ISOLatinArabic As TextEncoding", 0x206},
    {"ISOLatinGreek As TextEncoding", 0x207},
    {"ISOLatinHebrew As TextEncoding", 0x208},
    {"ISOLatin5 As TextEncoding", 0x209},
    {"ISOLatin6 As TextEncoding", 0x20A},
    {"ISOLatin7 As TextEncoding", 0x20D},
    {"ISOLatin8 As TextEncoding", 0x20E},
    {"ISOLatin9 As TextEncoding", 0x20F},
    {"DOSLatinUS As TextEncoding", 0x400},
    {"DOSGreek As TextEncoding", 0x405},
    {"DOSBalticRim As TextEncoding", 0x406},
    {"DOSLatin1 As TextEncoding", 0x410},
    {"DOSGreek1 As TextEncoding", 0x411},
    {"DOSLatin2 As TextEncoding", 0x412},
    {"DOSCyrillic As TextEncoding", 0x413},
    {"DOSTurkish As TextEncoding", 0x414},
    {"DOSPortuguese As TextEncoding", 0x415},
    {"DOSIcelandic As TextEncoding", 0x416},
    {"DOSHebrew As TextEncoding", 0x417},
    {"DOSCanadianFrench As TextEncoding", 0x418},
    {"DOSArabic As TextEncoding", 0x419},
    {"DOSNordic As TextEncoding", 0x41A},
    {"DOSRussian As TextEncoding", 0x41B},
    {"DOSGreek2 As TextEncoding", 0x41C},
    {"DOSThai As TextEncoding", 0x41D},
    {"DOSJapanese As TextEncoding", 0x420},
    {"DOSChineseSimplif As TextEncoding", 0x421},
    {"DOSKorean As TextEncoding", 0x422},
    {"DOSChineseTrad As TextEncoding", 0x423},
    {"WindowsLatin1 As TextEncoding", 0x500},
    {"WindowsANSI As TextEncoding", 0x500},
    {"WindowsLatin2 As TextEncoding", 0x501},
    {"WindowsCyrillic As TextEncoding", 0x502},
    {"WindowsGreek As TextEncoding", 0x503},
    {"WindowsLatin5 As TextEncoding", 0x504},
    {"WindowsHebrew As TextEncoding", 0x505},
    {"WindowsArabic As TextEncoding", 0x506},
    {"WindowsBalticRim As TextEncoding", 0x507},
    {"WindowsVietnamese As TextEncoding", 0x508},
    {"WindowsKoreanJohab As TextEncoding", 0x510},
    {"ASCII As TextEncoding", kASCII},
    {"ShiftJIS As TextEncoding", 0xA01},
    {"KOI8_R As TextEncoding", 0xA02},
    {"MacRomanLatin1 As TextEncoding", 0xA04},
    {"SystemDefault As TextEncoding", kUnknownEncoding},
};

// Which of the encodings that Japanese is written in do these bytes belong to? 0: nobody can tell.
uint32_t GuessJapanese(std::string_view bytes) {
  constexpr uint32_t kJIS = 0x820, kEUC = 0x920, kShiftJIS = 0xA01;
  size_t at = 0;
  auto next = [&]() -> int { return at < bytes.size() ? static_cast<unsigned char>(bytes[at++]) : -1; };
  auto in = [](int c, int low, int high) { return c >= low && c <= high; };
  for (int c = next(); c >= 0; c = next()) {
    if (c == 0x1B) {
      c = next();
      if (c == 0x4B) return kJIS;
      if (c == '$' && (c = next(), c == 0x42 || c == 0x40)) return kJIS;
    } else if (in(c, 0x81, 0x8D) || in(c, 0x8F, 0x9F)) {
      return kShiftJIS;
    } else if (c == 0x8E) {
      c = next();
      if (in(c, 0x40, 0x7E) || in(c, 0x80, 0xA0) || in(c, 0xE0, 0xFC)) return kShiftJIS;
    } else if (in(c, 0xA1, 0xDF)) {
      c = next();
      if (in(c, 0xF0, 0xFE)) return kEUC;
      if (in(c, 0xE0, 0xEF)) {
        for (; c >= 0x40; c = next()) {
          if (in(c, 0x81, 0x8D) || in(c, 0x8F, 0x9F)) return kShiftJIS;
          if (in(c, 0xFD, 0xFE)) return kEUC;
        }
      } else if (c >= 0 && c <= 0x9F) {
        return kShiftJIS;
      }
    } else if (in(c, 0xF0, 0xFE)) {
      return kEUC;
    } else if (in(c, 0xE0, 0xEF)) {
      c = next();
      if (in(c, 0x40, 0x7E) || in(c, 0x80, 0xA0)) return kShiftJIS;
      if (in(c, 0xFD, 0xFE)) return kEUC;
    }
  }
  return 0;
}
}  // namespace

// ---- TextEncoding ----

ObjectDefinition* TextEncodingClass() {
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
  static auto& shared = *new IntegerMap<RuntimeObject*>;
  RuntimeObject* known = nullptr;
  if (!shared.Lookup(code, known) && (known = NewEncoding(code))) shared.Insert(code, known);
  return RuntimeLockObject(known);
}
QZ_EXPORT uint32_t GetEncodingFromTEObject(RuntimeObject* encoding) {
  return encoding ? Instance<TextEncoding>(encoding)->code : kUnknownEncoding;
}

QZ_EXPORT RuntimeObject* getTextEncoding(int32_t base, int32_t variant, int32_t format) {
  return NewEncoding(
      CreateTextEncoding(static_cast<uint32_t>(base), static_cast<uint32_t>(variant), static_cast<uint32_t>(format)));
}
QZ_EXPORT RuntimeObject* getInternetTextEncoding(stringStorage* name) {
  auto code = TECGetTextEncodingFromInternetName(CString(name));
  return code ? NewEncoding(*code) : nullptr;
}
QZ_EXPORT RuntimeObject* getFontTextEncoding(stringStorage* fontName) {
  uint32_t code = GetEncodingFromFont(string(fontName));
  return code == kUnknownEncoding ? nullptr : NewEncoding(code);
}
QZ_EXPORT RuntimeObject* guessJapaneseEncoding(stringStorage* text) {
  if (EncodingOf(text) != kUnknownEncoding) return NewEncoding(EncodingOf(text));
  uint32_t guess = GuessJapanese(Bytes(text));
  return guess ? NewEncoding(guess) : nullptr;
}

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
  return name ? string(name).Detach() : nullptr;
}

// In a set that isn't Unicode, the number is the character's own bytes.
QZ_EXPORT stringStorage* TextEncodingChr(RuntimeObject* encoding, int32_t codePoint) {
  if (!encoding) return nullptr;
  uint32_t code = GetEncodingFromTEObject(encoding), character = static_cast<uint32_t>(codePoint);
  if (IsUnicodeBase(GetTextEncodingBase(code))) return UnicodeChar(character, code).Detach();
  char bytes[4];
  StoreBig<uint32_t>(bytes, character);
  int zeros = 0;
  while (zeros < 3 && !bytes[zeros]) ++zeros;
  return string({bytes + zeros, static_cast<size_t>(4 - zeros)}, code).Detach();
}
QZ_EXPORT uint8_t TextEncodingEquals(RuntimeObject* encoding, RuntimeObject* other) {
  if (!encoding || !other) return encoding == other;
  return GetEncodingFromTEObject(encoding) == GetEncodingFromTEObject(other);
}

// ---- The encodings of texts ----

QZ_EXPORT RuntimeObject* StringGetEncoding(stringStorage* text) { return GetEncodingObjectFromCode(EncodingOf(text)); }

QZ_EXPORT stringStorage* StringSetEncoding(stringStorage* text, RuntimeObject* encoding) {
  uint32_t code = GetEncodingFromTEObject(encoding);
  return EncodingOf(text) == code || !text ? AddReference(text) : string(Bytes(text), code).Detach();
}
QZ_EXPORT stringStorage* StringConvertEncoding(stringStorage* text, RuntimeObject* encoding) {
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
  if (from != to) return ConvertText(string(text), from, to).Detach();
  return EncodingOf(text) == to ? AddReference(text) : string(Bytes(text), to).Detach();
}
QZ_EXPORT void textConverterClear(RuntimeObject*) {}  // it converts whole texts, and keeps nothing between them

// ---- Encodings ----

ObjectDefinition* EncodingsClass() {
  static ObjectDefinition* const definition = [] {
    ObjectDefinition* made =
        Define({.name = "_Encodings",
                .methods = {Method<EncodingsGetFromCode>("GetFromCode(encodingCode As Integer) As TextEncoding")}});
    std::array<ObjectInstanceTemplate, std::size(kEncodings)> properties;
    for (size_t i = 0; i < properties.size(); ++i)
      properties[i] = {kEncodings[i].declaration, Code<EncodingsGetter>(), {}, static_cast<intptr_t>(i + 1)};
    FillInstances(made, properties);
    return made;
  }();
  return definition;
}

QZ_EXPORT RuntimeObject* GetEncodingsObject() { return CreateInstance(EncodingsClass()); }

QZ_EXPORT RuntimeObject* EncodingsGetter(RuntimeObject*, intptr_t number) {
  if (number < 1 || number > static_cast<intptr_t>(std::size(kEncodings))) return nullptr;
  uint32_t code = kEncodings[number - 1].code;
  if (code == kUnknownEncoding) return getFontTextEncoding(string("System").storage());  // SystemDefault
  bool isShared = code == kUTF8 || code == kUTF16 || code == kASCII;
  return isShared ? GetEncodingObjectFromCode(code) : NewEncoding(code);
}
QZ_EXPORT RuntimeObject* EncodingsGetFromCode(RuntimeObject*, int32_t code) {
  return GetEncodingObjectFromCode(static_cast<uint32_t>(code));
}
}  // namespace qz
