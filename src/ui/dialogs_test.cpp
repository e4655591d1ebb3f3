// Dialogs in memory: what the user does is posted before each opens.
#include "platform/toolbox/Dialogs.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "application/ConsoleApplication.h"
#include "application/mainloop.h"
#include "files/FolderItem.h"
#include "platform/display/Display.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/toolbox/Scrap.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/files/FileIO/fileTypes.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/ColorDialog.h"
#include "qzruntime/ui/FolderItemDialog.h"
#include "qzruntime/ui/MessageDialog.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/shutdown.h"
#include "support/Caught.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/FileDialog.h"
#include "ui/FolderItemDialog.h"
#include "ui/MessageDialog.h"
#include "ui/clipboard.h"
#include "ui/eventLayer.h"
#include "ui/modifierKeys.h"
#include "ui/separators.h"

namespace qz {
namespace {
// Takes over the caller's reference. A string that is only borrowed, such as the name of a class,
// needs AddReference first.
std::string Utf8(stringStorage* owned) { return std::string(string::Adopt(owned).GetUTF8String().Bytes()); }

// Gives each test a fresh event queue and a display in memory. Showing a dialog returns only when
// it has been answered, so the input has to be in the queue before; what must happen while the
// dialog is open goes in as a Call.
class Dialogs : public testing::Test {
 protected:
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
  }
  void TearDown() override { SetDisplay(nullptr); }

  // A press and its release, both with the same text.
  static void Press(uint32_t key, const std::string& text = "", uint32_t held = 0) {
    for (Input::Kind kind : {Input::kKey, Input::kKeyUp})
      TheDisplay().Post({.kind = kind, .held = held, .key = key, .text = text});
  }
  // Control characters stand for keys without a character, given as X11 keysyms: \r Return, \t
  // Tab, \b Backspace, \x1C Left, \x1B Escape, \x1F Down. Any other character is its own key code
  // and text.
  static void Type(const std::string& keys) {
    for (char each : keys)
      each == '\r'     ? Press(0xFF0D)
      : each == '\t'   ? Press(0xFF09)
      : each == '\b'   ? Press(0xFF08)
      : each == '\x1C' ? Press(0xFF51)
      : each == '\x1B' ? Press(0xFF1B)
      : each == '\x1F' ? Press(0xFF54)
                       : Press(static_cast<uint32_t>(each), std::string(1, each));
  }
  static void Command(char letter) { Press(static_cast<uint32_t>(letter), std::string(1, letter), Input::kControl); }
  // Waits in the queue behind the input posted earlier, and runs inside the dialog that gets to
  // it. Further input posted by the call lands behind all that is already there.
  static void Call(std::function<void()> call) { TheDisplay().Post({.kind = Input::kCall, .call = std::move(call)}); }

  // What the messages leave on standard error.
  template <class Ask>
  static std::string Errors(Ask ask) {
    // GoogleTest allows one capture at a time, so Errors can't be used inside Errors.
    testing::internal::CaptureStderr();
    ask();
    return testing::internal::GetCapturedStderr();
  }

  // Creating the object doesn't construct it, hence the second call. The caller holds the only
  // reference taken here.
  static Object NewWindow() {
    auto window = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(WindowBaseClass())));
    WindowDefaultConstructor(window.get());
    return window;
  }
};

// ---- Messages ----

TEST_F(Dialogs, MsgBoxAnswersTheButton) {
  // A set of buttons, plus the flag for the default one. Sets that don't exist, 9 and 15 + 0x70,
  // come out as a single OK. Yes and No without Cancel have nothing for Escape, so in "\x1B\r" the
  // Return answers. Tab goes round: with Yes as default one Tab leads to No, two lead back to Yes.
  struct {
    int32_t buttons;
    const char* keys;
    int32_t want;
  } cases[] = {{kMsgBoxOK, "\r", kMsgBoxPressedOK},
               {kMsgBoxOK, "\x1B", kMsgBoxPressedCancel},
               {0x100, "\r", 1},
               {kMsgBoxOKCancel, "\r", kMsgBoxPressedOK},
               {kMsgBoxOKCancel, "\x1B", kMsgBoxPressedCancel},
               {kMsgBoxOKCancel + kMsgBoxSecondIsDefault, "\r", kMsgBoxPressedCancel},
               {kMsgBoxAbortRetryIgnore, "\r", kMsgBoxPressedAbort},
               {kMsgBoxAbortRetryIgnore + kMsgBoxSecondIsDefault, "\r", kMsgBoxPressedRetry},
               {kMsgBoxAbortRetryIgnore + kMsgBoxThirdIsDefault, "\r", kMsgBoxPressedIgnore},
               {kMsgBoxYesNoCancel, "\r", kMsgBoxPressedYes},
               {kMsgBoxYesNoCancel + kMsgBoxSecondIsDefault, "\r", kMsgBoxPressedNo},
               {kMsgBoxYesNoCancel + kMsgBoxThirdIsDefault, "\r", kMsgBoxPressedCancel},
               {kMsgBoxYesNoCancel, "\x1B", kMsgBoxPressedCancel},
               {kMsgBoxYesNo, "\r", kMsgBoxPressedYes},
               {kMsgBoxYesNo + kMsgBoxSecondIsDefault, "\r", kMsgBoxPressedNo},
               {kMsgBoxYesNo, "\x1B\r", kMsgBoxPressedYes},
               {kMsgBoxRetryCancel, "\r", kMsgBoxPressedRetry},
               {kMsgBoxRetryCancel + kMsgBoxSecondIsDefault, "\r", kMsgBoxPressedCancel},
               {9 + kMsgBoxThirdIsDefault, "\r", kMsgBoxPressedOK},
               {15 + 0x70, "x\r", kMsgBoxPressedOK},
               // To the other buttons
               {kMsgBoxYesNo, "\t\r", kMsgBoxPressedNo},
               {kMsgBoxYesNo, "\t\t\r", kMsgBoxPressedYes},
               {kMsgBoxYesNo, "\x1C ", kMsgBoxPressedNo},
               {kMsgBoxYesNoCancel, "\x1C\r", kMsgBoxPressedCancel},
               {kMsgBoxYesNoCancel, "\t\x1F\r", kMsgBoxPressedCancel},
               {kMsgBoxYesNoCancel + kMsgBoxSecondIsDefault, "\t\t\r", kMsgBoxPressedYes},
               {kMsgBoxOK, "\t\x1F\r", kMsgBoxPressedOK},
               // By their letters
               {kMsgBoxYesNo, "n", kMsgBoxPressedNo},
               {kMsgBoxYesNoCancel, "N", kMsgBoxPressedNo},
               {kMsgBoxYesNoCancel, "c", kMsgBoxPressedCancel},
               {kMsgBoxAbortRetryIgnore, "i", kMsgBoxPressedIgnore},
               {kMsgBoxOK, "o", kMsgBoxPressedOK}};
  for (auto& c : cases) {
    Type(c.keys);
    EXPECT_EQ(VB_RuntimeMsgBox(string("Go on?").storage(), c.buttons, nullptr), c.want) << c.buttons;
  }
}

TEST_F(Dialogs, AQuestionThatNobodyAnswersIsCancelled) {
  // With an empty queue the text goes to standard error and the answer is 2, even for sets without
  // a Cancel button; only set 2 gives 3. Returns become newlines, and the empty line between
  // message and explanation is dropped.
  for (int32_t set : {0, 1, 2, 3, 4, 5}) {
    int32_t answer = 0;
    EXPECT_EQ(Errors([&] { answer = VB_RuntimeMsgBox(string("Delete\rall?\r\rReally.").storage(), set, nullptr); }),
              "Delete\nall?\nReally.\n");
    EXPECT_EQ(answer, set == 2 ? 3 : 2) << set;
  }
  // Here the two returns come first, with no message before them, and both are kept.
  EXPECT_EQ(Errors([] { RuntimeMsgBox(string("\r\rNo explanation").storage()); }), "\n\nNo explanation\n");
  // The other dialogs give up in the same way: false for the colour, null for the folder.
  uint32_t color = 0x123456;
  EXPECT_FALSE(selectColor(&color, nullptr));
  EXPECT_EQ(RuntimeSelectFolder(), nullptr);

  Call([] {});  // means nothing to it, and is the last
  EXPECT_EQ(Errors([] { RuntimeMsgBox(string("Done").storage()); }), "Done\n");

  // Closed without a word, where somebody is there.
  for (int32_t set : {0, 3, 4}) {  // the last one has no answer for that
    // Sets 0 and 3 end with the closing, answer 2. Set 4 stays open until the "n" and answers 7.
    // Nothing is written to standard error in either case.
    Call([] {
      Window::FrontNonFloating()->CloseBoxClicked();
      Type("n");
    });
    EXPECT_EQ(Errors([=] { EXPECT_EQ(VB_RuntimeMsgBox(string("Go on?").storage(), set, nullptr), set == 4 ? 7 : 2); }),
              "");
    // Where the closing was enough, the "n" is still in the queue and has to go before the next
    // box opens.
    while (ReceiveNextEvent(Clock::Now())) {
    }
  }
  // While this is set the box gives 2 at once, although the waiting Return would have meant Yes.
  // It is global, so it is put back.
  gDebugKilling = 1;
  Type("\r");
  EXPECT_EQ(VB_RuntimeMsgBox(string("Go on?").storage(), 4, nullptr), 2);
  gDebugKilling = 0;
}

TEST_F(Dialogs, MessagesAreNotAnsweredByWhoHasNotSeenThem) {
  // A repeating key was pressed before the box came up and must not agree to anything; the fresh
  // "n" gives 7.
  Call([] {
    TheDisplay().Post({.kind = Input::kKey, .key = 'y', .repeated = true, .text = "y"});  // held since before
    Type("n");
  });
  EXPECT_EQ(VB_RuntimeMsgBox(string("Delete all?").storage(), 4, nullptr), 7);

  // The same with a real X server, where the box gets the keys some time after it opens and where
  // each key carries its time.
  XServer server;
  SetDisplay(NewX11Display());
  using namespace std::chrono_literals;
  // Taken before the box opens, so keys with a time near it can't be meant for the box.
  const Clock::Span begun = Clock::Now();
  // Posts itself again until the front window has the keys. The queue's calls refer to this
  // variable, which must therefore live until the box has returned.
  std::function<void()> type = [&] {  // once the message has the keys
    Window* front = Window::FrontNonFloating();
    if (!front || !front->HasKeys()) return Call(type);
    // Both "y" are dated too early to be an answer to what is on the screen: at the beginning and
    // 400 ms later. The "n", dated ten seconds ahead, is the first that counts, so the box answers
    // 7 and not 6.
    const std::pair<Clock::Span, char> keys[] = {{begun, 'y'}, {begun + 400ms, 'y'}, {Clock::Now() + 10s, 'n'}};
    for (auto [time, key] : keys)
      TheDisplay().Post(
          {.kind = Input::kKey, .key = static_cast<uint32_t>(key), .text = std::string(1, key), .time = time});
  };
  Type("y");  // before it has them
  Call(type);
  EXPECT_EQ(VB_RuntimeMsgBox(string("Delete all?").storage(), 4, nullptr), 7);
}

TEST_F(Dialogs, KeepTheKeysWhenAWindowBehindThemIsClicked) {
  const Object window = NewWindow();
  // Large enough for the click at 30, 700 to hit it beside the message.
  WindowMove(window.get(), 20, 40, 900, 700);
  RuntimeShowWindow(window.get());
  // Lets the window come up before the message does.
  RuntimeDoEvents(nullptr, 0);
  Call([&] {
    EXPECT_NE(Window::FrontNonFloating(), View(window.get())->window);
    for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp})
      TheDisplay().Post({.kind = kind, .x = 30, .y = 700});
    // Posted after the click, so it runs when the click has been dealt with. The window must still
    // be inactive, and the Return must still reach the message, which answers 6 for Yes.
    Call([&] {
      EXPECT_FALSE(View(window.get())->window->IsActive());
      Type("\r");
    });
  });
  EXPECT_EQ(VB_RuntimeMsgBox(string("Go on?").storage(), 4, nullptr), 6);
  RuntimeCloseWindow(window.get());
}

TEST_F(Dialogs, AreCancelledWhenTheirWindowCloses) {
  const Object window = NewWindow();
  // Runs when the dialog is already open. The test's own reference keeps the object alive after
  // its window is closed.
  Call([&] { RuntimeCloseWindow(window.get()); });
  // Something for the dialog to handle between the closing and the Return, which would otherwise
  // confirm it.
  TheDisplay().Post({.kind = Input::kMove});
  Type("\r");  // comes too late
  MessageDialog ask{.message = "Save?"};
  EXPECT_EQ(ask.ShowWithin(View(window.get())->window), MessageDialog::kCancel);
  // Neither the window nor the dialog is left.
  EXPECT_EQ(CountWindows(), 0);
}

TEST_F(Dialogs, AreCancelledTogether) {
  const Object window = NewWindow();
  MessageDialog ask{.message = "Save?"};
  // Runs inside the first dialog and stays there until the second one is answered. The call that
  // closes the window thus runs inside both, and each must give up by itself, in spite of the two
  // Returns that follow. The same ask is shown a second time while its first showing still waits.
  Call([&] {  // a second one comes up over the first
    Call([&] { RuntimeCloseWindow(window.get()); });
    TheDisplay().Post({.kind = Input::kMove});
    Type("\r\r");
    EXPECT_EQ(ask.ShowWithin(Window::FrontNonFloating()), MessageDialog::kCancel);
  });
  EXPECT_EQ(ask.ShowWithin(View(window.get())->window), MessageDialog::kCancel);
  EXPECT_EQ(CountWindows(), 0);
}

TEST(DialogsAtTheEnd, AreCancelled) {
  // In a child process, since a shutdown would go on for the tests that follow. There is no
  // fixture here, so queue and display are set up by hand.
  const Ended ended = InChild([] {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
    // The shutdown is signalled while the box is open, which then answers 2. The next message
    // finds the shutdown under way and only goes to standard error.
    TheDisplay().Post({.kind = Input::kCall, .call = SignalShutdown});
    TheDisplay().Post({.kind = Input::kMove});
    printf("%d\n", VB_RuntimeMsgBox(string("Go on?").storage(), 4, nullptr));
    RuntimeMsgBox(string("Too late").storage());

    // Without the hook the alert is shown on the display itself. The quit event is posted ahead of
    // the Return, so the alert ends with 0, its answer when no button was chosen.
    answerAlerts = nullptr;
    PostAppleEvent(AECreateAppleEvent("aevt"_type, "quit"_type));
    TheDisplay().Post({.kind = Input::kKey, .key = 0xFF0D, .text = "\r"});
    printf("%d\n", StandardAlert(AlertType::kStop, "Failed", ""));
  });
  EXPECT_EQ(ended.output, "2\n0\n");
  EXPECT_EQ(ended.errors, "Too late\n") << "nobody can have read it";
}

TEST(DialogsOfAConsoleApplication, OpenNoDisplay) {
  const Ended ended = InChild([] {
    SetConsoleApplicationObject(RuntimeNewObject(LookupObjectDefinition(ConsoleApplicationClass())));
    // Asks for an X11 display while DISPLAY is missing, so no display could be opened. Message,
    // colour and file dialog must all come back as cancelled without one, the message on standard
    // error.
    setenv("QZ_DISPLAY", "x11", 1);
    unsetenv("DISPLAY");
    uint32_t color = 0;
    const int32_t answer = VB_RuntimeMsgBox(string("Go on?").storage(), 1, nullptr);
    printf("%d %d %d\n", answer, selectColor(&color, nullptr), RuntimeGetOpenFolderItem(nullptr) != nullptr);
  });
  EXPECT_EQ(ended.output, "2 0 0\n");
  EXPECT_EQ(ended.errors, "Go on?\n");
}

TEST_F(Dialogs, EachHasItsOwnShortcuts) {
  MessageDialog outer{.message = "Save it?"};
  // The ampersand marks the letter that presses the button together with Control or Alt.
  outer.buttons[MessageDialog::kAction].caption = "&Save";
  outer.buttons[MessageDialog::kAlternate] = {.caption = "&Don't", .isVisible = true};
  outer.buttons[MessageDialog::kCancel] = {.caption = "Stay", .isVisible = true};
  // No button has an x, so this does nothing. The capital D works like d.
  Command('x');
  Command('D');
  EXPECT_EQ(outer.ShowModal(), MessageDialog::kAlternate);

  // While the inner dialog is open, Control-N is its own. Once it has closed, Control-S must reach
  // the outer one again, whose ShowModal has been waiting all the time.
  Call([] {  // another one comes up over it
    Command('n');
    MessageDialog inner{.message = "Sure?"};
    inner.buttons[MessageDialog::kAction].caption = "&No";
    EXPECT_EQ(inner.ShowModal(), MessageDialog::kAction);
    Command('s');
  });
  EXPECT_EQ(outer.ShowModal(), MessageDialog::kAction);
  Press('d', "d", Input::kAlt);
  EXPECT_EQ(outer.ShowModal(), MessageDialog::kAlternate);
  // Control with a period is Cancel, whatever that button's caption is.
  Press('.', ".", Input::kControl);
  EXPECT_EQ(outer.ShowModal(), MessageDialog::kCancel);
}

TEST_F(Dialogs, TheObjectKeepsWhatItIsTold) {
  auto dialog = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(MessageDialogClass())));
  Object buttons[3];
  // 0 is Cancel, 1 the action button and 2 the alternate one.
  for (int i : {0, 1, 2}) buttons[i] = Object::Adopt(MDButtonGetter(dialog.get(), i));
  RuntimeObject *cancel = buttons[0].get(), *action = buttons[1].get(), *alternate = buttons[2].get();
  EXPECT_EQ(Utf8(AddReference(alternate->runtimeClass->name)), "_AlternateActionButton");

  EXPECT_TRUE(MDBBooleanGetter(action, kMDBVisible) && MDBBooleanGetter(action, kMDBDefault));
  // The action button can't be hidden: the setter is ignored.
  MDBBooleanSetter(action, kMDBVisible, 0);
  EXPECT_TRUE(MDBBooleanGetter(action, kMDBVisible));
  MDBBooleanSetter(cancel, kMDBDefault, 0);  // on any button it leaves none
  EXPECT_FALSE(MDBBooleanGetter(action, kMDBDefault));
  // One button at a time is the Cancel button, so giving the role to this one takes it from the
  // other.
  MDBBooleanSetter(alternate, kMDBCancel, 1);
  EXPECT_FALSE(MDBBooleanGetter(cancel, kMDBCancel));
  MDBBooleanSetter(alternate, kMDBVisible, 1);

  Type("\r");
  EXPECT_EQ(Object::Adopt(MessageDialogShowModal(dialog.get())).get(), action) << "Return has no other";
  // Escape follows the role that was moved above and gives the alternate button, no longer the one
  // named Cancel.
  Type("\x1B");
  EXPECT_EQ(Object::Adopt(MessageDialogShowModalWithin(dialog.get(), nullptr)).get(), alternate);
  EXPECT_EQ(
      Utf8(MDBCaptionGetter(action, 0)) + Utf8(MDBCaptionGetter(cancel, 0)) + Utf8(MDBCaptionGetter(alternate, 0)),
      "OKCancelAlternate Action");

  MDIconSetter(dialog.get(), 0, GraphicNone);
  std::string message;
  // Values on either side of the allowed range raise, and the icon set before stays.
  for (int32_t icon : {4, -2}) {
    const Object raised = CatchException([&] { MDIconSetter(dialog.get(), 0, icon); });
    ASSERT_TRUE(raised);
    EXPECT_EQ(Utf8(AddReference(raised->runtimeClass->name)), "OutOfBoundsException");
  }
  EXPECT_EQ(MDIconGetter(dialog.get(), 0), GraphicNone);

  // The test still holds the buttons, which outlive their dialog. Getters then give false or null,
  // and setters do nothing.
  dialog = {};
  EXPECT_FALSE(MDBBooleanGetter(action, kMDBVisible));
  MDBCaptionSetter(action, 0, string("Nobody's").storage());
  EXPECT_EQ(MDBCaptionGetter(action, 0), nullptr);
}

TEST_F(Dialogs, ErrorReportsNeedNoWindow) {
  // Other code relies on this hook, so it is kept and put back at the end.
  const auto hook = std::exchange(answerAlerts, nullptr);
  // Return presses the second button, not the first.
  const AlertButtons buttons{.first = "Continue", .second = "Quit", .byReturn = 2};
  // Nothing has been posted, so nobody answers: 0.
  EXPECT_EQ(StandardAlert(AlertType::kCaution, "Failed", "Please report it.", buttons), 0);
  Type("\r");
  // A text of 9000 characters must not keep the alert from being answered.
  EXPECT_EQ(StandardAlert(AlertType::kCaution, "Failed", std::string(9000, 'x'), buttons), 2);
  // Tab moves from the second button round to the first, and the space bar presses it.
  Type("\t ");
  EXPECT_EQ(StandardAlert(AlertType::kCaution, "Failed", "", buttons), 1);
  // 500 + 246 - 24 - 10 = 712: the alert is 492 wide and centred on a display of 1000, so its
  // right edge is at 746 and this is 34 left of it.
  const int x = 1000 / 2 + 492 / 2 - 24 - 10;  // of the first button, near the lower right corner
  // The height isn't known, so 60 clicks go down the column, 10 apart, closer than a button is
  // high. Those that miss must do no harm.
  for (int y = 100; y < 700; y += 10)
    for (Input::Kind kind : {Input::kDown, Input::kUp}) TheDisplay().Post({.kind = kind, .x = x, .y = y});
  EXPECT_EQ(StandardAlert(AlertType::kPlain, "Failed", "", buttons), 1);
  // Without a display the alert answers 0 as if nobody were there.
  SetDisplay(nullptr);
  EXPECT_EQ(StandardAlert(AlertType::kStop, "Failed", ""), 0);
  answerAlerts = hook;
}

// ---- Files ----

class FileDialogs : public Dialogs {
 protected:
  void SetUp() override {
    Dialogs::SetUp();
    // Two types for the filters, text and page. They are registered for the whole process, so
    // TearDown has to remove them again.
    RuntimeRegisterFileType(text_.storage(), any_.storage(), textType_.storage(), string(".txt;.text").storage());
    RuntimeRegisterFileType(page_.storage(), any_.storage(), pageType_.storage(), string(".html;.htm").storage());
    // "typed" has no extension, and ".hidden" is left out of the list by its dot. Each file holds
    // its own name.
    for (const char* name : {"notes.txt", "Zebra.txt", "page.html", "typed", ".hidden"})
      std::ofstream(folder_ / name) << name;
    std::filesystem::create_directory(folder_ / "Inner");
  }
  void TearDown() override {
    RuntimeDeregisterFileType(text_.storage());
    RuntimeDeregisterFileType(page_.storage());
    Dialogs::TearDown();
  }

  // The path within the folder; "-": cancelled.
  std::string Ask(FileDialogSpec spec) {
    // Always the test's folder, whatever the caller has set. The answer is expected to lie within
    // it, as the folder's length and one slash are cut off its front; "." is the folder itself.
    spec.folder = folder_.path();
    const std::optional<std::string> path = AskForFile(spec, nullptr);
    return !path ? "-" : *path == spec.folder ? "." : path->substr(spec.folder.size() + 1);
  }
  std::string Save(const char* name, const std::string& keys, const char* filter = "") {
    // Posted before Ask opens the dialog. Commands that a test posts earlier still come first.
    Type(keys);
    return Ask({.kind = FileDialogSpec::kSave, .suggestedName = name, .filter = filter});
  }

  TestFolder folder_;
  const string text_ = "DialogText", page_ = "DialogPage", any_ = "????", textType_ = "TEXT", pageType_ = "HTML";
};

TEST_F(FileDialogs, OpenWhatIsFoundByKeys) {
  // So that "~" leads to the test's folder.
  const Environment home("HOME", folder_.path().c_str());
  // The list is Inner, notes.txt, page.html, typed, Zebra.txt, with the first one selected, so two
  // Downs lead to page.html; filtered for text it is Inner, notes.txt, Zebra.txt, and they lead to
  // Zebra.txt. Typed letters look for a beginning. In "zx\r\b\r" nothing begins with zx and Return
  // does nothing; Backspace leaves z, which finds Zebra.txt.
  struct {
    const char *filter, *keys, *want;
  } cases[] = {{"", "p\r", "page.html"},
               {"", "ZEB\r", "Zebra.txt"},
               {"", "\x1F\x1F\r", "page.html"},  // folders come first, and capitals make no difference
               {"", "\x1B", "-"},
               {"DialogText", "\x1F\x1F\r", "Zebra.txt"},
               {"DialogPage", "z\r\x1F\x1F\r", "page.html"},
               {"DialogPage", "i\r\x1B", "-"},  // folders are always listed
               {"DialogPage", "~/notes.txt\r\x1B\x1B", "-"},
               {"", "/dev/null\r\x1B\x1B", "-"},
               {"", "page5\r", "-"},  // it isn't there
               {"", "zx\r\b\r", "Zebra.txt"}};
  for (auto& c : cases) {
    Type(c.keys);
    EXPECT_EQ(Ask({.filter = string(c.filter)}), c.want) << c.filter << " " << c.keys;
  }
  // Control-H shows hidden files. ".hidden" comes right after the folder, one Down away.
  Command('h');
  Type("\x1F\r");
  EXPECT_EQ(Ask({}), ".hidden");

  // Hidden by its attribute this time, not by a dot.
  const Object zebra = Object::Adopt(NewFolderItem(folder_ / "Zebra.txt"));
  fileVisibleSetter(zebra.get(), 0, false);
  if (fileVisibleGetter(zebra.get(), 0)) GTEST_SKIP() << "this disk keeps no attributes";
  Type("z\r\x1B");
  EXPECT_EQ(Ask({}), "-") << "it is hidden, too";
  // Needed again, as each dialog starts with hidden files left out.
  Command('h');
  Type("z\r");
  EXPECT_EQ(Ask({}), "Zebra.txt");
}

TEST_F(FileDialogs, SaveUnderOneName) {
  EXPECT_EQ(Save("new.txt", "\r"), "new.txt");
  // Only the part before the extension is selected at first, so typing replaces "new" and not
  // ".txt".
  EXPECT_EQ(Save("new.txt", "other\r"), "other.txt") << "the extension stays";
  // Each ":" becomes "-" and a "/" becomes ":", so a suggested name can't lead out of the folder.
  // The first three are no names at all: Return is refused, the queue runs out, and the dialog
  // counts as cancelled.
  for (const char* name : {"", ".", "..", ":etc:passwd", "../x"})  // in the language ":" separates
    EXPECT_EQ(Save(name, "\r"), *name == ':' ? "-etc-passwd" : std::string_view(name) == "../x" ? "..:x" : "-") << name;
  // Too long for a file name, so it is refused as well.
  EXPECT_EQ(Save(std::string(300, 'x').c_str(), "\r"), "-");

  // The first Return asks whether to replace the file, the second doesn't agree, and Escape
  // leaves. Control-R below is what agrees.
  EXPECT_EQ(Save("notes.txt", "\r\r\x1B"), "-") << "Return doesn't agree to a replacement";
  Type("\r");
  Command('r');
  EXPECT_EQ(Ask({.kind = FileDialogSpec::kSave, .suggestedName = "notes.txt"}), "notes.txt");
  EXPECT_EQ(Save("Inner", "\r\r"), "Inner/Inner") << "a folder is entered";
  EXPECT_EQ(Save("new.txt", folder_ / "Inner/\r\r"), "Inner/new.txt") << "a path replaces the extension, too";
  EXPECT_EQ(Save("new.txt", "Inner/x\r"), "Inner/x.txt");
  // The folder isn't there, and saving doesn't create it.
  EXPECT_EQ(Save("new.txt", "none/x\r\r\x1B"), "-");
  // Control-A selects the extension too. Without it the typed name would become "Inner.txt" and
  // not the folder.
  Command('a');
  EXPECT_EQ(Save("new.txt", "Inner\r\r"), "Inner/new.txt") << "and the name is the suggested one again";
}

TEST_F(FileDialogs, GoWhereAPathLeads) {
  const Environment home("HOME", folder_.path().c_str());
  constexpr auto kOpen = FileDialogSpec::kOpen, kSave = FileDialogSpec::kSave, kFolder = FileDialogSpec::kFolder;
  // "~" and ".." are followed, and the end of the path decides: a file is the answer, a folder is
  // entered when saving and chosen when a folder is asked for. Where a part is missing, Return is
  // refused.
  struct {
    FileDialogSpec::Kind kind;
    std::string keys;
    const char* want;
  } cases[] = {{kOpen, folder_ / "Inner/../page.html\r", "page.html"},
               {kOpen, "~/.hidden\r", ".hidden"},
               {kOpen, "~/none\r\x1B\x1F\r", "notes.txt"},  // it isn't there, and Escape goes back to the list
               {kFolder, "~/Inner/\r", "Inner"},
               {kSave, "~/Inner/new.txt\r", "Inner/new.txt"},
               {kSave, "~/Inner\r\r", "Inner/old.txt"},
               {kSave, "~/none/new.txt\r\x1B", "-"}};
  for (auto& c : cases) {
    // Selects the whole suggested name, so that its extension isn't added to the typed path.
    if (c.kind == kSave) Command('a');
    Type(c.keys);
    EXPECT_EQ(Ask({.kind = c.kind, .suggestedName = "old.txt"}), c.want) << c.keys;
  }
}

// Two Tabs and the space bar press the button that asks for a folder's name. Inner exists and 2/3
// contains a slash, so both are refused; Escape ends the question, and the Return after three more
// Tabs saves in the original folder.
TEST_F(FileDialogs, MakeFolders) {
  // Names that are taken or can't be are explained, and can be typed anew.
  EXPECT_EQ(Save("new.txt", "\t\t Inner\r2/3\r\x1B\t\t\t\r"), "new.txt");
  // The new folder is entered at once, so the second Return saves inside it. Ampersand, spaces and
  // quotes are ordinary characters here.
  EXPECT_EQ(Save("new.txt", "\t\t Outer & \"co\r\r"), "Outer & \"co/new.txt");
  EXPECT_TRUE(std::filesystem::is_directory(folder_ / "Outer & \"co"));
}

TEST_F(FileDialogs, NoticeWhatVanishes) {
  // The dialog has already listed page.html when the folder goes. Choosing it must fail without an
  // answer, and Escape must still work.
  Call([&] {
    std::filesystem::remove_all(folder_.path());
    Type("p\r\r\x1B");
  });
  EXPECT_EQ(Ask({}), "-");
}

TEST_F(FileDialogs, FollowTheirSize) {
  Call([&] {
    Window* dialog = Window::FrontNonFloating();
    const Rect before = dialog->Place();
    dialog->PlaceWindow(RectAt(before.left, before.top, 700, 600));
    // Posted, so that the click comes only after the dialog has taken its new size. It copies what
    // it needs, because the outer call has returned by then.
    Call([=] {
      for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp})
        TheDisplay().Post({.kind = kind, .x = before.left + 700 - 60, .y = before.top + 600 - 30});
    });
  });
  EXPECT_EQ(Ask({.kind = FileDialogSpec::kFolder}), ".");
}

TEST_F(FileDialogs, ChooseFolders) {
  // With nothing selected the folder on display is the answer; one Down selects the folder inside
  // it.
  Type("\r");
  EXPECT_EQ(Ask({.kind = FileDialogSpec::kFolder}), ".");
  Type("\x1F\r");
  EXPECT_EQ(Ask({.kind = FileDialogSpec::kFolder}), "Inner");
}

TEST_F(FileDialogs, TheTypeGivesTheExtension) {
  // A known extension gives way to that of the chosen type, and a name without one gets it. A dot
  // alone makes no extension: "Mr. Smith" and "Version 1.2" still get ".html", while a typed
  // "read.me" stays. The suggested "letter.htm" starts with the page type, so there the same keys
  // lead to ".txt".
  struct {
    const char *suggested, *before, *after, *want;  // what is typed before the second type is chosen, and then
  } cases[] = {{"letter.txt", "", "\r", "letter.html"},
               {"letter.txt", "", "holiday\r", "holiday.html"},
               {"letter.txt", "", "Inner/holiday\r", "Inner/holiday.html"},
               {"letter", "", "\r", "letter.html"},
               {"letter.htm", "", "\r", "letter.txt"},
               {"", "letter.htm", "\r", "letter.htm"},
               {"Mr. Smith", "", "\r", "Mr. Smith.html"},
               {"Report 3.5", "", "holiday\r", "holiday.html"},
               {"", "", "holiday\r", "holiday.html"},
               {"", "holiday", "\r", "holiday.html"},
               {"letter.txt", "Inner/trip", "holiday\r", "Inner/holiday.html"},
               {"", "", "holiday.txt\r", "holiday.txt"},
               {"", "", "holiday.text\r", "holiday.text"},
               {"", "", "read.me\r", "read.me"},
               {"", "", "Version 1.2\r", "Version 1.2.html"}};
  for (const auto& c : cases) {
    // Queued ahead of the call, so this is in the name field before the type changes.
    Type(c.before);
    Call([&] {
      const Rect place = Window::FrontNonFloating()->Place();
      // 68 above the lower edge. The sum repeats measures of the dialog's layout and has to change
      // with them.
      const int x = place.left + 100, y = place.bottom - 20 - 22 - 15 - 11;  // of the last line above the buttons
      for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp})
        TheDisplay().Post({.kind = kind, .x = x, .y = y});
      // The click opens the list of types, Down goes to the next one and Return takes it, before
      // the rest is typed.
      Type("\x1F\r");
      Type(c.after);
    });
    EXPECT_EQ(Ask({.kind = FileDialogSpec::kSave, .suggestedName = c.suggested, .filter = "DialogText;DialogPage"}),
              c.want)
        << c.suggested << ", " << c.before << ", " << c.after;
  }
  EXPECT_EQ(Save("", "holiday\r", "DialogText;DialogPage"), "holiday.txt") << "nobody has chosen another";
  // Without this the old ".html" would stay in the field and the test would show nothing about the
  // type.
  Command('a');
  EXPECT_EQ(Save("index.html", "holiday\r", "DialogText;DialogPage"), "holiday.html") << "its name tells the type";
  // With a single type in the filter no extension is added.
  EXPECT_EQ(Save("", "holiday\r", "DialogText"), "holiday");
  Type("typed\r");
  Command('r');
  EXPECT_EQ(Ask({.kind = FileDialogSpec::kSave, .filter = "DialogText;DialogPage"}), "typed") << "that one is there";
}

TEST_F(FileDialogs, PicturesGoIntoTheFormatOfTheirName) {
  const Object picture = Object::Adopt(newPicture(4, 2, 32));
  PictureHResSetter(picture.get(), 0, 300);
  PictureVResSetter(picture.get(), 0, 300);
  // The keys are posted first, as exportPicture opens the dialog itself and waits for it.
  auto exported = [&](const std::string& keys) {
    Type(keys);
    return exportPicture(picture.get()) != 0;
  };
  auto beginning = [&](const char* name) {
    std::ifstream file(folder_ / name, std::ios::binary);
    // Zeros stay where the file is shorter or missing, so the comparison fails instead of reading
    // old bytes.
    std::string bytes(4, '\0');
    file.read(bytes.data(), 4);
    return bytes;
  };
  // A name without an extension gets ".png", and the picture goes into that format.
  EXPECT_TRUE(exported(folder_.path() + "/flag\r"));
  EXPECT_EQ(beginning("flag.png"), "\x89PNG");
  EXPECT_TRUE(exported(folder_.path() + "/flag.jpg\r"));
  EXPECT_EQ(beginning("flag.jpg"), "\xFF\xD8\xFF\xE0");
  EXPECT_TRUE(exported(folder_.path() + "/flag.bmp\r"));
  EXPECT_EQ(beginning("flag.bmp").substr(0, 2), "BM");
  // Capitals in an extension count as well and stay as typed. "v1.2" and "ajpeg" have no extension
  // of a picture format, the latter for want of a dot, so ".png" is added.
  const struct {
    const char *typed, *file, *beginning;
  } cases[] = {{"c.jpeg", "c.jpeg", "\xFF\xD8"}, {"d.TIFF", "d.TIFF", "II"},    {"b.PNG", "b.PNG", "\x89P"},
               {"e.Bmp", "e.Bmp", "BM"},         {"v1.2", "v1.2.png", "\x89P"}, {"ajpeg", "ajpeg.png", "\x89P"}};
  for (const auto& c : cases) {
    EXPECT_TRUE(exported(folder_ / c.typed + "\r")) << c.typed;
    EXPECT_EQ(beginning(c.file).substr(0, 2), c.beginning) << c.typed;
  }
  // Escape in the dialog is no error, only false; a null picture raises.
  EXPECT_FALSE(exported("\x1B"));
  EXPECT_EQ(Caught([] { exportPicture(nullptr); }), "NilObjectException");
}

TEST_F(FileDialogs, TheObjectKeepsTheResult) {
  auto dialog = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(OpenDialogClass())));
  // Finds the accessor's parameter by the beginning of the property's key, so "Result%" matches
  // whatever follows the percent sign. -1: no such property.
  auto property = [&](const char* name) {
    for (int32_t i = 0; i < dialog->runtimeClass->propertyCount; ++i)
      if (Bytes(dialog->runtimeClass->properties[i].key).starts_with(name))
        return dialog->runtimeClass->properties[i].parameter;
    return intptr_t{-1};
  };
  // A file, not a folder, serves as the initial directory: the dialog opens where that file lies,
  // since "z" finds Zebra.txt there.
  const auto first =
      Object::Adopt(RuntimeGetFolderItem(string(std::string(folder_ / "notes.txt"), kUTF8).storage(), 1));
  objSetter(dialog.get(), property("InitialDirectory%"), first.get());
  EXPECT_EQ(intGetter(dialog.get(), property("Top%")), -1);
  Type("z\r");
  const auto chosen = Object::Adopt(FolderItemDialogShowModal(dialog.get()));
  ASSERT_TRUE(chosen);
  EXPECT_EQ(Utf8(fileNameGetter(chosen.get(), 0)), "Zebra.txt");
  EXPECT_EQ(Object::Adopt(objGetter(dialog.get(), property("Result%"))).get(), chosen.get());
  // One reference is the test's and one the dialog's; that of the line above is already released.
  EXPECT_EQ(chosen->referenceCount, 2);
  Type("\x1B");
  EXPECT_EQ(FolderItemDialogShowWithin(dialog.get(), nullptr), nullptr);
  // Cancelling also clears the earlier result, so it can't be mistaken for a new one.
  EXPECT_EQ(objGetter(dialog.get(), property("Result%")), nullptr);

  // The common base class has no dialog of its own to show and raises.
  dialog = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(FolderItemDialogClass())));
  EXPECT_EQ(Caught([&] { FolderItemDialogShowModal(dialog.get()); }), "UnsupportedFormatException");
}

// ---- Colours ----

TEST_F(Dialogs, AColorChangesOnlyWhenItIsConfirmed) {
  // Six hexadecimal digits, in capitals or not, with or without "#". Five are refused, so that
  // Return does nothing and Escape ends the dialog. After Escape the caller's colour is unchanged,
  // even if a complete one was typed.
  struct {
    const char* keys;
    bool isChosen;
    uint32_t want;
  } cases[] = {{"\r", true, 0xFF8000},
               {"#1a2B3c\r", true, 0x1A2B3C},
               {"123456\x1B", false, 0xFF8000},
               {"12345\r\x1B", false, 0xFF8000}};
  for (auto& c : cases) {
    uint32_t color = 0xFF8000;
    Type(c.keys);
    EXPECT_EQ(selectColor(&color, string("Paper:").storage()), c.isChosen) << c.keys;
    EXPECT_EQ(color, c.want) << c.keys;
  }
}

// ---- The clipboard ----

TEST_F(Dialogs, TheClipboardTakesTexts) {
  // "\r\n" counts as one end: "\n\n\r\r\n" is \n, \n, \r and \r\n, which makes four returns.
  struct {
    const char *text, *converted;
  } cases[] = {{"a\nb", "a\rb"}, {"a\r\nb", "a\rb"}, {"a\n\n\r\r\nb", "a\r\r\r\rb"}, {"", ""}};
  for (auto& c : cases) {
    // Two copies, because converting changes the string that is passed in.
    string text(c.text), same(c.text);
    PutStringOnClipboard(text, true);
    EXPECT_EQ(text.Bytes(), c.converted);
    EXPECT_EQ(GetStringFromClipboard().Bytes(), c.converted);
    EXPECT_EQ(IsTextOnClipboard(), *c.text != 0);
    PutStringOnClipboard(same, false);
    EXPECT_EQ(GetStringFromClipboard().Bytes(), c.text);
  }
  // Kept with its return for this library, while the display hands it out in UTF-8 with a newline.
  string text("\xC3\x84pfel\r", kUTF8);
  PutStringOnClipboard(text, false);
  EXPECT_EQ(TheDisplay().Clipboard("text/plain"), "\xC3\x84pfel\n") << "as other programs expect it";
  string data;
  // Six characters of one byte each in the system's encoding, where the first is 0x80; in UTF-8 it
  // takes two.
  EXPECT_EQ(GetScrap(&data, "TEXT"_type), 6);
  EXPECT_EQ(data.Bytes(), "\x80pfel\r");
  // The length counts, so the zero byte in the middle is kept and three bytes come back.
  PutScrap(3, "mine"_type, "a\0b");
  EXPECT_EQ(GetScrap(&data, "mine"_type), 3);
  // Six units of UTF-16 at two bytes each. With null for data only the size is asked for.
  EXPECT_EQ(GetScrap(nullptr, "utxt"_type), 12) << "it is still there";
  EXPECT_EQ(GetScrap(&data, "PICT"_type), 0);
  // Asking for a type that isn't there leaves the three bytes from before.
  EXPECT_EQ(data.Length(), 3u);

  // Another program's text takes the place of all that was put here before.
  TheDisplay().SetClipboard({{"text/plain", "From elsewhere"}});
  EXPECT_EQ(GetStringFromClipboard().Bytes(), "From elsewhere");
  PutScrap(1, "mine"_type, "x");
  EXPECT_FALSE(IsTextOnClipboard()) << "what came before stays gone";
}

// ---- Measures and keys ----

TEST(Measures, CountDigits) {
  // Digits before the decimal point, without the sign: 0.5 has none and -999.9 has three. Infinity
  // counts as 309, the length of the largest double, and what is no number as 0.
  struct {
    double value;
    int32_t want;
  } cases[] = {{0.5, 0}, {1, 1}, {-999.9, 3}, {1000, 4}, {INFINITY, 309}, {-INFINITY, 309}, {NAN, 0}};
  for (auto& c : cases) EXPECT_EQ(NumDigits(c.value), c.want) << c.value;
}

TEST_F(Dialogs, ModifierKeysAreThoseHeldNow) {
  EXPECT_EQ(CurrentModifierKeys(), 0u);
  for (uint32_t key : {0xFFE1u, 0xFFE9u}) TheDisplay().Post({.kind = Input::kKey, .key = key});
  // Takes the two presses out of the queue before the question what is held.
  while (ReceiveNextEvent(Clock::Now())) {
  }
  EXPECT_EQ(CurrentModifierKeys(), uint32_t{kShiftKey | kOptionKey});
  // Caps lock isn't down, yet the answer is true: it isn't required. A missing Command key does
  // make it false.
  EXPECT_TRUE(ModifierKeysDown(kShiftKey | kAlphaLock));
  EXPECT_FALSE(ModifierKeysDown(kShiftKey | kCommandKey));
  for (uint32_t key : {0xFFE1u, 0xFFE9u}) TheDisplay().Post({.kind = Input::kKeyUp, .key = key});
  while (ReceiveNextEvent(Clock::Now())) {
  }
  // Judged by the keys passed in, as all have been released by now. Command rules it out, Control
  // doesn't.
  EXPECT_TRUE(IsOurCopyClick(kShiftKey | kOptionKey | kControlKey));
  EXPECT_FALSE(IsOurCopyClick(kShiftKey | kOptionKey | kCommandKey));
}
}  // namespace
}  // namespace qz
