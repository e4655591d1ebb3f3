// Tests that the library carries along: they enter themselves when it is loaded, and one call runs them all.
#pragma once

namespace qz {
class UnitTest {
 public:
  virtual ~UnitTest() = default;
  virtual void Run() = 0;
  virtual void BeforeRun() {}
  virtual void AfterRun() {}

  static void RegisterTestCase(UnitTest* test);  // not owned
  static void RunAllTests();                     // the newest first
  static void DeleteAllTests();                  // forgets them

  // Tells of a failure, with a beep: "Sizes (width == 3:12)".
  static void _Error(const char* first, const char* second, int line);

 private:
  static UnitTest* cTests;
  UnitTest* next_ = nullptr;
};
}  // namespace qz
