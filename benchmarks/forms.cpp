// A window with 100 containers of 10 controls each, on an X server beside GTK 3, which has them in a GtkFixed each.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/StaticText.h"

namespace {
using namespace qz;

// The same window is built twice, from the runtime's classes and from GTK widgets, with the
// positions and captions coming from shared helpers. On our side the classes get handlers for
// Layout and CreateControls, which place the window, make the containers and fill them. BenchForms
// opens such a window, waits until it has been drawn and closes it again, five times for each
// side.
constexpr int kContainers = 100, kColumns = 10, kRows = 5;  // a label and a button in each row
constexpr int kWidth = 190, kHeight = 100;
// Containers fill the grid row by row. Container 37 is in column 7 and row 3, so it starts at
// 1330, 300. The 5 pixels taken off each side's length are the gap to the next one.
Rect PlaceOf(int container) {
  return RectAt(container % kColumns * kWidth, container / kColumns * kHeight, kWidth - 5, kHeight - 5);
}
// Rows are 19 apart and 18 high. The last, row 4, ends at 76 + 18 = 94, just inside the
// container's height of 95.
Rect LabelIn(int row) { return RectAt(5, row * 19, 60, 18); }
Rect ButtonIn(int row) { return RectAt(70, row * 19, 110, 18); }
std::string TextOf(int row) { return "Row " + std::to_string(row); }

// ---- Ours ----

RuntimeObject* Add(RuntimeObject* view, RuntimeClass* itsClass, int row, const Rect& place) {
  // The new object comes with a reference, which is given up below once the view holds the
  // control. The pointer returned is therefore borrowed and good only as long as the view keeps
  // the control.
  RuntimeObject* object = WindowAllocateObject(view, itsClass);
  auto* control = Instance<RuntimeControl>(object);
  // The controls of one class are added under the same name, so the index tells the rows apart.
  control->index = row;
  control->visible = control->enabled = 1;
  RuntimeControlMove(object, place.left, place.top, place.right - place.left, place.bottom - place.top);
  WindowAddControl(view, itsClass->name, object);
  RuntimeUnlockObject(object);  // the container has it
  return object;
}

RuntimeClass* FormClass() {
  RuntimeClass* made = Subclass("BenchForm", "ContainerControl", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    // Being static, the two classes are made once and shared by all containers in every window
    // opened.
    static RuntimeClass *const labels = Subclass("RowLabel", "StaticText", 0), *const buttons = Subclass(
                                                                                   "RowButton", "PushButton", 0);
    for (int row = 0; row < kRows; ++row) {
      const string text(TextOf(row), kUTF8);
      staticCaptionSetter(Add(self, labels, row, LabelIn(row)), 0, text.storage());
      pushButtonTitleSetter(Add(self, buttons, row, ButtonIn(row)), 0, text.storage());
    }
  });
  return made;
}

RuntimeClass* FormsWindowClass() {
  RuntimeClass* made = Subclass("FormsWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    // The grid takes 190 * 10 = 1900 by 100 * 100 / 10 = 1000 pixels.
    WindowMove(self, 0, 0, kWidth * kColumns, kHeight * kContainers / kColumns);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    static RuntimeClass* const forms = FormClass();
    for (int i = 0; i < kContainers; ++i) {
      RuntimeObject* form = WindowAllocateObject(self, forms);
      const Rect place = PlaceOf(i);
      WindowMove(form, place.left, place.top, place.right - place.left, place.bottom - place.top);
      // The temporary string lives until the call ends, so its storage is valid throughout it.
      WindowAddControl(self, string("Form" + std::to_string(i), kUTF8).storage(), form);
      RuntimeUnlockObject(form);
    }
  });
  return made;
}

// ---- GTK's ----

int drawn;
// FALSE lets GTK go on with the other handlers of the signal.
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

void Put(GtkWidget* fixed, GtkWidget* widget, const Rect& place) {
  gtk_widget_set_size_request(widget, place.right - place.left, place.bottom - place.top);
  gtk_fixed_put(GTK_FIXED(fixed), widget, place.left, place.top);
}

GtkWidget* OpenPeer() {
  GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *content = gtk_fixed_new();
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth * kColumns, kHeight * kContainers / kColumns);
  gtk_container_add(GTK_CONTAINER(window), content);
  for (int i = 0; i < kContainers; ++i) {
    GtkWidget* form = gtk_fixed_new();
    Put(content, form, PlaceOf(i));
    for (int row = 0; row < kRows; ++row) {
      Put(form, gtk_label_new(TextOf(row).c_str()), LabelIn(row));
      Put(form, gtk_button_new_with_label(TextOf(row).c_str()), ButtonIn(row));
    }
  }
  // Connected after the default handler, the counter goes up when the window's contents have been
  // drawn, not before.
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  // The count remains from the previous window, so it must be cleared or the loop below would end
  // at once.
  drawn = 0;
  gtk_widget_show_all(window);
  while (!drawn) gtk_main_iteration();
  return window;
}
}  // namespace

void BenchForms(double (*measureWork)(void (*work)(), int repetitions)) {
  // measureWork takes a plain function pointer, so its lambdas can capture nothing. A static
  // variable can be used in them without capture.
  static RuntimeClass* const windows = FormsWindowClass();
  const double ours = measureWork(
      [] {
        RuntimeObject* window = OpenOwn(windows);
        UntilDrawn();
        Close(window);
      },
      5);
  const double theirs = measureWork(
      [] {
        // Destroying leaves events behind. Handling them here counts them as part of closing and
        // keeps them out of the next run.
        gtk_widget_destroy(OpenPeer());
        while (gtk_events_pending()) gtk_main_iteration();
      },
      5);
  Report("open, show and close a window with 100 containers of 10 controls", ours, "GTK 3", theirs);
}
