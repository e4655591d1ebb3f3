#include "listbox/SelectedRows.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace qz {
namespace {
TEST(SelectedRows, AgreeWithAPlainList) {
  std::mt19937 random(30);
  auto below = [&](size_t count) { return static_cast<int32_t>(random() % count); };
  std::vector<bool> plain(40);
  SelectedRows rows;
  for (int round = 0; round < 20000; ++round) {
    const int32_t at = below(plain.size() + 1);
    const int32_t count = std::min(below(6), static_cast<int32_t>(plain.size()) - at);
    const auto place = plain.begin() + at;
    const int action = below(12);
    if (action < 2 && plain.size() < 80) {
      rows.InsertRows(at, 3);
      plain.insert(place, 3, false);
    } else if (action < 4) {
      EXPECT_EQ(rows.RemoveRows(at, count), std::find(place, place + count, true) != place + count);
      plain.erase(place, place + count);
    } else if (action == 4 && round % 7 == 0) {
      rows.SetTo(at, count);
      plain.assign(plain.size(), false);
      std::fill_n(plain.begin() + at, count, true);
    } else if (at < static_cast<int32_t>(plain.size())) {
      plain[at] = action < 8;
      action < 8 ? rows.Add(at) : rows.Remove(at);
    }
    std::vector<int32_t> selected, walked;
    for (int32_t row = 0; row < static_cast<int32_t>(plain.size()); ++row) {
      ASSERT_EQ(rows.Has(row), plain[row]) << round;
      if (plain[row]) selected.push_back(row);
    }
    for (int32_t row = -1; (row = rows.Next(row)) >= 0;) walked.push_back(row);
    ASSERT_EQ(walked, selected) << round;
    ASSERT_EQ(rows.Count(), static_cast<int32_t>(selected.size()));
    ASSERT_EQ(rows.First(), selected.empty() ? -1 : selected.front());
    ASSERT_EQ(rows.Last(), selected.empty() ? -1 : selected.back());
  }
}
}  // namespace
}  // namespace qz
