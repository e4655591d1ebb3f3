// Pictures in every format, drawn, and as shapes; their last pages; and icons.
#include "graphics/pictutil.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  if (const DrawableRef picture = PictureFromBytes(bytes)) {
    picture->World();
    RuntimeUnlockObject(NewVectorPicture(*picture.get()));
  }
  // The last page, which others may have to be read for.
  const auto first = OpenImageFile(bytes);
  const auto last = first && first->info.count > 1 ? OpenImageFile(bytes, first->info.count) : nullptr;
  if (const DrawableRef pixels = last ? NewDrawablePane(last->info.width, last->info.height, 32) : DrawableRef())
    last->Read(GetGWorldPixMap(pixels->World()));
  ReadColorIcon(bytes);
  for (int32_t icon : {kSmallIcon, kLargeIcon}) ReadIcons({{}, bytes, bytes}, icon);
  return 0;
}
}  // namespace qz
