#include "qzruntime/files/FileIO/Permissions.h"

#include "files/FolderItem.h"

namespace qz {
namespace {
struct Permissions {
  RuntimeObject object;
  int32_t bits;
};
}  // namespace

ObjectDefinition* PermissionsClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Permissions",
              .objectSize = sizeof(Permissions),
              .initializer = Code<PermissionsInitializer>(),
              .properties = {Property<PermissionsGetter, PermissionsSetter>("StickyBit As Boolean", 01000),
                             Property<PermissionsGetter, PermissionsSetter>("GidBit As Boolean", 02000),
                             Property<PermissionsGetter, PermissionsSetter>("UidBit As Boolean", 04000),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerExecute As Boolean", 0100),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerWrite As Boolean", 0200),
                             Property<PermissionsGetter, PermissionsSetter>("OwnerRead As Boolean", 0400),
                             Property<PermissionsGetter, PermissionsSetter>("GroupExecute As Boolean", 010),
                             Property<PermissionsGetter, PermissionsSetter>("GroupWrite As Boolean", 020),
                             Property<PermissionsGetter, PermissionsSetter>("GroupRead As Boolean", 040),
                             Property<PermissionsGetter, PermissionsSetter>("OthersExecute As Boolean", 01),
                             Property<PermissionsGetter, PermissionsSetter>("OthersWrite As Boolean", 02),
                             Property<PermissionsGetter, PermissionsSetter>("OthersRead As Boolean", 04)},
              .methods = {Method<PermissionsCtor>("Constructor(perms As Integer)")}});
  return definition;
}

int32_t BitsOf(RuntimeObject* permissions) { return Instance<Permissions>(permissions)->bits; }

QZ_EXPORT void PermissionsInitializer(RuntimeObject* permissions) { PermissionsCtor(permissions, 0); }
QZ_EXPORT void PermissionsCtor(RuntimeObject* permissions, int32_t bits) {
  Instance<Permissions>(permissions)->bits = bits;
}

QZ_EXPORT uint8_t PermissionsGetter(RuntimeObject* permissions, intptr_t mask) {
  return (BitsOf(permissions) & mask) == mask;
}
QZ_EXPORT void PermissionsSetter(RuntimeObject* permissions, intptr_t mask, uint8_t allowed) {
  int32_t& bits = Instance<Permissions>(permissions)->bits;
  bits = static_cast<int32_t>(allowed ? bits | mask : bits & ~mask);
}
}  // namespace qz
