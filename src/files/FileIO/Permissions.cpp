/*
 * Defines the runtime's Permissions class, whose objects hold one integer of permission bits. Its
 * Boolean properties share one getter and one setter and differ in the mask they are registered
 * with. BitsOf gives other code the whole integer.
 */
#include "qzruntime/files/FileIO/Permissions.h"

#include "files/FolderItem.h"

namespace qz {
namespace {
struct Permissions {
  // The runtime's own part comes first, so the object's address is also that of the structure.
  RuntimeObject object;
  int32_t bits;
};
}  // namespace

ObjectDefinition* PermissionsClass() {
  // Defined on the first call; later calls return the same definition.
  static ObjectDefinition* const definition =
      Define({.name = "Permissions",
              .objectSize = sizeof(Permissions),
              .initializer = Code<PermissionsInitializer>(),
              .properties = {Property<PermissionsGetter, PermissionsSetter>("StickyBit As Boolean", kStickyBit),
                             Property<PermissionsGetter, PermissionsSetter>("GidBit As Boolean", kGidBit),
                             Property<PermissionsGetter, PermissionsSetter>("UidBit As Boolean", kUidBit),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerExecute As Boolean", kOwnerExecute),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerWrite As Boolean", kOwnerWrite),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerRead As Boolean", kOwnerRead),
                             Property<PermissionsGetter, PermissionsSetter>("GroupExecute As Boolean", kGroupExecute),
                             Property<PermissionsGetter, PermissionsSetter>("GroupWrite As Boolean", kGroupWrite),
                             Property<PermissionsGetter, PermissionsSetter>("GroupRead As Boolean", kGroupRead),
                             Property<PermissionsGetter, PermissionsSetter>("OthersExecute As Boolean", kOthersExecute),
                             Property<PermissionsGetter, PermissionsSetter>("OthersWrite As Boolean", kOthersWrite),
                             Property<PermissionsGetter, PermissionsSetter>("OthersRead As Boolean", kOthersRead)},
              .methods = {Method<PermissionsCtor>("Constructor(perms As Integer)")}});
  return definition;
}

int32_t BitsOf(RuntimeObject* permissions) { return Instance<Permissions>(permissions)->bits; }

// Starts with all bits off, so no property of a new object is true until something sets it.
QZ_EXPORT void PermissionsInitializer(RuntimeObject* permissions) { PermissionsCtor(permissions, 0); }
QZ_EXPORT void PermissionsCtor(RuntimeObject* permissions, int32_t bits) {
  // The integer is stored as given, including bits that have no property.
  Instance<Permissions>(permissions)->bits = bits;
}

QZ_EXPORT uint8_t PermissionsGetter(RuntimeObject* permissions, intptr_t mask) {
  // The comparison makes the result 1 or 0. Returned directly, a masked value such as 0x100 would
  // lose its bit in the 8-bit result and read as false. A mask of several bits needs them all:
  // with bits 6, mask 4 gives true and mask 5 false.
  return (BitsOf(permissions) & mask) == mask;
}
QZ_EXPORT void PermissionsSetter(RuntimeObject* permissions, intptr_t mask, uint8_t allowed) {
  int32_t& bits = Instance<Permissions>(permissions)->bits;
  // Bits outside the mask keep their values: 6 with mask 2 switched off becomes 4.
  bits = static_cast<int32_t>(allowed ? bits | mask : bits & ~mask);
}
}  // namespace qz
