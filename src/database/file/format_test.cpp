#include "database/file/format.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/ByteOrder.h"

namespace qz::database {
using namespace std::literals;

// The row that the header file draws.
const std::string kRow = "\0\x1A\x41\0\0\1\0\0\0\7\0\5\0\0\0\4Emma\2\3\0\0\x07\x17"s;

TEST(DatabaseFormat, ReadsTheDrawnRow) {
  std::string bytes = kRow + "behind it";
  auto row = FirstRecord(bytes, BlockType::kTable);
  ASSERT_TRUE(row);
  EXPECT_EQ(*row, kRow);
  EXPECT_TRUE(IsLive(kRow));
  EXPECT_EQ(FindField(kRow, 0).value().value, "Emma");
  EXPECT_EQ(LoadBig<int32_t>(FindField(kRow, 2).value().value.data()), 1815);
  EXPECT_EQ(FindField(kRow, 1).value().type, FieldType::kNull);
}

TEST(DatabaseFormat, RefusesLengthsBeyondTheirPlace) {
  for (size_t length = 0; length < kRow.size(); ++length)
    EXPECT_FALSE(FirstRecord(std::string(kRow, 0, length), BlockType::kTable)) << length;
  std::string row = kRow;
  row[12] = '\xFF';  // the text's length
  EXPECT_FALSE(FindField(row, 0));
  EXPECT_FALSE(FindField(row, 2));
  row = kRow;
  row[11] = 1;  // no type
  EXPECT_FALSE(FindField(row, 2));

  std::string block(kBlockSize, '\0');
  EXPECT_FALSE(RecordsOf(block));
  StoreBig<uint32_t>(block.data(), 0xBEEF0003);
  StoreBig<uint16_t>(block.data() + 16, kLongestRecord);
  EXPECT_EQ(RecordsOf(block).value().size(), kLongestRecord);
  StoreBig<uint16_t>(block.data() + 16, kLongestRecord + 1);
  EXPECT_FALSE(RecordsOf(block));
}
}  // namespace qz::database
