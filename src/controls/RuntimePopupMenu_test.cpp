#include "controls/RuntimePopupMenu.h"

#include <vector>

#include "controls/OSControl.h"
#include "platform/wait.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/values/VariantBoxes.h"
#include "qzruntime/values/VariantConversions.h"
#include "runtime/RunTimer.h"
#include "support/Caught.h"
#include "support/ControlWindow.h"
#include "support/DataControls.h"
#include "support/Subclass.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
std::string log;
uint8_t takesClicks;
std::function<void(RuntimeObject*)> whenChanged;
std::function<void()> whenPressed;

std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }

RuntimeClass* MenuClass() {
  static RuntimeClass* const menus =
      Subclass("Sizes", PopupMenuClass(),
               {On(PopupMenuHooks.Change,
                   [](RuntimeObject* self) {
                     log += "Change" + std::to_string(RuntimeComboBoxSelectionGetter(self, 0)) + " ";
                     if (whenChanged) whenChanged(self);
                   }),
                On(PopupMenuHooks.MouseDown,
                   [](RuntimeObject*, int32_t x, int32_t y) {
                     log += "Down" + std::to_string(x) + "," + std::to_string(y) + " ";
                     if (whenPressed) whenPressed();
                     return takesClicks;
                   }),
                On(PopupMenuHooks.MouseUp, [](RuntimeObject*, int32_t x, int32_t y) -> uint8_t {
                  log += "Up" + std::to_string(x) + "," + std::to_string(y) + " ";
                  return 0;
                })});
  return menus;
}

// A window with a pop-up menu that covers {20, 10, 42, 130}.
class PopupMenus : public ControlWindow {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    takesClicks = 0;
    menu = Make(MenuClass(), {20, 10, 42, 130});
  }
  void TearDown() override {
    whenChanged = nullptr, whenPressed = nullptr;
    menu = {};
    ControlWindow::TearDown();
  }
  void AddRows(std::initializer_list<const char*> texts) {
    for (const char* text : texts) RuntimeComboBoxAddRow(menu.get(), string(text, kUTF8).storage());
  }
  void Add(std::initializer_list<const char*> texts) {
    ControlWindow::Add(menu, "Sizes");
    AddRows(texts);
  }
  std::string Rows() {
    std::string rows;
    for (int32_t row = 0; row < RuntimeComboBoxCountGetter(menu.get(), 0); ++row)
      rows += Take(RuntimeComboBoxGetRow(menu.get(), row)) + "|";
    return rows;
  }
  int32_t Chosen() { return RuntimeComboBoxSelectionGetter(menu.get(), 0); }
  void Choose(int32_t row) { RuntimeComboBoxSelectionSetter(menu.get(), 0, row); }
  std::string Shown() {  // on the button
    return std::string(PaneOf<OSControl>(menu.get())->getTitle().Bytes());
  }
  std::string After(std::function<void()> act) {  // the events of it
    log.clear();
    act();
    return log;
  }

  Object menu;
};

TEST_F(PopupMenus, KeepRowsUntilTheyAreShown) {
  struct {
    const char* initial;
    int32_t chosen;
    const char* rows;
    int32_t after;
  } cases[] = {{"Small\r\nLarge", 0, "Small|Large|", 0},
               {"Small\r\rLarge\r", 2, "Small||Large|", 2},
               {"Small\nLarge", 9, "Small|Large|", 1},
               {"Small", -1, "Small|", -1},
               {"", 1, "", -1}};
  for (auto& c : cases) {
    menu = Make(MenuClass(), {20, 10, 42, 130});
    Instance<PopupMenuControl>(menu.get())->initialValue = string(c.initial).Detach();
    Choose(c.chosen);
    EXPECT_EQ(Rows() + std::to_string(Chosen()), "-1");
    ControlWindow::Add(menu, "Sizes");
    EXPECT_EQ(Rows(), c.rows) << c.initial;
    EXPECT_EQ(Chosen(), c.after) << c.initial;
    ControlClose(menu.get());
  }
  menu = Make(MenuClass(), {20, 10, 42, 130});
  Instance<PopupMenuControl>(menu.get())->initialValue = string("Tiny").Detach();
  AddRows({"", "Small", "Large", ""});
  RuntimeComboBoxAddRow(menu.get(), string("Größe").GetUTF16String().storage());
  AddRows({""});
  ControlWindow::Add(menu, "Sizes");
  EXPECT_EQ(Rows() + Take(RuntimeComboBoxTextGetter(menu.get(), 0)), "Tiny||Small|Large||Größe||Tiny");
  EXPECT_EQ(log, "");
  ControlClose(menu.get());

  menu = Make(MenuClass(), {20, 10, 42, 130});
  AddRows({"", "Small", ""});
  Choose(1);
  ControlWindow::Add(menu, "Sizes");
  EXPECT_EQ(Rows() + Take(RuntimeComboBoxTextGetter(menu.get(), 0)), "|Small||Small") << "empty rows count";
  ControlClose(menu.get());
  EXPECT_EQ(Rows() + std::to_string(Chosen()) + Take(RuntimeComboBoxGetString(menu.get())), "-1");
}

TEST_F(PopupMenus, HaveTheirFirstRowsWheneverTheirWindowIsShown) {
  Instance<PopupMenuControl>(menu.get())->initialValue = string("Small\rLarge").Detach();
  Choose(1);
  Add({"Huge"});
  Choose(0);
  auto showAgain = [&] {
    RuntimeShowAsWindow(window);
    std::string rows = Rows() + std::to_string(Chosen());
    RuntimeCloseWindow(window);
    return rows;
  };
  RuntimeCloseWindow(window);
  EXPECT_EQ(Rows(), "");
  EXPECT_EQ(showAgain(), "Small|Large|1");
  AddRows({"Tiny"});
  EXPECT_EQ(showAgain(), "Small|Large|Tiny|1");
  EXPECT_EQ(showAgain(), "Small|Large|1") << "that one has been shown";
  RuntimeComboBoxEmpty(menu.get());
  AddRows({"Tiny"});
  EXPECT_EQ(showAgain(), "Tiny|0");
}

TEST_F(PopupMenus, TellOfEachAssignment) {
  Add({"a", "b", "c", "d", "e"});
  EXPECT_EQ(Chosen(), -1);
  EXPECT_EQ(After([&] { Choose(3), Choose(3), Choose(99), Choose(-7), Choose(3); }),
            "Change3 Change3 Change4 Change-1 Change3 ");
  auto remove = [&](int32_t row) { return After([&] { RuntimeComboBoxRemoveRow(menu.get(), row); }); };
  EXPECT_EQ(remove(4), "");
  EXPECT_EQ(remove(0), "Change2 ");
  EXPECT_EQ(Take(RuntimeComboBoxTextGetter(menu.get(), 0)), "d");
  EXPECT_EQ(remove(2), "Change-1 ");
  Choose(1);
  EXPECT_EQ(After([&] { RuntimeComboBoxEmpty(menu.get()); }), "");
  EXPECT_EQ(Chosen(), -1);
  EXPECT_EQ(Shown(), "");

  AddRows({"a", "b"});
  whenChanged = [&](RuntimeObject*) { Choose(0); };
  EXPECT_EQ(After([&] { Choose(1); }), "Change1 ") << "a handler's own assignment isn't told";
  EXPECT_EQ(Chosen(), 0);
}

TEST_F(PopupMenus, RefuseRowsThatDoNotExist) {
  Add({"a", "b"});
  Choose(1);
  RuntimeObject* self = menu.get();
  const string text("x");
  const std::function<void(int32_t)> uses[] = {
      [&](int32_t row) { EXPECT_EQ(RuntimeComboBoxGetRow(self, row), nullptr); },
      [&](int32_t row) { RuntimeComboBoxRemoveRow(self, row); },
      [&](int32_t row) { RuntimeComboBoxSetRow(text.storage(), self, row); },
      [&](int32_t row) { EXPECT_EQ(getPopupRowTag(self, row), nullptr); },
      [&](int32_t row) { RuntimeComboBoxSetRowTag(self, self, row); },
      [&](int32_t row) { RuntimeComboBoxInsertRow(self, row < 0 ? row : row + 1, text.storage()); }};
  log.clear();
  for (auto& use : uses)
    for (int32_t row : {-1, 2}) EXPECT_EQ(Caught([&] { use(row); }), "OutOfBoundsException") << row;
  EXPECT_EQ(Rows() + log, "a|b|");
  RuntimeComboBoxInsertRow(self, 2, text.storage());
  RuntimeComboBoxInsertRow(self, 0, text.storage());
  EXPECT_EQ(Rows() + Shown(), "x|a|b|x|b") << "the same row stays chosen";
  EXPECT_EQ(log, "");
}

TEST_F(PopupMenus, ShowTheChosenText) {
  Add({"Salt && &pepper", "Größe"});
  Choose(0);
  EXPECT_EQ(Shown(), "Salt & pepper");
  EXPECT_EQ(Take(RuntimeComboBoxTextGetter(menu.get(), 0)), "Salt && &pepper");
  RuntimeComboBoxSetRow(string("SALT && &pepper").storage(), menu.get(), 0);
  EXPECT_EQ(Shown(), "Salt & pepper") << "letter case alone makes no other text";
  RuntimeComboBoxSetRow(string("Oil").storage(), menu.get(), 0);
  EXPECT_EQ(Shown(), "Oil");
  ArrayReference more = NewArray(kElementString);
  RuntimeComboBoxAddRows(menu.get(), more.get());
  for (const char* each : {"Vinegar", ""}) AppendString(more.get(), string(each).storage());
  RuntimeComboBoxAddRows(menu.get(), more.get());
  RuntimeComboBoxAddSeparator(menu.get());
  EXPECT_EQ(Rows(), "Oil|Größe|Vinegar||-|");
}

TEST_F(PopupMenus, LetTheUserChoose) {
  constexpr uint32_t kDown = 0xFF54, kReturn = 0xFF0D, kEscape = 0xFF1B;
  Add({"a", "b", "-", "d"});
  Choose(0);
  auto act = [&](std::function<void()> post) {
    return After([&] {
      post();
      Yield();
    });
  };
  // The chosen row lies over the button, and the others around it.
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31 + 22); }), "Down50,11 Change1 ");
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31 - 22); }), "Down50,11 Change0 ");
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31); }), "Down50,11 ") << "the same row";
  EXPECT_EQ(act([&] { PostClick(60, 31), PostKey(kDown), PostKey(kDown), PostKey(kReturn); }), "Down50,11 Change3 ");
  EXPECT_EQ(act([&] { PostClick(60, 31), PostKey(kDown), PostKey(kEscape); }), "Down50,11 ");
  EXPECT_EQ(act([&] { Post(Input::kDown, 60, 31), Post(Input::kMove, 60, 31 - 31), Post(Input::kUp, 60, 31 - 31); }),
            "Down50,11 Change1 ")
      << "dragged over the separator";

  takesClicks = 1;
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31 + 22); }), "Down50,11 Up50,11 ");
  takesClicks = 0;
  controlEnabledSetter(menu.get(), 0, 0);
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31 + 22); }), "");
  controlEnabledSetter(menu.get(), 0, 1);
  RuntimeComboBoxEmpty(menu.get());
  EXPECT_EQ(act([&] { PostClick(60, 31), PostClick(60, 31 + 22); }), "Down50,11 ") << "there is no menu";
}

std::function<void()> tick;
TEST_F(PopupMenus, MayChangeWhileTheyAreOpen) {
  static RuntimeClass* const timers =
      Subclass("Once", TimerClass(), {On(Event<void()>("Action()"), [](RuntimeObject*) { tick(); })});
  Add({"a", "b", "c"});
  auto chooseLast = [&](std::function<void()> meanwhile) {
    Choose(0);
    bool isOpen = false;
    tick = [&] {
      EXPECT_TRUE(isOpen);
      meanwhile();
    };
    Object timer;
    whenPressed = [&] {
      timer = Object::Adopt(RuntimeNewObject(timers));
      timerPeriodSetter(timer.get(), 0, 1);
      timerModeSetter(timer.get(), 0, 1);
      SleepUntil(Clock::Now() + std::chrono::milliseconds(40));  // it is due when the menu opens
      isOpen = true;
    };
    PostClick(60, 31), PostClick(60, 31 + 44);
    Yield();
    return Chosen();
  };
  EXPECT_EQ(chooseLast([&] { AddRows({"d"}); }), 2);
  EXPECT_EQ(chooseLast([&] { RuntimeComboBoxRemoveRow(menu.get(), 1); }), 0) << "another row has that place";
  EXPECT_EQ(chooseLast([&] { RuntimeComboBoxEmpty(menu.get()); }), -1);
  AddRows({"a", "b", "c"});
  EXPECT_EQ(chooseLast([&] { ControlClose(menu.get()); }), -1);
}

TEST_F(PopupMenus, MayEndInTheirHandlers) {
  Add({"a", "b"});
  Choose(0);
  whenChanged = [&](RuntimeObject*) { RuntimeCloseWindow(window); };
  PostClick(60, 31), PostClick(60, 31 + 22);
  EXPECT_EQ(After([&] { Yield(); }), "Down50,11 Change1 ");
  EXPECT_EQ(Chosen(), -1);
}

void HearOfTag(RuntimeObject*) { log += "Tag "; }
TEST_F(PopupMenus, HoldTheirTags) {
  Add({"a", "b"});
  const Object tag = Object::Adopt(StringToVariant(string("one").storage()));
  setPopupRowTag(menu.get(), 0, tag.get());
  EXPECT_EQ(Object::Adopt(RuntimeComboBoxGetRowTag(menu.get(), 0)).get(), tag.get());
  EXPECT_EQ(tag.get()->referenceCount, 2);
  EXPECT_EQ(getPopupRowTag(menu.get(), 1), nullptr);

  Object provider = Object::Adopt(popupGetBoundPart(menu.get(), string("rowtagprovider").storage()));
  ASSERT_TRUE(provider);
  EXPECT_EQ(popupGetBoundPart(menu.get(), string("Text").storage()), nullptr);
  auto told = [&] {
    return Take(popupRowTagGetString(provider.get())) + (popupRowTagDataAvailable(provider.get()) ? "!" : "");
  };
  EXPECT_EQ(told(), "");
  Choose(0);
  EXPECT_EQ(told(), "one!");
  Choose(1);
  EXPECT_EQ(told(), "!");
  Choose(0);

  static ObjectDefinition* const listeners = Define({.name = "TagListener",
                                                     .methods = {Method<HearOfTag>("dataChanged()")},
                                                     .interfaces = {DataNotificationReceiverClass()}});
  const Object listener = Object::Adopt(CreateInstance(listeners));
  popupRowTagAddDNR(provider.get(), listener.get());
  EXPECT_EQ(After([&] { Choose(0); }), "Change0 Tag ");

  RuntimeComboBoxRemoveRow(menu.get(), 0);
  EXPECT_EQ(tag.get()->referenceCount, 1);
  ControlClose(menu.get());
  menu = {};
  EXPECT_EQ(told(), "") << "the menu has died";
}

// The rows "1" and "2" with the tags "10" and "20", and between them one without fields.
struct Tuple {
  RuntimeObject object;
  int32_t number;
};
int32_t FieldCount(RuntimeObject* tuple) { return Instance<Tuple>(tuple)->number == 2 ? 0 : 2; }
stringStorage* FieldOf(RuntimeObject* tuple, int32_t field) {
  const int value = Instance<Tuple>(tuple)->number * (field == 2 ? 10 : 1);
  return string(std::to_string(value).c_str()).Detach();
}
int32_t CountTuples(RuntimeObject*) { return 3; }
RuntimeObject* TupleAt(RuntimeObject*, int32_t row) {
  static ObjectDefinition* const tuples = Define({.name = "Tuples",
                                                  .objectSize = sizeof(Tuple),
                                                  .methods = {Method<FieldCount>("FieldCount() As Integer"),
                                                              Method<FieldOf>("getIndString(v As Integer) As String")},
                                                  .interfaces = {TupleInterfaceClass()}});
  RuntimeObject* tuple = CreateInstance(tuples);
  Instance<Tuple>(tuple)->number = row;
  return tuple;
}
ObjectDefinition* SourceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Source",
              .methods = {Method<CountTuples>("GetCount() As Integer"),
                          Method<TupleAt>("GetRow(v As Integer) As tupleInterface")},
              .interfaces = {ListDataProviderClass()}});
  return definition;
}
TEST_F(PopupMenus, TakeTheRowsOfASource) {
  Add({"before"});
  const Object source = Object::Adopt(CreateInstance(SourceClass()));
  popupBindList(menu.get(), source.get());
  EXPECT_EQ(Rows(), "1|3|");
  const Object tag = Object::Adopt(getPopupRowTag(menu.get(), 1));
  EXPECT_EQ(Take(VariantToString(tag.get())), "30");
  popupBindList(menu.get(), menu.get());
  EXPECT_EQ(Rows(), "") << "it is no source";
  popupBindList(menu.get(), nullptr);
}

TEST_F(PopupMenus, AreBoundToADataControlOnce) {
  Object records = Make(LookupObjectDefinition(DataControlClass()), {50, 10, 60, 20});
  ControlWindow::Add(records, "Records");
  const OneRow row{{"Color", "GRÜN"}, {"Size", "large"}};
  row.ShowIn(records);
  const string name("RECORDS");
  PopupDataSourceSetter(menu.get(), 0, name.storage());
  EXPECT_EQ(BoundTimes(records, menu), 0) << "its window isn't there yet";
  Add({"small", "grün", "Large"});
  EXPECT_EQ(BoundTimes(records, menu), 1);
  for (auto [column, chosen] : {std::pair("Size", 2), {"Color", 1}, {"Shape", -1}}) {
    PopupDataFieldSetter(menu.get(), 0, string(column).storage());
    EXPECT_EQ(RuntimeComboBoxSelectionGetter(menu.get(), 0), chosen) << column;
    EXPECT_EQ(BoundTimes(records, menu), 1) << column;
  }
  PopupDataSourceSetter(menu.get(), 0, string("Sizes").storage());  // it is no DataControl
  EXPECT_EQ(BoundTimes(records, menu), 0);
  PopupDataSourceSetter(menu.get(), 0, name.storage());
  ControlClose(menu.get());
  EXPECT_EQ(BoundTimes(records, menu), 0);
  EXPECT_EQ(menu.get()->referenceCount, 1);

  menu = Make(MenuClass(), {20, 10, 42, 130});
  PopupDataSourceSetter(menu.get(), 0, name.storage());
  Add({"a"});
  const auto& binding = PaneOf<ComboBox>(menu.get())->binding;
  EXPECT_EQ(binding.DataControl(), records.get());
  ControlClose(records.get());
  records = {};
  PopupDataFieldSetter(menu.get(), 0, nullptr);
  EXPECT_EQ(binding.DataControl(), nullptr) << "it has died";
}
}  // namespace
}  // namespace qz
