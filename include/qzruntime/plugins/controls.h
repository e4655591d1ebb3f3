/* Controls that plug-ins draw themselves. They are not supported yet: registering one does nothing. */
#pragma once
#include "qzruntime/plugins/plugin.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
  kControlTakesFocus = 1,     /* whenever it is visible and enabled */
  kControlShowsFocusRing = 2, /* where another control of the window can take the focus */
  kControlIsControl = 4,      /* its superclass is Control, not RectControl */
  kControlIsOpaque = 8,
  kControlSetsCursor = 32
};

/* What the window tells the control. Each can be null. Where an answer is asked for, 1 means "handled". */
typedef struct KOVAcontrolBehaviour {
  void (*construct)(RuntimeObject* control);
  void (*destruct)(RuntimeObject* control);
  void (*redraw)(RuntimeObject* control);
  uint8_t (*click)(RuntimeObject* control, int32_t x, int32_t y, int32_t modifiers); /* 1: it follows the mouse */
  void (*mouseDrag)(RuntimeObject* control, int32_t x, int32_t y);
  void (*mouseUp)(RuntimeObject* control, int32_t x, int32_t y);
  void (*gainedFocus)(RuntimeObject* control);
  void (*lostFocus)(RuntimeObject* control);
  uint8_t (*keyPress)(RuntimeObject* control, int32_t character, int32_t key, int32_t modifiers);
  void (*open)(RuntimeObject* control);
  void (*close)(RuntimeObject* control);
  void (*idle)(RuntimeObject* control);
  void (*drawOffscreen)(RuntimeObject* control, RuntimeObject* graphics);
  void (*specialBackground)(RuntimeObject* control);
  RuntimeFunction reserved[2];
  void (*mouseEnter)(RuntimeObject* control);
  void (*mouseExit)(RuntimeObject* control);
  void (*mouseMove)(RuntimeObject* control, int32_t x, int32_t y);
  void (*stateChanged)(RuntimeObject* control, int32_t which); /* 1 active, 2 enabled, 4 visible, 8 bounds */
  void (*action)(RuntimeObject* control, int32_t zero);
  void* (*controlHandle)(RuntimeObject* control);
  uint8_t (*mouseWheel)(RuntimeObject* control, int32_t x, int32_t y, int32_t delta);
  void (*enableMenuItems)(RuntimeObject* control);
  uint8_t (*menuCommand)(RuntimeObject* control, RuntimeObject* item);
  uint8_t (*acceptFocus)(RuntimeObject* control); /* from record version 8 */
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

QZ_EXPORT void PluginRegisterControl(KOVAcontrol* record);

#ifdef __cplusplus
}
#endif
