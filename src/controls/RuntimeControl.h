// What all controls of the language have in common. A control class is written on top of it like this:
//
//   struct Lamp {                                 its instance: what all controls have, then its own fields
//     RuntimeControl control;
//     uint8_t isOn;
//   };
//
//   ObjectDefinition* LampClass() {
//     static ObjectDefinition* const definition =
//         Define({.name = "Lamp",
//                 .super = RectControlClass(),
//                 .objectSize = sizeof(Lamp),
//                 .properties = {Field<lampOnSetter>("On As Boolean", QZ_FIELD(Lamp, isOn))},
//                 .handlers = {Handler<LampCreatePane>(ControlHooks.CreatePane)}});
//     return definition;
//   }
//
//   QZ_EXPORT void LampCreatePane(RuntimeObject* lamp) {             with what is stored in the instance
//     RuntimeControl& control = Instance<Lamp>(lamp)->control;
//     control.pane = new LampPane(control.parentPane, control.tabPanelIndex, control.bounds);
//   }
//   QZ_EXPORT void lampOnSetter(RuntimeObject* lamp, intptr_t, uint8_t isOn) {
//     Instance<Lamp>(lamp)->isOn = isOn;          stored also while there is no pane
//     if (auto* pane = PaneOf<LampPane>(lamp)) pane->SetOn(isOn);
//   }
//
// All the rest is done here and by the window: where the pane lies, whether it is seen and enabled, its help and
// cursor, its end.
#pragma once
#include "graphics/fonts.h"
#include "platform/toolbox/Rect.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "ui/MacOSMenu.h"
#include "ui/SubPane.h"

namespace qz {
// The fields of an instance; a derived class has its own behind them. Zeros at first.
struct RuntimeControl {
  RuntimeObject object;
  WeakReference initialParent;  // the control that it will lie in; null: whatever encloses it
  SubPane* pane;                // that shows it; null before CreatePane and after it has closed
  stringStorage* name;
  int32_t index;                                     // in its control array, or kNoIndex
  int32_t tabPanelIndex;                             // the page that it lies on, from 1; 0: on none
  uint8_t visible, enabled, autoDeactivate;          // its own wish: what it lies in may be hidden or disabled
  uint8_t lockLeft, lockTop, lockRight, lockBottom;  // the edges of its container that it follows
  Rect bounds;                                       // in the window that shows it
  SubPane* parentPane;                               // in which its pane is made
  WeakReference window;                              // that lists it: a window, or a ContainerControl in one
  RuntimeObject* mouseCursor;                        // counted
  stringStorage *balloonHelp, *disabledBalloonHelp, *helpTag;
  MenuHandlers* menuHandlers;  // owned; null until there is one
  std::shared_ptr<DropTypes> drops;
  int32_t handle;  // its number in platform/Handles.h; 0: nobody has asked
};
constexpr int32_t kNoIndex = INT32_MIN;

// The pane of a control, of the type that its class makes; null while there is none.
template <class PaneType = SubPane>
PaneType* PaneOf(RuntimeObject* control) {
  return static_cast<PaneType*>(reinterpret_cast<RuntimeControl*>(control)->pane);
}

// The font of a caption: a field of the controls that have one.
struct ObjFontStructure {
  stringStorage* TextFont;  // counted: the class's finalizer gives it back
  int16_t TextSize;
  uint8_t Bold, Italic, Underline;

  // The name stays the control's own.
  FontStructure getFont() const { return {TextFont, Bold, Italic, Underline, TextSize}; }
  // The name becomes the other font's own.
  void CopyToFontStructure(FontStructure& font) const { CopyFont(font, getFont()); }
};

struct ControlEvents {
  Event<void()> CreatePane{"CreatePane()"};  // the class's own handler makes the pane
  Event<void()> Open{"Open()"};
  Event<void()> Close{"Close()"};
};
inline ControlEvents ControlHooks;

// Of those that occupy a rectangle.
struct ComponentEvents {
  Event<void(int32_t, int32_t)> MouseMove{"MouseMove(X As Integer, Y As Integer)"};
  Event<void()> MouseEnter{"MouseEnter()"};
  Event<void()> MouseExit{"MouseExit()"};
  Event<void(RuntimeObject*, int32_t)> DropObject{"DropObject(obj As DragItem, action As Integer)"};
  Event<uint8_t(int32_t, int32_t, int32_t, int32_t)> MouseWheel{
      "MouseWheel(X As Integer, Y As Integer, deltaX As Integer, deltaY As Integer) As Boolean"};
  Event<uint8_t(RuntimeObject*, int32_t, int32_t)> ConstructContextualMenu{
      "ConstructContextualMenu(base As MenuItem, x As Integer, y As Integer) As Boolean"};
  Event<uint8_t(RuntimeObject*)> ContextualMenuAction{"ContextualMenuAction(hitItem As MenuItem) As Boolean"};
  Event<uint8_t(RuntimeObject*, int32_t)> DragEnter{"DragEnter(obj As DragItem, action As Integer) As Boolean"};
  Event<void(RuntimeObject*, int32_t)> DragExit{"DragExit(obj As DragItem, action As Integer)"};
  Event<uint8_t(int32_t, int32_t, RuntimeObject*, int32_t)> DragOver{
      "DragOver(x As Integer, y As Integer, obj As DragItem, action As Integer) As Boolean"};
};
inline ComponentEvents ComponentHooks;

ObjectDefinition* ControlClass();
ObjectDefinition* RectControlClass();
ObjectDefinition* PaneChildInterface();  // of a member of a window that isn't a control, but wants to know it

RuntimeControl* ParentOf(const RuntimeControl& control);  // that it lies in, of the same window; null: none
Point OriginOf(const RuntimeControl& control);  // from where its place is counted: the corner of its ContainerControl
// In what its pane has to lie: the pane found around it, or what that lies in, as far as it is of the same view.
SubPane* HomeOf(const RuntimeControl& control, SubPane* found);
void MoveUnshown(RuntimeControl& control, int dh, int dv);  // without a pane, and what lies in it

Object ControlNamed(RuntimeObject* window, const string& name);  // the first one, regardless of case; null: none

inline RuntimeControl* AsControl(RuntimeObject* object) {  // null for anything else
  return ObjectIsa(object, ControlClass()) ? Instance<RuntimeControl>(object) : nullptr;
}
}  // namespace qz
