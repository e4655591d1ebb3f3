// The Date class, for the library's own code: databases, files and variants. See its public header too.
#pragma once
#include "qzruntime/values/DateImp/DateCommon.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
ObjectDefinition* DateClass();  // a new Date is the current moment

// Today, unless year, month and day are all given.
Object ConstructDate(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second);

// "2004-03-07 09:05:00" and back; a date alone is its midnight. Other texts raise UnsupportedFormatException and make
// none.
Object dbDateToMTDate(const string& text);
Object ReadSQLDate(const string& text);  // the same without an exception
string MTDateToDBDate(RuntimeObject* date);
}  // namespace qz
