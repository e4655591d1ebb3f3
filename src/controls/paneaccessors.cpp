#include "qzruntime/controls/paneaccessors.h"

#include "controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"

namespace qz {
namespace {
template <auto setter, class Value>
void Set(RuntimeObject* control, intptr_t offset, Value value) {
  SubPane* pane = PaneOf(control);
  if (pane) pane->InvalidatePane();  // it may have reached farther
  setter(control, offset, value);
  if (pane) pane->InvalidatePane();
}
}  // namespace

QZ_EXPORT stringStorage* paneStringGetter(RuntimeObject* control, intptr_t offset) {
  return stringGetter(control, offset);
}
QZ_EXPORT void paneStringSetter(RuntimeObject* control, intptr_t offset, stringStorage* value) {
  Set<stringSetter>(control, offset, value);
}
QZ_EXPORT uint8_t paneBoolGetter(RuntimeObject* control, intptr_t offset) { return boolGetter(control, offset); }
QZ_EXPORT void paneBoolSetter(RuntimeObject* control, intptr_t offset, uint8_t value) {
  Set<boolSetter>(control, offset, value);
}
QZ_EXPORT int32_t paneIntGetter(RuntimeObject* control, intptr_t offset) { return intGetter(control, offset); }
QZ_EXPORT void paneIntSetter(RuntimeObject* control, intptr_t offset, int32_t value) {
  Set<intSetter>(control, offset, value);
}
QZ_EXPORT int32_t paneShortGetter(RuntimeObject* control, intptr_t offset) { return shortGetter(control, offset); }
QZ_EXPORT void paneShortSetter(RuntimeObject* control, intptr_t offset, int32_t value) {
  Set<shortSetter>(control, offset, value);
}
QZ_EXPORT RuntimeObject* paneObjGetter(RuntimeObject* control, intptr_t offset) { return objGetter(control, offset); }
QZ_EXPORT void paneObjSetter(RuntimeObject* control, intptr_t offset, RuntimeObject* value) {
  Set<objSetter>(control, offset, value);
}
}  // namespace qz
