// The engine of databases in one file, as the database classes see it.
#pragma once
#include <string>

#include "qzruntime/database/engine.h"

namespace qz::database {
extern KOVAdbEngineDefinition fileEngine;
void ForgetError(dbDatabase* connection);

// Connections; null: the file can't be opened, or made. They are closed with their Database.
dbDatabase* OpenFile(const std::string& path);
dbDatabase* CreateFile(const std::string& path);
}  // namespace qz::database
