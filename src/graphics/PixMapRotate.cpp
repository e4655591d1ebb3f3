// A turn is made of three shears: each moves all rows, or all columns, along themselves.
#include "graphics/PixMapRotate.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace qz {
namespace {
constexpr uint32_t kWhite = 0xFFFFFF, kWhole = 0x10000;

// How far a row or column moves: by whole pixels, and a part of each pixel goes one further.
struct Shift {
  explicit Shift(double offset) : pixels(static_cast<int32_t>(offset < 0 ? offset - 1 : offset)) {
    const double rest = offset - pixels;
    // So that what moves by nearly whole pixels stays sharp.
    part = rest < 0.0039 ? 0 : rest > 0.96 ? kWhole : static_cast<uint32_t>(rest * kWhole);
  }
  uint32_t PartOf(uint32_t pixel) const {
    const uint64_t redAndBlue = (uint64_t{pixel & 0xFF0000} << 16 | (pixel & 0xFF)) * part;
    const uint64_t green = uint64_t{pixel & 0xFF00} * part;
    return static_cast<uint32_t>((redAndBlue >> 32 & 0xFF0000) | (green >> 16 & 0xFF00) | (redAndBlue >> 16 & 0xFF));
  }

  int32_t pixels;
  uint32_t part;
};

struct Pixels {
  explicit Pixels(const PixMap& map)
      : first(map.baseAddr), stride(map.rowBytes / 4), side(map.bounds.right - map.bounds.left) {}
  uint32_t* Row(int32_t row) const { return first + row * stride; }

  uint32_t* const first;
  const ptrdiff_t stride;
  const int32_t side;
};

enum class Along { kRows, kColumns };

// The middle row or column stays, and each further one moves by `shear` more.
template <Along along>
void Shear(const Pixels& from, const Pixels& to, double shear, OutsidePixels outside) {
  const int32_t side = from.side;
  std::vector<Shift> shifts;
  shifts.reserve(static_cast<size_t>(side));
  for (int32_t line = 0; line < side; ++line) shifts.emplace_back((line - side * 0.5) * shear);

  for (int32_t y = 0; y < side; ++y) {
    uint32_t* const row = to.Row(y);
    for (int32_t x = 0; x < side; ++x) {
      const Shift& shift = shifts[static_cast<size_t>(along == Along::kRows ? y : x)];
      const int32_t at = (along == Along::kRows ? x : y) - shift.pixels;  // where it comes from
      auto pixelAt = [&](int32_t place) { return along == Along::kRows ? from.Row(y)[place] : from.Row(place)[x]; };
      if (at < 0 || at > side) {
        if (outside == OutsidePixels::kWhite) row[x] = kWhite;
        continue;
      }
      auto edge = [&](int32_t place) { return outside == OutsidePixels::kOwn ? pixelAt(place) : kWhite; };
      const uint32_t here = at < side ? pixelAt(at) : edge(side - 1), before = at > 0 ? pixelAt(at - 1) : edge(0);
      row[x] = here == before ? here : here - shift.PartOf(here) + shift.PartOf(before);
    }
  }
}
}  // namespace

void RotatePixMaps(const PixMap& source, const PixMap& target, double angle, OutsidePixels outside) {
  const Pixels from(source), to(target);
  auto turn = [&](double across, double down) {
    Shear<Along::kRows>(from, to, across, outside);
    Shear<Along::kColumns>(to, from, down, outside);
    Shear<Along::kRows>(from, to, across, outside);
  };
  auto takeBack = [&] {  // what has been turned is the next source
    for (int32_t y = 0; y < from.side; ++y) std::copy_n(to.Row(y), from.side, from.Row(y));
  };
  constexpr double kQuarter = std::numbers::pi / 2;
  double rest = std::remainder(angle, 4 * kQuarter);
  int quarters = 0;
  for (; std::abs(rest) >= kQuarter; ++quarters) {
    if (quarters) takeBack();
    const double sign = rest > 0 ? 1 : -1;
    turn(sign, -sign);
    rest -= sign * kQuarter;
  }
  if (quarters && std::abs(rest) < 0.0001) return;
  if (quarters) takeBack();
  const double half = std::tan(rest / 2);
  turn(half, -2 * half / (1 + half * half));
}
}  // namespace qz
