// COUNT, AVG, SUM, MIN and MAX over groups of rows. MIN and MAX find a value of any type, by the order of ORDER BY,
// and null where there is none.
#pragma once
#include "database/RowStore.h"
#include "database/SQLParser.h"

namespace qz::database {
// A row for each value of the first key, in its order; without a key, one for all rows, if there are any. Columns that
// aren't computed are those of the group's first row in the order of the keys. Null: see SortRows.
std::unique_ptr<RowStore> GroupRows(RecordSet& source, const std::vector<Aggregate>& columns, const SortKeys& keys,
                                    int32_t& error);
}  // namespace qz::database
