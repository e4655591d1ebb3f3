// A form and a program that change the same orders: whatever the program does with the form's RecordSet and beside it,
// what the user does changes the order on show, or none.
#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <optional>
#include <random>

#include "../examples/memorytables.h"
#include "controls/RuntimeDataControl.h"
#include "database/DatabaseRecord.h"
#include "files/FolderItem.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/database/DatabaseRecord.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/text/runEditControl.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "text/runEditControl.h"

namespace qz {
namespace {
struct Order {
  int id = 0;
  std::string customer, status;
  bool operator==(const Order&) const = default;
};
using Orders = std::vector<Order>;

// An engine with an SQL of its own, as clients of servers are: its cursors keep the rows that a query has found.
class Server {
 public:
  // The cursors show what they have written, and go in all directions.
  explicit Server(bool isGood) : isGood_(isGood) {
    engine_.sqlSelect = [](dbDatabase* self, stringStorage* text) -> RuntimeObject* {
      return Of(self).Select(std::string(Bytes(text)));
    };
    engine_.sqlExecute = [](dbDatabase* self, stringStorage* text) { Of(self).Execute(std::string(Bytes(text))); };
    engine_.insertRecord = [](dbDatabase* self, stringStorage*, recordColumn* columns) {
      Order made;
      for (; columns; columns = columns->next) Of(self).Set(made, Bytes(columns->name), Bytes(columns->value));
      Of(self).all_.push_back(made);
    };
    engine_.errorCode = [](dbDatabase* self) { return Of(self).error_; };
    database_ = Object::Adopt(KOVAdbDatabaseFromDBDatabase(reinterpret_cast<dbDatabase*>(this), &engine_));
  }
  const Object& database() const { return database_; }

  bool allowsOne = false;  // cursor at a time

 private:
  struct Cursor {
    Server* server;
    Orders rows;
    size_t next = 0;
    int32_t id = 0;
    Order& Row() { return rows[next - 1]; }
  };
  static Server& Of(dbDatabase* self) { return *reinterpret_cast<Server*>(self); }
  static Cursor& Of(dbCursor* self) { return *reinterpret_cast<Cursor*>(self); }

  void Set(Order& order, std::string_view column, std::string_view value) {
    if (column == "id") order.id = atoi(std::string(value).c_str());
    if (column == "customer") order.customer = value;
    if (column == "status") order.status = value;
  }
  Order* Find(int id) {
    const auto found = std::ranges::find(all_, id, &Order::id);
    error_ = found == all_.end();
    return error_ ? nullptr : &*found;
  }
  RuntimeObject* Select(const std::string& text) {
    error_ = allowsOne && cursors_;
    if (error_) return nullptr;
    ++cursors_;
    auto* cursor = new Cursor{this, all_};
    if (text.find("where") != text.npos) std::erase_if(cursor->rows, [](auto& each) { return each.status != "open"; });
    static KOVAdbCursorDefinition good = Define(true), poor = Define(false);
    return KOVAdbCursorFromDBCursor(reinterpret_cast<dbCursor*>(cursor), isGood_ ? &good : &poor);
  }
  // "update orders set COLUMN = 'VALUE' where id = ID" and "delete from orders where id = ID"
  void Execute(const std::string& text) {
    char column[20], value[20];
    int id = 0;
    if (sscanf(text.c_str(), "update orders set %19s = '%19[^']' where id = %d", column, value, &id) == 3) {
      if (Order* order = Find(id)) Set(*order, column, value);
    } else if (sscanf(text.c_str(), "delete from orders where id = %d", &id) == 1) {
      error_ = !std::erase_if(all_, [&](auto& each) { return each.id == id; });
    }
  }
  static KOVAdbCursorDefinition Define(bool isGood) {
    static constexpr const char* kNames[] = {"id", "customer", "status"};
    KOVAdbCursorDefinition made{};
    made.close = [](dbCursor* self) {
      --Of(self).server->cursors_;
      delete &Of(self);
    };
    made.fieldCount = [](dbCursor*) { return 3; };
    made.fieldName = [](dbCursor*, int32_t column) { return string(kNames[column]).Detach(); };
    made.columnValue = [](dbCursor* self, int32_t column, void** data, uint8_t* type, int32_t* length) {
      Order& row = Of(self).Row();
      std::string& text = column == 1 ? row.customer : row.status;
      *data = column ? static_cast<void*>(text.data()) : &row.id;
      *type = column ? kDBText : kDBInteger;
      *length = column ? static_cast<int32_t>(text.size()) : 4;
    };
    made.moveNext = [](dbCursor* self) -> uint8_t { return Of(self).next < Of(self).rows.size() && ++Of(self).next; };
    made.deleteRecord = [](dbCursor* self) {
      Of(self).server->Execute("delete from orders where id = " + std::to_string(Of(self).Row().id));
    };
    made.update = [](dbCursor* self, fieldEdit* changes) {
      Cursor& cursor = Of(self);
      Order* order = cursor.server->Find(cursor.Row().id);
      for (; order && changes; changes = changes->next)
        cursor.server->Set(*order, kNames[changes->column], Bytes(changes->value));
      if (order && cursor.server->isGood_) cursor.Row() = *order;
    };
    if (!isGood) return made;
    made.edit = [](dbCursor* self) { Of(self).server->error_ = 0; };
    made.moveFirst = [](dbCursor* self) { Of(self).next = 1; };
    made.movePrevious = [](dbCursor* self) { Of(self).next -= Of(self).next > 1; };
    made.moveLast = [](dbCursor* self) { Of(self).next = Of(self).rows.size(); };
    return made;
  }

  const bool isGood_;
  Orders all_;
  int32_t error_ = 0, cursors_ = 0;
  KOVAdbEngineDefinition engine_{};  // which the Database needs until it closes
  Object database_;
};

enum class Engine { kFile, kTables, kGoodServer, kPoorServer };
constexpr const char* kEngines[] = {"file", "tables", "good server", "poor server"};

bool hasMoved;                      // a form has told so
std::function<void()> isAsked;      // once, before a form changes a row
std::function<void()> textChanges;  // in a field, also when that is filled

RuntimeClass* TellingBars() {
  static RuntimeClass* const bars =
      Subclass("Bar", DataControlClass(),
               {On(DataControlHooks.Reposition, [](RuntimeObject*, int32_t) { hasMoved = true; }),
                On(DataControlHooks.Validate, [](RuntimeObject*, int32_t) -> uint8_t {
                  if (const auto deed = std::exchange(isAsked, nullptr)) deed();
                  return 0;
                })});
  return bars;
}
RuntimeClass* TellingFields() {
  static RuntimeClass* const fields = Subclass("Field", EditClass(), {On(EditHooks.TextChange, [](RuntimeObject*) {
                                                 if (textChanges) textChanges();
                                               })});
  return fields;
}

class OrderForms : public ControlWindow {
 protected:
  void Begin(Engine engine, const char* query, bool showsKey) {
    ControlWindow::SetUp();
    if (engine == Engine::kFile) {
      folder.emplace();
      database = Object::Adopt(newKOVADatabase(Object::Adopt(NewFolderItem(*folder / "base")).get()));
    } else if (engine == Engine::kTables) {
      database = Object::Adopt(NewMemoryDatabase());
    } else {
      server.emplace(engine == Engine::kGoodServer);
      database = server->database();
    }
    Do("create table orders (id integer not null, customer varchar, status varchar, primary key (id))");
    bar = Make(TellingBars(), {10, 10, 30, 190});
    DataControlDBSetter(bar.get(), 0, database.get());
    DataControlTableNameSetter(bar.get(), 0, string("orders").storage());
    DataControlQuerySetter(bar.get(), 0, string(query).storage());
    Add(bar, "Bar");
    for (const char* column : {"customer", "status", "id"}) {
      if (column == std::string("id") && !showsKey) break;
      Object& field = fields.emplace_back(Make(TellingFields(), {40, 10, 60, 100}));
      EditDataSourceSetter(field.get(), 0, string("Bar").storage());
      EditDataFieldSetter(field.get(), 0, string(column).storage());
      Add(field, column);
    }
  }
  void SetUp() override {}
  void End() {
    textChanges = isAsked = nullptr;
    fields.clear();
    bar = database = {};
    ControlWindow::TearDown();
    server.reset();
    folder.reset();
  }
  void TearDown() override {}

  void Do(const std::string& statement) { databaseSQLExecute(database.get(), string(statement.c_str()).storage()); }
  void Insert(const Order& order) {
    const Object record = Object::Adopt(CreateInstance(database::DatabaseRecordClass()));
    for (auto& [column, value] :
         {std::pair("id", std::to_string(order.id)), {"customer", order.customer}, {"status", order.status}})
      setDatabaseRecordColumn(record.get(), string(column).storage(), string(value.c_str()).storage());
    databaseInsertRecord(database.get(), string("orders").storage(), record.get());
  }
  int32_t Error() { return databaseErrorCodeGetter(database.get(), 0); }

  static Order OrderIn(RuntimeObject* rows) {
    auto text = [&](const char* column) {
      const Object field = Object::Adopt(cursorGetFieldByName(rows, string(column).storage()));
      return std::string(string::Adopt(databaseCursorFieldGetString(field.get())).Bytes());
    };
    return {atoi(text("id").c_str()), text("customer"), text("status")};
  }
  Orders All() {
    const Object rows = Object::Adopt(databaseSQLSelect(database.get(), string("select * from orders").storage()));
    Orders all;
    for (; !cursorEOFGetter(rows.get(), 0); cursorMoveNext(rows.get())) all.push_back(OrderIn(rows.get()));
    std::ranges::sort(all, {}, &Order::id);
    return all;
  }
  Object Rows() { return Object::Adopt(DataControlGetCursor(bar.get())); }
  bool IsAtEnd() { return !Rows() || cursorEOFGetter(Rows().get(), 0); }
  void Change(const char* column, const std::string& value, bool ends = true) {  // by the RecordSet
    cursorEdit(Rows().get());
    databaseCursorFieldSetString(Object::Adopt(cursorGetFieldByName(Rows().get(), string(column).storage())).get(),
                                 string(value.c_str()).storage());
    if (ends) cursorUpdate(Rows().get());
  }
  void Type(size_t field, const std::string& text) {
    editTextSetter(fields[field].get(), 0, string(text.c_str()).storage());
  }
  std::string Text(size_t field) { return std::string(TypedText(fields[field].get()).Bytes()); }

  std::optional<TestFolder> folder;
  std::optional<Server> server;
  Object database, bar;
  std::vector<Object> fields;
};

std::string Described(const Orders& orders) {
  std::string text;
  for (const Order& each : orders) text += std::to_string(each.id) + " " + each.customer + " " + each.status + ", ";
  return text;
}

// Each meets every order once, although the user's text is saved in the first turn and the program writes to all.
TEST_F(OrderForms, StandInLoopsOfTheirProgram) {
  const std::pair<const char*, std::function<void()>> calls[] = {
      {"UpdateRecord", [&] { DataControlUpdateRecord(bar.get()); }},
      {"RecordLocked", [&] { EXPECT_FALSE(DataControlRecordLockedGetter(bar.get(), 0)); }},
      {"ReadOnly", [&] { DataControlReadOnlySetter(bar.get(), 0, 0); }},
      {"DataField", [&] { EditDataFieldSetter(fields[1].get(), 0, string("status").storage()); }}};
  for (const Engine engine : {Engine::kFile, Engine::kTables, Engine::kGoodServer, Engine::kPoorServer})
    for (const bool allowsOne : {false, true})
      for (const auto& [name, call] : calls) {
        if (allowsOne && engine < Engine::kGoodServer) continue;
        SCOPED_TRACE(std::string(name) + ", " + kEngines[int(engine)] + (allowsOne ? ", one cursor" : ""));
        Begin(engine, "select * from orders", false);
        for (int id = 1; id <= 4; ++id) Insert({id, "Ann", "open"});
        DataControlRunQuery(bar.get());
        DataControlMoveNext(bar.get());
        if (server) server->allowsOne = allowsOne;
        const bool saves = name == std::string("UpdateRecord");
        if (saves) Type(0, "Bob");
        std::string met;
        cursorMoveNext(Rows().get());
        for (int turns = 0; !IsAtEnd() && turns < 10; ++turns) {
          met += std::to_string(OrderIn(Rows().get()).id);
          call();
          Change("status", "paid");
          call();
          cursorMoveNext(Rows().get());
          call();
        }
        EXPECT_EQ(met, "34");
        if (server) server->allowsOne = false;
        const std::string second = saves ? "2 Bob open, " : "2 Ann open, ";
        EXPECT_EQ(Described(All()), "1 Ann open, " + second + "3 Ann paid, 4 Ann paid, ");
        DataControlDeleteRecord(bar.get());
        EXPECT_EQ(Described(All()), "1 Ann open, 3 Ann paid, 4 Ann paid, ");
        End();
      }
}

// However many there are: the order on show isn't looked for in each turn. The program changes that one, too.
TEST_F(OrderForms, AreNoBurdenForLoops) {
  for (const Engine engine : {Engine::kFile, Engine::kTables, Engine::kGoodServer, Engine::kPoorServer})
    for (const char* query : {"select * from orders", "select * from orders where status = 'open'"}) {
      Begin(engine, query, false);
      constexpr int kCount = 4000;
      for (int id = 1; id <= kCount; ++id) Insert({id, "Ann", "open"});
      DataControlRunQuery(bar.get());
      DataControlMoveTo(bar.get(), kCount / 2);
      const clock_t begin = clock();
      const RunningEvent handler;
      CursorMoveFirst(Rows().get());
      int turns = 0;
      for (; !IsAtEnd() && turns < kCount; ++turns, cursorMoveNext(Rows().get())) {
        Change("status", "paid");
        DataControlUpdateRecord(bar.get());
        DataControlRecordLockedGetter(bar.get(), 0);
        DataControlReadOnlySetter(bar.get(), 0, 0);
      }
      EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 5) << kEngines[int(engine)] << ": " << query;
      EXPECT_GE(turns, kCount / 2);
      End();
    }
}

// All are the same in the query. Servers can't tell more, the others can.
TEST_F(OrderForms, TellOrdersApartThatLookAlike) {
  for (const Engine engine : {Engine::kFile, Engine::kTables})
    for (const bool deletes : {false, true}) {
      SCOPED_TRACE(std::string(kEngines[int(engine)]) + (deletes ? ", deleted" : ", typed"));
      Begin(engine, "select customer, status from orders", false);
      for (int id = 1; id <= 4; ++id) Insert({id, "Ann", "open"});
      DataControlRunQuery(bar.get());
      DataControlMoveNext(bar.get());
      CursorMoveFirst(Rows().get());
      cursorDeleteRecord(Rows().get());
      while (!IsAtEnd()) cursorMoveNext(Rows().get());
      if (!deletes) Type(0, "Bob");
      deletes ? DataControlDeleteRecord(bar.get()) : DataControlUpdateRecord(bar.get());
      EXPECT_EQ(Described(All()), std::string(deletes ? "" : "2 Bob open, ") + "3 Ann open, 4 Ann open, ");
      End();
    }
}

TEST_F(OrderForms, SaveTheirOrderWhenAllAreOutOfTheQuery) {
  Begin(Engine::kFile, "select * from orders where status = 'open'", false);
  for (int id = 1; id <= 3; ++id) Insert({id, "Ann", "open"});
  DataControlRunQuery(bar.get());
  for (; !IsAtEnd(); cursorMoveNext(Rows().get())) Change("status", "paid");
  Type(0, "Bob");
  DataControlUpdateRecord(bar.get());
  EXPECT_TRUE(IsAtEnd());
  EXPECT_EQ(Error(), 0);
  EXPECT_EQ(Described(All()), "1 Bob paid, 2 Ann paid, 3 Ann paid, ");
  End();
}

// The program has taken the order out of the query. Only a database in one file still finds it.
TEST_F(OrderForms, ChangeNoOtherOrderInPlaceOfTheirs) {
  for (const Engine engine : {Engine::kFile, Engine::kTables, Engine::kGoodServer, Engine::kPoorServer})
    for (const std::string way : {"deleted", "typed, and on", "typed and saved"}) {
      SCOPED_TRACE(kEngines[int(engine)] + (", " + way));
      const bool deletes = way == "deleted";
      Begin(engine, "select * from orders where status = 'open'", false);
      for (int id = 1; id <= 3; ++id) Insert({id, "Ann", "open"});
      DataControlRunQuery(bar.get());
      Change("status", "paid");
      while (!IsAtEnd()) cursorMoveNext(Rows().get());
      if (!deletes) Type(0, "Bob");
      (deletes                    ? DataControlDeleteRecord
       : way == "typed and saved" ? DataControlUpdateRecord
                                  : DataControlMoveNext)(bar.get());
      const bool isDone = engine == Engine::kFile;
      EXPECT_EQ(Error(), isDone ? 0 : int32_t{kDBMismatch});
      const std::string first = !isDone ? "1 Ann paid, " : deletes ? "" : "1 Bob paid, ";
      EXPECT_EQ(Described(All()), first + "2 Ann open, 3 Ann open, ");
      if (!isDone) {
        DataControlReadOnlySetter(bar.get(), 0, 0);
        EXPECT_EQ(Text(0) + Text(1), "Annpaid") << "it is still on show";
        EXPECT_TRUE(EditField(fields[0].get())->readOnly);
      }
      End();
    }
}

// What the user does is checked against the table as it was before, and against the order as the form has shown it and
// the program has changed it since.
class OrdersOfBoth : public OrderForms {
 protected:
  void Play(Engine itsEngine, bool onlyOpen, uint32_t seed) {
    numbers.seed(seed);
    engine = itsEngine;
    Begin(engine, onlyOpen ? "select * from orders where status = 'open'" : "select * from orders", seed % 2);
    isOnlyOpen = onlyOpen;
    for (nextId = 1; nextId <= 8; ++nextId) Insert({nextId, Customer(), Pick(4) ? "open" : "paid"});
    RunQuery();
    savesAtOnce = seed % 3 == 0;
    for (step = 0; step < 60 && !HasFailure(); ++step) Pick(2) ? ActAsUser() : ActAsProgram();
    End();
  }

  uint32_t Pick(uint32_t count) { return numbers() % count; }
  std::string Customer() { return Pick(2) ? "Ann" : "Bob"; }
  std::string Status() { return std::array{"open", "paid", "sent"}[Pick(3)]; }
  void Tell(const std::string& what) { story += "  " + what + "\n"; }

  void RunQuery() {
    const Orders before = All();
    if (savesAtOnce) textChanges = saving;
    DataControlRunQuery(bar.get());
    textChanges = nullptr;
    EXPECT_TRUE(std::exchange(isWriting, false) || All() == before) << story << "What was typed is given up";
    Look();
  }
  void Look() {
    shown.reset();
    isSure = true;
    hasRestarted = false;
    if (!DataControlRow(bar.get())) return;
    shown = OrderIn(Rows().get());
    EXPECT_EQ(Text(0), shown->customer) << story;
    EXPECT_EQ(Text(1), shown->status) << story;
    Tell("the form shows " + Described({*shown}));
  }

  // It may do that to the shown order. False: it was refused.
  bool Check(const std::string& what, const std::function<void(Orders&, Orders::iterator)>& deed,
             const std::function<void()>& act) {
    Tell(what);
    const Orders before = All();
    hasMoved = false;
    if (savesAtOnce) textChanges = saving;
    const bool isDisturbed = !savesAtOnce && !Pick(5);
    if (isDisturbed) isAsked = [&] { Disturb(); };
    act();
    isAsked = textChanges = nullptr;
    const int32_t error = Error();
    const Orders after = All();
    Orders wanted = before;
    const auto order = std::ranges::find(wanted, shown->id, &Order::id);
    const bool isThere = order != wanted.end(), isKnown = isThere && *order == *shown;
    if (isThere) deed(wanted, order);
    const bool isDone = after == wanted && (wanted != before || !error);
    EXPECT_TRUE(isDone || after == before) << story << "was " << Described(before) << "\n is " << Described(after);
    EXPECT_TRUE(isDone || error) << story;
    EXPECT_TRUE(isDone || !isKnown || !isSure || isDisturbed || (isOnlyOpen && shown->status != "open"))
        << story << error;
    if (isDone && wanted.size() == before.size() && wanted != before) {
      shown = *order;
      if (engine == Engine::kPoorServer && !isKnown) isSure = false;  // it doesn't tell what others have changed
    }
    return isDone;
  }

  void Disturb() {
    const uint32_t way = Pick(3);
    Tell(std::array{"  when it asks, a timer runs the query", "  when it asks, a timer goes on",
                    "  when it asks, a timer goes back"}[way]);
    std::array{DataControlRunQuery, DataControlMoveNext, DataControlMovePrev}[way](bar.get());
  }

  void Add() {
    const Order order{nextId++, Customer(), Status()};
    Tell("the user adds " + Described({order}));
    Orders wanted = All();
    wanted.push_back(order);
    DataControlNewRecord(bar.get());
    for (size_t field = 0; field < fields.size(); ++field)
      Type(field, std::array{order.customer, order.status, std::to_string(order.id)}[field]);
    if (fields.size() == 3) {  // the key is among them
      DataControlAddNewRecord(bar.get());
      EXPECT_EQ(Described(All()), Described(wanted)) << story;
    }
    RunQuery();
  }

  void ActAsUser() {
    if (!shown) return RunQuery();
    if (!Pick(10)) return Add();
    const int32_t row = DataControlRow(bar.get());
    uint32_t way = Pick(5);
    if ((way == 1 && row == 1) || (way == 2 && row == DataControlRowCount(bar.get()))) way = 3;  // it would stay there
    if (way == 4) {
      auto erase = [](Orders& orders, Orders::iterator order) { orders.erase(order); };
      const bool isDone = Check("the user deletes", erase, [&] {
        const auto then = std::exchange(textChanges, nullptr);
        if (!isAsked && Pick(2)) Type(Pick(2), "Zoe");
        textChanges = then;
        DataControlDeleteRecord(bar.get());
      });
      return isDone ? Look() : RunQuery();
    }
    std::optional<std::string> typed[] = {Customer(), Status()};
    for (size_t field = 0; field < 2; ++field) {
      if (!Pick(3) || typed[field] == Text(field)) typed[field].reset();
    }
    if (savesAtOnce && typed[0]) typed[1].reset();  // the second one may be refused
    auto write = [&](Orders&, Orders::iterator order) {
      order->customer = typed[0].value_or(order->customer);
      order->status = typed[1].value_or(order->status);
    };
    const auto move =
        std::array{DataControlMoveNext, DataControlMovePrev, DataControlMoveLast, DataControlUpdateRecord}[way];
    const char* const names[] = {"goes on", "goes back", "goes to the end", "saves"};
    const std::string what = "the user types " + typed[0].value_or("-") + " " + typed[1].value_or("-") + " and ";
    auto typeAndMove = [&] {
      for (size_t field = 0; field < 2; ++field)
        if (typed[field]) Type(field, *typed[field]);
      move(bar.get());
    };
    if (!Check(what + names[way], write, typeAndMove)) return RunQuery();
    if (hasMoved) way == 3 ? RunQuery() : Look();  // saving leaves the RecordSet where the program has it
  }

  void ActAsProgram() {
    switch (Pick(9)) {
      case 0: {
        const uint32_t call = Pick(5);
        Tell(std::array{"the program loops to the end", "it saves in a loop", "it asks in a loop whether it is locked",
                        "it sets ReadOnly in a loop", "it sets a DataField in a loop"}[call]);
        const RunningEvent handler;
        int turns = 0;
        for (; !IsAtEnd() && turns < 100; ++turns) {
          if (call == 1) DataControlUpdateRecord(bar.get());
          if (call == 2) DataControlRecordLockedGetter(bar.get(), 0);
          if (call == 3) DataControlReadOnlySetter(bar.get(), 0, 0);
          if (call == 4) EditDataFieldSetter(fields[0].get(), 0, string("customer").storage());
          cursorMoveNext(Rows().get());
        }
        EXPECT_LT(turns, 100) << story;
        return;
      }
      case 1:
        Tell("the program goes to the first row");
        hasRestarted = true;
        return void(Rows() ? CursorMoveFirst(Rows().get()) : void());
      case 2:
        Tell("the program goes on");
        return void(Rows() ? cursorMoveNext(Rows().get()) : void());
      case 3:
      case 4: {
        if (IsAtEnd()) return;
        Order order = OrderIn(Rows().get());
        const bool isAsShown = order == shown;
        const bool isStatus = Pick(2);
        std::string& value = isStatus ? order.status : order.customer;
        value = isStatus ? Status() : Customer();
        Tell("the program writes " + Described({order}));
        Change(isStatus ? "status" : "customer", value);
        if (Error() || !shown || shown->id != order.id) return;
        (isStatus ? shown->status : shown->customer) = value;
        // The form can't tell that it is its order where others have changed it, where the cursor has an old one, or
        // where those before it may have gone and none has a number of its own.
        if (!isAsShown || (engine == Engine::kTables && hasRestarted)) isSure = false;
        return;
      }
      case 5: {
        if (IsAtEnd()) return;
        Tell("the program deletes " + Described({OrderIn(Rows().get())}));
        return cursorDeleteRecord(Rows().get());
      }
      case 6: {
        const std::string id = std::to_string(1 + Pick(static_cast<uint32_t>(nextId)));
        const std::string statement = Pick(3) ? "update orders set status = '" + Status() + "' where id = " + id
                                              : "delete from orders where id = " + id;
        Tell(statement);
        return Do(statement);
      }
      case 7: {
        if (IsAtEnd() || (shown && OrderIn(Rows().get()).id == shown->id)) return;
        Tell("the program begins to write " + Described({OrderIn(Rows().get())}));
        isWriting = true;
        return Change("customer", "Eve", false);
      }
      default:
        Tell("the program inserts");
        return Insert({nextId++, Customer(), "open"});
    }
  }

  std::mt19937 numbers;
  int step = 0, nextId = 1;
  Engine engine = Engine::kFile;
  bool isOnlyOpen = false, hasRestarted = false;
  bool isWriting = false;    // the program, which hasn't called Update yet
  bool savesAtOnce = false;  // whenever a text changes
  const std::function<void()> saving = [&] { DataControlUpdateRecord(bar.get()); };
  bool isSure = true;          // the form has to find the order
  std::optional<Order> shown;  // as it stands now, as far as the form can know
  std::string story;
};

// A failure tells its seed; with QZ_SEED in the environment they begin there.
TEST_F(OrdersOfBoth, AreNeverMistakenForEachOther) {
  const char* given = getenv("QZ_SEED");
  const uint32_t first = given ? static_cast<uint32_t>(atoi(given)) : 1;
  for (uint32_t seed = first; seed < first + 20; ++seed)
    for (const Engine engine : {Engine::kFile, Engine::kTables, Engine::kGoodServer, Engine::kPoorServer})
      for (const bool onlyOpen : {false, true}) {
        story = "seed " + std::to_string(seed) + ", " + kEngines[int(engine)] + (onlyOpen ? ", open\n" : "\n");
        Play(engine, onlyOpen, seed);
        if (HasFailure()) return;
      }
}
}  // namespace
}  // namespace qz
