#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

#include <algorithm>
#include <utility>

#include "plugins/plugins.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/IntegerMap.h"
#include "runtime/alert.h"
#include "runtime/intrinsicClass.h"
#include "runtime/stringmap.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "ObjectDefinitionConverter";

uintptr_t Key(const void* address) { return reinterpret_cast<uintptr_t>(address); }

IntegerMap<ObjectDefinition*>& Origins() {  // by class
  static auto& origins = *new IntegerMap<ObjectDefinition*>;
  return origins;
}

// Tables own the names in them.
stringStorage* Name(std::string_view text) { return string(text, kASCII).Detach(); }

ClassTables CountEntries(const ObjectDefinition& definition, RuntimeClass* super) {
  ClassTables tables{.super = super};
  if (super)
    tables = {super,
              super->methodCount,
              super->interfaceCount,
              super->eventCount,
              super->memberFunctionCount,
              super->propertyCount};
  tables.interfaceCount += static_cast<int32_t>(definition.interfaces.size());
  tables.eventCount += static_cast<int32_t>(definition.hooks.size());
  for (const ObjectMethod& each : definition.methods)
    tables.memberFunctionCount += (each.implementation.code != nullptr) + (each.assignment.code != nullptr);
  tables.propertyCount += static_cast<int32_t>(definition.properties.size());
  return tables;
}

// Events keep their places in all subclasses; a handler of the library's own goes into the place of its event.
void AddEvents(ObjectDefinition& definition, RuntimeClass* made, int32_t inherited) {
  for (ObjectHook& each : definition.hooks) {
    each.index = inherited++;
    made->events[each.index].name = Name(each.name);
  }
  for (ObjectHookInstance& binding : definition.hookInstances)
    for (const ObjectDefinition* owner = definition.super; owner; owner = owner->super)
      for (const ObjectHook& hook : owner->hooks) {
        if (ustrcmpi(hook.name, binding.name) != 0) continue;
        binding.index = hook.index;
        made->events[hook.index].code = binding.implementation.code;
      }
}

RuntimeEntry EntryOf(MethodForm form, const ObjectDefinition& definition) {
  auto has = [&](const ObjectDefinition& owner) {
    return std::ranges::any_of(owner.methods, [&](const ObjectMethod& each) { return &each == form.method; });
  };
  const ObjectDefinition* owner = &definition;
  while (owner && !has(*owner)) owner = owner->super;
  if (!owner) return {};
  return {form.Implementation().code, BuildLinkName(*form.method, owner, form.assigns).Detach()};
}

void AddInterfaces(const ObjectDefinition& definition, RuntimeClass* made, int32_t inherited) {
  RuntimeInterfaceEntry* entry = Interfaces(made) + inherited;
  for (const ObjectDefinitionInterface& link : definition.interfaces) {
    auto count = static_cast<int32_t>(link.methods.size());
    *entry = {LookupObjectDefinition(link.definition), count, RuntimeNewVtable(count)};
    for (int32_t i = 0; i < count && entry->methods; ++i) entry->methods[i] = EntryOf(link.methods[i], definition);
    ++entry;
  }
}

// A superclass implements the interface with a method that this class replaces.
void ReplaceInherited(const ObjectDefinition& definition, RuntimeInterfaceEntry& entry) {
  ObjectDefinition* interface = nullptr;
  if (!Origins().Lookup(Key(entry.interfaceClass), interface)) return;
  RuntimeEntry* own = nullptr;  // the table is the superclass's
  int32_t at = -1;
  for (const ObjectMethod& wanted : interface->methods) {
    if (++at >= entry.methodCount) return;
    const ObjectMethod* before = definition.super->FindImplementation(wanted).method;
    MethodForm now = definition.FindOwn(wanted);
    if (!now.method && before) now = definition.FindOwn(*before);  // which fits by its name alone
    if (!now.method) continue;
    if (!own) {
      own = RuntimeNewVtable(entry.methodCount);
      if (!own) return;
      std::copy_n(entry.methods, entry.methodCount, own);
      entry.methods = own;
    }
    own[at] = EntryOf(now, definition);
  }
}

void AddMemberFunctions(const ObjectDefinition& definition, RuntimeClass* made, int32_t inherited) {
  RuntimeEntry* entry = made->memberFunctions + inherited;
  for (const ObjectMethod& each : definition.methods) {
    if (each.implementation.code)
      *entry++ = {each.implementation.code, BuildLinkName(each, &definition, false).Detach()};
    if (each.assignment.code) *entry++ = {each.assignment.code, BuildLinkName(each, &definition, true).Detach()};
  }
}

void AddProperties(const ObjectDefinition& definition, RuntimeClass* made, int32_t inherited) {
  RuntimePropertyEntry* entry = made->properties + inherited;
  for (const InstanceVariable& each : definition.properties) {
    string key = string(each.name, kASCII) + "%" + BuildLinkNameTypeCode(each.type) + "%";
    *entry++ = {key.Detach(), each.parameter, each.getter.code, each.setter.code};
  }
}

RuntimeClass* Convert(ObjectDefinition& definition) {
  RuntimeClass* super = definition.super ? LookupObjectDefinition(definition.super) : nullptr;
  if (definition.super && !super) FailedAssertion(kFile, 109, "super");
  definition.RebuildVTable();

  RuntimeClass* const ofApplication = FindClass(definition.className.CString());
  RuntimeClass* made = NewClass(CountEntries(definition, super));
  if (!made) {
    FailedAssertion(kFile, 181, "out");
    return nullptr;
  }
  if (ofApplication) {  // which is found first by that name
    SetClassListHead(made->next);
    made->next = std::exchange(ofApplication->next, made);
  }
  made->name = definition.className.ExtractStringStorage();
  made->instanceSize = definition.objectSize;
  made->constructor = reinterpret_cast<RuntimeLifeFunction>(definition.initializer.code);
  made->finalizer = reinterpret_cast<RuntimeLifeFunction>(definition.finalizer.code);
  made->isAnInterface = definition.isAnInterface;
  AddEvents(definition, made, super ? super->eventCount : 0);
  const int32_t inherited = super ? super->interfaceCount : 0;
  for (int32_t i = 0; i < inherited; ++i) ReplaceInherited(definition, Interfaces(made)[i]);
  AddInterfaces(definition, made, inherited);
  AddMemberFunctions(definition, made, super ? super->memberFunctionCount : 0);
  AddProperties(definition, made, super ? super->propertyCount : 0);
  return made;
}
}  // namespace

RuntimeClass* LookupObjectDefinition(ObjectDefinition* definition) {
  if (!definition) {
    FailedAssertion(kFile, 357, "defn");
    return nullptr;
  }
  if (definition->runtimeClass) return definition->runtimeClass;
  if (!definition->isDescribed) {
    FailedAssertion(kFile, 0, "defn->isDescribed", definition->className.CString());
    return nullptr;
  }
  RuntimeClass* made = Convert(*definition);
  if (made) Origins().Insert(Key(made), definition);
  return definition->runtimeClass = made;
}

RuntimeObject* CreateInstance(ObjectDefinition* definition) {
  if (definition) return RuntimeNewObject(LookupObjectDefinition(definition));
  FailedAssertion(kFile, 62, "defn");
  return nullptr;
}

bool ObjectIsa(RuntimeObject* object, ObjectDefinition* definition) {
  RuntimeClass* wanted = object ? LookupObjectDefinition(definition) : nullptr;
  return wanted && RuntimeObjectIsa(object, wanted);  // which takes every object for one of no class
}

ObjectDefinition* DefinitionOf(RuntimeObject* object) {
  ObjectDefinition* definition = nullptr;
  for (RuntimeClass* each = RuntimeClassOf(object); each; each = each->super)
    if (Origins().Lookup(Key(each), definition)) break;
  return definition;
}

QZ_EXPORT RuntimeClass* RuntimeLookupClass(stringStorage* name) {
  static auto& known = *new StringMap<RuntimeClass*>;
  RuntimeClass* found = nullptr;
  if (known.Lookup(name, found)) return found;
  ObjectDefinition* definition = getIntrinsicClass(name);
  if (!definition) definition = FindPluginClass(string(name));
  if (!definition) return nullptr;
  found = FindClass(CString(name));
  if (!found) found = LookupObjectDefinition(definition);
  if (found) known.Add(string(name), found);
  return found;
}
}  // namespace qz
