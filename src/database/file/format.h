// What a database file holds. All numbers are big-endian; nothing in here trusts a length that comes from the file.
//
//   file     header of 64 bytes, then blocks of 8,192: block n lies at 64 + n * 8,192
//   header    0 u32 0xFEEDDBDB     4 u32 version, 1      8 u32 last transaction begun
//            12 u32 1 while a transaction changes blocks 16 u32 next unique key
//            20 u32 root block of the contents           24 u32 first free block, or 0
//            28 u32 blocks               32 u32 the same as 8, or the blocks weren't counted, as in older files
//            36 28 bytes: the last undo data, or 0        in a marked file 20 to 63 are the mark; see UndoFile.h
//   block     0 u32 BlockType      4 u32 stream; of a free block the next one, or 0
//             8 u32 last transaction that changed it
//            12 u32 the block that the same transaction changed before, or kNoBlock
//            16 u16 bytes of records                     18 the records, without gaps; zeros behind them
//   record    0 u16 length, with these 6 bytes           2 u8 'A' live, 'D' deleted
//             3 u24 transaction that did it               6 by the type of its block:
//   contents  6 u32 unique key    10 u32 root block      14 u32 length of the name      18 the name
//   index     6 u16 records below  8 u32 child block     12 key of the child's first record
//   row       6 u32 row id        10 fields: u8 column, u8 FieldType, value; of a deleted one zeros
// Older versions leave there what was deleted.
//
// A row with the id 7, whose column 0 is the text "Emma" and whose column 2 is the number 1815:
//   001A 41 000001 00000007  00 05 00000004 456D6D61  02 03 00000717
#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/ByteOrder.h"

namespace qz::database {
constexpr uint32_t kMagic = 0xFEEDDBDB, kVersion = 1, kNoBlock = 0xFFFFFFFF;
constexpr uint32_t kHeaderSize = 64, kBlockSize = 8192, kBlockHeaderSize = 18, kMostBlocks = 262144;
constexpr uint32_t kLongestRecord = kBlockSize - kBlockHeaderSize;
constexpr uint32_t kRecordHeaderSize = 6, kRowHeaderSize = 10;
static_assert(kLongestRecord == 8174);
constexpr uint64_t OffsetOf(uint32_t block) { return kHeaderSize + uint64_t{block} * kBlockSize; }

inline bool IsMarked(std::string_view header) { return LoadBig<uint32_t>(header.data() + 12) != 0; }
inline uint32_t BlocksIn(std::string_view header) { return LoadBig<uint32_t>(header.data() + 28); }

enum class BlockType : uint32_t {
  kContents = 0xBEEF0002,
  kTable = 0xBEEF0003,
  kIndex = 0x0001BEEF,
  kFree = 0xBEEF0004
};
enum class FieldType : uint8_t {
  kNull = 0,  // the row has no such field
  kShort = 2,
  kLong = 3,
  kText = 5,  // u32 length, bytes
  kSingle = 6,
  kDouble = 7,
  kDate = 8,  // u16 year, month, day
  kTime = 9,  // u16 hour, minute, second
  kBoolean = 12,
  kBinary = 14,      // as a text
  kLongText = 15,    // u32 BLOB id
  kLongBinary = 16,  // the same
};

// The records of a whole block; nothing when it has no known type or counts more bytes than there are.
std::optional<std::string_view> RecordsOf(std::string_view block);

// The record that `bytes` begin with; nothing when it is too short for its kind or goes on behind their end.
std::optional<std::string_view> FirstRecord(std::string_view bytes, BlockType type);

inline bool IsLive(std::string_view record) { return record[2] != 'D'; }

bool CanStore(FieldType type);  // as a column's type
inline bool IsBlob(FieldType type) { return type == FieldType::kLongText || type == FieldType::kLongBinary; }

struct Field {
  FieldType type = FieldType::kNull;
  std::string_view value;  // as stored; of texts and binaries the bytes alone
};
// Of a row from FirstRecord. Nothing: a field before it, or itself, is damaged.
std::optional<Field> FindField(std::string_view row, uint8_t column);
}  // namespace qz::database
