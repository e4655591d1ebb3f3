// Small numbers that stand for pointers where the language has only an Integer: window handles, control handles.
//
// The owner keeps a Handle as a member. It gets its number when somebody first asks and loses it when the owner dies. A
// number answers only to the type that it was made for, and a stale one names nothing else for the next 2^31 handles.
//
//   class Window { Handle<Window> handle_{this}; ... };
//   Window* window = Handle<Window>::Find(number);
#pragma once
#include <cstdint>

namespace qz {
namespace handles {
int32_t Add(const void* type, void* pointer);
void* Find(const void* type, int32_t number);
void Remove(int32_t number);
}  // namespace handles

template <class T>
class Handle {
 public:
  explicit Handle(T* owner) : owner_(owner) {}
  ~Handle() {
    if (number_) handles::Remove(number_);
  }
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;

  int32_t Number() { return number_ ? number_ : number_ = handles::Add(&kType, owner_); }    // above 0
  static T* Find(int32_t number) { return static_cast<T*>(handles::Find(&kType, number)); }  // or null

 private:
  static constexpr char kType = 0;  // its address tells the types apart
  T* owner_;
  int32_t number_ = 0;
};
}  // namespace qz
