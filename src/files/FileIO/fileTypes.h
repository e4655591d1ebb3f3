// The application's file types: each has a name that the program uses, a creator, a type and file-name extensions.
//
// A filter names file types, or four-letter types, separated by ";". "????" stands for every file. Names and extensions
// are the same whatever their case. Where several file types would do, the first that was registered does.
#pragma once
#include <optional>
#include <vector>

#include "platform/toolbox/OSType.h"
#include "strings/KOVAstring.h"

namespace qz {
class InputStream;

struct FileTypeEntry {
  string name;
  string creator, type;  // "????" stands for any type
  string extensions;     // separated by ";"

  OSType CreatorCode() const;
  OSType TypeCode() const;
  int MatchScore(const string& fileName, OSType type) const;  // 4 the type, 3 the extension, 2 and 1 any; 0 none
};
struct CreatorAndType {
  OSType creator, type;
};

bool LoadRuntimeFileTypes(InputStream& stream);            // in place of those there are, unless it has none
string FileTypeOf(const string& fileName, OSType type);    // the name of the entry that matches best; empty: none does
const FileTypeEntry* FindFileType(const string& name);     // valid until it is deregistered; null: there is none
CreatorAndType CreatorAndTypeFor(const string& typeName);  // also of names that are always there: "text", "picture"
bool FileMatchesFilter(const string& filter, const string& fileName, OSType type);
std::vector<const FileTypeEntry*> FileTypesInFilter(const string& filter);
std::optional<std::vector<OSType>> TypesInFilter(const string& filter);  // without doubles; nothing: any type
string AllExtensions(int32_t& entries);                                  // each followed by ";"

// The first four letters, with the filler behind fewer; '????' for none. Programs rely on both fillers: types that are
// registered or assigned to a file have spaces, all others zero bytes.
OSType StringToMacType(const string& text, char filler = '\0');

bool HasExtension(const string& name, const string& extensions);  // one of the list, whatever its case

// Gives a file name the extension, in place of its own, unless it has one of the list already: then the answer is
// false. The name stays within that many bytes.
bool AppendFileExtension(string& name, const string& extensions, const string& extension, uint32_t longest);
}  // namespace qz
