// The language's Graphics objects, for the library's own code: Paint events, pictures, printers, the plug-in host.
#pragma once
#include <functional>

#include "graphics/Graphics.h"
#include "runtime/ObjectModel/Event.h"

namespace qz {
struct RuntimeGraphics {
  RuntimeObject object;
  std::shared_ptr<Graphics>* context;   // owned; while there is none, the object draws nothing
  const Rect* painted;                  // what a Paint event draws with it; null: all of the context's pane
  int32_t copies, firstPage, lastPage;  // of a print job
};

ObjectDefinition* GraphicsClass();

RuntimeObject* NewGraphics(std::unique_ptr<Graphics> context);  // for the caller; null without memory
// Gives it another context, or none: an application may keep the object for longer than there is something to draw on.
void SetContext(RuntimeObject* graphics, std::shared_ptr<Graphics> context);
Graphics* ContextOf(RuntimeObject* graphics);  // null: it has none
// For drawing that calls the application, which may release the object and its picture meanwhile.
std::shared_ptr<Graphics> HoldContextOf(RuntimeObject* graphics);

// Where the object's (0, 0) lies for its context: at the top left of the pane, or of what a Paint event draws.
Place OffsetOf(RuntimeObject* graphics);

// Calls paint with an object that draws through the context, there alone: it has that corner and that size. Afterwards
// it draws nothing any more.
void LendGraphics(Graphics& context, const Rect& place, const std::function<void(RuntimeObject*)>& paint);

// Fires a Paint event of a window or a canvas, which lies there in the context: on the screen, a picture or a page. The
// application's Graphics has that corner and that size, begins with the usual settings, and draws nowhere else.
void FirePaint(const Event<void(RuntimeObject*)>& paint, RuntimeObject* object, Graphics& context, Rect place);

// One direction, across or down, in which a part of a picture is drawn.
struct PictureSpan {
  int64_t place, length;                            // where it goes
  int64_t part, partLength;                         // what of the picture
  [[nodiscard]] bool CutTo(int32_t pictureLength);  // leaves out what lies outside the picture; false: all of it
  // Then, of what 16 bits can't place, the pixels that no port shows. The offset is that of the pane.
  void CutToPort(int32_t offset);

 private:
  void Keep(int64_t from, int64_t until);  // of the part's pixels; they stay where they are
};
}  // namespace qz
