// A list that shows 1,000 cells on 1280 x 800, beside GtkTreeView with the same rows: until it is seen for the first
// time, scrolled by a row and by a page, and one cell changed.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"

namespace {
// Compares a runtime Listbox with a GtkTreeView in the same size, with 20 columns and 50 visible
// rows of 16 pixels, which makes the 1,000 cells. BenchRows keeps a table of works, each with a
// function for either side, and hands them to the caller's measuring function. Each work asks for
// a change and then waits until it is drawn. The functions capture nothing and so share globals:
// the list or view now open, the step counter and the count of drawings. Only one window of each
// side may therefore be open at a time.
constexpr int kWidth = 1280, kHeight = 800, kColumns = 20, kRow = 16, kPage = kHeight / kRow, kRows = 1000;

std::string TextOf(int row, int column) { return std::to_string(row) + " / " + std::to_string(column); }

int step;
// Runs through 0 to 949, so a full page always follows the top row. Each call gives another row
// than the one before, which ScrollPeer needs.
int NextRow() { return ++step % (kRows - kPage); }
// The remainder is taken before the product: 20 pages give 0, 50, up to 950, and a step of 21
// gives row 50.
int NextPage() { return ++step % (kRows / kPage) * kPage; }

// ---- Ours ----

RuntimeObject* list;

void SetText(int row, int column, const std::string& text) {
  stringStorage* cell = NewText(text, kEncodingUTF8);
  listSetCell(list, row, column, cell);
  RuntimeUnlockString(cell);
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("RowsWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kWidth, kHeight);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    // Static, since the handler runs for each window opened but the class is to be made once.
    static RuntimeClass* const lists = Subclass("Cells", "Listbox", 0);
    list = WindowAllocateObject(self, lists);
    RuntimeControlMove(list, 0, 0, kWidth, kHeight);
    ControlVisibleSetter(list, 0, 1);
    controlEnabledSetter(list, 0, 1);
    listColumnCountSetter(list, 0, kColumns);
    listDefaultRowHeightSetter(list, 0, kRow);
    listHeadingIndexSetter(list, 0, -1);
    WindowAddControl(self, lists->name, list);
    RuntimeUnlockObject(list);  // the window has it
  });
  // Fills the list that CreateControls has made, so opening a window includes setting the text of
  // 20,000 cells.
  On(made, "Open", [](RuntimeObject*) {
    for (int row = 0; row < kRows; ++row) {
      RuntimeListAddRow(list, nullptr);
      for (int column = 0; column < kColumns; ++column) SetText(row, column, TextOf(row, column));
    }
  });
  return made;
}
RuntimeObject* Open() {
  static RuntimeClass* const windows = WindowClass();
  RuntimeObject* window = OpenOwn(windows);
  UntilDrawn();
  return window;
}

// ---- GTK's ----

GtkWidget* view;
GtkListStore* store;
GtkAdjustment* place;
int drawn;
// FALSE lets GTK go on with the drawing; TRUE would stop the signal here.
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

// Callers set drawn to 0 before they ask for a change. The first loop blocks until a drawing
// comes, so it would never end if nothing had to be redrawn; the second clears what is left, and
// the sync waits until the display server has handled the requests.
void UntilPeerIsDrawn() {
  while (!drawn) gtk_main_iteration();
  while (gtk_events_pending()) gtk_main_iteration();
  gdk_display_sync(gdk_display_get_default());
}

void SetPeerText(int row, int column, const std::string& text) {
  GtkTreeIter at;
  gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(store), &at, nullptr, row);
  gtk_list_store_set(store, &at, column, text.c_str(), -1);
}

GtkWidget* OpenPeer() {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth, kHeight);
  GType types[kColumns];
  std::fill_n(types, kColumns, G_TYPE_STRING);
  store = gtk_list_store_newv(kColumns, types);
  for (int row = 0; row < kRows; ++row) {
    GtkTreeIter at;
    gtk_list_store_append(store, &at);
    for (int column = 0; column < kColumns; ++column)
      gtk_list_store_set(store, &at, column, TextOf(row, column).c_str(), -1);
  }
  view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store));
  g_object_unref(store);  // the view has it
  for (int column = 0; column < kColumns; ++column) {
    GtkCellRenderer* text = gtk_cell_renderer_text_new();
    gtk_cell_renderer_set_padding(text, 2, 0);
    int between;
    gtk_widget_style_get(view, "vertical-separator", &between, nullptr);
    // GTK adds the separator to the height of each row, so it is taken off here: a separator of 2
    // leaves 14, and the row is 16 again. ScrollPeer relies on that height.
    gtk_cell_renderer_set_fixed_size(text, -1, kRow - between);
    GtkTreeViewColumn* shown = gtk_tree_view_column_new_with_attributes("", text, "text", column, nullptr);
    // Fixed height mode, set below, demands that all columns have fixed sizing. Each gets 1280 /
    // 20 = 64 pixels.
    gtk_tree_view_column_set_sizing(shown, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_column_set_fixed_width(shown, kWidth / kColumns);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), shown);
  }
  gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(view), FALSE);
  gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(view), TRUE);
  GtkWidget* frame = gtk_scrolled_window_new(nullptr, nullptr);
  // External policy shows no scrollbars, so the cells get the whole window, yet the window need
  // not grow to the size of all rows.
  gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(frame), GTK_POLICY_EXTERNAL, GTK_POLICY_EXTERNAL);
  gtk_container_add(GTK_CONTAINER(frame), view);
  gtk_container_add(GTK_CONTAINER(window), frame);
  place = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(frame));
  // Connected after the default handler, which draws the children, so a drawing counts only once
  // the list is painted.
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  drawn = 0;
  gtk_widget_show_all(window);
  UntilPeerIsDrawn();
  return window;
}
void ScrollPeer(int row) {
  drawn = 0;
  // The adjustment counts pixels: row 3 is at 48. Setting the value it already has causes no
  // drawing, and the wait below would not end.
  gtk_adjustment_set_value(place, row * kRow);
  UntilPeerIsDrawn();
}
}  // namespace

void BenchRows(double (*measureWork)(void (*work)(), int repetitions)) {
  struct {
    const char* what;
    void (*ours)();
    void (*theirs)();
    int repetitions;
    double ourTime = 0, theirTime = 0;
  } works[] = {{"open a list of 1,000 visible cells", [] { Close(Open()); }, [] { gtk_widget_destroy(OpenPeer()); }, 5},
               {"draw all 1,000 cells again", [] { listInvalidateCell(list, -1, -1), UntilDrawn(); },
                [] { drawn = 0, gtk_widget_queue_draw(view), UntilPeerIsDrawn(); }, 50},
               {"scroll it by a row", [] { listScrollPositionSetter(list, 0, NextRow()), UntilDrawn(); },
                [] { ScrollPeer(NextRow()); }, 200},
               {"scroll it by a page", [] { listScrollPositionSetter(list, 0, NextPage()), UntilDrawn(); },
                [] { ScrollPeer(NextPage()); }, 50},
               {"change one of its cells",
                [] {
                  // Row 20 has to be in view, or changing its cell would draw nothing. The step
                  // makes the text a new one each time.
                  listScrollPositionSetter(list, 0, 0);
                  SetText(20, 5, TextOf(++step, 0));
                  UntilDrawn();
                },
                [] {
                  drawn = 0;
                  SetPeerText(20, 5, TextOf(++step, 0));
                  UntilPeerIsDrawn();
                },
                200}};
  RuntimeObject* window = Open();
  for (auto& work : works)
    if (work.ours != works[0].ours) work.ourTime = measureWork(work.ours, work.repetitions);
  Close(window);
  works[0].ourTime = measureWork(works[0].ours, works[0].repetitions);

  GtkWidget* peer = OpenPeer();
  for (auto& work : works) {
    if (work.ours == works[0].ours) continue;
    // The list may already be at the top, as it is when just opened. Going to row 1 first makes
    // sure that the way back to row 0 has something to draw.
    ScrollPeer(1), ScrollPeer(0);
    work.theirTime = measureWork(work.theirs, work.repetitions);
  }
  gtk_widget_destroy(peer);
  works[0].theirTime = measureWork(works[0].theirs, works[0].repetitions);
  while (gtk_events_pending()) gtk_main_iteration();
  for (const auto& work : works) Report(work.what, work.ourTime, "GTK 3", work.theirTime);
}
