// A pointer to what may die first, such as a pane whose handler closes its window. It reads null from then on.
//
//   class Pane : public WeakTarget { ... };
//   WeakPointer<Pane> next = pane;
//   before->LostFocus();            // may do anything
//   if (next) next->GainedFocus();
#pragma once
#include <cstddef>
#include <memory>

namespace qz {
class WeakTarget {
 public:
  WeakTarget() = default;
  WeakTarget(const WeakTarget&) = delete;
  WeakTarget& operator=(const WeakTarget&) = delete;

 protected:
  ~WeakTarget() { LoseReferences(); }
  // All references read null from now on. A class whose end can run handlers calls it before, since they must not reach
  // what is half destroyed.
  void LoseReferences() { *alive_ = false; }

 private:
  template <class T>
  friend class WeakPointer;
  const std::shared_ptr<bool> alive_ = std::make_shared<bool>(true);
};

template <class T>
class WeakPointer {
 public:
  WeakPointer(std::nullptr_t = nullptr) {}
  WeakPointer(T* target) : target_(target), alive_(target ? target->alive_ : nullptr) {}
  operator T*() const { return alive_ && *alive_ ? target_ : nullptr; }
  T* operator->() const { return *this; }
  bool HasDied() const { return alive_ && !*alive_; }  // false also where it never pointed to anything

 private:
  T* target_ = nullptr;
  std::shared_ptr<bool> alive_;
};
}  // namespace qz
