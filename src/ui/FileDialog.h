// Asks the user for a file, for a name to save under, or for a folder.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "strings/KOVAstring.h"
#include "ui/ClassLib/window.h"

namespace qz {
struct FileTypeChoice {
  string name, extension;  // the latter without a dot
  string others{};         // extensions that mean the same, with ";" between them

  string Extensions() const { return extension + ";" + others; }
};

struct FileDialogSpec {
  enum Kind : int32_t { kOpen, kSave, kFolder };
  Kind kind = kOpen;
  string title{}, prompt{}, actionCaption{}, cancelCaption{};  // each can be empty
  string suggestedName{};                                      // in the language's form
  string filter{};  // files/FileIO/fileTypes.h. Open: what is listed; save: what can be chosen from two types on
  std::vector<FileTypeChoice> types{};  // to save as, in place of those
  std::string folder{};     // that is shown first, as the system has it; empty: the last one, or the user's own
  int left = -1, top = -1;  // on the screen; -1: where the dialog likes to be
};

// The path as the system has it; nothing: cancelled. With a parent the dialog is its sheet. What is saved may not exist
// yet; where it does, the user has agreed that it is replaced.
std::optional<std::string> AskForFile(const FileDialogSpec& spec, Window* parent);
}  // namespace qz
