#include "system/MTKeyChain.h"

#include <algorithm>
#include <iterator>

#include "platform/Handles.h"
#include "platform/toolbox/KeyChains.h"
#include "platform/toolbox/OSType.h"
#include "qzruntime/system/MTKeyChain.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
struct Reference {  // to a keychain or an item, as the service names it
  explicit Reference(std::string path) : path(std::move(path)) {}
  const std::string path;
  Handle<Reference> number{this};
};
struct ReferringObject {
  RuntimeObject object;
  Reference* reference;  // null: none
  int32_t handle;        // its number
};
ReferringObject* Fields(RuntimeObject* object) { return Instance<ReferringObject>(object); }

std::string PathOf(RuntimeObject* object) {
  const Reference* reference = Fields(object)->reference;
  return reference ? reference->path : "";
}
void Refer(RuntimeObject* object, const std::string& path) {
  ReferringObject& fields = *Fields(object);
  delete std::exchange(fields.reference, path.empty() ? nullptr : new Reference(path));
  fields.handle = fields.reference ? fields.reference->number.Number() : 0;
}
RuntimeObject* NewReferring(ObjectDefinition* itsClass, const std::string& path) {
  RuntimeObject* made = CreateInstance(itsClass);
  if (made) Refer(made, path);
  return made;
}

enum Attribute { kDescription, kComment, kLabel, kService, kAccount, kAttributes };
constexpr struct {
  OSType code;
  const char* name;  // in the service, where the label isn't among the attributes
} kNames[kAttributes] = {{kKeyChainDescription, "description"},
                         {kKeyChainComment, "comment"},
                         {kKeyChainLabel, nullptr},
                         {kKeyChainServiceName, "service"},
                         {kKeyChainAccountName, "account"}};
Attribute AttributeOf(intptr_t code) {  // kAttributes: there is no such one
  const auto isIt = [&](const auto& each) { return each.code == static_cast<OSType>(code); };
  return static_cast<Attribute>(std::ranges::find_if(kNames, isIt) - std::begin(kNames));
}

struct KeyChainItem {
  ReferringObject head;
  stringStorage* texts[kAttributes];  // until it is stored
};

std::string ToBytes(const string& text) { return std::string(ConvertEncoding(text, kUTF8).Bytes()); }
std::string TextOf(RuntimeObject* item, Attribute attribute) {
  return ToBytes(string::Adopt(KeyChainItemAttributeGetter(item, kNames[attribute].code)));
}
KCAttributes KeyOf(RuntimeObject* item) {
  return {{kNames[kService].name, TextOf(item, kService)}, {kNames[kAccount].name, TextOf(item, kAccount)}};
}

// Nobody has to give one, but some services store nothing without.
std::string LabelFor(RuntimeObject* item, const std::string& wished) {
  for (const std::string& each : {wished, TextOf(item, kService), TextOf(item, kAccount)})
    if (!each.empty()) return each;
  return "Password";
}

Raised RaiseKeyChainError(int32_t error) {
  constexpr struct {
    int32_t error;
    const char* message;
  } kMessages[] = {{kKCCanceled, "User Cancelled"},
                   {kKCNotAvailable, "Key Chain Not Available"},
                   {kKCNoSuchKeychain, "No Such Key Chain"},
                   {kKCInvalidKeychain, "Invalid Key Chain"},
                   {kKCDuplicateItem, "Key Chain Duplicate Item"},
                   {kKCItemNotFound, "Key Chain Item Not Found"},
                   {kKCNoDefaultKeychain, "No Default Key Chain"}};
  const auto found = std::ranges::find(kMessages, error, [](const auto& each) { return each.error; });
  const char* message = found == std::end(kMessages) ? "Unknown Key Chain Exception" : found->message;
  return RaiseExceptionClassWMessage(KeyChainExceptionClass(), message, error);
}
bool Succeeds(KCError error) {  // or raises
  if (error) (void)RaiseKeyChainError(error);
  return !error;
}
}  // namespace

// ---- Keychains ----

ObjectDefinition* KeyChainClass() {
  static ObjectDefinition* const definition =
      Define({.name = "KeyChain",
              .objectSize = sizeof(ReferringObject),
              .finalizer = Code<KeyChainDestructor>(),
              .properties = {ReadOnlyField("Handle As Integer", QZ_FIELD(ReferringObject, handle))},
              .methods = {Method<KeyChainConstructor>("KeyChain(Index As Integer)"),
                          Method<KeyChainUnlock>("Unlock(Password As String)"),
                          Method<KeyChainLock>("Lock(LockAll As Boolean)"),
                          Method<KeyChainAddPassword>("AddPassword(KCItem As KeyChainItem, Password As String)"),
                          Method<KeyChainFindPassword>("FindPassword(ByRef KCItem As KeyChainItem) As String")}});
  return definition;
}

QZ_EXPORT int32_t systemGetKeyChainCount(RuntimeObject*, intptr_t) {
  std::vector<KCRef> all;
  return Succeeds(KCGetKeychains(all)) ? static_cast<int32_t>(all.size()) : 0;
}

QZ_EXPORT RuntimeObject* systemGetDefaultKeyChain(RuntimeObject*, intptr_t) {
  std::vector<KCRef> all;
  KCRef found;
  if (!Succeeds(KCGetKeychains(all))) return nullptr;
  if (all.empty()) {
    if (!Succeeds(KCCreateKeychain(found))) return nullptr;
  } else if (KCGetDefaultKeychain(found) || !std::ranges::count(all, found)) {
    found = all.front();
    if (!Succeeds(KCSetDefaultKeychain(found))) return nullptr;
  }
  return NewReferring(KeyChainClass(), found);
}

QZ_EXPORT void systemSetDefaultKeyChain(RuntimeObject*, intptr_t, RuntimeObject* keyChain) {
  const KCRef chosen = keyChain ? PathOf(keyChain) : "";
  if (chosen.empty()) FailedAssertion("RunSystem", 0, "newDefault->mKeyChain");
  if (keyChain) Succeeds(KCSetDefaultKeychain(chosen));
}

QZ_EXPORT void KeyChainConstructor(RuntimeObject* keyChain, int32_t index) {
  std::vector<KCRef> all;
  if (!Succeeds(KCGetKeychains(all))) return;
  if (index < 0 || static_cast<size_t>(index) >= all.size()) return void(RaiseKeyChainError(kKCNoSuchKeychain));
  Refer(keyChain, all[static_cast<size_t>(index)]);
}
QZ_EXPORT void KeyChainDestructor(RuntimeObject* keyChain) { Refer(keyChain, ""); }

QZ_EXPORT void KeyChainUnlock(RuntimeObject* keyChain, stringStorage*) { Succeeds(KCUnlock(PathOf(keyChain))); }
QZ_EXPORT void KeyChainLock(RuntimeObject* keyChain, uint8_t lockAll) {
  std::vector<KCRef> locked{PathOf(keyChain)};
  if (!lockAll || Succeeds(KCGetKeychains(locked))) Succeeds(KCLock(locked));
}

QZ_EXPORT void KeyChainAddPassword(RuntimeObject* keyChain, RuntimeObject* item, stringStorage* password) {
  if (!item) return void(RaiseNilObject());
  KCAttributes attributes = KeyOf(item);
  for (Attribute each : {kDescription, kComment}) attributes[kNames[each].name] = TextOf(item, each);
  KCItemRef made;
  if (Succeeds(KCAddPassword(PathOf(keyChain), LabelFor(item, TextOf(item, kLabel)), attributes,
                             ToBytes(string(password)), made)))
    Refer(item, made);
}

QZ_EXPORT stringStorage* KeyChainFindPassword(RuntimeObject* keyChain, RuntimeObject** item) {
  if (!*item) return RaiseNilObject();
  std::string password;
  KCItemRef found;
  if (!Succeeds(KCFindPassword(PathOf(keyChain), KeyOf(*item), password, found))) return nullptr;
  RuntimeUnlockObject(std::exchange(*item, NewReferring(KeyChainItemClass(), found)));
  return string(password, kUTF8).Detach();
}

// ---- Items ----

ObjectDefinition* KeyChainItemClass() {
  static ObjectDefinition* const definition =
      Define({.name = "KeyChainItem",
              .objectSize = sizeof(KeyChainItem),
              .finalizer = Code<KeyChainItemDestructor>(),
              .properties = {ReadOnlyField("Handle As Integer", QZ_FIELD(ReferringObject, handle)),
                             Property<KeyChainItemAttributeGetter, KeyChainItemAttributeSetter>(
                                 "Description As String", kNames[kDescription].code),
                             Property<KeyChainItemAttributeGetter, KeyChainItemAttributeSetter>("Comment As String",
                                                                                                kNames[kComment].code),
                             Property<KeyChainItemAttributeGetter, KeyChainItemAttributeSetter>("Label As String",
                                                                                                kNames[kLabel].code),
                             Property<KeyChainItemAttributeGetter, KeyChainItemAttributeSetter>("ServiceName As String",
                                                                                                kNames[kService].code),
                             Property<KeyChainItemAttributeGetter, KeyChainItemAttributeSetter>("AccountName As String",
                                                                                                kNames[kAccount].code)},
              .methods = {Method<KeyChainItemDelete>("Delete()")}});
  return definition;
}

QZ_EXPORT void KeyChainItemDestructor(RuntimeObject* item) {
  Refer(item, "");
  for (stringStorage*& text : Instance<KeyChainItem>(item)->texts) RemoveReference(std::exchange(text, nullptr));
}

QZ_EXPORT stringStorage* KeyChainItemAttributeGetter(RuntimeObject* item, intptr_t code) {
  const Attribute attribute = AttributeOf(code);
  if (attribute == kAttributes) return RaiseKeyChainError(0);
  const KCItemRef stored = PathOf(item);
  if (stored.empty()) return AddReference(Instance<KeyChainItem>(item)->texts[attribute]);
  std::string label;
  KCAttributes attributes;
  if (attribute == kLabel ? KCGetLabel(stored, label) : KCGetAttributes(stored, attributes)) return nullptr;
  return string(attribute == kLabel ? label : attributes[kNames[attribute].name], kUTF8).Detach();
}

QZ_EXPORT void KeyChainItemAttributeSetter(RuntimeObject* item, intptr_t code, stringStorage* value) {
  const Attribute attribute = AttributeOf(code);
  if (attribute == kAttributes) return void(RaiseKeyChainError(0));
  string text = ConvertEncoding(string(value), kUTF8);
  const std::string bytes(text.Bytes());
  RemoveReference(std::exchange(Instance<KeyChainItem>(item)->texts[attribute], text.Detach()));
  const KCItemRef stored = PathOf(item);
  if (stored.empty()) return;
  KCAttributes attributes;
  if (attribute == kLabel) {
    KCSetLabel(stored, LabelFor(item, bytes));
  } else if (!KCGetAttributes(stored, attributes)) {
    attributes[kNames[attribute].name] = bytes;
    KCSetAttributes(stored, attributes);
  }
}

QZ_EXPORT void KeyChainItemDelete(RuntimeObject* item) {
  if (const KCItemRef stored = PathOf(item); !stored.empty()) Succeeds(KCDeleteItem(stored));
}
}  // namespace qz
