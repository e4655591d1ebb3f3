// Whose files, folders and connections are. Another user of the machine must neither run code in an application nor
// hold it up: what may be his isn't used.
#pragma once
#include <sys/stat.h>
#include <unistd.h>

#include <string>

namespace qz {
// This user's, as the things by which his programs find each other must be.
inline bool IsOwn(const struct stat& file) { return file.st_uid == geteuid(); }

// Whether the file or folder belongs to this user, to root or to the executable's owner, and so does every folder and
// link on the way there. The folders around the executable are not in question: their owners could replace it, too.
// Nobody else can replace then what the path leads to. So what isn't there yet isn't trusted. The path is absolute.
// Standard error tells of what belongs to others.
bool IsTrusted(const std::string& path);

// Whether somebody else may have put the file or link there to get hold of what is saved: it lies in a folder like
// /tmp, where everybody may make files but delete only his own, and belongs neither to this user nor to the folder's
// owner. The system itself asks this only of who makes files, and not everywhere. `maker` owns what this user makes
// there: on some servers and mounted disks that is another number.
bool IsPlanted(const std::string& path, uid_t maker = geteuid());

// Whether a TCP connection leads to a process of this user or of root, or to another machine. Who has it in hand there
// counts, or until then who listens. Standard error tells of others.
bool IsTrustedConnection(int descriptor);

void TellRefused(const std::string& what, uid_t owner);  // once for each
}  // namespace qz
