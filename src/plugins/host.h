// What plug-ins have registered. The records are the plug-ins' own and stay where they are; see the public plugin.h.
//
// Everything is registered while a plug-in's entry function runs. Classes are built when all plug-ins are loaded, since
// one may inherit from a class of another. All lists have the newest first.
#pragma once
#include <list>
#include <vector>

#include "qzruntime/plugins/controls.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/stringmap.h"

namespace qz {
struct LoadedPlugin {
  const KOVAexport* exports = nullptr;  // of version 1
  bool usesSockets = false;
  int32_t version = 1;
  string fileName;
};
inline LoadedPlugin* currentPlugin;  // whose entry function runs; null: none

struct LoadedClass {  // or an interface, or a control
  ObjectDefinition* definition;
  KOVAclassDefinition* record;
  const KOVAcontrol* control = nullptr;  // behind the record; null: it is none
  int32_t* controlDataOffset = nullptr;  // where its author looks
  enum { kWaiting, kBeingBuilt, kBuilt } state = kWaiting;
};
struct LoadedModule {
  ObjectDefinition definition;  // its own: a class may have the same name
  const KOVAmoduleDefinition* record;
};
struct LoadedMethod {  // a global one
  KOVAmethodDefinition record;
  std::string_view name;
};
struct LoadedDataSource {
  string engine;
  KOVAConnect connect;
};

struct Registrations {
  std::list<LoadedPlugin> plugins;
  std::list<LoadedClass> classes;
  StringMap<LoadedClass*> classesByName;
  std::list<LoadedModule> modules;
  std::list<const KOVAclassDefinition*> classExtensions;
  std::list<LoadedMethod> methods;
  std::list<LoadedDataSource> dataSources;
};
Registrations& Registered();

// What a plug-in has in vain, on standard error. Its author alone hears of it, who sets QZ_PLUGINS=verbose; but of a
// whole plug-in everybody does.
void TellLeftOut(std::string_view what, std::string_view why, bool isWholePlugin = false);

// A plug-in can register its records while its entry function runs, as far as its version knows them. False: it is
// told.
bool MayRegister(std::string_view what, const char* name, int32_t version);

LoadedClass* RegisterClass(std::string_view kind, KOVAclassDefinition* record, int32_t version);  // null: refused

// By the name in a plug-in's record, where some old names stand for others. Null: neither the library nor a plug-in has
// such a class. One that isn't built yet may be named, not used.
ObjectDefinition* MapPluginTypeName(std::string_view name);
ObjectDefinition* pluginObjectType(std::string_view name);   // the same, for questions of running plug-ins
const PropertyType* PluginTypeNamed(std::string_view name);  // a type of the language, or a class as by the first

void BuildRegisteredPluginClasses();

// That setter of a field, with the control drawn anew afterwards.
RuntimeFunction InvalidatingSetter(RuntimeFunction setter);

// The arrays of a record. Methods have a shorter form up to record version 6. Without elements the pointer isn't read.
template <class T>
std::span<T> Elements(T* array, int32_t count) {
  return array && count > 0 ? std::span<T>(array, static_cast<size_t>(count)) : std::span<T>();
}
std::vector<KOVAmethodDefinition> Methods(const KOVAmethodDefinition* array, int32_t count, int32_t recordVersion);

// The function, unless it stands for none.
inline RuntimeFunction Implementation(RuntimeFunction function) {
  return function == KOVAnoImplementation ? nullptr : function;
}
}  // namespace qz
