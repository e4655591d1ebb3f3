// What a check box and a radio button have to bind to: one part that acts when they turn on, and one for off.
#pragma once
#include "runtime/notifiers.h"
#include "runtime/objects.h"

namespace qz {
struct CheckedActions {  // of a control; it begins as zeros
  ActionNotifierHandler checked, unchecked;

  void Perform(bool isChecked) { (isChecked ? checked : unchecked).PerformAction(); }
  void Clear() { checked.Clear(), unchecked.Clear(); }  // for the control's finalizer
};

struct CheckedActionPart {
  RuntimeObject object;
  RuntimeObject* control;  // counted
  ActionNotifierHandler* receivers;
};
// "getCheckedAction" or "getUncheckedAction", regardless of case: a new part. Any other name: null.
RuntimeObject* NewCheckedActionPart(ObjectDefinition* partClass, stringStorage* name, RuntimeObject* control,
                                    CheckedActions& actions);
void ReleaseCheckedActionPart(RuntimeObject* part);
inline NotifierHandler& ReceiversOf(RuntimeObject* part) { return *Instance<CheckedActionPart>(part)->receivers; }
}  // namespace qz
