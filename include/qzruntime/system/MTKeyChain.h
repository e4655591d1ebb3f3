/* KeyChain and KeyChainItem: passwords in the user's own keychains, where other programs find them too.
 *
 * Only the desktop asks the user, to unlock a keychain or to create one; meanwhile the application waits. What fails
 * raises KeyChainException with one of the numbers below as its ErrorNumber. */
#pragma once
#include "qzruntime/abi.h"

enum {
  kKeyChainCanceled = -128,       /* the user refuses */
  kKeyChainNotAvailable = -25291, /* the desktop has no such service */
  kKeyChainNotFound = -25294,     /* there is no such keychain */
  kKeyChainInvalid = -25295,
  kKeyChainDuplicateItem = -25299, /* it has a password for that service and account already */
  kKeyChainItemNotFound = -25300,  /* it has none */
  kKeyChainNoDefault = -25307
};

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

/* Of an item that is stored, they read and change what the keychain has. The attributes: */
enum {
  kKeyChainDescription = 0x64657363, /* 'desc' */
  kKeyChainComment = 0x69636D74,     /* 'icmt' */
  kKeyChainLabel = 0x6C61626C,       /* 'labl' */
  kKeyChainServiceName = 0x73766365, /* 'svce' */
  kKeyChainAccountName = 0x61636374  /* 'acct' */
};
QZ_EXPORT stringStorage* KeyChainItemAttributeGetter(RuntimeObject* item, intptr_t attribute);
QZ_EXPORT void KeyChainItemAttributeSetter(RuntimeObject* item, intptr_t attribute, stringStorage* value);
QZ_EXPORT void KeyChainItemDelete(RuntimeObject* item); /* from its keychain */
QZ_EXPORT void KeyChainItemDestructor(RuntimeObject* item);
