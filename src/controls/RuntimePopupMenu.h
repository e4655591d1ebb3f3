// The language's pop-up menu. Its functions work through the pane's ComboBox, so that they serve every subclass whose
// pane is one.
#pragma once
#include "controls/ComboBox.h"
#include "controls/RuntimeControl.h"
#include "runtime/notifiers.h"

namespace qz {
struct PopupMenuEvents {
  Event<void()> Change{"Change()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<uint8_t(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer) As Boolean"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
};
inline PopupMenuEvents PopupMenuHooks;

struct PopupMenuControl {
  RuntimeControl control;
  stringStorage *dataSource, *dataField;
  static const DataAwareControl dataAware;
  stringStorage* initialValue;  // the rows that each new pane begins with
  stringStorage* addedRows;     // behind these, in the next one alone
  int32_t listIndex;            // that is chosen there at first
  ObjFontStructure font;
  DataNotifierHandler receivers;
  RuntimeObject* boundList;  // counted; null: none
  uint8_t isChanging;        // Change is running, and isn't raised again
};

ObjectDefinition* PopupMenuClass();
void ShowMenuIn(RuntimeObject* menu, ComboBox* widget);  // a new one, which gets the rows that wait for it
ObjectDefinition* PopupRowTagClass();                    // tells of the chosen row's tag
}  // namespace qz
