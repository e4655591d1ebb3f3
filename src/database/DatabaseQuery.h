// A SELECT as a source of rows for lists. See the public header too.
#pragma once
#include <string_view>

#include "qzruntime/database/DatabaseQuery.h"
#include "runtime/ObjectModel/Event.h"

namespace qz::database {
struct DatabaseQueryEvents {
  Event<void()> QueryComplete{"QueryComplete()"};
};
inline DatabaseQueryEvents DatabaseQueryHooks;

ObjectDefinition* DatabaseQueryClass();

// The parameter in place of each "%1", so that it stays one value or name, whatever it holds.
std::string WithParameter(std::string_view query, std::string_view parameter);
}  // namespace qz::database
