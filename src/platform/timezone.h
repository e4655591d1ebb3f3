// Where on earth the system's clock stands.
#pragma once
#include <cstdint>

namespace qz {
// The language's times, local seconds since 1904, and the system's, seconds since 1970 in GMT.
int64_t LocalFromSystemTime(int64_t time);
int64_t SystemTimeFromLocal(int64_t local);
int32_t SecondsAheadOfGMT(int64_t local);  // then: daylight saving time counts
}  // namespace qz
