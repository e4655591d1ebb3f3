/*
 * A drag is a pane that has the mouse until it drops or is cancelled. A move finds the window
 * under the mouse and the pane in it that takes the data, tells the panes left and entered, asks
 * the delegate, and marks the place; a release drops there, or hands over to another program.
 * Drags from outside are driven by system events through the same mouse handlers. Handlers called
 * on the way may close panes or the drag itself, hence the weak pointers, the holds and the
 * repeated checks.
 */
#include "ui/Drag.h"

#include <algorithm>
#include <utility>

#include "files/FileIO/DraggedFiles.h"
#include "platform/toolbox/HelpTags.h"
#include "platform/toolbox/Windows.h"
#include "ui/ClassLib/window.h"
#include "ui/DragItem.h"
#include "ui/eventLayer.h"

namespace qz {
// Apart from each other, since CancelDrag and IsDragging concern just the first. Weak: they become
// null when the drag is gone.
static WeakPointer<Drag> current, foreign;

Drag* StartDrag(SubPane* source, std::vector<Drag::Item> items, const string& label, const MouseCursor& cursor) {
  const WeakPointer<SubPane> from = source;
  CancelDrag();
  if (!from) return nullptr;  // a handler of that one has closed it
  const WeakPointer<Drag> drag = new Drag(source, std::move(items), cursor);
  current = drag;
  CaptureMouse(drag);
  if (drag) drag->ShowTag(label);
  // Taking the mouse or showing the tag may have ended it, or begun another.
  return drag == current ? drag : nullptr;
}

void Drag::ShowTag(const string& label) const {
  for (const Item& item : items_)
    if (item.data.Has("PICT"_type) && ShowPictureTag(GetGlobalMouse(), item.data.Get("PICT"_type))) return;
  if (!label.empty()) ShowHelpTag(GetGlobalMouse(), label.GetUTF8String().Bytes());
}

string LabelFor(const string& text) {
  constexpr int kShown = 60;  // characters
  const string read = text.GetUTF16String();
  // In bytes, two for each UTF-16 unit: 60 units end at 120.
  int end = kShown * 2;
  if (static_cast<int64_t>(read.Length()) <= end) return read;
  // Byte 120 is the high byte of the 61st unit. If that is 0xDC to 0xDF, the end moves to 122, so
  // that the pair isn't cut in two.
  if ((read.Bytes()[static_cast<size_t>(end)] & 0xFC) == 0xDC) end += 2;  // the second half of a character
  return left(read, end).GetUTF8String() + string("\u2026", kUTF8);
}

Drag* StartDrag(SubPane* source, Scrap data, const string& label) {
  std::vector<Drag::Item> items;
  items.push_back({std::move(data)});
  return StartDrag(source, std::move(items), label, nullptr);
}

bool CancelDrag() {
  Drag* drag = current;
  if (drag) drag->Close();
  return drag;
}

bool IsDragging() { return current; }

void Drag::End() {
  // A foreign drag is never the current one, and a second call finds nothing to do.
  if (current != this) return;
  current = nullptr;
  HideHelpTag();
}

// Other programs hear first that nothing is dropped, then the target is left, and the source hears
// last, if it is still there. After a drop, the earlier steps have been done already and aren't
// repeated.
void Drag::Close() {
  if (IsClosing()) return;
  BeginClosing();  // it loses the mouse, which is no drop
  End();
  if (std::exchange(isAbroad_, false)) EndDragToOthers(false);
  GoTo(nullptr);
  if (source_) source_->HandleDragEnd(*this);
  SubPane::Close();
}

// ---- What it carries ----

const std::vector<Drag::Item>& Drag::Items() const {
  if (!isForeign_ || !items_[0].data.Has(kFileURLs)) return items_;
  Scrap others;  // of the first one, such as the names as a text
  for (const Scrap::Flavor& each : items_[0].data.All())
    if (each.type != kFileURLs) others.Put(each.type, each.data);
  const std::vector<std::string> files = FilesInURLs(items_[0].data.Get(kFileURLs));
  items_ = {{std::move(others)}};
  // Three files make three items, the first of which also has the other flavors. Without files one
  // item remains, since other methods count on a first one. The list of URLs is gone now, so the
  // next call returns at once.
  items_.resize(std::max<size_t>(files.size(), 1));
  for (size_t i = 0; i < files.size(); ++i)
    if (std::string record = RecordOf(files[i]); !record.empty()) items_[i].data.Put("hfs "_type, std::move(record));
  return items_;
}

const Scrap& Drag::Data() const {
  const auto found = std::ranges::find_if(
      items_, [](const Item& item) { return item.data.Has("utxt"_type) || item.data.Has("TEXT"_type); });
  return (found == items_.end() ? items_.front() : *found).data;
}

bool Drag::Has(OSType type) const {
  return std::ranges::any_of(items_, [&](const Item& item) {
    // The URLs count as files before Items has turned them into records, so the answer is the same
    // before and after.
    return item.data.Has(type) || (type == "hfs "_type && item.data.Has(kFileURLs));
  });
}

RuntimeObject* Drag::ItemFor(SubPane& pane) const {
  // For the same pane just the places are brought up to date; another pane gets an object of its
  // own.
  if (item_ && itemsPane_ == &pane) {
    PlaceReceived(item_.get(), pane, *this);
  } else {
    item_ = Object::Adopt(BuildDragReceived(&pane, *this));
    itemsPane_ = &pane;
  }
  return item_.get();
}

Rect Drag::PlaceOf(const Item& item) const {
  if (isForeign_) return {mouse_.v, mouse_.h, mouse_.v, mouse_.h};
  const Rect& place = item.place;
  // Moves as far as the mouse has: a left edge at 100, with the mouse gone from 110 to 150, is now
  // at 140.
  return RectAt(place.left + mouse_.h - begun_.h, place.top + mouse_.v - begun_.v, place.right - place.left,
                place.bottom - place.top);
}

bool Drag::Copies() const { return target_ != source_ || LastModifiers() & kOptionKey; }

// ---- Its way ----

bool Drag::ChangeCursor(int, int) {
  EstablishCursor(cursor_                                   ? cursor_
                  : isTakenAbroad_ || (Taker() && Copies()) ? GetCursor(SystemCursor::kCopy)
                  : Taker()                                 ? GetCursor(SystemCursor::kArrow)
                                                            : GetCursor(SystemCursor::kNotAllowed));
  return true;
}

// Another program may show what it drags in a window of its own, which lies between the mouse and ours.
Window* Drag::UnderMouse() const {
  if (!isForeign_) return Window::UnderMouse(true);
  return told_ && !told_->IsClosing() && told_->TakesInput() ? told_ : nullptr;
}

// Its delegate may do anything: close panes, end the drag, or wait for something and let events through.
void Drag::GoTo(WeakPointer<SubPane> target) {
  if (target == target_) return;
  // The target is already null while the handlers of the old one run.
  if (SubPane* before = std::exchange(target_, nullptr)) Leave(*before);
  if (!target || IsClosing()) return;
  target_ = target;
  const Hold hold(target_);
  PaneDelegate* const delegate = target_->Delegate();
  // Lasts until the target is left: AskTarget still calls the delegate, but ignores what it
  // answers.
  if (delegate && delegate->PaneDragEnter(*target_, *this)) answer_ = Answer::kNever;
}

void Drag::Leave(SubPane& target) {
  const Hold hold(&target);
  // Just a pane that had the last move hears that the drag leaves; one that refused knows nothing
  // of it. The answer is reset first, so that ShowTaker removes the mark.
  if (std::exchange(answer_, Answer::kNo) == Answer::kYes) target.HandleDragLeave();
  ShowTaker();
  if (target.Delegate() && !hold.IsClosing()) target.Delegate()->PaneDragExit(target, *this);
}

void Drag::AskTarget(Point at) {
  SubPane* const target = target_;
  if (!target || IsClosing()) return;
  const Hold hold(target);
  const Rect& bounds = target->Bounds();
  PaneDelegate* const delegate = target->Delegate();
  const bool isRefusedHere = delegate && delegate->PaneDragOver(*target, at.h - bounds.left, at.v - bounds.top, *this);
  // The delegate may have ended the drag or changed its target, and then its answer is for nobody.
  if (IsClosing() || target != target_ || answer_ == Answer::kNever) return;
  // HandleDragLeave follows a change from yes to no, and isn't repeated at further refusals.
  const Answer before = std::exchange(answer_, isRefusedHere ? Answer::kNo : Answer::kYes);
  if (!isRefusedHere)
    target->HandleDragOver(at.h, at.v, *this);
  else if (before == Answer::kYes)
    target->HandleDragLeave();
}

SubPane* Drag::Taker() const { return answer_ == Answer::kYes && !isAsking_ ? target_ : nullptr; }

void Drag::ShowTaker() {
  constexpr int kWidth = 3;
  SubPane* const taker = hasLeft_ ? Taker() : nullptr;
  Window* const window = taker ? taker->GetWindow() : nullptr;
  // One window at most is marked, so the one before is cleared when the drag goes on to another.
  if (marked_ && marked_ != window) SetWindowHighlight(marked_->Ref(), {});
  marked_ = window;
  if (!window) return;
  const Rect outer = taker->DropHighlight(*this);
  // The frame is what remains of the outer rectangle without the inner one: 100 to 200 leaves out
  // 103 to 197. It is clipped to the visible part of the pane.
  const Region inner(Rect{ToCoordinate(outer.top + kWidth), ToCoordinate(outer.left + kWidth),
                          ToCoordinate(outer.bottom - kWidth), ToCoordinate(outer.right - kWidth)});
  SetWindowHighlight(window->Ref(), SectRgn(DiffRgn(Region(outer), inner), Region(taker->GetVisibleUpdateBounds())));
}

void Drag::Follow() {
  // A handler that lets events through can bring the next move here while it still runs. That one
  // has stored its mouse and window already, and is not followed any further.
  if (std::exchange(isAsking_, true)) return;
  hasLeft_ |= isForeign_ || window_ != source_->GetWindow();
  const Point at = window_ ? window_->ToLocal(mouse_) : Point{};
  GoTo(window_ ? window_->FindDropRecipient(at.h, at.v, *this) : nullptr);
  AskTarget(at);
  isAsking_ = false;
  ShowTaker();
}

void Drag::HandleMouseDrag(int x, int y) {
  if (!isForeign_ && !source_) return Close();
  const Hold hold(this);
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  // The window is looked up only after a real move, but the target is asked again even if the
  // mouse rests.
  if (std::exchange(mouse_, mouse) != mouse) {
    if (!isForeign_) MoveHelpTag(mouse);
    window_ = UnderMouse();
    hasReturned_ = false;
  }
  Follow();
  if (!isForeign_ && !IsClosing()) FollowAbroad();
}

void Drag::HandleMouseUp(int x, int y) {
  if (IsClosing()) return;
  const Hold hold(this);
  window_ = UnderMouse();  // another one may have opened where the mouse rests
  // One last move, so that the target answers for the very place of the release.
  HandleMouseDrag(x, y);
  // When the release came along with the move back from other programs, it is no drop on our
  // panes.
  const bool wasReleasedAbroad = hasReturned_ && WasReleasedWithMove();
  const bool drops = !IsClosing() && !Button() && !wasReleasedAbroad;  // Button: another pane has taken the mouse
  if (drops && isAbroad_) {
    // Cleared first, or else Close would tell the others a second time, that nothing was dropped.
    isAbroad_ = false;
    EndDragToOthers(true);
  } else if (drops && Taker()) {
    End();  // what the target's handlers show, a dialog for instance, has Escape and the screen for itself
    DropOn(*target_);
  }
  Close();
}

void Drag::DropOn(SubPane& target) {
  const Hold hold(&target);
  isAsking_ = true;  // no more
  // The mark and the delegate's visit end before the drop. Its handler may close the pane, which
  // then gets nothing.
  Leave(target);
  if (!hold.IsClosing()) {
    hasDropped_ = true;
    item_ = {};  // the next one has all data by itself
    const Point at = target.ToLocal(mouse_);
    isTaken_ = target.HandleDrop(at.h, at.v, *this);
  }
  // Left already, so Close must not leave it again.
  target_ = nullptr;
}

// ---- Over other programs ----

// The answer to a move comes later, also while the mouse rests.
void Drag::FollowAbroad() {
  const bool wasAbroad = std::exchange(isAbroad_, !window_);
  // Offered once, when the mouse first leaves our windows; later trips use the same offer.
  if (isAbroad_ && !std::exchange(isOffered_, true)) OfferAbroad();
  isTakenAbroad_ = isAbroad_ && DragToOthers(mouse_);
  if (wasAbroad && !isAbroad_) hasReturned_ = true, EndDragToOthers(false);
}

// There it is one content: the files of all items, and of everything else the first that there is.
void Drag::OfferAbroad() const {
  Scrap all;
  std::vector<std::string> files;
  for (const Item& item : items_) {
    for (const Scrap::Flavor& each : item.data.All()) {
      if (each.reach != Reach::kEverywhere) continue;
      // If two items have a text, that of the first goes out. Files are gathered from all items
      // instead, and become one list of URLs.
      if (each.type != "hfs "_type)
        all.Has(each.type) ? void() : all.Put(each.type, each.data);
      else if (const auto file = FileInRecord(each.data()))
        files.push_back(file->path);
    }
  }
  if (!files.empty()) all.Put(kFileURLs, ListOfURLs(files));
  SetScrap(all, Exchange::kDrag);
}

// ---- From other programs ----

int32_t Drag::FollowForeign(SystemEvent& event) {
  const bool drops = event.Is(kDragDropped);
  if (event.Is(kDragLeft)) {
    if (foreign) foreign->Close();
    return kEventHandled;
  }
  if (!foreign) {
    std::vector<Item> items;
    items.push_back({CurrentScrap(Exchange::kDrag)});
    foreign = new Drag(nullptr, std::move(items), nullptr);
  }
  Drag* const drag = foreign;
  // The drop closes the drag, but whether the data was taken is still read from it below.
  const Hold hold(drag);
  if (drops) foreign = nullptr;  // another one may come while a handler still works
  const WindowRef window = WindowWith(event.Get<Frame*>("fram"_type).value_or(nullptr));
  drag->told_ = window ? Window::Of(window) : nullptr;
  const Point mouse = event.Get<Point>("mloc"_type).value_or(Point{});
  drops ? drag->HandleMouseUp(mouse.h, mouse.v) : drag->HandleMouseDrag(mouse.h, mouse.v);
  // While a handler was at work, that one may have left, and the next come.
  if (drops || !drag->IsClosing()) AnswerDrag(drops ? drag->isTaken_ : drag->Taker() != nullptr, drops);
  return kEventHandled;
}

bool IsDragResting() { return foreign && foreign->Taker(); }
// Just the pane is told again, at the last known place of the mouse. The delegate isn't asked, and
// its last answer stands.
void FollowRestingDrag() {
  if (!IsDragResting()) return;
  const Hold hold(foreign->Taker());
  const Point at = foreign->Taker()->ToLocal(foreign->mouse_);
  foreign->Taker()->HandleDragOver(at.h, at.v, *foreign);
}

void InstallDragHandlers() {
  GetApplicationEventTarget().InstallEventHandler({kDragMoved, kDragLeft, kDragDropped}, Drag::FollowForeign);
}
}  // namespace qz
