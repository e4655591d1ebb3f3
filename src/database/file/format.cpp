/*
 * Reads records and fields out of raw bytes without copying: RecordsOf gives those of a block,
 * FirstRecord the one at their front, and FindField a field of such a row. Lengths from the file
 * are checked against the bytes at hand before they are used. The views returned point into the
 * caller's bytes, which must outlive them.
 */
#include "database/file/format.h"

#include "platform/ByteOrder.h"

namespace qz::database {
std::optional<std::string_view> RecordsOf(std::string_view block) {
  if (block.size() != kBlockSize) return {};
  auto type = static_cast<BlockType>(LoadBig<uint32_t>(block.data()));
  if (type != BlockType::kContents && type != BlockType::kTable && type != BlockType::kIndex &&
      type != BlockType::kFree)
    return {};
  uint32_t used = LoadBig<uint16_t>(block.data() + 16);
  if (used > kLongestRecord) return {};
  return block.substr(kBlockHeaderSize, used);
}

std::optional<std::string_view> FirstRecord(std::string_view bytes, BlockType type) {
  size_t least = type == BlockType::kContents ? 18 : type == BlockType::kIndex ? 12 : kRowHeaderSize;
  if (bytes.size() < least) return {};
  size_t length = LoadBig<uint16_t>(bytes.data());
  if (length < least || length > bytes.size()) return {};
  // The name has to fill the record exactly: with a name of 5 bytes, the length must be 23.
  if (type == BlockType::kContents && LoadBig<uint32_t>(bytes.data() + 14) != length - least) return {};
  return bytes.substr(0, length);
}

static std::optional<size_t> SizeOf(FieldType type) {  // of what has a fixed one
  switch (type) {
    case FieldType::kBoolean:
      return 1;
    case FieldType::kShort:
      return 2;
    case FieldType::kLong:
    case FieldType::kSingle:
    case FieldType::kLongText:
    case FieldType::kLongBinary:
      return 4;
    case FieldType::kDate:
    case FieldType::kTime:
      return 6;
    case FieldType::kDouble:
      return 8;
    default:
      return {};
  }
}

bool CanStore(FieldType type) { return SizeOf(type) || type == FieldType::kText || type == FieldType::kBinary; }

std::optional<Field> FindField(std::string_view row, uint8_t column) {
  std::string_view rest = row.substr(kRowHeaderSize);
  // Fields have no index, so those in front must be stepped over: in the example in format.h,
  // column 2 lies behind 2 + 4 + 4 bytes for Emma. A type without a known size ends the search, as
  // it doesn't tell where the next field begins.
  while (!rest.empty()) {
    if (rest.size() < 2) return {};
    auto number = static_cast<uint8_t>(rest[0]);
    auto type = static_cast<FieldType>(rest[1]);
    rest.remove_prefix(2);
    std::optional<size_t> size = SizeOf(type);
    if (type == FieldType::kText || type == FieldType::kBinary) {
      if (rest.size() < 4) return {};
      size = LoadBig<uint32_t>(rest.data());
      rest.remove_prefix(4);
    }
    if (!size || *size > rest.size()) return {};
    if (number == column) return Field{type, rest.substr(0, *size)};
    rest.remove_prefix(*size);
  }
  return Field{};
}
}  // namespace qz::database
