// What the language's PopupMenu shows itself with: rows, one of which is chosen. Each has a text and perhaps an object.
// PopupMenu.h has the button that opens them as a menu.
//
// Rows count from 0; -1 is none. In their texts "&" marks a mnemonic, and "-" alone is a separator, which is a row too.
#pragma once
#include <span>

#include "controls/DataControlBinding.h"
#include "controls/OSControl.h"
#include "platform/toolbox/Menus.h"

namespace qz {
class ComboBox : public OSControl {
 public:
  using OSControl::OSControl;

  // ---- Rows. Those that are named must exist ----

  virtual int GetCount() const = 0;
  virtual void AddItems(std::span<stringStorage* const> texts) = 0;
  virtual void InsertItem(int row, const string& text) = 0;  // also behind the last one; without a Change
  virtual void RemoveItem(int row) = 0;  // another row stays chosen; Change tells where that or its place has changed
  virtual void ResetContent() = 0;       // removes them all, without a Change
  virtual string GetPopupItem(int row) const = 0;
  virtual void ChangeItem(int row, const string& text) = 0;
  virtual Object GetItemData(int row) const = 0;
  virtual void SetItemData(int row, RuntimeObject* data) = 0;

  // ---- The chosen one ----

  virtual int Selection() const = 0;
  virtual void SetSelection(int row, bool notify) = 0;  // notify: Change tells, also when it was that row before
  virtual string GetText() const = 0;

  // ---- The rows as a menu of the system, until they change or it is released. Null: they aren't shown as one ----

  virtual MenuRecord* MenuHandle() { return nullptr; }
  virtual void ReleaseMenuHandle() {}

  // ---- Where the user can also type. The others answer neutral values ----

  virtual bool TakesText() const { return false; }
  // A value from outside, and the row that has it. Without one, the text stands alone, and the others choose none.
  virtual void ShowValue(int row, const string& /*text*/) { SetSelection(row, true); }
  virtual void SetText(const string& /*text*/) {}
  virtual int32_t GetSelStart() const { return 0; }
  virtual int32_t GetSelLength() const { return 0; }
  virtual void SetSelStart(int32_t /*start*/) {}
  virtual void SetSelLength(int32_t /*length*/) {}

  DataControlBinding binding;

 protected:
  // The events of the control. Any handler may close the pane.
  virtual void Change();
  void PopupMenuGotFocus();
  void PopupMenuLostFocus();

 private:
  Object Owner() const;  // null: it is being made, or its control is gone
};
}  // namespace qz
