// The application's resources: pieces of data that the compiler stores beside the program, each with a type and a
// number. They lie in a file named after the executable: Hello.rsrc beside Hello. A missing or broken file holds no
// resources.
#pragma once
#include <cstdint>
#include <istream>
#include <optional>
#include <string>
#include <string_view>

#include "platform/toolbox/OSType.h"

namespace qz {
// The bytes stay where they are until the process ends. Nothing when the application has no such resource.
std::optional<std::string_view> Get1Resource(OSType type, int16_t id);
std::optional<std::string_view> GetIndString(int16_t list, int index);  // of a string list ('STR#'); the first is 1

// The resources of one file, read at once: a file holds 16 MB and its last resource at most.
class ResourceFile {
 public:
  explicit ResourceFile(std::istream& file);
  std::optional<std::string_view> Find(OSType type, int16_t id) const;
  std::optional<std::string_view> FindString(int16_t list, int index) const;

 private:
  std::string bytes_;
};
}  // namespace qz
