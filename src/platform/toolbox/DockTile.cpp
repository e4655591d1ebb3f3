#include "platform/toolbox/DockTile.h"

#include <algorithm>
#include <span>

#include "platform/display/ThemeDrawing.h"

namespace qz {
namespace {
constexpr int kSize = 128, kProgramIcon = 16;  // points

std::span<uint32_t> PixelsOf(GrafPtr world) { return {GetGWorldPixMap(world).baseAddr, kSize * kSize}; }
std::span<uint32_t> PixelsOf(const Icon& icon) {
  return {reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(icon.get())), kSize * kSize};
}

uint32_t OnWhite(uint32_t pixel) { return (pixel & 0xFFFFFF) + (255 - (pixel >> 24)) * 0x010101; }
}  // namespace

DockTile::DockTile(WindowRef window)
    : isOfAll_(!window), frame_(GetWindowFrame(window)), drawn_(NewGWorld(32, {0, 0, kSize, kSize})) {
  Icon icon = TheDisplay().GetIcon();
  if (!icon) icon = theme::MakeProgramIcon(kSize / kProgramIcon);
  const std::span<uint32_t> pixels = PixelsOf(icon);
  icon_.assign(pixels.begin(), pixels.end());
  std::ranges::transform(icon_, std::back_inserter(onWhite_), OnWhite);
  std::ranges::copy(onWhite_, PixelsOf(Port()).begin());
}

// Where nobody has drawn, one sees through it as before.
void DockTile::Show() {
  const Icon icon(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kSize, kSize), DestroySurface());
  const std::span<const uint32_t> drawn = PixelsOf(Port());
  for (size_t i = 0; i < drawn.size(); ++i) {
    const uint32_t color = drawn[i] & 0xFFFFFF;
    PixelsOf(icon)[i] = color == onWhite_[i] ? icon_[i] : color | 0xFF000000;
  }
  cairo_surface_mark_dirty(icon.get());
  if (isOfAll_)
    TheDisplay().SetIcon(icon);
  else if (frame_)
    frame_->SetIcon(icon);
}

void DockTile::Restore() {
  std::ranges::copy(onWhite_, PixelsOf(Port()).begin());
  if (isOfAll_)
    TheDisplay().SetIcon(nullptr);
  else if (frame_)
    frame_->SetIcon(nullptr);
}
}  // namespace qz
