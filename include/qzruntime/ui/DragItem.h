/* What is dragged, in both directions.
 *
 * An application makes a DragItem with NewDragItem of a window or control, in its MouseDown, gives it data and calls
 * Drag, which waits until the user has let go:
 *
 *   RuntimeObject* item = controlNewDragItem(control, 10, 10, 100, 20);
 *   dragItemTextSetter(item, 0, text);
 *   DragItemAddItem(item, 10, 40, 100, 20);           a second one, which the next setters fill
 *   dragItemFolderItemSetter(item, 0, file);
 *   DragItemDrag(item);
 *
 * What it was given reads back empty. One that an application receives can only be read, item by item:
 *
 *   do { text = dragItemTextGetter(item, 0); ... } while (DragItemNextItem(item));
 *
 * A list gives one to its DragRow handler, which fills it and answers True: the list drags it then.
 *
 * At the mouse its picture is seen, or else the beginning of its text, or the name of its file.
 *
 * Other programs get a copy of the whole, and don't tell where to. `type` has four letters.
 */
#pragma once
#include "qzruntime/abi.h"

/* DragItem.DragActionDefault and so on: what the user wants to be done. */
enum { kDragActionDefault = 0, kDragActionCopy = 1, kDragActionMove = 2, kDragActionLink = 3 };

QZ_EXPORT void DragItemInitializer(RuntimeObject* item);
QZ_EXPORT void DragItemFinalizer(RuntimeObject* item);

QZ_EXPORT void DragItemAddItem(RuntimeObject* item, int32_t left, int32_t top, int32_t width, int32_t height);
QZ_EXPORT void DragItemDrag(RuntimeObject* item); /* returns at once where no button is down */
QZ_EXPORT uint8_t DragItemNextItem(RuntimeObject* item);
QZ_EXPORT int32_t dragItemGetHandle(RuntimeObject* item, intptr_t parameter); /* a number for an outgoing one, or 0 */

/* ---- The current item's data ---- */

QZ_EXPORT uint8_t DragItemTextAvailable(RuntimeObject* item);
QZ_EXPORT stringStorage* dragItemTextGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void dragItemTextSetter(RuntimeObject* item, intptr_t parameter, stringStorage* text);
QZ_EXPORT uint8_t DragItemPictureAvailable(RuntimeObject* item);
QZ_EXPORT RuntimeObject* dragItemPictureGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void dragItemPictureSetter(RuntimeObject* item, intptr_t parameter, RuntimeObject* picture);
QZ_EXPORT uint8_t DragItemFolderItemAvailable(RuntimeObject* item);
QZ_EXPORT RuntimeObject* dragItemFolderItemGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void dragItemFolderItemSetter(RuntimeObject* item, intptr_t parameter, RuntimeObject* file);
QZ_EXPORT uint8_t DragItemMacDataAvailable(RuntimeObject* item, stringStorage* type);
QZ_EXPORT stringStorage* DragItemGetMacData(RuntimeObject* item, stringStorage* type);
QZ_EXPORT void DragItemSetMacData(RuntimeObject* item, stringStorage* type, stringStorage* data);
QZ_EXPORT void DragItemSetPrivateMacData(RuntimeObject* item, stringStorage* type, stringStorage* data); /* for this
                                                                                       application alone */

/* ---- Where the current item of a received one lies, in the pane that it is over ---- */

QZ_EXPORT int32_t dragItemDropLeft(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void DragItemDropLeftSetter(RuntimeObject* item, intptr_t parameter, int32_t left);
QZ_EXPORT int32_t dragItemDropTop(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void DragItemDropTopSetter(RuntimeObject* item, intptr_t parameter, int32_t top);
QZ_EXPORT int32_t dragItemDropWidth(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void DragItemDropWidthSetter(RuntimeObject* item, intptr_t parameter, int32_t width);
QZ_EXPORT int32_t dragItemDropHeight(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void DragItemDropHeightSetter(RuntimeObject* item, intptr_t parameter, int32_t height);
