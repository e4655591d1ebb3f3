/*
 * Exports small functions that compiled applications and plug-ins call: project objects, number
 * conversions, windows, menus and the lookup of plug-in routines. Nearly all pass straight on to
 * other parts of the runtime after testing for null. getPluginRoutineToc does more: it takes a
 * coded name apart, finds the class and leaves the choice of function to FindMember.
 */
#include "runtime/services.h"

#include <string_view>

#include "plugins/plugins.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/numbers.h"
#include "qzruntime/runtime/services.h"
#include "qzruntime/ui/menubar.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/alert.h"
#include "runtime/application.h"
#include "runtime/intrinsicClass.h"
#include "runtime/mainloop.h"
#include "strings/bytetext.h"
#include "ui/windows.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeMain";

// The kind picks the list and the function: 'M' a method, 'W' its assignment form, 'G' a
// property's getter, 'S' its setter. The first name that matches, whatever its case, decides, even
// if its code is null.
RuntimeFunction FindMember(const ObjectDefinition& definition, char kind, std::string_view name) {
  for (const ObjectMethod& each : definition.methods)
    if ((kind == 'M' || kind == 'W') && ustrcmpi(each.name, name) == 0)
      return kind == 'M' ? each.implementation.code : each.assignment.code;
  for (const InstanceVariable& each : definition.properties)
    if ((kind == 'G' || kind == 'S') && ustrcmpi(each.name, name) == 0)
      return kind == 'G' ? each.getter.code : each.setter.code;
  return nullptr;
}
}  // namespace

// Index 0 stands for no object. Any other index is used as it is, without a check against the
// table's size, and the object comes back locked for the caller.
QZ_EXPORT RuntimeObject* RuntimeProjectObject(int32_t index) {
  return index && projectObjects ? RuntimeLockObject(projectObjects[index]) : nullptr;
}
QZ_EXPORT RuntimeObject* RuntimePictureReference(int32_t index) { return RuntimeProjectObject(index); }

QZ_EXPORT int32_t FPToInt(double value) { return RuntimeCvtReal64ToSInt32(value); }
// Widening a float to a double is exact, so the double conversion serves here too.
QZ_EXPORT int32_t SingleToInt(double value) { return RuntimeCvtReal64ToSInt32(value); }
QZ_EXPORT double IntToFP(int32_t value) { return value; }

QZ_EXPORT void RuntimeShowWindow(RuntimeObject* window) {
  if (window) SetWindowVisible(window, true);
}
QZ_EXPORT void RuntimeHideWindow(RuntimeObject* window) {
  if (window) SetWindowVisible(window, false);
}
QZ_EXPORT void RuntimeShowAsWindow(RuntimeObject* window) {
  if (!window) return;
  SetWindowVisible(window, true);
  CreateStandAloneWindow(window);
}
QZ_EXPORT void RuntimeShowModal(RuntimeObject* window) {
  if (!window) return;
  // Events handled in the loop can drop the last other reference to the window, which the loop
  // condition still reads.
  Object held(window);
  CreateStandAloneWindow(window);
  SetWindowVisible(window, true);
  // Ends when the window is hidden or ModalEvents returns false. Visibility is tested first, so no
  // further events are handled once the window is gone from view.
  while (IsWindowVisible(window) && ModalEvents(true)) {
  }
}
QZ_EXPORT void RuntimeCloseWindow(RuntimeObject* window) {
  if (window) CloseWindow(window);
}

QZ_EXPORT RuntimeObject* RuntimeMenuReference(stringStorage* name) {
  auto menuBar = Object::Adopt(CurrentMenuBar());
  return menuBar ? RuntimeMenuItemLookup(menuBar.get(), name) : nullptr;
}
QZ_EXPORT RuntimeObject* RuntimeMenuArrayReference() {
  FailedAssertion(kFile, 2762, "0");
  return nullptr;
}
QZ_EXPORT RuntimeObject* RuntimeCloneMenu() {
  FailedAssertion(kFile, 2768, "0");
  return nullptr;
}
QZ_EXPORT uint8_t RuntimeThreed() { return drawsControlsItself; }

// Takes a kind letter and a name, with the class before a '!': "MPen!Draw" is the method Draw of
// the class Pen, while "MDraw" is a plug-in method outside any class.
QZ_EXPORT RuntimeFunction getPluginRoutineToc(const char* member) {
  std::string_view text = member ? member : "";
  char kind = text.empty() ? '\0' : text[0];
  if (kind != 'M' && kind != 'W' && kind != 'G' && kind != 'S') {
    FailedAssertion(kFile, 867, "0", member);
    return nullptr;
  }
  text.remove_prefix(1);
  size_t mark = text.find('!');
  if (mark == text.npos) return FindPluginMethod(text, kind == 'W');

  string className(text.substr(0, mark), kUTF8);
  ObjectDefinition* definition = getIntrinsicClass(className);
  // Built-in classes go first, so a plug-in class of the same name is reached only if there is no
  // built-in one.
  if (!definition) definition = FindPluginClass(className);
  // A member that the class lacks gives null quietly, whereas an unknown class is reported below.
  if (definition) return FindMember(*definition, kind, text.substr(mark + 1));
  FailedAssertion(kFile, 831, "0", ("Unable to load class: " + className).CString());
  return nullptr;
}

QZ_EXPORT RuntimeObject* getAppleEventTarget(stringStorage*, stringStorage*) { return nullptr; }
QZ_EXPORT RuntimeObject* newAppleEventTarget(stringStorage*, stringStorage*, stringStorage*, stringStorage*) {
  return nullptr;
}
QZ_EXPORT void CarbonDebug(const char*) {}
}  // namespace qz
