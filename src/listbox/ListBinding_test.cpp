// Lists that show the rows of another object, and what other objects can bind to in a list.
#include <random>

#include "../examples/memorytables.h"
#include "database/DatabaseQuery.h"
#include "listbox/BoundRows.h"
#include "listbox/ListSource.h"
#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/listbox/ListParts.h"
#include "qzruntime/values/VariantBoxes.h"

namespace qz {
namespace {
// Two columns of 85 points; rows of 20 points from 11 on, of which five are in sight.
class BoundLists : public ListTest {
 protected:
  void SetUp() override {
    ListTest::SetUp();
    listColumnCountSetter(self(), 0, 2);
    Show();
  }
  void TearDown() override {
    source::whenAsked = nullptr;
    ListTest::TearDown();
    EXPECT_TRUE(source::receivers.empty()) << "it still tells a list that has closed";
  }
  RuntimeObject* self() { return list.get(); }
  RuntimeListbox& Pane() { return *PaneOf<RuntimeListbox>(self()); }
  Object Bind(int32_t rows) {
    Object made = source::Make(rows);
    listBind(self(), made.get());
    return made;
  }
  std::string AskedAfter(const std::function<void()>& act) {
    Yield();
    source::asked.clear();
    act();
    Yield();
    return source::asked;
  }
  Surface Seen() {
    Yield();
    return TheDisplay().Snapshot();
  }
  static bool AreSame(const Surface& a, const Surface& b) {
    const int size = cairo_image_surface_get_stride(a.get()) * cairo_image_surface_get_height(a.get());
    return !memcmp(cairo_image_surface_get_data(a.get()), cairo_image_surface_get_data(b.get()),
                   static_cast<size_t>(size));
  }
};

TEST_F(BoundLists, ShowTheRowsOfAnotherObject) {
  AddRows("x y z");
  Select({1});
  Object rows;
  EXPECT_EQ(After([&] { rows = Bind(5); }), "Change-1 ");
  EXPECT_EQ(Count(), 5);
  EXPECT_EQ(source::receivers.size(), 1u);
  EXPECT_EQ(listColumnSortDirectionGetter(self(), 0) | listColumnSortDirectionGetter(self(), 1), 0);
  EXPECT_EQ(Cell(3, 1), "3b");
  EXPECT_EQ(Cell(3, -1), "3a\t3b\t3c");
  EXPECT_EQ(Cell(-1, 1), "0b\r1b\r2b\r3b\r4b");
  EXPECT_EQ(Caught([&] { Cell(3, 3); }), "OutOfBoundsException") << "it has three fields";
  EXPECT_EQ(Caught([&] { Cell(5, 0); }), "OutOfBoundsException");
  Select({1, 3});
  EXPECT_EQ(Pane().GetSelectedText().Bytes(), "1a\t1b\t1c\r3a\t3b\t3c");
  source::count = 2;  // and it hasn't told yet
  EXPECT_EQ(Cell(-1, 0), "0a\r1a\r\r\r");

  const Object others = Bind(-3);
  EXPECT_EQ(Count(), 0);
  EXPECT_EQ(source::receivers.size(), 1u);
  listBind(self(), nullptr);
  AddRows("own");
  EXPECT_EQ(Rows(), "own");
  listBind(self(), self());
  EXPECT_EQ(Count(), 0) << "it is no source of rows";
  listBind(self(), nullptr);
}

TEST_F(BoundLists, KeepTheirRowsFromChanges) {
  listColumnTypeSetter(self(), 0, CellEntry::kCheckBox);
  listColumnTypeSetter(self(), 1, CellEntry::kEditable);
  listHierarchicalSetter(self(), 0, 1);
  const Object rows = Bind(5);
  Select({2});
  const Object tag = Object::Adopt(StringToVariant(string("tag").storage()));
  const std::function<void()> changes[] = {
      [&] { AddRows("new"); },
      [&] { RuntimeListAddParent(self(), string("new").storage()); },
      [&] { RuntimeListInsertRow(self(), 1, string("new").storage(), 0); },
      [&] { RuntimeRemoveRow(self(), 1); },
      [&] { RuntimeListEmpty(self()); },
      [&] { RuntimeListInitialValueSetter(self(), 0, string("new").storage()); },
      [&] { SetCell(1, 0, "new"), SetCell(1, -1, "new"), SetCell(-1, 0, "new"), SetCell(-1, -1, "new"); },
      [&] { RuntimeSetRow(self(), 1, string("new").storage()), listTextSetter(self(), 0, string("new").storage()); },
      [&] {
        listSetCellBold(self(), 1, 0, 1), listCellTypeSetter(self(), 1, 0, 1), listSetCellTag(self(), 1, 0, tag.get());
      },
      [&] { listSetCellBorderTop(self(), 1, 1, 4); },
      [&] { listSetExpanded(self(), 1, 1), listSetExpanded(self(), 1, 0); },
      [&] { listColumnSortDirectionSetter(self(), 0, 1), listColumnPressHeader(self(), 0); },
      [&] { listEditCell(self(), 1, 1), listEditCell(self(), 9, 9); },
      [&] { PostClick(20, 61), Yield(), PostClick(130, 61), Yield(), PostClick(130, 61), Yield(); },
  };
  for (size_t i = 0; i < std::size(changes); ++i) {
    EXPECT_EQ(Caught(changes[i]), "") << i;
    EXPECT_EQ(Rows(), "0a 1a 2a 3a 4a") << i;
    EXPECT_EQ(SelectedRows(), "2") << i;
    EXPECT_EQ(Object::Adopt(listActiveCellGetter(self(), 0)).get(), nullptr) << i;
  }
  EXPECT_EQ(listGetCellBold(self(), 1, 0) + listCellTypeGetter(self(), 1, 0) + listGetCellBorderTop(self(), 1, 1) +
                listCellCheckGetter(self(), 2, 0) + listGetExpanded(self(), 1),
            0);
  EXPECT_EQ(Caught([&] { RuntimeRemoveRow(self(), 5); }), "OutOfBoundsException");
}

TEST_F(BoundLists, LookAsIfTheRowsWereTheirOwn) {
  listHGridLinesSetter(self(), 0, 3);
  listColumnAlignmentSetter(self(), 1, 3);
  const Object rows = Bind(4);
  source::fields = 1;
  Select({1});
  const Surface bound = Seen();
  listBind(self(), nullptr);
  AddRows("0a 1a 2a 3a");
  Select({1});
  EXPECT_TRUE(AreSame(bound, Seen()));
  RuntimeListEmpty(self());
  EXPECT_FALSE(AreSame(bound, Seen()));
}

TEST_F(BoundLists, AskForTheRowsInSight) {
  Object rows;
  EXPECT_EQ(AskedAfter([&] { rows = Bind(1'000'000); }), "count 0 1 2 3 4 ");
  EXPECT_EQ(AskedAfter([&] { listScrollPositionSetter(self(), 0, 2); }), "5 6 ");
  EXPECT_EQ(AskedAfter([&] { listSelectionSetter(self(), 0, 999'999); }), "999995 999996 999997 999998 999999 ");
  EXPECT_EQ(AskedAfter([&] { listSelectionSetter(self(), 0, 999'998); }), "999998 999999 ") << "the look of both";
  EXPECT_EQ(AskedAfter([&] { listListDataReload(self()); }), "count 999995 999996 999997 999998 999999 ");
}

TEST_F(BoundLists, FollowWhatTheProviderTells) {
  const Object rows = Bind(5);
  auto told = [&](auto notice, int32_t row) {
    const std::string state = StateAfter([&] { notice(self(), row); });
    return state + " of " + std::to_string(Count());
  };
  Select({1, 3});
  EXPECT_EQ(told(listListDataInsertedRow, 2), "/ 1 4 of 6");
  EXPECT_EQ(told(listListDataInsertedRow, 6), "/ 1 4 of 7");
  EXPECT_EQ(told(listListDataRemovedRow, 0), "/ 0 3 of 6");
  EXPECT_EQ(told(listListDataRemovedRow, 0), "Change2 / 2 of 5");
  for (int32_t row : {-1, 6, INT32_MAX}) {
    EXPECT_EQ(told(listListDataInsertedRow, row), "/ 2 of 5") << row;
    EXPECT_EQ(told(listListDataRemovedRow, row - 1), "/ 2 of 5") << row;
  }
  source::count = 2;
  EXPECT_EQ(StateAfter([&] { listListDataReload(self()); }), "Change-1 / ");
  EXPECT_EQ(Count(), 2);

  listBind(self(), nullptr);
  AddRows("a b");
  listListDataInsertedRow(self(), 0), listListDataRemovedRow(self(), 0), listListDataReload(self());
  EXPECT_EQ(Rows(), "a b") << "nobody has told of these";
}

TEST_F(BoundLists, ShowADatabaseQuery) {
  const Object database = Object::Adopt(NewMemoryDatabase()),
               query = Object::Adopt(CreateInstance(database::DatabaseQueryClass()));
  auto run = [&](const char* statement) { databaseSQLExecute(database.get(), string(statement).storage()); };
  run("create table towns (name varchar, people integer)");
  run("insert into towns (name, people) values ('Oslo', 700000)");
  run("insert into towns (name, people) values ('Rom', 2800000)");
  auto set = [&](std::string_view property, auto value) {
    for (const InstanceVariable& each : database::DatabaseQueryClass()->properties)
      if (each.name == property)
        reinterpret_cast<void (*)(RuntimeObject*, intptr_t, decltype(value))>(each.setter.code)(query.get(),
                                                                                                each.parameter, value);
  };
  set("Database", database.get());
  set("SQLQuery", string("select name, people from towns").storage());
  listBind(self(), query.get());
  EXPECT_EQ(Cell(-1, -1), "Oslo\t700000\rRom\t2800000");
  run("delete from towns where name = 'Oslo'");
  databaseQueryRunQuery(query.get());
  EXPECT_EQ(Cell(-1, -1), "Rom\t2800000");
}

TEST_F(BoundLists, GoOnWhateverTheProviderDoes) {
  Object other;
  const std::function<void()> acts[] = {
      [&] { ControlClose(self()); },
      [&] { listBind(self(), nullptr), AddRows("a b"); },
      [&] { listBind(self(), other.get()); },
      [&] { source::count = 0, listListDataReload(self()); },
      [&] { source::count = INT32_MAX, listListDataReload(self()), listListDataInsertedRow(self(), 0); },
      [&] { listListDataRemovedRow(self(), 0), listListDataRemovedRow(self(), 0); },
      [&] { RuntimeCloseWindow(window); },
  };
  const std::function<void()> uses[] = {
      [&] { Yield(); },
      [&] { listBind(self(), other.get()); },
      [&] { listBind(self(), nullptr); },
      [&] { listListDataReload(self()); },
      [&] { Cell(1, -1), RemoveReference(listTextGetter(self(), 0)); },
      [&] { PaneOf<RuntimeListbox>(self())->GetSelectedText(); },
      [&] { PostClick(50, 51), Yield(); },
      [&] { ControlClose(self()); },
  };
  for (size_t act = 0; act < std::size(acts); ++act) {
    for (size_t use = 0; use < std::size(uses); ++use) {
      for (const char* when : {"count", "row", "fields", "field", "add", "remove"}) {
        SCOPED_TRACE(testing::Message() << act << " " << use << " " << when);
        TearDown();
        SetUp();
        other = Bind(3);
        Yield();
        const Object rows = Bind(5);
        Select({0, 2, 3});
        bool once = true;
        source::whenAsked = [&](const std::string& what) {
          if (what != when || !std::exchange(once, false)) return;
          acts[act]();
        };
        Caught(uses[use]);
        Yield();
        int32_t selected = 0;
        for (int32_t row = 0; row < std::min(Count(), 10); ++row) selected += listGetSelected(self(), row);
        EXPECT_EQ(selected, listSelCountGetter(self(), 0));
        EXPECT_EQ(source::receivers.size(), PaneOf(self()) && Pane().IsBound() ? 1u : 0u);
      }
    }
  }
}

// As a plain list of numbers would.
TEST(BoundRows, FindTheirRowsAgain) {
  std::mt19937 random(63);
  BoundRows rows{nullptr};
  std::vector<uint64_t> ids;
  for (int round = 0; round < 2000; ++round) {
    const auto at = static_cast<int32_t>(random() % (ids.size() + 1));
    if (random() % 2) {
      const auto count = static_cast<int32_t>(1 + random() % 5);
      rows.Insert(at, count);
      for (int32_t i = 0; i < count; ++i) ids.insert(ids.begin() + at + i, rows.IdOf(at + i));
    } else {
      const auto count = static_cast<int32_t>(random() % (ids.size() - static_cast<size_t>(at) + 1) % 8);
      const uint64_t first = count ? ids[static_cast<size_t>(at)] : 0;
      rows.Remove(at, count);
      ids.erase(ids.begin() + at, ids.begin() + at + count);
      ASSERT_EQ(rows.Find(first, at), -1);
    }
    ASSERT_EQ(rows.Count(), static_cast<int32_t>(ids.size()));
    for (int32_t row = 0; row < rows.Count(); ++row) {
      ASSERT_EQ(rows.IdOf(row), ids[static_cast<size_t>(row)]) << round;
      ASSERT_EQ(rows.Find(rows.IdOf(row), 0), row) << round;
    }
  }
}

// ---- What others bind to ----

std::string heard;
template <int kWhich>
Object Listener(ObjectDefinition* interface, const char* method) {  // notes its number
  static RuntimeClass* const itsClass = Implementing("Ear" + std::to_string(kWhich), interface, method,
                                                     [](RuntimeObject*) { heard += std::to_string(kWhich); });
  return Object::Adopt(RuntimeNewObject(itsClass));
}

TEST_F(BoundLists, HavePartsThatTellOfTheSelection) {
  auto part = [&](const char* name) { return Object::Adopt(listGetBoundPart(self(), string(name).storage())); };
  for (const char* name : {"", "selectionProvider", "columnValueProvider", "gotFocusActions"})
    EXPECT_FALSE(part(name)) << name;
  SetCell(-1, -1, "a\t1\rb\t2\rc\t3");
  const Object isSelected = part("GETselectionProvider"), text = part("ColumnValueProvider_1"),
               first = part("columnValueProvider_");
  heard.clear();
  const Object ear = Listener<0>(DataNotificationReceiverClass(), "DataChanged");
  for (const Object& each : {isSelected, text})
    Ask<void, RuntimeObject*>(each.get(), DataNotifierClass(), "addDataNotificationReceiver", ear.get());
  auto now = [&] {
    return std::string(string::Adopt(Ask<stringStorage*>(text.get(), StringProviderClass(), "getString")).Bytes()) +
           (Ask<uint8_t>(text.get(), DataAvailableProviderClass(), "dataAvailable") ? " there" : "") +
           (Ask<uint8_t>(isSelected.get(), BooleanProviderClass(), "getBoolean") ? " selected" : "") +
           std::exchange(heard, "");
  };
  EXPECT_EQ(now(), "");
  lcvpSetString(text.get(), string("lost").storage());
  Select({2, 1});
  EXPECT_EQ(now(), "2 there selected000000") << "none, one and another one";
  lcvpSetString(text.get(), string("two").storage());
  EXPECT_EQ(Cell(-1, -1), "a\t1\rb\ttwo\rc\t3");
  EXPECT_EQ(string::Adopt(lcvpGetString(first.get())).Bytes(), "b");

  listSelectionRemoveDataNotificationReceiver(isSelected.get(), ear.get());
  RuntimeRemoveRow(self(), 1);
  EXPECT_EQ(now(), "3 there selected0");
  ControlClose(self());
  EXPECT_EQ(now(), "");
}

TEST_F(BoundLists, HavePartsThatTellOfTheFocus) {
  heard.clear();
  const Object got = Listener<1>(ActionNotificationReceiverClass(), "PerformAction"),
               lost = Listener<2>(ActionNotificationReceiverClass(), "PerformAction");
  const Object gots = Object::Adopt(listGetBoundPart(self(), string("gotFocusAction").storage())),
               losts = Object::Adopt(listGetBoundPart(self(), string("LostFocusAction").storage()));
  lbaAddActionNotificationReceiver(gots.get(), got.get());
  lbaAddActionNotificationReceiver(losts.get(), lost.get());
  Pane().SetFocus();
  InvalidateFocus();
  lbaRemoveActionNotificationReceiver(gots.get(), got.get());
  Pane().SetFocus();
  InvalidateFocus();
  EXPECT_EQ(heard, "122");
}

TEST_F(BoundLists, HavePartsThatAnswerNothingWhereAProgramHasMadeThem) {
  auto make = [](ObjectDefinition* part) { return Object::Adopt(CreateInstance(part)); };
  const Object focus = make(ListboxActionClass()), isSelected = make(ListSelectionProviderClass()),
               text = make(ListColumnValueProviderClass());
  lbaAddActionNotificationReceiver(focus.get(), self());
  lbaRemoveActionNotificationReceiver(focus.get(), self());
  EXPECT_FALSE(listSelectionGetBoolean(isSelected.get()));
  EXPECT_FALSE(lcvpDataAvailable(text.get()));
  EXPECT_EQ(lcvpGetString(text.get()), nullptr);
  lcvpSetString(text.get(), nullptr);
}
}  // namespace
}  // namespace qz
