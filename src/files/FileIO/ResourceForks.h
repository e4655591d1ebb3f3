// The resources of a file: pieces of data, each with a type, a number and perhaps a name.
//
// They lie in a companion beside the file, "._Name" for "Name", in the AppleDouble form in which other systems leave
// them on shared disks. Saving them never touches the file itself.
#pragma once
#include <string>

#include "qzruntime/abi.h"

namespace qz {
std::string CompanionOf(const std::string& path);  // "/a/._b" for "/a/b"
// False also for another file of such a name. Where it can't be told there is an error, a code of platform/files.h, and
// errno is the system's own.
bool HoldsResources(const std::string& companion, int32_t* error = nullptr);
uint32_t ResourceForkLength(const std::string& path);  // 0 without one
void DeleteResourceFork(const std::string& path);      // left by the file that this one replaced

// Gives the companion, if there is one, its file's owner, group, mode and access lists: whoever can't read the file
// can't read its resources. As far as this user may: one that belongs to somebody else stays as it is, and one of his
// own beside another's file is open to the group where the folder is.
void ShareRights(const std::string& path);

// A ResourceFork object over the resources of that file, with a reference for the caller; null when it has none, or
// they can't be read. The FolderItem that opened it, if any, tells what failed, also when changes can't be saved.
RuntimeObject* OpenResourceFork(const std::string& path, RuntimeObject* item = nullptr);
// Without resources; those that it had are gone.
RuntimeObject* CreateResourceFork(const std::string& path, RuntimeObject* item = nullptr);
}  // namespace qz
