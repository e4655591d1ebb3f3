// Resources: pieces of data, each with a type and a number and perhaps a name.
//
// The compiler stores those of the application beside the program, in a file named after the executable: Hello.rsrc
// beside Hello. A missing or broken file holds no resources.
#pragma once
#include <cstdint>
#include <istream>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/Handles.h"
#include "platform/toolbox/OSType.h"

namespace qz {
enum ResourceAttribute : uint8_t {
  kResourcePreload = 4,
  kResourceProtected = 8,
  kResourceLocked = 16,
  kResourcePurgeable = 32,
  kResourceInSystemHeap = 64,
};

struct Resource {
  OSType type;
  int16_t id;
  uint8_t attributes;
  std::string name;  // 255 bytes at most; empty: none
  std::string data;
  std::optional<Handle<Resource>> handle{};  // while the program knows it by a number
};

// The resources of one file, in memory, ordered by type and number.
class ResourceFile {
 public:
  using Resources = std::span<const std::unique_ptr<Resource>>;

  ResourceFile() = default;                   // holds none
  explicit ResourceFile(std::istream& file);  // neither does one that is broken or can't be read
  static std::optional<ResourceFile> FromBytes(std::string_view bytes);  // nothing: they are broken
  std::optional<std::string> ToBytes() const;  // nothing: it was read from a file that was larger than we write them

  Resources All() const { return resources_; }
  Resources OfType(OSType type) const;
  Resource* Find(OSType type, int16_t id) const;                              // or null
  std::optional<std::string_view> FindString(int16_t list, int index) const;  // of a string list ('STR#'), from 1

  // In place of the one of that type and number. Null, and nothing has changed, when the file is full: it holds 16 MB,
  // 64 KB of names and about 5,000 resources.
  Resource* Put(OSType type, int16_t id, uint8_t attributes, std::string_view name, std::string_view data);
  void Remove(OSType type, int16_t id);
  bool SetAttribute(OSType type, int16_t id, ResourceAttribute attribute, bool value);  // false: no such resource

  // What the last three did since the file was read.
  bool isChanged() const { return !changes_.empty(); }
  bool RepeatChangesIn(ResourceFile& other) const;  // false: it is full
  void ForgetChanges() { changes_.clear(); }

 private:
  bool Fits() const;

  std::vector<std::unique_ptr<Resource>> resources_;
  std::set<std::pair<OSType, int16_t>> changes_;
};

ResourceFile& ApplicationResources();
// The bytes stay where they are until the process ends. Nothing when the application has no such resource.
std::optional<std::string_view> Get1Resource(OSType type, int16_t id);
std::optional<std::string_view> GetIndString(int16_t list, int index);
}  // namespace qz
