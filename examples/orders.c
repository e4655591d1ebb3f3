/* A shop asks its customers and orders by SQL. They lie in tables of the program's own: memorytables.c shows how it
 * offers them to the database classes. */
#include <stdio.h>

#include "compiled.h"
#include "memorytables.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/DatabaseRecord.h"
#include "qzruntime/database/RecordSet.h"

/* Fills two tables by SQL and by records, queries and changes them, and prints what comes back.
   Everything goes through the one database object kept here, so main has to set it before a helper
   runs. Execute serves statements without rows and prints the database's error, Print walks
   through a result, and RaisePrices edits one in place. Strings made by Literal and objects handed
   out are unlocked by the function that got them. */
static RuntimeObject* shop;

/* Prints a failure but returns nothing about it, so main goes on to its next statement either way. */
static void Execute(const char* statement) {
  stringStorage* text = Literal(statement);
  databaseSQLExecute(shop, text);
  RuntimeUnlockString(text);
  if (databaseErrorGetter(shop, 0)) {
    stringStorage* message = databaseErrorStringGetter(shop, 0);
    printf("%s\n  error %d: %s\n", statement, (int)databaseErrorCodeGetter(shop, 0), CString(message));
    RuntimeUnlockString(message);
  }
}

/* A line for each row, with bars between the values. */
static void Print(const char* statement) {
  stringStorage* text = Literal(statement);
  RuntimeObject* rows = databaseSQLSelect(shop, text);
  RuntimeUnlockString(text);
  printf("%s\n", statement);
  /* A null result skips the loop, and an empty one is at its end at once. The row is read before
     the cursor moves, so the cursor has to start on the first one. */
  for (; rows && !cursorEOFGetter(rows, 0); cursorMoveNext(rows)) {
    /* Fields are numbered from 1, so the last index is the count itself. */
    for (int32_t i = 1; i <= cursorFieldCount(rows, 0); ++i) {
      RuntimeObject* field = cursorGetFieldByIndex(rows, i);
      stringStorage* value = cursorFieldStringValueGetter(field, 0);
      printf("%s%s", i == 1 ? "  " : " | ", CString(value));
      RuntimeUnlockString(value);
      RuntimeUnlockObject(field);
    }
    printf("\n");
  }
  RuntimeUnlockObject(rows);
}

/* Inserts a row without SQL text, so the values need no quoting. The customer's number is passed
   as text, the price as a double. */
static void AddOrder(const char* customer, const char* article, double price) {
  stringStorage *table = Literal("orders"), *customerColumn = Literal("customer"), *articleColumn = Literal("article"),
                *priceColumn = Literal("price"), *who = Literal(customer), *what = Literal(article);
  stringStorage* className = Literal("DatabaseRecord");
  RuntimeObject* record = RuntimeNewObject(RuntimeLookupClass(className));
  setDatabaseRecordColumn(record, customerColumn, who);
  setDatabaseRecordColumn(record, articleColumn, what);
  setDatabaseRecordDoubleColumn(record, priceColumn, price);
  databaseInsertRecord(shop, table, record);
  RuntimeUnlockObject(record);
  /* The 7 in the loop has to match this list. */
  stringStorage* texts[] = {table, customerColumn, articleColumn, priceColumn, who, what, className};
  for (int i = 0; i < 7; ++i) RuntimeUnlockString(texts[i]);
}

/* Raises the price of each row by a tenth, in the rows themselves. */
static void RaisePrices(void) {
  stringStorage *text = Literal("SELECT price FROM orders WHERE article LIKE 'tea%'"), *name = Literal("price");
  RuntimeObject* rows = databaseSQLSelect(shop, text);
  for (; !cursorEOFGetter(rows, 0); cursorMoveNext(rows)) {
    RuntimeObject* price = cursorGetFieldByName(rows, name);
    /* Edit and Update enclose the change of each row: the teapot's 24 becomes 26.4. */
    cursorEdit(rows);
    cursorFieldDoubleValueSetter(price, 0, cursorFieldDoubleValueGetter(price, 0) * 1.1);
    cursorUpdate(rows);
    RuntimeUnlockObject(price);
  }
  RuntimeUnlockObject(rows);
  RuntimeUnlockString(text);
  RuntimeUnlockString(name);
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  shop = NewMemoryDatabase();

  Execute("CREATE TABLE customers (id INTEGER NOT NULL, name VARCHAR(40), town VARCHAR, PRIMARY KEY (id))");
  Execute("CREATE TABLE orders (customer INTEGER, article VARCHAR, price DOUBLE)");
  Execute("INSERT INTO customers (id, name, town) VALUES (1, 'Emma', 'Oslo')");
  /* Inside an SQL text two quotes stand for one, so the name is Liam O'Brien. */
  Execute("INSERT INTO customers (id, name, town) VALUES (2, 'Liam O''Brien', 'Cork')");
  Execute("INSERT INTO customers (id, name, town) VALUES (3, 'Ada', NULL)");
  AddOrder("2", "teapot", 24);
  AddOrder("1", "teacup", 6.5);
  AddOrder("2", "spoon", 1.25);
  AddOrder("3", "sugar", 0.75);

  Print("SELECT name, article, price FROM customers c, orders o WHERE o.customer = c.id ORDER BY price DESC");
  /* Customer 2 has two orders, 24 and 1.25, so that group shows 2 and 25.25. */
  Print("SELECT customer, COUNT(*), SUM(price) FROM orders GROUP BY customer");
  Print("SELECT name FROM customers WHERE town IS NULL");

  RaisePrices();
  Execute("UPDATE customers SET town = 'Paris' WHERE name = 'Ada'");
  /* Only the sugar at 0.75 goes. It was Ada's one order, so the join below doesn't show her,
     though she now has a town. */
  Execute("DELETE FROM orders WHERE price < 1");
  Print("SELECT town, article, price FROM customers, orders WHERE customer = id");

  Execute("DELETE FROM orders WEHRE price < 5");
  Execute("UPDATE orders SET colour = 'red'");
  Print("SELECT COUNT(*) FROM orders");

  databaseClose(shop);
  RuntimeUnlockObject(shop);
  return RuntimeExit();
}
