#include "system/RegistryItem.h"

#include "qzruntime/system/RegistryItem.h"
#include "runtime/ObjectModel/ExceptionClasses.h"

namespace qz {
ObjectDefinition* RegistryItemClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "RegistryItem",
       .objectSize = sizeof(RuntimeObject),
       .finalizer = Code<RegistryItemDestructor>(),
       .properties = {Property<RegistryParentGetter>("Parent As RegistryItem"),
                      Property<RegistryItemKeyCountGetter>("KeyCount As Integer"),
                      Property<RegistryItemFolderCountGetter>("FolderCount As Integer"),
                      Property<RegistryItemPathGetter>("Path As String")},
       .methods = {Method<RegistryItemPathCtor>("RegistryItem(Path As String, Create As Boolean = True)"),
                   Method<RegistryItemCopyCtor>("RegistryItem(Source As RegistryItem)"),
                   Method<RegistryItemAddFolder>("AddFolder(Name As String) As RegistryItem"),
                   Method<RegistryItemDelete>("Delete(Name As String)"),
                   Method<RegistryItemValueGetter, RegistryItemValueSetter>("Value(Name As String) As Variant"),
                   Method<RegistryItemNumValueGetter, RegistryItemNumValueSetter>("Value(Index As Integer) As Variant"),
                   Method<RegistryItemDefaultValueGetter, RegistryItemDefaultValueSetter>("DefaultValue() As Variant"),
                   Method<RegistryItemChild>("Child(Name As String) As RegistryItem"),
                   Method<RegistryItemItem>("Item(Index As Integer) As RegistryItem"),
                   Method<RegistryItemNameGetter>("Name(Index As Integer) As String"),
                   Method<RegistryItemKeyTypeGetter>("KeyType(Index As Integer) As Integer")},
       .entryPoints = {Code<GetIDERegistryKey>()}});
  return definition;
}

static Raised RaiseAccessError() { return RaiseExceptionClass(RegistryAccessErrorExceptionClass()); }
QZ_EXPORT RuntimeObject* RuntimeGetDefaultApplicationRegistryItem() { return RaiseAccessError(); }
QZ_EXPORT RuntimeObject* GetIDERegistryKey() { return RaiseAccessError(); }
QZ_EXPORT void RegistryItemPathCtor(RuntimeObject*, stringStorage*, uint8_t) { return void(RaiseAccessError()); }
QZ_EXPORT void RegistryItemCopyCtor(RuntimeObject*, RuntimeObject*) { return void(RaiseAccessError()); }
QZ_EXPORT void RegistryItemDestructor(RuntimeObject*) {}

QZ_EXPORT RuntimeObject* RegistryParentGetter(RuntimeObject*, intptr_t) { return nullptr; }
QZ_EXPORT int32_t RegistryItemKeyCountGetter(RuntimeObject*, intptr_t) { return -1; }
QZ_EXPORT int32_t RegistryItemFolderCountGetter(RuntimeObject*, intptr_t) { return -1; }
QZ_EXPORT stringStorage* RegistryItemPathGetter(RuntimeObject*, intptr_t) { return nullptr; }

QZ_EXPORT RuntimeObject* RegistryItemAddFolder(RuntimeObject*, stringStorage*) { return nullptr; }
QZ_EXPORT void RegistryItemDelete(RuntimeObject*, stringStorage*) {}
QZ_EXPORT RuntimeObject* RegistryItemValueGetter(RuntimeObject*, stringStorage*) { return nullptr; }
QZ_EXPORT void RegistryItemValueSetter(RuntimeObject*, stringStorage*, RuntimeObject*) {}
QZ_EXPORT RuntimeObject* RegistryItemNumValueGetter(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT void RegistryItemNumValueSetter(RuntimeObject*, int32_t, RuntimeObject*) {}
QZ_EXPORT RuntimeObject* RegistryItemDefaultValueGetter(RuntimeObject*) { return nullptr; }
QZ_EXPORT void RegistryItemDefaultValueSetter(RuntimeObject*, RuntimeObject*) {}
QZ_EXPORT RuntimeObject* RegistryItemChild(RuntimeObject*, stringStorage*) { return nullptr; }
QZ_EXPORT RuntimeObject* RegistryItemItem(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT stringStorage* RegistryItemNameGetter(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT int32_t RegistryItemKeyTypeGetter(RuntimeObject*, int32_t) { return -1; }
}  // namespace qz
