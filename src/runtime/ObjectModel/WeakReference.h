// Refers to a language object without keeping it alive, and reads null once the object's destructors have run.
//
//   WeakReference last(control);
//   ...
//   if (Object control = Object(last.get())) ...     held, before anything runs that could release it
//
// Only the death of objects that have such references costs anything.
#pragma once
#include <memory>

#include "qzruntime/abi.h"

namespace qz {
class WeakReference {
 public:
  WeakReference() = default;
  explicit WeakReference(RuntimeObject* object);
  RuntimeObject* get() const { return place_ ? *place_ : nullptr; }
  explicit operator bool() const { return get(); }

 private:
  std::shared_ptr<RuntimeObject*> place_;  // that all references to the object share
};

void ForgetWeakReferences(RuntimeObject* dead);
}  // namespace qz
