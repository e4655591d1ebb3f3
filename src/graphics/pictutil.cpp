#include "graphics/pictutil.h"

#include <cmath>

#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/Shapes2D.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/Pictures.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
constexpr size_t kBeforePICT = 512;  // in a file, of any content

class FilePages final : public DrawablePageProvider {
 public:
  FilePages(FolderItemRef item, int32_t count) : item_(std::move(item)), count_(count) {}
  int32_t CountPages() override { return count_; }
  DrawableRef Page(int32_t index) override { return LoadPicture(*item_, index); }

 private:
  const FolderItemRef item_;
  const int32_t count_;
};

DrawableRef Read(std::string_view bytes, int32_t index, int32_t& count) {
  const std::unique_ptr<ImageFile> image = OpenImageFile(bytes, index);
  if (!image)
    return bytes.size() > kBeforePICT && index <= 1 ? PictureFromPICT(std::string(bytes.substr(kBeforePICT)))
                                                    : DrawableRef();
  const ImageInfo& info = image->info;
  DrawableRef pixels = NewDrawablePane(info.width, info.height, info.depth);
  if (!pixels || !image->Read(GetGWorldPixMap(pixels->World()))) return {};
  pixels->PixelsChanged();
  pixels->horizontalResolution = info.horizontalResolution;
  pixels->verticalResolution = info.verticalResolution;
  count = info.count;
  return pixels;
}

// ---- What a PICT can say ----

bool IsPartlyOpaque(double opacity) { return opacity > 0 && opacity < 1; }

bool IsMacRoman(const string& text) {
  const string roman = ConvertText(text, text.Encoding(), kMacRoman);
  return ConvertText(roman, kMacRoman, text.Encoding()).Bytes() == text.Bytes();
}

bool CanBeRecorded(const Object2D& shape) {
  if (IsPartlyOpaque(shape.fill) || IsPartlyOpaque(shape.border)) return false;
  const bool isTurned = std::abs(std::remainder(shape.rotation, 2 * M_PI)) >= 0.001;
  if (shape.kind == ShapeKind::kString) {
    const string text(reinterpret_cast<const StringShape&>(shape).text);
    return !isTurned && (text.Encoding() == kUnknownEncoding || text.Encoding() == kASCII || IsMacRoman(text));
  }
  constexpr size_t kMostPoints = 4000;  // a wide border has twice as many
  if (shape.kind == ShapeKind::kObject2D || shape.kind == ShapeKind::kGroup) return true;
  if (shape.kind != ShapeKind::kPixmap) return OutlineOf(shape).size() <= kMostPoints;
  const Drawable* image = ImageOf(reinterpret_cast<const PixmapShape&>(shape).image);
  return !isTurned && !(image && image->Mask());
}

bool CanBeRecorded(const PictureContents& contents) {
  if (contents.pixels && contents.pixels->Mask()) return false;
  for (ShapeWalk walk(Instance<Object2D>(contents.objects), 128); const Object2D* shape = walk.Next();)
    if (!CanBeRecorded(*shape)) return false;
  return true;
}

bool KeepsResolution(const Drawable& image, const std::string& recording) {
  const auto info = GetPictInfo(recording);
  return info && info->horizontalResolution == image.horizontalResolution &&
         info->verticalResolution == image.verticalResolution;
}

bool HasShapes(const PictureContents& contents) {
  return contents.objects && !Instance<Group2D>(contents.objects)->items.empty();
}
}  // namespace

DrawableRef PictureFromBytes(std::string_view file) {
  int32_t count;
  return Read(file, 1, count);
}

DrawableRef LoadPicture(FolderItemImp& item, int32_t index) {
  const string bytes = ReadWhole(item);
  int32_t count = 1;
  DrawableRef picture = Read(bytes.Bytes(), index, count);
  if (picture && count > 1) picture->SetPages(std::make_unique<FilePages>(item.Clone(), count));
  return picture;
}

std::string pictureGetPicHandle(RuntimeObject* picture, bool flatten) try {
  const PictureContents contents = ContentsOf(picture);
  const std::string* own = contents.pixels ? contents.pixels->Recording() : nullptr;
  if (own && !flatten && !contents.pixels->Mask() && !contents.whiteIsTransparent && !HasShapes(contents) &&
      KeepsResolution(*contents.pixels, *own))
    return *own;

  DrawableRef flat;
  if (flatten || !CanBeRecorded(contents)) {
    flat = Flatten(picture, contents.width, contents.height);
    if (!flat) return {};
  }
  if (contents.width < 1 || contents.height < 1) return {};
  const Rect all = ToRect(0, 0, contents.width, contents.height);
  PictureRecorder recorder(all, PictureHResGetter(picture, 0), PictureVResGetter(picture, 0));
  auto context = std::make_unique<Graphics>(recorder.port());
  context->UseOldRenderer(true);  // so that texts stay texts
  if (flat) {
    context->StretchFromOffscreen(all, *flat.get(), all, false);
  } else if (const Object graphics = Object::Adopt(NewGraphics(std::move(context)))) {
    RuntimeGraphicsDrawPicture(graphics.get(), picture, 0, 0, contents.width, contents.height, 0, 0, contents.width,
                               contents.height);
    SetContext(graphics.get(), nullptr);
  }
  context.reset();
  return recorder.Close();
} catch (const std::bad_alloc&) {
  return {};
}

std::string WritePicture(RuntimeObject* picture, ImageFormat format) {
  const PictureContents contents = ContentsOf(picture);
  if (!CanWriteImages(format)) return {};
  const bool isPlain = contents.pixels && !contents.pixels->Mask() && !HasShapes(contents);
  const DrawableRef flat = isPlain ? DrawableRef(contents.pixels) : Flatten(picture, contents.width, contents.height);
  if (!flat || !flat->World()) return {};
  return WriteImage(format, GetGWorldPixMap(flat->World()), PictureHResGetter(picture, 0),
                    PictureVResGetter(picture, 0));
}
}  // namespace qz
