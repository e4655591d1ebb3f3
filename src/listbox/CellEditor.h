// The one editor of a list, over the cell that its user changes.
//
// An edit belongs to its row, wherever that moves. Each handler that is called may move or remove the row, close the
// list, or begin another edit; then the one before is over, and what was typed lands in no other row.
//
// The application knows the editor as an EditField (ActiveCell), which lives as long as the list or longer, and owns
// this. What the application sets there, as a mask, holds for that edit, also when a handler of its end sends the user
// back into the cell. Its pane is there during an edit.
#pragma once
#include <optional>

#include "listbox/panes.h"
#include "text/RuntimeEditRouter.h"

namespace qz {
class RuntimeListbox::CellEditor final : public RuntimeEditRouter {
 public:
  static CellEditor* Make(RuntimeListbox& list);  // by its field, whose reference is the list's
  void ListCloses();                              // stores nothing and tells nobody; may delete this

  void Begin(int32_t row, int32_t column);  // of a cell that is there, with all its text selected
  // CellAction (where the text is kept) and CellLostFocus come now. While they do, another call does nothing. True:
  // CellAction has failed.
  bool End(bool keepsText);

  uint64_t Row() const { return state_ == kEditing ? row_ : 0; }  // 0: none is edited
  int32_t Column() const { return column_; }
  string Text() const;
  bool HasKeys() const;
  bool HasGoneBack() const { return state_ == kEditing && isAgain_; }  // a handler of its end has begun it again
  Object Field() const { return state_ == kIdle ? Object() : Object(field_); }  // also while the end is told

  bool HandleClick(int x, int y, int modifiers);  // false: it isn't there
  void Follow();                                  // to where its cell is now

 private:
  CellEditor(RuntimeListbox& list, RuntimeObject* field) : RuntimeEditRouter(field), list_(&list), field_(field) {}

  bool EditControlTextChange(EditControl* pane) override;
  void EditControlGainedFocus(EditControl* pane) override;
  void EditControlLostFocus(EditControl* pane) override;
  bool EditControlHandleKeyPress(EditControl* pane, char32_t& character, int key, int modifiers) override;

  EditControl* Pane() const;  // null: none, or the application has closed it
  int32_t FindRow();          // its number now; -1: it has gone
  void ForgetSetup();         // what the program has set for the last edit
  void MakePane(const CellEntry& cell);
  void EndByKey(bool keepsText);
  void TellEnd();
  void Finish();
  void ClosePane();
  Rect Place(int32_t row) const;

  RuntimeListbox* list_;        // null: it has closed
  RuntimeObject* const field_;  // which owns this
  WeakPointer<SubPane> frame_;  // around the editor: what it lets through of that lies in the list's content

  enum State : uint8_t { kIdle, kEditing, kEnding, kToldEnd } state_ = kIdle;
  uint32_t edits_ = 0;  // that have begun: whoever goes on after an event sees whether it is still the same
  uint64_t row_ = 0;
  int32_t near_ = 0, column_ = 0;  // near_: where the row was last
  string before_;                  // the text with which it began
  bool isAgain_ = false;           // in the cell whose end was being told
  std::optional<uint32_t> putAt_;  // the pane's SelectionsSet when its text changed last
};
}  // namespace qz
