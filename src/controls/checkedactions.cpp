/*
 * Makes and releases the parts through which others bind to a control's on and off actions. A part
 * keeps its control counted, because the receivers it points to belong to that control.
 */
#include "controls/checkedactions.h"

#include <utility>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/bytetext.h"

namespace qz {
RuntimeObject* NewCheckedActionPart(ObjectDefinition* partClass, stringStorage* name, RuntimeObject* control,
                                    CheckedActions& actions) {
  const bool isChecked = ustrcmpi(Bytes(name), "getCheckedAction") == 0;
  // Any other name ends here, before a part is made.
  if (!isChecked && ustrcmpi(Bytes(name), "getUncheckedAction") != 0) return nullptr;
  RuntimeObject* part = CreateInstance(partClass);
  if (!part) return nullptr;
  Instance<CheckedActionPart>(part)->control = RuntimeLockObject(control);
  Instance<CheckedActionPart>(part)->receivers = isChecked ? &actions.checked : &actions.unchecked;
  return part;
}

void ReleaseCheckedActionPart(RuntimeObject* part) {
  // The field is null before the count drops, so nothing that runs then finds the old control.
  RuntimeUnlockObject(std::exchange(Instance<CheckedActionPart>(part)->control, nullptr));
}
}  // namespace qz
