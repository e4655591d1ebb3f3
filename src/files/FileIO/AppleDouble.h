// AppleDouble files: what belongs to a file besides its data, kept beside it. One entry holds the resource fork, others
// Finder information and what other systems add.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace qz {
bool IsAppleDouble(std::string_view beginning);  // of a file

// Nothing: the file is broken, or has no such entry or an empty one.
std::optional<std::string_view> FindResourceFork(std::string_view file);

// The file with another resource fork; a new one for an empty file. The other entries keep their bytes and their
// places: some hold offsets from the beginning of the file. Nothing: it is broken, or another kind of file.
std::optional<std::string> ReplaceResourceFork(std::string_view file, std::string_view fork);
}  // namespace qz
