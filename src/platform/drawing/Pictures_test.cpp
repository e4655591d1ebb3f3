/*
 * Checks pictures by playing them into a fresh world and comparing the result as text, one
 * character for each point. Some come from a PictureRecorder, whose port takes the same calls that
 * another world draws directly; others are bytes written out by hand. The remaining tests cut a
 * picture short, enlarge it, look at the port's state after playing, and claim huge sizes with
 * little data.
 */
#include "platform/toolbox/Pictures.h"

#include <gtest/gtest.h>

#include <ctime>

#include "platform/ByteOrder.h"
#include "platform/toolbox/ImageFiles.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr Rect kFrame{0, 0, 10, 12};

std::string Play(const std::string& picture, const Rect& target = kFrame) {
  const GWorld world = NewGWorld(32, {0, 0, target.bottom, target.right});
  SetPort(world.get());
  DrawPicture(picture, target);
  SetPort(nullptr);
  return Drawn(world.get());
}

void DrawScene() {
  RGBForeColor({0xFFFF, 0, 0});
  FillRect({1, 1, 4, 5});
  RGBForeColor({0, 0, 0xFFFF});
  PenSize(2, 1);
  FrameRect({5, 0, 10, 6});
  PenNormal();
  MoveTo(6, 0);
  LineTo(11, 5);
  InvertRect({0, 10, 3, 12});
  const Point corners[] = {{5, 7}, {9, 7}, {9, 11}};
  FillPoly(corners);
  PaintArc({0, 6, 6, 12}, 90, 90);
  // The frame less rows 6 and 7 of columns 2 and 3, so the green rectangle after it gets a hole,
  // and a clip that is no plain rectangle has to pass through the recorder.
  SetClip(DiffRgn(Region({0, 0, 10, 12}), Region({6, 2, 8, 4})));
  RGBForeColor({0, 0xFFFF, 0});
  FillRect({6, 1, 9, 5});
  SetClip(Region(kFrame));
}

TEST(Pictures, ShowWhatWasRecorded) {
  const GWorld world = NewGWorld(32, kFrame), small = NewGWorld(32, {0, 0, 2, 3});
  GetGWorldPixMap(small.get()).baseAddr[1] = 0x00FF00;
  SetPort(world.get());
  DrawScene();
  CopyBits(small.get(), world.get(), {0, 0, 2, 3}, {0, 0, 2, 3}, kTransparent);
  const std::string wanted = Drawn(world.get());

  PictureRecorder recorder(kFrame, 300, 150);
  SetPort(recorder.port());
  DrawScene();
  CopyBits(small.get(), recorder.port(), {0, 0, 2, 3}, {0, 0, 2, 3}, kTransparent);
  const std::string picture = recorder.Close();
  SetPort(nullptr);
  EXPECT_EQ(GetPictInfo(picture)->frame, kFrame);
  EXPECT_EQ(GetPictInfo(picture)->horizontalResolution, 300);
  EXPECT_EQ(GetPictInfo(picture)->verticalResolution, 150);
  EXPECT_EQ(Play(picture), wanted);

  // Cut short, it shows a part, and nothing is read behind it.
  for (size_t length = 0; length < picture.size(); ++length) Play(std::string(picture, 0, length));
}

TEST(Pictures, GrowWithTheirPens) {
  PictureRecorder recorder({0, 0, 4, 4});
  SetPort(recorder.port());
  FrameRect({0, 0, 4, 4});
  const std::string picture = recorder.Close();
  SetPort(nullptr);
  EXPECT_EQ(Play(picture, {0, 0, 4, 4}), "####\n#..#\n#..#\n####\n");
  // At twice the size the frame's lines must be two points thick. A row is eight characters and a
  // line end, so 36 characters are four rows.
  EXPECT_EQ(Play(picture, {0, 0, 8, 8}).substr(0, 36), "########\n########\n##....##\n##....##\n");
}

TEST(Pictures, RestoreTheState) {
  PictureRecorder recorder({0, 0, 4, 4});
  SetPort(recorder.port());
  RGBForeColor({0xFFFF, 0, 0});
  PenSize(3, 3);
  FrameRect({0, 0, 4, 4});
  const std::string picture = recorder.Close();
  const GWorld world = NewGWorld(32, {0, 0, 4, 4});
  SetPort(world.get());
  // A pen of 3 by 3 fills a frame of 4 by 4, so it is this clip that keeps rows 1 to 3 blank:
  // playing must stay within the clip the port had before.
  SetClip(Region({0, 0, 1, 4}));
  DrawPicture(picture, {0, 0, 4, 4});
  EXPECT_EQ(ToColor(GetForeColor()), 0u);
  EXPECT_EQ(GetPenSize(), (Point{1, 1}));
  EXPECT_EQ(Drawn(world.get()), "rrrr\n....\n....\n....\n");
  SetPort(nullptr);
}

// Hand-written ones, of 4 x 4 points, as other programs make them. Each begins with its frame.
TEST(Pictures, UnderstandOtherPrograms) {
  auto bytes = [](std::string_view digits) {
    std::string data;
    // A pair of digits takes two steps, the i++ inside and the loop's own, and a space takes one.
    // Spaces may stand between pairs but not within one.
    for (size_t i = 0; i + 1 < digits.size(); ++i)
      if (digits[i] != ' ') data += static_cast<char>(std::stoi(std::string(digits.substr(i++, 2)), nullptr, 16));
    return data;
  };
  const struct {
    const char *name, *operations, *want;
  } cases[] = {
      {"version 1, a painted rectangle and the same again, inverted", "1101 31 0000 0000 0002 0004 3B FF",
       "....\n....\n....\n....\n"},
      {"a short line from the pen", "1101 22 0000 0000 03 00 23 00 03 FF", "####\n...#\n...#\n...#\n"},
      {"an old colour", "1101 0E 000000CD 31 0000 0000 0001 0001 FF", "?...\n....\n....\n....\n"},
      {"a region with a hole",
       "1101 81 0028 0000 0000 0004 0004 0000 0000 0004 7FFF 0001 0001 0003 7FFF 0003 0001 0003 7FFF 0004 0000 0004 "
       "7FFF 7FFF FF",
       "####\n#..#\n#..#\n####\n"},
      {"plain bits, the zeros of which leave the picture",
       "1101 31 0000 0000 0001 0004 90 0001 0000 0000 0004 0004 0000 0000 0004 0004 0000 0000 0004 0004 0001 00 80 80 "
       "F0 FF",
       "####\n#...\n#...\n####\n"},
      {"colours by a table, the length of rows where it doesn't belong",
       "0011 02FF 0C00 FFFFFFFF 00000000 00000000 00000000 00000000 00000000 0098 8008 0000 0000 0002 0004 0000 0000 "
       "00000000 00480000 00480000 0000 0008 0001 0008 00000000 "
       "00000000 00000000 00000000 0000 0001 0000 FFFF 0000 0000 0001 0000 0000 FFFF 0000 0000 0002 0004 0000 0000 "
       "0002 0004 0000 "
       "0004 FD01 FD00 0002 F900 00FF",
       "bbbb\nrrrr\n....\n....\n"},
      {"rows of full colours, packed as nobody knows",
       "0011 02FF 0C00 FFFFFFFF 00000000 00000000 00000000 00000000 00000000 009A 000000FF 8010 0000 0000 0001 0004 "
       "0000 FFFF 00000000 00480000 00480000 0010 0020 0003 0008 00000000 00000000 00000000 0000 0000 0001 0004 "
       "0000 0000 0001 0004 0000 02 F555 00 00FF",
       "....\n....\n....\n....\n"},
      {"reserved ones, and a comment",
       "0011 02FF 00D0 00000002 0102 00A1 0001 0003 414243 00 0200 00000000 0031 0000 0000 0001 0001 00FF",
       "#...\n....\n....\n....\n"},
      {"an end that is missing", "1101 31 0000 0000 0001 0001 31 0000", "#...\n....\n....\n....\n"},
  };
  for (const auto& each : cases) {
    // The bytes in front are a zero word and the frame: top 0, left 0, bottom 4, right 4.
    const std::string drawn = Play(bytes("0000 0000 0000 0004 0004") + bytes(each.operations), {0, 0, 4, 4});
    EXPECT_EQ(drawn, each.want) << each.name;
  }
}

// A few bytes that would ask for gigabytes.
TEST(Pictures, RefuseToGrow) {
  EXPECT_FALSE(GetPictInfo(std::string("\0\0\0\0\0\0\x7F\xFF\x7F\xFF\x11\x01\xFF", 13)));
  // After the frame and version, code 01 begins a region that claims 0xFFF0 bytes and bounds of
  // 32767 each way.
  std::string region("\0\0\0\0\0\0\0\x4\0\x4\x11\x01\x01\xFF\xF0\0\0\0\0\x7F\xFF\x7F\xFF", 23);
  auto word = [&](int value) {
    region += static_cast<char>(value >> 8);
    region += static_cast<char>(value);
  };
  word(0);
  for (int x = 0; x < 16000; ++x) word(x);
  word(INT16_MAX);
  // A row names just the columns where it differs from the one above. Row 0 has 16000 of them,
  // which makes 8000 spans; each row here repeats it in four bytes, so some 8200 rows would unfold
  // to about 66 million rectangles.
  for (int y = 1; region.size() < 65000; ++y) {
    word(y);
    word(INT16_MAX);
  }
  // 12 bytes up to the version, one of code, then the 0xFFF0 claimed, so that the next operation
  // starts where the region's length says.
  region.resize(12 + 1 + 0xFFF0, '\x7F');
  // Paints row 0. As a clip, the region would let through columns 0 and 2 but not 1 and 3, so a
  // full row shows that it was passed over and playing went on.
  region += std::string("\x31\0\0\0\0\0\1\0\4\xFF", 10);
  const auto start = std::clock();
  EXPECT_EQ(Play(region, {0, 0, 4, 4}), "####\n....\n....\n....\n");
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);  // it took half a minute
}
}  // namespace
}  // namespace qz
