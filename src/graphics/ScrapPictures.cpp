// Pictures on their way to other programs and from them.
#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/Scrap.h"

namespace qz {
namespace {
// Both go through a Picture object. Empty: there was no picture.
std::string ToPNG(const std::string& data) {
  const Object picture = Object::Adopt(NewPicture(PictureFromPICT(data)));
  return picture ? WritePicture(picture.get(), ImageFormat::kPNG) : "";
}
std::string FromPNG(const std::string& image) {
  const Object picture = Object::Adopt(NewPicture(PictureFromBytes(image)));
  return picture ? pictureGetPicHandle(picture.get()) : "";
}

[[maybe_unused]] const bool isKnown = (pictureConversions = {ToPNG, FromPNG}, true);
}  // namespace
}  // namespace qz
