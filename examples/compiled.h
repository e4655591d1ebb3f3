/* What the compiler emits into every application: text literals, and classes with the events that they answer. */
#pragma once
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#ifdef __cplusplus
#include <initializer_list>
#include <string>
#include <type_traits>
#include <utility>
#endif

#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

static inline stringStorage* Literal(const char* text) {
  stringStorage* made = RuntimeGetStructureContents(text, (int32_t)strlen(text));
  if (made) made->encoding = kEncodingUTF8; /* nobody shares it yet */
  return made;
}
static inline const char* CString(stringStorage* text) { return text ? (const char*)text->text + 1 : ""; }

/* Class `name` Inherits `superName`. The superclass can be any class of the library. */
static inline RuntimeClass* Subclass(const char* name, const char* superName, size_t instanceSize) {
  stringStorage* super = Literal(superName);
  RuntimeClass* base = RuntimeLookupClass(super);
  RuntimeUnlockString(super);
  RuntimeClass* made = RuntimeNewClass(base, base->methodCount, base->interfaceCount, base->eventCount,
                                       base->memberFunctionCount, base->propertyCount);
  made->name = Literal(name);
  if (instanceSize) made->instanceSize = (int32_t)instanceSize;
  return made;
}

/* Event `event` ... End Event. Of two with that name it is the one that was declared last. */
static inline void Answer(RuntimeClass* itsClass, const char* event, RuntimeFunction handler) {
  int32_t i = itsClass->eventCount;
  while (i-- > 0 && strcmp(CString(itsClass->events[i].name), event) != 0) {
  }
  if (i >= 0) itsClass->events[i].code = handler;
}

/* The program's one application object is of that class. */
static inline void RegisterApplication(RuntimeClass* itsClass) {
  RuntimeObject* application = RuntimeNewObject(itsClass);
  RuntimeRegisterAppObject(application);
  RuntimeUnlockObject(application);
}

/* How a function that has no Try ends. First of all it passes the exception on, if there is one. */
static inline void Leave(RuntimeHandler* record) {
  RuntimeCloseHandler(record);
  if (!record->caught) return;
  RuntimeReraiseException(record->caught);
  RuntimeUnlockObject(record->caught);
}

#ifdef __cplusplus
struct Text {  // a literal, for the time of the call that it is an argument of
  explicit Text(const std::string& text) : storage(Literal(text.c_str())) {}
  Text(const Text&) = delete;
  ~Text() { RuntimeUnlockString(storage); }
  operator stringStorage*() const { return storage; }
  stringStorage* const storage;
};
inline std::string Take(stringStorage* text) {  // which a function has answered
  std::string copy = CString(text);
  RuntimeUnlockString(text);
  return copy;
}

inline RuntimeClass* ClassNamed(const char* name) { return RuntimeLookupClass(Text(name)); }
inline RuntimeObject* New(const char* className) { return RuntimeNewObject(ClassNamed(className)); }

struct Value {  // of a property
  template <class Number, class = std::enable_if_t<std::is_arithmetic_v<Number> || std::is_enum_v<Number>>>
  Value(Number value) : number(static_cast<double>(value)) {}
  Value(const std::string& value) : text(value) {}
  Value(const char* value) : text(value) {}
  Value(RuntimeObject* value) : object(value) {}

  double number = 0;
  std::string text;
  RuntimeObject* object = nullptr;
};

// Of two with that name the one that was declared last.
inline const RuntimePropertyEntry& PropertyNamed(const RuntimeClass* itsClass, const std::string& name) {
  for (int32_t i = itsClass->propertyCount; i-- > 0;)
    if (std::string(CString(itsClass->properties[i].key)).compare(0, name.size() + 1, name + '%') == 0)  // "Visible%b%"
      return itsClass->properties[i];
  fprintf(stderr, "%s has no property %s.\n", CString(itsClass->name), name.c_str());
  abort();
}

// object.name = value
inline void Set(RuntimeObject* object, const std::string& name, const Value& value) {
  const RuntimePropertyEntry& property = PropertyNamed(RuntimeClassOf(object), name);
  auto call = [&](auto its) {
    reinterpret_cast<void (*)(RuntimeObject*, intptr_t, decltype(its))>(property.setter)(object, property.parameter,
                                                                                         its);
  };
  switch (CString(property.key)[name.size() + 1]) {
    case 'b':
      return call(static_cast<uint8_t>(value.number != 0));
    case 'f':
      return call(value.number);
    case 's':
      return call(Text(value.text).storage);
    case 'o':
      return call(value.object);
    default:
      call(static_cast<int32_t>(static_cast<int64_t>(value.number)));
  }
}

using Properties = std::initializer_list<std::pair<const char*, Value>>;
inline void Set(RuntimeObject* object, Properties properties) {
  for (const auto& [name, value] : properties) Set(object, name, value);
}

// Class `name` Implements interface. The methods are named as the compiler links them: "Name.Method%result%o<Name>...".
inline RuntimeClass* Implementing(const char* name, const char* interface,
                                  std::initializer_list<std::pair<const char*, RuntimeFunction>> methods) {
  RuntimeClass* made = RuntimeNewClass(nullptr, 0, 1, 0, 0, 0);
  made->name = Literal(name);
  const int32_t count = static_cast<int32_t>(methods.size());
  RuntimeEntry* entries = RuntimeNewVtable(count);
  auto* interfaces = reinterpret_cast<RuntimeInterfaceEntry*>(made + 1);  // they lie right behind the class
  interfaces[0] = {ClassNamed(interface), count, entries};
  for (const auto& [linkName, code] : methods) *entries++ = {code, Literal(linkName)};
  return made;
}
template <class Method>
RuntimeFunction Code(Method method) {  // of a lambda
  return reinterpret_cast<RuntimeFunction>(+method);
}

template <class Handler>
void On(RuntimeClass* itsClass, const char* event, Handler handler) {  // as Answer, with a lambda
  Answer(itsClass, event, Code(handler));
}
#endif
