/* A small library keeps its books and readers in one file:
 *
 *   books FILE new                   begins with a few of each
 *   books FILE find WORD             books with that word in their title
 *   books FILE lend BOOK READER DAY  all but the day by number: 2 1 2026-03-07
 *   books FILE return BOOK
 *   books FILE lent                  who has what, the longest loan first
 */
#include <stdio.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/files/FileIO/runFolderItem.h"

/* Runs one command on a database file and ends it with a commit or a rollback. main opens the file
   into library, which the other functions share, and picks a statement. Execute and Print let Fill
   put the arguments into it, run it and report through Failed, and their result decides whether
   main keeps the changes. */
static RuntimeObject* library;

/* The library holds the error of its last operation, so Execute, Print and main ask right after
   each one. Note the sense: 1 means failure here, while Execute and Print return 1 for success. */
static int Failed(void) {
  if (!databaseErrorGetter(library, 0)) return 0;
  stringStorage* message = databaseErrorStringGetter(library, 0);
  fprintf(stderr, "error %d: %s\n", (int)databaseErrorCodeGetter(library, 0), CString(message));
  RuntimeUnlockString(message);
  return 1;
}

/* The statement with the words in the places of its "%s". A word may hold quotes: SQL wants them twice. */
static stringStorage* Fill(const char* statement, char** words) {
  char text[1000];
  size_t length = 0;
  /* One pass can add two characters, a quote and its double, and the closing zero needs one more.
     The last pass starts at length 997 at most, so the zero lands at 999, the last byte. Whatever
     doesn't fit is cut off. */
  for (; *statement && length < sizeof text - 2; ++statement) {
    /* Only the pair "%s" is a place; a lone percent sign is copied. So '%%s%' with the word Time
       becomes '%Time%', which LIKE matches anywhere in a title. */
    if (strncmp(statement, "%s", 2) != 0) {
      text[length++] = *statement;
      continue;
    }
    /* A word is fetched only when a place is met. That is why words may be null for statements
       without "%s", as in Begin. */
    for (const char* word = *words++; *word && length < sizeof text - 2; ++word) {
      if (*word == '\'') text[length++] = '\'';
      text[length++] = *word;
    }
    /* Passes the percent sign; the loop's own step passes the "s". */
    ++statement;
  }
  text[length] = 0;
  return Literal(text);
}

static int Execute(const char* statement, char** words) {
  stringStorage* text = Fill(statement, words);
  databaseSQLExecute(library, text);
  RuntimeUnlockString(text);
  return !Failed();
}

static int Print(const char* statement, char** words) {
  stringStorage* text = Fill(statement, words);
  RuntimeObject* rows = databaseSQLSelect(library, text);
  RuntimeUnlockString(text);
  /* rows can be null after a failed query; the loop is then skipped and Failed tells why. A query
     that finds nothing prints nothing and still succeeds. */
  for (; rows && !cursorEOFGetter(rows, 0); cursorMoveNext(rows)) {
    for (int32_t i = 1; i <= cursorFieldCount(rows, 0); ++i) {
      RuntimeObject* field = cursorGetFieldByIndex(rows, i);
      stringStorage* value = cursorFieldStringValueGetter(field, 0);
      printf(i == 1 ? "%s" : ", %s", CString(value));
      RuntimeUnlockString(value);
      RuntimeUnlockObject(field);
    }
    printf("\n");
  }
  RuntimeUnlockObject(rows);
  return !Failed();
}

static int Begin(void) {
  /* Quotes in these statements are doubled by hand, as in O''Brien, because Fill doubles only
     those in the words it inserts. */
  static const char* const statements[] = {
      "CREATE TABLE books (id INTEGER NOT NULL, title VARCHAR(80), author VARCHAR, year SMALLINT, PRIMARY KEY (id))",
      "CREATE TABLE readers (id INTEGER NOT NULL, name VARCHAR, PRIMARY KEY (id))",
      "CREATE TABLE loans (book INTEGER NOT NULL, reader INTEGER, since DATE, PRIMARY KEY (book))",
      "INSERT INTO books (id, title, author, year) VALUES (1, 'Emma', 'Jane Austen', 1815)",
      "INSERT INTO books (id, title, author, year) VALUES (2, 'The Time Machine', 'H. G. Wells', 1895)",
      "INSERT INTO books (id, title, author, year) VALUES (3, 'The Jungle Book', 'Rudyard Kipling', 1894)",
      "INSERT INTO readers (id, name) VALUES (1, 'Ada')",
      "INSERT INTO readers (id, name) VALUES (2, 'Liam O''Brien')",
  };
  for (size_t i = 0; i < sizeof statements / sizeof *statements; ++i)
    if (!Execute(statements[i], NULL)) return 0;
  return 1;
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  const char* command = count > 2 ? words[2] : "";
  int isNew = !strcmp(command, "new");
  stringStorage* path = count > 1 ? Literal(words[1]) : NULL;
  RuntimeObject* file = path ? RuntimeGetFolderItem(path, 1) : NULL;
  library = isNew ? newKOVADatabase(file) : openKOVADatabase(file);
  RuntimeUnlockString(path);
  RuntimeUnlockObject(file);
  if (!library) {
    fputs("there is no such library, or it is in use\n", stderr);
    return 2;
  }

  /* Stays 0 for an unknown command or one with too few words, which then ends in the rollback and
     status 1. */
  int ok = 0;
  if (isNew) {
    ok = Begin();
  } else if (!strcmp(command, "find") && count > 3) {
    ok = Print("SELECT title, author, year FROM books WHERE title LIKE '%%s%' ORDER BY title", words + 3);
  } else if (!strcmp(command, "lend") && count > 5) {
    /* book is the primary key of loans, so lending a book that is already out fails until its row
       is deleted by return. */
    ok = Execute("INSERT INTO loans (book, reader, since) VALUES (%s, %s, '%s')", words + 3);
  } else if (!strcmp(command, "return") && count > 3) {
    ok = Execute("DELETE FROM loans WHERE book = %s", words + 3);
  } else if (!strcmp(command, "lent")) {
    ok = Print(
        "SELECT name, title, since FROM loans, books b, readers r WHERE book = b.id AND reader = r.id "
        "ORDER BY since",
        NULL);
  }
  if (ok) {
    databaseCommit(library);
    /* The commit can fail too, so it is checked like any statement. */
    ok = !Failed();
  } else {
    databaseRollback(library);
  }
  databaseClose(library);
  RuntimeUnlockObject(library);
  int status = RuntimeExit();
  return ok ? status : 1;
}
