/* Searches a UTF-8 text file without regard to case, replaces, and changes the case of its letters:
 *
 *   letters find FILE TEXT           where the text stands first, and how often in all
 *   letters replace FILE TEXT NEW    the file with every TEXT replaced
 *   letters upper|lower|title FILE   the file in capitals, in small letters, with capitals at the beginning of words
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/lettercase.h"
#include "qzruntime/strings/replacing.h"

static stringStorage* Text(const char* bytes, size_t length) {
  stringStorage* text = RuntimeGetStructureContents(bytes, (int32_t)length);
  if (text) text->encoding = kEncodingUTF8; /* nobody shares it yet */
  return text;
}

static stringStorage* ReadText(const char* path) {
  FILE* file = fopen(path, "rb");
  if (!file) {
    perror(path);
    exit(1);
  }
  char* bytes = NULL;
  size_t length = 0, read;
  do {
    bytes = realloc(bytes, length + 65536);
    length += read = fread(bytes + length, 1, 65536, file);
  } while (read);
  fclose(file);
  stringStorage* text = Text(bytes, length);
  free(bytes);
  return text;
}

static void Find(stringStorage* source, stringStorage* find) {
  int32_t first = StringInStr(1, source, find);
  stringStorage* others = StringReplaceAll(source, find, NULL);
  int32_t count = first ? (StringDBCSLen(source) - StringDBCSLen(others)) / StringDBCSLen(find) : 0;
  RuntimeUnlockString(others);
  if (count)
    printf("%d found, the first at character %d\n", count, first);
  else
    puts("not found");
}

int main(int count, char** words) {
  RuntimeInit();
  const char* command = count > 2 ? words[1] : "";
  stringStorage* source = count > 2 ? ReadText(words[2]) : NULL;
  stringStorage* find = count > 3 ? Text(words[3], strlen(words[3])) : NULL;
  stringStorage* replacement = count > 4 ? Text(words[4], strlen(words[4])) : NULL;
  stringStorage* changed = NULL;

  if (!strcmp(command, "find") && find) {
    Find(source, find);
  } else if (!strcmp(command, "replace") && find) {
    changed = StringReplaceAll(source, find, replacement);
  } else if (!strcmp(command, "upper")) {
    changed = StringUCase(source);
  } else if (!strcmp(command, "lower")) {
    changed = StringLCase(source);
  } else if (!strcmp(command, "title")) {
    changed = StringTitleCase(source);
  } else {
    fputs("letters find FILE TEXT | replace FILE TEXT NEW | upper|lower|title FILE\n", stderr);
    return 2;
  }

  if (changed) fwrite(changed->text + 1, 1, changed->length, stdout);
  RuntimeUnlockString(changed);
  RuntimeUnlockString(replacement);
  RuntimeUnlockString(find);
  RuntimeUnlockString(source);
  return RuntimeExit();
}
