// The list of all live objects, and the boxes that come and go in it with nearly every call.
#pragma once
#include <cstddef>
#include <iterator>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/memory.h"

namespace qz {
struct ObjectList {
  RuntimeObject* newest = nullptr;
  uint32_t joined = 0, left = 0;

  void Add(RuntimeObject* object) {
    object->previous = nullptr;
    object->next = newest;
    if (newest) newest->previous = object;
    newest = object;
    ++joined;
  }
  void Remove(RuntimeObject* object) {
    ++left;
    if (object == newest) [[likely]] {
      newest = object->next;
      if (newest) newest->previous = nullptr;
      return;
    }
    object->previous->next = object->next;
    if (object->next) object->next->previous = object->previous;
  }
};
inline ObjectList allObjects;

// The head of a new object, which joins the list with one reference.
inline void StartObject(RuntimeObject* object, RuntimeClass* itsClass, uint32_t marks) {
  object->methodTable = itsClass->methods;
  object->runtimeClass = itsClass;
  object->eventTable = itsClass->events;
  object->referenceCount = 1;
  object->marks = marks;
  allObjects.Add(object);
}

// A Variant that holds a number or a text. Its class has no superclass, and no code that must run before it goes.
template <class Held>
struct Box {
  RuntimeObject object;
  alignas(8) Held mValue;
};
constexpr int32_t kBoxSize = sizeof(Box<int64_t>);

// The marks of a box tell its kind, for which a table of free ones is kept: most live for one call only. A free box is
// ready for use, but for the value.
constexpr uint32_t kBoxKinds = 16, kTextBox = 0;
constexpr uint32_t BoxMarks(uint32_t kind) { return kBox | kind << 8; }

class SpareBoxes {
 public:
  RuntimeObject* Take() {  // null: there is none
    if (!count_) return nullptr;
    RuntimeObject* box = boxes_[--count_];
    ASAN_UNPOISON_MEMORY_REGION(box, kBoxSize);
    gTotalAllocLen += kBoxSize;  // which doesn't count the free ones
    allObjects.Add(box);
    return box;
  }
  void Keep(RuntimeObject* box) {  // with its last reference
    allObjects.Remove(box);
    if (count_ == std::size(boxes_)) return OSfreelen(box, kBoxSize);
    boxes_[count_++] = box;
    gTotalAllocLen -= kBoxSize;
    ASAN_POISON_MEMORY_REGION(box, kBoxSize);
  }

 private:
  size_t count_ = 0;
  RuntimeObject* boxes_[256];
};
inline SpareBoxes spareBoxes[kBoxKinds];
}  // namespace qz
