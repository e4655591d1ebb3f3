// The pane of a control. The application hears of the mouse first: what its handler declines is the control's own
// click, or that of whatever lies below.
//
//   class Bell : public ClickablePane {
//     ...
//     bool CanPress(int, int) override { return IsEnabled(); }
//     void Press(int, int, int) override { Beep(); }
//   };
//   bell->SetMouseEvents({&BellHooks.MouseDown, &BellHooks.MouseDrag, &BellHooks.MouseUp});
#pragma once
#include <variant>

#include "controls/RuntimeControl.h"

namespace qz {
// What a class's objects tell of the mouse. Null: it has no such event. Places are counted from the control's corner.
struct MouseEvents {
  using Place = void(int32_t, int32_t);
  using Question = uint8_t(int32_t, int32_t);

  const Event<Question>* down = nullptr;  // true: the click is the application's, and the others follow
  const Event<Place>* drag = nullptr;
  std::variant<const Event<Place>*, const Event<Question>*> up{};  // what some classes answer there means nothing
};

// Part of the events of a class that leaves its clicks to the application.
struct ClickEvents {
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};

  operator MouseEvents() const { return {&MouseDown, &MouseDrag, &MouseUp}; }
};

class ClickablePane : public SubPane {
 public:
  using SubPane::SubPane;
  ClickablePane(const RuntimeControl& control, const ClickEvents& events)
      : SubPane(control.parentPane, control.tabPanelIndex, control.bounds), events_(events) {}

  void SetMouseEvents(const MouseEvents& events) { events_ = events; }  // without them nobody is told

  bool HandleClick(int x, int y, int modifiers) final;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;

 protected:
  RuntimeObject* Control() const;  // null: it has none yet, or no more

  virtual bool TakesClick(int /*x*/, int /*y*/) const { return IsEnabled(); }  // false: it isn't told of it either
  // What a click does where the application declines it. Other buttons than the left one press nothing: the right one
  // asks for the contextual menu.
  virtual bool CanPress(int /*x*/, int /*y*/) { return false; }  // false: the click is for what lies below
  virtual void Press(int /*x*/, int /*y*/, int /*modifiers*/) {}
  virtual void AskForMenu(int x, int y, int modifiers);
  virtual void HoldMouse(int x, int y);  // the application has taken the click: until the button is up

 private:
  MouseEvents events_;
};
}  // namespace qz
