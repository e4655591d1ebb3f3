/*
 * Checks which cursor the display shows as the mouse moves over windows, panes and controls, and
 * how cursors are read from resources. The first group runs on a display in memory: At() posts a
 * move and lets the main loop's steps run, while Shown() only looks, so a test that calls it
 * directly sees what a setter did at once. The second group builds resource bytes by hand and
 * compares the resulting cursor as a short text.
 */
#include "ui/mouseCursor.h"

#include <gtest/gtest.h>

#include <string>

#include "application/eventPump.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Resources.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/mouseCursor.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/MakePane.h"
#include "support/Subclass.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/ClassLib/window.h"
#include "ui/application.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
using namespace std::literals;

// ---- Under the mouse ----

class Cursors : public testing::Test {
 protected:
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
  }
  void TearDown() override { SetDisplay(nullptr); }

  // The caller closes the window. A Rect gives top, left, bottom, right, while At() takes x before
  // y: in {100, 100, 300, 400} the point 300, 250 is inside.
  Window* Open(Rect place, Window::Type type = Window::kDocument) {
    auto* window = new Window("Letter", place, type);
    Pass();
    return window;
  }
  // Eight rounds give queued events and put-off work several turns; the cursor is updated once,
  // after them.
  void Pass() {
    for (int event = 0; event < 8; ++event) {
      WindowsAboutToYield();
      EventPump(false);
    }
    UpdateMouseCursor();
  }
  std::string At(int x, int y) {
    TheDisplay().Post({.kind = Input::kMove, .x = x, .y = y});
    Pass();
    return Shown();
  }
  std::string Shown() {
    static constexpr std::pair<SystemCursor, const char*> kNames[] = {{SystemCursor::kArrow, "arrow"},
                                                                      {SystemCursor::kIBeam, "beam"},
                                                                      {SystemCursor::kOpenHand, "hand"},
                                                                      {SystemCursor::kWatch, "watch"},
                                                                      {SystemCursor::kInvisible, "none"}};
    for (auto [cursor, name] : kNames)
      if (TheDisplay().GetPointer() == GetCursor(cursor)) return name;
    return "?";
  }
};

TEST_F(Cursors, ShowThatAHandlerWorks) {
  Clock::Test clock(Clock::Now() + 48h);
  Window* window = Open({100, 100, 300, 400});
  window->setMouseCursor(GetCursor(SystemCursor::kIBeam));
  EXPECT_EQ(At(150, 130), "beam");
  ObscureCursor();  // somebody has typed
  // Stands for one second of a handler that doesn't return to the main loop: time goes on and the
  // background task runs, but Pass() doesn't.
  auto work = [&] {
    clock.Advance(1s);
    RuntimeBackgroundTask();
    return Shown();
  };
  EXPECT_EQ(work(), "watch");
  DisableAutoWaitCursor();
  EXPECT_EQ(work(), "none");
  EnableAutoWaitCursor();
  EXPECT_EQ(work(), "watch");
  // Back in the main loop the watch goes, but the cursor stays obscured until the mouse moves,
  // here by one pixel.
  Pass();
  EXPECT_EQ(Shown(), "none");
  EXPECT_EQ(At(151, 130), "beam");
  window->Close();
}

TEST_F(Cursors, AreThoseOfTheInnermostPane) {
  Window* window = Open({100, 100, 300, 400});
  // Within the window, 150, 130 is the point 50, 30, which is in both list and row; 150, 170 is
  // 50, 70, in list and text.
  auto* list = new SubPane(window, 0, {10, 10, 110, 110});
  auto* row = new SubPane(window, 0, {20, 20, 40, 100});
  auto* text = new SubPane(window, 0, {60, 20, 80, 100});
  list->setMouseCursor(GetCursor(SystemCursor::kOpenHand));
  text->setMouseCursor(GetCursor(SystemCursor::kIBeam));
  EXPECT_EQ(At(150, 130), "hand") << "the row has none";
  EXPECT_EQ(At(150, 170), "beam");
  text->ShowPane(false);
  EXPECT_EQ(At(150, 170), "hand");
  EXPECT_EQ(At(300, 250), "arrow");
  window->setMouseCursor(GetCursor(SystemCursor::kWatch));
  EXPECT_EQ(Shown(), "watch") << "at once";
  EXPECT_EQ(At(600, 600), "arrow");

  CaptureMouse(list);
  EXPECT_EQ(At(600, 600), "hand") << "it holds the mouse";
  CaptureMouse(nullptr);

  // Hiding is counted: two hides and one show leave it hidden. The two shows further down are one
  // more than needed, and the cursor is back all the same.
  HideMouseCursor(nullptr), HideMouseCursor(nullptr), ShowMouseCursor(nullptr);
  EXPECT_EQ(At(150, 130), "none");
  ShowMouseCursor(nullptr), ShowMouseCursor(nullptr);
  EXPECT_EQ(Shown(), "hand");

  // It begins at y 400, so it doesn't cover the mouse; the list loses its cursor only because the
  // window in front is modal.
  Window* question = Open({400, 100, 500, 400}, Window::kMovableModal);
  EXPECT_EQ(At(150, 130), "arrow") << "a modal window is in front";
  question->Close();
  row->Close();
  window->Close();
}

TEST_F(Cursors, OfTheApplicationHoldEverywhere) {
  Window* window = Open({100, 100, 300, 400});
  window->setMouseCursor(GetCursor(SystemCursor::kIBeam));
  EXPECT_EQ(At(150, 150), "beam");
  auto application = Object::Adopt(CreateInstance(ApplicationClass()));
  gApplicationObject = application.get();
  auto watch = Object::Adopt(getWatchCursor());
  appMouseCursorSetter(gApplicationObject, 0, watch.get());
  EXPECT_EQ(Shown(), "watch");
  appMouseCursorSetter(gApplicationObject, 0, nullptr);
  EXPECT_EQ(Shown(), "beam");
  // get() hands over no reference, so the global is cleared before application lets go of the
  // object.
  gApplicationObject = nullptr;
  window->Close();
}

TEST_F(Cursors, OfAWindowObjectOutliveItsWindow) {
  auto object = Object::Adopt(CreateInstance(WindowBaseClass())), beam = Object::Adopt(getIBeamCursor());
  formMouseCursorSetter(object.get(), 0, beam.get());
  // With the test's own reference gone, the window object has to keep one, through every window
  // that is made for it.
  beam = {};
  WindowMove(object.get(), 100, 100, 400, 200);
  auto inside = [&] { return At(windowPosGetter(object.get(), 0) + 50, windowPosGetter(object.get(), 1) + 50); };
  for (int time = 0; time < 2; ++time) {
    CreateStandAloneWindow(object.get());
    RuntimeShowWindow(object.get());
    Pass();
    EXPECT_EQ(inside(), "beam");
    RuntimeCloseWindow(object.get());
    EXPECT_EQ(inside(), "arrow");
  }
  CreateStandAloneWindow(object.get());
  RuntimeShowWindow(object.get());
  Pass();
  formMouseCursorSetter(object.get(), 0, Object::Adopt(GetHandOpenCursor(nullptr, 0)).get());
  EXPECT_EQ(inside(), "hand");
  formMouseCursorSetter(object.get(), 0, nullptr);
  EXPECT_EQ(Shown(), "arrow");
  RuntimeCloseWindow(object.get());
}

TEST_F(Cursors, OfAControl) {
  static RuntimeClass* const stamps =
      Subclass("Stamp", RectControlClass(), {On(ControlHooks.CreatePane, MakePane<SubPane>)});
  auto window = Object::Adopt(CreateInstance(WindowBaseClass()));
  WindowMove(window.get(), 100, 100, 400, 200);
  auto stamp = Object::Adopt(WindowAllocateObject(window.get(), stamps));
  auto* control = Instance<RuntimeControl>(stamp.get());
  control->bounds = {10, 10, 50, 50};
  control->visible = control->enabled = 1;
  // The control has no pane yet, so it has to remember the cursor until the window is created. The
  // temporary Object drops its reference at the end of this statement.
  controlMouseCursorSetter(stamp.get(), 0, Object::Adopt(getIBeamCursor()).get());  // before it is seen
  WindowAddControl(window.get(), string("Stamp").storage(), stamp.get());
  CreateStandAloneWindow(window.get());
  RuntimeShowWindow(window.get());
  Pass();
  EXPECT_EQ(At(windowPosGetter(window.get(), 0) + 20, windowPosGetter(window.get(), 1) + 20), "beam");
  controlMouseCursorSetter(stamp.get(), 0, Object::Adopt(getWatchCursor()).get());
  EXPECT_EQ(Shown(), "watch");
  controlMouseCursorSetter(stamp.get(), 0, nullptr);
  EXPECT_EQ(Shown(), "arrow");
  RuntimeCloseWindow(window.get());
}

TEST(CursorsModule, AnswersTheSameObjectEachTime) {
  auto module = Object::Adopt(GetCursorsClass(nullptr, 0)), hand = Object::Adopt(GetHandOpenCursor(module.get(), 0));
  const int32_t references = hand->referenceCount;
  auto again = Object::Adopt(GetHandOpenCursor(module.get(), 0));
  EXPECT_EQ(again.get(), hand.get());
  EXPECT_EQ(hand->referenceCount, references + 1);
  // Both objects live until the comparison is done, so a reused address can't make two of them
  // look like one.
  EXPECT_NE(Object::Adopt(getArrowCursor()).get(), Object::Adopt(getArrowCursor()).get());
}

// ---- From resources ----

// Its hot spot, and the first pixels of the first two rows: '#' black, '.' white, 'r' red, ' ' transparent.
std::string Described(const MouseCursor& cursor) {
  if (!cursor) return "none";
  std::string text = std::to_string(cursor->hotX) + "," + std::to_string(cursor->hotY) + " ";
  const Surface image = DrawPointer(*cursor, 1);
  const auto* pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(image.get()));
  for (int i : {0, 1, 2, 3, PointerLook::kSize, PointerLook::kSize + 1}) {
    const uint32_t pixel = pixels[i];
    text += pixel == 0xFF000000 ? '#' : pixel == 0xFFFFFFFF ? '.' : pixel == 0xFFFF0000 ? 'r' : pixel ? '?' : ' ';
  }
  return text;
}

std::string Rows(std::string_view first) { return std::string(first) + std::string(32 - first.size(), 0); }
// A set image bit is black, and a bit set in the mask alone is white: 0x90 begins with 1001 and
// 0xC0 with 1100, so the first row reads '#', '.', ' ', '#', the last of them black although the
// mask leaves it out. The hot spot has its row first, so 3 and 5 are described as 5,3.
const std::string kPlain = Rows("\x90\0\0\0"sv) + Rows("\xC0\0\x80\0"sv) + "\0\3\0\5"s;  // image, mask, hot spot

// Two bits a pixel; where the pixels and their colours are, and how many rows.
std::string Colored(uint32_t pixels = 146, uint32_t colors = 210, char rows = 16) {
  auto number = [](uint32_t value) {
    return std::string{0, 0, static_cast<char>(value >> 8), static_cast<char>(value)};
  };
  // The default offsets count from the start: 20 bytes, the 68 of kPlain and 8 more make 96; the
  // 50 of the next part lead to the pixels at 146; their 64 bytes, 16 rows of four, lead to the
  // colours at 210. A change of any length moves what follows.
  std::string made = "\x80\1\0\0\0\x60"s + number(pixels) + std::string(10, 0) + kPlain + std::string(8, 0);
  made += "\0\0\0\0\x80\4\0\0\0\0\0"s + rows + "\0\x10"s + std::string(18, 0) + "\0\2"s + std::string(8, 0) +
          number(colors) + std::string(4, 0);
  made += "\x40\0\0\0\x80\0\0\0"s + std::string(56, 0);
  made += "\0\0\0\0\0\0\0\2\0\0\xFF\xFF\xFF\xFF\xFF\xFF\0\1\xFF\xFF\0\0\0\0\0\2\0\0\0\0\0\0"s;
  return made;
}

TEST(CursorResources, AreReadAsFarAsTheyAreWhole) {
  EXPECT_EQ(Described(ReadCursor(kPlain)), "5,3 #. #. ");
  // The hot spot is held inside the 16 rows and columns: 0x7FFF down becomes 15, and 0x8000,
  // negative as a signed number, becomes 0 across.
  EXPECT_EQ(Described(ReadCursor(kPlain.substr(0, 64) + "\x7F\xFF\x80\0"s)), "0,15 #. #. ");
  EXPECT_EQ(Described(ReadCursor(kPlain.substr(0, 67))), "none");

  EXPECT_EQ(Described(ReadColorCursor(Colored())), "5,3 r.  # ");
  EXPECT_EQ(Described(ReadColorCursor(Colored(0xFFFF))), "5,3 #. #. ") << "no pixels there";
  // The whole has 242 bytes, so from 200 on there are 42, where the pixels need 64.
  EXPECT_EQ(Described(ReadColorCursor(Colored(200))), "5,3 #. #. ") << "too few of them";
  EXPECT_EQ(Described(ReadColorCursor(Colored(146, 210, 99))), "5,3 #. #. ") << "another size";
  EXPECT_EQ(Described(ReadColorCursor(Colored(146, 0xFFFF))), "5,3 ##  # ") << "no colours";
  // The 20 bytes in front and kPlain make 88. With one fewer the plain image isn't whole either,
  // and there is nothing to fall back on.
  EXPECT_EQ(Described(ReadColorCursor(Colored().substr(0, 87))), "none");
}

TEST(CursorResources, OfTheApplication) {
  auto resources = Object::Adopt(appResourceForkGetter(nullptr, 0));
  auto read = [&] { return Described(CursorOf(Object::Adopt(resourceForkGetCursor(resources.get(), 128)).get())); };
  ApplicationResources().Put("CURS"_type, 128, 0, "", kPlain);
  EXPECT_EQ(Described(GetCustomCursor(128)), "5,3 #. #. ");
  EXPECT_EQ(read(), "5,3 #. #. ");
  // CURS 128 is still there: of two cursors with the same number, the coloured one is taken.
  ApplicationResources().Put("crsr"_type, 128, 0, "", Colored());
  EXPECT_EQ(read(), "5,3 r.  # ");
  ApplicationResources().Remove("crsr"_type, 128);
  ApplicationResources().Remove("CURS"_type, 128);
  EXPECT_EQ(GetCustomCursor(128), GetCursor(SystemCursor::kArrow));
  EXPECT_FALSE(resourceForkGetCursor(resources.get(), 128));
}
}  // namespace
}  // namespace qz
