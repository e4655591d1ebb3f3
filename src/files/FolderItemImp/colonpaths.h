// The language's paths, "Volume:Folder:Name", over the system's, "/folder/name".
//
// ":" and "/" change places inside names. Names are UTF-8 as it is on the disk; other bytes there stay what they are.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "strings/KOVAstring.h"

namespace qz {
// "/" comes first, under a name of its own; then what is mounted where users find their disks.
struct MountedVolume {
  std::string name, path;
};
std::vector<MountedVolume> MountedVolumes();
bool IsVolume(const std::string& path);

string LanguageName(const std::string& path);  // of the item there
string ColonPathOf(const std::string& path);   // without a ":" at its end

// Where the path leads. It begins with a volume's name, or with ":" in the folder; a name alone lies in the folder,
// too, and the empty path is the folder. "::" goes up. Nothing: the folder that the item is in doesn't exist, or no
// file can have that name.
std::optional<std::string> FindColonPath(const string& path, const std::string& folder);

// The system's own path without "//", "." and ".."; nothing where that doesn't lead anywhere.
std::optional<std::string> FindSystemPath(std::string_view path);

std::string EscapedPath(const std::string& path);  // as it stands in URLs: "/a%20b"

std::string ChildPath(const std::string& folder, std::string_view name);
std::string FolderOf(const std::string& path);     // without "/" at its end
std::string NameOf(const std::string& path);       // as the system has it; empty for "/"
std::string ShortNameOf(const std::string& path);  // a long one is cut between its letters: there is room for endings
bool IsFolder(const std::string& path);            // or a link to one
}  // namespace qz
