// Four letters as one number, the first in the highest byte: "SIZE"_type. They name kinds of resources, questions about
// the system, file types.
#pragma once
#include <cstddef>
#include <cstdint>

namespace qz {
using OSType = uint32_t;

consteval OSType operator""_type(const char* letters, size_t length) {
  if (length != 4) throw "a type has four letters";
  OSType type = 0;
  for (size_t i = 0; i < 4; ++i) type = type << 8 | static_cast<unsigned char>(letters[i]);
  return type;
}
}  // namespace qz
