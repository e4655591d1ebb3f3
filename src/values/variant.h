// Variants, for the library's own code. See the public header too.
#pragma once
#include <bit>

#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* VariantClass();  // the declared type; its members run on whatever object the Variant holds

// The boxes.
ObjectDefinition* VariantInt32Class();
ObjectDefinition* VariantUInt32Class();
ObjectDefinition* VariantInt64Class();
ObjectDefinition* VariantUInt64Class();
ObjectDefinition* VariantSingleClass();
ObjectDefinition* VariantDoubleClass();
ObjectDefinition* VariantCurrencyClass();
ObjectDefinition* VariantStringClass();
ObjectDefinition* VariantBooleanClass();
ObjectDefinition* VariantColorClass();

// The hash of a value by its bits.
inline uint32_t HashWords(uint32_t word) { return std::rotl(word, 16); }
inline uint32_t HashWords(uint64_t words) {
  return HashWords(static_cast<uint32_t>(words >> 32)) ^ static_cast<uint32_t>(words);
}
}  // namespace qz
