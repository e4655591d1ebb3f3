/*
 * Shows a message with up to three buttons and returns the one that was pressed. ShowWithin fills
 * in empty captions, has Layout measure texts and buttons, and runs a MessageWindow of that size.
 * A button notes its number in pressed_ and confirms, and ShowWithin reads the number once Run is
 * over. An outcome other than kConfirmed counts as kCancel, and with kUnheard the texts go to
 * PrintAlert.
 */
#include "ui/MessageDialog.h"

#include <algorithm>
#include <optional>

#include "graphics/Graphics.h"
#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/Theme.h"
#include "platform/toolbox/Windows.h"
#include "qzruntime/ui/MessageDialog.h"
#include "runtime/alert.h"
#include "ui/Dialog.h"

// While this isn't 0, ShowWithin answers kCancel at once and shows nothing.
uint8_t gDebugKilling;

namespace qz {
namespace {
constexpr char kFile[] = "MessageDialog";
constexpr int kMargin = 24, kAbove = 15, kIconSize = 64, kBesideIcon = 16, kBetweenTexts = 8;
constexpr int kTextLeft = kMargin + kIconSize + kBesideIcon;
constexpr int kButtonHeight = 20, kBelowButtons = 20, kBetweenButtons = 12, kBelowText = 50;

const FontStructure& SmallFont() {
  static const auto& font = *new FontStructure{string("SmallSystem").Detach(), 0, 0, 0, 0};
  return font;
}

// What a dialog needs to be shown, measured before there is a window.
struct Layout {
  explicit Layout(const MessageDialog& dialog) {
    Graphics graphics(std::make_unique<Pane>(Rect{}));
    graphics.TextFont(DialogFont());
    const Rect screen = GetScreens()[0].available;
    // A third of the width beside the icon, less a gap, so that three buttons fit in one row: a
    // screen of 1440 leaves 1312, so each gets 425 at most, and three with two gaps take 1299.
    const int most = (screen.right - screen.left - kTextLeft - kMargin) / 3 - kBetweenButtons;
    // Begins one gap below zero, as each button adds a gap but the last needs none: widths of 69
    // and 80 give -12 + 81 + 92 = 161.
    int row = -kBetweenButtons;
    for (int i : {MessageDialog::kAction, MessageDialog::kCancel, MessageDialog::kAlternate}) {
      if (!dialog.buttons[i].isVisible) continue;
      buttonWidths[i] = std::min(DialogButtonWidth(dialog.buttons[i].caption, 69), most);
      row += buttonWidths[i] + kBetweenButtons;
    }
    width = std::max(row + 2 * kMargin + kIconSize + kBesideIcon, kIconSize + 388);

    // Has to equal width - kMargin - kTextLeft, which the rectangles below use: a width of 452
    // gives 324 both times. Otherwise text would wrap differently when drawn than when measured.
    const int textWidth = width - kIconSize - 64;
    const int mostText = screen.bottom - screen.top - kBelowText - 60;  // whatever is said, the buttons stay in reach
    const int messageHeight = std::min(graphics.GetWrapHeight(dialog.message, textWidth), mostText);
    graphics.TextFont(SmallFont());
    // Below 0 when the message alone takes all of mostText; the explanation then gets a height of
    // 0, and no gap is added for it.
    const int room = mostText - messageHeight - kBetweenTexts;
    const int explanationHeight = std::min(graphics.GetWrapHeight(dialog.explanation, textWidth), std::max(room, 0));
    const int textHeight = messageHeight + (explanationHeight ? kBetweenTexts + explanationHeight : 0);
    height = std::max(textHeight, kIconSize) + kAbove + kBelowText;
    message = RectAt(kTextLeft, kAbove, width - kMargin - kTextLeft, messageHeight);
    explanation = RectAt(kTextLeft, message.bottom + kBetweenTexts, width - kMargin - kTextLeft, explanationHeight);
  }
  int buttonWidths[3]{};
  int width, height;
  Rect message, explanation;
};

class MessageWindow final : public Dialog {
 public:
  MessageWindow(const MessageDialog& dialog, const Layout& layout, Window* parent)
      : Dialog(parent, {}, layout.width, layout.height), dialog_(dialog), layout_(layout) {
    const int top = layout.height - kBelowButtons - kButtonHeight, *widths = layout.buttonWidths;
    const int action = layout.width - kMargin - widths[MessageDialog::kAction];
    // From the left to the right, as the keys go through them.
    AddButton(MessageDialog::kAlternate, kTextLeft, top);
    AddButton(MessageDialog::kCancel, action - kBetweenButtons - widths[MessageDialog::kCancel], top);
    AddButton(MessageDialog::kAction, action, top);
    // Where none is the default one, the dialog has its action button for that.
    if (DialogButton* button = ButtonFor(dialog.defaultButton, MessageDialog::kAction, 1559, "default")) {
      button->SetDefault();
      NoteFocus(button);
    }
    if (DialogButton* button = ButtonFor(dialog.cancelButton, MessageDialog::kNoButton, 1579, "cancel"))
      button->SetCancel();
  }

  MessageDialog::Button Pressed() const { return pressed_; }

  void Redraw(Graphics& graphics) override {
    constexpr Graphics::Icon kIcons[] = {Graphics::Icon::kNote, Graphics::Icon::kCaution, Graphics::Icon::kStop,
                                         Graphics::Icon::kQuestion};
    // kNone is -1 and has to be kept from kIcons, whose order is that of MessageDialog::Icon from
    // kNote on.
    if (dialog_.icon != MessageDialog::kNone)
      graphics.DrawStandardIcon(kIcons[dialog_.icon], kMargin, kAbove, kIconSize, kIconSize);
    graphics.RGBForeColor(GetThemeTextColor(1));
    graphics.TextFont(DialogFont());
    graphics.DrawWrapText(dialog_.message, layout_.message, Graphics::Alignment::kLeft);
    graphics.TextFont(SmallFont());
    graphics.DrawWrapText(dialog_.explanation, layout_.explanation, Graphics::Alignment::kLeft);
  }

  // Who is typing hasn't seen it yet, and types on: it listens once there was a pause. A key that is held down since
  // before is no answer either.
  bool HeedsKey(const EventRecord& key) override {
    constexpr uint32_t kPause = 30;  // ticks
    if (key.what == kAutoKey) return false;
    // With keys coming here from tick 1000 on, one at 1010 is ignored and moves lastKey_ to 1010.
    // One at 1035 is still too early and moves it again, but one at 1065 counts, and from then on
    // listens_ stays true.
    listens_ = listens_ || !IsUserThere() || (lastKey_ && key.when >= *lastKey_ + kPause);
    if (lastKey_) lastKey_ = std::max(*lastKey_, key.when);
    return listens_;
  }
  void Activated() override {
    lastKey_ = Clock::Ticks();
    Dialog::Activated();
  }
  // As Escape: where no button cancels, the program wouldn't know the answer.
  void CloseBoxClicked() override { HandleKeyPress(keychar::kEscape, 0, 0); }
  bool HandleKeyPress(char character, int key, int modifiers) override {
    if (Dialog::HandleKeyPress(character, key, modifiers)) return true;
    // With just the action button, Escape closes the dialog, and ShowWithin answers kCancel though
    // there is no such button. With others there, an Escape that Dialog didn't take only beeps.
    const bool isOnlyMessage = !buttons_[MessageDialog::kCancel] && !buttons_[MessageDialog::kAlternate];
    if (character == keychar::kEscape && isOnlyMessage)
      Cancel();
    else if (character != keychar::kTab)
      SysBeep();
    return true;
  }

 private:
  void AddButton(MessageDialog::Button number, int left, int top) {
    if (!dialog_.buttons[number].isVisible) return;
    buttons_[number] = new DialogButton(this, RectAt(left, top, layout_.buttonWidths[number], kButtonHeight),
                                        dialog_.buttons[number].caption, [this, number] {
                                          // Noted before Confirm, since ShowWithin reads it once
                                          // the outcome is kConfirmed.
                                          pressed_ = number;
                                          Confirm();
                                        });
  }

  // Finds the button for a role. kNoButton is replaced by `otherwise`, and so is a button that
  // isn't visible, if there is an `otherwise`: a default of kAlternate without that button goes to
  // kAction, while a cancel button that isn't there gives null. Any other index outside 0 to 2 is
  // reported and gives null as well.
  DialogButton* ButtonFor(int32_t index, MessageDialog::Button otherwise, int32_t report, const char* role) {
    if (index == MessageDialog::kNoButton) index = otherwise;
    if (index == MessageDialog::kNoButton) return nullptr;
    if (index >= 0 && index < 3) {
      const bool isThere = buttons_[index] || otherwise == MessageDialog::kNoButton;
      return buttons_[isThere ? index : otherwise];
    }
    const std::string message =
        "The MessageDialog's " + std::string(role) + " button behavior was assigned to an invalid button index";
    FailedAssertion(kFile, report, "0", message.c_str());
    return nullptr;
  }

  const MessageDialog dialog_;  // a copy: the application may change or release its own meanwhile
  const Layout layout_;
  DialogButton* buttons_[3]{};  // null: not visible
  MessageDialog::Button pressed_ = MessageDialog::kCancel;
  std::optional<uint32_t> lastKey_;  // a key; at first: when the keys began to come here. Nothing: they don't yet
  bool listens_ = false;
};
}  // namespace

MessageDialog::Button MessageDialog::ShowWithin(Window* parent) {
  if (gDebugKilling) return kCancel;
  constexpr const char* kCaptions[] = {"Cancel", "OK", "Alternate Action"};
  for (int i = 0; i < 3; ++i)
    if (buttons[i].caption.empty()) buttons[i].caption = kCaptions[i];

  // Taken before Run, as the application may change or release this MessageDialog while the window
  // is up; nothing after Run reads it.
  const string heading = message.GetUTF8String(), text = explanation.GetUTF8String();
  // Stays so where CanAsk refuses, so that the texts still reach PrintAlert.
  Dialog::Outcome outcome = Dialog::kUnheard;
  Button pressed = kCancel;
  if (Dialog::CanAsk()) {
    auto* window = new MessageWindow(*this, Layout(*this), parent);
    Hold hold(window);
    outcome = window->Run();
    if (outcome == Dialog::kConfirmed) pressed = window->Pressed();
  }
  if (outcome == Dialog::kUnheard) PrintAlert(heading.Bytes(), text.Bytes());
  return pressed;
}
}  // namespace qz
