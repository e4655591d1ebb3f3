/* AppleEventTemplate: the parameters of an event as text, with places that the program fills.
 *
 * The text is the one field that compiled code writes itself, with a reference of its own, when it makes the object. It
 * stands right behind the object's head:
 *
 *   *(stringStorage**)(template + 1) = text;
 *
 * Each line has a keyword, a type and a value:
 *
 *   ---- TEXT "Hello"             text; under other types than "TEXT" and "utxt" just its bytes
 *   size QDpt <20,40>             two numbers of 16 bits
 *   kind type 'TEXT'              a code
 *   numb long #3                  a number; "shor" has 16 bits
 *   what TEXT $name               what StringParam, IntegerParam or FolderItemParam set for the name; or nothing
 *   data tdta $BINARY             bytes in capital hexadecimal digits, up to a line $END
 *   info reco {                   a record, up to a line }
 *   none null                     the type without data
 */
#pragma once
#include "qzruntime/abi.h"

/* A name has one value: setting another one, of any type, replaces it. Its case doesn't matter. */
QZ_EXPORT void aeTemplateSetIntParam(RuntimeObject* object, stringStorage* name, int32_t value);
QZ_EXPORT void aeTemplateSetStringParam(RuntimeObject* object, stringStorage* name, stringStorage* value);
QZ_EXPORT void aeTemplateSetFolderItemParam(RuntimeObject* object, stringStorage* name, RuntimeObject* value);

/* Puts all that into an AppleEvent or an AppleEventRecord. Nil changes nothing. */
QZ_EXPORT void appleEventLoadFromTemplate(RuntimeObject* event, RuntimeObject* object);

QZ_EXPORT void appleEventTemplateDestructor(RuntimeObject* object);
