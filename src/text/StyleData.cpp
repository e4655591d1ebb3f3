#include "text/StyleData.h"

#include <algorithm>

#include "platform/ByteOrder.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"

namespace qz {
namespace {
constexpr size_t kEntrySize = 20, kHeaderSize = 24, kRunHeadSize = 8, kBlockHeadSize = 14, kAttributeHeadSize = 8;

enum AttributeTag : uint32_t { kFaceTag = 256, kFontTag = 261, kSizeTag, kColorTag };
constexpr uint8_t kFaceBits[] = {kBold, kItalic, kUnderline, kCondense, kExtend};  // tags from 256
constexpr uint8_t kAllFaces = kBold | kItalic | kUnderline | kCondense | kExtend;

template <class Number>
void Append(std::string& data, std::type_identity_t<Number> value) {
  data.resize(data.size() + sizeof(Number));
  StoreBig<Number>(&data[data.size() - sizeof(Number)], value);
}
void AppendColor(std::string& data, const RGBColor& color) {
  for (uint16_t part : {color.red, color.green, color.blue}) Append<uint16_t>(data, part);
}
RGBColor LoadColor(const char* from) {
  return {LoadBig<uint16_t>(from), LoadBig<uint16_t>(from + 2), LoadBig<uint16_t>(from + 4)};
}
int16_t WholePoints(Fixed size) {
  return static_cast<int16_t>(std::clamp<Fixed>((size + IntToFixed(1) / 2) / IntToFixed(1), 0, INT16_MAX));
}

void AppendAttribute(std::string& block, uint32_t tag, std::string_view value) {
  Append<uint32_t>(block, tag);
  Append<uint32_t>(block, static_cast<uint32_t>(value.size()));
  block += value;
}

std::string StyleBlock(const TextStyle& style) {
  std::string attributes, value;
  uint32_t count = 3;
  Append<int32_t>(value, static_cast<int32_t>(std::clamp<Fixed>(style.size, 0, INT32_MAX)));
  AppendAttribute(attributes, kSizeTag, value);
  value.clear();
  AppendColor(value, style.color);
  AppendAttribute(attributes, kColorTag, value);
  AppendAttribute(attributes, kFontTag, GetFontName(style.font));
  for (uint32_t i = 0; i < std::size(kFaceBits); ++i) {
    if (!(style.face & kFaceBits[i])) continue;
    AppendAttribute(attributes, kFaceTag + i, "\1");
    ++count;
  }
  std::string block;
  Append<uint16_t>(block, 0);
  Append<uint32_t>(block, count);
  Append<uint64_t>(block, 0);
  return block + attributes;
}

void SetAttribute(TextStyle& style, uint32_t tag, std::string_view value) {
  if (tag >= kFaceTag && tag < kFaceTag + std::size(kFaceBits) && value.size() == 1) {
    const uint8_t face = kFaceBits[tag - kFaceTag];
    style.face = static_cast<uint8_t>(value[0] ? style.face | face : style.face & ~face);
  } else if (tag == kSizeTag && value.size() == 4) {
    if (const auto size = LoadBig<int32_t>(value.data()); size > 0) style.size = size;
  } else if (tag == kColorTag && value.size() == 6) {
    style.color = LoadColor(value.data());
  } else if (tag == kFontTag) {
    if (const int16_t font = GetFNum(value)) style.font = font;
  }
}

// False where the block isn't whole.
bool ReadStyleBlock(std::string_view block, TextStyle& style) {
  if (block.size() < kBlockHeadSize) return false;
  auto count = LoadBig<uint32_t>(&block[2]);
  for (block.remove_prefix(kBlockHeadSize); count > 0; --count) {
    if (block.size() < kAttributeHeadSize) return false;
    const auto tag = LoadBig<uint32_t>(&block[0]), size = LoadBig<uint32_t>(&block[4]);
    block.remove_prefix(kAttributeHeadSize);
    if (size > block.size()) return false;
    SetAttribute(style, tag, block.substr(0, size));
    block.remove_prefix(size);
  }
  return true;
}
}  // namespace

std::string WriteStyleScrap(std::span<const StyleScrapEntry> entries) {
  entries = entries.first(std::min<size_t>(entries.size(), INT16_MAX));
  std::string data;
  data.reserve(2 + entries.size() * kEntrySize);
  Append<uint16_t>(data, static_cast<uint16_t>(entries.size()));
  for (const StyleScrapEntry& entry : entries) {
    Append<int32_t>(data, entry.start);
    Append<int16_t>(data, entry.height);
    Append<int16_t>(data, entry.ascent);
    Append<int16_t>(data, StoredFontNumber(entry.style.font));
    Append<uint8_t>(data, entry.style.face & kAllFaces);
    Append<uint8_t>(data, 0);
    Append<int16_t>(data, WholePoints(entry.style.size));
    AppendColor(data, entry.style.color);
  }
  return data;
}

std::vector<StyleScrapEntry> ReadStyleScrap(std::string_view data) {
  std::vector<StyleScrapEntry> entries;
  if (data.size() < 2) return entries;
  const int count = LoadBig<int16_t>(data.data());
  data.remove_prefix(2);
  for (int32_t before = 0; std::ssize(entries) < count && data.size() >= kEntrySize; data.remove_prefix(kEntrySize)) {
    StyleScrapEntry entry;
    entry.start = LoadBig<int32_t>(&data[0]);
    if (entry.start < before) break;
    before = entry.start;
    entry.height = LoadBig<int16_t>(&data[4]);
    entry.ascent = LoadBig<int16_t>(&data[6]);
    entry.style.font = FontOfStoredNumber(LoadBig<int16_t>(&data[8]));
    entry.style.face = static_cast<uint8_t>(data[10]) & kAllFaces;
    if (const auto size = LoadBig<int16_t>(&data[12]); size > 0) entry.style.size = IntToFixed(size);
    entry.style.color = LoadColor(&data[14]);
    entries.push_back(entry);
  }
  return entries;
}

std::string FlattenStyleRuns(std::span<const FlatStyleRun> runs) {
  uint32_t length = 0;
  for (const FlatStyleRun& run : runs) length += run.length;
  std::string data;
  Append<uint16_t>(data, 0);
  Append<uint32_t>(data, length);
  Append<uint64_t>(data, 0);
  Append<uint32_t>(data, static_cast<uint32_t>(runs.size()));
  Append<uint32_t>(data, kHeaderSize);
  Append<uint16_t>(data, 0);
  for (const FlatStyleRun& run : runs) {
    const std::string block = StyleBlock(run.style);
    Append<uint32_t>(data, run.length);
    Append<uint32_t>(data, static_cast<uint32_t>(block.size()));
    data += block;
  }
  return data;
}

std::vector<FlatStyleRun> UnflattenStyleRuns(std::string_view data, uint32_t textLength) {
  std::vector<FlatStyleRun> runs;
  if (data.size() < kHeaderSize) return runs;
  auto count = LoadBig<uint32_t>(&data[14]);
  const auto first = LoadBig<uint32_t>(&data[18]);
  if (first < kHeaderSize || first > data.size()) return runs;
  data.remove_prefix(first);
  for (; count > 0 && textLength > 0 && data.size() >= kRunHeadSize; --count) {
    FlatStyleRun run;
    run.length = std::min(LoadBig<uint32_t>(&data[0]), textLength);
    const auto size = LoadBig<uint32_t>(&data[4]);
    data.remove_prefix(kRunHeadSize);
    run.style.font = kApplicationFont;
    if (size > data.size() || !ReadStyleBlock(data.substr(0, size), run.style)) break;
    data.remove_prefix(size);
    textLength -= run.length;
    if (run.length) runs.push_back(run);
  }
  return runs;
}
}  // namespace qz
