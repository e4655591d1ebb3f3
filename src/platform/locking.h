// The one way to open a file and lock it: for databases, resources that are saved, and the files of a Mutex.
//
// Locks are flock()'s. They belong to the open file, so that two of one process exclude each other too, and end when it
// is closed, however the process ends.
#pragma once
#include <fcntl.h>
#include <sys/file.h>
#include <sys/types.h>

#include <cstdint>
#include <string>

#include "platform/clock.h"

struct stat;

namespace qz {
// As open(), with a lock on the file: LOCK_EX for oneself alone, LOCK_SH beside others that have the same. Whoever held
// it until now may have put another file in its place or deleted it: what is answered had the lock while `path` named
// it. -1 and errno: it failed; EWOULDBLOCK when others kept it locked for longer than `patience`.
//
// Who may only read a file can lock it all the same, and keep it locked. Saves and logs pass over that when their
// patience ends, and go on without a lock. But he may have opened it when he could write, or keep a writer's lock from
// being seen: such a file isn't replaced, the new contents go into it. For a database all count: two programs could
// write to it.
//
// A disk without locks has no other owner that could be asked for: there the file is opened all the same.
enum class Readers : uint8_t { kCount, kPass };
int OpenLocked(const std::string& path, int flags, int lock, Clock::Span patience = Clock::Span(0),
               Readers readers = Readers::kCount, mode_t mode = 0600);

constexpr Clock::Span kWhileOthersSave = std::chrono::milliseconds(200);  // a save locks the old file for a moment

// Flags for what others may have made: without O_NONBLOCK a pipe would hold up the program until somebody opens its
// other end.
constexpr int kOpening = O_CLOEXEC | O_NOCTTY | O_NONBLOCK;

// Whether somebody who may write to the file has it locked for himself alone. If nobody has, others share it until the
// descriptor is closed: that should be at once, while OpenLocked still has patience.
bool IsLockedAlone(int descriptor);

bool IsPassedOver(int descriptor);  // whether others have what OpenLocked answered for LOCK_EX locked

void FreeLocks();  // all that this process has taken: it ends, but not at once

bool IsSameFile(const struct stat& a, const struct stat& b);
bool IsInside(const std::string& folder, const struct stat& outer);  // or it is that folder; by whatever path
bool Names(const std::string& path, int descriptor);  // whether the open file is the one there; links are followed
}  // namespace qz
