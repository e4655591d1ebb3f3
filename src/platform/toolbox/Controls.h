// The Control Manager: buttons and whatever else the user works with, each made by the definition ID of its kind.
//
//   ControlRef ok = NewControl({.procID = kPushButtonProc, .bounds = {10, 10, 30, 90}, .title = "OK", .owner = pane});
//   ...
//   if (TestControl(ok, mouse) && TrackControl(ok, mouse)) ...  the user has pressed it
//   ...
//   DisposeControl(ok);
//
// A control never draws by itself. When it is to look otherwise it tells its owner, who has it drawn in the next
// update. Places are those of the port in which it is drawn. ControlRecord.h tells how to add a kind.
#pragma once
#include <any>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/toolbox/OSType.h"
#include "platform/toolbox/Rect.h"
#include "platform/toolbox/Theme.h"

namespace qz {
struct ControlRecord;
using ControlRef = ControlRecord*;

enum ControlProc : int16_t {
  kBevelButtonProc = 32,
  kSliderProc = 48,
  kTriangleProc = 64,
  kProgressBarProc = 80,
  kTabsProc = 128,  // at the top; 130 at the bottom, 132 at the right, 134 at the left; and 1 more for small ones
  kGroupBoxProc = 160,
  kPushButtonProc = 368,
  kCheckBoxProc = 369,
  kRadioButtonProc = 370,
  kScrollBarProc = 384,
  kRoundBevelButtonProc = 481,
  kPopupButtonProc = 1017
};

// What the mouse can be over. Tabs have the numbers from 1 on.
enum ControlPart : int16_t {
  kNoPart = 0,
  kButtonPart = 10,
  kUpPart = 20,  // the arrows at the ends of a scroll bar, and the track before and behind its thumb
  kDownPart = 21,
  kPageUpPart = 22,
  kPageDownPart = 23,
  kThumbPart = 129,
  kDimmed = 255  // as a hilite: nothing can be pressed
};

class ControlOwner {
 public:
  virtual void ControlChanged() = 0;             // it looks otherwise: to be drawn in the next update
  virtual void ShowControl() = 0;                // draws now what has changed, since the user has the mouse down on it
  virtual Point MouseOverControl() = 0;          // where the mouse is, in the port that the control is drawn in
  virtual Point CornerOnScreen() { return {}; }  // of that port: from there a control opens its menu

 protected:
  ~ControlOwner() = default;
};

struct ControlSpec {
  int16_t procID;
  Rect bounds{};
  std::string title{};  // in UTF-8, as all titles here
  TextStyle font = kThemeLabel;
  int32_t value = 0, minimum = 0, maximum = 1;
  ControlOwner* owner = nullptr;  // outlives it; null: nobody is told
};
ControlRef NewControl(const ControlSpec& spec);               // null: there is no such kind
void DisposeControl(ControlRef control);                      // and what is embedded in it
void EmbedControl(ControlRef control, ControlRef container);  // it lay in another one, or in none

int16_t GetControlProc(ControlRef control);
const Rect& GetControlBounds(ControlRef control);
void SetControlBounds(ControlRef control, const Rect& bounds);  // its owner moves it, and knows that it has to be drawn
const std::string& GetControlTitle(ControlRef control);
void SetControlTitle(ControlRef control, std::string_view title);
void SetControlFontStyle(ControlRef control, const TextStyle& font);

// The value stays between the two others, also when they change. Where they have crossed it is the minimum.
int32_t GetControlValue(ControlRef control);
int32_t GetControlMinimum(ControlRef control);
int32_t GetControlMaximum(ControlRef control);
void SetControlValue(ControlRef control, int32_t value);
void SetControlMinimum(ControlRef control, int32_t minimum);
void SetControlMaximum(ControlRef control, int32_t maximum);

// What only some kinds have, by name. False: this one hasn't, or not of that type.
//   "page" int32_t: how much of the whole is seen beside a scroll bar, whose thumb is that long
//   "busy" int: a progress bar shows that phase of its stripes instead of a value; below 0: the value again
//   "dflt" bool: Return presses the push button
//   "icon" CGImageRef, "left" int: what a bevel button shows before its title; where they begin, instead of the middle
//   "menu" MenuRef: of a pop-up button, whose value is the chosen item, from 1, and whose title is what it shows
//   "turn" optional<double>: a triangle between closed (0) and open (1), instead of its value
//   "tabi" vector<string>: the captions of tabs. Their value is the selected one, from 1; 0: none
//   "edge" TabsLook::Edge, "smal" bool: where tabs are, and whether they are small
bool SetControlData(ControlRef control, int part, OSType name, const std::any& value);

int GetControlHilite(ControlRef control);
void HiliteControl(ControlRef control, int part);         // shows the part pressed; kNoPart: none; or kDimmed
void ActivateControl(ControlRef control, bool activate);  // its window is active, or no more

void DrawControlInCurrentPort(ControlRef control);

// The part there. Of a dimmed control none: it can't be pressed.
int TestControl(ControlRef control, Point point);

// Follows the mouse, which is down at that place, until it is released: over the same part, or else the answer is
// kNoPart. The action is called as long as the mouse is over the part: at once, and after a while again and again. It
// may do anything, also dispose of the control, which ends this with kNoPart.
using ControlAction = std::function<void(int part)>;
int TrackControl(ControlRef control, Point point, const ControlAction& action = nullptr);
}  // namespace qz
