#include "support/Alerts.h"

#include <utility>

#include "platform/toolbox/Dialogs.h"

namespace {
int answer = 1;
std::vector<std::string> alerts;

int Answer(std::string_view message, std::string_view explanation) {
  if (answer) alerts.push_back(std::string(message) + "\r" + std::string(explanation));
  return answer;
}
}  // namespace

void AnswerAlerts(int button) { answer = button; }
std::vector<std::string> TakeAlerts() { return std::exchange(alerts, {}); }

AlertListener::AlertListener() { qz::answerAlerts = Answer; }
void AlertListener::OnTestEnd(const testing::TestInfo&) {
  for (const std::string& alert : TakeAlerts()) ADD_FAILURE() << "an alert that the test didn't take: " << alert;
  AnswerAlerts(1);
}
