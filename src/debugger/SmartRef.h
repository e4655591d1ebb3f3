// Handles that share an object which is no object of the language. The last one to let go deletes it.
//
// An object that lets go of others in its destructor doesn't delete them there: they are deleted right afterwards, so
// that a long chain of them needs no more stack than one.
#pragma once
#include <cstdint>
#include <memory>
#include <utility>

#include "runtime/alert.h"

namespace qz {
template <class T>
class SmartRef {
 public:
  SmartRef() = default;
  explicit SmartRef(std::unique_ptr<T> object) : mRep(new Representation{std::move(object)}) { ++mRep->mRefCount; }
  SmartRef(const SmartRef& other) : mRep(other.mRep) {
    if (mRep) ++mRep->mRefCount;
  }
  SmartRef(SmartRef&& other) noexcept : mRep(std::exchange(other.mRep, nullptr)) {}
  ~SmartRef() { Release(); }
  SmartRef& operator=(SmartRef other) noexcept {  // what the handle held is gone when this returns
    std::swap(mRep, other.mRep);
    return *this;
  }

  void Release() {
    Representation* released = std::exchange(mRep, nullptr);
    if (!released) return;
    --released->mRefCount;
    if (released->mRefCount < 0) FailedAssertion(kFile, 0, "mRep->mRefCount >= 0");
    if (released->mRefCount == 0) DeleteLater(released);
  }

  T* get() const { return mRep ? mRep->object.get() : nullptr; }
  T* operator->() const { return get(); }
  explicit operator bool() const { return get(); }

 private:
  static constexpr char kFile[] = "Compiler/SmartRef";
  struct Representation {
    std::unique_ptr<T> object;
    int16_t mRefCount = 0;
    Representation* next = nullptr;  // that is to be deleted after it
  };

  static void DeleteLater(Representation* representation) {
    static Representation* first;
    static bool isDeleting;
    representation->next = std::exchange(first, representation);
    if (std::exchange(isDeleting, true)) return;
    while (first) delete std::exchange(first, first->next);
    isDeleting = false;
  }

  Representation* mRep = nullptr;
};
}  // namespace qz
