#include "platform/nameorder.h"

#include <unicode/ucol.h>
#include <unicode/unistr.h>

#include "platform/locale.h"

namespace qz {
NameOrder::NameOrder() {
  UErrorCode error = U_ZERO_ERROR;
  collator_ = ucol_open(UserLocaleName("LC_COLLATE").c_str(), &error);
  if (collator_) ucol_setAttribute(collator_, UCOL_NUMERIC_COLLATION, UCOL_ON, &error);
}
NameOrder::~NameOrder() { ucol_close(collator_); }

std::string NameOrder::KeyOf(std::string_view name) const {
  if (!collator_) return std::string(name);
  const icu::UnicodeString units = icu::UnicodeString::fromUTF8(name);
  std::string key(4 * name.size() + 16, '\0');
  auto fill = [&] {
    return static_cast<size_t>(ucol_getSortKey(collator_, units.getBuffer(), units.length(),
                                               reinterpret_cast<uint8_t*>(key.data()),
                                               static_cast<int32_t>(key.size())));
  };
  const size_t size = fill();
  const bool fits = size <= key.size();
  key.resize(size);
  if (!fits) fill();
  return key;
}
}  // namespace qz
