// A window that asks the user something, and waits for the answer.
//
//   auto* question = new Question(parent);        // a subclass, which fills it, and calls Confirm or Cancel
//   Hold hold(question);                          // Run closes it, and the answer is read after that
//   if (question->Run() == Dialog::kConfirmed) use(question->answer);
//
// Whoever waits gets no consent that nobody has given: a dialog is cancelled when the application ends, when the window
// that it belongs to closes, and where nobody is there to answer.
#pragma once
#include "ui/ClassLib/window.h"
#include "ui/DialogButton.h"
#include "ui/words.h"

namespace qz {
class Dialog : public Window {
 public:
  // Over the parent, as its sheet; or alone in front of all windows, when that is null.
  Dialog(Window* parent, const string& title, int width, int height, WindowBoxes boxes = {});

  enum Outcome : uint8_t {
    kConfirmed,
    kCancelled,
    kUnheard  // nobody is there. That is a cancellation, too
  };
  Outcome Run();

  // False: no window can be shown, as in a console application, which opens no display.
  static bool CanAsk();

  void CloseBoxClicked() override { Cancel(); }
  bool AcceptFocus() const override { return false; }  // one of its panes always has the keys
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;
  bool HandleCmdKeyPress(char character, int key, int modifiers) override;
  void Activated() override { InvalidatePane(); }  // its buttons look otherwise
  void Deactivated() override { InvalidatePane(); }
  void Resizing() override { Arrange(); }
  void Resized() override { Arrange(); }

 protected:
  void Confirm() { End(kConfirmed); }
  void Cancel() { End(kCancelled); }

  // At the lower right: the button that Return presses, and the one that cancels.
  void AddAnswers(const string& action, std::function<void()> act, const string& cancel = Localized("Cancel"));
  DialogButton* action_ = nullptr;  // the first of them; null: there are none
  Rect BesideAnswers() const;       // the room at their left
  virtual void Arrange();           // the panes, as large as the window is now

 private:
  void End(Outcome outcome);
  bool PressMarked(char32_t character);
  bool HasLostItsWindow() const;

  const WeakPointer<Window> belongsTo_;
  std::optional<Outcome> outcome_;
  DialogButton* cancel_ = nullptr;
};

constexpr int kDialogMargin = 20, kDialogButtonHeight = 22, kLeastDialogButton = 84;

// The font of what dialogs say, and how much room that needs; also before there is a window.
const FontStructure& DialogFont();
int DialogTextHeight(const string& text, int width);
int DialogTextWidth(const string& line);
int DialogButtonWidth(const string& caption, int least);
}  // namespace qz
