// The language's EditField, in which somebody types a text. Its editor is an EditControl; RuntimeEditRouter makes
// events of what that tells.
#pragma once
#include "controls/DataControl.h"
#include "controls/RuntimeControl.h"
#include "text/FieldText.h"

namespace qz {
class RuntimeEditRouter;

struct EditEvents {
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(Key As String) As Boolean"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
  Event<void()> SelChange{"SelChange()"};
  Event<void()> TextChange{"TextChange()"};
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
  Event<void(stringStorage*, int32_t)> ValidationError{
      "ValidationError(InvalidText As String, StartPosition As Integer)"};
};
inline EditEvents EditHooks;

ObjectDefinition* EditClass();

// The fields of an instance.
struct EditControlObject {
  RuntimeControl control;
  ObjFontStructure font;
  RuntimeEditRouter* router;  // owned; null before the first pane
  FieldText text;
  stringStorage *format, *mask;
  stringStorage* cutLetter;               // with which the last piece ended that was appended
  stringStorage *dataSource, *dataField;  // the name of a DataControl, and the column that the field shows
  static const DataAwareControl dataAware;
  WeakReference boundSource;  // of a stringBinder, which gets the text back
  RuntimeObject* styledText;  // counted; null in a field that isn't styled
  uint32_t backColor, textColor;
  int32_t limitText, alignment;
  uint8_t border, multiLine, scrollBarHorizontal, scrollBarVertical, readOnly, password, styled, acceptTabs;
  uint8_t liveUpdate, useFocusRing;
  uint8_t isCommitting;
  uint8_t endsWithReturn;  // what was appended last
};
inline EditControlObject* EditField(RuntimeObject* field) { return Instance<EditControlObject>(field); }

// The text as it was typed, also while the field shows that in a format of its own. Then it is a number, and has a
// point in every country.
string TypedText(RuntimeObject* field);

void editCommit(RuntimeObject* field);  // the bound source gets the text, as it was typed
// The field keeps the text with its styles, which are read after a dialog, and so does its StyledText.
void EditorCloses(RuntimeObject* field, EditControl& editor);
}  // namespace qz
