#include "controls/RuntimePagePanel.h"

#include <algorithm>

#include "controls/PagedPane.h"
#include "controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimeTabPanel.h"

namespace qz {
namespace {
class PagePanel final : public PagedPane {
 public:
  using PagedPane::MakePage;
  using PagedPane::PagedPane;
  using PagedPane::RemovePage;
  using PagedPane::ShowPage;
};

PagePanelControl& Panel(RuntimeObject* panel) { return *Instance<PagePanelControl>(panel); }
bool HasTabs(RuntimeObject* panel) { return ObjectIsa(panel, TabPanelClass()); }

// From 0. Whatever names no page is the last one; -1 without pages.
int32_t NearestPage(const PagePanelControl& panel, int32_t page) {
  const int32_t count = std::max(panel.pageCount, 0);  // any number can be assigned to PanelCount
  return page >= 0 && page < count ? page : count - 1;
}

void Show(RuntimeObject* object, int32_t page) {
  Panel(object).value = page;
  PaneOf<PagePanel>(object)->ShowPage(page + 1);
}
}  // namespace

ObjectDefinition* PagePanelClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "PagePanel",
       .super = RectControlClass(),
       .objectSize = sizeof(PagePanelControl),
       .properties = {Property<controlEnabledGetter, controlEnabledSetter>("Enabled As Boolean"),
                      Property<PagePanelValueGetter, PagePanelValueSetter>("Value As Integer"),
                      Property<PagePanelCountGetter, intSetter>("PanelCount As Integer",
                                                                offsetof(PagePanelControl, pageCount))},
       .methods = {Method<PagePanelAppendPage>("Append()"), Method<PagePanelInsertPage>("Insert(Index As Integer)"),
                   Method<PagePanelRemovePage>("Remove(Index As Integer)")},
       .events = Events(PagePanelHooks),
       .handlers = {Handler<PagePanelCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void PagePanelCreatePane(RuntimeObject* object) {
  if (HasTabs(object)) return TabPanelCreatePane(object);
  PagePanelControl& panel = Panel(object);
  panel.control.pane = new PagePanel(panel.control.parentPane, panel.control.tabPanelIndex, panel.control.bounds);
  Show(object, std::max(NearestPage(panel, panel.value), 0));
}

QZ_EXPORT int32_t PagePanelValueGetter(RuntimeObject* object, intptr_t) {
  if (HasTabs(object)) return tabPanelValueGetter(object, 0);
  return PaneOf(object) ? PaneOf(object)->ShownPage() - 1 : 0;
}
QZ_EXPORT void PagePanelValueSetter(RuntimeObject* object, intptr_t, int32_t page) {
  if (HasTabs(object)) return SelectTab(object, page);
  Panel(object).value = page;
  if (!PaneOf(object)) return;
  Show(object, NearestPage(Panel(object), page));
  if (SubPane* pane = PaneOf(object); pane && PagePanelHooks.Change.HandlerOf(object)) pane->RefreshPane();
  PagePanelHooks.Change.Fire(object);
}

QZ_EXPORT int32_t PagePanelCountGetter(RuntimeObject* object, intptr_t) {
  if (HasTabs(object)) return CountTabs(object);
  return PaneOf(object) ? Panel(object).pageCount : 0;
}

QZ_EXPORT void PagePanelAppendPage(RuntimeObject* object) {
  if (HasTabs(object)) return TabPanelAppendTab(object, nullptr);
  if (PaneOf(object)) ++Panel(object).pageCount;
}

QZ_EXPORT void PagePanelInsertPage(RuntimeObject* object, int32_t index) {
  if (HasTabs(object)) return TabPanelInsertTab(object, index, nullptr);
  auto* pane = PaneOf<PagePanel>(object);
  if (!pane) return;
  if (index < 0 || index > Panel(object).pageCount) return void(RaiseOutOfBounds());
  ++Panel(object).pageCount;
  pane->MakePage(index + 1);
  Show(object, pane->ShownPage() - 1);
}

QZ_EXPORT void PagePanelRemovePage(RuntimeObject* object, int32_t index) {
  if (HasTabs(object)) return TabPanelRemoveTab(object, index);
  auto* pane = PaneOf<PagePanel>(object);
  if (!pane) return;
  if (index < 0 || index >= Panel(object).pageCount) return void(RaiseOutOfBounds());
  const Object held(object);
  --Panel(object).pageCount;
  const auto gone = pane->RemovePage(index + 1);
  if (!PaneOf(object)) return;
  if (!gone) {
    ++Panel(object).pageCount;  // a handler has removed it too
    return;
  }
  const int32_t now = pane->ShownPage() - 1;
  Show(object, gone->wasShown ? std::max(NearestPage(Panel(object), now), 0) : now);
}
}  // namespace qz
