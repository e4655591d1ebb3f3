// An open file as a stream, with a buffer.
//
//   DataFile file;
//   if (!file.Open(path, Access::kRead)) return file.lastError();
//
// Errors are File Manager codes. Each write and flush answers for itself: what failed can be tried again.
#pragma once
#include <memory>
#include <string>

#include "files/FileIO/RandomAccessMechanism.h"
#include "platform/clock.h"
#include "platform/files.h"

namespace qz {
class DataFile : public RandomAccessMechanism {
 public:
  DataFile();
  ~DataFile() override;

  // Each once, on a new object.
  bool Open(const std::string& path, Access access, Sharing sharing = Sharing::kShared);
  bool OpenFromHandle(int32_t handle, int32_t type);  // what GetFileHandle of another stream answers
  bool OpenTemporary();                               // a new file, which goes when it is closed, however that happens

  // To write at the end of a file that other programs may write to, too. It is made where none is. Each line goes out
  // in one call, as soon as it is whole.
  bool OpenLog(const std::string& path, OSType type, OSType creator);

  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override;
  bool WriteData(const void* buffer, uint32_t count) override;
  bool Close() override;
  bool IsEOF() override;
  bool SeekFromStart(uint64_t position) override;  // not behind the end
  uint64_t GetLength() override;                   // 0 where the system doesn't know it: devices, pipes
  bool SetLength(uint64_t length) override;        // a longer file has its room on the disk
  uint64_t GetPosition() override { return position_; }
  bool FlushToDisk() override;
  int32_t GetFileHandle(int32_t type) override;  // kMacFileRefNum, kMacFileSpecPointer; else -1
  uint64_t ChangeMark() override;                // its date

 protected:
  void Adopt(int16_t fork, const std::string& path);
  bool IsOpen() const { return fork_; }
  int descriptor() const { return DescriptorOf(fork_); }
  const std::string& path() const { return path_; }
  bool writesAtEnd() const;
  void SetAttributes(FileAttributes attributes, OSType type, OSType creator);  // the others stay
  void ArriveAtTheEnd();                                                // of the process, with all that was written
  virtual void Arrive();                                                // then
  uint64_t CountWrites() const { return position_ + buffersWritten_; }  // another number after each; 0 before the first
  bool FlushBuffer();  // writes what waits, and forgets what was read ahead; false: something still waits
  bool SyncData();     // the same, and brings it to the disk

 private:
  class Cleaner;
  bool HasBuffer();           // makes it
  void LeaveBuffer();         // the same, for another place: what can't be written now is lost
  ssize_t Fill();             // reads ahead from the position, as ReadFile
  uint32_t Buffered() const;  // read ahead from the position on
  bool ReadOn(char* to, uint32_t count, uint32_t& got);
  bool BeginWriting();
  bool WriteToLog(const char* bytes, uint32_t count);
  bool WriteDirectly(const char* bytes, uint32_t count);
  ssize_t ReadFile(void* buffer, size_t count);                        // 0 at the end, -1 after a failure
  size_t WriteFile(const char* bytes, size_t count, uint64_t offset);  // how many of them arrived

  // How much of the buffer is used at once: more while a file is read through, or written so fast that nobody could
  // follow. Others see what a slow writer wrote after 2,048 bytes at most.
  static constexpr uint32_t kSmallest = 2048, kLargest = 65536, kLargestForWrites = 16384;

  uint64_t position_ = 0;
  uint64_t length_ = 0;  // of the file, when a seek last asked: each question makes the next write slower
  std::unique_ptr<char[]> buffer_;
  uint64_t offset_ = 0;       // in the file, of the first byte in the buffer
  uint32_t held_ = 0;         // bytes in the buffer
  uint32_t size_ = 0;         // how many it may hold now
  bool holdsWrites_ = false;  // which end at the position
  bool canRead_ = false, canWrite_ = false;
  bool hasPositions_ = true;  // unlike pipes and terminals
  bool isLog_ = false;
  bool hasLostWrites_ = false;  // since the last flush to the disk: the buffer was needed for another place
  bool isInFolder_ = false;     // even after a power cut
  int16_t fork_ = 0;
  std::string path_;                  // empty where it has none, and for an adopted file
  Clock::Span filledAt_{};            // when writes last filled the buffer
  uint64_t buffersWritten_ = 0;       // begun, or written without one
  std::unique_ptr<Cleaner> cleaner_;  // while something may be left to write at the end of the process
};
}  // namespace qz
