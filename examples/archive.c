/* Keeps a folder in one file, a virtual volume. Folders and volumes are named by their absolute paths:
 *
 *   archive pack FOLDER VOLUME
 *   archive list VOLUME
 *   archive write VOLUME FILE POSITION TEXT    in place; FILE is a path in the volume, "letters/to Anna"
 *   archive unpack VOLUME FOLDER
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"
#include "qzruntime/strings/KOVAstring.h"

/* Copies a folder tree into or out of a volume, lists what a volume holds, or overwrites part of
   one file in it. main checks the command, turns absolute paths into folder items through Find,
   and keeps the volume's root, from which CopyAll, List and Write go down recursively. The
   function that obtains an item or a string also unlocks it. Failures while copying are printed
   and counted, so one bad entry doesn't stop the rest, whereas a path that Find can't use ends the
   program at once. */
static RuntimeObject* Find(const char* path) {
  stringStorage* text = Literal(path);
  if (text) text->encoding = kEncodingUTF8; /* nobody shares it yet */
  RuntimeObject* item = *path == '/' ? RuntimeGetTrueFolderItem(text, 1) : NULL;
  RuntimeUnlockString(text);
  if (item) return item;
  fprintf(stderr, "%s: the path isn't absolute, or its folder doesn't exist\n", path);
  exit(1);
}

static int Failed(RuntimeObject* item) {
  /* The error is kept in the item itself, so this has to be asked of the same item the operation
     was called on, right after it. The result is 0 or 1 and can be added to a count. */
  int32_t error = FolderItemGetLastError(item, 0);
  if (!error) return 0;
  stringStorage* path = fileAbsolutePathGetter(item, 0);
  fprintf(stderr, "%s: error %d\n", CString(path), error);
  RuntimeUnlockString(path);
  return 1;
}

/* What is in a folder, to another: into a volume, or out of it. */
static int CopyAll(RuntimeObject* from, RuntimeObject* to) {
  int failures = 0;
  int32_t count = fileCountGetter(from, 0);
  /* Items are numbered from 1, so the last one is count itself. */
  for (int32_t i = 1; i <= count; ++i) {
    RuntimeObject* child = FolderItemTrueItem(from, i);
    stringStorage* name = fileNameGetter(child, 0);
    if (!fileDirectoryGetter(child, 0)) {
      /* Files are copied whole by one call, and its error is then read from the source item, not
         from the destination. */
      FolderItemCopyFileTo(child, to);
      failures += Failed(child);
    } else if (strchr(CString(name), ':')) { /* a path, which could lead out of the folder */
      fprintf(stderr, "%s: not the name of a folder\n", CString(name));
      ++failures;
    } else {
      RuntimeObject* folder = FolderTrueChild(to, name);
      FolderItemCreateAsFolder(folder);
      /* The || skips the contents of a folder that couldn't be created. It also turns the inner
         count into 0 or 1: five failures inside a folder add one here, which is enough, since main
         only asks whether there were any. */
      failures += Failed(folder) || CopyAll(child, folder);
      RuntimeUnlockObject(folder);
    }
    RuntimeUnlockString(name);
    RuntimeUnlockObject(child);
  }
  return failures;
}

static void List(RuntimeObject* item) {
  int32_t count = fileCountGetter(item, 0);
  stringStorage* path = fileAbsolutePathGetter(item, 0);
  if (fileDirectoryGetter(item, 0))
    printf("%s, %d items\n", CString(path), count);
  else
    printf("%s, %d bytes\n", CString(path), (int)fileSizeGetter(item, 0));
  RuntimeUnlockString(path);
  for (int32_t i = 1; i <= count; ++i) {
    RuntimeObject* child = FolderItemItem(item, i);
    List(child);
    RuntimeUnlockObject(child);
  }
}

static int Write(RuntimeObject* folder, char* path, int position, const char* text) {
  char* rest = strchr(path, '/');
  /* Cuts the path in place: "letters/to Anna" becomes "letters", and rest points to "to Anna" for
     the next call. The path must therefore be writable, as the program's arguments are. */
  if (rest) *rest++ = 0;
  stringStorage* word = Literal(path);
  RuntimeObject* item = FolderChild(folder, word);
  RuntimeUnlockString(word);
  if (!item) return 1;
  /* Counts as failed until a write has gone through, so a file that can't be opened needs no
     branch of its own. */
  int failed = 1;
  if (rest) {
    failed = Write(item, rest, position, text);
  } else {
    RuntimeObject* stream = FolderItemOpenBinaryFile(item, 1);
    if (stream) {
      stringStorage* bytes = Literal(text);
      BinaryStreamSetPosition(stream, 0, (uint64_t)position);
      BinaryStreamWrite(stream, bytes);
      failed = BinaryStreamHasError(stream);
      RuntimeUnlockString(bytes);
      RuntimeUnlockObject(stream);
    }
    /* Called only for its message; what is returned comes from the stream. */
    Failed(item);
  }
  RuntimeUnlockObject(item);
  return failed;
}

int main(int count, char** words) {
  RuntimeInit();
  const char* command = count > 2 ? words[1] : "";
  int isPacking = !strcmp(command, "pack") && count == 4;
  /* The counts include the program's name: "pack FOLDER VOLUME" makes 4, "list VOLUME" makes 3. */
  if (!isPacking && !(!strcmp(command, "list") && count == 3) && !(!strcmp(command, "write") && count == 6) &&
      !(!strcmp(command, "unpack") && count == 4)) {
    fputs("archive pack FOLDER VOLUME | list VOLUME | write VOLUME FILE POSITION TEXT | unpack VOLUME FOLDER\n",
          stderr);
    return 2;
  }

  /* pack names the volume last, the other commands name it first. */
  RuntimeObject* file = Find(words[isPacking ? 3 : 2]);
  RuntimeObject* volume = isPacking ? FolderItemCreateVirtualVolume(file) : FolderItemOpenAsVirtualVolume(file);
  RuntimeUnlockObject(file);
  if (!volume) {
    fputs("no volume\n", stderr);
    return 1;
  }
  RuntimeObject* root = VirtVolRootGetter(volume, 0);
  RuntimeUnlockObject(volume); /* the root keeps it open */

  int failures = 0;
  if (!strcmp(command, "list")) {
    List(root);
  } else if (!strcmp(command, "write")) {
    failures = Write(root, words[3], atoi(words[4]), words[5]);
  } else {
    RuntimeObject* folder = Find(words[isPacking ? 2 : 3]);
    failures = isPacking ? CopyAll(folder, root) : CopyAll(root, folder);
    RuntimeUnlockObject(folder);
  }
  RuntimeUnlockObject(root);
  int status = RuntimeExit();
  /* A failure of the command outranks the status from RuntimeExit. */
  return failures ? 1 : status;
}
