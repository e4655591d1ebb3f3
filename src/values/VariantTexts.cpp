/*
 * Writes Variants as decimal, localized, binary, octal or hexadecimal text by converting the value
 * first and handing it to the writer for its type.
 */
#include "qzruntime/values/VariantTexts.h"

#include "qzruntime/strings/numbertexts.h"
#include "strings/numberformat.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
template <class Value>
stringStorage* Digits(RuntimeObject* variant, Value (*convert)(RuntimeObject*), stringStorage* (*write)(Value)) {
  // A conversion that raises leaves no value to write, so the caller gets null while the Watch
  // passes the exception on.
  Watch watch;
  Value value = convert(variant);
  return watch.raised() ? nullptr : write(value);
}
}  // namespace

QZ_EXPORT stringStorage* StringStrVariant(RuntimeObject* variant) { return VariantToString(variant); }
QZ_EXPORT stringStorage* runCStr(RuntimeObject* variant) {
  const int32_t type = VarType(variant);
  if (type == kVariantCurrency) return WithUsersSeparator(string::Adopt(VariantToString(variant))).Detach();
  if (type != kVariantSingle && type != kVariantDouble) return VariantToString(variant);
  return localizedDoubleStr(VariantToDouble(variant)).Detach();
}

QZ_EXPORT stringStorage* RuntimeBinVariant(RuntimeObject* variant) {
  return Digits(variant, VariantToInt64, RuntimeBinInt64);
}
QZ_EXPORT stringStorage* RuntimeOctVariant(RuntimeObject* variant) {
  return Digits(variant, VariantToInt64, RuntimeOctInt64);
}
QZ_EXPORT stringStorage* RuntimeHexVariant(RuntimeObject* variant) {
  // An Integer is written from its 32 bits, so that -1 is not first widened to 64; texts are read
  // as Int64. Other types, Double among them, give null.
  switch (VarType(variant)) {
    case kVariantInteger:
      return RuntimeHex(VariantToInt32(variant));
    case kVariantLong:
    case kVariantString:
      return RuntimeHexInt64(VariantToInt64(variant));
  }
  return nullptr;
}
}  // namespace qz
