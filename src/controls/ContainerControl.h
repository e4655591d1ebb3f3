// The language's ContainerControl: a group of controls with events of its own, which is placed in a window, in a
// control or in another group.
//
// The container is a view like a window (ui/ClassLib/CommonRunView.h), but has none. In the window around it stands its
// EmbeddedWindowControl, a canvas in which the panes of its controls lie and which hands it its events. Until it is
// embedded the container holds that control; then its host does, and the control holds the container.
#pragma once
#include "controls/Canvas.h"

namespace qz {
struct ContainerControlEvents {
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
};
inline ContainerControlEvents ContainerControlHooks;

ObjectDefinition* ContainerControlClass();
ObjectDefinition* EmbeddedWindowControlClass();

RuntimeObject* ContainerOf(RuntimeObject* control);  // that such a control stands for; null: it is another one
bool SharesKeyboard(RuntimeObject* embedded);        // else its container has keys only while the focus is in it
RuntimeCanvas* NewContainerPane(const RuntimeControl& embedded);

void GiveEmbeddedControl(RuntimeObject* container);  // to a new one
// Takes it away: the container has been closed, or becomes a window of its own.
void DropEmbeddedControl(RuntimeObject* container);

// One that was placed while its host was designed. It opens with the host.
void EmbedAsDesigned(RuntimeObject* container, RuntimeObject* host);
void OpenContainer(RuntimeObject* container);    // with the Open events, once
void EndContainerSizing(RuntimeObject* window);  // those in it that were told of the user's sizing hear of its end
}  // namespace qz
