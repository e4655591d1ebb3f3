// An event of a class, through which the library calls the application.
//
//   struct WindowEvents {
//     Event<uint8_t(uint8_t)> CancelClose{"CancelClose(appQuitting As Boolean) As Boolean"};
//     ...
//   };
//   inline WindowEvents WindowHooks;
//
//   auto cancel = WindowHooks.CancelClose.Fire(window, true);
//   if (cancel.raised) ...                 the handler failed
//   if (cancel.result) ...                 0 also where the application has no handler; text and objects are ours
//
// What the caller goes on with afterwards, it has to hold: see CallApplication.h.
#pragma once
#include "runtime/CallApplication.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
template <class Signature>
class Event;

template <class Result, class... Parameters>
class Event<Result(Parameters...)> : public ObjectHookTemplate {
 public:
  using Handler = Result (*)(RuntimeObject* self, Parameters...);

  consteval Event(const char* text) : ObjectHookTemplate{text} {
    MemberDeclaration member = ParseDeclaration(text);
    declaration::CheckResult<Result>(member.result);
    declaration::CheckParameters<Parameters...>(member, 0);
  }

  Handler HandlerOf(RuntimeObject* object) const {  // null: the application has none
    return reinterpret_cast<Handler>(FindObjectCode(object, hook));
  }

  struct Outcome : Called<Result> {
    bool handled = false;  // there was a handler
  };
  Outcome Fire(RuntimeObject* object, std::type_identity_t<Parameters>... arguments) const {
    Handler handler = HandlerOf(object);
    if (!handler) return {};
    return {CallApplication(handler, object, arguments...), true};
  }
};

// The library's own handler of an event that a superclass declares: Handler<PushButtonOpen>(ControlHooks.Open).
template <auto function, class Result, class... Parameters>
ObjectHookInstanceTemplate Handler(const Event<Result(Parameters...)>& event) {
  static_assert(std::is_same_v<decltype(function), Result (*)(RuntimeObject*, Parameters...)>,
                "the function takes an object and the event's parameters, and answers what the event does");
  return {ParseDeclaration(event.declaration).name, Code<function>()};
}

// The events of a class, as a table.
template <class Hooks>
std::span<ObjectHookTemplate> Events(Hooks& hooks) {
  static_assert(sizeof(Hooks) % sizeof(ObjectHookTemplate) == 0);
  return {reinterpret_cast<ObjectHookTemplate*>(&hooks), sizeof(Hooks) / sizeof(ObjectHookTemplate)};
}
}  // namespace qz
