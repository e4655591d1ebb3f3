// What an application has put into a window, by name: controls, and other objects that want to know their window. Those
// of an array are called Name$0, Name$1 ...
#pragma once
#include <cstdlib>
#include <string>
#include <vector>

#include "controls/RuntimeControl.h"
#include "runtime/stringmap.h"

namespace qz {
class WindowMembers : public StringMap<Object> {
 public:
  static string KeyOf(const string& name, int32_t index) {
    return index < 0 ? name : name + string(("$" + std::to_string(index)).c_str());
  }

  void Add(const string& key, Object member) {
    if (Controls(); Contains(key))
      known_ = kUnknown;
    else if (++known_; AsControl(member.get()))
      controls_.push_back(member.get());
    StringMap::Add(key, std::move(member));
  }

  const std::vector<RuntimeObject*>& Controls() {  // in the order in which they came
    if (known_ != Count()) {
      controls_.clear();
      taken_.Clear();
      Object member;
      for (auto each = NewIterator(); each.NextValue(member);)
        if (AsControl(member.get())) controls_.push_back(member.get());
      known_ = Count();
    }
    return controls_;
  }

  int32_t FreeIndex(const string& name) {  // the first in its array
    Controls();
    int32_t index = 0;
    taken_.Lookup(name, index);
    while (Contains(KeyOf(name, index))) ++index;
    taken_.Add(name, index);
    return index;
  }

  // One that closes. Those above it in its array move down, and each keeps its turn. Nobody counts the controls of
  // containers, of which there may be thousands.
  void Remove(const RuntimeControl& control, bool isContainer) {
    string key = KeyOf(string(control.name), control.index);
    Object member;
    if (!Lookup(key, member) || member.get() != &control.object) {  // its Name or Index has changed since it came
      auto each = NewIterator();
      while (each.NextValue(member) && member.get() != &control.object) {
      }
      key = each.Key();
    }
    known_ = kUnknown;
    const std::string_view text = Bytes(key.storage());
    if (const size_t mark = text.rfind('$'); mark != text.npos && !isContainer) {
      const string array(text.substr(0, mark), EncodingOf(key.storage()));
      int32_t index = std::atoi(text.data() + mark + 1);
      for (; Lookup(KeyOf(array, index + 1), member); ++index) {
        StringMap::Add(KeyOf(array, index), member);
        if (RuntimeControl* moved = AsControl(member.get())) moved->index = index;
      }
      key = KeyOf(array, index);
    }
    Delete(key);
  }

 private:
  static constexpr size_t kUnknown = SIZE_MAX;

  std::vector<RuntimeObject*> controls_;
  StringMap<int32_t> taken_;  // by name of an array: below this, each index is
  size_t known_ = 0;          // Count() when these two were right
};
}  // namespace qz
