#include <algorithm>
#include <utility>

#include "listbox/BoundRows.h"
#include "listbox/CellEditor.h"
#include "listbox/ListboxControl.h"
#include "listbox/events.h"
#include "listbox/panes.h"
#include "runtime/ClassLib/RuntimeThread.h"

namespace qz {
// ---- Rows and cells ----

namespace {
CellEntry* FirstCell(const string& text) {
  auto* cell = new CellEntry(0);
  cell->text = text;
  return cell;
}
}  // namespace

uint64_t NewRowIds(int32_t count) {
  static uint64_t next = 1;
  return std::exchange(next, next + static_cast<uint64_t>(count));
}

RowEntry::RowEntry(const string& text, int16_t indent, State state)
    : id(NewRowIds(1)), state(state), indent(indent), cells(FirstCell(text)) {}

RowEntry::~RowEntry() {
  for (CellEntry* cell = cells; cell;) delete std::exchange(cell, cell->next);
}

CellEntry* RowEntry::Find(int column) const {
  CellEntry* cell = cells;
  while (cell && cell->column != column) cell = cell->next;
  return cell;
}

CellEntry& RowEntry::Make(int column) {
  CellEntry* last = cells;
  while (last->column != column && last->next) last = last->next;
  if (last->column == column) return *last;
  return *(last->next = new CellEntry(static_cast<uint8_t>(column)));
}

// ---- The list's life ----

RuntimeListbox::RuntimeListbox(ListboxControl& owner)
    : NuListbox(*this, owner.control.parentPane, owner.control.tabPanelIndex, owner.control.bounds), owner_(&owner) {
  RuntimeObject* list = &owner.control.object;
  const CommonListboxEvents& hooks = HooksOf(list);
  SetMouseEvents({&hooks.MouseDown, &hooks.MouseDrag, &hooks.MouseUp});
  paintsCells_ = hooks.CellBackgroundPaint.HandlerOf(list) || hooks.CellTextPaint.HandlerOf(list);
}

void RuntimeListbox::Close() {
  if (!owner_) return;
  if (owner_->control.pane == this) owner_->control.pane = nullptr;
  // These go last: what they hold may run the application's code.
  const Object list(&std::exchange(owner_, nullptr)->control.object);
  const auto rows = std::exchange(rows_, {});
  const auto bound = std::exchange(bound_, nullptr);
  const auto listeners = std::exchange(listeners_, {});
  ++changes_;
  if (CellEditor* editor = std::exchange(editor_, nullptr)) editor->ListCloses();
  NuListbox::Close();
  if (bound) bound->RemoveReceiver(list.get());
  ReleaseReceivers(list.get());
}

void RuntimeListbox::setFont(const FontStructure& font) {
  SetTextFont(string(font.name));
  SetTextFace(getMacStyle(font));
  SetTextSize(font.size);
  setHeadingFont({font.name, 0, 0, 0, font.size});
}

int32_t RuntimeListbox::GetRowHeight() const {
  if (owner_ && owner_->defaultRowHeight > 0) return owner_->defaultRowHeight;
  constexpr int32_t kFolderHeight = 18;  // has room for the triangle
  return std::max(NuListbox::GetRowHeight(), hierarchical_ ? kFolderHeight : 1);
}

void RuntimeListbox::SetHierarchical(bool hierarchical) {
  hierarchical_ = hierarchical;
  InvalidateRowHeight();
}

// ---- How cells look ----

const CellEntry* RuntimeListbox::FindCell(int32_t row, int32_t column) const {
  const RowEntry* entry = FindEntry(row);
  return entry ? entry->Find(column) : nullptr;
}

uint8_t RuntimeListbox::GetCellType(int32_t row, int32_t column) const {
  if (column >= Columns::kMost) return 0;
  if (IsEdited(row, column)) return CellEntry::kEditable;
  const CellEntry* cell = FindCell(row, column);
  return cell && cell->type ? cell->type : owner_->columnTypes[column];
}
alignmentOptions RuntimeListbox::GetCellAlignment(int32_t row, int32_t column) const {
  if (column >= Columns::kMost) return alignmentOptions::kDefault;
  const CellEntry* cell = FindCell(row, column);
  return cell && cell->alignment ? alignmentOptions{cell->alignment} : GetColumns()[column].alignment;
}
int32_t RuntimeListbox::GetCellAlignmentOffset(int32_t row, int32_t column) const {
  if (column >= Columns::kMost) return 0;
  const CellEntry* cell = FindCell(row, column);
  const bool hasOwn = cell && (cell->alignment || cell->alignmentOffset);
  return hasOwn ? cell->alignmentOffset : GetColumns()[column].alignmentOffset;
}
int16_t RuntimeListbox::GetCellFontSize(int32_t row, int32_t column) const {
  if (column >= Columns::kMost) return 0;
  const CellEntry* cell = FindCell(row, column);
  return cell && cell->textSize ? cell->textSize : owner_->font.TextSize;
}

// ---- Adding and removing rows ----

int32_t RuntimeListbox::AddItem(const string& text, RowEntry::State state) {
  Expansion* folder = expansion_;
  while (folder && !folder->IsFilledBy(ThreadNumber(GetCurrentRuntimeThread()))) folder = folder->outer;
  if (folder && folder->changes != changes_) {  // it may have moved
    folder->at = FindRow(folder->row, folder->at);
    folder->end = folder->at < 0 ? 0 : EndOfChildren(folder->at);
    folder->changes = changes_;
  }
  const bool isInside = folder && folder->at >= 0;
  const int32_t row = isInside ? folder->end : GetRowCount();
  InsertItem(row, text, isInside ? folder->indent : 0, state);
  return row;
}

void RuntimeListbox::InsertItem(int32_t row, const string& text, int16_t indent, RowEntry::State state) {
  rows_.Insert(row, {std::make_unique<RowEntry>(text, indent, state)});
  for (Expansion* folder = expansion_; folder; folder = folder->outer) {  // their places follow at once
    if (folder->changes != changes_) continue;
    ++folder->changes;
    if (row <= folder->at)
      ++folder->at, ++folder->end;
    else if (row <= folder->end)
      folder->end = indent < folder->indent ? row : folder->end + 1;
  }
  ++changes_;
  InsertRows(row, 1);
  owner_->lastIndex = row;
}

std::vector<RuntimeListbox::Row> RuntimeListbox::TakeRows(int32_t first, int32_t count) {
  std::vector<Row> taken(count);
  for (int32_t i = 0; i < count; ++i) rows_.Update(first + i, [&](Row& row) { std::swap(row, taken[i]); });
  rows_.Remove(first, count);
  ++changes_;
  return taken;
}

// While the application hears of it, removing the row once more does nothing. Once it has gone its number still stands
// for it, but only that one time: a handler that removes whatever is first comes to an end.
void RuntimeListbox::RemoveItem(int32_t row) {
  if (rows_[row]->isGoing || std::exchange(removal_, {}) == Removal{row, changes_}) return;
  Hold hold(this);
  const uint64_t id = rows_[row]->id;
  rows_[row]->isGoing = true;
  EndEditFor(row, 1);
  row = FindRow(id, row);
  if (row < 0) return;
  if (Selected().Has(row)) ListboxSelChanging(this);
  row = FindRow(id, row);
  if (row < 0) return;
  const auto removed = TakeRows(row, 1);  // goes last
  removal_ = {row, changes_};
  RemoveRows(row, 1);
  removal_ = {};
}

void RuntimeListbox::ResetContent() {
  if (IsBound()) return;
  Hold hold(this);
  EndEdit(false);
  if (Selected().Count()) ListboxSelChanging(this);
  if (!owner_ || IsBound()) return;
  const auto removed = TakeRows(0, GetRowCount());
  RemoveRows(0, GetRowCount());
}

uint64_t RuntimeListbox::RowId(int32_t row) const { return bound_ ? bound_->IdOf(row) : rows_[row]->id; }

int32_t RuntimeListbox::FindRow(uint64_t id, int32_t near) const {
  if (bound_) return bound_->Find(id, near);
  const int32_t count = static_cast<int32_t>(rows_.size());
  if (near >= 0 && near < count && rows_[near]->id == id) return near;
  for (int32_t row = 0; row < count; ++row)
    if (rows_[row]->id == id) return row;
  return -1;
}

// ---- Events ----

void RuntimeListbox::ListboxDoubleClick(NuListbox*) { Fire(&CommonListboxEvents::DoubleClick); }

bool RuntimeListbox::ListboxDragReorderRows(NuListbox*, int32_t newPosition, int32_t parentRow) {
  if (!owner_) return false;
  RuntimeObject* list = &owner_->control.object;
  auto agrees = [](const Called<uint8_t>& asked) { return !asked.raised && asked.result; };
  return IsOldListbox(list) ? agrees(OldListboxHooks.DragReorderRows.Fire(list, newPosition))
                            : agrees(ListboxHooks.DragReorderRows.Fire(list, newPosition, parentRow));
}

void RuntimeListbox::ListboxSelChanging(NuListbox*) { TellListeners("selectionChanging"); }

// While the handler runs, what the program selects isn't told: two lists that follow each other would never come to
// rest. What the user selects is told afterwards.
void RuntimeListbox::ListboxSelChange(NuListbox*) {
  if (isInChange_ || !owner_) return;
  Hold hold(this);
  isInChange_ = true;
  do {
    isToldAgain_ = false;
  } while (!Fire(&CommonListboxEvents::Change).raised && isToldAgain_);
  isInChange_ = false;
  TellListeners("selectionChanged");
}

void RuntimeListbox::TellListeners(const char* method) {
  for (const Object& each : std::vector<Object>(listeners_))
    Ask<void>(each.get(), ListSelectionNotificationReceiverClass(), method);
}
void RuntimeListbox::addLSNR(RuntimeObject* receiver) {
  if (receiver) listeners_.emplace_back(receiver);
}
void RuntimeListbox::removeLSNR(RuntimeObject* receiver) {
  const auto found =
      std::find_if(listeners_.begin(), listeners_.end(), [&](const Object& each) { return each.get() == receiver; });
  if (found == listeners_.end()) return;
  const Object removed = *found;
  listeners_.erase(found);
}

void RuntimeListbox::GainedFocus() {
  InvalidatePane();
  Hold hold(this);
  Fire(&CommonListboxEvents::GotFocus);
  PerformAction(&ListboxControl::gotFocus);
}
void RuntimeListbox::LostFocus() {
  InvalidatePane();
  Hold hold(this);
  Fire(&CommonListboxEvents::LostFocus);
  PerformAction(&ListboxControl::lostFocus);
}
void RuntimeListbox::PerformAction(ActionNotifierHandler ListboxControl::*receivers) {
  if (!owner_) return;
  const Object held(&owner_->control.object);
  (owner_->*receivers).PerformAction();
}

void RuntimeListbox::ListboxHeaderPress(int32_t column) {
  if (!owner_) return;
  Hold hold(this);
  RuntimeObject* list = &owner_->control.object;
  const auto pressed = IsOldListbox(list) ? OldListboxHooks.HeaderPressed.Fire(list, column)
                                          : ListboxHooks.HeaderPressed.Fire(list, column);
  if (!pressed.raised && !pressed.result) ListboxResort(column);
}
}  // namespace qz
