/*
 * A press opens a menu with one command for each word, and a choice there changes the index, then
 * the caption, and then calls the callback. The button is resized to each new caption, but never
 * beyond its room.
 */
#include "ui/DialogChoice.h"

#include "platform/toolbox/Menus.h"
#include "ui/ClassLib/window.h"
#include "ui/Dialog.h"

namespace qz {
DialogChoice::DialogChoice(SubPane* owner, const Rect& room, std::vector<std::string> words, size_t chosen,
                           std::function<void()> changed)
    : room_(room),
      words_(std::move(words)),
      chosen_(chosen),
      changed_(std::move(changed)),
      button_(new DialogButton(owner, room, {}, [this] { Open(); })) {
  Show();
}

void DialogChoice::Show() {
  constexpr char kOpensBelow[] = " \xE2\x96\xBE";  // a small triangle
  std::string caption;
  // SetCaption takes a single ampersand for a mark, so "R&D" has to become "R&&D". The index isn't
  // checked: there must be at least one word.
  for (char each : words_[chosen_]) caption += each == '&' ? "&&" : std::string(1, each);
  const string title(caption + kOpensBelow, kUTF8);
  button_->SetCaption(title);
  Rect place = room_;
  place.right = ToCoordinate(std::min<int>(room_.right, room_.left + DialogButtonWidth(title, kLeastDialogButton)));
  button_->MovePane(place);
}

void DialogChoice::Open() {
  auto menu = std::make_shared<MenuRecord>();
  // Commands begin at 1, since 0 stands for no choice: the second word has command 2, and index 1.
  for (size_t i = 0; i < words_.size(); ++i)
    menu->items.push_back({.text = words_[i], .checked = i == chosen_, .command = static_cast<uint32_t>(i + 1)});
  const Hold hold(button_);
  const Rect& bounds = button_->Bounds();
  const Point corner = button_->GetWindow()->ToGlobal({bounds.top, bounds.left});
  const std::optional<MenuChoice> choice =
      PopUpMenuSelect(menu, OffsetRect(bounds, corner.h - bounds.left, corner.v - bounds.top), chosen_);
  if (!choice || !choice->command || hold.IsClosing()) return;
  chosen_ = choice->command - 1;
  Show();
  if (changed_) changed_();
}
}  // namespace qz
