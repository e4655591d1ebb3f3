/*
 * Finds the functions of plug-ins by name. The first lookup outside a registration fills one table
 * with the members of everything registered; functions added singly go into the same table. Names
 * in it are made of owner and declaration, with endings such as ".Get" and ".Set".
 * getPluginRoutineToc works without the table: it takes a kind, a class and a member, and reads
 * the class definitions.
 */
#include "qzruntime/plugins/entrypoints.h"

#include <string>
#include <vector>

#include "plugins/host.h"
#include "plugins/plugins.h"
#include "runtime/alert.h"
#include "runtime/intrinsicClass.h"
#include "runtime/memory.h"
#include "runtime/relocentry.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "entrypoints";

StringMap<RuntimeFunction>& Entries() {
  // Made at first use and never destroyed, so it can be asked even while the process is ending.
  static auto& entries = *new StringMap<RuntimeFunction>;
  return entries;
}

// Enters the members of all records. Of two with the same name the one that was registered first answers: the lists
// begin with the newest, and a later entry replaces the one before.
class Filling {
 public:
  // Runs when all records have been entered. Names are looked up again here because a later entry
  // may have replaced the function that was first shared under one of them.
  ~Filling() {  // the resolvers of plug-ins know some of them, too
    for (const string& name : shared_) {
      RuntimeFunction function = nullptr;
      Entries().Lookup(name, function);
      AddRelocEntry(name.CString(), function);
    }
  }

  // `loaded` is null for class extensions, which add only properties and methods; events, shared
  // members and the constructor are then skipped.
  void AddClass(const KOVAclassDefinition& record, const LoadedClass* loaded) {
    owner_ = record.name;
    AddProperties(record.properties, record.propertyCount);
    AddMethods(record.methods, record.methodCount, record.version, loaded && loaded->definition->isAnInterface);
    if (!loaded) return;
    Require(record.eventInstances, record.eventInstanceCount, "events || eventCount == 0");
    for (const KOVAeventInstance& each : Elements(record.eventInstances, record.eventInstanceCount))
      if (each.name) Share(owner_ + ".Events." + each.name, each.handler);
    // The shared members are read only from records of version 9 or later.
    if (record.version >= 9) {
      AddProperties(record.sharedProperties, record.sharedPropertyCount);
      AddMethods(record.sharedMethods, record.sharedMethodCount, record.version);
    }
    if (record.constructor) Add(owner_ + ".__init", reinterpret_cast<RuntimeFunction>(record.constructor));
    if (record.destructor) Add(owner_ + ".__exit", reinterpret_cast<RuntimeFunction>(record.destructor));
  }

  void AddModule(const KOVAmoduleDefinition& record) {
    owner_ = record.name;
    AddMethods(record.methods, record.methodCount, record.version);
    AddProperties(record.properties, record.propertyCount);
  }

  void Add(const std::string& name, RuntimeFunction function) { Entries().Add(string(name, kUTF8), function); }

 private:
  void Require(const void* array, int32_t count, const char* condition) {
    // A null array is fine as long as the count is 0.
    if (!array && count > 0) FailedAssertion(kFile, 0, condition, owner_.c_str());
  }

  void Share(const std::string& name, RuntimeFunction function) {
    Add(name, function);
    shared_.emplace_back(name, kUTF8);
  }

  void AddProperties(KOVAproperty* properties, int32_t count) {
    Require(properties, count, "properties || propertyCount == 0");
    for (const KOVAproperty& each : Elements(properties, count)) {
      if (!each.name) continue;
      const std::string name = owner_ + "." + each.name;
      // KOVA_FIELD says that the value lies in the object's data, so there is no function to
      // enter. Otherwise a property Value of Gauge gives "Gauge.Value.Get" and "Gauge.Value.Set".
      if (each.getter != KOVA_FIELD) Share(name + ".Get", each.getter);
      if (each.setter != KOVA_FIELD) Share(name + ".Set", each.setter);
    }
  }

  void AddMethods(KOVAmethodDefinition* methods, int32_t count, int32_t version, bool isAnInterface = false) {
    Require(methods, count, "methods || methodCount == 0");
    for (const KOVAmethodDefinition& each : Methods(methods, count, version)) {
      if (!each.declaration) continue;
      // The whole declaration is part of the name, as in "Dial.Grow(n As Integer) As Integer".
      // Methods that differ only in their parameters thus have separate entries.
      const std::string name = owner_ + "." + each.declaration;
      // Only the methods of an interface may lack an implementation. For others there is an alert,
      // and the entry is made all the same.
      if (each.function == KOVAnoImplementation && !isAnInterface)
        FailedAssertion(kFile, 0, "method->function != (KOVAproc) KOVAnoImplementation", name.c_str());
      Add(name, Implementation(each.function));
      if (each.setter != KOVAnoImplementation) Add(name + ".Set", each.setter);
    }
  }

  std::string owner_;  // the name in the record
  std::vector<string> shared_;
};

void FillOnce() {
  static bool isFilled;
  // While a plug-in is registering, nothing is filled or marked, so a later lookup does it. After
  // the filling, newly registered records are no longer entered.
  if (isFilled || currentPlugin) return;  // more is coming
  // Set before the work begins, so a lookup made during the filling returns here instead of
  // starting it again.
  isFilled = true;
  Filling filling;
  for (const LoadedClass& each : Registered().classes) filling.AddClass(*each.record, &each);
  for (const LoadedMethod& each : Registered().methods)
    filling.Add(each.record.declaration, Implementation(each.record.function));
  for (const KOVAclassDefinition* each : Registered().classExtensions) filling.AddClass(*each, nullptr);
  for (const LoadedModule& each : Registered().modules) filling.AddModule(*each.record);
}
}  // namespace

// The name "_" gives null without a message. Any other name that isn't found raises an alert, and
// `found` is still null.
QZ_EXPORT RuntimeFunction RuntimeLookupPluginEntrypoint(stringStorage* name) {
  FillOnce();
  if (Bytes(name) == "_") return nullptr;
  RuntimeFunction found = nullptr;
  if (!Entries().Lookup(name, found))
    FailedAssertion(kFile, 0, "pluginEntryTable.GetEntry( entrypointName, out )",
                    ("can't find plugin method " + string(name)).CString());
  return found;
}

// Doesn't fill the table first. An entry made before the first lookup can therefore be replaced by
// a registered member of the same name.
QZ_EXPORT void RuntimeAddPluginEntrypoint(stringStorage* name, RuntimeFunction function) {
  Entries().Add(string(name), function);
}

// Counts of 0 or less give null. Checking this first also keeps a negative count from becoming a
// huge size in the conversion.
QZ_EXPORT RuntimeFunction* RuntimeAllocatePluginEntrypointsTable(int32_t count) {
  if (count <= 0) return nullptr;
  return static_cast<RuntimeFunction*>(OSalloc(static_cast<size_t>(count) * sizeof(RuntimeFunction)));
}

// ---- Members by class and name: "MWidget!Turn" ----

namespace {
constexpr char kReported[] = "RuntimeMain";  // in alerts, where support looks for these

// The kind selects the function: M a method's code, W its assignment, G a property's getter, S its
// setter. Null means that the class has no such member, and no alert is raised here.
RuntimeFunction FindMember(const ObjectDefinition& definition, char kind, std::string_view name) {
  for (const ObjectMethod& each : definition.methods)
    if ((kind == 'M' || kind == 'W') && ustrcmpi(each.name, name) == 0)
      return kind == 'M' ? each.implementation.code : each.assignment.code;
  for (const InstanceVariable& each : definition.properties)
    if ((kind == 'G' || kind == 'S') && ustrcmpi(each.name, name) == 0)
      return kind == 'G' ? each.getter.code : each.setter.code;
  return nullptr;
}
}  // namespace

// "MWidget!Turn" is split into the kind M, the class Widget and the member Turn. Without an
// exclamation mark the rest names a method outside any class, and W asks for its setter. A null or
// empty text has no valid kind and ends in the first alert.
QZ_EXPORT RuntimeFunction getPluginRoutineToc(const char* member) {
  std::string_view text = member ? member : "";
  char kind = text.empty() ? '\0' : text[0];
  if (kind != 'M' && kind != 'W' && kind != 'G' && kind != 'S') {
    FailedAssertion(kReported, 867, "0", member);
    return nullptr;
  }
  text.remove_prefix(1);
  size_t mark = text.find('!');
  if (mark == text.npos) return FindPluginMethod(text, kind == 'W');

  string className(text.substr(0, mark), kUTF8);
  // Built-in classes are asked first, so a plug-in's class with the same name isn't reached from
  // here.
  ObjectDefinition* definition = getIntrinsicClass(className);
  if (!definition) definition = FindPluginClass(className);
  if (definition) return FindMember(*definition, kind, text.substr(mark + 1));
  FailedAssertion(kReported, 831, "0", ("Unable to load class: " + className).CString());
  return nullptr;
}
}  // namespace qz
