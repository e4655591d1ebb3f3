/* Permissions: who may do what with a file, as the bits of its mode. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void PermissionsInitializer(RuntimeObject* permissions); /* nobody may do anything */
QZ_EXPORT void PermissionsCtor(RuntimeObject* permissions, int32_t bits);

/* The properties, each with its bits as the parameter; a sum asks for all of them. */
enum {
  kOthersExecute = 01,
  kOthersWrite = 02,
  kOthersRead = 04,
  kGroupExecute = 010,
  kGroupWrite = 020,
  kGroupRead = 040,
  kOwnerExecute = 0100,
  kOwnerWrite = 0200,
  kOwnerRead = 0400,
  kStickyBit = 01000,
  kGidBit = 02000,
  kUidBit = 04000
};
QZ_EXPORT uint8_t PermissionsGetter(RuntimeObject* permissions, intptr_t mask);
QZ_EXPORT void PermissionsSetter(RuntimeObject* permissions, intptr_t mask, uint8_t allowed);
