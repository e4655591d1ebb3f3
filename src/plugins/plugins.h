// Plug-ins, as far as start-up asks for them.
#pragma once

#include "strings/KOVAstring.h"

namespace qz {
struct ObjectDefinition;

void LoadPlugins();  // those that lie beside the application, and their classes
// The global method of that name, or its assigning form; null: no plug-in has it.
RuntimeFunction FindPluginMethod(std::string_view name, bool assigns);
ObjectDefinition* FindPluginClass(const string& name);  // or control; null: no plug-in has it
// By the plug-in that registered a database engine under that name, in any case; Nil: none has, or it can't connect.
RuntimeObject* pluginConnectDatabase(const string& engine, const void* data, int32_t length);
}  // namespace qz
