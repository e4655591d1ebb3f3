// What the user does in a window, as events of the language.
#include <algorithm>
#include <utility>

#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "strings/TextEncodingUtil.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

// True while HandleCMMClick offers a click, false while the menu event runs. Both set it with an
// exchange and put the earlier value back, so nested clicks leave it as they found it.
uint8_t gCMMClick;

namespace qz {
namespace {
// Null for a control without a rectangle, which has none of these events.
RuntimeObject* ComponentOf(SubPane& pane) {
  RuntimeControl* control = pane.GetRunControl();
  return control && ObjectIsa(&control->object, RectControlClass()) ? &control->object : nullptr;
}
}  // namespace

bool IsContextualClick() { return gCMMClick; }
bool ExchangeContextualClick(bool isOne) { return std::exchange(gCMMClick, isOne); }

// ---- Clicks. The panes come first; the window takes what they decline ----

bool RuntimeViewWindow::HandleClick(int x, int y, int modifiers) {
  if (Window::HandleClick(x, y, modifiers)) return true;
  // A handler of the panes may have closed the window; the click then counts as taken.
  if (!View()) return true;
  auto taken = WindowHooks.MouseDown.Fire(View(), x, y);
  // MouseDown may close the window as well, and a closing one mustn't capture the mouse.
  if (IsClosing()) return true;
  if (taken.result) CaptureMouse(this);
  return taken.result;
}
void RuntimeViewWindow::HandleMouseDrag(int x, int y) {
  if (View()) WindowHooks.MouseDrag.Fire(View(), x, y);
}
void RuntimeViewWindow::HandleMouseUp(int x, int y) {
  if (View()) WindowHooks.MouseUp.Fire(View(), x, y);
}

bool RuntimeViewWindow::HandleCMMClick(int x, int y, int modifiers) {
  const bool before = ExchangeContextualClick(true);
  // Stops at the first that is true: the menu event comes only when nothing took the click and the
  // window isn't closing.
  const bool isHandled = HandleClick(x, y, modifiers) || IsClosing() || FireContextualMenuEvent(x, y, nullptr);
  ExchangeContextualClick(before);
  return isHandled;
}

// Of the control that was clicked, or else the topmost one there that is enabled, or else its own.
bool RuntimeViewWindow::FireContextualMenuEvent(int x, int y, SubPane* clicked) {
  auto canHaveOne = [&](SubPane* pane) { return pane->IsEnabled() && pane->IsHit(x, y) && pane->GetRunControl(); };
  if (!clicked || !canHaveOne(clicked)) {
    // Panes come later in the list the higher they lie, so the search runs from the end.
    const auto topmost = std::find_if(Panes().rbegin(), Panes().rend(), canHaveOne);
    clicked = topmost == Panes().rend() ? nullptr : *topmost;
  }
  const Object target(clicked ? &clicked->GetRunControl()->object : View());
  const bool before = ExchangeContextualClick(false);  // the click has had its answer
  const bool isHandled = DisplayObjectContextualMenu(target.get(), x, y);
  ExchangeContextualClick(before);
  return isHandled;
}

// ---- Movement ----

void RuntimeViewWindow::HandleMouseMove(int x, int y) {
  Window::HandleMouseMove(x, y);
  if (View()) WindowHooks.MouseMove.Fire(View(), x, y);
}

void RuntimeViewWindow::PaneMouseChanged(SubPane& pane, MouseChange change, int x, int y) {
  RuntimeObject* control = ComponentOf(pane);
  if (!control) return;
  if (change == MouseChange::kEntered) ComponentHooks.MouseEnter.Fire(control);
  if (change == MouseChange::kLeft) ComponentHooks.MouseExit.Fire(control);
  if (change == MouseChange::kMoved) ComponentHooks.MouseMove.Fire(control, x, y);
}

void RuntimeViewWindow::MouseEnter() {
  if (View()) WindowHooks.MouseEnter.Fire(View());
}
void RuntimeViewWindow::MouseLeave() {
  Window::MouseLeave();
  if (View()) WindowHooks.MouseExit.Fire(View());
}

bool RuntimeViewWindow::OfferWheel(SubPane& pane, int x, int y, int dx, int dy) {
  if (!pane.IsEnabled()) return false;
  if (RuntimeObject* control = ComponentOf(pane)) {
    // The event gets coordinates from the pane's corner: 30 in the window is 10 for a pane whose
    // left is 20. The pane's own HandleMouseWheel, below, gets those of the window.
    auto taken = ComponentHooks.MouseWheel.Fire(control, x - pane.Bounds().left, y - pane.Bounds().top, dx, dy);
    // The handler may have closed the pane or the window. The pane must not be used after that, so
    // the turn of the wheel counts as taken.
    if (taken.result || pane.IsClosing() || IsClosing()) return true;
  }
  return pane.HandleMouseWheel(x, y, dx, dy);
}
bool RuntimeViewWindow::HandleMouseWheel(int x, int y, int dx, int dy) {
  if (Window::HandleMouseWheel(x, y, dx, dy)) return true;
  return View() && WindowHooks.MouseWheel.Fire(View(), x, y, dx, dy).result;
}

// ---- The keyboard ----

bool RuntimeViewWindow::HandleKeyPress(char character, int key, int modifiers) {
  if (!View()) return true;
  const string typed(std::string_view(&character, 1), GetSystemEncoding());
  // Keys go the other way round from clicks: the window's handler is asked first, and
  // Window::HandleKeyPress gets what it leaves.
  if (FireKeyDown(View(), typed) || IsClosing()) return true;
  return Window::HandleKeyPress(character, key, modifiers);
}

bool RuntimeViewWindow::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  // Below 0x80 a character is one byte of ASCII, so the cast loses nothing. Others, such as 0xE9,
  // are fired as UTF-8 text and don't go on to Window::HandleKeyPress.
  if (character < 0x80) return HandleKeyPress(static_cast<char>(character), key, modifiers);
  if (!View()) return true;
  return FireKeyDown(View(), UnicodeChar(character, kUTF8)) || IsClosing();
}
}  // namespace qz
