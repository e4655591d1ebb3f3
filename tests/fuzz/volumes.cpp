// A virtual volume: reads all that is in it, once for reading only, and once writing to it and emptying it.
#include "files/FileIO/MemoryStreams.h"
#include "files/VirtualVolumes/VFile.h"

namespace qz {
namespace {
void Read(VHFSVolume& volume, uint32_t number) {
  auto file = volume.OpenFile(number);
  for (int32_t got = 1; file && got > 0;) {
    char bytes[4096];
    if (!file->ReadData(bytes, sizeof bytes, &got)) break;
  }
}
void ChangeAllIn(VHFSVolume& volume, uint32_t folder) {
  for (const auto& child : VHFSVolume::Children(volume.ChildrenOf(folder))) {
    Read(volume, child->number);
    ChangeAllIn(volume, child->number);
    volume.Move(child->number, VHFSVolume::kRoot, child->name + "x", true);
    volume.Delete(child->number);
  }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (bool canWrite : {false, true}) {
    auto bytes = std::make_unique<FileHandle>();
    bytes->WriteData(data, static_cast<uint32_t>(size));
    auto volume = VHFSVolume::Open(std::move(bytes), canWrite);
    if (!volume) return 0;
    volume->Create(VHFSVolume::kRoot, "new", "TEXT"_type);
    if (auto file = volume->OpenFile(volume->Find(VHFSVolume::kRoot, "new")))
      file->WriteData(data, static_cast<uint32_t>(size));
    ChangeAllIn(*volume, VHFSVolume::kRoot);
  }
  return 0;
}
}  // namespace qz
