#include "ui/Drag.h"

#include <utility>

#include "platform/toolbox/HelpTags.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
static WeakPointer<Drag> current;

void StartDrag(SubPane* source, Scrap data, const string& label) {
  CancelDrag();
  current = new Drag(source, std::move(data));
  CaptureMouse(current);
  ShowHelpTag(GetGlobalMouse(), label.GetUTF8String().Bytes());
}

bool CancelDrag() {
  Drag* drag = current;
  if (drag) drag->Close();
  return drag;
}

void Drag::End() {
  if (current != this) return;
  current = nullptr;
  HideHelpTag();
}

void Drag::Close() {
  if (IsClosing()) return;
  BeginClosing();  // it loses the mouse, which is no drop
  End();
  GoTo(nullptr);
  SubPane::Close();
}

bool Drag::Copies() const { return target_ != source_ || LastModifiers() & kOptionKey; }

bool Drag::ChangeCursor(int, int) {
  EstablishCursor(GetCursor(!target_   ? SystemCursor::kNotAllowed
                            : Copies() ? SystemCursor::kCopy
                                       : SystemCursor::kArrow));
  return true;
}

void Drag::GoTo(SubPane* target) {
  if (target == target_) return;
  if (SubPane* before = std::exchange(target_, target)) before->HandleDragLeave();
}

void Drag::HandleMouseDrag(int x, int y) {
  if (!source_) return Close();
  const Hold hold(this);
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  if (std::exchange(mouse_, mouse) != mouse) {
    MoveHelpTag(mouse);
    window_ = Window::UnderMouse(true);
  }
  const Point at = window_ ? window_->ToLocal(mouse) : Point{};
  GoTo(window_ ? window_->FindDropRecipient(at.h, at.v, *this) : nullptr);
  if (target_) target_->HandleDragOver(at.h, at.v, *this);
}

void Drag::HandleMouseUp(int x, int y) {
  if (IsClosing()) return;
  const Hold hold(this);
  window_ = Window::UnderMouse(true);  // another one may have opened where the mouse rests
  HandleMouseDrag(x, y);
  if (!IsClosing() && target_ && !Button()) {  // otherwise another pane has taken the mouse
    const Hold holdTarget(target_);
    End();  // what the target's handlers show, a dialog for instance, has Escape and the screen for itself
    const Point at = target_->ToLocal({ToCoordinate(y), ToCoordinate(x)});
    target_->HandleDrop(at.h, at.v, *this);
    target_ = nullptr;
  }
  Close();
}
}  // namespace qz
