/*
 * Posts raw inputs to a display in memory and checks which events come out, in which order and
 * with which parameters. Each InputEvents test starts with a new display and one shown frame, then
 * takes events singly with Next or drains them into a string with Kinds. The queue and the record
 * of held modifiers outlive a test, so SetUp clears both before anything is measured. The last
 * test needs no display: it checks the order in which an EventTarget calls its handlers while one
 * of them changes the list.
 */
#include "platform/toolbox/Events.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "platform/display/Display.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// With a frame in memory.
struct InputEvents : testing::Test {
  // Borrowed from OpenedDisplay; it must not be used after TearDown has called
  // SetDisplay(nullptr).
  Display* display = nullptr;
  std::unique_ptr<Frame> frame;
  void SetUp() override {
    // Empties the queue first, or an event from an earlier test would turn up in the strings that
    // this one compares.
    while (ReceiveNextEvent(Clock::Now())) {
    }
    SetDisplay(NewMemoryDisplay(400, 300));
    display = OpenedDisplay();
    frame = display->MakeFrame({.bounds = {20, 40, 100, 80}});
    frame->Show(true);
    // MakeInputEvents compares the modifiers with those of the input before, in a variable that
    // outlives the display. The debugger test, for one, ends with Super held. This move has none,
    // so the change is reported here and not in the middle of a test.
    display->Post({.kind = Input::kMove});  // nothing is held, whatever another test has left
    // Throws away what showing the frame and the move have caused, so that each test begins with
    // an empty queue.
    Kinds();
  }
  void TearDown() override {
    // The frame was made by the display, so it goes first. Left to the fixture's destructor, it
    // would outlive the display.
    frame.reset();
    SetDisplay(nullptr);
  }
  EventRef Next() { return ReceiveNextEvent(Clock::Now()); }
  // Drains the queue: each event gives the four letters of its class, its number and a space. A
  // failed comparison then shows the whole sequence at once.
  std::string Kinds() {  // "mous1 keyb4"
    std::string all;
    while (EventRef event = Next()) {
      // The class is four characters packed into 32 bits, with the first in the highest byte,
      // hence the shifts 24, 16, 8 and 0.
      for (int shift = 24; shift >= 0; shift -= 8) all += static_cast<char>(event->type.eventClass >> shift);
      all += std::to_string(event->type.eventKind) + " ";
    }
    return all;
  }
};

TEST_F(InputEvents, TellTheKeys) {
  struct {
    const char* what;
    uint32_t key, held;
    const char* text;
    uint32_t code;
    // An int, so that 0x8E stays positive when it is widened for the record's message; a signed
    // char would fill the upper bits.
    int character;
    std::u16string typed;
    uint32_t modifiers;
  } cases[] = {
      {"a letter", 'a', 0, "a", 0, 'a', u"a", 0},
      {"a capital", 'z', Input::kShift, "Z", 6, 'Z', u"Z", kShiftKey},
      {"a letter with an accent", 0xE9, 0, "é", 127, 0x8E, u"é", 0},
      {"one that Mac Roman lacks", 'q', 0, "й", 12, 0, u"й", 0},
      {"a command on the same key", 'q', Input::kControl, "й", 12, 'q', u"й", kCommandKey},
      {"Option and Control", '1', Input::kAlt | Input::kSuper, "1", 18, '1', u"1", kOptionKey | kControlKey},
      {"Return", 0xFF0D, 0, "", 36, 13, u"\r", 0},
      {"Left", 0xFF51, 0, "", 123, 28, u"\x1C", 0},
      {"Up", 0xFF52, 0, "", 126, 30, u"\x1E", 0},
      {"Down", 0xFF54, 0, "", 125, 31, u"\x1F", 0},
      {"Up on the keypad", 0xFF97, 0, "", 126, 30, u"\x1E", 0},
      {"F5", 0xFFC2, 0, "", 96, 16, u"\x10", 0},
      {"a digit of the keypad", 0xFFB8, 0, "8", 91, '8', u"8", 0},
      {"Clear", 0xFF0B, 0, "", 71, 27, u"\x1B", 0},
  };
  for (auto& c : cases) {
    display->Post({.kind = Input::kKey, .held = c.held, .key = c.key, .text = c.text});
    EventRef event = Next();
    // A case with modifiers held is preceded by the event that tells of them; the plain cases have
    // none, as the release that ended the case before held nothing.
    if (event && event->Is(kModifiersChanged)) event = Next();
    ASSERT_TRUE(event) << c.what;
    EXPECT_TRUE(event->Is(kKeyPressed)) << c.what;
    EXPECT_EQ(event->Get<uint32_t>("kcod"_type), c.code) << c.what;
    EXPECT_EQ(event->Get<char>("kchr"_type), static_cast<char>(c.character)) << c.what;
    EXPECT_EQ(event->Get<std::u16string>("kuni"_type), c.typed) << c.what;
    EXPECT_EQ(event->Get<uint32_t>("kmod"_type), c.modifiers) << c.what;
    EXPECT_EQ(event->Get<Frame*>("fram"_type), frame.get()) << c.what;
    auto record = ConvertEventRefToEventRecord(*event);
    ASSERT_TRUE(record) << c.what;
    // The old record packs both into one number: for the capital Z, code 6 and character 0x5A give
    // 0x065A.
    EXPECT_EQ(record->message, c.code << 8 | static_cast<uint32_t>(c.character)) << c.what;
    EXPECT_TRUE(GetKeys()[c.code]) << c.what;
    // The release holds no modifiers either, so it brings them back to none for the next case, and
    // Kinds drains both events.
    display->Post({.kind = Input::kKeyUp, .key = c.key});
    Kinds();
    EXPECT_FALSE(GetKeys()[c.code]) << c.what;
  }

  // Shift itself makes no key event, only the change of modifiers (keyb4), once when it goes down
  // and once when it is released. The letter between them is a press (keyb1) and then a repeat
  // (keyb2), and text without a key is text2.
  display->Post({.kind = Input::kKey, .held = Input::kShift, .key = 0xFFE1});
  display->Post({.kind = Input::kKey, .held = Input::kShift, .key = 'a', .text = "A"});
  display->Post({.kind = Input::kKey, .held = Input::kShift, .key = 'a', .repeated = true, .text = "A"});
  display->Post({.kind = Input::kKeyUp, .key = 0xFFE1});
  display->Post({.kind = Input::kText, .text = "手紙"});
  EXPECT_EQ(Kinds(), "keyb4 keyb1 keyb2 keyb4 text2 ");

  // Keys that only change the meaning of others. They are posted with nothing held, so not even a
  // change of modifiers may come out.
  constexpr uint32_t kCapsLock = 0xFFE5, kNumLock = 0xFF7F, kAltGr = 0xFE03, kFifthLevel = 0xFE11;
  for (uint32_t key : {kCapsLock, kNumLock, kAltGr, kFifthLevel}) {
    display->Post({.kind = Input::kKey, .key = key});
    display->Post({.kind = Input::kKeyUp, .key = key});
    EXPECT_EQ(Kinds(), "") << std::hex << key;
  }
}

// The cases build on each other: each press is compared with the one just before it, so their
// order and the sums of the times matter. For example, 50 to 52 is near enough to go on counting,
// while 52 to 70 starts again at 1 although only 100 ms have passed.
TEST_F(InputEvents, CountClicks) {
  struct {
    const char* what;
    Clock::Span after;
    int x, button;
    uint32_t count;
  } cases[] = {{"the first", 1s, 50, 1, 1},   {"soon again", 300ms, 52, 1, 2},    {"and again", 300ms, 52, 1, 3},
               {"too late", 600ms, 52, 1, 1}, {"too far", 100ms, 70, 1, 1},       {"the other button", 100ms, 70, 2, 1},
               {"twice", 100ms, 70, 2, 2},    {"the middle one", 100ms, 70, 3, 1}};
  Clock::Span time = 100s;
  for (auto& c : cases) {
    time += c.after;
    display->Post({.kind = Input::kDown, .x = c.x, .y = 60, .button = c.button, .time = time});
    // The release comes 10 ms later but has no part in the timing, which runs from press to press.
    // It must repeat the count of its press.
    display->Post({.kind = Input::kUp, .x = c.x, .y = 60, .button = c.button, .time = time + 10ms});
    EventRef down = Next(), up = Next();
    ASSERT_TRUE(down && up) << c.what;
    EXPECT_EQ(down->Get<uint32_t>("ccnt"_type), c.count) << c.what;
    EXPECT_EQ(up->Get<uint32_t>("ccnt"_type), c.count) << c.what;
    auto record = ConvertEventRefToEventRecord(*down);
    ASSERT_TRUE(record) << c.what;
    EXPECT_EQ(record->what, kMouseDown);
    // The record counts in sixtieths of a second: the first press, at 101 s, gives 6060.
    EXPECT_EQ(record->when, time * 60 / 1s) << c.what;
    // A Point has the vertical coordinate first, so y = 60 comes before x.
    EXPECT_EQ(record->where, (Point{60, static_cast<int16_t>(c.x)}));
    EXPECT_EQ(record->modifiers, c.button == 2   ? kControlKey  // the right button asks for a menu
                                 : c.button == 3 ? kMiddleButton
                                                 : 0);
  }
}

// Button and place are the same each time, so the frame is what must keep the count at 1.
// Comparing addresses isn't enough for that, which is why ForgetClicks exists.
TEST_F(InputEvents, CountNoClickOnAnotherFrame) {
  for (int i = 0; i < 3; ++i) {  // a new frame often gets the address of one that has just died
    auto dialog = display->MakeFrame({.bounds = {150, 40, 100, 80}});
    dialog->Show(true);
    Kinds();
    display->Post({.kind = Input::kDown, .x = 160, .y = 60});
    EventRef down = Next();
    ASSERT_TRUE(down);
    EXPECT_EQ(down->Get<uint32_t>("ccnt"_type), 1u) << i;
  }
}

TEST_F(InputEvents, FollowWheelWindowAndApplication) {
  // One input that turns both axes becomes two events: the horizontal one first, with axis 0 and
  // -1 lines, then the vertical one, with axis 1 and 3 lines.
  display->Post({.kind = Input::kWheel, .x = 30, .y = 50, .wheelX = -1, .wheelY = 3});
  for (int32_t lines : {-1, 3}) {
    EventRef event = Next();
    ASSERT_TRUE(event);
    EXPECT_EQ(event->Get<uint16_t>("mwax"_type), lines == 3);
    EXPECT_EQ(event->Get<int32_t>("mwdl"_type), lines);
  }
  auto other = display->MakeFrame({.bounds = {150, 40, 100, 80}});
  other->Show(true);
  // The old frame is deactivated and the new one activated, and no application event may come
  // between them: the application has only changed its window.
  EXPECT_EQ(Kinds(), "wind6 wind5 ");
  display->Post({.kind = Input::kDeactivated});
  EXPECT_EQ(Kinds(), "wind6 appl2 ");
  display->Post({.kind = Input::kActivated});
  // The application's own activation comes before that of its window.
  EXPECT_EQ(Kinds(), "appl1 wind5 ");
  display->Post({.kind = Input::kCloseBox, .frame = other.get()});
  display->Post({.kind = Input::kCloseBox, .frame = frame.get()});
  // No button is held, so this is true whatever is queued. The calls are there for their effect on
  // the queue.
  EXPECT_TRUE(HasQueuedEvent() || !StillDown()) << "takes the first one out of the display";
  other.reset();
  // The close box of the remaining frame is still delivered (wind72), and then that frame becomes
  // active again (wind5).
  EXPECT_EQ(Kinds(), "wind72 wind5 ") << "an event for a dead frame never comes";
}

TEST_F(InputEvents, StayInStepWithTheMouse) {
  display->Post({.kind = Input::kDown, .x = 30, .y = 50});
  display->Post({.kind = Input::kMove, .x = 40, .y = 50});
  display->Post({.kind = Input::kMove, .x = 60, .y = 50});
  display->Post({.kind = Input::kUp, .x = 70, .y = 50});
  // The press is posted but not yet received. Button and GetGlobalMouse tell the state as of the
  // last event taken, so that a slow program doesn't see the future.
  EXPECT_FALSE(Button());
  EXPECT_TRUE(Next());
  EXPECT_TRUE(Button());
  EXPECT_EQ(GetGlobalMouse().h, 30);
  std::string places;
  while (StillDown()) places += std::to_string(GetGlobalMouse().h) + " ";
  EXPECT_EQ(places, "40 60 ") << "a tracking loop sees each posted move";
  // The loop has seen the place of the last move without using up its event, so mous6 is still
  // there in front of the release.
  EXPECT_EQ(Kinds(), "mous6 mous2 ") << "and leaves the last one, and the release, to the others";
}

// No release is ever posted here, and a loop that waits for one would run forever. Both ways of
// asking must come to an end, and the release that ends the loop must be in the queue like a real
// one.
TEST_F(InputEvents, ReleaseTheButtonWhenNobodyElseCan) {
  for (bool asksForButton : {true, false}) {
    display->Post({.kind = Input::kDown, .x = 30, .y = 50});
    EXPECT_TRUE(Next());
    EXPECT_TRUE(Button());
    while (asksForButton ? Button() : StillDown()) {
    }
    EXPECT_EQ(Kinds(), "mous2 ");
  }
}

TEST_F(InputEvents, FindTheUsersCancel) {
  display->Post({.kind = Input::kDown, .x = 30, .y = 50});
  display->Post({.kind = Input::kKey, .key = '.', .text = "."});
  // A full stop without Command is ordinary typing.
  EXPECT_FALSE(CheckEventQueueForUserCancel());
  display->Post({.kind = Input::kKey, .held = Input::kControl, .key = '.', .text = "."});
  display->Post({.kind = Input::kKey, .key = 0xFF1B});
  EXPECT_TRUE(CheckEventQueueForUserCancel());
  // Looking for the cancel takes nothing out. The second keyb4 is there because Escape is posted
  // without the Control that was held before it.
  EXPECT_EQ(Kinds(), "mous1 keyb1 keyb4 keyb1 keyb4 keyb1 ") << "which goes on to its window";
  // Kinds has emptied the queue, so an old cancel can't be found twice.
  EXPECT_FALSE(CheckEventQueueForUserCancel());
}

TEST_F(InputEvents, FindTheKeysThatCallTheDebugger) {
  display->Post({.kind = Input::kKey, .held = Input::kSuper, .key = 0xFF8D});  // Enter on the keypad
  display->Post({.kind = Input::kKey, .held = Input::kSuper, .key = 'c', .text = "c"});
  // Unlike the user's cancel, this key is taken out: the second call finds nothing, and of the two
  // presses only Enter's remains.
  EXPECT_TRUE(TakeBreakKey());
  EXPECT_FALSE(TakeBreakKey());
  EXPECT_EQ(Kinds(), "keyb4 keyb1 ") << "Enter goes on to its window";
}

TEST_F(InputEvents, KeepTheirFrameWhileItLives) {
  // Never shown, so it puts no window events of its own into the queue that is checked below.
  auto dialog = display->MakeFrame({.bounds = {150, 40, 100, 80}});
  EventRef waiting = CreateEvent(kWindowUpdate), taken = CreateEvent(kWindowUpdate);
  for (SystemEvent* each : {waiting.get(), taken.get()}) each->Set("fram"_type, dialog.get());
  PostEventToQueue(std::move(waiting));
  EXPECT_EQ(taken->Get<Frame*>("fram"_type), dialog.get());
  EventRecord record = *ConvertEventRefToEventRecord(*taken);
  EXPECT_EQ(record.frame, dialog.get());
  dialog.reset();
  // The waiting event goes with its frame, whereas the one already taken out lives on and answers
  // null for it, as does the record made from it.
  EXPECT_FALSE(HasQueuedEvent());
  EXPECT_EQ(taken->Get<Frame*>("fram"_type), nullptr);
  EXPECT_EQ(record.frame, nullptr);
}

// While it runs, c installs d and removes one handler. The event on its way must not reach d, nor
// a handler removed before its turn, but must reach the rest. With b removed, the first event is
// heard by c and a, the second by d, c and a.
TEST(EventTarget, SendsFromTheNewestHandlerOn) {
  struct {
    char removed;  // by the newest one, while it runs
    const char *first, *second;
  } cases[] = {{'c', "cba", "dba"}, {'b', "ca", "dca"}, {'a', "cb", "dcb"}};
  for (auto& c : cases) {
    EventTarget target;
    std::map<char, EventTarget::HandlerRef> handlers;
    std::string heard;
    // A std::function, because the handler that it installs calls it again by name.
    std::function<void(char)> install = [&](char name) {
      // The name is copied, as the parameter is gone when the handler runs; the rest is captured
      // by reference and outlives both sends.
      handlers[name] = target.InstallEventHandler({{"test"_type, 1}}, [&, name](SystemEvent&) {
        heard += name;
        // Only the first event does this: from then on d is in the map.
        if (name == 'c' && !handlers.count('d')) install('d'), target.RemoveEventHandler(handlers[c.removed]);
        return kEventNotHandled;
      });
    };
    for (char name : {'a', 'b', 'c'}) install(name);
    for (const char* want : {c.first, c.second}) {
      heard.clear();
      EXPECT_EQ(target.SendEvent(*CreateEvent({"test"_type, 1})), kEventNotHandled);
      EXPECT_EQ(heard, want) << c.removed;
    }
  }
}
}  // namespace
}  // namespace qz
