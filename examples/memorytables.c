/*
 * A database engine that keeps everything in linked lists in memory. NewMemoryDatabase gives the
 * runtime a table of functions, and through these it creates tables, inserts records and asks for
 * cursors. A cursor walks either the rows of a table or a list of names that describes a schema.
 * It works on the rows themselves and not on copies, so a change shows at once to other cursors,
 * and a deleted row is just marked and stays linked until Close. Operations leave their outcome in
 * the database, where ErrorCode and ErrorMessage find it.
 */
#include "memorytables.h"

#include <ctype.h>
#include <stdlib.h>
#include <string.h>

#include "qzruntime/strings/RuntimeStringFoundation.h"

/* Sizes the columns of a table and the names in ShowColumns. CreateTable stops taking columns at
   this number. */
enum { kMostColumns = 32 };

/* A null value has no storage. Texts lie as they are, numbers as the contract delivers them. */
typedef struct Cell {
  /* Belongs to the cell. An Integer takes 4 bytes and a Double 8; a text has no terminator, so its
     end is known from length alone. */
  char* data;
  int32_t length;
} Cell;

/* The cells lie in the same block behind the row, one for each column. Their number isn't kept
   here: it is the table's columnCount. */
typedef struct Row {
  struct Row* next;
  int isDeleted; /* a cursor may still stand on it */
  Cell cells[];
} Row;

typedef struct Column {
  char name[64];
  /* CreateTable lets in kDBInteger, kDBDouble and kDBText and turns anything else into kDBText, so
     the code below has three cases to deal with. */
  int32_t type;
} Column;

typedef struct Table {
  struct Table* next;
  char name[64];
  int32_t columnCount;
  Column columns[kMostColumns];
  /* Both are null while the table is empty. With last a row can be appended without walking the
     list. */
  Row *first, *last;
} Table;

struct dbDatabase {
  dbDatabase* next; /* all that there ever were: a closed one can still be asked for its last error */
  Table* tables;
  int32_t errorCode;
  /* Points to a string literal, so nobody frees it. It is "" when the code is 0. */
  const char* errorText;
};

/* The characters begin one byte into text->text. A null string reads as an empty one, which spares
   the callers a test. */
static const char* CString(stringStorage* text) { return text ? (const char*)text->text + 1 : ""; }

static int IsSame(const char* a, const char* b) {
  while (*a && tolower((unsigned char)*a) == tolower((unsigned char)*b)) ++a, ++b;
  /* Both must have ended: "Name" against "NAMES" leaves the "S" over and isn't the same. The casts
     above are needed because tolower isn't defined for negative characters. */
  return !*a && !*b;
}

static void Report(dbDatabase* database, int32_t code, const char* text) {
  database->errorCode = code;
  database->errorText = text;
}

/* Also tells whether the last operation went well. */
static Table* FindTable(dbDatabase* database, stringStorage* name) {
  Table* table = database->tables;
  while (table && !IsSame(table->name, CString(name))) table = table->next;
  /* A table that is found clears the error before it. InsertRecord relies on that when all goes
     well, while CreateTable, for which a found table is the failure, reports anew. */
  Report(database, table ? 0 : 1, table ? "" : "There is no such table");
  return table;
}
static int32_t FindColumn(const Table* table, stringStorage* name) {
  int32_t i = 0;
  while (i < table->columnCount && !IsSame(table->columns[i].name, CString(name))) ++i;
  /* With -1 a condition is met by no row, and InsertRecord refuses the whole record. */
  return i < table->columnCount ? i : -1;
}

/* ---- Values ---- */

static void SetCell(Cell* cell, const void* data, int32_t length) {
  /* The old value goes first, so data mustn't point into this same cell. */
  free(cell->data);
  /* The spare byte keeps the size above 0, for which malloc may return null: an empty text would
     then look like a null value. */
  cell->data = malloc((size_t)length + 1);
  memcpy(cell->data, data, (size_t)length);
  cell->length = length;
}
/* The length stays as it was, so it means nothing once data is null; ReadValue gives 0 instead. */
static void SetNull(Cell* cell) {
  free(cell->data);
  cell->data = NULL;
}

static double NumberFrom(stringStorage* text) {
  /* "True" in any case counts as 1. Text that doesn't begin with a number, such as "false", gives
     0. */
  return IsSame(CString(text), "true") ? 1 : strtod(CString(text), NULL); /* a Double may come as "1e+20" */
}

static void SetFromText(Cell* cell, int32_t type, stringStorage* text) {
  /* An empty text makes a number null, whereas a text column keeps it as an empty text, even when
     the string itself is null. */
  if (type != kDBText && (!text || !text->length)) {
    SetNull(cell);
  } else if (type == kDBInteger) {
    double number = NumberFrom(text);
    /* Brought into range before the cast, which C leaves undefined for a number that doesn't fit:
       "1e+20" becomes 2147483647. "3.9" loses its fraction and becomes 3. Not-a-number fails both
       comparisons and ends as INT32_MIN. */
    int32_t value = number >= INT32_MAX ? INT32_MAX : number > INT32_MIN ? (int32_t)number : INT32_MIN;
    SetCell(cell, &value, sizeof value);
  } else if (type == kDBDouble) {
    double value = NumberFrom(text);
    SetCell(cell, &value, sizeof value);
  } else {
    SetCell(cell, CString(text), text ? (int32_t)text->length : 0);
  }
}

/* Below, at or above 0. */
static int Compare(const Cell* cell, int32_t type, stringStorage* text) {
  /* The cell mustn't be null here; Meets has sorted those out. Integers are compared as doubles,
     so 5 lies below "5.5" and isn't rounded against it. */
  if (type == kDBInteger || type == kDBDouble) {
    int32_t whole = 0;
    double value, other = NumberFrom(text);
    if (type == kDBInteger)
      memcpy(&whole, cell->data, sizeof whole), value = whole;
    else
      memcpy(&value, cell->data, sizeof value);
    return (value > other) - (value < other);
  }
  int32_t length = text ? (int32_t)text->length : 0, shorter = cell->length < length ? cell->length : length;
  /* The bytes decide as far as both texts reach, then the longer one is the greater: "ab" comes
     before "abc". Capitals and small letters differ. */
  int order = memcmp(cell->data, CString(text), (size_t)shorter);
  return order ? order : (cell->length > length) - (cell->length < length);
}

static int IsLike(const char* text, const char* end, const char* pattern) {
  for (; *pattern; ++pattern) {
    if (*pattern == '%') {
      /* Tries the rest of the pattern at every place, the end included, so that "%" may also stand
         for nothing. For "cab" and "%b" it tries "cab", "ab" and then "b", which fits. */
      for (; text <= end; ++text)
        if (IsLike(text, end, pattern + 1)) return 1;
      return 0;
    }
    /* The end is tested before the character is read, as the text has no terminator. "_" takes one
       byte, so a letter of two bytes in UTF-8 needs two of them. */
    if (text == end || (*pattern != '_' && *pattern != *text)) return 0;
    ++text;
  }
  /* The pattern is used up, so the text must be too: "abc" isn't like "ab". */
  return text == end;
}

/* ---- Cursors ---- */

struct dbCursor {
  dbDatabase* database;
  Table* table; /* null: the rows of a schema */
  Row* row;
  /* Tells the state before the first row from the one after the last, since row is null in both. */
  int hasBegun;
  struct Condition* condition;

  /* The array belongs to the cursor, but the strings lie in the tables and are gone once Close has
     freed those. */
  const char** names; /* of a schema */
  int32_t nameCount, name;
};

/* The condition with its columns found; the texts are copies. */
typedef struct Condition {
  struct Condition *left, *right;
  /* The column is an index into the table, or -1 if it has none of that name. The columns are
     looked up once, when the cursor is made, and not for each row. */
  int32_t operation, fold, column;
  stringStorage* value;
} Condition;

static Condition* CopyCondition(const Table* table, const KOVAcolumnConstraints* source) {
  if (!source) return NULL;
  /* Zeroed, so that a node without a column or a value, such as an And, has 0 and null there. */
  Condition* made = calloc(1, sizeof *made);
  made->left = CopyCondition(table, source->left);
  made->right = CopyCondition(table, source->right);
  made->operation = source->operation;
  made->fold = source->fold;
  if (source->column) made->column = FindColumn(table, source->column);
  /* The lock keeps the value for as long as the cursor may need it; FreeCondition gives it back. */
  if (source->value) RuntimeLockString(made->value = source->value);
  return made;
}
static void FreeCondition(Condition* condition) {
  if (!condition) return;
  FreeCondition(condition->left);
  FreeCondition(condition->right);
  RuntimeUnlockString(condition->value);
  free(condition);
}

static int Meets(const Table* table, const Row* row, const Condition* condition) {
  if (!condition) return 1;
  if (condition->operation == kDBAnd) return Meets(table, row, condition->left) && Meets(table, row, condition->right);
  if (condition->operation == kDBOr) return Meets(table, row, condition->left) || Meets(table, row, condition->right);
  /* And and Or are done with, so this is a comparison, and one with an unknown column is met by no
     row. */
  if (condition->column < 0) return 0;

  /* A copy, so that data can be turned to the folded text below without touching the row. */
  Cell cell = row->cells[condition->column];
  int32_t type = table->columns[condition->column].type;
  if (condition->operation == kDBIsNull) return !cell.data;
  if (condition->operation == kDBIsNotNull) return cell.data != NULL;
  /* As in SQL, a null value meets no comparison, not even "not equal" or "not like". */
  if (!cell.data) return 0;

  char* folded = NULL;
  /* Just the row's text is folded. The condition's value is taken as it comes: folded to capitals,
     "Rent" equals "RENT" but not "Rent". */
  if (condition->fold && type == kDBText) {
    folded = malloc((size_t)cell.length + 1);
    for (int32_t i = 0; i < cell.length; ++i) {
      unsigned char byte = (unsigned char)cell.data[i];
      folded[i] = (char)(condition->fold == kDBUpper ? toupper(byte) : tolower(byte));
    }
    cell.data = folded;
  }
  int met, order = 0;
  if (condition->operation == kDBLike || condition->operation == kDBNotLike)
    met = IsLike(cell.data, cell.data + cell.length, CString(condition->value)) == (condition->operation == kDBLike);
  else
    order = Compare(&cell, type, condition->value), met = 0;
  /* Like and NotLike have no case here and keep the answer they already have. For the others met
     is 0 until their case sets it from the order. */
  switch (condition->operation) {
    case kDBEqual:
      met = order == 0;
      break;
    case kDBLess:
      met = order < 0;
      break;
    case kDBGreater:
      met = order > 0;
      break;
    case kDBLessOrEqual:
      met = order <= 0;
      break;
    case kDBGreaterOrEqual:
      met = order >= 0;
      break;
    case kDBNotEqual:
      met = order != 0;
      break;
  }
  free(folded);
  return met;
}

static void CloseCursor(dbCursor* cursor) {
  /* The cursor frees its condition, its array of names and itself. Rows and strings stay with the
     table. */
  FreeCondition(cursor->condition);
  free(cursor->names);
  free(cursor);
}
/* The rows of a schema have a single field, called "Name". */
static int32_t CountFields(dbCursor* cursor) { return cursor->table ? cursor->table->columnCount : 1; }
static stringStorage* NameField(dbCursor* cursor, int32_t column) {
  const char* name = cursor->table ? cursor->table->columns[column].name : "Name";
  return RuntimeGetStructureContents(name, (int32_t)strlen(name));
}
static void ReadValue(dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
  if (cursor->table) {
    /* Gives out the cell's own storage, which lasts until the value is changed or deleted. */
    const Cell* cell = &cursor->row->cells[column];
    *data = cell->data;
    *length = cell->data ? cell->length : 0;
    *type = cell->data ? (uint8_t)cursor->table->columns[column].type : kDBNull;
  } else {
    const char* name = cursor->names[cursor->name];
    *data = (void*)name;
    *length = (int32_t)strlen(name);
    *type = kDBText;
  }
}
static uint8_t MoveNext(dbCursor* cursor) {
  if (!cursor->table) {
    /* Adds 0 at the first call and 1 at each later one, so the cursor first stands on name 0. With
       two names the answers are 1, 1 and 0. */
    cursor->name += cursor->hasBegun;
    cursor->hasBegun = 1;
    return cursor->name < cursor->nameCount;
  }
  /* Past the last row it stays there; without this test the loop would follow a null row. */
  if (cursor->hasBegun && !cursor->row) return 0;
  do {
    /* A deleted row keeps its next, so a cursor that stands on it can still go on. */
    cursor->row = cursor->hasBegun ? cursor->row->next : cursor->table->first;
    /* Set inside the loop, so that a second round moves on from a skipped first row and doesn't
       begin again. */
    cursor->hasBegun = 1;
  } while (cursor->row && (cursor->row->isDeleted || !Meets(cursor->table, cursor->row, cursor->condition)));
  return cursor->row != NULL;
}
static void DeleteRecord(dbCursor* cursor) {
  Report(cursor->database, 0, "");
  /* The values are freed at once; the row itself stays linked for the sake of other cursors. */
  for (int32_t i = 0; i < cursor->table->columnCount; ++i) SetNull(&cursor->row->cells[i]);
  cursor->row->isDeleted = 1;
}
static void Update(dbCursor* cursor, fieldEdit* changes) {
  Report(cursor->database, 0, "");
  for (; changes; changes = changes->next) {
    /* The list holds the changed fields alone, each with the index of its column; other cells keep
       their values. */
    Cell* cell = &cursor->row->cells[changes->column];
    if (changes->isNull)
      SetNull(cell);
    else
      SetFromText(cell, cursor->table->columns[changes->column].type, changes->value);
  }
}
static int32_t TypeOfColumn(dbCursor* cursor, int32_t column) {
  return cursor->table ? cursor->table->columns[column].type : kDBText;
}

static KOVAdbCursorDefinition tableRows = {.version = 4,
                                           .close = CloseCursor,
                                           .fieldCount = CountFields,
                                           .fieldName = NameField,
                                           .columnValue = ReadValue,
                                           .moveNext = MoveNext,
                                           .deleteRecord = DeleteRecord,
                                           .update = Update,
                                           .columnType = TypeOfColumn};
/* Without deleteRecord and update, as the names of a schema can't be changed through a cursor. */
static KOVAdbCursorDefinition schemaRows = {.version = 4,
                                            .close = CloseCursor,
                                            .fieldCount = CountFields,
                                            .fieldName = NameField,
                                            .columnValue = ReadValue,
                                            .moveNext = MoveNext,
                                            .columnType = TypeOfColumn};

static dbCursor* NewCursor(dbDatabase* database, Table* table) {
  /* Zeroed memory is the state before the first row: hasBegun is 0 and row is null. */
  dbCursor* cursor = calloc(1, sizeof *cursor);
  cursor->database = database;
  cursor->table = table;
  return cursor;
}

/* ---- The engine ---- */

static void Close(dbDatabase* database) {
  /* Frees the tables with their rows but not the database itself, which still has to answer for
     its last error. The list is empty afterwards, so a second call would find nothing to do. */
  while (database->tables) {
    Table* table = database->tables;
    database->tables = table->next;
    while (table->first) {
      Row* row = table->first;
      table->first = row->next;
      for (int32_t i = 0; i < table->columnCount; ++i) free(row->cells[i].data);
      free(row);
    }
    free(table);
  }
}

static RuntimeObject* ShowTables(dbDatabase* database) {
  Report(database, 0, "");
  dbCursor* cursor = NewCursor(database, NULL);
  for (Table* table = database->tables; table; table = table->next) ++cursor->nameCount;
  /* One more than needed, so that an empty database doesn't ask for 0 bytes. */
  cursor->names = calloc((size_t)cursor->nameCount + 1, sizeof *cursor->names);
  int32_t at = 0;
  /* The newest table comes first, since CreateTable puts it at the head of the list. */
  for (Table* table = database->tables; table; table = table->next) cursor->names[at++] = table->name;
  return KOVAdbCursorFromDBCursor(cursor, &schemaRows);
}
static RuntimeObject* ShowColumns(dbDatabase* database, stringStorage* name) {
  Table* table = FindTable(database, name);
  if (!table) return NULL;
  /* Made without a table, so that the cursor goes through names and not through rows. */
  dbCursor* cursor = NewCursor(database, NULL);
  cursor->nameCount = table->columnCount;
  cursor->names = calloc(kMostColumns, sizeof *cursor->names);
  for (int32_t i = 0; i < table->columnCount; ++i) cursor->names[i] = table->columns[i].name;
  return KOVAdbCursorFromDBCursor(cursor, &schemaRows);
}

static RuntimeObject* ShowRows(dbDatabase* database, stringStorage* name, selectColumn* columns,
                               KOVAcolumnConstraints* condition) {
  (void)columns; /* always all */
  Table* table = FindTable(database, name);
  if (!table) return NULL;
  dbCursor* cursor = NewCursor(database, table);
  /* A copy, because the cursor goes on testing rows after this call has returned. */
  cursor->condition = CopyCondition(table, condition);
  return KOVAdbCursorFromDBCursor(cursor, &tableRows);
}

/* At most 63 bytes are copied. The zero behind a longer name comes from calloc, so the target must
   be fresh memory, and the names of tables and columns must keep the same size. */
static void CopyName(char* to, stringStorage* name) { strncpy(to, CString(name), sizeof((Column*)0)->name - 1); }

static uint8_t CreateTable(dbDatabase* database, stringStorage* name, columnDefinition* columns, const uint8_t* keys,
                           int32_t keyCount) {
  (void)keys, (void)keyCount; /* rows stay in the order in which they came */
  if (FindTable(database, name)) return Report(database, 2, "There is such a table already"), 0;
  Table* table = calloc(1, sizeof *table);
  CopyName(table->name, name);
  for (; columns && table->columnCount < kMostColumns; columns = columns->next) {
    Column* column = &table->columns[table->columnCount++];
    CopyName(column->name, columns->name);
    /* Types other than these two are kept as text. */
    column->type = columns->type == kDBInteger || columns->type == kDBDouble ? columns->type : kDBText;
  }
  table->next = database->tables;
  database->tables = table;
  /* Needed for success: FindTable has just reported that there is no such table. */
  Report(database, 0, "");
  return 1;
}

static void InsertRecord(dbDatabase* database, stringStorage* name, recordColumn* columns) {
  Table* table = FindTable(database, name);
  if (!table) return;
  /* All names are looked up before a row is made, so that a wrong one leaves the table as it was. */
  for (recordColumn* each = columns; each; each = each->next)
    if (FindColumn(table, each->name) < 0) return Report(database, 3, "There is no such column");
  /* The row and its cells come from one zeroed block, so a column that isn't mentioned stays null. */
  Row* row = calloc(1, sizeof *row + (size_t)table->columnCount * sizeof(Cell));
  for (; columns; columns = columns->next) {
    int32_t column = FindColumn(table, columns->name);
    /* If a column is named twice the later value stays, and the earlier one is freed. */
    SetFromText(&row->cells[column], table->columns[column].type, columns->value);
  }
  if (table->last)
    table->last->next = row;
  else
    table->first = row;
  table->last = row;
}

static int32_t ErrorCode(dbDatabase* database) { return database->errorCode; }
static stringStorage* ErrorMessage(dbDatabase* database) {
  return RuntimeGetStructureContents(database->errorText, (int32_t)strlen(database->errorText));
}

RuntimeObject* NewMemoryDatabase(void) {
  /* Shared by all databases of this kind. Nothing in it belongs to a single one; the functions get
     theirs as an argument. */
  static KOVAdbEngineDefinition engine = {.version = 4,
                                          .close = Close,
                                          .tableSchema = ShowTables,
                                          .fieldSchema = ShowColumns,
                                          .createTable = CreateTable,
                                          .insertRecord = InsertRecord,
                                          .tableCursor = ShowRows,
                                          .errorCode = ErrorCode,
                                          .errorMessage = ErrorMessage};
  static dbDatabase* all;
  dbDatabase* database = calloc(1, sizeof *database);
  database->next = all;
  all = database;
  /* ErrorMessage measures this text, so it can't stay null even before the first operation. */
  database->errorText = "";
  return KOVAdbDatabaseFromDBDatabase(database, &engine);
}
