/* Gives the headings of a UTF-8 text file and some of its words another look, and tells what became of it. A heading is
 * a line that begins with "# ".
 *
 *   headings FILE [WORD ...]
 */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/lineendings.h"
#include "qzruntime/text/MTStyledText.h"

/* Builds one styled text out of the file, giving every line a run of its own, then changes it by
   position and prints it by runs and by paragraphs. ReadText hands the styled text to main, which
   passes it on to CenterHeadings, Mark and the two printers and unlocks it at the end. Positions
   in the styled text count from 0 but characters in strings from 1, so the code shifts by one
   wherever a position goes from one to the other. */
enum { kTextSize = 12, kHeadingSize = 18, kWordColor = 0xC02020, kAlignCenter = 2 };

/* The name serves just for the lookup and is unlocked at once. The new object belongs to the
   caller, who has to unlock it. */
static RuntimeObject* New(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* made = RuntimeNewObject(RuntimeLookupClass(text));
  RuntimeUnlockString(text);
  return made;
}

/* Where the object keeps a property that is a plain field. */
static intptr_t Field(RuntimeObject* object, const char* key) {
  const RuntimeClass* itsClass = RuntimeClassOf(object);
  /* The key must stand in the class's table exactly as written, type suffix included, as in
     "Size%i4%": nothing but a match ends the search. */
  int32_t i = 0;
  while (strcmp(CString(itsClass->properties[i].key), key) != 0) ++i;
  return itsClass->properties[i].parameter;
}

static RuntimeObject* ReadText(const char* path) {
  stringStorage* name = Literal(path);
  RuntimeObject* file = RuntimeGetFolderItem(name, 1);
  /* A path that gives no item and a file that can't be opened both end in a null stream, and so in
     a null result. */
  RuntimeObject* stream = file ? FolderItemOpenTextFile(file) : NULL;
  RuntimeUnlockString(name);
  RuntimeUnlockObject(file);
  if (!stream) return NULL;

  RuntimeObject* styled = New("StyledText");
  stringStorage *mark = Literal("# "), *ending = RuntimeEndOfLine();
  while (!TextInputStreamEOF(stream)) {
    stringStorage* line = TextInputStreamReadLine(stream, NULL);
    /* The mark counts only at character 1: "# Title" gives 1 and is a heading, "a # b" gives 3 and
       stays ordinary text. */
    const int isHeading = StringInStr(1, line, mark) == 1;
    /* Character 3 is the first one after the mark, so "# Title" becomes "Title". The other branch
       takes a further lock on the line, so that words can be unlocked below in either case. */
    stringStorage* words = isHeading ? StringDBCSMid2(line, 3) : RuntimeLockString(line);
    /* Every line gets the same ending, whatever the file used, and the last line gets one too. */
    stringStorage* text = RuntimeAddString(words, ending);
    RuntimeObject* run = New("StyleRun");
    StyleRunMTConstructor(run, text);
    boolSetter(run, Field(run, "Bold%b%"), isHeading);
    intSetter(run, Field(run, "Size%i4%"), isHeading ? kHeadingSize : kTextSize);
    AppendStyledTextRun(styled, run);
    RuntimeUnlockObject(run);
    RuntimeUnlockString(text);
    RuntimeUnlockString(words);
    RuntimeUnlockString(line);
  }
  RuntimeUnlockString(ending);
  RuntimeUnlockString(mark);
  RuntimeUnlockObject(stream);
  return styled;
}

static void CenterHeadings(RuntimeObject* styled) {
  for (int32_t i = 0; i < StyledTextParagraphCountGetter(styled, 0); ++i) {
    RuntimeObject* paragraph = StyledTextParagraphGetter(styled, i);
    /* Nothing but ReadText makes text bold, so the first character of a paragraph is enough to
       tell a heading. */
    if (StyledTextGetBold(styled, intGetter(paragraph, Field(paragraph, "StartPos%i4%")), 1))
      StyledTextSetAlignment(styled, i, kAlignCenter);
    RuntimeUnlockObject(paragraph);
  }
}

static void Mark(RuntimeObject* styled, const char* word) {
  stringStorage *text = StyledTextGetter(styled, 0), *find = Literal(word);
  /* The encoding is set before the length is taken and the search begins, as both count in
     characters. */
  if (find) find->encoding = kEncodingUTF8; /* nobody shares it yet */
  const int32_t length = StringDBCSLen(find);
  /* The length is tested first, because an empty word would never move the search on. Each search
     starts behind the last match, so matches don't overlap: "aa" in "aaaa" is found at 1 and 3,
     and the search from 5 gives 0 and ends the loop. */
  for (int32_t at = 1; length && (at = StringInStr(at, text, find)) != 0; at += length) {
    /* A match at character 1 lies at position 0 of the styled text. */
    StyledTextSetColor(styled, at - 1, length, kWordColor);
    StyledTextSetUnderline(styled, at - 1, length, 1);
  }
  RuntimeUnlockString(find);
  RuntimeUnlockString(text);
}

/* Line endings as "/", so that each piece has a line of its own. */
static void PrintText(stringStorage* text) {
  stringStorage *slash = Literal("/"), *shown = RuntimeReplaceLineEndings(text, slash);
  printf("  %s\n", CString(shown));
  RuntimeUnlockString(shown);
  RuntimeUnlockString(slash);
}

static void PrintRuns(RuntimeObject* styled) {
  for (int32_t i = 0; i < StyledTextRunCountGetter(styled, 0); ++i) {
    /* The run carries the text and its style, the range with the same index tells where it lies. */
    RuntimeObject *run = StyledTextRunGetter(styled, i), *range = TextRangeGetter(styled, i);
    stringStorage* text = stringGetter(run, Field(run, "Text%s%"));
    /* The colour is shown as six hexadecimal digits, so a marked word has C02020, followed by " _"
       for its underline. */
    printf("%3d to %3d  %2d %-4s %06X%s", (int)intGetter(range, Field(range, "StartPos%i4%")),
           (int)RangeEndPosGetter(range, 0), (int)intGetter(run, Field(run, "Size%i4%")),
           boolGetter(run, Field(run, "Bold%b%")) ? "bold" : "", (unsigned)intGetter(run, Field(run, "TextColor%c%")),
           boolGetter(run, Field(run, "Underline%b%")) ? " _" : "  ");
    PrintText(text);
    RuntimeUnlockString(text);
    RuntimeUnlockObject(range);
    RuntimeUnlockObject(run);
  }
}

static void PrintParagraphs(RuntimeObject* styled) {
  stringStorage* all = StyledTextGetter(styled, 0);
  for (int32_t i = 0; i < StyledTextParagraphCountGetter(styled, 0); ++i) {
    RuntimeObject* paragraph = StyledTextParagraphGetter(styled, i);
    const int32_t start = intGetter(paragraph, Field(paragraph, "StartPos%i4%"));
    const int32_t length = intGetter(paragraph, Field(paragraph, "Length%i4%"));
    /* A paragraph gives its position and length, and its text is cut from the whole: start 12
       means character 13. */
    stringStorage* text = StringDBCSMid3(all, start + 1, length);
    printf("%3d to %3d  %s", (int)start, (int)RangeEndPosGetter(paragraph, 0),
           intGetter(paragraph, Field(paragraph, "Alignment%i4%")) == kAlignCenter ? "centred" : "       ");
    PrintText(text);
    RuntimeUnlockString(text);
    RuntimeUnlockObject(paragraph);
  }
  RuntimeUnlockString(all);
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  /* Styled is null without a FILE as well as when the file can't be read, so one message has to do
     for both. */
  RuntimeObject* styled = count > 1 ? ReadText(words[1]) : NULL;
  if (!styled) {
    fputs("headings FILE [WORD ...]: there is no such file\n", stderr);
    return 2;
  }
  CenterHeadings(styled);
  for (int i = 2; i < count; ++i) Mark(styled, words[i]);
  puts("Runs:");
  PrintRuns(styled);
  puts("Paragraphs:");
  PrintParagraphs(styled);
  RuntimeUnlockObject(styled);
  return RuntimeExit();
}
