/*
 * Calls the picture, graphics and sound functions offered to plug-ins and compares the results
 * with pixels, bytes or samples worked out beforehand. A picture is built from raw pixels, from a
 * pixel record or from PICT bytes, then read back through its Graphics or through a locked
 * description. A lock lends out the picture's inner handle, so what is written there must show in
 * the picture itself. Functions with a "give" flag are tried both ways, because the flag decides
 * who frees the memory afterwards. References that such calls return go into Object::Adopt, which
 * releases them at the end of the scope.
 */
#include "qzruntime/plugins/pictures.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/sound/SampledSound.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/system/sound.h"
#include "strings/KOVAstring.h"
#include "support/Heard.h"

namespace qz {
namespace {
Object GraphicsOf(const Object& picture) { return Object::Adopt(pictureGraphicsGetter(picture.get(), 0)); }
uint32_t PixelAt(const Object& picture, int x, int y) { return graphicsPixelGetter(GraphicsOf(picture).get(), x, y); }

TEST(PluginPictures, AreMadeFromPixelsInFourOrders) {
  // The bytes 10, 20, 30, 40 are 0x0A, 0x14, 0x1E, 0x28. With XRGB the first byte is skipped,
  // which leaves 0x141E28; with BGRX the fourth is skipped and the rest reversed, which leaves
  // 0x1E140A.
  struct {
    int32_t format, pixelBytes;
    uint32_t want;  // of the bytes 10, 20, 30, 40
  } cases[] = {
      {kPixelsRGB, 3, 0x0A141E}, {kPixelsBGR, 3, 0x1E140A}, {kPixelsXRGB, 4, 0x141E28}, {kPixelsBGRX, 4, 0x1E140A}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.format);
    // A row takes 111 or 148 bytes of pixels, so 150 leaves padding behind it in either case, and
    // a reader that ignores the row length goes wrong from the second row on.
    constexpr int32_t kWidth = 37, kHeight = 3, kRowBytes = 150;
    // Exactly as long as it has to be: reading beyond its end would be found.
    std::vector<uint8_t> bytes(kRowBytes * (kHeight - 1) + kWidth * c.pixelBytes);
    // The largest byte is 40 + 36 + 128 = 204. None wraps, so each channel grows by x + 64 * y
    // without a carry into its neighbour, and the expected pixel is a plain sum.
    for (int32_t y = 0; y < kHeight; ++y)
      for (int32_t x = 0; x < kWidth; ++x)
        for (int32_t i = 0; i < c.pixelBytes; ++i)
          bytes[y * kRowBytes + x * c.pixelBytes + i] = static_cast<uint8_t>(10 * (i + 1) + x + 64 * y);
    const Object made = Object::Adopt(KOVABuildPictureFromBuffer(kWidth, kHeight, c.format, bytes.data(), kRowBytes));
    for (int32_t y = 0; y < kHeight; ++y)
      for (int32_t x = 0; x < kWidth; ++x) ASSERT_EQ(PixelAt(made, x, y), c.want + 0x010101u * (x + 64 * y)) << x;
    // Two pixels need 6 or 8 bytes, so a row of 5 or 7 is one byte short and must be refused.
    EXPECT_FALSE(KOVABuildPictureFromBuffer(2, 1, c.format, bytes.data(), 2 * c.pixelBytes - 1));
  }
}

TEST(PluginPictures, AreRefusedWhereTheRowsCantHoldThem) {
  const uint8_t bytes[16]{};
  // Besides zero and negative sizes and unknown formats, one width is 1 << 30: times three or four
  // bytes it no longer fits in 32 bits, and a wrapped product would seem to fit into 16. The row
  // length of -6 must not count as 6.
  struct {
    int32_t width, height, format, rowBytes;
  } cases[] = {{0, 1, 1, 16},       {1, 0, 1, 16},  {1, 1, 0, 16}, {1, 1, 5, 16},
               {1 << 30, 1, 3, 16}, {1, -1, 1, 16}, {2, 1, 1, -6}};
  for (auto& c : cases)
    EXPECT_FALSE(KOVABuildPictureFromBuffer(c.width, c.height, c.format, bytes, c.rowBytes)) << c.width << c.format;
  EXPECT_FALSE(KOVABuildPictureFromBuffer(1, 1, 1, nullptr, 3));
}

TEST(PluginPictures, ShowWhatIsWrittenWhileTheyAreLocked) {
  const Object picture = Object::Adopt(newPicture(4, 2, 32));
  pictureTransparentSetter(picture.get(), 0, 1);
  // The form 77 is a marker: a lock that is refused has to leave the record as it was.
  KOVApictureDescription found{.form = 77, .handle = nullptr, .width = 0, .height = 0, .depth = 0, .transparent = 0};
  EXPECT_FALSE(KOVALockPictureDescription(picture.get(), &found, kPicturePICT));
  EXPECT_EQ(found.form, 77);
  ASSERT_TRUE(KOVALockPictureDescription(picture.get(), &found, kPictureGWorld));
  // Three numbers in one: 4 * 1000 + 2 * 100 + 32 = 4232.
  EXPECT_EQ(found.width * 1000 + found.height * 100 + found.depth, 4232);
  EXPECT_EQ(found.transparent, 1);
  const auto& world = *static_cast<KOVAgworld*>(found.handle);
  // The pixels are 32-bit words while rowBytes counts bytes, hence the division by 4. The index is
  // that of x = 3 in row 1.
  world.pixels[world.rowBytes / 4 + 3] = 0x123456;
  unlockPictureDescription(picture.get());
  unlockPictureDescription(picture.get());  // once too often
  EXPECT_EQ(PixelAt(picture, 3, 1), 0x123456u);

  KOVAgworld copied{.pixels = static_cast<uint32_t*>(malloc(12)), .rowBytes = 12, .width = 3, .height = 1};
  std::fill_n(copied.pixels, 3, 0xABCDEFu);
  // The round that copies must come first. It leaves the pixels with the test, and the second
  // round gives the same pixels away, after which they may not be touched.
  for (const bool give : {false, true}) {
    // What is given away has to come from malloc, the record as well as its pixels, so the one on
    // the stack won't do.
    auto* record = give ? static_cast<KOVAgworld*>(malloc(sizeof copied)) : &copied;
    if (give) *record = copied;
    const Object made = Object::Adopt(KOVABuildPictureFromGWorld(record, give));
    EXPECT_EQ(PixelAt(made, 2, 0), 0xABCDEFu);
  }
}

TEST(PluginPictures, KeepTheirPICT) {
  const Object drawn = Object::Adopt(newPicture(6, 5, 32));
  // Colour and rectangle go through two short-lived Graphics of the same picture. The fill is
  // green only if the colour outlives the first of them.
  graphicsForeColorSetter(GraphicsOf(drawn).get(), 0, 0x00FF00);
  RuntimeGraphicsFillRect(GraphicsOf(drawn).get(), 0, 0, 6, 5);
  std::string bytes = pictureGetPicHandle(drawn.get());
  DataHandle handle{bytes.data(), static_cast<int32_t>(bytes.size())};
  const Object made = Object::Adopt(KOVABuildPictureFromPicHandle(&handle, 0));
  ASSERT_TRUE(made);
  KOVApictureDescription found;
  ASSERT_TRUE(KOVALockPictureDescription(made.get(), &found, kPicturePICT));
  const auto& own = *static_cast<DataHandle*>(found.handle);
  EXPECT_EQ(std::string(static_cast<char*>(own.bytes), static_cast<size_t>(own.length)), bytes);
  // The description is valid only while the picture is locked, so the copy is made before the
  // unlock.
  const Object again = Object::Adopt(KOVABuildPictureFromPictureDescription(&found, 0));
  EXPECT_EQ(pictureWidthGetter(again.get(), 0), 6);
  unlockPictureDescription(made.get());

  // Until somebody draws into one that the user has pasted, even meanwhile.
  const Object pasted = Object::Adopt(NewPicture(PictureFromPICT(bytes, 32)));
  // Two locks but one unlock, so the picture is still locked once when it is drawn into below.
  for (int i = 0; i < 2; ++i) {
    lockPictureDescription(pasted.get(), &found);
    EXPECT_EQ(found.form, kPicturePICT);
    if (!i) unlockPictureDescription(pasted.get());
  }
  // This covers columns 1 to 5 in the default black and leaves column 0 green. The two pixels read
  // below thus show that the old image was kept and the new drawing added.
  RuntimeGraphicsFillRect(GraphicsOf(pasted).get(), 1, 0, 5, 5);
  ASSERT_TRUE(KOVALockPictureDescription(pasted.get(), &found, kPictureGWorld));
  EXPECT_EQ(static_cast<KOVAgworld*>(found.handle)->pixels[0] & 0xFFFFFF, 0x00FF00u);
  EXPECT_EQ(static_cast<KOVAgworld*>(found.handle)->pixels[1] & 0xFFFFFF, 0u);
  // One unlock for the lock left over from the loop, one for the pixel lock.
  for (int i = 0; i < 2; ++i) unlockPictureDescription(pasted.get());

  const Object target = Object::Adopt(newPicture(20, 20, 32));
  // The order is top, left, bottom, right, and the far edges are exclusive: the six columns are 8
  // to 13, so x = 14 is still white.
  const KOVArect place{10, 8, 15, 14};
  SelectGraphics(GraphicsOf(target).get());
  drawPicturePrimitive(again.get(), &place, 0);
  SelectGraphics(nullptr);
  EXPECT_EQ(PixelAt(target, 8, 10), 0x00FF00u);
  EXPECT_EQ(PixelAt(target, 14, 10), 0xFFFFFFu);
  DataHandle broken{bytes.data(), 3};
  EXPECT_FALSE(KOVABuildPictureFromPicHandle(&broken, 0) || KOVABuildPictureFromPicHandle(nullptr, 1));
}

TEST(PluginPictures, HaveMasksAndGraphicsWithStyles) {
  const Object picture = Object::Adopt(newPicture(4, 2, 32));
  // With 0 a mask is merely looked up, with 1 it is made when there is none. Afterwards the lookup
  // must find that very mask.
  EXPECT_FALSE(KOVAGetPictureMask(picture.get(), 0));
  const Object mask = Object::Adopt(KOVAGetPictureMask(picture.get(), 1));
  EXPECT_EQ(Object::Adopt(KOVAGetPictureMask(picture.get(), 0)).get(), mask.get());
  KOVAPictureClearCache(picture.get());

  const Object graphics = GraphicsOf(picture);
  const string font("Geneva");
  KOVAgraphicsStyle style{.reserved = nullptr,
                          .font = font.storage(),
                          .size = 9,
                          .color = 0x102030,
                          .bold = 7,
                          .italic = 0,
                          .underline = 1,
                          .zero = 9};
  KOVASetGraphicsStyle(graphics.get(), &style);
  KOVAgraphicsStyle read{};
  KOVAGetGraphicsFontStyle(graphics.get(), &read);
  KOVAGetGraphicsFontStyle(graphics.get(), &read);
  EXPECT_EQ(string::Adopt(read.font).Bytes(), "Geneva");
  EXPECT_EQ(read.size, 9);
  EXPECT_EQ(read.color, 0x102030u);
  // Bold 7 comes back as 1 and the last field as 0 although 9 was given: 1000 + 0 + 10 + 0 = 1010.
  EXPECT_EQ(read.bold * 1000 + read.italic * 100 + read.underline * 10 + read.zero, 1010);
  int32_t h = 5, v = 5;
  KOVASetGraphicsOrigin(graphics.get(), 3, -4);
  KOVAGetGraphicsOrigin(graphics.get(), &h, &v);
  EXPECT_EQ(h * 10 + v, 26);
  KOVAGetGraphicsOrigin(picture.get(), &h, &v);  // which is no Graphics
  EXPECT_EQ(h * 10 + v, 0);
}

// Copied, the sound stays the plug-in's own; given, it goes with the record.
TEST(PluginPictures, ComeWithSounds) {
  Samples tone{.values = std::vector<int16_t>(1000, 0x4000)};
  const std::string resource = ToSoundResource(tone);
  for (const bool give : {false, true}) {
    const auto heard = WithoutSilence(Hear([&] {
      auto* handle = static_cast<DataHandle*>(malloc(sizeof(DataHandle)));
      *handle = {malloc(resource.size()), static_cast<int32_t>(resource.size())};
      memcpy(handle->bytes, resource.data(), resource.size());
      const Object sound = Object::Adopt(KOVABuildSoundFromHandle(handle, give));
      // The bytes are wiped before the sound plays, so a sound that still shared them would be
      // silent and WithoutSilence would leave nothing to count.
      if (!give) memset(handle->bytes, 0, resource.size()), free(handle->bytes), free(handle);
      soundPlay(sound.get());
      WaitUntilTrue([&] { return !soundIsPlaying(sound.get()); });
    }));
    ASSERT_EQ(heard.size(), tone.values.size());
    EXPECT_EQ(heard[500].left, 0x4000);
  }
  EXPECT_FALSE(KOVABuildSoundFromHandle(nullptr, 1));
}
}  // namespace
}  // namespace qz
