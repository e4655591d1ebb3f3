/*
 * Tests page panels and tab panels together, since both keep controls on numbered pages. Most
 * tests run twice, on a panel without tabs and on one with them, and compare a short string that
 * tells which buttons are seen, their pages, the panel's value and the events logged so far. The
 * handlers write to a shared log, which reading empties. The later tests are about the tabs alone:
 * captions, clicks, and how the theme divides a row among them.
 */
#include "controls/TabPanel.h"

#include <set>

#include "controls/GroupBox.h"
#include "controls/OSControl.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/ThreedControl.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "support/Caught.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
// The handlers add to it in the order in which they run; Now() and Click() take it and leave it
// empty.
std::string log;
// Run by each button's Close handler while it is set. Whoever sets it clears it at the first call
// if it may close further buttons.
std::function<void(RuntimeObject*)> whileClosing;
// What the mouse handlers answer: 1 makes the application take the click, so that the panel leaves
// its tabs alone.
uint8_t takesClicks;

// Logs the sign and the place, such as "d5,10 ". The cast lets one template serve handlers with
// and without a result.
template <char sign, class Result>
Result Tell(RuntimeObject*, int32_t x, int32_t y) {
  log += sign + std::to_string(x) + "," + std::to_string(y) + " ";
  return static_cast<Result>(takesClicks);
}
// Adds a Change handler to those given. It logs the value as it is during the event, not the one
// that was asked for.
RuntimeClass* PanelsOf(ObjectDefinition* base, std::vector<HandledEvent> events = {}) {
  events.push_back(On(PagePanelHooks.Change, [](RuntimeObject* self) {
    log += "change" + std::to_string(PagePanelValueGetter(self, 0)) + " ";
  }));
  return Subclass("Pages", base, events);
}
// One class for all tests. The name is logged before whileClosing runs, so a button closed from
// within comes after the one that caused it.
RuntimeClass* ButtonClass() {
  static RuntimeClass* const buttons =
      Subclass("OnAPage", PushButtonClass(), {On(ControlHooks.Close, [](RuntimeObject* self) {
                 log += "close" + std::string(Bytes(Instance<RuntimeControl>(self)->name)) + " ";
                 if (whileClosing) whileClosing(self);
               })});
  return buttons;
}

// A panel {10, 10, 140, 190} with the pages 0 to 2, and the buttons a, b and c on them.
class Pages : public ControlWindow, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    takesClicks = 0;
  }
  // whileClosing goes first, because tearing down closes buttons, and it may refer to locals of a
  // test that has ended.
  void TearDown() override {
    whileClosing = nullptr;
    buttons.clear();
    panel = {};
    ControlWindow::TearDown();
    drawsControlsItself = false;
  }
  // Both kinds get three pages before the panel has a pane. The tab definition mixes "\n" and
  // "\r\n", each of which ends one caption.
  void MakePanel(bool hasTabs) {
    static RuntimeClass* const classes[] = {
        PanelsOf(PagePanelClass()),
        PanelsOf(TabPanelClass(), {On(TabPanelHooks.MouseDown, Tell<'d'>), On(TabPanelHooks.MouseDrag, Tell<'m'>),
                                   On(TabPanelHooks.MouseUp, Tell<'u'>)})};
    panel = Make(classes[hasTabs], {10, 10, 140, 190});
    if (hasTabs)
      stringSetter(panel.get(), Property("TabDefinition%s%"), string("A\nB\r\nC").storage());
    else
      Instance<PagePanelControl>(panel.get())->pageCount = 3;
  }
  void AddButtons() {
    for (const char* name : {"a", "b", "c"}) {
      buttons[*name] = Make(ButtonClass(), {60, 20, 80, 100});
      // Pages count from 1 here, so "a" gets 1, while the panel's value counts from 0. All the
      // buttons have the same place, so only their pages tell them apart.
      Instance<RuntimeControl>(buttons[*name].get())->tabPanelIndex = *name - 'a' + 1;
      Add(buttons[*name], name);
    }
  }
  void AddAll() {
    Add(panel, "panel");
    AddButtons();
  }
  // Looks the property up by the start of its key.
  intptr_t Property(std::string_view key) {  // its accessors' parameter
    const RuntimeClass* itsClass = panel->runtimeClass;
    for (int32_t i = 0; i < itsClass->propertyCount; ++i)
      if (std::string_view(Bytes(itsClass->properties[i].key)).starts_with(key))
        return itsClass->properties[i].parameter;
    ADD_FAILURE() << key;
    return 0;
  }

  // The buttons with their pages, those that are seen as capitals; then the value, and what was told.
  std::string Now() {
    // "a1B2c3 1 change1 " means that b on page 2 is seen, the value is 1 and one Change was told.
    // Buttons without a pane are left out, and for the others pane and object must agree on the
    // page.
    std::string now;
    for (auto& [name, button] : buttons) {
      SubPane* pane = PaneOf(button.get());
      if (!pane) continue;
      EXPECT_EQ(pane->TabPanelIndex(), Instance<RuntimeControl>(button.get())->tabPanelIndex);
      now += pane->IsShown() ? static_cast<char>(name - 32) : name;
      now += std::to_string(pane->TabPanelIndex());
    }
    return now + " " + std::to_string(PagePanelValueGetter(panel.get(), 0)) + " " + std::exchange(log, "");
  }
  // What was logged before the click is dropped, so that only its own events are returned.
  std::string Click(int x, int y) {
    log.clear();
    PostClick(x, y);
    Yield();
    return std::exchange(log, "");
  }

  Object panel;
  std::map<char, Object> buttons;
};
// The parameter says whether the panel has tabs; FollowTheirTabs uses it instead for who draws
// them.
INSTANTIATE_TEST_SUITE_P(, Pages, testing::Bool());  // with tabs

TEST_P(Pages, ShowWhatLiesOnTheCurrentOne) {
  MakePanel(GetParam());
  // Without a pane, the value is kept for later, but appending and removing do nothing, not even
  // for a page that isn't there.
  PagePanelValueSetter(panel.get(), 0, 1);
  PagePanelAppendPage(panel.get());
  PagePanelRemovePage(panel.get(), 7);
  EXPECT_EQ(PagePanelCountGetter(panel.get(), 0), 0) << "before it has a pane";
  AddAll();
  EXPECT_EQ(Now(), "a1B2c3 1 ");
  PagePanelValueSetter(panel.get(), 0, 0);
  EXPECT_EQ(Now(), "A1b2c3 0 change0 ");
  PagePanelValueSetter(panel.get(), 0, 0);
  // Change is told even though the value is the same.
  EXPECT_EQ(Now(), "A1b2c3 0 change0 ");
  PagePanelValueSetter(panel.get(), 0, 99);
  EXPECT_EQ(Now(), "a1b2C3 2 change2 ");
  PagePanelValueSetter(panel.get(), 0, -5);
  // A tab panel can have no tab selected, which is -1 here. A page panel stays at its last page,
  // but still tells Change.
  EXPECT_EQ(Now(), GetParam() ? "a1b2c3 -1 change-1 " : "a1b2C3 2 change2 ");
  PagePanelValueSetter(panel.get(), 0, 1);
  ControlVisibleSetter(panel.get(), 0, 0);
  // Moves c to the page of b while the panel is hidden. Both must appear once the panel does.
  ControlTabPanelIndexSetter(buttons['c'].get(), 0, 2);
  EXPECT_EQ(Now(), "a1b2c2 1 change1 ");
  ControlVisibleSetter(panel.get(), 0, 1);
  EXPECT_EQ(Now(), "a1B2C2 1 ");
  EXPECT_EQ(PagePanelCountGetter(panel.get(), 0), 3);
}

// Each row has a value, an index and what Now() gives after inserting there or removing that page.
// Inserting before the current page raises the value from 1 to 2 with the same button in view;
// inserting at it shows the new, empty page. Removing the current page brings the next one, or the
// one before if it was the last. In that case a tab panel also tells Change. Null stands for an
// expected exception.
TEST_P(Pages, ComeAndGoAroundTheCurrentOne) {
  struct {
    int32_t value, index;
    const char *inserted, *removed, *removedWithTabs;
  } cases[] = {
      {1, 0, "a2B3c4 2 ", "B1c2 0 closea ", nullptr}, {1, 1, "a1b3c4 1 ", "a1C2 1 closeb ", "a1C2 1 closeb change1 "},
      {1, 2, "a1B2c4 1 ", "a1B2 1 closec ", nullptr}, {2, 2, "a1b2c4 2 ", "a1B2 1 closec ", "a1B2 1 closec change1 "},
      {2, 3, "a1b2C3 2 ", nullptr, nullptr},
  };
  for (auto& c : cases) {
    for (bool inserts : {true, false}) {
      SCOPED_TRACE(std::to_string(c.value) + " " + std::to_string(c.index) + (inserts ? " inserted" : " removed"));
      MakePanel(GetParam());
      PagePanelValueSetter(panel.get(), 0, c.value);
      AddAll();
      log.clear();
      const char* want = inserts ? c.inserted : GetParam() && c.removedWithTabs ? c.removedWithTabs : c.removed;
      auto change = [&] { (inserts ? PagePanelInsertPage : PagePanelRemovePage)(panel.get(), c.index); };
      EXPECT_EQ(Caught(change), want ? "" : "OutOfBoundsException");
      if (want) {
        EXPECT_EQ(Now(), want);
      }
      // Each case starts with a new window, as the one before has changed its pages.
      TearDown(), SetUp();
    }
  }
}

TEST_P(Pages, EndAsAWhole) {
  MakePanel(GetParam());
  AddAll();
  // Always the first page: the others move down to take its place.
  for (int left = 3; left > 0; --left) PagePanelRemovePage(panel.get(), 0);
  EXPECT_EQ(PagePanelCountGetter(panel.get(), 0), 0);
  // Only the panel itself is left in the window.
  EXPECT_EQ(windowControlCountGetter(window, 0), 1);
  for (const char* name : {"d", "e"}) {
    buttons[*name] = Make(ButtonClass(), {60, 20, 80, 100});
    Instance<RuntimeControl>(buttons[*name].get())->tabPanelIndex = *name - 'd' + 1;
    Add(buttons[*name], name);
  }
  for (int page : {0, 1}) {
    PagePanelAppendPage(panel.get());
    PagePanelValueSetter(panel.get(), 0, page);
  }
  log.clear();
  EXPECT_EQ(Now(), "d1E2 1 ") << "they were there before their pages";
}

// Whatever the handlers do, each page's controls stay with it.
TEST_P(Pages, MayChangeWhileOneCloses) {
  // In each case page 1, that of b, is being removed, and b's Close handler does something else to
  // the pages. In the first one, the page of a goes meanwhile; b's page is then the first and the
  // one shown, so with tabs Change is told twice. In the third, the second removal of the same
  // page must not take c's page as well.
  struct {
    const char* what;
    std::function<void()> act;
    std::string want;
  } cases[] = {
      {"one before it goes", [&] { PagePanelRemovePage(panel.get(), 0); },
       "C1 0 closeb closea " + std::string(GetParam() ? "change0 change0 " : "")},
      {"one comes", [&] { PagePanelInsertPage(panel.get(), 0); }, "a2c3 0 closeb "},
      {"the same one goes", [&] { PagePanelRemovePage(panel.get(), 1); }, "A1c2 0 closeb "},
      {"another control closes", [&] { ControlClose(buttons['c'].get()); }, "A1 0 closeb closec "},
      {"the panel closes", [&] { ControlClose(panel.get()); }, " 0 closeb closea closec "},
      {"the window closes", [&] { RuntimeCloseWindow(window); }, " 0 closeb closea closec "},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    MakePanel(GetParam());
    AddAll();
    log.clear();
    // Cleared before it acts, since the action may close more buttons, whose handlers would run it
    // again.
    whileClosing = [&](RuntimeObject*) { std::exchange(whileClosing, nullptr), c.act(); };
    PagePanelRemovePage(panel.get(), 1);
    EXPECT_EQ(Now(), c.want);
    TearDown(), SetUp();
  }
}

// What lies on a panel may be older than that.
TEST_P(Pages, TakeInWhatLiesOnThem) {
  MakePanel(GetParam());
  RuntimeClass* const boxes = LookupObjectDefinition(GroupBoxClass());
  // The first box fits into the panel at {10, 10, 140, 190}. The second reaches down to 145 and
  // sticks out. The third fits, but gets no page below, so it doesn't belong to the panel either.
  const Object box = Make(boxes, {50, 15, 130, 180}), beside = Make(boxes, {50, 150, 145, 180}),
               without = Make(boxes, {50, 15, 130, 180});
  for (const Object& each : {box, beside}) Instance<RuntimeControl>(each.get())->tabPanelIndex = 1;
  Add(beside, "beside"), Add(without, "without"), Add(box, "box");
  AddButtons();
  // Added last, so that everything on it is older than the panel.
  Add(panel, "panel");
  EXPECT_EQ(Now(), "A1b2c3 0 ");
  // a shares page 1 with the box around it, so the box is its parent. b lies within the same box
  // but on page 2, so its parent is the panel.
  for (auto [control, parent] :
       {std::pair(buttons['a'], box), {buttons['b'], panel}, {box, panel}, {beside, {}}, {without, {}}})
    EXPECT_EQ(Object::Adopt(ControlParentGetter(control.get(), 0)).get(), parent.get());
  // If the panel got the click, its handler would log it.
  takesClicks = 1;
  EXPECT_EQ(Click(30, 70), "") << "the button lies above its panel";
  // All panes are made anew when the window is shown again, and must end up on the same pages.
  // Only the buttons are compared, because closing has added to the log.
  RuntimeCloseWindow(window);
  RuntimeShowAsWindow(window);
  EXPECT_EQ(Now().substr(0, 7), "A1b2c3 ");
}

// In whatever order a running program says where a button goes, which may be older than the panel.
TEST_P(Pages, TakeInWhatIsSentThere) {
  // These are the steps that bring a button onto page 2: its page number, its left edge, its top
  // and, in some orders, its parent.
  const auto index = [](RuntimeObject* button, RuntimeObject*) { ControlTabPanelIndexSetter(button, 0, 2); };
  const auto left = [](RuntimeObject* button, RuntimeObject*) { ctlPosSetter(button, 0, 20); };
  const auto top = [](RuntimeObject* button, RuntimeObject*) { ctlPosSetter(button, 1, 60); };
  const auto parent = [](RuntimeObject* button, RuntimeObject* panel) { ControlParentSetter(button, 0, panel); };
  using Step = void (*)(RuntimeObject*, RuntimeObject*);
  const std::vector<Step> orders[] = {{index, left, top},         {left, top, index},
                                      {left, index, top},         {parent, index, left, top},
                                      {index, parent, top, left}, {left, top, parent, index}};
  for (const auto& steps : orders) {
    for (const bool isOlder : {false, true}) {
      SCOPED_TRACE(testing::Message() << &steps - orders << isOlder);
      MakePanel(GetParam());
      // Starts at 145, below the panel's end at 140. With left and top set it lies at {60, 20, 65,
      // 70}, within the panel.
      Object& button = buttons['a'] = Make(ButtonClass(), {145, 100, 150, 150});
      isOlder ? (Add(button, "a"), Add(panel, "panel")) : (Add(panel, "panel"), Add(button, "a"));
      for (const Step step : steps) step(button.get(), panel.get());
      EXPECT_EQ(Object::Adopt(ControlParentGetter(button.get(), 0)).get(), panel.get());
      EXPECT_EQ(Now(), "a2 0 ");
      PagePanelValueSetter(panel.get(), 0, 1);
      EXPECT_EQ(Now(), "A2 1 change1 ");
      takesClicks = 1;
      // A point on the button, which is only 5 high.
      EXPECT_EQ(Click(30, 62), "") << "it lies above the panel";
      // Without a parent the button loses its page number, so it is seen whichever page is shown.
      ControlParentSetter(button.get(), 0, nullptr);
      ctlPosSetter(button.get(), 1, 70);
      PagePanelValueSetter(panel.get(), 0, 0);
      EXPECT_EQ(Now(), "A0 0 change0 ") << "on no page any more";
      TearDown(), SetUp();
    }
  }
}

// Two boxes at the same place on neighbouring pages, each with something in it; and a panel on a page.
TEST_P(Pages, KeepWhatLiesInEachOther) {
  // The place alone can't tell which box a button is in, so the page has to decide.
  MakePanel(GetParam());
  AddAll();
  Object boxes[2], inside[2];
  for (int i : {0, 1}) {
    boxes[i] = Make(LookupObjectDefinition(GroupBoxClass()), {50, 20, 130, 180});
    Instance<RuntimeControl>(boxes[i].get())->tabPanelIndex = i + 1;
    Add(boxes[i], i ? "box2" : "box1");
  }
  for (int i : {0, 1}) {
    inside[i] = Make(ButtonClass(), {60, 30, 120, 170});
    Instance<RuntimeControl>(inside[i].get())->tabPanelIndex = i + 1;
    Add(inside[i], i ? "in2" : "in1");
  }
  // Everything moves up by one page. The boxes and what lies in them must move together, or a
  // button would change its parent.
  PagePanelInsertPage(panel.get(), 0);
  for (int i : {0, 1}) {
    EXPECT_EQ(Object::Adopt(ControlParentGetter(inside[i].get(), 0)).get(), boxes[i].get());
    EXPECT_EQ(Instance<RuntimeControl>(inside[i].get())->tabPanelIndex, i + 2);
  }
}

// Has the same class as the outer panel. It is on page 2 while the first is shown, so it is
// hidden.
TEST_P(Pages, HoldOneLikeThem) {
  MakePanel(GetParam());
  AddAll();
  const Object inner = Make(panel->runtimeClass, {50, 20, 130, 180});
  Instance<RuntimeControl>(inner.get())->tabPanelIndex = 2;
  Add(inner, "inner");
  EXPECT_EQ(Object::Adopt(ControlParentGetter(inner.get(), 0)).get(), panel.get());
  EXPECT_FALSE(PaneOf(inner.get())->IsShown());
}

TEST_P(Pages, HoldPanelsWithPagesOfTheirOwn) {
  MakePanel(GetParam());
  AddAll();
  static RuntimeClass* const inners = PanelsOf(PagePanelClass());
  Object inner = Make(inners, {50, 20, 130, 180}), leaf = Make(ButtonClass(), {60, 30, 120, 170});
  Instance<PagePanelControl>(inner.get())->pageCount = 2;
  Instance<RuntimeControl>(inner.get())->tabPanelIndex = 3;
  // Counts the pages of the inner panel, not those of the outer one.
  Instance<RuntimeControl>(leaf.get())->tabPanelIndex = 1;
  PagePanelValueSetter(panel.get(), 0, 2);
  Add(inner, "inner"), Add(leaf, "leaf");
  PagePanelValueSetter(panel.get(), 0, 0);
  RuntimeCloseWindow(window);
  RuntimeShowAsWindow(window);  // all are made anew, the inner panel on a page that isn't shown
  EXPECT_EQ(Object::Adopt(ControlParentGetter(leaf.get(), 0)).get(), inner.get());
  EXPECT_FALSE(PaneOf(leaf.get())->IsShown());
  PagePanelValueSetter(panel.get(), 0, 2);
  EXPECT_TRUE(PaneOf(leaf.get())->IsShown());
  // The inner panel moves from page 3 to 2, but its own button must keep its number, as the inner
  // pages haven't changed.
  PagePanelRemovePage(panel.get(), 1);
  EXPECT_EQ(Instance<RuntimeControl>(inner.get())->tabPanelIndex, 2);
  EXPECT_EQ(Instance<RuntimeControl>(leaf.get())->tabPanelIndex, 1);
  EXPECT_TRUE(PaneOf(leaf.get())->IsShown());
}

// ---- Tabs ----

TEST_F(Pages, HaveTabsWithCaptions) {
  MakePanel(true);
  // Before there is a pane, the getters answer with null, 0 and -1 instead of raising an
  // exception.
  EXPECT_EQ(tabPanelCaptionGetter(panel.get(), 5), nullptr);
  EXPECT_EQ(tabPanelValueGetter(panel.get(), 0), 0);
  EXPECT_EQ(TabPanelTabClickedOn(panel.get(), 5, 5), -1);
  AddAll();
  auto captions = [&] {
    std::string all;
    for (int32_t i = 0; i < PagePanelCountGetter(panel.get(), 0); ++i)
      all += std::string(string::Adopt(tabPanelCaptionGetter(panel.get(), i)).Bytes()) + "|";
    return all;
  };
  EXPECT_EQ(captions(), "A|B|C|");
  TabPanelAppendTab(panel.get(), string("&Last").storage());
  // A doubled "&" stands for one that is shown; a single one goes.
  TabPanelInsertTab(panel.get(), 1, string("Save && &Quit").storage());
  tabPanelCaptionSetter(panel.get(), 0, string("F&irst").storage());
  EXPECT_EQ(captions(), "First|Save & Quit|B|C|Last|");
  // There are five tabs now, counted from 0. 5 is still accepted and selects the last, while 6
  // raises an exception below.
  tabPanelValueSetter(panel.get(), 0, 5);
  EXPECT_EQ(tabPanelValueGetter(panel.get(), 0), 4) << "as many as there are: the last one";
  const std::function<void()> wrong[] = {
      [&] { tabPanelValueSetter(panel.get(), 0, 6); },     [&] { tabPanelCaptionGetter(panel.get(), 5); },
      [&] { tabPanelCaptionGetter(panel.get(), -1); },     [&] { tabPanelCaptionSetter(panel.get(), 5, nullptr); },
      [&] { TabPanelInsertTab(panel.get(), 6, nullptr); }, [&] { TabPanelRemoveTab(panel.get(), 5); },
  };
  for (auto& each : wrong) EXPECT_EQ(Caught(each), "OutOfBoundsException");
  // None of the failed calls has changed the selection.
  EXPECT_EQ(tabPanelValueGetter(panel.get(), 0), 4);

  struct {
    std::string_view definition;
    const char* want;
  } definitions[] = {
      {"one\rtwo\r", "one|two|"}, {"\none", "|one|"}, {"", ""}, {"a\r\n\r\nb", "a||b|"}, {{"a\0b", 3}, "a|b|"}};
  // The definition is read when the pane is made, so the window is closed before it changes and
  // shown again afterwards.
  for (auto& c : definitions) {
    RuntimeCloseWindow(window);
    stringSetter(panel.get(), Property("TabDefinition%s%"), string(c.definition, kUTF8).storage());
    RuntimeShowAsWindow(window);
    EXPECT_EQ(captions(), c.want) << c.definition;
  }
}

TEST_P(Pages, FollowTheirTabs) {
  drawsControlsItself = GetParam();
  constexpr int kTabY = 20, kBodyY = 110;
  MakePanel(true);
  AddAll();
  // Asks the panel where its second tab starts, taking the panel's corner at 10, 10 off. Tabs
  // drawn by the library never answer that question, so a fixed place serves for them.
  int x = 15;
  while (!GetParam() && TabPanelTabClickedOn(panel.get(), x - 10, kTabY - 10) != 1) ++x;
  if (GetParam()) x = 10 + 30;
  const std::string down = "d" + std::to_string(x - 10) + ",10 ";
  EXPECT_EQ(Click(x, kTabY), down + "change1 ");
  EXPECT_EQ(Now(), "a1B2c3 1 ");
  EXPECT_EQ(Click(x, kTabY), down) << "it is selected already";
  controlEnabledSetter(panel.get(), 0, 0);
  // A disabled panel doesn't even tell MouseDown.
  EXPECT_EQ(Click(15, kTabY), "");
  controlEnabledSetter(panel.get(), 0, 1);
  // A click on the body is told to the application too, from the panel's corner, but changes no
  // tab. Having answered 0, it hears nothing of dragging or letting go.
  EXPECT_EQ(Click(150, kBodyY), "d140,100 ");
  takesClicks = 1;
  EXPECT_EQ(Click(15, kTabY), "d5,10 m5,10 u5,10 ") << "the application's own";
  // The click was on the first tab, but the second stays selected.
  EXPECT_EQ(tabPanelValueGetter(panel.get(), 0), 1);
}

TEST_F(Pages, HaveTabsAtEachEdge) {
  const Rect bounds{0, 0, 200, 300};
  for (auto edge : {TabsLook::kTop, TabsLook::kBottom, TabsLook::kRight, TabsLook::kLeft}) {
    TabsLook look{.captions = {"One", "Two", "Three"}, .edge = edge};
    // First 3 tabs, then 63. Even then each has some area within the bounds, and none overlaps the
    // one before it.
    for (int more : {0, 60}) {
      look.captions.resize(look.captions.size() + more, "Another");
      const std::vector<Rect> tabs = GetThemeTabs(bounds, look);
      ASSERT_EQ(tabs.size(), look.captions.size());
      for (size_t i = 0; i < tabs.size(); ++i) {
        EXPECT_TRUE(InRect(tabs[i], bounds));
        EXPECT_FALSE(EmptyRect(tabs[i]));
        EXPECT_TRUE(!i || EmptyRect(SectRect(tabs[i - 1], tabs[i])));
      }
    }
    // No room for a single tab gives none at all, not empty ones.
    EXPECT_TRUE(GetThemeTabs({5, 5, 6, 6}, look).empty());
  }
}

TEST_F(Pages, ShortenTheLongestTabs) {
  // Two short captions and two long ones: only the long ones should give way.
  TabsLook look{.captions = {"A", "The longest of them all, by far", "Colours", "Another one that is long"}};
  auto widths = [&](int16_t room) {
    std::vector<int> all;
    for (const Rect& tab : GetThemeTabs({0, 0, 100, room}, look)) all.push_back(tab.right - tab.left);
    return all;
  };
  // 1000 is enough for the widths they want. At 301 the short ones keep theirs, and the long ones
  // share the rest equally, to within a pixel.
  const std::vector<int> wished = widths(1000), given = widths(301);
  EXPECT_EQ(given[0], wished[0]);
  EXPECT_EQ(given[2], wished[2]);
  EXPECT_LE(std::abs(given[1] - given[3]), 1);
  EXPECT_EQ(given[0] + given[1] + given[2] + given[3], 299) << "the whole row";
  const std::vector<int> crowded = widths(112);
  EXPECT_GT(crowded[1], crowded[0]) << "margins go first, so that something can be read of each";
  look.captions.clear();
  EXPECT_TRUE(widths(300).empty());
}

TEST_F(Pages, ShowSomethingOfEachCaption) {
  TabsLook look;
  for (int i = 1; i <= 25; ++i) look.captions.push_back(std::to_string(i));
  for (int16_t width : {280, 300, 600}) {
    const Rect bounds{0, 0, 50, width};
    const GWorld world = NewGWorld(32, bounds);
    SetPort(world.get());
    DrawThemeTabs(bounds, look, 0, 0);
    for (const Rect& tab : GetThemeTabs(bounds, look)) {
      std::set<uint32_t> colors;
      // Leaves out 5 rows at the top and bottom, where the tab's edge is drawn. More than one
      // colour in between means that something of the caption is there.
      for (int x = tab.left; x < tab.right; ++x)
        for (int y = tab.top + 5; y < tab.bottom - 5; ++y) colors.insert(*world->Direct().At(x, y));
      EXPECT_GT(colors.size(), 1u) << width << " " << tab.left;
    }
    // The port is reset before the world it points to goes away at the end of the round.
    SetPort(nullptr);
  }
}

TEST_F(Pages, MayGetTheirTabsElsewhere) {
  // Made directly and without a delegate, so the calls here must work with nobody listening.
  TabPanel* pane = newTabPanel(nullptr, GetDefaultControlFont(), View(window)->window, 0, {10, 10, 140, 190});
  for (const char* caption : {"One", "Two"}) pane->addPanel(caption);
  pane->setValue(2);
  auto tabAt = [&](int x, int y) { return pane->TabClickedOn(x, y); };
  EXPECT_EQ(tabAt(5, 5), 0);
  EXPECT_EQ(tabAt(5, 24), 0);
  pane->setSmallTabs(true);
  // Small tabs have a lower row, so 24 down is now on the body.
  EXPECT_EQ(tabAt(5, 24), -1);
  pane->setFacing(TabEdge::kSouth);
  EXPECT_EQ(tabAt(5, 5), -1);
  // The panel is 130 high, so 125 is in the row along its lower edge.
  EXPECT_EQ(tabAt(5, 125), 0);
  EXPECT_EQ(pane->getValue(), 2);
  pane->resetPanels();
  // Neither can be negative, so a sum of 0 means that both are.
  EXPECT_EQ(pane->GetCount() + pane->getValue(), 0);
  EXPECT_EQ(tabAt(5, 125), -1);
  pane->addPanel("New");
  // After a reset the next tab counts as the first again and is selected.
  EXPECT_EQ(pane->getValue(), 1);
  pane->Close();
}
}  // namespace
}  // namespace qz
