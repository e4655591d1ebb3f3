/*
 * Links the registered test cases into a list through their own next_ pointers, runs them from its
 * head, and writes failures and debug lines through DebugStr.
 */
#include "debugger/UnitTest.h"

#include <string>

#include "debugger/DebuggerConnection.h"
#include "platform/toolbox/DebugStr.h"
#include "platform/toolbox/Dialogs.h"
#include "qzruntime/debugger/UnitTest.h"

namespace qz {
namespace {
struct TestCaseItself : UnitTest {
  TestCaseItself() { RegisterTestCase(this); }
  void Run() override {}
};
}  // namespace

UnitTest* UnitTest::cTests;
// cTests is zero before any constructor runs, so cases can register during static initialization
// in any order.
static TestCaseItself itself;

void UnitTest::RegisterTestCase(UnitTest* test) {
  test->next_ = cTests;
  cTests = test;
}
void UnitTest::RunAllTests() {
  for (UnitTest* each = cTests; each; each = each->next_) {
    each->BeforeRun();
    each->Run();
    each->AfterRun();
  }
}
void UnitTest::DeleteAllTests() { cTests = nullptr; }

void UnitTest::_Error(const char* first, const char* second, int line) {
  SysBeep();
  std::string text = std::string(first) + " (" + second + ':' + std::to_string(line) + ')';
  DebugStr(text.substr(0, 254));
}

// The first byte holds the length, so 3, 'a', 'b', 'c' writes abc.
QZ_EXPORT void DebugLog(const unsigned char* text) { DebugStr({reinterpret_cast<const char*>(text + 1), text[0]}); }
QZ_EXPORT void DebugLogAddress(uint32_t address) { DebugStr(DebuggerConnection::Digits<uint32_t>(address)); }
}  // namespace qz
