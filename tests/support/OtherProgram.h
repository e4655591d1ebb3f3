// Another program on the X server, with a window of 100 x 100 pixels, to which things can be dragged and from there. It
// works on a thread of its own.
#pragma once
#include <memory>
#include <string>

#include "platform/display/ClipboardData.h"

namespace qz {
class OtherProgram {
 public:
  enum Manners { kTakes, kRefuses, kNeverAnswers };
  OtherProgram(int x, int y, Manners manners);  // on the screen
  ~OtherProgram();

  std::string Got();                            // by a drop: its text, "|" and its files
  void Drag(ClipboardData data, int x, int y);  // and drop there, once that is allowed
  bool IsFinished() const;                      // whoever got it has said so

 private:
  class Inside;
  const std::unique_ptr<Inside> inside_;
};
}  // namespace qz
