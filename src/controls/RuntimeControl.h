// What all controls of the language have in common.
#pragma once
#include "platform/toolbox/Rect.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "ui/menus.h"

namespace qz {
class SubPane;

// The fields of an instance; a derived class has its own behind them. Zeros at first.
struct RuntimeControl {
  RuntimeObject object;
  RuntimeObject* initialParent;  // the control that it will lie in; null: whatever encloses it
  SubPane* pane;                 // that shows it; null before CreatePane and after it has closed
  stringStorage* name;
  int32_t index;          // in its control array, or kNoIndex
  int32_t tabPanelIndex;  // the page that it lies on, from 1; 0: on none
  uint8_t visible, enabled, autoDeactivate;
  uint8_t lockLeft, lockTop, lockRight, lockBottom;  // the edges of its container that it follows
  Rect bounds;                                       // in the window that shows it
  SubPane* parentPane;                               // in which its pane is made
  WeakReference window;                              // that lists it
  RuntimeObject* mouseCursor;                        // counted
  stringStorage *balloonHelp, *disabledBalloonHelp, *helpTag;
  MenuHandlers* menuHandlers;  // owned; null until there is one
};
constexpr int32_t kNoIndex = INT32_MIN;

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

inline RuntimeControl* AsControl(RuntimeObject* object) {  // null for anything else
  return ObjectIsa(object, ControlClass()) ? Instance<RuntimeControl>(object) : nullptr;
}
}  // namespace qz
