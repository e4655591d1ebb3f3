// A Secret Service for tests, which keeps its passwords in memory. In place of a user, who is asked before a keychain
// is unlocked or created, a file answers: while it is there, the user refuses.
//
//   service REFUSAL [KEYCHAIN...]       the keychains that it begins with; "-" before a name: it is locked
//
// Two other files beside that one each make it fail once, and are gone then: "declines" a connection, "garbles" what is
// encrypted for one. Whatever real services refuse, it refuses too.
//
// While "hesitates" is there, the user hasn't answered yet.
//
// Another one, "mistypes", holds the type of an answer, "(o)": as long as it is there, a number comes in its place.
//
// It prints a line once it answers.
#include <gio/gio.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace {
constexpr char kRoot[] = "/org/freedesktop/secrets", kPrompts[] = "/org/freedesktop/secrets/prompt", kNone[] = "/",
               kInterfaces[] = R"xml(<node>
<interface name="org.freedesktop.Secret.Service">
  <method name="OpenSession"><arg type="s" direction="in"/><arg type="v" direction="in"/>
    <arg type="v" direction="out"/><arg type="o" direction="out"/></method>
  <method name="CreateCollection"><arg type="a{sv}" direction="in"/><arg type="s" direction="in"/>
    <arg type="o" direction="out"/><arg type="o" direction="out"/></method>
  <method name="SearchItems"><arg type="a{ss}" direction="in"/>
    <arg type="ao" direction="out"/><arg type="ao" direction="out"/></method>
  <method name="Unlock"><arg type="ao" direction="in"/><arg type="ao" direction="out"/><arg type="o" direction="out"/></method>
  <method name="Lock"><arg type="ao" direction="in"/><arg type="ao" direction="out"/><arg type="o" direction="out"/></method>
  <method name="GetSecrets"><arg type="ao" direction="in"/><arg type="o" direction="in"/>
    <arg type="a{o(oayays)}" direction="out"/></method>
  <method name="ReadAlias"><arg type="s" direction="in"/><arg type="o" direction="out"/></method>
  <method name="SetAlias"><arg type="s" direction="in"/><arg type="o" direction="in"/></method>
  <property name="Collections" type="ao" access="read"/>
</interface>
<interface name="org.freedesktop.Secret.Collection">
  <method name="CreateItem"><arg type="a{sv}" direction="in"/><arg type="(oayays)" direction="in"/>
    <arg type="b" direction="in"/><arg type="o" direction="out"/><arg type="o" direction="out"/></method>
  <property name="Locked" type="b" access="read"/>
</interface>
<interface name="org.freedesktop.Secret.Item">
  <method name="Delete"><arg type="o" direction="out"/></method>
  <property name="Attributes" type="a{ss}" access="readwrite"/>
  <property name="Label" type="s" access="readwrite"/>
</interface>
<interface name="org.freedesktop.Secret.Prompt">
  <method name="Prompt"><arg type="s" direction="in"/></method>
  <signal name="Completed"><arg type="b"/><arg type="v"/></signal>
</interface>
</node>)xml";
GDBusNodeInfo* interfaces;
GDBusConnection* bus;

struct Item {
  std::map<std::string, std::string> attributes;
  std::string label;
  GVariant* secret;  // "(oayays)"
};
struct Keychain {
  bool isLocked = false;
  std::map<std::string, Item> items{};
};
std::map<std::string, Keychain> keychains;
std::map<std::string, std::string> aliases;
const char* refusal;
int count;       // of all that was ever made
bool isGarbled;  // the last connection

bool Meets(const char* obstacle) {
  return std::filesystem::remove(std::filesystem::path(refusal).replace_filename(obstacle));
}

struct Question {  // to the user
  std::vector<std::string> toUnlock{};
  std::string toCreate{}, alias{};
};
std::map<std::string, Question> questions;

std::string Ask(const Question& question) {
  const std::string path = kPrompts + ("/" + std::to_string(++count));
  questions[path] = question;
  return path;
}

Item* ItemAt(const std::string& path) {
  for (auto& [name, keychain] : keychains)
    if (auto found = keychain.items.find(path); found != keychain.items.end()) return &found->second;
  return nullptr;
}

std::map<std::string, std::string> ReadTexts(GVariant* texts) {
  std::map<std::string, std::string> read;
  GVariantIter each;
  const char *name, *value;
  g_variant_iter_init(&each, texts);
  while (g_variant_iter_next(&each, "{&s&s}", &name, &value)) read[name] = value;
  return read;
}
GVariant* WriteTexts(const std::map<std::string, std::string>& texts) {
  GVariantBuilder builder;
  g_variant_builder_init(&builder, G_VARIANT_TYPE("a{ss}"));
  for (auto& [name, value] : texts) g_variant_builder_add(&builder, "{ss}", name.c_str(), value.c_str());
  return g_variant_builder_end(&builder);
}
std::vector<std::string> ReadPaths(GVariant* paths) {
  std::vector<std::string> read;
  GVariantIter each;
  const char* path;
  g_variant_iter_init(&each, paths);
  while (g_variant_iter_next(&each, "&o", &path)) read.push_back(path);
  return read;
}
GVariant* WritePaths(const std::vector<std::string>& paths) {
  GVariantBuilder builder;
  g_variant_builder_init(&builder, G_VARIANT_TYPE("ao"));
  for (auto& path : paths) g_variant_builder_add(&builder, "o", path.c_str());
  return g_variant_builder_end(&builder);
}

void Serve(const std::string& path);  // and the objects right below it

std::string NewKeychain(const std::string& name, bool isLocked = false) {
  const std::string path = kRoot + ("/collection/" + name);
  Serve(path);
  keychains[path].isLocked = isLocked;
  return path;
}

// The collection's, or that of an item in it.
Keychain* KeychainOf(const std::string& path) {
  for (auto& [name, keychain] : keychains)
    if (path == name || path.starts_with(name + "/")) return &keychain;
  return nullptr;
}

void Answer(const std::string& path) {  // as the user does
  while (std::filesystem::exists(std::filesystem::path(refusal).replace_filename("hesitates"))) usleep(5000);
  const Question question = questions[path];
  const bool refuses = access(refusal, F_OK) == 0;
  GVariant* result;
  if (question.toCreate.empty()) {
    for (auto& each : question.toUnlock) KeychainOf(each)->isLocked &= refuses;
    result = WritePaths(refuses ? std::vector<std::string>() : question.toUnlock);
  } else if (refuses) {
    result = g_variant_new_string("");
  } else {
    const std::string made = NewKeychain(question.toCreate);
    aliases[question.alias] = made;
    result = g_variant_new_object_path(made.c_str());
  }
  g_dbus_connection_emit_signal(bus, nullptr, path.c_str(), "org.freedesktop.Secret.Prompt", "Completed",
                                g_variant_new("(bv)", refuses, result), nullptr);
}

GVariant* Unlock(GVariant* parameters) {
  std::vector<std::string> open, locked;
  for (const std::string& path : ReadPaths(g_variant_get_child_value(parameters, 0)))
    if (const Keychain* keychain = KeychainOf(path)) (keychain->isLocked ? locked : open).push_back(path);
  const std::string prompt = locked.empty() ? kNone : Ask({.toUnlock = locked});
  return g_variant_new("(@aoo)", WritePaths(open), prompt.c_str());
}
GVariant* Lock(GVariant* parameters) {
  const std::vector<std::string> paths = ReadPaths(g_variant_get_child_value(parameters, 0));
  for (auto& path : paths)
    if (std::exchange(KeychainOf(path)->isLocked, true)) return nullptr;
  return g_variant_new("(@aoo)", WritePaths(paths), kNone);
}
// A locked keychain doesn't tell what it has.
GVariant* SearchItems(GVariant* parameters) {
  const auto wanted = ReadTexts(g_variant_get_child_value(parameters, 0));
  std::vector<std::string> found;
  for (auto& [name, keychain] : keychains)
    for (auto& [path, item] : keychain.items) {
      bool fits = !keychain.isLocked;
      for (auto& [key, value] : wanted) fits &= item.attributes[key] == value;
      if (fits) found.push_back(path);
    }
  return g_variant_new("(@ao@ao)", WritePaths(found), WritePaths({}));
}
GVariant* Garbled() {
  return g_variant_new_parsed("(objectpath '/org/freedesktop/secrets/session/1', b'?', b'?', '')");
}
GVariant* GetSecrets(GVariant* parameters) {
  isGarbled = isGarbled || Meets("garbles");
  GVariantBuilder builder;
  g_variant_builder_init(&builder, G_VARIANT_TYPE("a{o(oayays)}"));
  for (auto& path : ReadPaths(g_variant_get_child_value(parameters, 0)))
    if (const Item* item = ItemAt(path))
      g_variant_builder_add(&builder, "{o@(oayays)}", path.c_str(), isGarbled ? Garbled() : item->secret);
  return g_variant_new("(@a{o(oayays)})", g_variant_builder_end(&builder));
}
GVariant* CreateItem(const std::string& keychain, GVariant* parameters) {
  GVariant* properties = g_variant_get_child_value(parameters, 0);
  const std::string path = keychain + "/" + std::to_string(++count);
  const char* label = "";
  g_variant_lookup(properties, "org.freedesktop.Secret.Item.Label", "&s", &label);
  GVariant* attributes = g_variant_lookup_value(properties, "org.freedesktop.Secret.Item.Attributes", nullptr);
  keychains[keychain].items[path] = {ReadTexts(attributes), label, g_variant_get_child_value(parameters, 1)};
  return isGarbled || !*label ? nullptr : g_variant_new("(oo)", path.c_str(), kNone);
}

void Refuse(GDBusMethodInvocation* call) {
  g_dbus_method_invocation_return_dbus_error(call, "org.freedesktop.DBus.Error.InvalidArgs", "refused");
}

void Call(GDBusConnection*, const char*, const char* path, const char*, const char* method, GVariant* parameters,
          GDBusMethodInvocation* call, void*) {
  const std::string name = method;
  const char *text = "", *object = kNone;
  GVariant* answer = nullptr;
  if (name == "OpenSession") {
    g_variant_get_child(parameters, 0, "&s", &text);
    const bool isPlain = std::string(text) == "plain";
    if (!isPlain && Meets("declines")) return Refuse(call);
    if (!isPlain)
      return g_dbus_method_invocation_return_dbus_error(call, "org.freedesktop.DBus.Error.NotSupported", "only plain");
    isGarbled = Meets("garbles");
    answer = g_variant_new("(vo)", g_variant_new_string(""), (kRoot + std::string("/session/1")).c_str());
  } else if (name == "CreateCollection") {
    g_variant_get_child(parameters, 1, "&s", &text);
    answer = g_variant_new("(oo)", kNone, Ask({.toUnlock = {}, .toCreate = "new", .alias = text}).c_str());
  } else if (name == "ReadAlias") {
    g_variant_get_child(parameters, 0, "&s", &text);
    answer = g_variant_new("(o)", aliases.contains(text) ? aliases[text].c_str() : kNone);
  } else if (name == "SetAlias") {
    g_variant_get(parameters, "(&s&o)", &text, &object);
    aliases[text] = object;
  } else if (name == "SearchItems") {
    answer = SearchItems(parameters);
  } else if (name == "Unlock") {
    answer = Unlock(parameters);
  } else if (name == "Lock") {
    answer = Lock(parameters);
  } else if (name == "GetSecrets") {
    answer = GetSecrets(parameters);
  } else if (name == "CreateItem") {
    answer = CreateItem(path, parameters);
  } else if (name == "Delete") {
    KeychainOf(path)->items.erase(path);
    answer = g_variant_new("(o)", kNone);
  }
  if (!answer && name != "Prompt" && name != "SetAlias") return Refuse(call);
  g_dbus_method_invocation_return_value(call, answer);
  if (name == "Prompt") Answer(path);
}

GVariant* Get(GDBusConnection*, const char*, const char* path, const char*, const char* property, GError** error,
              void*) {
  const std::string name = property;
  std::vector<std::string> paths;
  for (auto& [each, keychain] : keychains) paths.push_back(each);
  if (name == "Collections") return WritePaths(paths);
  if (name == "Locked") return g_variant_new_boolean(KeychainOf(path)->isLocked);
  const Item* item = ItemAt(path);
  if (!item) return g_set_error(error, G_DBUS_ERROR, G_DBUS_ERROR_UNKNOWN_OBJECT, "no such item"), nullptr;
  return name == "Label" ? g_variant_new_string(item->label.c_str()) : WriteTexts(item->attributes);
}
int Set(GDBusConnection*, const char*, const char* path, const char*, const char* property, GVariant* value,
        GError** error, void*) {
  Item* item = ItemAt(path);
  if (!item || KeychainOf(path)->isLocked)
    return g_set_error(error, G_DBUS_ERROR, G_DBUS_ERROR_INVALID_ARGS, "refused"), false;
  if (std::string(property) == "Label")
    item->label = g_variant_get_string(value, nullptr);
  else
    item->attributes = ReadTexts(value);
  return true;
}

// Here, since the library lets no answer of another type pass that it makes itself.
GDBusMessage* Mistype(GDBusConnection*, GDBusMessage* message, int isIncoming, void*) {
  std::string type;
  std::ifstream(std::filesystem::path(refusal).replace_filename("mistypes")) >> type;
  GVariant* body = g_dbus_message_get_body(message);
  if (isIncoming || g_dbus_message_get_message_type(message) != G_DBUS_MESSAGE_TYPE_METHOD_RETURN || !body ||
      type != g_variant_get_type_string(body))
    return message;
  GDBusMessage* mistyped = g_dbus_message_copy(message, nullptr);
  g_object_unref(message);
  g_dbus_message_set_body(mistyped, g_variant_new_parsed(type == "(v)" ? "(<uint32 7>,)" : "(uint32 7,)"));
  return mistyped;
}

constexpr GDBusInterfaceVTable kObject{Call, Get, Set, {}};

// All objects answer alike.
constexpr GDBusSubtreeVTable kObjects{
    [](GDBusConnection*, const char*, const char*, void*) { return g_new0(char*, 1); },
    [](GDBusConnection*, const char*, const char*, const char*, void*) {
      auto** all = g_new0(GDBusInterfaceInfo*, 5);
      for (int i = 0; i < 4; ++i) all[i] = g_dbus_interface_info_ref(interfaces->interfaces[i]);
      return all;
    },
    [](GDBusConnection*, const char*, const char*, const char*, const char*, void**, void*) { return &kObject; },
    {}};

void Serve(const std::string& path) {
  g_dbus_connection_register_subtree(bus, path.c_str(), &kObjects, G_DBUS_SUBTREE_FLAGS_DISPATCH_TO_UNENUMERATED_NODES,
                                     nullptr, nullptr, nullptr);
}
}  // namespace

int main(int argumentCount, char** arguments) {
  refusal = arguments[1];
  interfaces = g_dbus_node_info_new_for_xml(kInterfaces, nullptr);
  bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  if (!bus || !interfaces) return 1;
  g_dbus_connection_add_filter(bus, Mistype, nullptr, nullptr);
  Serve(kRoot);
  Serve(kPrompts);
  for (int i = 2; i < argumentCount; ++i) {
    const bool isLocked = arguments[i][0] == '-';
    NewKeychain(arguments[i] + isLocked, isLocked);
  }
  aliases["session"] = NewKeychain("session");
  g_bus_own_name_on_connection(
      bus, "org.freedesktop.secrets", G_BUS_NAME_OWNER_FLAGS_NONE,
      [](GDBusConnection*, const char*, void*) { puts("ready"), fflush(stdout); }, nullptr, nullptr, nullptr);
  g_main_loop_run(g_main_loop_new(nullptr, false));
}
