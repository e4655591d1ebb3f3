// How the pane of a list fires the events of its object.
#pragma once
#include "listbox/ListboxControl.h"
#include "listbox/panes.h"
#include "runtime/notifiers.h"

namespace qz {
inline bool IsOldListbox(RuntimeObject* list) { return ObjectIsa(list, OldListboxClass()); }
inline const CommonListboxEvents& HooksOf(RuntimeObject* list) {
  return IsOldListbox(list) ? static_cast<const CommonListboxEvents&>(OldListboxHooks) : ListboxHooks;
}

// Fire(&CommonListboxEvents::SortColumn, column). Nothing once the pane is closing. Who goes on afterwards holds it.
template <class Event, class... Arguments>
auto RuntimeListbox::Fire(Event event, Arguments... arguments) {
  using Outcome = decltype((HooksOf(nullptr).*event).Fire(nullptr, arguments...));
  if (!owner_) return Outcome{};
  RuntimeObject* list = &owner_->control.object;
  return (HooksOf(list).*event).Fire(list, arguments...);
}

// Whether the application has a handler for it.
template <class Event>
bool RuntimeListbox::Hears(Event event) const {
  return owner_ && (HooksOf(&owner_->control.object).*event).HandlerOf(&owner_->control.object);
}
}  // namespace qz
