// What a control is made of, for its kinds. To add one: derive a class here that draws itself, in ControlKinds.cpp, and
// enter it with its definition IDs in the table there.
#pragma once
#include <memory>
#include <vector>

#include "platform/WeakPointer.h"
#include "platform/toolbox/Controls.h"

namespace qz {
struct ControlRecord : WeakTarget {
  explicit ControlRecord(const ControlSpec& made) : spec(made) {}
  virtual ~ControlRecord() = default;

  virtual void Draw() const = 0;                           // into the current port
  virtual int PartAt(Point) const { return kButtonPart; }  // within the bounds
  virtual int Track(int part,
                    const ControlAction& action);  // as TrackControl; others than buttons have ways of their own
  virtual bool SetData(int /*part*/, OSType /*name*/, const std::any&) { return false; }

  ThemeState State() const {
    return {.pressed = hilite != kNoPart && hilite != kDimmed, .enabled = hilite != kDimmed, .active = isActive};
  }
  void Changed() const {
    if (spec.owner) spec.owner->ControlChanged();
  }

  ControlSpec spec;  // as it is now
  int hilite = kNoPart;
  Point pressedAt{};  // while it is tracked: where the mouse went down
  bool isActive = true;
  ControlRecord* container = nullptr;
  std::vector<ControlRecord*> embedded;
};

// Of the kinds that have a file of their own.
std::unique_ptr<ControlRecord> MakeBevelButton(const ControlSpec& spec);
std::unique_ptr<ControlRecord> MakePopupButton(const ControlSpec& spec);
std::unique_ptr<ControlRecord> MakeTriangle(const ControlSpec& spec);

std::unique_ptr<ControlRecord> MakeControl(const ControlSpec& spec);  // null: there is no such kind

std::unique_ptr<ControlRecord> MakeCheckBox(const ControlSpec& spec);  // and radio buttons
std::unique_ptr<ControlRecord> MakeProgressBar(const ControlSpec& spec);
std::unique_ptr<ControlRecord> MakeScroller(const ControlSpec& spec);  // scroll bars and sliders
std::unique_ptr<ControlRecord> MakeGroupBox(const ControlSpec& spec);
std::unique_ptr<ControlRecord> MakeTabs(const ControlSpec& spec);
}  // namespace qz
