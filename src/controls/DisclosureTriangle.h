// The triangle that shows and hides what belongs to something: to the right when closed, downwards when open.
//
// One pane draws many of them, such as those of a list's rows: its owner keeps their values, and draws each where it
// is.
//
//   void List::Redraw(Graphics& graphics) { ... triangle->drawTriangle(graphics, place, isOpen); }
//   bool List::HandleClick(int x, int y, int) {
//     bool hasChanged;
//     const bool isHit = triangle->handleTriangleClick(mouse, place, isOpen, hasChanged);
//     if (hasChanged) triangle->animateChange(place, isOpen = !isOpen);
//   }
#pragma once
#include "platform/toolbox/Controls.h"
#include "ui/SubPane.h"

namespace qz {
class DisclosureTriangle final : public SubPane {
 public:
  // onDemand: it doesn't draw itself.
  DisclosureTriangle(bool onDemand, SubPane* container, int32_t tabPanelIndex, const Rect& bounds);
  ~DisclosureTriangle() override;

  // Of the one that it draws itself; 0 is closed.
  int32_t getValue() const { return value_; }
  void setValue(int32_t value) { value_ = value; }  // nothing is drawn

  void drawTriangle(Graphics& graphics, const Rect& place, int32_t value, bool isOnAccent = false);

  // The last two follow the mouse and the clock: meanwhile the owner draws the triangle as it then is, when it is
  // asked.

  // The mouse is down there. hasChanged: it was released on the triangle. The answer: the click is handled.
  bool handleTriangleClick(Point mouse, const Rect& place, int32_t value, bool& hasChanged);
  void animateChange(const Rect& place, int32_t newValue);  // from the other value

  // Where one is pressed or turns; empty: nowhere. It looks different in each drawing.
  const Rect& BusyPlace() const { return busyPlace_; }

  void Redraw(Graphics& graphics) override;

 private:
  void Show(const Rect& place, bool isPressed, std::optional<int> step);

  const bool onDemand_;
  const ControlRef control_;  // null in the older look
  int32_t value_ = 0;

  // What is going on, and where.
  Rect busyPlace_{};
  bool isPressed_ = false;
  std::optional<int> step_;  // between closed and open, instead of the value
};
}  // namespace qz
