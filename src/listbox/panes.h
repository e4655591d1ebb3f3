// The pane of a list, in four layers, each on top of the one before:
//
//   CommonListbox      columns, headings, the column that it is sorted by
//   ScrollingListbox   where the content lies between the frame, the headings and two scroll bars
//   NuListbox          how many rows there are, which of them are selected, and which is the first in sight
//   RuntimeListbox     what the rows hold, for an object of the language, whose events it fires
//
// Rows and columns count from 0. What changes is only marked; scroll bars follow before the next drawing, or when
// somebody asks for what depends on them.
#pragma once
#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "controls/ClickablePane.h"
#include "controls/DataControlBinding.h"
#include "controls/RuntimeControl.h"
#include "controls/Scroller.h"
#include "listbox/Columns.h"
#include "listbox/Headings.h"
#include "listbox/ListPress.h"
#include "listbox/SelectedRows.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "text/SummedList.h"
#include "ui/DoubleClickTester.h"

namespace qz {
class BoundRows;
class DisclosureTriangle;
class NuListbox;
class RowsPicture;
struct ActionNotifierHandler;
struct ListboxControl;

// ---- Columns ----

class CommonListbox : public ClickablePane {
 public:
  CommonListbox(SubPane* parent, int32_t tabPanelIndex, const Rect& bounds);

  virtual Rect GetContentRect() const = 0;  // where rows are drawn
  virtual Rect GetHeaderRect() const = 0;   // where the headings are; empty without them
  Rect GetContentClipRect() const override;
  int32_t ContentWidth() const { return std::max(GetContentRect().right - GetContentRect().left, 0); }
  // To be drawn again; -1 stands for every row or every column.
  virtual void InvalidateCell(int32_t row, int32_t column) = 0;
  // Cells have moved, or some are selected: only what looks different will be drawn.
  virtual void InvalidateContent() = 0;

  int ColumnCount() const { return columns_.Count(); }
  // Whether a program can name it: also the one behind the last, but for 64 columns.
  bool HasColumn(int32_t column) const { return column >= 0 && column <= ColumnCount() && column < Columns::kMost; }
  void SetColumnCount(int count);  // 1 to 64
  const Columns& GetColumns() const { return columns_; }
  void ReCalculateColumnWidths();
  bool SetColWidthExpression(int column, const string& expression);  // false: raised
  void SetColumnAlignment(int column, alignmentOptions alignment, int32_t offset);
  void SetUserResizable(bool resizable);  // by dragging the edges of headings
  void SetColUserResizable(int column, bool resizable) { columns_[column].userResizable = resizable; }
  // How far the user can drag them; as in Columns.
  bool SetMinColWidthExpression(int column, const string& expression) {
    return columns_.SetMinimumExpression(column, expression, ContentWidth());
  }
  bool SetMaxColWidthExpression(int column, const string& expression) {
    return columns_.SetMaximumExpression(column, expression, ContentWidth());
  }
  void SetMinColWidthActual(int column, int32_t width) { columns_.SetMinimum(column, width, ContentWidth()); }
  void SetMaxColWidthActual(int column, int32_t width) { columns_.SetMaximum(column, width, ContentWidth()); }

  bool HasHeading() const { return hasHeading_; }
  void SetHasHeading(bool has);
  static constexpr int kHeadingHeight = 20;
  void SetHeadingNames(int column, const string& text);  // -1: all, with tabs between them

  int32_t SortedColumn() const { return sortedColumn_; }  // -1: none
  void StoreSortedColumn(int32_t column);                 // sorts nothing; with -1 no heading shows an order
  void SetSortColumn(int32_t column);  // as if its heading had been pressed; one that isn't there does nothing
  void SetSortColumnDirection(int column, sortDirection direction);
  int32_t MarkedColumn() const { return markedColumn_; }  // whose heading shows the order; -1: none
  void PressHeading(int column);                          // by the user: the second time it turns the order round
  void setHeadingFont(const FontStructure& font) { headings_.SetFont(font); }
  void SetColWidthActual(int column, int32_t width);

  void FollowPress(std::shared_ptr<ListPress> press);  // until the button is up
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  bool ChangeCursor(int x, int y) override;
  void Close() override;

  int32_t ScrollX() const { return scrollX_; }  // how far the content has moved to the left, in pixels

 protected:
  virtual void ColumnsChanged() = 0;  // their widths, perhaps
  virtual void ListboxHeaderPress(int32_t /*column*/) {}
  void StoreScrollX(int32_t x);
  void MarkHeading(int32_t column);
  Headings& GetHeadings() { return headings_; }

 private:
  void ChangeColumns();  // tells the headings too

  Columns columns_;
  Headings headings_{*this};
  std::shared_ptr<ListPress> press_;  // null: there is none, or it is the application's
  bool hasHeading_ = false;
  int32_t sortedColumn_ = -1, markedColumn_ = -1;
  int32_t scrollX_ = 0;
};

// ---- The frame ----

class ScrollingListbox : public CommonListbox, protected ScrollerDelegate {
 public:
  using CommonListbox::CommonListbox;

  Rect GetContentRect() const override;
  Rect GetHeaderRect() const override;
  void HandleMouseDrag(int x, int y) override;
  void MovePane(const Rect& bounds) override;
  bool HandleAction(int32_t action) override;
  void SetTextSize(int16_t size) override;

  void WantScrollers(bool horizontal, bool vertical);
  static constexpr int kHorizontalStep = 16;  // of an arrow, and a notch of the wheel
  bool WantsHScroller() const { return horizontal_.isWanted; }
  bool WantsVScroller() const { return vertical_.isWanted; }
  void SetAutoHideScrollbars(bool hide);  // while everything can be seen
  void SetScrollerWidth(int32_t width);
  void SetScrollerOffset(int32_t offset);  // leaves so much free at the far end of each

  int32_t GetNumberOfVisibleRows() const;  // whole ones
  virtual int32_t GetRowHeight() const;    // of every row; never 0
  void InvalidateRowHeight();
  virtual int32_t GetRowCount() const = 0;
  virtual int32_t GetScrollRow() const = 0;  // the first row in sight

  void AdjustScrollers();  // and the headings, if something has changed since

 protected:
  void ColumnsChanged() override { MarkScrollers(); }
  void MarkScrollers() { areAdjusted_ = false; }
  int32_t VisibleRows(bool besideHScroller) const;       // whole ones
  Scroller* VScroller() const { return vertical_.bar; }  // null: it isn't wanted
  Scroller* HScroller() const { return horizontal_.bar; }

 private:
  struct Bar {
    Scroller* bar = nullptr;  // a child, as long as it is wanted
    bool isWanted = false;
    bool isPresent = false;  // has its place beside the content
  };
  void Want(Bar& bar, bool wanted);
  void Place(Bar& bar, const Rect& bounds);
  Rect InnerRect() const;  // without the frame and the headings

  Bar horizontal_, vertical_;
  bool autoHide_ = true;
  bool areAdjusted_ = true, isAdjusting_ = false;
  int32_t scrollerWidth_ = 15, scrollerOffset_ = 0;
  mutable int32_t rowHeight_ = 0;  // 0: to be measured
};

// ---- Rows ----

// Hears of what happens to a list. It may change the list, or close it.
class NuListboxDelegate {
 public:
  virtual void ListboxDoubleClick(NuListbox*) {}
  virtual void ListboxSelChanging(NuListbox*) {}  // the selection is about to change
  virtual void ListboxSelChange(NuListbox*) {}
  virtual void ListboxSelectedByUser(NuListbox*) {}                  // besides, where it wasn't the program
  virtual void ListboxScrolled(NuListbox*, int32_t /*distance*/) {}  // in pixels; above 0: the rows have moved down
  virtual bool ListboxDragReorderRows(NuListbox*, int32_t /*newPosition*/, int32_t /*parentRow*/) { return false; }

 protected:
  ~NuListboxDelegate() = default;
};

class NuListbox : public ScrollingListbox {
 public:
  NuListbox(NuListboxDelegate& delegate, SubPane* parent, int32_t tabPanelIndex, const Rect& bounds)
      : ScrollingListbox(parent, tabPanelIndex, bounds), delegate_(delegate) {}

  int32_t GetRowCount() const override { return rowCount_; }

  // Where rows are -1, there is none. All that change the selection tell the delegate before and after.
  const SelectedRows& Selected() const { return selected_; }
  void SetSelection(int32_t row, bool reveal);  // that row alone; none for one that isn't there
  void setSelected(int32_t row, bool select);
  void SpreadSelection(int32_t a, int32_t b);  // also a, b and all between them
  void SelectAll();                            // where several can be selected
  bool AllowsSeveral() const { return allowsSeveral_; }
  void SetSelectionType(bool allowsSeveral) { allowsSeveral_ = allowsSeveral; }

  int32_t GetScrollRow() const override { return topRow_; }
  void SetScrollRow(int32_t row);  // the first row in sight, as far as there are enough below it
  void revealRow(int32_t row);     // scrolls as little as it takes
  void SetScrollPositionX(int32_t x);
  // One that is there. A column that is wider than the list stays where a part of it is in sight; of others, the last
  // two pixels may stay outside.
  void MakeSureColumnVisible(int32_t column);
  void MakeSureCellVisible(int32_t row, int32_t column);  // -1 for either: nothing happens

  // Where rows lie, in the window's content.
  int32_t GetLastVirtualRowInView() const;  // also beyond the last one, as if the list went on
  struct Span {
    Rect bounds, visible;
  };
  // Of those rows, as far as the list reaches; none where the first one isn't in sight.
  std::optional<Span> GetVisibleSpanBounds(int32_t first, int32_t count) const;
  struct PlaceInRow {
    int32_t row, x, y;
  };
  std::optional<PlaceInRow> RowFromPoint(int32_t x, int32_t y) const;  // also beside and below the content

  struct Place {
    int32_t row, column;
  };
  // What lies there, counted from the list's corner. Right of all columns it is the one behind the last; below all rows
  // and outside of them, none.
  std::optional<Place> GetRowColFromXY(int32_t x, int32_t y) const;

  void InvalidateContent() override;
  virtual void InvalidateRowAndAllAfter(int32_t row) = 0;

  // ---- The mouse and the keys: NuListboxInput.cpp ----

  bool MouseDownFallsThrough() const override { return false; }
  void ResizePane(const Rect& bounds) override;
  bool HandleMouseWheel(int x, int y, int dx, int dy) override;
  bool HandleKeyPress(char character, int key, int modifiers) override;

  // While one lives, nobody hears of changes to the selection.
  class Quiet {
   public:
    explicit Quiet(NuListbox& list) : list_(list) { ++list_.quiet_; }
    ~Quiet() { --list_.quiet_; }
    Quiet(const Quiet&) = delete;
    Quiet& operator=(const Quiet&) = delete;

   private:
    NuListbox& list_;
  };

 protected:
  void InvalidateInContent(const Rect& rect);  // to be shown, whatever has to be drawn for that
  void BeginRedraw();
  void SelectRows(int32_t first, int32_t end);  // those alone
  void TellSelected() {                         // the selection has changed
    if (!quiet_) delegate_.ListboxSelChange(this);
  }
  // Whatever the user selects goes through one of these, since it is told also while a handler runs.
  void NoteSelectedByUser() {
    if (!quiet_) delegate_.ListboxSelectedByUser(this);
  }
  void TellSelectedByUser();
  // While something is dragged at an edge, by so many rows. Nothing: it isn't time yet. False: there are no more.
  std::optional<bool> ScrollOn(int32_t rows);
  void InsertRows(int32_t at, int32_t count);
  // The delegate is told afterwards when some were selected; whoever removes them tells it before, while they are
  // there.
  void RemoveRows(int32_t at, int32_t count);
  // For rows that have changed by themselves, so that nobody could be told before.
  void ReplaceRows(int32_t count);  // all of them, by so many others. The delegate is told if some were selected
  void MoveSelection(const std::vector<int32_t>& order);  // order: for each row, the number that it had
  void TellSelection();                                   // that it changes and has changed
  void ScrollerValueChanged(Scroller* scroller, int32_t before, int32_t now) override;

  // Rows by numbers that never change.
  virtual uint64_t RowId(int32_t row) const = 0;                                        // of one that is there
  virtual int32_t FindRow(uint64_t id, int32_t near) const = 0;                         // -1: it has gone
  virtual bool RequiresSelection() const = 0;                                           // the user can't clear it
  virtual bool HandleRowClick(int32_t /*row*/, int /*x*/, int /*y*/) { return false; }  // true: that was all
  // The user has pressed a row, perhaps to drag it. False: it can't be.
  virtual bool PressToDrag(int32_t /*row*/, Point, int /*modifiers*/, bool /*isSecondClick*/) { return false; }
  void ForgetClick() { clickedRow_ = 0; }  // the next one isn't the second of two
  virtual bool PressEditor(int /*x*/, int /*y*/, int /*modifiers*/) { return false; }  // false: none is there

 private:
  bool CanPress(int /*x*/, int /*y*/) override { return true; }
  void Press(int x, int y, int modifiers) override { FollowClick(x, y, modifiers); }
  void AskForMenu(int x, int y, int modifiers) override;
  bool FollowClick(int x, int y, int modifiers);  // false: the application has taken it
  void PressFrame(int x, int y, int modifiers);
  class Selecting;  // the press that selects rows
  int32_t LastTopRow();

  template <class Change>
  void ChangeSelection(Change change);
  void ScrollContentVertically(int32_t row);
  void ScrollContentHorizontally(int32_t x);

  NuListboxDelegate& delegate_;
  SelectedRows selected_;
  int32_t rowCount_ = 0, topRow_ = 0;
  int32_t placedRows_ = INT32_MAX, placedInView_ = 0;  // how many there were when it was scrolled without a scroll bar
  int32_t quiet_ = 0;
  bool allowsSeveral_ = false;
  bool isInvalid_ = false;  // the content is marked already

  DoubleClickTester doubleClick_{4, 4};
  uint64_t clickedRow_ = 0;   // or the one that the mouse has reached since; 0: none
  bool hasDragged_ = false;   // to another one
  Clock::Span scrolledAt_{};  // by a drag at an edge
};

// ---- What rows hold ----

// What one column of a row holds. Zeros leave it to the column or to the list.
struct CellEntry {
  enum Type : uint8_t { kDefault, kNormal, kCheckBox, kEditable };
  enum Border { kTop, kLeft, kBottom, kRight };

  explicit CellEntry(uint8_t column) : column(column) {}

  CellEntry* next = nullptr;  // of its row
  string text;
  Object picture, tag;
  uint8_t style = 0;  // TextFaceBits
  const uint8_t column;
  uint8_t type = kDefault;
  uint8_t checked = 0;
  int16_t textSize = 0;
  int32_t alignment = 0;  // alignmentOptions
  int32_t alignmentOffset = 0;
  int32_t borders[4] = {};
};

inline bool IsSame(const string& a, const string& b) {  // also in their encoding
  return a.Encoding() == b.Encoding() && a.Bytes() == b.Bytes();
}

uint64_t NewRowIds(int32_t count);  // that no row has had, one after another: answers the first

// A row, with at most one cell for each column, in the order in which they were made. The first is that of column 0.
struct RowEntry {
  enum State : int16_t { kNoFolder = -1, kCollapsed, kExpanded };

  RowEntry(const string& text, int16_t indent, State state);
  ~RowEntry();
  RowEntry(const RowEntry&) = delete;
  RowEntry& operator=(const RowEntry&) = delete;

  CellEntry* Find(int column) const;  // null: it holds nothing there
  CellEntry& Make(int column);        // the same, or a new one

  const uint64_t id;       // no other row ever has it
  bool isGoing = false;    // its removal is being announced
  bool isDragged = false;  // by the user
  State state;
  int16_t indent;  // 0 at the top level
  CellEntry* const cells;
};

// A place in the window's content, as a Rect, which has no room for all of a wide column.
struct CellArea {
  int32_t top, left, bottom, right;
};

struct CellParts {  // none: the cell hasn't got it
  std::optional<Rect> triangle{}, checkBox{}, picture{};
  CellArea text{};
};

class RuntimeListbox final : public NuListbox, public NuListboxDelegate {
 public:
  static constexpr int kMostCells = 256;  // of a row; those behind the columns aren't seen

  explicit RuntimeListbox(ListboxControl& owner);  // where that wishes to be
  void Close() override;

  RowEntry& GetItemRow(int32_t row) { return *rows_[static_cast<size_t>(row)].entry; }  // one that is there
  // What the row holds there, and the row. Null: nothing. A bound list holds nothing in its rows.
  const CellEntry* FindCell(int32_t row, int32_t column) const;
  const RowEntry* FindEntry(int32_t row) const { return IsBound() ? nullptr : rows_[row].entry.get(); }

  // At the end, or as the last child of a folder that opens. Answers its number. The text stays in its encoding.
  int32_t AddItem(const string& text, RowEntry::State state);
  void InsertItem(int32_t row, const string& text, int16_t indent, RowEntry::State state);
  void RemoveItem(int32_t row);
  void ResetContent();  // removes all

  int32_t GetRowHeight() const override;
  void SetHierarchical(bool hierarchical);
  void setFont(const FontStructure& font);

  // How a cell looks: what it says itself, or else its column and the list. Zeros behind the last possible column.
  uint8_t GetCellType(int32_t row, int32_t column) const;
  alignmentOptions GetCellAlignment(int32_t row, int32_t column) const;
  int32_t GetCellAlignmentOffset(int32_t row, int32_t column) const;
  int16_t GetCellFontSize(int32_t row, int32_t column) const;

  // ---- Where the parts of cells lie, in the window's content: CellGeometry.cpp ----

  CellArea GetCellArea(int32_t row, int32_t column) const;          // also where there is none
  std::optional<Rect> CellRect(int32_t row, int32_t column) const;  // as much of it as shows; none: nothing does
  int32_t LeftOfLevel(int32_t level) const;                         // of what a row shows that lies so deep
  CellParts GetParts(int32_t row, int32_t column, const CellArea& cell) const;  // of a cell that is there
  // Also none where the cell doesn't show, or isn't there.
  std::optional<Rect> TriangleRect(int32_t row) const { return PartsInSight(row, 0).triangle; }
  std::optional<Rect> CheckBoxRect(int32_t row, int32_t column) const { return PartsInSight(row, column).checkBox; }

  // ---- Editing: CellEditor.cpp. One cell at a time, with its row selected ----

  void EditCell(int32_t row, int32_t column);  // of a row that is there; behind the last column nothing happens
  void EndEdit(bool keepsText);                // the application hears of it; without an edit nothing happens
  void EndEditBehind(int32_t columns);         // which are all that there will be; keeps the text
  int32_t EditedRow() const;                   // -1: none
  bool IsEdited(int32_t row, int32_t column) const;
  bool HasKeys() const;       // or its editor has
  bool IsTyping() const;      // its editor has them
  Object ActiveCell() const;  // the editor as an EditField; null: no cell is edited

  // While the mouse is followed. The check box there is drawn pressed; row -1: none is, any more.
  void ShowPressed(int32_t row, int32_t column);
  // Stands for the triangles of all folders: it is given one's place, and shows there how that is pressed and turns.
  DisclosureTriangle& Triangle();

  // ---- Folders: Hierarchy.cpp. Their children are the deeper rows behind them ----

  // False: it is no folder, or is that already. The application adds the children when it opens.
  bool ExpandItem(int32_t row);
  bool CollapseItem(int32_t row);  // removes them

  // ---- Binding: ListBinding.cpp. A bound list shows the rows of a provider, and has none of its own. Whoever adds,
  // changes, edits or sorts those asks first ----

  bool IsBound() const { return bound_ != nullptr; }
  void Bind(RuntimeObject* provider);  // instead of what it showed; null: none
  // The provider tells. Without one, and for rows that can't be there, nothing happens.
  void BoundRowInserted(int32_t row);
  void BoundRowRemoved(int32_t row);
  void ReloadBoundRows();

  // ---- Sorting: Sorting.cpp ----

  // By the column's direction. The application may do it itself, or compare the rows.
  void ListboxResort(int32_t column);

  // ---- Text: CellText.cpp. Tabs between cells, "\r" between rows; -1 stands for every row or column ----

  string GetText(int32_t row, int32_t column);  // OutOfBoundsException for what isn't there
  string GetSelectedText();                     // of the selected rows
  void SetText(int32_t row, int32_t column, const string& text);
  void ResetInitialContent(const string& text);  // with any line endings; the first line may be the headings

  // ---- Who hears of the selection besides the application ----

  void addLSNR(RuntimeObject* receiver);
  void removeLSNR(RuntimeObject* receiver);

  bool AcceptFocus() const override { return IsEnabled() && IsShown(); }
  void GainedFocus() override;
  void LostFocus() override;

  // ---- Drawing: RowsDrawing.cpp ----

  Rect UpdateBounds() const override;
  void VisibilityChanged(bool visible) override;
  void Redraw(Graphics& graphics) override;
  bool IsPaintedByProgram() const override { return paintsCells_; }
  void InvalidateCell(int32_t row, int32_t column) override;
  void InvalidateRowAndAllAfter(int32_t row) override;
  // Likewise, after a change of what the cells hold. What the application paints may follow from any cell of a row, as
  // where a balance below 0 makes all of it red: then all of it is drawn again.
  void CellChanged(int32_t row, int32_t column);
  void ForgetDrawing() override;
  bool IsPainting() const { return painters_ > 0; }  // the application's handlers may be, too

  // ---- Dragging rows, and what is dragged over them: RowDrags.cpp ----

  SubPane* FindDropRecipient(int x, int y, const Drag& drag) override;
  Rect DropHighlight(const Drag& drag) override;
  void HandleDragOver(int x, int y, const Drag& drag) override;
  void HandleDragLeave() override;
  bool HandleDrop(int x, int y, const Drag& drag) override;
  void HandleDragEnd(const Drag& drag) override;

  // ---- The mouse, the keys and the menus: RuntimeListboxInput.cpp ----

  bool ChangeCursor(int x, int y) override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;
  bool HandleKeyPress(char character, int key, int modifiers) override;
  bool HandleCmdKeyPress(char character, int key, int modifiers) override;
  bool FinishTyping() override;
  void EnableMenuOptions() override;
  bool HandleRuntimeMenuCommand(RuntimeObject* item) override;

  DataControlBinding binding;

 private:
  struct Nothing {  // adds up to nothing: the list is there for its places
    Nothing& operator+=(Nothing) { return *this; }
    Nothing& operator-=(Nothing) { return *this; }
  };
  struct Row {
    std::unique_ptr<RowEntry> entry;
    Nothing Sums() const { return {}; }
    RowEntry* operator->() const { return entry.get(); }
  };
  struct Expansion {  // of a folder whose handler runs
    uint64_t row;
    int16_t indent;    // of its children
    int32_t at, end;   // the folder, and behind its last child; at -1 it has gone
    uint64_t changes;  // of the list when that was so
    Expansion* outer;
    int32_t thread, lastThread;  // that runs the handler, and the last that had begun before

    // What other threads add meanwhile doesn't lie in the folder, unless the handler has started them.
    bool IsFilledBy(int32_t adding) const { return adding == thread || adding > lastThread; }
  };
  struct Removal {  // where a row stood, and the list's changes right after it went
    int32_t row = -1;
    uint64_t changes = 0;
    bool operator==(const Removal&) const = default;
  };

  struct Pressed {
    uint64_t row = 0;  // 0: none
    int32_t column = 0;
    bool operator==(const Pressed&) const = default;
  };
  CellParts PartsInSight(int32_t row, int32_t column) const;
  class Painter;                                  // CellPainter.h
  class CellEditor;                               // CellEditor.h
  void EndEditFor(int32_t first, int32_t count);  // those rows go: what was typed in one of them is lost
  bool DrawThroughPicture(Graphics& window);      // false: there is no room for it

  bool RequiresSelection() const override;
  bool HandleRowClick(int32_t row, int x, int y) override;
  class BoxPress;
  bool PressCheckBox(int32_t row, int32_t column, Point mouse);
  bool PressTriangle(int32_t row, Point mouse);
  bool PressEditable(int32_t row, int32_t column, Point mouse);
  void EditClicked(int32_t row, int32_t column);
  bool PressEditor(int x, int y, int modifiers) override;

  class RowPress;
  struct RowDrag;
  struct DropPlace {
    int32_t row = -1;     // that the dragged ones would go in front of; -1: the mouse isn't over the list
    int32_t level = 0;    // how deep they would lie
    int32_t parent = -1;  // the folder that they would lie in; -1: none
    bool isAllowed = true;
    uint64_t changes = 0;  // of the list when that was so
  };
  bool PressToDrag(int32_t row, Point mouse, int modifiers, bool isSecondClick) override;
  void PressToDragOrEdit(int32_t row, int32_t column, Point mouse);  // of a row that is selected
  bool CanDragRows() const;
  void BeginRowDrag(Drag& drag, bool reorders);  // of the selected ones
  void ForgetRowDrag();
  bool IsReordering(const Drag& drag) const;
  int32_t ParentOf(int32_t row, int32_t level) const;  // of one that would stand there, that deep; -1: none
  DropPlace FindDropPlace(int x, int y) const;
  void ShowDropPlace(const DropPlace& place);
  std::optional<Rect> MarkerRect() const;
  void DrawDropMarker(Graphics& graphics);
  bool DropRows(const DropPlace& place);  // false: they can't go there
  void MoveDraggedRows(int32_t row);

  void ListboxHeaderPress(int32_t column) override;
  void ListboxDoubleClick(NuListbox*) override;
  void ListboxSelChanging(NuListbox*) override;
  void ListboxSelChange(NuListbox*) override;
  void ListboxSelectedByUser(NuListbox*) override { isToldAgain_ = isInChange_; }
  bool ListboxDragReorderRows(NuListbox*, int32_t newPosition, int32_t parentRow) override;
  void TellListeners(const char* method);
  void PerformAction(ActionNotifierHandler ListboxControl::*receivers);
  template <class Event, class... Arguments>
  auto Fire(Event event, Arguments... arguments);
  template <class Event>
  bool Hears(Event event) const;
  std::vector<Row> TakeRows(int32_t first, int32_t count);

  uint64_t RowId(int32_t row) const override;
  int32_t FindRow(uint64_t id, int32_t near) const override;
  int32_t EndOfChildren(int32_t row) const;  // where the next row goes that isn't deeper
  void DeleteChildren(int32_t row);

  // The numbers of the rows in their new order; empty when a handler has changed them meanwhile.
  std::vector<int32_t> SortedRows(int32_t column, sortDirection direction);

  // From the first row on; next(row) answers which one follows. -1 is none.
  template <class Next>
  string JoinTexts(int32_t first, int32_t column, Next next);
  string TextOf(int32_t row, const CellEntry& cell) const;  // as its user sees it
  void SetRowText(int32_t row, const string& text);
  void SetColumnText(int32_t column, const string& text);
  void SetAllText(const string& text, bool initial);
  void GrowColumns(int32_t count);

  ListboxControl* owner_;             // null once the pane is closing
  SummedList<Row> rows_;              // none in a bound list
  std::shared_ptr<BoundRows> bound_;  // null: it isn't
  uint32_t bindings_ = 0;             // how often it has been bound
  uint64_t changes_ = 0;              // of which rows there are, and where
  Removal removal_;                   // that the application is hearing of
  std::vector<Object> listeners_;
  CellEditor* editor_ = nullptr;    // null before the first edit
  uint32_t editableClick_ = 0;      // when an editable cell was clicked last without being edited, in ticks
  Expansion* expansion_ = nullptr;  // the innermost
  bool hierarchical_ = false;
  bool isInChange_ = false;
  bool isToldAgain_ = false;                // the user has selected something since that began
  std::shared_ptr<RowDrag> rowDrag_;        // null: none of its rows are dragged
  Pressed pressed_;                         // the check box that is
  DisclosureTriangle* triangle_ = nullptr;  // a child
  std::shared_ptr<RowsPicture> picture_;    // null: to be made
  int32_t painters_ = 0;                    // that there are now
  bool paintsCells_;                        // the application has handlers for that
  int32_t busyRow_ = -1;                    // whose triangle was pressed or turned when it was drawn last
};
}  // namespace qz
