// ExportPicture: the user chooses a format and a file.
#include "files/FileIO/fileTypes.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/pictutil.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "ui/FileDialog.h"

namespace qz {
namespace {
struct Format {
  const char *name, *extension, *others, *typeName;
  OSType type;
  std::optional<ImageFormat> image;  // none: PICT
};
constexpr Format kFormats[] = {{"PNG", "png", "", "image/png", "PNGf"_type, ImageFormat::kPNG},
                               {"JPEG", "jpg", "jpeg", "image/jpeg", "JPEG"_type, ImageFormat::kJPEG},
                               {"TIFF", "tif", "tiff", "image/tiff", "TIFF"_type, ImageFormat::kTIFF},
                               {"BMP", "bmp", "", "image/bmp", "BMPf"_type, ImageFormat::kBMP},
                               {"PICT", "pict", "pct", "picture", "PICT"_type, {}}};

bool CanWrite(const Format& format) { return !format.image || CanWriteImages(*format.image); }
FileTypeChoice ChoiceOf(const Format& format) { return {format.name, format.extension, format.others}; }
}  // namespace

QZ_EXPORT uint8_t exportPicture(RuntimeObject* picture) {
  if (!picture) return RaiseNilObject();
  const Object held(picture);
  FileDialogSpec spec{.kind = FileDialogSpec::kSave, .prompt = "Export Image As:", .suggestedName = "Untitled Image"};
  const Format* chosen = nullptr;  // the first, unless the name says otherwise
  for (const Format& each : kFormats) {
    if (!CanWrite(each)) continue;
    if (!chosen) chosen = &each;
    spec.types.push_back(ChoiceOf(each));
  }
  const std::optional<std::string> path = AskForFile(spec, nullptr);
  const FolderItemRef item = path ? FolderItemImp::NewFromSystemPath(*path) : nullptr;
  if (!item) return false;
  for (const Format& each : kFormats)
    if (CanWrite(each) && HasExtension(string(*path, kUTF8), ChoiceOf(each).Extensions())) chosen = &each;
  std::string data = chosen->image ? WritePicture(picture, *chosen->image) : pictureGetPicHandle(picture);
  if (!chosen->image && !data.empty()) data.insert(0, 512, '\0');
  return SavePicture(*item, data, chosen->typeName, chosen->type);
}
}  // namespace qz
