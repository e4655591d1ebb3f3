#include "ui/MDIWindow.h"

#include "platform/toolbox/Rect.h"
#include "qzruntime/ui/MDIWindow.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
struct MDIWindow {
  RuntimeObject object;
  int32_t left, top, width, height;
  int32_t minWidth, minHeight, maxWidth, maxHeight;
  uint8_t visible;
};

int32_t* Side(RuntimeObject* window, intptr_t side) {  // null: there is no such one
  auto* frame = Instance<MDIWindow>(window);
  int32_t* const sides[] = {&frame->left, &frame->top, &frame->width, &frame->height};
  return side >= 0 && side < 4 ? sides[side] : nullptr;
}
}  // namespace

ObjectDefinition* MDIWindowClass() {
  static ObjectDefinition* const definition =
      Define({.name = "MDIWindow",
              .objectSize = sizeof(MDIWindow),
              .initializer = Code<MDIWindowConstructor>(),
              .finalizer = Code<MDIWindowDestructor>(),
              .properties = {Property<MDIWindowPosGetter, MDIWindowPosSetter>("Left As Integer", kBoundsLeft),
                             Property<MDIWindowPosGetter, MDIWindowPosSetter>("Top As Integer", kBoundsTop),
                             Property<MDIWindowPosGetter, MDIWindowPosSetter>("Width As Integer", kBoundsWidth),
                             Property<MDIWindowPosGetter, MDIWindowPosSetter>("Height As Integer", kBoundsHeight),
                             Field("MinWidth As Integer", QZ_FIELD(MDIWindow, minWidth)),
                             Field("MinHeight As Integer", QZ_FIELD(MDIWindow, minHeight)),
                             Field("MaxWidth As Integer", QZ_FIELD(MDIWindow, maxWidth)),
                             Field("MaxHeight As Integer", QZ_FIELD(MDIWindow, maxHeight)),
                             Property<MDIWindowTitleGetter, MDIWindowTitleSetter>("Title As String"),
                             Property<MDIWindowVisibleGetter, MDIWindowVisibleSetter>("Visible As Boolean"),
                             Property<MDIWindowHandleGetter>("Handle As Integer")},
              .methods = {Method<MDIWindowMaximize>("Maximize()"), Method<MDIWindowMinimize>("Minimize()"),
                          Method<MDIWindowRestore>("Restore()")},
              .events = Events(MDIWindowHooks)});
  return definition;
}

QZ_EXPORT void MDIWindowConstructor(RuntimeObject* window) {
  auto* frame = Instance<MDIWindow>(window);
  frame->minWidth = frame->minHeight = 64;
  frame->maxWidth = frame->maxHeight = 32000;
  frame->visible = 1;
}
QZ_EXPORT void MDIWindowDestructor(RuntimeObject*) {}

QZ_EXPORT int32_t MDIWindowPosGetter(RuntimeObject* window, intptr_t side) {
  const int32_t* place = Side(window, side);
  return place ? *place : 0;
}
QZ_EXPORT void MDIWindowPosSetter(RuntimeObject* window, intptr_t side, int32_t value) {
  if (int32_t* place = Side(window, side)) *place = ToCoordinate(value);
}

QZ_EXPORT stringStorage* MDIWindowTitleGetter(RuntimeObject*, intptr_t) { return nullptr; }
QZ_EXPORT void MDIWindowTitleSetter(RuntimeObject*, intptr_t, stringStorage*) {}
QZ_EXPORT uint8_t MDIWindowVisibleGetter(RuntimeObject* window, intptr_t) {
  return Instance<MDIWindow>(window)->visible;
}
QZ_EXPORT void MDIWindowVisibleSetter(RuntimeObject* window, intptr_t, uint8_t visible) {
  Instance<MDIWindow>(window)->visible = visible;
}
QZ_EXPORT int32_t MDIWindowHandleGetter(RuntimeObject*, intptr_t) { return 0; }

QZ_EXPORT void MDIWindowMaximize(RuntimeObject*) {}
QZ_EXPORT void MDIWindowMinimize(RuntimeObject*) {}
QZ_EXPORT void MDIWindowRestore(RuntimeObject*) {}
}  // namespace qz
