/*
 * Joins the language's object to a DockTile, which it owns, and to a graphics object made when
 * first asked for. What is drawn goes to the tile's port, and is shown by UpdateNow until
 * ResetIcon restores the icon. An item without a tile makes no graphics, and both methods do
 * nothing.
 */
#include "ui/DockItem.h"

#include <utility>

#include "graphics/RuntimeGraphics.h"
#include "platform/toolbox/DockTile.h"
#include "qzruntime/ui/DockItem.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"

namespace qz {
namespace {
struct DockItem {
  RuntimeObject object;
  DockTile* tile;           // null: it belongs to nothing
  RuntimeObject* graphics;  // null until somebody asks
};
}  // namespace

ObjectDefinition* DockItemClass() {
  static ObjectDefinition* const definition =
      Define({.name = "DockItem",
              .objectSize = sizeof(DockItem),
              .initializer = Code<DockItemInitializer>(),
              .finalizer = Code<DockItemFinalizer>(),
              .properties = {Property<DockItemIconGraphicsGetter>("Graphics As Graphics")},
              .methods = {Method<DockItemResetIcon>("ResetIcon()"), Method<DockItemIconUpdate>("UpdateNow()")}});
  return definition;
}

// The object owns the tile from here on, and its finalizer deletes it.
RuntimeObject* NewDockItem(WindowRef window) {
  RuntimeObject* made = CreateInstance(DockItemClass());
  if (made) Instance<DockItem>(made)->tile = new DockTile(window);
  return made;
}

QZ_EXPORT void DockItemInitializer(RuntimeObject*) {}  // all fields begin as 0
QZ_EXPORT void DockItemFinalizer(RuntimeObject* object) {
  auto& item = *Instance<DockItem>(object);
  const Object graphics = Object::Adopt(std::exchange(item.graphics, nullptr));
  // Loses its context before the tile goes, because that draws into the tile's port.
  if (graphics) SetContext(graphics.get(), nullptr);  // the application may keep it
  delete std::exchange(item.tile, nullptr);
}

QZ_EXPORT RuntimeObject* DockItemIconGraphicsGetter(RuntimeObject* object, intptr_t) {
  if (!object) return FailedAssertion("DockItem", 0, "dockItem"), nullptr;
  auto& item = *Instance<DockItem>(object);
  if (item.tile && !item.graphics) item.graphics = NewGraphics(std::make_unique<Graphics>(item.tile->Port()));
  // The item keeps its own reference until it is finalized; the caller gets another.
  return RuntimeLockObject(item.graphics);
}

QZ_EXPORT void DockItemIconUpdate(RuntimeObject* object) {
  auto& item = *Instance<DockItem>(object);
  // Graphics are made just for items with a tile, so the tile needs no check here.
  if (item.graphics) item.tile->Show();
}
QZ_EXPORT void DockItemResetIcon(RuntimeObject* object) {
  if (DockTile* tile = Instance<DockItem>(object)->tile) tile->Restore();
}
}  // namespace qz
