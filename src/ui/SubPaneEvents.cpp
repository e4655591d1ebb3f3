// What the user does with a pane.
#include <algorithm>
#include <utility>

#include "ui/ClassLib/window.h"
#include "ui/DragItem.h"
#include "ui/eventLayer.h"
#include "ui/helptags.h"

namespace qz {
// ---- The mouse ----

bool SubPane::IsHit(int x, int y) {
  const Point place{ToCoordinate(y), ToCoordinate(x)};
  if (!PtInRect(place, HitBounds()) || !IsShown()) return false;
  if (!mDelegate) return true;
  Rect clipped = HitBounds();
  mDelegate->PaneClipToBounds(this, &clipped);
  return PtInRect(place, clipped);
}

bool SubPane::OfferToChildren(int x, int y, int modifiers, bool (SubPane::*click)(int, int, int)) {
  const std::vector<SubPane*> fromTheTop(children_.rbegin(), children_.rend());
  Hold hold(fromTheTop);
  return std::ranges::any_of(fromTheTop, [&](SubPane* child) {
    return !child->closing_ && child->IsHit(x, y) && (child->*click)(x, y, modifiers);
  });
}
bool SubPane::HandleCMMClick(int x, int y, int modifiers) {
  return OfferToChildren(x, y, modifiers, &SubPane::HandleCMMClick);
}
bool SubPane::HandleMiddleClick(int x, int y, int modifiers) {
  return OfferToChildren(x, y, modifiers, &SubPane::HandleMiddleClick);
}

// From its own top left corner. The window does this for the panes that were made in it.
void SubPane::HandleMouseMove(int x, int y) {
  Hold hold(this);
  x += Bounds().left, y += Bounds().top;
  for (bool isIn : {false, true}) {  // first all that the mouse leaves
    ForEachChild([&](SubPane* child) {
      if (!child->isListed_ && child->IsHit(x, y) == isIn) child->FollowMouse(isIn, x, y);
    });
  }
}

void SubPane::FollowMouse(bool isIn, int x, int y) {
  if (std::exchange(mouseInside_, isIn) != isIn) {
    if (!isIn) {
      ForEachChild([&](SubPane* child) {
        if (!child->isListed_) child->FollowMouse(false, x, y);
      });
    }
    isIn ? HandleMouseEnter() : HandleMouseExit();
  }
  if (isIn && !closing_) HandleMouseMove(x - Bounds().left, y - Bounds().top);
}

void SubPane::FindListed(int x, int y, std::vector<SubPane*>& found) {
  for (SubPane* child : children_) {
    if (!child->IsHit(x, y)) continue;
    if (child->isListed_) found.push_back(child);
    child->FindListed(x, y, found);
  }
}

void SubPane::SetHelpTag(const string& text) {
  helpTag_ = text;
  BalloonHelpChanged(this);
}

SubPane* SubPane::FindDropRecipient(int x, int y, const Drag& drag) {
  for (size_t i = children_.size(); i-- > 0;)
    if (SubPane* child = children_[i]; child->IsEnabled() && child->IsHit(x, y))
      if (SubPane* recipient = child->FindDropRecipient(x, y, drag)) return recipient;
  return Accepts(*this, drag) ? this : nullptr;
}

bool SubPane::HandleDrop(int, int, const Drag& drag) {
  if (mDelegate) mDelegate->PaneDropObject(*this, drag);
  return mDelegate;
}

// ---- The keyboard ----

void SubPane::SetFocus() {
  Window* window = GetWindow();
  if (!window || !AcceptFocus()) return;
  window->HasKeys() ? SetFocusPane(this) : window->NoteFocus(this);
}

bool SubPane::FinishTyping() {
  SubPane* parent = GetParent();
  return parent && parent->FinishTyping();
}

bool SubPane::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  return character < 0x80 && HandleKeyPress(static_cast<char>(character), key, modifiers);
}

bool SubPane::HandleCmdKeyPress(char character, int key, int modifiers) {
  SubPane* parent = GetParent();
  return parent && parent->HandleCmdKeyPress(character, key, modifiers);
}

void SubPane::EnableMenuOptions() {
  if (SubPane* parent = GetParent()) parent->EnableMenuOptions();
}
bool SubPane::HandleRuntimeMenuCommand(RuntimeObject* item) {
  SubPane* parent = GetParent();
  return parent && parent->HandleRuntimeMenuCommand(item);
}

SubPane* SubPane::GetDefaultPane() { return FindInside(&SubPane::GetDefaultPane); }
SubPane* SubPane::GetCancelPane() { return FindInside(&SubPane::GetCancelPane); }

// The first of its children's answers that can be used now.
SubPane* SubPane::FindInside(SubPane* (SubPane::*find)()) {
  for (SubPane* child : children_)
    if (SubPane* found = (child->*find)(); found && found->IsShown() && found->IsEnabled()) return found;
  return nullptr;
}
}  // namespace qz
