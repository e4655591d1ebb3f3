// A file's resources, alone or in an AppleDouble file.
#include "platform/toolbox/Resources.h"

#include "files/FileIO/AppleDouble.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string_view bytes(reinterpret_cast<const char*>(data), size);
  auto file = ResourceFile::FromBytes(FindResourceFork(bytes).value_or(bytes));
  if (!file) return 0;
  for (int index = 0; index < 5; ++index) (void)file->FindString(128, index);

  // What was read can be saved and read again.
  auto fork = file->ToBytes();
  auto saved = fork ? ReplaceResourceFork("", *fork) : std::nullopt;
  if (!saved) return 0;
  auto again = ResourceFile::FromBytes(FindResourceFork(*saved).value());
  if (again.value().ToBytes() != fork) abort();
  ReplaceResourceFork(bytes, *fork);
  return 0;
}
}  // namespace qz
