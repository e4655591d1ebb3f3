/*
 * Passes a change of the chosen row, and focus gained or lost, to the hooks of the language's
 * object; without that object a change is dropped.
 */
#include "controls/ComboBox.h"

#include <utility>

#include "controls/RuntimePopupMenu.h"

namespace qz {
Object ComboBox::Owner() const { return Object(reinterpret_cast<RuntimeObject*>(GetRunControl())); }

void ComboBox::Change() {
  const Object owner = Owner();
  if (!owner) return;
  auto* menu = Instance<PopupMenuControl>(owner.get());
  // A Change caused by a handler ends here, so handlers can't nest.
  if (std::exchange(menu->isChanging, 1)) return;
  if (PopupMenuHooks.Change.HandlerOf(owner.get())) RefreshPane();
  PopupMenuHooks.Change.Fire(owner.get());
  menu->receivers.DataChanged();
  menu->isChanging = 0;
}

void ComboBox::PopupMenuGotFocus() { PopupMenuHooks.GotFocus.Fire(Owner().get()); }
void ComboBox::PopupMenuLostFocus() { PopupMenuHooks.LostFocus.Fire(Owner().get()); }
}  // namespace qz
