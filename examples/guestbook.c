/* A guest book on the network, as a service that runs for months; guestbook.service tells systemd how.
 *
 *   guestbook FILE PORT     the file with its whole path
 *
 * A guest sends lines: "write TEXT" is answered with the number of the entry once that is on the disk, and "read
 * NUMBER" with its text.
 *
 * No event of a console application fires: each handler catches its own exceptions. The signal by which a service is
 * stopped closes the database and ends the main loop. */
#include <stdio.h>
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"

enum { kInUse = 104, kLongestLine = 1000 };

static RuntimeClass* guestClass;
static RuntimeObject* book;
static int32_t entryCount;

/* ---- The book ---- */

static int Failed(void) { return databaseErrorGetter(book, 0); }

static void Execute(const char* statement) {
  stringStorage* text = Literal(statement);
  databaseSQLExecute(book, text);
  RuntimeUnlockString(text);
}

/* Of the first row, or null. */
static stringStorage* Select(const char* statement) {
  stringStorage *text = Literal(statement), *value = NULL;
  RuntimeObject* rows = databaseSQLSelect(book, text);
  if (rows && !cursorEOFGetter(rows, 0)) {
    RuntimeObject* field = cursorGetFieldByIndex(rows, 1);
    value = cursorFieldStringValueGetter(field, 0);
    RuntimeUnlockObject(field);
  }
  RuntimeUnlockObject(rows);
  RuntimeUnlockString(text);
  return value;
}

/* Makes a new one only where there is none: one that can't be opened still has its entries. */
static int OpenBook(const char* path) {
  stringStorage* text = Literal(path);
  RuntimeObject* file = RuntimeGetFolderItem(text, 1);
  RuntimeUnlockString(text);
  book = file && !fileExistsGetter(file, 0) ? newKOVADatabase(file) : openKOVADatabase(file);
  if (!book) {
    const int32_t error = file ? FolderItemGetLastError(file, 0) : 0;
    fprintf(stderr, error == kInUse ? "%s is in use.\n" : "%s can't be opened.\n", path);
  }
  RuntimeUnlockObject(file);
  if (!book) return 0;
  stringStorage* count = Select("SELECT COUNT(*) FROM entries");
  if (!count) Execute("CREATE TABLE entries (id INTEGER NOT NULL, words VARCHAR, PRIMARY KEY (id))");
  entryCount = atoi(CString(count));
  RuntimeUnlockString(count);
  return 1;
}

/* ---- The guests ---- */

static void Reply(RuntimeObject* guest, const char* words) {
  char line[kLongestLine + 2];
  snprintf(line, sizeof line, "%s\n", words);
  stringStorage* text = Literal(line);
  SocketWrite(guest, text);
  RuntimeUnlockString(text);
}

static void WriteEntry(RuntimeObject* guest, const char* words) {
  char statement[2 * kLongestLine + 100], answer[50];
  size_t length = (size_t)sprintf(statement, "INSERT INTO entries (id, words) VALUES (%d, '", (int)entryCount + 1);
  for (; *words; ++words) {
    if (*words == '\'') statement[length++] = '\''; /* SQL wants them twice */
    statement[length++] = *words;
  }
  strcpy(statement + length, "')");
  Execute(statement);
  if (!Failed()) databaseCommit(book);
  if (Failed()) { /* such as a full disk */
    snprintf(answer, sizeof answer, "error %d", (int)databaseErrorCodeGetter(book, 0));
    databaseRollback(book);
  } else {
    snprintf(answer, sizeof answer, "%d", (int)++entryCount);
  }
  Reply(guest, answer);
}

static void ReadEntry(RuntimeObject* guest, int number) {
  char statement[100];
  snprintf(statement, sizeof statement, "SELECT words FROM entries WHERE id = %d", number);
  stringStorage* words = Select(statement);
  Reply(guest, words ? CString(words) : "no such entry");
  RuntimeUnlockString(words);
}

static void Serve(RuntimeObject* guest, const char* line) {
  if (strncmp(line, "write ", 6) == 0) return WriteEntry(guest, line + 6);
  if (strncmp(line, "read ", 5) == 0) return ReadEntry(guest, atoi(line + 5));
  Reply(guest, "write TEXT | read NUMBER");
}

/* The next whole line of those that have come; 0: there is none yet. */
static int TakeLine(RuntimeObject* guest, char* line) {
  stringStorage* received = socketLookahead(guest, NULL);
  const size_t count = received ? received->length : 0;
  size_t length = 0;
  while (length < count && CString(received)[length] != '\n') ++length;
  const int isTooLong = length >= kLongestLine, isTaken = length < count && !isTooLong;
  if (isTaken) {
    memcpy(line, CString(received), length);
    line[length] = 0;
    RuntimeUnlockString(socketRead(guest, (int32_t)length + 1, NULL));
  }
  RuntimeUnlockString(received);
  if (isTooLong) SocketDisconnect(guest);
  return isTaken;
}

static void GuestDataAvailable(RuntimeObject* self) {
  char line[kLongestLine];
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  while (!h.caught && TakeLine(self, line)) Serve(self, line);
  RuntimeCloseHandler(&h);
  if (!h.caught) return;
  fputs("A request failed.\n", stderr); /* and the service goes on */
  RuntimeUnlockObject(h.caught);
}

static RuntimeObject* DoorAddSocket(RuntimeObject* self) { return (void)self, RuntimeNewObject(guestClass); }

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  if (count != 3) return fputs("guestbook FILE PORT\n", stderr), 2;
  if (!OpenBook(words[1])) return 1;
  RuntimeRegisterConsoleAppObject(NULL, 1);

  guestClass = Subclass("Guest", "TCPSocket", 0);
  Answer(guestClass, "DataAvailable", (RuntimeFunction)GuestDataAvailable);
  RuntimeClass* doorClass = Subclass("Door", "ServerSocket", 0);
  Answer(doorClass, "AddSocket", (RuntimeFunction)DoorAddSocket);
  RuntimeObject* door = RuntimeNewObject(doorClass);
  ServerSocketPortSetter(door, 0, atoi(words[2]));
  ServerSocketSetMinSockets(door, 0, 10);
  ServerSocketSetMaxSockets(door, 0, 4000);
  ServerSocketListen(door);
  printf("%d entries, port %d\n", (int)entryCount, (int)ServerSocketPortGetter(door, 0));
  fflush(stdout);

  RuntimeRun();
  RuntimeUnlockObject(door);
  RuntimeUnlockObject(book);
  return RuntimeExit();
}
