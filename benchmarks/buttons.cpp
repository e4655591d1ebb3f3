// A window with 1,000 push buttons on an X server beside GTK 3, which has them in a GtkFixed.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "platform/toolbox/Windows.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"

namespace {
using namespace qz;

constexpr int kButtons = 1000, kColumns = 25;
// Top, left, bottom, right: 1880 wide for 25 columns of 75 and a margin of 5, 1040 high for 40
// rows of 26.
constexpr Rect kAll{0, 0, 1040, 1880};
// Fills row by row. Button 26 is in column 1 of row 1, so its left is 5 + 75 = 80 and its top 5 +
// 26 = 31.
Rect PlaceOf(int button) { return RectAt(5 + button % kColumns * 75, 5 + button / kColumns * 26, 70, 22); }
std::string CaptionOf(int button) { return "Button " + std::to_string(button); }

// ---- Ours ----

RuntimeObject* container;  // of the newest window's buttons

// Sets the fields directly, before the window gets the control: the group's CreatePane handler
// reads the bounds from there. The returned pointer is borrowed, and good only as long as the
// window keeps the control.
RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, const char* name, int32_t index, const Rect& bounds) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  auto* control = Instance<RuntimeControl>(object);
  control->index = index;
  control->visible = control->enabled = 1;
  control->bounds = bounds;
  WindowAddControl(window, string(name).storage(), object);
  RuntimeUnlockObject(object);  // the window has it
  return object;
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("ButtonsWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kAll.right, kAll.bottom);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    // CreateControls runs for every window that is opened, but the two classes may be made only
    // once, hence the statics.
    static RuntimeClass* const groups = [] {
      RuntimeClass* group = Subclass("Group", "RectControl", 0);
      On(group, "CreatePane", [](RuntimeObject* object) {
        auto* control = Instance<RuntimeControl>(object);
        control->pane = new SubPane(control->parentPane, 0, control->bounds);
      });
      return group;
    }();
    static RuntimeClass* const buttons = Subclass("Button", "PushButton", 0);
    container = Add(self, groups, "Group", kNoIndex, kAll);
    for (int i = 0; i < kButtons; ++i) {
      RuntimeObject* button = Add(self, buttons, "Button", i, PlaceOf(i));
      pushButtonTitleSetter(button, 0, string(CaptionOf(i), kUTF8).storage());
    }
  });
  return made;
}

// Returns after the drawing, so the time of opening includes it, and a window opened for the next
// measurement is already at rest.
RuntimeObject* Open() {
  static RuntimeClass* const windows = WindowClass();
  RuntimeObject* window = OpenOwn(windows);
  UntilDrawn();
  return window;
}

// ---- GTK's ----

int drawn;
// FALSE lets the drawing go on to other handlers.
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

// The counter goes back to 0 before the window is shown, so that UntilPeersAreDrawn can't mistake
// an earlier window's drawing for this one's. The handler is connected to run after the default
// one, when the contents have been drawn.
GtkWidget* OpenPeer(GtkWidget** fixed = nullptr) {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), kAll.right, kAll.bottom);
  GtkWidget* content = gtk_fixed_new();
  gtk_container_add(GTK_CONTAINER(window), content);
  for (int i = 0; i < kButtons; ++i) {
    const Rect place = PlaceOf(i);
    GtkWidget* button = gtk_button_new_with_label(CaptionOf(i).c_str());
    gtk_widget_set_size_request(button, place.right - place.left, place.bottom - place.top);
    gtk_fixed_put(GTK_FIXED(content), button, place.left, place.top);
  }
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  drawn = 0;
  gtk_widget_show_all(window);
  if (fixed) *fixed = content;
  return window;
}
// The first loop blocks until the window was drawn at least once, the second takes what is still
// queued without waiting. Whoever calls this must have set drawn to 0 before the change, or the
// first loop ends at once.
void UntilPeersAreDrawn() {
  while (!drawn) gtk_main_iteration();
  while (gtk_events_pending()) gtk_main_iteration();
}
// Handles the events that closing leaves behind, so they count here and not in the next
// measurement.
void ClosePeer(GtkWidget* window) {
  gtk_widget_destroy(window);
  while (gtk_events_pending()) gtk_main_iteration();
}
}  // namespace

// With the processor's time of both sides, as GTK waits for the next frame.
void BenchButtons(double (*measureWork)(void (*work)(), int repetitions)) {
  // measureWork takes a plain function pointer, so the lambdas can't capture anything. That's why
  // container is a global and fixed, further down, a static.
  const double ourOpening = measureWork([] { Close(Open()); }, 5);
  RuntimeObject* window = Open();
  const double ourChange = measureWork(
      [] {
        // Ends enabled, as it began, so each repetition does the same two changes with a drawing
        // after each.
        for (bool enabled : {false, true}) {
          controlEnabledSetter(container, 0, enabled);
          UntilDrawn();
        }
      },
      10);
  Close(window);

  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, nullptr);  // it would blend both states
  const double theirOpening = measureWork(
      [] {
        GtkWidget* peer = OpenPeer();
        UntilPeersAreDrawn();
        ClosePeer(peer);
      },
      5);
  static GtkWidget* fixed;
  GtkWidget* peer = OpenPeer(&fixed);
  UntilPeersAreDrawn();
  const double theirChange = measureWork(
      [] {
        for (bool enabled : {false, true}) {
          // Each state needs a drawing of its own: without the reset, the wait would be satisfied
          // by the one before.
          drawn = 0;
          gtk_widget_set_sensitive(fixed, enabled);
          UntilPeersAreDrawn();
        }
      },
      10);
  ClosePeer(peer);
  Report("open, show and close a window with 1,000 buttons", ourOpening, "GTK 3", theirOpening);
  Report("disable and enable 1,000 buttons by their container", ourChange, "GTK 3", theirChange);
}
