/*
 * Accepts the calls for scripts without running any: plain calls do nothing or return null, while
 * a script with parameters gets a cookie that lasts from the start call to a complete call.
 */
#include "qzruntime/system/scripts.h"

#include "platform/Handles.h"
#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeMain";

// A script that waits for its parameters. There is nothing that could take them.
struct Script {
  Handle<Script> cookie{this};
};
// Only the cookie 0 counts as missing and raises the assertion. A cookie that was completed before
// passes here without an alert.
bool IsMissing(int32_t cookie, const char* condition) {
  if (!cookie) FailedAssertion(kFile, 0, condition);
  return !cookie;
}
}  // namespace

QZ_EXPORT void RuntimeScriptExecute(int32_t) {}
QZ_EXPORT stringStorage* RuntimeScriptFunction(int32_t) { return nullptr; }

QZ_EXPORT int32_t RuntimeStartParamScript(int32_t) { return (new Script)->cookie.Number(); }
QZ_EXPORT void RuntimeAddStringScriptParam(int32_t cookie, stringStorage*) { IsMissing(cookie, "script"); }
QZ_EXPORT void RuntimeAddIntegerScriptParam(int32_t cookie, int32_t) { IsMissing(cookie, "script"); }
QZ_EXPORT void RuntimeCompleteParamScriptExecute(int32_t cookie) {
  if (!IsMissing(cookie, "script")) delete Handle<Script>::Find(cookie);
}
QZ_EXPORT stringStorage* RuntimeCompleteParamScriptFunction(int32_t cookie) {
  if (!IsMissing(cookie, "scriptPtr")) delete Handle<Script>::Find(cookie);
  return nullptr;
}
}  // namespace qz
