/*
 * Turns integers into short texts and back by storing their bytes in a fixed order, whatever the
 * processor's own order is.
 */
#include "strings/packedtext.h"

#include "strings/TextEncodingUtil.h"

namespace qz {
string FourCharCodeToString(OSType code) {
  char bytes[4];
  StoreBig<uint32_t>(bytes, code);
  return {{bytes, sizeof bytes}, kMacRoman};
}

OSType StringToFourCharCode(const string& text) {
  // Mac Roman has one byte per character, so the five UTF-8 bytes of "café" become four and fit.
  string code = ConvertEncoding(text, kMacRoman);
  return code.Length() == 4 ? LoadBig<uint32_t>(code.CString()) : "????"_type;
}

string WriteShortAsBits(uint16_t number) {
  char bytes[2];
  StoreLittle<uint16_t>(bytes, number);
  return {{bytes, sizeof bytes}, kASCII};
}

string WriteLongAsBits(uint32_t number) {
  char bytes[4];
  StoreBig<uint32_t>(bytes, number);
  return {{bytes, sizeof bytes}, kASCII};
}
}  // namespace qz
