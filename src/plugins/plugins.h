// Plug-ins, as far as start-up asks for them.
#pragma once

#include "strings/KOVAstring.h"

namespace qz {
struct ObjectDefinition;

void LoadPlugins();  // and registers their classes
// The global method of that name, or its assigning form; null: no plug-in has it.
RuntimeFunction FindPluginMethod(std::string_view name, bool assigns);
ObjectDefinition* FindPluginClass(const string& name);  // or control; null: no plug-in has it
}  // namespace qz
