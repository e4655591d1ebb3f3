/* RegistryItem: a class of another platform, so that programs for both can be compiled. Here no item can be made: what
 * would make one raises RegistryAccessErrorException. Members answer Nil, "" or -1, or do nothing. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* RuntimeGetDefaultApplicationRegistryItem(void);
QZ_EXPORT RuntimeObject* GetIDERegistryKey(void);

QZ_EXPORT void RegistryItemPathCtor(RuntimeObject* item, stringStorage* path, uint8_t create);
QZ_EXPORT void RegistryItemCopyCtor(RuntimeObject* item, RuntimeObject* source);
QZ_EXPORT void RegistryItemDestructor(RuntimeObject* item);

QZ_EXPORT RuntimeObject* RegistryParentGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT int32_t RegistryItemKeyCountGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT int32_t RegistryItemFolderCountGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT stringStorage* RegistryItemPathGetter(RuntimeObject* item, intptr_t parameter);

QZ_EXPORT RuntimeObject* RegistryItemAddFolder(RuntimeObject* item, stringStorage* name);
QZ_EXPORT void RegistryItemDelete(RuntimeObject* item, stringStorage* name);
QZ_EXPORT RuntimeObject* RegistryItemValueGetter(RuntimeObject* item, stringStorage* name);
QZ_EXPORT void RegistryItemValueSetter(RuntimeObject* item, stringStorage* name, RuntimeObject* value);
QZ_EXPORT RuntimeObject* RegistryItemNumValueGetter(RuntimeObject* item, int32_t index);
QZ_EXPORT void RegistryItemNumValueSetter(RuntimeObject* item, int32_t index, RuntimeObject* value);
QZ_EXPORT RuntimeObject* RegistryItemDefaultValueGetter(RuntimeObject* item);
QZ_EXPORT void RegistryItemDefaultValueSetter(RuntimeObject* item, RuntimeObject* value);
QZ_EXPORT RuntimeObject* RegistryItemChild(RuntimeObject* item, stringStorage* name);
QZ_EXPORT RuntimeObject* RegistryItemItem(RuntimeObject* item, int32_t index);
QZ_EXPORT stringStorage* RegistryItemNameGetter(RuntimeObject* item, int32_t index);
QZ_EXPORT int32_t RegistryItemKeyTypeGetter(RuntimeObject* item, int32_t index);
