// A file that is made, in a free place or in that of another. It is a DataFile to whoever writes it.
//
//   CreatedFile file;
//   if (file.Create(path, type, creator) && file.WriteData(...) && file.Close()) ...
//
// Until then, the old file stays as it is, and stays for good when anything has failed: a program that crashes while it
// saves, a full disk or a power cut leave the old contents or the new ones. But a log that is created must be seen
// while its program runs. So the new file also takes its place with a flush to the disk, and before anybody could look
// for it: see UnsettledFile. From then on it is written where it is.
//
// Other programs see at once that there is a file: where the name was free, an empty one keeps it. It goes when the
// save fails, and stays when the program is killed.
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

  bool FlushToDisk() override { return TakePlace(true) && DataFile::FlushToDisk(); }
  bool Close() override;

 private:
  void Settle() override { TakePlace(true); }
  bool TakePlace(bool goesOn);   // or is closed then
  int32_t Replace(bool goesOn);  // the file that is there; answers an error code
  void GiveUpPlace(const std::string& path);

  // Programs that begin a log together all find none, or an empty one. Whoever comes second writes to the end of the
  // other's. But of two that save a document, each writes the whole: the last one stays.
  bool HasCompany(bool goesOn, bool isOpen) const;

  std::unique_ptr<NewFile> made_;  // until it is in its place
  int place_ = -1;                 // an empty file, which keeps a free name until then
  bool beginsNew_ = false;         // there was no old text
};
}  // namespace qz
