// What the language's ComboBox shows itself with: a field, an arrow that lies partly under it, and a list that drops
// down in a window of its own.
//
// While the list is open it has the keys, and the window of the combo box stays active. Its rows are those of the combo
// box; which one is selected changes by a choice, by an assignment, and with a text in the field that is a row's.
#pragma once
#include "controls/BevelButton.h"
#include "controls/ComboBox.h"
#include "text/RuntimeEditRouter.h"
#include "ui/ClassLib/window.h"

namespace qz {
class RuntimeListbox;

class CustomComboBox final : public ComboBox, private RuntimeEditRouter, private BevelButtonDelegate {
 public:
  CustomComboBox(const FontStructure& font, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds);
  void Close() override;

  // ---- Rows. The text in the field stays as it is while they come and go ----

  int GetCount() const override;
  void AddItems(std::span<stringStorage* const> texts) override;
  void InsertItem(int row, const string& text) override;
  void RemoveItem(int row) override;
  void ResetContent() override;
  string GetPopupItem(int row) const override;
  void ChangeItem(int row, const string& text) override;
  Object GetItemData(int row) const override;
  void SetItemData(int row, RuntimeObject* data) override;

  int Selection() const override;
  void SetSelection(int row, bool notify) override;  // one that isn't there: none, and the field is empty

  // ---- The field. Places count UTF-16 units ----

  bool TakesText() const override { return true; }
  void ShowValue(int row, const string& text) override;
  string GetText() const override { return field_->GetText(kUTF8); }
  void SetText(const string& text) override;
  int32_t GetSelStart() const override { return field_->GetSelStartCharacter(); }
  int32_t GetSelLength() const override { return field_->GetSelCharacters(); }
  void SetSelStart(int32_t start) override { field_->SetSelStartCharacter(start); }
  void SetSelLength(int32_t length) override { field_->SetSelCharacters(length); }

  void setFont(const FontStructure& font) override;
  void MovePane(const Rect& bounds) override;
  void ResizePane(const Rect& bounds) override;
  void Redraw(Graphics& graphics) override;
  bool ChangeCursor(int x, int y) override;  // the application's holds for its parts, too
  void EnablePane(bool enable) override;
  void Deactivate() override;

  // Its field is shown and enabled a moment later than itself, and until then couldn't take the keys.
  bool AcceptFocus() const override { return IsEnabled() && IsShown() && field_->AcceptFocus(); }
  void GainedFocus() override;
  void LostFocus() override;
  void TabbedInto() override { field_->TabbedInto(); }

  // ---- What the list tells ----

  void RowChosen();
  bool HandleListKey(char32_t key);  // true: the list leaves it alone
  void ListLostFocus();

 protected:
  void VisibilityChanged(bool visible) override;

 private:
  // While one lives, the focus moves between the parts, of which the application doesn't hear.
  class Moving;

  bool CanPress(int /*x*/, int /*y*/) override { return true; }
  void Press(int x, int y, int modifiers) override;
  void AskForMenu(int x, int y, int modifiers) override;
  void BevelButtonDown(BevelButton*) override;
  void BevelMouseDrag(BevelButton*, int x, int y) override;

  bool EditControlTextChanging(EditControl*, int32_t start, int32_t count, int32_t place, const string& text,
                               bool isDrop) override;
  bool EditControlTextChange(EditControl*) override;
  void EditControlGainedFocus(EditControl*) override;
  void EditControlLostFocus(EditControl*) override;
  bool EditControlHandleKeyPress(EditControl*, char32_t& character, int key, int modifiers) override;

  Rect WithRoomForField(Rect bounds) const;
  Rect FieldPlace() const;
  Rect ArrowPlace() const;
  void PlaceParts();

  bool IsOpen() const { return listWindow_->IsWanted(); }
  Rect ListPlace() const;  // on the screen
  void OpenList();
  void CloseList();
  void PlaceList();  // with room for its rows

  void SelectQuietly(int row);
  void SelectRowWithText();
  void NoteSelected();
  string SelectedText() const;                  // empty: no row is
  void ShowSelected(bool selectsText = false);  // in the field
  void Choose();                                // the selected row
  void Complete();

  bool HasFocus() const;
  void TellFocus(bool hasIt);

  EditControl* field_;
  BevelButton* arrow_;
  Window* listWindow_;
  Object listObject_;      // the language's, which fires the events of the list
  RuntimeListbox* list_;   // its pane
  uint64_t selected_ = 0;  // the id of the row, which the list leaves while it follows the mouse; 0: none
  int32_t fieldHeight_;
  int moving_ = 0;
  bool isToldFocus_ = false;  // as the application has heard last
  bool isFilling_ = false;    // the field, with a text of which it doesn't hear
  bool hasNewText_ = false;   // something was typed, pasted or assigned: only that is completed
};
}  // namespace qz
