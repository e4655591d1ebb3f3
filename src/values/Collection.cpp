/*
 * Implements two lists of objects with positions counted from 1. A Collection is filled by its
 * user and looks items up by position or by key. An ObjectCursor fills itself: it fires its
 * NextObject event for one element at a time, keeps what it gets, and stops for good once the
 * event returns nothing. GetItem and Count both advance it through objectCursorNextObject, so
 * elements are stored in the order the event gave them. Both classes create their list only when
 * there is something to put in it.
 */
#include "values/Collection.h"

#include <algorithm>
#include <new>

#include "qzruntime/values/Collection.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/SimpleVector.h"
#include "strings/comparison.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
struct Item {
  string key;
  Object value;
};
struct Collection {
  RuntimeObject object;
  SimpleVector<Item>* items;  // null until there is one
};

SimpleVector<Item>* Items(RuntimeObject* collection) { return Instance<Collection>(collection)->items; }

// With three items, positions 1 to 3 become indexes 0 to 2 and others raise. An empty collection
// counts 0, so the null list is never reached.
Item* At(RuntimeObject* collection, int32_t position) {
  if (position < 1 || position > collectionCount(collection, 0)) return RaiseOutOfBounds();
  return &(*Items(collection))[static_cast<size_t>(position) - 1];
}
// Searches from the front, so among equal keys the one added first is found. Unlike At, a miss
// raises nothing and just gives null.
Item* Find(RuntimeObject* collection, stringStorage* key) {
  SimpleVector<Item>* items = Items(collection);
  if (!items) return nullptr;
  string wanted(key);
  auto found = std::find_if(items->begin(), items->end(), [&](Item& each) { return !CompareTexts(each.key, wanted); });
  return found == items->end() ? nullptr : found;
}
// Takes null so that callers can pass on a failed lookup directly; the index comes from the item's
// distance to the start of the list.
void Remove(RuntimeObject* collection, Item* item) {
  if (item) Items(collection)->RemoveAt(static_cast<uint32_t>(item - Items(collection)->begin()));
}
// The caller receives a lock of its own, apart from the reference the collection holds.
RuntimeObject* ValueOf(Item* item) { return item ? RuntimeLockObject(item->value.get()) : nullptr; }

struct ObjectCursor {
  RuntimeObject object;
  SimpleVector<Object>* fetched;  // null until there is one
  // Once set, the event is not fired again until the constructor clears it.
  uint8_t exhausted;
};
struct ObjectCursorEvents {
  Event<RuntimeObject*()> NextObject{"NextObject() As Object"};
  Event<uint8_t()> Remove{"Remove() As Boolean"};  // this one and those that follow are never fired
  Event<int32_t()> PropertyCount{"PropertyCount() As Integer"};
  Event<stringStorage*()> PropertyName{"PropertyName() As String"};
  Event<stringStorage*()> GetPropertyValue{"GetPropertyValue() As String"};
};
// One set of hooks serves the whole class; the cursor concerned is passed along when an event is
// fired.
ObjectCursorEvents ObjectCursorHooks;
}  // namespace

// Item and Remove each come twice, and the argument's type, Integer or String, decides between
// position and key.
ObjectDefinition* CollectionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Collection",
              .objectSize = sizeof(Collection),
              .finalizer = Code<collectionDestructor>(),
              .properties = {Property<collectionCount>("Count As Integer")},
              .methods = {Method<collectionIdxItem>("Item(v As Integer) As Variant"),
                          Method<collectionItem>("Item(v As String) As Variant"),
                          Method<collectionAdd>("Add(value As Variant, key As String = \"\")"),
                          Method<collectionIdxRemove>("Remove(v As Integer)"),
                          Method<collectionKeyRemove>("Remove(v As String)")}});
  return definition;
}

QZ_EXPORT RuntimeClass* RuntimeLookupCollectionClass() { return LookupObjectDefinition(CollectionClass()); }

QZ_EXPORT void collectionDestructor(RuntimeObject* collection) {
  // Leaving null behind makes a second call harmless.
  delete std::exchange(Instance<Collection>(collection)->items, nullptr);
}
QZ_EXPORT int32_t collectionCount(RuntimeObject* collection, intptr_t) {
  return Items(collection) ? static_cast<int32_t>(Items(collection)->mQtyItems) : 0;
}
QZ_EXPORT RuntimeObject* collectionIdxItem(RuntimeObject* collection, int32_t position) {
  return ValueOf(At(collection, position));
}
QZ_EXPORT RuntimeObject* collectionItem(RuntimeObject* collection, stringStorage* key) {
  return ValueOf(Find(collection, key));
}
QZ_EXPORT void collectionAdd(RuntimeObject* collection, RuntimeObject* value, stringStorage* key) {
  // The non-throwing new turns a lack of memory into a null, which the next line raises as a
  // runtime exception.
  if (!Items(collection)) Instance<Collection>(collection)->items = new (std::nothrow) SimpleVector<Item>;
  if (!Items(collection)) return void(RaiseOutOfMemory());
  // Keys are not checked for duplicates: a second item with the same key is appended, and Find
  // reaches it only after the first is gone.
  Items(collection)->Append({string(key), Object(value)});
}
QZ_EXPORT void collectionIdxRemove(RuntimeObject* collection, int32_t position) {
  Remove(collection, At(collection, position));
}
// An unknown key removes nothing and raises nothing.
QZ_EXPORT void collectionKeyRemove(RuntimeObject* collection, stringStorage* key) {
  Remove(collection, Find(collection, key));
}

// Declares no data and no members; it serves as the return type in the cursor's method signatures.
ObjectDefinition* CollectionElementClass() {
  static ObjectDefinition* const definition = Define({.name = "CollectionElement"});
  return definition;
}

QZ_EXPORT RuntimeClass* RuntimeLookupCollectionElementClass() {
  return LookupObjectDefinition(CollectionElementClass());
}

ObjectDefinition* ObjectCursorClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ObjectCursor",
              .objectSize = sizeof(ObjectCursor),
              .finalizer = Code<objectCursorDestructor>(),
              .properties = {Property<objectCursorCountGetter>("Count As Integer")},
              .methods = {Method<objectCursorNextObject>("NextObject() As CollectionElement"),
                          Method<objectCursorGetItem>("GetItem(Value As Integer) As CollectionElement")},
              .events = Events(ObjectCursorHooks),
              .entryPoints = {Code<objectCursorConstructor>()}});
  return definition;
}

// Drops elements fetched earlier, so constructing again starts the cursor afresh. The list pointer
// must already be null or valid.
QZ_EXPORT void objectCursorConstructor(RuntimeObject* cursor) {
  objectCursorDestructor(cursor);
  Instance<ObjectCursor>(cursor)->exhausted = 0;
}

QZ_EXPORT void objectCursorDestructor(RuntimeObject* cursor) {
  delete std::exchange(Instance<ObjectCursor>(cursor)->fetched, nullptr);
}

QZ_EXPORT RuntimeObject* objectCursorNextObject(RuntimeObject* object) {
  Object held(object);  // the event may release it
  auto* cursor = Instance<ObjectCursor>(object);
  if (cursor->exhausted) return nullptr;
  // Has to exist before the event fires, so that an exception raised in the handler can be told
  // from a plain end.
  Watch watch;
  auto next = Object::Adopt(ObjectCursorHooks.NextObject.Fire(object).result);
  if (watch.raised()) return nullptr;  // that was no end: it can be asked again
  if (!next) {
    cursor->exhausted = 1;
    return nullptr;
  }
  if (!cursor->fetched) cursor->fetched = new (std::nothrow) SimpleVector<Object>;
  if (!cursor->fetched) return RaiseOutOfMemory();
  uint32_t count = cursor->fetched->mQtyItems;
  // The list takes a reference of its own, and the one from the event goes to the caller. The
  // count taken before shows whether the append worked.
  cursor->fetched->Append(next);
  return cursor->fetched->mQtyItems > count ? next.Detach() : nullptr;  // without memory, which has been raised
}

// Fetches just as far as needed: with one element stored, asking for position 3 fires the event
// twice. Positions below 1 or past the end give null without an exception.
QZ_EXPORT RuntimeObject* objectCursorGetItem(RuntimeObject* object, int32_t position) {
  Object held(object);
  auto* cursor = Instance<ObjectCursor>(object);
  if (position < 1) return nullptr;
  auto wanted = static_cast<uint32_t>(position);
  // The list is looked up anew on each pass, since the first successful fetch is what creates it.
  // Adopting the fetched object releases the caller's reference at once; the list keeps its own.
  while (!cursor->fetched || cursor->fetched->mQtyItems < wanted)
    if (!Object::Adopt(objectCursorNextObject(object))) return nullptr;
  return RuntimeLockObject((*cursor->fetched)[wanted - 1].get());
}

// Reads the cursor to its end to learn the number. If the event raises, the loop stops there and
// the result covers the elements stored so far.
QZ_EXPORT int32_t objectCursorCountGetter(RuntimeObject* object, intptr_t) {
  Object held(object);
  while (Object::Adopt(objectCursorNextObject(object))) {
  }
  auto* fetched = Instance<ObjectCursor>(object)->fetched;
  return fetched ? static_cast<int32_t>(fetched->mQtyItems) : 0;
}
}  // namespace qz
