// A canvas of 1280 x 800 with rows of text, scrolled by one of them, beside a GtkDrawingArea that is drawn again. Both
// handlers draw all rows each time.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/graphics/RuntimeGraphics.h"

namespace {
using namespace qz;

// Compares two ways of moving on by one row of text: the canvas scrolls what it shows, while the
// GTK widget queues a full draw. Both handlers take their lines from TextOf, starting at the
// shared firstRow, so each step raises firstRow before it asks for new content. The work is handed
// over as plain function pointers, which can't capture, and so the canvas, the area and the draw
// counter live at namespace level. Each side is opened and drawn once before its time is taken,
// and the first window is closed before the second opens.
constexpr int kWidth = 1280, kHeight = 800, kRow = 16, kRows = kHeight / kRow;
int firstRow;

// Makes the texts up to the wanted row on first use and keeps them, so that later draws of a row
// don't pay for building it. The reference points into the vector and holds until a later call
// makes it grow; both handlers use it at once.
const std::string& TextOf(int row) {
  static std::vector<std::string> texts;
  while (static_cast<int>(texts.size()) <= row)
    texts.push_back("Row " + std::to_string(texts.size()) +
                    ": the quick brown fox jumps over the lazy dog, and nobody asks the dog what it thinks of that.");
  return texts[static_cast<size_t>(row)];
}

// ---- Ours ----

RuntimeObject* canvas;

RuntimeClass* RowsWindowClass() {
  RuntimeClass* made = Subclass("ScrolledWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kWidth, kHeight);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    static RuntimeClass* const canvases = Subclass("Rows", "Canvas", 0);
    // Fills the whole canvas with white before the text, then draws 50 rows (800 / 16). Row 1 gets
    // y = 16 + 12 = 28, where the 12 moves the text down within its row.
    On(canvases, "Paint", [](RuntimeObject*, RuntimeObject* g) {
      graphicsForeColorSetter(g, 0, 0xFFFFFF);
      RuntimeGraphicsFillRect(g, 0, 0, kWidth, kHeight);
      graphicsForeColorSetter(g, 0, 0);
      for (int row = 0; row < kRows; ++row)
        RuntimeGraphicsDrawString(g, string(TextOf(firstRow + row), kUTF8).storage(), 8, row * kRow + 12, 0);
    });
    canvas = WindowAllocateObject(self, canvases);
    auto* control = Instance<RuntimeControl>(canvas);
    control->visible = control->enabled = 1;
    // The order is top, left, bottom, right, hence the height before the width.
    control->bounds = {0, 0, kHeight, kWidth};
    WindowAddControl(self, string("Rows").storage(), canvas);
    RuntimeUnlockObject(canvas);  // the window has it
  });
  return made;
}

// ---- GTK's ----

GtkWidget* area;
// Counts finished draws. The loops that wait for a frame end as soon as it isn't 0.
int drawn;

gboolean DrawRows(GtkWidget* widget, cairo_t* painter, gpointer) {
  cairo_set_source_rgb(painter, 1, 1, 1);
  cairo_paint(painter);
  cairo_set_source_rgb(painter, 0, 0, 0);
  // Made at the first draw and then kept, so that a step pays for setting and showing texts but
  // not for a new layout.
  static PangoLayout* const layout = gtk_widget_create_pango_layout(widget, nullptr);
  for (int row = 0; row < kRows; ++row) {
    pango_layout_set_text(layout, TextOf(firstRow + row).c_str(), -1);
    // Pango puts the top left corner of the layout here, so the row's own top will do, without the
    // 12 of the other handler.
    cairo_move_to(painter, 8, row * kRow);
    pango_cairo_show_layout(painter, layout);
  }
  return ++drawn, FALSE;
}
}  // namespace

void BenchScrolling(double (*measureWork)(void (*work)(), int repetitions)) {
  constexpr int kSteps = 200;
  static RuntimeClass* const windows = RowsWindowClass();
  RuntimeObject* window = OpenOwn(windows);
  UntilDrawn();
  const double ours = measureWork(
      [] {
        // Must come before the scroll, since Paint reads it to find the text of each row.
        ++firstRow;
        canvasScroll(canvas, 0, -kRow, 0, 0, -10000, -10000, 1);
        UntilDrawn();
      },
      kSteps);
  Close(window);

  // Both sides start from the same row and so draw the same texts.
  firstRow = 0;
  GtkWidget* peer = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  area = gtk_drawing_area_new();
  gtk_widget_set_size_request(area, kWidth, kHeight);
  gtk_container_add(GTK_CONTAINER(peer), area);
  g_signal_connect(area, "draw", G_CALLBACK(DrawRows), nullptr);
  gtk_widget_show_all(peer);
  while (!drawn) gtk_main_iteration();
  const double theirs = measureWork(
      [] {
        ++firstRow;
        // Set back before the draw is queued; otherwise the count of the last frame would end the
        // wait at once.
        drawn = 0;
        gtk_widget_queue_draw(area);
        while (!drawn) gtk_main_iteration();
        while (gtk_events_pending()) gtk_main_iteration();
      },
      kSteps);
  gtk_widget_destroy(peer);
  while (gtk_events_pending()) gtk_main_iteration();
  Report("scroll 1280 x 800 of text by one row", ours, "GTK 3", theirs);
}
