#include "platform/toolbox/KeyChains.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <future>
#include <memory>

#include "platform/libraries.h"
#include "platform/toolbox/Events.h"
#include "platform/wait.h"

// After all others. Only its functions for paths ask no more than what is needed.
#define SECRET_API_SUBJECT_TO_CHANGE
#define SECRET_WITH_UNSTABLE
#include <libsecret/secret.h>

namespace qz {
namespace {
// What is called of libsecret, and of the libraries that it brings along.
#define QZ_SECRET_FUNCTIONS(EACH)                    \
  EACH(secret_service_get_sync)                      \
  EACH(secret_service_disconnect)                    \
  EACH(secret_service_create_item_dbus_path_sync)    \
  EACH(secret_service_get_secret_for_dbus_path_sync) \
  EACH(secret_service_prompt_at_dbus_path_sync)      \
  EACH(secret_error_get_quark)                       \
  EACH(secret_value_get)                             \
  EACH(secret_value_new)                             \
  EACH(secret_value_unref)                           \
  EACH(g_dbus_connection_call_sync)                  \
  EACH(g_dbus_connection_set_exit_on_close)          \
  EACH(g_dbus_error_quark)                           \
  EACH(g_dbus_proxy_get_connection)                  \
  EACH(g_error_free)                                 \
  EACH(g_free)                                       \
  EACH(g_hash_table_insert)                          \
  EACH(g_hash_table_new)                             \
  EACH(g_hash_table_unref)                           \
  EACH(g_object_unref)                               \
  EACH(g_set_error_literal)                          \
  EACH(g_str_equal)                                  \
  EACH(g_str_hash)                                   \
  EACH(g_utf8_make_valid)                            \
  EACH(g_variant_builder_add)                        \
  EACH(g_variant_builder_end)                        \
  EACH(g_variant_builder_new)                        \
  EACH(g_variant_builder_unref)                      \
  EACH(g_variant_get_boolean)                        \
  EACH(g_variant_get_child_value)                    \
  EACH(g_variant_get_string)                         \
  EACH(g_variant_get_type_string)                    \
  EACH(g_variant_get_variant)                        \
  EACH(g_variant_n_children)                         \
  EACH(g_variant_new)                                \
  EACH(g_variant_ref_sink)                           \
  EACH(g_variant_unref)

struct Functions {
#define QZ_DECLARE(name) decltype(&::name) name;
  QZ_SECRET_FUNCTIONS(QZ_DECLARE)
#undef QZ_DECLARE
};

const Functions* LoadFunctions() {  // null: they aren't installed
  const Library library = FindLibrary("libsecret-1.so.0");
  if (!library) return nullptr;
  auto made = std::make_unique<Functions>();
#define QZ_FIND(function) \
  if (!(made->function = reinterpret_cast<decltype(&::function)>(FindInLibrary(library, #function)))) return nullptr;
  QZ_SECRET_FUNCTIONS(QZ_FIND)
#undef QZ_FIND
  return made.release();
}
const Functions* Loaded() {
  static const Functions* const functions = LoadFunctions();
  return functions;
}
#define CALL(name) Loaded()->name

// ---- Owners ----

struct Free {
  void operator()(char* text) const { CALL(g_free)(text); }
  void operator()(GVariant* value) const { CALL(g_variant_unref)(value); }
  void operator()(GHashTable* table) const { CALL(g_hash_table_unref)(table); }
  void operator()(SecretValue* value) const { CALL(secret_value_unref)(value); }
};
template <class T>
using Owned = std::unique_ptr<T, Free>;

// ---- Values: the service takes no malformed text ----

GVariant* NewText(const std::string& text) {
  return CALL(g_variant_new)("s", Owned<char>(CALL(g_utf8_make_valid)(text.c_str(), -1)).get());
}

GVariant* NewAttributes(const KCAttributes& attributes) {
  GVariantBuilder* builder = CALL(g_variant_builder_new)(reinterpret_cast<const GVariantType*>("a{ss}"));
  for (auto& [name, value] : attributes) CALL(g_variant_builder_add)(builder, "{s@s}", name.c_str(), NewText(value));
  GVariant* made = CALL(g_variant_builder_end)(builder);
  CALL(g_variant_builder_unref)(builder);
  return made;
}

std::string TextIn(const Owned<GVariant>& value) { return CALL(g_variant_get_string)(value.get(), nullptr); }
Owned<GVariant> ChildOf(const Owned<GVariant>& value, size_t index) {
  return Owned<GVariant>(CALL(g_variant_get_child_value)(value.get(), index));
}
std::vector<std::string> TextsIn(const Owned<GVariant>& list) {
  std::vector<std::string> texts(CALL(g_variant_n_children)(list.get()));
  for (size_t i = 0; i < texts.size(); ++i) texts[i] = TextIn(ChildOf(list, i));
  return texts;
}

// ---- The service ----

class Pause {
 public:
  Pause() { PauseInput(true); }
  ~Pause() { PauseInput(false); }
  Pause(const Pause&) = delete;
  Pause& operator=(const Pause&) = delete;
};

SecretService* service;  // null: not connected

// What goes to the service and back is encrypted with keys made for this connection. One in a hundred doesn't suit some
// services: they refuse the connection, or neither side understands the other's passwords. A new connection helps.
bool Connect() {
  if (service || !Loaded()) return service;
  bool isRefused = true;
  for (int tries = 0; tries < 2 && isRefused; ++tries) {
    GError* error = nullptr;
    service = CALL(secret_service_get_sync)(SECRET_SERVICE_OPEN_SESSION, nullptr, &error);
    isRefused = error && error->domain == CALL(g_dbus_error_quark)() && error->code == G_DBUS_ERROR_INVALID_ARGS;
    if (error) CALL(g_error_free)(error);
  }
  if (!service) return false;
  GDBusConnection* bus = CALL(g_dbus_proxy_get_connection)(reinterpret_cast<GDBusProxy*>(service));
  CALL(g_dbus_connection_set_exit_on_close)(bus, false);  // it would end the application, too
  return true;
}

void Disconnect() {
  CALL(secret_service_disconnect)();
  CALL(g_object_unref)(std::exchange(service, nullptr));
}

// Calls ask(error), a second time with a new connection where that fails: the service may have been started anew.
// `missing` is what else an error means.
template <class Ask>
KCError AskService(KCError missing, Ask ask) {
  const Pause pause;
  for (bool isLast : {false, true}) {
    if (!Connect()) return kKCNotAvailable;
    GError* error = nullptr;
    const KCError answer = ask(&error);
    if (!error) return answer;
    const bool isLocked = error->domain == CALL(secret_error_get_quark)() && error->code == SECRET_ERROR_IS_LOCKED;
    CALL(g_error_free)(error);
    if (isLocked) return kKCCanceled;
    Disconnect();
    if (isLast) break;
  }
  return Connect() ? missing : kKCNotAvailable;
}

constexpr char kService[] = "org.freedesktop.secrets", kServicePath[] = "/org/freedesktop/secrets", kNoPath[] = "/";
constexpr char kCollections[] = "org.freedesktop.Secret.Service", kItem[] = "org.freedesktop.Secret.Item";

// libsecret's own functions answer what they have read at some time, or wait for ever when the user refuses. Null: an
// error, as an answer of another type is.
Owned<GVariant> Call(const std::string& path, const char* interface, const char* method, GVariant* parameters,
                     const char* answerType, GError** error) {
  GDBusConnection* bus = CALL(g_dbus_proxy_get_connection)(reinterpret_cast<GDBusProxy*>(service));
  return Owned<GVariant>(CALL(g_dbus_connection_call_sync)(bus, kService, path.c_str(), interface, method, parameters,
                                                           reinterpret_cast<const GVariantType*>(answerType),
                                                           G_DBUS_CALL_FLAGS_NONE, -1, nullptr, error));
}
Owned<GVariant> CallService(const char* method, GVariant* parameters, const char* answerType, GError** error) {
  return Call(kServicePath, kCollections, method, parameters, answerType, error);
}

bool IsOf(const char* type, const Owned<GVariant>& value) {
  return std::string(CALL(g_variant_get_type_string)(value.get())) == type;
}
void SetUnreadable(GError** error) {
  CALL(g_set_error_literal)(error, CALL(secret_error_get_quark)(), SECRET_ERROR_PROTOCOL, "unreadable");
}

constexpr char kProperties[] = "org.freedesktop.DBus.Properties";
Owned<GVariant> GetProperty(const std::string& path, const char* interface, const char* name, const char* type,
                            GError** error) {
  const auto answer = Call(path, kProperties, "Get", CALL(g_variant_new)("(ss)", interface, name), "(v)", error);
  if (!answer) return nullptr;
  Owned<GVariant> value(CALL(g_variant_get_variant)(ChildOf(answer, 0).get()));
  if (IsOf(type, value)) return value;
  SetUnreadable(error);
  return nullptr;
}

// A thread waits for the user, who takes his time: meanwhile the desktop has its answers, since the question may lie
// over our windows. Null: an error, or he refuses.
Owned<GVariant> Ask(const std::string& question, GError** error) {
  const int isAnswered = eventfd(0, EFD_CLOEXEC);
  auto answer = std::async(std::launch::async, [&] {
    GVariant* result =
        CALL(secret_service_prompt_at_dbus_path_sync)(service, question.c_str(), nullptr, nullptr, error);
    eventfd_write(isAnswered, 1);
    return result;
  });
  WaitFor(isAnswered, true, false, kForever);
  close(isAnswered);
  return Owned<GVariant>(answer.get());
}

// The second part of an answer names a question to the user, where there is one. Null: nobody was asked, or the user
// refuses. Some services answer that with an empty result, others with one of another type.
Owned<GVariant> AskUser(const Owned<GVariant>& answer, const char* resultType, GError** error) {
  const std::string question = TextIn(ChildOf(answer, 1));
  if (question == kNoPath) return nullptr;
  Owned<GVariant> result = Ask(question, error);
  return result && IsOf(resultType, result) ? std::move(result) : nullptr;
}

// "Lock" or "Unlock". kKCCanceled: some of them aren't by now.
KCError Change(const char* method, const std::vector<std::string>& paths, GError** error) {
  std::vector<const char*> list;
  for (const std::string& each : paths) list.push_back(each.c_str());
  list.push_back(nullptr);
  const auto answer = CallService(method, CALL(g_variant_new)("(^ao)", list.data()), "(aoo)", error);
  if (!answer) return kKCNoError;
  const auto agreed = AskUser(answer, "ao", error);
  const size_t done = TextsIn(ChildOf(answer, 0)).size() + (agreed ? TextsIn(agreed).size() : 0);
  return done < paths.size() ? kKCCanceled : kKCNoError;
}
KCError Unlock(const std::string& path, GError** error) { return Change("Unlock", {path}, error); }

// In a locked keychain, some services ignore it, and others lose the password over it.
KCError SetItemProperty(const KCItemRef& item, const char* name, GVariant* value) {
  const Owned<GVariant> kept(CALL(g_variant_ref_sink)(value));
  return AskService(kKCItemNotFound, [&](GError** error) {
    if (const KCError refused = Unlock(item, error)) return refused;
    if (!*error) Call(item, kProperties, "Set", CALL(g_variant_new)("(ssv)", kItem, name, kept.get()), "()", error);
    return kKCNoError;
  });
}

std::string ReadAlias(const char* alias, GError** error) {  // empty: it names none
  const auto answer = CallService("ReadAlias", CALL(g_variant_new)("(s)", alias), "(o)", error);
  const std::string path = answer ? TextIn(ChildOf(answer, 0)) : kNoPath;
  return path == kNoPath ? "" : path;
}

// What can't be understood is an error, too, so that it is asked for anew.
std::string ReadPassword(const KCItemRef& item, GError** error) {
  const Owned<SecretValue> value(
      CALL(secret_service_get_secret_for_dbus_path_sync)(service, item.c_str(), nullptr, error));
  size_t length = 0;
  const char* bytes = value ? CALL(secret_value_get)(value.get(), &length) : "";
  if (!value && !*error) SetUnreadable(error);
  return {bytes, length};
}

// The first one in the keychain, as far as that isn't locked. Empty: none.
std::string Search(const KCRef& keychain, const KCAttributes& attributes, GError** error) {
  const auto answer =
      CallService("SearchItems", CALL(g_variant_new)("(@a{ss})", NewAttributes(attributes)), "(aoao)", error);
  if (answer)
    for (const std::string& item : TextsIn(ChildOf(answer, 0)))
      if (item.starts_with(keychain + "/")) return item;
  return {};
}
void Remove(const KCRef& keychain, const KCAttributes& attributes) {  // what is there, and can be removed
  GError* error = nullptr;
  const std::string item = Search(keychain, attributes, &error);
  if (!item.empty()) Call(item, kItem, "Delete", nullptr, "(o)", &error);
  if (error) CALL(g_error_free)(error);
}
}  // namespace

// ---- Keychains ----

KCError KCGetKeychains(std::vector<KCRef>& keychains) {
  return AskService(kKCNotAvailable, [&](GError** error) {
    const auto all = GetProperty(kServicePath, kCollections, "Collections", "ao", error);
    if (!all) return kKCNotAvailable;
    keychains = TextsIn(all);
    std::erase(keychains, ReadAlias(SECRET_COLLECTION_SESSION, error));
    std::ranges::sort(keychains);
    return kKCNoError;
  });
}

KCError KCCreateKeychain(KCRef& made) {
  return AskService(kKCNotAvailable, [&](GError** error) {
    GVariantBuilder* properties = CALL(g_variant_builder_new)(reinterpret_cast<const GVariantType*>("a{sv}"));
    CALL(g_variant_builder_add)
    (properties, "{sv}", "org.freedesktop.Secret.Collection.Label", NewText("Default keyring"));
    GVariant* wish = CALL(g_variant_new)("(a{sv}s)", properties, SECRET_COLLECTION_DEFAULT);
    CALL(g_variant_builder_unref)(properties);
    const auto answer = CallService("CreateCollection", wish, "(oo)", error);
    if (!answer) return kKCNotAvailable;
    made = TextIn(ChildOf(answer, 0));
    if (made != kNoPath) return kKCNoError;
    if (const auto result = AskUser(answer, "o", error)) made = TextIn(result);
    return made == kNoPath ? kKCCanceled : kKCNoError;
  });
}

KCError KCGetDefaultKeychain(KCRef& keychain) {
  return AskService(kKCNoDefaultKeychain, [&](GError** error) {
    keychain = ReadAlias(SECRET_COLLECTION_DEFAULT, error);
    return keychain.empty() ? kKCNoDefaultKeychain : kKCNoError;
  });
}

KCError KCSetDefaultKeychain(const KCRef& keychain) {
  if (keychain.empty()) return kKCInvalidKeychain;
  return AskService(kKCNoSuchKeychain, [&](GError** error) {
    CallService("SetAlias", CALL(g_variant_new)("(so)", SECRET_COLLECTION_DEFAULT, keychain.c_str()), "()", error);
    return kKCNoError;
  });
}

KCError KCUnlock(const KCRef& keychain) {
  if (keychain.empty()) return kKCInvalidKeychain;
  return AskService(kKCNoSuchKeychain, [&](GError** error) { return Unlock(keychain, error); });
}
KCError KCLock(const std::vector<KCRef>& keychains) {
  if (std::ranges::count(keychains, "")) return kKCInvalidKeychain;
  return AskService(kKCNoSuchKeychain, [&](GError** error) {
    std::vector<KCRef> open;  // some services refuse to lock the others again
    for (const KCRef& each : keychains) {
      const auto isLocked = GetProperty(each, "org.freedesktop.Secret.Collection", "Locked", "b", error);
      if (!isLocked) return kKCNoError;
      if (!CALL(g_variant_get_boolean)(isLocked.get())) open.push_back(each);
    }
    return open.empty() ? kKCNoError : Change("Lock", open, error);
  });
}

// ---- Passwords ----

KCError KCAddPassword(const KCRef& keychain, const std::string& label, const KCAttributes& attributes,
                      const std::string& password, KCItemRef& made) {
  if (keychain.empty()) return kKCInvalidKeychain;
  return AskService(kKCNoSuchKeychain, [&](GError** error) {
    // A locked one doesn't tell what it has, and the service would store a second password without a word.
    if (const KCError refused = Unlock(keychain, error)) return refused;
    const KCAttributes key{{"account", attributes.at("account")}, {"service", attributes.at("service")}};
    if (!*error && !Search(keychain, key, error).empty()) return kKCDuplicateItem;
    if (*error) return kKCNoError;
    const Owned<GVariant> itsLabel(CALL(g_variant_ref_sink)(NewText(label)));
    const Owned<GVariant> itsAttributes(CALL(g_variant_ref_sink)(NewAttributes(attributes)));
    const Owned<GHashTable> properties(CALL(g_hash_table_new)(CALL(g_str_hash), CALL(g_str_equal)));
    const auto add = [&](const char* name, const Owned<GVariant>& value) {
      CALL(g_hash_table_insert)(properties.get(), const_cast<char*>(name), value.get());
    };
    add("org.freedesktop.Secret.Item.Label", itsLabel);
    add("org.freedesktop.Secret.Item.Attributes", itsAttributes);
    const Owned<SecretValue> value(
        CALL(secret_value_new)(password.data(), static_cast<gssize>(password.size()), "text/plain"));
    const Owned<char> path(CALL(secret_service_create_item_dbus_path_sync)(
        service, keychain.c_str(), properties.get(), value.get(), SECRET_ITEM_CREATE_NONE, nullptr, error));
    if (path) ReadPassword(made = path.get(), error);
    if (*error) Remove(keychain, key);  // some services leave an empty password there
    return path ? kKCNoError : kKCCanceled;
  });
}

KCError KCFindPassword(const KCRef& keychain, const KCAttributes& attributes, std::string& password, KCItemRef& found) {
  if (keychain.empty()) return kKCInvalidKeychain;
  return AskService(kKCItemNotFound, [&](GError** error) {
    std::string item = Search(keychain, attributes, error);
    if (!*error && item.empty()) {
      if (const KCError refused = Unlock(keychain, error)) return refused;
      if (!*error) item = Search(keychain, attributes, error);
    }
    if (item.empty()) return kKCItemNotFound;
    password = ReadPassword(item, error);
    found = item;
    return kKCNoError;
  });
}

KCError KCDeleteItem(const KCItemRef& item) {
  return AskService(kKCItemNotFound, [&](GError** error) {
    if (const KCError refused = Unlock(item, error)) return refused;
    if (!*error) Call(item, kItem, "Delete", nullptr, "(o)", error);
    return kKCNoError;
  });
}

KCError KCGetLabel(const KCItemRef& item, std::string& label) {
  return AskService(kKCItemNotFound, [&](GError** error) {
    if (const auto value = GetProperty(item, kItem, "Label", "s", error)) label = TextIn(value);
    return kKCNoError;
  });
}
KCError KCSetLabel(const KCItemRef& item, const std::string& label) {
  return Connect() ? SetItemProperty(item, "Label", NewText(label)) : kKCNotAvailable;
}

KCError KCGetAttributes(const KCItemRef& item, KCAttributes& attributes) {
  return AskService(kKCItemNotFound, [&](GError** error) {
    const auto all = GetProperty(item, kItem, "Attributes", "a{ss}", error);
    attributes.clear();
    for (size_t i = 0, count = all ? CALL(g_variant_n_children)(all.get()) : 0; i < count; ++i) {
      const std::vector<std::string> pair = TextsIn(ChildOf(all, i));
      attributes[pair[0]] = pair[1];
    }
    return kKCNoError;
  });
}
KCError KCSetAttributes(const KCItemRef& item, const KCAttributes& attributes) {
  return Connect() ? SetItemProperty(item, "Attributes", NewAttributes(attributes)) : kKCNotAvailable;
}
}  // namespace qz
