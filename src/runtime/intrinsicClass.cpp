#include "runtime/intrinsicClass.h"

#include "runtime/alert.h"
#include "runtime/relocentry.h"

namespace qz {
namespace {
constexpr char kFile[] = "intrinsicClass";

StringMap<ObjectDefinition*>& Classes() {
  static auto& classes = *new StringMap<ObjectDefinition*>;
  return classes;
}

void AddEntryPoint(const MethodImplementation& implementation) {
  if (implementation.code && *implementation.linkName) AddRelocEntry(implementation.linkName, implementation.code);
}

void AddEntryPoints(const ObjectDefinition& definition) {
  for (const ObjectMethod& each : definition.methods) {
    AddEntryPoint(each.implementation);
    AddEntryPoint(each.assignment);
  }
  for (const InstanceVariable& each : definition.properties) {
    AddEntryPoint(each.getter);
    AddEntryPoint(each.setter);
  }
  AddEntryPoint(definition.initializer);
  AddEntryPoint(definition.finalizer);
  for (const MethodImplementation& each : definition.entryPoints) AddEntryPoint(each);
}
}  // namespace

void addIntrinsicClass(ObjectDefinition* definition) {
  Classes().Add(definition->className, definition);
  AddEntryPoints(*definition);
}

ObjectDefinition* getIntrinsicClass(const MapKey& name) {
  ObjectDefinition* found = nullptr;
  Classes().Lookup(name, found);
  return found;
}

void AddIntrinsicModule(ObjectDefinition* definition) {
  if (!definition) return FailedAssertion(kFile, 199, "defn");
  auto require = [](bool holds, int32_t line, const char* condition) {
    if (!holds) FailedAssertion(kFile, line, condition);
  };
  require(definition->objectSize == 0, 202, "0 == defn->objectSize");
  require(!definition->super, 203, "NULL == defn->super");
  require(!definition->initializer.code, 204, "NULL == defn->initializer.toc");
  require(!definition->finalizer.code, 205, "NULL == defn->finalizer.toc");
  require(definition->hooks.empty(), 206, "NULL == defn->hooks");
  require(definition->hookInstances.empty(), 207, "NULL == defn->hookInstances");
  require(definition->interfaces.empty(), 209, "NULL == defn->interfaces");
  static auto& names = *new StringSet;
  require(!names.Contains(definition->className), 231, "not gIntrinsicModuleMap->HasEntry( defn->className )");
  names.Add(definition->className);
  AddEntryPoints(*definition);
}
}  // namespace qz
