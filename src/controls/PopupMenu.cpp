#include "controls/PopupMenu.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "platform/toolbox/Menus.h"
#include "strings/captions.h"
#include "ui/ClassLib/window.h"

namespace qz {
namespace {
std::string ShownText(const string& text) { return std::string(StripAmpersand(text).GetUTF8String().Bytes()); }

struct Row {
  string text;
  Object data;
};
using Rows = std::deque<Row>;  // thousands can come and go at either end

class PopupMenu final : public ComboBox {
 public:
  PopupMenu(const FontStructure& font, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds)
      : ComboBox(owner, tabPanelIndex, bounds, {.procID = kPopupButtonProc, .maximum = INT32_MAX}, {}, font) {}

  int GetCount() const override { return static_cast<int>(rows_.size()); }
  void AddItems(std::span<stringStorage* const> texts) override;
  void InsertItem(int row, const string& text) override;
  void RemoveItem(int row) override;
  void ResetContent() override;
  string GetPopupItem(int row) const override { return rows_[static_cast<size_t>(row)].text; }
  void ChangeItem(int row, const string& text) override;
  Object GetItemData(int row) const override { return rows_[static_cast<size_t>(row)].data; }
  void SetItemData(int row, RuntimeObject* data) override {
    const Object before = std::exchange(rows_[static_cast<size_t>(row)].data, Object(data));
  }

  int Selection() const override { return selection_; }
  void SetSelection(int row, bool notify) override;
  string GetText() const override { return selection_ < 0 ? string() : GetPopupItem(selection_); }

  MenuRecord* MenuHandle() override { return Menu().get(); }
  void ReleaseMenuHandle() override { menu_ = nullptr; }

  void Close() override {
    const Rows removed = std::exchange(rows_, {});  // goes last
    selection_ = -1;
    ComboBox::Close();
  }

 private:
  void Press(int x, int y, int modifiers) override;

  void RowsHaveChanged();
  const MenuRef& Menu();
  void Choose(const MenuRecord& menu, size_t item);

  Rows rows_;
  int selection_ = -1;
  MenuRef menu_;  // null: the rows have changed since it was built
};

// ---- Rows ----

void PopupMenu::RowsHaveChanged() {
  menu_ = nullptr;
  setTitle(GetText());
}

void PopupMenu::AddItems(std::span<stringStorage* const> texts) {
  for (stringStorage* text : texts) rows_.push_back({string(text), {}});
  menu_ = nullptr;
}
void PopupMenu::InsertItem(int row, const string& text) {
  rows_.insert(rows_.begin() + row, {text, {}});
  if (row <= selection_) ++selection_;
  RowsHaveChanged();
}
void PopupMenu::ChangeItem(int row, const string& text) {
  string& before = rows_[static_cast<size_t>(row)].text;
  if (before.Compare(text) == 0) return;
  before = text;
  RowsHaveChanged();
}
void PopupMenu::RemoveItem(int row) {
  Hold hold(this);
  const Row removed = std::move(rows_[static_cast<size_t>(row)]);  // goes last
  rows_.erase(rows_.begin() + row);
  const int before = selection_;
  if (row <= before) selection_ = row == before ? -1 : before - 1;
  RowsHaveChanged();
  if (row <= before) Change();
}
void PopupMenu::ResetContent() {
  const Rows removed = std::exchange(rows_, {});  // goes last
  selection_ = -1;
  RowsHaveChanged();
}

// ---- The chosen one ----

void PopupMenu::SetSelection(int row, bool notify) {
  selection_ = std::clamp(row, -1, GetCount() - 1);
  setTitle(GetText());
  if (notify) Change();
}

const MenuRef& PopupMenu::Menu() {
  if (menu_) return menu_;
  menu_ = std::make_shared<MenuRecord>();
  menu_->items.reserve(rows_.size());
  for (const Row& row : rows_) {
    MenuItemRecord& item = menu_->items.emplace_back(MenuItemRecord{.text = ShownText(row.text)});
    item.isSeparator = item.text == "-";
  }
  return menu_;
}

void PopupMenu::Choose(const MenuRecord& menu, size_t item) {
  // Rows may have been added and removed while the menu was open.
  if (item >= rows_.size() || menu.items[item].text != ShownText(rows_[item].text)) return;
  const int row = static_cast<int>(item);
  if (row != selection_) SetSelection(row, true);
}

void PopupMenu::Press(int x, int y, int) {
  Hold hold(this);
  WindowsAboutToYield();  // a window that appears later closes the menu
  if (hold.IsClosing()) return;
  const ControlRef control = getControlHandle();
  const MenuRef menu = Menu();
  SetControlData(control, kButtonPart, "menu"_type, menu);
  SetControlValue(control, selection_ + 1);
  if (TrackControl(control, {ToCoordinate(y), ToCoordinate(x)}) && !hold.IsClosing())
    Choose(*menu, static_cast<size_t>(GetValue()) - 1);
}
}  // namespace

ComboBox* NewPopupMenu(const FontStructure& font, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds) {
  return new PopupMenu(font, owner, tabPanelIndex, bounds);
}
}  // namespace qz
