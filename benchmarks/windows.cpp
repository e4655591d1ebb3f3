// Windows on an X server, from the call until they are drawn, beside GTK 3 with as many widgets.
#include <gtk/gtk.h>

#include <vector>

#include "bench.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/runtime/services.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "ui/ClassLib/CommonRunView.h"

namespace {
using namespace qz;

// "Class Plain Inherits Control", whose pane draws nothing.
RuntimeClass* PlainClass() {
  static RuntimeClass* const plain = [] {
    RuntimeClass* base = LookupObjectDefinition(ControlClass());
    RuntimeClass* made =
        NewClass({.super = base, .eventCount = base->eventCount, .propertyCount = base->propertyCount});
    made->name = string("Plain").Detach();
    made->events[0].code = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
      auto* control = Instance<RuntimeControl>(self);
      control->pane = new SubPane(control->parentPane, 0, control->bounds);
    });
    return made;
  }();
  return plain;
}

int controls;  // that a window gets
Rect PlaceOf(int i) { return RectAt(10 + i % 25 * 15, 10 + i / 25 * 12, 10, 10); }

RuntimeClass* WindowClass() {
  static RuntimeClass* const windows = [] {
    RuntimeClass* base = LookupObjectDefinition(WindowBaseClass());
    RuntimeClass* made =
        NewClass({.super = base, .eventCount = base->eventCount, .propertyCount = base->propertyCount});
    made->name = string("Bench").Detach();
    made->events[0].code = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
      WindowMove(self, 0, 0, 400, 300);
      WindowVisibleSetter(self, 0, 1);
    });
    made->events[1].code = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
      static const string name("Plain");
      for (int i = 0; i < controls; ++i) {
        RuntimeObject* made = WindowAllocateObject(self, PlainClass());
        auto* control = Instance<RuntimeControl>(made);
        control->index = i;
        control->visible = control->enabled = 1;
        control->bounds = PlaceOf(i);
        WindowAddControl(self, name.storage(), made);
        RuntimeUnlockObject(made);
      }
    });
    return made;
  }();
  return windows;
}

void UntilDrawn() {
  do {
    RuntimeDoEvents(nullptr, 0);
  } while (AnyWindowNeedsUpdate());
}
RuntimeObject* Open() {
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowDefaultConstructor(window);
  return window;
}
void Close(RuntimeObject* window) {
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

int drawn;  // GTK windows, so far
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }
GtkWidget* OpenPeer() {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), 400, 300);
  GtkWidget* content = gtk_fixed_new();
  gtk_container_add(GTK_CONTAINER(window), content);
  for (int i = 0; i < controls; ++i) {
    GtkWidget* widget = gtk_drawing_area_new();
    gtk_widget_set_size_request(widget, 10, 10);
    gtk_fixed_put(GTK_FIXED(content), widget, PlaceOf(i).left, PlaceOf(i).top);
  }
  g_signal_connect_after(window, "draw", G_CALLBACK(CountDrawn), nullptr);
  gtk_widget_show_all(window);
  return window;
}
void PassPeers() {
  while (gtk_events_pending()) gtk_main_iteration();
}
void UntilPeersAreDrawn(int count) {
  while (drawn < count) gtk_main_iteration();
  PassPeers();
}
}  // namespace

int main(int count, char** arguments) {
  gtk_init(&count, &arguments);
  RuntimeInit();
  RuntimeInitExternalClasses();

  for (int each : {0, 500}) {
    controls = each;
    auto open = [] {
      RuntimeObject* window = Open();
      UntilDrawn();
      Close(window);
    };
    auto openPeer = [] {
      drawn = 0;
      GtkWidget* window = OpenPeer();
      UntilPeersAreDrawn(1);
      gtk_widget_destroy(window);
      PassPeers();
    };
    Report(each ? "open, show and close a window with 500 controls" : "open, show and close a window",
           Measure(open, 10), "GTK 3", Measure(openPeer, 10));
  }

  constexpr int kWindows = 50;
  controls = 0;
  std::vector<RuntimeObject*> windows;
  std::vector<GtkWidget*> peers;
  for (int i = 0; i < kWindows; ++i) windows.push_back(Open());
  UntilDrawn();
  int32_t step = 0;
  double ours = Measure(
      [&] {
        ++step;
        for (RuntimeObject* each : windows) WindowMove(each, 100 + step % 7, 100, 400 + step % 5, 300);
        UntilDrawn();
      },
      5);
  for (RuntimeObject* each : windows) Close(each);
  drawn = 0;
  for (int i = 0; i < kWindows; ++i) peers.push_back(OpenPeer());
  UntilPeersAreDrawn(kWindows);
  double theirs = Measure(
      [&] {
        ++step;
        drawn = 0;
        for (GtkWidget* each : peers) {
          gtk_window_move(GTK_WINDOW(each), 100 + step % 7, 100);
          gtk_window_resize(GTK_WINDOW(each), 400 + step % 5, 300);
        }
        UntilPeersAreDrawn(kWindows);
      },
      5);
  for (GtkWidget* each : peers) gtk_widget_destroy(each);
  Report("move and size 50 windows", ours, "GTK 3", theirs);
}
