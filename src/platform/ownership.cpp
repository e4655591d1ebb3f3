#include "platform/ownership.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <pwd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <set>
#include <string_view>

#include "platform/process.h"

namespace qz {
namespace {
// Stands for all owners whom a container doesn't know, root outside of it among them, and for everybody on some
// servers. Then it counts who can make something there. Servers without owners let everybody do that and replace all:
// there the executable is no safer.
constexpr uid_t kUnknown = 65534;

// Who may write to a file can have linked it into a folder that is open to all.
bool MayBeLinkedByOthers(const struct stat& item, const struct stat& folder) {
  return S_ISREG(item.st_mode) && item.st_nlink > 1 && (item.st_mode & (S_IWGRP | S_IWOTH)) &&
         (folder.st_mode & S_IWOTH);
}

bool IsTrusted(const struct stat& item, const struct stat& folder) {
  struct stat executable;
  if (MayBeLinkedByOthers(item, folder)) return false;
  if (IsOwn(item) || item.st_uid == 0) return true;
  const bool isExecutables = stat("/proc/self/exe", &executable) == 0 && item.st_uid == executable.st_uid;
  if (item.st_uid != kUnknown) return isExecutables;
  if (folder.st_mode & S_IWOTH) return isExecutables && !(folder.st_mode & S_ISVTX);
  return !(folder.st_mode & S_IWGRP);
}
}  // namespace

bool IsTrusted(const std::string& path) {
  constexpr int kMostLinks = 40;  // as the system follows
  const std::string executable = ExecutablePath();
  std::string here, rest = path + '/';  // `here` has no links
  for (int links = 0; !rest.empty();) {
    const std::string name = rest.substr(0, rest.find('/'));
    rest.erase(0, name.size() + 1);
    if (name.empty() || name == ".") continue;
    if (name == "..") {
      here.resize(here.empty() ? 0 : here.rfind('/'));
      continue;
    }
    const std::string next = here + '/' + name;
    struct stat item, folder;
    if (lstat(next.c_str(), &item) != 0 || lstat((here + '/').c_str(), &folder) != 0) return false;
    if (!executable.starts_with(next + '/') && !IsTrusted(item, folder)) {
      TellRefused(next, item.st_uid);
      return false;
    }
    if (S_ISLNK(item.st_mode)) {
      std::error_code none;
      const std::string target = std::filesystem::read_symlink(next, none).string();
      if (target.starts_with('/')) here.clear();
      rest = target + '/' + rest;
      if (++links > kMostLinks) return false;
    } else {
      here = next;
    }
  }
  return true;
}

bool IsPlanted(const std::string& path, uid_t maker) {
  constexpr mode_t kOpenToAll = S_ISVTX | S_IWOTH;
  struct stat item, folder;
  return lstat(path.c_str(), &item) == 0 && !IsOwn(item) && item.st_uid != maker &&
         stat((path.substr(0, path.rfind('/') + 1) + ".").c_str(), &folder) == 0 &&
         (folder.st_mode & kOpenToAll) == kOpenToAll && item.st_uid != folder.st_uid;
}

// ---- Connections ----

namespace {
bool IsOnThisMachine(in_addr address) {
  if (ntohl(address.s_addr) >> 24 == IN_LOOPBACKNET) return true;
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return true;
  bool isFound = false;
  for (const ifaddrs* each = all; each; each = each->ifa_next)
    isFound |= each->ifa_addr && each->ifa_addr->sa_family == AF_INET &&
               reinterpret_cast<const sockaddr_in*>(each->ifa_addr)->sin_addr.s_addr == address.s_addr;
  freeifaddrs(all);
  return isFound;
}

// One end of a connection, as the system's tables show it: "0100007F:3649", or with 24 digits more where a program
// listens for both kinds of addresses.
struct End {
  in_addr_t address;
  uint32_t port;
  bool operator==(const End&) const = default;
};
std::optional<End> EndFrom(std::string_view digits, uint32_t port) {
  constexpr std::string_view kAny = "000000000000000000000000", kOldKind = "0000000000000000FFFF0000";
  const std::string_view before = digits.substr(0, digits.size() - 8);
  if (!before.empty() && before != kAny && before != kOldKind) return {};
  return End{static_cast<in_addr_t>(strtoul(digits.data() + before.size(), nullptr, 16)), port};
}

// Nobody has a connection in hand that its listener hasn't accepted yet: the tables name root then.
std::optional<uid_t> UserOf(const End& end, const End& other) {
  std::optional<uid_t> listener;
  for (const char* table : {"/proc/net/tcp", "/proc/net/tcp6"}) {
    std::ifstream lines(table);
    for (std::string line; std::getline(lines, line);) {
      char local[33], remote[33];
      unsigned localPort, remotePort, state, user;
      unsigned long inode;
      if (sscanf(line.c_str(), "%*d: %32[0-9A-F]:%X %32[0-9A-F]:%X %X %*X:%*X %*X:%*X %*X %u %*d %lu", local,
                 &localPort, remote, &remotePort, &state, &user, &inode) != 7)
        continue;
      const auto here = EndFrom(local, localPort);
      if (here == end && EndFrom(remote, remotePort) == other && inode) return user;
      const bool listens = state == TCP_LISTEN && (here == end || here == End{INADDR_ANY, end.port});
      if (listens && !listener) listener = user;
    }
  }
  return listener;
}
}  // namespace

bool IsTrustedConnection(int descriptor) {
  sockaddr_in here{}, there{};
  socklen_t size = sizeof here, otherSize = sizeof there;
  if (getsockname(descriptor, reinterpret_cast<sockaddr*>(&here), &size) != 0 ||
      getpeername(descriptor, reinterpret_cast<sockaddr*>(&there), &otherSize) != 0)
    return false;
  if (!IsOnThisMachine(there.sin_addr)) return true;
  const End end{there.sin_addr.s_addr, ntohs(there.sin_port)}, other{here.sin_addr.s_addr, ntohs(here.sin_port)};
  const auto user = UserOf(end, other);
  const bool isTrusted = user && (*user == 0 || *user == geteuid());
  if (user && !isTrusted) TellRefused("Port " + std::to_string(end.port), *user);
  return isTrusted;
}

void TellRefused(const std::string& what, uid_t owner) {
  static auto& told = *new std::set<std::string>;
  if (!told.insert(what).second) return;
  const passwd* user = getpwuid(owner);
  const std::string name = user ? user->pw_name : std::to_string(owner);
  const std::string why = owner == geteuid() ? "may have been put there by others" : "belongs to " + name;
  fprintf(stderr, "%s %s, so it isn't used.\n", what.c_str(), why.c_str());
}
}  // namespace qz
