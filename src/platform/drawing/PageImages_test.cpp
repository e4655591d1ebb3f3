/*
 * Prints pictures into a PDF and asks the pdfimages tool, which must be installed, what images the
 * file has. Print runs a test's drawing code with the page as the current port and replaces the
 * file; Images must come after Print has returned, when the file is closed. The tests compare
 * encoding, size, number or smoothness with what the picture and its place ask for, and one reads
 * the pixels back. IsPhotograph is also tried directly, without a file.
 */
#include "platform/drawing/PageImages.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <set>
#include <sstream>

#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/ImageFiles.h"
#include "platform/toolbox/Printing.h"
#include "support/PaintedWorld.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
GWorld Photograph(uint32_t seed = 1) {  // soft colours and some noise
  // Noise of 0 to 15 comes on top of at most 199, so red and green don't run over into the next
  // channel. The seed is the lambda's own copy, so a new Photograph starts with the same noise.
  return Picture(800, 600, [=](int h, int v) mutable {
    seed = seed * 1664525 + 1013904223;
    return (uint32_t(h / 4) + (seed >> 28)) << 16 | (uint32_t(v / 3) + (seed >> 28)) << 8 | uint32_t(h + v) / 8;
  });
}
// Bit 7 of the product differs between more than half of all neighbours, but there are just two
// colours, so IsPhotograph says no at its second step.
uint32_t Bar(int h, int) { return uint32_t(h) * 2654435761u >> 7 & 1 ? 0 : 0xFFFFFF; }

struct Stored {
  std::string type, encoding;
  int width, height;
  // Comparisons include this, so an expected image that doesn't mention it must be smooth.
  bool isSmooth = true;
  bool operator==(const Stored&) const = default;
};

class PageImages : public testing::Test {
 protected:
  void Print(const std::function<void(PrintDocument&)>& draw) {
    std::ofstream file(path_, std::ios::binary);
    PrintDocument document({.paper = 1}, [&](std::string_view bytes) { return bool(file << bytes); });
    SetPort(document.port());
    draw(document);
    EXPECT_TRUE(document.Finish());
  }
  // What the file has, each once.
  std::vector<Stored> Images() const {
    EXPECT_EQ(system(("pdfimages -list " + path_ + " > " + (folder_ / "list")).c_str()), 0);
    std::ifstream list(folder_ / "list");
    std::vector<Stored> images;
    std::set<std::pair<std::string, std::string>> seen;
    std::string line, skipped, isSmooth, object;
    std::getline(list, line);
    std::getline(list, line);
    while (std::getline(list, line)) {
      Stored each;
      std::istringstream(line) >> skipped >> skipped >> each.type >> each.width >> each.height >> skipped >> skipped >>
          skipped >> each.encoding >> isSmooth >> object;
      each.isSmooth = isSmooth == "yes";
      // An image has a row for each drawing, so its object number tells whether it is new. The
      // type belongs to the key, so that a mask counts beside its image even if both rows give one
      // number.
      if (seen.emplace(each.type, object).second) images.push_back(each);
    }
    return images;
  }

  // path_ is made from it, so it has to be declared first.
  const TestFolder folder_;
  const std::string path_ = folder_ / "page.pdf";
};

constexpr Rect kAll{0, 0, 600, 800};
void Draw(const GWorld& picture, const GWorld& mask, const Rect& place) {
  DrawImage(CreateCGImageForWorld(picture.get(), mask.get()), kAll, place, 1);
}

TEST_F(PageImages, PhotographsAreAsSharpAsPaperAndThereOnce) {
  const GWorld photograph = Photograph(), none;
  // At 72 points in an inch, 48 by 36 points are 2/3 by 1/2 inch, which is 200 by 150 dots at 300
  // in an inch.
  const Stored small{"image", "jpeg", 200, 150};
  Print([&](PrintDocument& document) {
    Draw(photograph, none, {10, 10, 46, 58});
    Draw(photograph, none, {101, 333, 137, 381});
    document.NextPage();
    Draw(photograph, none, {7, 3, 43, 51});
  });
  EXPECT_EQ(Images(), std::vector{small});

  Print([&](PrintDocument&) {  // one that has changed meanwhile is another one
    Draw(photograph, none, {10, 10, 46, 58});
    // These 4 by 4 pixels make up just one of the 200 by 150 that are stored, and that one
    // suffices for another name.
    for (int i = 0; i < 16; ++i) *photograph->Direct().At(400 + i % 4, 300 + i / 4) = 0;
    Draw(photograph, none, {10, 10, 46, 58});
    Draw(photograph, none, {100, 10, 172, 106});
  });
  EXPECT_EQ(Images(), (std::vector{small, small, Stored{"image", "jpeg", 400, 300}}));

  Print([&](PrintDocument&) {  // as it is, where that is less than paper can show
    CopyBits(photograph.get(), GetPort(), {0, 0, 60, 80}, {10, 10, 70, 90}, kSrcCopy);
    Draw(photograph, none, {100, 10, 700, 810});
  });
  for (const Stored& each : Images()) EXPECT_EQ(each.encoding, "jpeg");
}

TEST_F(PageImages, SoftPicturesArePhotographs) {
  auto ramp = [](uint32_t step) {  // two of five pixels differ from their neighbour
    return Picture(600, 600,
                   [=](int h, int v) { return (uint32_t(h * 2 / 5) * step & 0xFF) << 16 | uint32_t(v * 2 / 5) << 8; });
  };
  // With a step of 0x35 each change of red alters its upper three bits; with 1 only 7 of the 239
  // in a row do.
  const GWorld sky = ramp(1), screen = ramp(0x35);
  EXPECT_TRUE(IsPhotograph(GetGWorldPixMap(sky.get())));
  EXPECT_FALSE(IsPhotograph(GetGWorldPixMap(screen.get())));
}

// Whoever copies has left his clip in the port.
TEST_F(PageImages, CopiesLeaveThePortAsItIs) {
  // Static, so that the callback below can set it without a capture.
  static bool isTakenBack;
  const GWorld photograph = Photograph();
  // This corner gets two colours only, so a copy of it is no photograph, though the rest is.
  for (int h = 0; h < 100; ++h)
    for (int v = 0; v < 100; ++v) *photograph->Direct().At(h, v) = Bar(h, v);
  Print([&](PrintDocument&) {
    isTakenBack = false;
    // Set only now, as Print has already called SetPort itself.
    CallBeforeSetPort([] { isTakenBack = true; });
    CopyBits(photograph.get(), GetPort(), {200, 200, 300, 300}, {10, 10, 110, 110}, kSrcCopy);
    CopyBits(photograph.get(), GetPort(), {0, 0, 100, 100}, {200, 10, 300, 110}, kSrcCopy);
    EXPECT_FALSE(isTakenBack);
  });
  const std::vector<Stored> images = Images();  // each part for itself
  ASSERT_EQ(images.size(), 2u);
  EXPECT_EQ(images[0].encoding, "jpeg");
  EXPECT_EQ(images[1].encoding, "image");
}

TEST_F(PageImages, PixelsAreSquaresWhereTheyGetNoSmaller) {
  const GWorld map =
      Picture(80, 60, [](int h, int v) { return uint32_t(h * 37 & 0xFF) << 16 | uint32_t(v * 4 + h % 2); });
  const GWorld photograph = Photograph();
  bool areSquare = false;
  auto areSmooth = [&](const GWorld& picture, const Rect& place) {
    Print([&](PrintDocument&) {
      PrintSquarePixels(areSquare);
      CopyBits(picture.get(), GetPort(), GetPortBounds(picture.get()), place, kSrcCopy);
    });
    return Images().at(0).isSmooth;
  };
  for (const bool each : {false, true}) {
    areSquare = each;
    EXPECT_EQ(areSmooth(map, {0, 0, 600, 400}), !areSquare);
    // One point for each pixel is still no smaller.
    EXPECT_EQ(areSmooth(map, {0, 0, 60, 80}), !areSquare);
    EXPECT_EQ(areSmooth(photograph, {0, 0, 900, 100}), !areSquare) << "higher, but less wide";
    // Half as wide and half as high, it is smaller on both sides, and smooth under either setting.
    EXPECT_TRUE(areSmooth(photograph, {0, 0, 300, 400}));
  }
}

// The colours of one picture differ by what is seen of them.
TEST_F(PageImages, OpacitiesBelongToTheirPicture) {
  const GWorld photograph = Photograph(), none;
  const GWorld left = Picture(800, 600, [](int h, int) { return h < 400 ? 0u : 0xFFFFFFu; });
  const GWorld soft = Picture(800, 600, [](int h, int) { return uint32_t(h / 4) * 0x10101; });
  const GWorld opaque = Picture(800, 600, [](int, int) { return 0u; });
  const Stored colors{"image", "image", 200, 150}, opacities{"smask", "image", 200, 150};
  Print([&](PrintDocument&) {
    for (int16_t top : {10, 100})
      for (const GWorld* mask : {&none, &left, &soft, &opaque}) {
        const auto h =
            static_cast<int16_t>(10 + 60 * (mask == &left) + 120 * (mask == &soft) + 180 * (mask == &opaque));
        Draw(photograph, *mask, {top, h, static_cast<int16_t>(top + 36), static_cast<int16_t>(h + 48)});
      }
  });
  // Eight drawings leave three pictures. The black mask hides nothing, so opaque shares the JPEG
  // of none; left and soft each need colours of their own, as the name includes the opacities.
  EXPECT_EQ(Images(), (std::vector{{"image", "jpeg", 200, 150}, colors, opacities, colors, opacities}));
}

TEST_F(PageImages, OthersKeepEachPixel) {
  const GWorld bars = Picture(800, 600, Bar), none;
  // Colours change at every third pixel, 266 times in a row of 800, and 266 * 3 = 798 is just too
  // few for a soft photograph.
  const GWorld drawing = Picture(800, 600, [](int h, int v) { return uint32_t(h / 3 * 0x10305 + v * 0x70B); });
  for (const GWorld* picture : {&bars, &drawing}) {
    Print([&](PrintDocument& document) {
      for (int page = 0; page < 3; ++page) {
        Draw(*picture, none, {10, 10, 46, 58});
        Draw(*picture, none, {50, 11, 200, 211});
        document.NextPage();
      }
    });
    // Six drawings in two sizes share one image with all its pixels, though a photograph in the
    // smaller place would get 200 by 150.
    EXPECT_EQ(Images(), (std::vector{Stored{"image", "image", 800, 600}}));
    ASSERT_EQ(system(("pdfimages -png " + path_ + " " + (folder_ / "out")).c_str()), 0);
    std::ifstream file(folder_ / "out-000.png", std::ios::binary);
    const std::string png{std::istreambuf_iterator<char>(file), {}};
    const GWorld read = NewGWorld(32, kAll);
    const auto image = OpenImageFile(png);
    ASSERT_TRUE(image && image->Read(GetGWorldPixMap(read.get())));
    int different = 0;
    for (int v = 0; v < 600; ++v)
      for (int h = 0; h < 800; ++h)
        different += ((*read->Direct().At(h, v) ^ *(*picture)->Direct().At(h, v)) & 0xFFFFFF) != 0;
    EXPECT_EQ(different, 0);
  }
}
}  // namespace
}  // namespace qz
