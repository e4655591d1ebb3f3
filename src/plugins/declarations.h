// Member declarations in the records of plug-ins. They come from outside: a wrong one is refused without a message,
// unlike those of the library's own tables, which MemberDeclaration.h reads.
#pragma once
#include <optional>

#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
struct PluginMember {
  ObjectSignature signature;  // its names are parts of the text
  bool extends = false;       // the first parameter
  bool assigns = false;       // the last one
};
std::optional<PluginMember> ParsePluginMemberDeclaration(const char* text);
}  // namespace qz
