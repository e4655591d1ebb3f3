// The system's log.
#pragma once

namespace qz {
// False: there is none. The priority is 0, for an emergency, to 7. The identity, with which the line begins, has to
// stay where it is.
bool WriteToSystemLog(const char* identity, int priority, const char* text);
}  // namespace qz
