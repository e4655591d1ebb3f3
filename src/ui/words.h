// The words of the library's own dialogs, in the user's language where his desktop has them, and else in English.
#pragma once
#include <vector>

#include "strings/KOVAstring.h"

namespace qz {
// "&" marks a shortcut, at the beginning alone. The argument takes the place of "%s".
string Localized(std::string_view english, std::string_view argument = {});
// Those that stand in front of a dialog's fields. Each ends with a colon, also where the desktop's word has none.
std::vector<string> LocalizedLabels(const std::vector<const char*>& english);
}  // namespace qz
