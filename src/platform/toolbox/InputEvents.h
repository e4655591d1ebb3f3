// What the display reports, as events of the system. For Events.cpp.
#pragma once
#include <bitset>
#include <optional>
#include <vector>

#include "platform/display/Display.h"
#include "platform/toolbox/Events.h"

namespace qz {
// One input can be several events: a letter typed with Shift is preceded by the change of the modifiers. kNothing:
// there is no further input, so that nothing more follows what came so far.
std::vector<EventRef> MakeInputEvents(const Input& input);

void ForgetClicks(const Frame* frame);  // before it dies: another one may get its address

uint32_t EventModifiers(uint32_t held);  // kCommandKey and so on, of Input::Held
KeyMap KeysDown();                       // while the keys go to another program, the display tells

constexpr uint8_t kNoSuchKey = 127;                    // the `kcod` of all that the old keyboards lack
std::optional<uint8_t> KeyCodeOf(char32_t character);  // of the key that types it without Shift
}  // namespace qz
