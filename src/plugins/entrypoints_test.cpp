/*
 * Looks up plug-in routines by text such as MTimer!Reset and checks both the pointer that comes
 * back and the number of alerts that a failed lookup leaves behind.
 */
#include "qzruntime/plugins/entrypoints.h"

#include <gtest/gtest.h>

#include "qzruntime/runtime/RunTimer.h"
#include "runtime/RunTimer.h"
#include "runtime/intrinsicClass.h"
#include "support/Alerts.h"

namespace qz {
namespace {
TEST(PluginRoutines, AreMembersOfClasses) {
  addIntrinsicClass(TimerClass());
  EXPECT_EQ(getPluginRoutineToc("MTimer!Reset"), reinterpret_cast<RuntimeFunction>(RuntimeTimerReset));
  EXPECT_EQ(getPluginRoutineToc("STimer!Mode"), reinterpret_cast<RuntimeFunction>(timerModeSetter));
  EXPECT_FALSE(getPluginRoutineToc("WTimer!Reset"));
  EXPECT_FALSE(getPluginRoutineToc("MNoSuchGlobal"));
  // The two misses above are silent, unlike the names below, which raise one alert apiece.
  EXPECT_TRUE(TakeAlerts().empty());
  for (const char* member : {"XTimer!Mode", "MNoSuchClass!Mode", ""}) {
    EXPECT_FALSE(getPluginRoutineToc(member));
    EXPECT_EQ(TakeAlerts().size(), 1u) << member;
  }
}
}  // namespace
}  // namespace qz
