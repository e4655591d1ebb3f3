// What the user does with the cells of a list, as events of the language; and what he chooses from the menus.
#include "controls/DisclosureTriangle.h"
#include "listbox/CellEditor.h"
#include "listbox/events.h"
#include "qzruntime/ui/menubar.h"
#include "runtime/backgroundTask.h"
#include "strings/TextEncodingUtil.h"
#include "strings/comparison.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Menu.h"
#include "ui/clipboard.h"
#include "ui/eventLayer.h"

namespace qz {
// ---- Clicks ----

bool RuntimeListbox::RequiresSelection() const { return owner_ && owner_->requiresSelection; }

bool RuntimeListbox::HandleRowClick(int32_t row, int x, int y) {
  const auto place = GetRowColFromXY(x - Bounds().left, y - Bounds().top);
  if (!place) return false;
  Hold hold(this);
  const CellArea cell = GetCellArea(row, place->column);
  const uint64_t id = RowId(row);
  const auto click = Fire(&CommonListboxEvents::CellClick, row, place->column, x - cell.left, y - cell.top);
  if (click.result || hold.IsClosing()) return true;
  row = FindRow(id, row);
  if (row < 0) return true;
  if (!IsContextualClick() && editor_ && editor_->HasGoneBack()) return true;  // from this click, which has ended it
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  return !IsContextualClick() && !IsBound() &&
         (PressCheckBox(row, place->column, mouse) || PressTriangle(row, mouse) ||
          PressEditable(row, place->column, mouse));
}

// A check box changes when the button comes up over it.
class RuntimeListbox::BoxPress final : public ListPress {
 public:
  BoxPress(RuntimeListbox& list, int32_t row, int32_t column)
      : list_(list), id_(list.RowId(row)), row_(row), column_(column) {}

  bool Follow(int x, int y) {  // whether the mouse is on it
    row_ = list_.FindRow(id_, row_);
    const auto place = row_ < 0 ? std::nullopt : list_.CheckBoxRect(row_, column_);
    const bool isOn = place && PtInRect({ToCoordinate(y), ToCoordinate(x)}, *place);
    list_.ShowPressed(isOn ? row_ : -1, column_);
    return isOn;
  }
  void Drag(int x, int y) override { Follow(x, y); }
  void Release(int x, int y) override {
    const bool isOn = Follow(x, y);
    list_.ShowPressed(-1, -1);
    if (row_ < 0) return;
    if (isOn) {
      CellEntry& cell = list_.GetItemRow(row_).Make(column_);
      cell.checked = !cell.checked;
      list_.CellChanged(row_, column_);
      list_.RefreshPane();  // which may have handlers paint the row
      row_ = list_.IsClosing() ? -1 : list_.FindRow(id_, row_);
      if (row_ < 0) return;
    }
    list_.Fire(&CommonListboxEvents::CellAction, row_, column_);
  }

 private:
  RuntimeListbox& list_;
  const uint64_t id_;
  int32_t row_;  // where it was last
  const int32_t column_;
};

bool RuntimeListbox::PressCheckBox(int32_t row, int32_t column, Point mouse) {
  auto press = std::make_shared<BoxPress>(*this, row, column);
  if (!press->Follow(mouse.h, mouse.v)) return false;
  FollowPress(std::move(press));
  return true;
}

bool RuntimeListbox::PressTriangle(int32_t row, Point mouse) {
  const auto place = TriangleRect(row);
  if (!place || !PtInRect(mouse, *place)) return false;
  Hold hold(this);
  const uint64_t id = RowId(row);
  const bool wasOpen = GetItemRow(row).state == RowEntry::kExpanded;
  bool hasChanged;
  Triangle().handleTriangleClick(mouse, *place, wasOpen, hasChanged);
  if (!hasChanged || hold.IsClosing()) return true;
  Triangle().animateChange(*place, !wasOpen);
  if (hold.IsClosing()) return true;
  row = FindRow(id, row);
  if (row >= 0) wasOpen ? CollapseItem(row) : ExpandItem(row);
  return true;
}

// Over cells that are editable by themselves, not through their column.
bool RuntimeListbox::ChangeCursor(int x, int y) {
  if (NuListbox::ChangeCursor(x, y)) return true;
  const bool isInContent = PtInRect({ToCoordinate(y), ToCoordinate(x)}, GetContentRect());
  const auto place = isInContent ? GetRowColFromXY(x - Bounds().left, y - Bounds().top) : std::nullopt;
  if (!place || place->column >= ColumnCount() || !IsEnabled() || !IsShown() || !IsActive()) return false;
  const CellEntry* cell = FindCell(place->row, place->column);
  if (!cell || cell->type != CellEntry::kEditable) return false;
  EstablishCursor(GetCursor(SystemCursor::kIBeam));
  return true;
}

// ---- Keys ----

bool RuntimeListbox::HandleKeyPress(char character, int key, int modifiers) {
  Hold hold(this);
  const string typed(std::string_view(&character, 1), GetSystemEncoding());
  return Fire(&CommonListboxEvents::KeyDown, typed.storage()).result || hold.IsClosing() ||
         NuListbox::HandleKeyPress(character, key, modifiers);
}

bool RuntimeListbox::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  if (character < 0x80) return HandleKeyPress(static_cast<char>(character), key, modifiers);
  Hold hold(this);
  return Fire(&CommonListboxEvents::KeyDown, UnicodeChar(character, kUTF8).storage()).result || hold.IsClosing();
}

bool RuntimeListbox::HandleCmdKeyPress(char character, int key, int modifiers) {
  const bool isEditing = IsTyping();
  if (isEditing && IsCommandStop(character, key, modifiers)) return EndEdit(false), true;
  const int32_t row = hierarchical_ && !isEditing ? Selected().First() : -1;
  if (row >= 0 && character == keychar::kRight && ExpandItem(row)) return true;
  if (row >= 0 && character == keychar::kLeft && CollapseItem(row)) return true;
  return NuListbox::HandleCmdKeyPress(character, key, modifiers);
}

// ---- Menus ----

void RuntimeListbox::EnableMenuOptions() {
  Hold hold(this);
  auto enable = [](const char* name) {
    if (const auto item = Object::Adopt(RuntimeMenuReference(string(name).storage()))) RuntimeEnableMenu(item.get());
  };
  const bool isEditing = IsTyping();  // then both are for the text alone, also where that has nothing for them
  if (!isEditing && AllowsSeveral()) enable("EditSelectAll");
  if (!isEditing && Selected().Count()) enable("EditCopy");
  Fire(&CommonListboxEvents::EnableMenuItems);
  if (!hold.IsClosing()) NuListbox::EnableMenuOptions();
}

bool RuntimeListbox::HandleRuntimeMenuCommand(RuntimeObject* item) {
  if (IsTyping()) return NuListbox::HandleRuntimeMenuCommand(item);
  const string& name = MenuOf(item).name;
  if (AllowsSeveral() && CompareNames(name, "EditSelectAll") == 0) {
    const Hold hold(this);
    SelectAll();
    NoteSelectedByUser();
    return true;
  }
  if (!Selected().Count() || CompareNames(name, "EditCopy") != 0) return NuListbox::HandleRuntimeMenuCommand(item);
  string text = GetSelectedText();
  PutStringOnClipboard(text, false);
  return true;
}
}  // namespace qz
