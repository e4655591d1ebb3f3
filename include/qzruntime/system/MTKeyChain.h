/* KeyChain and KeyChainItem: passwords in the user's own keychains, where other programs find them too.
 *
 * Only the desktop asks the user, to unlock a keychain or to create one; meanwhile the application waits. What fails
 * raises KeyChainException with a number: -128 the user refuses, -25291 the desktop has no such service, -25294 there
 * is no such keychain, -25299 it has a password for that service and account already, -25300 it has none. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t systemGetKeyChainCount(RuntimeObject* system, intptr_t parameter);
QZ_EXPORT RuntimeObject* systemGetDefaultKeyChain(RuntimeObject* system, intptr_t parameter); /* or a new one */
QZ_EXPORT void systemSetDefaultKeyChain(RuntimeObject* system, intptr_t parameter, RuntimeObject* keyChain);

QZ_EXPORT void KeyChainConstructor(RuntimeObject* keyChain, int32_t index); /* from 0 */
QZ_EXPORT void KeyChainDestructor(RuntimeObject* keyChain);
QZ_EXPORT void KeyChainUnlock(RuntimeObject* keyChain, stringStorage* password); /* which isn't used */
QZ_EXPORT void KeyChainLock(RuntimeObject* keyChain, uint8_t lockAll);

/* For the item's ServiceName and AccountName. Its other texts are stored along. */
QZ_EXPORT void KeyChainAddPassword(RuntimeObject* keyChain, RuntimeObject* item, stringStorage* password);
/* Replaces the item by the one that was found. */
QZ_EXPORT stringStorage* KeyChainFindPassword(RuntimeObject* keyChain, RuntimeObject** item);

/* Of an item that is stored, they read and change what the keychain has. The attributes are four-letter codes: 'desc',
 * 'icmt', 'labl', 'svce' and 'acct'. */
QZ_EXPORT stringStorage* KeyChainItemAttributeGetter(RuntimeObject* item, intptr_t attribute);
QZ_EXPORT void KeyChainItemAttributeSetter(RuntimeObject* item, intptr_t attribute, stringStorage* value);
QZ_EXPORT void KeyChainItemDelete(RuntimeObject* item); /* from its keychain */
QZ_EXPORT void KeyChainItemDestructor(RuntimeObject* item);
