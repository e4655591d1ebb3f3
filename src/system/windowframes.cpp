#include "qzruntime/system/windowframes.h"

#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/ThemeWindows.h"
#include "qzruntime/graphics/RuntimeGraphics.h"

namespace qz {
namespace {
struct Kind {
  ThemeWindow::Frame frame;
  bool hasBoxes;
};
const Kind& KindOf(int32_t frameType) {
  static constexpr Kind kKinds[] = {{ThemeWindow::kTitled, true},    // document
                                    {ThemeWindow::kTitled, false},   // movable modal
                                    {ThemeWindow::kTitled, false},   // modal
                                    {ThemeWindow::kFloating, true},  // floating
                                    {ThemeWindow::kLine, false},     // plain
                                    {ThemeWindow::kLine, false},     // shadowed
                                    {ThemeWindow::kTitled, true},    // rounded
                                    {ThemeWindow::kFloating, true},  // global floating
                                    {ThemeWindow::kLine, false},     // sheet
                                    {ThemeWindow::kTitled, true},    // metal
                                    {ThemeWindow::kLine, false}};    // drawer
  const auto index = static_cast<uint32_t>(frameType);
  return kKinds[index < std::size(kKinds) ? index : 0];
}

// Its own part of the content's size, or all of it in that size.
void DrawBackdrop(RuntimeObject* graphics, RuntimeObject* backdrop, const Rect& content, bool isStretched) {
  const int32_t width = content.right - content.left, height = content.bottom - content.top;
  const PictureContents picture = ContentsOf(backdrop);
  const int32_t partWidth = std::min(picture.width, width), partHeight = std::min(picture.height, height);
  RuntimeGraphicsDrawPicture(graphics, backdrop, content.left, content.top, isStretched ? width : partWidth,
                             isStretched ? height : partHeight, 0, 0, partWidth, partHeight);
}
}  // namespace

QZ_EXPORT void SystemGetWindowMetrics(RuntimeObject*, int32_t frameType, int32_t* captionHeight, int32_t* borderWidth,
                                      int32_t* borderHeight) {
  const Rect widths = GetThemeWindowWidths(KindOf(frameType).frame);
  *captionHeight = widths.top;
  *borderWidth = widths.left;
  *borderHeight = widths.bottom;
}

QZ_EXPORT RuntimeObject* SystemDrawWindow(RuntimeObject*, stringStorage* title, int32_t width, int32_t height,
                                          int32_t frameType, uint8_t minBox, uint8_t maxBox, uint8_t closeBox, uint8_t,
                                          RuntimeObject* backDrop, uint8_t stretchBackDrop, uint32_t pictureFillColor) {
  if (width < 0 || height < 0 || std::max(width, height) > INT16_MAX) return nullptr;
  const Kind& kind = KindOf(frameType);
  const Rect widths = GetThemeWindowWidths(kind.frame);
  const DrawableRef image =
      NewDrawablePane(width + widths.left + widths.right, height + widths.top + widths.bottom, 32);
  const Object drawing = Object::Adopt(image ? NewGraphics(image->getGraphics()) : nullptr);
  if (!drawing) return nullptr;
  Graphics& graphics = *ContextOf(drawing.get());
  graphics.RGBForeColor(ToRGBColor(pictureFillColor));
  graphics.FillRect(ToRect(0, 0, image->Width(), image->Height()));

  const Rect content = ToRect(widths.left, widths.top, width, height);
  const string text = string(title).GetUTF8String();
  if (graphics.BeginDrawing())
    DrawThemeWindow(content, {.frame = kind.frame,
                              .title = std::string(text.Bytes()),
                              .closeBox = kind.hasBoxes && closeBox,
                              .collapseBox = kind.hasBoxes && minBox,
                              .zoomBox = kind.hasBoxes && maxBox});
  if (backDrop) DrawBackdrop(drawing.get(), backDrop, content, stretchBackDrop);
  return NewPicture(image);
}
}  // namespace qz
