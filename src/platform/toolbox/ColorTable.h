// Tables of colours in resources. Whole entries count, however many the table claims to have.
//
//   0  seed    4  flags    6  number of entries, less 1    8  entries: number, red, green, blue; 2 bytes each
#pragma once
#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/ByteOrder.h"
#include "qzruntime/abi.h"

namespace qz {
struct ColorSpec {
  uint16_t value;
  RGBColor rgb;
};

inline std::vector<ColorSpec> ReadColorTable(std::string_view table) {
  constexpr size_t kHead = 8, kEntry = 8;
  if (table.size() < kHead) return {};
  const size_t claimed = size_t{LoadBig<uint16_t>(table.data() + 6)} + 1;
  std::vector<ColorSpec> colors(std::min(claimed, (table.size() - kHead) / kEntry));
  const char* at = table.data() + kHead;
  auto next = [&] { return LoadBig<uint16_t>(std::exchange(at, at + 2)); };
  for (ColorSpec& each : colors) {
    each.value = next();
    each.rgb.red = next(), each.rgb.green = next(), each.rgb.blue = next();
  }
  return colors;
}
}  // namespace qz
