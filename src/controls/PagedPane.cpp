#include "controls/PagedPane.h"

#include "controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeControl.h"

namespace qz {
void PagedPane::ShowPage(int32_t page) {
  shown_ = page;
  FollowPage();
}

void PagedPane::MovePages(int32_t from, int32_t by) {
  for (SubPane* child : Children())
    if (child->TabPanelIndex() >= from) child->StoreTabPanelIndex(child->TabPanelIndex() + by);
  for (int32_t* page : closing_)
    if (*page >= from) *page += by;
}

void PagedPane::MakePage(int32_t page) {
  MovePages(page, 1);
  if (page < shown_) ++shown_;
}

std::optional<PagedPane::Gone> PagedPane::RemovePage(int32_t page) {
  std::vector<SubPane*> panes;
  for (SubPane* child : Children())
    if (child->TabPanelIndex() == page) panes.push_back(child);
  Hold holdPanel({this}), hold(panes);
  closing_.push_back(&page);
  for (SubPane* pane : panes) {
    if (pane->IsClosing()) continue;
    RuntimeControl* control = pane->GetRunControl();
    control ? ControlClose(&control->object) : pane->Close();
  }
  std::erase(closing_, &page);
  if (!page || IsClosing()) return std::nullopt;
  for (int32_t* other : closing_)
    if (*other == page) *other = 0;
  MovePages(page + 1, -1);
  const bool wasShown = page == shown_;
  if (page < shown_) --shown_;
  return Gone{page, wasShown};
}
}  // namespace qz
