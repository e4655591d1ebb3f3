/*
 * Converts texts to and from the forms that foreign code uses: fixed fields in structures, Pascal,
 * C and wide strings, four-letter codes and CFStrings. Text arguments are borrowed, and each
 * returned stringStorage carries a reference for the caller. Wide arrays have no room for a count,
 * so a table keyed by address holds it; they begin at 1 and are freed by the last UnlockWString.
 */
#include "qzruntime/strings/StringConversions.h"

#include <algorithm>
#include <cstring>

#include "platform/ByteOrder.h"
#include "runtime/IntegerMap.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/alert.h"
#include "runtime/memory.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/packedtext.h"

namespace qz {
namespace {
constexpr char kFile[] = "StringConversions";

// The counts of the arrays that StringToWString made, by address.
IntegerMap<int32_t>& WStringLocks() {
  // Never destroyed, so arrays can still be released while the program's static objects are being
  // torn down.
  static auto& locks = *new IntegerMap<int32_t>;
  return locks;
}
}  // namespace

QZ_EXPORT stringStorage* RuntimeGetStructureString(const void* base, int32_t offset, int32_t width) {
  if (!base || width <= 0) return nullptr;
  std::string_view field(static_cast<const char*>(base) + offset, width);
  // Only the zeros at the end are padding: "a\0b\0\0" gives three bytes. In a field of zeros the
  // search returns npos, and npos + 1 is 0, so the text is empty.
  return string(field.substr(0, field.find_last_not_of('\0') + 1), kUnknownEncoding).Detach();
}

QZ_EXPORT void RuntimeSetStructureString(void* base, int32_t offset, int32_t width, stringStorage* text) {
  // An empty field is left alone silently, even with a bad offset or no base, so this check comes
  // first.
  if (width <= 0) return;
  if (offset < 0) return FailedAssertion(kFile, 0, "offset >= 0");
  if (!base) return FailedAssertion(kFile, 0, "buf");
  char* field = static_cast<char*>(base) + offset;
  // A text that fills the field gets no closing zero: "abcdef" in a width of 4 writes "abcd" and
  // nothing behind it.
  size_t length = std::min<size_t>(Length(text), width);
  memmove(field, CString(text), length);  // the field may lie in the text
  memset(field + length, 0, width - length);
}

QZ_EXPORT const unsigned char* StringToPString(stringStorage* text) { return PString(text); }
QZ_EXPORT const char* StringToCString(stringStorage* text) { return CString(text); }

QZ_EXPORT uint32_t StringToOSType(stringStorage* text) {
  if (!Length(text)) return 0x3F3F3F3F;
  char letters[4] = {};
  string roman = ConvertEncoding(string(text), kMacRoman);
  // Copies at most four bytes and leaves the rest zero, so "ab" gives 0x61620000 with the first
  // letter in the highest byte.
  roman.Bytes().copy(letters, 4);
  return LoadBig<uint32_t>(letters);
}

QZ_EXPORT uint16_t* StringToWString(stringStorage* text) {
  string converted = string(text).GetUTF16String();
  UTF16Units units(converted.Bytes());
  // One unit more than the text has, for the closing zero.
  auto* made = static_cast<uint16_t*>(OSalloc((units.size() + 1) * sizeof(uint16_t)));
  if (!made) return RaiseOutOfMemory();
  for (size_t i = 0; i < units.size(); ++i) made[i] = units[i];
  made[units.size()] = 0;
  WStringLocks().Insert(reinterpret_cast<uintptr_t>(made), 1);
  return made;
}

QZ_EXPORT CFStringRef StringToCFString(stringStorage* text) { return string(text).CFString(); }

QZ_EXPORT stringStorage* StringFromPString(const unsigned char* text) {
  // The first byte is the length, so the text may contain zeros and needs none at its end.
  return text ? string({reinterpret_cast<const char*>(text + 1), text[0]}, kASCII).Detach() : nullptr;
}

QZ_EXPORT stringStorage* StringFromCString(const char* text) { return text ? string(text).Detach() : nullptr; }

QZ_EXPORT stringStorage* StringFromOSType(uint32_t code) { return FourCharCodeToString(code).Detach(); }

QZ_EXPORT stringStorage* StringFromWString(const wchar_t* text) {
  string made;
  if (text) made.ConstructFromWString(text, wcslen(text));
  return made.Detach();
}

QZ_EXPORT stringStorage* StringFromCFString(CFStringRef text) {
  string made;
  made.ConstructFromCFString(text);
  return made.Detach();
}

QZ_EXPORT void LockWString(uint16_t* text) {
  int32_t count;
  auto key = reinterpret_cast<uintptr_t>(text);
  // Addresses that aren't in the table are ignored, so foreign arrays may be passed.
  if (text && WStringLocks().Lookup(key, count)) WStringLocks().Insert(key, count + 1);
}

QZ_EXPORT void UnlockWString(uint16_t* text) {
  int32_t count;
  auto key = reinterpret_cast<uintptr_t>(text);
  if (!text || !WStringLocks().Lookup(key, count)) return;
  if (count > 1) return WStringLocks().Insert(key, count - 1);
  // The entry must go with the array, or foreign memory later placed at this address would be
  // taken for a counted one.
  WStringLocks().Remove(key);
  OSfree(text);
}

QZ_EXPORT void SwapWStringLocks(uint16_t* added, uint16_t* released) {
  // Locking first keeps an array alive that is passed as both.
  LockWString(added);
  UnlockWString(released);
}

QZ_EXPORT void LockCFString(CFStringRef text) { CFRetain(text); }
QZ_EXPORT void UnlockCFString(CFStringRef text) { CFRelease(text); }
QZ_EXPORT void SwapCFStringLocks(CFStringRef added, CFStringRef released) {
  LockCFString(added);
  UnlockCFString(released);
}
}  // namespace qz
