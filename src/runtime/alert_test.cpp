#include "runtime/alert.h"

#include <gtest/gtest.h>

#include "support/Alerts.h"
#include "support/InChild.h"

namespace qz {
namespace {
TEST(ErrorAlert, NamesKindPlaceConditionAndMessage) {
  const std::string longText(300, 'x'), cut(255, 'x');
  const std::string request = "\rPlease report what caused this error along with all of the details above.";
  struct {
    int16_t kind;
    const char* file;
    int32_t line;
    const char *condition, *message;
    std::string want;
  } cases[] = {
      {4, "objects", 12, "defn", "No class",
       "4: Failed Assertion\r\rLocation: objects:12\rFailure Condition: defn\rFailure Message: No class"},
      {1, "objects", 0, nullptr, nullptr,
       "1: Plugin TOC Load Failure\r\rLocation: objects\rFailure Condition: \rFailure Message: "},
      {8, nullptr, 12, "0", nullptr, "8: Unhandled Exception\r\rLocation: \rFailure Condition: 0\rFailure Message: "},
      {9, "objects", -2147483647 - 1, longText.c_str(), longText.c_str(),
       "9: \r\rLocation: objects:-2147483648\rFailure Condition: " + cut + "\rFailure Message: " + cut},
  };
  for (auto& c : cases) {
    DisplayRuntimeErrorAlert(131, c.kind, c.file, c.line, c.condition, c.message);
    EXPECT_EQ(TakeAlerts(), std::vector{"Runtime Error " + c.want + request});
  }
}

TEST(ErrorAlert, WithoutADisplayGoesToStandardError) {
  Ended ended = InChild([] {
    FailedAssertion("objects", 12, "defn");
    puts("and on it goes");
  });
  EXPECT_EQ(ended.errors,
            "Runtime Error 4: Failed Assertion\n\nLocation: objects:12\nFailure Condition: defn\nFailure Message: \n"
            "Please report what caused this error along with all of the details above.\n");
  EXPECT_EQ(ended.output, "and on it goes\n");
}
}  // namespace
}  // namespace qz
