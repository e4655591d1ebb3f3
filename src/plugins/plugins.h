// Plug-ins, as far as start-up asks for them.
#pragma once

#include "strings/KOVAstring.h"

namespace qz {
struct ObjectDefinition;

void LoadPlugins();                                     // and registers their classes
ObjectDefinition* FindPluginClass(const string& name);  // or control; null: no plug-in has it
}  // namespace qz
