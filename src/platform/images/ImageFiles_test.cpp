/*
 * Writes pictures with WriteImage, reads them back through OpenImageFile, and hands the readers
 * files that are cut off, oddly made or spelled out byte by byte. A test typically paints a Pixels
 * or builds a file with Bytes, opens it through Read, and compares single pixels with the colours
 * it expects. What WriteImage can make is tested in loops over kFormats, while old bitmaps, a
 * packed TIFF strip and GIF frames come from digits, so that their layout is known exactly.
 */
#include "platform/toolbox/ImageFiles.h"

#include <gtest/gtest.h>

#include <array>
#include <fstream>
#include <map>

#include "platform/ByteOrder.h"
#include "support/Limit.h"

namespace qz {
namespace {
// `map` is taken from `world`, so `world` must stay declared before it. A pixel is 0xRRGGBB in the
// lower 24 bits; ColorAt masks off the top byte, which the tests make no claim about.
struct Pixels {
  Pixels(int16_t width, int16_t height)
      : world(NewGWorld(32, {0, 0, height, width})), map(GetGWorldPixMap(world.get())) {}
  // rowBytes counts bytes and baseAddr is indexed in pixels of 4 bytes, hence the division. Though
  // const, it gives a pixel that can be written, which is how the tests paint a const Pixels.
  uint32_t& At(int x, int y) const { return map.baseAddr[y * (map.rowBytes / 4) + x]; }
  uint32_t ColorAt(int x, int y) const { return At(x, y) & 0xFFFFFF; }
  GWorld world;
  PixMap map;
};

// Empty both when the file can't be opened and when it opens but yields no pixels. The buffer is
// sized from `info`, so `info` must already give the size of the upright picture.
std::optional<Pixels> Read(std::string_view file, int32_t index = 1) {
  const auto image = OpenImageFile(file, index);
  if (!image) return {};
  Pixels pixels(static_cast<int16_t>(image->info.width), static_cast<int16_t>(image->info.height));
  return image->Read(pixels.map) ? std::optional(std::move(pixels)) : std::nullopt;
}

// Out of "42 4D ...".
std::string Bytes(std::string_view digits) {
  std::string bytes;
  // Two digits make a byte, and the second ++i steps over the latter of them. "42 4D" gives 0x42
  // at i = 0, skips the space at i = 2 and gives 0x4D at i = 3. Spaces may stand between bytes,
  // not within one.
  for (size_t i = 0; i + 1 < digits.size(); ++i) {
    if (digits[i] == ' ') continue;
    bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    ++i;
  }
  return bytes;
}

constexpr ImageFormat kFormats[] = {ImageFormat::kPNG, ImageFormat::kJPEG, ImageFormat::kTIFF, ImageFormat::kBMP};

TEST(ImageFiles, GiveBackWhatWasWritten) {
  const Pixels picture(37, 23);
  // No part of a colour spills into the next: the largest are 36 * 6 = 216, 22 * 10 = 220 and (36
  // + 22) * 4 = 232. The colours change gently, which keeps JPEG's loss small.
  for (int y = 0; y < 23; ++y)
    for (int x = 0; x < 37; ++x) picture.At(x, y) = uint32_t(x * 6 << 16 | y * 10 << 8 | (x + y) * 4);
  for (ImageFormat format : kFormats) {
    ASSERT_TRUE(CanWriteImages(format));
    // Two different resolutions, so that a mix-up of across and down would show.
    const std::string file = WriteImage(format, picture.map, 300, 150);
    const auto image = OpenImageFile(file);
    ASSERT_TRUE(image) << int(format);
    EXPECT_EQ(image->info.width, 37);
    EXPECT_EQ(image->info.height, 23);
    EXPECT_EQ(image->info.horizontalResolution, 300);
    EXPECT_EQ(image->info.verticalResolution, 150);
    const auto read = Read(file);
    ASSERT_TRUE(read);
    const int tolerance = format == ImageFormat::kJPEG ? 12 : 0;
    for (int y = 0; y < 23; ++y)
      for (int x = 0; x < 37; ++x)
        for (int shift : {0, 8, 16})
          ASSERT_NEAR(int(read->At(x, y) >> shift & 0xFF), int(picture.At(x, y) >> shift & 0xFF), tolerance)
              << int(format) << " at " << x << ", " << y;
  }
}

TEST(ImageFiles, AreReadAsFarAsTheyGo) {
  const Pixels picture(64, 64);
  // The upper half is plain red and takes few bytes; the lower one is noise that hardly packs. In
  // a file that begins with the top row, the red thus lies far ahead of the quarter cut off below.
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x) picture.At(x, y) = y < 32 ? 0xFF0000 : uint32_t(x * y) * 0x9E3779B1 >> 8;
  for (ImageFormat format : kFormats) {
    const std::string file = WriteImage(format, picture.map, 72, 72);
    // What comes back doesn't matter here, just that each reader returns. The steps grow with the
    // length (0, 1, 2 ... 8, 10, 12), so the head is cut at nearly every byte and the long rest at
    // few places.
    for (size_t length = 0; length < file.size(); length += 1 + length / 8) Read(file.substr(0, length));
    if (format == ImageFormat::kTIFF) continue;  // libtiff writes last what all must know first
    const auto half = Read(file.substr(0, file.size() - file.size() / 4));
    ASSERT_TRUE(half) << int(format);
    // A bitmap begins with its bottom row, so the cut takes the red rows at the top. For it,
    // reading something at all is enough.
    const bool isUpward = format == ImageFormat::kBMP;
    EXPECT_TRUE(isUpward || (half->At(5, 3) >> 16 & 0xFF) > 250) << int(format);
  }
  EXPECT_FALSE(OpenImageFile(""));
  EXPECT_FALSE(OpenImageFile("Dear Sir or Madam"));
}

#ifndef __SANITIZE_ADDRESS__  // which takes more addresses than there are bytes
TEST(ImageFiles, AreEmptyWithoutMemory) {
  // Made before the limit is set, as its 6000 * 6000 * 4 = 144,000,000 bytes would not fit under
  // it.
  const Pixels picture(6000, 6000);  // more than all caches together give back
  size_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  // The first number in statm is the whole address space in pages. The limit leaves 1 MiB beyond
  // it, while WritePNG's copy of the colours alone needs 3 * 6000 * 6000 = 108,000,000 bytes.
  const Limit memory(RLIMIT_AS, pages * static_cast<size_t>(getpagesize()) + (1 << 20));
  for (ImageFormat format : {ImageFormat::kPNG, ImageFormat::kBMP})
    EXPECT_EQ(WriteImage(format, picture.map, 72, 72).size(), 0u) << int(format);
}
#endif

// Greys of 8 x 2 in one packed strip, of which half is there.
TEST(ImageFiles, ReadPartsOfStrips) {
  // Seven fields of 12 bytes put the strip at 8 + 2 + 84 + 4 = 98 = 0x62. It claims 4 bytes, but
  // the file ends after 2: F9 00, which means eight times 0 and so fills just the first row with
  // black.
  const auto read =
      Read(Bytes("4D4D002A 00000008 0007 0100 0003 00000001 00080000 0101 0003 00000001 00020000 "
                 "0102 0003 00000001 00080000 0103 0003 00000001 80050000 0106 0003 00000001 00010000 "
                 "0111 0004 00000001 00000062 0117 0004 00000001 00000004 00000000 F900"));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->ColorAt(7, 0), 0u);
}

// Runs that never end their row, for longer than an int can count.
TEST(ImageFiles, KeepToTheirRows) {
  // A bitmap of 100 x 100 with 8 bits a pixel, packed in runs (the 1 behind 0800). Its pixels
  // begin at 0x36 = 54, right behind the heads of 14 and 40 bytes.
  std::string file = Bytes(
      "424D 00000000 00000000 36000000 28000000 64000000 64000000 0100 0800 01000000 00000000 00000000 00000000 "
      "00000000 00000000");
  // Each pair FF FF is a run of 255 pixels. 8,500,000 pairs make 2,167,500,000 pixels, more than
  // the 2,147,483,647 an int holds, so a reader that just adds up its place in the row would
  // overflow.
  file.append(17'000'000, '\xFF');
  EXPECT_TRUE(Read(file));
}

// Whose colours are stored at unusual sizes, or with something between the parts.
TEST(ImageFiles, ReadUnusualPhotographs) {
  const std::string file = WriteImage(ImageFormat::kJPEG, Pixels(40, 40).map, 72, 72);
  // Behind the marker's 2 bytes come the length (2), the precision (1), height and width (2 each),
  // the count of colours (1) and the first colour's number (1), which makes 11.
  const size_t frame = file.find("\xFF\xC0") + 11;  // the first colour's sampling; the others' follow, each 3 bytes on
  std::map<const char*, std::string> files = {{"1x4", file}, {"2x2,2x1,1x1", file}, {"1x1,2x2,2x2", file}};
  // The upper four bits are the sampling across, the lower four the one down: 0x14 is 1x4. The
  // packed data isn't redone to match, so the test asks that something is read and not for its
  // colours.
  files["1x4"][frame] = 0x14;
  files["2x2,2x1,1x1"][frame] = files["1x1,2x2,2x2"][frame + 3] = files["1x1,2x2,2x2"][frame + 6] = 0x22;
  files["2x2,2x1,1x1"][frame + 3] = 0x21;
  // Zeros ahead of the marker FF DB, which a reader has to skip until it finds the next marker.
  files["stray bytes"] = std::string(file).insert(file.find("\xFF\xDB"), 3, '\0');
  for (const auto& [name, bytes] : files) EXPECT_TRUE(Read(bytes)) << name;
}

// However the camera was held. One corner is red.
TEST(ImageFiles, StandUpright) {
  const Pixels picture(48, 32);
  // The corner fills whole blocks of 8 x 8 pixels, so JPEG doesn't blur its edge into the
  // neighbours.
  for (int y = 0; y < 16; ++y)
    for (int x = 0; x < 16; ++x) picture.At(x, y) = 0xFF0000;
  const std::string file = WriteImage(ImageFormat::kJPEG, picture.map, 72, 72);
  const struct {
    const char* orientation;
    int32_t width, x, y;  // and where the corner goes
  } cases[] = {{"01", 48, 0, 0}, {"02", 48, 47, 0}, {"03", 48, 47, 31}, {"04", 48, 0, 31},
               {"05", 32, 0, 0}, {"06", 32, 31, 0}, {"07", 32, 31, 47}, {"08", 32, 0, 47}};
  for (const auto& c : cases) {
    // The length 0x4E = 78 counts itself (2), "Exif" with its zeros (6) and 70 bytes behind. In
    // those, 8 + 2 + 4 * 12 + 4 = 62 = 0x3E is where both resolutions find their quotient, 0xBB8 /
    // 0xA = 3000 / 10 = 300.
    const std::string exif =
        Bytes("FFE1 004E 457869660000 4D4D002A 00000008 0004 0112 0003 00000001 00" + std::string(c.orientation) +
              "0000 011A 0005 00000001 0000003E 011B 0005 00000001 0000003E "
              "0128 0003 00000001 00020000 00000000 00000BB8 0000000A");
    // Keeps the 2 bytes that start the file and drops the JFIF marker of 18 bytes after them. With
    // that one in place its own resolution would win over the one in the Exif marker.
    const std::string photograph = file.substr(0, 2) + exif + file.substr(20);  // in place of the other marker
    const auto image = OpenImageFile(photograph);
    ASSERT_TRUE(image) << c.orientation;
    EXPECT_EQ(image->info.width, c.width) << c.orientation;
    // Width and height add up to 48 + 32 = 80 whichever way the picture is turned.
    EXPECT_EQ(image->info.height, 80 - c.width) << c.orientation;
    EXPECT_EQ(image->info.horizontalResolution, 300) << c.orientation;
    const auto read = Read(photograph);
    // Looks at the four corners. Red has little blue and the untouched ground has much, so blue
    // below 128 must be found in the expected corner and in none of the others.
    for (int x : {0, c.width - 1})
      for (int y : {0, 79 - c.width})
        EXPECT_EQ((read->At(x, y) & 0xFF) < 128, x == c.x && y == c.y) << c.orientation << " at " << x << ", " << y;
  }
}

// Two by two pixels of each kind.
TEST(ImageFiles, UnderstandOldBitmaps) {
  // Numbers have their lowest byte first, and colours are blue, green, red: 0000FF is red. Rows
  // are filled up to 4 bytes and come from the bottom, except where the height is negative, as
  // FEFFFFFF = -2 is.
  const std::string head = "42 4D 00000000 00000000 ";
  const std::string size = " 28000000 02000000 ", plain = " 00000000 00000000 00000000 00000000 00000000 00000000 ";
  const std::map<const char*, std::string> files = {
      {"12 bytes of head, 1 bit",
       Bytes(head + "20000000 0C000000 0200 0200 0100 0100 0000FF 00FF00 80000000 40000000")},
      {"4 bits",
       Bytes(head + "3E000000" + size + "02000000 0100 0400" + plain + "0000FF00 00FF0000 10000000 01000000")},
      {"runs of 8 bits",
       Bytes(head + "3E000000" + size +
             "02000000 0100 0800 01000000 00000000 00000000 00000000 00000000 00000000 0000FF00 00FF0000 "
             "0101 0100 0000 0002 0000 0100 0101 0001")},
      {"24 bits, downwards",
       Bytes(head + "36000000" + size + "FEFFFFFF 0100 1800" + plain + "0000FF 00FF00 0000 00FF00 0000FF 0000")},
      {"16 bits", Bytes(head + "36000000" + size + "02000000 0100 1000" + plain + "E003 007C 007C E003")}};
  for (const auto& [name, bytes] : files) {
    const auto read = Read(bytes);
    ASSERT_TRUE(read) << name;
    const std::string colors = [&] {
      std::string text;
      for (int y : {0, 1})
        for (int x : {0, 1}) text += read->ColorAt(x, y) == 0xFF0000 ? 'r' : read->ColorAt(x, y) == 0xFF00 ? 'g' : '?';
      return text;
    }();
    // Row by row from the top: red, green, then green, red. A picture that is upside down would
    // give "grrg".
    EXPECT_EQ(colors, "rggr") << name;
  }
}

// A row of four pixels: opaque, half, a quarter, not at all.
TEST(ImageFiles, DrawBitmapsOnWhite) {
  const std::string head = "42 4D 00000000 00000000 ", size = " 04000000 01000000 0100 ";
  const std::string rest = " 00000000 00000000 00000000 00000000 00000000 ";
  const std::string masks = "0000FF00 00FF0000 FF000000 000000FF ", red = "0000FF";
  const std::string file = head + "46000000 38000000" + size + "2000 03000000" + rest + masks;
  // The same red with different opacities. Over white, green and blue become 255 - 0x80 = 0x7F and
  // 255 - 0x40 = 0xBF. If each opacity is 0, the field counts as unused and the colours stand as
  // they are, which makes the last pixel black instead of white. Without a fourth mask the fourth
  // byte means nothing.
  const struct {
    const char* name;
    std::string bytes;
    std::array<uint32_t, 4> want;
  } cases[] = {
      {"opacities", file + red + "FF" + red + "80" + red + "40" + "00000000", {0xFF0000, 0xFF7F7F, 0xFFBFBF, 0xFFFFFF}},
      {"all are 0", file + red + "00" + red + "00" + red + "00" + "00000000", {0xFF0000, 0xFF0000, 0xFF0000, 0}},
      {"one bit",
       head + "46000000 38000000" + size + "1000 03000000" + rest + "007C0000 E0030000 1F000000 00800000 " +
           "00FC 007C 0080 0000",
       {0xFF0000, 0xFFFFFF, 0, 0xFFFFFF}},
      {"three masks alone",
       head + "42000000 28000000" + size + "2000 03000000" + rest + "0000FF00 00FF0000 FF000000 " + red + "80" + red +
           "00" + "FFFFFFFF" + "00000000",
       {0xFF0000, 0xFF0000, 0xFFFFFF, 0}}};
  for (const auto& c : cases) {
    const auto read = Read(Bytes(c.bytes));
    ASSERT_TRUE(read) << c.name;
    for (int x = 0; x < 4; ++x) EXPECT_EQ(read->ColorAt(x, 0), c.want[static_cast<size_t>(x)]) << c.name << " " << x;
  }
}

// A red picture of 3 x 2, in whose second frame a green point comes and whose third one is transparent there.
TEST(ImageFiles, DrawEachFrameOnTheOnesBefore) {
  // The colour table holds red (0) and green (1). The second frame is a single pixel at 1, 0; the
  // third is a single pixel at 0, 0 whose colour 1 is declared transparent, so the red below must
  // show through.
  const std::string file = Bytes(
      "474946383961 0300 0200 80 00 00 FF0000 00FF00 "
      "2C 0000 0000 0300 0200 00 02 03 848F05 00 "
      "21F904 00 0000 00 00 2C 0100 0000 0100 0100 00 02 02 4C01 00 "
      "21F904 01 0000 01 00 2C 0000 0000 0100 0100 00 02 02 4C01 00 3B");
  const auto image = OpenImageFile(file);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->info.count, 3);
  EXPECT_EQ(image->info.depth, 8);
  // Index 0 gives the first frame as well. The green point is expected from the second frame on,
  // as the third is drawn over it and doesn't touch it.
  for (int32_t index : {0, 1, 2, 3, 3, 2, 1}) {
    const auto read = Read(file, index);
    ASSERT_TRUE(read) << index;
    EXPECT_EQ(read->ColorAt(0, 0), 0xFF0000u) << index;
    EXPECT_EQ(read->ColorAt(1, 0), index > 1 ? 0xFF00u : 0xFF0000u) << index;
  }
  EXPECT_FALSE(OpenImageFile(file, 4));
}
}  // namespace
}  // namespace qz
