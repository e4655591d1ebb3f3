#include "ui/SubPane.h"

#include <algorithm>

namespace qz {
SubPane::~SubPane() {
  LoseReferences();
  if (parent_) parent_->RemoveChild(this);
}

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
  std::vector<WeakPointer<SubPane>> siblings;  // one that turns off may tell the application, which closes others
  for (SubPane* each : radio->GetParent()->Children())
    if (each != radio && each->TabPanelIndex() == radio->TabPanelIndex()) siblings.push_back(each);
  const Rect* group = nullptr;
  for (SubPane* each : siblings)
    if (InRect(radio->Bounds(), each->Bounds()) && (!group || SmallerRect(each->Bounds(), *group)))
      group = &each->Bounds();
  const Rect inside = group ? *group : Rect{};
  for (SubPane* each : siblings)
    if (each && (!group || InRect(each->Bounds(), inside))) each->ResetRadio();
}
}  // namespace qz
