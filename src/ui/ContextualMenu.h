// Menus that stand outside the bar: the language's control that shows texts at the mouse, and menus for the library's
// own code and that of plug-ins.
#pragma once
#include "platform/toolbox/Rect.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
struct ContextualMenuEvents {
  Event<void(stringStorage*)> Action{"Action(item As String)"};
};
inline ContextualMenuEvents ContextualMenuHooks;

ObjectDefinition* ContextualMenuClass();

Object CreateRunMenuItem(const string& name, const string& text);

// A menu whose choice goes to a listener instead of menu handlers. Its items lie below `root`.
class ContextualMenuImp {
 public:
  struct Listener {
    virtual ~Listener() = default;
    virtual void ItemChosen(ContextualMenuImp& menu, RuntimeObject* item) = 0;
    virtual void NothingChosen(ContextualMenuImp& menu) = 0;
  };
  Object ShowContextualMenu(const Point* place);  // on the screen; null: at the mouse. Answers what was chosen, or null

  const Object root = CreateRunMenuItem("", "");
  Listener* listener = nullptr;
};
}  // namespace qz
