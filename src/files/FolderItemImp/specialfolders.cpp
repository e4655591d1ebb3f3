/*
 * Finds the user's and the system's folders by number or by four letters, and moves items to a
 * trash. SpecialFolder looks the code up in one table, joins the place's base folder with its path
 * and makes the folder unless it is the system's. MoveToTrash first chooses a trash by the disk
 * the item is on, then writes a note and only then moves the item. Nothing is remembered between
 * calls: environment, settings file and disk are asked anew.
 */
#include "files/FolderItemImp/specialfolders.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/filework.h"
#include "platform/files.h"
#include "platform/ownership.h"
#include "platform/saving.h"
#include "platform/toolbox/OSType.h"
#include "strings/escapes.h"

namespace qz {
namespace {
// Without an absolute HOME the password entry of the real user decides, and without such an entry
// it is the root folder.
std::string HomeFolder() {
  const char* home = getenv("HOME");
  if (home && *home == '/') return home;
  const passwd* user = getpwuid(getuid());
  return user ? user->pw_dir : "/";
}
std::string BaseFolder(const char* variable, const char* fallback) {  // an empty or relative one doesn't count
  const char* folder = getenv(variable);
  return folder && *folder == '/' ? folder : HomeFolder() + fallback;
}
std::string ConfigFolder() { return BaseFolder("XDG_CONFIG_HOME", "/.config"); }
std::string DataFolder() { return BaseFolder("XDG_DATA_HOME", "/.local/share"); }

// As ~/.config/user-dirs.dirs says: XDG_MUSIC_DIR="$HOME/Music". What it doesn't name lies in the home folder.
std::string UserFolder(const std::string& name) {
  std::string found = HomeFolder() + (name == "DESKTOP" ? "/Desktop" : "");
  std::ifstream settings(ConfigFolder() + "/user-dirs.dirs");
  // Reads on to the last line, so of several valid entries for one name the last one wins.
  for (std::string line; std::getline(settings, line);) {
    std::string beginning = "XDG_" + name + "_DIR=\"";
    size_t end = line.rfind('"');
    // The name MUSIC gives a beginning of 15 characters. If the line ends there, its last quote is
    // at 14, which is less than 15, and the line is skipped.
    if (!line.starts_with(beginning) || end < beginning.size()) continue;
    std::string folder = line.substr(beginning.size(), end - beginning.size());
    if (folder.starts_with("$HOME")) folder = HomeFolder() + folder.substr(5);
    if (folder.starts_with('/')) found = folder;
  }
  return found;
}

// Climbs until it meets a folder that exists, then makes the missing ones on the way back down.
bool MakeFolder(const std::string& path) {  // with those around it; for its user alone
  if (IsFolder(path)) return true;
  return MakeFolder(FolderOf(path)) &&
         (mkdir(path.c_str(), 0700) == 0 || IsFolder(path));  // "folder/", or another made it
}

// ---- The trash ----

struct Trash {
  std::string path;  // its "files" and "info" are in there
  std::string top;   // notes are relative to it; empty: they aren't
};

// Uses lstat, which doesn't follow links: a link to a folder doesn't pass the S_ISDIR checks
// below.
bool Look(const std::string& path, struct stat& file) { return lstat(path.c_str(), &file) == 0; }

std::string OwnTrash() {
  std::string path = DataFolder() + "/Trash";
  MakeFolder(path);
  return path;
}

// On the disk that the item is on. Either its owner has made one for all, in which each user has a folder, or each user
// makes his own.
Trash TrashOnDisk(const std::string& item) {
  struct stat disk, file;
  std::string top = FolderOf(item);
  // Answers an empty Trash when the user's own one is on the same disk. Otherwise the loop climbs
  // as long as the parent has the same device number: from /media/stick/a/b.txt it goes to
  // /media/stick/a, then /media/stick, and stops there if /media is on another disk.
  if (!Look(top, disk) || (Look(OwnTrash(), file) && file.st_dev == disk.st_dev)) return {};
  while (top != "/" && Look(FolderOf(top), file) && file.st_dev == disk.st_dev) top = FolderOf(top);

  std::string user = std::to_string(geteuid()), common = top + "/.Trash";
  // The sticky bit keeps users from removing each other's folders in the common one. Without it
  // only the second path is tried.
  bool isCommonSafe = Look(common, file) && S_ISDIR(file.st_mode) && (file.st_mode & S_ISVTX);
  for (const std::string& path : {common + "/" + user, common + "-" + user}) {
    if (path.starts_with(common + "/") && !isCommonSafe) continue;
    // The result doesn't matter, as the folder may exist already. The check that follows decides.
    mkdir(path.c_str(), 0700);
    if (Look(path, file) && S_ISDIR(file.st_mode) && IsOwn(file)) return {path, top};
  }
  return {};
}
Trash TrashFor(const std::string& item) {
  Trash trash = item.empty() ? Trash() : TrashOnDisk(item);
  if (trash.path.empty()) trash.path = OwnTrash();
  return trash;
}

// ---- All folders ----

enum Base { kSystem, kHome, kConfig, kData, kCache, kUser, kTemporary, kTrash, kCurrent };
struct Place {
  uint32_t code;
  OSType letters;  // 0: it has none
  Base base;
  // For kUser this is no path but the name that UserFolder looks for in the settings.
  const char* path;  // in it
};
constexpr Place kPlaces[] = {
    {1000, "trsh"_type, kTrash, "/files"},
    {1001, "temp"_type, kTemporary, ""},
    {1002, "font"_type, kData, "/fonts"},
    {1003, "asup"_type, kData, ""},
    {1005, "strt"_type, kConfig, "/autostart"},
    {1006, "pref"_type, kConfig, ""},
    {1009, "desk"_type, kUser, "DESKTOP"},
    {1010, "docs"_type, kUser, "DOCUMENTS"},
    {1013, 0, kSystem, "/usr/local/share"},
    {1017, "sdat"_type, kUser, "PUBLICSHARE"},
    {1020, "cach"_type, kCache, ""},
    {1021, 0xB5646F63, kUser, "MUSIC"},
    {1022, "pdoc"_type, kUser, "PICTURES"},
    {1028, "root"_type, kSystem, "/"},
    {1030, 0, kUser, "TEMPLATES"},
    {1034, 0, kSystem, "/etc"},
    {1035, 0, kSystem, "/bin"},
    {1036, 0, kSystem, "/usr/bin"},
    {1037, 0, kSystem, "/sbin"},
    {1038, 0, kSystem, "/usr/sbin"},
    {1039, 0, kSystem, "/var"},
    {1040, 0, kSystem, "/var/log"},
    {1041, "cusr"_type, kHome, ""},
    {1042, "usrs"_type, kSystem, "/home"},
    {1043, 0, kSystem, "/media"},
    {1046, 0, kSystem, "/etc/xdg"},
    {1047, 0, kCurrent, ""},
};

std::string BaseOf(const Place& place, const std::string& item) {
  switch (place.base) {
    case kHome:
      return HomeFolder();
    case kConfig:
      return ConfigFolder();
    case kData:
      return DataFolder();
    case kCache:
      return BaseFolder("XDG_CACHE_HOME", "/.cache");
    case kTemporary:
      return TemporaryFolder();
    case kTrash:
      return TrashFor(item).path;
    case kCurrent: {
      std::error_code none;
      return std::filesystem::current_path(none).string();
    }
    default:
      return "";
  }
}
}  // namespace

bool HasDesktopFolder() { return IsFolder(UserFolder("DESKTOP")); }

std::string SpecialFolder(uint32_t code, const std::string& item) {
  for (const Place& place : kPlaces) {
    // Places without letters have 0 there, so a code of 0 must be kept from matching them.
    if (code != place.code && (code != place.letters || !code)) continue;
    std::string path = place.base == kUser ? UserFolder(place.path) : BaseOf(place, item) + place.path;
    // The system's folders are only looked for; the others are made when missing.
    bool isThere = place.base == kSystem ? IsFolder(path) : MakeFolder(path);
    std::error_code error;
    // If the link can't be resolved, the path becomes empty, which callers see as no such folder.
    if (std::filesystem::is_symlink(path, error))
      path = std::filesystem::canonical(path, error).string();  // as /bin is
    return isThere ? path : "";
  }
  return "";
}

// ---- Moving there ----

namespace {
std::string Note(const std::string& item, const Trash& trash) {
  // Also drops the slash behind the top: with /media/stick, 12 characters, the item
  // /media/stick/a/b.txt becomes a/b.txt. With an empty top the whole path stays.
  std::string path = item.substr(trash.top.empty() || trash.top == "/" ? trash.top.size() : trash.top.size() + 1);
  time_t now = time(nullptr);
  tm local{};
  char date[32];
  strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", localtime_r(&now, &local));
  return "[Trash Info]\nPath=" + EscapedPath(path) + "\nDeletionDate=" + date + "\n";
}
}  // namespace

int32_t MoveToTrash(const std::string& item) {
  Trash trash = TrashFor(item);
  std::string files = trash.path + "/files/", notes = trash.path + "/info/";
  if (!MakeFolder(trash.path + "/files") || !MakeFolder(trash.path + "/info")) return FileErrorFrom(errno);
  // The second item named a.txt becomes a.txt.2, and so on up to 9999.
  for (int number = 1; number < 10000; ++number) {
    std::string name = ShortNameOf(item);
    if (number > 1) name += "." + std::to_string(number);
    std::string noteName = notes + name + ".trashinfo";
    // The x makes fopen fail when the note exists, so creating it reserves the name, even against
    // another program that is trashing something at the same time.
    FILE* note = fopen(noteName.c_str(), "wxe");
    if (!note && errno == EEXIST) continue;
    if (!note) return FileErrorFrom(errno);
    bool isNoted = fputs(Note(item, trash).c_str(), note) >= 0;
    // fclose stands first so that the file is closed even when writing failed.
    isNoted = fclose(note) == 0 && isNoted;  // a full disk may tell only now

    int32_t error = isNoted ? MoveItem(item, files + name) : FileErrorFrom(errno);
    struct stat file;
    // A note must not stay without its item. After another error it stays if something did arrive
    // under that name.
    if (error == kNameIsTaken || !Look(files + name, file)) unlink(noteName.c_str());
    if (error != kNameIsTaken) return error;
  }
  return kNameIsTaken;
}
}  // namespace qz
