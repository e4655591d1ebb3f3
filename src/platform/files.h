// Files as the system has them: by path, with the error codes that the language knows.
#pragma once
#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/clock.h"
#include "platform/locking.h"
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
void CopyModeAndLists(const std::string& from, int to, mode_t mode, bool withTags = true);

// ---- Open files ----
// Each has a small number above 0, which isn't used again soon. Whoever knows it can use the file and close it.
enum class Access : uint8_t { kRead = 1, kWrite = 2, kReadWrite = 3 };
enum class Sharing : uint8_t {
  kShared,
  kAlone,  // refused while the file is open already, here or for writing in another process of this library; keeps
           // both from writing to the file and from putting another in its place
};
int16_t OpenFork(const std::string& path, Access access, Sharing sharing, int32_t& error);  // 0: it failed
int16_t OpenLogFork(const std::string& path, int32_t& error);  // to write at the end; makes the file where none is
int32_t CloseFork(int16_t fork);
int DescriptorOf(int16_t fork);             // -1 once it is closed
Access AccessOf(int16_t fork);              // this and the next: of one that is open
bool HasPositions(int16_t fork);            // unlike pipes and terminals
std::string PathHeldAlone(int descriptor);  // by which it was opened; empty: not for this process alone
bool IsOpen(const struct stat& file);       // by this process
bool IsHeldAlone(const std::string& path);  // the same. To ask all others would make deleting take twice as long

// While it is half changed, a copy would be worth nothing.
void SetHalfChanged(int16_t fork, bool isHalfChanged);
bool IsHalfChanged(const std::string& path);  // by this process

// What a killed program left beside a database: a hidden file, which goes where the database goes.
struct UndoFileLeft {
  std::string path;       // empty: there is none, or it may be another database's
  bool isNeeded = false;  // without it the database can't be opened
  bool isShared = false;  // another one beside it needs it, too
};
inline UndoFileLeft (*findUndoFile)(const std::string& database);  // the engine tells; null: there is none
inline std::string UndoPathOf(std::string database) { return database.insert(database.rfind('/') + 1, ".") + "-undo"; }

// Keeps other programs of this library from opening a file until the descriptor is closed. -1 and EWOULDBLOCK: one has
// it open to write, or alone, and would go on with a file that nobody finds any more.
int LockToReplace(const std::string& path, Readers readers = Readers::kPass);

void WriteAtEnd(int16_t fork);  // wherever the end is by then: others may write there, too

// At a place in a file: all of it, or an error.
int32_t ReadAt(int descriptor, char* to, size_t count, uint64_t at);
int32_t WriteAt(int descriptor, std::string_view bytes, uint64_t at);

// Takes the room for a longer file. Where there is too little, it stays as it was.
int32_t Lengthen(int descriptor, off_t from, off_t to);

// Until this has succeeded for a new or renamed file, a power cut can take it out of its folder. It may be called
// again.
int32_t SyncFolderOf(const std::string& path, int descriptor);

// ---- Making and replacing files ----

// Whether a file that was made without a name (O_TMPFILE) can get one: /proc names it, and some chroots have none.
bool CanNameUnnamed();

// A file for the place of another, or for a free one. Nobody else sees it before it is there, with the mode and owner
// of the file that was; until then that one stays as it is.
//
// Where the folder takes no new file, the old one's owner couldn't be kept, or its lock was passed over, the new
// contents are copied into the old file: whoever has that open goes on in it. A full disk is noticed before.
//
// What another user may have put there to get hold of the contents is refused as if it were locked: see IsPlanted.
class NewFile {
 public:
  explicit NewFile(const std::string& path);
  ~NewFile();
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  int32_t error() const { return error_; }  // 0: it was made
  int16_t ReleaseFork();                    // open for reading and writing; the caller closes it

  // These answer an error code.
  int32_t Write(std::string_view bytes);  // at the end
  int32_t Complete();                     // brings all that it has to the disk, which takes the most time
  // After that, which it does itself where nobody has. `lock` is what LockToReplace answered.
  int32_t TakePlace(int lock = -1);

  int32_t JoinLog();  // instead: adds the contents to the file that is there, and goes on in it

 private:
  bool Open(const std::string& folder);
  int32_t Rename();
  int32_t CopyInto();
  void GoOnIn(int file);

  std::string target_;
  std::string path_;  // of its own, where it has one
  int32_t error_ = 0;
  int16_t fork_ = 0;
  bool isReplacing_ = false;
  bool isReleased_ = false;
  bool isComplete_ = false;
  bool isCopied_ = false;
};

// The name of a new file or a copy that isn't whole yet, before a number. Nobody sees it in its folder. Whoever makes a
// file shares a lock on it, so that what killed programs left can be told.
inline constexpr std::string_view kUnfinished = ".mintaro-copy-";
bool IsUnfinished(std::string_view name);

// ---- Files that the application still writes ----

// They take their place late: with Close and Flush, so that a save that ends too early leaves the old text whole. But
// whenever somebody could see a difference, SettleFiles is called. A file without an old text has nothing to lose, and
// takes its place each time. One that is written over an old text does so
enum class LookAt : uint8_t {
  kOthers,  // never, while other threads run, or other files are found or made;
  kLogs,    // while the process sleeps, when nothing was written for a second, or when the file is a minute old: then
            // it is a log, which must be seen while its program runs;
  kFile,    // when somebody asks for what `path` leads to, and it is this very file;
  kTree,    // when that is copied, moved or deleted, or the path leaves the library, for a plug-in, another program or
            // the debugger, and the file is there or in a folder there. The empty path stands for any.
};
// Answers when the next log has to be seen: until then, who sleeps needn't ask again.
Clock::Span SettleFiles(LookAt look, const std::string& path = {});
bool IsStillWritten(const std::string& path);  // one that hasn't taken its place

class UnsettledFile {
 public:
  virtual void Settle() = 0;                 // takes its place now, if it can
  virtual uint64_t CountWrites() const = 0;  // another number after each; 0: there is nothing to see yet

 protected:
  ~UnsettledFile() { Withdraw(); }
  void SettleLater(const std::string& path, int descriptor, bool hasOldText);
  void Withdraw();  // it needn't any more

 private:
  friend Clock::Span SettleFiles(LookAt, const std::string&);
  friend bool IsStillWritten(const std::string&);
  struct Sought;
  bool IsSeen(LookAt look, const Sought& sought);
  bool IsAt(const Sought& sought, bool orInside) const;
  Clock::Span BecomesLog();  // unless more is written

  std::string path_;
  int descriptor_ = -1;
  bool hasOldText_ = false;
  uint64_t writes_ = 0;  // when somebody last looked
  Clock::Span begun_{}, quietSince_{};
};

// An empty file of that name and a random number in the folder for temporary files, made for this caller alone: "Temp"
// may become "/tmp/Temp123".
std::string MakeTemporaryFile(std::string_view prefix, int32_t& error);  // closed; empty: it can't be made
int16_t OpenUnnamedFork(int32_t& error);                                 // the same without a name: it goes when closed
std::string TemporaryFolder();                                           // without a "/" at its end
}  // namespace qz
