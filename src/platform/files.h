// Files as the system has them: by path, with the error codes that the language knows.
#pragma once
#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/toolbox/OSType.h"

struct stat;

namespace qz {
enum FileError : int32_t {
  kNoFileError = 0,
  kDiskFull = -34,
  kIOError = -36,
  kBadName = -37,
  kFileNotOpen = -38,
  kReadAtEnd = -39,
  kFileNotFound = -43,
  kVolumeIsReadOnly = -44,
  kFileIsLocked = -45,
  kFileIsBusy = -47,
  kNameIsTaken = -48,
  kWrongParameter = -50,
  kNoMemory = -108,
  kFolderNotFound = -120,
  kIsAFolder = -1302,
  kOtherVolume = -1303,
};
int32_t FileErrorFrom(int systemError);  // an errno; what has no code of its own is kIOError

// Goes up when this process makes, renames or deletes files, and when it waits: then known names may be wrong.
inline uint32_t currentFileGeneration;

// What the system has no place for lies in one extended attribute. Where the file system has none, or the file none
// yet, these are the values.
struct FileAttributes {
  OSType type = "????"_type, creator = "????"_type;
  bool isInvisible = false, hidesExtension = false;
  double creationDate = 0;  // seconds since 1904, local time; 0: as the system tells
  bool operator==(const FileAttributes&) const = default;
};
FileAttributes ReadAttributes(const std::string& path);  // of a symbolic link: its own, which are these values
FileAttributes ReadAttributes(int descriptor);
bool WriteAttributes(const std::string& path, const FileAttributes& attributes);
bool WriteAttributes(int descriptor, const FileAttributes& attributes);

// The mode, with all that the user and other programs attached: tags, and the access control list, without which the
// mode would let the file's group do what the list keeps from it.
void CopyModeAndLists(const std::string& from, int to, mode_t mode);

// ---- Open files ----
// Each has a small number above 0, which isn't used again soon. Whoever knows it can use the file and close it.
enum class Access : uint8_t { kRead = 1, kWrite = 2, kReadWrite = 3 };
enum class Sharing : uint8_t {
  kShared,
  kAlone,  // refused while the file is open already, here or for writing in another process of this library
};
int16_t OpenFork(const std::string& path, Access access, Sharing sharing, int32_t& error);  // 0: it failed
int16_t CreateFork(const std::string& path, int32_t& error, mode_t mode = 0666);  // where nothing is; to read and write
int32_t CloseFork(int16_t fork);
int DescriptorOf(int16_t fork);        // -1 once it is closed
bool IsOpen(const struct stat& file);  // by this process
void WriteAtEnd(int16_t fork);         // wherever the end is by then: others may write there, too

// ---- Making and replacing files ----

// A file beside `path` that nobody else could have made or guessed: empty, and for its owner alone. It takes the place
// of the file there at once, with its mode and owner, or goes away.
class NewFile {
 public:
  explicit NewFile(const std::string& path);
  ~NewFile();  // deletes it, unless it took its place
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  int32_t error() const { return error_; }           // 0: it was made
  bool keepsOwners() const { return keepsOwners_; }  // only the superuser may give files away
  int16_t ReleaseFork();                             // open for reading and writing; the caller closes it

  int32_t Write(std::string_view bytes);  // at the end; these two answer an error code
  int32_t TakePlace();

 private:
  std::string target_, path_;
  int32_t error_ = 0;
  int16_t fork_ = 0;
  bool isReleased_ = false;
  bool keepsOwners_ = true;
};

// An empty file of that name and a random number in the folder for temporary files, made for this caller alone: "Temp"
// may become "/tmp/Temp123".
int16_t CreateTemporaryFork(std::string_view prefix, std::string& path, int32_t& error);  // 0: it can't be made
std::string MakeTemporaryFile(std::string_view prefix, int32_t& error);                   // closed; empty: it can't
std::string TemporaryFolder();                                                            // without a "/" at its end
}  // namespace qz
