// Owners for counted records, and what else the library's own code wants of objects.
#pragma once
#include <utility>

#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
// Holds one reference and releases it at the end of the scope.
template <class T, auto Lock, auto Unlock>
class Reference {
 public:
  Reference() = default;
  explicit Reference(T* borrowed) : held_(borrowed) { Lock(held_); }
  static Reference Adopt(T* owned) {  // takes over the caller's reference
    Reference made;
    made.held_ = owned;
    return made;
  }
  Reference(const Reference& other) : Reference(other.held_) {}
  Reference(Reference&& other) noexcept : held_(std::exchange(other.held_, nullptr)) {}
  // The old value goes last: releasing can run application code, which must find the new one.
  Reference& operator=(Reference other) noexcept {
    std::swap(held_, other.held_);
    return *this;
  }
  ~Reference() { Unlock(held_); }

  T* get() const { return held_; }
  T* operator->() const { return held_; }
  explicit operator bool() const { return held_ != nullptr; }
  [[nodiscard]] T* Detach() { return std::exchange(held_, nullptr); }  // hands the reference to the caller

 private:
  T* held_ = nullptr;
};
using Object = Reference<RuntimeObject, RuntimeLockObject, RuntimeUnlockObject>;

// As RuntimeNewClass and RuntimeNewObject, but null without memory, and nothing raised.
struct ClassTables {
  RuntimeClass* super = nullptr;
  int32_t methodCount = 0, interfaceCount = 0, eventCount = 0, memberFunctionCount = 0, propertyCount = 0;
};
RuntimeClass* NewClass(ClassTables tables);
inline RuntimeInterfaceEntry* Interfaces(RuntimeClass* itsClass) {  // interfaceCount of them
  return reinterpret_cast<RuntimeInterfaceEntry*>(itsClass + 1);
}
RuntimeObject* NewObject(RuntimeClass* itsClass);

// The library's notes in an object's `marks`.
enum : uint32_t {
  kDead = 1,     // its destructors have run: no event reaches it, though its finalizers may still wait
  kWatched = 2,  // weak references point to it
  kClosed = 4,   // see SetClosed
  kBox = 8       // a Variant's; see ObjectList.h
};
inline bool IsDead(const RuntimeObject* object) { return object->marks & kDead; }

// For windows and controls: once closed, one gets no Open or Close event any more. A window can be opened again.
inline void SetClosed(RuntimeObject* object, bool closed = true) {
  object->marks = closed ? object->marks | kClosed : object->marks & ~kClosed;
}

uint32_t ObjectListChanges();  // grows whenever an object joins or leaves the list of all

void FinishReleases();  // of what finalizers released that never return, because the process ends in them

RuntimeClass* FindClass(const char* name);  // the newest registered class of that name, regardless of case; or null
}  // namespace qz
