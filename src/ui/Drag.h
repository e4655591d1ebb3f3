// What the user drags from one pane of the application to another, as long as the button is down.
//
//   StartDrag(this, edit.GetSelection(true, true), "Dear Sir\u2026");  // by the pane that holds the mouse
//
// That pane hears of a mouse-up, since from then on the drag holds the mouse itself, without a loop of its own. It
// looks for the pane that takes the data (SubPane::FindDropRecipient), tells that one of each move, and drops when the
// button comes up. Escape ends it, and so does the end of the pane that it comes from.
#pragma once
#include "platform/toolbox/Scrap.h"
#include "ui/SubPane.h"

namespace qz {
void StartDrag(SubPane* source, Scrap data, const string& label);  // which is seen beside the pointer
bool CancelDrag();                                                 // false: there is none

class Drag final : public SubPane {
 public:
  const Scrap& Data() const { return data_; }
  bool Copies() const;  // into another pane always, and where it comes from with the Option key

  bool ChangeCursor(int x, int y) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  void Close() override;

 private:
  friend void StartDrag(SubPane* source, Scrap data, const string& label);
  Drag(SubPane* source, Scrap data) : source_(source), data_(std::move(data)) {}
  void GoTo(SubPane* target);
  void End();  // nothing more is seen of it, and nobody can cancel it

  const WeakPointer<SubPane> source_;
  const Scrap data_;
  WeakPointer<SubPane> target_;  // where it would drop now; null: nowhere
  WeakPointer<Window> window_;   // under the mouse, which is there:
  Point mouse_{};
};

// The application hears of what was dropped. control: null for the window.
void FireDropObject(RuntimeObject* window, RuntimeObject* control, RuntimeObject* item);
}  // namespace qz
