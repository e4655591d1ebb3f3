/*
 * Drives plug-in controls through a real window and checks what they are told. Callbacks of one
 * shared behaviour record append their names to a common log, and the tests compare that text with
 * what posted input, setters or closing brought about. InWindow prepares that state inside a
 * child, in the order the code needs: runtime, records, registration, window, test body, teardown.
 * Callbacks and records are globals, so a test can alter them between registration and the making
 * of a control. The last test uses the ordinary window fixture and asks the plug-in interface
 * about built-in controls.
 */
#include "qzruntime/plugins/controls.h"

#include "controls/Canvas.h"
#include "controls/RuntimePopupMenu.h"
#include "graphics/RuntimeGraphics.h"
#include "plugins/CustomControlPane.h"
#include "plugins/plugins.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/plugins/entrypoints.h"
#include "qzruntime/system/AppleEventObject.h"
#include "support/ControlWindow.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "ui/ContextualMenu.h"

namespace qz {
namespace {
// The data each control carries for the plug-in. The property table in Describe refers to these
// fields by offsetof, so type and table have to change together.
struct Gauge {
  int32_t value;
  double factor;
  uint8_t isWarm;
};
KOVAcontrol gauge;
KOVAcontrolBehaviour behaviour;
// Each entry ends with a space, and so do the expected texts. It grows until a test or Host::Does
// clears it.
std::string calls;
std::string fatal;          // the callback that closes the window
std::function<void()> end;  // which does that
// Returned by click, keyPress and mouseWheel. Describe doesn't reset it, so a test that sets it to
// 0 keeps that for the rest of its body.
uint8_t answer = 1;         // of callbacks that are asked

// The entry is written before the window is closed, so the log shows the callback that did it. The
// exchange empties `end` before the old function runs: closing brings further callbacks, and one
// that matches `fatal` again must not start the closing a second time. The match is by prefix, so
// "move" covers "move 35 25".
void Log(const std::string& call) {
  calls += call + " ";
  if (end && call.starts_with(fatal)) std::exchange(end, nullptr)();
}
// Joins the name and the numbers with spaces: Said("click", 35, 25) gives "click 35 25".
template <class... Numbers>
std::string Said(const char* name, Numbers... numbers) {
  std::string text = name;
  ((text += " " + std::to_string(numbers)), ...);
  return text;
}

// Paints a bar as wide as the value, from the control's left edge. The height of 500 exceeds that
// of the controls here, so a test can see that drawing is clipped to the control. With the value
// 10 and a left edge at 30, columns 30 to 39 are red.
void Draw(RuntimeObject* control) {
  const Object graphics = Object::Adopt(KOVAGetControlGraphics(control));
  graphicsForeColorSetter(graphics.get(), 0, 0xFF0000);
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, KOVA_DATA(Gauge, control, &gauge)->value, 500);
  Log("redraw");
}

// Everything is told to the log.
void Describe() {
  // The starting width of 10 is what the colour checks in the tests count on.
  behaviour.construct = [](RuntimeObject* self) { KOVA_DATA(Gauge, self, &gauge)->value = 10, Log("construct"); };
  behaviour.destruct = [](RuntimeObject*) { Log("destruct"); };
  behaviour.redraw = Draw;
  // The comma writes the log first and then returns `answer`, as in the other callbacks that are
  // asked.
  behaviour.click = [](RuntimeObject*, int32_t x, int32_t y, int32_t) { return Log(Said("click", x, y)), answer; };
  behaviour.mouseDrag = [](RuntimeObject*, int32_t x, int32_t y) { Log(Said("drag", x, y)); };
  behaviour.mouseUp = [](RuntimeObject*, int32_t x, int32_t y) { Log(Said("up", x, y)); };
  behaviour.gainedFocus = [](RuntimeObject*) { Log("gained"); };
  behaviour.lostFocus = [](RuntimeObject*) { Log("lost"); };
  behaviour.keyPress = [](RuntimeObject*, int32_t character, int32_t, int32_t) {
    return Log(Said("key", character)), answer;
  };
  // By the time a control opens, its window must already have a handle. If it had none, the entry
  // would read differently and the comparison of the whole log would fail.
  behaviour.open = [](RuntimeObject* self) {
    Log(KOVAGetWindowHandle(getControlWindow(self)) ? "open" : "open-without-window");
  };
  behaviour.close = [](RuntimeObject*) { Log("close"); };
  behaviour.mouseEnter = [](RuntimeObject*) { Log("enter"); };
  behaviour.mouseExit = [](RuntimeObject*) { Log("exit"); };
  behaviour.mouseMove = [](RuntimeObject*, int32_t x, int32_t y) { Log(Said("move", x, y)); };
  behaviour.stateChanged = [](RuntimeObject*, int32_t which) { Log(Said("state", which)); };
  behaviour.mouseWheel = [](RuntimeObject*, int32_t x, int32_t y, int32_t delta) {
    return Log(Said("wheel", x, y, delta)), answer;
  };
  // Without this consent the focus tests could not give the control the focus. It is not logged,
  // so the expected texts needn't say how often it is asked.
  behaviour.acceptFocus = [](RuntimeObject*) -> uint8_t { return 1; };
  // Static, since the record keeps pointing to the table after the function returns. KOVA_FIELD in
  // both places means that the value is read and written directly at the offset. Only the first
  // two properties ask for a redraw when set; "Warm" is there to show the difference.
  static KOVAproperty fields[] = {
      {nullptr, "Value", "Integer", kPropertyInvalidates, KOVA_FIELD, KOVA_FIELD, offsetof(Gauge, value), nullptr, {}},
      {nullptr, "Factor", "Double", kPropertyInvalidates, KOVA_FIELD, KOVA_FIELD, offsetof(Gauge, factor), nullptr, {}},
      {nullptr, "Warm", "Boolean", 0, KOVA_FIELD, KOVA_FIELD, offsetof(Gauge, isWarm), nullptr, {}}};
  // A handler for the event of the same moment as the `open` callback. Opening therefore leaves
  // two entries, "open" and then "Open-event". The plus sign turns the lambda into a plain
  // function pointer, which the cast needs.
  static KOVAeventInstance handlers[] = {
      {"Open", reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*) { Log("Open-event"); })}};
  // Blanks whatever was in the record, flags included, before the fields are set. The behaviour is
  // given by address, so callbacks that a test adds later are found as well.
  gauge = {};
  gauge.version = 9, gauge.name = "Gauge", gauge.dataSize = sizeof(Gauge), gauge.behaviour = &behaviour;
  gauge.properties = fields, gauge.propertyCount = 3;
  gauge.eventInstances = handlers, gauge.eventInstanceCount = 1;
}

// Goes through the steps of loading one plug-in. `currentPlugin` is set only while the records are
// entered, and the classes are built after it is null again. The exports go first because records
// of version 1 name their functions by index into them. A null among the records is allowed.
void Register(std::initializer_list<KOVAcontrol*> records, KOVAexport* exports = nullptr) {
  currentPlugin = &Registered().plugins.emplace_front();
  RegisterPluginExports(exports);
  for (KOVAcontrol* each : records) PluginRegisterControl(each);
  currentPlugin = nullptr;
  BuildRegisteredPluginClasses();
}

// Makes the test fixture usable as an ordinary object inside a child. The constructor calls SetUp,
// as the test framework would do, and the empty TestBody is there because the framework's base
// class requires one. TearDown isn't called by a destructor here; InWindow does it.
class Host : public ControlWindow {
 public:
  Host() { SetUp(); }
  void TestBody() override {}
  // Bounds are given as top, left, bottom, right: {20, 30, 40, 80} covers x from 30 to 80 and y
  // from 20 to 40, so the point 35, 25 used below lies inside. Making and adding are separate
  // steps; the focus test uses them singly.
  Object Place(RuntimeClass* itsClass, const Rect& bounds, const char* name) {
    Object made = Make(itsClass, bounds);
    Add(made, name);
    return made;
  }
  using ControlWindow::Add, ControlWindow::ColorAt, ControlWindow::Make, ControlWindow::Post, ControlWindow::PostClick,
      ControlWindow::PostKey, ControlWindow::TearDown, ControlWindow::Yield, ControlWindow::window;
  std::string Does() {  // what the posted input brings about
    // Drops what the preparation logged. The log is left filled afterwards, so a test can go on to
    // look at `calls` itself.
    calls.clear();
    Yield();
    return calls;
  }
};

// Describe has to come before Register, which hands over the filled record. The window is taken
// down inside the child, and the parent then expects both a status of 0 and no error text, so a
// message alone is enough to fail a test.
void InWindow(const std::function<void(Host&)>& run) {
  Ended ended = InChild([&] {
    RuntimeInit();
    RuntimeInitExternalClasses();
    Describe();
    Register({&gauge});
    Host host;
    run(host);
    host.TearDown();
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.errors, "");
}
RuntimeClass* Gauges() { return PluginGetClassRef("Gauge"); }

TEST(PluginControls, LiveLikeBuiltInOnes) {
  InWindow([](Host& host) {
    // The plug-in's data begin right behind the built-in control structure. Registration writes
    // this offset into the record, and KOVA_DATA is given the record to find the data.
    EXPECT_EQ(gauge.dataOffset, static_cast<int32_t>(sizeof(RuntimeControl)));
    // An application's subclass has the same record.
    Object control = host.Place(Subclass("MyGauge", FindPluginClass("gauge")), {20, 30, 40, 80}, "One");
    // The whole life up to the first drawing, in order: the data are set up before the control
    // opens, the callback comes before the event, and drawing comes last.
    EXPECT_EQ(calls, "construct open Open-event redraw ");
    EXPECT_EQ(host.ColorAt(39, 30), 0xFF0000u);
    EXPECT_NE(host.ColorAt(41, 30), 0xFF0000u);

    calls.clear();
    // Both properties invalidate, yet a single redraw follows, since drawing waits until the
    // window gets its turn. The value 20 then fills columns 30 to 49, which is why column 49 is
    // looked at.
    EXPECT_TRUE(KOVASetPropValueInt(control.get(), "Value", 20));
    EXPECT_TRUE(KOVASetPropValueDouble(control.get(), "Factor", 1.25));
    EXPECT_EQ(KOVA_DATA(Gauge, control.get(), &gauge)->factor, 1.25);
    EXPECT_EQ(host.Does(), "redraw ");
    EXPECT_EQ(host.ColorAt(49, 30), 0xFF0000u);
    EXPECT_TRUE(KOVASetPropValueUInt8(control.get(), "Warm", 1));
    EXPECT_EQ(host.Does(), "") << "that isn't seen";

    // State changes are told at once, without a turn of the event loop: 8 for the position, 2 for
    // being enabled, 4 for being visible. The new position 31 must differ from the old one, 30.
    ctlPosSetter(control.get(), 0, 31);
    controlEnabledSetter(control.get(), 0, 0);
    ControlVisibleSetter(control.get(), 0, 0);
    EXPECT_EQ(calls, "state 8 state 2 state 4 ");
    calls.clear();
    // Closing logs "close". The test's own reference still holds the object then, and only giving
    // it up lets "destruct" follow.
    ControlClose(control.get());
    control = {};
    EXPECT_EQ(calls, "close destruct ") << calls;
  });
}

TEST(PluginControls, LookActiveAsTheirWindowOrAlways) {
  for (const bool follows : {true, false})
    InWindow([follows](Host& host) {
      const Object control = host.Place(Gauges(), {20, 30, 40, 80}, "One");
      controlAutoDeactivateSetter(control.get(), 0, follows);
      auto post = [&](Input::Kind kind) {
        TheDisplay().Post({.kind = kind});
        return host.Does();
      };
      // A control that follows its window is told of state 1 and redrawn when the window changes;
      // one that doesn't hears nothing.
      const std::string told = follows ? "state 1 redraw " : "";
      EXPECT_EQ(post(Input::kDeactivated), told);
      EXPECT_EQ(KOVAGetControlEnabled(control.get()), !follows);
      EXPECT_EQ(post(Input::kActivated), told);
      // The window has to be inactive for the next step. Only then does switching the setting
      // change how the control looks: one that followed becomes enabled, one that didn't becomes
      // disabled, and each is told once.
      post(Input::kDeactivated);
      calls.clear();
      controlAutoDeactivateSetter(control.get(), 0, !follows);
      EXPECT_EQ(calls, "state 1 ") << "changed at run time";
      EXPECT_EQ(KOVAGetControlEnabled(control.get()), follows);
    });
}

TEST(PluginControls, HearOfInputInPlacesOfTheWindow) {
  InWindow([](Host& host) {
    Object control = host.Place(Gauges(), {20, 30, 40, 80}, "One");
    host.Post(Input::kMove, 35, 25);
    // The places are those of the window. Counted from the control's own corner, the point would
    // have been 5, 5.
    EXPECT_EQ(host.Does(), "enter move 35 25 ");
    // Pressed inside, then moved and released at 150, 90, which is outside the control. Because
    // the click was answered with 1, drag and up still go to it. Other entries may lie between
    // these, so only the start is compared exactly.
    host.Post(Input::kDown, 35, 25);
    host.Post(Input::kMove, 150, 90);
    host.Post(Input::kUp, 150, 90);
    const std::string pressed = host.Does();
    EXPECT_TRUE(pressed.starts_with("click 35 25 ")) << pressed;
    EXPECT_NE(pressed.find("drag 150 90 "), pressed.npos) << pressed;
    EXPECT_NE(pressed.find("up 150 90 "), pressed.npos) << pressed;

    KOVASetControlFocus(control.get(), 1);
    EXPECT_TRUE(KOVAGetControlFocus(control.get()));
    // A key is told as one whole code point: é is U+00E9, or 233, and 𝄞 is U+1D11E, or 119070. The
    // second lies beyond 16 bits and must not arrive as two halves.
    TheDisplay().Post({.kind = Input::kKey, .key = 0, .text = "é"});
    TheDisplay().Post({.kind = Input::kKey, .key = 0, .text = "𝄞"});
    EXPECT_EQ(host.Does(), "key 233 key 119070 ");
    // From here on the callbacks refuse what they are asked. The refused key must not come back to
    // the control by another way; 107 is the letter k.
    answer = 0;
    TheDisplay().Post({.kind = Input::kKey, .held = Input::kControl, .key = 'k', .text = "k"});
    EXPECT_EQ(host.Does(), "key 107 ") << "once, though nobody takes it";
    // Only the first call takes the focus away. The second finds it gone already and adds no
    // further "lost".
    KOVASetControlFocus(control.get(), 0);
    KOVASetControlFocus(control.get(), 0);
    EXPECT_EQ(calls, "key 107 lost ");

    // `answer` is still 0, so the click is refused and the moves that follow are not told as
    // drags.
    host.Post(Input::kDown, 35, 25);
    host.Post(Input::kMove, 36, 25);
    host.Post(Input::kUp, 36, 25);
    EXPECT_EQ(host.Does().find("drag"), std::string::npos) << "it doesn't follow the mouse";
  });
}

// A control without a rectangle has fewer events than others: its own ones lie where theirs do.
TEST(PluginControls, HearOfNoEventThatTheirSuperclassLacks) {
  InWindow([](Host& host) {
    static KOVAevent events[12];
    // A list, because its elements never move. The records keep the result of c_str, and a growing
    // vector would move its strings and leave those pointers dangling. The names run from Own0 to
    // Own11.
    std::list<std::string> declarations;
    for (KOVAevent& each : events)
      each.declaration = declarations.emplace_back("Own" + std::to_string(declarations.size()) + "()").c_str();
    static KOVAcontrol bare{};
    bare.version = 9, bare.name = "Bare", bare.flags = kControlIsControl, bare.behaviour = &behaviour;
    bare.dataSize = sizeof(Gauge), bare.events = events, bare.eventCount = 12;
    Register({&bare});
    RuntimeClass* const made = Subclass("MyBare", FindPluginClass("Bare"));
    // Registration has given each event a hook with its index in the class's event table. Every
    // one of the twelve places gets the same handler, so a built-in event sent to any of them by
    // mistake would show in the log.
    for (const KOVAevent& each : events)
      made->events[static_cast<const ObjectHook*>(each.event)->index].code =
          reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*) { Log("own-event"); });
    const Object control = host.Place(made, {20, 30, 40, 80}, "One");
    // Input that would raise events in a control with a rectangle. The callbacks must still be
    // called, while no handler of the control's own events may run.
    host.PostClick(35, 25);
    TheDisplay().Post({.kind = Input::kWheel, .x = 85, .y = 105, .wheelY = 1});
    EXPECT_TRUE(host.Does().starts_with("enter move 35 25 click 35 25 ")) << calls;
    DisplayObjectContextualMenu(control.get(), 35, 25);
    EXPECT_EQ(calls.find("own-event"), std::string::npos) << calls;
  });
}

// Each callback may close the window and drop the control.
TEST(PluginControls, OutliveWhateverTheirCallbacksDo) {
  // One child for each callback, named as it is logged. The input below is chosen so that each of
  // these is reached at least once.
  for (const char* callback : {"redraw", "click", "drag", "up", "gained", "lost", "key", "open", "close", "enter",
                               "exit", "move", "state", "wheel"}) {
    SCOPED_TRACE(callback);
    InWindow([&](Host& host) {
      // Set before the controls are placed, since some callbacks already come while they are
      // added. Two controls are used so that the window may vanish while there is another one to
      // deal with.
      fatal = callback;
      end = [&] { RuntimeCloseWindow(host.window); };
      host.Place(Gauges(), {20, 30, 40, 80}, "One");
      host.Place(Gauges(), {60, 30, 80, 80}, "Two");
      // Yields after each input, so that the next one meets whatever the callback has left,
      // possibly a window already closed.
      auto post = [&](Input::Kind kind, int x, int y) { host.Post(kind, x, y), host.Yield(); };
      post(Input::kMove, 35, 25), post(Input::kDown, 35, 25), post(Input::kMove, 37, 26), post(Input::kUp, 37, 26);
      TheDisplay().Post({.kind = Input::kWheel, .x = 85, .y = 105, .wheelY = 1});
      for (const char* each : {"One", "Two"}) {
        // Looked up by name each time. A reference held by the test would keep the control alive
        // and hide the case where a callback makes it disappear.
        KOVASetControlFocus(ControlNamed(host.window, each).get(), 1);
        TheDisplay().Post({.kind = Input::kKey, .key = 0, .text = "a"});
        host.Yield();
      }
      // Disabling brings "state", and the move after it, to a place outside both controls, brings
      // "exit".
      if (const Object one = ControlNamed(host.window, "One")) controlEnabledSetter(one.get(), 0, 0);
      post(Input::kMove, 150, 140);
      // Nothing else here closes the window, so this starts the first closing. Its callback then
      // closes the same window again from within.
      if (std::string_view(callback) == "close") RuntimeCloseWindow(host.window);
      // Log empties `end` when the chosen callback comes, so a function still in it means that the
      // input never reached that callback.
      EXPECT_FALSE(end) << "it was never called";
      host.Yield();
    });
  }
}

TEST(PluginControls, ShowTheFocusWhereAnotherControlCanTakeIt) {
  for (const bool hasRival : {false, true})
    InWindow([&](Host& host) {
      // The record is already registered, but the flag is set before any control is made.
      gauge.flags = kControlShowsFocusRing;
      const Object first = host.Make(Gauges(), {20, 30, 40, 80}), second = host.Make(Gauges(), {60, 30, 80, 80});
      // A width of 0 leaves no red bar, so a changed colour at the upper edge can come only from
      // the focus being shown.
      KOVA_DATA(Gauge, first.get(), &gauge)->value = 0;
      // The second control always exists, but only one that is in the window can take the focus
      // from the first.
      if (hasRival) host.Add(second, "Two");
      host.Add(first, "One");
      const uint32_t before = host.ColorAt(50, 20);
      KOVASetControlFocus(first.get(), 1);
      host.Yield();
      EXPECT_EQ(host.ColorAt(50, 20) != before, hasRival);
    });
}

TEST(PluginControls, AreDrawnIntoPictures) {
  InWindow([](Host& host) {
    const Object control = host.Place(Gauges(), {20, 30, 40, 80}, "One");
    const Object picture = Object::Adopt(newPicture(100, 50, 32));
    const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
    // Drawn with its corner at 5, 7. The bar of 10 fills columns 5 to 14, and the height of 20
    // fills rows 7 to 26. Column 15 and row 27 must stay white, the latter although Draw asks for
    // a height of 500.
    RuntimeControlDrawInto(control.get(), graphics.get(), 5, 7);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 5, 7), 0xFF0000u);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 14, 26), 0xFF0000u);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 15, 7), 0xFFFFFFu);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 5, 27), 0xFFFFFFu) << "below it";
    // Static, as the callback below can't capture anything if it is to be a plain function
    // pointer. It holds the graphics object beyond the callback.
    static Object kept;
    behaviour.drawOffscreen = [](RuntimeObject*, RuntimeObject* given) {
      graphicsForeColorSetter(given, 0, 0x00FF00);
      RuntimeGraphicsFillRect(given, 0, 0, 3, 3);
      kept = Object(given);
    };
    RuntimeControlDrawInto(control.get(), graphics.get(), 50, 7);
    // Drawing with the kept object after the callback has returned must change nothing. The
    // callback's own square covers columns 50 to 52; this one would reach to 59, so column 53
    // tells the two apart.
    RuntimeGraphicsFillRect(kept.get(), 0, 0, 10, 10);
    kept = {};
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 52, 9), 0x00FF00u);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 53, 9), 0xFFFFFFu) << "the drawing is over";
  });
}

TEST(PluginControls, HaveIdleTimeThatNeverBeginsAgain) {
  InWindow([](Host& host) {
    // The first call runs the event loop three times from within. An idle call begun in there
    // would log "idle idle" instead of "idle over". The condition holds in the first call alone,
    // since the log has more in it later.
    behaviour.idle = [](RuntimeObject*) {
      Log("idle");
      if (calls == "idle ")
        for (int i = 0; i < 3; ++i) RuntimeDoEvents(nullptr, 200);
      Log("over");
    };
    host.Place(Gauges(), {20, 30, 40, 80}, "One");
    calls.clear();
    // Stops at 20 characters, the length of two complete "idle over " entries, or after 100 rounds
    // if they never come.
    for (int i = 0; i < 100 && calls.size() < 20; ++i) RuntimeDoEvents(nullptr, 15);
    EXPECT_TRUE(calls.starts_with("idle over idle over ")) << calls;
  });
}
// Only the addresses of this function and the next are compared. Different bodies keep them from
// being merged into one.
int32_t Twice(RuntimeObject*, int32_t value) { return 2 * value; }
int32_t Thrice(RuntimeObject*, int32_t value) { return 3 * value; }

TEST(PluginControls, OfVersion1AreConverted) {
  InWindow([](Host& host) {
    // The last number is the offset of the property in the control's data. An Integer at 8 takes
    // bytes 8 to 11, which just fits the 12 bytes the record asks for.
    static KOVAproperty1 level{nullptr, "Level", "Integer", 0, 8};
    static KOVAexport exports[] = {{}, {nullptr, reinterpret_cast<RuntimeFunction>(Twice), nullptr}};
    // The leading number is an index into the exports: 1 finds Twice behind the blank first entry.
    // The method with -1 has no function, and registering it must do no harm.
    static KOVAmethodDefinition1 methods[] = {{1, "Twice(value As Integer) As Integer"}, {-1, "None()"}};
    static KOVAcontrol1 old{};
    old.version = 1, old.name = "OldGauge", old.dataSize = 12;
    old.properties = &level, old.propertyCount = 1, old.methods = methods, old.methodCount = 2;  // no behaviour
    Register({reinterpret_cast<KOVAcontrol*>(&old)}, exports);
    EXPECT_EQ(old.dataOffset, gauge.dataOffset);
    const Object control = host.Place(PluginGetClassRef("OldGauge"), {20, 30, 40, 80}, "Old");
    EXPECT_TRUE(KOVASetPropValueInt(control.get(), "Level", 77));
    EXPECT_EQ(*reinterpret_cast<int32_t*>(KOVA_DATA(char, control.get(), &old) + 8), 77);
    EXPECT_EQ(KOVALoadObjectMethod(control.get(), "Twice(value As Integer) As Integer"),
              reinterpret_cast<RuntimeFunction>(Twice));
    // The record has no behaviour at all, so press and release go to a control without a single
    // callback. The child only has to end normally.
    host.Post(Input::kDown, 35, 25);
    host.Post(Input::kUp, 35, 25);
    host.Yield();
  });
}

TEST(PluginControls, OfOneNameAreTheLaterOne) {
  // Sets up the runtime itself, since neither a window nor the gauge is needed. Only the status is
  // compared.
  Ended ended = InChild([] {
    RuntimeInit();
    RuntimeInitExternalClasses();
    static KOVAmethodDefinition one{reinterpret_cast<RuntimeFunction>(Twice), nullptr, "Grow(n As Integer) As Integer",
                                    nullptr},
        other{reinterpret_cast<RuntimeFunction>(Thrice), nullptr, "Grow(n As Integer) As Integer", nullptr};
    static KOVAcontrolBehaviour first{}, second{};
    first.construct = [](RuntimeObject*) { Log("first"); };
    second.construct = [](RuntimeObject*) { Log("second"); };
    // Four cases: two names that differ only in case, a name that a built-in class already has,
    // and a version that isn't supported. The null at the end of the list is a fifth.
    static KOVAcontrol dial{}, again{}, taken{}, unknown{};
    dial.version = again.version = taken.version = 9, unknown.version = 2;
    dial.name = "Dial", again.name = "DIAL", taken.name = "Date", unknown.name = "Unknown";
    dial.behaviour = &first, again.behaviour = &second;
    dial.methods = &one, again.methods = &other;
    dial.methodCount = again.methodCount = 1;
    again.flags = kControlIsControl;
    Register({&dial, &again, &taken, &unknown, nullptr});
    const Object made = Object::Adopt(PluginNewInstance("dial"));
    EXPECT_EQ(calls, "second ");
    // The later record's flag asks for a control without a rectangle. This shows that the class as
    // a whole comes from that record and isn't mixed with the earlier one.
    EXPECT_FALSE(ObjectIsa(made.get(), RectControlClass()));
    EXPECT_EQ(RuntimeLookupPluginEntrypoint(string("Dial.Grow(n As Integer) As Integer").storage()),
              reinterpret_cast<RuntimeFunction>(Thrice));
    // The built-in class keeps its name: an instance is made, but no control record belongs to it.
    EXPECT_FALSE(ControlRecordOf(Object::Adopt(PluginNewInstance("Date")).get()));
    EXPECT_FALSE(PluginNewInstance("Unknown"));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

// ---- What plug-ins ask of any control ----

using AnyControl = ControlWindow;

TEST_F(AnyControl, TellsPluginsAboutItself) {
  const Object outer = Make(LookupObjectDefinition(CanvasClass()), {20, 30, 120, 180});
  // A canvas must be willing to take the focus for the focus checks below.
  Instance<CanvasControl>(outer.get())->acceptFocus = 1;
  KOVArect place{};
  // `place` is not written again until the end of the test, where 180 must still be in it.
  PluginGetControlBounds(outer.get(), &place);
  EXPECT_EQ(place.right, 180) << "it has no pane yet";
  EXPECT_TRUE(KOVAGetControlEnabled(outer.get()) && GetControlVisible(outer.get()));
  EXPECT_FALSE(GetTabPanelVisible(outer.get()) || KOVAGetControlGraphics(outer.get()) ||
               KOVAGetControlParent(outer.get()) || KOVAGetControlHandle(outer.get()));
  Add(outer, "Outer");
  // Lies wholly inside the outer control's rectangle, and so becomes its child when added.
  const Object inner = Make(LookupObjectDefinition(PopupMenuClass()), {40, 40, 60, 120});
  Add(inner, "Inner");

  EXPECT_EQ(string::Adopt(KOVAGetControlName(inner.get())).Bytes(), "Inner");
  EXPECT_EQ(KOVAGetControlParent(inner.get()), outer.get());
  EXPECT_FALSE(KOVAGetControlParent(outer.get()));
  EXPECT_EQ(getControlWindow(inner.get()), window);
  EXPECT_TRUE(KOVAGetControlHandle(inner.get()));
  EXPECT_TRUE(KOVAGetControlEnabled(inner.get()) && GetTabPanelVisible(inner.get()));
  // The inner control's own setting isn't touched: it counts as hidden because its parent is. The
  // 2 afterwards shows that any value other than 0 means visible.
  SetControlVisible(outer.get(), 0);
  EXPECT_FALSE(GetControlVisible(inner.get()));
  SetControlVisible(outer.get(), 2);
  EXPECT_TRUE(GetControlVisible(inner.get()));

  KOVASetControlFocus(outer.get(), 1);
  KOVASetControlFocus(inner.get(), 0);
  EXPECT_TRUE(KOVAGetControlFocus(outer.get())) << "the other one never had it";
  KOVASetControlFocus(outer.get(), 0);
  EXPECT_FALSE(KOVAGetControlFocus(outer.get()));

  Yield();
  const Object graphics = Object::Adopt(KOVAGetControlGraphics(outer.get()));
  graphicsForeColorSetter(graphics.get(), 0, 0xFF0000);
  // The first square is seen after the event loop had its turn. The second, in another colour,
  // must be seen without one, through KOVARefreshWindow alone.
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 5, 5);
  Yield();
  EXPECT_EQ(ColorAt(30, 20), 0xFF0000u);
  graphicsForeColorSetter(graphics.get(), 0, 0x0000FF);
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 5, 5);
  KOVARefreshWindow(KOVAGetWindowHandle(window));
  EXPECT_EQ(ColorAt(30, 20), 0x0000FFu) << "it is seen at once";
  const Object picture = Object::Adopt(newPicture(200, 100, 32));
  const Object onPicture = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  DrawOffscreenMacControl(onPicture.get(), KOVAGetControlHandle(inner.get()));
  int32_t drawn = 0;
  // Counts the pixels that aren't white along row 50, which runs through the inner control's rows
  // 40 to 60.
  for (int32_t x = 0; x < 200; ++x) drawn += graphicsPixelGetter(onPicture.get(), x, 50) != 0xFFFFFF;
  EXPECT_GT(drawn, 1);
  // The most extreme origins there are: adding a position to them must not bring the call down.
  KOVASetGraphicsOrigin(onPicture.get(), INT32_MIN, INT32_MAX);
  DrawOffscreenMacControl(onPicture.get(), KOVAGetControlHandle(inner.get()));  // out of sight

  RuntimeComboBoxAddRow(inner.get(), string("Row").storage());
  EXPECT_TRUE(KOVAGetPopupMenuHandle(inner.get()));
  KOVAReleasePopupMenuHandle(inner.get());
  EXPECT_FALSE(KOVAGetPopupMenuHandle(outer.get()));
  KOVARefreshWindow(this);  // which is no window

  // A control inside an embedded container must name the window around it, not the container that
  // it was added to.
  const Object container = Object::Adopt(PluginNewInstance("ContainerControl"));
  EmbedWithin(container.get(), window, 10, 10, 100, 50);
  const Object inside = Object::Adopt(WindowAllocateObject(container.get(), inner.get()->runtimeClass));
  WindowAddControl(container.get(), string("Inside").storage(), inside.get());
  EXPECT_EQ(getControlWindow(inside.get()), window);

  // Passed in place of a control, the window must leave the rectangle as it was.
  PluginGetControlBounds(window, &place);
  EXPECT_EQ(place.right, 180) << "a window counts as Nil";
  EXPECT_FALSE(KOVAGetWindowHandle(inner.get()) || getControlWindow(window) || KOVAGetControlName(nullptr));
}
}  // namespace
}  // namespace qz
