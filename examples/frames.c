/* One window of each kind. With each key that is pressed, something happens to them: one is moved, renamed and
 * coloured, then hidden, then all are closed; but one of them refuses at first. Without a window the program ends by
 * itself. */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"

/* Opens twelve windows of one class, told apart by a frame number, and prints their events under
   their titles. AppOpen sets frame and builds each window, and Layout takes that number for the
   title and the kind of frame. After that KeyDown does one step for each key, whichever window
   gets it, through the references in windows. Main releases these once RuntimeRun has returned. */
static const char* const names[] = {"Document", "Movable modal",   "Modal", "Floating", "Plain",  "Shadowed",
                                    "Rounded",  "Global floating", "Sheet", "Metal",    "Drawer", "Modeless dialog"};
enum { kCount = sizeof names / sizeof *names };

static int32_t frame; /* of the next window */

static void Print(RuntimeObject* window, const char* event) {
  stringStorage* title = windowTitleGetter(window, 0);
  printf("%s: %s\n", CString(title), event);
  fflush(stdout);
  RuntimeUnlockString(title);
}

/* Works on the window that AppOpen is building, so frame must still hold its index here. The
   number is also stored as the window's own frame, which CancelClose asks for later. */
static void Layout(RuntimeObject* self) {
  stringStorage* title = Literal(names[frame]);
  windowTitleSetter(self, 0, title);
  RuntimeUnlockString(title);
  windowFrameSetter(self, 0, frame);
  windowCloseBoxSetter(self, 0, 1);
  windowPosSetter(self, 2, frame == 8 ? 160 : 200);
  windowPosSetter(self, 3, frame == 8 ? 60 : 90);
  WindowVisibleSetter(self, 0, 1);
}
static void Open(RuntimeObject* self) { Print(self, "Open"); }
static void Moved(RuntimeObject* self) { Print(self, "Moved"); }
static void Resized(RuntimeObject* self) { Print(self, "Resized"); }
static void Activate(RuntimeObject* self) { Print(self, "Activate"); }
static void Deactivate(RuntimeObject* self) { Print(self, "Deactivate"); }
static void Close(RuntimeObject* self) { Print(self, "Close"); }
/* Refuses once, and only for frame 9, Metal: the && leaves asked alone for the others. The first
   call for it sees 0 and returns 1, the next sees 1 and returns 0. Quitting changes just the
   printed text. */
static uint8_t CancelClose(RuntimeObject* self, uint8_t appQuitting) {
  static int32_t asked;
  Print(self, appQuitting ? "CancelClose, to quit" : "CancelClose");
  return windowFrameGetter(self, 0) == 9 && asked++ == 0;
}

static RuntimeObject* windows[kCount];

static uint8_t KeyDown(RuntimeObject* self, stringStorage* key) {
  (void)self, (void)key;
  static int pressed;
  RuntimeHandler record; /* as every compiled function has one */
  RuntimeOpenHandler(&record);
  RuntimeObject* document = windows[0];
  stringStorage* title = Literal("Letter");
  /* The count is shared by all windows. Key 2 asks each of the twelve to close, and key 3 asks
     number 9 again, since it refuses the first time. Later keys match no case. */
  switch (pressed++) {
    case 0:
      windowPosSetter(document, 0, windowPosGetter(document, 0) + 50);
      windowPosSetter(document, 1, windowPosGetter(document, 1) + 10);
      windowPosSetter(document, 2, 260);
      windowTitleSetter(document, 0, title);
      windowBackColorSetter(document, 0, 0xFFE0A0);
      windowHasBackColorSetter(document, 0, 1);
      break;
    case 1:
      RuntimeHideWindow(document);
      puts("Letter: hidden");
      break;
    case 2:
      for (int32_t i = 0; i < kCount; ++i) RuntimeCloseWindow(windows[i]);
      break;
    case 3:
      RuntimeCloseWindow(windows[9]);
  }
  RuntimeUnlockString(title);
  Leave(&record);
  return 1;
}

static void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Frame", "Window", 0);
  /* The casts hide the handlers' signatures, so the compiler can't tell when one no longer fits
     its event. */
  Answer(windowClass, "Layout", (RuntimeFunction)Layout);
  Answer(windowClass, "Open", (RuntimeFunction)Open);
  Answer(windowClass, "Moved", (RuntimeFunction)Moved);
  Answer(windowClass, "Resized", (RuntimeFunction)Resized);
  Answer(windowClass, "Activate", (RuntimeFunction)Activate);
  Answer(windowClass, "Deactivate", (RuntimeFunction)Deactivate);
  Answer(windowClass, "Close", (RuntimeFunction)Close);
  Answer(windowClass, "CancelClose", (RuntimeFunction)CancelClose);
  Answer(windowClass, "KeyDown", (RuntimeFunction)KeyDown);
  /* Four windows stand in a row: number 9 gets 60 + 1 * 300 = 360 and 60 + 2 * 220 = 500. */
  for (frame = 0; frame < kCount; ++frame) {
    windows[frame] = RuntimeNewObject(windowClass);
    WindowDefaultConstructor(windows[frame]);
    windowPosSetter(windows[frame], 0, 60 + frame % 4 * 300);
    windowPosSetter(windows[frame], 1, 60 + frame / 4 * 220);
  }
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Open", (RuntimeFunction)AppOpen);
  RegisterApplication(appClass);
  RuntimeRun();
  for (int32_t i = 0; i < kCount; ++i) RuntimeUnlockObject(windows[i]);
  puts("ended");
  return RuntimeExit();
}
