// A slider whose handler moves a progress bar, beside GtkScale and GtkProgressBar. After each step both controls are
// drawn into an image.
#include <gtk/gtk.h>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "platform/display/Display.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeProgressBar.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/graphics/runPicture.h"

namespace {
using namespace qz;

// Moves a slider step by step, lets its change handler pass the value to a progress bar, and draws
// both into an image in memory. Ours and GTK's are built, measured and closed one after the other,
// with the same sizes and the same range of values. Both step functions count with the shared
// step, which is set to 0 before each measurement so that both go through the same values. The
// controls and the drawing targets are global, since the step functions take no arguments.
constexpr int kSteps = 10'000, kEachRun = kSteps / 7, kWidth = 300, kHeight = 24;
constexpr intptr_t kValue = 1, kMaximum = 2;
int step;  // of ours, and then of GTK's

// ---- Ours ----

RuntimeObject *slider, *progress, *graphics;

// Makes a control of the class, places it and gives it to the window under the name of its class.
// The pointer returned carries no reference of its own, so it may be used as long as the window
// keeps the control, here until Close.
RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, int16_t top) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  auto* control = Instance<RuntimeControl>(object);
  control->visible = control->enabled = 1;
  control->bounds = RectAt(10, top, kWidth, kHeight);
  WindowAddControl(window, itsClass->name, object);
  RuntimeUnlockObject(object);  // the window has it
  return object;
}

RuntimeObject* Open() {
  static RuntimeClass* const windows = Subclass("SliderWindow", "Window", 0);
  static RuntimeClass* const sliders = Subclass("Volume", "Slider", 0);
  static RuntimeClass* const bars = Subclass("Progress", "ProgressBar", 0);
  // Reads progress when it runs, not when it is set up, so both controls must exist before the
  // slider's value changes for the first time.
  On(sliders, "ValueChanged",
     [](RuntimeObject* self) { progressValueSetter(progress, 0, scrollerPropGetter(self, kValue)); });
  On(windows, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  RuntimeObject* window = OpenOwn(windows);
  slider = Add(window, sliders, 10);
  progress = Add(window, bars, 40);
  // Both get the same maximum, so the handler can pass on the value as it is.
  scrollerPropSetter(slider, kMaximum, kSteps);
  progressMaximumSetter(progress, 0, kSteps);
  UntilDrawn();
  return window;
}

void StepOurs() {
  // The remainder keeps the value from 0 to 9,999. It differs from the last one at each step, also
  // when 9,999 is followed by 0, so there is a change to handle.
  scrollerPropSetter(slider, kValue, ++step % kSteps);
  RuntimeControlDrawInto(slider, graphics, 0, 0);
  // Below the slider, which takes the upper 24 of the 48 rows.
  RuntimeControlDrawInto(progress, graphics, 0, kHeight);
}

// ---- GTK's ----

GtkWidget *scale, *bar;
cairo_t* painter;

// GTK wants a fraction from 0 to 1: the value 2,500 gives 0.25. The value is a double, so nothing
// is lost in the division.
void FollowScale(GtkRange* range, gpointer) {
  gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(bar), gtk_range_get_value(range) / kSteps);
}

bool isDrawn;
// FALSE lets other handlers of the signal go on.
gboolean NoteDrawn(GtkWidget*, cairo_t*, gpointer) { return isDrawn = true, FALSE; }

GtkWidget* OpenPeer() {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* content = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_container_add(GTK_CONTAINER(window), content);
  scale = gtk_scale_new_with_range(GTK_ORIENTATION_HORIZONTAL, 0, kSteps, 1);
  // Without this the scale would also draw its value as a text.
  gtk_scale_set_draw_value(GTK_SCALE(scale), FALSE);
  bar = gtk_progress_bar_new();
  for (GtkWidget* each : {scale, bar}) {
    gtk_widget_set_size_request(each, kWidth, kHeight);
    gtk_container_add(GTK_CONTAINER(content), each);
  }
  g_signal_connect(scale, "value-changed", G_CALLBACK(FollowScale), nullptr);
  // Connected after the default handler, so the note is made when the window has drawn its
  // content.
  g_signal_connect_after(window, "draw", G_CALLBACK(NoteDrawn), nullptr);
  gtk_widget_show_all(window);
  while (!isDrawn) gtk_main_iteration();
  return window;
}

void StepPeers() {
  // Emits value-changed before it returns, so the bar has its new fraction when the loop below
  // draws it.
  gtk_range_set_value(GTK_RANGE(scale), ++step % kSteps);
  for (GtkWidget* each : {scale, bar}) {
    GtkAllocation place;
    gtk_widget_get_allocation(each, &place);
    gtk_widget_size_allocate(each, &place);  // it has asked for that, and draws nothing before
    gtk_widget_draw(each, painter);
  }
}
}  // namespace

void BenchSliders() {
  RuntimeObject* window = Open();
  RuntimeObject* picture = newPicture(kWidth, 2 * kHeight, 32);
  graphics = pictureGraphicsGetter(picture, 0);
  step = 0;
  const double ours = Measure(StepOurs, kEachRun);
  // The image and its graphics are needed up to the last step, so they are released after the
  // measurement.
  RuntimeUnlockObject(graphics);
  RuntimeUnlockObject(picture);
  Close(window);

  GtkWidget* peer = OpenPeer();
  Surface image(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, 2 * kHeight));
  painter = cairo_create(image.get());
  step = 0;
  const double theirs = Measure(StepPeers, kEachRun);
  cairo_destroy(painter);
  gtk_widget_destroy(peer);
  while (gtk_events_pending()) gtk_main_iteration();
  Report("move a slider and its progress bar, drawn into an image", ours, "GTK 3", theirs);
}
