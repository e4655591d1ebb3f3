// Pictures in every format, drawn, and as shapes; and icons.
#include "graphics/pictutil.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  if (const DrawableRef picture = PictureFromBytes(bytes)) {
    picture->World();
    RuntimeUnlockObject(NewVectorPicture(*picture.get()));
  }
  ReadColorIcon(bytes);
  for (int32_t icon : {kSmallIcon, kLargeIcon}) ReadIcons({{}, bytes, bytes}, icon);
  return 0;
}
}  // namespace qz
