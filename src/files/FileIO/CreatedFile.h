// A file that is made, in a free place or in that of another. It is a DataFile to whoever writes it.
//
//   CreatedFile file;
//   if (file.Create(path, type, creator) && file.WriteData(...) && file.Close()) ...
//
// Until then, the old file stays as it is, and stays for good when anything has failed: a program that crashes while it
// saves, a full disk or a power cut leave the old contents or the new ones. But a log that is created must be seen
// while its program runs. So the new file also takes its place with a flush to the disk, and before anybody could look
// for it: see UnsettledFile. From then on it is written where it is.
#pragma once
#include <memory>
#include <string>

#include "files/FileIO/DataFile.h"

namespace qz {
class CreatedFile final : public DataFile, private UnsettledFile {
 public:
  ~CreatedFile() override { Close(); }

  // Once, on a new object. Refused with kFileIsBusy while the old file is open here, or written by another program.
  bool Create(const std::string& path, OSType type, OSType creator);

  bool FlushToDisk() override { return TakePlace() && DataFile::FlushToDisk(); }
  bool Close() override;

 private:
  void Settle() override { TakePlace(); }
  bool TakePlace();

  std::unique_ptr<NewFile> made_;  // until it is in its place
};
}  // namespace qz
