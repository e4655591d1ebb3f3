// A part of a window, or the window itself: it lies in another one, and can hold the keyboard focus.
#pragma once
#include <cstdint>
#include <vector>

#include "platform/toolbox/Events.h"
#include "ui/ClassLib/pane.h"

namespace qz {
class SubPane : public Pane {
 public:
  explicit SubPane(const Rect& bounds = {}, int32_t tabPanelIndex = 0) : Pane(bounds), tabPanelIndex_(tabPanelIndex) {}
  ~SubPane() override;

  // ---- The tree ----

  SubPane* GetParent() const { return parent_; }
  const std::vector<SubPane*>& Children() const { return children_; }
  int32_t TabPanelIndex() const { return tabPanelIndex_; }  // on which page of a tab panel it lies; 0: on none
  virtual bool AddChild(SubPane* child);                    // false: refused
  virtual void RemoveChild(SubPane* child);

  // ---- The keyboard ----

  virtual bool HandleKeyPress(char character, int key, int modifiers) = 0;  // true: handled
  virtual bool HandleCmdKeyPress(char character, int key, int modifiers) = 0;
  virtual void GainedFocus() = 0;
  virtual void LostFocus() = 0;
  virtual void FocusIdle() = 0;

  virtual void ResetRadio() {}  // a radio button turns itself off

  virtual Point ToLocal(Point global) const = 0;

 private:
  WeakPointer<SubPane> parent_;
  std::vector<SubPane*> children_;
  int32_t tabPanelIndex_;
};

// A radio button has been turned on: the others in its group turn off. Those are in the smallest pane around it, a
// group box for instance; without one, all that lie in the same container. Other pages of a tab panel don't count.
void RadioBehaviour(SubPane* radio);
}  // namespace qz
