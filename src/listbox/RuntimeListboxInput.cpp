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
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  return !IsContextualClick() &&
         (PressCheckBox(row, place->column, mouse) || PressTriangle(row, mouse) || PressEditable(row, place->column));
}

bool RuntimeListbox::PressCheckBox(int32_t row, int32_t column, Point mouse) {
  box_ = {RowId(row), row, column};
  if (!FollowBox(mouse.h, mouse.v)) {
    box_ = {};
    return false;
  }
  CaptureMouse(this);
  return true;
}

bool RuntimeListbox::FollowBox(int x, int y) {
  box_.row = FindRow(box_.id, box_.row);
  const auto place = box_.row < 0 ? std::nullopt : CheckBoxRect(box_.row, box_.column);
  const bool isOn = place && PtInRect({ToCoordinate(y), ToCoordinate(x)}, *place);
  ShowPressed(isOn ? box_.row : -1, box_.column);
  return isOn;
}

void RuntimeListbox::HandleMouseDrag(int x, int y) {
  box_.id ? void(FollowBox(x, y)) : NuListbox::HandleMouseDrag(x, y);
}

void RuntimeListbox::HandleMouseUp(int x, int y) {
  if (!box_.id) return NuListbox::HandleMouseUp(x, y);
  const bool isOn = FollowBox(x, y);
  const auto [id, row, column] = std::exchange(box_, {});
  ShowPressed(-1, -1);
  if (row < 0) return;
  if (isOn) {
    CellEntry& cell = GetItemRow(row).Make(column);
    cell.checked = !cell.checked;
    InvalidateCell(row, column);
  }
  Fire(&CommonListboxEvents::CellAction, row, column);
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
  const CellEntry* cell = GetItemRow(place->row).Find(place->column);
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
  const bool isEditing = editor_ && editor_->HasKeys();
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
  if (AllowsSeveral()) enable("EditSelectAll");
  if (Selected().Count()) enable("EditCopy");
  Fire(&CommonListboxEvents::EnableMenuItems);
  if (!hold.IsClosing()) NuListbox::EnableMenuOptions();
}

bool RuntimeListbox::HandleRuntimeMenuCommand(RuntimeObject* item) {
  const string& name = MenuOf(item).name;
  if (AllowsSeveral() && CompareNames(name, "EditSelectAll") == 0) return SelectAll(), true;
  if (!Selected().Count() || CompareNames(name, "EditCopy") != 0) return NuListbox::HandleRuntimeMenuCommand(item);
  string text = GetSelectedText();
  PutStringOnClipboard(text, false);
  return true;
}
}  // namespace qz
