// A plug-in with a database engine that needs its own data until it has been closed.
#include <cstdio>

#include "qzruntime/database/engine.h"
#include "qzruntime/plugins/plugin.h"

namespace {
struct Notes {
  ~Notes() { puts("gone"); }
} notes;

KOVAdbEngineDefinition engine;
}  // namespace

void KOVAPluginMain(KOVAResolver resolve) {
  engine.version = 4;
  engine.close = [](dbDatabase*) { puts("saved"); };
  KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
  KOVA_FUNCTION(resolve, KOVAdbDatabaseFromDBDatabase)(reinterpret_cast<dbDatabase*>(&notes), &engine);
}
