/* Writes a small ledger into a folder, as text and as binary records in both byte orders, reads all three back, changes
 * one record in place and prints the sums:
 *
 *   ledger FOLDER
 */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/strings/fields.h"
#include "qzruntime/strings/numbertexts.h"

/* Takes the same entries through three files and sums the amounts after reading each one back, so
   that the printed sums can be compared. A line of text holds name, account and amount between
   tabs; a binary record leaves out the name and has a fixed length, so ChangeAmount can work out
   where an amount lies and write over it alone. The binary files don't record their byte order, so
   whoever opens one must set the order it was written in before touching a number. */
static const struct {
  const char* name;
  int16_t account;
  double amount;
} kEntries[] = {{"Rent", 4210, -750}, {"Sales", 8400, 1999.5}, {"Paper", 4930, -12.25}};
/* kCount has to agree with the entries above, and kRecord with what WriteRecords puts out, since
   ChangeAmount multiplies by it. */
enum { kCount = 3, kRecord = 10 }; /* a record: the account in 2 bytes, the amount in 8 */

/* The caller unlocks the item. The file needn't exist yet: main asks for all three before anything
   is written. */
static RuntimeObject* Child(RuntimeObject* folder, const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* item = FolderChild(folder, text);
  RuntimeUnlockString(text);
  return item;
}

static void WriteText(RuntimeObject* file) {
  RuntimeObject* stream = FolderItemCreateTextFile(file);
  for (int i = 0; i < kCount; ++i) {
    char line[80];
    /* SumOfText relies on the amount being the third field. The first line is "Rent", "4210" and
       "-750.00" with tabs between. */
    snprintf(line, sizeof line, "%s\t%d\t%.2f", kEntries[i].name, kEntries[i].account, kEntries[i].amount);
    stringStorage* text = Literal(line);
    TextOutputStreamWriteLine(stream, text);
    RuntimeUnlockString(text);
  }
  /* The same file is opened for reading next, so the lines must have left the stream by then. */
  TextOutputStreamClose(stream);
  RuntimeUnlockObject(stream);
}
static double SumOfText(RuntimeObject* file) {
  RuntimeObject* stream = FolderItemOpenTextFile(file);
  stringStorage* tab = Literal("\t");
  double sum = 0;
  while (!TextInputStreamEOF(stream)) {
    stringStorage* line = TextInputStreamReadLine(stream, NULL);
    /* Fields count from 1, so the line for "Sales" gives "1999.50" here. */
    stringStorage* amount = StringNthField(line, tab, 3);
    sum += StringVal(amount);
    RuntimeUnlockString(amount);
    RuntimeUnlockString(line);
  }
  RuntimeUnlockString(tab);
  RuntimeUnlockObject(stream); /* closes it */
  return sum;
}

/* stream.LittleEndian = little */
static void SetByteOrder(RuntimeObject* stream, uint8_t little) {
  /* Relies on LittleEndian being the first property in the class's table. The setter is cast to
     its full signature, and the parameter from the table goes with it. */
  const RuntimePropertyEntry* property = &RuntimeClassOf(stream)->properties[0];
  ((void (*)(RuntimeObject*, intptr_t, uint8_t))property->setter)(stream, property->parameter, little);
}

static void WriteRecords(RuntimeObject* file, uint8_t little) {
  RuntimeObject* stream = FolderItemCreateBinaryFile(file, NULL);
  /* Comes before the first number, as the order has to hold for all of them. */
  SetByteOrder(stream, little);
  for (int i = 0; i < kCount; ++i) {
    BinaryStreamWriteShort(stream, kEntries[i].account);
    BinaryStreamWriteDouble(stream, kEntries[i].amount);
  }
  RuntimeUnlockObject(stream);
}
static double SumOfRecords(RuntimeObject* file, uint8_t little) {
  RuntimeObject* stream = FolderItemOpenBinaryFile(file, 0);
  SetByteOrder(stream, little);
  double sum = 0;
  while (!BinaryStreamEOF(stream)) {
    /* The account isn't needed, but reading it moves the stream 2 bytes on to the amount. */
    BinaryStreamReadShort(stream);
    sum += BinaryStreamReadDouble(stream);
  }
  RuntimeUnlockObject(stream);
  return sum;
}
static void ChangeAmount(RuntimeObject* file, uint8_t little, int record, double amount) {
  RuntimeObject* stream = FolderItemOpenBinaryFile(file, 1);
  SetByteOrder(stream, little);
  /* Records count from 0. Record 1 gives 1 * 10 + 2 = 12: past the 10 bytes of record 0 and the 2
     of its own account. */
  BinaryStreamSetPosition(stream, 0, (uint64_t)(record * kRecord + 2));
  BinaryStreamWriteDouble(stream, amount);
  RuntimeUnlockObject(stream);
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  stringStorage* path = Literal(count > 1 ? words[1] : "");
  /* A path that doesn't begin with "/" isn't looked up, and ends in the message below. */
  RuntimeObject* folder = count > 1 && *words[1] == '/' ? RuntimeGetFolderItem(path, 1) : NULL;
  RuntimeUnlockString(path);
  if (!folder || !fileDirectoryGetter(folder, 0)) {
    fputs("ledger FOLDER, with its whole path\n", stderr);
    return 2;
  }
  RuntimeObject* text = Child(folder, "ledger.txt");
  RuntimeObject* orders[2] = {Child(folder, "ledger.big"), Child(folder, "ledger.little")};

  WriteText(text);
  printf("text: %.2f\n", SumOfText(text));
  /* little is both the byte order and the index into orders: 0 is big-endian, 1 little-endian. */
  for (uint8_t little = 0; little < 2; ++little) {
    WriteRecords(orders[little], little);
    printf("%s: %.2f", little ? "little-endian" : "big-endian", SumOfRecords(orders[little], little));
    /* Record 1 is "Sales", so 1999.50 becomes 2000 and the sum goes from 1237.25 to 1237.75. */
    ChangeAmount(orders[little], little, 1, 2000);
    printf(", after a change: %.2f\n", SumOfRecords(orders[little], little));
  }
  RuntimeUnlockObject(text);
  RuntimeUnlockObject(orders[0]);
  RuntimeUnlockObject(orders[1]);
  RuntimeUnlockObject(folder);
  return RuntimeExit();
}
