/* A program that waits. It wakes when the system asks for something, and uses no processor time in between. Files that
 * it is started with are its documents. */
#include <stdio.h>
#include <time.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/ui/application.h"

/* Prints each event as it comes and checks at the end that waiting cost next to nothing. The
   handlers for documents store the processor time used so far, and AppClose compares it with the
   time used by then. clock counts the processor time of the process, not the time that passes, so
   a long sleep adds nothing. */
static clock_t sinceStart;

static void AppOpen(RuntimeObject* self) { (void)self, puts("Open"); }
static void PrintName(const char* label, RuntimeObject* file) {
  stringStorage* name = fileNameGetter(file, 0);
  printf("%s %s\n", label, CString(name));
  fflush(stdout);
  RuntimeUnlockString(name);
}
/* The item is borrowed and stays the caller's, while the getter hands over a reference to the
   program's file that is released here. With several documents the measuring starts anew at each. */
static void AppOpenDocument(RuntimeObject* self, RuntimeObject* item) {
  RuntimeObject* program = AppFolderItemGetter(self, 0);
  PrintName("I am", program);
  PrintName("OpenDocument", item);
  RuntimeUnlockObject(program);
  sinceStart = clock();
}
static void AppNewDocument(RuntimeObject* self) {
  (void)self;
  puts("NewDocument");
  fflush(stdout);
  sinceStart = clock();
}
static uint8_t AppHandleAppleEvent(RuntimeObject* self, RuntimeObject* event, stringStorage* class, stringStorage* id) {
  (void)self, (void)event;
  printf("asked: %s %s\n", CString(class), CString(id));
  return 0; /* the library does what is usual */
}
static void AppClose(RuntimeObject* self) {
  (void)self;
  /* Converting before the division keeps fractions of a second: half a second gives 0.5 and so
     "too much", where whole numbers would give 0. */
  double used = (double)(clock() - sinceStart) / CLOCKS_PER_SEC;
  printf("Close, after %s processor time\n", used < 0.1 ? "no" : "too much");
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Open", (RuntimeFunction)AppOpen);
  Answer(appClass, "NewDocument", (RuntimeFunction)AppNewDocument);
  Answer(appClass, "OpenDocument", (RuntimeFunction)AppOpenDocument);
  Answer(appClass, "HandleAppleEvent", (RuntimeFunction)AppHandleAppleEvent);
  Answer(appClass, "Close", (RuntimeFunction)AppClose);
  RegisterApplication(appClass);
  RuntimeRun();
  /* This line appears only if RuntimeRun returns, so it shows that quitting ends the main loop and
     not the process. */
  puts("ended");
  return RuntimeExit();
}
