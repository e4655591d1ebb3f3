#include <gtest/gtest.h>

#include <algorithm>
#include <span>

#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/Fonts.h"
#include "support/Environment.h"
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

TEST(DesktopSettings, MakeAllAsLargeAsTheLetters) {
  const struct {
    const char* font;
    double dots, scale;
  } cases[] = {{"", 96, 1},
               {"Cantarell 11", 96, 1},
               {"Noto Sans,  10", 144, 1.5},
               {"Cantarell Bold 18", 96, 1.5},
               {"Sans 14", 96, 1},
               {"Sans 15", 96, 1.25},
               {"Sans 18", 192, 3},
               {"Sans 72", 96, 4},
               {"Cantarell", 96, 1},
               {"Sans 12", 60, 1},
               {"DejaVu Sans 18 @wght=400", 96, 1.5},
               {"Sans 18px", 96, 1},
               {"Sans 24px", 96, 1.5},
               {"Sans 24px", 48, 1.5}};
  for (auto& c : cases) EXPECT_EQ((DesktopSettings{c.font, c.dots}).Scale().factor, c.scale) << c.font;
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

struct Onlooker {  // another program
  X11Connection connection{XOpenDisplay(nullptr)};
  ::Display* const server = connection.server;
  Onlooker() { XSelectInput(server, connection.root, PropertyChangeMask), XSync(server, False); }
  std::string LaunchNews() {
    std::string news;
    XSync(server, False);
    for (XEvent event; XCheckTypedEvent(server, ClientMessage, &event);) {
      const bool isFirst = event.xclient.message_type == connection.Named("_NET_STARTUP_INFO_BEGIN");
      EXPECT_EQ(isFirst, news.empty());
      news.append(event.xclient.data.b, sizeof event.xclient.data.b);
    }
    return news.c_str();
  }
  void AnnounceLaunch(const std::string& id) {  // as a launcher does
    const std::string news = "new: ID=" + id + " NAME=Letters SCREEN=0";
    XEvent part{};
    part.xclient.type = ClientMessage;
    part.xclient.window = connection.helper;
    part.xclient.format = 8;
    part.xclient.message_type = connection.Named("_NET_STARTUP_INFO_BEGIN");
    for (size_t at = 0; at <= news.size(); at += sizeof part.xclient.data.b) {  // up to a zero byte
      std::ranges::fill(part.xclient.data.b, 0);
      news.copy(part.xclient.data.b, sizeof part.xclient.data.b, at);
      XSendEvent(server, connection.root, False, PropertyChangeMask, &part);
      part.xclient.message_type = connection.Named("_NET_STARTUP_INFO");
    }
  }
  bool CanTakeMouse() {
    const bool can = XGrabPointer(server, connection.root, False, 0, GrabModeAsync, GrabModeAsync, None, None,
                                  CurrentTime) == GrabSuccess;
    XUngrabPointer(server, CurrentTime);
    XSync(server, False);
    return can;
  }
  std::vector<std::string> ShownTitles() {
    std::vector<std::string> titles;
    Window none, *windows = nullptr;
    unsigned count = 0;
    XQueryTree(server, connection.root, &none, &none, &windows, &count);
    for (Window window : std::span(windows, count)) {
      XWindowAttributes attributes;
      if (XGetWindowAttributes(server, window, &attributes) && attributes.map_state == IsViewable)
        titles.push_back(connection.Property(window, "_NET_WM_NAME"));
    }
    XFree(windows);
    return titles;
  }
};

TEST(X11Display, AnswersTheLauncherWithTheFirstWindow) {
  XServer server;
  Onlooker onlooker;
  Environment launch("DESKTOP_STARTUP_ID", "\"Letters\" 17-host_TIME1234");
  auto display = NewX11Display();
  EXPECT_EQ(getenv("DESKTOP_STARTUP_ID"), nullptr) << "which the programs that we start would answer, too";
  auto tag = display->MakeFrame({.kind = FrameKind::kTag, .bounds = {0, 0, 10, 10}});
  auto frame = display->MakeFrame({.bounds = {100, 100, 300, 200}}), other = display->MakeFrame({});
  tag->Show(true);
  tag->Present(nullptr);
  EXPECT_EQ(onlooker.LaunchNews(), "");
  frame->Show(true);
  frame->Present(nullptr);
  EXPECT_EQ(onlooker.LaunchNews(), R"(remove: ID="\"Letters\" 17-host_TIME1234")");
  other->Show(true);
  other->Present(nullptr);
  EXPECT_EQ(onlooker.LaunchNews(), "");
}

TEST(X11Display, LeavesTheKeysToWhoTypesOnWhileItStarts) {
  XServer server;
  server.StartWindowManager("metacity");
  Onlooker onlooker;
  const auto getsKeys = [](Display& display) {
    const Clock::Span end = Clock::Now() + std::chrono::seconds(2);
    for (Input input; !display.HasKeys() && Clock::Now() < end; WaitUntil(end)) display.Next(input);
    return display.HasKeys();
  };
  const auto other = NewX11Display();
  const auto editor = other->MakeFrame({.bounds = {100, 100, 300, 200}});
  editor->Show(true);
  ASSERT_TRUE(getsKeys(*other));
  Window typedInto;
  int none;
  XGetInputFocus(onlooker.server, &typedInto, &none);
  for (const bool typesOn : {true, false}) {
    const std::string id = "17-host_TIME" + std::to_string(onlooker.connection.Now());
    const Environment launch("DESKTOP_STARTUP_ID", id.c_str());
    onlooker.AnnounceLaunch(id);
    usleep(10'000);
    if (typesOn)  // as editors tell it with each key
      onlooker.connection.SetNumbers(typedInto, onlooker.connection.Named("_NET_WM_USER_TIME"), XA_CARDINAL,
                                     {static_cast<long>(onlooker.connection.Now())});
    XSync(onlooker.server, False);
    const auto display = NewX11Display();
    const auto frame = display->MakeFrame({.bounds = {200, 150, 300, 200}});
    frame->Show(true);
    EXPECT_EQ(getsKeys(*display), !typesOn);
  }
}

// Nobody asks for input while a handler works.
TEST(X11Display, ShowsAtOnceWhatCantWait) {
  XServer server;
  Onlooker onlooker;
  auto display = NewX11Display();
  auto frame = display->MakeFrame({.bounds = {100, 100, 300, 200}, .title = "Letter"});
  auto menu = display->MakeFrame({.kind = FrameKind::kPopup, .bounds = {150, 150, 100, 200}, .title = "Menu"});
  frame->Show(true);
  theme::Fill(frame->Pixels(), 0x0000FF);
  frame->Present(nullptr);
  menu->Show(true);
  menu->Present(nullptr);
  EXPECT_FALSE(onlooker.CanTakeMouse());
  auto isSoon = [](auto isSo) {
    for (int i = 0; i < 200 && !isSo(); ++i) SleepUntil(Clock::Now() + std::chrono::milliseconds(10));
    return isSo();
  };
  using Titles = std::vector<std::string>;
  menu->Show(false);
  const Surface screen = display->Snapshot();
  const unsigned char* row =
      cairo_image_surface_get_data(screen.get()) + 200 * cairo_image_surface_get_stride(screen.get());
  EXPECT_EQ(reinterpret_cast<const uint32_t*>(row)[200] & 0xFFFFFF, 0x0000FFu) << "what lay below the menu";
  EXPECT_TRUE(isSoon([&] { return onlooker.CanTakeMouse(); }));
  EXPECT_TRUE(isSoon([&] { return onlooker.ShownTitles() == Titles{"Letter"}; }));
  frame->SetTitle("Counting");
  EXPECT_TRUE(isSoon([&] { return onlooker.ShownTitles() == Titles{"Counting"}; }));
  frame->Show(false);
  EXPECT_TRUE(isSoon([&] { return onlooker.ShownTitles().empty(); }));
}
}  // namespace
}  // namespace qz
