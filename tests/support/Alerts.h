// No test shows an alert: each is kept as text, and the button that the test chose answers it.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

void AnswerAlerts(int button);          // 1 is the first, which answers where no test says otherwise; 0: no display
std::vector<std::string> TakeAlerts();  // the message and the explanation of each since the last call

// Fails a test that didn't take its alerts.
class AlertListener : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override;
};
