// The one way in which the library calls the application's event handlers.
//
// A handler may close the window, release the object, raise, or let other threads run. The object is held during the
// call. Whoever goes on afterwards holds what that needs: `Hold` in ui/SubPane.h shows how.
#pragma once
#include <type_traits>

#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
template <class Result>
struct Called {
  bool raised = false;  // an exception has left the handler, whose result means nothing then
  Result result = {};
};
template <>
struct Called<void> {
  bool raised = false;
};

template <class Result, class... Parameters>
Called<Result> CallApplication(Result (*handler)(RuntimeObject*, Parameters...), RuntimeObject* object,
                               std::type_identity_t<Parameters>... arguments) {
  Object held(object);
  Called<Result> called;
  RunningEvent event;
  if constexpr (std::is_void_v<Result>)
    handler(object, arguments...);
  else
    called.result = handler(object, arguments...);
  called.raised = running.raised;
  return called;
}
}  // namespace qz
