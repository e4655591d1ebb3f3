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
//      26   2      where the names begin, from the map
//
//   The type list: the number of types less one (2 bytes), then for each
//       0   4      the type
//       4   2      the number of its resources less one
//       6   2      where their reference list begins, from the type list
//
//   A reference list: for each resource
//       0   2      its number
//       2   2      where its name is, from the first; 0xFFFF: it has none
//       4   1      attributes
//       5   3      where it begins in the data
//       8   4      for the system
//
//   The names: for each its length (1 byte) and its bytes.
#include "platform/toolbox/Resources.h"

#include <algorithm>
#include <fstream>
#include <tuple>

#include "platform/ByteOrder.h"
#include "platform/ownership.h"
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
template <class T>
void Append(std::string& bytes, size_t value) {
  char added[sizeof(T)];
  StoreBig<T>(added, static_cast<T>(value));
  bytes.append(added, sizeof added);
}

// Of a list that stores it less one: none is 0xFFFF.
uint16_t Count(std::string_view bytes, size_t offset) { return Read<uint16_t>(bytes, offset) + 1; }

// Texts with their length before them, in one byte.
std::string_view ShortText(std::string_view bytes, size_t offset) {
  return Part(bytes, offset + 1, Read<uint8_t>(bytes, offset));
}

constexpr size_t kHeader = 256, kMapHeader = 28, kTypeEntry = 8, kReference = 12;
constexpr uint16_t kNoName = 0xFFFF;

std::vector<std::unique_ptr<Resource>> ReadResources(std::string_view file) {
  std::vector<std::unique_ptr<Resource>> found;
  if (file.empty()) return found;  // most applications have none
  std::string_view data = Part(file, Read<uint32_t>(file, 0), Read<uint32_t>(file, 8));
  std::string_view map = Part(file, Read<uint32_t>(file, 4), Read<uint32_t>(file, 12));
  std::string_view types = From(map, Read<uint16_t>(map, 24));
  // No two resources share a byte. One that claims it could fill the memory from a small file.
  size_t dataLeft = data.size(), mapLeft = map.size();
  auto take = [](size_t& left, size_t size) { size > left ? throw BrokenFile() : left -= size; };
  for (int i = 0, typeCount = Count(types, 0); i < typeCount; ++i) {
    std::string_view entry = Part(types, 2 + kTypeEntry * i, kTypeEntry);
    std::string_view references = From(types, Read<uint16_t>(entry, 6));
    for (int j = 0, count = Count(entry, 4); j < count; ++j) {
      std::string_view reference = Part(references, kReference * j, kReference);
      std::string_view place = From(data, Read<uint32_t>(reference, 4) & 0xFFFFFF);
      std::string_view bytes = Part(place, 4, Read<uint32_t>(place, 0));
      uint16_t nameAt = Read<uint16_t>(reference, 2);
      std::string_view name;
      if (nameAt != kNoName) name = ShortText(From(map, Read<uint16_t>(map, 26)), nameAt);
      take(mapLeft, kReference);
      take(dataLeft, 4 + bytes.size());
      found.push_back(std::make_unique<Resource>(Read<uint32_t>(entry, 0), Read<int16_t>(reference, 0),
                                                 Read<uint8_t>(reference, 4), std::string(name), std::string(bytes)));
    }
  }
  return found;
}

// A string list: the number of strings (2 bytes), then the strings.
std::optional<std::string_view> StringAt(std::string_view list, int index) {
  if (index < 1 || index > Read<uint16_t>(list, 0)) return {};
  list = From(list, 2);
  while (--index) list = From(list, 1 + Read<uint8_t>(list, 0));
  return ShortText(list, 0);
}

using Key = std::pair<OSType, int16_t>;
Key KeyOf(const std::unique_ptr<Resource>& resource) { return {resource->type, resource->id}; }
}  // namespace

// ---- The file ----

std::optional<ResourceFile> ResourceFile::FromBytes(std::string_view bytes) {
  ResourceFile file;
  try {
    file.resources_ = ReadResources(bytes);
  } catch (BrokenFile) {
    return {};
  }
  std::ranges::stable_sort(file.resources_, {}, KeyOf);
  auto doubles = std::ranges::unique(file.resources_, {}, KeyOf);
  file.resources_.erase(doubles.begin(), doubles.end());
  return file;
}

ResourceFile::ResourceFile(std::istream& file) {
  std::string bytes;
  char piece[16384];
  while (file.read(piece, sizeof piece), file.gcount()) bytes.append(piece, file.gcount());
  if (auto read = file.bad() ? std::nullopt : FromBytes(bytes)) *this = std::move(*read);
}

// Whether each place can be told in the bits that the format has for it.
bool ResourceFile::Fits() const {
  size_t data = 0, names = 0, map = kMapHeader + 2;
  for (size_t i = 0; i < resources_.size(); ++i) {
    const Resource& each = *resources_[i];
    if (i == 0 || resources_[i - 1]->type != each.type) map += kTypeEntry;
    map += kReference;
    data += 4 + each.data.size();
    names += 1 + each.name.size();
  }
  return data <= 0x1000000 && names <= kNoName && map <= 0xFFFF;
}

std::optional<std::string> ResourceFile::ToBytes() const {
  if (!Fits()) return {};
  size_t typeCount = 0;
  for (Resources rest = resources_; !rest.empty(); ++typeCount) rest = rest.subspan(OfType(rest[0]->type).size());

  std::string data, types, references, names;
  Append<uint16_t>(types, typeCount - 1);
  for (Resources rest = resources_; !rest.empty();) {
    Resources ofType = OfType(rest[0]->type);
    Append<uint32_t>(types, rest[0]->type);
    Append<uint16_t>(types, ofType.size() - 1);
    Append<uint16_t>(types, 2 + kTypeEntry * typeCount + references.size());
    for (auto& each : ofType) {
      Append<int16_t>(references, static_cast<size_t>(each->id));
      Append<uint16_t>(references, each->name.empty() ? kNoName : names.size());
      Append<uint32_t>(references, size_t{each->attributes} << 24 | data.size());
      Append<uint32_t>(references, 0);
      if (!each->name.empty()) names += static_cast<char>(each->name.size()) + each->name;
      Append<uint32_t>(data, each->data.size());
      data += each->data;
    }
    rest = rest.subspan(ofType.size());
  }

  std::string header;
  size_t namesAt = kMapHeader + types.size() + references.size();
  for (size_t number : {kHeader, kHeader + data.size(), data.size(), namesAt + names.size()})
    Append<uint32_t>(header, number);
  std::string map = header;  // other systems expect a copy there
  map.resize(24);
  Append<uint16_t>(map, kMapHeader);
  Append<uint16_t>(map, namesAt);
  header.resize(kHeader);
  return header + data + map + types + references + names;
}

// ---- Finding ----

ResourceFile::Resources ResourceFile::OfType(OSType type) const {
  auto found = std::ranges::equal_range(resources_, type, {}, [](auto& each) { return each->type; });
  return {found.begin(), found.end()};
}

Resource* ResourceFile::Find(OSType type, int16_t id) const {
  auto place = std::ranges::lower_bound(resources_, Key{type, id}, {}, KeyOf);
  return place != resources_.end() && KeyOf(*place) == Key{type, id} ? place->get() : nullptr;
}

std::optional<std::string_view> ResourceFile::FindString(int16_t list, int index) const {
  const Resource* strings = Find("STR#"_type, list);
  try {
    return strings ? StringAt(strings->data, index) : std::nullopt;
  } catch (BrokenFile) {
    return {};
  }
}

// ---- Changing ----

Resource* ResourceFile::Put(OSType type, int16_t id, uint8_t attributes, std::string_view name, std::string_view data) {
  auto resource = std::make_unique<Resource>(type, id, attributes, std::string(name.substr(0, 255)), std::string(data));
  auto place = std::ranges::lower_bound(resources_, Key{type, id}, {}, KeyOf);
  bool isNew = place == resources_.end() || KeyOf(*place) != Key{type, id};
  if (isNew) place = resources_.emplace(place);
  std::swap(*place, resource);
  if (!Fits()) {
    std::swap(*place, resource);
    if (isNew) resources_.erase(place);
    return nullptr;
  }
  changes_.emplace(type, id);
  return place->get();
}

void ResourceFile::Remove(OSType type, int16_t id) {
  if (std::erase_if(resources_, [&](auto& each) { return KeyOf(each) == Key{type, id}; })) changes_.emplace(type, id);
}

bool ResourceFile::SetAttribute(OSType type, int16_t id, ResourceAttribute attribute, bool value) {
  Resource* resource = Find(type, id);
  if (!resource) return false;
  auto attributes = static_cast<uint8_t>(value ? resource->attributes | attribute : resource->attributes & ~attribute);
  if (std::exchange(resource->attributes, attributes) != attributes) changes_.emplace(type, id);
  return true;
}

bool ResourceFile::RepeatChangesIn(ResourceFile& other) const {
  for (auto [type, id] : changes_) other.Remove(type, id);  // first: that makes room
  for (auto [type, id] : changes_) {
    const Resource* now = Find(type, id);
    if (now && !other.Put(type, id, now->attributes, now->name, now->data)) return false;
  }
  return true;
}

// ---- The application's own ----

ResourceFile& ApplicationResources() {
  static auto& file = *[] {
    const std::string path = ExecutablePath() + ".rsrc";
    std::ifstream stream(IsTrusted(path) ? path : std::string(), std::ios::binary);
    return new ResourceFile(stream);
  }();
  return file;
}

std::optional<std::string_view> Get1Resource(OSType type, int16_t id) {
  const Resource* found = ApplicationResources().Find(type, id);
  return found ? std::optional<std::string_view>(found->data) : std::nullopt;
}
std::optional<std::string_view> GetIndString(int16_t list, int index) {
  return ApplicationResources().FindString(list, index);
}
}  // namespace qz
