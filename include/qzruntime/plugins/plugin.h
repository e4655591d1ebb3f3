/* Writing a plug-in: a shared library that adds classes, interfaces, modules and functions to the language.
 *
 *   #include "qzruntime/plugins/plugin.h"
 *
 *   typedef struct Counter { int32_t count; } Counter;          the data of each object
 *
 *   static KOVAclassDefinition counterClass;                    in C++ "extern", and below without "static"
 *   static int32_t Add(RuntimeObject* self, int32_t more) {
 *     return KOVA_DATA(Counter, self, &counterClass)->count += more;
 *   }
 *
 *   static KOVAproperty properties[] = {
 *       {.name = "Count", .type = "Integer", .getter = KOVA_FIELD, .parameter = offsetof(Counter, count)}};
 *   static KOVAmethodDefinition methods[] = {
 *       {.function = (RuntimeFunction)Add, .declaration = "Add(more As Integer) As Integer"}};
 *   static KOVAclassDefinition counterClass = {
 *       .version = kPluginVersion, .name = "Counter", .dataSize = sizeof(Counter),
 *       .properties = properties, .propertyCount = 1, .methods = methods, .methodCount = 1};
 *
 *   void KOVAPluginMain(KOVAResolver resolve) {
 *     KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
 *     KOVA_FUNCTION(resolve, PluginRegisterClass)(&counterClass);
 *   }
 *
 *   cc -shared -fPIC -fvisibility=hidden -fno-omit-frame-pointer -Iinclude counter.c -o Lib/counter.so
 *
 * Without -fvisibility=hidden a function of the application, or of this library, replaces the plug-in's own of that
 * name. Without the frame pointer the debugger can't step out of an event handler that the plug-in calls.
 *
 * The folder "Lib" lies beside the application's executable. At start-up each library in it that has a KOVAPluginMain
 * of its own is loaded, in the order of the names, and registers records there. After the last one the classes are
 * built, so a class may name a superclass or an interface that a later plug-in registers.
 *
 * A plug-in must belong to the user who runs the application, to root or to the executable's owner, and so must the
 * folder. Others are left out, and so is a library that can't be loaded; standard error tells which and why.
 *
 * Registrations at any other time are left out, and so is what can't be used: a class whose name is taken, a property
 * of an unknown type, a method whose declaration is wrong, a library without a KOVAPluginMain. Run the application with
 * QZ_PLUGINS=verbose in its environment, and standard error tells of these, too.
 *
 * Records stay in use until the process ends, and the library writes into them: they can't be const. Fields that are
 * called reserved aren't read.
 *
 * A plug-in isn't linked with this library. It asks for functions by name, also for those of all other headers; data
 * that these declare, such as gDebugBuild, it uses as they are.
 *
 * Everything runs on the application's thread. A thread of the plug-in's own may call nothing here, not even to release
 * a text: it leaves its result in the plug-in's data, where a background task (below) finds it.
 *
 * Declarations are written in the language: "Name(parameter As Type, ByRef other As Type) As Type". Arrays are
 * "values() As Type", a default is "count As Integer = 1". A parameter that takes the assigned value is marked Assigns:
 * "Item(index As Integer, Assigns value As String)". This is how values travel, as arguments, as results, and to and
 * from accessors; ByRef passes a pointer to a variable:
 *
 *   in the language                            in C              a variable
 *   Integer, Int32                             int32_t           int32_t
 *   Int8, Int16                                int32_t           int8_t, int16_t
 *   UInt8, UInt16, UInt32, Color               uint32_t          uint8_t, uint16_t, uint32_t, uint32_t
 *   Int64, UInt64, Currency (ten-thousandths)  int64_t, uint64_t, int64_t, and the same
 *   Boolean                                    uint8_t, 0 or 1   uint8_t
 *   Single, Double                             double            float, double
 *   String                                     stringStorage*    the same
 *   Object, any class                          RuntimeObject*    the same
 *   an array                                   RuntimeArray*     the same
 *
 * Texts and objects among the arguments are borrowed. Those that a function answers carry a reference for its caller,
 * which the plug-in releases by KOVAUnlockString and KOVAUnlockObject. A null text is the empty text, a null object is
 * Nil. A text that isn't null has text->length bytes from text->text + 1 on, and zero bytes can be among them.
 *
 * What is assigned to a method goes to the `setter` in the record of the one that reads, "Item(index As Integer) As
 * String", which takes it last; or to a method of its own, "Item(index As Integer, Assigns value As String)", whose
 * code is in `function` like any other.
 *
 * Controls are in controls.h, drawing and pictures in pictures.h.
 *
 * FileURLGetter(item, 0) tells where a FolderItem is for open() and its like: behind "file://", where "%20" stands for
 * the byte 0x20. How to raise and catch exceptions tells runtime/ObjectModel/RuntimeExceptionFoundation.h. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/keys.h"
#include "qzruntime/strings/StringConversions.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { kPluginVersion = 9 }; /* of plug-ins and of their records */

/* A function of the library by its name; null: there is none of that name. */
typedef RuntimeFunction (*KOVAResolver)(const char* name);

/* The same with its own signature. */
#define KOVA_FUNCTION(resolve, function) ((__typeof__(&function))(resolve)(#function))

/* The entry function, which the plug-in defines. Libraries in which it is called _KOVAPluginMain are loaded, too. */
__attribute__((visibility("default"))) void KOVAPluginMain(KOVAResolver resolve);

/* ---- Records ---- */

/* In place of a function. As a getter or setter: the property is a field of the object's data. As a method: there is no
 * code, as in interfaces. */
#define KOVAnoImplementation ((RuntimeFunction)(intptr_t)-1)
#define KOVA_FIELD KOVAnoImplementation

/* The data of an object: those that its class, or a superclass, has by that record. They begin as zeros. */
#define KOVA_DATA(Type, object, record) ((Type*)((char*)(object) + (record)->dataOffset))

enum {
  kPropertyInvalidates = 1, /* of a control: it is drawn anew when the field changes */
  kPropertyReadOnly = 2
};

typedef struct KOVAproperty {
  void* reserved;
  const char* name;
  const char* type; /* Integer, Int8 to UInt64, Boolean, String, Color, Single, Double, Currency or a class */
  int32_t flags;
  RuntimeFunction getter; /* getter(object, parameter); null: none */
  RuntimeFunction setter; /* setter(object, parameter, value); null: none */
  intptr_t parameter;     /* of a field: where it lies in the data */
  RuntimeFunction reservedFunction;
  void* reservedWords[2];
} KOVAproperty; /* A field holds a reference to its text or object, which the destructor releases. */

typedef struct KOVAmethodDefinition {
  RuntimeFunction function; /* takes the object first, unless it is global, shared or a module's */
  RuntimeFunction setter;   /* for the form that assigns; null: none */
  const char* declaration;
  void* reserved;
} KOVAmethodDefinition;

/* Records of version 6 and below have arrays of these instead. */
typedef struct KOVAmethodDefinition6 {
  RuntimeFunction function;
  RuntimeFunction setter;
  const char* declaration;
} KOVAmethodDefinition6;

/* An event that the application can handle; see GetEventInstance. */
typedef struct KOVAevent {
  const char* declaration;
  void* event; /* set by the library; null: the declaration is wrong */
} KOVAevent;

/* The class's own handler of an event that a superclass declares. */
typedef struct KOVAeventInstance {
  const char* name;
  RuntimeFunction handler; /* takes the object, then the event's parameters */
} KOVAeventInstance;

typedef struct KOVAclassDefinition {
  int32_t version;
  const char* name;
  const char* superclass;          /* null: none */
  int32_t dataSize;                /* bytes that each object has for this class */
  int32_t dataOffset;              /* set by the library when the class is built: where they begin; a multiple of 8 */
  RuntimeLifeFunction constructor; /* these two can be null */
  RuntimeLifeFunction destructor;
  KOVAproperty* properties;
  int32_t propertyCount;
  KOVAmethodDefinition* methods;
  int32_t methodCount;
  KOVAevent* events;
  int32_t eventCount;
  KOVAeventInstance* eventInstances;
  int32_t eventInstanceCount;
  const char* interfaces; /* names with "," between them, without spaces; null: none */
  void* reserved[5];
  /* Not read in records of version 8 and below. Compiled code alone finds the shared members. */
  KOVAproperty* sharedProperties;
  int32_t sharedPropertyCount;
  KOVAmethodDefinition* sharedMethods;
  int32_t sharedMethodCount;
} KOVAclassDefinition;

typedef struct KOVAinterfaceDefinition {
  int32_t version;
  const char* name;
  KOVAmethodDefinition* methods;
  int32_t methodCount;
} KOVAinterfaceDefinition;

typedef struct KOVAmoduleDefinition {
  int32_t version;
  const char* name;
  KOVAmethodDefinition* methods;
  int32_t methodCount;
  void* reserved[2];
  KOVAproperty* properties; /* their accessors get a null object */
  int32_t propertyCount;
} KOVAmoduleDefinition;

/* ---- Registering ---- */

QZ_EXPORT void RegisterPluginVersion(int32_t version); /* comes first: without it a plug-in has version 1 */
QZ_EXPORT void PluginMarkSocketUsage(void);            /* makes no difference */

/* From plug-in version 3. An extension adds members to a class that is there, but no fields; its superclass, data, life
 * functions, handlers and interfaces aren't read. Once there has been an object of the class, which a plug-in loaded
 * before may have made, and for RuntimeException always, compiled code alone finds the members, and events have no
 * place any more. */
QZ_EXPORT void PluginRegisterClass(KOVAclassDefinition* record);
QZ_EXPORT void PluginRegisterClassExtension(KOVAclassDefinition* record);
QZ_EXPORT void PluginRegisterMethod(KOVAmethodDefinition* record); /* a global function of the language */

/* From plug-in version 4. A class that names an interface implements its methods by methods of the same names. */
QZ_EXPORT void PluginRegisterInterface(KOVAinterfaceDefinition* record);
QZ_EXPORT void PluginRegisterModule(KOVAmoduleDefinition* record);

/* Plug-ins of version 1 register global functions alone, by their places in a table. */
typedef struct KOVAexport {
  void* reserved;
  RuntimeFunction function;
  void* reservedToo;
} KOVAexport;
typedef struct KOVAmethodDefinition1 { /* is cast for PluginRegisterMethod */
  int32_t exportIndex;
  const char* declaration;
} KOVAmethodDefinition1;
QZ_EXPORT void RegisterPluginExports(KOVAexport* exports);

/* ---- Work beside the application's ---- */

enum {
  kEventNull = 0, /* nothing happened */
  kEventMouseDown = 1,
  kEventMouseUp = 2,
  kEventKeyDown = 3,
  kEventKeyUp = 4,
  kEventKeyRepeated = 5,
  kEventUpdate = 6,       /* doesn't come: windows are drawn without events */
  kEventActivate = 8,     /* a window is activated or deactivated */
  kEventApplication = 15, /* the application is */
  kEventRequest = 23      /* the system or another program asks for something, as to open documents */
};
/* What the user does, before the application handles it. The record may be changed. Only where a control has followed
 * the mouse, as a button does, its release comes once that has been handled. */
typedef struct EventRecord {
  uint16_t what;    /* one of those above */
  uint32_t message; /* of a key: its character in the lowest byte, where kEventKeyUp has 0 for one that types; its code
                     * in the next; see keys.h */
  uint32_t when;    /* sixtieths of a second since the system started */
  struct {
    int16_t v, h;
  } where;            /* on the screen */
  uint16_t modifiers; /* a sum of kCommandKey and so on */
} EventRecord;

/* The filter gets the second argument back, and every event, whatever that says. Both names do the same. */
typedef void (*KOVAEventFilter)(EventRecord* event, intptr_t mask);
QZ_EXPORT void PluginRegisterEventFilter(KOVAEventFilter filter, intptr_t mask);
QZ_EXPORT void PluginRegisterEventFilterPPC(KOVAEventFilter filter, intptr_t mask);

/* Calls the task once so many sixtieths of a second have passed, again and again, and answers its number. It may
 * unregister any task, itself too. An idle application looks for tasks 12 times a second: there periods of 1 to 5 give
 * 12 runs a second, and those of 6 to 10 give 6. */
QZ_EXPORT int32_t PluginRegisterBackgroundTask(void (*task)(void* data), int32_t period, void* data);
QZ_EXPORT void PluginUnregisterBackgroundTask(int32_t number);

QZ_EXPORT void KOVAYieldToMT(void); /* runs the tasks that are due; for loops that take long */

/* ---- Databases ---- */

/* Engines are described in database/engine.h. `connect` makes a Database, or answers null; it gets the data that the
 * application stored for the connection. */
typedef RuntimeObject* (*KOVAConnect)(const void* data, int32_t length);
QZ_EXPORT void RegisterDataSource(const char* engine, KOVAConnect connect);

QZ_EXPORT void RegisterDataSourceInterface(void* first, void* second); /* these two do nothing */
QZ_EXPORT void DesignAddDataSource(void* first, void* second);

/* ---- Texts ---- */

QZ_EXPORT stringStorage* KOVABuildString(const char* bytes, int32_t length); /* a copy, labelled kEncodingUnknown */
QZ_EXPORT stringStorage* KOVALockString(stringStorage* text);                /* adds a reference; answers the text */
QZ_EXPORT void KOVAUnlockString(stringStorage* text);

/* Views into the text, valid while somebody holds it; never null. The second begins with a length byte. */
QZ_EXPORT const char* StringGetCString(stringStorage* text);
QZ_EXPORT const unsigned char* StringGetPString(stringStorage* text);

/* Codes of encodings are in strings/KOVAstring.h, kEncodingUTF8 and so on, and as constants in strings/charsets.h.
 * Setting one leaves the bytes as they are. */
QZ_EXPORT uint32_t KOVAGetStringEncoding(stringStorage* text);
QZ_EXPORT void KOVASetStringEncoding(stringStorage* text, uint32_t encoding);
QZ_EXPORT stringStorage* KOVAConvertString(stringStorage* text, uint32_t encoding); /* a new text */
QZ_EXPORT uint32_t KOVAGetFontEncoding(const char* font);

/* Captions mark a letter by "&". `strip` 1 leaves the marks out. The caller releases the CFString by UnlockCFString.
 * The other one fills 256 bytes: a length, then the text in the system's encoding. */
QZ_EXPORT CFStringRef KOVAGetStringCFString(stringStorage* text, uint8_t strip);
QZ_EXPORT void KOVAGetStringSystemStr(stringStorage* text, uint8_t strip, unsigned char* buffer);
QZ_EXPORT void KOVAStripAmpersands(stringStorage** text); /* puts a new text into the variable, and releases the old */

/* ---- Objects and classes ---- */

QZ_EXPORT RuntimeObject* KOVALockObject(RuntimeObject* object); /* adds a reference; answers the object */
QZ_EXPORT void KOVAUnlockObject(RuntimeObject* object);
QZ_EXPORT RuntimeObject* PluginNewInstance(const char* className); /* null: there is no such class */
QZ_EXPORT RuntimeObject* PluginNewOfSameClass(RuntimeObject* object);

/* A class by its name, or null; not counted. Those of the library and of plug-ins come before one of the application
 * that is called the same, here and for PluginNewInstance. Its name for the resolver is "pluginObjectType".
 * "CreateInstance" there is RuntimeNewObject, which makes an object of it. */
QZ_EXPORT RuntimeClass* PluginGetClassRef(const char* className);

/* The application's handler of an event, or null: it has none. `event` is what the library wrote into the event's
 * record. Cast the handler to its own signature, as KOVAeventInstance has it. Both names do the same. */
QZ_EXPORT RuntimeFunction GetEventInstance(RuntimeObject* object, void* event);
QZ_EXPORT RuntimeFunction GetEventInstancePPC(RuntimeObject* object, void* event);

/* The object's method for one of an interface; it takes the object first. Null: the object has no such interface. Of
 * several with that name it is the one that was registered last; KOVALoadObjectMethod (below) tells them apart. */
QZ_EXPORT RuntimeFunction GetInterfaceRoutine(RuntimeObject* object, const char* interfaceName, const char* method);

/* ---- Members of any class ---- */

/* Methods, from 0, with declarations such as "Function Value(param0 As Foo, ByRef param1 As String) As Int32"; the
 * first parameter is the object. Properties, such as "Count As Int32" or "Cells(,) As String", with the parameter for
 * their accessors. 0: there is none of that number.
 *
 * Pointers to results may be null. The text goes into a variable that holds null or a text, which is released. */
QZ_EXPORT int32_t KOVACountClassMethods(RuntimeClass* itsClass);
QZ_EXPORT uint8_t KOVAGetClassMethod(RuntimeClass* itsClass, int32_t index, RuntimeFunction* function,
                                     stringStorage** declaration);
QZ_EXPORT int32_t KOVACountClassProperties(RuntimeClass* itsClass);
QZ_EXPORT uint8_t KOVAGetClassProperty(RuntimeClass* itsClass, int32_t index, RuntimeFunction* getter,
                                       RuntimeFunction* setter, intptr_t* parameter, stringStorage** declaration);

/* The function behind "Value() As Integer" of an object, or behind a global function of the language or of a plug-in.
 * Names of parameters don't matter, types do, also those of optional ones: name each, and pass it. A ParamArray of a
 * global one is an array: "Max(a As Double, b As Double, more() As Double) As Double". Null: there is none. */
QZ_EXPORT RuntimeFunction KOVALoadObjectMethod(RuntimeObject* object, const char* declaration);
QZ_EXPORT RuntimeFunction KOVALoadGlobalMethod(void* ignored, const char* declaration);

/* Properties by name. They answer 1 when there is such a property and it has a fitting type: any number goes with any
 * other (a Currency is its ten-thousandths), text with text, objects with objects. What is no property is looked for
 * among the methods: Name() As Integer, Name(Assigns value As Integer). Variants also have "Value", "Type",
 * "IntegerValue" and so on. Text and objects come with a reference for the caller; what the variable held before isn't
 * released. */
QZ_EXPORT int32_t KOVAGetPropValueInt(RuntimeObject* object, const char* name, int32_t* value);
QZ_EXPORT int32_t KOVAGetPropValueUInt32(RuntimeObject* object, const char* name, uint32_t* value);
QZ_EXPORT int32_t KOVAGetPropValueInt64(RuntimeObject* object, const char* name, int64_t* value);
QZ_EXPORT int32_t KOVAGetPropValueUInt64(RuntimeObject* object, const char* name, uint64_t* value);
QZ_EXPORT int32_t KOVAGetPropValueInt16(RuntimeObject* object, const char* name, int16_t* value);
QZ_EXPORT int32_t KOVAGetPropValueUInt16(RuntimeObject* object, const char* name, uint16_t* value);
QZ_EXPORT int32_t KOVAGetPropValueInt8(RuntimeObject* object, const char* name, int8_t* value);
QZ_EXPORT int32_t KOVAGetPropValueUInt8(RuntimeObject* object, const char* name, uint8_t* value); /* or a Boolean */
QZ_EXPORT int32_t KOVAGetPropValueSingle(RuntimeObject* object, const char* name, float* value);
QZ_EXPORT int32_t KOVAGetPropValueDouble(RuntimeObject* object, const char* name, double* value);
QZ_EXPORT int32_t KOVAGetPropValueString(RuntimeObject* object, const char* name, stringStorage** value);
QZ_EXPORT int32_t KOVAGetPropValueObject(RuntimeObject* object, const char* name, RuntimeObject** value);

QZ_EXPORT int32_t KOVASetPropValueInt(RuntimeObject* object, const char* name, int32_t value);
QZ_EXPORT int32_t KOVASetPropValueUInt32(RuntimeObject* object, const char* name, uint32_t value);
QZ_EXPORT int32_t KOVASetPropValueInt64(RuntimeObject* object, const char* name, int64_t value);
QZ_EXPORT int32_t KOVASetPropValueUInt64(RuntimeObject* object, const char* name, uint64_t value);
QZ_EXPORT int32_t KOVASetPropValueInt16(RuntimeObject* object, const char* name, int16_t value);
QZ_EXPORT int32_t KOVASetPropValueUInt16(RuntimeObject* object, const char* name, uint16_t value);
QZ_EXPORT int32_t KOVASetPropValueInt8(RuntimeObject* object, const char* name, int8_t value);
QZ_EXPORT int32_t KOVASetPropValueUInt8(RuntimeObject* object, const char* name, uint8_t value); /* or a Boolean */
QZ_EXPORT int32_t KOVASetPropValueSingle(RuntimeObject* object, const char* name, float value);
QZ_EXPORT int32_t KOVASetPropValueDouble(RuntimeObject* object, const char* name, double value);
QZ_EXPORT int32_t KOVASetPropValueString(RuntimeObject* object, const char* name, stringStorage* value);
QZ_EXPORT int32_t KOVASetPropValueObject(RuntimeObject* object, const char* name, RuntimeObject* value);

/* The worker behind KOVAGetClassMethod, for an entry of a class's table. `skipFirst` 1 leaves the object out of the
 * parameters. */
QZ_EXPORT uint8_t GetMethodInfo(const RuntimeEntry* entry, RuntimeFunction* function, stringStorage** declaration,
                                stringStorage** name, uint8_t skipFirst);

/* ---- The running application ---- */

QZ_EXPORT double KOVAGetMTVersion(void);         /* 2006.04 */
QZ_EXPORT uint8_t KOVAinRuntime(void);           /* 1 */
QZ_EXPORT uint8_t KOVAInDebugMode(void);         /* it is a debug build */
QZ_EXPORT void* KOVAGetCommandLineForUnix(void); /* null */

/* The lowest address that the running thread's stack may reach before StackOverflowException. Setting it changes only
 * what is answered; KOVAInitStackChecker sets the limit itself, `size` bytes below `top`, or below here for null. */
QZ_EXPORT void* KOVAGetStackLimit(void);
QZ_EXPORT void KOVASetStackLimit(void* limit);
QZ_EXPORT void KOVAInitStackChecker(int32_t size, void* top);

QZ_EXPORT void** getA4stackReference(void); /* a word that all plug-ins share, and that nobody else uses */
QZ_EXPORT void* KOVAQDGlobals(void);        /* null */

/* What a new control begins with. Texts come with a reference for the caller. */
QZ_EXPORT stringStorage* PluginDefaultControlFont(void);
QZ_EXPORT stringStorage* PluginDefaultControlCaption(void);
QZ_EXPORT int32_t PluginDefaultControlFontSize(void);
QZ_EXPORT stringStorage* PluginInterpretConstantValue(stringStorage* value); /* the same text, with a reference */

#ifdef __cplusplus
}
#endif
