#include "graphics/Graphics.h"

namespace qz {
__attribute__((weak)) void Graphics::FrameRect(const Rect&) {}
__attribute__((weak)) void Graphics::PaintRect(const Rect&) {}
__attribute__((weak)) void Graphics::FillRect(const Rect&) {}
__attribute__((weak)) void Graphics::EraseRect(const Rect&) {}
__attribute__((weak)) void Graphics::InvertRect(const Rect&) {}
__attribute__((weak)) void Graphics::HighlightRect(const Rect&) {}
__attribute__((weak)) void Graphics::FrameRoundRect(const Rect&, int32_t, int32_t) {}
__attribute__((weak)) void Graphics::FillRoundRect(const Rect&, int32_t, int32_t) {}
__attribute__((weak)) void Graphics::FrameOval(const Rect&) {}
__attribute__((weak)) void Graphics::FillOval(const Rect&) {}
__attribute__((weak)) void Graphics::LineTo(int32_t, int32_t) {}
__attribute__((weak)) void Graphics::Line(int32_t, int32_t) {}
__attribute__((weak)) void Graphics::DrawPolygon(std::span<const Place>, bool) {}
__attribute__((weak)) RGBColor Graphics::getPixel(int32_t, int32_t) { return {}; }
__attribute__((weak)) void Graphics::setPixel(int32_t, int32_t, const RGBColor&) {}
__attribute__((weak)) void Graphics::DrawStandardIcon(Icon, int32_t, int32_t, int32_t, int32_t) {}

__attribute__((weak)) void Graphics::DrawString(const string&, int32_t, int32_t, const Rect*) {}
__attribute__((weak)) int32_t Graphics::StringWidth(const string&) { return 0; }
__attribute__((weak)) int32_t Graphics::FontAscent() { return 0; }
__attribute__((weak)) int32_t Graphics::FontDescent() { return 0; }
__attribute__((weak)) int32_t Graphics::FontLeading() { return 0; }
__attribute__((weak)) int32_t Graphics::FontHeight() { return 0; }
__attribute__((weak)) int32_t Graphics::GetStringDirection(const string&) { return -1; }
__attribute__((weak)) uint32_t Graphics::GetDefaultEncoding() const { return kUnknownEncoding; }
__attribute__((weak)) void Graphics::DrawWrapText(const string&, const Rect&, Alignment) {}
__attribute__((weak)) int32_t Graphics::GetWrapHeight(const string&, int32_t) { return 0; }
}  // namespace qz
