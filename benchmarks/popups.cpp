// A pop-up menu with 10,000 rows beside GTK 3's: filled in a window, and 1,000 of them chosen one after the other. And
// the list of a combo box with as many, until it is seen.
#include <gtk/gtk.h>

#include <algorithm>
#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "platform/display/Display.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "ui/ClassLib/window.h"

namespace {
using namespace qz;

constexpr int kRows = 10'000, kChoices = 1000;
// 7919 and 10,000 have no common factor, so the 1,000 choices are different rows, far apart: 0,
// 7919, 5838 and so on. The largest product, 999 * 7919, is well within an int.
int RowOf(int choice) { return choice * 7919 % kRows; }

// The work runs a single time, and the result is in nanoseconds.
double MeasureOnce(auto work) {  // GTK takes seconds
  auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
}

// ---- A combo box's list ----

void PressKey(uint32_t key) { TheDisplay().Post({.kind = Input::kKey, .key = key}); }
// Any visible pop-up window counts as the list, so nothing else of that kind may be open
// meanwhile.
bool IsListOpen() {
  return std::ranges::any_of(
      Window::All(), [](Window* each) { return each->GetType() == Window::kPopup && IsWindowVisible(each->Ref()); });
}
double OpenOurList(RuntimeObject* box) {
  constexpr uint32_t kEscape = 0xFF1B, kDown = 0xFF54;
  // Posting the key only queues it. The events are run until the list has come or gone, and then
  // until the windows are drawn. If the list is in the wanted state already, the first wait ends
  // at once, so callers have to alternate.
  auto pressUntil = [](uint32_t key, bool isOpen) {
    PressKey(key);
    while (IsListOpen() != isOpen) RuntimeDoEvents(nullptr, -1);
    UntilDrawn();
  };
  // Without the focus, the keys posted below wouldn't go to the box.
  RuntimeSetFocus(box);
  UntilDrawn();
  // It is opened once in advance, so that the first preparation finds a list to close and the
  // costs of the very first opening stay out.
  pressUntil(kDown, true);
  const double taken = MeasurePrepared([&] { pressUntil(kEscape, false); }, [&] { pressUntil(kDown, true); });
  pressUntil(kEscape, false);  // GTK wants the mouse for itself
  return taken;
}
// This goes down through the containers, with gtk_container_forall because it also visits the
// inner children that a combo box doesn't list as its own. Buttons aren't entered, and found stays
// as it was if there are none.
void FindButton(GtkWidget* widget, gpointer found) {
  if (GTK_IS_BUTTON(widget))
    *static_cast<GtkWidget**>(found) = widget;
  else if (GTK_IS_CONTAINER(widget))
    gtk_container_forall(GTK_CONTAINER(widget), FindButton, found);
}
GdkEvent* NewPress(GtkWidget* button) {
  GdkEvent* press = gdk_event_new(GDK_BUTTON_PRESS);
  // The event owns a reference to its window, which gdk_event_free gives back, so one is added
  // here.
  press->button.window = GDK_WINDOW(g_object_ref(gtk_button_get_event_window(GTK_BUTTON(button))));
  press->button.button = 1;
  // A new event has no device. It gets the pointer of the seat, as a real click would have.
  gdk_event_set_device(press, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
  return press;
}
// Another one with the same rows, which it shows as a list: as a menu, 10,000 of them take GTK two minutes.
GtkWidget* NewPeerWithList(GtkWidget* peer) {
  GtkCssProvider* style = gtk_css_provider_new();
  gtk_css_provider_load_from_data(style, "* { -GtkComboBox-appears-as-list: 1; }", -1, nullptr);
  // The style goes to the whole screen, so it has to be there before the new combo box is made.
  // The screen keeps the provider, which is why our reference can go right afterwards.
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(style),
                                            GTK_STYLE_PROVIDER_PRIORITY_USER);
  g_object_unref(style);
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* made = gtk_combo_box_text_new();
  // The model is shared, so the 10,000 rows needn't be added a second time.
  gtk_combo_box_set_model(GTK_COMBO_BOX(made), gtk_combo_box_get_model(GTK_COMBO_BOX(peer)));
  gtk_container_add(GTK_CONTAINER(window), made);
  gtk_widget_show_all(window);
  while (gtk_events_pending()) gtk_main_iteration();
  return made;
}
double OpenPeersList(GtkWidget* peer) {
  // Nothing sets this back, so the function can measure one opening in a process.
  static bool isDrawn;
  auto noteDrawn = +[](GtkWidget*, cairo_t*, gpointer) -> gboolean { return isDrawn = true, FALSE; };
  // GtkComboBox doesn't hand out its pop-up directly, but its accessible object leads to the
  // widget.
  GtkWidget* list = gtk_accessible_get_widget(GTK_ACCESSIBLE(gtk_combo_box_get_popup_accessible(GTK_COMBO_BOX(peer))));
  g_signal_connect_after(list, "draw", G_CALLBACK(noteDrawn), nullptr);
  GtkWidget* button = nullptr;
  FindButton(peer, &button);
  GdkEvent* press = NewPress(button);
  const double taken = MeasureOnce([&] {
    // The press goes straight to GTK without passing the X server. The time ends when the list has
    // been drawn once.
    gtk_main_do_event(press);
    while (!isDrawn) gtk_main_iteration();
  });
  gdk_event_free(press);
  // Closing the list also gives back its grab of the mouse and the keyboard.
  gtk_combo_box_popdown(GTK_COMBO_BOX(peer));
  return taken;
}

RuntimeObject* OpenWindow() {
  RuntimeClass* windows = Subclass("PopupWindow", "Window", 0);
  On(windows, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, 300, 100);
    WindowVisibleSetter(self, 0, 1);
  });
  RuntimeObject* window = OpenOwn(windows);
  UntilDrawn();
  return window;
}
}  // namespace

void BenchPopupMenus() {
  RuntimeObject* window = OpenWindow();
  // The bounds are top, left, bottom, right, so the menu below is 200 wide and 24 high. They are
  // set before the window gets the control. Our own reference to it stays with the caller, who
  // gives it back at the end.
  auto add = [&](const char* name, const char* super, const Rect& bounds) {
    RuntimeObject* made = WindowAllocateObject(window, Subclass(name, super, 0));
    auto* control = Instance<RuntimeControl>(made);
    control->bounds = bounds;
    control->visible = control->enabled = 1;
    WindowAddControl(window, string(name).storage(), made);
    return made;
  };
  RuntimeObject *menu = add("Popup", "PopupMenu", {20, 20, 44, 220}),
                *comboBox = add("Box", "ComboBox", {60, 20, 82, 220});

  GtkWidget* peerWindow = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* peer = gtk_combo_box_text_new();
  gtk_container_add(GTK_CONTAINER(peerWindow), peer);
  gtk_widget_show_all(peerWindow);
  while (gtk_events_pending()) gtk_main_iteration();
  auto* box = GTK_COMBO_BOX_TEXT(peer);

  std::vector<std::string> texts;
  for (int i = 0; i < kRows; ++i) texts.push_back("Row " + std::to_string(i));
  // Each run starts with an empty menu. Making the strings is part of the time, as GTK too has to
  // take over plain text for each row.
  const double ours = MeasurePrepared([&] { RuntimeComboBoxEmpty(menu); },
                                      [&] {
                                        for (const std::string& text : texts) {
                                          stringStorage* row = NewText(text, kEncodingUTF8);
                                          RuntimeComboBoxAddRow(menu, row);
                                          RuntimeUnlockString(row);
                                        }
                                      });
  // These rows stay in the box: the choices below need them, and the second combo box shares them.
  const double theirs = MeasureOnce([&] {
    for (const std::string& text : texts) gtk_combo_box_text_append_text(box, text.c_str());
  });
  Report("add 10,000 rows to a pop-up menu", ours, "GTK 3", theirs);

  // There is nothing to prepare, because the rows of the last run are still in the menu. A run
  // ends on row 1081 and the next begins with row 0, so its first choice is a change as well.
  const double ourChoices = MeasurePrepared([] {},
                                            [&] {
                                              for (int i = 0; i < kChoices; ++i)
                                                RuntimeComboBoxSelectionSetter(menu, 0, RowOf(i));
                                            });
  const double theirChoices = MeasurePrepared([] {},
                                              [&] {
                                                for (int i = 0; i < kChoices; ++i)
                                                  gtk_combo_box_set_active(GTK_COMBO_BOX(peer), RowOf(i));
                                              });
  Report("choose 1,000 of them", ourChoices, "GTK 3", theirChoices);

  // The combo box is filled outside of the measurement, which is only about opening its list.
  for (const std::string& text : texts) RuntimeComboBoxAddRow(comboBox, string(text, kUTF8).storage());
  const double ourList = OpenOurList(comboBox);
  Report("open a combo box's list of them", ourList, "GtkComboBoxText", OpenPeersList(NewPeerWithList(peer)));
  // The second combo box has its own window and has been measured by now, so the first one is no
  // longer needed.
  gtk_widget_destroy(peerWindow);
  RuntimeUnlockObject(comboBox);
  RuntimeUnlockObject(menu);
  Close(window);
}
