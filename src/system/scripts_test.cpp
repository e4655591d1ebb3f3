/*
 * Checks that scripts yield nothing, that each start gives a cookie of its own, and that
 * completing one twice raises no alert.
 */
#include "qzruntime/system/scripts.h"

#include <gtest/gtest.h>

#include "support/Alerts.h"

TEST(Scripts, AnswerNothing) {
  EXPECT_FALSE(RuntimeScriptFunction(128));
  int32_t first = RuntimeStartParamScript(128), second = RuntimeStartParamScript(128);
  EXPECT_GT(first, 0);
  EXPECT_NE(first, second);
  RuntimeAddIntegerScriptParam(first, 7);
  RuntimeAddStringScriptParam(first, nullptr);
  EXPECT_FALSE(RuntimeCompleteParamScriptFunction(first));
  RuntimeCompleteParamScriptExecute(second);
  RuntimeCompleteParamScriptExecute(first);  // it is over
  EXPECT_TRUE(TakeAlerts().empty());
  // The cookie 0 is reported once per call, so these two calls leave two alerts.
  RuntimeAddIntegerScriptParam(0, 7);
  RuntimeCompleteParamScriptFunction(0);
  EXPECT_EQ(TakeAlerts().size(), 2u);
}
