// The one way in which the library calls the application's event handlers.
//
// A handler may close the window, release the object, raise, or let other threads run. The object is held during the
// call; afterwards `gone` says that there is nothing left to go on with.
#pragma once
#include <type_traits>

#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
struct HowItWent {
  bool gone = false;    // the object or its window was closed, or nobody else holds it any more
  bool raised = false;  // an exception has left the handler, whose result means nothing then
};
template <class Result>
struct Called : HowItWent {
  Result result = {};
};
template <>
struct Called<void> : HowItWent {};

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
  called.gone = object->marks & kClosed || object->referenceCount == 1;
  called.raised = running.raised;
  return called;
}
}  // namespace qz
