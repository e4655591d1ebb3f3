// Menus on an X server, from the call until they are drawn and closed again, beside those of GTK 3.
#include "platform/toolbox/Menus.h"

#include <gtk/gtk.h>

#include "bench.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Windows.h"

void BenchMenuBars();    // menubars.cpp
void BenchPopupMenus();  // popups.cpp

namespace {
using namespace qz;

constexpr int kRows = 1000;

MenuRef Build() {
  auto menu = std::make_shared<MenuRecord>();
  for (int i = 0; i < kRows; ++i) menu->items.push_back({.text = "Row " + std::to_string(i)});
  return menu;
}
// PopUpMenuSelect does not return until the menu is closed, so the Escape that closes it has to be
// waiting in the queue beforehand.
void Open(const MenuRef& menu) {
  constexpr uint32_t kEscape = 0xFF1B;
  TheDisplay().Post({.kind = Input::kKey, .key = kEscape});
  PopUpMenuSelect(menu, {10, 10});
}

GtkWidget* BuildPeer() {
  GtkWidget* menu = gtk_menu_new();
  for (int i = 0; i < kRows; ++i)
    gtk_menu_shell_append(GTK_MENU_SHELL(menu), gtk_menu_item_new_with_label(("Row " + std::to_string(i)).c_str()));
  gtk_widget_show_all(menu);
  return menu;
}
bool isDrawn;
// The comma sets the flag first and then returns FALSE, which lets the drawing go on to other
// handlers and children.
gboolean NoteDrawn(GtkWidget*, cairo_t*, gpointer) { return isDrawn = true, FALSE; }
void PassPeers() {
  while (gtk_events_pending()) gtk_main_iteration();
}
// Opens the menu, waits until it has been drawn and closes it again. The window must already be
// realized, since the menu is placed relative to its GdkWindow.
void OpenPeer(GtkWidget* menu, GtkWidget* window) {
  GdkWindow* owner = gtk_widget_get_window(window);
  GdkEvent* click = gdk_event_new(GDK_BUTTON_PRESS);
  // gdk_event_free drops a reference to the event's window, so the event needs one of its own.
  click->button.window = GDK_WINDOW(g_object_ref(owner));
  // GTK takes the device for the menu's grab from the event that triggers it; as no real click
  // took place, the pointer of the default seat is entered.
  gdk_event_set_device(click, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
  const GdkRectangle place{10, 10, 1, 1};
  isDrawn = false;
  // Connected to run after the menu's own drawing, so the flag means that the rows have been
  // painted.
  const gulong handler = g_signal_connect_after(menu, "draw", G_CALLBACK(NoteDrawn), nullptr);
  gtk_menu_popup_at_rect(GTK_MENU(menu), owner, &place, GDK_GRAVITY_SOUTH_WEST, GDK_GRAVITY_NORTH_WEST, click);
  while (!isDrawn) gtk_main_iteration();
  gtk_menu_popdown(GTK_MENU(menu));
  // Passes the events that closing brings about, so that this work is measured too.
  PassPeers();
  g_signal_handler_disconnect(menu, handler);
  gdk_event_free(click);
}
}  // namespace

int main(int count, char** arguments) {
  gtk_init(&count, &arguments);
  GtkWidget* peerWindow = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_widget_show_all(peerWindow);
  // Lets the window appear before the measurement starts.
  PassPeers();

  auto buildPeer = [&] {
    GtkWidget* menu = BuildPeer();
    OpenPeer(menu, peerWindow);
    gtk_widget_destroy(menu);
  };
  Report("build and open a menu of 1,000 rows", Measure([] { Open(Build()); }, 5), "GTK 3", Measure(buildPeer, 1));
  BenchMenuBars();
  BenchPopupMenus();
}
