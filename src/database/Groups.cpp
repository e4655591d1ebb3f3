#include "database/Groups.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace qz::database {
namespace {
// Numbers are added in ten-thousandths: there amounts are whole, and three times 19.99 is 59.97 to the last digit.
constexpr int kUnit = 10'000;
long double UnitsIn(double number) {
  const double whole = std::round(number * kUnit);
  return whole / kUnit == number ? whole : static_cast<long double>(number) * kUnit;
}
double NumberFrom(long double units) {
  const auto whole = static_cast<double>(units);
  return whole == units ? whole / kUnit : static_cast<double>(units / kUnit);
}

struct Result {
  long double units = 0;
  double number = 0;  // the sum or average
  uint8_t type = kDBNull;
  std::string data;  // with its type, the lowest or highest value
};
bool IsValue(Aggregate aggregate) { return aggregate == Aggregate::kMinimum || aggregate == Aggregate::kMaximum; }

struct Group {
  std::string first;  // of its rows
  int32_t count = 0;
  std::vector<Result> results;
  size_t other;  // the next group whose key has the same hash
};
constexpr size_t kNone = ~size_t{0};

class Groups {
 public:
  Groups(const std::vector<Aggregate>& columns, const SortKeys& keys) : columns_(columns), keys_(keys) {
    for (int32_t i = 0; i < std::ssize(columns); ++i)
      if (columns[static_cast<size_t>(i)] == Aggregate::kNone && (keys.empty() || i != keys[0].column))
        showsFirst_ = true;
  }

  void Add(RowView row) {
    width_ = row.size();
    Group& group = Find(row);
    if (group.count++ == 0 || (showsFirst_ && CompareRows(row, FirstOf(group), keys_) < 0)) group.first = row.bytes();
    for (size_t i = 0; i < columns_.size(); ++i)
      if (columns_[i] != Aggregate::kNone && columns_[i] != Aggregate::kCount)
        Include(columns_[i], row[static_cast<int32_t>(i)], group.count, group.results[i]);
  }

  std::unique_ptr<RowStore> Finish(int32_t& error) const {
    std::vector<size_t> order(groups_.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](size_t a, size_t b) { return CompareRows(FirstOf(groups_[a]), FirstOf(groups_[b]), keys_) < 0; });
    auto made = std::make_unique<RowStore>(static_cast<int32_t>(columns_.size()));
    RowBuilder builder(static_cast<int32_t>(columns_.size()));
    for (size_t each : order) {
      const Group& group = groups_[each];
      builder.Clear();
      for (size_t i = 0; i < columns_.size(); ++i) builder.Add(ValueOf(group, i));
      if (made->Add(builder.row())) continue;
      error = made->error;
      return nullptr;
    }
    return made;
  }

 private:
  RowView FirstOf(const Group& group) const { return {group.first.data(), width_}; }

  Group& Find(RowView row) {
    size_t* place = &all_;
    if (!keys_.empty()) {
      Value key = row[keys_[0].column];
      place = &byHash_.try_emplace(HashOf(key), kNone).first->second;
      for (size_t at = *place; at != kNone; at = groups_[at].other)
        if (CompareValues(FirstOf(groups_[at])[keys_[0].column], key) == 0) return groups_[at];
    } else if (all_ != kNone) {
      return groups_[all_];
    }
    groups_.push_back({{}, 0, std::vector<Result>(columns_.size()), *place});
    *place = groups_.size() - 1;
    return groups_.back();
  }

  // Values without an amount count in an average, and change nothing else.
  static void Include(Aggregate aggregate, const Value& value, int32_t count, Result& result) {
    if (IsValue(aggregate)) {
      if (value.type == kDBNull) return;
      const int order = CompareValues(value, {result.type, result.data});
      if (result.type != kDBNull && (aggregate == Aggregate::kMinimum ? order >= 0 : order <= 0)) return;
      result.type = value.type;
      result.data = value.data;
    } else if (IsNumber(value)) {
      const long double units = UnitsIn(DoubleIn(value));
      result.units = aggregate == Aggregate::kSum ? result.units + units : ((count - 1) * result.units + units) / count;
      result.number = NumberFrom(result.units);
    }
  }

  Value ValueOf(const Group& group, size_t column) const {
    auto bytes = [](const auto& number) {
      return std::string_view(reinterpret_cast<const char*>(&number), sizeof number);
    };
    if (columns_[column] == Aggregate::kNone) return FirstOf(group)[static_cast<int32_t>(column)];
    if (columns_[column] == Aggregate::kCount) return {kDBInteger, bytes(group.count)};
    const Result& result = group.results[column];
    return IsValue(columns_[column]) ? Value{result.type, result.data} : Value{kDBDouble, bytes(result.number)};
  }

  const std::vector<Aggregate>& columns_;
  const SortKeys& keys_;
  bool showsFirst_ = false;
  int32_t width_ = 0;  // columns of the rows
  std::vector<Group> groups_;
  std::unordered_map<uint64_t, size_t> byHash_;
  size_t all_ = kNone;  // the group without a key
};
}  // namespace

std::unique_ptr<RowStore> GroupRows(RecordSet& source, const std::vector<Aggregate>& columns, const SortKeys& keys,
                                    int32_t& error) {
  Groups groups(columns, keys);
  bool isRead = ForEachRow(source, [&](RowView row) {
    groups.Add(row);
    return true;
  });
  return isRead ? groups.Finish(error) : nullptr;
}
}  // namespace qz::database
