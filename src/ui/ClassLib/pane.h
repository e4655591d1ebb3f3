// Whatever can be drawn on: windows and their parts, pictures, printed pages. Parts of windows hear of the mouse too.
//
// At most one pane is the current one: its port is the current port of QuickDraw.h, in its font. Whatever calls
// QuickDraw about a pane makes it current first; a Graphics does so by itself.
#pragma once
#include <memory>

#include "platform/WeakPointer.h"
#include "platform/toolbox/QuickDraw.h"
#include "strings/KOVAstring.h"

namespace qz {
class Drag;
class Graphics;
class Pane;
class SubPane;

// Listens to one part of a window. The defaults leave everything to the pane.
class PaneDelegate {
 public:
  virtual ~PaneDelegate() = default;
  virtual void PaneClosing(Pane*) {}
  virtual bool PaneEstablishDrawingSurface() { return false; }  // true: it did so in the pane's place
  virtual bool PaneResetDrawingSurface() { return false; }      // likewise
  virtual void PaneClipToBounds(Pane*, Rect*) {}                // makes smaller what can be clicked or has to be drawn
  virtual SubPane* PaneSpecialEmbedder(Pane*) { return nullptr; }  // in what the pane is to lie; null: it looks itself

  // What the user drags over the pane, which takes such things. x, y: of the mouse, from the pane's corner.
  virtual bool PaneDragEnter(SubPane&, const Drag&) { return false; }                       // true: refused
  virtual bool PaneDragOver(SubPane&, int /*x*/, int /*y*/, const Drag&) { return false; }  // true: refused here
  virtual void PaneDragExit(SubPane&, const Drag&) {}  // it has gone on, or has ended, here or elsewhere
  virtual void PaneDropObject(SubPane&, const Drag&) {}
};

class Pane : public WeakTarget {
 public:
  explicit Pane(const Rect& bounds);
  virtual ~Pane();  // of the current pane: afterwards there is none
  Pane(const Pane&) = delete;
  Pane& operator=(const Pane&) = delete;

  // In the coordinates of its port: for a part of a window, in those of the window's content.
  const Rect& Bounds() const { return bounds_; }
  int Width() const { return bounds_.right - bounds_.left; }
  int Height() const { return bounds_.bottom - bounds_.top; }

  // ---- Its text: the application font, 12 points, plain at first ----

  void SetTextFont(const string& name) { textFont_ = name; }  // as in graphics/fonts.h; empty: the application font
  virtual void SetTextSize(int16_t size) { textSize_ = size; }
  void SetTextFace(uint8_t face) { textFace_ = face; }  // TextFaceBits

  // ---- Drawing ----

  std::unique_ptr<Graphics> getGraphics();  // a new one, in the pane's font
  virtual void Redraw(Graphics&) {}         // draws what the pane shows
  virtual void Update();                    // draws it now
  virtual void NextPage();                  // a printed page: ends it and begins the next; any other pane: erases it

  virtual bool IsShown() const { return true; }                // else a Graphics draws nothing on it
  virtual void PixelsWillChange() {}                           // a Graphics is about to draw on it
  virtual bool ErasesToNothing() const { return false; }       // EraseRect makes it transparent
  virtual bool IsPaper() const { return false; }               // its text needs no whole pixels
  virtual bool HasSpecialBackground() const { return false; }  // what lies in it is drawn on more than a plain colour
  virtual void ValidatePane() { ValidatePaneRect(bounds_); }   // needs no update any more
  virtual void ValidatePaneRect(const Rect& /*rect*/) {}

  // Some panes also draw between updates, as a film does. Only a pane itself knows that it can, and when it does.
  bool CanDirectDraw() const { return canDirectDraw_; }
  static void ResetDirectDraw();  // all of them are back to drawing in updates

  // ---- The mouse, in the port's coordinates ----

  virtual bool HandleClick(int /*x*/, int /*y*/, int /*modifiers*/) { return false; }     // true: handled
  virtual bool HandleCMMClick(int /*x*/, int /*y*/, int /*modifiers*/) { return false; }  // for a contextual menu
  virtual void HandleMouseDrag(int /*x*/, int /*y*/) {}                                   // while it holds the mouse
  virtual void HandleMouseMove(int /*x*/, int /*y*/) {}
  virtual void HandleMouseUp(int /*x*/, int /*y*/) {}
  virtual void HandleMouseEnter() {}
  virtual void HandleMouseExit() {}

  void addDelegate(PaneDelegate* delegate);  // not owned; there can be only one
  PaneDelegate* Delegate() const { return mDelegate; }

  // ---- The current pane: until another one is selected, or somebody sets a port ----

  void SelectPane();
  static Pane* CurrentPane();
  static void AboutToYield();  // control leaves the library: no pane and no Graphics stays selected

 protected:
  void SetBounds(const Rect& bounds) { bounds_ = bounds; }

  // Makes its port the current one, and gives back what was before, also the origin. A class that overrides these gives
  // up being current in its destructor: afterwards they are out of reach.
  virtual void EstablishDrawingSurface() {}
  virtual void ResetDrawingSurface() {}
  virtual void EstablishFont();  // for the text of the current port

  void SetCanDirectDraw(bool can) { canDirectDraw_ = can; }
  void StartDirectDraw();  // until the next reset
  bool DrawsDirectly() const { return drawsDirectly_; }

  PaneDelegate* mDelegate = nullptr;

 private:
  Rect bounds_;
  string textFont_;
  int16_t textSize_ = 12;
  uint8_t textFace_ = 0;
  bool canDirectDraw_ = false, drawsDirectly_ = false;
};

// Hears of every pane that is about to die, for as long as it lives itself. A part of a window is announced when it
// closes, and again when it is destroyed.
class PaneDeathNotificationReceiver {
 public:
  PaneDeathNotificationReceiver();
  virtual ~PaneDeathNotificationReceiver();
  PaneDeathNotificationReceiver(const PaneDeathNotificationReceiver&) = delete;
  PaneDeathNotificationReceiver& operator=(const PaneDeathNotificationReceiver&) = delete;
  virtual void PaneDying(Pane* pane) = 0;
};
void NoteImpendingDeath(Pane* pane);  // tells them all

// Something to be brought up to date later, but not for each of many changes. Its end takes it off the list.
class DeferredUpdateDelegate {
 public:
  virtual ~DeferredUpdateDelegate();
  virtual void ApplyDeferredUpdate() = 0;
};
void addDeferredUpdate(DeferredUpdateDelegate* delegate);
void removeDeferredUpdate(DeferredUpdateDelegate* delegate);  // as often as it was added
bool HasDeferredUpdate(DeferredUpdateDelegate* delegate);
void applyDeferredUpdates();  // the last added first. Meanwhile none can be added
}  // namespace qz
