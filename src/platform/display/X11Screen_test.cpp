#include <gtest/gtest.h>

#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/Fonts.h"
#include "support/XServer.h"

// After all others.
#include "platform/display/X11Display.h"

namespace qz {
namespace {
using namespace std::string_literals;

// What a desktop tells of a number, a colour and two texts.
const std::string kLittle =
    "\0\0\0\0"
    "\7\0\0\0"
    "\4\0\0\0"
    "\0\0\7\0"
    "Xft/DPI\0"
    "\0\0\0\0"
    "\0\x80\1\0"
    "\2\0\5\0"
    "Color\0\0\0"
    "\0\0\0\0"
    "\1\2\3\4\5\6\7\x08"
    "\1\0\x0D\0"
    "Net/ThemeName\0\0\0"
    "\0\0\0\0"
    "\5\0\0\0"
    "Plain\0\0\0"
    "\1\0\x0C\0"
    "Gtk/FontName"
    "\0\0\0\0"
    "\x0C\0\0\0"
    "Cantarell 11"s;
const std::string kBig =
    "\1\0\0\0"
    "\0\0\0\7"
    "\0\0\0\1"
    "\1\0\0\1"
    "A\0\0\0"
    "\0\0\0\0"
    "\0\0\0\1"
    "b\0\0\0"s;

TEST(FindDesktopSetting, ReadsBothByteOrdersAndNoFurther) {
  EXPECT_EQ(FindDesktopSetting(kLittle, "Gtk/FontName"), "Cantarell 11");
  EXPECT_EQ(FindDesktopSetting(kLittle, "Net/ThemeName"), "Plain");
  EXPECT_EQ(FindDesktopSetting(kLittle, "Color"), "");
  EXPECT_EQ(FindDesktopSetting(kBig, "A"), "b");
  for (size_t size = 0; size < kLittle.size(); ++size) {
    const std::vector<char> cut(kLittle.begin(), kLittle.begin() + static_cast<ptrdiff_t>(size));
    EXPECT_NE(FindDesktopSetting({cut.data(), size}, "Gtk/FontName"), "Cantarell 11");
  }
}

// A desktop of letters that are half as large again.
struct Desktop {
  X11Connection connection{XOpenDisplay(nullptr)};
  Desktop() {
    connection.SetBytes(connection.root, XA_RESOURCE_MANAGER, XA_STRING, "Xft.dpi:\t144\n");
    connection.SetBytes(connection.helper, connection.Named("_XSETTINGS_SETTINGS"),
                        connection.Named("_XSETTINGS_SETTINGS"), kLittle);
    XSetSelectionOwner(connection.server, connection.Named("_XSETTINGS_S0"), connection.helper, CurrentTime);
    XSync(connection.server, False);
  }
};

TEST(X11Display, FollowsTheDesktop) {
  XServer server;
  Desktop desktop;
  auto display = NewX11Display();
  EXPECT_EQ(display->FontName(), "Cantarell 11");
  EXPECT_EQ(display->Screens()[0].all, (Box{0, 0, 853, 533})) << "of 1280 x 800 pixels";

  auto frame = display->MakeFrame({.kind = FrameKind::kPopup, .bounds = {11, 20, 101, 50}});
  frame->Show(true);
  theme::Fill(frame->Pixels(), 0x0000FF);
  frame->Present(nullptr);
  EXPECT_EQ(frame->Bounds(), (Box{11, 20, 101, 50}));
  Surface screen = display->Snapshot();
  auto pixelAt = [&](int x, int y) {
    const unsigned char* row =
        cairo_image_surface_get_data(screen.get()) + y * cairo_image_surface_get_stride(screen.get());
    return reinterpret_cast<const uint32_t*>(row)[x] & 0xFFFFFF;
  };
  EXPECT_EQ(pixelAt(17, 30), 0x0000FFu);
  EXPECT_NE(pixelAt(16, 30), 0x0000FFu);
  EXPECT_EQ(pixelAt(17 + 151, 30 + 74), 0x0000FFu) << "101 and 50 points are 152 and 75 pixels";
  EXPECT_NE(pixelAt(17 + 152, 30 + 74), 0x0000FFu);
  EXPECT_NE(pixelAt(17 + 151, 30 + 75), 0x0000FFu);

  server.Run("xdotool mousemove 168 60");
  Input input;
  while (input.kind != Input::kMove) WaitUntil(Clock::Now() + std::chrono::seconds(5)), display->Next(input);
  EXPECT_EQ(input.x, 112);
  EXPECT_EQ(input.y, 40);
}
}  // namespace
}  // namespace qz
