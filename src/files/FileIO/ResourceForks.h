// The resources of a file: pieces of data, each with a type, a number and perhaps a name.
//
// They lie in a companion beside the file, "._Name" for "Name", in the AppleDouble form in which other systems leave
// them on shared disks. Saving them never touches the file itself.
#pragma once
#include <string>

#include "qzruntime/abi.h"

namespace qz {
std::string CompanionOf(const std::string& path);      // "/a/._b" for "/a/b"
bool IsCompanion(const std::string& path);             // of a file that is there; listings leave it out
uint32_t ResourceForkLength(const std::string& path);  // 0 without one
void DeleteResourceFork(const std::string& path);      // left by the file that this one replaced

// A ResourceFork object over the resources of that file, with a reference for the caller; null when it has none, or
// they can't be read.
RuntimeObject* OpenResourceFork(const std::string& path);
RuntimeObject* CreateResourceFork(const std::string& path);  // without resources; those that it had are gone
}  // namespace qz
