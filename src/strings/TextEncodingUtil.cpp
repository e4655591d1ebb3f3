#include "strings/TextEncodingUtil.h"

#include <strings.h>

#include <algorithm>

#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/memory.h"
#include "strings/eightbytes.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// A cache that gives way when memory is short. It holds its texts, so that their addresses can't be used again.
class LastConversion : public purgableObject {
 public:
  const string* Find(const string& text, uint32_t encoding) const {
    bool known = source_.storage() == text.storage() && from_ == text.Encoding() && result_.Encoding() == encoding;
    return known ? &result_ : nullptr;
  }
  void Remember(const string& source, const string& result) {
    size_t bytes = size_t{source.Length()} + result.Length();
    if (bytes > PurgeBudget() / 4) return;
    source_ = source;
    from_ = source.Encoding();
    result_ = result;
    SetHeldBytes(bytes);
    MarkUsed();
  }

 private:
  bool purge() override {
    if (source_.empty()) return false;
    source_ = result_ = string();
    SetHeldBytes(0);
    return true;
  }
  string source_, result_;
  uint32_t from_ = kASCII;  // plug-ins relabel texts in place
};

void SetLength(string& text, size_t length, size_t secondZero) {  // of a text that nobody shares yet
  stringStorage* storage = text.storage();
  storage->length = static_cast<uint32_t>(length);
  storage->text[0] = static_cast<uint8_t>(std::min<size_t>(length, 255));
  memset(storage->text + 1 + length, 0, 1 + secondZero);
}
}  // namespace

string ConvertText(const string& text, uint32_t from, uint32_t to) {
  size_t secondZero = to == kUTF16;  // so that the text ends with a whole unit of 0
  size_t longest = LongestConversion(text.Length(), from, to);
  if (longest == 0) return text;  // nobody knows one of the encodings
  size_t room = std::min(longest + secondZero, kLongestText);
  string result;
  char* bytes = result.AllocateBuffer(room);
  if (!bytes) return result;
  size_t length = *ConvertText(text.Bytes(), from, to, bytes, room);
  if (length + secondZero > room) return RaiseOutOfMemory();
  if (length == 0) return string();
  result.Shorten(length + secondZero);
  if (result.empty()) return result;  // no memory
  SetLength(result, length, secondZero);
  result.Label(to);
  return result;
}

string ConvertEncoding(const string& text, uint32_t encoding) {
  if (text.empty() || text.Encoding() == encoding || text.Encoding() == kUnknownEncoding ||
      encoding == kUnknownEncoding)
    return text;
  static auto& last = *new LastConversion;
  if (const string* known = last.Find(text, encoding)) return *known;
  uint32_t from = text.Encoding();
  bool isASCII = ContainsASCII(from) && ContainsOnlyLowBytes(text.CString(), text.Length());
  if (isASCII) from = kASCII;
  bool sharesBytes = from == kASCII && ContainsASCII(encoding);
  if (!isASCII) from = EncodingToRead(text);
  string result = sharesBytes ? string(text.Bytes(), encoding) : ConvertText(text, from, encoding);
  if (result.Encoding() == encoding) last.Remember(text, result);
  return result;
}

uint32_t CommonEncoding(uint32_t first, uint32_t second, bool allowUnicode) {
  auto isASCIIOrUTF8 = [](uint32_t encoding) { return encoding == kASCII || encoding == kUTF8; };
  if (first == second) return first;
  if (isASCIIOrUTF8(first) && isASCIIOrUTF8(second)) return kUTF8;
  if (first == kASCII && ContainsASCII(second)) return second;
  if (second == kASCII && ContainsASCII(first)) return first;
  if (!allowUnicode) return kUnknownEncoding;
  bool hasUTF8 = first == kUTF8 || second == kUTF8, hasUTF16 = first == kUTF16 || second == kUTF16;
  return hasUTF16 && !hasUTF8 ? kUTF16 : kUTF8;
}

uint32_t ConvertToSameEncoding(string& first, string& second) {
  if (first.empty()) return second.Encoding();
  if (second.empty() || first.Encoding() == second.Encoding()) return first.Encoding();
  if (first.Encoding() == kUnknownEncoding || second.Encoding() == kUnknownEncoding) return kUnknownEncoding;
  uint32_t common = CommonEncoding(first.Encoding(), second.Encoding(), false);
  if (common != kUnknownEncoding) return common;
  common = CommonEncoding(first.Encoding(), second.Encoding(), true);
  string a = ConvertEncoding(first, common), b = ConvertEncoding(second, common);
  if (a.Encoding() != common || b.Encoding() != common) return kUnknownEncoding;  // nobody knows one, or no memory
  first.swap(a);
  second.swap(b);
  return common;
}

uint32_t EncodingToRead(const string& text) {
  if (text.Encoding() == kUnknownEncoding) return GetSystemEncoding();
  if (text.Encoding() != kASCII || text.ContainsOnlyASCII()) return text.Encoding();
  for (std::string_view rest = text.Bytes(); !rest.empty();)
    if (UTF8DecodeAndAdvance(rest) >= kIllFormed) return GetSystemEncoding();
  return kUTF8;
}

uint32_t GetEncodingFromFont(const string& fontName) {
  uint32_t encoding = FontNameToEncoding(fontName.Bytes());
  if (encoding == kUnknownEncoding &&
      (!strncasecmp(fontName.CString(), "System", 6) || !strncasecmp(fontName.CString(), "SmallSystem", 11)))
    return GetApplicationTextEncoding();
  return encoding;
}

uint32_t GetSystemEncoding() {
  static const uint32_t encoding = GetEncodingFromFont("System");
  return encoding;
}

string ConvertToSystemEncoding(const string& text) { return ConvertEncoding(text, GetSystemEncoding()); }

bool ContainsOnlyLowBytes(const char* bytes, size_t length) {
  using SixteenBytes = uint64_t __attribute__((vector_size(16)));
  const char* end = bytes + length;
  for (; end - bytes >= 64; bytes += 64) {
    SixteenBytes all[4];
    memcpy(all, bytes, 64);
    SixteenBytes any = all[0] | all[1] | all[2] | all[3];
    if ((any[0] | any[1]) & kHighBits) return false;
  }
  for (; end - bytes >= 8; bytes += 8) {
    uint64_t eight;
    memcpy(&eight, bytes, 8);
    if (eight & kHighBits) return false;
  }
  return std::none_of(bytes, end, [](char byte) { return byte & 0x80; });
}
}  // namespace qz
