#include "ui/SubPane.h"

#include <algorithm>

namespace qz {
bool SubPane::AddChild(SubPane* child) {
  children_.push_back(child);
  child->parent_ = this;
  return true;
}

void SubPane::RemoveChild(SubPane* child) {
  auto found = std::find(children_.begin(), children_.end(), child);
  if (found != children_.end()) children_.erase(found);
}

void RadioBehaviour(SubPane* radio) {
  if (!radio->GetParent()) return;
  std::vector<SubPane*> siblings = radio->GetParent()->Children();
  std::erase_if(siblings,
                [&](SubPane* each) { return each == radio || each->TabPanelIndex() != radio->TabPanelIndex(); });
  const Rect* group = nullptr;
  for (SubPane* each : siblings)
    if (InRect(radio->Bounds(), each->Bounds()) && (!group || SmallerRect(each->Bounds(), *group)))
      group = &each->Bounds();
  const Rect inside = group ? *group : Rect{};
  for (SubPane* each : siblings)
    if (!group || InRect(each->Bounds(), inside)) each->ResetRadio();
}
}  // namespace qz
