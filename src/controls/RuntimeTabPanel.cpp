/*
 * Ties the language's tab panel object to its pane. Tabs are counted from 0 in the object and from
 * 1 in the pane's value, so ValueOf and the subtractions of 1 translate between them.
 * TabPanelCreatePane fills a new pane from the stored tab definition and then selects the stored
 * tab; after that, captions are read, added and removed in the pane itself and the definition
 * isn't updated. A change of tab comes back through RuntimeTabPanelRouter, which stores it and
 * fires the Change event of the page panel superclass.
 */
#include "controls/RuntimeTabPanel.h"

#include <utility>

#include "controls/TabPanel.h"
#include "controls/captionfont.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/strings/lineendings.h"

namespace qz {
namespace {
class RuntimeTabPanelRouter;

struct TabPanelControl {
  PagePanelControl panel;
  stringStorage* tabDefinition;   // the captions at first, each on a line
  RuntimeTabPanelRouter* router;  // owned; null before the first pane
  ObjFontStructure font;
  // This and facing are plain fields handed over when a pane is made, so a later change shows with
  // the next pane.
  uint8_t smallTabs;
  int32_t facing;
};
TabPanelControl& Panel(RuntimeObject* panel) { return *Instance<TabPanelControl>(panel); }
// Null for a null object as well as for one without a pane.
TabPanel* PaneIn(RuntimeObject* panel) { return panel ? PaneOf<TabPanel>(panel) : nullptr; }

// Tab 0 becomes 1. INT32_MAX stays as it is, since adding 1 would overflow a signed number.
int32_t ValueOf(int32_t tab) { return tab < INT32_MAX ? tab + 1 : tab; }  // of the pane

// Turns what the pane tells into events of the object.
class RuntimeTabPanelRouter final : public TabPanelDelegate {
 public:
  explicit RuntimeTabPanelRouter(RuntimeObject* panel) : panel_(panel) {}

  void tabPanelChanged(TabPanel* pane) override {
    Panel(panel_).panel.value = pane->getValue() - 1;
    const Object held(panel_);
    if (PagePanelHooks.Change.HandlerOf(held.get())) pane->RefreshPane();
    PagePanelHooks.Change.Fire(held.get());
  }

 private:
  RuntimeObject* const panel_;  // which owns this
};

void AddTabs(TabPanel& pane, stringStorage* definition) {
  // The line endings are first made a single CR. The UTF-8 copy has to outlive the loop, because
  // rest is a view into its bytes. Cutting at a byte is right, since neither CR nor NUL occurs
  // inside a longer UTF-8 character.
  const string lines = string::Adopt(RuntimeReplaceLineEndings(definition, string("\r").storage())).GetUTF8String();
  std::string_view rest = lines.Bytes();
  // The length is given because the view would otherwise end at the NUL, leaving CR as the one
  // separator.
  constexpr std::string_view kEnds("\r\0", 2);
  // One, CR, CR, Two gives three tabs, the middle one with an empty caption: a pass takes what
  // stands before the separator and drops both. One, CR gives a single tab, since an empty rest
  // adds none.
  for (size_t end; (end = rest.find_first_of(kEnds)) != rest.npos; rest.remove_prefix(end + 1))
    pane.addPanel(string(rest.substr(0, end), kUTF8));
  if (!rest.empty()) pane.addPanel(string(rest, kUTF8));
}
}  // namespace

ObjectDefinition* TabPanelClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TabPanel",
              .super = PagePanelClass(),
              .objectSize = sizeof(TabPanelControl),
              .finalizer = Code<tabPanelDestructor>(),
              .properties =
                  {Property<controlEnabledGetter, controlEnabledSetter>("Enabled As Boolean"),
                   Property<nullptr, stringSetter>("TabDefinition As String", offsetof(TabPanelControl, tabDefinition)),
                   Property<tabPanelValueGetter, tabPanelValueSetter>("Value As Integer"),
                   Field("Facing As Integer", QZ_FIELD(TabPanelControl, facing)),
                   Field("SmallTabs As Boolean", QZ_FIELD(TabPanelControl, smallTabs)),
                   Field<tabPanelTextFontSetter>("TextFont As String", QZ_FIELD(TabPanelControl, font.TextFont)),
                   Property<shortGetter, tabPanelTextSizeSetter>("TextSize As Integer",
                                                                 offsetof(TabPanelControl, font.TextSize)),
                   Field<tabPanelBoldSetter>("Bold As Boolean", QZ_FIELD(TabPanelControl, font.Bold)),
                   Field<tabPanelItalicSetter>("Italic As Boolean", QZ_FIELD(TabPanelControl, font.Italic)),
                   Field<tabPanelUnderlineSetter>("Underline As Boolean", QZ_FIELD(TabPanelControl, font.Underline))},
              .methods = {Method<tabPanelCaptionGetter, tabPanelCaptionSetter>("Caption(Index As Integer) As String"),
                          Method<TabPanelAppendTab>("Append(name As String)"),
                          Method<TabPanelInsertTab>("Insert(index As Integer, name As String)"),
                          Method<TabPanelRemoveTab>("Remove(Index As Integer)"),
                          Method<TabPanelTabClickedOn>("_TabClickedOn(x As Integer, y As Integer) As Integer")},
              .events = Events(TabPanelHooks)});
  return definition;
}

QZ_EXPORT void TabPanelCreatePane(RuntimeObject* object) {
  TabPanelControl& panel = Panel(object);
  const RuntimeControl& control = panel.panel.control;
  if (!panel.router) panel.router = new RuntimeTabPanelRouter(object);
  TabPanel* pane = newTabPanel(panel.router, panel.font.getFont(), control.parentPane, control.tabPanelIndex,
                               control.bounds, static_cast<TabEdge>(panel.facing), panel.smallTabs != 0);
  panel.panel.control.pane = pane;
  pane->SetMouseEvents({&TabPanelHooks.MouseDown, &TabPanelHooks.MouseDrag, &TabPanelHooks.MouseUp});
  // The tabs come before the selection, which needs its tab to be there: stored tab 2 selects the
  // pane's panel 3.
  AddTabs(*pane, panel.tabDefinition);
  pane->SelectPanel(ValueOf(panel.panel.value));
}

QZ_EXPORT void tabPanelDestructor(RuntimeObject* object) {
  TabPanelControl& panel = Panel(object);
  RemoveReference(std::exchange(panel.tabDefinition, nullptr));
  RemoveReference(std::exchange(panel.font.TextFont, nullptr));
  delete std::exchange(panel.router, nullptr);
}

// ---- The selected tab ----

void SelectTab(RuntimeObject* object, int32_t tab) {
  // Kept without a pane too, for TabPanelCreatePane to select.
  Panel(object).panel.value = tab;
  if (TabPanel* pane = PaneIn(object)) pane->setValue(ValueOf(tab));
}
int32_t CountTabs(RuntimeObject* object) { return PaneIn(object) ? PaneIn(object)->GetCount() : 0; }

QZ_EXPORT int32_t tabPanelValueGetter(RuntimeObject* object, intptr_t) {
  return PaneIn(object) ? PaneIn(object)->getValue() - 1 : 0;
}
QZ_EXPORT void tabPanelValueSetter(RuntimeObject* object, intptr_t, int32_t tab) {
  if (PaneIn(object) && tab > CountTabs(object)) return void(RaiseOutOfBounds());
  SelectTab(object, tab);
}

// ---- Tabs ----

namespace {
// Nothing: there is no pane to ask. Otherwise an index from 0 up to the limit, or an exception.
QZ_RAISES TabPanel* PaneWith(RuntimeObject* object, int32_t index, bool alsoBehindLast = false) {
  TabPanel* pane = PaneIn(object);
  if (!pane || pane->IsClosing()) return nullptr;
  // The bool counts as 0 or 1. With three tabs, index 3 is refused by default but allowed for
  // inserting, where it means behind the last one.
  if (index < 0 || index >= pane->GetCount() + alsoBehindLast) return RaiseOutOfBounds();
  return pane;
}
}  // namespace

QZ_EXPORT stringStorage* tabPanelCaptionGetter(RuntimeObject* object, int32_t index) {
  TabPanel* pane = PaneWith(object, index);
  // Detach gives the reference to the caller, so the string isn't released with the temporary.
  return pane ? pane->GetCaption(index).Detach() : nullptr;
}
QZ_EXPORT void tabPanelCaptionSetter(RuntimeObject* object, int32_t index, stringStorage* caption) {
  // Null here means no pane, a closing one or a raised exception; in each case nothing is left to
  // do.
  if (TabPanel* pane = PaneWith(object, index)) pane->SetCaption(index, string(caption));
}
QZ_EXPORT void TabPanelAppendTab(RuntimeObject* object, stringStorage* caption) {
  if (TabPanel* pane = PaneIn(object)) pane->addPanel(string(caption));
}
QZ_EXPORT void TabPanelInsertTab(RuntimeObject* object, int32_t index, stringStorage* caption) {
  if (TabPanel* pane = PaneWith(object, index, true)) pane->InsertPanel(index, string(caption));
}
QZ_EXPORT void TabPanelRemoveTab(RuntimeObject* object, int32_t index) {
  // Removing a tab may bring on a Change handler, which could let go of the object in the middle
  // of the call.
  const Object held(object);
  if (TabPanel* pane = PaneWith(object, index)) pane->RemovePanel(index);
}
QZ_EXPORT int32_t TabPanelTabClickedOn(RuntimeObject* object, int32_t x, int32_t y) {
  return PaneIn(object) ? PaneIn(object)->TabClickedOn(x, y) : -1;
}

// Setters alone, as TabPanelClass reads the font fields directly or with shortGetter.
QZ_FONT_SETTERS(tabPanel, TabPanelControl, TabPanel)
}  // namespace qz
