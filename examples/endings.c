/* Gives a text file other line endings and another encoding:
 *
 *   endings FILE FROM TO mac|windows|unix        the encodings by the names that the web uses
 */
#include <stdio.h>
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/lineendings.h"

/* Converts a file held in memory as one string and writes the result to standard output, leaving
   the file itself alone. The bytes are first given their source encoding, then get new line
   endings, and are converted last, so both later steps know how to read the text. A file that
   can't be opened or an unknown encoding ends the program with 1. An empty file yields NULL
   instead of a string. */
static stringStorage* ReadFile(const char* path) {
  FILE* file = fopen(path, "rb");
  if (!file) {
    perror(path);
    exit(1);
  }
  stringStorage* all = NULL;
  char piece[4096];
  for (size_t read; (read = fread(piece, 1, sizeof piece, file)) > 0;) {
    stringStorage *next = RuntimeGetStructureContents(piece, (int32_t)read), *joined = RuntimeAddString(all, next);
    RuntimeUnlockString(all);
    RuntimeUnlockString(next);
    all = joined;
  }
  fclose(file);
  return all;
}

static RuntimeObject* EncodingNamed(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* encoding = getInternetTextEncoding(text);
  RuntimeUnlockString(text);
  if (!encoding) {
    fprintf(stderr, "%s: unknown encoding\n", name);
    exit(1);
  }
  return encoding;
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  if (count != 5) {
    fputs("endings FILE FROM TO mac|windows|unix\n", stderr);
    return 2;
  }
  RuntimeObject *from = EncodingNamed(words[2]), *to = EncodingNamed(words[3]);
  /* Every word other than mac and windows selects the Unix ending. */
  stringStorage* ending = strcmp(words[4], "mac") == 0       ? getMacEndOfLine(NULL, 0)
                          : strcmp(words[4], "windows") == 0 ? getWin32EndOfLine(NULL, 0)
                                                             : getUNIXEndOfLine(NULL, 0);

  stringStorage* raw = ReadFile(words[1]);
  stringStorage* text = StringSetEncoding(raw, from);
  stringStorage* lines = RuntimeReplaceLineEndings(text, ending);
  stringStorage* converted = StringConvertEncoding(lines, to);
  /* The bytes begin one past the start of text, as in CString. The stored length is used instead
     of a search for the final zero, because UTF-16 text contains zero bytes: "A" is 41 00 or 00
     41. */
  if (converted) fwrite(converted->text + 1, 1, converted->length, stdout);

  stringStorage* texts[] = {ending, raw, text, lines, converted};
  for (int i = 0; i < 5; ++i) RuntimeUnlockString(texts[i]);
  RuntimeUnlockObject(from);
  RuntimeUnlockObject(to);
  return RuntimeExit();
}
