// The class of databases in one file.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz::database {
ObjectDefinition* KOVADatabaseClass();
}
