/*
 * Runs the X11 display against a live X server and checks the inputs, pixels, clipboard contents
 * and window places that come of it. A test usually shows frames, lets xdotool or a second X
 * connection act on them, and then takes inputs from the display one after another. Taking an
 * input drops those that came before it, so the order of the waits in a test is part of what it
 * checks. Pictures are compared with those of an in-memory display that draws the same. Where the
 * program is expected to end, it runs in a child process, whose status and output are checked
 * instead.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "platform/display/Display.h"
#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"
#include "platform/wait.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "support/XServer.h"

// After all others.
#include "platform/display/X11Connection.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Takes inputs until one is wanted, and answers it; kNothing when it doesn't come.
Input Await(Display& display, const std::function<bool(const Input&)>& isWanted) {
  // One end for the whole wait: unwanted inputs don't push it back.
  Clock::Span end = Clock::Now() + 10s;
  // Empties the queue before it sleeps, as inputs may have been taken off the connection already.
  // What isn't wanted is lost to later calls.
  for (Input input; Clock::Now() < end; WaitUntil(end))
    while (display.Next(input))
      if (isWanted(input)) return input;
  return {};
}
Input Await(Display& display, Input::Kind kind) {
  return Await(display, [&](const Input& input) { return input.kind == kind; });
}

// The order of the members matters: the server has to run before the display connects to it, and
// being destroyed in reverse, the display closes while its server still answers. Frames are locals
// of the tests, so they go before both.
struct X11 : testing::Test {
  XServer server;
  std::unique_ptr<Display> display = NewX11Display();
  // A failed assertion here keeps the test's body from running, so the tests may use the display
  // without looking.
  void SetUp() override { ASSERT_TRUE(display); }

  // Passing no region presents the whole frame.
  std::unique_ptr<Frame> ShowFrame(const FrameSpec& spec) {
    auto frame = display->MakeFrame(spec);
    frame->Show(true);
    frame->Present(nullptr);
    return frame;
  }
  // Unlike Await it lasts the full time, whatever comes. An input that a later Await needs must
  // not be able to arrive during it, or it is dropped here.
  void Settle(Clock::Span time = 100ms) {  // takes what comes meanwhile
    Clock::Span end = Clock::Now() + time;
    for (Input input; Clock::Now() < end; WaitUntil(end))
      while (display->Next(input)) {
      }
  }
};

// A button that moves to where it is clicked, and looks pressed meanwhile.
struct Clicker {
  // All members have their initial values before this body runs, so Draw already finds the frame
  // and the place 20, 20.
  explicit Clicker(Display& display) : display(display) {
    frame->Show(true);
    Draw(false);
  }
  // Paints the whole frame anew, so that no trace of the button's former place is left.
  // Coordinates are the frame's own, beginning at 0, 0.
  void Draw(bool isPressed) {
    GrafPort port(frame->Pixels(), {0, 0, 200, 300});
    SetPort(&port);
    RGBBackColor(ToRGBColor(theme::kWindow));
    EraseRect(port.Bounds());
    DrawThemeButton(OffsetRect({0, 0, 24, 80}, x, y), "Größe", {.pressed = isPressed});
    // Reaches from -10 to 390 both ways, beyond a frame of 300 by 200 on all sides, so Present
    // also has to cope with a region that is too large.
    cairo_rectangle_int_t around{-10, -10, 400, 400};
    cairo_region_t* all = cairo_region_create_rectangle(&around);
    frame->Present(all);
    cairo_region_destroy(all);
  }
  void TakeClick() {
    Input down = Await(display, Input::kDown);
    // Inputs have screen coordinates. A click at 250, 180 on the frame at 100, 100 puts the
    // button's corner at 150, 80.
    x = down.x - frame->Bounds().x, y = down.y - frame->Bounds().y;
    Draw(true);
  }
  // Must stay before the frame, whose initialiser uses it.
  Display& display;
  std::unique_ptr<Frame> frame = display.MakeFrame({.bounds = {100, 100, 300, 200}});
  int x = 20, y = 20;
};

// Both images need four bytes a pixel and must contain the whole part, since nothing is checked
// against their sizes.
bool IsSame(cairo_surface_t* one, cairo_surface_t* other, const Box& part) {
  // Each image is asked for its own stride, because the two may pad their rows differently.
  auto row = [&](cairo_surface_t* image, int y) {
    return cairo_image_surface_get_data(image) + y * cairo_image_surface_get_stride(image) + part.x * 4;
  };
  for (int y = part.y; y < part.y + part.height; ++y)
    for (int x = 0; x < part.width; ++x)
      if (memcmp(row(one, y) + x * 4, row(other, y) + x * 4, 3) != 0) return false;  // the fourth byte means nothing
  return true;
}

TEST_F(X11, ShowsTheSameAsMemory) {
  auto inMemory = NewMemoryDisplay(1280, 800);
  Clicker real(*display), posted(*inMemory);
  EXPECT_TRUE(IsSame(display->Snapshot().get(), inMemory->Snapshot().get(), {100, 100, 300, 200}));
  server.Run("xdotool mousemove 250 180 mousedown 1");
  // The same point of the screen that xdotool presses, so both buttons have to end up in the same
  // place.
  inMemory->Post({.kind = Input::kDown, .x = 250, .y = 180});
  real.TakeClick();
  // So far one of the two has moved its button. That they differ now shows that the comparison can
  // fail at all.
  EXPECT_FALSE(IsSame(display->Snapshot().get(), inMemory->Snapshot().get(), {100, 100, 300, 200}));
  posted.TakeClick();
  EXPECT_TRUE(IsSame(display->Snapshot().get(), inMemory->Snapshot().get(), {100, 100, 300, 200}));
}

TEST_F(X11, ShowsAHighlightOverAllThatIsPresented) {
  auto inMemory = NewMemoryDisplay(1280, 800);
  Clicker real(*display), posted(*inMemory);
  auto isSame = [](cairo_surface_t* one, cairo_surface_t* other) { return IsSame(one, other, {100, 100, 300, 200}); };
  const Surface plain = display->Snapshot();
  for (Clicker* each : {&real, &posted}) {
    // The highlight is set before drawing, so it has to survive a Present that covers the same
    // pixels.
    each->frame->SetHighlight({{10, 10, 80, 3}, {10, 13, 3, 50}});
    each->Draw(false);
  }
  EXPECT_FALSE(isSame(display->Snapshot().get(), plain.get()));
  EXPECT_TRUE(isSame(display->Snapshot().get(), inMemory->Snapshot().get()));
  // Nothing is drawn after this: taking the highlight away must by itself bring back the pixels
  // beneath it.
  for (Clicker* each : {&real, &posted}) each->frame->SetHighlight({});
  EXPECT_TRUE(isSame(display->Snapshot().get(), plain.get()));
  EXPECT_TRUE(isSame(inMemory->Snapshot().get(), plain.get()));
}

TEST_F(X11, ShowsWhereASheetEnds) {
  auto sheet = display->MakeFrame({.kind = FrameKind::kSheet, .bounds = {0, 0, 300, 200}});
  sheet->Show(true);
  // The fill covers the edge too, so a line found there was added by the display.
  theme::Fill(sheet->Pixels(), theme::kWindow);
  sheet->Present(nullptr);
  const Surface screen = display->Snapshot();
  const auto* pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(screen.get()));
  // The sheet lies at 0, 0, so the first pixel is its corner. The next check looks one row down
  // and one to the right, just inside the line.
  EXPECT_EQ(pixels[0] & 0xFFFFFF, theme::kLine);
  EXPECT_EQ(pixels[cairo_image_surface_get_stride(screen.get()) / 4 + 1] & 0xFFFFFF, theme::kWindow);
}

TEST_F(X11, TellsMouseAndKeys) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  // All of this has happened before the first input is read. The waits below must therefore ask in
  // the same order, or they would drop what a later one wants.
  server.Run(
      "xdotool mousemove 150 150 click 3 click 5 mousemove 600 600 mousemove 150 150 key a key shift+b key ctrl+q");
  Input down = Await(*display, Input::kDown);
  EXPECT_EQ(down.frame, frame.get());
  EXPECT_EQ(down.x, 150);
  // X counts the right button as 3 and the middle one as 2; inputs give the right one as 2.
  // Likewise X's button 5 is no button here but a wheel step of -1.
  EXPECT_EQ(down.button, 2);
  EXPECT_LT(Clock::Now() - down.time, 5s);
  EXPECT_EQ(Await(*display, Input::kWheel).wheelY, -1);
  // The empty input that Await gives at its end has no frame either, so the time is what shows
  // that a move was really found.
  EXPECT_TRUE(Await(*display, [](const Input& input) { return input.kind == Input::kMove && !input.frame; }).time > 0s)
      << "the mouse leaves the frame";

  // A modifier is a key of its own, so shift+b gives two inputs, and the first already counts
  // itself as held. The key stays 'b' while the text becomes "B", and with control the text is the
  // plain letter rather than a control character.
  struct {
    uint32_t key, held;
    const char* text;
  } keys[] = {{'a', 0, "a"},
              {0xFFE1, Input::kShift, ""},
              {'b', Input::kShift, "B"},
              {0xFFE3, Input::kControl, ""},
              {'q', Input::kControl, "q"}};
  for (auto& wanted : keys) {
    Input key = Await(*display, Input::kKey);
    EXPECT_EQ(key.key, wanted.key);
    EXPECT_EQ(key.held, wanted.held) << wanted.key;
    EXPECT_EQ(key.text, wanted.text) << wanted.key;
  }
}

TEST_F(X11, SleepsOnNothingThatWaits) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  Settle();
  server.Run("xdotool mousemove 150 150");
  // Refuses whatever it is shown, but to look it may have to take the move off the connection.
  // Then nothing is left there to wake a sleeper.
  EXPECT_FALSE(display->HasWaiting([](const Input&) { return false; }));
  // Has to return true for the input that is already queued, instead of sleeping out the five
  // seconds.
  EXPECT_TRUE(WaitUntil(Clock::Now() + 5s));
  EXPECT_EQ(Await(*display, Input::kMove).frame, frame.get());
}

TEST_F(X11, GivesPopupsTheClicksElsewhere) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  auto menu = ShowFrame({.kind = FrameKind::kPopup, .bounds = {150, 150, 100, 200}});
  // The first click is outside both frames, the second inside the frame but outside the menu,
  // which begins at 150, 150. So the menu gets what would otherwise go to nobody, but takes
  // nothing from the program's other frames.
  server.Run("xdotool mousemove 900 600 click 1 mousemove 110 110 click 1");
  Input outside = Await(*display, Input::kDown);
  EXPECT_EQ(outside.frame, menu.get());
  EXPECT_EQ(outside.x, 900);
  EXPECT_EQ(Await(*display, Input::kDown).frame, frame.get());

  Settle(10ms);
  display->Pause(true);
  // This click falls into the pause and must vanish. If it were only put off, the next Await would
  // find x at 901.
  server.Run("xdotool mousemove 901 600 click 1");
  display->Pause(false);
  server.Run("xdotool mousemove 902 600 click 1");
  EXPECT_EQ(Await(*display, Input::kDown).x, 902) << "nobody would have taken the other one";
}

// The news of the first click's effect wait unread when the second one is made.
TEST_F(X11, ActivatesWithOneClickOnly) {
  for (bool hasWindowManager : {false, true}) {
    if (hasWindowManager) server.StartWindowManager("openbox");
    // The front frame is shown last, and the clicks go to the one behind it.
    auto behind = ShowFrame({.bounds = {100, 100, 300, 200}}), front = ShowFrame({.bounds = {500, 100, 300, 200}});
    Settle();
    server.Run("xdotool mousemove 150 150 click 1");
    // With a window manager both clicks are made before either is read; without one, the second
    // follows when the first has been taken.
    if (hasWindowManager) server.Run("sleep 0.1; xdotool click 1");
    EXPECT_TRUE(Await(*display, Input::kDown).activates);
    if (!hasWindowManager) server.Run("sleep 0.1; xdotool click 1");
    EXPECT_FALSE(Await(*display, Input::kDown).activates) << hasWindowManager;
  }
}

TEST_F(X11, AModalFrameKeepsTheUserFromTheOthers) {
  server.StartWindowManager("openbox");
  auto behind = ShowFrame({.bounds = {100, 100, 300, 200}});
  auto modal = ShowFrame({.kind = FrameKind::kDialog, .bounds = {500, 100, 300, 200}, .isModal = true});
  for (bool isShownAgain : {false, true}) {
    // Being modal has to outlast hiding, so the second round checks the frame after it was shown
    // anew.
    if (isShownAgain) modal->Show(false), Settle(), modal->Show(true);
    Await(*display, [&](const Input& input) { return input.kind == Input::kActivated && input.frame == modal.get(); });
    server.Run("xdotool mousemove 150 150 click 1 sleep 0.1 key a");
    // The click hits the frame behind. Had it activated that one, an activation would come before
    // the key, which is why either kind ends this wait.
    const Input first = Await(
        *display, [](const Input& input) { return input.kind == Input::kKey || input.kind == Input::kActivated; });
    EXPECT_EQ(first.kind, Input::kKey) << isShownAgain;
    EXPECT_EQ(first.frame, modal.get()) << isShownAgain;
  }
}

TEST_F(X11, LivesWithAWindowManager) {
  server.StartWindowManager("openbox");
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .title = "Größe"});
  EXPECT_EQ(Await(*display, Input::kActivated).frame, frame.get());
  // Bounds leaves out the border that the window manager adds, whose size Border tells.
  EXPECT_EQ(frame->Bounds(), (Box{100, 100, 300, 200})) << "the content is where it was asked to be";
  EXPECT_GT(frame->Border().top, 10);
  // The three colour bytes are alike, so the check of a single byte below doesn't depend on their
  // order.
  theme::Fill(frame->Pixels(), 0x111111);

  server.Run("xdotool search --name 'Größe' windowsize 350 250");
  EXPECT_EQ(Await(*display, Input::kSized).frame, frame.get());
  EXPECT_EQ(frame->Bounds().width, 350);
  EXPECT_EQ(cairo_image_surface_get_width(frame->Pixels()), 350);
  cairo_surface_flush(frame->Pixels());
  EXPECT_EQ(*cairo_image_surface_get_data(frame->Pixels()), 0x11) << "what fits stays";
  // Collapsed right after it was moved: the new place must be kept although the frame is no longer
  // on the screen.
  frame->SetBounds({200, 150, 300, 200});
  frame->Collapse(true);
  EXPECT_EQ(Await(*display, Input::kCollapsed).frame, frame.get());
  EXPECT_EQ(frame->Bounds(), (Box{200, 150, 300, 200}));
  frame->Collapse(false);
  EXPECT_EQ(Await(*display, Input::kExpanded).frame, frame.get());

  server.Run("xdotool search --name 'Größe' windowclose");  // asks nobody
  EXPECT_EQ(Await(*display, Input::kCloseBox).frame, frame.get());
  // The window is destroyed, but the frame object lives on, and its methods must still bear being
  // called.
  frame->Present(nullptr);
  frame->SetTitle("late");
}

TEST_F(X11, TellsWhenAFrameGetsACloseBox) {
  server.StartWindowManager("metacity");
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .closeBox = false});
  Await(*display, Input::kActivated);
  X11Connection taskbar(XOpenDisplay(nullptr));
  // Looks from outside, as a taskbar does: it takes the first window that the window manager lists
  // and asks which actions it allows. While the list is empty there is no window to ask, and the
  // answer is false.
  const auto canClose = [&] {
    const std::vector<long> windows = taskbar.Numbers(taskbar.root, "_NET_CLIENT_LIST");
    const std::vector<long> offered =
        taskbar.Numbers(windows.empty() ? None : static_cast<Window>(windows[0]), "_NET_WM_ALLOWED_ACTIONS");
    return std::ranges::count(offered, static_cast<long>(taskbar.Named("_NET_WM_ACTION_CLOSE"))) > 0;
  };
  // The frame was made without a close box, so the first round repeats what holds already, and the
  // other two change it in both directions.
  for (bool has : {false, true, false}) {
    frame->SetCloseBox(has);
    // The window manager updates its answer in its own time, so this asks again until it fits or
    // ten seconds are over. Settle serves the display meanwhile.
    for (const Clock::Span end = Clock::Now() + 10s; canClose() != has && Clock::Now() < end;) Settle(20ms);
    EXPECT_EQ(canClose(), has);
  }
}

// xclip owns what it copies until another program copies something.
TEST_F(X11, SharesTheClipboard) {
  TestFolder folder;
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  // This click is older than what xclip copies below. X refuses a selection to a program that asks
  // with a time before the last change of owner, so the click's time won't do for SetClipboard.
  server.Run("xdotool mousemove 150 150 click 1");
  EXPECT_EQ(Await(*display, Input::kDown).frame, frame.get());
  for (const std::string& text : {std::string("Größe"), std::string(3'000'000, 'x')}) {  // that goes in pieces
    server.Run("xclip -selection clipboard -i " + folder.Write("in", text) + " 2>/dev/null");
    // In the second round the clipboard still holds the two types set by the first. Waiting for
    // exactly one tells xclip's text from the display's own.
    Clock::Span end = Clock::Now() + 10s;
    while (display->ClipboardTypes().size() != 1 && Clock::Now() < end) WaitUntil(Clock::Now() + 10ms);
    EXPECT_TRUE(display->Clipboard("text/plain") == text);

    display->SetClipboard({{"text/plain", text + "!"}, {"text/html", "<b>"}});  // after the last click, and after xclip
    EXPECT_TRUE(display->Clipboard("text/plain") == text + "!");
    EXPECT_EQ(display->Clipboard("image/png"), std::nullopt);
    // Must run beside the test: xclip gets its text from this program, which answers while it
    // settles in the loop below. The loop ends when the output is longer than the text, by the one
    // "!" at its end.
    server.RunBeside("xclip -selection clipboard -o -t UTF8_STRING > " + folder / "out");
    while (folder.Read("out").size() <= text.size() && Clock::Now() < end) Settle(20ms);
    EXPECT_TRUE(folder.Read("out") == text + "!");
  }
}

TEST_F(X11, WaitsForASlowProgramWhileTheMouseMoves) {
  TestFolder folder;
  std::string process = folder / "process";
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  // With -quiet xclip stays in the foreground of its shell job, so the noted process is the one
  // that owns the clipboard and can be stopped below.
  server.Run("xclip -quiet -selection clipboard " + folder.Write("in", "slow") + " >/dev/null 2>&1 & echo $! > " +
             process);
  Clock::Span end = Clock::Now() + 10s;
  while (display->ClipboardTypes().empty() && Clock::Now() < end) Settle(10ms);
  // Keeps events coming while the display waits for the clipboard, so the answer is not the next
  // thing to arrive.
  server.RunBeside("sh -c 'while xdotool mousemove 150 150 mousemove 160 160; do :; done' 2>/dev/null");
  // The owner is stopped for 0.3 seconds, so the request is made while nobody answers, and has to
  // be waited for.
  server.Run("owner=$(cat " + process + "); kill -STOP $owner; (sleep 0.3; kill -CONT $owner) >/dev/null 2>&1 &");
  EXPECT_EQ(display->Clipboard("text/plain"), "slow");
}

TEST_F(X11, KnowsOtherKeyboards) {
  TestFolder folder;
  // A single composed text of 250 bytes, which has to arrive whole and not cut to the length of a
  // usual character.
  std::string sentence(250, 'x');
  // The fixture has opened the display by now, so this counts only if the compose file is read
  // later than that.
  Environment compose(
      "XCOMPOSEFILE",
      folder.Write("compose", "<dead_acute> <e> : eacute\n<dead_acute> <x> : \"" + sentence + "\"\n").c_str());
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  Settle();
  // The place is what the key has on a US keyboard: code 34 types "ü" in German but has the place
  // '['. The key is a Latin letter even where the text is Cyrillic, as with "ru,us". Key and place
  // are 0 when a dead key and another one make the text together, which then comes as kText.
  struct {
    const char *map, *keys;  // by their codes
    uint32_t key, place;
    const char* text;
  } cases[] = {{"us", "key 24", 'q', 'q', "q"},    {"ru,us", "key 24", 'q', 'q', "й"},
               {"de", "key 34", 0xFC, '[', "ü"},   {"de", "keydown 108 key 24 keyup 108", 'q', 'q', "@"},
               {"de", "key 21 key 26", 0, 0, "é"}, {"de", "key 21 key 53", 0, 0, sentence.c_str()}};
  for (auto& c : cases) {
    server.Run(std::string("setxkbmap ") + c.map);
    Settle(20ms);
    server.Run(std::string("xdotool ") + c.keys);
    // Passes over dead keys and modifiers, which have no text of their own.
    Input typed = Await(*display, [](const Input& input) { return !input.text.empty(); });
    EXPECT_EQ(typed.kind, c.key ? Input::kKey : Input::kText) << c.text;
    EXPECT_EQ(typed.key, c.key) << c.text;
    EXPECT_EQ(typed.place, c.place) << c.text;
    EXPECT_EQ(typed.text, c.text);
    EXPECT_EQ(typed.frame, frame.get());
  }
}

TEST_F(X11, TellsOfKeysBeforeItHasThem) {
  // No frame is shown, so no key events can reach the display; it has to ask the server what is
  // down.
  server.Run("setxkbmap us,ru; xdotool keydown Shift_L keydown a");
  EXPECT_EQ(display->KeysDown(), (Display::DownKeys{{'a', 'a'}, {0xFFE1, 0}}));
  const auto typesCyrillic = [](const std::vector<uint32_t>& keys) { return std::ranges::count(keys, 0x6C6); };  // f
  EXPECT_EQ(display->GetKeyboardLayouts().active, 0u);
  ASSERT_EQ(display->GetKeyboardLayouts().keys.size(), 2u);
  EXPECT_FALSE(typesCyrillic(display->GetKeyboardLayouts().keys[0]));
  EXPECT_TRUE(typesCyrillic(display->GetKeyboardLayouts().keys[1]));
  display->ChooseKeyboardLayout(1);
  EXPECT_EQ(display->GetKeyboardLayouts().active, 1u);
  // Still 'a' although the Russian layout is active now, where this key types another letter.
  EXPECT_EQ(display->KeysDown(), (Display::DownKeys{{'a', 'a'}, {0xFFE1, 0}}));
  server.Run("xdotool keyup a keyup Shift_L");
}

// Its release, or its press, can go to another program, or to nobody.
TEST_F(X11, KnowsWhichKeysAreHeldWhenItGetsThem) {
  auto first = ShowFrame({.bounds = {100, 100, 300, 200}});
  Await(*display, Input::kActivated);
  server.Run("xdotool keydown Return");
  EXPECT_FALSE(Await(*display, Input::kKey).repeated);
  auto second = ShowFrame({.bounds = {500, 100, 300, 200}});
  Await(*display, Input::kActivated);
  // Return is still down from before. The second frame has seen no earlier press of it, so
  // repeated must come from what the server knows.
  server.Run("xdotool keydown Return");
  EXPECT_TRUE(Await(*display, Input::kKey).repeated) << "held since before";

  // With both frames gone, the release reaches nobody. A display that went by its own events alone
  // would take the next press for a repetition.
  first.reset(), second.reset();
  server.Run("xdotool keyup Return");
  first = ShowFrame({.bounds = {100, 100, 300, 200}});
  Await(*display, Input::kActivated);
  server.Run("xdotool key Return");
  EXPECT_FALSE(Await(*display, Input::kKey).repeated) << "released while there was no frame";
}

// Such a key stands for a text that an input method has composed. Xlib would look for one that nobody has.
TEST_F(X11, TakesNoTextsFromOtherPrograms) {
  const auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  Await(*display, Input::kActivated);
  Settle();
  xcb_connection_t* other = xcb_connect(nullptr, nullptr);
  // A frame doesn't tell its window, but it is active, so the window that has the focus is the one
  // to send to.
  auto* focus = xcb_get_input_focus_reply(other, xcb_get_input_focus(other), nullptr);
  xcb_key_press_event_t key{};
  key.response_type = XCB_KEY_PRESS;
  key.event = focus->focus;
  key.same_screen = 1;
  // Key codes in X begin at 8, so 0 belongs to no key. It is sent first: if it came through as a
  // key, the wait below would find it instead of "a".
  for (uint8_t code : {0, 38}) {
    key.detail = code;
    xcb_send_event(other, 0, key.event, XCB_EVENT_MASK_KEY_PRESS, reinterpret_cast<const char*>(&key));
  }
  xcb_flush(other);
  EXPECT_EQ(Await(*display, Input::kKey).text, "a");
  free(focus);
  xcb_disconnect(other);
}

TEST_F(X11, TellsReleasesThatComeWithAMove) {
  const Environment wayland("WAYLAND_DISPLAY", "wayland-0");
  const auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  Await(*display, Input::kActivated);
  X11Connection other(XOpenDisplay(nullptr));
  Window window;
  int none;
  XGetInputFocus(other.server, &window, &none);
  // Times are in milliseconds. A release comes with a move if it follows at once and the mouse had
  // rested before: 4500 after 4000 does. At 2050 the release is 50 late, and at 3010 the mouse had
  // moved just 10 earlier. Two moves with the same time count as one.
  struct {
    Time moves[2], release;
    bool comesWithMove;
  } cases[] = {{{1000, 1000}, 1001, true},
               {{2000, 2000}, 2050, false},
               {{3000, 3010}, 3010, false},  // the mouse has gone on moving
               {{4000, 4500}, 4500, true}};
  for (const auto& each : cases) {
    XEvent event{};
    event.xbutton.window = window;
    event.xbutton.root = other.root;
    event.xbutton.button = 1;
    for (const auto& [type, time] : {std::pair(MotionNotify, each.moves[0]), std::pair(MotionNotify, each.moves[1]),
                                     std::pair(ButtonRelease, each.release)}) {
      event.type = type;  // both have the time at the same place
      event.xbutton.time = time;
      // With an empty mask X sends the event to the client that made the window, whichever events
      // that one selected.
      XSendEvent(other.server, window, False, NoEventMask, &event);
    }
    XFlush(other.server);
    EXPECT_EQ(Await(*display, Input::kUp).comesWithMove, each.comesWithMove) << each.release;
    // The state of the mouse has to agree with the input just taken.
    EXPECT_EQ(display->Mouse().releasedWithMove, each.comesWithMove);
  }
}

TEST_F(X11, ReadsColorsOfTheScreen) {
  const auto frame = display->MakeFrame({.bounds = {100, 100, 50, 50}});
  theme::Fill(frame->Pixels(), 0x123456);
  frame->Show(true);
  frame->Present(nullptr);
  Settle();
  EXPECT_EQ(display->ColorAt(120, 120), 0x123456u);
  EXPECT_EQ(display->ColorAt(500, 500), 0u) << "the desktop";
  // X answers a request for pixels outside the root window with an error, so such a place needs
  // handling of its own.
  EXPECT_EQ(display->ColorAt(-5, 5000), 0u) << "beyond the screen";
}

TEST_F(X11, ShowsIcons) {
  // Neither frame is shown. Their windows exist all the same, and without a window manager they
  // are direct children of the root, where they are looked for.
  const auto one = display->MakeFrame({.bounds = {100, 100, 50, 50}}), other = display->MakeFrame({});
  // The first pixel of the smallest one, in a connection of its own.
  const auto colorOf = [&](const Frame& frame) {
    const std::string name = &frame == one.get() ? "one" : "other";
    X11Connection reader(XOpenDisplay(nullptr));
    Window none, *windows = nullptr;
    unsigned count = 0;
    long color = 0;
    XQueryTree(reader.server, reader.root, &none, &none, &windows, &count);
    // An icon's property begins with its width and height, so the element at 2 is the first pixel.
    for (unsigned i = 0; i < count; ++i)
      if (reader.Property(windows[i], "_NET_WM_NAME") == name) color = reader.Numbers(windows[i], "_NET_WM_ICON").at(2);
    XFree(windows);
    // Xlib gives such values as longs, in which a pixel with its top bit set can arrive
    // sign-extended. The cast keeps the 32 bits of the colour.
    return static_cast<uint32_t>(color);
  };
  one->SetTitle("one"), other->SetTitle("other");
  const auto filled = [](uint32_t color) {
    const Icon icon(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 128, 128), DestroySurface());
    theme::Fill(icon.get(), color);
    return icon;
  };
  const uint32_t before = colorOf(*one);
  // Set after the frames were made, so it has to reach those that exist already.
  display->SetIcon(filled(0xFF));
  EXPECT_EQ(colorOf(*one), 0xFF0000FFu);
  one->SetIcon(filled(0xFF0000));
  EXPECT_EQ(colorOf(*one), 0xFFFF0000u);
  // A frame's own icon goes before the display's, and leaves the other frames alone.
  EXPECT_EQ(colorOf(*other), 0xFF0000FFu);
  display->SetIcon(nullptr), one->SetIcon(nullptr);
  EXPECT_EQ(colorOf(*one), before);
}

TEST_F(X11, ForgetsAMouseThatADeadFrameHeld) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  server.Run("xdotool mousemove 150 160 mousedown 1");
  Await(*display, Input::kDown);
  EXPECT_TRUE(display->Mouse().buttons);
  // Goes while its button is down, so the release below has no frame to be told to, and the state
  // must not wait for it.
  frame.reset();
  server.Run("xdotool mouseup 1 mousemove 800 600");
  Settle();
  EXPECT_EQ(display->Mouse().buttons, 0u);
  EXPECT_EQ(display->Mouse().x, 800);
}

TEST_F(X11, HearsOfEachRelease) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .title = "held"});
  // The click of another button in between must not end the hold on the mouse, or the release at
  // 900, 700, outside the frame, would go unheard.
  for (const char* step : {"mousemove 150 150 mousedown 1", "click 3", "mousemove 900 700 mouseup 1"}) {
    server.Run(std::string("xdotool ") + step);
    Settle(20ms);
  }
  EXPECT_FALSE(display->Mouse().buttons) << "after another button";

  server.Run("xdotool mousemove 150 150 mousedown 1");
  Await(*display, Input::kDown);
  // Waits until the window is unmapped before it releases, so the release can't reach the window
  // in the usual way. The frame must be told of it nevertheless.
  server.Run("xdotool search --name held windowunmap --sync mouseup 1");  // as a window manager collapses it
  EXPECT_EQ(Await(*display, Input::kUp).frame, frame.get());
  EXPECT_FALSE(display->Mouse().buttons);

  frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  // No release follows this one. The press is read when the frame is hidden already, and neither
  // it nor the popup that comes and goes may leave a button down in the display's state.
  server.Run("xdotool mousedown 1");
  frame->Show(false);
  Await(*display, Input::kDown);  // that waited
  frame.reset();
  ShowFrame({.kind = FrameKind::kPopup, .bounds = {200, 200, 60, 20}})->Show(false);
  EXPECT_FALSE(display->Mouse().buttons);
}

TEST_F(X11, KeepsAPressedMouseWhenATagGoes) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  auto tag = ShowFrame({.kind = FrameKind::kPopup, .bounds = {200, 200, 60, 20}});
  server.Run("xdotool mousemove 150 150 mousedown 1");
  EXPECT_EQ(Await(*display, Input::kDown).frame, frame.get());
  // Hiding the popup gives up its hold on the clicks elsewhere, but the press belongs to the other
  // frame and must go on, even beyond that frame's edge.
  tag->Show(false);
  Settle(10ms);
  server.Run("xdotool mousemove 900 700 mouseup 1");
  Input up = Await(*display, Input::kUp);
  EXPECT_EQ(up.frame, frame.get());
  EXPECT_EQ(up.x, 900);

  server.Run("xdotool mousemove 150 150 mousedown 1");
  EXPECT_EQ(Await(*display, Input::kDown).frame, frame.get());
  // Here the pressed frame itself is hidden, and it still gets its release.
  frame->Show(false);
  server.Run("xdotool mouseup 1");
  EXPECT_EQ(Await(*display, Input::kUp).frame, frame.get());
  EXPECT_FALSE(display->Mouse().buttons);
}

TEST_F(X11, DropsTheUsersMoveAfterANewerOne) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .title = "moved"});
  Settle();
  server.Run("xdotool search --name moved windowmove --sync 200 150");
  // Brings the user's move into the queue without taking it, so it is waiting there when the
  // program moves the frame itself.
  EXPECT_FALSE(display->HasWaiting([](const Input&) { return false; })) << "but now it waits";
  frame->SetBounds({120, 130, 300, 200});
  for (Input input; display->Next(input);) EXPECT_NE(input.kind, Input::kMoved);
  // Makes 51 wishes in a row. The news of the earlier ones arrive late and must not set the bounds
  // back from the last, 400 wide.
  for (int width = 350; width <= 400; ++width) frame->SetBounds({120, 130, width, 210});
  Settle();
  EXPECT_EQ(frame->Bounds(), (Box{120, 130, 400, 210}));
}

// As those do that tile the screen.
TEST_F(X11, HearsOfAWishThatIsRefusedInSilence) {
  X11Connection manager(XOpenDisplay(nullptr));
  // Makes this connection the window manager: X now passes it the requests to map and configure
  // windows instead of carrying them out. Below it maps the frame but leaves wishes for another
  // place unanswered.
  XSelectInput(manager.server, manager.root, SubstructureRedirectMask);
  // The selection must have reached the server before the frame is shown, or X would map it
  // without asking.
  XSync(manager.server, False);
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  XEvent event;
  ASSERT_TRUE(manager.WaitFor(MapRequest, manager.root, event));
  XMapWindow(manager.server, event.xmaprequest.window);
  XSync(manager.server, False);
  Settle();
  frame->SetBounds({200, 150, 400, 250});
  // The wish was believed at first, so going back to the old bounds is a change that the program
  // must hear of. If only the place differs, it comes as kMoved instead.
  EXPECT_EQ(Await(*display, Input::kSized).frame, frame.get());
  EXPECT_EQ(frame->Bounds(), (Box{100, 100, 300, 200}));
  frame->SetBounds({200, 150, 300, 200});
  EXPECT_EQ(Await(*display, Input::kMoved).frame, frame.get());
  EXPECT_EQ(frame->Bounds(), (Box{100, 100, 300, 200}));
}

TEST_F(X11, AwaitsNoNewsOfAPlaceThatStays) {
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}});
  frame->AwaitSight();
  Settle();
  const Clock::Span begun = Clock::Now();
  // After the first round the corner and the width stay as they are, and just the height grows
  // from 300 to 303, so there is no news of a new place to wait for.
  for (int height = 300; height < 304; ++height) {
    frame->SetExtent({.maximised = true}, {0, 0, 1000, 700});
    frame->SetBounds({0, 0, 1000, height});
    frame->AwaitSight();
  }
  EXPECT_LT(Clock::Now() - begun, 3s) << "of four, if each were awaited";
  EXPECT_EQ(frame->Bounds(), (Box{0, 0, 1000, 303}));
}

TEST_F(X11, BelievesAWishWhileTheWindowManagerIsBusy) {
  server.StartWindowManager("openbox");
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .title = "wish"});
  Await(*display, Input::kActivated);
  Settle();
  // A held window manager is silent too, but this must not be taken for a refusal: for 600 ms no
  // kSized or kMoved may come, and the bounds stay as wished.
  server.HoldLast(true);
  const Box wish{200, 150, 400, 250};
  frame->SetBounds(wish);
  const Clock::Span end = Clock::Now() + 600ms;
  for (Input input; Clock::Now() < end; WaitUntil(end))
    while (display->Next(input)) EXPECT_TRUE(input.kind != Input::kSized && input.kind != Input::kMoved);
  EXPECT_EQ(frame->Bounds(), wish);
  // Now it works off what it was asked, and the result must be the wish.
  server.HoldLast(false);
  Settle(300ms);
  EXPECT_EQ(frame->Bounds(), wish);
}

// Which puts it into a border of its own, and that in its place only afterwards.
TEST_F(X11, KnowsItsPlaceWhileAWindowManagerTakesIt) {
  // The border is at 500, 400, so a place counted from the new parent can't be mistaken for 200,
  // 150 on the screen.
  auto border = ShowFrame({.bounds = {500, 400, 300, 200}, .title = "border"});
  auto frame = ShowFrame({.bounds = {100, 100, 300, 200}, .title = "content"});
  Settle();
  frame->SetBounds({200, 150, 300, 200});
  frame->Present(nullptr);
  server.Run("xdotool windowreparent $(xdotool search --name content) $(xdotool search --name border)");
  Settle();
  EXPECT_EQ(frame->Bounds(), (Box{200, 150, 300, 200}));
}

TEST(X11Display, EndsTheProgramWithoutAServer) {
  Ended ended = InChild([] {
    // Holds for the child process alone.
    setenv("DISPLAY", ":nowhere", 1);
    TheDisplay();
  });
  EXPECT_EQ(ended.status, 1);
  EXPECT_EQ(ended.errors, "This program shows windows, but no X server answers at \":nowhere\" (DISPLAY).\n");

  ended = InChild([] {
    // A screen of 16 bits, too few for the colours, so the display has to end the program although
    // the server answers.
    XServer server(16);
    TheDisplay();
  });
  EXPECT_EQ(ended.status, 1);
  EXPECT_NE(ended.errors.find(" has less than 24 bits for a colour.\n"), std::string::npos) << ended.errors;

  ended = InChild([] {
    XServer server;
    auto frame = TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}});
    frame->Show(true);
    // Runs when the connection is dead already. Each call has to come back, for "shutdown" is
    // printed after the last of them.
    atexit([] {  // the end still works, as far as it can
      Input input;
      EXPECT_FALSE(TheDisplay().Next(input) || TheDisplay().IsAttended());
      TheDisplay().SetClipboard({{"text/plain", "late"}});
      TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}})->Show(true);
      TheDisplay().Snapshot();
      puts("shutdown");
    });
    server.Kill();
    // The end of the server is noticed while waiting. The failure below is reached only if Await
    // comes back.
    Await(TheDisplay(), Input::kCall);
    ADD_FAILURE() << "it should have ended";
  });
  EXPECT_EQ(ended.status, 1);
  EXPECT_EQ(ended.output, "shutdown\n");
  EXPECT_EQ(ended.errors, "The X server has gone, and this program's windows with it.\n");
}

// One that has nothing but a timer would go on for ever, and nobody would see it.
TEST(X11Display, EndsProgramsThatHaveShownNothingYet) {
  const Ended ended = InChild([] {
    XServer server;
    // Opens the connection without making a frame, so there is a server to lose but nothing to
    // show.
    TheDisplay().Screens();
    server.Kill();
    Await(TheDisplay(), Input::kCall);
    ADD_FAILURE() << "it should have ended";
  });
  EXPECT_EQ(ended.status, 1);
}

TEST(X11Display, MayGoWhileAHandlerWorks) {
  // Once with pictures passed through shared memory and once without, since losing the server
  // meets each way at a different point.
  for (const char* options : {"", "-extension MIT-SHM"}) {
    const Ended ended = InChild([&] {
      XServer server(24, options);
      auto frame = TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}});
      frame->Show(true);
      server.Kill();
      // The server is gone before the loop begins. Its calls must neither end the program nor
      // hang, so that a handler can finish its work: "saved" has to be printed, and the end comes
      // at the Await after it.
      for (int i = 0; i < 1000; ++i) {
        frame->SetTitle("Exporting record " + std::to_string(i));
        frame->Present(nullptr);
      }
      TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}})->Show(true);
      puts("saved");
      Await(TheDisplay(), Input::kCall);
    });
    EXPECT_EQ(ended.status, 1) << options;
    EXPECT_EQ(ended.output, "saved\n");
    EXPECT_EQ(ended.errors, "The X server has gone, and this program's windows with it.\n");
  }
}

// Each waits for the one before it, also while nobody takes the events that come meanwhile.
TEST(X11Display, SendsPicturesWhileAHandlerWorks) {
  XServer server(24, "-extension MIT-SHM");
  auto display = NewX11Display();
  auto frame = display->MakeFrame({.bounds = {100, 100, 600, 400}});
  frame->Show(true);
  // No input is taken between the pictures, so each Present has to manage by itself when the one
  // before is still under way.
  for (uint32_t color : {0xFF0000, 0x00FF00, 0x0000FF, 0x123456}) {
    theme::Fill(frame->Pixels(), color);
    frame->Present(nullptr);
  }
  const Surface screen = display->Snapshot();
  // The frame covers 100 to 699 across and 100 to 499 down, so this is its last pixel. It has the
  // last colour only if that picture arrived whole and after the others.
  const unsigned char* row =
      cairo_image_surface_get_data(screen.get()) + 499 * cairo_image_surface_get_stride(screen.get());
  EXPECT_EQ(reinterpret_cast<const uint32_t*>(row)[699] & 0xFFFFFF, 0x123456u);
}
}  // namespace
}  // namespace qz
