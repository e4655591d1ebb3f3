// The application's resource file.
#include "platform/toolbox/Resources.h"

#include <sstream>

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::istringstream stream(std::string(reinterpret_cast<const char*>(data), size));
  ResourceFile file(stream);
  std::string copy;  // reads all that was found
  for (OSType type : {"SIZE"_type, "STR#"_type, "PICT"_type})
    for (int16_t id : {-1, 0, 128}) copy = file.Find(type, id).value_or("");
  for (int index = 0; index < 5; ++index) copy = file.FindString(128, index).value_or("");
  return 0;
}
}  // namespace qz
