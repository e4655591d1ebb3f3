#include "runtime/ObjectModel/ObjectDefinition.h"

#include <algorithm>
#include <string>
#include <utility>

#include "runtime/alert.h"
#include "runtime/stringmap.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "ObjectDefinition";

ObjectDefinition* newest;

string Text(std::string_view bytes) { return string(bytes, kASCII); }

ObjectSignature SignatureOf(const MemberDeclaration& member) {
  ObjectSignature made{member.name, TypeNamed(member.result), {}, member.parameterText, member.resultText};
  made.parameters.reserve(member.parameterCount);
  for (const DeclaredParameter& each : member)
    made.parameters.push_back(
        {each.name, TypeNamed(each.type), each.byReference, each.isParamArray, each.isOptional, each.defaultText});
  return made;
}

bool HasName(const ObjectMethod& method, const ObjectSignature& wanted) {
  return ustrcmpi(method.name, wanted.name) == 0;
}
bool HasParameters(std::span<const MethodParameter> parameters, std::span<const MethodParameter> wanted) {
  return std::ranges::equal(parameters, wanted,
                            [](auto& a, auto& b) { return a.type == b.type && a.byReference == b.byReference; });
}
// "Level(Assigns value As Integer)" is also how something is assigned to "Level() As Integer".
bool IsAssignmentTo(const ObjectMethod& method, const ObjectMethod& wanted) {
  const std::span<const MethodParameter> all = wanted.parameters;
  return wanted.assigns && method.assignment.code && all.back().type == method.result &&
         HasParameters(method.parameters, all.first(all.size() - 1));
}
}  // namespace

void DeclarationIsMalformed(std::string_view declaration) {
  FailedAssertion(kFile, 0, "ParseDeclaration", std::string(declaration).c_str());
}

// ---- Definitions ----

ObjectDefinition* ClassNamed(std::string_view name) {
  static auto& named = *new StringMap<ObjectDefinition*>;
  ObjectDefinition* definition = nullptr;
  if (named.Lookup(name, definition)) return definition;
  definition = new ObjectDefinition;
  definition->className = Text(name);
  named.Add(definition->className, definition);
  return definition;
}

void ListDefinition(ObjectDefinition* described) {
  described->isDescribed = true;
  described->next = std::exchange(newest, described);
}

bool IterateClasses(bool (*function)(ObjectDefinition*, void*), void* value) {
  for (ObjectDefinition* each = newest; each; each = each->next)
    if (!function(each, value)) return false;
  return true;
}

int32_t CountHooks(const ObjectDefinition* definition) {
  int32_t count = 0;
  for (; definition; definition = definition->super) count += static_cast<int32_t>(definition->hooks.size());
  return count;
}

void ObjectDefinition::addInterface(ObjectDefinition* implemented) { interfaces.push_front({implemented, {}}); }

bool ObjectDefinition::IsA(const ObjectDefinition* other) const {
  const ObjectDefinition* each = this;
  while (each && each != other) each = each->super;
  return each;
}

MethodForm ObjectDefinition::FindOwn(const ObjectMethod& wanted) const {
  for (const ObjectMethod& each : methods) {
    if (!HasName(each, wanted)) continue;
    if (each.implementation.code && HasParameters(each.parameters, wanted.parameters)) return {&each};
    if (IsAssignmentTo(each, wanted)) return {&each, true};
  }
  return {};
}
MethodForm ObjectDefinition::FindImplementation(const ObjectMethod& wanted) const {
  for (const ObjectDefinition* owner = this; owner; owner = owner->super)
    if (MethodForm found = owner->FindOwn(wanted); found.method) return found;
  for (const ObjectDefinition* owner = this; owner; owner = owner->super)
    for (const ObjectMethod& each : owner->methods)
      if (HasName(each, wanted) && each.implementation.code) return {&each};
  return {};
}

bool ObjectDefinition::RebuildVTable() {
  if (isAnInterface) return true;
  bool complete = true;
  for (ObjectDefinitionInterface& link : interfaces) {
    link.methods.clear();
    for (const ObjectMethod& wanted : link.definition->methods) {
      link.methods.push_back(FindImplementation(wanted));
      if (link.methods.back().method) continue;
      DisplayRuntimeErrorAlert(131, kInvalidClassDefinition, kFile, 3348, className.CString(),
                               std::string(wanted.name).c_str());
      complete = false;
    }
  }
  return complete;
}

bool RebuildAllVTables() {
  for (ObjectDefinition* each = newest; each; each = each->next) {
    if (each->RebuildVTable()) continue;
    FailedAssertion(kFile, 3530, "0");
    return false;
  }
  return true;
}

ObjectDefinition* ObjectClass() {
  static ObjectDefinition* const definition = Define({.name = "Object"});
  return definition;
}

// ---- Texts ----

string BuildLinkName(const ObjectMethod& method, const ObjectDefinition* owner, bool assignment) {
  string result = method.result ? BuildLinkNameTypeCode(method.result) : string();
  string name = (assignment ? "=" : "") + Text(method.name) + "%";
  if (!assignment) name += result;
  name += "%";
  if (owner) name += BuildLinkNameTypeCode(owner);
  for (const MethodParameter& each : method.parameters) {
    if (!each.type) {
      std::string message = std::string(method.name) + " has a null parameter type ptr";
      FailedAssertion("objects", 0, "param->parameterType", message.c_str());
      continue;
    }
    if (each.byReference) name += "&";
    name += BuildLinkNameTypeCode(each.type);
  }
  if (assignment) name += result;
  return name;
}

string BuildPrototype(const ObjectMethod& method) {
  string text = method.userFlags & kPrivate ? "Private " : method.userFlags & kProtected ? "Protected " : "";
  text += (method.result ? "Function " : "Sub ") + Text(method.name) + "(" + Text(method.parameterText) + ")";
  if (method.result) text += " As " + Text(method.resultText);
  return text;
}

// ---- Describing a class ----

namespace {
// The exported getters answer every byte without a sign and every short with one.
template <class Value, auto getter>
Passed<Value> GetAs(RuntimeObject* object, intptr_t offset) {
  return static_cast<Value>(getter(object, offset));
}
}  // namespace

FieldAccessors AccessorsOf(Stored field) {
  switch (field) {
    case Stored::kBoolean:
      return {Code<boolGetter>(), Code<boolSetter>()};
    case Stored::kInt8:
      return {Code<GetAs<int8_t, byteGetter>>(), Code<byteSetter>()};
    case Stored::kUInt8:
      return {Code<byteGetter>(), Code<byteSetter>()};
    case Stored::kInt16:
      return {Code<shortGetter>(), Code<shortSetter>()};
    case Stored::kUInt16:
      return {Code<GetAs<uint16_t, shortGetter>>(), Code<shortSetter>()};
    case Stored::kInt32:
    case Stored::kUInt32:
      return {Code<intGetter>(), Code<intSetter>()};
    case Stored::kInt64:
    case Stored::kUInt64:
      return {Code<int64Getter>(), Code<int64Setter>()};
    case Stored::kSingle:
      return {Code<singleGetter>(), Code<singleSetter>()};
    case Stored::kDouble:
      return {Code<doubleGetter>(), Code<doubleSetter>()};
    case Stored::kText:
      return {Code<stringGetter>(), Code<stringSetter>()};
    case Stored::kObject:
      return {Code<objGetter>(), Code<objSetter>()};
    case Stored::kArray:
      return {Code<arrayGetter>(), Code<arraySetter>()};
    case Stored::kAddress:
    case Stored::kNothing:
      break;
  }
  return {};
}

void FillInstances(ObjectDefinition* definition, std::span<const ObjectInstanceTemplate> templates) {
  definition->properties.clear();
  for (const ObjectInstanceTemplate& row : templates) {
    MemberDeclaration member = ParseDeclaration(row.declaration);
    definition->properties.push_back(
        {member.name, TypeNamed(member.result), row.userFlags, row.getter, row.setter, row.parameter});
  }
}

void FillMethods(ObjectDefinition* definition, std::span<const PropertyMethod> templates) {
  definition->methods.clear();
  for (const PropertyMethod& row : templates) {
    MemberDeclaration member = ParseDeclaration(row.declaration);
    bool extends = member.parameterCount && member.parameters[0].extends;
    bool assigns = member.parameterCount && member.parameters[member.parameterCount - 1].assigns;
    definition->methods.push_back(
        {SignatureOf(member), extends, assigns, row.userFlags, row.implementation, row.assignment});
  }
}

void FillHooks(ObjectDefinition* definition, std::span<ObjectHookTemplate> templates) {
  definition->hooks.clear();
  int32_t index = CountHooks(definition);
  for (ObjectHookTemplate& row : templates) {
    definition->hooks.push_back({SignatureOf(ParseDeclaration(row.declaration)), index++});
    row.hook = &definition->hooks.back();
  }
}

void FillHookInstances(ObjectDefinition* definition, std::span<const ObjectHookInstanceTemplate> templates) {
  for (const ObjectHookInstanceTemplate& row : templates)
    definition->hookInstances.push_front({row.event, row.implementation});
}

ObjectDefinition* Define(const ClassTable& table) {
  auto require = [&](bool holds, const char* condition) {
    if (!holds) FailedAssertion(kFile, 0, condition, table.name);
    return holds;
  };
  ObjectDefinition* definition = ClassNamed(table.name);
  if (!require(!definition->isDescribed, "the name belongs to one class")) return definition;
  definition->className = table.name;  // a declaration may have named it in other letters
  definition->super = table.super;
  definition->isAnInterface = table.isAnInterface;
  if (table.objectSize)
    definition->objectSize = static_cast<int32_t>(table.objectSize);
  else if (table.isModule)
    definition->objectSize = 0;
  else if (table.super)
    definition->objectSize = table.super->objectSize;
  // Otherwise objects would be damaged later on.
  require(!table.super || table.super->isDescribed, "the superclass is described first");
  require(!table.super || definition->objectSize >= table.super->objectSize, "objectSize has room for the superclass");
  for (const ObjectInstanceTemplate& row : table.properties)
    require(definition->objectSize >= static_cast<int32_t>(row.recordSize), "objectSize has room for the fields");

  definition->initializer = table.initializer;
  definition->finalizer = table.finalizer;
  definition->entryPoints = table.entryPoints;
  FillInstances(definition, table.properties);
  FillMethods(definition, table.methods);
  FillHooks(definition, table.events);
  FillHookInstances(definition, table.handlers);
  for (ObjectDefinition* each : table.interfaces) definition->addInterface(each);
  ListDefinition(definition);
  return definition;
}
}  // namespace qz
