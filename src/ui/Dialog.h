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

namespace qz {
class Dialog : public Window {
 public:
  // Over the parent, as its sheet; or alone in front of all windows, when that is null.
  Dialog(Window* parent, const string& title, int width, int height);

  enum Outcome : uint8_t {
    kConfirmed,
    kCancelled,
    kUnheard  // nobody is there. That is a cancellation, too
  };
  Outcome Run();

  // False: no window can be shown, as in a console application, which opens no display.
  static bool CanAsk();

  void CloseBoxClicked() override { Cancel(); }

 protected:
  void Confirm() { End(kConfirmed); }
  void Cancel() { End(kCancelled); }

 private:
  void End(Outcome outcome);
  bool HasLostItsWindow() const;

  const WeakPointer<Window> belongsTo_;
  std::optional<Outcome> outcome_;
};

// The font of what dialogs say, and how much room that needs; also before there is a window.
const FontStructure& DialogFont();
int DialogTextHeight(const string& text, int width);
int DialogButtonWidth(const string& caption, int least);
}  // namespace qz
