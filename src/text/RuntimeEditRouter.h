// Makes events of an EditField of what its editor tells. Masks and the Edit menu are served here, too.
//
// Who else has an editor (a list for its cells, a combo box) derives from this, perhaps with an EditField of its own,
// which nobody sees. Without one no event comes.
#pragma once
#include "text/editControl.h"

namespace qz {
class RuntimeEditRouter : public EditControlDelegate {
 public:
  explicit RuntimeEditRouter(RuntimeObject* editField = nullptr) : field_(editField) {}  // which it doesn't hold
  virtual ~RuntimeEditRouter() = default;
  void SetEditField(RuntimeObject* editField) { field_ = editField; }

  bool EditControlTextChanging(EditControl* pane, int32_t start, int32_t count, int32_t place, const string& text,
                               bool isDrop) override;
  bool EditControlTextChange(EditControl* pane) override;
  bool EditControlSelChange(EditControl* pane) override;
  bool EditControlTabbedInto(EditControl* pane) override;
  void EditControlGainedFocus(EditControl* pane) override;
  void EditControlLostFocus(EditControl* pane) override;
  bool EditControlHandleKeyPress(EditControl* pane, char32_t& character, int key, int modifiers) override;
  void EditControlEnableMenuOptions(EditControl* pane) override;
  bool EditControlHandleRuntimeMenuCommand(EditControl* pane, RuntimeObject* item) override;
  bool EditControlHandleAction(EditControl* pane, int32_t action) override;
  bool EditControlHandleMouseDown(EditControl* pane, int x, int y) override;
  void EditControlHandleMouseUp(EditControl* pane, int x, int y) override;

  void FormatTextForDisplay(EditControl* pane);  // or as it was typed: whichever has to show now (FieldText.h)

 private:
  RuntimeObject* field_;  // null: none
};
}  // namespace qz
