// The end of an exception that nobody caught.
#include <new>
#include <string>
#include <utility>

#include "application/mainloop.h"
#include "platform/toolbox/Resources.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "runtime/shutdown.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/application.h"

namespace qz {
namespace {
std::string InUTF8(stringStorage* text) { return std::string(string(text).GetUTF8String().Bytes()); }

// The application may word it, with "%1" for the name of the exception's class.
std::string Message(const RuntimeObject* exception) {
  std::string message = "The application ends, because nothing caught an exception of the class %1.";
  if (auto own = GetIndString(202, 8)) message = string(*own, GetSystemEncoding()).GetUTF8String().Bytes();
  std::string name = InUTF8(exception->runtimeClass->name);
  for (size_t at = 0; (at = message.find("%1", at)) != message.npos; at += name.size()) message.replace(at, 2, name);
  return message;
}

std::string Explanation(RuntimeObject* object) {
  if (!IsRuntimeException(object)) return {};
  auto* exception = reinterpret_cast<const RuntimeException*>(object);
  std::string explanation;
  if (exception->message) explanation += "Exception Message: " + InUTF8(exception->message) + "\r";
  if (exception->errorNumber) explanation += "Exception Error Number: " + std::to_string(exception->errorNumber);
  return explanation;
}

void Tell(RuntimeObject* exception) {
  std::string message, explanation;
  CatchException([&] {  // there may be no memory for the texts
    try {
      message = Message(exception);
      explanation = Explanation(exception);
    } catch (const std::bad_alloc&) {
    }
  });
  std::string_view shortest = "The application ends, because nothing caught an exception.";
  ShowAlert(AlertType::kStop, message.empty() ? shortest : message, explanation);
}
}  // namespace

void UnhandledExceptionFilter(RuntimeObject* exception) {
  if (!exception || TryApplicationUnhandledException(exception)) return;
  if (IsAppShuttingDown() || HasShutdownBegun()) return;
  if (ObjectIsa(exception, EndExceptionClass())) {  // Quit, where no record was open
    static bool closing;
    if (std::exchange(closing, true)) return;  // a Close event calls Quit in its turn
    FireCloseEvents();
  } else {
    Tell(exception);
    if (!ExitStatus()) SetExitStatus(1);  // a script must not take it for a success
  }
  ExitToShell();
}
}  // namespace qz
