// What plug-ins and the code that calls them do again and again, beside a GObject's properties and the system's loader.
#include <dlfcn.h>
#include <glib-object.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/plugins/entrypoints.h"
#include "qzruntime/plugins/libraries.h"
#include "qzruntime/plugins/plugin.h"

void ManyFunctions();  // in a library with 10,000 others

namespace {
// ---- A property, by its name ----

struct Item {
  // GObject's part has to come first, since the object pointers are cast to Item and back.
  GObject object;
  int count;
};
struct ItemClass {
  GObjectClass parent;
};
// The macro defines item_get_type and expects the two functions below under just these names.
G_DEFINE_TYPE(Item, item, G_TYPE_OBJECT)
void item_init(Item* item) { item->count = 7; }
void item_class_init(ItemClass* itsClass) {
  // The property's number is ignored, because the class has only this one.
  itsClass->parent.get_property = [](GObject* object, guint, GValue* value, GParamSpec*) {
    g_value_set_int(value, reinterpret_cast<Item*>(object)->count);
  };
  // Numbers of properties start at 1, as GObject reserves 0.
  g_object_class_install_property(&itsClass->parent, 1,
                                  g_param_spec_int("count", nullptr, nullptr, 0, 100, 0, G_PARAM_READABLE));
}

void ReadProperties() {
  RuntimeObject* timer = PluginNewInstance("Timer");
  auto* item = static_cast<GObject*>(g_object_new(item_get_type(), nullptr));
  int32_t ours = 0;
  int peers = 0;
  // The read is tried once beforehand, since a failing one inside the measurement would go
  // unnoticed and give a meaningless time.
  if (!KOVAGetPropValueInt(timer, "Period", &ours)) abort();
  Report("read a property by name", Measure([&] { Keep(KOVAGetPropValueInt(timer, "Period", &ours)); }, 1'000'000),
         "g_object_get_property",
         Measure(
             [&] {
               // The value must be zeroed before g_value_init, so it is set up anew in each
               // repetition. An int holds nothing that would have to be released.
               GValue value = G_VALUE_INIT;
               g_value_init(&value, G_TYPE_INT);
               g_object_get_property(item, "count", &value);
               Keep(peers = g_value_get_int(&value));
             },
             1'000'000));
  g_object_unref(item);
  KOVAUnlockObject(timer);
}

// ---- A function among 10,000 ----

void FindEntries(void* library) {
  std::vector<stringStorage*> entries;
  std::vector<std::string> names;
  for (int i = 0; i < 10'000; ++i) {
    // Adding 10,000 and cutting off the first digit pads the number to four: 42 becomes 10042 and
    // then 0042.
    std::string digits = std::to_string(10'000 + i).substr(1);
    names.push_back("manyfunctions" + digits);
    entries.push_back(NewText("ManyFunctions." + digits + "()", kEncodingASCII));
    // All entries get the address of the first function. Only the search by name is measured, so
    // it doesn't matter where they lead.
    RuntimeAddPluginEntrypoint(entries.back(), reinterpret_cast<RuntimeFunction>(dlsym(library, names[0].c_str())));
  }
  // The last name stands for the rest: if it is found, the entries have been registered under the
  // names that are looked up.
  if (!RuntimeLookupPluginEntrypoint(entries[9'999])) abort();
  Report("find a plug-in's member among 10,000", MeasureEach(entries, RuntimeLookupPluginEntrypoint), "dlsym",
         MeasureEach(names, [&](const std::string& name) { return dlsym(library, name.c_str()); }));
  for (stringStorage* each : entries) RuntimeUnlockString(each);
}

void FindDeclared() {
  void* library = dlopen("libc.so.6", RTLD_NOW);
  stringStorage *function = NewText("strtol"), *name = NewText("libc.so.6");
  // The first call is outside of the measurement, so that whatever it does only once doesn't
  // count. The report is about finding the function again.
  if (!LoadFunctionPointerFromLibrary(function, name)) abort();
  Report("find a declared function again",
         Measure([&] { Keep(LoadFunctionPointerFromLibrary(function, name)); }, 1'000'000), "dlsym",
         Measure([&] { Keep(dlsym(library, "strtol")); }, 1'000'000));
  RuntimeUnlockString(function);
  RuntimeUnlockString(name);
}
}  // namespace

void BenchPlugins() {
  // The runtime is started only if that hasn't happened yet, and before anything below uses its
  // classes.
  if (!gInRuntime) RuntimeInit(), RuntimeInitExternalClasses();
  ReadProperties();
  Dl_info place;
  // The address of one function tells which file its library was loaded from. Opening that path
  // again gives a handle to the library already in memory, which dlsym needs.
  if (!dladdr(reinterpret_cast<void*>(ManyFunctions), &place)) abort();
  FindEntries(dlopen(place.dli_fname, RTLD_NOW));
  FindDeclared();
}
