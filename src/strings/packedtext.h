// Integers whose bytes make a text: four-character codes, and the numbers in a FolderItem's save information.
#pragma once
#include <cstdint>

#include "platform/ByteOrder.h"
#include "platform/toolbox/OSType.h"
#include "strings/KOVAstring.h"

namespace qz {
// Codes are Mac Roman text. One of another length than four characters gives '????'.
string FourCharCodeToString(OSType code);
OSType StringToFourCharCode(const string& text);

// Save information has the lowest byte of a short first, but the highest of a long.
string WriteShortAsBits(uint16_t number);
string WriteLongAsBits(uint32_t number);
inline uint16_t ReadShortAsBits(const void* bytes) { return LoadLittle<uint16_t>(bytes); }
inline uint32_t ReadLongAsBits(const void* bytes) { return LoadBig<uint32_t>(bytes); }
}  // namespace qz
