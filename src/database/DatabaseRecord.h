// Rows that left their RecordSet. See the public header too.
#pragma once
#include "qzruntime/database/DatabaseRecord.h"
#include "qzruntime/database/engine.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz::database {
ObjectDefinition* DatabaseRecordClass();
ObjectDefinition* ScrollableCursorClass();

void SetBytes(RuntimeObject* record, stringStorage* name, const string& bytes);
recordColumn* ColumnsOf(RuntimeObject* record);  // the newest first; null: there are none
}  // namespace qz::database
