// What was found out about a few texts, so that a loop over a long one doesn't begin at its start in every pass.
//
//   static auto& places = *new Remembered<Places>;
//   Places* known = places.Find(text);
//   if (!known) known = &places.Add(text);
//
// A remembered text isn't held. It is forgotten with its last reference; until then it counts as shared, so that nobody
// writes to it in place. What is known may therefore point into the text. Plug-ins give texts other labels in place:
// then nothing is known any more.
#pragma once
#include <algorithm>
#include <optional>

#include "strings/KOVAstring.h"

namespace qz {
void ForgetText(stringStorage* text);  // which is going

class TextMemory {
 protected:
  TextMemory();  // stays for good
  ~TextMemory() = default;

 private:
  friend void ForgetText(stringStorage* text);
  virtual void Forget(stringStorage* text) = 0;
  TextMemory* next_;
};

template <class Known>
class Remembered : TextMemory {
 public:
  // Several things can be known of a text: known.IsFor(key...) tells which.
  template <class... Key>
  Known* Find(stringStorage* text, const Key&... key) {
    if (!(text->refCount & kRemembered)) return nullptr;
    for (int i = 0; i < kCount; ++i) {
      if (texts_[i] != text) continue;
      Entry& entry = entries_[i];
      if (entry.encoding != text->encoding || !entry.known->IsFor(key...)) continue;
      worths_[i] = ++uses_ + text->length;
      return &*entry.known;
    }
    return nullptr;
  }

  // Takes the place of what is worth least: a short text is soon walked over again, so that many of them don't displace
  // the long one whose parts they are. What isn't asked for any more loses its worth, as `uses_` grows beyond it.
  template <class... Arguments>
  Known& Add(stringStorage* text, Arguments&&... arguments) {
    auto i = std::min_element(worths_, std::end(worths_)) - worths_;
    uses_ = std::max(uses_, worths_[i]);
    Empty(i);
    Known& known = entries_[i].known.emplace(std::forward<Arguments>(arguments)...);
    entries_[i].encoding = text->encoding;
    text->refCount |= kRemembered;
    texts_[i] = text;
    worths_[i] = ++uses_ + text->length;
    return known;
  }

 private:
  static constexpr int kCount = 8;
  struct Entry {
    std::optional<Known> known;
    uint32_t encoding = 0;
  };

  // Releases last: that can be the end of other texts.
  void Empty(ptrdiff_t i) {
    texts_[i] = nullptr;
    worths_[i] = 0;
    entries_[i].known.reset();
  }
  void Forget(stringStorage* text) override {
    for (int i = 0; i < kCount; ++i)
      if (texts_[i] == text) Empty(i);
  }

  // Apart from the entries, since each text that goes is looked for here.
  stringStorage* texts_[kCount] = {};
  uint64_t worths_[kCount] = {};
  uint64_t uses_ = 0;
  Entry entries_[kCount];
};
}  // namespace qz
