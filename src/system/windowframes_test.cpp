#include "qzruntime/system/windowframes.h"

#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/Windows.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
using WindowFrames = ControlWindow;

TEST_F(WindowFrames, AreAsLargeAsThoseInMemory) {
  static int32_t frame;
  static RuntimeClass* const itsClass =
      Subclass("Framed", WindowBaseClass(),
               {On(WindowHooks.Layout, [](RuntimeObject* self) { windowFrameSetter(self, 0, frame); })});
  for (frame = 0; frame <= 10; ++frame) {
    const auto other = Object::Adopt(RuntimeNewObject(itsClass));
    int32_t caption, border, below;
    SystemGetWindowMetrics(nullptr, frame, &caption, &border, &below);
    const WindowRef shown = View(other.get())->window->Ref();
    const Frame* its = GetWindowFrame(shown);
    EXPECT_EQ(caption, its->Border().top) << frame;
    EXPECT_EQ(border, its->Border().left) << frame;
    EXPECT_EQ(below, its->Border().bottom) << frame;
    RuntimeCloseWindow(other.get());
  }
}

struct Drawn {
  Object picture;
  uint32_t At(int x, int y) const {
    const PixMap pixels = GetGWorldPixMap(ImageOf(picture.get())->World());
    return pixels.baseAddr[y * (pixels.rowBytes / 4) + x] & 0xFFFFFF;
  }
};

TEST_F(WindowFrames, LieAroundTheBackdrop) {
  const DrawableRef backdrop = NewDrawablePane(10, 10, 32);
  const auto red = backdrop->getGraphics();
  red->RGBForeColor({0xFFFF, 0, 0});
  red->FillRect({0, 0, 10, 10});
  const auto picture = Object::Adopt(NewPicture(backdrop));
  const auto draw = [&](int32_t width, int32_t height, bool stretch) {
    return Drawn{Object::Adopt(SystemDrawWindow(nullptr, string("Letter").storage(), width, height, 0, 1, 1, 1, 1,
                                                picture.get(), stretch, 0x00FF00))};
  };
  const Drawn plain = draw(100, 50, false), stretched = draw(100, 50, true);
  EXPECT_EQ(ImageOf(plain.picture.get())->Width(), 102);
  EXPECT_EQ(ImageOf(plain.picture.get())->Height(), 82);
  EXPECT_EQ(plain.At(0, 0), 0x00FF00u) << "beside the round corner";
  EXPECT_EQ(plain.At(1, 31), 0xFF0000u);
  EXPECT_EQ(plain.At(11, 31), 0xF6F5F4u);
  EXPECT_EQ(stretched.At(100, 80), 0xFF0000u);
  EXPECT_EQ(draw(5, 5, false).At(5, 35), 0xFF0000u) << "a larger backdrop";
  for (int32_t size : {-1, 32767, INT32_MAX}) EXPECT_FALSE(draw(size, 50, false).picture) << size;
}
}  // namespace
}  // namespace qz
