// Alerts in the system's own look, and their sound.
#pragma once
#include <string_view>

namespace qz {
enum class AlertType { kStop, kNote, kCaution, kPlain };

struct AlertButtons {
  const char* first = "OK";
  const char* second = nullptr;  // null: there is none
  int byReturn = 1;              // the one that the Return key presses
};

// Shows the texts, in UTF-8 with "\r" between lines, until a button is pressed, and answers its number: 1 is the first.
// 0: nobody has answered, as where there is no display to show it on. Only a frame and the theme are needed: the
// application's windows may be what has failed, and stand still meanwhile.
int StandardAlert(AlertType type, std::string_view message, std::string_view explanation,
                  const AlertButtons& buttons = {});

// From now on they open the display themselves: the application shows windows, though perhaps none yet.
void LetAlertsOpenDisplay();

void SysBeep();  // the alert sound; nothing while no display is open

// For tests: answers in the user's place, and nothing is shown. Null, as at first: the user does.
extern int (*answerAlerts)(std::string_view message, std::string_view explanation);
}  // namespace qz
