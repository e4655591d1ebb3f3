// A resource file. All numbers have their highest byte first; the test beside this file spells out an example.
//
//   offset  bytes
//       0   4      where the data begins
//       4   4      where the map begins
//       8   4      length of the data
//      12   4      length of the map
//
//   The data: for each resource its length (4 bytes) and its bytes.
//
//   The map
//      24   2      where the type list begins, from the map
//      26   2      where the names begin, which nobody asks for
//
//   The type list: the number of types less one (2 bytes), then for each
//       0   4      the type
//       4   2      the number of its resources less one
//       6   2      where their reference list begins, from the type list
//
//   A reference list: for each resource
//       0   2      its number
//       2   2      where its name is
//       4   1      attributes
//       5   3      where it begins in the data
//       8   4      for the system
#include "platform/toolbox/Resources.h"

#include <fstream>

#include "platform/ByteOrder.h"
#include "platform/process.h"

namespace qz {
namespace {
struct BrokenFile {};

std::string_view From(std::string_view bytes, size_t offset) {
  if (offset > bytes.size()) throw BrokenFile();
  return bytes.substr(offset);
}
std::string_view Part(std::string_view bytes, size_t offset, size_t length) {
  std::string_view rest = From(bytes, offset);
  if (length > rest.size()) throw BrokenFile();
  return rest.substr(0, length);
}
template <class T>
T Read(std::string_view bytes, size_t offset) {
  return LoadBig<T>(Part(bytes, offset, sizeof(T)).data());
}

// Of a list that stores it less one: none is 0xFFFF.
uint16_t Count(std::string_view bytes, size_t offset) { return Read<uint16_t>(bytes, offset) + 1; }

std::optional<std::string_view> FindIn(std::string_view file, OSType type, int16_t id) {
  if (file.empty()) return {};  // most applications have none
  std::string_view data = Part(file, Read<uint32_t>(file, 0), Read<uint32_t>(file, 8));
  std::string_view map = Part(file, Read<uint32_t>(file, 4), Read<uint32_t>(file, 12));
  std::string_view types = From(map, Read<uint16_t>(map, 24));
  for (int i = 0, typeCount = Count(types, 0); i < typeCount; ++i) {
    std::string_view entry = Part(types, 2 + 8 * i, 8);
    if (Read<uint32_t>(entry, 0) != type) continue;
    std::string_view references = From(types, Read<uint16_t>(entry, 6));
    for (int j = 0, count = Count(entry, 4); j < count; ++j) {
      std::string_view reference = Part(references, 12 * j, 12);
      if (Read<int16_t>(reference, 0) != id) continue;
      std::string_view resource = From(data, Read<uint32_t>(reference, 4) & 0xFFFFFF);
      return Part(resource, 4, Read<uint32_t>(resource, 0));
    }
  }
  return {};
}

// A string list: the number of strings (2 bytes), then for each its length (1 byte) and its bytes.
std::optional<std::string_view> StringAt(std::string_view list, int index) {
  if (index < 1 || index > Read<uint16_t>(list, 0)) return {};
  list = From(list, 2);
  while (--index) list = From(list, 1 + Read<uint8_t>(list, 0));
  return Part(list, 1, Read<uint8_t>(list, 0));
}

const ResourceFile& OfTheApplication() {
  static const auto& file = *[] {
    std::ifstream stream(ExecutablePath() + ".rsrc", std::ios::binary);
    return new ResourceFile(stream);
  }();
  return file;
}
}  // namespace

ResourceFile::ResourceFile(std::istream& file) {
  char piece[16384];
  while (file.read(piece, sizeof piece), file.gcount()) bytes_.append(piece, file.gcount());
  if (file.bad()) bytes_.clear();
}

std::optional<std::string_view> ResourceFile::Find(OSType type, int16_t id) const {
  try {
    return FindIn(bytes_, type, id);
  } catch (BrokenFile) {
    return {};
  }
}

std::optional<std::string_view> ResourceFile::FindString(int16_t list, int index) const {
  auto strings = Find("STR#"_type, list);
  try {
    return strings ? StringAt(*strings, index) : std::nullopt;
  } catch (BrokenFile) {
    return {};
  }
}

std::optional<std::string_view> Get1Resource(OSType type, int16_t id) { return OfTheApplication().Find(type, id); }
std::optional<std::string_view> GetIndString(int16_t list, int index) {
  return OfTheApplication().FindString(list, index);
}
}  // namespace qz
