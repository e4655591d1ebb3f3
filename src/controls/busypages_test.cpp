// Panels, toolbars, canvases and lines in a busy window, where pages and buttons come and go. QZ_SEED=<number> repeats
// one run.
#include <gtest/gtest.h>

#include <span>

#include "controls/Canvas.h"
#include "controls/GroupBox.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/RuntimeToolbar.h"
#include "controls/shapes.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/controls/shapes.h"
#include "support/BusyWindow.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/Subclass.h"

namespace qz {
namespace {
using namespace busy;

constexpr int kControls = 14, kPasses = 500;

void PostInput() {
  // Across, 10 to 229 matches the window's bounds in Fill. Down, 90 to 339 goes past their 120 to
  // 320 at both ends, so some input falls above and below the window.
  Input input = NextInput(10 + Random(220), 90 + Random(250));
  if (!Random(4)) input.held = Input::kControl;
  TheDisplay().Post(input);
}

void ChangeToolbar(RuntimeObject* toolbar) {
  // The index may equal the count, where no item is found. A null item leaves insertion as the
  // only choice, so an empty toolbar gets a first item.
  const int32_t index = Random(ToolbarItemCount(toolbar) + 1);
  const Object item = Object::Adopt(ToolbarGetItem(toolbar, index));
  switch (item ? Random(4) : 0) {
    case 0:
      return ToolbarInsertItem(toolbar, index,
                               Object::Adopt(CreateInstance(Random(4) ? ToolButtonClass() : ToolItemClass())).get());
    case 1:
      return ToolbarRemoveItem(toolbar, index);
    case 2:
      return ToolItemEnabledSetter(item.get(), 0, Random(4) != 0);
    default:
      // A plain ToolItem has no style to set and is left as it is.
      if (ObjectIsa(item.get(), ToolButtonClass())) ToolButtonStyleSetter(item.get(), 0, Random(3));
  }
}

void ChangePages(RuntimeObject* panel) {
  // Runs from -1 to 3 however many pages there are, so some calls name a page that doesn't exist.
  // Change makes them inside Caught for that reason.
  const int32_t page = Random(5) - 1;
  switch (Random(4)) {
    case 0:
      return PagePanelInsertPage(panel, page);
    case 1:
      return PagePanelRemovePage(panel, page);
    default:
      PagePanelValueSetter(panel, 0, page);
  }
}

void ChangeCanvas(RuntimeObject* canvas) {
  if (Random(2)) return RuntimeSetFocus(canvas);
  // Kept until the function returns, so that the canvas scrolls while a graphics object of it is
  // still held.
  const auto kept = Object::Adopt(canvasGraphicsGetter(canvas, 0));
  canvasScroll(canvas, Random(40) - 20, Random(40) - 20, 0, 0, -10000, -10000, static_cast<uint8_t>(Random(2)));
}

void Change(RuntimeObject* control) {
  // One change in ten sets the visibility and one in ten the page a control belongs to. The other
  // eight go by class, and a control that no test matches stays as it is.
  const int what = Random(10);
  if (what == 0) return ControlVisibleSetter(control, 0, static_cast<uint8_t>(Random(3) != 0));
  if (what == 1) return ControlTabPanelIndexSetter(control, 0, Random(4));
  if (ObjectIsa(control, PagePanelClass())) Caught([&] { ChangePages(control); });
  if (ObjectIsa(control, ToolbarClass())) ChangeToolbar(control);
  if (ObjectIsa(control, CanvasClass())) ChangeCanvas(control);
  if (ObjectIsa(control, LineClass())) linePosSetter(control, Random(4), Random(200));
}

RuntimeClass* Busy(const char* name, ObjectDefinition* super, std::vector<HandledEvent> events) {
  events.push_back(On(ControlHooks.Close, Act));
  return Subclass(name, super, events);
}

// Looks through the table of the object's own class and calls the setter of each entry whose key
// starts with the given text. It doesn't stop at the first match, so the key must be long enough
// to fit one property only. The cast also demands a setter that takes a one-byte value.
void SetProperty(RuntimeObject* object, std::string_view key, uint8_t value) {
  for (const RuntimePropertyEntry& each :
       std::span(object->runtimeClass->properties, object->runtimeClass->propertyCount))
    if (Bytes(each.key).starts_with(key))
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, uint8_t)>(each.setter)(object, each.parameter, value);
}

void Fill() {
  // The order matters: the code below takes the first two for panels with pages, and its Random(7)
  // has to equal the number of classes here.
  static RuntimeClass* const classes[] = {
      Busy("BusyTabs", TabPanelClass(), {On(PagePanelHooks.Change, Act), On(TabPanelHooks.MouseDown, MayTakeClick)}),
      Busy("BusyPages", PagePanelClass(), {On(PagePanelHooks.Change, Act)}),
      Busy("BusyTools", ToolbarClass(), {On(ToolbarHooks.Action, Act)}),
      Busy("BusyButton", PushButtonClass(),
           {On(PushButtonHooks.Action, Act), On(PushButtonHooks.MouseDown, MayTakeClick)}),
      Busy("BusyCanvas", CanvasClass(),
           {On(CanvasHooks.Paint, Act), On(CanvasHooks.GotFocus, Act), On(CanvasHooks.LostFocus, Act),
            On(CanvasHooks.mouse.MouseDown, MayTakeClick)}),
      Busy("BusyBox", GroupBoxClass(), {On(GroupBoxHooks.MouseDown, MayTakeClick)}),
      Busy("BusyLine", LineClass(), {On(LineHooks.MouseDown, MayTakeClick)})};
  while (HasWindow({120, 10, 320, 230}) && controls.size() < kControls) {
    const int kind = Random(7);
    auto made = Object::Adopt(WindowAllocateObject(window.get(), classes[kind]));
    auto* control = Instance<RuntimeControl>(made.get());
    // Panels are 120 to 179 wide and 120 to 159 high and start near the corner, so that the
    // smaller controls often lie on one of them.
    control->bounds = kind < 2 ? RectAt(Random(40), Random(40), 120 + Random(60), 120 + Random(40))
                               : RectAt(Random(150), Random(150), 10 + Random(40), 10 + Random(20));
    control->tabPanelIndex = Random(4);
    control->visible = control->enabled = 1;
    // ChangeCanvas asks for the focus, so each canvas is set to accept it.
    if (ObjectIsa(made.get(), CanvasClass())) SetProperty(made.get(), "AcceptFocus%", 1);
    Add(made);
    // Appends three pages to a panel: i-- is 3, 2 and 1 in turn, and then 0 ends the loop. For
    // other kinds it is 0 at once.
    for (int i = kind < 2 ? 3 : 0; i--;) PagePanelAppendPage(made.get());
  }
}

// What is on a page is seen with it.
void ExpectOrder() {
  for (const Object& each : controls) {
    // A control without a pane, or whose pane has no parent, has no page to be checked against.
    SubPane* pane = PaneOf(each.get());
    if (!pane || !pane->GetParent()) continue;
    EXPECT_EQ(pane->TabPanelIndex(), Instance<RuntimeControl>(each.get())->tabPanelIndex);
    const SubPane* parent = pane->GetParent();
    // A negative ShownPage means that the parent hides nothing by page. If the parent shows page 2
    // and the control is on page 1, the control is elsewhere and mustn't be shown; nor may it be
    // when the parent itself is hidden.
    const bool isElsewhere = parent->ShownPage() >= 0 && parent->ShownPage() != pane->TabPanelIndex();
    EXPECT_FALSE(pane->IsShown() && (isElsewhere || !parent->IsShown()));
    if (!ObjectIsa(each.get(), TabPanelClass())) continue;
    EXPECT_LE(pane->ShownPage(), PagePanelCountGetter(each.get(), 0));
  }
}

void RunPasses(uint32_t seed) {
  Begin(seed);
  postInput = PostInput;
  change = Change;
  // Ends at the first failure, so that the report is about the pass that broke the order and not
  // about those after it.
  for (int pass = 0; pass < kPasses && !testing::Test::HasFailure(); ++pass) {
    Fill();
    for (int i = 0; i < 4; ++i) PostInput();
    DoAnything();
    RuntimeDoEvents(nullptr, -1);
    // Checked only when the posted input and its handlers are through.
    ExpectOrder();
  }
  End();
  // More than 500 calls, so over one for each pass on average.
  EXPECT_GT(calls, kPasses);
}

TEST(BusyPages, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
