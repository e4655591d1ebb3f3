// Counted texts of UTF-16 units in host order: the form in which foreign functions take Unicode text.
#pragma once
#include <cstddef>
#include <cstdint>

using CFStringRef = const struct CFStringRecord*;

namespace qz {
// Each made one carries a reference for the caller. Null when the encoding isn't known or there is no memory.
CFStringRef CFStringCreateWithCharacters(const uint16_t* units, size_t count);
CFStringRef CFStringCreateWithBytes(const char* bytes, size_t length, uint32_t encoding);
const uint16_t* CFStringGetCharacters(CFStringRef text);
size_t CFStringGetLength(CFStringRef text);  // in units

// Writes the text in an encoding and answers its length in bytes; only measures when the buffer is null. What the
// encoding lacks becomes the loss byte.
size_t CFStringGetBytes(CFStringRef text, uint32_t encoding, char lossByte, char* buffer, size_t room);

CFStringRef CFRetain(CFStringRef text);  // null is left alone, also below
void CFRelease(CFStringRef text);
}  // namespace qz
