// Names in the order in which people look them up: that of the locale which LC_ALL, LC_COLLATE or LANG names, and
// numbers by their value.
#pragma once
#include <string>
#include <string_view>

struct UCollator;

namespace qz {
class NameOrder {
 public:
  NameOrder();
  ~NameOrder();
  NameOrder(const NameOrder&) = delete;
  NameOrder& operator=(const NameOrder&) = delete;

  std::string KeyOf(std::string_view name) const;  // keys, compared byte by byte, have the order of their names

 private:
  UCollator* collator_;  // null: there is none
};
}  // namespace qz
