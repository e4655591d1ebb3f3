// The global functions MsgBox.
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/ui/MessageDialog.h"
#include "ui/MessageDialog.h"

namespace qz {
namespace {
constexpr int32_t kNone = MessageDialog::kNoButton, kAction = MessageDialog::kAction, kCancel = MessageDialog::kCancel,
                  kAlternate = MessageDialog::kAlternate;

// What `buttons` asks for in its lowest four bits.
struct ButtonSet {
  const char* captions[3];  // by MessageDialog::Button, each with its key; null: there is no such button
  int32_t answers[3];       // likewise
  int32_t defaults[4];      // for 0, 0x100, 0x200 and 0x300
};
// Indexed by those four bits; 6 to 15 take kOtherSet. The first column is the cancel button
// whatever its caption, so Escape answers 3 where that is Abort. A default of kNone leaves the
// choice to the dialog, which takes its action button.
constexpr ButtonSet kSets[] = {
    {{nullptr, "&OK", nullptr}, {2, 1, 5}, {kAction, kNone, kNone, kNone}},
    {{"&Cancel", "&OK", nullptr}, {2, 1, 5}, {kAction, kCancel, kNone, kNone}},
    {{"&Abort", "&Retry", "&Ignore"}, {3, 4, 5}, {kCancel, kAction, kAlternate, kNone}},
    {{"&Cancel", "&Yes", "&No"}, {2, 6, 7}, {kAction, kAlternate, kCancel, kNone}},
    {{nullptr, "&Yes", "&No"}, {2, 6, 7}, {kAction, kAlternate, kNone, kNone}},
    {{"&Cancel", "&Retry", nullptr}, {2, 4, 5}, {kAction, kCancel, kNone, kNone}},
};
constexpr ButtonSet kOtherSet{{nullptr, "&OK", nullptr}, {2, 1, 5}, {kAction, kAction, kAction, kAction}};

int32_t IconOf(int32_t buttons) {
  constexpr int32_t kIcons[] = {MessageDialog::kNone, MessageDialog::kStop, MessageDialog::kQuestion,
                                MessageDialog::kCaution, MessageDialog::kNote};
  // Bits 4 to 6: 0x30 gives 3, the caution icon, while 5 to 7 give the note.
  const int32_t wished = buttons >> 4 & 7;
  return wished < 5 ? kIcons[wished] : MessageDialog::kNote;
}

// Splits the text at its first pair of returns: "Saved.\r\rAll of it" gets the message "Saved."
// and the rest as explanation. Text without such a pair, or beginning with one, stays whole.
MessageDialog Dialog(stringStorage* text) {
  MessageDialog dialog;
  dialog.message = string(text);
  dialog.buttons[kAction].caption = "&OK";
  const std::string_view bytes = dialog.message.Bytes();
  const bool isWide = dialog.message.Encoding() == kUTF16;
  // The length is given because the UTF-16 literal begins with a zero byte, where it would
  // otherwise end.
  const std::string_view separator = isWide ? std::string_view("\0\r\0\r", 4) : "\r\r";
  size_t end = bytes.find(separator);
  while (isWide && end != bytes.npos && end % 2) end = bytes.find(separator, end + 1);  // within characters
  if (end == 0 || end == bytes.npos) return dialog;
  // Has to come before the message is cut, as it takes its part from there.
  dialog.explanation = mid(dialog.message, static_cast<int>(end + separator.size()));
  dialog.message = left(dialog.message, static_cast<int>(end));
  return dialog;
}
}  // namespace

QZ_EXPORT void RuntimeMsgBox(stringStorage* message) { Dialog(message).ShowModal(); }
QZ_EXPORT void MessageBox(stringStorage* message) { RuntimeMsgBox(message); }

// With 0x124 in `buttons` there are Yes and No, the question icon, and No as the default. The
// answer is 6 or 7, but 2 where nobody answers, though there is no cancel button.
QZ_EXPORT int32_t VB_RuntimeMsgBox(stringStorage* message, int32_t buttons, stringStorage* title) {
  MessageDialog dialog = Dialog(message);
  dialog.title = string(title);
  dialog.icon = IconOf(buttons);
  const auto number = static_cast<size_t>(buttons & 15);
  const ButtonSet& set = number < std::size(kSets) ? kSets[number] : kOtherSet;
  for (int i = 0; i < 3; ++i) {
    if (!set.captions[i]) continue;
    dialog.buttons[i].caption = set.captions[i];
    dialog.buttons[i].isVisible = true;
  }
  dialog.defaultButton = set.defaults[buttons >> 8 & 3];
  return set.answers[dialog.ShowModal()];
}
}  // namespace qz
