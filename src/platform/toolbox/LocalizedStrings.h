// The application's texts in its user's language. They lie beside it, in "de.lproj/Localizable.strings":
//
//   /* a comment */
//   "Save changes?" = "Änderungen sichern?";
//
// in UTF-8 or UTF-16. The first language counts that the user reads and the application has; "en" is the last one.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace qz {
std::optional<std::u16string> CopyLocalizedString(const std::u16string& key);  // nothing: it has no such text

// A whole file; empty when it is broken.
std::map<std::u16string, std::u16string> ReadLocalizedStrings(std::string_view file);
}  // namespace qz
