// Files as the system has them: by path, with the error codes that the language knows.
#pragma once
#include <sys/types.h>

#include <cstdint>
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
  mode_t unlockedMode = 0;  // of a locked file: 0777 of its mode before; 0: not known
  bool operator==(const FileAttributes&) const = default;
};
FileAttributes ReadAttributes(const std::string& path);  // of a symbolic link: its own, which are these values
FileAttributes ReadAttributes(int descriptor);
bool WriteAttributes(const std::string& path, const FileAttributes& attributes);
bool WriteAttributes(int descriptor, const FileAttributes& attributes);

// By FolderItem.Locked, or any program that leaves nobody the right to write. The superuser could write all the same:
// he is to ask here.
bool IsWriteProtected(const struct stat& file);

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
int16_t EnterFork(int descriptor, int32_t& error);  // takes over what open() answered; 0: nothing that can be used
int32_t CloseFork(int16_t fork);
void GoOnIn(int16_t fork, int descriptor);  // with another file, opened for reading and writing; the caller closes that
int DescriptorOf(int16_t fork);             // -1 once it is closed
Access AccessOf(int16_t fork);              // this and the next: of one that is open
bool HasPositions(int16_t fork);            // unlike pipes and terminals
std::string PathHeldAlone(int descriptor);  // by which it was opened; empty: not for this process alone
bool IsOpen(const struct stat& file);       // by this process

// Whether a program, also another one, has this database or virtual volume open: it would go on with a file that nobody
// finds. Of other files only what this process has open for itself alone. What can't be read is free.
bool IsHeldAlone(const std::string& path);
bool IsHeldAlone(int descriptor);  // the same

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

// Where these are the same before and after, the blocks between have been, too.
struct DatabaseState {
  std::string header{};        // empty: it is no database
  bool isHalfChanged = false;  // somebody is at work, or was killed
};
inline DatabaseState (*findDatabaseState)(int file) = [](int) { return DatabaseState(); };  // until the engine tells

void WriteAtEnd(int16_t fork);  // wherever the end is by then: others may write there, too

// At a place in a file: all of it, or an error.
int32_t ReadAt(int descriptor, char* to, size_t count, uint64_t at);
int32_t WriteAt(int descriptor, std::string_view bytes, uint64_t at);

// Takes the room for a longer file. Where there is too little, it stays as it was.
int32_t Lengthen(int descriptor, off_t from, off_t to);
}  // namespace qz
