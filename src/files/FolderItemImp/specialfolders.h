// Where the system keeps what belongs to the user, and the trash, by the rules of freedesktop.org.
#pragma once
#include <cstdint>
#include <string>

namespace qz {
// The folder for a code of the language, 1000 to 1047, or for four letters: "pref". One of the user's is made when it
// is missing. `item` may be empty; it has its say in which trash is meant, as each disk has its own. Empty: this system
// has no such folder.
std::string SpecialFolder(uint32_t code, const std::string& item);
bool HasDesktopFolder();  // without making one

// With a note of where it was and when, so that it can be put back. Answers an error code of platform/files.h.
int32_t MoveToTrash(const std::string& item);
}  // namespace qz
