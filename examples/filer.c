/* Works on files and folders, each named by its absolute path:
 *
 *   filer list ITEM          the paths of the item and of all that is in it, in their three forms
 *   filer copy ITEM TO       into the folder TO, or to a new name
 *   filer rename ITEM NAME
 *   filer delete ITEM        with all that is in it
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/strings/KOVAstring.h"

static stringStorage* Text(const char* bytes) {
  stringStorage* text = Literal(bytes);
  if (text) text->encoding = kEncodingUTF8; /* nobody shares it yet */
  return text;
}

static RuntimeObject* Find(const char* path) {
  stringStorage* text = Text(path);
  RuntimeObject* item = *path == '/' ? RuntimeGetTrueFolderItem(text, 1) : NULL;
  RuntimeUnlockString(text);
  if (item) return item;
  fprintf(stderr, "%s: the path isn't absolute, or its folder doesn't exist\n", path);
  exit(1);
}

static void List(RuntimeObject* item) {
  stringStorage* paths[] = {fileAbsolutePathGetter(item, 0), FileShellPathGetter(item, 0), FileURLGetter(item, 0)};
  printf("%s\n  %s\n  %s\n", CString(paths[0]), CString(paths[1]), CString(paths[2]));
  for (int i = 0; i < 3; ++i) RuntimeUnlockString(paths[i]);
  int32_t count = fileCountGetter(item, 0);
  for (int32_t i = 1; i <= count; ++i) {
    RuntimeObject* child = FolderItemTrueItem(item, i);
    if (child) List(child);
    RuntimeUnlockObject(child);
  }
}

static void Delete(RuntimeObject* item) {
  int32_t count = fileCountGetter(item, 0);
  RuntimeObject** children = calloc((size_t)count, sizeof *children);
  for (int32_t i = 0; i < count; ++i) children[i] = FolderItemTrueItem(item, i + 1); /* while they keep their places */
  for (int32_t i = 0; i < count; ++i) {
    if (children[i]) Delete(children[i]);
    RuntimeUnlockObject(children[i]);
  }
  free(children);
  FolderItemDelete(item);
}

int main(int count, char** words) {
  RuntimeInit();
  const char* command = count > 2 ? words[1] : "";
  RuntimeObject* item = count > 2 ? Find(words[2]) : NULL;

  if (!strcmp(command, "list")) {
    List(item);
  } else if (!strcmp(command, "copy") && count > 3) {
    RuntimeObject* destination = Find(words[3]);
    FolderItemCopyFileTo(item, destination);
    RuntimeUnlockObject(destination);
  } else if (!strcmp(command, "rename") && count > 3) {
    stringStorage* name = Text(words[3]);
    fileNameSetter(item, 0, name);
    RuntimeUnlockString(name);
  } else if (!strcmp(command, "delete")) {
    Delete(item);
  } else {
    fputs("filer list ITEM | copy ITEM TO | rename ITEM NAME | delete ITEM\n", stderr);
    return 2;
  }

  int32_t error = FolderItemGetLastError(item, 0);
  if (error) fprintf(stderr, "error %d\n", error);
  RuntimeUnlockObject(item);
  int status = RuntimeExit();
  return error ? 1 : status;
}
