// Dialogs on an X server beside GTK 3's: from the call until the first frame can be seen.
#include <gtk/gtk.h>

#include <filesystem>
#include <fstream>

#include "bench.h"
#include "platform/toolbox/Windows.h"
#include "runtime/backgroundTask.h"
#include "ui/Dialog.h"
#include "ui/FileDialog.h"
#include "ui/MessageDialog.h"

namespace {
using namespace qz;
using Clock = std::chrono::steady_clock;

constexpr char kMessage[] = "Do you want to save the changes to this letter?";
constexpr char kExplanation[] = "If you don't save them, they are lost.";

// Takes the fastest of 15 runs, as the one least disturbed by other work on the machine.
double Best(auto openOnce) {
  double best = 1e300;
  for (int run = 0; run < 15; ++run) best = std::min(best, openOnce());
  return best;
}
double Since(Clock::time_point begun) { return std::chrono::duration<double, std::nano>(Clock::now() - begun).count(); }

// ---- Ours ----

// Notes when the front dialog has been drawn, and closes it. It runs in the same pass, after the drawing.
struct Watcher : BackgroundTask {
  Watcher() : BackgroundTask(0) {}
  void PerformTask() override {
    Window* front = Window::FrontNonFloating();
    // A dialog that still needs an update hasn't shown its frame yet, so the task leaves it open
    // and looks again on a later pass.
    if (!front || !front->IsModal() || NeedsUpdate(front->Ref())) return;
    // The time is noted before the dialog is closed, so closing isn't counted.
    seen = Clock::now();
    front->CloseBoxClicked();
  }
  bool NeedsWakeUps() const override { return true; }
  Clock::time_point seen;
};

// The watcher has to exist before ask is called, because ask returns only when the dialog has been
// closed, and it is the watcher that closes it.
double Open(auto ask) {
  Watcher watcher;
  const Clock::time_point begun = Clock::now();
  ask();
  return std::chrono::duration<double, std::nano>(watcher.seen - begun).count();
}

// ---- GTK's ----

bool isDrawn;
// FALSE lets GTK go on with the drawing. Connected with g_signal_connect_after, it runs after the
// widget's own handler.
gboolean NoteDrawn(GtkWidget*, cairo_t*, gpointer) { return isDrawn = true, FALSE; }

double OpenPeer(auto make) {
  const Clock::time_point begun = Clock::now();
  GtkWidget* dialog = make();
  // Still true from the run before. Unless it is reset before the dialog is shown, the loop below
  // would end at once.
  isDrawn = false;
  g_signal_connect_after(dialog, "draw", G_CALLBACK(NoteDrawn), nullptr);
  gtk_widget_show(dialog);
  while (!isDrawn) gtk_main_iteration();
  // Drawing requests may still be on their way. This waits until the X server has handled them, so
  // the frame is really there when the clock is read.
  gdk_display_sync(gdk_display_get_default());
  const double taken = Since(begun);
  // Destroying the dialog and handling the events left over come after the clock was read, and
  // before the next run, which would otherwise pay for them.
  gtk_widget_destroy(dialog);
  while (gtk_events_pending()) gtk_main_iteration();
  return taken;
}
}  // namespace

void BenchDialogs() {
  const double message = Best([] {
    return Open([] {
      MessageDialog ask{.message = kMessage, .explanation = kExplanation};
      // Gives the message a Cancel button, as GTK_BUTTONS_OK_CANCEL does for the other side.
      ask.buttons[MessageDialog::kCancel].isVisible = true;
      ask.ShowModal();
    });
  });
  const double theirMessage = Best([] {
    return OpenPeer([] {
      GtkWidget* dialog = gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION, GTK_BUTTONS_OK_CANCEL,
                                                 "%s", kMessage);
      gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", kExplanation);
      return dialog;
    });
  });
  Report("show a message", message, "GTK 3", theirMessage);

  char made[] = "/tmp/qzbenchXXXXXX";
  // mkdtemp replaces the X's in made with a unique name and creates the folder. Being static, the
  // name can be used in the lambdas below without a capture.
  static const std::string folder = mkdtemp(made);
  // 7919 has no factor in common with 10,000, so each number from 0 to 9,999 comes up once, but
  // out of order: 0, 7919, 5838, 3757. The folder thus isn't filled in the order of its names.
  // Each temporary stream creates an empty file and closes it at once.
  for (int i = 0; i < 10'000; ++i) std::ofstream(folder + "/Letter " + std::to_string(i * 7919 % 10'000) + ".txt");
  const double files = Best([] { return Open([] { AskForFile({.folder = folder}, nullptr); }); });
  // Its first frame comes before it has read the folder.
  const double theirFiles = Best([] {
    return OpenPeer([] {
      GtkWidget* dialog = gtk_file_chooser_dialog_new("Open", nullptr, GTK_FILE_CHOOSER_ACTION_OPEN, "Cancel",
                                                      GTK_RESPONSE_CANCEL, "Open", GTK_RESPONSE_ACCEPT, nullptr);
      gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(dialog), folder.c_str());
      return dialog;
    });
  });
  Report("show an open dialog on 10,000 files", files, "GTK 3", theirFiles);
  std::filesystem::remove_all(folder);
}
