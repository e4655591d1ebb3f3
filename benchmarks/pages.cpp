// A tab panel whose pages have 250 controls each, on an X server beside GTK 3's GtkNotebook.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"

namespace {
using namespace qz;

// This makes ten rows of 25 controls.
constexpr int kControls = 250, kColumns = 25;  // of each page
// The order is top, left, bottom, right: 1900 wide and 330 high.
constexpr Rect kAll{0, 0, 330, 1900};
// Control 27 is in column 2 of row 1, so it lies at 160, 71. The last one, 249, begins at 1810,
// 279 and ends at 1880, 301, still within kAll.
Rect PlaceOf(int control) { return RectAt(10 + control % kColumns * 75, 45 + control / kColumns * 26, 70, 22); }
std::string CaptionOf(int page, int control) { return std::to_string(page) + ": " + std::to_string(control); }

// ---- Ours ----

RuntimeObject* tabs;

RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, int page, const Rect& bounds) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  auto* control = Instance<RuntimeControl>(object);
  static int number;
  // Pages count from 1 here, while the panel's value in BenchPages counts from 0. The panel itself
  // is on no page and passes 0.
  control->tabPanelIndex = page;
  control->visible = control->enabled = 1;
  control->bounds = bounds;
  // The counter goes on over both pages, so no two controls share a name.
  WindowAddControl(window, string("Control" + std::to_string(++number), kUTF8).storage(), object);
  RuntimeUnlockObject(object);  // the window has it
  // The caller gets a borrowed pointer, good for as long as the window keeps the control.
  return object;
}

RuntimeObject* Open() {
  RuntimeClass* windowClass = Subclass("PagesWindow", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kAll.right, kAll.bottom);
    WindowVisibleSetter(self, 0, 1);
  });
  On(windowClass, "CreateControls", [](RuntimeObject* self) {
    tabs = Add(self, Subclass("Pages", "TabPanel", 0), 0, kAll);
    RuntimeClass* buttons = Subclass("Button", "PushButton", 0);
    for (int page : {1, 2})
      for (int i = 0; i < kControls; ++i)
        pushButtonTitleSetter(Add(self, buttons, page, PlaceOf(i)), 0, string(CaptionOf(page, i), kUTF8).storage());
  });
  RuntimeObject* window = OpenOwn(windowClass);
  // The CreateControls handler sets tabs, so the captions have to wait until OpenOwn has built the
  // window.
  for (const char* caption : {"One", "Two"}) TabPanelAppendTab(tabs, string(caption).storage());
  UntilDrawn();
  return window;
}

// ---- GTK's ----

GtkWidget* notebook;
int drawn;
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

// The first loop waits for at least one drawing, the second clears up what is still pending.
// Whoever changes something must set drawn to 0 beforehand, or an old drawing ends the wait at
// once.
void UntilPeerIsDrawn() {
  while (!drawn) gtk_main_iteration();
  while (gtk_events_pending()) gtk_main_iteration();
}

GtkWidget* OpenPeer() {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), kAll.right, kAll.bottom);
  notebook = gtk_notebook_new();
  gtk_container_add(GTK_CONTAINER(window), notebook);
  for (int page : {1, 2}) {
    GtkWidget* content = gtk_fixed_new();
    for (int i = 0; i < kControls; ++i) {
      const Rect place = PlaceOf(i);
      GtkWidget* button = gtk_button_new_with_label(CaptionOf(page, i).c_str());
      // The request gives the button the same 70 x 22 as ours, where GTK would otherwise size it
      // by its label.
      gtk_widget_set_size_request(button, place.right - place.left, place.bottom - place.top);
      gtk_fixed_put(GTK_FIXED(content), button, place.left, place.top);
    }
    gtk_notebook_append_page(GTK_NOTEBOOK(notebook), content, gtk_label_new(page == 1 ? "One" : "Two"));
  }
  // The handler is on the window and runs after its default one, so it counts when the contents
  // have been drawn too.
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  gtk_widget_show_all(window);
  UntilPeerIsDrawn();
  return window;
}
}  // namespace

// The work is passed as a plain function pointer, so the lambdas below can't capture. That is why
// tabs, notebook and drawn are globals.
void BenchPages(double (*measureWork)(void (*work)(), int repetitions)) {
  RuntimeObject* window = Open();
  const double ours = measureWork(
      [] {
        // A round ends on page 0 and the next begins with page 1, so each setting turns a page.
        for (int32_t page : {1, 0}) {
          tabPanelValueSetter(tabs, 0, page);
          UntilDrawn();
        }
      },
      20);
  Close(window);

  GtkWidget* peer = OpenPeer();
  const double theirs = measureWork(
      [] {
        for (int page : {1, 0}) {
          // It is cleared before the page is set, so that only a drawing after the turn ends the
          // wait.
          drawn = 0;
          gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook), page);
          UntilPeerIsDrawn();
        }
      },
      20);
  gtk_widget_destroy(peer);
  while (gtk_events_pending()) gtk_main_iteration();
  Report("turn two pages of 250 controls", ours, "GTK 3", theirs);
}
