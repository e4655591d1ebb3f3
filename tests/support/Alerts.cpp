#include "support/Alerts.h"

#include <utility>

#include "platform/toolbox/Dialogs.h"

namespace {
int answer = 1;
std::vector<std::string> alerts;
}  // namespace

namespace qz {
int StandardAlert(AlertType, std::string_view message, std::string_view explanation, const AlertButtons&) {
  if (answer) alerts.push_back(std::string(message) + "\r" + std::string(explanation));
  return answer;
}
}  // namespace qz

void AnswerAlerts(int button) { answer = button; }
std::vector<std::string> TakeAlerts() { return std::exchange(alerts, {}); }

void AlertListener::OnTestEnd(const testing::TestInfo&) {
  for (const std::string& alert : TakeAlerts()) ADD_FAILURE() << "an alert that the test didn't take: " << alert;
  AnswerAlerts(1);
}
