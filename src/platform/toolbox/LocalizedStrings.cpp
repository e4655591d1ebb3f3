/*
 * Finds the text for a key in the user's language. CopyLocalizedString goes through the languages
 * of the user in order, and the first one whose folder beside the executable holds a strings file
 * decides alone: a key that is missing there isn't sought in the next language. The file is
 * decoded to UTF-16, taken apart by Reader, and kept in parsed form until the program ends, so
 * that later lookups don't touch the file again.
 */
#include "platform/toolbox/LocalizedStrings.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <vector>

#include "platform/locale.h"
#include "platform/process.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
using Strings = std::map<std::u16string, std::u16string>;

// The byte order mark decides. Without one of UTF-16 the bytes count as UTF-8, whose own mark is
// cut off, since it would otherwise become part of the first key.
std::u16string Decode(std::string_view file) {
  constexpr uint32_t kBigUTF16 = 0x10000100, kLittleUTF16 = 0x14000100;
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  auto beginsWith = [&](char first, char second) { return file.size() > 1 && file[0] == first && file[1] == second; };
  const bool isBig = beginsWith('\xFE', '\xFF'), isLittle = beginsWith('\xFF', '\xFE');
  if (!isBig && !isLittle) return ToUTF16(file.starts_with(kMark) ? file.substr(kMark.size()) : file);
  file.remove_prefix(2);
  std::u16string text(file.size() / 2, 0);
  ConvertText(file, isBig ? kBigUTF16 : kLittleUTF16, kHostUTF16, reinterpret_cast<char*>(text.data()), file.size());
  return text;
}

// Works through the text from front to back: left_ is what is still unread, and each step cuts off
// what it has used. It only views the text, which must outlive the reader.
class Reader {
 public:
  explicit Reader(std::u16string_view text) : left_(text) {}

  std::optional<Strings> ReadAll() {
    Strings strings;
    // Blanks go first, so that a comment or line break after the last entry ends the file instead
    // of beginning a key.
    while (SkipBlanks(), !left_.empty()) {
      const auto key = ReadText();
      if (!key || !Take(u'=')) return {};
      const auto value = ReadText();
      if (!value || !Take(u';')) return {};
      // Of two entries with the same key the first one stays, as emplace doesn't overwrite.
      strings.emplace(*key, *value);
    }
    return strings;
  }

 private:
  void SkipBlanks() {
    constexpr std::u16string_view kBlanks = u" \t\r\n";
    for (;;) {
      // With nothing but blanks left the search gives npos, and the minimum turns that into the
      // whole rest.
      left_.remove_prefix(std::min(left_.find_first_not_of(kBlanks), left_.size()));
      const bool isLong = left_.starts_with(u"/*");
      if (!isLong && !left_.starts_with(u"//")) return;
      const size_t end = isLong ? left_.find(u"*/", 2) : left_.find_first_of(u"\r\n");
      left_.remove_prefix(end == left_.npos ? left_.size() : end + (isLong ? 2 : 0));
    }
  }

  bool Take(char16_t sign) {
    SkipBlanks();
    if (!left_.starts_with(sign)) return false;
    left_.remove_prefix(1);
    return true;
  }

  std::optional<std::u16string> ReadText() {
    SkipBlanks();
    if (!left_.starts_with(u'"')) return ReadWord();
    std::u16string text;
    for (left_.remove_prefix(1); !left_.empty();) {
      const char16_t unit = left_[0];
      left_.remove_prefix(1);
      if (unit == u'"') return text;
      text += unit == u'\\' ? ReadEscaped() : unit;
    }
    // The closing quote never came, which makes the whole file count as broken.
    return {};
  }

  // Keys without blanks need no quotes.
  std::optional<std::u16string> ReadWord() {
    const size_t length = std::min(left_.find_first_of(u" \t\r\n=;\""), left_.size());
    const std::u16string word(left_.substr(0, length));
    left_.remove_prefix(length);
    // An empty word means that a sign such as = stood where a text was due.
    return word.empty() ? std::nullopt : std::optional(word);
  }

  char16_t ReadEscaped() {
    if (left_.empty()) return 0;
    const char16_t letter = left_[0];
    left_.remove_prefix(1);
    switch (letter) {
      case u'n':
        return u'\n';
      case u'r':
        return u'\r';
      case u't':
        return u'\t';
      case u'U':  // and four digits
      case u'u':
        return ReadHex();
    }
    return letter;
  }

  char16_t ReadHex() {
    char16_t unit = 0;
    // Fewer than four digits are accepted too. The limit of 0x80 comes before isxdigit, which is
    // only defined for values of an unsigned char.
    for (int digit = 0; digit < 4 && !left_.empty() && left_[0] < 0x80 && isxdigit(left_[0]); ++digit) {
      // Setting the bit 0x20 makes capitals small: E becomes e, which gives 14.
      const int value = left_[0] <= u'9' ? left_[0] - u'0' : (left_[0] | 0x20) - u'a' + 10;
      unit = static_cast<char16_t>(unit << 4 | value);
      left_.remove_prefix(1);
    }
    return unit;
  }

  std::u16string_view left_;
};

// "de_AT", then "de".
std::vector<std::string> UserLanguages() {
  const char* chosen = getenv("LANGUAGE");
  std::istringstream names(chosen && *chosen ? chosen : UserLocaleName("LC_MESSAGES"));
  std::vector<std::string> languages;
  // "de_AT.UTF-8:fr" gives de_AT, de and fr, and then en, which is added at the end.
  for (std::string name; std::getline(names, name, ':');) {
    name.resize(std::min(name.size(), name.find_first_of(".@")));
    // The name becomes part of a path, so one with a slash could lead out of the application's
    // folder.
    if (name.empty() || name.find('/') != name.npos) continue;
    languages.push_back(name);
    if (const size_t end = name.find('_'); end != name.npos) languages.push_back(name.substr(0, end));
  }
  languages.push_back("en");
  return languages;
}

const Strings& StringsIn(const std::string& path) {
  static auto& known = *new std::map<std::string, Strings>;
  // The entry stays even when the file gave no texts, so a broken file is read only once. Entries
  // of a map don't move, which keeps the returned reference valid when others are added.
  auto [found, isNew] = known.try_emplace(path);
  if (isNew) {
    std::ifstream file(path, std::ios::binary);
    found->second = ReadLocalizedStrings(std::string(std::istreambuf_iterator(file), {}));
  }
  return found->second;
}
}  // namespace

// The decoded text is a temporary that lives until this expression ends, and so for as long as the
// reader looks at it.
Strings ReadLocalizedStrings(std::string_view file) { return Reader(Decode(file)).ReadAll().value_or(Strings()); }

std::optional<std::u16string> CopyLocalizedString(const std::u16string& key) {
  const std::filesystem::path folder = std::filesystem::path(ExecutablePath()).parent_path();
  for (const std::string& language : UserLanguages()) {
    const std::filesystem::path path = folder / (language + ".lproj") / "Localizable.strings";
    std::error_code none;
    if (!std::filesystem::is_regular_file(path, none)) continue;
    const Strings& strings = StringsIn(path);
    const auto found = strings.find(key);
    return found == strings.end() ? std::nullopt : std::optional(found->second);
  }
  return {};
}
}  // namespace qz
