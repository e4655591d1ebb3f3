// How the user writes numbers: in the locale that LC_ALL, LC_NUMERIC or LANG names, and the American way where there is
// none.
#pragma once
#include <string>

namespace qz {
// The language and country that the environment names for such texts ("LC_TIME"), without an encoding: "de_DE". "en_US"
// where there is none.
std::string UserLocaleName(const char* category);

struct NumberSeparators {  // UTF-8
  std::string group, decimal;
};
const NumberSeparators& UserNumberSeparators();  // found out once
void ForgetUserNumberSeparators();               // for tests, which change the environment
}  // namespace qz
