/* Reads a table of names, dates and amounts, sorts it by name and date, and prints it with each name's sum:
 *
 *   accounts FILE
 */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/strings/comparison.h"
#include "qzruntime/strings/fields.h"
#include "qzruntime/strings/numbertexts.h"
#include "qzruntime/values/DateImp/DateCommon.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "qzruntime/values/variant.h"

/* Columns side by side, as the language keeps a table. */
static RuntimeArray *names, *dates, *amounts;

static stringStorage* NameAt(int32_t row) { return ((RuntimeArrayGetString)names->table->Get)(names, row); }
static double NumberAt(RuntimeArray* column, int32_t row) {
  return ((RuntimeArrayGetDouble)column->table->Get)(column, row);
}
static void Append(RuntimeArray* column, double value) {
  ((RuntimeArrayInsertDouble)column->table->Insert)(column, RuntimeUBound(column) + 1, value);
}

static void ReadRow(const char* line, RuntimeObject** date) {
  stringStorage *text = Literal(line), *tab = Literal("\t");
  stringStorage* name = StringNthField(text, tab, 1);
  stringStorage* day = StringNthField(text, tab, 2);
  stringStorage* amount = StringNthField(text, tab, 3);
  if (parseDate(day, date)) {
    ((RuntimeArrayInsertString)names->table->Insert)(names, RuntimeUBound(names) + 1, name);
    Append(dates, dateTotalSecondsGetter(*date, 0));
    Append(amounts, runCDbl(amount));
  }
  stringStorage* all[] = {text, tab, name, day, amount};
  for (int i = 0; i < 5; ++i) RuntimeUnlockString(all[i]);
}

static void PrintSum(stringStorage* name, double sum) {
  stringStorage* format = Literal("#,##0.00;-#,##0.00");
  stringStorage* text = StringFormat(sum, format);
  printf("  %s in all: %s\n", CString(name), CString(text));
  RuntimeUnlockString(text);
  RuntimeUnlockString(format);
}

static void PrintType(const char* column, RuntimeObject* value) {
  printf("%s: type %d\n", column, VarType(value));
  RuntimeUnlockObject(value);
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  names = CreateArray(1, kElementString, -1);
  dates = CreateArray(1, kElementDouble, -1);
  amounts = CreateArray(1, kElementDouble, -1);

  FILE* file = count > 1 ? fopen(words[1], "r") : NULL;
  if (!file) {
    fputs("accounts FILE\n", stderr);
    return 2;
  }
  RuntimeObject* date = NULL;
  char line[1000];
  while (fgets(line, sizeof line, file)) {
    line[strcspn(line, "\n")] = 0;
    ReadRow(line, &date);
  }
  fclose(file);
  if (!date) {
    fputs("There is no account in it.\n", stderr);
    return 1;
  }

  /* Equal elements keep their order: sorted by date first, each name's rows stay in the order of their dates. */
  dates->table->SortWith(dates, names, amounts, (RuntimeArray*)0);
  names->table->SortWith(names, dates, amounts, (RuntimeArray*)0);

  double sum = 0;
  int32_t last = RuntimeUBound(names);
  for (int32_t row = 0; row <= last; ++row) {
    stringStorage *name = NameAt(row), *next = row < last ? NameAt(row + 1) : NULL;
    dateTotalSecondsSetter(date, 0, NumberAt(dates, row));
    stringStorage* day = dateSQLDateGetter(date, 0);
    stringStorage* amount = StringStrDouble(NumberAt(amounts, row));
    printf("%s %s %s\n", CString(day), CString(name), CString(amount));
    sum += NumberAt(amounts, row);
    if (RuntimeStringCompare(name, next) != 0) {
      PrintSum(name, sum);
      sum = 0;
    }
    stringStorage* all[] = {name, next, day, amount};
    for (int i = 0; i < 4; ++i) RuntimeUnlockString(all[i]);
  }

  stringStorage* first = NameAt(0);
  PrintType("names", StringToVariant(first));
  PrintType("dates", DateToVariant(date));
  PrintType("amounts", DoubleToVariant(NumberAt(amounts, 0)));
  RuntimeUnlockString(first);
  RuntimeUnlockObject(date);
  RuntimeUnlockArray(names);
  RuntimeUnlockArray(dates);
  RuntimeUnlockArray(amounts);
  return RuntimeExit();
}
