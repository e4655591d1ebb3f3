#include "ui/mouseCursor.h"

#include <array>
#include <utility>

#include "platform/toolbox/Resources.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/mouseCursor.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"
#include "ui/ClassLib/window.h"
#include "ui/application.h"
#include "ui/eventLayer.h"

namespace qz {
// ---- The class ----

namespace {
struct CursorObject {
  RuntimeObject object;
  MouseCursor* cursor;  // owned; null: none
};

RuntimeObject* SharedCursor(SystemCursor which) {
  static std::array<RuntimeObject*, static_cast<size_t>(SystemCursor::kInvisible) + 1> made;
  RuntimeObject*& cursor = made[static_cast<size_t>(which)];
  if (!cursor) cursor = NewMouseCursor(GetCursor(which));
  return RuntimeLockObject(cursor);
}
}  // namespace

ObjectDefinition* MouseCursorClass() {
  static ObjectDefinition* const definition =
      Define({.name = "MouseCursor", .objectSize = sizeof(CursorObject), .finalizer = Code<mouseCursorDestructor>()});
  return definition;
}
QZ_EXPORT void mouseCursorDestructor(RuntimeObject* cursor) {
  delete std::exchange(Instance<CursorObject>(cursor)->cursor, nullptr);
}

RuntimeObject* NewMouseCursor(const MouseCursor& cursor) {
  RuntimeObject* made = CreateInstance(MouseCursorClass());
  if (made) Instance<CursorObject>(made)->cursor = new MouseCursor(cursor);
  return made;
}
MouseCursor CursorOf(RuntimeObject* mouseCursor) {
  const MouseCursor* cursor = mouseCursor ? Instance<CursorObject>(mouseCursor)->cursor : nullptr;
  return cursor ? *cursor : nullptr;
}

QZ_EXPORT RuntimeObject* getArrowCursor() { return NewMouseCursor(GetCursor(SystemCursor::kArrow)); }
QZ_EXPORT RuntimeObject* getIBeamCursor() { return NewMouseCursor(GetCursor(SystemCursor::kIBeam)); }
QZ_EXPORT RuntimeObject* getWatchCursor() { return NewMouseCursor(GetCursor(SystemCursor::kWatch)); }

// ---- The module ----

ObjectDefinition* CursorsModule() {
  static ObjectDefinition* const definition =
      Define({.name = "_Cursors",
              .properties = {Property<GetHandOpenCursor>("HandOpen As MouseCursor"),
                             Property<GetHandClosedCursor>("HandClosed As MouseCursor"),
                             Property<GetFingerPointerCursor>("FingerPointer As MouseCursor"),
                             Property<GetEastWestCursor>("ArrowEastWest As MouseCursor"),
                             Property<GetNorthSouthCursor>("ArrowNorthSouth As MouseCursor"),
                             Property<GetNorthEastSouthWestCursor>("ArrowNortheastSouthwest As MouseCursor"),
                             Property<GetNorthWestSouthEastCursor>("ArrowNorthwestSoutheast As MouseCursor"),
                             Property<GetAllDirectionsCursor>("ArrowAllDirections As MouseCursor"),
                             Property<GetSplitterEastWestCursor>("SplitterEastWest As MouseCursor"),
                             Property<GetSplitterNorthSouthCursor>("SplitterNorthSouth As MouseCursor"),
                             Property<GetStandardPointerCursor>("StandardPointer As MouseCursor"),
                             Property<GetTheIBeamCursor>("IBeam As MouseCursor"),
                             Property<GetWaitCursor>("Wait As MouseCursor"),
                             Property<GetMagLargeCursor>("MagnifyLarger As MouseCursor"),
                             Property<GetMagSmallCursor>("MagnifySmaller As MouseCursor"),
                             Property<GetInvisibleCursor>("InvisibleCursor As MouseCursor")},
              .methods = {Method<ShowMouseCursor>("Show()"), Method<HideMouseCursor>("Hide()")}});
  return definition;
}
QZ_EXPORT RuntimeObject* GetCursorsClass(RuntimeObject*, intptr_t) {
  static RuntimeObject* const module = CreateInstance(CursorsModule());
  return RuntimeLockObject(module);
}

#define QZ_CURSOR(getter, which) \
  QZ_EXPORT RuntimeObject* getter(RuntimeObject*, intptr_t) { return SharedCursor(SystemCursor::which); }
QZ_CURSOR(GetHandOpenCursor, kOpenHand)
QZ_CURSOR(GetHandClosedCursor, kClosedHand)
QZ_CURSOR(GetFingerPointerCursor, kPointingHand)
QZ_CURSOR(GetEastWestCursor, kLeftRight)
QZ_CURSOR(GetNorthSouthCursor, kUpDown)
QZ_CURSOR(GetNorthEastSouthWestCursor, kRisingDiagonal)
QZ_CURSOR(GetNorthWestSouthEastCursor, kFallingDiagonal)
QZ_CURSOR(GetAllDirectionsCursor, kAllDirections)
QZ_CURSOR(GetSplitterEastWestCursor, kSplitLeftRight)
QZ_CURSOR(GetSplitterNorthSouthCursor, kSplitUpDown)
QZ_CURSOR(GetStandardPointerCursor, kArrow)
QZ_CURSOR(GetTheIBeamCursor, kIBeam)
QZ_CURSOR(GetWaitCursor, kWatch)
QZ_CURSOR(GetMagLargeCursor, kMagnifyLarger)
QZ_CURSOR(GetMagSmallCursor, kMagnifySmaller)
QZ_CURSOR(GetInvisibleCursor, kInvisible)
QZ_CURSOR(GetCopyCursor, kCopy)
QZ_CURSOR(GetShortcutCursor, kAlias)
QZ_CURSOR(GetNotAllowedCursor, kNotAllowed)
#undef QZ_CURSOR

QZ_EXPORT void ShowMouseCursor(RuntimeObject*) { ShowCursor(); }
QZ_EXPORT void HideMouseCursor(RuntimeObject*) { HideCursor(); }

// ---- From resources ----

MouseCursor GetCustomCursor(int16_t id) {
  const MouseCursor cursor = ReadCursor(Get1Resource("CURS"_type, id).value_or(""));
  return cursor ? cursor : GetCursor(SystemCursor::kArrow);
}

// A black and white one may also lie in any other file that is open.
QZ_EXPORT RuntimeObject* resourceForkGetCursor(RuntimeObject* fork, int32_t id) {
  auto read = [&](RuntimeObject* from, const char* type) {
    return string::Adopt(resourceForkGetResource(from, string(type).storage(), id));
  };
  const auto all = Object::Adopt(appResourceForkGetter(nullptr, 0));
  MouseCursor cursor = ReadColorCursor(read(fork, "crsr").Bytes());
  if (!cursor) cursor = ReadCursor(read(fork, "CURS").Bytes());
  if (!cursor) cursor = ReadCursor(read(all.get(), "CURS").Bytes());
  return cursor ? NewMouseCursor(cursor) : nullptr;
}

// ---- Under the mouse ----

void SubPane::setMouseCursor(const MouseCursor& cursor) {
  cursor_ = cursor;
  UpdateMouseCursor();
}

bool SubPane::ChangeCursor(int x, int y) {
  for (auto each = children_.rbegin(); each != children_.rend(); ++each) {
    SubPane* child = *each;
    if (child->IsHit(x, y) && child->ChangeCursor(x, y)) return true;
  }
  EstablishCursor(cursor_);
  return cursor_ != nullptr;
}

static bool ChangeCursorUnderMouse() {
  SubPane* asked = GetCaptureMouse();
  if (!asked) {
    if (const MouseCursor everywhere = CursorOf(ApplicationMouseCursor())) return EstablishCursor(everywhere), true;
    Window* window = Window::UnderMouse();
    if (!window || !window->IsActive()) return false;
    asked = window;
  }
  const Point place = asked->ToLocal(GetGlobalMouse());
  return asked->ChangeCursor(place.h, place.v);
}

void UpdateMouseCursor() {
  if (IsFrontProcess() && !ChangeCursorUnderMouse()) SetCursorArrow();
}
}  // namespace qz
