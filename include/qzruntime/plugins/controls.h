/* Controls that plug-ins bring along, and what a plug-in can ask of any control and window.
 *
 *   typedef struct Gauge { int32_t value; } Gauge;
 *
 *   static KOVAcontrol gauge;
 *   static void Redraw(RuntimeObject* control) {
 *     RuntimeObject* graphics = KOVAGetControlGraphics(control);     its (0, 0) is the control's corner
 *     RuntimeGraphicsFillRect(graphics, 0, 0, KOVA_DATA(Gauge, control, &gauge)->value, 20);
 *     KOVAUnlockObject(graphics);
 *   }
 *   static KOVAcontrolBehaviour behaviour = {.redraw = Redraw};
 *   static KOVAcontrol gauge = {
 *       .version = kPluginVersion, .name = "Gauge", .dataSize = sizeof(Gauge), .behaviour = &behaviour};
 *
 *   KOVA_FUNCTION(resolve, PluginRegisterControl)(&gauge);           in KOVAPluginMain
 *
 * (The plug-in calls all functions as it got them from its resolver.) The application places the control like any
 * other, and can derive classes from it.
 *
 * Places are those of the window's content, as GetControlBounds tells them; a Graphics alone begins at the control's
 * corner. Modifiers are those of an EventRecord. Any of the functions below may run code that closes the window.
 * Objects of another class count as Nil.
 *
 * Controls and windows that functions answer here are borrowed, a Graphics comes with a reference for the caller.
 * Pictures are in pictures.h. */
#pragma once
#include "qzruntime/plugins/pictures.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
  kControlTakesFocus = 1,     /* whenever it is visible and enabled */
  kControlShowsFocusRing = 2, /* where another control of the window can take the focus */
  kControlIsControl = 4,      /* its superclass is Control, not RectControl */
  kControlIsOpaque = 8,       /* makes no difference */
  kControlSetsCursor = 32
};

/* What has changed, for stateChanged. */
enum { kControlActiveChanged = 1, kControlEnabledChanged = 2, kControlVisibleChanged = 4, kControlBoundsChanged = 8 };

/* What the window tells the control. Each can be null. Where an answer is asked for, 1 means "handled". Any of them may
 * close the window or release the control. */
typedef struct KOVAcontrolBehaviour {
  void (*construct)(RuntimeObject* control);
  void (*destruct)(RuntimeObject* control);
  void (*redraw)(RuntimeObject* control); /* also into a picture or on a page: KOVAGetControlGraphics tells */
  uint8_t (*click)(RuntimeObject* control, int32_t x, int32_t y, int32_t modifiers); /* 1: it follows the mouse */
  void (*mouseDrag)(RuntimeObject* control, int32_t x, int32_t y);
  void (*mouseUp)(RuntimeObject* control, int32_t x, int32_t y);
  void (*gainedFocus)(RuntimeObject* control);
  void (*lostFocus)(RuntimeObject* control);
  uint8_t (*keyPress)(RuntimeObject* control, int32_t character, int32_t key, int32_t modifiers); /* in Unicode */
  void (*open)(RuntimeObject* control); /* it lies in its window from now on */
  void (*close)(RuntimeObject* control);
  void (*idle)(RuntimeObject* control); /* six times a second */
  void (*drawOffscreen)(RuntimeObject* control,
                        RuntimeObject* graphics);    /* where given, redraw is for the screen alone */
  void (*specialBackground)(RuntimeObject* control); /* isn't called: what lies behind a control is drawn before it */
  RuntimeFunction reserved[2];
  void (*mouseEnter)(RuntimeObject* control);
  void (*mouseExit)(RuntimeObject* control);
  void (*mouseMove)(RuntimeObject* control, int32_t x, int32_t y);
  void (*stateChanged)(RuntimeObject* control, int32_t which); /* one of those above */
  void (*action)(RuntimeObject* control, int32_t zero);        /* isn't called */
  void* (*controlHandle)(RuntimeObject* control);
  uint8_t (*mouseWheel)(RuntimeObject* control, int32_t x, int32_t y, int32_t delta);
  void (*enableMenuItems)(RuntimeObject* control);
  uint8_t (*menuCommand)(RuntimeObject* control, RuntimeObject* item);
  uint8_t (*acceptFocus)(RuntimeObject* control); /* without kControlTakesFocus, from record version 8 */
} KOVAcontrolBehaviour;

typedef struct KOVAcontrol {
  int32_t version;
  const char* name;
  int32_t dataSize;
  int32_t flags;
  void* reserved[4];
  KOVAproperty* properties;
  int32_t propertyCount;
  KOVAmethodDefinition* methods;
  int32_t methodCount;
  KOVAevent* events;
  int32_t eventCount;
  KOVAcontrolBehaviour* behaviour;
  int32_t dataOffset; /* set by the library */
  /* From record version 4. */
  KOVAeventInstance* eventInstances;
  int32_t eventInstanceCount;
  const char* interfaces;
  void* reservedToo[4];
} KOVAcontrol;

/* Records of version 1. Their properties are all fields; their methods lie in the table of RegisterPluginExports. */
typedef struct KOVAproperty1 {
  void* reserved;
  const char* name;
  const char* type;
  int32_t flags;
  int32_t offset;
} KOVAproperty1;
typedef struct KOVAcontrol1 { /* is cast for PluginRegisterControl */
  int32_t version;
  const char* name;
  int32_t dataSize;
  int32_t flags;
  void* reserved[2];
  KOVAproperty1* properties;
  int32_t propertyCount;
  KOVAmethodDefinition1* methods;
  int32_t methodCount;
  KOVAevent* events;
  int32_t eventCount;
  KOVAcontrolBehaviour* behaviour;
  int32_t dataOffset;
} KOVAcontrol1;

/* Of two controls with one name the later one counts. */
QZ_EXPORT void PluginRegisterControl(KOVAcontrol* record);

/* ---- Any control ---- */

QZ_EXPORT stringStorage* KOVAGetControlName(RuntimeObject* control);             /* with a reference for the caller */
QZ_EXPORT void PluginGetControlBounds(RuntimeObject* control, KOVArect* bounds); /* or "GetControlBounds" */
QZ_EXPORT uint8_t GetControlVisible(RuntimeObject* control); /* as far as it and what it lies in want it */
QZ_EXPORT void SetControlVisible(RuntimeObject* control, uint8_t visible);
QZ_EXPORT uint8_t GetTabPanelVisible(RuntimeObject* control); /* its page of a panel is the one that shows */
/* 0 also while its window isn't the active one, unless its AutoDeactivate is False. */
QZ_EXPORT uint8_t KOVAGetControlEnabled(RuntimeObject* control);
QZ_EXPORT uint8_t KOVAGetControlFocus(RuntimeObject* control);
QZ_EXPORT void KOVASetControlFocus(RuntimeObject* control, uint8_t focus); /* 0: takes it from this one alone */

/* While the control is drawn, for what it is drawn on; this one draws nothing afterwards. At any other time, for the
 * window. Null: nothing shows the control. */
QZ_EXPORT RuntimeObject* KOVAGetControlGraphics(RuntimeObject* control);

QZ_EXPORT void KOVAInvalidateControl(RuntimeObject* control); /* it is drawn at the next chance */
QZ_EXPORT void KOVAInvalidateControlRect(RuntimeObject* control, int32_t left, int32_t top, int32_t right,
                                         int32_t bottom);

QZ_EXPORT RuntimeObject* KOVAGetControlParent(RuntimeObject* control); /* null: it lies in the window itself */
QZ_EXPORT RuntimeObject* getControlWindow(RuntimeObject* control);     /* around all containers */
QZ_EXPORT void KOVASetSpecialBackground(RuntimeObject* control);       /* does nothing: see the callback */

/* The control of the system behind it, or null: it has none; and how that is drawn elsewhere, at the place that it has
 * in its window. */
QZ_EXPORT void* KOVAGetControlHandle(RuntimeObject* control);
QZ_EXPORT void DrawOffscreenMacControl(RuntimeObject* graphics, void* handle);

/* Setters of fields that have the control drawn anew. `offset` is the field's place in the object. */
QZ_EXPORT void intInvalidateSetter(RuntimeObject* control, intptr_t offset, int32_t value);
QZ_EXPORT void boolInvalidateSetter(RuntimeObject* control, intptr_t offset, uint8_t value);
QZ_EXPORT void stringInvalidateSetter(RuntimeObject* control, intptr_t offset, stringStorage* value);
QZ_EXPORT void objInvalidateSetter(RuntimeObject* control, intptr_t offset, RuntimeObject* value);

/* What the classes of plug-ins' controls are made of. */
QZ_EXPORT void CustomControlConstructor(RuntimeObject* control);
QZ_EXPORT void CustomControlDestructor(RuntimeObject* control);
QZ_EXPORT void CustomControlCreatePane(RuntimeObject* control);

/* ---- Windows and menus: only to be passed on ---- */

QZ_EXPORT void* KOVAGetWindowHandle(RuntimeObject* window);  /* null: it isn't open */
QZ_EXPORT uint8_t KOVAIsHIViewWindow(RuntimeObject* window); /* 0 */
QZ_EXPORT void KOVARefreshWindow(void* handle);              /* draws now what is invalid */

/* The menu of a PopupMenu, until it is released or asked for again. */
QZ_EXPORT void* KOVAGetPopupMenuHandle(RuntimeObject* popupMenu);
QZ_EXPORT void KOVAReleasePopupMenuHandle(RuntimeObject* popupMenu);

#ifdef __cplusplus
}
#endif
