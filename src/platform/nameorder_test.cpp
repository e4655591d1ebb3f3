#include "platform/nameorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "support/Environment.h"

namespace qz {
namespace {
TEST(NameOrder, IsThatOfPeople) {
  struct {
    const char* locale;
    std::vector<std::string> names;
  } cases[] = {{"C", {"bill 2", "Bill 9", "bill 10", "bill 10a", "Böhm", "bone", "Émile", "Zoe", "\xFF"}},
               {"de_DE", {"Arzt", "Ärzte", "Zebra"}},
               {"sv_SE", {"Arzt", "Zebra", "Ärzte"}}};
  for (auto& c : cases) {
    Environment user("LC_ALL", c.locale);
    const NameOrder order;
    std::vector<std::string> sorted = c.names;
    std::ranges::sort(sorted, std::greater());
    std::ranges::sort(sorted, {}, [&](const std::string& name) { return order.KeyOf(name); });
    EXPECT_EQ(sorted, c.names) << c.locale;
  }
}
}  // namespace
}  // namespace qz
