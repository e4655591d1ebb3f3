// What is done in an edit field, until it is seen: keys from the X server in a text of 10 MB, that text pasted, and
// opened from a file, beside GtkTextView; keys in a line beside GtkEntry, and in one that completes them.
#include <gtk/gtk.h>
#include <unistd.h>

#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/listbox/RuntimeComboBox.h"
#include "qzruntime/text/runEditControl.h"
#include "ui/clipboard.h"

// After all others: Xlib defines common words as macros.
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <gdk/gdkx.h>

namespace {
constexpr int kKeys = 100, kWidth = 600, kHeight = 400;
// A lower limit for LongText, which ends with a whole paragraph and so may be slightly longer, but
// the exact size of the file that LongFile writes.
constexpr size_t kSize = 10'000'000;

// Built at the first call and then kept, so callers may hold the reference. It is all ASCII: a
// count of bytes is a count of characters too, which the positions in UseLongText rely on.
const std::string& LongText() {
  static const std::string text = [] {
    std::string made;
    for (int i = 0; made.size() < kSize; ++i)
      made += "Paragraph " + std::to_string(i) +
              " has some words, as people write them, and a few more, so that it takes a second line\n";
    return made;
  }();
  return text;
}

// Owns a file in /tmp from construction to destruction. mkstemp writes the final name over the
// X's, so path has to be an array of its own, and it is filled before the body of the constructor
// runs.
struct LongFile {
  LongFile() {
    const int file = mkstemp(path);
    if (file < 0 || write(file, LongText().data(), kSize) != static_cast<ssize_t>(kSize)) abort();
    close(file);
  }
  ~LongFile() { unlink(path); }
  char path[32] = "/tmp/longtextXXXXXX";
};

// ---- The user ----

::Display* User() {
  // A connection of its own, apart from GTK's, opened at the first call and kept until the program
  // ends.
  static ::Display* const user = XOpenDisplay(nullptr);
  return user;
}
// Sends the key through the X server, so it reaches whichever window has the focus, as from a
// keyboard. Control goes down before the key and up after it. XSync waits only until the server
// has taken the events, not until the field has handled them, so callers must wait for the change
// themselves.
void Press(KeySym key, bool withControl = false) {
  const unsigned control = XKeysymToKeycode(User(), XK_Control_L), code = XKeysymToKeycode(User(), key);
  if (withControl) XTestFakeKeyEvent(User(), control, True, CurrentTime);
  for (Bool down : {True, False}) XTestFakeKeyEvent(User(), code, down, CurrentTime);
  if (withControl) XTestFakeKeyEvent(User(), control, False, CurrentTime);
  XSync(User(), False);
}

// ---- Ours ----

int changes;  // of the text
// Global because TypeOurs and ClearOurs are passed as plain functions, which can't capture
// anything. Open sets it, and CloseOurs gives up the reference.
RuntimeObject* field;

RuntimeObject* Open(bool isLong) {
  // Static, so the subclasses are made once however often a window is opened.
  static RuntimeClass* const windows = Subclass("TypingWindow", "Window", 0);
  static RuntimeClass* const fields = Subclass("Typed", "EditField", 0);
  On(windows, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(fields, "TextChange", [](RuntimeObject*) { ++changes; });
  RuntimeObject* window = OpenOwn(windows);
  field = WindowAllocateObject(window, fields);
  RuntimeControlMove(field, 10, 10, kWidth, isLong ? kHeight : 22);
  ControlVisibleSetter(field, 0, 1);
  controlEnabledSetter(field, 0, 1);
  editMultiLineSetter(field, 0, isLong);
  editScrollBarSetter(field, 0, isLong);
  WindowAddControl(window, fields->name, field);
  UntilDrawn();
  RuntimeSetFocus(field);
  if (isLong) {
    stringStorage* text = NewText(LongText(), kEncodingUTF8);
    editTextSetter(field, 0, text);
    RuntimeUnlockString(text);
    editLineNumAtCharPos(field, INT32_MAX);  // all is laid out, as when nobody types for some seconds
  }
  UntilDrawn();
  return window;
}
void ClearOurs() {
  editTextSetter(field, 0, nullptr);
  UntilDrawn();
}
void CloseOurs(RuntimeObject* window) {
  RuntimeUnlockObject(field);
  Close(window);
}
// Handles events until the count differs from before, so several changes from one key do no harm,
// but a key that changes nothing would keep it waiting for ever. Take before ahead of the key. The
// drawing that follows is waited for as well, and so is part of the time.
void UntilChanged(int before) {
  while (changes == before) RuntimeDoEvents(nullptr, -1);
  UntilDrawn();
}
void TypeOurs() {
  const int before = changes;
  Press(XK_x);
  UntilChanged(before);
}

// ---- GTK's ----

bool isDrawn;
GtkWidget *peerWindow, *peer;

// FALSE lets the other handlers of the signal go on.
gboolean NoteDrawn(GtkWidget*, cairo_t*, gpointer) { return isDrawn = true, FALSE; }
void NoteChanged(gpointer, gpointer) { ++changes; }

// Handles what is pending and never waits, unlike the functions below, which block until what they
// wait for has come.
void PassPeers() {
  while (gtk_events_pending()) gtk_main_iteration();
}
// The flag is cleared first, so that an earlier drawing doesn't count; one must still be to come.
// The sync then waits until the X server has carried out the requests.
void UntilPeerDrawn() {
  for (isDrawn = false; !isDrawn;) gtk_main_iteration();
  gdk_display_sync(gdk_display_get_default());
}
void UntilPeerChanged(int before) {
  while (changes == before) gtk_main_iteration();
  UntilPeerDrawn();
}
void TypePeers() {
  const int before = changes;
  Press(XK_x);
  UntilPeerChanged(before);
}
GtkTextBuffer* Buffer() { return gtk_text_view_get_buffer(GTK_TEXT_VIEW(peer)); }
// Waits for no drawing, so it returns even when the buffer was empty already and nothing is drawn
// anew.
void ClearPeers() {
  gtk_text_buffer_set_text(Buffer(), "", 0);
  PassPeers();
}

// The counterpart of Open: a text view that scrolls and wraps at words, or an entry. It sets peer
// and peerWindow, which ClosePeer destroys.
void OpenPeer(bool isLong) {
  peerWindow = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* frame = isLong ? gtk_scrolled_window_new(nullptr, nullptr) : gtk_fixed_new();
  peer = isLong ? gtk_text_view_new() : gtk_entry_new();
  gtk_widget_set_size_request(peer, kWidth, isLong ? -1 : 22);
  if (isLong) gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(peer), GTK_WRAP_WORD);
  gtk_container_add(GTK_CONTAINER(frame), peer);
  gtk_container_add(GTK_CONTAINER(peerWindow), frame);
  gtk_window_set_default_size(GTK_WINDOW(peerWindow), kWidth, isLong ? kHeight : 42);
  // Connected after the widget's own handler, so the drawing is noted when it is done, not when it
  // begins.
  g_signal_connect_after(peer, "draw", G_CALLBACK(NoteDrawn), nullptr);
  // A text view reports changes through its buffer, an entry by itself. Both count in the same
  // variable as ours, so the two sides mustn't be open for typing at once.
  g_signal_connect_after(isLong ? static_cast<gpointer>(Buffer()) : peer, "changed", G_CALLBACK(NoteChanged), nullptr);
  gtk_widget_show_all(peerWindow);
  // The X server refuses the focus to a window that isn't viewable yet, so it must have been shown
  // before the request below.
  UntilPeerDrawn();
  // GTK's own request is too old when it comes after ours.
  XSetInputFocus(User(), GDK_WINDOW_XID(gtk_widget_get_window(peerWindow)), RevertToParent, CurrentTime);
  XSync(User(), False);
  // This chooses the widget within the window; the loop after it waits until GTK knows that the
  // window itself is active.
  gtk_widget_grab_focus(peer);
  while (!gtk_window_is_active(GTK_WINDOW(peerWindow))) gtk_main_iteration();
  if (isLong) gtk_text_buffer_set_text(Buffer(), LongText().data(), static_cast<gint>(LongText().size()));
  // Idle work counts as pending too, so the text view lays out its lines here and not while keys
  // are timed.
  PassPeers();
}
void ClosePeer() {
  gtk_widget_destroy(peerWindow);
  PassPeers();
}

using MeasureWork = double (*)(void (*work)(), int repetitions);

void UseLongText(MeasureWork measureWork) {
  const struct {
    const char* work;
    double place;
  } cases[] = {{"type a letter at the start of 10 MB", 0},
               {"type a letter in the middle of 10 MB", 0.5},
               {"type a letter at the end of 10 MB", 1}};
  double ours[3], peers[3];
  RuntimeObject* window = Open(true);
  for (int i = 0; i < 3; ++i) {
    // A share of the bytes serves as a position: 0.5 of some 10,000,000 is near character
    // 5,000,000.
    editSelStartSetter(field, 0, static_cast<int32_t>(cases[i].place * static_cast<double>(LongText().size())));
    TypeOurs();  // and scrolls there
    ours[i] = measureWork(TypeOurs, kKeys);
  }
  // Put on the clipboard once, outside the timing. What is timed is Control-V, the change and the
  // drawing, with the field emptied beforehand.
  qz::string copied(LongText(), qz::kUTF8);
  qz::PutStringOnClipboard(copied, false);
  const double pasted = MeasurePrepared(ClearOurs, [] {
    const int before = changes;
    Press(XK_v, true);
    UntilChanged(before);
  });
  // Lives to the end of the function, because GTK's side opens the same file below.
  const LongFile file;
  stringStorage* path = NewText(file.path, kEncodingUTF8);
  RuntimeObject* item = RuntimeGetFolderItem(path, 1);
  // Opening is called directly and no key is sent, so there is only the drawing to wait for.
  const double opened = MeasurePrepared(ClearOurs, [&] { FolderItemOpenStyledEditField(item, field), UntilDrawn(); });
  RuntimeUnlockObject(item);
  RuntimeUnlockString(path);
  CloseOurs(window);

  OpenPeer(true);
  for (int i = 0; i < 3; ++i) {
    GtkTextIter at;
    gtk_text_buffer_get_iter_at_offset(Buffer(), &at,
                                       static_cast<gint>(cases[i].place * gtk_text_buffer_get_char_count(Buffer())));
    gtk_text_buffer_place_cursor(Buffer(), &at);
    gtk_text_view_scroll_mark_onscreen(GTK_TEXT_VIEW(peer), gtk_text_buffer_get_insert(Buffer()));
    PassPeers();
    // One letter goes untimed, as on our side, so that the scrolling to the new place is over
    // before the timing.
    TypePeers();
    peers[i] = measureWork(TypePeers, kKeys);
    Report(cases[i].work, ours[i], "GtkTextView", peers[i]);
  }
  gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), LongText().data(),
                         static_cast<gint>(LongText().size()));
  const double peersPasted = MeasurePrepared(ClearPeers, [] {
    const int before = changes;
    Press(XK_v, true);
    UntilPeerChanged(before);
  });
  const double peersOpened = MeasurePrepared(ClearPeers, [&] {
    // Reading belongs to opening a file and is timed with it. The buffer takes a copy, so the text
    // is freed here.
    char* text = nullptr;
    gsize length = 0;
    g_file_get_contents(file.path, &text, &length, nullptr);
    gtk_text_buffer_set_text(Buffer(), text, static_cast<gint>(length));
    g_free(text);
    UntilPeerDrawn();
  });
  ClosePeer();
  Report("paste 10 MB", pasted, "GtkTextView", peersPasted);
  Report("open a file of 10 MB in an edit field", opened, "GtkTextView", peersOpened);
}

// Our window is closed before GTK's opens, so that only one of them is there to take the keys. The
// first letter on each side goes untimed.
void TypeIntoLine(MeasureWork measureWork) {
  RuntimeObject* window = Open(false);
  TypeOurs();
  const double ours = measureWork(TypeOurs, kKeys);
  CloseOurs(window);
  OpenPeer(false);
  TypePeers();
  const double peers = measureWork(TypePeers, kKeys);
  ClosePeer();
  Report("type a letter into a line", ours, "GtkEntry", peers);
}

// The last of 10,000 rows is the one that begins with the letter.
void CompleteLine() {
  constexpr int kRows = 10'000;
  std::vector<std::string> rows;
  // Makes \"Row 1\" to \"Row 9999\" at indexes 0 to 9998, so the word that matches stands at 9999
  // and a search from the top passes all the others.
  for (int i = 1; i < kRows; ++i) rows.push_back("Row " + std::to_string(i));
  rows.push_back("xylophone");

  RuntimeObject* window = Open(false);
  RuntimeClass* boxes = Subclass("Completed", "ComboBox", 0);
  // Counts in the same variable as the field's handler, which is why TypeOurs can wait for the box
  // as well.
  On(boxes, "TextChanged", [](RuntimeObject*) { ++changes; });
  RuntimeObject* box = WindowAllocateObject(window, boxes);
  RuntimeControlMove(box, 10, 40, kWidth, 22);
  ControlVisibleSetter(box, 0, 1);
  controlEnabledSetter(box, 0, 1);
  RuntimeComboBoxAutoCompleteSetter(box, 0, 1);
  WindowAddControl(window, boxes->name, box);
  for (const std::string& each : rows) {
    stringStorage* text = NewText(each, kEncodingUTF8);
    RuntimeComboBoxAddRow(box, text);
    RuntimeUnlockString(text);
  }
  // Moves the focus from the field that Open made to the box, so the letters go there.
  RuntimeSetFocus(box);
  UntilDrawn();
  const double ours = MeasurePrepared([&] { RuntimeComboBoxTextSetter(box, 0, nullptr), UntilDrawn(); }, TypeOurs);
  // Typing x must have selected row 9999; otherwise nothing was completed and the time would mean
  // nothing.
  if (RuntimeComboBoxSelectionGetter(box, 0) != kRows - 1) abort();
  RuntimeUnlockObject(box);
  CloseOurs(window);

  OpenPeer(false);
  GtkListStore* store = gtk_list_store_new(1, G_TYPE_STRING);
  for (const std::string& each : rows) gtk_list_store_insert_with_values(store, nullptr, -1, 0, each.c_str(), -1);
  GtkEntryCompletion* completion = gtk_entry_completion_new();
  gtk_entry_completion_set_model(completion, GTK_TREE_MODEL(store));
  gtk_entry_completion_set_text_column(completion, 0);
  gtk_entry_completion_set_inline_completion(completion, TRUE);
  // Completes in the entry itself, without a list below it.
  gtk_entry_completion_set_popup_completion(completion, FALSE);
  gtk_entry_set_completion(GTK_ENTRY(peer), completion);
  const double peers = MeasurePrepared([] { gtk_entry_set_text(GTK_ENTRY(peer), ""), PassPeers(); },
                                       [&] {
                                         Press(XK_x);
                                         // Waits for the whole word instead of the count of
                                         // changes, since the letter alone is a change already,
                                         // before the rest is filled in.
                                         while (gtk_entry_get_text(GTK_ENTRY(peer)) != rows.back())
                                           gtk_main_iteration();
                                         UntilPeerDrawn();
                                       });
  ClosePeer();
  // The entry and the completion held references of their own, so these are the last ones to give
  // up.
  g_object_unref(completion);
  g_object_unref(store);
  Report("complete a letter from 10,000 rows", ours, "GtkEntryCompletion", peers);
}
}  // namespace

// The caller decides how typed letters are timed; pasting, opening and completing use
// MeasurePrepared, because the field must be emptied before each.
void BenchTyping(MeasureWork measureWork) {
  TypeIntoLine(measureWork);
  CompleteLine();
  UseLongText(measureWork);
}
