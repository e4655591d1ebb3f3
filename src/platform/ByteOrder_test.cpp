#include "platform/ByteOrder.h"

#include <gtest/gtest.h>

namespace qz {
namespace {
TEST(ByteOrder, NumbersAtAnyAddress) {
  const unsigned char bytes[] = {0, 0xFE, 0x02, 0x03, 0x04, 0x05, 0x06, 0x07, 0x08};
  EXPECT_EQ(LoadBig<int8_t>(bytes + 1), -2);
  EXPECT_EQ(LoadBig<int16_t>(bytes + 1), -510);
  EXPECT_EQ(LoadLittle<uint16_t>(bytes + 1), 0x02FE);
  EXPECT_EQ(LoadBig<uint32_t>(bytes + 1), 0xFE020304u);
  EXPECT_EQ(LoadLittle<uint64_t>(bytes + 1), 0x08070605040302FEu);

  unsigned char written[9] = {};
  StoreBig<double>(written + 1, -2.5);
  EXPECT_EQ(LoadBig<uint64_t>(written + 1), 0xC004000000000000u);
  EXPECT_EQ(LoadBig<double>(written + 1), -2.5);
  StoreLittle<float>(written + 1, 1);
  EXPECT_EQ(LoadBig<uint32_t>(written + 1), 0x0000803Fu);
  StoreBig<uint16_t>(written + 1, 0x0102);
  EXPECT_EQ(LoadBig<uint32_t>(written + 1), 0x0102803Fu);
}
}  // namespace
}  // namespace qz
