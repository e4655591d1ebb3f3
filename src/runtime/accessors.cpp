#include "qzruntime/runtime/accessors.h"

#include <cstring>

#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
// A plug-in's fields need not be aligned.
template <class T>
T Load(RuntimeObject* object, intptr_t offset) {
  T value;
  std::memcpy(&value, reinterpret_cast<char*>(object) + offset, sizeof value);
  return value;
}
template <class T>
void Store(RuntimeObject* object, intptr_t offset, T value) {
  std::memcpy(reinterpret_cast<char*>(object) + offset, &value, sizeof value);
}

// The old reference goes last: releasing it can run application code, which must find the new one.
template <auto Lock, auto Unlock, class T>
void Replace(RuntimeObject* object, intptr_t offset, T* value) {
  Lock(value);
  T* old = Load<T*>(object, offset);
  Store(object, offset, value);
  Unlock(old);
}
}  // namespace

QZ_EXPORT uint32_t byteGetter(RuntimeObject* object, intptr_t offset) { return Load<uint8_t>(object, offset); }
QZ_EXPORT void byteSetter(RuntimeObject* object, intptr_t offset, uint32_t value) {
  Store(object, offset, static_cast<uint8_t>(value));
}
QZ_EXPORT int32_t shortGetter(RuntimeObject* object, intptr_t offset) { return Load<int16_t>(object, offset); }
QZ_EXPORT void shortSetter(RuntimeObject* object, intptr_t offset, int32_t value) {
  Store(object, offset, static_cast<int16_t>(value));
}
QZ_EXPORT int32_t intGetter(RuntimeObject* object, intptr_t offset) { return Load<int32_t>(object, offset); }
QZ_EXPORT void intSetter(RuntimeObject* object, intptr_t offset, int32_t value) { Store(object, offset, value); }
QZ_EXPORT int64_t int64Getter(RuntimeObject* object, intptr_t offset) { return Load<int64_t>(object, offset); }
QZ_EXPORT void int64Setter(RuntimeObject* object, intptr_t offset, int64_t value) { Store(object, offset, value); }
QZ_EXPORT double singleGetter(RuntimeObject* object, intptr_t offset) { return Load<float>(object, offset); }
QZ_EXPORT void singleSetter(RuntimeObject* object, intptr_t offset, double value) {
  Store(object, offset, static_cast<float>(value));
}
QZ_EXPORT double doubleGetter(RuntimeObject* object, intptr_t offset) { return Load<double>(object, offset); }
QZ_EXPORT void doubleSetter(RuntimeObject* object, intptr_t offset, double value) { Store(object, offset, value); }
QZ_EXPORT uint8_t boolGetter(RuntimeObject* object, intptr_t offset) { return Load<uint8_t>(object, offset); }
QZ_EXPORT void boolSetter(RuntimeObject* object, intptr_t offset, uint8_t value) { Store(object, offset, value); }

QZ_EXPORT stringStorage* stringGetter(RuntimeObject* object, intptr_t offset) {
  return RuntimeLockString(Load<stringStorage*>(object, offset));
}
QZ_EXPORT void stringSetter(RuntimeObject* object, intptr_t offset, stringStorage* value) {
  Replace<RuntimeLockString, RuntimeUnlockString>(object, offset, value);
}
QZ_EXPORT RuntimeObject* objGetter(RuntimeObject* object, intptr_t offset) {
  return RuntimeLockObject(Load<RuntimeObject*>(object, offset));
}
QZ_EXPORT void objSetter(RuntimeObject* object, intptr_t offset, RuntimeObject* value) {
  Replace<RuntimeLockObject, RuntimeUnlockObject>(object, offset, value);
}
QZ_EXPORT RuntimeArray* arrayGetter(RuntimeObject* object, intptr_t offset) {
  return RuntimeLockArray(Load<RuntimeArray*>(object, offset));
}
QZ_EXPORT void arraySetter(RuntimeObject* object, intptr_t offset, RuntimeArray* value) {
  Replace<RuntimeLockArray, RuntimeUnlockArray>(object, offset, value);
}

QZ_EXPORT stringStorage* StringToSSGetter(RuntimeObject* object, intptr_t offset) {
  return reinterpret_cast<intptr_t>(object) + offset ? stringGetter(object, offset) : nullptr;
}
QZ_EXPORT void SSToStringSetter(RuntimeObject* object, intptr_t offset, stringStorage* value) {
  if (reinterpret_cast<intptr_t>(object) + offset) stringSetter(object, offset, value);
}
}  // namespace qz
