/*
 * Turns the records that plug-ins hand to the exported PluginRegister functions into object
 * definitions. Registering a class only fills in its name and puts it in a list;
 * BuildRegisteredPluginClasses later links its superclass, lays out its data and adds its members,
 * so a superclass may be registered after its subclass. Modules, class extensions and global
 * methods are handled at once. The results are kept in the one object behind Registered(), and the
 * records are accepted only while currentPlugin is set. Many refusals are reported through
 * TellLeftOut and the work goes on without the refused part.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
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
constexpr char kWrongDeclaration[] = "the declaration is wrong";

// Where the fields of a class lie in its objects. A class extension has none.
struct FieldArea {
  // Counted in bytes from the start of the object. With a size of 0, as for a class extension, no
  // KOVA_FIELD property passes the range check in BuildProperty.
  int32_t offset = 0, size = 0;
  bool areControls = false;  // the objects
};

std::string MemberName(const ObjectDefinition& owner, const char* member) {
  return std::string(owner.className.Bytes()) + "." + (member ? member : "(a member without a name)");
}
std::string Quoted(const char* text) { return text ? "\"" + std::string(text) + "\"" : "(null)"; }

// Makes an InstanceVariable from the record. Getter and setter are the plug-in's own functions
// unless the record says KOVA_FIELD; then accessors that suit the way the type is stored take
// their place, and parameter becomes the place of the field. If a check fails, nothing is added to
// the definition.
void BuildProperty(ObjectDefinition& definition, KOVAproperty& record, FieldArea fields) {
  // This changes the plug-in's own record, and does so even if the property is left out below.
  record.flags |= 0x2000;
  const PropertyType* type = record.type ? PluginTypeNamed(record.type) : nullptr;
  auto leaveOut = [&](std::string_view why) { TellLeftOut(MemberName(definition, record.name), why); };
  if (!record.name || !type) return leaveOut("there is no type " + Quoted(record.type));
  // OSType: the tables of classes can't tell it
  if (BuildLinkNameTypeCode(type).empty()) return leaveOut("no property has the type " + Quoted(record.type));
  InstanceVariable made;
  made.name = record.name;
  made.type = type;
  made.parameter = record.parameter;
  made.getter.code = record.getter;
  made.setter.code = record.setter;
  if (record.getter == KOVA_FIELD || record.setter == KOVA_FIELD) {
    // Whatever its class, a property that holds an object is stored in one way, so only the other
    // types are looked up by name.
    const Stored field = type->kind == kTypeIsClass ? Stored::kObject : StoredAs({record.type});
    const auto size = WithCType(field, [](auto value) { return static_cast<int32_t>(sizeof value); });
    const FieldAccessors accessors = AccessorsOf(field);
    // The field's size is subtracted from the area rather than added to parameter, so a huge
    // parameter can't overflow. With 12 bytes of data and a field of 4, the last offset accepted
    // is 8; a field larger than the area makes the limit negative and is refused even at 0.
    if (record.parameter < 0 || record.parameter > fields.size - size)  // it would damage what lies there
      return leaveOut("the field lies outside the object's data");
    // The record counts from the start of the class's own data, the made property from the start
    // of the object: 4 becomes 36 if the data begin at 32.
    made.parameter += fields.offset;
    if (record.getter == KOVA_FIELD) made.getter = accessors.getter;
    if (record.setter == KOVA_FIELD) made.setter = accessors.setter;
    // This concerns only fields of controls that are set directly; a setter that the plug-in wrote
    // itself is left as it is.
    if (record.setter == KOVA_FIELD && fields.areControls && record.flags & kPropertyInvalidates)
      made.setter = {.code = InvalidatingSetter(accessors.setter.code)};
  }
  // Stands after the choice of setter, so that read-only wins over either kind.
  if (record.flags & kPropertyReadOnly) made.setter = {};
  definition.properties.push_front(made);
}

// The declaration text supplies the name and signature, the record supplies the code. If the text
// can't be parsed, no method is added.
void BuildMethod(ObjectDefinition& definition, const KOVAmethodDefinition& record) {
  auto member = ParsePluginMemberDeclaration(record.declaration);
  if (!member) return TellLeftOut(MemberName(definition, record.declaration), kWrongDeclaration);
  ObjectMethod& made = definition.methods.emplace_front();
  // Only the signature is moved out of member, so extends and assigns can still be read from it
  // below.
  static_cast<ObjectSignature&>(made) = std::move(member->signature);
  made.extends = member->extends;
  made.assigns = member->assigns;
  made.implementation.code = Implementation(record.function);
  made.assignment.code = Implementation(record.setter);
}

// Adds an event to the class and writes the address of its entry back into the plug-in's record.
// The plug-in passes that pointer to GetEventInstance later, so entries in hooks must keep their
// address when more are added.
void BuildEvent(ObjectDefinition& definition, KOVAevent& record) {
  auto leaveOut = [&](std::string_view why) { TellLeftOut(MemberName(definition, record.declaration), why); };
  if (definition.runtimeClass) return leaveOut("objects that are there already have no place for an event");
  auto member = ParsePluginMemberDeclaration(record.declaration);
  if (!member) return leaveOut(kWrongDeclaration);
  for (const ObjectHook& each : definition.hooks) {
    if (ustrcmpi(each.name, member->signature.name) != 0) continue;
    std::string message = "Duplicate name found while trying to build class events.  Matched names are: ";
    FailedAssertion(kFile, 0, "tail->name != h->name", message.append(each.name).c_str());
  }
  // Counted before the event goes in, so the count is its index: after 3 hooks the new one gets 3.
  // GetEventInstance uses it to find the event in the runtime class.
  int32_t index = CountHooks(&definition);
  definition.hooks.push_back({std::move(member->signature), index});
  record.event = &definition.hooks.back();
}

// Shared by Build and PluginRegisterClassExtension. Methods needs the record's version because the
// layout of the method entries depends on it.
void BuildMembers(ObjectDefinition& definition, const KOVAclassDefinition& record, FieldArea fields) {
  for (KOVAproperty& each : Elements(record.properties, record.propertyCount)) BuildProperty(definition, each, fields);
  for (const KOVAmethodDefinition& each : Methods(record.methods, record.methodCount, record.version))
    BuildMethod(definition, each);
  for (KOVAevent& each : Elements(record.events, record.eventCount)) BuildEvent(definition, each);
}

void AddInterfaces(ObjectDefinition& definition, std::string_view names) {
  while (!names.empty()) {
    // Without a further comma, find answers npos, and the minimum turns that into the whole
    // remaining text.
    size_t end = std::min(names.find(','), names.size());
    const std::string_view name = names.substr(0, end);
    ObjectDefinition* found = MapPluginTypeName(name);
    // PluginRegisterInterface sets this flag at registration, so an interface is recognised here
    // even while it still waits to be built.
    if (found && found->isAnInterface)
      definition.addInterface(found);
    else
      TellLeftOut(std::string(name) + " among the interfaces of " + definition.className.CString(),
                  "there is no interface of that name");
    // Removes the comma along with the name, but never more than is left: "A,B" loses 2
    // characters, then 1, and the loop ends.
    names.remove_prefix(std::min(end + 1, names.size()));
  }
}

bool InheritsEvent(const ObjectDefinition& definition, std::string_view name) {
  for (const ObjectDefinition* owner = definition.super; owner; owner = owner->super)
    for (const ObjectHook& each : owner->hooks)
      if (ustrcmpi(each.name, name) == 0) return true;
  return false;
}

// In classes that inherit from themselves, one is built without a superclass.
void Build(LoadedClass& loaded) {
  // Set before the superclass is looked at: a chain that leads back here finds a class that no
  // longer waits, and the recursion ends.
  loaded.state = LoadedClass::kBeingBuilt;
  KOVAclassDefinition& record = *loaded.record;
  ObjectDefinition& definition = *loaded.definition;
  ObjectDefinition* super = record.superclass ? MapPluginTypeName(record.superclass) : nullptr;
  LoadedClass* other = nullptr;
  // A superclass that is itself still waiting must be built first, because its final objectSize
  // decides where this class's data begin. Comparing the definitions makes sure that the listed
  // class is the very one that the name led to.
  if (super && Registered().classesByName.Lookup(super->className, other) && other->definition == super &&
      other->state == LoadedClass::kWaiting)
    Build(*other);
  // If this fails, the class is built all the same, without a superclass and with the objectSize
  // that its definition already has.
  if (super && super->isDescribed && !super->isAnInterface) {
    definition.super = super;
    definition.objectSize = super->objectSize;
  } else if (record.superclass && *record.superclass) {
    TellLeftOut("the superclass of " + std::string(record.name), "there is no class " + Quoted(record.superclass));
  }

  // Each class's data begin at a multiple of 8.
  constexpr int64_t kLargest = INT32_MAX - 7;
  // Added in 64 bits, since the sum with a dataSize from the plug-in may exceed 32. A negative
  // size counts as 0.
  int64_t end = int64_t{definition.objectSize} + std::max(record.dataSize, 0);
  record.dataOffset = definition.objectSize;
  if (loaded.control) {
    *loaded.controlDataOffset = record.dataOffset;
    // Put at the back, while the plug-in's handlers below go to the front, so a CreatePane of its
    // own stands ahead of this one.
    definition.hookInstances.push_back({"CreatePane", Code<CustomControlCreatePane>()});
  }
  // Rounds up to a multiple of 8: 16 inherited bytes and 20 of its own end at 36 and are stored as
  // 40. The limit keeps the result within int32_t.
  definition.objectSize = static_cast<int32_t>((std::min(end, kLargest) + 7) / 8 * 8);
  BuildMembers(definition, record, {record.dataOffset, std::max(record.dataSize, 0), loaded.control != nullptr});
  for (const KOVAeventInstance& each : Elements(record.eventInstances, record.eventInstanceCount)) {
    if (!each.name) continue;
    definition.hookInstances.push_front({each.name, {.code = Implementation(each.handler)}});
    if (!InheritsEvent(definition, each.name))
      TellLeftOut(MemberName(definition, each.name), "no superclass has such an event");
  }
  if (record.interfaces) AddInterfaces(definition, record.interfaces);
  ListDefinition(&definition);
  // From here on FindPluginClass answers this class.
  loaded.state = LoadedClass::kBuilt;
}

struct OldName {
  std::string_view name, now;
};
// The order matters: pluginObjectType uses only the first two entries, the same two that the
// tokenizer replaces.
constexpr OldName kOldNames[] = {{"DatabaseCursor", "RecordSet"},
                                 {"DatabaseCursorField", "DatabaseField"},
                                 {"ExcelApplication", "OldExcelApplication"},
                                 {"PowerPointApplication", "OldPowerPointApplication"},
                                 {"WordApplication", "OldWordApplication"}};

// Tries the old names, then the built-in classes, then those of plug-ins, so a built-in class wins
// over a plug-in's class of the same name. The inner call gets an empty list and therefore
// replaces a name only once. Plug-in classes are found in any state, even when not yet built.
ObjectDefinition* FindClassNamed(std::string_view name, std::span<const OldName> oldNames) {
  for (const OldName& each : oldNames)
    if (ustrcmpi(each.name, name) == 0) return FindClassNamed(each.now, {});
  if (ObjectDefinition* builtIn = getIntrinsicClass(name)) return builtIn;
  LoadedClass* found = nullptr;
  return Registered().classesByName.Lookup(name, found) ? found->definition : nullptr;
}

}  // namespace

// The common gate for records. currentPlugin must be tested before its version is read, so the
// order of these conditions counts. A plug-in has to announce its version first: with version 3 it
// may register classes, but not interfaces or modules, which need 4.
bool MayRegister(std::string_view what, const char* name, int32_t version) {
  const char* why = !name || !*name                    ? "it has no name"
                    : !currentPlugin                   ? "records are registered in KOVAPluginMain alone"
                    : currentPlugin->version < version ? "the plug-in's version is too low: see RegisterPluginVersion"
                                                       : nullptr;
  if (why) TellLeftOut(std::string(what) + " " + Quoted(name), why);
  return !why;
}

// Answers null if the class is refused. Otherwise the record is kept by pointer and read again in
// Build, so it must outlive this call.
LoadedClass* RegisterClass(std::string_view kind, KOVAclassDefinition* record, int32_t version) {
  if (!record || !MayRegister(kind, record->name, version)) return nullptr;
  ObjectDefinition* definition = ClassNamed(record->name);          // others may have named it already
  if (pluginObjectType(record->name) || definition->isDescribed) {  // or it is a module of the library
    TellLeftOut(std::string(kind) + " " + Quoted(record->name), "the name is taken");
    return nullptr;
  }
  definition->className = record->name;
  definition->initializer.code = reinterpret_cast<RuntimeFunction>(record->constructor);
  definition->finalizer.code = reinterpret_cast<RuntimeFunction>(record->destructor);
  // classesByName and the callers hold on to this entry's address, so the list must not move its
  // entries.
  LoadedClass& loaded = Registered().classes.emplace_front(LoadedClass{definition, record});
  Registered().classesByName.Add(definition->className, &loaded);
  return &loaded;
}

// Messages about a whole plug-in are printed regardless; the others need QZ_PLUGINS to be
// "verbose". The variable is read at the first call only, so later changes have no effect.
void TellLeftOut(std::string_view what, std::string_view why, bool isWholePlugin) {
  static const char* const mode = getenv("QZ_PLUGINS");
  if (!isWholePlugin && (!mode || std::string_view(mode) != "verbose")) return;
  fprintf(stderr, "Plug-ins: %.*s is left out: %.*s\n", static_cast<int>(what.size()), what.data(),
          static_cast<int>(why.size()), why.data());
}

// Made at first use and never destroyed, so it outlasts static objects that are torn down at exit.
Registrations& Registered() {
  static auto& registered = *new Registrations;
  return registered;
}

// Answers copies in the present layout. Before version 7 the array consists of
// KOVAmethodDefinition6 entries and has to be stepped through as such; the last member, which they
// lack, becomes null.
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
// The language's reserved type names come first; another name can only be a class, and null means
// that it is neither.
const PropertyType* PluginTypeNamed(std::string_view name) {
  const auto known = LanguageTypeNamed(name);
  return known && known->isReserved ? &known->record->type : MapPluginTypeName(name);
}
// Unlike MapPluginTypeName it leaves the application names alone: "WordApplication" is looked up
// as it stands.
ObjectDefinition* pluginObjectType(std::string_view name) {
  return FindClassNamed(name, std::span(kOldNames).first(2));
}

// May be called again after further registrations, since classes built earlier, be it as
// somebody's superclass, are passed over.
void BuildRegisteredPluginClasses() {
  for (LoadedClass& each : Registered().classes)
    if (each.state == LoadedClass::kWaiting) Build(each);
}

ObjectDefinition* FindPluginClass(const string& name) {
  LoadedClass* found = nullptr;
  Registered().classesByName.Lookup(name, found);
  return found && found->state == LoadedClass::kBuilt ? found->definition : nullptr;
}

// New methods go to the front of the list, so of two with the same name the one registered last is
// found.
RuntimeFunction FindPluginMethod(std::string_view name, bool assigns) {
  for (const LoadedMethod& each : Registered().methods)
    if (ustrcmpi(each.name, name) == 0) return Implementation(assigns ? each.record.setter : each.record.function);
  return nullptr;
}

QZ_EXPORT void RegisterPluginVersion(int32_t version) {
  if (currentPlugin) currentPlugin->version = version;
}
// Version 1 plug-ins must call this before PluginRegisterMethod, which takes their functions from
// this table.
QZ_EXPORT void RegisterPluginExports(KOVAexport* exports) {
  if (currentPlugin) currentPlugin->exports = exports;
}
QZ_EXPORT void PluginMarkSocketUsage() {
  if (currentPlugin) currentPlugin->usesSockets = true;
}

QZ_EXPORT void PluginRegisterClass(KOVAclassDefinition* record) { RegisterClass("class", record, 3); }

// Wraps the interface in a class record that has methods only, so that RegisterClass and Build can
// treat it like a class. Once registered, the wrapper has to stay allocated, because Build reads
// it; a refused one is deleted here.
QZ_EXPORT void PluginRegisterInterface(KOVAinterfaceDefinition* record) {
  if (!record || !MayRegister("interface", record->name, 4)) return;
  auto* asClass = new KOVAclassDefinition{};
  asClass->version = record->version;
  asClass->name = record->name;
  asClass->methods = record->methods;
  asClass->methodCount = record->methodCount;
  if (LoadedClass* loaded = RegisterClass("interface", asClass, 4))
    loaded->definition->isAnInterface = true;
  else
    delete asClass;
}

QZ_EXPORT void PluginRegisterModule(KOVAmoduleDefinition* record) {
  if (!record || !MayRegister("module", record->name, 4)) return;
  LoadedModule& loaded = Registered().modules.emplace_front();
  loaded.record = record;
  loaded.definition.className = record->name;
  loaded.definition.objectSize = 0;
  for (const KOVAmethodDefinition& each : Methods(record->methods, record->methodCount, record->version))
    BuildMethod(loaded.definition, each);
}

QZ_EXPORT void PluginRegisterClassExtension(KOVAclassDefinition* record) {
  if (!record || !MayRegister("the extension of", record->name, 3)) return;
  // Renames it in the plug-in's record, so the entry in classExtensions bears the new name too.
  if (ustrcmpi(record->name, "SystemClass") == 0) record->name = "_SystemClass";
  ObjectDefinition* extended = MapPluginTypeName(record->name);
  const char* why = !extended ? "there is no such class"
                    : extended->runtimeClass
                        ? "the class is in use already, so that compiled code alone finds its members"
                        : nullptr;
  if (why) TellLeftOut("the extension of " + Quoted(record->name), why);
  // The empty field area says that an extension adds no data to the objects; properties stored in
  // fields are thus left out.
  if (extended) BuildMembers(*extended, *record, {});
  Registered().classExtensions.push_front(record);
}

QZ_EXPORT void PluginRegisterMethod(KOVAmethodDefinition* record) {
  if (!record) return;
  KOVAmethodDefinition method{};
  // Version 1 records have another layout: they give an index into the plug-in's exports instead
  // of a function, and no setter. Index 2 takes exports[2].function; without a table, or with a
  // negative index, the record is ignored.
  if (currentPlugin && currentPlugin->version == 1) {
    auto& first = *reinterpret_cast<KOVAmethodDefinition1*>(record);
    if (!currentPlugin->exports || first.exportIndex < 0) return;
    method = {currentPlugin->exports[first.exportIndex].function, nullptr, first.declaration, nullptr};
    if (!method.declaration) return;
  } else {
    if (!MayRegister("global method", record->declaration, 3)) return;
    method = {record->function, record->setter, record->declaration, nullptr};
  }
  auto member = ParsePluginMemberDeclaration(method.declaration);
  if (!member) TellLeftOut(Quoted(method.declaration), kWrongDeclaration);
  Registered().methods.push_front({method, member ? member->signature.name : std::string_view()});
}
}  // namespace qz
