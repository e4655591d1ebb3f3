// The words of the library's own dialogs, in the user's language where his desktop has them, and else in English.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// "&" marks a shortcut, at the beginning alone. The argument takes the place of "%s".
string Localized(std::string_view english, std::string_view argument = {});
}  // namespace qz
