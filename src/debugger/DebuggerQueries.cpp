// What the debugger asks of a stopped application, and changes in it. Variables that it still shows may be gone, so
// nothing that it names is trusted: memory is read where it is there, and only live objects are asked.
#include <unistd.h>

#include <algorithm>
#include <optional>
#include <ranges>
#include <span>
#include <unordered_set>
#include <utility>
#include <vector>

#include "debugger/DebuggerConnection.h"
#include "debugger/DebuggerSupport.h"
#include "platform/ownmemory.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/CallStack.h"
#include "runtime/ObjectModel/LanguageTypes.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"
#include "runtime/relocentry.h"
#include "runtime/stringmap.h"
#include "strings/comparison.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
using Connection = DebuggerConnection;
constexpr char kFile[] = "DebuggerSupport";

// The n-th of the argument's fields, from 0; empty where there is none.
std::string Field(std::string_view argument, int n) {
  for (; n > 0; --n) argument.remove_prefix(std::min(argument.find(' '), argument.size() - 1) + 1);
  return std::string(argument.substr(0, argument.find(' ')));
}

void Reply(const char* word, const std::string& argument, const std::string& value) {
  DebuggerSend(word, argument + ' ' + value);
}

// ---- Memory ----

uintptr_t AddressIn(const std::string& field) {
  return DebuggerAddresses().AddressOf(Connection::NumberIn<uint32_t>(field));
}
std::string NumberOf(const void* address) {
  return Connection::Digits<uint32_t>(DebuggerAddresses().NumberOf(address));
}

template <class T>
std::optional<T> ReadAt(uintptr_t address) {
  T value;
  if (!ReadMemory(address, &value, sizeof value)) return {};
  return value;
}
template <class T>
std::optional<T> ReadAt(const T* address) {
  return ReadAt<T>(reinterpret_cast<uintptr_t>(address));
}

std::optional<std::string> ReadBytes(uintptr_t address, size_t count) {
  if (count == 0) return "";
  if (!ReadAt<char>(address + count - 1)) return {};  // before room is made for a length that is none
  std::string bytes(count, '\0');
  if (!ReadMemory(address, bytes.data(), count)) return {};
  return bytes;
}

template <class T>
void AnswerNumber(const char* word, const std::string& argument) {
  if (auto value = ReadAt<T>(AddressIn(Field(argument, 0)))) Reply(word, argument, Connection::Digits<T>(*value));
}
template <class T>
void SetNumber(const std::string& argument) {
  auto value = Connection::NumberIn<T>(Field(argument, 1));
  WriteMemory(AddressIn(Field(argument, 0)), &value, sizeof value);
}

// ---- Texts ----

std::optional<stringStorage> ReadHead(const stringStorage* storage) {
  auto head = ReadAt(storage);
  if (!head || head->refCount == 0 || uint64_t{head->length} + 2 > head->bufferSize) return {};
  return head;
}

void AnswerString(const std::string& argument) {
  auto variable = ReadAt<const stringStorage*>(AddressIn(Field(argument, 0)));
  if (!variable) return;
  string text;
  if (*variable) {
    auto head = ReadHead(*variable);
    auto bytes = head ? ReadBytes(reinterpret_cast<uintptr_t>(head->text + 1), head->length) : std::nullopt;
    if (!bytes) return;
    text = string(*bytes, head->encoding);
  }
  Reply("VALS", argument, Connection::TransferEncodeString(text));
}

void AnswerBytes(const std::string& argument) {
  uintptr_t address = AddressIn(Field(argument, 0));
  auto bytes = address ? ReadBytes(address, Connection::NumberIn<uint32_t>(Field(argument, 1))) : std::nullopt;
  if (bytes) Reply("VALSS", argument, Connection::TransferEncodeString(string(*bytes, kUnknownEncoding)));
}

void SetString(const std::string& argument) {
  uintptr_t address = AddressIn(Field(argument, 0));
  auto old = ReadAt<stringStorage*>(address);
  if (!old || (*old && !ReadHead(*old))) return;
  string text = Connection::TransferDecodeString(Field(argument, 1));
  stringStorage* storage = text.storage();
  if (!WriteMemory(address, &storage, sizeof storage)) return;
  (void)text.Detach();
  string::Adopt(*old);
}

// ---- Objects ----

// The neighbours of a live object in the list of them know it.
bool IsLive(RuntimeObject* object) {
  auto record = ReadAt(object);
  if (!record) return false;
  // Of what isn't an object these may be anything.
  auto link = [](RuntimeObject* neighbour, size_t offset) {
    return ReadAt<RuntimeObject*>(reinterpret_cast<uintptr_t>(neighbour) + offset);
  };
  auto before = record->previous ? link(record->previous, offsetof(RuntimeObject, next)) : GetActiveObjectListHead();
  auto behind = record->next ? link(record->next, offsetof(RuntimeObject, previous)) : object;
  return before == object && behind == object;
}
std::optional<RuntimeObject*> ObjectIn(const std::string& field) {  // null is fine too
  if (Connection::NumberIn<uint32_t>(field) == 0) return nullptr;
  auto* object = reinterpret_cast<RuntimeObject*>(AddressIn(field));
  if (!IsLive(object)) return {};
  return object;
}

std::string ClassName(RuntimeObject* object) {
  string name = string(object->runtimeClass->name).GetUTF8String();
  return std::string(name.Bytes());
}
std::string Describe(RuntimeObject* object) {
  return object ? NumberOf(object) + ' ' + ClassName(object) : Connection::Digits<uint32_t>(0);
}

std::string DebuggerEncodeVariant(RuntimeObject* variant) {
  int32_t type = VarType(variant);
  std::string encoded = Connection::Digits<int32_t>(type);
  if (type == kVariantNil) return encoded;
  if (type == kVariantObject) return encoded + ' ' + Describe(Object::Adopt(VariantToObject(variant)).get());
  return encoded + ' ' + Connection::TransferEncodeString(string::Adopt(VariantToString(variant)));
}

// Also tells where an array is. What isn't an object, or no more, has no class.
void AnswerObject(const std::string& argument) {
  auto variable = ReadAt<RuntimeObject*>(AddressIn(Field(argument, 0)));
  if (!variable) return;
  if (*variable && !DebuggerAddresses().NumberOf(*variable)) return;  // it would read as Nil
  if (!*variable || IsLive(*variable)) return Reply("VALO", argument, Describe(*variable));
  if (ReadAt<char>(reinterpret_cast<uintptr_t>(*variable))) Reply("VALO", argument, NumberOf(*variable));
}
void AnswerClass(const std::string& argument) {
  auto object = ObjectIn(Field(argument, 0));
  if (object && *object) Reply("VALOC", argument, ClassName(*object));
}
// Some objects turn themselves into a text.
void AnswerVariant(const std::string& argument) {
  auto variant = ReadAt<RuntimeObject*>(AddressIn(Field(argument, 0)));
  if (!variant || (*variant && !IsLive(*variant))) return;
  std::string encoded;
  if (!CatchException([&] { encoded = DebuggerEncodeVariant(*variant); })) Reply("VALV", argument, encoded);
}

// ---- Properties ----

struct Getter {
  RuntimeFunction function;
  RuntimeObject* object;
  intptr_t parameter;
};

std::string_view NextToLastField(std::string_view text, char separator) {
  size_t last = text.rfind(separator);
  if (last == text.npos) return "";
  text = text.substr(0, last);
  return text.substr(text.rfind(separator) + 1);  // npos + 1 is 0
}

std::optional<Getter> DebuggerFindPropertyGetter(const std::string& argument) {
  const std::string name = Field(argument, 1);
  auto object = ObjectIn(Field(argument, 0));
  if (!object) return {};
  Getter getter = {nullptr, *object, Connection::NumberIn<int32_t>(Field(argument, 2))};
  if (const RelocEntry* entry = resolveRelocEntry(std::string_view(name))) {
    getter.function = entry->function;
  } else if (getter.object) {
    std::string key;
    for (char separator : {'.', '%'}) key.append(NextToLastField(name, separator)).append(1, '%');
    const RuntimeClass* itsClass = getter.object->runtimeClass;
    // Its own come behind the inherited ones.
    const auto properties = std::views::reverse(std::span(itsClass->properties, itsClass->propertyCount));
    const auto found = std::ranges::find_if(properties, [&, wanted = string(key, kUTF8)](auto& property) {
      return CompareNames(string(property.key), wanted) == 0;
    });
    if (found == properties.end()) return {};
    if (found->getter == kPlainField) {
      FailedAssertion(kFile, 0, "searchProperty->getter != (void*)RuntimeProperty::kDefaultAccessor");
      return {};
    }
    getter.function = found->getter;
    // Who doesn't know it sends 0. An address has no room in the question.
    if (!getter.parameter || found->parameter != static_cast<int32_t>(found->parameter))
      getter.parameter = found->parameter;
  }
  if (!getter.function) return {};
  return getter;
}

// Encode tells the value, and nothing where it has none to tell. What the getter raises is the debugger's own doing.
template <class T, class Encode>
void AnswerProperty(const char* word, const std::string& argument, Encode encode) {
  auto getter = DebuggerFindPropertyGetter(argument);
  if (!getter) return;
  Object held(getter->object);
  std::optional<std::string> encoded;
  auto ask = [&] {
    encoded =
        encode(reinterpret_cast<T (*)(RuntimeObject*, intptr_t)>(getter->function)(held.get(), getter->parameter));
  };
  if (!CatchException(ask) && encoded) Reply(word, argument, *encoded);
}

// Of a property that is stored as a T. Booleans are asked for as bytes: only that much of their getters' answer counts.
template <class T>
void AnswerNumberProperty(const char* word, const std::string& argument) {
  AnswerProperty<Passed<T>>(word, argument,
                            [](Passed<T> value) { return Connection::Digits<T>(static_cast<T>(value)); });
}

// The debugger may take a getter of another type for one of these: then what it gives is no object, and no text.
using Answer = std::optional<std::string>;
void AnswerObjectProperty(const std::string& argument) {
  AnswerProperty<RuntimeObject*>("VALPVO", argument, [](RuntimeObject* value) -> Answer {
    if (value && !IsLive(value)) return {};
    Object owned = Object::Adopt(value);
    if (value && value->referenceCount <= 1) return {};  // it ends here
    return Describe(value);
  });
}
void AnswerVariantProperty(const std::string& argument) {
  AnswerProperty<RuntimeObject*>("VALPVV", argument, [](RuntimeObject* value) -> Answer {
    if (value && !IsLive(value)) return {};
    return DebuggerEncodeVariant(Object::Adopt(value).get());
  });
}
void AnswerStringProperty(const std::string& argument) {
  AnswerProperty<stringStorage*>("VALPVS", argument, [](stringStorage* value) -> Answer {
    if (value && !ReadHead(value)) return {};
    return Connection::TransferEncodeString(string::Adopt(value));
  });
}

// ---- Arrays ----

struct ArrayContents {
  const void* data;
  std::vector<int32_t> upperBounds;
};

template <class Record>
std::optional<ArrayContents> ReadRecord(const Record* array) {
  constexpr int32_t kMostDimensions = 1000;
  auto record = ReadAt(array);
  if (!record || record->dimensions < 0 || record->dimensions > kMostDimensions) return {};
  ArrayContents contents = {record->data, std::vector<int32_t>(static_cast<size_t>(record->dimensions))};
  size_t size = contents.upperBounds.size() * sizeof(int32_t);
  if (size && !ReadMemory(reinterpret_cast<uintptr_t>(array) + offsetof(Record, upperBounds),
                          contents.upperBounds.data(), size))
    return {};
  return contents;
}

std::optional<ArrayContents> ReadArray(uintptr_t address) {
  auto head = ReadAt<ArrayCastWrapper>(address);  // the shortest; all begin alike
  if (!head || head->referenceCount <= 0) return {};
  switch (RecordWithTable(head->table)) {
    case ArrayRecord::kNone:
      return {};
    case ArrayRecord::kPlain:
      return ReadRecord(reinterpret_cast<const RuntimeArray*>(address));
    case ArrayRecord::kOfStructures:
      return ReadRecord(reinterpret_cast<const RuntimeStructureArray*>(address));
    case ArrayRecord::kView:
      return ReadRecord(head->wrappedArray);
  }
  return {};
}

void AnswerArray(const std::string& argument) {
  auto contents = ReadArray(AddressIn(Field(argument, 0)));
  if (!contents) return;
  std::string value = NumberOf(contents->data);
  for (int32_t bound : contents->upperBounds) value += ' ' + Connection::Digits<int32_t>(bound);
  Reply("VALABB", argument, value);
}

// ---- The process ----

void AnswerStack(const std::string&) {
  auto sendFrame = [](const StackFrame& frame, void*) {
    string name;
    int32_t offset;
    if (DecodeStackInformation(frame, name, offset))
      DebuggerSend("SFR", NumberOf(frame.base) + ' ' + Connection::TransferEncodeString(name) + ' ' +
                              Connection::Digits<int32_t>(offset));
    return true;
  };
  CrawlStack(GetStoppedFrame(), sendFrame, nullptr);
  DebuggerSend("SC", "");
}

// ---- What is watched ----

struct WatchLists {
  std::unordered_set<uint32_t> objects, arrays;  // their numbers
};
WatchLists& watched = *new WatchLists;

void Watch(std::unordered_set<uint32_t>& list, const std::string& argument) {
  if (auto number = Connection::NumberIn<uint32_t>(argument)) list.insert(number);
}
void Forget(std::unordered_set<uint32_t>& list, const std::string& argument) {
  list.erase(Connection::NumberIn<uint32_t>(argument));
}

void TellEnd(const char* word, uint32_t number) {
  std::string digits = Connection::Digits<uint32_t>(number);
  DebuggerSend(word, digits.substr(digits.find_first_not_of('0')));
}

// These come for every object and array that ends.
void DebugNotifyObjectDestroyed(RuntimeObject* object) {
  if (watched.objects.empty()) return;
  uint32_t number = DebuggerAddresses().KnownNumberOf(object);
  if (watched.objects.erase(number)) TellEnd("ODN", number);
}
void DebugNotifyArrayDestroyed(RuntimeArray* array) {  // its place may become another array's, which is watched too
  if (watched.arrays.empty()) return;
  uint32_t number = DebuggerAddresses().KnownNumberOf(array);
  if (watched.arrays.contains(number)) TellEnd("ADN", number);
}
}  // namespace

void WatchDestruction() {
  SetObjectDestructionMonitor(DebugNotifyObjectDestroyed);
  SetArrayDestructionMonitor(DebugNotifyArrayDestroyed);
}

namespace {
const StringMap<DebuggerQuery>* MakeQueries() {
  auto* made = new StringMap<DebuggerQuery>;
  made->Add(command::kByte, [](auto& argument) { AnswerNumber<uint8_t>("VAL8", argument); });
  made->Add(command::kHalf, [](auto& argument) { AnswerNumber<uint16_t>("VAL16", argument); });
  made->Add(command::kWord, [](auto& argument) { AnswerNumber<uint32_t>("VAL32", argument); });
  made->Add(command::kLong, [](auto& argument) { AnswerNumber<uint64_t>("VAL64", argument); });
  made->Add(command::kString, AnswerString);
  made->Add(command::kObject, AnswerObject);
  made->Add(command::kVariant, AnswerVariant);
  made->Add(command::kObjectClass, AnswerClass);
  made->Add(command::kBytes, AnswerBytes);
  made->Add(command::kSetByte, SetNumber<uint8_t>);
  made->Add(command::kSetHalf, SetNumber<uint16_t>);
  made->Add(command::kSetWord, SetNumber<uint32_t>);
  made->Add(command::kSetLong, SetNumber<uint64_t>);
  made->Add(command::kSetString, SetString);
  made->Add(command::kProcess,
            [](auto&) { DebuggerSend("PID", Connection::Digits<uint64_t>(static_cast<uint32_t>(getpid()))); });
  made->Add(command::kGlobalBase,
            [](auto&) { DebuggerSend("TOC", NumberOf(reinterpret_cast<const void*>(ExecutableBase()))); });
  made->Add(command::kStackCrawl, AnswerStack);
  made->Add(command::kWatchObject, [](auto& argument) { Watch(watched.objects, argument); });
  made->Add(command::kForgetObject, [](auto& argument) { Forget(watched.objects, argument); });
  made->Add(command::kBufferAndBounds, AnswerArray);
  made->Add(command::kWatchArray, [](auto& argument) { Watch(watched.arrays, argument); });
  made->Add(command::kForgetArray, [](auto& argument) { Forget(watched.arrays, argument); });
  made->Add(command::kGetByte, [](auto& argument) { AnswerNumberProperty<uint8_t>("VALPVB", argument); });
  made->Add(command::kGetHalf, [](auto& argument) { AnswerNumberProperty<int16_t>("VALPVH", argument); });
  made->Add(command::kGetInteger, [](auto& argument) { AnswerNumberProperty<int32_t>("VALPVI", argument); });
  made->Add(command::kGetLong, [](auto& argument) { AnswerNumberProperty<int64_t>("VALPVL", argument); });
  made->Add(command::kGetSingle, [](auto& argument) { AnswerNumberProperty<float>("VALPVF", argument); });
  made->Add(command::kGetDouble, [](auto& argument) { AnswerNumberProperty<double>("VALPVD", argument); });
  made->Add(command::kGetObject, AnswerObjectProperty);
  made->Add(command::kGetVariant, AnswerVariantProperty);
  made->Add(command::kGetString, AnswerStringProperty);
  return made;
}
}  // namespace

DebuggerQuery FindDebuggerQuery(const std::string& word) {
  static const auto& queries = *MakeQueries();
  DebuggerQuery found = nullptr;
  queries.Lookup(std::string_view(word), found);
  return found;
}
}  // namespace qz
