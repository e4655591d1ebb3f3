// A list of 100,000 rows in an open window, beside GtkListStore and its view: filled, sorted, and emptied from the top;
// and one of its cells is edited.
#include <gtk/gtk.h>

#include <array>
#include <random>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"

namespace {
// The same random texts go through a list of the runtime and through a GtkTreeView on a
// GtkListStore. MeasureOurs and MeasurePeers each open a window and hand three steps to
// MeasureList, which runs them in turn and keeps the fastest time of each. They then fill the list
// once more and time the editing of one cell by the function that BenchLists was given. Every step
// waits for the window to catch up, so drawing is part of the times.
constexpr int kRows = 100'000, kColumns = 5;

std::vector<std::array<std::string, kColumns>> MakeTexts() {
  // The fixed seed gives the same 500,000 texts of twelve letters at every start, so results can
  // be compared.
  std::mt19937 random(1);
  std::vector<std::array<std::string, kColumns>> texts(kRows);
  for (auto& row : texts)
    for (std::string& text : row)
      for (int i = 0; i < 12; ++i) text += static_cast<char>('a' + random() % 26);
  return texts;
}
const auto& Texts() {
  // The texts are made at the first call, which happens inside the first timed fill. That run is
  // slower for it, but only the fastest of three is kept.
  static const auto texts = MakeTexts();
  return texts;
}

struct Times {
  // The first three start huge so that the first real time replaces them. The edit is measured
  // elsewhere and does not take part in the search for the fastest.
  double fill = 1e300, sort = 1e300, empty = 1e300, edit = 0;
};
template <class Fill, class Sort, class Empty>
Times MeasureList(Fill fill, Sort sort, Empty empty) {
  Times best;
  for (int run = 0; run < 3; ++run) {
    auto time = [](double& fastest, auto work) {
      const auto start = std::chrono::steady_clock::now();
      work();
      const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
      // Times are kept for one row: 50 ms for a step are 50,000,000 ns / 100,000 = 500 ns.
      fastest = std::min(fastest, taken.count() / kRows);
    };
    // The order matters, as sorting needs the rows just filled in and emptying makes room for the
    // next run's fill.
    time(best.fill, fill);
    time(best.sort, sort);
    time(best.empty, empty);
  }
  return best;
}

// The edit is measured by the processor's time, as GTK waits for the next frame.
using MeasureWork = double (*)(void (*work)(), int repetitions);
constexpr int kEdits = 200, kEditedRow = 3;

Times MeasureOurs(MeasureWork measureWork) {
  static RuntimeClass* const windows = Subclass("ListWindow", "Window", 0);
  static RuntimeClass* const lists = Subclass("Rows", "Listbox", 0);
  On(windows, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  RuntimeObject* window = OpenOwn(windows);
  RuntimeObject* list = WindowAllocateObject(window, lists);
  RuntimeControlMove(list, 10, 10, 300, 200);
  ControlVisibleSetter(list, 0, 1);
  controlEnabledSetter(list, 0, 1);
  listColumnCountSetter(list, 0, kColumns);
  listVScrollBarSetter(list, 0, 1);
  listHeadingIndexSetter(list, 0, -1);
  WindowAddControl(window, lists->name, list);
  UntilDrawn();
  auto fill = [&] {
    for (const auto& row : Texts())
      for (int column = 0; column < kColumns; ++column) {
        stringStorage* text = NewText(row[column], kEncodingUTF8);
        // The text of column 0 adds the row. The other columns then go to the last row, which is
        // the one just added, so column 0 has to come first.
        column ? listSetCell(list, listLastIndexGetter(list, 0), column, text) : RuntimeListAddRow(list, text);
        RuntimeUnlockString(text);
      }
    UntilDrawn();
  };
  auto sort = [&] { listColumnPressHeader(list, 0), UntilDrawn(); };
  auto empty = [&] {
    while (listCountGetter(list, 0)) RuntimeRemoveRow(list, 0);
    UntilDrawn();
  };
  Times times = MeasureList(fill, sort, empty);

  // MeasureList leaves the list empty, and the edit is to happen among all the rows.
  fill();
  // The work is a plain function pointer that can capture nothing, so the list reaches it through
  // a static variable.
  static RuntimeObject* edited;
  edited = list;
  times.edit = measureWork(
      [] {
        listEditCell(edited, kEditedRow, 1);
        UntilDrawn();
        // Moving the focus to the list itself takes it from the cell, which ends the edit.
        WindowFocusSetter(nullptr, 0, edited);
        UntilDrawn();
      },
      kEdits);
  // This gives up the reference kept since the list was allocated.
  RuntimeUnlockObject(list);
  Close(window);
  return times;
}

GtkWidget* peer;
// Set by the handler of "editing-started" whenever a cell opens its editor, and read by EditPeer
// to end that edit.
GtkCellEditable* peerEditor;
int drawn;
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

// The caller must clear drawn before it causes a change, or the first loop ends on an older
// drawing. After the drawing, the remaining events are handled, and the sync waits until the X
// server has carried out the requests.
void UntilPeerIsDrawn() {
  while (!drawn) gtk_main_iteration();
  while (gtk_events_pending()) gtk_main_iteration();
  gdk_display_sync(gdk_display_get_default());
}
void EditPeer() {
  GtkTreePath* path = gtk_tree_path_new_from_indices(kEditedRow, -1);
  drawn = 0;
  // TRUE starts the editing at once, which stores the editor in peerEditor for the calls below.
  // Row and column are the same as on our side.
  gtk_tree_view_set_cursor(GTK_TREE_VIEW(peer), path, gtk_tree_view_get_column(GTK_TREE_VIEW(peer), 1), TRUE);
  UntilPeerIsDrawn();
  drawn = 0;
  // The first call tells the cell that editing is over, the second has the editor taken away.
  // Nobody presses a key here, so both must be called.
  gtk_cell_editable_editing_done(peerEditor);
  gtk_cell_editable_remove_widget(peerEditor);
  UntilPeerIsDrawn();
  gtk_tree_path_free(path);
}

Times MeasurePeers(MeasureWork measureWork) {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* frame = gtk_scrolled_window_new(nullptr, nullptr);
  GtkListStore* store =
      gtk_list_store_new(kColumns, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING);
  GtkWidget* view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store));
  for (int column = 0; column < kColumns; ++column) {
    GtkCellRenderer* text = gtk_cell_renderer_text_new();
    g_object_set(text, "editable", TRUE, nullptr);
    g_signal_connect(text, "editing-started",
                     G_CALLBACK(+[](GtkCellRenderer*, GtkCellEditable* editor, char*, void*) { peerEditor = editor; }),
                     nullptr);
    auto* shown = gtk_tree_view_column_new_with_attributes("", text, "text", column, nullptr);
    // The fixed height mode set below requires fixed sizing of every column. Five columns of 60
    // fill the window's 300 pixels.
    gtk_tree_view_column_set_sizing(shown, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_column_set_fixed_width(shown, 60);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), shown);
  }
  gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(view), TRUE);
  gtk_container_add(GTK_CONTAINER(frame), view);
  gtk_container_add(GTK_CONTAINER(window), frame);
  gtk_window_set_default_size(GTK_WINDOW(window), 300, 200);
  gtk_widget_show_all(window);
  auto untilDone = [] {
    while (gtk_events_pending()) gtk_main_iteration();
  };
  untilDone();
  auto* sortable = GTK_TREE_SORTABLE(store);
  auto fill = [&] {
    // All five cells go in with the row in one call, and position -1 appends it.
    for (const auto& row : Texts())
      gtk_list_store_insert_with_values(store, nullptr, -1, 0, row[0].c_str(), 1, row[1].c_str(), 2, row[2].c_str(), 3,
                                        row[3].c_str(), 4, row[4].c_str(), -1);
    untilDone();
  };
  auto sort = [&] { gtk_tree_sortable_set_sort_column_id(sortable, 0, GTK_SORT_ASCENDING), untilDone(); };
  auto empty = [&] {
    GtkTreeIter first;
    // Removing moves the iterator to the next row, which is then the first, and returns FALSE
    // after the last one.
    if (gtk_tree_model_get_iter_first(GTK_TREE_MODEL(store), &first))
      while (gtk_list_store_remove(store, &first)) {
      }
    untilDone();
    // A store that stays sorted would put each row of the next fill in its sorted place, and
    // filling would no longer mean appending.
    gtk_tree_sortable_set_sort_column_id(sortable, GTK_TREE_SORTABLE_UNSORTED_SORT_COLUMN_ID, GTK_SORT_ASCENDING);
  };
  Times times = MeasureList(fill, sort, empty);

  fill();
  peer = view;
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  times.edit = measureWork(EditPeer, kEdits);
  gtk_widget_destroy(window);
  // The view held a reference of its own, so this one is the last after the window is gone.
  g_object_unref(store);
  untilDone();
  return times;
}
}  // namespace

void BenchLists(MeasureWork measureWork) {
  const Times ours = MeasureOurs(measureWork), peers = MeasurePeers(measureWork);
  Report("add a row of five cells to a list in a window", ours.fill, "GTK 3", peers.fill);
  Report("sort 100,000 rows by their text, each", ours.sort, "GTK 3", peers.sort);
  Report("edit a cell of 100,000 rows and leave it", ours.edit, "GTK 3", peers.edit);
  Report("remove the first row of 100,000", ours.empty, "GTK 3", peers.empty);
}
