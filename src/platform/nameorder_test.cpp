/*
 * Sorts names by their keys under locales set through LC_ALL and expects the order in which the
 * lists are written. The order for users must follow the locale, the one for programs must not.
 */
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
    // Backwards first: a list already in order could pass even with keys that say nothing.
    std::ranges::sort(sorted, std::greater());
    std::ranges::sort(sorted, {}, [&](const std::string& name) { return order.KeyOf(name); });
    EXPECT_EQ(sorted, c.names) << c.locale;
  }
}

TEST(NameOrder, OfItemsIsTheSameForAll) {
  // RÉSUMÉ and Résumé are equal as letters, so bytes decide: after R and C3 comes 89 or A9.
  const std::vector<std::string> names = {".hidden", "apple",  "ärger",  "Beach",    "Beach 2", "IMG_10",
                                          "IMG_2",   "RÉSUMÉ", "Résumé", "resume 1", "Zoo",     "Жук"};
  for (const char* locale : {"C", "sv_SE"}) {
    Environment user("LC_ALL", locale);
    const NameOrder order(NameOrder::kForPrograms);
    std::vector<std::string> sorted = names;
    std::ranges::sort(sorted, {}, [&](const std::string& name) { return order.KeyOf(name); });
    EXPECT_EQ(sorted, names) << locale;
    EXPECT_NE(order.KeyOf("\xC3\xA9"), order.KeyOf("e\xCC\x81")) << "one letter, two names";
    // Neither is UTF-8: both become U+FFFD for the collator, and the appended name alone tells
    // them apart.
    EXPECT_NE(order.KeyOf("\xFE"), order.KeyOf("\xFF"));
  }
}
}  // namespace
}  // namespace qz
