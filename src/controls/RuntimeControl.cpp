#include "controls/RuntimeControl.h"

#include <utility>

#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"
#include "ui/SubPane.h"
#include "ui/mouseCursor.h"

namespace qz {
namespace {
RuntimeControl* Control(RuntimeObject* object) { return Instance<RuntimeControl>(object); }
}  // namespace

ObjectDefinition* ControlClass() {
  static ObjectDefinition* const definition = Define({
      .name = "Control",
      .objectSize = sizeof(RuntimeControl),
      .initializer = Code<RuntimeControlInitializer>(),
      .finalizer = Code<RuntimeControlFinalizer>(),
      .properties = {Field("Name As String", QZ_FIELD(RuntimeControl, name)),
                     Field("Index As Integer", QZ_FIELD(RuntimeControl, index)),
                     Field("TabPanelIndex As Integer", QZ_FIELD(RuntimeControl, tabPanelIndex)),
                     Property<controlWindowGetter>("Window As Window")},
      .events = Events(ControlHooks),
  });
  return definition;
}

ObjectDefinition* RectControlClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RectControl",
              .super = ControlClass(),
              .properties = {Field<controlMouseCursorSetter>("MouseCursor As MouseCursor",
                                                             QZ_FIELD(RuntimeControl, mouseCursor))},
              .events = Events(ComponentHooks)});
  return definition;
}

ObjectDefinition* PaneChildInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "_PaneChild",
              .isAnInterface = true,
              .methods = {Method("_SetWindow(owner As Window)"), Method("Window() As Window"),
                          Method("_Index() As Integer"), Method("_SetIndex(index As Integer)")}});
  return definition;
}

QZ_EXPORT void RuntimeControlInitializer(RuntimeObject* control) { Control(control)->index = kNoIndex; }

QZ_EXPORT void RuntimeControlFinalizer(RuntimeObject* object) {
  RuntimeControl* control = Control(object);
  for (stringStorage** text : {&control->name, &control->balloonHelp, &control->disabledBalloonHelp, &control->helpTag})
    RemoveReference(std::exchange(*text, nullptr));
  RuntimeUnlockObject(std::exchange(control->mouseCursor, nullptr));
  delete std::exchange(control->menuHandlers, nullptr);
  control->window = {};
}

QZ_EXPORT RuntimeObject* controlWindowGetter(RuntimeObject* control, intptr_t) {
  return control ? RuntimeLockObject(Control(control)->window.get()) : nullptr;
}

QZ_EXPORT void controlMouseCursorSetter(RuntimeObject* control, intptr_t, RuntimeObject* cursor) {
  if (!control) return;
  objSetter(control, offsetof(RuntimeControl, mouseCursor), cursor);
  if (SubPane* pane = Control(control)->pane) pane->setMouseCursor(CursorOf(cursor));
}
}  // namespace qz
