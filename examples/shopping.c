/* A debug build, as the compiler emits it. Beside a program that is to be debugged, the compiler leaves a table of its
 * lines and variables; here the program writes its own.
 *
 *   shopping table       writes the table
 *   shopping HOST        runs, with a debugger that listens there
 *
 *    1  Sub Main()
 *    2    customer = "Ada"
 *    3    cart = New Dictionary
 *    4    cart.Value("tea") = 2
 *    5    prices = Array(3, 5, 8)
 *    6    total = Sum()
 *    7    Print customer + " pays " + Str(total)
 *    8  End Sub
 *    9  Function Sum() As Integer
 *   10    Dim result As Integer
 *   11    For i As Integer = 0 To UBound(prices)
 *   12      result = result + prices(i)
 *   13    Next
 *   14    Return result
 *   15  End Function */
#include <stdio.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/debugger/DebuggerSupport.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "qzruntime/values/variant.h"

/* Where a symbol's value is counted from: the executable's beginning, unless that has a fixed address. */
#ifdef __PIE__
extern const char __executable_start[];
#else
#define __executable_start ((const char*)0)
#endif

static stringStorage* customer;
static RuntimeObject* cart;
static RuntimeArray* prices;
static int32_t total;

static int writesTable;
static void Global(const char* name, const char* type, const void* variable) {
  printf("global %s %s %lX\n", name, type, (unsigned long)((const char*)variable - __executable_start));
}
/* Counted down from where the function's frame ends: two words above what the frame pointer names. */
static void Local(const char* function, const char* name, const void* variable, const void* framePointer) {
  printf("local %s %s %lX\n", function, name,
         (unsigned long)((const char*)framePointer + 2 * sizeof(void*) - (const char*)variable));
}

static int32_t Sum(void) {
  int32_t result = 0, i = 0;
  if (writesTable) {
    Local("Sum", "result", &result, __builtin_frame_address(0));
    Local("Sum", "i", &i, __builtin_frame_address(0));
    return 0;
  }
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  RuntimeDebuggerEntry(10);
  for (RuntimeDebuggerEntry(11); i <= RuntimeUBound(prices) && !record.caught; ++i) {
    RuntimeDebuggerEntry(12);
    result += RuntimeDirectReadIntArray(prices, i);
    RuntimeDebuggerEntry(13);
  }
  RuntimeDebuggerEntry(14);
  Leave(&record);
  return result;
}

static void Main(void) {
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  RuntimeDebuggerEntry(2);
  customer = Literal("Ada");
  RuntimeDebuggerEntry(3);
  stringStorage* name = Literal("Dictionary");
  cart = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  RuntimeDebuggerEntry(4);
  name = Literal("tea");
  RuntimeObject *key = StringToVariant(name), *two = Int32ToVariant(2);
  dictionaryValueSetter(cart, key, two);
  RuntimeUnlockObject(key);
  RuntimeUnlockObject(two);
  RuntimeUnlockString(name);
  RuntimeDebuggerEntry(5);
  prices = CreateArray(1, kElementInt32, 2);
  for (int32_t i = 0; i < 3; ++i) ((RuntimeArraySetInt32)prices->table->Set)(prices, (const int32_t[]){3, 5, 8}[i], i);
  RuntimeDebuggerEntry(6);
  total = Sum();
  RuntimeDebuggerEntry(7);
  printf("%s pays %d.\n", CString(customer), total);

  RuntimeDebuggerEntry(8);
  Leave(&record);
}

int main(int count, char** arguments) {
  if (count < 2) return 2;
  if (strcmp(arguments[1], "table") == 0) {
    writesTable = 1;
    Global("customer", "String", &customer);
    Global("cart", "Object", &cart);
    Global("prices", "Array", &prices);
    Global("total", "Integer", &total);
    Sum();
    return 0;
  }
  stringStorage* host = Literal(arguments[1]);
  RemoteDebuggerStartup(host);
  RuntimeUnlockString(host);
  DebugRuntimeInit();
  RuntimeInitExternalClasses();
  Main();
  RuntimeUnlockString(customer);
  RuntimeUnlockObject(cart);
  RuntimeUnlockArray(prices);
  return RuntimeDebuggerShutdown();
}
