#include "strings/textkey.h"

#include <random>

#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
const std::array<uint64_t, 6> kHashSeeds = [] {
  std::array<uint64_t, 6> seeds;
  std::random_device random;
  for (uint64_t& seed : seeds) seed = uint64_t{random()} << 32 | random();
  return seeds;
}();

namespace {
bool IsASCII(const string& text) { return ContainsOnlyLowBytes(text.CString(), text.Length()); }

string AsUTF8(stringStorage* storage) {
  string text(storage);
  bool isUnlabelled = text.Encoding() == kUnknownEncoding;
  if (text.Encoding() == kUTF8 || ((isUnlabelled || text.Encoding() == kASCII) && IsASCII(text))) return text;
  if (isUnlabelled) text = string(text.Bytes(), kASCII);
  uint32_t encoding = EncodingToRead(text);
  return encoding == kUTF8 ? text : ConvertText(text, encoding, kUTF8);
}
}  // namespace

void TextKey::SetAny(stringStorage* storage) {
  string text = AsUTF8(storage);
  if (!IsASCII(text)) text = UTF8ToUpper(text.Bytes());
  if (text.empty()) return void(*this = {});
  std::string_view rest = text.Bytes();
  uint64_t before = rest.size() > sizeof letters ? kHashSeeds[4] : 0;
  for (; rest.size() > sizeof letters; rest.remove_prefix(std::min<size_t>(rest.size() - sizeof letters, 16))) {
    uint64_t eights[2];
    memcpy(eights, rest.data(), sizeof eights);
    before = MixWords(before ^ SmallLetters(eights[0]), kHashSeeds[5] ^ SmallLetters(eights[1]));
  }
  SetLetters(text.storage(), before);
}

bool HaveSameLetters(stringStorage* a, stringStorage* b) {
  if (EncodingOf(a) == EncodingOf(b) && Bytes(a) == Bytes(b)) return true;
  return UTF8StringCompare(AsUTF8(a).Bytes(), AsUTF8(b).Bytes(), true) == 0;
}
}  // namespace qz
