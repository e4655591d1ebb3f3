/* What the compiler emits into every application: text literals, and classes with the events that they answer. */
#pragma once
#include <string.h>
#ifdef __cplusplus
#include <string>
#endif

#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

static inline stringStorage* Literal(const char* text) {
  return RuntimeGetStructureContents(text, (int32_t)strlen(text));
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

/* How a function that has no Try ends. First of all it passes the exception on, if there is one. */
static inline void Leave(RuntimeHandler* record) {
  RuntimeCloseHandler(record);
  if (!record->caught) return;
  RuntimeReraiseException(record->caught);
  RuntimeUnlockObject(record->caught);
}

#ifdef __cplusplus
inline RuntimeObject* New(const char* className) {
  stringStorage* name = Literal(className);
  RuntimeObject* made = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  return made;
}

// Calls it with the text as the language has it, and answers what it does.
template <class Use>
auto WithLiteral(const std::string& text, Use use) {
  struct Owner {
    stringStorage* text;
    ~Owner() { RuntimeUnlockString(text); }
  } made{Literal(text.c_str())};
  return use(made.text);
}

// object.name = value. The type must be the property's: double, int32_t, uint8_t, stringStorage*, RuntimeObject*.
template <class Value>
void Assign(RuntimeObject* object, const char* name, Value value) {
  const RuntimePropertyEntry* property = RuntimeClassOf(object)->properties;
  while (strncmp(CString(property->key), name, strlen(name)) != 0 || CString(property->key)[strlen(name)] != '%')
    ++property;
  reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Value)>(property->setter)(object, property->parameter, value);
}

template <class Handler>
void On(RuntimeClass* itsClass, const char* event, Handler handler) {  // as Answer, with a lambda
  Answer(itsClass, event, reinterpret_cast<RuntimeFunction>(+handler));
}
#endif
