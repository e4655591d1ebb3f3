/*
 * Uses DockItem objects through the entry points that applications call: one item of the
 * application, whose drawing is read back from the display's icon, and one of a window, which is
 * closed while the item is still held.
 */
#include "ui/DockItem.h"

#include "graphics/RuntimeGraphics.h"
#include "qzruntime/ui/DockItem.h"
#include "support/ControlWindow.h"
#include "ui/application.h"

namespace qz {
namespace {
using DockItems = ControlWindow;

// Rows are 128 pixels of four bytes, so 60, 60 is at index 7740. Alpha is in the highest byte:
// 0xFFFF0000 is opaque red.
uint32_t PixelOf(const Icon& icon, int x, int y) {
  return reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(icon.get()))[y * 128 + x];
}

TEST_F(DockItems, DrawOnTheIcon) {
  const auto app = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(ApplicationClass())));
  const auto item = Object::Adopt(AppDockItemGetter(app.get(), 0));
  EXPECT_EQ(Object::Adopt(AppDockItemGetter(app.get(), 0)).get(), item.get());
  DockItemIconUpdate(item.get());
  EXPECT_FALSE(TheDisplay().GetIcon()) << "nobody has drawn";

  const auto graphics = Object::Adopt(DockItemIconGraphicsGetter(item.get(), 0));
  EXPECT_EQ(Object::Adopt(DockItemIconGraphicsGetter(item.get(), 0)).get(), graphics.get());
  ContextOf(graphics.get())->RGBForeColor({0xFFFF, 0, 0});
  // Covers 60, 60, but neither the corner nor 20, 20, where the program's own icon must remain.
  ContextOf(graphics.get())->FillRect({50, 50, 80, 80});
  DockItemIconUpdate(item.get());
  const Icon icon = TheDisplay().GetIcon();
  ASSERT_TRUE(icon);
  EXPECT_EQ(PixelOf(icon, 60, 60), 0xFFFF0000u);
  EXPECT_EQ(PixelOf(icon, 0, 0), 0u) << "one sees through the corner";
  EXPECT_NE(PixelOf(icon, 20, 20), 0u) << "of the program's icon";
  DockItemResetIcon(item.get());
  EXPECT_FALSE(TheDisplay().GetIcon());
}

TEST_F(DockItems, BelongToWindowsThatAreThere) {
  const auto item = Object::Adopt(WindowDockItemGetter(window, 0));
  EXPECT_EQ(Object::Adopt(WindowDockItemGetter(window, 0)).get(), item.get());
  const auto graphics = Object::Adopt(DockItemIconGraphicsGetter(item.get(), 0));
  // The references held here outlive the window, so the item isn't finalized yet, and its graphics
  // must still have a context.
  RuntimeCloseWindow(window);
  EXPECT_FALSE(WindowDockItemGetter(window, 0));
  DockItemIconUpdate(item.get());
  DockItemResetIcon(item.get());
  EXPECT_TRUE(ContextOf(graphics.get()));
}
}  // namespace
}  // namespace qz
