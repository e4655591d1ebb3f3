// Lack of memory, for the library's heap. The n-th request to the system fails, also when it is repeated after a cache
// was purged; the others don't. So a test finds out whether each failure is noticed:
//
//   for (int n = 1;; ++n) {
//     FailingMemory memory(n);
//     stringStorage* joined = RuntimeAddString(first, second);
//     if (!memory.failed()) break;
//     ...
//   }
#pragma once

class FailingMemory {
 public:
  explicit FailingMemory(int request);  // the first is 1
  ~FailingMemory();
  FailingMemory(const FailingMemory&) = delete;
  FailingMemory& operator=(const FailingMemory&) = delete;
  bool failed() const;
};
