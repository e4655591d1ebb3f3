// A button in a dialog that opens a menu to choose one of some words, and shows the chosen one.
#pragma once
#include "ui/DialogButton.h"

namespace qz {
class DialogChoice {
 public:
  // As wide as its words need, within the room.
  DialogChoice(SubPane* owner, const Rect& room, std::vector<std::string> words, size_t chosen,
               std::function<void()> changed = {});
  size_t Chosen() const { return chosen_; }

 private:
  void Open();
  void Show();

  const Rect room_;
  const std::vector<std::string> words_;
  size_t chosen_;
  const std::function<void()> changed_;
  DialogButton* const button_;  // its dialog's
};
}  // namespace qz
