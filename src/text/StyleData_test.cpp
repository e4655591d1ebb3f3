/*
 * Tests both formats of styles: the bytes of a scrap, the sizes in flattened runs, and what comes
 * back from reading either. The last test cuts data short and overwrites bytes at random, and
 * checks that reading keeps no more than fits.
 */
#include "text/StyleData.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/ByteOrder.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"

namespace qz {
namespace {
bool Same(const TextStyle& a, const TextStyle& b) {
  return a.font == b.font && a.face == b.face && a.size == b.size && ToColor(a.color) == ToColor(b.color);
}

const TextStyle kHeading{.font = 3, .face = kBold | kExtend, .size = IntToFixed(18), .color = {0x1234, 0xFF00, 1}};

TEST(StyleData, WritesScraps) {
  const StyleScrapEntry entries[] = {{0, 15, 12, kHeading}, {5, 20, 16, {.font = 999, .size = IntToFixed(9)}}};
  const std::string data = WriteStyleScrap(entries);
  const char expected[] =
      "\0\2"
      "\0\0\0\0"
      "\0\17"
      "\0\14"
      "\0\3"
      "\x41\0"
      "\0\22"
      "\x12\x34\xFF\0\0\1"
      "\0\0\0\5"
      "\0\24"
      "\0\20"
      "\3\xE7"
      "\0\0"
      "\0\11"
      "\0\0\0\0\0\0";
  // The length is given because the data holds zeros; the 1 taken off is the literal's own closing
  // zero.
  EXPECT_EQ(data, std::string(expected, sizeof expected - 1));
  const auto read = ReadStyleScrap(data);
  ASSERT_EQ(read.size(), 2u);
  EXPECT_EQ(read[1].start, 5);
  EXPECT_EQ(read[1].ascent, 16);
  EXPECT_TRUE(Same(read[0].style, kHeading));
  EXPECT_EQ(WriteStyleScrap(read), data) << "a font that isn't installed is kept";
}

TEST(StyleData, FlattensRuns) {
  const FlatStyleRun runs[] = {{5, kHeading}, {7, {.font = GetFNum("Monaco"), .face = kUnderline}}};
  const std::string data = FlattenStyleRuns(runs);
  EXPECT_EQ(LoadBig<uint32_t>(&data[2]), 12u);
  // The 14 are what is left of the run's header after its size field. Each attribute adds 8 for
  // tag and size, so the run takes 8 + 72 = 80 bytes.
  EXPECT_EQ(LoadBig<uint32_t>(&data[24 + 4]), 14u + 8 + 4 + 8 + 6 + 8 + 6 + 2 * 9) << "size, colour, Geneva, two faces";
  const auto read = UnflattenStyleRuns(data, 100);
  ASSERT_EQ(read.size(), 2u);
  for (size_t i : {0, 1}) {
    EXPECT_EQ(read[i].length, runs[i].length);
    EXPECT_TRUE(Same(read[i].style, runs[i].style)) << i;
  }
  // The first run takes 5 of the 6 units, which leaves 1 for the second.
  const auto cut = UnflattenStyleRuns(data, 6);
  ASSERT_EQ(cut.size(), 2u);
  EXPECT_EQ(cut[1].length, 1u) << "runs end with the text";
}

TEST(StyleData, StopsAtWhatDoesNotFit) {
  const StyleScrapEntry entries[] = {{0, 0, 0, {}}, {9, 0, 0, {}}, {4, 0, 0, {}}};
  std::string scrap = WriteStyleScrap(entries);
  EXPECT_EQ(ReadStyleScrap(scrap).size(), 2u) << "the third goes back";
  // Two entries need 2 + 2 * 20 = 42 bytes.
  EXPECT_EQ(ReadStyleScrap(scrap.substr(0, 41)).size(), 1u);
  // Read with its sign, this count is -1.
  StoreBig<uint16_t>(&scrap[0], 0xFFFF);
  EXPECT_TRUE(ReadStyleScrap(scrap).empty());

  const FlatStyleRun runs[] = {{5, kHeading}, {7, kHeading}};
  const std::string data = FlattenStyleRuns(runs);
  for (size_t size = 0; size < data.size(); ++size) {
    // Both runs have one style and so one size: half of what follows the 24 bytes of header.
    const size_t whole = size < 24 + (data.size() - 24) / 2 ? 0 : 1;
    EXPECT_EQ(UnflattenStyleRuns(data.substr(0, size), 100).size(), whole) << size;
  }
  std::mt19937 random(27);
  for (int round = 0; round < 20000; ++round) {
    std::string wrong = round % 2 ? data : scrap;
    for (int i = 0; i < 3; ++i) wrong[random() % wrong.size()] = static_cast<char>(random() % 3 ? 0xFF : random());
    wrong.resize(random() % (wrong.size() + 1));
    // Summed in 64 bits, so that huge lengths can't wrap round to a small sum.
    uint64_t length = 0;
    for (const FlatStyleRun& run : UnflattenStyleRuns(wrong, 100)) length += run.length;
    ASSERT_LE(length, 100u);
    ASSERT_LE(ReadStyleScrap(wrong).size() * 20, wrong.size());
  }
}
}  // namespace
}  // namespace qz
