/*
 * Keeps a tree of menu states and tells the widgets attached to a state when its children change.
 * InsertChild and RemoveChild lead to ChildrenChanged, which calls StateChanged on that state's
 * own widgets, not on those of states above it. A widget enters itself in its state's list when
 * constructed and leaves it when destroyed, so it has to go before the state does.
 */
#include "ui/MenuStateManager.h"

#include <algorithm>
#include <utility>

#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "MenuStateManager";
}

MenuStateManager::~MenuStateManager() {
  for (MenuWidgetManager* widget : widgets_) widget->InvalidateState();
}

void MenuStateManager::AppendChild(MenuStateManager* child) { InsertChild(child, children_.size()); }
void MenuStateManager::InsertChild(MenuStateManager* child, size_t index) {
  children_.insert(children_.begin() + static_cast<ptrdiff_t>(std::min(index, children_.size())), child);
  ChildrenChanged();
}
void MenuStateManager::RemoveChild(MenuStateManager* child) {
  if (std::erase(children_, child)) ChildrenChanged();
}
void MenuStateManager::RemoveChild(size_t index) {
  if (index >= children_.size()) return;
  children_.erase(children_.begin() + static_cast<ptrdiff_t>(index));
  ChildrenChanged();
}

void MenuStateManager::ChildrenChanged() {
  changes_ |= kChildren;
  if (deferrals > 0) return;
  // Cleared before anybody is told, so that a change made from within StateChanged doesn't repeat
  // bits already sent.
  const uint32_t changes = std::exchange(changes_, 0);
  // A copy, since a widget constructed meanwhile adds itself to widgets_, which would upset the
  // loop.
  for (MenuWidgetManager* widget : std::vector(widgets_)) widget->StateChanged(changes);
}

MenuWidgetManager* MenuStateManager::ConstructAndAttachMenuWidgets() {
  MenuWidgetManager* widget = ConstructMenuWidgetManager(this);
  if (!widget) return nullptr;
  for (MenuStateManager* child : children_) {
    MenuWidgetManager* inner = child->ConstructAndAttachMenuWidgets();
    if (!inner) continue;
    inner->parent_ = widget;
    widget->children_.push_back(inner);
  }
  return widget;
}

MenuWidgetManager::MenuWidgetManager(MenuStateManager* state) : state_(state) {
  if (state)
    state->widgets_.push_back(this);
  else
    FailedAssertion(kFile, 0, "state");
}
MenuWidgetManager::~MenuWidgetManager() {
  if (state_) std::erase(state_->widgets_, this);
}
void MenuWidgetManager::InvalidateState() {
  // From here on the widget's destructor leaves the state's list alone, which is gone by then.
  state_ = nullptr;
  FailedAssertion(kFile, 0, "false", "The MenuStateManager was destroyed before the MenuWidgetManager.");
}

MenuWidgetManager* ConstructMenuWidgetManager(MenuStateManager*) { return nullptr; }
}  // namespace qz
