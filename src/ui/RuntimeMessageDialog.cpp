// The language's MessageDialog and its buttons.
#include <memory>
#include <new>

#include "qzruntime/ui/MessageDialog.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/MessageDialog.h"

namespace qz {
namespace {
struct DialogObject {
  RuntimeObject object;
  MessageDialog dialog;
  RuntimeObject* buttons[3];  // by MessageDialog::Button, held
};

struct ButtonObject {
  RuntimeObject object;
  MessageDialog* dialog;  // null: gone, or there was none
  MessageDialog::Button button;
};
ButtonObject* Button(RuntimeObject* button) { return Instance<ButtonObject>(button); }

ObjectDefinition* ButtonSubclass(const char* name) {
  return Define({.name = name, .super = MessageDialogButtonClass(), .objectSize = sizeof(ButtonObject)});
}

RuntimeObject* Show(RuntimeObject* self, Window* parent) {
  const Object held(self);
  auto* record = Instance<DialogObject>(self);
  return RuntimeLockObject(record->buttons[record->dialog.ShowWithin(parent)]);
}
}  // namespace

ObjectDefinition* MessageDialogButtonClass() {
  static ObjectDefinition* const definition =
      Define({.name = "MessageDialogButton",
              .objectSize = sizeof(ButtonObject),
              .properties = {Property<MDBBooleanGetter, MDBBooleanSetter>("Visible As Boolean", kMDBVisible),
                             Property<MDBBooleanGetter, MDBBooleanSetter>("Default As Boolean", kMDBDefault),
                             Property<MDBBooleanGetter, MDBBooleanSetter>("Cancel As Boolean", kMDBCancel),
                             Property<MDBCaptionGetter, MDBCaptionSetter>("Caption As String")}});
  return definition;
}
ObjectDefinition* ActionButtonClass() {
  static ObjectDefinition* const definition = ButtonSubclass("_ActionButton");
  return definition;
}
ObjectDefinition* CancelButtonClass() {
  static ObjectDefinition* const definition = ButtonSubclass("_CancelButton");
  return definition;
}
ObjectDefinition* AlternateActionButtonClass() {
  static ObjectDefinition* const definition = ButtonSubclass("_AlternateActionButton");
  return definition;
}

ObjectDefinition* MessageDialogClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "MessageDialog",
       .objectSize = sizeof(DialogObject),
       .initializer = Code<MessageDialogInitializer>(),
       .finalizer = Code<MessageDialogFinalizer>(),
       .properties =
           {Property<StringToSSGetter, SSToStringSetter>("Message As String", offsetof(DialogObject, dialog.message)),
            Property<StringToSSGetter, SSToStringSetter>("Explanation As String",
                                                         offsetof(DialogObject, dialog.explanation)),
            Property<StringToSSGetter, SSToStringSetter>("Title As String", offsetof(DialogObject, dialog.title)),
            Property<MDIconGetter, MDIconSetter>("Icon As Integer"),
            Property<MDButtonGetter>("ActionButton As _ActionButton", MessageDialog::kAction),
            Property<MDButtonGetter>("CancelButton As _CancelButton", MessageDialog::kCancel),
            Property<MDButtonGetter>("AlternateActionButton As _AlternateActionButton", MessageDialog::kAlternate)},
       .methods = {Method<MessageDialogShowModal>("ShowModal() As MessageDialogButton"),
                   Method<MessageDialogShowModalWithin>("ShowModalWithin(Parent As Window) As MessageDialogButton")}});
  return definition;
}

// ---- Dialogs ----

QZ_EXPORT void MessageDialogInitializer(RuntimeObject* self) {
  auto* record = Instance<DialogObject>(self);
  new (&record->dialog) MessageDialog;
  constexpr ObjectDefinition* (*kClasses[])() = {CancelButtonClass, ActionButtonClass, AlternateActionButtonClass};
  for (int i = 0; i < 3; ++i) {
    RuntimeObject* button = record->buttons[i] = RuntimeNewObject(LookupObjectDefinition(kClasses[i]()));
    if (!button) return;
    Button(button)->dialog = &record->dialog;
    Button(button)->button = static_cast<MessageDialog::Button>(i);
  }
}
QZ_EXPORT void MessageDialogFinalizer(RuntimeObject* self) {
  auto* record = Instance<DialogObject>(self);
  for (RuntimeObject*& each : record->buttons) {
    if (each) Button(each)->dialog = nullptr;  // the application may keep the button
    RuntimeUnlockObject(std::exchange(each, nullptr));
  }
  std::destroy_at(&record->dialog);
}

QZ_EXPORT int32_t MDIconGetter(RuntimeObject* self, intptr_t) { return Instance<DialogObject>(self)->dialog.icon; }
QZ_EXPORT void MDIconSetter(RuntimeObject* self, intptr_t, int32_t icon) {
  if (icon < GraphicNone || icon > GraphicQuestion) {
    const std::string message = "The integer value " + std::to_string(static_cast<uint32_t>(icon)) +
                                " is not in the range of enumerated icons for the MessageDialog class.";
    return void(RaiseExceptionClassWMessage(OutOfBoundsExceptionClass(), string(message, kASCII), 0));
  }
  Instance<DialogObject>(self)->dialog.icon = icon;
}

QZ_EXPORT RuntimeObject* MDButtonGetter(RuntimeObject* self, intptr_t button) {
  return RuntimeLockObject(Instance<DialogObject>(self)->buttons[button]);
}

QZ_EXPORT RuntimeObject* MessageDialogShowModal(RuntimeObject* self) { return Show(self, nullptr); }
QZ_EXPORT RuntimeObject* MessageDialogShowModalWithin(RuntimeObject* self, RuntimeObject* parent) {
  return Show(self, WindowAround(parent));
}

// ---- Buttons ----

QZ_EXPORT uint8_t MDBBooleanGetter(RuntimeObject* self, intptr_t property) {
  const MessageDialog* dialog = Button(self)->dialog;
  const MessageDialog::Button button = Button(self)->button;
  if (!dialog) return 0;
  if (property == kMDBVisible) return dialog->buttons[button].isVisible;
  return (property == kMDBDefault ? dialog->defaultButton : dialog->cancelButton) == button;
}
QZ_EXPORT void MDBBooleanSetter(RuntimeObject* self, intptr_t property, uint8_t value) {
  MessageDialog* dialog = Button(self)->dialog;
  const MessageDialog::Button button = Button(self)->button;
  if (!dialog) return;
  if (property != kMDBVisible)
    (property == kMDBDefault ? dialog->defaultButton : dialog->cancelButton) =
        value ? button : MessageDialog::kNoButton;
  else if (button != MessageDialog::kAction)
    dialog->buttons[button].isVisible = value;
}

QZ_EXPORT stringStorage* MDBCaptionGetter(RuntimeObject* self, intptr_t) {
  const MessageDialog* dialog = Button(self)->dialog;
  return dialog ? dialog->buttons[Button(self)->button].caption.ExtractStringStorage() : nullptr;
}
QZ_EXPORT void MDBCaptionSetter(RuntimeObject* self, intptr_t, stringStorage* caption) {
  if (MessageDialog* dialog = Button(self)->dialog) dialog->buttons[Button(self)->button].caption = string(caption);
}
}  // namespace qz
