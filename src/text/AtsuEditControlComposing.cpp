// Composing in an editor. What the method and the user have agreed on so far stands at the caret; it is typed when the
// user chooses it, or does anything else.
#include <algorithm>

#include "platform/toolbox/TextEncodingConverter.h"
#include "text/AtsuEditControl.h"
#include "ui/ClassLib/window.h"

namespace qz {
void AtsuEditControl::HandleComposing(const ComposedText& text) {
  edit_.Compose(IsEnabled() ? text : ComposedText{});
  edit_.ShowCaretSoon();
  edit_.MakeCharPosVisible(edit_.ActiveEnd());
  ShowChanges();
}

void AtsuEditControl::TypingComposed(bool begins) {
  composedStep_.reset();
  if (begins) composedStep_.emplace(edit_, true);
}

std::optional<Rect> AtsuEditControl::ComposingPlace() {
  if (edit_.IsPassword()) return Rect{};
  if (edit_.IsReadOnly() || !IsEnabled()) return {};
  const AtsuEdit::CaretPlace caret = edit_.GetPointAtCharPos(edit_.ActiveEnd());
  const Rect& room = edit_.Bounds();  // the caret may be out of sight
  const int32_t h = std::clamp<int32_t>(caret.point.h, room.left, room.right);
  const int32_t top = std::clamp<int32_t>(caret.top, room.top, room.bottom);
  const int32_t bottom = std::clamp<int32_t>(caret.bottom, top + 1, std::max<int32_t>(room.bottom, top + 1));
  return Rect{ToCoordinate(top), ToCoordinate(h), ToCoordinate(bottom), ToCoordinate(h + 1)};
}

std::u16string AtsuEditControl::ForgetComposed() {
  if (!edit_.IsComposing()) return {};
  edit_.Compose({});
  Window* window = GetWindow();
  return window ? EndComposing(window->Ref()) : std::u16string();
}

bool AtsuEditControl::FinishComposing() {
  if (!edit_.IsComposing() || composedStep_) return !IsClosing();
  Hold hold(this);
  const std::u16string kept = ForgetComposed();
  TypingComposed(true);
  for (std::u16string_view rest = kept; !rest.empty() && !hold.IsClosing();)
    HandleUnicodeInput(TakeCharacter(rest), 0, 0);
  composedStep_.reset();
  if (!hold.IsClosing()) ShowChanges();
  return !hold.IsClosing();
}
}  // namespace qz
