/* Two programs. "sums answer" waits for lists of numbers and adds them up; "sums ask TITLE NUMBER..." sends it one, and
 * "sums end" asks it to quit. They find each other by the creator code in their resources (sums.rsrc). */
#include <stdio.h>
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/system/AppleEventObject.h"
#include "qzruntime/system/AppleEventTemplate.h"

/* The two roles share these codes: the asking side packs an event under the class, id and keys by
   which the answering side unpacks it. main picks the role from the first argument. To ask,
   NewEvent makes the event, AddTitle and AddNumbers fill it, and SendAndPrint sends it and gives
   it up. To answer, an application class is registered and RuntimeRun waits, while
   AppHandleAppleEvent reads the list and title and sets the reply. */
static const char kProgram[] = "Sums", kAdd[] = "add ", kNumbers[] = "----", kTitle[] = "titl";

static int32_t Is(stringStorage* text, const char* code) { return strcmp(CString(text), code) == 0; }

/* ---- Who answers ---- */

static void AppNewDocument(RuntimeObject* self) { (void)self, puts("ready"), fflush(stdout); }
static uint8_t AppHandleAppleEvent(RuntimeObject* self, RuntimeObject* event, stringStorage* class, stringStorage* id) {
  (void)self;
  /* Both codes have to match, so the quit event of "sums end", whose class is "aevt", is left to
     the library here. */
  if (!Is(class, kProgram) || !Is(id, kAdd)) return 0; /* the library does what is usual */
  stringStorage *numbersKey = Literal(kNumbers), *titleKey = Literal(kTitle);
  RuntimeObject* numbers = appleEventGetDescListParam(event, numbersKey);
  stringStorage* title = appleEventGetStringParam(event, titleKey);
  /* Without a list the count is 0 and the sum stays 0. Items are numbered from 1: for 4, 5 and 6,
     i runs from 1 to 3 and the sum is 15. */
  int32_t sum = 0, count = numbers ? appleEventDescListCount(numbers, 0) : 0;
  for (int32_t i = 1; i <= count; ++i) sum += appleEventDescListGetIntItem(numbers, i);
  printf("asked for the sum of %d numbers\n", count);
  fflush(stdout);

  char text[200];
  /* The title is cut to 150 bytes. With the colon, the blank, at most 11 characters of number and
     the zero byte that makes 164, so the sum always fits. */
  snprintf(text, sizeof text, "%.150s: %d", CString(title), sum);
  stringStorage* answer = Literal(text);
  appleEventReplyStringSetter(event, 0, answer);
  RuntimeUnlockString(answer), RuntimeUnlockString(title), RuntimeUnlockObject(numbers);
  RuntimeUnlockString(numbersKey), RuntimeUnlockString(titleKey);
  return 1;
}
static void AppClose(RuntimeObject* self) { (void)self, puts("asked to quit"); }

/* ---- Who asks ---- */

static RuntimeObject* NewEvent(const char* class, const char* id) {
  stringStorage *itsClass = Literal(class), *itsID = Literal(id), *program = Literal(kProgram);
  RuntimeObject* event = newAppleEventObject(itsClass, itsID, program);
  RuntimeUnlockString(itsClass), RuntimeUnlockString(itsID), RuntimeUnlockString(program);
  return event;
}
/* The template's text names the key, its type and a placeholder, whose value is set under its name
   without the dollar sign. source + 1 points right behind the object's head, to the first field of
   its class; the text stored there isn't released below, as the object keeps it. */
static void AddTitle(RuntimeObject* event, const char* title) {
  stringStorage* className = Literal("AppleEventTemplate");
  RuntimeObject* source = RuntimeNewObject(RuntimeLookupClass(className));
  *(stringStorage**)(source + 1) = Literal("titl TEXT $title\n");
  stringStorage *name = Literal("title"), *value = Literal(title);
  aeTemplateSetStringParam(source, name, value);
  appleEventLoadFromTemplate(event, source);
  RuntimeUnlockString(className), RuntimeUnlockString(name), RuntimeUnlockString(value), RuntimeUnlockObject(source);
}
static void AddNumbers(RuntimeObject* event, char** numbers) {
  stringStorage *className = Literal("AppleEventDescList"), *key = Literal(kNumbers);
  RuntimeObject* list = RuntimeNewObject(RuntimeLookupClass(className));
  /* The list of arguments ends with a null pointer, so no count is needed. atoi makes 0 of a word
     that doesn't begin with a number. */
  for (; *numbers; ++numbers) appleEventDescListAppendInteger(list, atoi(*numbers));
  appleEventSetDescParam(event, key, list);
  RuntimeUnlockString(className), RuntimeUnlockString(key), RuntimeUnlockObject(list);
}
/* Takes over the caller's reference to the event and releases it, whether or not the sending
   works. */
static void SendAndPrint(RuntimeObject* event) {
  if (appleEventSend(event)) {
    stringStorage* answer = appleEventReplyStringGetter(event, 0);
    puts(answer ? CString(answer) : "done");
    RuntimeUnlockString(answer);
  } else {
    puts("Sending failed: nobody answers.");
  }
  RuntimeUnlockObject(event);
}

int main(int count, char** values) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  /* More than three arguments means that there is a title at index 2 and at least one number from
     index 3 on. */
  if (count > 3 && !strcmp(values[1], "ask")) {
    RuntimeObject* event = NewEvent(kProgram, kAdd);
    AddTitle(event, values[2]);
    AddNumbers(event, values + 3);
    SendAndPrint(event);
  } else if (count > 1 && !strcmp(values[1], "end")) {
    SendAndPrint(NewEvent("aevt", "quit"));
  } else {
    RuntimeClass* appClass = Subclass("App", "Application", 0);
    Answer(appClass, "NewDocument", (RuntimeFunction)AppNewDocument);
    Answer(appClass, "HandleAppleEvent", (RuntimeFunction)AppHandleAppleEvent);
    Answer(appClass, "Close", (RuntimeFunction)AppClose);
    RegisterApplication(appClass);
    RuntimeRun();
  }
  return RuntimeExit();
}
