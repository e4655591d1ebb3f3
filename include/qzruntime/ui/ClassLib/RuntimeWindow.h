/* The functions behind the Window class.
 *
 * A window object exists before its window does, and after it has closed: properties are stored meanwhile, and hold
 * when the window is built. What changes in one handler is seen when control leaves it. One class of windows is derived
 * from "Window" for each design; its Layout event sets the properties, and CreateControls adds what lies in it.
 *
 * A global floating window whose FloaterProcess is this application's creator code is seen while the user is in the
 * application. With any other code it stays hidden.
 *
 * A handler that works on for long shows its progress by Refresh, RefreshRect or UpdateNow of the window, or Refresh or
 * RefreshRect of a control in it: then this window is seen at once. While its Open events are fired, a control's only
 * do so after Show.
 *
 * The properties Composite, LiveResize and MacProcId are only stored. Accessors take a parameter, which is 0 where
 * nothing else is said. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/layout.h"

/* ---- Life ---- */

/* Fires Layout, and builds the window. RuntimeNewObject has run it already. */
QZ_EXPORT void RuntimeCreateWindow(RuntimeObject* window);
QZ_EXPORT void WindowDefaultConstructor(RuntimeObject* window); /* the language's constructor: fires the Open events */
QZ_EXPORT void RuntimeViewDestructor(RuntimeObject* window);

/* The one window of a class that is used by the class's name, with a reference. Nil: the next one made will be it. */
QZ_EXPORT RuntimeObject* RuntimeGetImplicitWindow(stringStorage* className);

/* ---- What lies in it. Members are made with __New, then added from CreateControls, or later ---- */

QZ_EXPORT RuntimeObject* WindowAllocateObject(RuntimeObject* window, RuntimeClass* itsClass);
/* From CreateControls, a second member of a name takes the place of the first one, which is neither seen nor found any
 * more, unless their Index differs: then they are an array. Later, a used name makes an array: the new member gets the
 * next free Index. */
QZ_EXPORT void WindowAddControl(RuntimeObject* window, stringStorage* name, RuntimeObject* member);
QZ_EXPORT void WindowAddMenuHandler(RuntimeObject* window, stringStorage* name, void* handler);
QZ_EXPORT uint8_t gCloningControl; /* 1 while one that was added later gets its pane */
QZ_EXPORT int32_t windowControlCountGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT RuntimeObject* windowControl(RuntimeObject* window, int32_t index);                 /* from 0 */
QZ_EXPORT RuntimeObject* WindowControlFromPoint(RuntimeObject* window, int32_t x, int32_t y); /* always Nil */

/* ---- Showing ---- */

QZ_EXPORT uint8_t WindowVisibleGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void WindowVisibleSetter(RuntimeObject* window, intptr_t parameter, uint8_t visible);
QZ_EXPORT void RuntimeShowWindow(RuntimeObject* window);
QZ_EXPORT void RuntimeHideWindow(RuntimeObject* window);
QZ_EXPORT void RuntimeShowAsWindow(RuntimeObject* window); /* makes it, when it isn't there yet */
/* Returns when it is closed or hidden. Until then the other windows take no input, whatever its frame; but where that
 * isn't modal by itself, those do that open meanwhile. One that closes itself in its first Open isn't shown by the
 * handler that has made it.
 *
 * Afterwards edit fields, check boxes, radio buttons and sliders still answer what the user has left there, but pop-up
 * menus, combo boxes and lists are empty once the window has closed: a dialog with some hides itself, is read, and is
 * closed then. */
QZ_EXPORT void RuntimeShowModal(RuntimeObject* window);
/* Unless it refuses in CancelClose. That comes before the LostFocus of the field that has the keys: who asks there
 * whether something has changed notes it in TextChange. */
QZ_EXPORT void RuntimeCloseWindow(RuntimeObject* window);
/* A sheet or a drawer of the parent, at whose edge the drawer opens. */
enum {
  kShowWithinDefault = -1, /* where there is room */
  kShowWithinTop = 0,
  kShowWithinBottom = 1,
  kShowWithinRight = 2,
  kShowWithinLeft = 3
};
QZ_EXPORT void RuntimeShowWithinWindow(RuntimeObject* window, RuntimeObject* parent, int32_t edge);
QZ_EXPORT void RuntimeShowModalWithinWindow(RuntimeObject* window, RuntimeObject* parent); /* the parent alone waits */
QZ_EXPORT void WindowMaximize(RuntimeObject* window);
QZ_EXPORT void WindowMinimize(RuntimeObject* window);
QZ_EXPORT void WindowRestore(RuntimeObject* window);

/* ---- Place: of the content, on the screen ---- */

/* The parameter is kBoundsLeft and so on. */
QZ_EXPORT int32_t windowPosGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowPosSetter(RuntimeObject* window, intptr_t parameter, int32_t value);
QZ_EXPORT void WindowMove(RuntimeObject* window, int32_t left, int32_t top, int32_t width, int32_t height);

/* Placement: where the window first appears. Left and Top are added to that, so leave them 0 there: a window of Left
 * 100 in the middle of the screen is 100 points to the right of it. Later they are simply its place. */
enum {
  kPlacementDefault = 0,      /* as its frame type has it */
  kPlacementParent = 1,       /* over the front window of its sort; without one as the next */
  kPlacementMainScreen = 2,   /* in the upper half of the main screen */
  kPlacementParentScreen = 3, /* likewise, where the front window of its sort is */
  kPlacementStagger = 4,      /* a little below and to the right of that window */
  kPlacementCenter = 5,       /* in the middle of that screen */

  /* Of a drawer instead: where along the edge. */
  kPlacementDrawerTopLeft = 0,
  kPlacementDrawerCenter = 1,
  kPlacementDrawerBottomRight = 2
};
QZ_EXPORT int32_t windowPlacementGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowPlacementSetter(RuntimeObject* window, intptr_t parameter, int32_t placement);
QZ_EXPORT uint8_t windowFullScreenGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowFullScreenSetter(RuntimeObject* window, intptr_t parameter, uint8_t fullScreen);
/* For the user alone; 0 or less is no limit. The parameter: */
enum { kLimitMinWidth = 0, kLimitMinHeight = 1, kLimitMaxWidth = 2, kLimitMaxHeight = 3 };
QZ_EXPORT int32_t windowMinMaxWidthHeightGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowMinMaxWidthHeightSetter(RuntimeObject* window, intptr_t parameter, int32_t value);

/* ---- Kind and look. The kind and all boxes but CloseBox hold for the next window that is built ---- */

/* Frame. Any other number is a document. */
enum {
  kFrameTypeDocument = 0,
  kFrameTypeMovableModal = 1,   /* modal: until it is closed, the application's other windows take no input */
  kFrameTypeModal = 2,          /* the same */
  kFrameTypeFloating = 3,       /* above the application's other windows */
  kFrameTypePlain = 4,          /* without a title bar */
  kFrameTypeShadowed = 5,       /* likewise, and modal */
  kFrameTypeRounded = 6,        /* as a document, but without menus */
  kFrameTypeGlobalFloating = 7, /* above the windows of all applications */
  kFrameTypeSheet = 8,          /* for RuntimeShowWithinWindow, as is a drawer */
  kFrameTypeMetal = 9,          /* as a document */
  kFrameTypeDrawer = 10,
  kFrameTypeModelessDialog = 11
};
QZ_EXPORT int32_t windowFrameGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowFrameSetter(RuntimeObject* window, intptr_t parameter, int32_t frame);
/* Only the program closes a window without one, whatever buttons and keys the desktop has for that. Modal frames and
 * sheets have none. */
QZ_EXPORT uint8_t windowCloseBoxGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowCloseBoxSetter(RuntimeObject* window, intptr_t parameter, uint8_t has);
QZ_EXPORT uint8_t windowGrowIconGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowGrowIconSetter(RuntimeObject* window, intptr_t parameter, uint8_t has);
QZ_EXPORT uint8_t windowZoomIconGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowZoomIconSetter(RuntimeObject* window, intptr_t parameter, uint8_t has);
QZ_EXPORT uint8_t windowLiveResizeGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowLiveResizeSetter(RuntimeObject* window, intptr_t parameter, uint8_t live);
QZ_EXPORT stringStorage* windowTitleGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowTitleSetter(RuntimeObject* window, intptr_t parameter, stringStorage* title);
QZ_EXPORT uint8_t windowMenusVisibleGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowMenusVisibleSetter(RuntimeObject* window, intptr_t parameter, uint8_t visible);
QZ_EXPORT RuntimeObject* WindowMenuBarGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void WindowMenuBarSetter(RuntimeObject* window, intptr_t parameter, RuntimeObject* menuBar);

/* ---- Drawing ---- */

QZ_EXPORT uint8_t windowHasBackColorGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowHasBackColorSetter(RuntimeObject* window, intptr_t parameter, uint8_t has);
QZ_EXPORT uint32_t windowBackColorGetter(RuntimeObject* window, intptr_t parameter); /* 0x00RRGGBB */
QZ_EXPORT void windowBackColorSetter(RuntimeObject* window, intptr_t parameter, uint32_t color);
QZ_EXPORT RuntimeObject* windowBackdropGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void windowBackdropSetter(RuntimeObject* window, intptr_t parameter, RuntimeObject* picture);
QZ_EXPORT RuntimeObject* windowGraphicsGetter(RuntimeObject* window, intptr_t parameter); /* Nil without a window */
QZ_EXPORT void formRefresh(RuntimeObject* window, uint8_t eraseBackground);
QZ_EXPORT void formRefreshRect(RuntimeObject* window, int32_t x, int32_t y, int32_t width, int32_t height,
                               uint8_t eraseBackground);
QZ_EXPORT void WindowForceUpdateFrontBuffer(RuntimeObject* window); /* draws what has changed, and shows it */
/* asActive: as they look in an active window */
QZ_EXPORT void formDrawInto(RuntimeObject* window, RuntimeObject* graphics, int32_t x, int32_t y, uint8_t asActive);
QZ_EXPORT void formDrawBackground(RuntimeObject* window, RuntimeObject* graphics, int32_t x, int32_t y, int32_t width,
                                  int32_t height, int32_t sourceLeft, int32_t sourceTop);

/* ---- Mouse, help, drops ---- */

QZ_EXPORT int32_t windowMouseXGetter(RuntimeObject* window, intptr_t parameter); /* from the content's corner */
QZ_EXPORT int32_t windowMouseYGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void formMouseCursorSetter(RuntimeObject* window, intptr_t parameter, RuntimeObject* cursor);
QZ_EXPORT void windowBalloonHelpSetter(RuntimeObject* window, intptr_t parameter, stringStorage* text);
QZ_EXPORT RuntimeObject* WindowFocusGetter(RuntimeObject* window, intptr_t parameter); /* in whichever window */
QZ_EXPORT void WindowFocusSetter(RuntimeObject* window, intptr_t parameter, RuntimeObject* control);
QZ_EXPORT void formSetFocus(RuntimeObject* window);

QZ_EXPORT void formAcceptTextDrop(RuntimeObject* window); /* what may be dropped on it */
QZ_EXPORT void formAcceptPictureDrop(RuntimeObject* window);
QZ_EXPORT void formAcceptFileDrop(RuntimeObject* window, stringStorage* type);
QZ_EXPORT void formAcceptMacDataDrop(RuntimeObject* window, stringStorage* type);
QZ_EXPORT RuntimeObject* formNewDragItem(RuntimeObject* window, int32_t x, int32_t y, int32_t width, int32_t height);

/* ---- Numbers that stand for the window; 0 while there is none ---- */

QZ_EXPORT int32_t WindowHandleGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT int32_t windowWindowPtrGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT int32_t windowHWNDGetter(RuntimeObject* window, intptr_t parameter); /* always 0 */
QZ_EXPORT void* WindowToWindowPtr(RuntimeObject* window);
/* Draws at once what has to be drawn in the window that this one stands for. */
QZ_EXPORT void HandleUpdateMacWindow(void* windowRef);
QZ_EXPORT RuntimeObject* WindowDockItemGetter(RuntimeObject* window, intptr_t parameter);

/* ---- The application's windows ---- */

QZ_EXPORT int32_t getWindowCount(void);            /* that aren't closing */
QZ_EXPORT RuntimeObject* getWindow(int32_t index); /* from 0, with a reference for the caller */

/* A control by name; null: the window has none. RuntimeControlFetch adds no reference, the others do. */
QZ_EXPORT RuntimeObject* RuntimeControlFetch(RuntimeObject* window, stringStorage* name);
QZ_EXPORT RuntimeObject* RuntimeControlReference(RuntimeObject* window, stringStorage* name);
QZ_EXPORT RuntimeObject* RuntimeControlArrayItemReference(RuntimeObject* window, stringStorage* name, int32_t index);

QZ_EXPORT uint8_t gCMMClick;        /* what the next function answers. To read */
QZ_EXPORT uint8_t IsCMMClick(void); /* the mouse click that is being handled asks for a contextual menu */
QZ_EXPORT void clearFocus(void);
