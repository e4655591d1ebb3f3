// The language's DragItem: what the application drags, or what is dragged to it.
#pragma once
#include "platform/toolbox/Rect.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class Drag;
class SubPane;

bool Accepts(SubPane& pane, const Drag& drag);  // any of it; without a look at more than its types and its files' names
// Another program's, with files that the pane accepts. A text beside them, which file managers offer, only names them,
// and the pane doesn't get it.
bool BringsFiles(SubPane& pane, const Drag& drag);
ObjectDefinition* DragItemClass();

// For the caller. The origin is in the content of the pane's window, and rectangles are counted from there. Null: the
// pane is in none.
RuntimeObject* NewDragItem(SubPane* pane, Point origin, int32_t x, int32_t y, int32_t width, int32_t height);

// Drags what the application has put into it, from that pane. Null: it has ended already.
Drag* StartDrag(RuntimeObject* item, const string& label);

// What of that drag the pane accepts (SubPane::AcceptDrop and AcceptFileDrop), for its handler; a reference for the
// caller. What another program has is fetched: at the latest now where the drag ends here.
RuntimeObject* BuildDragReceived(SubPane* pane, const Drag& drag);
void PlaceReceived(RuntimeObject* item, SubPane& pane, const Drag& drag);  // anew, as the drag has gone on
int32_t DragActionOf(RuntimeObject* item);                                 // one of those in qzruntime/ui/DragItem.h
}  // namespace qz
