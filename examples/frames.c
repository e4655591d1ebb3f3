/* One window of each kind. They are moved, renamed, coloured, hidden and closed; one of them refuses at first. Without
 * a window the program ends by itself. */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"

_Bool SaveScreen(const char* file); /* screenshot.cpp */

static const char* const names[] = {"Document", "Movable modal",   "Modal", "Floating", "Plain",  "Shadowed",
                                    "Rounded",  "Global floating", "Sheet", "Metal",    "Drawer", "Modeless dialog"};
enum { kCount = sizeof names / sizeof *names };

static int32_t frame; /* of the next window */

static char news[100]; /* the last event */

static void Print(RuntimeObject* window, const char* event) {
  stringStorage* title = windowTitleGetter(window, 0);
  snprintf(news, sizeof news, "%s: %s", CString(title), event);
  puts(news);
  fflush(stdout);
  RuntimeUnlockString(title);
}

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
static uint8_t CancelClose(RuntimeObject* self, uint8_t appQuitting) {
  static int32_t asked;
  Print(self, appQuitting ? "CancelClose, to quit" : "CancelClose");
  return windowFrameGetter(self, 0) == 9 && asked++ == 0;
}

/* The program's steps, one each time that the timer fires. Before each of them this has happened: a screen takes its
 * time. */
static const char* const expected[] = {"Modeless dialog: Activate", "Letter: Resized", "Letter: Resized",
                                       "Metal: Activate"};
static RuntimeObject* windows[kCount];
static const char* picture; /* where to leave one; null: nowhere */

static void Step(RuntimeObject* self) {
  (void)self;
  static size_t step;
  if (step < sizeof expected / sizeof *expected && strcmp(news, expected[step]) != 0) return;
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  RuntimeObject* document = windows[0];
  stringStorage* title = Literal("Letter");
  switch (step++) {
    case 0:
      if (picture) SaveScreen(picture);
      puts("-- moved, sized, renamed and coloured");
      windowPosSetter(document, 0, windowPosGetter(document, 0) + 50);
      windowPosSetter(document, 1, windowPosGetter(document, 1) + 10);
      windowPosSetter(document, 2, 260);
      windowTitleSetter(document, 0, title);
      windowBackColorSetter(document, 0, 0xFFE0A0);
      windowHasBackColorSetter(document, 0, 1);
      break;
    case 1:
      puts("-- hidden");
      RuntimeHideWindow(document);
      break;
    case 2:
      puts("-- closed");
      for (int32_t i = 0; i < kCount; ++i) RuntimeCloseWindow(windows[i]);
      break;
    case 3:
      puts("-- closed again");
      RuntimeCloseWindow(windows[9]);
  }
  RuntimeUnlockString(title);
  Leave(&record);
}

static void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Frame", "Window", 0);
  Answer(windowClass, "Layout", (RuntimeFunction)Layout);
  Answer(windowClass, "Open", (RuntimeFunction)Open);
  Answer(windowClass, "Moved", (RuntimeFunction)Moved);
  Answer(windowClass, "Resized", (RuntimeFunction)Resized);
  Answer(windowClass, "Activate", (RuntimeFunction)Activate);
  Answer(windowClass, "Deactivate", (RuntimeFunction)Deactivate);
  Answer(windowClass, "Close", (RuntimeFunction)Close);
  Answer(windowClass, "CancelClose", (RuntimeFunction)CancelClose);
  for (frame = 0; frame < kCount; ++frame) {
    windows[frame] = RuntimeNewObject(windowClass);
    WindowDefaultConstructor(windows[frame]);
    windowPosSetter(windows[frame], 0, 60 + frame % 4 * 300);
    windowPosSetter(windows[frame], 1, 60 + frame / 4 * 220);
  }
  RuntimeClass* timerClass = Subclass("Steps", "Timer", 0);
  Answer(timerClass, "Action", (RuntimeFunction)Step);
  RuntimeObject* timer = RuntimeNewObject(timerClass);
  timerPeriodSetter(timer, 0, 200);
  timerModeSetter(timer, 0, 2);
}

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Open", (RuntimeFunction)AppOpen);
  RuntimeObject* app = RuntimeNewObject(appClass);
  RuntimeRegisterAppObject(app);
  RuntimeUnlockObject(app);
  RuntimeRun();
  for (int32_t i = 0; i < kCount; ++i) RuntimeUnlockObject(windows[i]);
  puts("ended");
  return RuntimeExit();
}
