// Windows on an X server beside GTK 3, with the same widgets in the same places: until they are drawn, and what the
// user does with them.
#include <gtk/gtk.h>
#include <sys/socket.h>
#include <time.h>

#include <vector>

#include "../examples/compiled.h"
#include "application/mainloop.h"
#include "bench.h"
#include "graphics/Graphics.h"
#include "ownwindow.h"
#include "platform/toolbox/Scrap.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "runtime/backgroundTask.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Drag.h"
#include "ui/eventLayer.h"

// After all others: Xlib defines common words as macros.
#include <X11/extensions/XTest.h>

namespace {
using namespace qz;

// ---- What both sides show: a window of colored rectangles ----

struct Part {
  Rect bounds;  // in the window
  int parent = -1;
  bool stretches = false;  // with the window; else it slides along
};
struct Contents {
  int width = 400, height = 300;
  std::vector<Part> parts;
} contents;

uint32_t ColorOf(size_t part) { return 0x404040 + static_cast<uint32_t>(part % 12) * 0x0A0B0C; }

int64_t told, sized;  // how often a handler heard of the mouse or a drag, or of a new size

// ---- Ours ----

class ColoredPane : public SubPane {
 public:
  ColoredPane(SubPane* owner, size_t part) : SubPane(owner, 0, contents.parts[part].bounds), part_(part) {}
  void Redraw(Graphics& graphics) override {
    graphics.RGBForeColor(ToRGBColor(ColorOf(part_)));
    graphics.FillRect(Bounds());
  }

 private:
  const size_t part_;
};

RuntimeClass* PartClass() {
  RuntimeClass* made = Subclass("Part", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new ColoredPane(control->parentPane, control->index);
  });
  On(made, "MouseEnter", [](RuntimeObject*) { ++told; });
  On(made, "MouseExit", [](RuntimeObject*) { ++told; });
  On(made, "MouseMove", [](RuntimeObject*, int32_t, int32_t) { ++told; });
  On(made, "DragOver", [](RuntimeObject*, int32_t, int32_t, RuntimeObject*, int32_t) -> uint8_t { return ++told, 0; });
  return made;
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("BenchWindow", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, contents.width, contents.height);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    static RuntimeClass* const parts = PartClass();
    static const string name("Part");
    for (size_t i = 0; i < contents.parts.size(); ++i) {
      RuntimeObject* object = WindowAllocateObject(self, parts);
      auto* control = Instance<RuntimeControl>(object);
      control->index = static_cast<int32_t>(i);
      control->visible = control->enabled = 1;
      control->bounds = contents.parts[i].bounds;
      control->lockRight = control->lockBottom = 1;
      control->lockLeft = control->lockTop = contents.parts[i].stretches;
      WindowAddControl(self, name.storage(), object);
      RuntimeUnlockObject(object);
    }
  });
  On(made, "MouseMove", [](RuntimeObject*, int32_t, int32_t) { ++told; });
  On(made, "Resized", [](RuntimeObject*) { ++sized; });
  return made;
}

RuntimeObject* Open() {
  static RuntimeClass* const windows = WindowClass();
  return OpenOwn(windows);
}

// ---- GTK's ----

gboolean DrawPart(GtkWidget* widget, cairo_t* cairo, gpointer part) {
  const uint32_t color = ColorOf(GPOINTER_TO_SIZE(part));
  cairo_set_source_rgb(cairo, (color >> 16) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0);
  cairo_rectangle(cairo, 0, 0, gtk_widget_get_allocated_width(widget), gtk_widget_get_allocated_height(widget));
  cairo_fill(cairo);
  return FALSE;
}
gboolean CountMouse(GtkWidget*, GdkEvent*, gpointer) { return ++told, FALSE; }
gboolean CountDrag(GtkWidget*, GdkDragContext* drag, int, int, guint time, gpointer) {
  gdk_drag_status(drag, GDK_ACTION_COPY, time);
  return ++told, TRUE;
}

std::vector<GtkWidget*> peerParts;  // of the newest window

// A container whose widgets follow its edges, as ours do.
void Follow(GtkWidget* container, GtkAllocation* place) {
  gtk_widget_set_allocation(container, place);
  const int wider = place->width - contents.width, higher = place->height - contents.height;
  for (size_t i = 0; i < peerParts.size(); ++i) {
    const auto& [bounds, parent, stretches] = contents.parts[i];
    GtkAllocation part{bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top};
    (stretches ? part.width : part.x) += wider;
    (stretches ? part.height : part.y) += higher;
    gtk_widget_size_allocate(peerParts[i], &part);
  }
}
GtkWidget* NewFollowed() {
  static const GType type = g_type_register_static_simple(
      GTK_TYPE_FIXED, "Followed", sizeof(GtkFixedClass),
      [](gpointer made, gpointer) { GTK_WIDGET_CLASS(made)->size_allocate = Follow; }, sizeof(GtkFixed), nullptr,
      GTypeFlags(0));
  return GTK_WIDGET(g_object_new(type, nullptr));
}

int drawn;  // GTK windows, so far
gboolean CountDrawn(GtkWidget*, cairo_t*, gpointer) { return ++drawn, FALSE; }

GtkWidget* OpenPeer(bool follows = false) {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), contents.width, contents.height);
  GtkWidget* content = follows ? NewFollowed() : gtk_fixed_new();
  gtk_container_add(GTK_CONTAINER(window), content);
  peerParts.clear();
  for (size_t i = 0; i < contents.parts.size(); ++i) {
    const Part& part = contents.parts[i];
    const bool isContainer = i + 1 < contents.parts.size() && contents.parts[i + 1].parent == static_cast<int>(i);
    GtkWidget* widget = isContainer ? gtk_fixed_new() : gtk_drawing_area_new();
    gtk_widget_set_has_window(widget, TRUE);
    gtk_widget_add_events(widget, GDK_POINTER_MOTION_MASK | GDK_ENTER_NOTIFY_MASK | GDK_LEAVE_NOTIFY_MASK);
    g_signal_connect(widget, "draw", G_CALLBACK(DrawPart), GSIZE_TO_POINTER(i));
    for (const char* event : {"enter-notify-event", "leave-notify-event", "motion-notify-event"})
      g_signal_connect(widget, event, G_CALLBACK(CountMouse), nullptr);
    gtk_widget_set_size_request(widget, follows ? 1 : part.bounds.right - part.bounds.left,
                                follows ? 1 : part.bounds.bottom - part.bounds.top);
    const Rect container = part.parent < 0 ? Rect{} : contents.parts[part.parent].bounds;
    gtk_fixed_put(GTK_FIXED(part.parent < 0 ? content : peerParts[part.parent]), widget,
                  part.bounds.left - container.left, part.bounds.top - container.top);
    peerParts.push_back(widget);
  }
  gtk_widget_add_events(window, GDK_POINTER_MOTION_MASK);
  g_signal_connect(window, "motion-notify-event", G_CALLBACK(CountMouse), nullptr);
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
void ClosePeer(GtkWidget* window) {
  gtk_widget_destroy(window);
  PassPeers();
}

// ---- The user ----

::Display* User() {
  static ::Display* const user = XOpenDisplay(nullptr);
  return user;
}
void MoveMouse(int x, int y) {
  XTestFakeMotionEvent(User(), -1, x, y, CurrentTime);
  XSync(User(), False);
}
void PressMouse(bool isDown) {
  XTestFakeButtonEvent(User(), 1, isDown, CurrentTime);
  XSync(User(), False);
}
void SizeWindowUnderMouse(int width, int height) {
  ::Window root, window;
  int ignored;
  unsigned mask;
  XQueryPointer(User(), DefaultRootWindow(User()), &root, &window, &ignored, &ignored, &ignored, &ignored, &mask);
  XResizeWindow(User(), window, width, height);
  XSync(User(), False);
}

// The processor's time for one repetition, with what the X server does for it: GTK waits for the next frame, which
// doesn't count.
double MeasureWork(auto work, int repetitions) {
  static const clockid_t server = [] {
    ucred of{};
    socklen_t size = sizeof of;
    clockid_t found;
    getsockopt(ConnectionNumber(User()), SOL_SOCKET, SO_PEERCRED, &of, &size);
    return clock_getcpuclockid(of.pid, &found) == 0 ? found : CLOCK_PROCESS_CPUTIME_ID;
  }();
  auto spent = [] {
    double sum = 0;
    for (clockid_t each : {static_cast<clockid_t>(CLOCK_PROCESS_CPUTIME_ID), server}) {
      timespec time;
      clock_gettime(each, &time);
      sum += static_cast<double>(time.tv_sec) * 1e9 + static_cast<double>(time.tv_nsec);
    }
    return sum;
  };
  double best = 1e300;
  for (int run = 0; run < 3; ++run) {
    const double before = spent();
    for (int i = 0; i < repetitions; ++i) work();
    best = std::min(best, (spent() - before) / repetitions);
  }
  return best;
}

// ---- The work ----

void BenchOpening() {
  for (int count : {0, 500}) {
    contents = {};
    for (int i = 0; i < count; ++i) contents.parts.push_back({RectAt(10 + i % 25 * 15, 10 + i / 25 * 12, 10, 10)});
    auto open = [] {
      RuntimeObject* window = Open();
      UntilDrawn();
      Close(window);
    };
    auto openPeer = [] {
      drawn = 0;
      GtkWidget* window = OpenPeer();
      UntilPeersAreDrawn(1);
      ClosePeer(window);
    };
    Report(count ? "open, show and close a window with 500 controls" : "open, show and close a window",
           Measure(open, 10), "GTK 3", Measure(openPeer, 10));
  }
}

void BenchManyWindows() {
  constexpr int kWindows = 50;
  contents = {};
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
  for (GtkWidget* each : peers) ClosePeer(each);
  Report("move and size 50 windows", ours, "GTK 3", theirs);
}

// 40 groups with 24 panes each fill the screen.
void BenchManyPanes() {
  contents = {.width = 1920, .height = 1080, .parts = {}};
  for (int group = 0; group < 40; ++group) {
    const int parent = static_cast<int>(contents.parts.size()), x = group % 8 * 240 + 4, y = group / 8 * 216 + 4;
    contents.parts.push_back({RectAt(x, y, 232, 208)});
    for (int i = 0; i < 24; ++i)
      contents.parts.push_back({RectAt(x + 4 + i % 6 * 38, y + 4 + i / 6 * 50, 34, 46), parent});
  }
  int step = 0;
  auto moveMouse = [&](auto pass) {
    return [&, pass] {
      const int64_t before = told;
      ++step;
      MoveMouse(step * 7 % 1920, step * 5 % 1080);
      while (told == before) pass();
    };
  };
  auto drag = [&](auto pass) {
    return [&, pass] {
      const int64_t before = told;
      const Rect& part = contents.parts[++step * 7 % contents.parts.size()].bounds;
      MoveMouse(part.left + 2, part.top + 2);
      while (told == before) pass();
    };
  };
  constexpr int kMoves = 10'000, kRedraws = 50;

  RuntimeObject* window = Open();
  UntilDrawn();
  const double ourMoves = MeasureWork(moveMouse([] { ModalEvents(true); }), kMoves);
  const double ourRedraw = MeasureWork(
      [&] {
        View(window)->window->InvalidatePane();
        UntilDrawn();
      },
      kRedraws);
  for (SubPane* each : View(window)->window->Panes()) each->AcceptDrop("TEXT");
  PressMouse(true);
  while (!Button()) ModalEvents(true);
  Scrap text;
  text.Put("TEXT"_type, "words");
  StartDrag(View(window)->window, text, "words");
  const double ourDrag = MeasureWork(drag([] { ModalEvents(true); }), kMoves);
  PressMouse(false);
  while (CancelDrag()) ModalEvents(true);
  Close(window);

  drawn = 0;
  GtkWidget* peer = OpenPeer();
  gdk_window_set_event_compression(gtk_widget_get_window(peer), FALSE);  // else it waits for the next frame
  UntilPeersAreDrawn(1);
  const double theirMoves = MeasureWork(moveMouse([] { gtk_main_iteration(); }), kMoves);
  const double theirRedraw = MeasureWork(
      [&] {
        drawn = 0;
        gtk_widget_queue_draw(peer);
        UntilPeersAreDrawn(1);
        gdk_display_sync(gdk_display_get_default());
      },
      kRedraws);
  GtkTargetEntry target{const_cast<char*>("text/plain"), 0, 0};
  for (GtkWidget* each : peerParts) {
    gtk_drag_dest_set(each, GtkDestDefaults(0), &target, 1, GDK_ACTION_COPY);
    g_signal_connect(each, "drag-motion", G_CALLBACK(CountDrag), nullptr);
  }
  PressMouse(true);
  PassPeers();
  GtkTargetList* targets = gtk_target_list_new(&target, 1);
  gtk_drag_begin_with_coordinates(peer, targets, GDK_ACTION_COPY, 1, nullptr, -1, -1);
  const double theirDrag = MeasureWork(drag([] { gtk_main_iteration(); }), kMoves);
  PressMouse(false);
  PassPeers();
  gtk_target_list_unref(targets);
  ClosePeer(peer);
  Report("drag a text over 1,000 panes", ourDrag, "GTK 3", theirDrag);
  Report("move the mouse over 1,000 panes", ourMoves, "GTK 3", theirMoves);
  Report("redraw 1,000 panes on 1920 x 1080", ourRedraw, "GTK 3", theirRedraw);
}

void BenchLiveResize() {
  contents = {.width = 800, .height = 600, .parts = {}};
  for (int i = 0; i < 300; ++i) contents.parts.push_back({RectAt(i % 20 * 30, i / 20 * 30, 26, 26), -1, i % 2 == 0});
  constexpr int kSteps = 100;
  int step = 0;
  auto size = [&] {
    ++step;
    SizeWindowUnderMouse(800 + step % 100, 600 + step % 90);
  };
  MoveMouse(300, 300);

  RuntimeObject* window = Open();
  UntilDrawn();
  const double ours = MeasureWork(
      [&] {
        const int64_t before = sized;
        size();
        while (sized == before) ModalEvents(true);
        UntilDrawn();
      },
      kSteps);
  Close(window);

  drawn = 0;
  GtkWidget* peer = OpenPeer(true);
  UntilPeersAreDrawn(1);
  const double theirs = MeasureWork(
      [&] {
        drawn = 0;
        size();
        UntilPeersAreDrawn(1);
        gdk_display_sync(gdk_display_get_default());
      },
      kSteps);
  ClosePeer(peer);
  Report("size a window with 300 locked panes", ours, "GTK 3", theirs);
}
}  // namespace

void BenchButtons(double (*measureWork)(void (*work)(), int repetitions));    // buttons.cpp
void BenchBoundLists();                                                       // boundlists.cpp
void BenchForms(double (*measureWork)(void (*work)(), int repetitions));      // forms.cpp
void BenchSliders();                                                          // sliders.cpp
void BenchDialogs();                                                          // dialogs.cpp
void BenchScrolling(double (*measureWork)(void (*work)(), int repetitions));  // scrolling.cpp
void BenchPages(double (*measureWork)(void (*work)(), int repetitions));      // pages.cpp
void BenchLists(double (*measureWork)(void (*work)(), int repetitions));      // lists.cpp
void BenchRows(double (*measureWork)(void (*work)(), int repetitions));       // rows.cpp
void BenchTyping(double (*measureWork)(void (*work)(), int repetitions));     // typing.cpp

int main(int count, char** arguments) {
  gtk_init(&count, &arguments);
  RuntimeInit();
  RuntimeInitExternalClasses();
  BenchDialogs();
  BenchOpening();
  BenchManyWindows();
  BenchManyPanes();
  BenchLiveResize();
  BenchButtons([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchForms([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchSliders();
  BenchScrolling([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchPages([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchLists([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchBoundLists();
  BenchRows([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
  BenchTyping([](void (*work)(), int repetitions) { return MeasureWork(work, repetitions); });
}
