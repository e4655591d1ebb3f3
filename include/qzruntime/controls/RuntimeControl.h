/* The functions behind the Control class, the root of all controls, and RectControl, that of all which are seen.
 *
 * A control gets its pane when its window is built, and loses it when either closes. Properties are stored meanwhile.
 * Accessors take a parameter, which is 0 where nothing else is said.
 *
 * All properties of a new control are 0, False or empty: it is neither seen nor enabled, and black on black. Set its
 * place, Visible, Enabled and AutoDeactivate (grey while its window isn't active), and of an EditField BackColor to
 * 0xFFFFFF, Border and UseFocusRing. Text sizes and fonts can stay: 0 and "" are the usual ones. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/layout.h"

/* ---- Life ---- */

QZ_EXPORT void RuntimeControlInitializer(RuntimeObject* control);
QZ_EXPORT void RuntimeControlFinalizer(RuntimeObject* control);
QZ_EXPORT void RectControlDefaultConstructor(RuntimeObject* control); /* does nothing */
QZ_EXPORT void NilCreatePane(RuntimeObject* control);                 /* the CreatePane of controls that aren't seen */
/* Closes what lies in it, then itself, each with its Close event, and takes them out of their window. Of a control
 * array the members above move down. */
QZ_EXPORT void ControlClose(RuntimeObject* control);

/* ---- What it belongs to ---- */

QZ_EXPORT RuntimeObject* controlWindowGetter(RuntimeObject* control, intptr_t parameter); /* that it was added to */
/* That it lies in, or Nil. A new one lies in the last group box, canvas, panel or container that it was placed in;
 * others are only behind it. */
QZ_EXPORT RuntimeObject* ControlParentGetter(RuntimeObject* control, intptr_t parameter);
/* It goes to the parent's page; of a panel itself, to that of its TabPanelIndex. Raises InvalidParentException for a
 * control of another window, itself, and those that lie in it. */
QZ_EXPORT void ControlParentSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* parent);
QZ_EXPORT void ControlInitialParentSetter(RuntimeObject* control, intptr_t parameter, stringStorage* name);
/* The page that it lies on: TabPanelIndex counts from 1 and has 0 for none, PanelIndex is one less. */
QZ_EXPORT void ControlTabPanelIndexSetter(RuntimeObject* control, intptr_t parameter, int32_t index);
QZ_EXPORT int32_t ControlPanelIndexGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void ControlPanelIndexSetter(RuntimeObject* control, intptr_t parameter, int32_t index);
QZ_EXPORT int32_t controlMacControlHandleGetter(RuntimeObject* control, intptr_t parameter); /* 0: none */

/* ---- Showing and enabling: its own wish, which what it lies in can overrule ---- */

QZ_EXPORT uint8_t controlVisibleGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void ControlVisibleSetter(RuntimeObject* control, intptr_t parameter, uint8_t visible);
QZ_EXPORT uint8_t controlEnabledGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlEnabledSetter(RuntimeObject* control, intptr_t parameter, uint8_t enabled);
QZ_EXPORT uint8_t controlActiveGetter(RuntimeObject* control, intptr_t parameter); /* its window is */
QZ_EXPORT uint8_t controlAutoDeactivateGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlAutoDeactivateSetter(RuntimeObject* control, intptr_t parameter, uint8_t follows);

/* ---- Place: in its window, or in the ContainerControl that holds it ---- */

/* The parameter is kBoundsLeft and so on. */
QZ_EXPORT int32_t ctlPosGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void ctlPosSetter(RuntimeObject* control, intptr_t parameter, int32_t value);
QZ_EXPORT void RuntimeControlMove(RuntimeObject* control, int32_t left, int32_t top, int32_t width, int32_t height);
QZ_EXPORT int32_t RuntimeControlDefaultHeight(RuntimeObject* control);
/* The edges that it follows when what it lies in changes its size. */
QZ_EXPORT uint8_t controlLockLeftGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlLockLeftSetter(RuntimeObject* control, intptr_t parameter, uint8_t locked);
QZ_EXPORT uint8_t controlLockTopGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlLockTopSetter(RuntimeObject* control, intptr_t parameter, uint8_t locked);
QZ_EXPORT uint8_t controlLockRightGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlLockRightSetter(RuntimeObject* control, intptr_t parameter, uint8_t locked);
QZ_EXPORT uint8_t controlLockBottomGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlLockBottomSetter(RuntimeObject* control, intptr_t parameter, uint8_t locked);

/* ---- Drawing. Rectangles are counted from the control's corner ---- */

QZ_EXPORT void RuntimeControlDrawInto(RuntimeObject* control, RuntimeObject* graphics, int32_t left, int32_t top);
QZ_EXPORT void RuntimeControlRefresh(RuntimeObject* control, uint8_t eraseBackground); /* now */
QZ_EXPORT void RuntimeControlRefreshRect(RuntimeObject* control, int32_t x, int32_t y, int32_t width, int32_t height,
                                         uint8_t eraseBackground);
QZ_EXPORT void RuntimeControlInvalidate(RuntimeObject* control, uint8_t eraseBackground); /* when control is back */
QZ_EXPORT void RuntimeControlInvalidateRect(RuntimeObject* control, int32_t x, int32_t y, int32_t width, int32_t height,
                                            uint8_t eraseBackground);

/* ---- Mouse, keys, help, menus, drops ---- */

QZ_EXPORT int32_t controlMouseXGetter(RuntimeObject* control, intptr_t parameter); /* from the window's corner */
QZ_EXPORT int32_t controlMouseYGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void controlMouseCursorSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* cursor);
/* Where it takes the keys; in a window that isn't active, as soon as that is. Edit fields, lists, combo boxes and movie
 * players do, and a Canvas or ContainerControl with AcceptFocus. The others never do, such as push buttons, check boxes
 * and pop-up menus.
 *
 * Tab goes through the same ones but for movie players, which no key uses, in the order in which they were added, and
 * then to the window itself, whose KeyDown gets the keys until the next Tab. A list shows that it has them only with
 * UseFocusRing. Tab also selects the text of a field with one line; this function leaves the selection alone.
 *
 * While another window is active, also a dialog, no control has the keys: LostFocus comes before, GotFocus again
 * afterwards. */
QZ_EXPORT void RuntimeSetFocus(RuntimeObject* control);
QZ_EXPORT void controlHelpTagSetter(RuntimeObject* control, intptr_t parameter, stringStorage* text);
QZ_EXPORT void controlBalloonHelpSetter(RuntimeObject* control, intptr_t parameter, stringStorage* text); /* nothing */
QZ_EXPORT void controlDisabledBalloonHelpSetter(RuntimeObject* control, intptr_t parameter, stringStorage* text);
/* What it does when the user chooses the menu item of that name, as a window's handlers; the last one for a name holds.
 */
QZ_EXPORT void ControlAddMenuHandler(RuntimeObject* control, stringStorage* name, void* handler);

/* What may be dropped on it while it is enabled, also when its window is shown again. Files from other programs come
 * without the text beside them, which only names them. */
QZ_EXPORT void controlAcceptTextDrop(RuntimeObject* control);
QZ_EXPORT void controlAcceptPictureDrop(RuntimeObject* control);
QZ_EXPORT void controlAcceptFileDrop(RuntimeObject* control, stringStorage* type);
QZ_EXPORT void controlAcceptMacDataDrop(RuntimeObject* control, stringStorage* type);
QZ_EXPORT RuntimeObject* controlNewDragItem(RuntimeObject* control, int32_t x, int32_t y, int32_t width,
                                            int32_t height);
