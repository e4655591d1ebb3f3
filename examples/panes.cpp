// A window of canvases that lie in each other, and another window beside it. Each event is printed as it arrives, and a
// canvas shows its last.
#include <string>
#include <utility>

#include "qzruntime/controls/Canvas.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "windows.h"

namespace {
// Shows which canvas or window receives an event, and in what order. CreateControls nests the
// three canvases of this table and stores each one in its entry, where PaneOf finds it again when
// an event arrives. Canvas handlers pass a text to Tell, which prints it, keeps it and asks for a
// repaint; Paint then draws the kept text. Window events go through TellWindow and are only
// printed.
struct Pane {
  const char* name;
  uint32_t color;
  Place place;
  // Null until CreateControls has added the canvas.
  RuntimeObject* canvas = nullptr;
  std::string last{};
  // Where the last press or drag was, in the form that At gives.
  std::string dragged{};
} panes[] = {{"Blue", 0x4060C0, {20, 20, 320, 220}},
             {"Green", 0x60B060, {40, 60, 280, 160}},
             {"Yellow", 0xF0D050, {60, 100, 240, 100}}};

// Begins with a space so that it can follow a word directly, as in "mouse up 3,4".
std::string At(int32_t x, int32_t y) { return " " + std::to_string(x) + "," + std::to_string(y); }

// The canvas has to be one of those stored in panes, since the search stops only at a match.
Pane& PaneOf(RuntimeObject* canvas) {
  Pane* pane = panes;
  while (pane->canvas != canvas) ++pane;
  return *pane;
}
// The text is stored before the repaint is asked for, so that Paint finds the new one. Paint
// itself mustn't call this, or every paint would ask for another.
void Tell(RuntimeObject* canvas, const std::string& event) {
  Pane& pane = PaneOf(canvas);
  Print(pane.name + (": " + event));
  pane.last = event;
  RuntimeControlInvalidate(canvas, 0);
}

void Paint(RuntimeObject* self, RuntimeObject* graphics) {
  const Pane& pane = PaneOf(self);
  graphicsForeColorSetter(graphics, 0, pane.color);
  // Positions 2 and 3 are the width and the height. They are asked for at each paint, as the size
  // can change.
  RuntimeGraphicsFillRect(graphics, 0, 0, ctlPosGetter(self, 2), ctlPosGetter(self, 3));
  graphicsForeColorSetter(graphics, 0, 0);
  RuntimeGraphicsDrawString(graphics, Text(pane.name + (": " + pane.last)), 8, 20, 0);
}

RuntimeClass* PaneClass() {
  RuntimeClass* made = Subclass("Pane", "Canvas", 0);
  On(made, "Paint", Paint);
  On(made, "MouseEnter", [](RuntimeObject* self) { Tell(self, "mouse enter"); });
  On(made, "MouseExit", [](RuntimeObject* self) { Tell(self, "mouse exit"); });
  On(made, "MouseMove", [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, "mouse move" + At(x, y)); });
  On(made, "MouseWheel", [](RuntimeObject* self, int32_t, int32_t, int32_t dx, int32_t dy) -> uint8_t {
    Tell(self, "mouse wheel" + At(dx, dy));
    return 1;
  });
  On(made, "MouseDown", [](RuntimeObject* self, int32_t x, int32_t y) -> uint8_t {
    // Told first, so that the press is printed ahead of any focus events that the next line
    // brings.
    Tell(self, "mouse down" + At(x, y));
    RuntimeSetFocus(self);
    PaneOf(self).dragged = At(x, y);
    return 1;  // so that it hears of the rest, wherever the mouse goes
  });
  On(made, "MouseDrag", [](RuntimeObject* self, int32_t x, int32_t y) {  // comes again while the mouse is still
    // Stores the new place and compares it with the old one: after a press at 5,5 a drag at 5,5 is
    // silent, and one at 6,5 is told.
    if (std::exchange(PaneOf(self).dragged, At(x, y)) != At(x, y)) Tell(self, "mouse drag" + At(x, y));
  });
  On(made, "MouseUp", [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, "mouse up" + At(x, y)); });
  On(made, "GotFocus", [](RuntimeObject* self) { Tell(self, "got focus"); });
  On(made, "LostFocus", [](RuntimeObject* self) { Tell(self, "lost focus"); });
  On(made, "KeyDown", [](RuntimeObject* self, stringStorage* key) -> uint8_t {
    // The key's first byte as a number: a Tab gives 9, the letter a gives 97.
    Tell(self, "key " + std::to_string(*CString(key)));
    return 0;  // now what it lies in is asked, and at last the window
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  RuntimeClass* paneClass = PaneClass();
  RuntimeObject* outer = nullptr;
  for (Pane& pane : panes) {
    pane.canvas = Add(window, paneClass, pane.name, pane.place,
                      {{"AcceptFocus", true},
                       {"AcceptTabs", true},
                       {"LockLeft", true},
                       {"LockTop", true},
                       {"LockRight", true},
                       {"LockBottom", true}});
    // Blue gets no parent, Green gets Blue, and Yellow gets Green, so the table has to run from
    // the outside in. A key pressed in Yellow is thus told by Green, Blue and the window as well.
    Set(pane.canvas, "Parent", outer);
    outer = pane.canvas;
  }
}

void TellWindow(RuntimeObject* window, const char* event) { Print(Take(windowTitleGetter(window, 0)) + ": " + event); }

RuntimeClass* WindowClass(const char* name) {
  RuntimeClass* made = Subclass(name, "Window", 0);
  On(made, "Activate", [](RuntimeObject* self) { TellWindow(self, "activate"); });
  On(made, "Deactivate", [](RuntimeObject* self) { TellWindow(self, "deactivate"); });
  On(made, "Moved", [](RuntimeObject* self) { TellWindow(self, "moved"); });
  On(made, "Resized", [](RuntimeObject* self) {
    TellWindow(self, "resized");
    for (const Pane& pane : panes)
      Print(std::string(pane.name) + " is" + At(ctlPosGetter(pane.canvas, 2), ctlPosGetter(pane.canvas, 3)));
  });
  On(made, "KeyDown", [](RuntimeObject* self, stringStorage* key) -> uint8_t {
    // A Tab is named because it would hardly show in the output. The joined text is a temporary
    // that lasts until the call is over.
    TellWindow(self, *CString(key) == '\t' ? "key Tab" : (std::string("key ") + CString(key)).c_str());
    return 0;
  });
  return made;
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    OpenWindow(WindowClass("Beside"), "Other", {700, 100, 200, 260});
    RuntimeClass* windowClass = WindowClass("PaneWindow");
    // Only this class gets the handler, so the window called Other has no canvases.
    On(windowClass, "CreateControls", CreateControls);
    OpenWindow(windowClass, "Panes", {100, 100, 360, 260}, {{"GrowIcon", true}});
  });
}
