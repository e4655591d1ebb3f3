/* Saves a text as an application does:
 *
 *   saver FILE LINE COUNT     the line, that often
 *
 * and answers the stream's error code.
 */
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"

int main(int count, char** words) {
  if (count != 4) return 2;
  RuntimeInit();
  RuntimeInitExternalClasses();
  stringStorage *path = Literal(words[1]), *line = Literal(words[2]);
  RuntimeObject* file = RuntimeGetFolderItem(path, 1);
  RuntimeObject* stream = FolderItemCreateTextFile(file);
  int32_t error = stream ? 0 : FolderItemGetLastError(file, 0);
  for (int left = stream ? atoi(words[3]) : 0; left--;) TextOutputStreamWriteLine(stream, line);
  if (stream) {
    TextOutputStreamClose(stream);
    error = TextOutputStreamLastErrorGetter(stream, 0);
  }
  RuntimeUnlockObject(stream);
  RuntimeUnlockObject(file);
  RuntimeUnlockString(line);
  RuntimeUnlockString(path);
  return error != 0;
}
