// Where on earth the system's clock stands.
#pragma once
#include <cstdint>

namespace qz {
// The language's times, local seconds since 1904, and the system's, seconds since 1970 in GMT.
int64_t LocalFromSystemTime(int64_t time);
int64_t SystemTimeFromLocal(int64_t local);

// How far the zone's clocks are ahead of GMT then. The hour that comes twice in autumn is taken for the first one.
int32_t ZoneOffset(int64_t time);
int32_t SecondsAheadOfGMT(int64_t local);
}  // namespace qz
