#include "controls/paneaccessors.h"

#include "controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"

namespace qz {
namespace {
// The accessors of plain fields take the way from the object to the field, wherever that is.
intptr_t WayToPane(RuntimeObject* control, const PaneField& field) {
  return reinterpret_cast<intptr_t>(field.inPane(PaneOf(control))) - reinterpret_cast<intptr_t>(control);
}

template <auto getter>
auto Get(RuntimeObject* control, intptr_t parameter) {
  const auto& field = *reinterpret_cast<const PaneField*>(parameter);
  return getter(control, PaneOf(control) ? WayToPane(control, field) : static_cast<intptr_t>(field.offset));
}
template <auto setter, class Value>
void Set(RuntimeObject* control, intptr_t parameter, Value value) {
  const auto& field = *reinterpret_cast<const PaneField*>(parameter);
  if (SubPane* pane = PaneOf(control)) {
    pane->InvalidatePane();  // it may have reached farther
    setter(control, WayToPane(control, field), value);
    pane->InvalidatePane();
  }
  setter(control, static_cast<intptr_t>(field.offset), value);
}
}  // namespace

QZ_EXPORT stringStorage* paneStringGetter(RuntimeObject* control, intptr_t parameter) {
  return Get<stringGetter>(control, parameter);
}
QZ_EXPORT void paneStringSetter(RuntimeObject* control, intptr_t parameter, stringStorage* value) {
  Set<stringSetter>(control, parameter, value);
}
QZ_EXPORT uint8_t paneBoolGetter(RuntimeObject* control, intptr_t parameter) {
  return Get<boolGetter>(control, parameter);
}
QZ_EXPORT void paneBoolSetter(RuntimeObject* control, intptr_t parameter, uint8_t value) {
  Set<boolSetter>(control, parameter, value);
}
QZ_EXPORT int32_t paneIntGetter(RuntimeObject* control, intptr_t parameter) {
  return Get<intGetter>(control, parameter);
}
QZ_EXPORT void paneIntSetter(RuntimeObject* control, intptr_t parameter, int32_t value) {
  Set<intSetter>(control, parameter, value);
}
QZ_EXPORT int32_t paneShortGetter(RuntimeObject* control, intptr_t parameter) {
  return Get<shortGetter>(control, parameter);
}
QZ_EXPORT void paneShortSetter(RuntimeObject* control, intptr_t parameter, int32_t value) {
  Set<shortSetter>(control, parameter, value);
}
QZ_EXPORT RuntimeObject* paneObjGetter(RuntimeObject* control, intptr_t parameter) {
  return Get<objGetter>(control, parameter);
}
QZ_EXPORT void paneObjSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* value) {
  Set<objSetter>(control, parameter, value);
}
}  // namespace qz
