/* Leaves a picture as a JPEG file, for whoever wants to see what an example draws. */
#pragma once
#include <stdio.h>
#include <unistd.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/runFolderItem.h"

/* 0: it can't be written. */
static inline int SavePicture(RuntimeObject* picture, const char* path) {
  char folder[4096], whole[8192];
  snprintf(whole, sizeof whole, "%s/%s", *path != '/' && getcwd(folder, sizeof folder) ? folder : "", path);
  stringStorage* name = Literal(whole);
  RuntimeObject* file = RuntimeGetFolderItem(name, 1);
  FolderItemSaveAsJPEG(file, picture);
  const int isWritten = FolderItemGetLastError(file, 0) == 0;
  RuntimeUnlockObject(file);
  RuntimeUnlockString(name);
  return isWritten;
}
