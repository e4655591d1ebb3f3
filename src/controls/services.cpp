#include "qzruntime/controls/services.h"

#include <algorithm>
#include <string>

#include "controls/RuntimeControl.h"
#include "platform/ByteOrder.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "runtime/alert.h"
#include "runtime/memory.h"
#include "runtime/notifiers.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeControl";

// The one that stores into a plain field; null: the type has none.
RuntimeFunction FieldSetter(std::string_view type) {
  const auto known = std::ranges::find(kLanguageTypes, type, &LanguageType::linkCode);
  return known == std::end(kLanguageTypes) ? nullptr : AccessorsOf(known->stored).setter.code;
}

// Takes the value off the data and sets it. False: there is no such value.
bool SetNext(RuntimeObject* object, const RuntimePropertyEntry& property, std::string_view type,
             std::string_view& data) {
  auto take = [&](size_t length) -> const char* {
    if (data.size() < length) return nullptr;
    const char* taken = data.data();
    data.remove_prefix(length);
    return taken;
  };
  auto set = [&]<class Value>(Value value) {
    const RuntimeFunction setter = property.setter == kPlainField ? FieldSetter(type) : property.setter;
    if (!setter) return false;
    reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Value)>(setter)(object, property.parameter, value);
    return true;
  };
  const char kind = type.empty() ? 0 : type[0];
  if (kind == 'b') {
    const char* at = take(1);
    return at && set(static_cast<uint8_t>(*at != 0));
  }
  if (kind == 'c') {
    const char* at = take(3);
    return at && set(static_cast<uint32_t>(LoadBig<uint16_t>(at) << 8 | static_cast<uint8_t>(at[2])));
  }
  if (kind == 'i') {
    const char* at = take(4);
    if (!at) return false;
    const auto value = LoadBig<int32_t>(at);
    return type == "i8" ? set(int64_t{value}) : set(value);
  }
  if (type == "f4") {
    const char* at = take(4);
    return at && set(double{LoadBig<float>(at)});
  }
  if (kind == 'f') {
    const char* at = take(8);
    return at && set(LoadBig<double>(at));
  }
  if (kind == 's') {
    const char* length = take(4);
    const char* at = length ? take(LoadBig<uint32_t>(length)) : nullptr;
    return at && set(string(std::string_view(at, LoadBig<uint32_t>(length)), kUTF8).storage());
  }
  FailedAssertion(kFile, 0, "0", "Illegal type in mass property input.");
  return false;
}

bool AreMissing(RuntimeObject** self, RuntimeObject** me) {
  if (!self) FailedAssertion(kFile, 0, "selfVar");
  if (!me) FailedAssertion(kFile, 0, "meVar");
  return !self || !me;
}
}  // namespace

QZ_EXPORT void RuntimeMassPropertySetter(RuntimeObject* object, stringStorage* values) {
  if (!object) return;
  const Object held(object);
  const string kept(values);
  const RuntimeClass* itsClass = object->runtimeClass;
  for (std::string_view data = Bytes(values); data.size() >= 2;) {
    const auto index = LoadBig<uint16_t>(data.data());
    data.remove_prefix(2);
    if (index >= itsClass->propertyCount) return FailedAssertion(kFile, 0, "destIndex < propTableCount");
    const RuntimePropertyEntry& property = itsClass->properties[index];
    const std::string key(Bytes(property.key));  // "Width%i4%"
    if (!property.setter) return FailedAssertion(kFile, 0, "0", ("Assignment to read-only property " + key).c_str());
    std::string_view type = key;
    type.remove_prefix(std::min(type.find('%'), type.size() - 1) + 1);
    if (!SetNext(object, property, type.substr(0, type.find('%')), data)) return;
  }
}

// ---- Self and Me ----

QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMe(RuntimeObject** self, RuntimeObject** me) {
  if (AreMissing(self, me)) return nullptr;
  RuntimeObject* object = *me = *self;
  if (AsControl(object)) return *self = controlWindowGetter(object, 0);
  if (supportsInterface(object, PaneChildInterface())) {
    using Window = RuntimeObject* (*)(RuntimeObject*);
    if (auto window = reinterpret_cast<Window>(interfaceMethodProc(object, PaneChildInterface(), "Window")))
      return *self = window(object);
    FailedAssertion(kFile, 0, "vtable");
  } else {
    FailedAssertion(kFile, 0, "0", "Non-control object has a window event implementation");
  }
  return RuntimeLockObject(object);  // Self stays, and is released like any other
}

QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMeClass(RuntimeObject** self, RuntimeObject** me,
                                                       RuntimeClass* container) {
  if (AreMissing(self, me)) return nullptr;
  *me = *self;
  const RuntimeControl* each = AsControl(*self);
  while (each && (each = ParentOf(*each)))
    if (RuntimeObjectIsa(const_cast<RuntimeObject*>(&each->object), container))
      return *self = RuntimeLockObject(const_cast<RuntimeObject*>(&each->object));
  const std::string name(container ? Bytes(container->name) : "");
  FailedAssertion(kFile, 0, "0", ("couldn't find " + name + " in container chain").c_str());
  return *self = nullptr;
}

QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMeObj(RuntimeObject** self, RuntimeObject** me, RuntimeObject* object) {
  if (AreMissing(self, me)) return nullptr;
  *me = *self;
  return *self = RuntimeLockObject(object);
}

// ---- Handlers of one object ----

QZ_EXPORT void RuntimeInstallInstanceEventHandler(RuntimeObject* target, stringStorage* eventName, void* handler) {
  if (!target) return FailedAssertion(kFile, 0, "target");
  const RuntimeClass* itsClass = target->runtimeClass;
  if (!itsClass) return FailedAssertion(kFile, 0, "target->classPtr");
  const int32_t count = itsClass->eventCount;
  if (count && target->eventTable == itsClass->events) {
    auto* own = static_cast<RuntimeEntry*>(OSalloc(sizeof(RuntimeEntry) * static_cast<size_t>(count)));
    if (!own) return void(RaiseOutOfMemory());
    std::copy_n(itsClass->events, count, own);
    target->eventTable = own;
  }
  for (int32_t i = count; i-- > 0;) {
    RuntimeEntry& event = target->eventTable[i];
    if (ustrcmpi(Bytes(event.name), Bytes(eventName)) != 0) continue;
    if (event.code) {
      const std::string message = "Attempting to implement an event that was already implemented. Class " +
                                  std::string(Bytes(itsClass->name)) + ", Event " + std::string(Bytes(eventName));
      FailedAssertion(kFile, 0, "NULL == target->eventTable[ctr].vector", message.c_str());
    }
    event.code = reinterpret_cast<RuntimeFunction>(handler);
    return;
  }
}
}  // namespace qz
