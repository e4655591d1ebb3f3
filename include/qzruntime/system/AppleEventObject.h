/* Requests between applications: one builds an AppleEvent, sends it and reads the reply; the other one's
 * HandleAppleEvent gets it (see ui/application.h).
 *
 *   RuntimeObject* event = newAppleEventObject(class, id, target);     "core" "getd", to the application "Lgr2"
 *   appleEventSetIntParam(event, keyword, 7);
 *   if (appleEventSend(event)) answer = appleEventReplyStringGetter(event, 0);
 *
 * Keywords, types and other codes are texts of four letters. Fewer are filled up with zero bytes, the empty text is
 * "????". Nothing here raises: what is missing, or can't be read as what is asked for, is 0, False, "" or Nil.
 */
#pragma once
#include "qzruntime/abi.h"

/* To the application with that creator code; without one, to the program itself. */
QZ_EXPORT RuntimeObject* newAppleEventObject(stringStorage* eventClass, stringStorage* eventID, stringStorage* target);

/* Waits for the reply, for as long as the property Timeout says: seconds, or one of these. Nothing else of the
 * program runs meanwhile, except HandleAppleEvent for what the other one asks back: it couldn't answer before. 0:
 * nobody is there, nobody handled the event, the time is up, or the event or its reply is longer than 64 MB. */
enum { kTimeoutDefault = -1 /* a minute */, kTimeoutNever = -2 };
QZ_EXPORT uint8_t appleEventSend(RuntimeObject* event);

/* ---- Parameters of an AppleEvent, items of an AppleEventRecord ---- */

QZ_EXPORT int32_t appleEventGetIntParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT double appleEventGetSingleParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT double appleEventGetDoubleParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT uint8_t appleEventGetBooleanParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT stringStorage* appleEventGetStringParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT stringStorage* appleEventGetMacTypeParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT stringStorage* appleEventGetEnumeratedParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT RuntimeObject* appleEventGetFolderItemParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT RuntimeObject* appleEventGetDescListParam(RuntimeObject* event, stringStorage* keyword);
QZ_EXPORT RuntimeObject* appleEventGetDescParam(RuntimeObject* event, stringStorage* keyword); /* an object specifier */
QZ_EXPORT RuntimeObject* appleEventGetRecordParam(RuntimeObject* event, stringStorage* keyword);

/* Each replaces what the keyword had. Objects are copied; Nil changes nothing. */
QZ_EXPORT void appleEventSetIntParam(RuntimeObject* event, stringStorage* keyword, int32_t value);
QZ_EXPORT void appleEventSetSingleParam(RuntimeObject* event, stringStorage* keyword, double value);
QZ_EXPORT void appleEventSetDoubleParam(RuntimeObject* event, stringStorage* keyword, double value);
QZ_EXPORT void appleEventSetBooleanParam(RuntimeObject* event, stringStorage* keyword, uint8_t value);
QZ_EXPORT void appleEventSetStringParam(RuntimeObject* event, stringStorage* keyword, stringStorage* value);
QZ_EXPORT void appleEventSetMacTypeParam(RuntimeObject* event, stringStorage* keyword, stringStorage* value);
QZ_EXPORT void appleEventSetEnumeratedParam(RuntimeObject* event, stringStorage* keyword, stringStorage* value);
QZ_EXPORT void appleEventSetFolderItemParam(RuntimeObject* event, stringStorage* keyword, RuntimeObject* value);
QZ_EXPORT void appleEventSetDescParam(RuntimeObject* event, stringStorage* keyword, RuntimeObject* value);
QZ_EXPORT void appleEventSetNullParam(RuntimeObject* event, stringStorage* keyword);

/* ---- The reply's direct object ----
 * An event that was sent has a reply once that has succeeded; one that HandleAppleEvent gets has it until the handler
 * returns, and the sender receives what is put there. */

QZ_EXPORT stringStorage* appleEventReplyStringGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplyStringSetter(RuntimeObject* event, intptr_t parameter, stringStorage* value);
QZ_EXPORT uint8_t appleEventReplyBooleanGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplyBooleanSetter(RuntimeObject* event, intptr_t parameter, uint8_t value);
QZ_EXPORT int32_t appleEventReplyIntegerGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplyIntegerSetter(RuntimeObject* event, intptr_t parameter, int32_t value);
enum { kReplyEnumerated = 0x656E756D /* 'enum' */, kReplyMacType = 0x74797065 /* 'type' */ };
QZ_EXPORT stringStorage* appleEventReply4CharCodeGetter(RuntimeObject* event, intptr_t type);
QZ_EXPORT void appleEventReply4CharCodeSetter(RuntimeObject* event, intptr_t type, stringStorage* value);
QZ_EXPORT double appleEventReplySingleGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplySingleSetter(RuntimeObject* event, intptr_t parameter, double value);
QZ_EXPORT double appleEventReplyDoubleGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplyDoubleSetter(RuntimeObject* event, intptr_t parameter, double value);
QZ_EXPORT RuntimeObject* appleEventReplyFolderItemGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT void appleEventReplyFolderItemSetter(RuntimeObject* event, intptr_t parameter, RuntimeObject* value);
QZ_EXPORT RuntimeObject* appleEventReplyObjSpecGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT RuntimeObject* appleEventReplyDescListGetter(RuntimeObject* event, intptr_t parameter);
QZ_EXPORT RuntimeObject* appleEventReplyRecordGetter(RuntimeObject* event, intptr_t parameter);
/* A copy of an object specifier, a list or a record. */
QZ_EXPORT void appleEventReplyObjSpecSetter(RuntimeObject* event, intptr_t parameter, RuntimeObject* value);

/* A number by which the library knows the event or its reply; 0: there is none. */
enum { kPtrOfEvent = 0, kPtrOfReply = 1 };
QZ_EXPORT int32_t appleEventPtrGetter(RuntimeObject* event, intptr_t selector);

/* ---- AppleEventDescList: items from 1 ---- */

QZ_EXPORT int32_t appleEventDescListCount(RuntimeObject* list, intptr_t parameter);
QZ_EXPORT int32_t appleEventDescListGetIntItem(RuntimeObject* list, int32_t index);
QZ_EXPORT stringStorage* appleEventDescListGetStrItem(RuntimeObject* list, int32_t index); /* its first 2,048 bytes */
QZ_EXPORT RuntimeObject* appleEventDescListGetFolderItemItem(RuntimeObject* list, int32_t index);
QZ_EXPORT RuntimeObject* appleEventDescListGetRecordItem(RuntimeObject* list, int32_t index);
QZ_EXPORT uint8_t appleEventDescListGetBooleanItem(RuntimeObject* list, int32_t index);
QZ_EXPORT RuntimeObject* appleEventDescListGetDescListItem(RuntimeObject* list, int32_t index);
QZ_EXPORT RuntimeObject* appleEventDescListGetObjSpecItem(RuntimeObject* list, int32_t index);
QZ_EXPORT void appleEventDescListAppendInteger(RuntimeObject* list, int32_t value);
QZ_EXPORT void appleEventDescListAppendString(RuntimeObject* list, stringStorage* value);
QZ_EXPORT void appleEventDescListAppendFolderItem(RuntimeObject* list, RuntimeObject* value);
QZ_EXPORT void appleEventDescListAppendBoolean(RuntimeObject* list, uint8_t value);
/* A copy of a record, a list or an object specifier. */
QZ_EXPORT void appleEventDescListAppendRecord(RuntimeObject* list, RuntimeObject* value);

/* ---- AppleEventObjectSpecifier: names things inside another application ----
 * The container is an object specifier too; Nil is the application itself. */

QZ_EXPORT RuntimeObject* getNamedObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                  stringStorage* name);
QZ_EXPORT RuntimeObject* getUniqueIDObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                     stringStorage* name);
QZ_EXPORT RuntimeObject* getIndexedObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                    int32_t index);
QZ_EXPORT RuntimeObject* getOrdinalObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                    stringStorage* ordinal); /* "firs", "last", "all " and others */
QZ_EXPORT RuntimeObject* getPropertyObjectDescriptor(RuntimeObject* container, stringStorage* name);
QZ_EXPORT RuntimeObject* getTestObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                 RuntimeObject* comparison); /* Nil without a comparison */
QZ_EXPORT RuntimeObject* getRangeObjectDescriptor(stringStorage* desiredClass, RuntimeObject* container,
                                                  RuntimeObject* start, RuntimeObject* end);
/* For the test above: whether a field of each element and the value compare so. */
QZ_EXPORT RuntimeObject* getStringComparisonObjectDescriptor(stringStorage* comparisonKey,
                                                             stringStorage* comparisonForm, stringStorage* field,
                                                             stringStorage* value);

/* ---- AppleEventTarget: a program of another computer, which this system doesn't reach. All is False, "" or Nil ----
 */

QZ_EXPORT RuntimeObject* getAppleEventTarget(stringStorage* prompt, stringStorage* listLabel);
QZ_EXPORT RuntimeObject* newAppleEventTarget(stringStorage* name, stringStorage* computer, stringStorage* zone,
                                             stringStorage* portType);
QZ_EXPORT uint8_t aeTargetRemoteGetter(RuntimeObject* target, intptr_t parameter);
QZ_EXPORT stringStorage* aeTargetNameGetter(RuntimeObject* target, intptr_t parameter);
QZ_EXPORT stringStorage* aeTargetZoneGetter(RuntimeObject* target, intptr_t parameter);
QZ_EXPORT stringStorage* aeTargetComputerGetter(RuntimeObject* target, intptr_t parameter);
QZ_EXPORT stringStorage* aeTargetPortTypeGetter(RuntimeObject* target, intptr_t parameter);
QZ_EXPORT RuntimeObject* aeTargetNewAppleEvent(RuntimeObject* target, stringStorage* eventClass,
                                               stringStorage* eventID);

/* ---- For plug-ins. An AEDesc* is only good for these functions. Objects of another class count as Nil ---- */

/* An object with that descriptor: its contents move there with `give` 1, which leaves it empty, or else are copied. */
QZ_EXPORT RuntimeObject* KOVABuildAppleEvent(void* descriptor, uint8_t give);
QZ_EXPORT RuntimeObject* KOVABuildAEDescList(void* descriptor, uint8_t give);
QZ_EXPORT RuntimeObject* KOVABuildAEObjSpecifier(void* descriptor, uint8_t give);
/* The object's own, while it lives. An event has a reply while it is handled, and once it has been sent. */
QZ_EXPORT void* KOVAAccessAppleEvent(RuntimeObject* object);
QZ_EXPORT void* KOVAAccessAppleEventReply(RuntimeObject* event);

QZ_EXPORT void appleEventDestructor(RuntimeObject* event);
QZ_EXPORT void appleEventRecordConstructor(RuntimeObject* record);
QZ_EXPORT void appleEventDescListConstructor(RuntimeObject* list);
QZ_EXPORT void appleEventItemDestructor(RuntimeObject* item); /* of a list or an object specifier */
