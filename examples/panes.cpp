// A window of nested panes, and another one beside it. Each event is printed as it arrives, and a pane shows its last.
//
//   panes             for the user to try
//   panes seen.png    does by itself what the script below says, and leaves a picture
#include <cstring>
#include <string>

#include "compiled.h"
#include "controls/RuntimeControl.h"
#include "graphics/Graphics.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"
#include "ui/SubPane.h"
#include "ui/eventLayer.h"

namespace {
using namespace qz;

void Print(const std::string& who, const std::string& event) { script::Print(who + ": " + event); }
std::string At(int x, int y) { return " " + std::to_string(x) + "," + std::to_string(y); }

// ---- A pane: what its control shows, and what the user does with it ----

struct Look {
  const char* name;
  uint32_t color;
  Rect bounds;
} constexpr kLooks[] = {{"Blue", 0x4060C0, {20, 20, 240, 340}},
                        {"Green", 0x60B060, {60, 40, 220, 320}},
                        {"Yellow", 0xF0D050, {100, 60, 200, 300}}};

class ColoredPane : public SubPane {
 public:
  ColoredPane(SubPane* owner, const Look& look) : SubPane(owner, 0, look.bounds), look_(look) {}

  void Tell(const std::string& event) {
    Print(look_.name, event);
    last_ = event;
    InvalidatePane();
  }

  void Redraw(Graphics& graphics) override {
    graphics.RGBForeColor(ToRGBColor(look_.color));
    graphics.FillRect(Bounds());
    graphics.RGBForeColor(ToRGBColor(0));
    if (GetFocusPane() == this) graphics.FrameRect(Bounds());
    graphics.DrawString(string((look_.name + (": " + last_)).c_str()), Bounds().left + 8, Bounds().top + 20);
  }

  bool HandleClick(int x, int y, int) override {
    Tell("mouse down" + At(x, y));
    SetFocus();
    CaptureMouse(this);  // so that it hears of the rest, wherever the mouse goes
    dragged_ = {ToCoordinate(y), ToCoordinate(x)};
    return true;
  }
  void HandleMouseDrag(int x, int y) override {  // comes again and again, also while the mouse is still
    const Point place{ToCoordinate(y), ToCoordinate(x)};
    if (place != std::exchange(dragged_, place)) Tell("mouse drag" + At(x, y));
  }
  void HandleMouseUp(int x, int y) override { Tell("mouse up" + At(x, y)); }

  bool AcceptFocus() const override { return true; }
  void GainedFocus() override { Tell("got focus"); }
  void LostFocus() override { Tell("lost focus"); }
  bool HandleKeyPress(char character, int, int) override {
    Tell("key " + std::to_string(character));
    return false;  // now the pane around it is asked, and at last the window
  }
  void OnSize() override { Tell("resized to" + At(Width(), Height())); }

 private:
  const Look look_;
  std::string last_;
  Point dragged_{};
};

// ---- Their control, and the windows, as compiled code has them ----

ColoredPane& PaneOf(RuntimeObject* control) {
  return static_cast<ColoredPane&>(*Instance<RuntimeControl>(control)->pane);
}

RuntimeClass* PaneClass() {
  RuntimeClass* made = Subclass("ColoredPane", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new ColoredPane(control->parentPane, kLooks[control->index]);
  });
  On(made, "MouseEnter", [](RuntimeObject* self) { PaneOf(self).Tell("mouse enter"); });
  On(made, "MouseExit", [](RuntimeObject* self) { PaneOf(self).Tell("mouse exit"); });
  On(made, "MouseMove", [](RuntimeObject* self, int32_t x, int32_t y) { PaneOf(self).Tell("mouse move" + At(x, y)); });
  On(made, "MouseWheel", [](RuntimeObject* self, int32_t, int32_t, int32_t dx, int32_t dy) -> uint8_t {
    PaneOf(self).Tell("mouse wheel" + At(dx, dy));
    return 1;
  });
  return made;
}

RuntimeObject *panes, *other;
void PrintWindow(RuntimeObject* self, const char* event) { Print(self == other ? "Other window" : "Window", event); }

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("PaneWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    other ? WindowMove(self, 100, 100, 360, 260) : WindowMove(self, 700, 100, 200, 260);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "Activate", [](RuntimeObject* self) { PrintWindow(self, "activate"); });
  On(made, "Deactivate", [](RuntimeObject* self) { PrintWindow(self, "deactivate"); });
  On(made, "Resized", [](RuntimeObject* self) { PrintWindow(self, "resized"); });
  On(made, "Moved", [](RuntimeObject* self) { PrintWindow(self, "moved"); });
  On(made, "KeyDown", [](RuntimeObject* self, stringStorage* key) -> uint8_t {
    PrintWindow(self, (std::string("key ") + (*CString(key) == '\t' ? "Tab" : CString(key))).c_str());
    return 0;
  });
  return made;
}

RuntimeObject* OpenWindow(RuntimeClass* itsClass, const char* name) {
  RuntimeObject* window = RuntimeNewObject(itsClass);
  stringStorage* title = Literal(name);
  windowTitleSetter(window, 0, title);
  RuntimeUnlockString(title);
  WindowDefaultConstructor(window);
  windowPosSetter(window, 0, other ? 100 : 700);  // now that it has been placed by itself
  windowPosSetter(window, 1, 100);
  return window;
}

void AddPanes(RuntimeObject* window) {
  RuntimeClass* paneClass = PaneClass();
  for (int32_t i = 0; i < 3; ++i) {
    RuntimeObject* object = WindowAllocateObject(window, paneClass);
    auto* control = Instance<RuntimeControl>(object);
    control->index = i;
    control->bounds = kLooks[i].bounds;
    control->visible = control->enabled = 1;
    control->lockLeft = control->lockTop = control->lockRight = control->lockBottom = 1;
    stringStorage* name = Literal("Pane");
    WindowAddControl(window, name, object);
    RuntimeUnlockString(name);
    RuntimeUnlockObject(object);
  }
}

// ---- The script. Each step waits for what the one before has printed ----

const char* picture;

void LeavePicture() {
  Instance<RuntimeControl>(windowControl(panes, 0))->pane->Refresh();
  const bool isSaved = SaveScreenshot(TheDisplay(), {100, 100, 420, 300}, picture);
  MT_ApplicationQuit(isSaved ? 0 : 1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 130 130", "Window: activate"},
    {"mousemove 200 220", "Blue: mouse move"},
    {"mousedown 1", "Yellow: mouse move"},
    {"mousemove 420 340", "Yellow: mouse down"},
    {"mouseup 1", "Yellow: mouse drag"},
    {"mousemove 210 230", "Yellow: mouse up"},
    {"click 4", "Yellow: mouse move"},
    {"click 5", "Yellow: mouse wheel"},
    {"key a", "Yellow: mouse wheel"},
    {"key Tab", "Window: key a"},
    {"size", "Yellow: lost focus", [] { WindowMove(panes, 100, 100, 420, 300); }},
    {"mousemove 750 200", "Window: resized"},
    {"click 1", "Yellow: mouse exit"},
    {"mousemove 210 230", "Other window: activate"},
    {"click 1", "Yellow: mouse move"},
    {"click 1", "Window: activate"},
    {"", "Yellow: mouse up", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = WindowClass();
  other = OpenWindow(windowClass, "Other");
  panes = OpenWindow(windowClass, "Panes");
  AddPanes(panes);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  for (RuntimeObject* window : {panes, other}) RuntimeUnlockObject(window);
  return RuntimeExit();
}
