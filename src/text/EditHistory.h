// What can be taken back in a text, and done again.
//
// Each change is kept with what was there before it. Putting that back gives the change that does it again, so that
// both ways are the same. Changes that belong together are a step:
//
//   history.Open();
//   history.Add(...);  // before each change
//   history.Close(selection);
//
// Outside of that, all that one event handler of the program adds is a step. Keys go on with the step before, up to the
// next word. Styles that a timer sets, or a handler that hears of the caret, are none: a program that colours what is
// written doesn't stand between its user and the way back.
#pragma once
#include <deque>
#include <vector>

#include "text/AtsuEdit.h"

namespace qz {
class EditHistory {
 public:
  struct Selection {
    uint32_t anchor = 0, active = 0;
    bool operator==(const Selection&) const = default;
  };
  struct Change {
    uint32_t start, count;  // what has come
    bool isText;            // otherwise only styles and alignments have changed, and `before` has no text
    AtsuEdit::Part before;
    size_t Size() const;  // in memory
  };
  struct Key {
    enum Kind : uint8_t { kNone, kTyped, kBackspace, kDelete } kind = kNone;
    bool isWord = false;  // the character belongs to one
  };
  struct Step {
    std::vector<Change> changes;
    Selection before, after;
    Key key;
    uint64_t handler = 0;  // of the program that has made it; 0: none, or it is complete
    size_t size = 0;
  };

  void Open(bool isAlone = false) { ++depth_, isAlone_ |= isAlone; }  // as often as wanted: the outermost pair counts
  void Close(const Selection& selection);
  void Expect(const Key& key) { key_ = isAlone_ ? Key{} : key; }  // the next change comes from there
  void Add(Change change, const Selection& selection);

  bool CanUndo() const { return !done_.empty(); }
  bool CanRedo() const { return !undone_.empty(); }
  // The step to put back, which then goes to the other side.
  Step Take(bool isUndo);
  void Put(Step step, bool isUndo);
  void Forget();

 private:
  bool Continues(const Selection& selection) const;
  void Trim();

  std::deque<Step> done_, undone_;  // the next one is the last
  size_t size_ = 0;                 // of all
  Key key_;
  int depth_ = 0;
  bool isBegun_ = false;  // the open step is the last one that was done
  bool isLost_ = false;   // the open step is too large to be kept
  bool isAlone_ = false;  // no key goes on with the open step
};
}  // namespace qz
