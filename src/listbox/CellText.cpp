// The text of a list's cells, also of many at once.
#include <algorithm>

#include "listbox/BoundRows.h"
#include "listbox/CellEditor.h"
#include "listbox/events.h"
#include "qzruntime/strings/lineendings.h"
#include "strings/fields.h"

namespace qz {
namespace {
constexpr int kMostFields = 255;  // of a line; what follows is left out

// Calls take(field) for each field of a line, and answers what is behind the line; none: that was the last.
template <class Take>
std::optional<std::string_view> ReadLine(std::string_view text, Take take) {
  // A line always has at least one field: for empty text, take gets one empty field and the loop
  // ends.
  for (;;) {
    const size_t end = std::min(text.find_first_of("\t\r"), text.size());
    take(text.substr(0, end));
    if (end == text.size()) return std::nullopt;
    const bool isLast = text[end] == '\r';
    text.remove_prefix(end + 1);
    // Text that ends in \r gives an empty view here, not none, so a caller that loops reads one
    // more line: "a\r" is two lines, the second with a single empty field.
    if (isLast) return text;
  }
}
}  // namespace

string RuntimeListbox::GetText(int32_t row, int32_t column) {
  // -1 stands for all rows or all columns, so it passes this test even when the list is empty.
  if (row < -1 || row >= GetRowCount() || column < -1 || column >= kMostCells) return RaiseOutOfBounds();
  if (row >= 0 && column >= 0 && !IsBound()) {
    const CellEntry* cell = rows_[row]->Find(column);
    return cell ? TextOf(row, *cell) : string();
  }
  const int32_t end = row < 0 ? GetRowCount() : row + 1;
  // An empty list has end 0 and starts at -1, which JoinTexts takes for no row. For row 3 end is
  // 4, so the step after it answers -1 and just that row is read.
  return JoinTexts(end ? std::max(row, 0) : -1, column, [end](int32_t i) { return i + 1 < end ? i + 1 : -1; });
}

string RuntimeListbox::TextOf(int32_t row, const CellEntry& cell) const {
  // While a cell is edited the editor's text counts, which may differ from what the cell holds.
  return IsEdited(row, cell.column) ? editor_->Text() : cell.text;
}

string RuntimeListbox::GetSelectedText() {
  return JoinTexts(Selected().First(), -1, [this](int32_t i) { return Selected().Next(i); });
}

// A provider that is asked may change or unbind its rows: those count that are there when their turn comes.
template <class Next>
string RuntimeListbox::JoinTexts(int32_t first, int32_t column, Next next) {
  const Hold hold(this);
  const auto bound = bound_;
  // Kept to compare with in the loop: rows added meanwhile are not read, and a changed binding
  // ends it.
  const int32_t end = GetRowCount();
  const string tab("\t", kUTF8), ending("\r", kUTF8);  // as most cells are
  // The pieces are bare pointers, so a text made on the way must live here until join has read it.
  std::vector<string> held;                            // those that no cell holds
  std::vector<stringStorage*> pieces;
  bool hasText = false;
  auto add = [&](int32_t at, const string& text) {
    // The tab counts as text even when the field is empty, so that empty fields keep their place
    // in a whole row.
    if (column < 0 && at > 0) pieces.push_back(tab.storage()), hasText = true;
    if (!text.empty()) pieces.push_back(text.storage()), hasText = true;
  };
  for (int32_t i = first; i >= 0 && i < std::min(end, GetRowCount()) && bound_ == bound; i = next(i)) {
    // Endings go between rows, but not before the first text: "", "a", "", "b" of one column
    // become "a\r\rb".
    if (hasText) pieces.push_back(ending.storage());
    if (bound) {
      const BoundRow row(*bound, i);
      // How many fields there are is known only from the row, so for bound rows the upper limit of
      // column is tested here.
      if (row && column >= row.FieldCount()) return RaiseOutOfBounds();
      const int32_t endOfFields = column < 0 ? row.FieldCount() : column + 1;
      for (int32_t at = std::max(column, 0); at < endOfFields; ++at) add(at, held.emplace_back(row.Field(at)));
      continue;
    }
    for (const CellEntry* cell = rows_[i]->cells; cell; cell = cell->next) {
      if (column >= 0 && cell->column != column) continue;
      add(cell->column, IsEdited(i, cell->column) ? held.emplace_back(editor_->Text()) : cell->text);
    }
  }
  return join(pieces, {});
}

void RuntimeListbox::SetText(int32_t row, int32_t column, const string& given) {
  if (IsBound()) return;
  // A row behind the last one is accepted only together with column -1, since SetRowText adds the
  // missing rows.
  const bool isRowThere = row >= -1 && (row < GetRowCount() || column == -1);
  if (!isRowThere || column < -1 || column >= kMostCells) return void(RaiseOutOfBounds());
  // In UTF-8 the bytes of tab and \r are never part of another character, so ReadLine can search
  // bytes.
  const string text = given.GetUTF8String();
  if (row == -1 && column == -1) return SetAllText(text, false);
  if (row == -1) return SetColumnText(column, text);
  if (column == -1) return SetRowText(row, text);
  const CellEntry* held = rows_[row]->Find(column);
  // The same text again ends here, without a call of CellChanged.
  if (held && IsSame(held->text, text)) return;
  rows_[row]->Make(column).text = text;
  CellChanged(row, column);
}

void RuntimeListbox::GrowColumns(int32_t count) {
  SetColumnCount(std::min(std::max(count, ColumnCount()), Columns::kMost));
}

void RuntimeListbox::SetRowText(int32_t row, const string& text) {
  if (text.empty()) return;
  constexpr int32_t kMostAdded = 10'000'000;  // more would take all memory
  // Tested before anything is added: an empty list takes row 9,999,999, but refuses row 10,000,000
  // and stays as it was.
  if (row - GetRowCount() >= kMostAdded) return void(RaiseOutOfMemory());
  while (row >= GetRowCount()) AddItem({}, RowEntry::kNoFolder);
  int32_t column = 0;
  // The answer is dropped, so what follows the first \r is left out. Cells behind the last field
  // given keep their text.
  ReadLine(text.Bytes(), [&](std::string_view field) {
    if (column < kMostFields) rows_[row]->Make(column).text = string(field, text.Encoding());
    ++column;
  });
  CellChanged(row, -1);
  GrowColumns(column);
}

// The text is a table, of which one column is taken.
void RuntimeListbox::SetColumnText(int32_t column, const string& text) {
  if (text.empty()) return;
  std::optional<std::string_view> rest = text.Bytes();
  for (int32_t row = 0; rest; ++row) {
    if (row >= GetRowCount()) AddItem({}, RowEntry::kNoFolder);
    int32_t at = 0;
    rest = ReadLine(*rest, [&](std::string_view field) {
      // For column 1, "a\tb\rc\td" puts b in row 0 and d in row 1. A line with too few fields
      // leaves the cell of its row alone.
      if (at++ == column && column < kMostFields) rows_[row]->Make(column).text = string(field, text.Encoding());
    });
    // With \r\n the \n would otherwise become the start of the next line's first field.
    if (rest && rest->starts_with('\n')) rest->remove_prefix(1);
  }
  CellChanged(-1, column);
  GrowColumns(column + 1);
}

void RuntimeListbox::SetAllText(const string& text, bool initial) {
  Hold hold(this);
  // Comes before the tests, so that empty text still empties the list.
  ResetContent();
  if (text.empty() || !owner_ || IsBound()) return;
  std::optional<std::string_view> rest = text.Bytes();
  if (initial && HasHeading()) {
    SetHeadingNames(-1, text);
    const size_t end = rest->find('\r');
    // The text was a heading alone, with or without its \r, so there are no rows to add.
    if (end == rest->npos || end + 1 == rest->size()) return;
    rest->remove_prefix(end + 1);
  }
  int32_t widest = 0;
  while (rest) {
    int32_t column = 0;
    RowEntry* row = nullptr;
    rest = ReadLine(*rest, [&](std::string_view field) {
      const string cell(field, text.Encoding());
      // The first field makes the row through AddItem, whose answer tells where it is; the later
      // fields go to that row.
      if (!row)
        row = &GetItemRow(AddItem(cell, RowEntry::kNoFolder));
      else if (column < kMostFields)
        row->Make(column).text = cell;
      widest = std::max(widest, ++column);
    });
  }
  // Unlike GrowColumns this can also lower the number of columns. Initial content leaves the
  // number as it is.
  if (!initial) SetColumnCount(std::min(widest, Columns::kMost));
}

void RuntimeListbox::ResetInitialContent(const string& text) {
  // ReadLine ends lines at \r alone, so other line endings are turned into it first.
  const auto lines = string::Adopt(RuntimeReplaceLineEndings(text.storage(), string("\r").storage()));
  SetAllText(lines.GetUTF8String(), true);
}
}  // namespace qz
