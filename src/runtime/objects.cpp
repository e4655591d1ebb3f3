/*
 * Describes the language's types and finds the code behind events. The records of the primitive
 * types carry functions that turn a value in an intptr_t into text and back, and that release and
 * retain it. TypeNamed leads from a declared name to such a record, a class or an array type;
 * GetName and BuildLinkNameTypeCode lead back, switching on the kind before they cast. The last
 * three functions search an object for handlers: the application's in its event table, the
 * library's along the chain of its classes.
 */
#include "runtime/objects.h"

#include <bit>
#include <string>

#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"

namespace {
using namespace qz;

// A string is its own text, so both directions only take one more reference, which the caller owns
// just as it owns what Detach gives it in the functions below.
stringStorage* KeepText(intptr_t value) { return RuntimeLockString(reinterpret_cast<stringStorage*>(value)); }
intptr_t KeepStorage(stringStorage* text) { return reinterpret_cast<intptr_t>(RuntimeLockString(text)); }
void ReleaseText(intptr_t value) { RuntimeUnlockString(reinterpret_cast<stringStorage*>(value)); }
void RetainText(intptr_t value) { RuntimeLockString(reinterpret_cast<stringStorage*>(value)); }

stringStorage* WriteNumber(intptr_t value) { return ultoa(static_cast<int32_t>(value)).Detach(); }
intptr_t ReadNumber(stringStorage* text) { return uatol(Bytes(text)); }

stringStorage* WriteBoolean(intptr_t value) { return string(value ? "True" : "False").Detach(); }
// Anything but "True", in whatever case, reads as false, "1" and the empty text included.
intptr_t ReadBoolean(stringStorage* text) { return ustrcmpi(Bytes(text), "True") == 0; }

// The value carries the bits of the float, not its number: 1.0 arrives as 0x3F800000, and a
// numeric cast would write 1065353216.
stringStorage* WriteSingle(intptr_t value) {
  return udtoa(std::bit_cast<float>(static_cast<uint32_t>(value)), true).Detach();
}
// Going through uint32_t leaves the upper half of a 64-bit value zero; a signed type would spread
// the sign bit of a negative number over it.
intptr_t ReadSingle(stringStorage* text) { return std::bit_cast<uint32_t>(static_cast<float>(uatod(Bytes(text)))); }

// These values own nothing, so there is nothing to release or retain.
#define QZ_NUMBER(name) \
  { {0}, name, WriteNumber, ReadNumber, nullptr, nullptr }
#define QZ_PLAIN(name) \
  { {0}, name, nullptr, nullptr, nullptr, nullptr }
}  // namespace

// The only record with functions to release and retain, since its value is a reference to shared
// storage.
PrimitiveType stringType = {{0}, "String", KeepText, KeepStorage, ReleaseText, RetainText};
PrimitiveType integerType = QZ_NUMBER("Integer");
PrimitiveType uint32Type = QZ_NUMBER("UInt32");
PrimitiveType int64Type = QZ_PLAIN("Int64");
PrimitiveType uint64Type = QZ_PLAIN("UInt64");
PrimitiveType int16Type = QZ_NUMBER("Int16");
PrimitiveType uint16Type = QZ_NUMBER("UInt16");
PrimitiveType int8Type = QZ_NUMBER("Int8");
PrimitiveType uint8Type = QZ_NUMBER("UInt8");
PrimitiveType booleanType = {{0}, "Boolean", WriteBoolean, ReadBoolean, nullptr, nullptr};
PrimitiveType singleType = {{0}, "Single", WriteSingle, ReadSingle, nullptr, nullptr};
PrimitiveType doubleType = QZ_PLAIN("Double");
PrimitiveType currencyType = QZ_PLAIN("Currency");
PrimitiveType formType = QZ_PLAIN("Form");
PrimitiveType colourType = QZ_NUMBER("Color");
PrimitiveType externalPtrType = QZ_PLAIN("Ptr");
PrimitiveType externalWindowPtrType = QZ_PLAIN("WindowPtr");
PrimitiveType externalOSTypeType = QZ_PLAIN("OSType");
PrimitiveType externalCStringType = QZ_PLAIN("CString");
PrimitiveType externalPStringType = QZ_PLAIN("PString");
PrimitiveType externalShortType = QZ_PLAIN("Short");
PrimitiveType classType = QZ_PLAIN("Class");

namespace qz {
namespace {
// The general part has to stay first in PrimitiveType, because this cast takes its address for
// that of the whole record. None of the three casts checks anything: look at the kind before using
// them.
const PrimitiveType* Primitive(const PropertyType* type) { return reinterpret_cast<const PrimitiveType*>(type); }
const ArrayType* ArrayPart(const PropertyType* type) { return static_cast<const ArrayType*>(type); }
const string& ClassName(const PropertyType* type) { return static_cast<const ObjectDefinition*>(type)->className; }
}  // namespace

// Gives one record per element type, so that equal array types have equal addresses. A list keeps
// those addresses when it grows, and it is never destroyed, so the pointers hold until the process
// ends.
const PropertyType* ArrayOf(const PropertyType* element) {
  static auto& made = *new std::list<ArrayType>;
  for (const ArrayType& each : made)
    if (each.elementType == element) return &each;
  return &made.emplace_back(ArrayType{{1}, element, 1});
}

const PropertyType* TypeNamed(DeclaredType type) {
  if (type.name.empty()) return nullptr;
  // The language's own names go first, so a class can't take the place of one of them.
  const auto known = LanguageTypeNamed(type.name);
  const PropertyType* found = known ? &known->record->type : ClassNamed(type.name);
  return type.isArray ? ArrayOf(found) : found;
}

string GetName(const PropertyType* type) {
  switch (type->kind) {
    case kTypeIsPrimitive:
      return Primitive(type)->name;
    case kTypeIsArray:
      return GetName(ArrayPart(type)->elementType) + "()";
    case kTypeIsClass:
      return ClassName(type);
  }
  return {};
}

string BuildLinkNameTypeCode(const PropertyType* type) {
  switch (type->kind) {
    case kTypeIsPrimitive: {
      std::string_view name = Primitive(type)->name;
      if (const auto known = LanguageTypeNamed(name)) return string(known->linkCode, kASCII);
      FailedAssertion("objects", 613, "0", ("Unknown type name: " + std::string(name)).c_str());
      return {};
    }
    case kTypeIsArray:
      return "a" + ultoa(ArrayPart(type)->dimensions) + BuildLinkNameTypeCode(ArrayPart(type)->elementType);
    case kTypeIsClass:
      return "o<" + ClassName(type) + ">";
  }
  return "o<>";
}

// The null test has to come first, since the others read the object. A class with an eventCount of
// 3 has slots 0 to 2, so a hook with index 3 gives null instead of a read past the table.
RuntimeFunction FindObjectCode(RuntimeObject* object, const ObjectHook* hook) {
  if (!object || !hook || IsDead(object) || !object->eventTable || object->runtimeClass->eventCount <= hook->index)
    return nullptr;
  return object->eventTable[hook->index].code;
}

// Climbs from the object's class to the one that declares this very hook, and each binding on the
// way replaces the one before. The handler nearest to the declaration wins: if A declares the hook
// and both B, under A, and C, under B, bind it, an object of C gets B's. Without a declaration on
// the way the result is null.
RuntimeFunction FindObjectCodeInstance(RuntimeObject* object, const ObjectHook* hook) {
  if (!hook) {
    FailedAssertion("objects", 3630, "hook");
    return nullptr;
  }
  RuntimeFunction found = nullptr;
  for (const ObjectDefinition* each = DefinitionOf(object); each; each = each->super) {
    for (const ObjectHook& declared : each->hooks) {
      if (&declared == hook) return found;
      // A class that declares another hook of the same name hides this one from the classes below
      // it, so the bindings collected so far belong to that other hook.
      if (ustrcmpi(declared.name, hook->name) == 0) found = nullptr;
    }
    for (const ObjectHookInstance& binding : each->hookInstances)
      if (ustrcmpi(binding.name, hook->name) == 0) found = binding.implementation.code;
  }
  return nullptr;
}

// Here the class nearest to the object wins, as the first binding with the index ends the search;
// FindObjectCodeInstance goes by name and favours the far end.
QZ_EXPORT RuntimeFunction RuntimeFindHookCode(RuntimeObject* object, int32_t index) {
  if (index < 0) return nullptr;
  for (const ObjectDefinition* each = DefinitionOf(object); each; each = each->super)
    for (const ObjectHookInstance& binding : each->hookInstances)
      if (binding.index == index) return binding.implementation.code;
  return nullptr;
}
}  // namespace qz
