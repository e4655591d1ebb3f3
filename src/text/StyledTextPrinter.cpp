/*
 * Draws a styled text piece by piece into a graphics object. NewStyledTextPrinter locks the
 * graphics and puts the text into an AtsuEdit that belongs to the printer. Each block then sets
 * that edit's bounds, draws, and cuts what was drawn from its front, so the edit holds just the
 * remainder. Once a block has drawn all that was left, EOF is true and further blocks return at
 * once.
 */
#include "text/StyledTextPrinter.h"

#include <algorithm>
#include <utility>

#include "graphics/RuntimeGraphics.h"
#include "qzruntime/text/StyledTextPrinter.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"

namespace qz {
namespace {
struct StyledTextPrinter {
  RuntimeObject object;
  RuntimeObject* graphics;
  int32_t width;
  uint8_t isAtEnd;
  AtsuEdit* edit;  // what is left to draw; owned. Null in an object that the application made with New
};

// The rest of a cut paragraph keeps its directions by invisible marks: one for the first letter, which directs the
// whole, and one for the last, which directs numbers and punctuation behind it.
void RemoveStart(AtsuEdit& edit, uint32_t count) {
  // This and the direction below are read before the deletion, while the text in front of the cut
  // still stands.
  const char16_t last = DirectionMarkAfter(edit.GetUnicodeText(0, count));
  const bool isRightToLeft = edit.IsRightToLeft(count);
  const char16_t first = isRightToLeft ? u'\u200F' : u'\u200E';
  edit.DeleteText(0, count);
  // No marks are needed if the rest alone already runs in the paragraph's direction and the last
  // mark would only repeat the first.
  if (!last || (last == first && edit.IsRightToLeft(0) == isRightToLeft)) return;
  edit.SetSelection(0, 0);
  edit.InsertUnicodeText(std::u16string{first, last});
}
}  // namespace

ObjectDefinition* StyledTextPrinterClass() {
  static ObjectDefinition* const definition =
      Define({.name = "StyledTextPrinter",
              .objectSize = sizeof(StyledTextPrinter),
              .finalizer = Code<StyledTextDestructor>(),
              .properties = {Property<styledPrinterEOF>("EOF As Boolean"),
                             Field<styledPrinterWidthSetter>("Width As Integer", QZ_FIELD(StyledTextPrinter, width))},
              .methods = {Method<styledPrinterDrawBlock>("DrawBlock(x As Integer, y As Integer, height As Integer)")}});
  return definition;
}

Object NewStyledTextPrinter(RuntimeObject* graphics, int32_t width, const AtsuEdit::Part& text) {
  Object made = Object::Adopt(CreateInstance(StyledTextPrinterClass()));
  if (!made) return made;
  auto* printer = Instance<StyledTextPrinter>(made.get());
  RuntimeLockObject(graphics);
  printer->graphics = graphics;
  printer->edit = new AtsuEdit;
  // Comes after the edit is made, since the setter passes the width on only to an edit that
  // exists.
  styledPrinterWidthSetter(made.get(), 0, width);
  printer->edit->ReplacePart(0, 0, text);
  return made;
}

QZ_EXPORT void StyledTextDestructor(RuntimeObject* object) {
  auto* printer = Instance<StyledTextPrinter>(object);
  delete std::exchange(printer->edit, nullptr);
  RuntimeUnlockObject(std::exchange(printer->graphics, nullptr));
}

QZ_EXPORT uint8_t styledPrinterEOF(RuntimeObject* object, intptr_t) {
  return Instance<StyledTextPrinter>(object)->isAtEnd;
}

QZ_EXPORT void styledPrinterWidthSetter(RuntimeObject* object, intptr_t, int32_t width) {
  auto* printer = Instance<StyledTextPrinter>(object);
  printer->width = width;
  // A width of 0 or less wraps at 1 pixel, and a huge one stays below kNoWrap. The field keeps the
  // number as given, which the block's bounds use.
  if (printer->edit) printer->edit->SetWrapWidth(std::clamp(width, 1, AtsuEdit::kNoWrap - 1));
}

QZ_EXPORT void styledPrinterDrawBlock(RuntimeObject* object, int32_t x, int32_t y, int32_t height) {
  auto* printer = Instance<StyledTextPrinter>(object);
  if (printer->isAtEnd) return;
  if (!printer->graphics) return FailedAssertion("ATSUEditControl", 0, "obj and obj->dest");
  Graphics* context = ContextOf(printer->graphics);
  if (!context || !printer->edit) return;
  if (!context->BeginDrawing()) SetPort(nullptr);  // what is hidden shows nothing, but the text goes on
  const Place offset = OffsetOf(printer->graphics), origin = context->State().origin;
  AtsuEdit& edit = *printer->edit;
  // Added up in 64 bits, as an x near INT32_MAX plus an offset would overflow 32.
  edit.SetBounds(ToRect(int64_t{x} + offset.h - origin.h, int64_t{y} + offset.v - origin.v, printer->width, height));
  const uint32_t drawn = edit.DrawBlock();
  // Compared before the cut, which changes the length. An empty text ends at its first block, as 0
  // == 0.
  printer->isAtEnd = drawn == edit.GetTextLength();
  if (!printer->isAtEnd) RemoveStart(edit, drawn);
}
}  // namespace qz
