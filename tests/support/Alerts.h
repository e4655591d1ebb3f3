// No test shows an alert: each is kept as text, and the button that the test chose answers it.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

void AnswerAlerts(int button);          // 1 is the first, which answers where no test says otherwise; 0: no display
std::vector<std::string> TakeAlerts();  // the message and the explanation of each since the last call

// Answers them, and fails a test that didn't take its own.
class AlertListener : public testing::EmptyTestEventListener {
 public:
  AlertListener();

 private:
  void OnTestEnd(const testing::TestInfo&) override;
};
