// What was found out about texts, so that a loop over a long one doesn't begin at its start in every pass.
//
//   static auto& places = *new Remembered<Places>;
//   Places* known = places.Find(text);
//   if (!known) known = places.Add(text);     null without memory: then the text is walked over again
//
// A remembered text isn't held. It is forgotten with its last reference; until then it counts as shared, so that nobody
// writes to it in place. What is known may therefore point into the text. Plug-ins give texts other labels in place:
// then nothing is known any more.
//
// A loop can go over any number of long texts in turn: what is known of each stays as long as the text, and takes a
// small part of its room. Whoever remembers something larger sets a limit of his own. Short texts are soon walked over
// again. Of those only the last few thousand are remembered, and of one text only the last few things.
//
// What is known uses HeapAllocator for whatever it holds.
#pragma once
#include <utility>
#include <vector>

#include "runtime/HeapAllocator.h"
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
    for (Entry* each = Bucket(text); each; each = each->next)
      if (each->text == text && each->encoding == text->encoding && each->known.IsFor(key...)) return &each->known;
    return nullptr;
  }

  template <class... Arguments>
  Known* Add(stringStorage* text, Arguments&&... arguments) try {
    if (longTexts_ >= buckets_.size()) Grow();
    auto* added = new Entry(text, std::forward<Arguments>(arguments)...);
    longTexts_ += added->isLong;
    added->next = std::exchange(Bucket(text), added);
    text->refCount |= kRemembered;
    int others = 0;
    Remove(added->next, [&](const Entry& each) { return (!each.isLong || each.text == text) && ++others >= kFew; });
    return &added->known;
  } catch (const std::bad_alloc&) {
    return nullptr;
  }

  // What is known of a text, and holds of every one that begins with it, goes over to such a one.
  void HandOn(stringStorage* from, stringStorage* made) try {
    if (!(from->refCount & kRemembered)) return;
    std::vector<Known> known;
    for (Entry* each = Bucket(from); each; each = each->next)
      if (each->text == from && each->encoding == from->encoding && each->known.CanGoOn())
        known.emplace_back(each->known, made);
    for (Known& each : known) Add(made, std::move(each));
  } catch (const std::bad_alloc&) {
  }

  void Forget(stringStorage* text) override {
    Remove(Bucket(text), [text](const Entry& each) { return each.text == text; });
  }

 private:
  static constexpr int kFew = 4;  // in each bucket
  static constexpr uint32_t kLong = 8 << 10;
  struct Entry {
    static void* operator new(size_t) { return HeapAllocator<Entry>().allocate(1); }
    static void operator delete(void* entry) { HeapAllocator<Entry>().deallocate(static_cast<Entry*>(entry), 1); }
    template <class... Arguments>
    explicit Entry(stringStorage* text, Arguments&&... arguments)
        : text(text),
          encoding(text->encoding),
          isLong(text->length >= kLong),
          known(std::forward<Arguments>(arguments)...) {}
    stringStorage* text;
    uint32_t encoding;
    bool isLong;
    Entry* next = nullptr;
    Known known;
  };

  Entry*& Bucket(stringStorage* text) {
    uint64_t hash = reinterpret_cast<uintptr_t>(text) * UINT64_C(0x9E3779B97F4A7C15);
    return buckets_[(hash >> 32) & (buckets_.size() - 1)];
  }

  void Grow() {
    for (Entry* each : std::exchange(buckets_, std::vector<Entry*>(2 * buckets_.size())))
      while (each) {
        Entry* next = each->next;
        each->next = std::exchange(Bucket(each->text), each);
        each = next;
      }
  }

  // Releases last: that can be the end of other texts.
  template <class Which>
  void Remove(Entry*& first, Which which) {
    Entry* removed = nullptr;
    for (Entry** link = &first; Entry* each = *link;) {
      if (which(*each)) {
        *link = each->next;
        each->next = std::exchange(removed, each);
        longTexts_ -= each->isLong;
      } else {
        link = &each->next;
      }
    }
    while (removed) delete std::exchange(removed, removed->next);
  }

  std::vector<Entry*> buckets_ = std::vector<Entry*>(512);  // by address; always a power of 2
  size_t longTexts_ = 0;
};
}  // namespace qz
