// clip: writes a film of a second, in which the sun goes over the sea.
#include "support/Clip.h"

#include <cmath>
#include <iostream>

int main() {
  std::cout << MakeClip(320, 180, 25, 25, [](uint32_t picture, uint32_t x, uint32_t y) -> uint32_t {
    const double along = picture / 24.0;
    const double fromSun = std::hypot(x - (40 + 240 * along), y - (110 - 80 * std::sin(along * 3.14)));
    if (y > 130) return 0x1D4E89 + (y + picture) % 12 / 6 * 0x101010;
    return fromSun < 22 ? 0xFFD166 : 0x9BD1E5 - 0x010100 * (y / 4);
  });
}
