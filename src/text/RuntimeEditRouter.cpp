#include "text/RuntimeEditRouter.h"

#include "platform/locale.h"
#include "platform/toolbox/Dialogs.h"
#include "qzruntime/ui/menubar.h"
#include "strings/comparison.h"
#include "text/editmask.h"
#include "text/runEditControl.h"
#include "ui/Menu.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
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

bool RuntimeEditRouter::EditControlTextChange(EditControl* pane) {
  if (!field_) return false;
  const Object held(field_);
  const Hold hold(pane);
  FieldText& text = EditField(field_)->text;
  text.BeginChange(*pane);  // the handler reads what was typed, also when its user leaves the field meanwhile
  const bool hasFailed = !hold.IsClosing() && EditHooks.TextChange.Fire(field_).raised;
  if (!hold.IsClosing() && EditField(field_)->liveUpdate) editCommit(field_);
  text.EndChange();
  if (!hold.IsClosing()) FormatTextForDisplay(pane);
  return hasFailed;
}

bool RuntimeEditRouter::EditControlSelChange(EditControl* pane) {
  if (!field_) return false;
  const Object held(field_);
  const Hold hold(pane);
  const bool hasFailed = EditHooks.SelChange.Fire(field_).raised;
  if (!hold.IsClosing()) FormatTextForDisplay(pane);  // the handler may have set another text
  return hasFailed;
}

void RuntimeEditRouter::FormatTextForDisplay(EditControl* pane) {
  if (field_) EditField(field_)->text.Show(*pane, string(EditField(field_)->format));
}

// ---- The keyboard ----

bool RuntimeEditRouter::EditControlTabbedInto(EditControl* pane) {
  if (!field_) return false;
  EditControlObject& edit = *EditField(field_);
  if (pane->ShowsFormatted()) return edit.text.SelectAll(), true;
  // What the mask begins with stays.
  const string literals = edit.mask ? ApplyEditMask({}, string(edit.mask))->literals : string();
  const bool isUntouched = !literals.empty() && pane->GetText(kUTF8).Bytes() == literals.Bytes();
  if (isUntouched) pane->SetSelection(INT32_MAX, INT32_MAX);
  return isUntouched;
}

void RuntimeEditRouter::EditControlGainedFocus(EditControl* pane) {
  if (!field_) return;
  const Object held(field_);
  const Hold hold(pane);
  FormatTextForDisplay(pane);
  if (!hold.IsClosing()) EditHooks.GotFocus.Fire(held.get());
}

void RuntimeEditRouter::EditControlLostFocus(EditControl* pane) {
  if (!field_) return;
  const Object held(field_);
  const Hold hold(pane);
  field_ = nullptr;  // no event comes before this one
  EditField(held.get())->text.ShowForCDbl(*pane);
  field_ = held.get();
  EditHooks.LostFocus.Fire(field_);
  if (!hold.IsClosing()) editCommit(field_);
  if (!hold.IsClosing()) FormatTextForDisplay(pane);
}

bool RuntimeEditRouter::EditControlHandleKeyPress(EditControl*, char32_t& character, int key, int) {
  if (!field_) return false;
  constexpr int kKeypadPoint = 65;  // "." in most layouts, whatever separates decimals
  const bool isInAmount = Length(EditField(field_)->format) > 0;
  if (key == kKeypadPoint && isInAmount) character = static_cast<uint8_t>(UserNumberSeparators().decimal.front());
  return EditHooks.KeyDown.Fire(field_, UnicodeChar(character, character < 0x80 ? kASCII : kUTF16).storage()).result;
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
