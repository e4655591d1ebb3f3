/* The records and calling rules that compiled applications, plug-ins and this library share.
 *
 * Integer is int32_t, Boolean is one byte holding 0 or 1. Text and objects passed as arguments are borrowed; a function
 * that returns one hands over a reference, which the caller releases. A null string is the empty text, a null object
 * Nil. The object that a member function works on is never Nil: compiled code raises NilObjectException before.
 * Everything runs on one thread at a time, so counts are plain numbers.
 */
#pragma once
#include <stddef.h>
#include <stdint.h>

/* What the library exports. Exported data is declared with it too. */
#ifdef __cplusplus
#define QZ_EXPORT extern "C" __attribute__((visibility("default")))
extern "C" {
#else
#define QZ_EXPORT extern __attribute__((visibility("default")))
#endif

typedef struct RuntimeObject RuntimeObject;
typedef struct RuntimeClass RuntimeClass;
typedef struct RuntimeArray RuntimeArray;
typedef struct stringStorage stringStorage;

/* Code of any signature. It is cast back to its own signature before it is called, never to another. */
typedef void (*RuntimeFunction)(void);

/* ---- Text ---- */

/* One block: this head, and the text area at `text`: a length byte (255 for longer texts), `length` bytes, a zero byte.
 * `text` is a length-prefixed string, `text + 1` a zero-terminated one. Write to it only while refCount is 1. */
struct stringStorage {
  uint32_t refCount; /* the two highest bits are marks of the library */
  unsigned char* text;
  uint32_t bufferSize; /* of the text area: the length asked for plus 2 */
  uint32_t length;     /* bytes, not characters */
  uint32_t encoding;   /* see strings/KOVAstring.h */
};

/* ---- Objects and classes ---- */

/* An entry of a method, event or member-function table. Methods and member functions are named by their link name,
 * events by the event's name; the code of an event is the application's handler or null.
 *
 * A link name is "Name%result%o<Class>parameters", and where the method assigns, "=Name%%o<Class>parameters" with the
 * assigned value last. In a Dictionary:
 *
 *   HasKey(key As Variant) As Boolean        HasKey%b%o<Dictionary>o<Variant>
 *   Value(key As Variant) As Variant         Value%o<Variant>%o<Dictionary>o<Variant>
 *   Value(key As Variant) = a Variant        =Value%%o<Dictionary>o<Variant>o<Variant>
 *
 *   b  Boolean        i1 i2 i4 i8  Int8 to Int64, Integer is i4      s  String      o<Name>  a class or interface
 *   c  Color          u1 u2 u4 u8  UInt8 to UInt64                   p  Ptr         a1s      an array of String
 *   e  Currency       f4 f8        Single, Double                    &  ByRef, before the parameter's type
 *
 * A ParamArray is named by the type of its elements.
 *
 * By these names the library finds what a class of the application can do as a Variant: "Operator_Convert%f8%o<Money>"
 * makes a Double of it, and "Operator_Hash%i4%o<Money>" its key in a Dictionary. The first entry of a name counts, so
 * an overriding method takes the place of its superclass's. */
typedef struct RuntimeEntry {
  RuntimeFunction code;
  stringStorage* name;
} RuntimeEntry;

/* Accessors are always getter(object, parameter) and setter(object, parameter, value). */
typedef struct RuntimePropertyEntry {
  stringStorage* key; /* "Width%i4%" */
  intptr_t parameter; /* for plain fields the field's offset in the object */
  RuntimeFunction getter;
  RuntimeFunction setter;
} RuntimePropertyEntry;

/* The methods are in the interface's order, which docs/reference.md tells of the library's own; the table of an
 * interface's class is empty. What a class inherits is its superclass's own table: one that overrides a method of it
 * gets a copy first (RuntimeNewVtable). */
typedef struct RuntimeInterfaceEntry {
  RuntimeClass* interfaceClass;
  int32_t methodCount;
  RuntimeEntry* methods;
} RuntimeInterfaceEntry;

typedef void (*RuntimeLifeFunction)(RuntimeObject* object); /* constructor, destructor, finalizer */

/* The head of every object; the fields of its class and superclasses follow. */
struct RuntimeObject {
  RuntimeEntry* methodTable;
  RuntimeClass* runtimeClass;
  RuntimeEntry* eventTable; /* the class's, or a copy that belongs to this object */
  int32_t referenceCount;   /* 0: never counted, never destroyed */
  uint32_t marks;           /* the library's own notes; 0 at first */
  RuntimeObject* previous;  /* all live objects, newest first */
  RuntimeObject* next;
};

/* RuntimeNewClass makes these with all their tables, the interface entries right behind this head. A subclass's tables
 * begin with its superclass's entries. Of several events or properties with one name the last is the class's own, as
 * the Text of a ComboBox and the Action of a QuitMenuItem; a property without accessors there is one that it lacks. */
struct RuntimeClass {
  RuntimeClass* super;
  stringStorage* name;
  RuntimeClass* next;
  int32_t instanceSize; /* bytes, the object's head included */
  int32_t isAnInterface;
  RuntimeLifeFunction constructor;
  RuntimeLifeFunction destructor;
  RuntimeLifeFunction finalizer;
  int32_t methodCount;
  RuntimeEntry* methods;
  int32_t eventCount;
  RuntimeEntry* events;
  int32_t memberFunctionCount;
  RuntimeEntry* memberFunctions;
  int32_t propertyCount;
  RuntimePropertyEntry* properties;
  int32_t interfaceCount;
};

/* Event handlers take the object first, then the event's parameters; text and objects among them are borrowed. Where an
 * event answers a Boolean, 1 means "handled". These are the plainest; other events are declared with their class. */
typedef void (*RuntimeEventHandler)(RuntimeObject* self);
typedef uint8_t (*RuntimeBooleanEventHandler)(RuntimeObject* self);

/* ---- Exceptions ---- */

/* Every compiled function that calls anything opens one (see runtime/ObjectModel/RuntimeExceptionFoundation.h). */
typedef struct RuntimeHandler {
  struct RuntimeHandler* outer;
  RuntimeObject* caught; /* with one reference; null while nothing was raised */
} RuntimeHandler;

/* ---- Arrays ---- */

/* Element types, as CreateArray takes them. An array of Boolean has kElementUInt8, of Color kElementInt32, of Currency
 * kElementInt64, and one of Variant or any class kElementObject. */
enum {
  kElementInt32 = 0,
  kElementSingle = 1,
  kElementDouble = 2,
  kElementString = 3,
  kElementObject = 4,
  kElementUInt8 = 5,
  kElementInt8 = 6,
  kElementUInt16 = 7,
  kElementInt16 = 8,
  kElementUInt32 = 9,
  kElementUInt64 = 10,
  kElementInt64 = 11
};

/* The operations of an element type and shape, called with the array first. The slots that take or answer elements or
 * several indexes have a signature for each element type and shape, below; an operation that is missing is null.
 * Elements without an order (objects, Variants, structures) can't be sorted: that raises TypeMismatchException. */
typedef struct RuntimeArrayTable {
  RuntimeFunction Get;
  RuntimeFunction Set;
  RuntimeFunction GetUnchecked; /* as Get and Set, for indexes that are known to be valid */
  RuntimeFunction SetUnchecked;
  RuntimeFunction Redim;
  RuntimeFunction Insert;
  void (*Remove)(RuntimeArray* array, int32_t index);
  void (*Sort)(RuntimeArray* array);
  void (*SortWith)(RuntimeArray* array, ...); /* further arrays, closed by (RuntimeArray*)0 */
  RuntimeFunction IndexOf;                    /* an object, and so a Variant, is found by itself, not by an equal one */
  void (*Shuffle)(RuntimeArray* array);
  int32_t (*UBound)(RuntimeArray* array, int32_t dimension);
  RuntimeFunction RetainElement;
  RuntimeFunction ReleaseElement;
  void (*Destroy)(RuntimeArray* array); /* frees it; RuntimeUnlockArray calls this for the last reference */
  int32_t (*ElementSize)(RuntimeArray* array);
} RuntimeArrayTable;

struct RuntimeArray {
  int32_t referenceCount;
  const RuntimeArrayTable* table;
  unsigned char* data; /* the elements, first index fastest; null without elements */
  int32_t dimensions;
  int32_t bufferLength; /* bytes */
  int32_t growthStep;
  int32_t upperBounds[1]; /* one for each dimension */
};

/* An array of structures: as above, with the size of an element. */
typedef struct RuntimeStructureArray {
  int32_t referenceCount;
  const RuntimeArrayTable* table;
  unsigned char* data;
  int32_t elementSize;
  int32_t dimensions;
  int32_t bufferLength;
  int32_t growthStep;
  int32_t upperBounds[1];
} RuntimeStructureArray;

/* A view of an Object array that takes only elements of one class. */
typedef struct ArrayCastWrapper {
  int32_t referenceCount;
  const RuntimeArrayTable* table;
  unsigned char* data; /* of the moment when the view was made */
  RuntimeArray* wrappedArray;
  RuntimeClass* castClass;
} ArrayCastWrapper;

/* The signatures of the slots by element type: plain for one dimension, 2D for two, ND for any other number, whose
 * indexes are int32_t arguments. So element 3 of an Int32 array is
 *   ((RuntimeArrayGetInt32)array->table->Get)(array, 3)
 * Integers below 32 bits travel as 32 bits, Single travels as double, a structure as the address of its bytes. Elements
 * that are text or objects are answered with a reference for the caller. */
#define QZ_ARRAY_OPERATIONS(Type, Value)                                                                       \
  typedef Value (*RuntimeArrayGet##Type)(RuntimeArray * array, int32_t index);                                 \
  typedef Value (*RuntimeArrayGet##Type##2D)(RuntimeArray * array, int32_t first, int32_t second);             \
  typedef Value (*RuntimeArrayGet##Type##ND)(RuntimeArray * array, ...);                                       \
  typedef void (*RuntimeArraySet##Type)(RuntimeArray * array, Value value, int32_t index);                     \
  typedef void (*RuntimeArraySet##Type##2D)(RuntimeArray * array, Value value, int32_t first, int32_t second); \
  typedef void (*RuntimeArraySet##Type##ND)(RuntimeArray * array, Value value, ...);                           \
  typedef void (*RuntimeArrayInsert##Type)(RuntimeArray * array, int32_t index, Value value);                  \
  typedef int32_t (*RuntimeArrayIndexOf##Type)(RuntimeArray * array, Value value, int32_t start);
QZ_ARRAY_OPERATIONS(Int8, int32_t)
QZ_ARRAY_OPERATIONS(UInt8, uint32_t)
QZ_ARRAY_OPERATIONS(Int16, int32_t)
QZ_ARRAY_OPERATIONS(UInt16, uint32_t)
QZ_ARRAY_OPERATIONS(Int32, int32_t)
QZ_ARRAY_OPERATIONS(UInt32, uint32_t)
QZ_ARRAY_OPERATIONS(Int64, int64_t)
QZ_ARRAY_OPERATIONS(UInt64, uint64_t)
QZ_ARRAY_OPERATIONS(Single, double)
QZ_ARRAY_OPERATIONS(Double, double)
QZ_ARRAY_OPERATIONS(String, stringStorage*)
QZ_ARRAY_OPERATIONS(Object, RuntimeObject*)
QZ_ARRAY_OPERATIONS(Structure, void*)
#undef QZ_ARRAY_OPERATIONS

typedef void (*RuntimeArrayRedim)(RuntimeArray* array, int32_t bound);
typedef void (*RuntimeArrayRedim2D)(RuntimeArray* array, int32_t first, int32_t second);
typedef void (*RuntimeArrayRedimND)(RuntimeArray* array, ...);
typedef void (*RuntimeArrayCountString)(stringStorage* element); /* RetainElement, ReleaseElement */
typedef void (*RuntimeArrayCountObject)(RuntimeObject* element);

/* ---- Records of the system ---- */

typedef struct FontStructure {
  stringStorage* name;
  uint8_t bold, italic, underline;
  int16_t size; /* 0: the font's own */
} FontStructure;

typedef struct RGBColor {
  uint16_t red, green, blue;
} RGBColor;

typedef struct FSSpec { /* where a file is */
  int16_t vRefNum;
  int32_t parID;          /* its folder */
  unsigned char name[64]; /* length-prefixed */
} FSSpec;
typedef struct FSRef { /* a file that exists */
  unsigned char hidden[80];
} FSRef;
typedef struct HFSUniStr255 { /* a file name: `length` units of UTF-16 in host order */
  uint16_t length;
  uint16_t unicode[255];
} HFSUniStr255;

/* ---- Failure reports ---- */

/* Kinds of the runtime error alert. */
enum {
  kPluginTOCLoadFailure = 1,
  kInvalidClassDefinition = 2,
  kUnknownClass = 3,
  kFailedAssertion = 4,
  kUnableToWriteToHandle = 5,
  kCarbonLibRequired = 6,
  kCannotConnectToDebugger = 7,
  kUnhandledException = 8
};

#ifdef __cplusplus
}
#endif
