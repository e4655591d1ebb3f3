/*
 * Gives programs Screen objects that describe the screens. getScreen copies one entry of
 * GetScreens into a new object, and the properties read that copy, so an object keeps its numbers
 * even if the screens change later. The count is taken afresh on each call. HasScreen stands
 * before both functions: where there is no screen to ask, the count is 0 and getScreen returns
 * null.
 */
#include "system/screens.h"

#include "platform/toolbox/Windows.h"
#include "qzruntime/system/screens.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "ui/Dialog.h"

namespace qz {
namespace {
struct ScreenObject {
  RuntimeObject object;
  int32_t left, top, width, height, depth;
  int32_t availableLeft, availableTop, availableWidth, availableHeight;
};
ScreenObject* Fields(RuntimeObject* screen) { return Instance<ScreenObject>(screen); }

RuntimeObject* MakeScreenObject(const ScreenArea& screen) {
  RuntimeObject* made = CreateInstance(ScreenClass());
  if (!made) return nullptr;
  // The first area is the whole screen, the second the part that is available. The assignment
  // replaces the entire struct, so the object's header is copied back into itself; left out, it
  // would be zeroed. Sizes are differences: from 1920 to 3840 the width is 1920.
  const auto& [all, free] = screen;
  *Fields(made) = {.object = *made,
                   .left = all.left,
                   .top = all.top,
                   .width = all.right - all.left,
                   .height = all.bottom - all.top,
                   .depth = 32,
                   .availableLeft = free.left,
                   .availableTop = free.top,
                   .availableWidth = free.right - free.left,
                   .availableHeight = free.bottom - free.top};
  return made;
}
}  // namespace

ObjectDefinition* ScreenClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Screen",
              .objectSize = sizeof(ScreenObject),
              .properties = {Property<screenLeftGetter>("Left As Integer"), Property<screenTopGetter>("Top As Integer"),
                             Property<screenWidthGetter>("Width As Integer"),
                             Property<screenHeightGetter>("Height As Integer"),
                             Property<screenDepthGetter>("Depth As Integer"),
                             ReadOnlyField("AvailableLeft As Integer", QZ_FIELD(ScreenObject, availableLeft)),
                             ReadOnlyField("AvailableTop As Integer", QZ_FIELD(ScreenObject, availableTop)),
                             ReadOnlyField("AvailableWidth As Integer", QZ_FIELD(ScreenObject, availableWidth)),
                             ReadOnlyField("AvailableHeight As Integer", QZ_FIELD(ScreenObject, availableHeight))}});
  return definition;
}

// The order matters: GetScreens is called only if the dialog side says that asking is possible.
bool HasScreen() { return Dialog::CanAsk() && !GetScreens().empty(); }

QZ_EXPORT int32_t getScreenCount() { return HasScreen() ? static_cast<int32_t>(GetScreens().size()) : 0; }
QZ_EXPORT RuntimeObject* getScreen(int32_t index) {
  // Indexes start at 0, so with two screens 0 and 1 are valid, while -1 and 2 give null.
  if (index < 0 || index >= getScreenCount()) return nullptr;
  return MakeScreenObject(GetScreens()[static_cast<size_t>(index)]);
}

QZ_EXPORT int32_t screenLeftGetter(RuntimeObject* screen, intptr_t) { return Fields(screen)->left; }
QZ_EXPORT int32_t screenTopGetter(RuntimeObject* screen, intptr_t) { return Fields(screen)->top; }
QZ_EXPORT int32_t screenWidthGetter(RuntimeObject* screen, intptr_t) { return Fields(screen)->width; }
QZ_EXPORT int32_t screenHeightGetter(RuntimeObject* screen, intptr_t) { return Fields(screen)->height; }
QZ_EXPORT int32_t screenDepthGetter(RuntimeObject* screen, intptr_t) { return Fields(screen)->depth; }
}  // namespace qz
