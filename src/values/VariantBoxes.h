// What is in the boxes of Variants, for code that has no time to ask their classes.
#pragma once
#include "qzruntime/values/VariantBoxes.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/ObjectList.h"

namespace qz {
template <class Held>           // int32_t, double, stringStorage* ...
inline RuntimeClass* boxClass;  // null until there is a box

template <class Held>
bool Holds(RuntimeObject* variant) {
  return variant->runtimeClass == boxClass<Held>;
}
template <class Held>
Held ValueIn(RuntimeObject* box) {
  return Instance<Box<Held>>(box)->mValue;
}

string CurrencyText(int64_t amount);  // to the last digit: "1.5", "-900000000000.0001"
}  // namespace qz
