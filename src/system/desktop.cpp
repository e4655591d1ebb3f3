#include "qzruntime/system/desktop.h"

#include <cctype>
#include <string_view>

#include "platform/process.h"
#include "platform/toolbox/Dialogs.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
bool HasScheme(std::string_view url) {  // so that no text is taken for an option
  size_t length = 0;
  while (length < url.size() && (std::isalnum(static_cast<unsigned char>(url[length])) || url[length] == '+' ||
                                 url[length] == '-' || url[length] == '.'))
    ++length;
  return length > 0 && length < url.size() && url[length] == ':' && std::isalpha(static_cast<unsigned char>(url[0]));
}
}  // namespace

QZ_EXPORT void RuntimeBeep() { SysBeep(); }

QZ_EXPORT void GlobalShowURL(stringStorage* url) { LaunchURL(url); }
QZ_EXPORT void LaunchURL(stringStorage* url) {
  string text = ConvertEncoding(string(url), kUTF8);
  if (HasScheme(text.Bytes())) OpenWithDesktop(text.CString());
}
}  // namespace qz
