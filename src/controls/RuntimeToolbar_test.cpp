/*
 * Tests toolbars by calling the runtime's functions and posting input to a window, then comparing
 * the application's list with the labels in the window's strip. SetUp makes a toolbar of the
 * buttons a, b and c without a pane; a test adds it to the window when it wants a strip. The
 * Action handler writes to a shared log, and can run a function of the test's from inside the
 * event.
 */
#include "controls/RuntimeToolbar.h"

#include "graphics/runPicture.h"
#include "platform/toolbox/MenuStrip.h"
#include "platform/toolbox/Regions.h"
#include "platform/toolbox/ThemeToolbar.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/graphics/runPicture.h"
#include "support/Caught.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"
#include "ui/helptags.h"

namespace qz {
namespace {
// Both are global because the handler, which captures nothing, has to reach them. A click on b
// logs "b ", or "b+ " if it is then pushed.
std::string log;
std::function<void()> whileActing;

class Toolbars : public ControlWindow {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    static RuntimeClass* const toolbars =
        Subclass("Tools", ToolbarClass(), {On(ToolbarHooks.Action, [](RuntimeObject*, RuntimeObject* item) {
                   log += NameOf(item) + (ToolButtonPushedGetter(item, 0) ? "+ " : " ");
                   if (whileActing) whileActing();
                 })});
    toolbar = Make(toolbars, {0, 0, 100, 200});
    for (const char* name : {"a", "b", "c"}) ToolbarAppendItem(toolbar.get(), New(name).get());
  }
  // The function may refer to the test, so it goes before the test does; the toolbar is let go
  // before the window is torn down.
  void TearDown() override {
    whileActing = nullptr;
    toolbar = {};
    ControlWindow::TearDown();
  }

  // Name and caption are the same, so that List, which reads names, and Shown, which reads labels,
  // can be compared. A plain ToolItem has no caption.
  static Object New(const char* caption, ObjectDefinition* itsClass = ToolButtonClass()) {
    auto item = Object::Adopt(CreateInstance(itsClass));
    stringSetter(item.get(), NameIn(item.get()), string(caption).storage());
    if (itsClass == ToolButtonClass()) ToolButtonCaptionSetter(item.get(), 0, string(caption).storage());
    return item;
  }
  static std::string NameOf(RuntimeObject* item) {
    return item ? std::string(string::Adopt(stringGetter(item, NameIn(item))).Bytes()) : "nil";
  }
  static intptr_t NameIn(RuntimeObject* item) {  // the property's parameter
    const RuntimePropertyEntry* property = item->runtimeClass->properties;
    while (Bytes(property->key) != "Name%s%") ++property;
    return property->parameter;
  }
  Object Item(int32_t index) { return Object::Adopt(ToolbarGetItem(toolbar.get(), index)); }
  std::string List() {
    std::string names;
    for (int32_t i = 0; i < ToolbarItemCount(toolbar.get()); ++i) names += NameOf(Item(i).get());
    return names;
  }

  WindowRef Ref() { return View(window)->window->Ref(); }
  std::string Shown() {
    std::string labels;
    for (const HIToolbarItemRef& each : GetWindowToolbar(Ref())->items) labels += each->label;
    return labels;
  }
  int Height() { return GetToolbarStrip(Ref()).bounds.bottom - GetToolbarStrip(Ref()).bounds.top; }
  // Of the nth button, from the content's corner.
  int X(int button) {
    // With widths of 40 and 50, the middle of button 1 is at 6 + 40 + 25 = 71.
    int x = 6;
    const auto& items = GetWindowToolbar(Ref())->items;
    for (int i = 0; i < button; ++i) x += theme::ToolWidth(*items[static_cast<size_t>(i)]);
    return x + theme::ToolWidth(*items[static_cast<size_t>(button)]) / 2;
  }
  std::string Click(int button) {
    log.clear();
    // A negative y lies above the content, in the strip.
    PostClick(X(button), -20);
    Yield();
    return std::exchange(log, "");
  }

  Object toolbar;
};

TEST_F(Toolbars, ListWhatTheyHold) {
  // Once without a pane and once with one; each round ends with the list it began with.
  for (bool isOpen : {false, true}) {
    SCOPED_TRACE(isOpen);
    if (isOpen) Add(toolbar, "toolbar");
    ToolbarInsertItem(toolbar.get(), 1, New("x", ToolItemClass()).get());
    ToolbarInsertItem(toolbar.get(), 2, New("d").get());
    EXPECT_EQ(List(), "axdbc");
    EXPECT_EQ(isOpen ? Shown() : "adbc", "adbc") << "only buttons are shown";
    // With five items, 5 would still append, so 6 is the first index that is wrong for all three
    // calls.
    for (int32_t wrong : {-1, 6}) {
      EXPECT_EQ(Caught([&] { ToolbarInsertItem(toolbar.get(), wrong, nullptr); }), "OutOfBoundsException");
      EXPECT_FALSE(Item(wrong));
      ToolbarRemoveItem(toolbar.get(), wrong);
    }
    // The higher index first, so that x is still at 1.
    ToolbarRemoveItem(toolbar.get(), 2);
    ToolbarRemoveItem(toolbar.get(), 1);
    EXPECT_EQ(List(), "abc");
    EXPECT_EQ(isOpen ? Shown() : "abc", "abc");
  }
}

TEST_F(Toolbars, NumberTheirButtons) {
  ToolButtonStyleSetter(Item(1).get(), 0, kToolStyleSeparator);
  Add(toolbar, "toolbar");
  auto shown = [&](size_t index) { return GetWindowToolbar(Ref())->items[index]->identifier; };
  constexpr std::string_view kPrefix = "com.kovasoftware.mintaro.genericToolItem";
  auto number = [&](size_t index) {
    EXPECT_TRUE(shown(index).starts_with(kPrefix)) << shown(index);
    // The count runs on through all toolbars of the process, so numbers are compared with the
    // first one seen.
    return std::stoi(shown(index).substr(kPrefix.size()));
  };
  const int first = number(0);
  EXPECT_EQ(shown(1), kHIToolbarSeparatorIdentifier);
  EXPECT_EQ(number(2), first + 1);
  ToolButtonPushedSetter(Item(0).get(), 0, 1);
  EXPECT_EQ(number(0), first);
  ToolButtonCaptionSetter(Item(0).get(), 0, string("Other").storage());
  EXPECT_EQ(number(0), first + 2) << "another one";
}

TEST_F(Toolbars, LieOutsideTheContent) {
  const Rect content = GetWindowBounds(Ref());
  Add(toolbar, "toolbar");
  EXPECT_EQ(Height(), theme::kToolbarHeight);
  EXPECT_EQ(GetWindowBounds(Ref()).left, content.left);
  EXPECT_GE(GetWindowBounds(Ref(), WindowRegion::kStructure).top, 0) << "the title bar stays on the screen";
  EXPECT_EQ(GetWindowBounds(Ref()).bottom - GetWindowBounds(Ref()).top, content.bottom - content.top);
  EXPECT_TRUE(Instance<RuntimeControl>(toolbar.get())->lockRight);
  ControlVisibleSetter(toolbar.get(), 0, 0);
  EXPECT_EQ(Height(), 0);
  ControlVisibleSetter(toolbar.get(), 0, 1);
  EXPECT_EQ(Height(), theme::kToolbarHeight);
  RuntimeCloseWindow(window);
  RuntimeShowAsWindow(window);
  EXPECT_EQ(Shown(), "abc");
  ControlClose(toolbar.get());
  EXPECT_FALSE(GetWindowToolbar(Ref()));
  EXPECT_EQ(List(), "abc");
}

TEST_F(Toolbars, LieBelowTheMenusAlsoOnAFullScreen) {
  SetMenuBar({std::make_shared<MenuRecord>(MenuRecord{.title = "File"})});
  windowMenusVisibleSetter(window, 0, 1);
  Add(toolbar, "toolbar");
  EXPECT_EQ(GetToolbarStrip(Ref()).bounds.top, MenuStripHeight());
  windowFullScreenSetter(window, 0, 1);
  Yield();
  EXPECT_EQ(GetWindowBounds(Ref()).top, 0);
  // On the full screen the strip covers the content's top. A point 20 above the end of the covered
  // part lies within the strip.
  const int covered = MenuStripHeight() + theme::kToolbarHeight;
  EXPECT_EQ(GetRegionBounds(GetPortVisibleRegion(GetWindowPort(Ref()))).top, covered);
  TheDisplay().Post({.kind = Input::kDown, .x = X(1), .y = covered - 20});
  TheDisplay().Post({.kind = Input::kUp, .x = X(1), .y = covered - 20});
  Yield();
  EXPECT_EQ(log, "b ");
  // The menu bar isn't the window's own, so it is emptied for the tests that follow.
  SetMenuBar({});
}

TEST_F(Toolbars, TellOfClicks) {
  Add(toolbar, "toolbar");
  WindowMove(window, kLeft, kTop, 200, 150);
  Yield();
  EXPECT_EQ(Click(1), "b ");
  EXPECT_EQ(Click(1), "b ");
  ToolButtonStyleSetter(Item(1).get(), 0, kToolStyleToggleButton);
  EXPECT_EQ(Click(1), "b+ ") << "turned before the event";
  EXPECT_EQ(Click(1), "b ");
  // Pushed by code, so the click turns it off again and logs no plus.
  ToolButtonPushedSetter(Item(1).get(), 0, 1);
  EXPECT_EQ(Click(1), "b ");
  ToolItemEnabledSetter(Item(0).get(), 0, 0);
  ToolButtonStyleSetter(Item(2).get(), 0, kToolStyleSeparator);
  EXPECT_EQ(Click(0) + Click(2), "");
  controlEnabledSetter(toolbar.get(), 0, 0);
  EXPECT_EQ(Click(1), "");
  controlEnabledSetter(toolbar.get(), 0, 1);

  Post(Input::kDown, X(1), -20), Post(Input::kMove, X(1), 30), Post(Input::kUp, X(1), 30);
  Yield();
  EXPECT_EQ(log, "") << "released elsewhere";
  // The handler takes away what is being clicked: in the first round the button, in the second the
  // whole toolbar.
  for (const std::function<void()>& end :
       {std::function<void()>([&] { ToolbarRemoveItem(toolbar.get(), 1); }), {[&] { ControlClose(toolbar.get()); }}}) {
    whileActing = end;
    // In the first round b is a toggle button that the click turns on. The second round's button
    // is a plain one named b+, so the same text is expected.
    EXPECT_EQ(Click(1), Item(1) ? "b+ " : "");
    // Changing an item goes through the toolbars that have had a pane, this one too after it has
    // closed.
    ToolButtonStyleSetter(New("b").get(), 0, 0);
    if (PaneOf(toolbar.get())) ToolbarInsertItem(toolbar.get(), 1, New("b+").get());
  }
}

TEST_F(Toolbars, FollowTheUsersOrder) {
  ToolbarInsertItem(toolbar.get(), 1, New("x", ToolItemClass()).get());
  Add(toolbar, "toolbar");
  WindowMove(window, kLeft, kTop, 200, 150);
  Yield();
  // Past the middle of the last button, so that a ends up behind c.
  const int from = X(0), to = X(2) + 5;
  for (auto [kind, x] : {std::pair(Input::kDown, from), {Input::kMove, to}, {Input::kUp, to}})
    TheDisplay().Post({.kind = kind, .x = kLeft + x, .y = kTop - 20, .held = Input::kControl});
  Yield();
  EXPECT_EQ(log, "");
  EXPECT_EQ(Shown(), "bca");
  EXPECT_EQ(List(), "bxca") << "what isn't shown stays in its place";
  // Index 2 of b, x, c, a is c, which stands at 1 in the strip.
  ToolbarRemoveItem(toolbar.get(), 2);
  EXPECT_EQ(Shown(), "ba");
}

TEST_F(Toolbars, ShowEachChange) {
  Add(toolbar, "toolbar");
  WindowMove(window, kLeft, kTop, 200, 150);
  Yield();
  const Object button = Item(0);
  // The same button twice, at both ends: a change has to reach both places.
  ToolbarAppendItem(toolbar.get(), button.get());
  ToolButtonCaptionSetter(button.get(), 0, string("Save && &Go").storage());
  EXPECT_EQ(Shown(), "Save & GobcSave & Go");
  const int width = theme::ToolWidth(*GetWindowToolbar(Ref())->items[1]);
  auto picture = Object::Adopt(newPicture(64, 32, 32));
  ToolButtonIconSetter(Item(1).get(), 0, picture.get());
  EXPECT_GT(theme::ToolWidth(*GetWindowToolbar(Ref())->items[1]), width);
  ToolButtonIconSetter(Item(1).get(), 0, nullptr);
  EXPECT_FALSE(GetWindowToolbar(Ref())->items[1]->image);
  // Only the test still holds the picture: the button and the strip have let go of theirs.
  EXPECT_EQ(picture->referenceCount, 1);

  ToolItemHelpTagSetter(Item(1).get(), 0, string("Explained").storage());
  Post(Input::kMove, X(1), -20);
  Yield();
  EXPECT_EQ(PaneOf(toolbar.get())->HelpTag().Bytes(), "Explained");
}

TEST_F(Toolbars, HaveAMenuOfWhatHasNoRoom) {
  constexpr uint32_t kUp = 0xFF52, kReturn = 0xFF0D;
  Add(toolbar, "toolbar");
  // Sixteen buttons in a window 200 wide. The click near the right edge opens the menu, and Up in
  // a new menu goes to its last entry.
  for (int i = 0; i < 12; ++i) ToolbarAppendItem(toolbar.get(), New("Item").get());
  ToolbarAppendItem(toolbar.get(), New("last").get());
  WindowMove(window, kLeft, kTop, 200, 150);
  Yield();
  PostClick(200 - 12, -20);
  PostKey(kUp), PostKey(kReturn);
  Yield();
  EXPECT_EQ(log, "last ");
}
}  // namespace
}  // namespace qz
