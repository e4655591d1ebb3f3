// A pop-up menu with 10,000 rows beside GTK 3's: filled in a window, and 1,000 of them chosen one after the other.
#include <gtk/gtk.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "controls/RuntimeControl.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimePopupMenu.h"

namespace {
using namespace qz;

constexpr int kRows = 10'000, kChoices = 1000;
int RowOf(int choice) { return choice * 7919 % kRows; }

double MeasureOnce(auto work) {  // GTK takes seconds
  auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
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
  RuntimeObject* menu = WindowAllocateObject(window, Subclass("Popup", "PopupMenu", 0));
  auto* control = Instance<RuntimeControl>(menu);
  control->bounds = {20, 20, 44, 220};
  control->visible = control->enabled = 1;
  WindowAddControl(window, string("Popup").storage(), menu);

  GtkWidget* peerWindow = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* peer = gtk_combo_box_text_new();
  gtk_container_add(GTK_CONTAINER(peerWindow), peer);
  gtk_widget_show_all(peerWindow);
  while (gtk_events_pending()) gtk_main_iteration();
  auto* box = GTK_COMBO_BOX_TEXT(peer);

  std::vector<std::string> texts;
  for (int i = 0; i < kRows; ++i) texts.push_back("Row " + std::to_string(i));
  const double ours = MeasurePrepared([&] { RuntimeComboBoxEmpty(menu); },
                                      [&] {
                                        for (const std::string& text : texts) {
                                          stringStorage* row = NewText(text, kEncodingUTF8);
                                          RuntimeComboBoxAddRow(menu, row);
                                          RuntimeUnlockString(row);
                                        }
                                      });
  const double theirs = MeasureOnce([&] {
    for (const std::string& text : texts) gtk_combo_box_text_append_text(box, text.c_str());
  });
  Report("add 10,000 rows to a pop-up menu", ours, "GTK 3", theirs);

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
  gtk_widget_destroy(peerWindow);
  RuntimeUnlockObject(menu);
  Close(window);
}
