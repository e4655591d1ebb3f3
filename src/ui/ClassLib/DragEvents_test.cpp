/*
 * Tests where a drag goes, which events it fires in what order, and what is dropped. The handlers
 * of the window and the canvases write to one string, events, which the tests compare; refused and
 * happens let a test choose an answer or act inside a handler. Input is posted to a display in
 * memory and handled during Yield, so a test posts first, yields, then reads the log.
 * DropsOnAScreen uses an X server instead, with another program as the source of the drag.
 */
#include "ui/ClassLib/DragEvents.h"

#include <map>
#include <set>

#include "application/mainloop.h"
#include "controls/Canvas.h"
#include "controls/ContainerControl.h"
#include "files/FolderItem.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/ui/DragItem.h"
#include "support/ControlWindow.h"
#include "support/OtherProgram.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "text/editControl.h"
#include "text/runEditControl.h"
#include "ui/Drag.h"

namespace qz {
namespace {
// An entry reads like "inner.over10,15@10,15 ": name, event, pointer, then the item's place. It
// ends with a space, so the strings expected below do too.
std::string events;
std::set<std::string> refused;                         // events that answer True
std::map<std::string, std::function<void()>> happens;  // in an event, once
std::function<void(RuntimeObject* window)> pressed;    // in the window's MouseDown

// Logs first, then runs the action from happens, then looks in refused. An action can therefore
// still change the answer of its own event, and what it logs comes after that event. An object
// that isn't a control is called "window", a container included.
uint8_t Note(RuntimeObject* self, const std::string& what, const std::string& details = "") {
  const std::string name = AsControl(self) ? std::string(Bytes(AsControl(self)->name)) : "window";
  const std::string event = name + "." + what;
  events += event + details + " ";
  // The entry leaves the map before its action runs, so an action that handles further events
  // can't start itself again.
  if (auto found = happens.find(event); found != happens.end()) happens.extract(found).mapped()();
  return refused.contains(event);
}
std::string Contents(RuntimeObject* item) {
  std::string all;
  do {
    all += Bytes(string::Adopt(dragItemTextGetter(item, 0)).GetUTF8String().storage());
    all += DragItemFolderItemAvailable(item) ? "+file" : "";
  } while (DragItemNextItem(item));
  return "(" + all + ")";
}
// The item's own corner, which differs from the pointer where an item was grabbed away from its
// corner, as in over20,20@10,10.
std::string Place(RuntimeObject* item) {
  return "@" + std::to_string(dragItemDropLeft(item, 0)) + "," + std::to_string(dragItemDropTop(item, 0));
}

template <class Hooks>
std::vector<HandledEvent> Handlers(const Hooks& hooks) {
  return {On(hooks.DragEnter, [](RuntimeObject* self, RuntimeObject*, int32_t) { return Note(self, "enter"); }),
          On(hooks.DragOver,
             [](RuntimeObject* self, int32_t x, int32_t y, RuntimeObject* item, int32_t) {
               return Note(self, "over", std::to_string(x) + "," + std::to_string(y) + Place(item));
             }),
          On(hooks.DragExit, [](RuntimeObject* self, RuntimeObject*, int32_t) { Note(self, "exit"); }),
          On(hooks.DropObject, [](RuntimeObject* self, RuntimeObject* item, int32_t) {
            Note(self, "drop", Place(item) + Contents(item));
          })};
}

// A window whose upper half has canvases; all listen, and accept nothing yet.
class Drops : public ControlWindow {
 protected:
  void SetUp() override {
    std::vector<HandledEvent> handlers = Handlers(WindowHooks);
    handlers.push_back(On(WindowHooks.MouseDown, [](RuntimeObject* self, int32_t, int32_t) -> uint8_t {
      // The class is made once and serves later tests too, so its handler looks up pressed at the
      // time of the click.
      if (pressed) pressed(self);
      return 1;
    }));
    static RuntimeClass* const itsClass = Subclass("DropWindow", WindowBaseClass(), handlers);
    Open(NewDisplay(), itsClass);
    // A Rect is top, left, bottom, right. So outer is 100 wide and 75 high: 90,30 lies in outer,
    // 150,30 in the window alone.
    outer = AddCanvas("outer", {0, 0, 75, 100});
    inner = AddCanvas("inner", {20, 20, 60, 60});
    events.clear();
  }
  void TearDown() override {
    // Functions left here may refer to locals of a test that has ended, so they go before the last
    // input and the closing of the window can fire events.
    refused.clear(), happens.clear(), pressed = nullptr;
    outer = inner = Object();
    Post(Input::kDragLeave, 0, 0);
    ControlWindow::TearDown();
  }
  virtual std::unique_ptr<Display> NewDisplay() { return NewMemoryDisplay(400, 300); }
  Object AddCanvas(const char* name, const Rect& bounds) {
    static RuntimeClass* const canvas = Subclass("DropCanvas", CanvasClass(), Handlers(ComponentHooks));
    const Object made = Make(canvas, bounds);
    Add(made, name);
    return made;
  }
  // Another program's drag.
  std::string DragText(int x, int y, bool drops = true) {
    events.clear();
    TheDisplay().SetClipboard({{"text/plain", "words"}}, Exchange::kDrag);
    Post(Input::kDragOver, x, y);
    // Without a drop the drag stays over the window, so the next input may begin with the exit of
    // its last target.
    if (drops) Post(Input::kDrop, x, y);
    Yield();
    return events;
  }
  Object outer, inner;
};

TEST_F(Drops, GoToTheInnermostThatAcceptsThem) {
  const TestFolder folder;
  const std::string files = "file://" + folder.Write("a.txt", "") + "\r\n";
  controlAcceptTextDrop(outer.get());
  controlAcceptFileDrop(inner.get(), string("????").storage());
  // The drop asks once more with an over of its own, hence two of them, and the exit comes before
  // the drop.
  EXPECT_EQ(DragText(30, 30),
            "outer.enter outer.over30,30@30,30 outer.over30,30@30,30 outer.exit outer.drop@30,30(words) ");
  EXPECT_EQ(DragText(150, 30), "") << "the window accepts nothing";
  formAcceptTextDrop(window);
  EXPECT_EQ(DragText(150, 30, false), "window.enter window.over150,30@150,30 ");
  events.clear();
  // The drag from above still hovers over the window, which therefore gets its exit first.
  Post(Input::kDragOver, 90, 30), Post(Input::kDragLeave, 0, 0);
  Yield();
  EXPECT_EQ(events, "window.exit outer.enter outer.over90,30@90,30 outer.exit ");

  events.clear();
  TheDisplay().SetClipboard({{"text/uri-list", files}}, Exchange::kDrag);
  // Two visits to inner: 30,35 is 10,15 inside it. Then 10,10 lies in outer, which takes no files,
  // so inner is left. The drop at 59,59 enters it again at 39,39, its last pixel.
  Post(Input::kDragOver, 30, 35), Post(Input::kDragOver, 10, 10), Post(Input::kDrop, 59, 59);
  Yield();
  EXPECT_EQ(events,
            "inner.enter inner.over10,15@10,15 inner.exit "
            "inner.enter inner.over39,39@39,39 inner.exit inner.drop@39,39(+file) ");

  const Object above = AddCanvas("above", {20, 20, 60, 60});
  controlAcceptTextDrop(above.get());
  EXPECT_EQ(DragText(30, 30, false).substr(0, 12), "above.enter ");
}

TEST_F(Drops, DontReachWhatHasRefusedThem) {
  controlAcceptTextDrop(inner.get());
  controlAcceptTextDrop(outer.get());
  // A True from either event is enough to stop the drop. The overs still come after a refused
  // enter, and outer, which would take the text, isn't asked instead.
  for (const char* event : {"inner.enter", "inner.over"}) {
    refused = {event};
    EXPECT_EQ(DragText(30, 30), "inner.enter inner.over10,10@10,10 inner.over10,10@10,10 inner.exit ") << event;
  }
  happens["inner.over"] = [] { refused.clear(); };
  EXPECT_TRUE(DragText(30, 30).ends_with("drop@10,10(words) ")) << "the last answer counts";
}

TEST_F(Drops, EndWhereAHandlerClosesTheTarget) {
  const char* const kEvents[] = {"enter", "over", "exit"};
  for (const char* event : kEvents) {
    // The last round closed its target, so each needs a new one. The point 10,100 lies in it,
    // below outer.
    const Object target = AddCanvas("target", {80, 0, 150, 200});
    controlAcceptTextDrop(target.get());
    happens[std::string("target.") + event] = [&] { ControlClose(target.get()); };
    EXPECT_EQ(DragText(10, 100).find("drop"), std::string::npos) << event;
    // Shows that the closing handler did run; without this, a drag that missed the target would
    // pass as well.
    EXPECT_TRUE(happens.empty()) << event;
  }
  for (const char* event : kEvents) {
    TearDown(), SetUp();
    controlAcceptTextDrop(inner.get());
    happens[std::string("inner.") + event] = [&] { RuntimeCloseWindow(window); };
    EXPECT_EQ(DragText(30, 30).find("drop"), std::string::npos) << event;
    EXPECT_TRUE(happens.empty()) << event;
  }
}

TEST_F(Drops, WaitForNoAnswer) {
  controlAcceptTextDrop(inner.get());
  // The posted drop arrives while inner.enter is still handling events of its own. As it hasn't
  // answered yet, the drag ends with an exit and no drop, and "answers" comes last. The second
  // drag shows that nothing of this stays behind.
  happens["inner.enter"] = [] {
    for (int i = 0; i < 5; ++i) ModalEvents(false);  // as a dialog does
    events += "answers ";
  };
  EXPECT_EQ(DragText(30, 30), "inner.enter inner.exit answers ");
  EXPECT_TRUE(DragText(30, 30).ends_with("drop@10,10(words) "));
}

TEST_F(Drops, ComeAfterDragHasReturned) {
  controlAcceptTextDrop(inner.get());
  formAcceptTextDrop(window);
  const uint32_t plain = ColorAt(21, 21);
  uint32_t atHome = 0, back = 0;
  pressed = [&](RuntimeObject* self) {
    // Pressed at 150,100, the item is held 10,10 from its corner. With the pointer at 40,40 the
    // corner is at 30,30, which in inner, at 20,20, gives over20,20@10,10.
    const Object item = Object::Adopt(formNewDragItem(self, 140, 90, 20, 10));
    dragItemTextSetter(item.get(), 0, string("words").storage());
    // Handles the posted input itself and returns at the release. That "returned" precedes the
    // drop in the log proves that the event waits for the main loop.
    DragItemDrag(item.get());
    events += "returned ";
  };
  // Reads the color from within the input queue, between two moves, as the code below Yield gets
  // no turn until the drag is over.
  auto look = [&](uint32_t& color) {
    TheDisplay().Post({.kind = Input::kCall, .call = [&] { color = ColorAt(21, 21); }});
  };
  Post(Input::kMove, 150, 100), Post(Input::kDown, 150, 100), Post(Input::kMove, 40, 40);
  look(atHome);
  Post(Input::kMove, 250, 100), Post(Input::kMove, 40, 40);
  look(back);
  Post(Input::kUp, 40, 40);
  Yield();
  EXPECT_TRUE(events.ends_with("inner.over20,20@10,10 inner.exit returned inner.drop@10,10(words) ")) << events;
  EXPECT_EQ(atHome, plain) << "it hasn't left its window yet";
  EXPECT_EQ(back, theme::kHighlight);
  EXPECT_EQ(ColorAt(21, 21), plain);
}

TEST_F(Drops, AreMarkedOverWhatIsDrawn) {
  controlAcceptTextDrop(inner.get());
  const uint32_t plain = ColorAt(22, 22);
  DragText(30, 30, false);
  // Draws the pane again under the hovering drag, which must not wipe out the mark.
  View(window)->window->InvalidatePane();
  Yield();
  // The mark is a frame three pixels wide inside the canvas: 20 to 22 at the left and top, 57 to
  // 59 at the right and bottom. Both 23,23 and 19,30 stay as they were.
  EXPECT_EQ(ColorAt(20, 20), theme::kHighlight);
  EXPECT_EQ(ColorAt(59, 22), theme::kHighlight);
  EXPECT_EQ(ColorAt(22, 57), theme::kHighlight);
  EXPECT_EQ(ColorAt(23, 23), plain);
  EXPECT_EQ(ColorAt(19, 30), plain);
  refused = {"inner.over"};
  DragText(31, 30, false);
  EXPECT_EQ(ColorAt(20, 20), plain) << "nothing would drop there";
}

TEST_F(Drops, OfTextsGoIntoEditFieldsUnlessRefused) {
  const TestFolder folder;
  const std::string files = "file://" + folder.Write("a.txt", "") + "\r\n";
  static RuntimeClass* const fields = Subclass("DropField", EditClass(), Handlers(ComponentHooks));
  const Object field = Make(fields, {100, 0, 140, 200});
  Add(field, "field");
  auto text = [&] { return PaneOf<EditControl>(field.get())->GetText(kUTF8); };
  // No call makes the field accept text, yet it takes it by itself; a True from its DragOver keeps
  // the words out.
  refused = {"field.over"};
  DragText(20, 110);
  EXPECT_EQ(text().Bytes(), "");
  refused.clear();
  // The field inserts the words itself, so its DropObject doesn't fire.
  EXPECT_EQ(DragText(20, 110).find("drop"), std::string::npos);
  EXPECT_EQ(text().Bytes(), "words");

  controlAcceptFileDrop(field.get(), string("????").storage());
  events.clear();
  TheDisplay().SetClipboard({{"text/uri-list", files}}, Exchange::kDrag);
  Post(Input::kDrop, 20, 110);
  Yield();
  EXPECT_TRUE(events.ends_with("field.drop@20,10(+file) ")) << events;
  EXPECT_EQ(text().Bytes(), "words");
}

// File managers offer the files' addresses as a text, too.
TEST_F(Drops, OfFilesBringNoTextWhereFilesAreAccepted) {
  const TestFolder folder;
  const std::string path = folder.Write("a.txt", ""), file = "file://" + path + "\r\n";
  static RuntimeClass* const fields = Subclass("FileField", EditClass(), Handlers(ComponentHooks));
  const Object field = Make(fields, {100, 0, 140, 200});
  Add(field, "field");
  EditControl* const pane = PaneOf<EditControl>(field.get());
  // Returns the log from the word "drop" on, without the control's name, and then the field's
  // text. One string thus tells an event, "drop@30,10(+file) ", from an insertion, "words".
  auto drop = [&](ClipboardData data, int y) {
    events.clear(), pane->SetText("");
    TheDisplay().SetClipboard(std::move(data), Exchange::kDrag);
    Post(Input::kDragOver, 30, y), Post(Input::kDrop, 30, y);
    Yield();
    const size_t dropped = events.find("drop");
    return (dropped == events.npos ? "" : events.substr(dropped)) + std::string(pane->GetText(kUTF8).Bytes());
  };
  constexpr int kField = 110, kCanvas = 30;
  controlAcceptTextDrop(inner.get());
  EXPECT_EQ(drop({{"text/plain", "words"}, {"text/uri-list", file}}, kCanvas), "drop@10,10(words) ");
  for (const Object& each : {field, inner}) controlAcceptFileDrop(each.get(), string("????").storage());
  // Each case offers the words along with something else, and they count unless that is a file. A
  // web address or an empty image brings none, so the words are dropped.
  struct {
    const char *type, *data, *inField, *inCanvas;
  } cases[] = {{"text/uri-list", file.c_str(), "drop@30,10(+file) ", "drop@10,10(+file) "},
               {"text/uri-list", "http://localhost/\r\n", "words", "drop@10,10(words) "},
               {"image/png", "", "words", "drop@10,10(words) "}};
  for (const auto& each : cases) {
    const ClipboardData data = {{"text/plain", "words"}, {each.type, each.data}};
    EXPECT_EQ(drop(data, kField), each.inField) << each.data;
    EXPECT_EQ(drop(data, kCanvas), each.inCanvas) << each.data;
  }

  pressed = [&](RuntimeObject* self) {  // the application's own may have both
    const Object item = Object::Adopt(formNewDragItem(self, 0, 0, 9, 9)), itsFile = Object::Adopt(NewFolderItem(path));
    dragItemTextSetter(item.get(), 0, string("words").storage());
    dragItemFolderItemSetter(item.get(), 0, itsFile.get());
    DragItemDrag(item.get());
  };
  events.clear(), pane->SetText("");
  // The press at 150,90 falls below outer and above the field, so it reaches the window's
  // MouseDown, which starts the drag.
  for (int y : {kField, kCanvas}) {
    Post(Input::kMove, 150, 90), Post(Input::kDown, 150, 90), Post(Input::kMove, 30, y), Post(Input::kUp, 30, y);
    Yield();
  }
  EXPECT_EQ(pane->GetText(kUTF8).Bytes(), "words");
  EXPECT_TRUE(events.ends_with("(words+file) ")) << events;
}

TEST_F(Drops, PassDisabledControlsBy) {
  static RuntimeClass* const fields = Subclass("IdleField", EditClass(), Handlers(ComponentHooks));
  const Object field = Make(fields, {100, 0, 140, 200});
  Add(field, "field");
  for (const Object& each : {inner, field}) controlAcceptTextDrop(each.get());
  formAcceptTextDrop(window);
  auto enable = [](const Object& control, bool enabled) { controlEnabledSetter(control.get(), 0, enabled); };
  // Both accept text, but while disabled they are passed over, and the window gets the drop in its
  // own coordinates: 30,30 rather than 10,10.
  enable(inner, false), enable(field, false);
  EXPECT_TRUE(DragText(30, 30).ends_with("window.drop@30,30(words) ")) << events;
  EXPECT_TRUE(DragText(30, 110).ends_with("window.drop@30,110(words) ")) << events;
  // Though enabled itself, inner counts as disabled while its parent is.
  ControlParentSetter(inner.get(), 0, outer.get());
  enable(inner, true), enable(outer, false);
  EXPECT_TRUE(DragText(30, 30).ends_with("window.drop@30,30(words) ")) << "it lies in a disabled one: " << events;
  enable(outer, true);
  EXPECT_TRUE(DragText(30, 30).ends_with("inner.drop@10,10(words) ")) << events;
}

TEST_F(Drops, OnAContainerAreItsOwn) {
  // A container fires the window's events, so its class takes WindowHooks, and it is logged as
  // "window" too. The coordinates tell the two apart: embedded at 110,100, the container gets
  // 115,108 as 5,8.
  static RuntimeClass* const containers = Subclass("DropContainer", ContainerControlClass(), Handlers(WindowHooks));
  const Object group = Object::Adopt(WindowAllocateObject(window, containers));
  WindowMove(group.get(), 0, 0, 80, 40);
  WindowVisibleSetter(group.get(), 0, 1);
  const Object field = Object::Adopt(WindowAllocateObject(group.get(), LookupObjectDefinition(CanvasClass())));
  RuntimeControlMove(field.get(), 40, 0, 40, 40);
  ControlVisibleSetter(field.get(), 0, 1);
  WindowAddControl(group.get(), string("field").storage(), field.get());
  EmbedWithin(group.get(), window, 110, 100, -1, -1);
  Yield();
  formAcceptTextDrop(group.get());
  formAcceptTextDrop(window);
  EXPECT_TRUE(DragText(115, 108).ends_with("window.over5,8@5,8 window.exit window.drop@5,8(words) ")) << events;
  EXPECT_TRUE(DragText(155, 108).ends_with("window.drop@45,8(words) ")) << "what lies in it takes nothing";
  controlAcceptTextDrop(field.get());
  // Disabling the container shuts out field as well, though that now accepts text.
  eWindowEnabledSetter(group.get(), 0, 0);
  EXPECT_TRUE(DragText(115, 108).ends_with("window.drop@115,108(words) ")) << "a disabled one takes nothing " << events;
  EXPECT_TRUE(DragText(155, 108).ends_with("window.drop@155,108(words) ")) << events;
}

class DropsOnAScreen : public Drops {
 protected:
  std::unique_ptr<Display> NewDisplay() override { return NewX11Display(); }
  bool YieldUntilThereIs(const char* event) {
    // Gives up after 20 seconds and returns false, so that a lost event fails the test instead of
    // hanging it.
    const Clock::Span end = Clock::Now() + std::chrono::seconds(20);
    while (events.find(event) == std::string::npos && Clock::Now() < end) ModalEvents(true);
    return Clock::Now() < end;
  }
  // As a member it exists before SetUp opens the display, and it outlasts TearDown.
  XServer server;
};

TEST_F(DropsOnAScreen, AreRefusedToOtherPrograms) {
  OtherProgram other(600, 100, OtherProgram::kTakes);
  controlAcceptTextDrop(inner.get());
  refused = {"inner.over"};
  other.Drag({{"text/plain", "words"}}, kLeft + 30, kTop + 30);  // it drops as soon as it may
  EXPECT_TRUE(YieldUntilThereIs("inner.over10,10"));
  refused.clear();
  // Brings no new data: the same words move 10 to the right, are accepted now, and drop at 20,10
  // in inner.
  other.Drag({}, kLeft + 40, kTop + 30);
  EXPECT_TRUE(YieldUntilThereIs("drop")) << events;
  EXPECT_TRUE(events.ends_with("inner.exit inner.drop@20,10(words) ")) << events;
}

TEST_F(DropsOnAScreen, OfFilesReachAnEditFieldAsFiles) {
  const TestFolder folder;
  const std::string file = "file://" + folder.Write("a.txt", "") + "\r\n";
  OtherProgram other(600, 100, OtherProgram::kTakes);
  static RuntimeClass* const fields = Subclass("ScreenField", EditClass(), Handlers(ComponentHooks));
  const Object field = Make(fields, {100, 0, 140, 200});
  Add(field, "field");
  controlAcceptFileDrop(field.get(), string("????").storage());
  other.Drag({{"text/plain", file}, {"text/uri-list", file}}, kLeft + 30, kTop + 110);
  // Events must be handled here for the other program's drag to get its answers, until it has
  // finished or 20 seconds have passed. The Yield afterwards lets a queued drop fire.
  for (const Clock::Span end = Clock::Now() + std::chrono::seconds(20); !other.IsFinished() && Clock::Now() < end;)
    ModalEvents(false);
  Yield();
  EXPECT_TRUE(events.ends_with("field.drop@30,10(+file) ")) << events;
  EXPECT_EQ(PaneOf<EditControl>(field.get())->GetText(kUTF8).Bytes(), "");
}
}  // namespace
}  // namespace qz
