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
    {"Quit", "Stock label\4_Quit"},
    {"Printer:", "Printer"},
    {"Copies:", "Copie_s:"},
    {"Pages:", "Pag_es:"},
    {"Scale:", "Sc_ale:"},
    {"Paper size:", "Paper Size"},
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
  if (!isAdded) return text.erase(mark, 1);
  const bool isApart = mark > 1 && text[mark - 2] == ' ';
  return text.erase(mark - 1 - isApart, 4 + isApart);
}

// As the language writes it: French has a blank before it, Chinese and Khmer their own signs. Empty: there is none.
std::string_view ColonOf(std::string_view label) {
  for (std::string_view each : {"\u00A0:", " :", ":", "\uFF1A", "\u17D6"})
    if (label.ends_with(each)) return each;
  return {};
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

std::vector<string> LocalizedLabels(const std::vector<const char*>& english) {
  std::vector<string> labels;
  std::string_view colon = ":";
  for (const char* each : english) {
    labels.push_back(Localized(each));
    if (const std::string_view own = ColonOf(labels.back().Bytes()); !own.empty()) colon = own;
  }
  for (string& each : labels)
    if (ColonOf(each.Bytes()).empty()) each = string(std::string(each.Bytes()).append(colon), kUTF8);
  return labels;
}
}  // namespace qz
