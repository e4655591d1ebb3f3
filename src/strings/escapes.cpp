#include "strings/escapes.h"

#include "strings/numbervalues.h"

namespace qz {
namespace {
constexpr std::string_view kControls = "abtnvfr";  // escapes of the bytes from 7
constexpr std::string_view kMarks = "\"'?\\";      // escaped by themselves

// Runs `write` twice: to measure the text, and to fill it. So the text is as long as what is written.
template <class Write>
string Build(uint32_t encoding, Write write) {
  size_t length = 0;
  write([&](char) { ++length; });
  string text;
  if (char* end = text.AllocateBuffer(length)) write([&](char byte) { *end++ = byte; });
  text.Label(encoding);
  return text;
}

template <class Put>
void PutHex(unsigned char byte, Put put) {
  put("0123456789ABCDEF"[byte >> 4]);
  put("0123456789ABCDEF"[byte & 15]);
}

bool IsBetween(char byte, char first, char last) { return byte >= first && byte <= last; }

char HexValue(std::string_view digits) { return static_cast<char>(ReadDigits(digits, 16)); }
}  // namespace

string EncodeURLComponent(const string& text) {
  return Build(kASCII, [&](auto put) {
    for (char byte : text.Bytes()) {
      bool safe = IsBetween(byte, 'A', 'Z') || IsBetween(byte, 'a', 'z') || IsBetween(byte, '0', '9') || byte == '-' ||
                  byte == '_' || byte == '.';
      put(safe ? byte : '%');
      if (!safe) PutHex(byte, put);
    }
  });
}

string DecodeURLComponent(const string& text, uint32_t encoding) {
  return Build(encoding, [bytes = text.Bytes()](auto put) {
    for (size_t i = 0; i < bytes.size(); ++i) {
      if (bytes[i] != '%') {
        put(bytes[i]);
        continue;
      }
      std::string_view digits = bytes.substr(i + 1, 2);
      if (digits.size() == 2 && DigitValue(digits[0]) < 16 && DigitValue(digits[1]) < 16) {
        put(HexValue(digits));
      } else {  // no escape: it stays, with the places that one takes
        put('%');
        for (char byte : digits) put(byte);
      }
      i += digits.size();
    }
  });
}

string EncodeBackslashEscape(const string& text) {
  return Build(kASCII, [&](auto put) {
    for (char byte : text.Bytes()) {
      if (IsBetween(byte, 7, 13)) {
        put('\\');
        put(kControls[byte - 7]);
      } else if (kMarks.find(byte) != kMarks.npos) {
        put('\\');
        put(byte);
      } else if (IsBetween(byte, 32, 126)) {
        put(byte);
      } else {
        put('\\');
        put('x');
        PutHex(byte, put);
      }
    }
  });
}

string DecodeBackslashEscape(const string& text) {
  return Build(kUTF8, [bytes = text.Bytes()](auto put) {
    for (size_t i = 0; i < bytes.size(); ++i) {
      char byte = bytes[i];
      if (byte == '\\' && i + 1 < bytes.size()) {
        byte = bytes[++i];
        std::string_view digits = bytes.substr(i + 1, 2);
        if (byte == 'x' && !digits.empty()) {
          byte = HexValue(digits);
          i += digits.size();
        } else if (size_t control = kControls.find(byte); control != kControls.npos) {
          byte = static_cast<char>(7 + control);
        }
      }
      put(byte);
    }
  });
}

QZ_EXPORT stringStorage* EncodeBackslashEscapeString(stringStorage* text) {
  return EncodeBackslashEscape(string(text)).Detach();
}
QZ_EXPORT stringStorage* DecodeBackslashEscapeString(stringStorage* text) {
  return DecodeBackslashEscape(string(text)).Detach();
}
}  // namespace qz
