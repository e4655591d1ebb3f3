#include "ui/words.h"

#include <algorithm>
#include <string>

#include "platform/locale.h"

namespace qz {
namespace {
// What the desktop's programs say differently.
constexpr std::pair<std::string_view, const char*> kTheirWords[] = {
    {"Name:", "Name"},
    {"Folder:", "Location"},
    {"Type:", "Type"},
    {"Save As", "Stock label\4Save _As"},
    {"Choose", "_Select"},
    {"Choose a Folder", "_Select"},
    {"Choose a Color", "Pick a Color"},
    {"Nothing is here", "Empty"},
    {"This folder can't be read", "Could not read the contents of the folder"},
    {"“%s” already exists.", "A file named “%s” already exists.  Do you want to replace it?"},
    {"Do you want to replace it? What is in it will be lost.",
     "The file already exists in “%s”.  Replacing it will overwrite its contents."},
};

std::string Translation(std::string_view english) {
  const auto theirs = std::ranges::find(kTheirWords, english, &std::pair<std::string_view, const char*>::first);
  if (theirs != std::end(kTheirWords)) return DesktopWords(theirs->second);
  const std::string usual(english), button = DesktopWords("_" + usual);
  return button.empty() ? DesktopWords(usual) : button;
}

// "_" stands before the letter, as in "Ö_ffnen"; Chinese and Japanese texts add one: "打开(_O)".
std::string MarkShortcut(std::string text, bool isMarked) {
  const size_t mark = text.find('_');
  if (mark == text.npos) return text;
  const bool isAdded = mark > 0 && text[mark - 1] == '(' && text.find(')', mark) == mark + 2;
  if (isMarked) return text.replace(mark, 1, "&");
  return isAdded ? text.erase(mark - 1, 4) : text.erase(mark, 1);
}
}  // namespace

string Localized(std::string_view english, std::string_view argument) {
  const bool isMarked = english.starts_with('&');
  std::string text = MarkShortcut(Translation(english.substr(isMarked)), isMarked);
  if (text.empty()) text = english;
  const std::string apart = "\u2068" + std::string(argument) + "\u2069";  // whatever direction the two are read in
  if (const size_t place = text.find("%s"); place != text.npos) text.replace(place, 2, apart);
  return {text, kUTF8};
}
}  // namespace qz
