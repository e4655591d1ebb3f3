/*
 * Exports reference counting and joining of texts as plain functions. Arguments are borrowed; a
 * returned text carries a reference that the caller must release.
 */
#include "qzruntime/strings/RuntimeStringFoundation.h"

#include "strings/KOVAstring.h"

namespace qz {
QZ_EXPORT stringStorage* RuntimeLockString(stringStorage* text) { return AddReference(text); }
QZ_EXPORT void RuntimeUnlockString(stringStorage* text) { RemoveReference(text); }

QZ_EXPORT void RuntimeLockUnlockStrings(stringStorage* added, stringStorage* released) {
  // Adding comes first, so that a text passed as both never drops to zero in between.
  AddReference(added);
  RemoveReference(released);
}

QZ_EXPORT stringStorage* RuntimeAddString(stringStorage* first, stringStorage* second) {
  return AddTexts(first, second);
}

QZ_EXPORT stringStorage* RuntimeGetStructureContents(const void* address, int32_t length) {
  if (!address || length <= 0) return nullptr;
  return string({static_cast<const char*>(address), static_cast<size_t>(length)}, kUnknownEncoding).Detach();
}
}  // namespace qz
