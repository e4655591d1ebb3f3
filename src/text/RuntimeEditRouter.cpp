#include "text/RuntimeEditRouter.h"

#include <utility>

#include "platform/toolbox/Dialogs.h"
#include "qzruntime/strings/numbertexts.h"
#include "qzruntime/ui/menubar.h"
#include "strings/comparison.h"
#include "text/editmask.h"
#include "text/runEditControl.h"
#include "ui/Menu.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
string Replace(stringStorage*& text, string with) { return string::Adopt(std::exchange(text, with.Detach())); }

// ---- The Edit menu ----

constexpr struct {
  const char* name;
  bool (EditControl::*isPossible)();
  void (EditControl::*perform)();
} kEditItems[] = {{"EditCut", &EditControl::CanCut, &EditControl::EditCut},
                  {"EditCopy", &EditControl::CanCopy, &EditControl::EditCopy},
                  {"EditClear", &EditControl::CanClear, &EditControl::EditClear},
                  {"EditPaste", &EditControl::CanPaste, &EditControl::EditPaste},
                  {"EditSelectAll", &EditControl::CanSelectAll, &EditControl::EditSelectAll},
                  {"EditUndo", &EditControl::CanUndo, &EditControl::EditUndo},
                  {"EditRedo", &EditControl::CanRedo, &EditControl::EditRedo}};
}  // namespace

void RuntimeEditRouter::EditControlEnableMenuOptions(EditControl* pane) {
  for (const auto& each : kEditItems)
    if (const Object item = Object::Adopt(RuntimeMenuReference(string(each.name).storage()));
        item && (pane->*each.isPossible)())
      RuntimeEnableMenu(item.get());
  if (field_) EditHooks.EnableMenuItems.Fire(field_);
}

bool RuntimeEditRouter::EditControlHandleRuntimeMenuCommand(EditControl* pane, RuntimeObject* item) {
  for (const auto& each : kEditItems)
    if (CompareNames(MenuOf(item).name, each.name) == 0 && (pane->*each.isPossible)())
      return (pane->*each.perform)(), true;
  return false;
}

// ---- Changes ----

bool RuntimeEditRouter::EditControlTextChanging(EditControl* pane, int32_t start, int32_t count, int32_t place,
                                                const string& text, bool isDrop) {
  const bool isDeletion = count > 0 && text.empty();
  if (!field_ || !EditField(field_)->mask || isDeletion) return false;
  const Object held(field_);
  const Hold hold(pane);
  const auto misfit = MakeMaskedEdit(*pane, string(EditField(field_)->mask), EditField(field_)->limitText, start, count,
                                     place, text, isDrop);
  if (misfit && !hold.IsClosing() &&
      !EditHooks.ValidationError.Fire(held.get(), misfit->text.storage(), misfit->position).handled)
    SysBeep();
  return true;
}

void RuntimeEditRouter::EditControlTextChange(EditControl* pane) {
  if (!field_) return;
  const Object held(field_);
  EditControlObject& edit = *EditField(field_);
  edit.showsFormatted = std::exchange(edit.getsFormatted, 0);
  if (edit.inTextChange) return;
  const Hold hold(pane);
  edit.inTextChange = 1;
  EditHooks.TextChange.Fire(field_);
  if (!hold.IsClosing() && edit.liveUpdate) editCommit(field_);
  if (!hold.IsClosing()) FormatTextForDisplay(pane);
  edit.inTextChange = 0;
}

void RuntimeEditRouter::EditControlSelChange(EditControl* pane) {
  if (!field_ || EditField(field_)->inSelChange) return;
  const Object held(field_);
  const Hold hold(pane);
  EditControlObject& edit = *EditField(field_);
  const bool showedFormatted = edit.showsFormatted;
  edit.inSelChange = 1;
  EditHooks.SelChange.Fire(field_);
  // Formatted text that has just come moves the selection, too: what is set then is still to be formatted.
  if (showedFormatted && !edit.showsFormatted && !hold.IsClosing()) FormatTextForDisplay(pane);
  edit.inSelChange = 0;
}

// ---- The display format ----

void RuntimeEditRouter::Show(EditControl* pane, const string& text, bool isFormatted) {
  EditControlObject& edit = *EditField(field_);
  const uint8_t before = std::exchange(edit.inTextChange, 1);
  edit.getsFormatted = isFormatted;
  pane->SetText(text);
  edit.inTextChange = before;
}

void RuntimeEditRouter::FormatTextForDisplay(EditControl* pane) {
  if (!field_ || !EditField(field_)->format || GetFocusPane() == pane) return;
  EditControlObject& edit = *EditField(field_);
  if (!edit.showsFormatted) {
    edit.savedStart = pane->GetSelStart();
    edit.savedEnd = pane->GetSelEnd();
    Replace(edit.text, pane->GetText(kUTF8));
  }
  const string formatted = string::Adopt(StringFormat(StringVal(edit.text), edit.format));
  const bool isNew = Replace(edit.formattedText, formatted).CompareWithCase(formatted) != 0;
  if (isNew || !edit.showsFormatted) Show(pane, formatted, true);
}

void RuntimeEditRouter::ShowTypedText(EditControl* pane) {
  if (!field_ || !EditField(field_)->showsFormatted) return;
  const Hold hold(pane);
  Show(pane, string(EditField(field_)->text), false);
  if (!hold.IsClosing()) pane->SetSelection(EditField(field_)->savedStart, EditField(field_)->savedEnd);
}

// ---- The keyboard ----

bool RuntimeEditRouter::EditControlTabbedInto(EditControl* pane) {
  if (!field_) return false;
  EditControlObject& edit = *EditField(field_);
  if (edit.showsFormatted) {
    edit.savedStart = 0;
    edit.savedEnd = INT32_MAX;
    return true;
  }
  // What the mask begins with stays, or the first key wouldn't fit.
  const string literals = edit.mask ? ApplyEditMask({}, string(edit.mask))->literals : string();
  const bool isUntouched = !literals.empty() && pane->GetText(kUTF8).Bytes() == literals.Bytes();
  if (isUntouched) pane->SetSelection(INT32_MAX, INT32_MAX);
  return isUntouched;
}

void RuntimeEditRouter::EditControlGainedFocus(EditControl* pane) {
  if (!field_) return;
  const Object held(field_);
  const Hold hold(pane);
  ShowTypedText(pane);
  if (!hold.IsClosing()) EditHooks.GotFocus.Fire(held.get());
}

void RuntimeEditRouter::EditControlLostFocus(EditControl* pane) {
  if (!field_) return;
  const Object held(field_);
  const Hold hold(pane);
  EditHooks.LostFocus.Fire(field_);
  if (!hold.IsClosing()) editCommit(field_);
  if (!hold.IsClosing()) FormatTextForDisplay(pane);
}

bool RuntimeEditRouter::EditControlHandleKeyPress(EditControl*, char32_t character, int, int) {
  return field_ &&
         EditHooks.KeyDown.Fire(field_, UnicodeChar(character, character < 0x80 ? kASCII : kUTF16).storage()).result;
}

// ---- The mouse, and what else comes ----

bool RuntimeEditRouter::EditControlHandleMouseDown(EditControl*, int x, int y) {
  return field_ && EditHooks.MouseDown.Fire(field_, x, y).result;
}
void RuntimeEditRouter::EditControlHandleMouseUp(EditControl*, int x, int y) {
  if (field_) EditHooks.MouseUp.Fire(field_, x, y);
}

bool RuntimeEditRouter::EditControlHandleAction(EditControl*, int32_t action) {
  constexpr int32_t kGotFocus = 52, kLostFocus = 53;
  if (field_ && action == kGotFocus) EditHooks.GotFocus.Fire(field_);
  if (field_ && action == kLostFocus) EditHooks.LostFocus.Fire(field_);
  return false;
}
}  // namespace qz
