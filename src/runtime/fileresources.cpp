#include "runtime/fileresources.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/ByteOrder.h"
#include "platform/toolbox/Resources.h"

namespace qz {
namespace {
std::optional<uint32_t> ReadLong(int descriptor, uint64_t offset) {
  unsigned char bytes[4];
  if (pread(descriptor, bytes, 4, static_cast<off_t>(offset)) != 4) return std::nullopt;
  return LoadBig<uint32_t>(bytes);
}
}  // namespace

std::optional<uint64_t> FindInTable(int descriptor, uint32_t table, int32_t index) {
  struct stat file;
  auto count = ReadLong(descriptor, table);
  if (index < 1 || !count || static_cast<uint32_t>(index) > *count || fstat(descriptor, &file) != 0)
    return std::nullopt;
  auto entry = ReadLong(descriptor, table + uint64_t{4} * static_cast<uint32_t>(index));
  if (!entry) return std::nullopt;
  uint64_t offset = uint64_t{table} + 4 + uint64_t{4} * *count + *entry;
  return offset <= static_cast<uint64_t>(file.st_size) ? std::optional(offset) : std::nullopt;
}

std::optional<FileResource> FindFileResource(int32_t index) {
  auto place = Get1Resource("MTRf"_type, 128);
  if (!place || place->size() < 4) return std::nullopt;
  static int descriptor = -1;
  if (descriptor < 0) descriptor = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);  // not what has replaced it
  if (descriptor < 0) return std::nullopt;
  auto offset = FindInTable(descriptor, LoadBig<uint32_t>(place->data()), index);
  if (!offset) return std::nullopt;
  return FileResource{descriptor, *offset};
}
}  // namespace qz
