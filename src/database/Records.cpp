#include "database/Records.h"

#include <algorithm>
#include <vector>

#include "database/ShownRow.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "strings/comparison.h"

namespace qz::database {
namespace {
std::vector<string> ColumnsOf(RecordSet& set) {
  std::vector<string> names;
  for (int32_t column = 0, count = cursorFieldCount(&set.object, 0); column < count; ++column)
    names.push_back(NameOf(set, column));
  return names;
}
// Programs have fields of it, which go by number.
bool HasColumns(RecordSet& set, const std::vector<string>& names) {
  auto isSame = [](const string& a, const string& b) { return CompareTexts(a, b) == 0; };
  return !names.empty() && std::ranges::equal(names, ColumnsOf(set), isSame);
}

// A program's Date has a day and a time, of which the column may keep one: so it is shown before it is read again.
string PartKept(RecordSet& set, int32_t column, const string& text) {
  const std::string_view moment = text.Bytes();
  if (moment.size() != 19 || moment[10] != ' ') return text;
  const uint8_t type = TypeAt(set, column);
  if (type != kDBDate && type != kDBTime) return text;
  return {type == kDBDate ? moment.substr(0, 10) : moment.substr(11), kASCII};
}
}  // namespace

void Records::Run(RuntimeObject* database, const string& query) {
  Close();
  database_ = Object(database);
  query_ = query;
  Open();
}

void Records::Close() {
  ++turn_;
  count_ = row_ = 0;
  isGiven_ = false;
  lostIn_ = 0;
  aside_ = {};
  const Object before = std::move(set_), database = std::move(database_);
  if (before) cursorClose(before.get());
}

RuntimeObject* Records::RecordSetObject() {
  if (IsOpen() && !std::exchange(isGiven_, true)) BeginShow(*Set());
  return set_.get();
}

void Records::Open() {
  const Object before = set_;
  const std::vector<string> columns = before ? ColumnsOf(*Set()) : std::vector<string>();
  if (before) cursorClose(before.get());
  row_ = 0;
  set_ = Select();
  if (IsOpen() && HasColumns(*Set(), columns)) {
    SwapRows(*Instance<RecordSet>(before.get()), *Set());
    set_ = before;
  }
  if (set_) moves_ = Set()->moves;
}

// On the first row. It counts them too.
Object Records::Select() {
  auto select = [&] { return Object::Adopt(databaseSQLSelect(database_.get(), query_.storage())); };
  count_ = 0;
  Object made = select();
  if (!made) return made;
  RecordSet& set = *Instance<RecordSet>(made.get());
  if (set.isEOF) return made;
  count_ = NumberRows(set);
  if (count_ <= 0) count_ = RecordSetRecordCount(made.get());
  if (count_ > 0) return made;
  for (count_ = 0; !set.isEOF; MoveNext(set)) ++count_;
  cursorClose(made.get());
  made = select();
  if (!made) count_ = 0;
  return made;
}

// From the first row.
void Records::Advance(int32_t row) {
  if (row > 0 && GoOnWith(*Set(), row)) row_ = row - 1;
  for (; row_ < row; ++row_) MoveNext(*Set());
  if (set_) Set()->place = row + 1;
}

void Records::StandOn(int32_t row) {
  aside_ = {};
  RecordSet& set = *Set();
  const KOVAdbCursorDefinition& offered = *set.definition;
  // An engine that has chosen the rows itself may have noted them: going back, changes show after another query.
  const bool isOld = row <= row_ && set.hasWritten && Instance<Database>(database_.get())->engine->sqlSelect;
  const bool isHere = set.moves == moves_ && !isOld;
  if (GoOnWith(set, row) || (isHere && row == row_ + 1)) {
    MoveNext(set);
  } else if (isHere && row == row_ - 1 && offered.movePrevious) {
    CursorMovePrev(set_.get());
  } else if (isHere && row == 0 && offered.moveFirst) {
    CursorMoveFirst(set_.get());
  } else if (isHere && row == count_ - 1 && offered.moveLast) {
    CursorMoveLast(set_.get());
  } else {
    Open();
    row = std::clamp(row, 0, std::max(count_ - 1, 0));
    Advance(row);
  }
  row_ = row;
  if (set_) moves_ = Set()->moves, Set()->place = row + 1;
}

void Records::GoTo(int32_t row) {
  if (!IsOpen() || !count_) return;
  ++turn_;
  StandOn(std::clamp(row, 0, count_ - 1));
  if (IsOpen() && Set()->isEOF) {
    Open();  // there are fewer rows by now
    if (count_ > 1) StandOn(std::min(row, count_ - 1));
  }
  Arrive();
}

void Records::Arrive() {
  lostIn_ = 0;
  if (isGiven_ && IsOpen()) BeginShow(*Set());
}

bool Records::IsHere() {
  if (!IsOpen()) return false;
  const bool isBack = Set()->moves != moves_ && Set()->shown && Set()->shown->IsAt(*Set());
  if (isBack) {  // the program has led it there
    moves_ = Set()->moves;
    Set()->shown->NoteReturn(*Set());
    if (Set()->place > 0) row_ = Set()->place - 1;
  }
  return Set()->moves == moves_;
}

bool Records::IsFound() {
  if (!Set()->shown || !Set()->shown->IsSame(*Set())) return false;
  moves_ = Set()->moves;
  Arrive();
  return true;
}

bool Records::FindFromHere() {
  if (!IsOpen() || !Set()->shown) return false;
  for (; !Set()->isEOF; ++row_, MoveNext(*Set()))
    if (IsFound()) return true;
  return false;
}

bool Records::IsGone() const {
  return (Set()->shown && Set()->shown->isDeleted()) || (lostIn_ && lostIn_ == running.number);
}

// The row that was there is still on show, even if it was the only one.
void Records::Lose(int32_t row) {
  count_ = std::max(count_, 1);
  row_ = std::min(row, count_ - 1);
  moves_ = Set()->moves - 1;
}

bool Records::Return() {
  if (!IsOpen() || !count_) return IsOpen();
  const bool isDeleted = Set()->shown && Set()->shown->isDeleted();
  if (IsHere() && !isDeleted) return true;
  const int32_t row = row_;
  if (!IsGone()) {
    StandOn(row);
    if (FindFromHere()) return true;
    if (IsOpen()) StandOn(0);
    if (FindFromHere()) return true;
    if (!IsOpen()) return false;
    Lose(row);
    lostIn_ = running.number;
  }
  ReportUnwritten(*Set());
  return false;
}

string Records::TextIn(int32_t column) const {
  const ShownRow* shown = Set()->shown;
  const bool isGone = shown && (Set()->moves != moves_ || shown->isDeleted());
  return isGone ? shown->TextIn(column) : PartKept(*Set(), column, database::TextIn(*Set(), column));
}

bool Records::Edit() {
  if (!Return()) return false;
  cursorEdit(set_.get());
  return !Set()->definition->edit || !databaseErrorGetter(database_.get(), 0);
}

bool Records::Update() {
  if (!IsHere()) return true;                  // what a program has begun elsewhere, it has to end
  if (Set()->isRefused) Set()->isEditing = 0;  // given up, until there is another Edit
  cursorUpdate(set_.get());
  return !GiveUp(*Set());
}

bool Records::Delete() {
  if (!count_ || !Return()) return false;
  cursorDeleteRecord(set_.get());
  if (databaseErrorGetter(database_.get(), 0)) return false;
  ++turn_;
  const int32_t row = row_;
  Open();
  if (row > 0 && count_ > 1) StandOn(std::min(row, count_ - 1));
  Arrive();
  return true;
}

KeepPlace::KeepPlace(Records& records) : records_(records) {
  if (!records.IsOpen() || !records.count_ || records.IsHere() || !IsBeingWalked(*records.Set())) return;
  if (records.IsGone()) return;  // nobody will go there
  set_ = records.set_;
  place_ = records.Set()->isEOF ? INT32_MAX : records.Set()->place;
  aside_ = std::exchange(records.aside_, {});
  if (aside_ && ComeBack()) return;
  aside_ = {};
  const std::vector<string> columns = ColumnsOf(*records.Set());
  const int32_t row = records.row_, count = records.count_;
  Object other = records.Select();
  // Where all are out of the query by now, the program's own rows have the one on show.
  const bool isEmpty = other && Instance<RecordSet>(other.get())->isEOF;
  const bool canLead = isEmpty && !records.Set()->isEditing && GoOnWith(*records.Set(), row);
  if (!other || canLead || !HasColumns(*Instance<RecordSet>(other.get()), columns)) {
    records.count_ = count;
    return;
  }
  aside_ = std::move(other);
  // The program may have taken the row out of the query.
  if (NumberRowsAs(*Instance<RecordSet>(aside_.get()), *records.Set())) records.count_ = count;
  SwapRows(*records.Set(), *Instance<RecordSet>(aside_.get()));
  records.row_ = 0;
  records.Advance(std::min(row, std::max(records.count_ - 1, 0)));
  if (!records.FindFromHere()) records.Lose(row);  // Return looks for it everywhere
}

bool KeepPlace::ComeBack() {
  RecordSet &set = *records_.Set(), &aside = *Instance<RecordSet>(aside_.get());
  if (!aside.cursor) return false;
  SwapRows(set, aside);
  if (set.definition->edit) CursorMovePrev(&set.object);
  const int32_t place = set.place;
  if (GoOnWith(set, place - 1)) MoveNext(set);  // which reads it anew
  set.place = place;
  if (records_.IsFound()) return true;
  SwapRows(set, aside);
  return false;
}

// Each turn of a loop may come here again: the row isn't searched each time. Where it may be locked, its neighbour is
// the place to wait at, since the program may want to change it.
void KeepPlace::Wait() {
  RecordSet& aside = *Instance<RecordSet>(aside_.get());
  if (aside.changes || (aside.definition->edit && !aside.definition->movePrevious)) return;
  if (aside.definition->edit) MoveNext(aside);
  records_.aside_ = std::move(aside_);
}

KeepPlace::~KeepPlace() {
  if (!set_ || records_.set_.get() != set_.get() || !records_.IsOpen()) return;
  if (aside_) {
    const bool isHere = records_.IsHere();
    SwapRows(*records_.Set(), *Instance<RecordSet>(aside_.get()));
    if (isHere) Wait();
    return;
  }
  // The engine allows one cursor at a time: the row is counted to, and what was done has told its error before.
  const Object database = records_.database_;
  const int32_t row = records_.row_, error = databaseErrorCodeGetter(database.get(), 0);
  const string message = string::Adopt(databaseErrorStringGetter(database.get(), 0));
  records_.StandOn(std::clamp(place_, 1, std::max(records_.count_, 1)) - 1);
  if (records_.IsOpen()) {
    if (place_ > records_.count_) MoveNext(*records_.Set());
    records_.Lose(row);
  }
  if (error) SetError(*Instance<Database>(database.get()), error, message);
}
}  // namespace qz::database
