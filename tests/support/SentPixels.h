// How many pixels of windows the X server has been given since the start, sent or in shared memory.
#pragma once
#include <cstdint>

int64_t CountSentPixels();
