// The system that the library and the application believe they run on. It is the same everywhere.
#pragma once
#include <optional>

#include "platform/toolbox/Movies.h"
#include "platform/toolbox/OSType.h"
#include "qzruntime/abi.h"

namespace qz {
// The answer to a question about the system; nothing for a question that it doesn't know.
constexpr std::optional<int32_t> Gestalt(OSType question) {
  switch (question) {
    case "sysv"_type:
      return 0x1040;  // version 10.4.0, in decimal digits
    case "menu"_type:
      return 0x2;  // menus in the Aqua layout
    case "appr"_type:
      return 0x1;  // there is an Appearance Manager
    case "cntl"_type:
      return 0x1;  // and a Control Manager that knows it
    case "qtim"_type:
      if (CanPlayMovies()) return 0x04008000;  // version 4.0
      return {};
    default:
      return {};
  }
}

// What may be missing on some systems is asked for by name there. Here all that is called is linked: nothing is found.
inline RuntimeFunction GetFrameworkFuncFromName(const char* /*framework*/, const char* /*name*/) { return nullptr; }
}  // namespace qz
