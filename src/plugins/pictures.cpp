// Drawing, pictures and sounds for plug-ins.
#include "qzruntime/plugins/pictures.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <map>

#include "graphics/RuntimeGraphics.h"
#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/ByteOrder.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "system/sound.h"

namespace qz {
namespace {
// The class is checked before ContextOf, so an object of another class gives null instead of being
// read as a Graphics.
Graphics* DrawingOf(RuntimeObject* graphics) {  // null: it draws nothing, or is none
  return ObjectIsa(graphics, GraphicsClass()) ? ContextOf(graphics) : nullptr;
}
Drawable* PixelsOf(RuntimeObject* picture) {  // null: it has no image, or is none
  return ObjectIsa(picture, PictureClass()) ? ImageOf(picture) : nullptr;
}
// Being weak, it doesn't keep the Graphics alive; once that is gone, drawPicturePrimitive draws
// nothing.
WeakReference selected;  // the Graphics of drawPicturePrimitive
}  // namespace

// ---- Graphics ----

QZ_EXPORT void KOVAGetGraphicsOrigin(RuntimeObject* graphics, int32_t* horizontal, int32_t* vertical) {
  const Graphics* drawing = DrawingOf(graphics);
  // Without a drawing the origin is told as 0, 0, so the outputs are set in either case.
  const Place origin = drawing ? drawing->State().origin : Place{};
  if (horizontal) *horizontal = origin.h;
  if (vertical) *vertical = origin.v;
}
QZ_EXPORT void KOVASetGraphicsOrigin(RuntimeObject* graphics, int32_t horizontal, int32_t vertical) {
  // This is 536870912; even three such values add up to less than 2^31.
  constexpr int32_t kFarthest = 1 << 29;  // others add places to it
  if (Graphics* drawing = DrawingOf(graphics))
    drawing->SetOrigin(std::clamp(horizontal, -kFarthest, kFarthest), std::clamp(vertical, -kFarthest, kFarthest));
}

QZ_EXPORT void KOVAGetGraphicsFontStyle(RuntimeObject* graphics, KOVAgraphicsStyle* style) {
  const Graphics* drawing = DrawingOf(graphics);
  if (!drawing || !style) return;
  const DrawingState& state = drawing->State();
  // What style->font held is released, so the field must be initialized before the call. The new
  // string's reference belongs to the caller.
  RemoveReference(std::exchange(style->font, string(state.textFont).Detach()));
  style->size = state.textSize;
  style->color = ToColor(state.foreColor);
  style->bold = (state.textFace & kBold) != 0;
  style->italic = (state.textFace & kItalic) != 0;
  style->underline = (state.textFace & kUnderline) != 0;
  style->zero = 0;
}
QZ_EXPORT void KOVASetGraphicsStyle(RuntimeObject* graphics, const KOVAgraphicsStyle* style) {
  Graphics* drawing = DrawingOf(graphics);
  if (!drawing || !style) return;
  // An empty font name keeps the current font, whereas size, colour and face are set in any case.
  if (const string font(style->font); !font.empty()) drawing->TextFont(font);
  drawing->TextSize(style->size);
  drawing->RGBForeColor(ToRGBColor(style->color));
  // The face is replaced as a whole: a style with bold alone also ends italic and underline.
  drawing->TextFace(static_cast<uint8_t>((style->bold ? kBold : 0) | (style->italic ? kItalic : 0) |
                                         (style->underline ? kUnderline : 0)));
}

QZ_EXPORT void SelectGraphics(RuntimeObject* graphics) {
  // Anything that can't be drawn to clears the choice rather than leaving the former one.
  selected = DrawingOf(graphics) ? WeakReference(graphics) : WeakReference();
}
QZ_EXPORT void* KOVAGraphicsDC(RuntimeObject*) { return nullptr; }

QZ_EXPORT void drawPicturePrimitive(RuntimeObject* picture, const KOVArect* rect, uint8_t transparent) {
  Drawable* pixels = PixelsOf(picture);
  Graphics* drawing = selected ? ContextOf(selected.get()) : nullptr;
  if (!pixels || !drawing || !rect) return;
  // The plug-in's rectangle is relative to the Graphics. With an offset of 10 across and 20 down,
  // one that begins at left 5, top 5 is drawn from left 15, top 25.
  const Place corner = OffsetOf(selected.get());
  const Rect target = OffsetRect({rect->top, rect->left, rect->bottom, rect->right}, corner.h, corner.v);
  drawing->StretchFromOffscreen(target, *pixels, ToRect(0, 0, pixels->Width(), pixels->Height()), transparent);
}

// ---- Pictures out of pixels ----

namespace {
// One row. The compiler makes a few instructions of each pixel; those of three bytes are read as four, but the last.
template <class Convert>
void ConvertRow(const uint8_t* from, uint32_t* to, int32_t width, int32_t pixelBytes, Convert convert) {
  // A four-byte read of a three-byte pixel reaches into the next one, so for the last it would
  // pass the end of the row. With a width of 3, the loop reads bytes 0 to 3 and 3 to 6, and bytes
  // 6 to 8 are put together singly. The width must be at least 1.
  const int32_t whole = pixelBytes == 4 ? width : width - 1;
  for (int32_t x = 0; x < whole; ++x) to[x] = convert(LoadLittle<uint32_t>(from + ptrdiff_t{x} * pixelBytes));
  if (whole == width) return;
  const uint8_t* last = from + ptrdiff_t{whole} * 3;
  to[whole] = convert(static_cast<uint32_t>(last[0] | last[1] << 8 | last[2] << 16));
}

void ConvertRow(const uint8_t* from, uint32_t* to, int32_t width, int32_t format) {
  switch (format) {
    case kPixelsRGB:
      // The bytes 11 22 33, followed by 44 of the next pixel, are read as 0x44332211, swapped to
      // 0x11223344 and shifted to 0x00112233, which drops the neighbour's byte.
      return ConvertRow(from, to, width, 3, [](uint32_t bytes) { return __builtin_bswap32(bytes) >> 8; });
    case kPixelsBGR:
      return ConvertRow(from, to, width, 3, [](uint32_t bytes) { return bytes; });
    case kPixelsXRGB:
      // The bytes 00 11 22 33 are read as 0x33221100 and swapped to 0x00112233.
      return ConvertRow(from, to, width, 4, [](uint32_t bytes) { return __builtin_bswap32(bytes); });
    default:
      // These formats have the bytes of a little-endian pixel already, so a row can be copied
      // whole.
      if constexpr (std::endian::native == std::endian::little)
        memcpy(to, from, static_cast<size_t>(width) * 4);
      else
        ConvertRow(from, to, width, 4, [](uint32_t bytes) { return bytes; });
  }
}

// Calls fill(row, y) for each row of a new picture.
template <class Fill>
RuntimeObject* NewFilledPicture(int32_t width, int32_t height, Fill fill) {
  const DrawableRef made = NewDrawablePane(width, height, 32, false);
  if (!made) return nullptr;
  const PixMap pixels = GetGWorldPixMap(made->World());
  // baseAddr counts in pixels of 32 bits, so the stride in bytes is divided by 4: at 64 bytes a
  // row, row 2 starts 32 pixels in.
  for (int32_t y = 0; y < height; ++y) fill(pixels.baseAddr + ptrdiff_t{y} * (pixels.rowBytes / 4), y);
  return NewPicture(made);
}

// What a plug-in has given goes at the end of the call: the record and what it points to.
struct Given {
  void* record;
  void* data;
  bool isOurs;
  // Both are released with free, so a plug-in may give only what malloc or its relatives
  // allocated.
  ~Given() {
    if (isOurs) free(data), free(record);
  }
};
}  // namespace

QZ_EXPORT RuntimeObject* KOVABuildPictureFromBuffer(int32_t width, int32_t height, int32_t format, const void* buffer,
                                                    int32_t rowBytes) {
  const int64_t pixelBytes = format == kPixelsRGB || format == kPixelsBGR ? 3 : 4;
  // A row must hold all its pixels: 5 of three bytes need 15, so a rowBytes of 12 is refused, as
  // is a negative one. pixelBytes has 64 bits so that the product can't overflow.
  if (!buffer || width < 1 || height < 1 || format < kPixelsRGB || format > kPixelsBGRX ||
      width * pixelBytes > rowBytes)
    return nullptr;
  return NewFilledPicture(width, height, [&](uint32_t* row, int32_t y) {
    ConvertRow(static_cast<const uint8_t*>(buffer) + ptrdiff_t{y} * rowBytes, row, width, format);
  });
}

QZ_EXPORT RuntimeObject* KOVABuildPictureFromGWorld(KOVAgworld* image, uint8_t give) {
  if (!image) return nullptr;
  // Made before the checks below, so a given image is freed even when it is refused.
  const Given given{image, image->pixels, give != 0};
  if (!image->pixels || image->width < 1 || image->height < 1 || image->width * int64_t{4} > image->rowBytes)
    return nullptr;
  return NewFilledPicture(image->width, image->height, [&](uint32_t* row, int32_t y) {
    memcpy(row, reinterpret_cast<const char*>(image->pixels) + ptrdiff_t{y} * image->rowBytes,
           static_cast<size_t>(image->width) * 4);
  });
}

namespace {
// A null pointer or a length of 0 or less gives empty text.
std::string BytesIn(const DataHandle& data) {
  return data.bytes && data.length > 0 ? std::string(static_cast<const char*>(data.bytes), data.length) : std::string();
}
}  // namespace

QZ_EXPORT RuntimeObject* KOVABuildPictureFromPicHandle(DataHandle* picture, uint8_t give) {
  if (!picture) return nullptr;
  const Given given{picture, picture->bytes, give != 0};
  return NewPicture(PictureFromPICT(BytesIn(*picture)));
}
QZ_EXPORT RuntimeObject* KOVABuildSoundFromHandle(DataHandle* sound, uint8_t give) {
  if (!sound) return nullptr;
  const Given given{sound, sound->bytes, give != 0};
  // The sound gets a copy of the bytes, which it can share and keep after the plug-in's handle is
  // freed.
  return CreateSoundFromHandle(std::make_shared<const std::string>(BytesIn(*sound)));
}

QZ_EXPORT RuntimeObject* KOVABuildPictureFromPictureDescription(const KOVApictureDescription* description,
                                                                uint8_t give) {
  // give concerns the handle, not the description, which stays the caller's. For an unknown form
  // the handle isn't touched either.
  if (!description) return nullptr;
  if (description->form == kPicturePICT)
    return KOVABuildPictureFromPicHandle(static_cast<DataHandle*>(description->handle), give);
  if (description->form == kPictureGWorld)
    return KOVABuildPictureFromGWorld(static_cast<KOVAgworld*>(description->handle), give);
  return nullptr;
}

// ---- What a picture is made of ----

namespace {
// The handle of a description points to one of the last two fields, so an entry must stay where it
// is while locked. A std::map doesn't move its entries when others come or go.
struct LockedImage {
  DrawableRef image;  // null: it isn't locked
  int32_t locks = 0;
  KOVAgworld pixels{};
  DataHandle recorded{};
};
std::map<Drawable*, LockedImage>& LockedImages() {
  static auto& images = *new std::map<Drawable*, LockedImage>;
  return images;
}

int32_t FormOf(Drawable& image) { return image.Recording() ? kPicturePICT : kPictureGWorld; }
}  // namespace

QZ_EXPORT uint8_t KOVALockPictureDescription(RuntimeObject* picture, KOVApictureDescription* description,
                                             int32_t form) {
  Drawable* image = PixelsOf(picture);
  // Checked before the map is touched, so a refused lock leaves no entry behind. A form of 0
  // accepts either kind.
  if (!image || !description || (form && form != FormOf(*image))) return 0;
  LockedImage& locked = LockedImages()[image];
  // Locks nest: the first takes a reference to the image, and the unlock that brings the count
  // back to 0 drops it with the entry.
  if (!locked.locks++) locked.image = DrawableRef(image);
  // Filled in anew at each lock. Descriptions from earlier locks of the same image point to the
  // same entry and so see the new values, too.
  if (const std::string* recorded = image->Recording()) {
    locked.recorded = {const_cast<char*>(recorded->data()), static_cast<int32_t>(recorded->size())};
  } else {  // perhaps since the last lock
    const PixMap pixels = GetGWorldPixMap(image->World());
    locked.pixels = {pixels.baseAddr, pixels.rowBytes, image->Width(), image->Height()};
  }
  void* const handle = image->Recording() ? static_cast<void*>(&locked.recorded) : &locked.pixels;
  *description = {FormOf(*image),  handle,         image->Width(),
                  image->Height(), image->Depth(), static_cast<uint8_t>(pictureTransparentGetter(picture, 0))};
  return 1;
}
QZ_EXPORT void lockPictureDescription(RuntimeObject* picture, KOVApictureDescription* description) {
  KOVALockPictureDescription(picture, description, kPictureNone);
}
QZ_EXPORT void unlockPictureDescription(RuntimeObject* picture) {
  Drawable* image = PixelsOf(picture);
  const auto locked = LockedImages().find(image);
  if (!image || locked == LockedImages().end()) return;
  // Told at each unlock, not just the last, as the plug-in may have written to the pixels. It
  // comes before the erasing, which gives up the reference to the image.
  if (!image->Recording()) image->PixelsChanged();
  if (!--locked->second.locks) LockedImages().erase(locked);
}

QZ_EXPORT RuntimeObject* KOVAGetPictureMask(RuntimeObject* picture, int32_t create) {
  const Drawable* image = PixelsOf(picture);
  // Without create, a picture that has no mask answers null and the getter isn't called.
  return image && (create || image->Mask()) ? pictureMaskGetter(picture, 0) : nullptr;
}
QZ_EXPORT void KOVAPictureClearCache(RuntimeObject* picture) {
  if (Drawable* image = PixelsOf(picture)) image->ClearCache();
}
}  // namespace qz
