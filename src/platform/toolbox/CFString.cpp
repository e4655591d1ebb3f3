/*
 * Keeps each text in a single malloc block: a reference count and a length, with the UTF-16 units
 * right behind them. Both makers get that block from NewRecord and fill it in place, and readers
 * find the units just past the record. Other encodings go through ConvertText in either direction.
 * The release that brings the count to 0 frees the block.
 */
#include "platform/toolbox/CFString.h"

#include <cstdlib>
#include <cstring>

#include "platform/toolbox/TextEncodingConverter.h"

struct CFStringRecord {  // the units follow
  mutable int32_t references;
  size_t count;
};

namespace qz {
namespace {
// The units are for the caller to fill.
CFStringRecord* NewRecord(size_t count) {
  void* block = malloc(sizeof(CFStringRecord) + count * sizeof(uint16_t));
  return block ? new (block) CFStringRecord{1, count} : nullptr;
}
uint16_t* Units(CFStringRecord* text) { return reinterpret_cast<uint16_t*>(text + 1); }
std::string_view Bytes(CFStringRef text) {
  return {reinterpret_cast<const char*>(CFStringGetCharacters(text)), text->count * sizeof(uint16_t)};
}
}  // namespace

CFStringRef CFStringCreateWithCharacters(const uint16_t* units, size_t count) {
  CFStringRecord* made = NewRecord(count);
  if (made) memcpy(Units(made), units, count * sizeof(uint16_t));
  return made;
}

CFStringRef CFStringCreateWithBytes(const char* bytes, size_t length, uint32_t encoding) {
  // Measures first, with a null buffer, as the byte count doesn't tell the number of units: "é" in
  // UTF-8 is two bytes but one unit. The second call then fills exactly that room.
  auto size = ConvertText({bytes, length}, encoding, kHostUTF16, nullptr, 0);
  if (!size) return nullptr;
  CFStringRecord* made = NewRecord(*size / sizeof(uint16_t));
  if (made) ConvertText({bytes, length}, encoding, kHostUTF16, reinterpret_cast<char*>(Units(made)), *size);
  return made;
}

const uint16_t* CFStringGetCharacters(CFStringRef text) { return reinterpret_cast<const uint16_t*>(text + 1); }
size_t CFStringGetLength(CFStringRef text) { return text->count; }

size_t CFStringGetBytes(CFStringRef text, uint32_t encoding, char lossByte, char* buffer, size_t room) {
  // An unknown encoding answers 0, just as an empty text does.
  return ConvertText(Bytes(text), kHostUTF16, encoding, buffer, room, lossByte).value_or(0);
}

CFStringRef CFRetain(CFStringRef text) {
  if (text) ++text->references;
  return text;
}

void CFRelease(CFStringRef text) {
  if (text && --text->references == 0) free(const_cast<CFStringRecord*>(text));
}
}  // namespace qz
