#include "platform/toolbox/Script.h"
#include "strings/KOVAstring.h"

namespace qz {
__attribute__((weak)) uint32_t FontNameToEncoding(std::string_view) { return kUnknownEncoding; }
__attribute__((weak)) uint32_t FontScript() { return kMacRoman; }
}  // namespace qz
