#include "files/FileIO/fileTypes.h"

#include <algorithm>
#include <list>

#include "files/FileIO/FileStreams.h"
#include "platform/ByteOrder.h"
#include "qzruntime/files/FileIO/fileTypes.h"
#include "strings/TextEncodingUtil.h"
#include "strings/fields.h"

namespace qz {
namespace {
constexpr OSType kAnyType = "????"_type;

using Entries = std::list<FileTypeEntry>;
Entries& FileTypes() {
  static auto& types = *new Entries;
  return types;
}
Entries::iterator Find(const string& name) {
  return std::find_if(FileTypes().begin(), FileTypes().end(),
                      [&](const FileTypeEntry& each) { return each.name.Compare(name) == 0; });
}

SimpleVector<string> Items(const string& list) {  // also empty ones, which stand for nothing
  SimpleVector<string> items;
  split(list, ";", items);
  return items;
}
bool EndsWith(const string& name, const string& end) {
  return name.Length() >= end.Length() && right(name, static_cast<int>(end.Length())).Compare(end) == 0;
}
bool IsFourLetters(const string& item) { return item.Length() == 4; }
}  // namespace

OSType StringToMacType(const string& text, char filler) {
  string letters = ConvertEncoding(text, kMacRoman);
  if (letters.empty()) return kAnyType;
  char code[4] = {filler, filler, filler, filler};
  std::copy_n(letters.CString(), std::min(letters.Length(), 4u), code);
  return LoadBig<uint32_t>(code);
}

OSType FileTypeEntry::CreatorCode() const { return StringToMacType(creator, ' '); }
OSType FileTypeEntry::TypeCode() const { return StringToMacType(type, ' '); }

int FileTypeEntry::MatchScore(const string& fileName, OSType fileType) const {
  OSType own = TypeCode();
  if (fileType && fileType == own) return own == kAnyType ? 2 : 4;
  for (const string& extension : Items(extensions))
    if (!extension.empty() && EndsWith(fileName, extension)) return 3;
  return own == kAnyType ? 1 : 0;
}

const FileTypeEntry* FindFileType(const string& name) {
  auto found = Find(name);
  return found == FileTypes().end() ? nullptr : &*found;
}

CreatorAndType CreatorAndTypeFor(const string& typeName) {
  if (const FileTypeEntry* registered = FindFileType(typeName))
    return {registered->CreatorCode(), registered->TypeCode()};
  struct {
    const char* name;
    CreatorAndType codes;
  } const alwaysThere[] = {{"styledText", {"ttxt"_type, "TEXT"_type}},
                           {"text", {"ttxt"_type, "TEXT"_type}},
                           {"picture", {"prvw"_type, "PICT"_type}},
                           {"_none", {0, 0}}};
  for (auto& each : alwaysThere)
    if (typeName.Compare(each.name) == 0) return each.codes;
  return {kAnyType, kAnyType};
}

string FileTypeOf(const string& fileName, OSType type) {
  string best;
  int bestScore = 0;
  for (const FileTypeEntry& each : FileTypes())
    if (int score = each.MatchScore(fileName, type); score > bestScore) {
      best = each.name;
      bestScore = score;
    }
  return best;
}

bool FileMatchesFilter(const string& filter, const string& fileName, OSType type) {
  for (const string& item : Items(filter)) {
    if (item.empty()) continue;
    for (const FileTypeEntry& each : FileTypes())
      if (each.name.Compare(item) == 0 && each.MatchScore(fileName, type)) return true;
    if (!IsFourLetters(item)) continue;
    if (OSType wanted = StringToMacType(item); wanted == kAnyType || wanted == type) return true;
  }
  return false;
}

std::vector<const FileTypeEntry*> FileTypesInFilter(const string& filter) {
  std::vector<const FileTypeEntry*> found;
  for (const string& item : Items(filter))
    if (const FileTypeEntry* entry = item.empty() ? nullptr : FindFileType(item)) found.push_back(entry);
  return found;
}

std::optional<std::vector<OSType>> TypesInFilter(const string& filter) {
  std::vector<OSType> types;
  for (const string& item : Items(filter)) {
    const FileTypeEntry* entry = item.empty() ? nullptr : FindFileType(item);
    if (!entry && !IsFourLetters(item)) continue;
    OSType type = entry ? entry->TypeCode() : StringToMacType(item);
    if (type == kAnyType) return {};
    if (std::find(types.begin(), types.end(), type) == types.end()) types.push_back(type);
  }
  return types;
}

string AllExtensions(int32_t& entries) {
  string all;
  for (const FileTypeEntry& each : FileTypes()) all += each.extensions + ";";
  entries = static_cast<int32_t>(FileTypes().size());
  return all;
}

bool LoadRuntimeFileTypes(InputStream& stream) {
  int32_t count = 0;
  if (!stream.ReadEncodedInt(count)) return false;
  Entries read;
  for (; count > 0; --count) {
    FileTypeEntry entry;
    for (string* text : {&entry.name, &entry.creator, &entry.type, &entry.extensions})
      if (!stream.ReadEncodedString(*text)) return false;
    read.push_back(std::move(entry));
  }
  if (!read.empty()) FileTypes().swap(read);
  return true;
}

bool HasExtension(const string& name, const string& extensions) {
  for (const string& each : Items(extensions))
    if (!each.empty() && EndsWith(name, "." + each)) return true;
  return false;
}

bool AppendFileExtension(string& name, const string& extensions, const string& extension, uint32_t longest) {
  if (extension.empty() || HasExtension(name, extensions)) return false;
  string added = "." + extension;
  size_t length = name.Bytes().rfind('.');
  if (length == 0 || length == std::string_view::npos) length = name.Length();  // a first "." hides the file
  uint32_t room = longest - std::min(longest, added.Length());
  if (length > room)
    for (length = room; length && (name.Bytes()[length] & 0xC0) == 0x80;) --length;  // not within a letter
  name = left(name, static_cast<int>(length)) + added;
  return true;
}

QZ_EXPORT void RuntimeRegisterFileType(stringStorage* name, stringStorage* creator, stringStorage* type,
                                       stringStorage* extensions) {
  FileTypes().push_back({string(name), string(creator), string(type), string(extensions)});
}
QZ_EXPORT void RuntimeDeregisterFileType(stringStorage* name) {
  if (auto found = Find(string(name)); found != FileTypes().end()) FileTypes().erase(found);
}
}  // namespace qz
