#include "runtime/alert.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "runtime/shutdown.h"

namespace qz {
namespace {
constexpr const char* kKinds[] = {"",
                                  "Plugin TOC Load Failure",
                                  "Invalid Class Definition",
                                  "Unknown Class",
                                  "Failed Assertion",
                                  "Unable to Write to Handle",
                                  "CarbonLib 1.1 or Later Required",
                                  "Cannot Connect to Debugger",
                                  "Unhandled Exception"};

void PrintLines(std::string_view text) {
  while (!text.empty()) {
    size_t end = std::min(text.find('\r'), text.size());
    fwrite(text.data(), 1, end, stderr);
    fputc('\n', stderr);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}
}  // namespace

void PrintAlert(std::string_view message, std::string_view explanation) {
  PrintLines(message);
  PrintLines(explanation);
}

int ShowAlert(AlertType type, std::string_view message, std::string_view explanation, const AlertButtons& buttons) {
  int button = StandardAlert(type, message, explanation, buttons);
  if (button == 0) PrintAlert(message, explanation);
  return button;
}

// Works without memory from the heap: its lack may be what is reported.
void DisplayRuntimeErrorAlert(int16_t, int16_t kind, const char* file, int32_t line, const char* condition,
                              const char* message) {
  auto text = [](const char* given) { return given ? given : ""; };
  char code[13] = "";
  if (file && line) snprintf(code, sizeof code, ":%d", line);
  char report[1024];
  snprintf(report, sizeof report,
           "Runtime Error %d: %s\r\rLocation: %.255s%s\rFailure Condition: %.255s\rFailure Message: %.255s", kind,
           kind > 0 && kind < std::ssize(kKinds) ? kKinds[kind] : "", text(file), code, text(condition), text(message));
  constexpr int kQuit = 2;
  int button = ShowAlert(AlertType::kCaution, report,
                         "Please report what caused this error along with all of the details above.",
                         {.first = "Continue", .second = "Quit", .byReturn = kQuit});
  if (button == kQuit) ExitToShell();
}
}  // namespace qz
