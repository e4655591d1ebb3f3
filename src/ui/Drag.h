// What the user drags, as long as the button is down: from one pane of the application to another, to other programs,
// and from these.
//
//   StartDrag(this, edit.GetSelection(true, true), "Dear Sir\u2026");  // by the pane that holds the mouse
//
// That pane hears of a mouse-up, since from then on the drag holds the mouse itself, without a loop of its own. It
// looks for the pane that takes such data (SubPane::FindDropRecipient), asks its delegate at each move, and drops when
// the button comes up, unless the last answer was a refusal. Escape ends it, and so does the end of the pane that it
// comes from.
//
// The pane that it comes from hears of its end (SubPane::HandleDragEnd), after the drop.
//
// Another program that takes a drag gets a copy of the whole; nobody learns where it went. A drag that comes from there
// holds no mouse: its program tells where that is. It always hears that a copy was taken, so that it deletes nothing.
#pragma once
#include <map>
#include <vector>

#include "platform/toolbox/Scrap.h"
#include "ui/SubPane.h"

namespace qz {
class Drag final : public SubPane {
 public:
  struct Item {
    Scrap data;
    Rect place{};  // on the screen, when the drag begins; it moves along with the mouse
  };

  // Another program's drag has an item for each of its files; the first call asks it which these are.
  const std::vector<Item>& Items() const;
  const Scrap& Data() const;  // of the first item with a text, or of the first at all
  Rect PlaceOf(const Item& item) const;
  bool Copies() const;  // into another pane always, and where it comes from with the Option key
  bool IsForeign() const { return isForeign_; }
  bool HasDropped() const { return hasDropped_; }

  bool Has(OSType type) const;  // any of the items; nothing is fetched. "hfs ": there are files
  // The language's DragItem with what that pane accepts, for its handlers: the same one as long as the drag is there,
  // with the places of this moment. Borrowed.
  RuntimeObject* ItemFor(SubPane& pane) const;

  // By filter of file types: whether one of the files suits it. There may be thousands, and each move asks.
  mutable std::map<std::string, bool> suits;

  bool ChangeCursor(int x, int y) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  void Close() override;

 private:
  enum class Answer : uint8_t { kNo, kYes, kNever };  // kNever: the target has refused it when it came there

  friend Drag* StartDrag(SubPane* source, std::vector<Item> items, const string& label, const MouseCursor& cursor);
  friend void InstallDragHandlers();
  friend void FollowRestingDrag();
  friend bool IsDragResting();
  Drag(SubPane* source, std::vector<Item> items, const MouseCursor& cursor)
      : source_(source), isForeign_(!source), items_(std::move(items)), cursor_(cursor), begun_(GetGlobalMouse()) {}
  void ShowTag(const string& label) const;
  static int32_t FollowForeign(SystemEvent& event);
  Window* UnderMouse() const;
  void Follow();
  void GoTo(WeakPointer<SubPane> target);
  void Leave(SubPane& target);
  void AskTarget(Point at);
  void DropOn(SubPane& target);
  SubPane* Taker() const;  // where it would drop now; null: nowhere
  void ShowTaker();
  void FollowAbroad();
  void OfferAbroad() const;
  void End();  // nothing more is seen of it, and nobody can cancel it

  const WeakPointer<SubPane> source_;
  const bool isForeign_;
  mutable std::vector<Item> items_;
  const MouseCursor cursor_;     // in place of those that tell what a drop would do; null: none
  const Point begun_;            // where the mouse was
  WeakPointer<SubPane> target_;  // under the mouse, which takes such things; null: none does
  Answer answer_ = Answer::kNo;  // of the target, to the last move
  bool isAsking_ = false;        // it still answers the next one, and lets events through
  bool hasLeft_ = false;         // the window that it comes from; before that nothing is marked
  WeakPointer<Window> marked_;   // that shows where it would drop
  mutable WeakPointer<SubPane> itemsPane_;
  mutable Object item_;         // for that one
  WeakPointer<Window> told_;    // that another program's drag is over
  WeakPointer<Window> window_;  // under the mouse, which is there:
  Point mouse_{};
  bool isOffered_ = false;    // to other programs
  bool isAbroad_ = false;     // the mouse is over none of our windows
  bool hasReturned_ = false;  // from there, with the last move
  bool isTakenAbroad_ = false;
  bool hasDropped_ = false, isTaken_ = false;  // the target has it, and has kept it
};

// Before that a press may still be a click.
inline bool HasMovedAway(Point pressed, int x, int y) {
  constexpr int kDistance = 4;
  return std::abs(x - pressed.h) >= kDistance || std::abs(y - pressed.v) >= kDistance;
}

// The picture of the first item that has one, or else the label, is seen beside the pointer. The answer is valid while
// control stays here. Null: it has ended already.
Drag* StartDrag(SubPane* source, std::vector<Drag::Item> items, const string& label, const MouseCursor& cursor);
Drag* StartDrag(SubPane* source, Scrap data, const string& label);
string LabelFor(const string& text);  // its beginning
bool CancelDrag();                    // false: there is none
bool IsDragging();                    // from a pane of ours
void InstallDragHandlers();           // of those that come from other programs

// Those may scroll what they are over, though nobody tells that the mouse rests there. Each pass of the main loop does.
void FollowRestingDrag();
bool IsDragResting();

// The application hears of what was dropped. control: null for the window.
void FireDropObject(RuntimeObject* window, RuntimeObject* control, RuntimeObject* item);
}  // namespace qz
