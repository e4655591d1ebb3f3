// Names in the order in which people look them up.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct UCollator;

namespace qz {
class NameOrder {
 public:
  enum Kind : uint8_t {
    kForUsers,    // that of the locale which LC_ALL, LC_COLLATE or LANG names, and numbers by their value
    kForPrograms  // the same everywhere. Digits are letters; case and accents don't count, and bytes decide at last, so
                  // that no two names have one key
  };
  explicit NameOrder(Kind kind = kForUsers);
  ~NameOrder();
  NameOrder(const NameOrder&) = delete;
  NameOrder& operator=(const NameOrder&) = delete;

  std::string KeyOf(std::string_view name) const;  // keys, compared byte by byte, have the order of their names

 private:
  const Kind kind_;
  UCollator* collator_;  // null: there is none
};

const NameOrder& OrderOfItems();  // in a folder, for programs
}  // namespace qz
