// A file of 10 MB opened in an edit field, until its first lines are seen, beside GtkTextView.
#include <gtk/gtk.h>
#include <unistd.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/text/runEditControl.h"

namespace {
std::string WriteLongFile() {
  std::string text;
  for (int i = 0; i < 100'000; ++i)
    text += "Paragraph " + std::to_string(i) +
            " has some words, as people write them, but not so many that it wraps often\n";
  // mkstemp writes the name it has chosen over the six X's, so this must be an array that can be
  // changed and not a pointer to a literal.
  char path[] = "/tmp/longtextXXXXXX";
  const int file = mkstemp(path);
  // A short write counts as a failure too, since both sides are to read the same whole text.
  if (file < 0 || write(file, text.data(), text.size()) != static_cast<ssize_t>(text.size())) abort();
  close(file);
  return path;
}

double MeasureOurs(const std::string& path) {
  // The classes are static, so they are made once, however often this function runs.
  static RuntimeClass* const windows = Subclass("LetterWindow", "Window", 0);
  static RuntimeClass* const fields = Subclass("Letter", "EditField", 0);
  On(windows, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  RuntimeObject* window = OpenOwn(windows);
  RuntimeObject* field = WindowAllocateObject(window, fields);
  RuntimeControlMove(field, 10, 10, 300, 200);
  ControlVisibleSetter(field, 0, 1);
  controlEnabledSetter(field, 0, 1);
  editMultiLineSetter(field, 0, 1);
  editScrollBarSetter(field, 0, 1);
  WindowAddControl(window, fields->name, field);
  stringStorage* name = NewText(path, kEncodingUTF8);
  RuntimeObject* file = RuntimeGetFolderItem(name, 1);
  // The first function takes the text away again and waits until that is drawn, so that this
  // drawing is not left over for the second one, which opens the file and ends when its lines are
  // seen.
  const double taken = MeasurePrepared([&] { editTextSetter(field, 0, nullptr), UntilDrawn(); },
                                       [&] { FolderItemOpenStyledEditField(file, field), UntilDrawn(); });
  RuntimeUnlockString(name);
  RuntimeUnlockObject(file);
  RuntimeUnlockObject(field);
  Close(window);
  return taken;
}

double MeasurePeers(const std::string& path) {
  // It is static because the draw handler becomes a plain C callback, which cannot capture
  // anything.
  static bool isDrawn;
  GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *frame = gtk_scrolled_window_new(nullptr, nullptr),
            *view = gtk_text_view_new();
  gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD);
  gtk_container_add(GTK_CONTAINER(frame), view);
  gtk_container_add(GTK_CONTAINER(window), frame);
  gtk_window_set_default_size(GTK_WINDOW(window), 300, 200);
  // Connected after the default handler, it sets the flag when the view has drawn its text. FALSE
  // lets the emission go on.
  g_signal_connect_after(view, "draw", G_CALLBACK(+[](GtkWidget*, cairo_t*, gpointer) -> gboolean {
                           isDrawn = true;
                           return FALSE;
                         }),
                         nullptr);
  gtk_widget_show_all(window);
  GtkTextBuffer* buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
  auto untilDrawn = [] {
    // The flag is cleared first, so that an earlier drawing doesn't end the wait.
    // gtk_main_iteration blocks while there is nothing to do, so the loop doesn't spin.
    for (isDrawn = false; !isDrawn;) gtk_main_iteration();
    // Drawing requests may still be on their way. The sync waits until the X server has worked
    // through them, so its share counts as well.
    gdk_display_sync(gdk_display_get_default());
  };
  // The window's first drawing is over before the measurement begins.
  untilDrawn();
  const double taken = MeasurePrepared(
      [&] {
        gtk_text_buffer_set_text(buffer, "", 0);
        while (gtk_events_pending()) gtk_main_iteration();
      },
      [&] {
        char* text = nullptr;
        gsize length = 0;
        g_file_get_contents(path.c_str(), &text, &length, nullptr);
        // The buffer takes a copy, so the text can be freed before anything is drawn. The length
        // is passed along, which spares GTK the search for a final null.
        gtk_text_buffer_set_text(buffer, text, static_cast<gint>(length));
        g_free(text);
        untilDrawn();
      });
  // What follows from closing the window is handled here, so that it doesn't run into a later
  // measurement.
  gtk_widget_destroy(window);
  while (gtk_events_pending()) gtk_main_iteration();
  return taken;
}
}  // namespace

void BenchOpeningFiles() {
  const std::string path = WriteLongFile();
  const double ours = MeasureOurs(path), peers = MeasurePeers(path);
  // Both sides read this one file, so it can go only after both have been measured.
  unlink(path.c_str());
  Report("open a file of 10 MB in an edit field", ours, "GTK 3", peers);
}
