#include "controls/RuntimeDataControl.h"

#include <utility>

#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/strings/encodings.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/notifiers.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
using Way = DataControlPane::Way;

RuntimeDataControl& Of(RuntimeObject* object) { return *Instance<RuntimeDataControl>(object); }
DataControlPane* PaneIn(RuntimeObject* object) { return PaneOf<DataControlPane>(object); }
void LookHasChanged(RuntimeObject* object) {
  if (PaneIn(object)) PaneIn(object)->InvalidatePane();
}

struct DataControlAction {
  RuntimeObject object;
  RuntimeObject* dataControl;  // counted
  RecordAction action;
};
}  // namespace

ObjectDefinition* DataControlActionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "DataControlAction",
              .objectSize = sizeof(DataControlAction),
              .finalizer = Code<DataControlActionDestructor>(),
              .methods = {Method<DataControlActionPerformAction>("PerformAction()")},
              .interfaces = {ActionNotificationReceiverClass()}});
  return definition;
}

ObjectDefinition* DataControlClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "DataControl",
       .super = RectControlClass(),
       .objectSize = sizeof(RuntimeDataControl),
       .initializer = Code<DataControlConstructor>(),
       .finalizer = Code<DataControlDestructor>(),
       .properties = {Field<DataControlCaptionSetter>("Caption As String", QZ_FIELD(RuntimeDataControl, caption)),
                      Field<DataControlTableNameSetter>("TableName As String", QZ_FIELD(RuntimeDataControl, tableName)),
                      Field<DataControlQuerySetter>("SQLQuery As String", QZ_FIELD(RuntimeDataControl, query)),
                      Property<DataControlDBGetter, DataControlDBSetter>("Database As Database"),
                      Property<shortGetter, DataControlAlignSetter>("TextAlign As Integer",
                                                                    offsetof(RuntimeDataControl, align)),
                      Field<DataControlColorSetter>("TextColor As Color", QZ_FIELD(RuntimeDataControl, color)),
                      Field<DataControlFontSetter>("TextFont As String", QZ_FIELD(RuntimeDataControl, font.TextFont)),
                      Property<shortGetter, DataControlSizeSetter>("TextSize As Integer",
                                                                   offsetof(RuntimeDataControl, font.TextSize)),
                      Field<DataControlAttributeSetter>("Bold As Boolean", QZ_FIELD(RuntimeDataControl, font.Bold)),
                      Field<DataControlAttributeSetter>("Italic As Boolean", QZ_FIELD(RuntimeDataControl, font.Italic)),
                      Field<DataControlAttributeSetter>("Underline As Boolean",
                                                        QZ_FIELD(RuntimeDataControl, font.Underline)),
                      Property<nullptr, DataControlControlBindSetter>("ControlBind As Integer"),
                      Field<DataControlReadOnlySetter>("ReadOnly As Boolean", QZ_FIELD(RuntimeDataControl, readOnly)),
                      Property<DataControlGetConstant>("kInsert As Integer", kDataControlInsert),
                      Property<DataControlGetConstant>("kUpdate As Integer", kDataControlUpdate),
                      Property<DataControlGetConstant>("kDelete As Integer", kDataControlDelete),
                      Property<DataControlRecordLockedGetter>("RecordLocked As Boolean"),
                      Field("Commit As Boolean", QZ_FIELD(RuntimeDataControl, commits)),
                      Property<DataControlEncodingGetter, DataControlEncodingSetter>("Encoding As TextEncoding")},
       .methods = {Method<DataControlGetField>("GetField(v As Integer) As String"),
                   Method<DataControlFieldCount>("FieldCount() As Integer"),
                   Method<DataControlGetCursor>("Cursor() As RecordSet"),
                   Method<DataControlGetCursor>("RecordSet() As RecordSet"), Method<DataControlMoveNext>("MoveNext()"),
                   Method<DataControlMovePrev>("MovePrevious()"), Method<DataControlMoveFirst>("MoveFirst()"),
                   Method<DataControlMoveLast>("MoveLast()"), Method<DataControlMoveTo>("MoveTo(v As Integer)"),
                   Method<DataControlRowCount>("RecordCount() As Integer"),
                   Method<DataControlRowCount>("RowCount() As Integer"), Method<DataControlRow>("Row() As Integer"),
                   Method<DataControlRunQuery>("RunQuery()"), Method<DataControlAddNewRecord>("Insert()"),
                   Method<DataControlDeleteRecord>("Delete()"), Method<DataControlUpdateRecord>("Update()"),
                   Method<DataControlGetBoundPart>("getBoundPart(v As String) As Object"),
                   Method<DataControlClearBoundControls>("ClearBoundControls()"),
                   Method<DataControlNewRecord>("NewRecord()")},
       .events = Events(DataControlHooks),
       .handlers = {Handler<DataControlCreatePane>(ControlHooks.CreatePane)},
       .interfaces = {BindingPartInterfaceClass()}});
  return definition;
}

// ---- Life ----

QZ_EXPORT void DataControlConstructor(RuntimeObject* object) { Of(object).encoding = GetEncodingObjectFromCode(kUTF8); }

QZ_EXPORT void DataControlCreatePane(RuntimeObject* object) {
  Of(object).control.pane = new DataControlPane(Of(object).control);
  OpenQuery(object);
}

QZ_EXPORT void DataControlDestructor(RuntimeObject* object) {
  RuntimeDataControl& control = Of(object);
  DataControlControlBindSetter(object, 0, 0);
  delete std::exchange(control.columns, nullptr);
  for (stringStorage** text : {&control.caption, &control.tableName, &control.query, &control.font.TextFont})
    RemoveReference(std::exchange(*text, nullptr));
  RuntimeUnlockObject(std::exchange(control.database, nullptr));
  RuntimeUnlockObject(std::exchange(control.encoding, nullptr));
}

// ---- The bound controls ----

void AddBindControl(RuntimeObject* dataControl, RuntimeObject* control, const DataAwareControl& how) {
  auto*& bound = Of(dataControl).bound;
  if (!bound) bound = new std::vector<BoundControl>;
  bound->insert(bound->begin(), {Object(control), &how, {}, {}, {}, false});
}
void DelBindControl(RuntimeObject* dataControl, RuntimeObject* control) {
  auto* bound = Of(dataControl).bound;
  if (!bound) return;
  const auto found =
      std::ranges::find_if(*bound, [&](const BoundControl& each) { return each.control.get() == control; });
  if (found == bound->end()) return;
  const BoundControl released = *found;
  bound->erase(found);
}
void DataControlRepopulateData(RuntimeObject* dataControl) { ShowRecord(dataControl); }

QZ_EXPORT void DataControlControlBindSetter(RuntimeObject* object, intptr_t, int32_t) {
  delete std::exchange(Of(object).bound, nullptr);
}

// ---- How it looks ----

QZ_EXPORT void DataControlCaptionSetter(RuntimeObject* object, intptr_t, stringStorage* caption) {
  stringSetter(object, offsetof(RuntimeDataControl, caption), caption);
  LookHasChanged(object);
}
QZ_EXPORT void DataControlAlignSetter(RuntimeObject* object, intptr_t, int32_t align) {
  Of(object).align = static_cast<int16_t>(align);
  LookHasChanged(object);
}
QZ_EXPORT void DataControlColorSetter(RuntimeObject* object, intptr_t, uint32_t color) {
  Of(object).color = color;
  LookHasChanged(object);
}
QZ_EXPORT void DataControlFontSetter(RuntimeObject* object, intptr_t, stringStorage* name) {
  stringSetter(object, offsetof(RuntimeDataControl, font.TextFont), name);
  LookHasChanged(object);
}
QZ_EXPORT void DataControlSizeSetter(RuntimeObject* object, intptr_t, int32_t size) {
  Of(object).font.TextSize = static_cast<int16_t>(size);
  LookHasChanged(object);
}
QZ_EXPORT void DataControlAttributeSetter(RuntimeObject* object, intptr_t attribute, uint8_t on) {
  boolSetter(object, attribute, on);
  LookHasChanged(object);
}

// ---- The table and the query ----

QZ_EXPORT void DataControlTableNameSetter(RuntimeObject* object, intptr_t, stringStorage* table) {
  stringSetter(object, offsetof(RuntimeDataControl, tableName), table);
  OpenQuery(object);
}
QZ_EXPORT void DataControlQuerySetter(RuntimeObject* object, intptr_t, stringStorage* query) {
  stringSetter(object, offsetof(RuntimeDataControl, query), query);
}
QZ_EXPORT RuntimeObject* DataControlDBGetter(RuntimeObject* object, intptr_t) {
  return RuntimeLockObject(Of(object).database);
}
QZ_EXPORT void DataControlDBSetter(RuntimeObject* object, intptr_t, RuntimeObject* database) {
  objSetter(object, offsetof(RuntimeDataControl, database), database);
  OpenQuery(object);
}
QZ_EXPORT void DataControlReadOnlySetter(RuntimeObject* object, intptr_t, uint8_t readOnly) {
  Of(object).readOnly = readOnly;
  ShowRecord(object);
}
QZ_EXPORT RuntimeObject* DataControlEncodingGetter(RuntimeObject* object, intptr_t) {
  return RuntimeLockObject(Of(object).encoding);
}
QZ_EXPORT void DataControlEncodingSetter(RuntimeObject* object, intptr_t, RuntimeObject* encoding) {
  objSetter(object, offsetof(RuntimeDataControl, encoding), encoding);
}
QZ_EXPORT int32_t DataControlGetConstant(RuntimeObject*, intptr_t constant) { return static_cast<int32_t>(constant); }
QZ_EXPORT uint8_t DataControlRecordLockedGetter(RuntimeObject* object, intptr_t) { return IsLocked(object); }

QZ_EXPORT stringStorage* DataControlGetField(RuntimeObject* object, int32_t column) {
  if (!PaneIn(object) || column < 0 || column >= DataControlFieldCount(object)) return nullptr;
  return ColumnsOf(object)[static_cast<size_t>(column)].name.ExtractStringStorage();
}
QZ_EXPORT int32_t DataControlFieldCount(RuntimeObject* object) {
  return PaneIn(object) ? static_cast<int32_t>(ColumnsOf(object).size()) : 0;
}
QZ_EXPORT RuntimeObject* DataControlGetCursor(RuntimeObject* object) {
  return PaneIn(object) ? RuntimeLockObject(PaneIn(object)->records.RecordSetObject()) : nullptr;
}
QZ_EXPORT int32_t DataControlRowCount(RuntimeObject* object) {
  return PaneIn(object) ? PaneIn(object)->records.Count() : 0;
}
QZ_EXPORT int32_t DataControlRow(RuntimeObject* object) {
  return DataControlRowCount(object) ? PaneIn(object)->records.Row() + 1 : 0;
}

// ---- What it does: DataControlRecords.cpp ----

QZ_EXPORT void DataControlMoveNext(RuntimeObject* object) { MoveTo(object, Way::kNext); }
QZ_EXPORT void DataControlMovePrev(RuntimeObject* object) { MoveTo(object, Way::kPrevious); }
QZ_EXPORT void DataControlMoveFirst(RuntimeObject* object) { MoveTo(object, Way::kFirst); }
QZ_EXPORT void DataControlMoveLast(RuntimeObject* object) { MoveTo(object, Way::kLast); }
QZ_EXPORT void DataControlMoveTo(RuntimeObject* object, int32_t row) {
  if (row >= 1) MoveTo(object, row - 1);
}
QZ_EXPORT void DataControlRunQuery(RuntimeObject* object) { RunQuery(object); }
QZ_EXPORT void DataControlAddNewRecord(RuntimeObject* object) { Perform(object, RecordAction::kInsert); }
QZ_EXPORT void DataControlDeleteRecord(RuntimeObject* object) { Perform(object, RecordAction::kDelete); }
QZ_EXPORT void DataControlUpdateRecord(RuntimeObject* object) { Perform(object, RecordAction::kUpdate); }
QZ_EXPORT void DataControlNewRecord(RuntimeObject* object) { Perform(object, RecordAction::kNewRecord); }
QZ_EXPORT void DataControlClearBoundControls(RuntimeObject* object) { ClearControls(object); }

// ---- Parts to bind to ----

QZ_EXPORT RuntimeObject* DataControlGetBoundPart(RuntimeObject* object, stringStorage* name) {
  constexpr const char* kParts[] = {"getAddNewAction", "getUpdateAction", "getDeleteAction", "getNewRecordAction"};
  const auto part = std::ranges::find_if(kParts, [&](const char* each) { return ustrcmpi(Bytes(name), each) == 0; });
  RuntimeObject* made = part == std::end(kParts) ? nullptr : CreateInstance(DataControlActionClass());
  if (!made) return nullptr;
  Instance<DataControlAction>(made)->dataControl = RuntimeLockObject(object);
  Instance<DataControlAction>(made)->action = static_cast<RecordAction>(part - kParts);
  return made;
}
QZ_EXPORT void DataControlActionDestructor(RuntimeObject* action) {
  RuntimeUnlockObject(std::exchange(Instance<DataControlAction>(action)->dataControl, nullptr));
}
QZ_EXPORT void DataControlActionPerformAction(RuntimeObject* action) {
  const auto* fields = Instance<DataControlAction>(action);
  if (fields->dataControl) Perform(fields->dataControl, fields->action);
}
}  // namespace qz
