// Reports of internal failures. They are no exceptions: the code that reports goes on with what it has.
#pragma once
#include <cstdint>

#include "platform/toolbox/Dialogs.h"
#include "qzruntime/abi.h"

namespace qz {
// Names the kind, the place, the failed condition and a message, any of which may be null, in an alert whose "Quit"
// ends the process in order. Without a display the text goes to standard error. `line` is a report code that support
// looks up, not a line of this source; 0 means none. `severity` is 131 by custom and changes nothing.
void DisplayRuntimeErrorAlert(int16_t severity, int16_t kind, const char* file, int32_t line, const char* condition,
                              const char* message);

inline void FailedAssertion(const char* file, int32_t line, const char* condition, const char* message = nullptr) {
  DisplayRuntimeErrorAlert(131, kFailedAssertion, file, line, condition, message);
}

// To standard error; lines end with "\r".
void PrintAlert(std::string_view message, std::string_view explanation);
// As StandardAlert; what nobody answers goes to standard error.
int ShowAlert(AlertType type, std::string_view message, std::string_view explanation, const AlertButtons& buttons = {});
}  // namespace qz
