// Palettes among documents, dialogs and the windows of other programs, under two window managers: metacity refuses the
// keys to what lies under a window that stays on top, and gives them to the title bar of one that can't have them.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "platform/display/Display.h"
#include "platform/toolbox/Resources.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "support/OtherProgram.h"
#include "support/Subclass.h"
#include "support/XServer.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int32_t kDocument = 0, kMovableModal = 1, kFloating = 3, kGlobalFloating = 7;  // the language's numbers
constexpr const char* kOwnCode = "Test";

// The hooks in Open write these, while Click and HasKeys set them to "nobody" before sending
// input. A leftover title therefore can't pass for a fresh answer, and no window may be titled
// "nobody".
std::string lastClicked, lastTyped;  // the title of the window that has heard of it

class Palettes : public testing::TestWithParam<const char*> {
 protected:
  // The X server already runs here, since the member is built before SetUp; the display is
  // connected before the window manager starts.
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewX11Display());
    server.StartWindowManager(GetParam());
  }
  // Windows are closed while their display is still set, and the other program's frame goes before
  // the connection that made it.
  void TearDown() override {
    for (const auto& [title, window] : windows) RuntimeCloseWindow(window.get());
    windows.clear();
    elsewhere.reset(), otherProgram.reset();
    SetDisplay(nullptr);
  }

  // All begin at the same place, so that of several only their widths tell where each can be seen.
  void Open(const std::string& title, int32_t frame, int width, const char* floaterProcess = "") {
    // The class is made once and kept for all later calls, so its Layout hook goes through this
    // replaceable function to reach the values of the current Open. They are captured by
    // reference, so the hook must not run once Open has returned.
    static std::function<void(RuntimeObject*)> layout;
    static RuntimeClass* const sheets =
        Subclass("Sheet", WindowBaseClass(),
                 {On(WindowHooks.Layout, [](RuntimeObject* self) { layout(self); }),
                  On(WindowHooks.MouseDown,
                     [](RuntimeObject* self, int32_t, int32_t) -> uint8_t { return lastClicked = Title(self), 1; }),
                  On(WindowHooks.KeyDown,
                     [](RuntimeObject* self, stringStorage*) -> uint8_t { return lastTyped = Title(self), 1; })});
    // The frame kind and bounds are set before the window is made visible, so it first appears in
    // its final form.
    layout = [&](RuntimeObject* self) {
      View(self)->isPlaced = true;
      View(self)->title = string(title.c_str()).Detach();
      View(self)->floaterProcess = string(floaterProcess).Detach();
      windowFrameSetter(self, 0, frame);
      WindowMove(self, 300, 200, width, 300);
      WindowVisibleSetter(self, 0, 1);
    };
    // The map keeps one window for each title, so a title has to be closed before it is opened
    // again.
    windows[title] = Object::Adopt(RuntimeNewObject(sheets));
  }
  void Close(const std::string& title) { RuntimeCloseWindow(windows[title].get()), windows.erase(title); }
  static std::string Title(RuntimeObject* window) { return std::string(Bytes(View(window)->title)); }

  // The condition is tested before any events are handled, so one that already holds returns at
  // once. Otherwise up to 200 rounds pass, and a last test gives the answer.
  template <class Condition>
  static bool Until(Condition isSo) {
    for (int i = 0; i < 200 && !isSo(); ++i) RuntimeDoEvents(nullptr, 25);
    return isSo();
  }
  // A fixed number of rounds, for when the expected result is that nothing happens and there is no
  // condition to wait for.
  static void Settle() {
    for (int i = 0; i < 12; ++i) RuntimeDoEvents(nullptr, 25);
  }
  // Compares the topmost frame of this program at the point with the window's own. Every window
  // spans 200 to 500 vertically, so y = 300 meets them all and x alone chooses.
  bool IsSeen(const std::string& title, int x) {  // there, and not below another one
    return Until(
        [&] { return TheDisplay().FrameAt(x, 300) == GetWindowFrame(View(windows[title].get())->window->Ref()); });
  }
  // Types a real key and sees which window's hook hears it, so this tests where keys arrive and
  // not what the display believes. If none hears it, all rounds run out and the answer is false.
  bool HasKeys(const std::string& title) {
    Settle();
    lastTyped = "nobody";
    server.Run("xdotool key a");
    Until([] { return lastTyped != "nobody"; });
    return lastTyped == title;
  }
  // It settles instead of waiting for a hook, because a click on a blocked window rightly leaves
  // "nobody".
  void Click(int x) {
    lastClicked = "nobody";
    server.Run("xdotool mousemove " + std::to_string(x) + " 300 click 1");
    Settle();
  }

  // The other program is a second connection to the same server, with a window from 900 to 1200,
  // clear of a 500 wide document that ends at 800. It is made once and reused until a test resets
  // it.
  void GoElsewhere() {
    if (!otherProgram) {
      otherProgram = NewX11Display();
      elsewhere = otherProgram->MakeFrame({.bounds = {900, 200, 300, 300}, .title = "Elsewhere"});
      elsewhere->Show(true);
      Settle();
    }
    Click(1000);
    EXPECT_TRUE(Until([&] { return !TheDisplay().HasKeys(); }));
  }
  bool IsStillElsewhere() {
    Settle();
    // The filter turns down all input and the result is dropped: the call is made only for its
    // effect on the other connection before that is asked about the keys.
    otherProgram->HasWaiting([](const Input&) { return false; });
    return otherProgram->HasKeys() && !TheDisplay().HasKeys();
  }

  // Members are destroyed in reverse order, so the server outlives the windows and connections,
  // and the frame goes before its display.
  XServer server;
  std::map<std::string, Object> windows;
  std::unique_ptr<Display> otherProgram;
  std::unique_ptr<Frame> elsewhere;
};

TEST_P(Palettes, LeaveTheKeysToTheDocument) {
  for (const int32_t frame : {kFloating, kGlobalFloating}) {
    SCOPED_TRACE("frame " + std::to_string(frame));
    Open("first", kDocument, 500);
    Open("palette", frame, 100);
    EXPECT_TRUE(HasKeys("first"));
    // The second click shows that the first has not changed how the palette behaves.
    for (int i = 0; i < 2; ++i) {
      Click(350);
      EXPECT_EQ(lastClicked, "palette");
      EXPECT_TRUE(IsSeen("palette", 350));
      EXPECT_TRUE(HasKeys("first"));
    }
    Open("second", kDocument, 400);
    EXPECT_TRUE(HasKeys("second"));
    EXPECT_TRUE(IsSeen("palette", 350));
    // The palette is clicked last, yet when "second" closes the keys must pass to "first".
    Click(350);
    Close("second");
    EXPECT_TRUE(HasKeys("first"));
    Close("palette"), Close("first");
  }
}

TEST_P(Palettes, LieBehindDialogs) {
  for (const int32_t frame : {kFloating, kGlobalFloating}) {
    SCOPED_TRACE("frame " + std::to_string(frame));
    Open("document", kDocument, 500);
    Open("palette", frame, 200);
    EXPECT_TRUE(HasKeys("document"));
    Open("dialog", kMovableModal, 100);
    EXPECT_TRUE(HasKeys("dialog"));
    EXPECT_TRUE(IsSeen("dialog", 350));
    // The palette reaches to 500 and the dialog only to 400, so 450 hits the palette beside the
    // dialog.
    Click(450);
    EXPECT_EQ(lastClicked, "nobody");
    EXPECT_TRUE(IsSeen("dialog", 350)) << "the click brings the palette forward";
    Close("dialog");
    EXPECT_TRUE(HasKeys("document"));
    EXPECT_TRUE(IsSeen("palette", 350));

    Open("dialog", kMovableModal, 100);
    GoElsewhere();
    // Only the document lies at 600, so the program is brought back through its lowest window and
    // the other two must still come out above it.
    Click(600);
    EXPECT_TRUE(IsSeen("palette", 450)) << "it is back with the application";
    EXPECT_TRUE(IsSeen("dialog", 350));
    EXPECT_TRUE(HasKeys("dialog"));
    for (const char* each : {"dialog", "palette", "document"}) Close(each);
    elsewhere.reset(), otherProgram.reset();
  }
}

TEST_P(Palettes, LieBehindWhatIsWaitedFor) {
  for (const bool isShownBefore : {false, true}) {
    const int32_t frame = isShownBefore ? kGlobalFloating : kFloating;
    SCOPED_TRACE(isShownBefore ? "shown before" : "shown anew");
    Open("document", kDocument, 500);
    // In this round the dialog is already open beneath the palette and has to rise above it when
    // it is waited for.
    if (isShownBefore) Open("dialog", kDocument, 100);
    Open("palette", frame, 200);
    EXPECT_TRUE(HasKeys(isShownBefore ? "dialog" : "document"));
    EXPECT_TRUE(IsSeen("palette", 350));
    if (!isShownBefore) Open("dialog", kDocument, 100);
    // Posted beforehand because RuntimeShowModal keeps control until the dialog closes. The checks
    // run from inside its event handling, and closing the dialog at their end lets it return.
    TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                         EXPECT_TRUE(HasKeys("dialog"));
                         EXPECT_TRUE(IsSeen("dialog", 350));
                         Click(350);
                         EXPECT_EQ(lastClicked, "dialog");
                         for (int x : {450, 600}) {
                           Click(x);
                           EXPECT_EQ(lastClicked, "nobody");
                           EXPECT_TRUE(IsSeen("dialog", 350)) << x;
                         }
                         GoElsewhere();
                         Click(600);
                         EXPECT_TRUE(IsSeen("palette", 450)) << "it is back with the application";
                         EXPECT_TRUE(IsSeen("dialog", 350));
                         EXPECT_TRUE(HasKeys("dialog"));
                         // It covers 300 to 350, so 320 hits it and 380 hits the dialog beside it,
                         // which must not come over it when clicked.
                         Open("tool", kFloating, 50);  // the dialog's own
                         EXPECT_TRUE(IsSeen("tool", 320));
                         Click(380);
                         EXPECT_TRUE(IsSeen("tool", 320));
                         Close("tool"), Close("dialog");
                       }});
    RuntimeShowModal(windows["dialog"].get());
    EXPECT_TRUE(HasKeys("document"));
    EXPECT_TRUE(IsSeen("palette", 350));
    Click(600);
    EXPECT_TRUE(IsSeen("palette", 350));
    Close("palette"), Close("document");
    elsewhere.reset(), otherProgram.reset();
  }
}

TEST_P(Palettes, AndNewWindowsLeaveTheUserInAnotherProgram) {
  Open("document", kDocument, 500);
  Open("palette", kFloating, 100);
  EXPECT_TRUE(HasKeys("document"));
  for (const int32_t frame : {kMovableModal, kDocument}) {
    SCOPED_TRACE("frame " + std::to_string(frame));
    GoElsewhere();
    // The pointer crosses the document without a click, which must not bring the keys back.
    server.Run("xdotool mousemove 600 300 mousemove 1000 300");  // over the document
    // At 680 wide it ends at 980: 850 is past the document and short of the other window, while
    // 950 is under the latter, which starts at 900.
    Open("message", frame, 680);
    EXPECT_TRUE(IsStillElsewhere());
    EXPECT_TRUE(IsSeen("message", 850));
    EXPECT_EQ(TheDisplay().FrameAt(950, 300), nullptr) << "it lies behind the other program's";
    Close("message");
    Click(700);

    // On another desktop none of this program's windows is in view, so a new one must neither show
    // there nor take the keys.
    server.Run("xdotool set_desktop 1");
    EXPECT_TRUE(Until([&] { return !TheDisplay().HasKeys(); }));
    Open("message", frame, 400);
    Settle();
    EXPECT_FALSE(TheDisplay().HasKeys());
    EXPECT_EQ(TheDisplay().FrameAt(600, 300), nullptr) << "it waits where the document is";
    server.Run("test $(xdotool get_desktop) = 1; xdotool set_desktop 0");
    EXPECT_TRUE(IsSeen("message", 600));
    Close("message");
    Click(700);
  }
  GoElsewhere();
  // Several windows in a row, and a refresh of the last, must not add up to taking the keys.
  Open("result", kDocument, 400), Open("progress", kDocument, 300);
  formRefresh(windows["progress"].get(), 1);
  EXPECT_TRUE(IsStillElsewhere());
}

TEST_P(Palettes, AndWhatOpensWithADropFollowTheUser) {
  Open("document", kDocument, 500);
  formAcceptTextDrop(windows["document"].get());
  EXPECT_TRUE(HasKeys("document"));
  for (const int32_t frame : {kMovableModal, kDocument}) {
    SCOPED_TRACE("frame " + std::to_string(frame));
    GoElsewhere();
    for (int i = 0; i < 3; ++i) Settle();  // openbox leaves nobody who has just clicked
    OtherProgram source(0, 0, OtherProgram::kTakes);
    // The drop lands on the document, at 600. No click is made in this program, so the drop alone
    // must entitle the next window to the keys.
    source.Drag({{"text/plain", "words"}}, 600, 300);
    EXPECT_TRUE(Until([&] { return source.IsFinished(); }));
    Open("opened by the drop", frame, 400);
    EXPECT_TRUE(HasKeys("opened by the drop"));
    Close("opened by the drop");
  }
}

TEST_P(Palettes, OverEverythingAnswerFromAnotherProgram) {
  Open("document", kDocument, 500);
  Open("palette", kGlobalFloating, 100);
  EXPECT_TRUE(HasKeys("document"));
  GoElsewhere();
  for (int i = 0; i < 2; ++i) {
    Click(350);
    EXPECT_EQ(lastClicked, "palette");
    EXPECT_TRUE(IsStillElsewhere());
  }
  // Unlike a window that opens unasked, this one follows a click on the palette and gets the keys,
  // though the click itself left them with the other program.
  Open("opened by the click", kDocument, 400);
  EXPECT_TRUE(HasKeys("opened by the click"));
}

TEST_P(Palettes, OfOneProgramAreSeenWhileTheUserIsThere) {
  ApplicationResources().Put("BNDL"_type, 128, 0, "", kOwnCode);
  Open("document", kDocument, 500);
  Open("own", kGlobalFloating, 100, kOwnCode);
  Open("foreign", kGlobalFloating, 200, "Else");
  // Asks for visibility and not for the topmost frame, since both palettes begin at the same place
  // and could cover each other.
  const auto isShown = [&](const char* title) { return IsWindowVisible(View(windows[title].get())->window->Ref()); };
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(Until([&] { return isShown("own"); }));
    GoElsewhere();
    EXPECT_TRUE(Until([&] { return !isShown("own"); }));
    Click(700);
  }
  EXPECT_FALSE(isShown("foreign"));
  // Taken out again so that the entry doesn't stay behind for tests that run later in the same
  // process.
  ApplicationResources().Remove("BNDL"_type, 128);
}

// Each test runs once under each manager, whose name ends the test's name.
INSTANTIATE_TEST_SUITE_P(Under, Palettes, testing::Values("openbox", "metacity"),
                         [](const auto& manager) { return std::string(manager.param); });
}  // namespace
}  // namespace qz
