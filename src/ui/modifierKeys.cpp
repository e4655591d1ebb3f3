#include "ui/modifierKeys.h"

#include "platform/toolbox/Events.h"

namespace qz {
uint32_t CurrentModifierKeys() {
  constexpr struct {
    uint8_t code;
    uint32_t modifier;
  } kKeys[] = {{55, kCommandKey}, {56, kShiftKey}, {58, kOptionKey}, {59, kControlKey}};
  const KeyMap keys = GetKeys();
  uint32_t held = 0;
  for (const auto& key : kKeys)
    if (keys.test(key.code)) held |= key.modifier;
  return held;
}

bool ModifierKeysDown(uint32_t wanted) {
  wanted &= kCommandKey | kShiftKey | kOptionKey | kControlKey;
  return (CurrentModifierKeys() & wanted) == wanted;
}

bool IsOurCopyClick(uint32_t modifiers) {
  return (modifiers & (kShiftKey | kOptionKey | kCommandKey)) == (kShiftKey | kOptionKey);
}
}  // namespace qz
