#include <algorithm>
#include <string>

#include "plugins/declarations.h"
#include "plugins/host.h"
#include "plugins/plugins.h"
#include "runtime/alert.h"
#include "runtime/intrinsicClass.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "registration";

// Where the fields of a class lie in its objects. A class extension has none.
struct FieldArea {
  int32_t offset = 0, size = 0;
};

void BuildProperty(ObjectDefinition& definition, KOVAproperty& record, FieldArea fields) {
  record.flags |= 0x2000;
  const PropertyType* type = record.type ? PluginTypeNamed(record.type) : nullptr;
  if (!record.name || !type) return;
  if (BuildLinkNameTypeCode(type).empty()) return;  // OSType: the tables of classes can't tell it
  InstanceVariable made;
  made.name = record.name;
  made.type = type;
  made.parameter = record.parameter;
  made.getter.code = record.getter;
  made.setter.code = record.setter;
  if (record.getter == KOVA_FIELD || record.setter == KOVA_FIELD) {
    const Stored field = type->kind == 3 ? Stored::kObject : StoredAs({record.type});
    const auto size = WithCType(field, [](auto value) { return static_cast<int32_t>(sizeof value); });
    const FieldAccessors accessors = AccessorsOf(field);
    if (record.parameter < 0 || record.parameter > fields.size - size) return;  // it would damage what lies there
    made.parameter += fields.offset;
    if (record.getter == KOVA_FIELD) made.getter = accessors.getter;
    if (record.setter == KOVA_FIELD) made.setter = accessors.setter;
  }
  if (record.flags & kPropertyReadOnly) made.setter = {};
  definition.properties.push_front(made);
}

void BuildMethod(ObjectDefinition& definition, const KOVAmethodDefinition& record) {
  auto member = ParsePluginMemberDeclaration(record.declaration);
  if (!member) return;
  ObjectMethod& made = definition.methods.emplace_front();
  static_cast<ObjectSignature&>(made) = std::move(member->signature);
  made.extends = member->extends;
  made.assigns = member->assigns;
  made.implementation.code = Implementation(record.function);
  made.assignment.code = Implementation(record.setter);
}

void BuildEvent(ObjectDefinition& definition, KOVAevent& record) {
  // The objects of a class that is in use already have no place for it.
  auto member = definition.runtimeClass ? std::nullopt : ParsePluginMemberDeclaration(record.declaration);
  if (!member) return;
  for (const ObjectHook& each : definition.hooks) {
    if (ustrcmpi(each.name, member->signature.name) != 0) continue;
    std::string message = "Duplicate name found while trying to build class events.  Matched names are: ";
    FailedAssertion(kFile, 0, "tail->name != h->name", message.append(each.name).c_str());
  }
  int32_t index = CountHooks(&definition);
  definition.hooks.push_back({std::move(member->signature), index});
  record.event = &definition.hooks.back();
}

void BuildMembers(ObjectDefinition& definition, const KOVAclassDefinition& record, FieldArea fields) {
  for (KOVAproperty& each : Elements(record.properties, record.propertyCount)) BuildProperty(definition, each, fields);
  for (const KOVAmethodDefinition& each : Methods(record.methods, record.methodCount, record.version))
    BuildMethod(definition, each);
  for (KOVAevent& each : Elements(record.events, record.eventCount)) BuildEvent(definition, each);
}

void AddInterfaces(ObjectDefinition& definition, std::string_view names) {
  while (!names.empty()) {
    size_t end = std::min(names.find(','), names.size());
    ObjectDefinition* found = MapPluginTypeName(names.substr(0, end));
    if (found && found->isAnInterface) definition.addInterface(found);
    names.remove_prefix(std::min(end + 1, names.size()));
  }
}

// In classes that inherit from themselves, one is built without a superclass.
void Build(LoadedClass& loaded) {
  loaded.state = LoadedClass::kBeingBuilt;
  KOVAclassDefinition& record = *loaded.record;
  ObjectDefinition& definition = *loaded.definition;
  ObjectDefinition* super = record.superclass ? MapPluginTypeName(record.superclass) : nullptr;
  LoadedClass* other = nullptr;
  if (super && Registered().classesByName.Lookup(super->className, other) && other->definition == super &&
      other->state == LoadedClass::kWaiting)
    Build(*other);
  if (super && super->isDescribed && !super->isAnInterface) {
    definition.super = super;
    definition.objectSize = super->objectSize;
  }

  // Each class's data begin at a multiple of 8.
  constexpr int64_t kLargest = INT32_MAX - 7;
  int64_t end = int64_t{definition.objectSize} + std::max(record.dataSize, 0);
  record.dataOffset = definition.objectSize;
  definition.objectSize = static_cast<int32_t>((std::min(end, kLargest) + 7) / 8 * 8);
  BuildMembers(definition, record, {record.dataOffset, std::max(record.dataSize, 0)});
  for (const KOVAeventInstance& each : Elements(record.eventInstances, record.eventInstanceCount))
    if (each.name) definition.hookInstances.push_front({each.name, {.code = Implementation(each.handler)}});
  if (record.interfaces) AddInterfaces(definition, record.interfaces);
  ListDefinition(&definition);
  loaded.state = LoadedClass::kBuilt;
}

struct OldName {
  std::string_view name, now;
};
constexpr OldName kOldNames[] = {{"DatabaseCursor", "RecordSet"},
                                 {"DatabaseCursorField", "DatabaseField"},
                                 {"ExcelApplication", "OldExcelApplication"},
                                 {"PowerPointApplication", "OldPowerPointApplication"},
                                 {"WordApplication", "OldWordApplication"}};

ObjectDefinition* FindClassNamed(std::string_view name, std::span<const OldName> oldNames) {
  for (const OldName& each : oldNames)
    if (ustrcmpi(each.name, name) == 0) return FindClassNamed(each.now, {});
  if (ObjectDefinition* builtIn = getIntrinsicClass(name)) return builtIn;
  LoadedClass* found = nullptr;
  return Registered().classesByName.Lookup(name, found) ? found->definition : nullptr;
}

LoadedClass* RegisterClass(KOVAclassDefinition* record) {  // null: it is refused
  if (!currentPlugin || currentPlugin->version < 3 || !record || !record->name || !*record->name) return nullptr;
  if (pluginObjectType(record->name)) return nullptr;
  ObjectDefinition* definition = ClassNamed(record->name);  // others may have named it already
  if (definition->isDescribed) return nullptr;              // a module of the library
  definition->className = record->name;
  definition->initializer.code = reinterpret_cast<RuntimeFunction>(record->constructor);
  definition->finalizer.code = reinterpret_cast<RuntimeFunction>(record->destructor);
  LoadedClass& loaded = Registered().classes.emplace_front(LoadedClass{definition, record});
  Registered().classesByName.Add(definition->className, &loaded);
  return &loaded;
}
}  // namespace

Registrations& Registered() {
  static auto& registered = *new Registrations;
  return registered;
}

std::vector<KOVAmethodDefinition> Methods(const KOVAmethodDefinition* array, int32_t count, int32_t recordVersion) {
  std::vector<KOVAmethodDefinition> methods;
  if (recordVersion >= 7) {
    auto elements = Elements(array, count);
    return {elements.begin(), elements.end()};
  }
  for (auto& each : Elements(reinterpret_cast<const KOVAmethodDefinition6*>(array), count))
    methods.push_back({each.function, each.setter, each.declaration, nullptr});
  return methods;
}

ObjectDefinition* MapPluginTypeName(std::string_view name) { return FindClassNamed(name, kOldNames); }
const PropertyType* PluginTypeNamed(std::string_view name) {
  const auto known = LanguageTypeNamed(name);
  return known && known->isReserved ? &known->record->type : MapPluginTypeName(name);
}
ObjectDefinition* pluginObjectType(std::string_view name) {
  return FindClassNamed(name, std::span(kOldNames).first(2));
}

void BuildRegisteredPluginClasses() {
  for (LoadedClass& each : Registered().classes)
    if (each.state == LoadedClass::kWaiting) Build(each);
}

ObjectDefinition* FindPluginClass(const string& name) {
  LoadedClass* found = nullptr;
  Registered().classesByName.Lookup(name, found);
  return found && found->state == LoadedClass::kBuilt ? found->definition : nullptr;
}

RuntimeFunction FindPluginMethod(std::string_view name, bool assigns) {
  for (const LoadedMethod& each : Registered().methods)
    if (ustrcmpi(each.name, name) == 0) return Implementation(assigns ? each.record.setter : each.record.function);
  return nullptr;
}

QZ_EXPORT void RegisterPluginVersion(int32_t version) {
  if (currentPlugin) currentPlugin->version = version;
}
QZ_EXPORT void RegisterPluginExports(KOVAexport* exports) {
  if (currentPlugin) currentPlugin->exports = exports;
}
QZ_EXPORT void PluginMarkSocketUsage() {
  if (currentPlugin) currentPlugin->usesSockets = true;
}

QZ_EXPORT void PluginRegisterClass(KOVAclassDefinition* record) { RegisterClass(record); }

QZ_EXPORT void PluginRegisterInterface(KOVAinterfaceDefinition* record) {
  if (!currentPlugin || currentPlugin->version < 4 || !record) return;
  auto* asClass = new KOVAclassDefinition{};
  asClass->version = record->version;
  asClass->name = record->name;
  asClass->methods = record->methods;
  asClass->methodCount = record->methodCount;
  if (LoadedClass* loaded = RegisterClass(asClass))
    loaded->definition->isAnInterface = true;
  else
    delete asClass;
}

QZ_EXPORT void PluginRegisterModule(KOVAmoduleDefinition* record) {
  if (!currentPlugin || currentPlugin->version < 4 || !record || !record->name) return;
  LoadedModule& loaded = Registered().modules.emplace_front();
  loaded.record = record;
  loaded.definition.className = record->name;
  loaded.definition.objectSize = 0;
  for (const KOVAmethodDefinition& each : Methods(record->methods, record->methodCount, record->version))
    BuildMethod(loaded.definition, each);
}

QZ_EXPORT void PluginRegisterClassExtension(KOVAclassDefinition* record) {
  if (!currentPlugin || !record || !record->name) return;
  if (ustrcmpi(record->name, "SystemClass") == 0) record->name = "_SystemClass";
  if (currentPlugin->version < 3) return;
  if (ObjectDefinition* extended = MapPluginTypeName(record->name)) BuildMembers(*extended, *record, {});
  Registered().classExtensions.push_front(record);
}

QZ_EXPORT void PluginRegisterMethod(KOVAmethodDefinition* record) {
  if (!currentPlugin || !record) return;
  KOVAmethodDefinition method{};
  if (currentPlugin->version == 1) {
    auto& first = *reinterpret_cast<KOVAmethodDefinition1*>(record);
    if (!currentPlugin->exports || first.exportIndex < 0) return;
    method = {currentPlugin->exports[first.exportIndex].function, nullptr, first.declaration, nullptr};
  } else if (currentPlugin->version >= 3) {
    method = {record->function, record->setter, record->declaration, nullptr};
  } else {
    return;
  }
  if (!method.declaration) return;
  auto member = ParsePluginMemberDeclaration(method.declaration);
  Registered().methods.push_front({method, member ? member->signature.name : std::string_view()});
}
}  // namespace qz
