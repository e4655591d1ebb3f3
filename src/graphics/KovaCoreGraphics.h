// What texts need before the smooth renderer can show them.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace qz {
// In host order. Bytes that mean nothing in that encoding become U+FFFD, the replacement sign. Control characters of
// the old system's encodings become the signs that its fonts have for them; tabs and line ends stay.
std::u16string ToUniChars(std::string_view text, uint32_t encoding);
}  // namespace qz
