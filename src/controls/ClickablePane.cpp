/*
 * Offers a click to the application's MouseDown handler before the control acts on it. If the
 * handler takes it, the mouse is held and drags and the release go to the application too;
 * otherwise it becomes a press, a request for a menu, or a click for what lies below. The handler
 * may close, hide or disable things, so their state is asked again after it.
 */
#include "controls/ClickablePane.h"

#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// With its corner at 10, 10, a click at 15, 13 is told as 5, 3.
template <class Result>
bool Fire(const Event<Result(int32_t, int32_t)>* event, const SubPane& pane, int x, int y) {  // true: the answer was
  RuntimeControl* control = pane.GetRunControl();
  if (!event || !control) return false;
  const auto outcome = event->Fire(&control->object, x - pane.Bounds().left, y - pane.Bounds().top);
  if constexpr (std::is_void_v<Result>)
    return false;
  else
    return outcome.result;
}
}  // namespace

RuntimeObject* ClickablePane::Control() const {
  RuntimeControl* control = GetRunControl();
  return control ? &control->object : nullptr;
}

bool ClickablePane::HandleClick(int x, int y, int modifiers) {
  if (!TakesClick(x, y)) return false;
  Hold hold(this);
  // Asked before the handler runs: one that disables its control uses the click up instead of
  // passing it below.
  const bool canPress = CanPress(x, y);
  const bool isTaken = Fire(events_.down, *this, x, y);
  if (hold.IsClosing()) return true;
  Window* window = GetWindow();
  if (isTaken)
    HoldMouse(x, y);
  else if (!canPress)
    return false;
  else if (!IsWindowVisible(window->Ref()))  // its handler may have changed that, and what follows
    return true;
  else if (IsContextualClick())
    AskForMenu(x, y, modifiers);
  else if (IsEnabled() && IsShown())
    Press(x, y, modifiers);
  return true;
}

void ClickablePane::AskForMenu(int x, int y, int) { GetWindow()->FireContextualMenuEvent(x, y, this); }
void ClickablePane::HoldMouse(int, int) { CaptureMouse(this); }
void ClickablePane::HandleMouseDrag(int x, int y) { Fire(events_.drag, *this, x, y); }
void ClickablePane::HandleMouseUp(int x, int y) {
  std::visit([&](auto* event) { Fire(event, *this, x, y); }, events_.up);
}
}  // namespace qz
