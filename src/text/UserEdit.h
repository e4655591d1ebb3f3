// What somebody does with a text: AtsuEdit with a keyboard, a mouse and a clipboard, and with a way back.
//
//   UserEdit edit;
//   edit.HandleKey(U'a', 0);
//   edit.Undo();
//
// It still knows no window. Each change asks IsChangeAllowed first. Characters and modifiers are those of Events.h, and
// places of the mouse count from the top left of the bounds. Nothing here draws: whoever passes something on draws
// afterwards what FindChanges tells.
#pragma once
#include "platform/Handles.h"
#include "platform/toolbox/Scrap.h"
#include "text/AtsuEdit.h"
#include "text/EditHistory.h"

namespace qz {
class UserEdit : public AtsuEdit {
 public:
  // ---- Keys (UserEditKeys.cpp). False: this one isn't for a text ----

  bool HandleKey(char32_t character, int modifiers);

  // ---- The mouse (UserEditMouse.cpp) ----

  // True: the caret or the selection has followed. False: the press was on selected text, which may be dragged away;
  // when the button comes up without that, EndClick places the caret.
  bool HandleClick(int32_t x, int32_t y, int modifiers);
  void EndClick(int32_t x, int32_t y);
  // Whether the selection has changed. Beyond an edge the text scrolls on with each call, also where the mouse rests.
  bool HandleDrag(int32_t x, int32_t y);
  bool CouldDrag(int32_t x, int32_t y);  // whether a press there would take the selection along

  // ---- The way back (EditHistory.h). Nobody is asked; what is read-only or a password has none ----

  void Undo();
  void Redo();
  // While one lives, new styles are no step. So a handler can colour what has just come back, and the way on stays.
  class StylesApart {
   public:
    explicit StylesApart(UserEdit& edit) : edit_(edit) { ++edit.stylesApart_; }
    ~StylesApart() { --edit_.stylesApart_; }
    StylesApart(const StylesApart&) = delete;
    StylesApart& operator=(const StylesApart&) = delete;

   private:
    UserEdit& edit_;
  };
  bool CanUndo() const { return !IsReadOnly() && !IsPassword() && history_.CanUndo(); }
  bool CanRedo() const { return !IsReadOnly() && !IsPassword() && history_.CanRedo(); }
  void ForgetHistory() { history_.Forget(); }  // the text begins anew

  void SetMaxLength(int32_t length);
  // Of a single line: what is pasted or dropped loses the line ends at its end, and its others become spaces.
  void SetOneLine(bool isOneLine) { isOneLine_ = isOneLine; }
  void DeleteSelection() { DeleteText(SelStart(), SelEnd() - SelStart()); }

  int32_t OnLine(int32_t y);  // above and below a text of a single line is beside it, too

  // What changes while one lives is one step. Typing goes on with the step before, up to the next word: whoever holds
  // one around a key and what is told of it, gets back with that word also what a handler made of it. Alone: no typing
  // goes on with it, nor it with any.
  class Step {
   public:
    explicit Step(UserEdit& edit, bool isAlone = false);
    ~Step();
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

   private:
    UserEdit& edit_;
  };

  // ---- The clipboard and drags (UserEditExchange.cpp). styled: with the styles ----
  // What comes in ends its lines as the text does, once that has some.

  // As it is now; without a selection there is nothing. isDragged: marked as coming from here.
  Scrap GetSelection(bool styled, bool isDragged = false) const;
  void Copy(bool styled) const;                                  // without a selection nothing changes
  bool Paste(bool styled, const Scrap& scrap = CurrentScrap());  // false: it has no text, or this one is read-only
  void PasteAt(int32_t x, int32_t y, bool styled, const Scrap& scrap);

  void HandleDragTrack(int32_t x, int32_t y, const Scrap& dragged);  // draws a caret where that would drop
  void CancelDragDrop() { ShowDropCaret({}); }                       // takes it away
  // What comes from here moves, unless it is copied. The new text is selected. False: there is none.
  bool HandleDragDrop(int32_t x, int32_t y, const Scrap& dragged, bool copies, bool styled);

 protected:
  void NoteChange(const Change& change) override;

 private:
  // Keys
  void MoveTo(uint32_t place, bool extends);
  void Move(char32_t key, int modifiers);
  void Scroll(char32_t key);
  uint32_t VerticalPlace(char32_t key, int32_t column);
  int32_t Column();
  bool IsInWord(uint32_t offset) const;  // the character there
  uint32_t WordBefore(uint32_t offset);
  uint32_t WordBehind(uint32_t offset);
  uint32_t SelectionEnd(int direction);
  Range RangeToDelete(bool isForward, int modifiers);
  void Delete(bool isForward, int modifiers);
  bool MayInsert(const string& text);  // in place of the selection; beeps where it would be too long
  void Type(char32_t character);
  void FollowCaret();
  void Revert(bool isUndo);

  // The clipboard and drags
  std::string Number() const;  // which marks what comes from here
  string TextOf(const Scrap& scrap);
  void ApplyStyles(const Scrap& scrap, uint32_t start, uint32_t end);
  mutable Handle<UserEdit> handle_{this};

  // The mouse
  struct Hit {
    uint32_t offset;  // the nearest place for a caret
    uint32_t unit;    // the character that was hit
  };
  Hit FindHit(int32_t x, int32_t y);
  Range Around(const Hit& hit);
  void SelectTo(const Hit& hit);

  EditHistory history_;
  bool isReverting_ = false, isOneLine_ = false;
  int stylesApart_ = 0;
  struct {  // that Up and Down keep, as long as nothing else has happened
    int32_t x = 0;
    uint32_t textChanges = ~0u, selChanges = ~0u;
  } column_;
  TextPoint lastClick_{};
  uint32_t lastClickTick_ = 0;
  int clickCount_ = 0;  // 1 selects by characters, 2 by words, more by lines
  Range pressed_{};     // what the click has selected, and stays selected while dragging goes on
};
}  // namespace qz
