// Where on earth the system's clock stands.
#pragma once
#include <cstdint>

namespace qz {
int32_t SecondsAheadOfGMT();  // now: daylight saving time counts
}
