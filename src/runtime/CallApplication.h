// The one way in which the library calls the application's event handlers.
//
// A handler may close the window, release the object, raise, or let other threads run. The object is held during the
// call; afterwards `gone` says that there is nothing left to go on with.
#pragma once
#include <type_traits>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "ui/ClassLib/window.h"

namespace qz {
template <class Result>
struct Called {
  Result result;
  bool gone;  // its window was closed, or nobody else holds the object any more
};
template <>
struct Called<void> {
  bool gone;
};

template <class Result, class... Parameters>
Called<Result> CallApplication(Result (*handler)(RuntimeObject*, Parameters...), RuntimeObject* object,
                               std::type_identity_t<Parameters>... arguments) {
  Object held(object);
  auto gone = [&] { return IsWindowClosed(object) || object->referenceCount == 1; };
  RunningEvent event;
  if constexpr (std::is_void_v<Result>) {
    handler(object, arguments...);
    return {gone()};
  } else {
    Result result = handler(object, arguments...);
    return {result, gone()};
  }
}
}  // namespace qz
