// A message or a question with up to three buttons.
//
//   MessageDialog ask{.message = "Save the changes?", .icon = MessageDialog::kQuestion};
//   ask.buttons[MessageDialog::kCancel].isVisible = true;
//   if (ask.ShowWithin(window) == MessageDialog::kAction) ...
//
// The language has it as MessageDialog, whose buttons are objects of their own.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "ui/ClassLib/window.h"

namespace qz {
struct MessageDialog {
  enum Button : int32_t { kNoButton = -1, kCancel, kAction, kAlternate };
  enum Icon : int32_t { kNone = -1, kNote, kCaution, kStop, kQuestion };

  string message{}, explanation{};
  string title{};  // is shown nowhere
  int32_t icon = kNote;
  struct {
    string caption{};  // empty: the usual one, which it is from the first showing on
    bool isVisible = false;
  } buttons[3] = {{}, {.caption = {}, .isVisible = true}, {}};
  int32_t defaultButton = kAction;  // for Return
  int32_t cancelButton = kCancel;   // for Escape

  // The button that was pressed. Where nobody answers it is kCancel, whether or not there is such a button.
  Button ShowModal() { return ShowWithin(nullptr); }
  Button ShowWithin(Window* parent);  // as its sheet; null: alone
};

ObjectDefinition* MessageDialogClass();
ObjectDefinition* MessageDialogButtonClass();
ObjectDefinition* ActionButtonClass();
ObjectDefinition* CancelButtonClass();
ObjectDefinition* AlternateActionButtonClass();
}  // namespace qz
