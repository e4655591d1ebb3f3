#include "ui/FolderItemDialog.h"

#include <utility>

#include "files/FolderItem.h"
#include "files/FolderItemImp/NativeItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "platform/saving.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/ui/FolderItemDialog.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/FileDialog.h"

namespace qz {
namespace {
struct FolderItemDialog {
  RuntimeObject object;
  int32_t kind;  // FileDialogSpec::Kind; -1: the abstract class
  int32_t top, left;
  stringStorage *title, *actionCaption, *cancelCaption, *suggestedName, *prompt, *filter;
  RuntimeObject *initialDirectory, *result;
};
FolderItemDialog* Dialog(RuntimeObject* self) { return Instance<FolderItemDialog>(self); }

// Of a folder, or of the one that a file lies in. Empty: the system's own files have none there.
std::string FolderToShow(RuntimeObject* item) {
  const FolderItemImp* imp = ImpOf(item, LookAt::kFile);
  const std::string* path = imp ? imp->SystemPath() : nullptr;
  if (!path) return {};
  return IsFolder(*path) ? *path : FolderOf(*path);
}

RuntimeObject* Show(RuntimeObject* self, Window* parent) {
  const Object held(self);
  FolderItemDialog* dialog = Dialog(self);
  if (dialog->kind < 0)
    return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(),
                                       "It looks like you're trying to use the abstract FolderItemDialog class instead "
                                       "of a concrete class",
                                       0);
  RuntimeUnlockObject(std::exchange(dialog->result, nullptr));
  const std::optional<std::string> path = AskForFile({.kind = static_cast<FileDialogSpec::Kind>(dialog->kind),
                                                      .title = string(dialog->title),
                                                      .prompt = string(dialog->prompt),
                                                      .actionCaption = string(dialog->actionCaption),
                                                      .cancelCaption = string(dialog->cancelCaption),
                                                      .suggestedName = string(dialog->suggestedName),
                                                      .filter = string(dialog->filter),
                                                      .folder = FolderToShow(dialog->initialDirectory),
                                                      .left = dialog->left,
                                                      .top = dialog->top},
                                                     parent);
  if (!path) return nullptr;
  SettleFiles(LookAt::kOthers);
  RuntimeObject* chosen = NewFolderItem(Resolved(FolderItemRef(new NativeItem(*path)), kDeepAlias));
  RuntimeUnlockObject(std::exchange(dialog->result, RuntimeLockObject(chosen)));  // a handler may have shown it again
  return chosen;
}

ObjectDefinition* Subclass(const char* name, MethodImplementation initializer) {
  return Define({.name = name,
                 .super = FolderItemDialogClass(),
                 .objectSize = sizeof(FolderItemDialog),
                 .initializer = initializer});
}

// What the global functions do: a dialog of its own, of that class.
RuntimeObject* Ask(ObjectDefinition* itsClass, stringStorage* filter, stringStorage* name) {
  const auto self = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(itsClass)));
  if (!self) return nullptr;
  Dialog(self.get())->filter = AddReference(filter);
  Dialog(self.get())->suggestedName = AddReference(name);
  return Show(self.get(), nullptr);
}
}  // namespace

ObjectDefinition* FolderItemDialogClass() {
  static ObjectDefinition* const definition =
      Define({.name = "FolderItemDialog",
              .objectSize = sizeof(FolderItemDialog),
              .initializer = Code<FolderItemDialogInitializer>(),
              .finalizer = Code<FolderItemDialogFinalizer>(),
              .properties = {Field("Top As Integer", QZ_FIELD(FolderItemDialog, top)),
                             Field("Left As Integer", QZ_FIELD(FolderItemDialog, left)),
                             Field("InitialDirectory As FolderItem", QZ_FIELD(FolderItemDialog, initialDirectory)),
                             ReadOnlyField("Result As FolderItem", QZ_FIELD(FolderItemDialog, result)),
                             Field("Filter As String", QZ_FIELD(FolderItemDialog, filter)),
                             Field("Title As String", QZ_FIELD(FolderItemDialog, title)),
                             Field("ActionButtonCaption As String", QZ_FIELD(FolderItemDialog, actionCaption)),
                             Field("CancelButtonCaption As String", QZ_FIELD(FolderItemDialog, cancelCaption)),
                             Field("SuggestedFileName As String", QZ_FIELD(FolderItemDialog, suggestedName)),
                             Field("PromptText As String", QZ_FIELD(FolderItemDialog, prompt))},
              .methods = {Method<FolderItemDialogShowModal>("ShowModal() As FolderItem"),
                          Method<FolderItemDialogShowWithin>("ShowModalWithin(Parent As Window) As FolderItem")}});
  return definition;
}
ObjectDefinition* OpenDialogClass() {
  static ObjectDefinition* const definition = Subclass("OpenDialog", Code<OpenDialogInitializer>());
  return definition;
}
ObjectDefinition* SaveAsDialogClass() {
  static ObjectDefinition* const definition = Subclass("SaveAsDialog", Code<SaveAsDialogInitializer>());
  return definition;
}
ObjectDefinition* SelectFolderDialogClass() {
  static ObjectDefinition* const definition = Subclass("SelectFolderDialog", Code<SelectFolderDialogInitializer>());
  return definition;
}

QZ_EXPORT void FolderItemDialogInitializer(RuntimeObject* self) {
  Dialog(self)->kind = Dialog(self)->top = Dialog(self)->left = -1;
}
QZ_EXPORT void OpenDialogInitializer(RuntimeObject* self) { Dialog(self)->kind = FileDialogSpec::kOpen; }
QZ_EXPORT void SaveAsDialogInitializer(RuntimeObject* self) { Dialog(self)->kind = FileDialogSpec::kSave; }
QZ_EXPORT void SelectFolderDialogInitializer(RuntimeObject* self) { Dialog(self)->kind = FileDialogSpec::kFolder; }

QZ_EXPORT void FolderItemDialogFinalizer(RuntimeObject* self) {
  FolderItemDialog* dialog = Dialog(self);
  for (stringStorage** text : {&dialog->title, &dialog->actionCaption, &dialog->cancelCaption, &dialog->suggestedName,
                               &dialog->prompt, &dialog->filter})
    RemoveReference(std::exchange(*text, nullptr));
  for (RuntimeObject** item : {&dialog->initialDirectory, &dialog->result})
    RuntimeUnlockObject(std::exchange(*item, nullptr));
}

QZ_EXPORT RuntimeObject* FolderItemDialogShowModal(RuntimeObject* self) { return Show(self, nullptr); }
QZ_EXPORT RuntimeObject* FolderItemDialogShowWithin(RuntimeObject* self, RuntimeObject* parent) {
  return Show(self, WindowAround(parent));
}

QZ_EXPORT RuntimeObject* RuntimeGetOpenFolderItem(stringStorage* filter) {
  return Ask(OpenDialogClass(), filter, nullptr);
}
QZ_EXPORT RuntimeObject* RuntimeGetSaveFolderItem(stringStorage* filter, stringStorage* defaultName) {
  return Ask(SaveAsDialogClass(), filter, defaultName);
}
QZ_EXPORT RuntimeObject* RuntimeSelectFolder() { return Ask(SelectFolderDialogClass(), nullptr, nullptr); }
}  // namespace qz
