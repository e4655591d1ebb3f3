// Lets a program use itself, so that a test can watch: on an X server xdotool does what the script says, with real
// input; in memory the same is posted.
#pragma once
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "compiled.h"
#include "platform/display/Display.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/application.h"

template <class Given>
void Assign(RuntimeObject* object, const char* name, Given value) {
  Set(object, name, value);
}
template <class Use>
auto WithLiteral(const std::string& text, Use use) {
  return use(Text(text).storage);
}

namespace script {
struct Step {
  std::string input;             // in xdotool's words
  std::string after;             // once this has been printed
  std::function<void()> call{};  // instead of input
};

inline std::string news;  // printed since the last step

inline void Print(const std::string& line) {
  news += line + "\n";
  puts(line.c_str());
  fflush(stdout);
}

inline std::string Take(stringStorage* text) {  // which is the caller's
  std::string copy = CString(text);
  RuntimeUnlockString(text);
  return copy;
}

inline bool IsInMemory() {
  const char* display = getenv("QZ_DISPLAY");
  return display && !strcmp(display, "memory");
}

struct Key {
  uint32_t keysym;
  std::string text;
  uint32_t held = 0;
};
inline Key ParseKey(std::string name) {  // "ctrl+shift+Home"
  constexpr std::pair<const char*, uint32_t> kHeld[] = {{"ctrl+", qz::Input::kControl}, {"shift+", qz::Input::kShift}};
  uint32_t held = 0;
  for (auto [prefix, modifier] : kHeld)
    if (name.starts_with(prefix)) held |= modifier, name.erase(0, strlen(prefix));
  constexpr std::pair<const char*, uint32_t> kNames[] = {
      {"Tab", 0xFF09}, {"Return", 0xFF0D}, {"Down", 0xFF54}, {"Right", 0xFF53},  {"Left", 0xFF51}, {"Home", 0xFF50},
      {"End", 0xFF57}, {"F5", 0xFFC2},     {"F10", 0xFFC7},  {"Escape", 0xFF1B}, {"space", ' '}};
  for (auto [known, keysym] : kNames)
    if (name == known) return {keysym, keysym < 0xFF20 ? std::string(1, static_cast<char>(keysym)) : "", held};
  return {static_cast<uint32_t>(name[0]), name, held};
}

inline void Post(const std::string& input) {
  using qz::Input;
  static int x, y;
  qz::Display& display = qz::TheDisplay();
  auto press = [&](const Key& key) {
    display.Post({.kind = Input::kKey, .held = key.held, .key = key.keysym, .text = key.text});
    display.Post({.kind = Input::kKeyUp, .held = key.held, .key = key.keysym});
  };
  std::istringstream words(input);
  for (std::string word; words >> word;) {
    if (word == "search") {  // waits for a window, by its name
      words >> word >> word >> word >> word;
    } else if (word == "sleep") {  // so that a click doesn't follow the one before it
      double seconds;
      words >> seconds;
      std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
    } else if (word == "mousemove") {
      words >> x >> y;
      display.Post({.kind = Input::kMove, .x = x, .y = y});
    } else if (word == "key") {
      words >> word;
      press(ParseKey(word));
    } else if (word == "type") {  // --args 1 'some words'
      std::getline(words, word, '\'');
      std::getline(words, word, '\'');
      for (const char character : word) press({static_cast<uint32_t>(character), {character}});
    } else {
      int button;
      words >> button;
      if (button > 3) {
        display.Post({.kind = Input::kWheel, .x = x, .y = y, .wheelY = button == 4 ? 1 : -1});
        continue;
      }
      button = button == 3 ? 2 : 1;
      if (word != "mouseup") display.Post({.kind = Input::kDown, .x = x, .y = y, .button = button});
      if (word != "mousedown") display.Post({.kind = Input::kUp, .x = x, .y = y, .button = button});
    }
  }
}

inline std::vector<Step> steps;

inline void NextStep(RuntimeObject*) {
  static size_t next;
  if (next == steps.size() || news.find(steps[next].after) == news.npos) return;
  news.clear();
  const Step& step = steps[next++];
  if (!step.input.empty()) printf("-- %s\n", step.input.c_str());
  fflush(stdout);
  if (step.call)
    step.call();
  else if (IsInMemory())
    Post(step.input);
  else if (system(("xdotool " + step.input + " 2>/dev/null &").c_str()) != 0)  // the program goes on meanwhile
    MT_ApplicationQuit(1);
}

inline void Play(std::vector<Step> all) {  // from the application's Open event on
  steps = std::move(all);
  RuntimeClass* timerClass = Subclass("Steps", "Timer", 0);
  Answer(timerClass, "Action", reinterpret_cast<RuntimeFunction>(NextStep));
  RuntimeObject* timer = RuntimeNewObject(timerClass);
  timerPeriodSetter(timer, 0, 10);
  timerModeSetter(timer, 0, 2);
}

// An application with that Open event, until it quits.
inline void Run(void (*open)(RuntimeObject* self)) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  On(appClass, "Open", open);
  RuntimeObject* app = RuntimeNewObject(appClass);
  RuntimeRegisterAppObject(app);
  RuntimeUnlockObject(app);
  RuntimeRun();
}
}  // namespace script
