// FSSpecs and FSRefs: how plug-ins and other programs name a file. Inside the library files have paths.
//
// A specification holds its folder as a number from a table, and at most 63 bytes of a name: a longer one ends in "#"
// and a number. It stays valid until the process ends, also for a file that doesn't exist yet.
#pragma once
#include <optional>
#include <string>

#include "qzruntime/abi.h"

namespace qz {
constexpr int32_t kAboveRoot = 1;  // the parID of "/"

FSSpec SpecificationOf(const std::string& path);                 // of an absolute path
std::optional<std::string> PathOf(const FSSpec& specification);  // nothing for one that nobody has made
int32_t FolderNumber(const std::string& path);                   // as the parID of what lies in it

// A small number that stands for the address of the file's specification.
int32_t HandleOf(const std::string& path);
const std::string* PathFrom(int32_t handle);  // null: nobody has asked for that number
}  // namespace qz
