// Windows among those of a desktop, under two window managers that differ: openbox keeps to what it is asked, metacity
// has a mind of its own, as its relatives do.
#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "platform/display/Display.h"
#include "platform/toolbox/Menus.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/MessageDialog.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"
#include "support/Environment.h"
#include "support/Subclass.h"
#include "support/XServer.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/ContextualMenu.h"
#include "ui/application.h"
#include "ui/eventLayer.h"
#include "ui/menubar.h"

namespace qz {
namespace {
// Puts real windows on an X server under a window manager and checks where they end up and which
// events they are told. The fixture Desktops starts the manager named by the test's parameter;
// Make and Open create a window after a Look, and its hooks count events in told. Tests act
// through runtime calls as the program and through xdotool as the user. As the manager answers in
// its own time, they let events through until a state is reached and then often for a while
// longer, to catch a late change of mind.
constexpr int32_t kDocument = 0, kFloating = 3, kModeless = 11;  // the language's numbers

// Counts for all open windows of the class together, since the last Make. A test that keeps an
// earlier window open therefore counts that one's events too.
std::map<std::string, int> told;
int32_t wishedWidth;  // in each Restore and Resizing; 0: none
void Tell(const char* event, RuntimeObject* window) {
  ++told[event];
  // Sets the width from within the handler, as a program would that insists on a size.
  if (wishedWidth) windowPosSetter(window, 2, wishedWidth);
}
// The hooks can't capture anything, so Layout reads what is wished from here. Make has to set it
// before it creates the window.
struct Look {
  int32_t frame = kDocument;
  bool isSizable = true;
} look;

class Desktops : public testing::TestWithParam<const char*> {
 protected:
  // told and wishedWidth are globals and would carry over from the test before.
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewX11Display());
    server.StartWindowManager(GetParam());
    told.clear();
    wishedWidth = 0;
  }
  // The window goes while there is still a display, and the display before the server, which is a
  // member and lasts until the fixture is destroyed.
  void TearDown() override {
    if (window) RuntimeCloseWindow(window.get());
    window = {};
    SetDisplay(nullptr);
  }

  void Open(const Look& wished = {}) {
    Make(wished);
    // A floating window isn't waited for, as the condition holds at once for it.
    EXPECT_TRUE(Until([] { return told["Activate"] == 1 || look.frame == kFloating; }));
  }
  // Creates the window without letting events through, for tests that want to act before the
  // window manager has answered. It closes the former window, so a test that needs both must move
  // that one out of window first.
  void Make(const Look& wished = {}) {
    if (window) RuntimeCloseWindow(window.get());
    look = wished;
    // Made once for all tests, so nothing in its hooks may depend on the arguments of one call.
    static RuntimeClass* const letters =
        Subclass("Letter", WindowBaseClass(),
                 {On(WindowHooks.Layout,
                     [](RuntimeObject* self) {
                       // The tests compare exact places, so the window has to come up where
                       // WindowMove puts it below.
                       View(self)->isPlaced = true;
                       windowFrameSetter(self, 0, look.frame);
                       windowGrowIconSetter(self, 0, look.isSizable);
                       windowZoomIconSetter(self, 0, look.isSizable);
                       WindowMove(self, 200, 150, 400, 300);
                       WindowVisibleSetter(self, 0, 1);
                     }),
                  On(WindowHooks.Moved, [](RuntimeObject*) { ++told["Moved"]; }),
                  On(WindowHooks.Resizing, [](RuntimeObject* self) { Tell("Resizing", self); }),
                  On(WindowHooks.Resized, [](RuntimeObject*) { ++told["Resized"]; }),
                  On(WindowHooks.Activate, [](RuntimeObject*) { ++told["Activate"]; }),
                  On(WindowHooks.Maximize, [](RuntimeObject*) { ++told["Maximize"]; }),
                  On(WindowHooks.Minimize, [](RuntimeObject*) { ++told["Minimize"]; }),
                  On(WindowHooks.Restore, [](RuntimeObject* self) { Tell("Restore", self); })});
    // After the old window's closing and before the new one's opening, so that the first Activate
    // of the new one counts as 1.
    told.clear();
    window = Object::Adopt(RuntimeNewObject(letters));
  }

  template <class Condition>
  static bool Until(Condition isSo) {
    // Gives up after 200 rounds. The condition is asked once more for the result, so it must bear
    // being asked again.
    for (int i = 0; i < 200 && !isSo(); ++i) RuntimeDoEvents(nullptr, 25);
    return isSo();
  }
  Rect Place() const { return View(window.get())->window->Place(); }
  // Returns at the first match, which may be a passing one; Stays tells whether it lasts.
  bool Comes(const Rect& place) {
    return Until([&] { return Place() == place; });
  }
  // Looks once, after twelve rounds. Some tests call it just for the pause and ignore the answer.
  bool Stays(const Rect& place) {  // for a while
    for (int i = 0; i < 12; ++i) RuntimeDoEvents(nullptr, 25);
    return Place() == place;
  }
  int Width() const { return windowPosGetter(window.get(), 2); }
  int Height() const { return windowPosGetter(window.get(), 3); }
  // The screen is 1280 by 800. How much is left beside the title bar is up to the window manager,
  // hence a range. A full screen is 800 high and doesn't count.
  bool IsMaximised() const { return Width() > 1200 && Height() > 700 && Height() < 800; }

  XServer server;
  Object window;
  // Top, left, bottom, right, as Layout asks for it: 150 + 300 = 450 and 200 + 400 = 600.
  const Rect normal{150, 200, 450, 600};
};

TEST_P(Desktops, GiveAWindowItsPlaceBack) {
  for (const Look& each : {Look{}, Look{.isSizable = false}, Look{.frame = kModeless}, Look{.frame = kFloating}}) {
    SCOPED_TRACE("frame " + std::to_string(each.frame) + (each.isSizable ? "" : ", of one size"));
    Open(each);
    // Twice, because a first round may leave something behind that spoils the second.
    for (int i = 0; i < 2; ++i) {
      windowFullScreenSetter(window.get(), 0, 1);
      EXPECT_TRUE(Comes({0, 0, 800, 1280}));
      EXPECT_TRUE(Until([] { return told["Resized"] > 0; }));
      // A move while the screen is covered must not show in the place that the window returns to.
      windowPosSetter(window.get(), 0, 20);
      windowFullScreenSetter(window.get(), 0, 0);
      EXPECT_TRUE(Comes(normal));

      WindowMaximize(window.get());
      EXPECT_TRUE(Until([&] { return IsMaximised(); }));
      WindowRestore(window.get());
      EXPECT_TRUE(Comes(normal));

      if (each.frame == kFloating) continue;
      WindowMinimize(window.get());  // without a button for it
      EXPECT_TRUE(Until([&] { return told["Minimize"] == i + 1; }));
      WindowRestore(window.get());
      // Two in each round, one after maximising and one after minimising: 2, then 4. Leaving the
      // full screen tells of none.
      EXPECT_TRUE(Until([&] { return told["Restore"] == 2 * (i + 1); }));
    }
    EXPECT_TRUE(Stays(normal));
    EXPECT_EQ(told["Maximize"], 2);
  }
}

TEST_P(Desktops, KeepAWindowInFrontThatAsksWhileItOpens) {
  Open();
  // Created directly and not by Make, so told goes on counting and the second window's Activate is
  // the one that lifts it above 1.
  const Object another = Object::Adopt(RuntimeNewObject(RuntimeClassOf(window.get())));
  // Posts itself again until a message is in front and has the keys, then closes it. A message is
  // known by having no runtime window behind it. This has to be under way beforehand, since
  // RuntimeMsgBox returns only once it is answered.
  std::function<void()> answer = [&] {
    Window* front = Window::FrontNonFloating();
    const bool isMessage = front && !front->View() && front->HasKeys();
    isMessage ? front->CloseBoxClicked() : TheDisplay().Post({.kind = Input::kCall, .call = answer});
  };
  answer();
  RuntimeMsgBox(string("From which file?").storage());
  EXPECT_TRUE(Until([&] { return told["Activate"] > 1 && View(another.get())->window->HasKeys(); }));
  Stays(normal);
  // Both windows cover this point, so the frame found there tells which one is on top.
  EXPECT_EQ(TheDisplay().FrameAt(300, 300), GetWindowFrame(View(another.get())->window->Ref()));
  RuntimeCloseWindow(another.get());
}

TEST_P(Desktops, GiveTheKeysToWhatFollowsAMinimisedWindow) {
  // The next window opens while the minimising is still going on, except in the second case, where
  // it waits until that is over.
  constexpr struct {
    const char* name;
    bool isUser, isEarlier;
  } kCases[] = {{"by the program", false, false}, {"earlier", false, true}, {"by the user", true, true}};
  for (auto& c : kCases) {
    SCOPED_TRACE(c.name);
    Open();
    c.isUser ? server.Run("xdotool getactivewindow windowminimize") : WindowMinimize(window.get());
    if (c.isEarlier) Until([] { return told["Minimize"] == 1; }), Stays(normal);
    // Taken out of window, or Make would close it.
    const Object minimised = std::exchange(window, {});
    Make();
    const auto hasKeys = [&] { return TheDisplay().HasKeys() && View(window.get())->window->HasKeys(); };
    // The keys must arrive, still be there after a pause, and have come with a single Activate.
    EXPECT_TRUE(Until([&] { return hasKeys() && told["Activate"] == 1; }) && Stays(normal) && hasKeys());
    RuntimeCloseWindow(minimised.get());
  }
}

TEST_P(Desktops, KnowWhatTheTitleBarDoes) {
  Open();
  // The content starts at 150, so 140 is on the title bar. Two clicks 0.05 seconds apart make a
  // double click.
  const std::string doubleClick = "xdotool mousemove 300 140 click 1 sleep 0.05 click 1";
  server.Run(doubleClick);
  EXPECT_TRUE(Until([&] { return told["Maximize"] == 1 && IsMaximised(); }));
  // It is maximised already, so this must tell nothing. The count of 2 at the end is made up of
  // the double click and the later call.
  WindowMaximize(window.get());
  WindowRestore(window.get());
  EXPECT_TRUE(Comes(normal));
  EXPECT_EQ(told["Restore"], 1);

  WindowMaximize(window.get());
  EXPECT_TRUE(Until([&] { return IsMaximised(); }));
  // A maximised window has its title bar at the top of the screen, hence 10 and not 140.
  server.Run("sleep 0.5; xdotool mousemove 300 10 click 1 sleep 0.05 click 1");
  EXPECT_TRUE(Until([] { return told["Restore"] == 2; }));
  EXPECT_TRUE(Comes(normal));
  EXPECT_EQ(told["Maximize"], 2);
}

TEST_P(Desktops, KeepAWindowMaximisedBehindTheFullScreen) {
  Open();
  WindowMaximize(window.get());
  EXPECT_TRUE(Until([] { return told["Resized"] == 1; }));
  // Read from the window, since each window manager gives it a size of its own.
  const Rect maximised = Place();
  for (int i = 0; i < 2; ++i) {
    windowFullScreenSetter(window.get(), 0, 1);
    EXPECT_TRUE(Comes({0, 0, 800, 1280}) && Stays({0, 0, 800, 1280}));
    windowFullScreenSetter(window.get(), 0, 0);
    EXPECT_TRUE(Comes(maximised) && Stays(maximised));
  }
  // Going to the full screen and back must look like neither a new maximising nor a restoring.
  EXPECT_EQ(told["Maximize"], 1);
  EXPECT_EQ(told["Restore"], 0);
}

TEST_P(Desktops, TellOfAStateOnceTheWindowHasItsPlace) {
  Open();
  server.Run("xdotool mousemove 300 140 click 1 sleep 0.05 click 1");
  EXPECT_TRUE(Until([&] { return told["Maximize"] == 1 && IsMaximised(); }));
  // Set once it is maximised, so that it takes effect in the Restore that follows.
  wishedWidth = 500;
  server.Run("sleep 0.5; xdotool mousemove 300 10 click 1 sleep 0.05 click 1");
  // The handler's width wins: 200 + 500 = 700. Were Restore told before the window manager had
  // placed the window, the old width would come after it and the right edge would be 600.
  EXPECT_TRUE(Comes({150, 200, 450, 700}) && Stays({150, 200, 450, 700}));
  EXPECT_EQ(told["Restore"], 1);
}

TEST_P(Desktops, LetAProgramPlaceAWindowThatIsMaximisedOneWay) {
  Open();
  // Makes it tall without making it wide, as a window manager can do by itself.
  server.AddState("_NET_WM_STATE_MAXIMIZED_VERT");
  EXPECT_TRUE(Until([&] { return Height() > 700; }));
  RuntimeHideWindow(window.get());
  RuntimeShowWindow(window.get());
  EXPECT_TRUE(Comes(normal) && Stays(normal)) << "the tall size isn't its own";
  server.AddState("_NET_WM_STATE_MAXIMIZED_VERT");
  EXPECT_TRUE(Until([&] { return Height() > 700; }));
  WindowMove(window.get(), 300, 200, 350, 250);
  // The place asked for, free of the tall state: 200 + 250 = 450 and 300 + 350 = 650.
  EXPECT_TRUE(Comes({200, 300, 450, 650}) && Stays({200, 300, 450, 650}));
}

TEST_P(Desktops, MayEndBeforeTheirWindows) {
  Open();
  WindowMinimize(window.get());
  EXPECT_TRUE(Until([] { return told["Minimize"] == 1; }));
  server.KillLast();
  EXPECT_TRUE(Until([] { return told["Restore"] == 1; })) << "the X server shows it again";
  RuntimeHideWindow(window.get());
  Stays(normal);
  // The point lies inside the window's normal place, and no other window is open there.
  auto isSeen = [] { return TheDisplay().FrameAt(300, 300) != nullptr; };
  EXPECT_FALSE(isSeen());
  RuntimeShowWindow(window.get());
  EXPECT_TRUE(Until(isSeen));
  RuntimeHideWindow(window.get());
  Stays(normal);
  // The new window manager starts while the window is hidden and first meets it when it is shown.
  server.StartWindowManager(GetParam());
  RuntimeShowWindow(window.get());
  EXPECT_TRUE(Until(isSeen));
  EXPECT_TRUE(Stays(normal));
}

TEST_P(Desktops, ShowAWindowWhereItWasHidden) {
  Open();
  // Open has brought Activate to 1, so the count after each showing equals i: 2 after the first, 5
  // after the last.
  for (int i = 2; i <= 5; ++i) {
    RuntimeHideWindow(window.get());
    if (i % 2) Stays(normal);  // otherwise the window manager learns both at once
    RuntimeShowWindow(window.get());
    EXPECT_TRUE(Until([&] { return told["Activate"] == i; }));
  }
  EXPECT_TRUE(Stays(normal));
  // Hiding and showing must not look to the program like a move or a new size, not even for a
  // moment.
  EXPECT_EQ(told["Moved"] + told["Resized"], 0);
}

TEST_P(Desktops, TellWhenTheUserHasResizedAWindow) {
  for (const bool isWayland : {false, true}) {
    SCOPED_TRACE(isWayland ? "Wayland" : "X11");
    // Lasts for one round of the loop, so the variable is gone again afterwards.
    std::optional<Environment> wayland;
    if (isWayland) wayland.emplace("WAYLAND_DISPLAY", "wayland-0");
    Open();
    // The right edge is at 600. The first ten pixels get the drag going before the steps are
    // counted.
    server.Run("xdotool mousemove 600 300 sleep 0.1 mousedown 1 sleep 0.1 mousemove 610 300 sleep 0.1");
    for (int x : {620, 640, 660, 680}) {
      server.Run("xdotool mousemove " + std::to_string(x) + " 300");
      const int before = told["Resizing"];
      EXPECT_TRUE(Until([&] { return told["Resizing"] > before; })) << x;
    }
    EXPECT_TRUE(Until([&] { return Width() > 470; }));
    // On X11 Resized waits for the button to come up. With the Wayland variable set it has to come
    // while the button is still down, so there the release follows the checks.
    if (!isWayland) {
      EXPECT_TRUE(Stays(Place()));
      EXPECT_EQ(told["Resized"], 0) << "the button is still down";
      server.Run("xdotool mouseup 1");
    }
    EXPECT_TRUE(Until([] { return told["Resized"] == 1; }));
    // The pointer went from 600 to 680, so 400 becomes about 480; the exact value depends on where
    // the border was gripped.
    EXPECT_NEAR(Width(), 480, 5);
    if (isWayland) server.Run("xdotool mouseup 1");
  }
}

TEST_P(Desktops, ShowAWindowWhileAHandlerWorks) {
  Open();
  auto seen = [](int x, int y) {
    const Surface pixel = TheDisplay().Snapshot(Box{x, y, 1, 1});
    // Masks the top byte, which isn't part of the colour.
    return *reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(pixel.get())) & 0xFFFFFF;
  };
  // A point outside all windows of this test, read before the second one opens.
  const uint32_t desktop = seen(900, 700);
  const Object behind = window;
  window = {};
  Make();  // from here on nobody takes events
  WindowMove(window.get(), 300, 350, 400, 300);
  auto show = [&](uint32_t color) {
    windowBackColorSetter(window.get(), 0, color);
    formRefresh(window.get(), 1);
    const Rect place = Place();
    // One pixel in from each edge. The right and bottom edges are exclusive, so the last column is
    // right - 1 and this takes the one before it.
    for (int x : {place.left + 1, place.right - 2})
      for (int y : {place.top + 1, place.bottom - 2}) EXPECT_EQ(seen(x, y), color) << x << ", " << y;
    // At first this is 300 + 400 - 40 = 660, beyond the right edge of the window behind, 600. That
    // window can't be taken for the title bar.
    auto hasTitleBar = [&] { return seen(place.right - 40, place.top - 8) != desktop; };
    // Sleeps instead of letting events through, since the point is that all this appears while a
    // handler keeps them waiting.
    for (int i = 0; i < 200 && !hasTitleBar(); ++i) usleep(10'000);  // the window manager draws it when it likes
    EXPECT_TRUE(hasTitleBar());
  };
  windowHasBackColorSetter(window.get(), 0, 1);
  show(0xCC2200);
  show(0x2200CC);
  WindowMove(window.get(), 300, 350, 500, 350);
  show(0x22CC00);
  RuntimeHideWindow(window.get());
  RuntimeShowWindow(window.get());
  show(0xCC2200);
  RuntimeCloseWindow(behind.get());
}

TEST_P(Desktops, DontHoldUpAHandlerWhoseWindowNobodySees) {
  using std::chrono::steady_clock;
  constexpr int kSteps = 10;
  // Five seconds for ten steps. A refresh that waited for a window manager's answer which doesn't
  // come for an unseen window would soon use that up.
  constexpr auto kLimit = std::chrono::seconds(kSteps / 2);
  Open();
  const Object behind = window;
  for (const bool isOpenedThere : {true, false}) {
    SCOPED_TRACE(isOpenedThere ? "opened while the user is elsewhere" : "hidden and shown there");
    server.Run("xdotool set_desktop 1");
    EXPECT_TRUE(Until([] { return !TheDisplay().HasKeys(); }));
    if (isOpenedThere) {
      // Emptied so that Make leaves the first window open; behind still holds it.
      window = {};
      Make();
    } else {
      RuntimeHideWindow(window.get());
      RuntimeShowWindow(window.get());
    }
    const auto start = steady_clock::now();
    for (int i = 1; i <= kSteps; ++i) {
      // A different width each time, 401 to 410, so that each refresh follows a real change of
      // size.
      windowPosSetter(window.get(), 2, 400 + i);
      formRefresh(window.get(), 1);
    }
    EXPECT_LT(steady_clock::now() - start, kLimit);
    server.Run("xdotool set_desktop 0");
    EXPECT_TRUE(Until([] { return TheDisplay().FrameAt(300, 300) != nullptr; }));
  }
  RuntimeCloseWindow(behind.get());
}

TEST_P(Desktops, HoldTheUserAloneToTheLimits) {
  Open();
  windowMinMaxWidthHeightSetter(window.get(), kLimitMinWidth, 380);
  windowMinMaxWidthHeightSetter(window.get(), kLimitMaxHeight, 320);
  WindowMove(window.get(), 200, 150, 250, 500);
  // The program gets its 250 by 500 in spite of a least width of 380 and a greatest height of 320.
  EXPECT_TRUE(Comes({150, 200, 650, 450}) && Stays({150, 200, 650, 450}));
  WindowMove(window.get(), 200, 150, 400, 300);
  EXPECT_TRUE(Comes(normal) && Stays(normal));
  server.Run("xdotool mousemove 400 450 sleep 0.1 mousedown 1 sleep 0.1 mousemove 400 470 sleep 0.1");
  // Dragging the bottom edge from 450 to 550 would make it 400 high. The user is held to 320, so
  // the bottom ends at 150 + 320 = 470.
  server.Run("xdotool mousemove 400 550 sleep 0.1 mouseup 1");
  EXPECT_TRUE(Until([&] { return Height() == 320; }));
  EXPECT_TRUE(Stays({150, 200, 470, 600}));
}

TEST_P(Desktops, CoverTheMenusForTheProgramAlone) {
  const auto application = Object::Adopt(CreateInstance(ApplicationClass()));
  // A bare pointer to what the local variable owns, so it has to be cleared before this function
  // ends.
  gApplicationObject = application.get();
  const auto bar = Object::Adopt(CreateInstance(MenuBarClass()));
  RuntimeMenuItemAppend(bar.get(), CreateRunMenuItem("", "File").get());
  Open();
  WindowMenuBarSetter(window.get(), 0, bar.get());
  windowMenusVisibleSetter(window.get(), 0, 1);
  // The window must stay where it is when the menus appear above.
  EXPECT_TRUE(Until([] { return MenuStripHeight() > 0; }) && Stays(normal));
  const Rect everything{0, 0, 800, 1280}, below{static_cast<int16_t>(MenuStripHeight()), 0, 800, 1280};
  for (int i = 0; i < 2; ++i) {
    // Asked for from outside the program, so the menus stay uncovered and the window starts below
    // them.
    server.AddState("_NET_WM_STATE_FULLSCREEN");
    EXPECT_TRUE(Comes(below) && Stays(below));
    // The first false ends the state that came from outside; true and false then go through the
    // program's own full screen.
    for (bool isFull : {false, true, false}) {
      windowFullScreenSetter(window.get(), 0, isFull);
      EXPECT_TRUE(Comes(isFull ? everything : normal) && Stays(isFull ? everything : normal));
    }
  }
  // Closed here and not in TearDown, since the menu bar and the application are locals and go
  // before that.
  RuntimeCloseWindow(window.get());
  window = {};
  gApplicationObject = nullptr;
  RuntimeDoEvents(nullptr, 0);  // lets go of the menu bar
}

class YieldingDesktop : public Desktops {};  // where a drag doesn't insist on the mouse
TEST_P(YieldingDesktop, LetsResizingDecide) {
  Open();
  // Each Resizing sets the width back to 300 while the user pulls it wider.
  wishedWidth = 300;
  server.Run("xdotool mousemove 600 300 sleep 0.1 mousedown 1 sleep 0.1");
  for (int x : {620, 640, 660, 680}) {
    server.Run("xdotool mousemove " + std::to_string(x) + " 300");
    RuntimeDoEvents(nullptr, 25);
  }
  server.Run("xdotool mouseup 1");
  EXPECT_TRUE(Until([] { return told["Resized"] == 1; }));
  // 200 + 300 = 500: the handler's width remains, not the 480 or so that the pointer asks for.
  EXPECT_TRUE(Stays({150, 200, 450, 500}));
  EXPECT_EQ(told["Resized"], 1);
}

INSTANTIATE_TEST_SUITE_P(Under, Desktops, testing::Values("openbox", "metacity"),
                         [](const auto& manager) { return std::string(manager.param); });
INSTANTIATE_TEST_SUITE_P(Under, YieldingDesktop, testing::Values("openbox"));
}  // namespace
}  // namespace qz
