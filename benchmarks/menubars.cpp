// An application's menu bar: making it, and finding out anew what can be chosen.
#include <gtk/gtk.h>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/ui/MacOSMenu.h"
#include "qzruntime/ui/application.h"
#include "ui/MacOSMenu.h"
#include "ui/Menu.h"
#include "ui/application.h"
#include "ui/menubar.h"

namespace {
using namespace qz;

// 20 * 50 gives the 1,000 items that the reports speak of.
constexpr int kMenus = 20, kItems = 50;

// The name is set along with the text because menu handlers are registered by name in
// BenchMenuBars.
Object New(ObjectDefinition* itsClass, const string& text) {
  auto item = Object::Adopt(CreateInstance(itsClass));
  RuntimeMenuItemTextSetter(item.get(), 0, text.storage());
  RuntimeMenuItemNameSetter(item.get(), 0, text.storage());
  return item;
}
// The numbers run on across the menus: item 7 of menu 3 is 3 * 50 + 7, "Item 157". NameOf(0, 157)
// gives the same name, which the loop over the handlers makes use of.
string NameOf(int menu, int item) { return ("Item " + std::to_string(menu * kItems + item)).c_str(); }

void Build() {
  const Object bar = New(MenuBarClass(), "");
  for (int i = 0; i < kMenus; ++i) {
    const Object menu = New(MenuItemClass(), "Menu");
    RuntimeMenuItemAppend(bar.get(), menu.get());
    for (int j = 0; j < kItems; ++j) RuntimeMenuItemAppend(menu.get(), New(MenuItemClass(), NameOf(i, j)).get());
  }
  // Needs gApplicationObject. The bar of the last measured run stays installed, and the later
  // measurements work on it.
  AppMenuBarSetter(gApplicationObject, 0, bar.get());
}

// Returns the bar with a floating reference, which the caller has to sink. `items` receives the
// entries in the order of their numbers, without the titles.
GtkWidget* BuildPeer(std::vector<GtkWidget*>& items) {
  GtkWidget* bar = gtk_menu_bar_new();
  for (int i = 0; i < kMenus; ++i) {
    GtkWidget *title = gtk_menu_item_new_with_mnemonic("Menu"), *menu = gtk_menu_new();
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(title), menu);
    gtk_menu_shell_append(GTK_MENU_SHELL(bar), title);
    for (int j = 0; j < kItems; ++j) {
      items.push_back(gtk_menu_item_new_with_mnemonic(NameOf(i, j).CString()));
      gtk_menu_shell_append(GTK_MENU_SHELL(menu), items.back());
    }
  }
  gtk_widget_show_all(bar);
  return bar;
}
}  // namespace

void BenchMenuBars() {
  RuntimeInit();
  RuntimeInitExternalClasses();
  const auto application = Object::Adopt(CreateInstance(ApplicationClass()));
  // A bare pointer that holds no reference; it is cleared at the end, before `application` lets go
  // of the object.
  gApplicationObject = application.get();
  MenuHandler handler = [](RuntimeObject*, int32_t) -> uint8_t { return 1; };
  // Every second item gets a handler, 500 of the 1,000; enablePeer leaves the same half enabled.
  for (int i = 0; i < kMenus * kItems; i += 2)
    ApplicationAddMenuHandler(gApplicationObject, NameOf(0, i).storage(), reinterpret_cast<void*>(handler));

  auto buildPeer = [] {
    std::vector<GtkWidget*> items;
    // Sinking the floating reference makes it ours, so the widget outlives gtk_widget_destroy
    // until the unref.
    GtkWidget* bar = g_object_ref_sink(BuildPeer(items));
    gtk_widget_destroy(bar);
    g_object_unref(bar);
  };
  Report("build a menu bar of 1,000 items", Measure(Build, 20), "GTK 3", Measure(buildPeer, 2));

  std::vector<GtkWidget*> items;
  GtkWidget* bar = g_object_ref_sink(BuildPeer(items));
  auto enable = [] {
    enableMenuItems();
    RebuildMacMenuBar();
  };
  // GTK has no handlers to look up here, so its side switches everything off and then the even
  // items on again.
  auto enablePeer = [&] {
    for (GtkWidget* each : items) gtk_widget_set_sensitive(each, FALSE);
    for (size_t i = 0; i < items.size(); i += 2) gtk_widget_set_sensitive(items[i], TRUE);
  };
  Report("find out what can be chosen of 1,000 items", Measure(enable, 20), "GTK 3", Measure(enablePeer, 20));
  Report("the same when nothing has changed", Measure(RebuildMacMenuBar, 10000), "GTK 3", Measure(enablePeer, 20));
  gtk_widget_destroy(bar);
  g_object_unref(bar);
  // The bar is taken away while the application still exists.
  AppMenuBarSetter(gApplicationObject, 0, nullptr);
  gApplicationObject = nullptr;
}
