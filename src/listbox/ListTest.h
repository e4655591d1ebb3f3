// A list in a window, whose events the test hears.
#pragma once
#include <functional>
#include <sstream>
#include <string>
#include <vector>

#include "listbox/ListboxControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "support/Caught.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
// The event handlers are functions without captures, so what they write to and what they call are
// static members. SetUp and TearDown must reset these, or one test would reach into the next.
class ListTest : public ControlWindow {
 protected:
  // What the handlers do besides noting the event.
  static inline std::string log;
  static inline std::function<void()> whenChanged;
  static inline std::function<void(int32_t)> whenExpanded, whenCollapsed;
  // When empty, the SortColumn handler answers false, and compares left empty does the same for
  // CompareRows.
  static inline std::function<bool(int32_t)> sortsItself;
  static inline std::function<bool(int32_t, int32_t, int32_t*)> compares;

  // Makes a subclass of Listbox with the handlers. CompareRows is added only on request, so that
  // tests also cover a list that has no such handler at all.
  static RuntimeClass* ListClass(bool withCompareRows) {
    std::vector<HandledEvent> handlers = {
        On(ListboxHooks.Change,
           [](RuntimeObject* list) {
             log += "Change" + std::to_string(listSelectionGetter(list, 0)) + " ";
             if (whenChanged) whenChanged();
           }),
        On(ListboxHooks.ExpandRow,
           [](RuntimeObject*, int32_t row) {
             log += "Expand" + std::to_string(row) + " ";
             if (whenExpanded) whenExpanded(row);
           }),
        On(ListboxHooks.CollapseRow,
           [](RuntimeObject*, int32_t row) {
             log += "Collapse" + std::to_string(row) + " ";
             if (whenCollapsed) whenCollapsed(row);
           }),
        On(ListboxHooks.SortColumn,
           [](RuntimeObject*, int32_t column) -> uint8_t {
             log += "Sort" + std::to_string(column) + " ";
             return sortsItself && sortsItself(column);
           }),
    };
    if (withCompareRows)
      handlers.push_back(
          On(ListboxHooks.CompareRows, [](RuntimeObject*, int32_t a, int32_t b, int32_t, int32_t* result) -> uint8_t {
            return compares && compares(a, b, result);
          }));
    return Subclass("Names", ListboxClass(), handlers);
  }

  // The list isn't in the window yet when this ends: a test sets what should be there from the
  // start, then calls Show.
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    NewList();
  }
  void TearDown() override {
    // Cleared before the list and the window go, since closing them may raise events, and the
    // functions may refer to variables of a test that is over.
    whenChanged = nullptr, whenExpanded = whenCollapsed = nullptr, sortsItself = nullptr, compares = nullptr;
    list = {};
    ControlWindow::TearDown();
  }
  void NewList(bool withCompareRows = false) {
    static RuntimeClass* const classes[] = {ListClass(false), ListClass(true)};
    // The two subclasses are made once for the whole run, and the flag picks one. The frame is 102
    // high and 172 wide, 2 more each way than the content. At 20 a row, five rows fit without a
    // heading.
    list = Make(classes[withCompareRows], {10, 10, 112, 182});  // the content is 170 x 100
    Instance<ListboxControl>(list.get())->selectionType = 1;
    Instance<ListboxControl>(list.get())->defaultRowHeight = 20;
    // Written straight into the fields, so that no setter runs; the pane takes them over when it
    // is made.
    Instance<ListboxControl>(list.get())->headingIndex = -1;
  }
  void Show() { ControlWindow::Add(list, "Names"); }

  static string Text(const std::string& text) { return {text, kUTF8}; }
  // Splits at white space: "a b c" adds three rows. A text with a blank in it needs another way.
  void AddRows(const char* texts) {
    std::istringstream words(texts);
    for (std::string word; words >> word;) RuntimeListAddRow(list.get(), Text(word).storage());
  }
  std::string Cell(int32_t row, int32_t column) {
    return std::string(string::Adopt(listGetCell(list.get(), row, column)).Bytes());
  }
  void SetCell(int32_t row, int32_t column, const char* text) {
    listSetCell(list.get(), row, column, Text(text).storage());
  }
  std::string Rows() {  // their first column
    std::string all;
    for (int32_t row = 0; row < Count(); ++row) all += (row ? " " : "") + Cell(row, 0);
    return all;
  }
  std::string SelectedRows() {
    std::string rows;
    for (int32_t row = 0; row < Count(); ++row)
      if (listGetSelected(list.get(), row)) rows += (rows.empty() ? "" : " ") + std::to_string(row);
    return rows;
  }
  int32_t Count() { return listCountGetter(list.get(), 0); }
  // Clears the selection, then adds the rows one by one. The log is emptied last, so that a test
  // doesn't see the events of this preparation.
  void Select(std::vector<int32_t> rows) {
    listSelectionSetter(list.get(), 0, -1);
    for (int32_t row : rows) listSetSelected(list.get(), row, 1);
    log.clear();
  }
  // Drops what was logged before, so the answer holds the events of act alone.
  std::string After(const std::function<void()>& act) {  // the events of it
    log.clear();
    act();
    return log;
  }

  // Selecting row 2 gives "Change2 / 2", and an act without events or selection gives "/ ".
  std::string StateAfter(const std::function<void()>& act) {  // its events, and which rows are selected
    const std::string events = After(act);
    return events + "/ " + SelectedRows();
  }

  Object list;
};
}  // namespace qz
