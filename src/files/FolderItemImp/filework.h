// Copying, moving and deleting: files, links, and folders with all that is in them.
//
// What belongs to an item goes along: its resources, type and creator, dates, whether it is visible, its mode, and what
// a database needs to be opened after its program was killed. Links are never followed, also not when another process
// puts one in the place of a folder meanwhile. No work leaves half a copy or takes the place of another file, and none
// begins while it can't be told whether the item has resources. All answer an error code of platform/files.h.
#pragma once
#include <cstdint>
#include <string>

namespace qz {
int32_t CopyItem(const std::string& from, const std::string& to);
int32_t MoveItem(const std::string& from, const std::string& to);  // or copies it to another disk, and deletes it here
int32_t DeleteItem(const std::string& path);                       // of folders only the empty ones
int32_t DeleteTree(const std::string& path);  // all that can be deleted, except what is mounted there; the first error

// What killed programs left in a folder: new files and copies that weren't whole. Another machine may be writing them,
// whose locks aren't seen here: what may be its own must not have changed for a day. Once for each folder is enough.
void DeleteUnfinished(const std::string& folder);

// For a name that gets something new. Where another program deleted a file without its resources, these belong to
// nobody: they stay beside it as "Name.resources", since somebody may miss them.
int32_t SetAsideResources(const std::string& path);

double CreationDateOf(int folder, const char* path);  // seconds since 1904, local time; "" is that folder or file
}  // namespace qz
