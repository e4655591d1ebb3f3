/* Saves a text as an application does:
 *
 *   saver FILE LINE COUNT [MEANWHILE]     the line, that often
 *
 * and answers the error code. Meanwhile, after each hundredth line:
 *
 *   threads    another thread has its turn, which wakes every 5 ms
 *   events     a progress bar could move
 *   files      another file is found, measured, made and read
 */
#include <stdlib.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"

/* Counts the worker's turns. RunWorker raises it and GiveWay watches it. */
static int turns;
/* The body of the other thread. It has no end of its own: only an exception that the handler
   catches leads out of the loop, and then the handler is left. */
static void RunWorker(RuntimeObject* self) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  for (; !h.caught; ++turns) ThreadSleep(self, 5, 0);
  Leave(&h);
}
/* The first call makes and starts the worker, which is kept for the rest of the run. */
static void GiveWay(void) {
  static RuntimeObject* worker;
  if (!worker) {
    RuntimeClass* itsClass = Subclass("Worker", "Thread", 0);
    Answer(itsClass, "Run", (RuntimeFunction)RunWorker);
    worker = RuntimeNewObject(itsClass);
    threadRun(worker);
  }
  /* Yields until the number has changed, so that the worker has surely run before the next line is
     written. */
  for (int before = turns; turns == before;) YieldToNextThread();
}

static void HandleEvents(void) { RuntimeDoEvents(NULL, 1); }

/* Works in the folder of the file being saved, while that one is still open. Every object and
   string obtained here is released before the end. */
static void UseAnotherFile(RuntimeObject* file) {
  stringStorage *name = Literal("another"), *text = Literal("text");
  RuntimeObject* folder = folderParentGetter(file, 0);
  RuntimeObject* another = FolderChild(folder, name);
  RuntimeObject* made = FolderItemCreateTextFile(another);
  TextOutputStreamWrite(made, text);
  TextOutputStreamClose(made);
  /* Comes after closing, so that the size is that of the finished file. If it is missing or empty,
     nothing is opened. */
  RuntimeObject* read =
      fileExistsGetter(another, 0) && fileSizeGetter(another, 0) ? FolderItemOpenTextFile(another) : NULL;
  /* Items count from 1; each is released as soon as it is found. */
  for (int32_t i = fileCountGetter(folder, 0); i > 0; --i) RuntimeUnlockObject(FolderItemItem(folder, i));
  FolderItemDelete(another);
  RuntimeObject* objects[] = {folder, another, made, read};
  for (int i = 0; i < 4; ++i) RuntimeUnlockObject(objects[i]);
  RuntimeUnlockString(name);
  RuntimeUnlockString(text);
}

/* Wrong usage gives 2. If the file can't be made, no line is written and the error comes from the
   file instead of the stream. */
int main(int count, char** words) {
  if (count < 4) return 2;
  RuntimeInit();
  RuntimeInitExternalClasses();
  const char* meanwhile = count > 4 ? words[4] : "";
  stringStorage *path = Literal(words[1]), *line = Literal(words[2]);
  RuntimeObject* file = RuntimeGetFolderItem(path, 1);
  RuntimeObject* stream = FolderItemCreateTextFile(file);
  int32_t error = stream ? 0 : FolderItemGetLastError(file, 0);
  for (int left = stream ? atoi(words[3]) : 0; left--;) {
    TextOutputStreamWriteLine(stream, line);
    if (left % 100) continue;
    if (strcmp(meanwhile, "threads") == 0) GiveWay();
    if (strcmp(meanwhile, "events") == 0) HandleEvents();
    if (strcmp(meanwhile, "files") == 0) UseAnotherFile(file);
  }
  if (stream) {
    TextOutputStreamClose(stream);
    /* Asked only after closing, so that an error in closing is answered too. */
    error = TextOutputStreamLastErrorGetter(stream, 0);
  }
  RuntimeUnlockObject(stream);
  RuntimeUnlockObject(file);
  RuntimeUnlockString(line);
  RuntimeUnlockString(path);
  return error;
}
