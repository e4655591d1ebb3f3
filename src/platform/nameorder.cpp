/*
 * Turns a name into a sort key with an ICU collator, so that names can be ordered by comparing
 * bytes. The constructor opens the collator and sets it up for one kind of order, KeyOf reads it,
 * and the destructor closes it. Without a collator, the name is its own key.
 */
#include "platform/nameorder.h"

#include <unicode/ucol.h>
#include <unicode/unistr.h>

#include "platform/locale.h"

namespace qz {
NameOrder::NameOrder(Kind kind) : kind_(kind) {
  UErrorCode error = U_ZERO_ERROR;
  collator_ = ucol_open(kind == kForUsers ? UserLocaleName("LC_COLLATE").c_str() : "", &error);  // "": the root
  if (!collator_) return;
  if (kind == kForUsers)
    ucol_setAttribute(collator_, UCOL_NUMERIC_COLLATION, UCOL_ON, &error);
  else
    ucol_setStrength(collator_, UCOL_PRIMARY);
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
  // ICU tells the size it needs even if the key doesn't fit: a 3-byte name gets 28 bytes, and if
  // 40 are needed, the buffer grows to 40 and is filled again.
  const size_t size = fill();
  const bool fits = size <= key.size();
  key.resize(size);
  if (!fits) fill();
  return kind_ == kForPrograms ? key.append(name) : key;  // which ends with a zero byte
}

const NameOrder& OrderOfItems() {
  static const auto& order = *new NameOrder(NameOrder::kForPrograms);
  return order;
}
}  // namespace qz
