// Uses a program as its transcript tells, so that a test can watch. This stands in a library that takes the place of
// the one which the program was linked with, and is the same otherwise: the program knows nothing of it.
//
// A transcript is what a shell would show: commands, and what they print. Lines that begin with "-- " are what the user
// does once everything above them has been printed:
//
//   -- mousemove 170 131 click 1    in xdotool's words: on an X server it does that, in memory the same is posted
//   -- dialog at -60 -30            once a dialog has come up: a click, from its left and top, or right and bottom
//   -- dialog type --args 1 '$PWD/letter' key Return
//   -- compose                      an input method makes 日本 of some keys (see tests/composing/beside_method)
//   -- copy 'some words'            another program does
//   -- paste                        and prints the first line of what is in the clipboard
//   -- picture                      what is seen of the front window goes into a file of the folder PICTURES
//   -- picture 122 443 195 305      or of that part of the screen: left, top, width and height
//   -- place 100 700                the front window moves there
//   -- size 420 300                 it gets that width and height
//   -- later key Return             a second after the step above, which prints nothing
//   -- quit
//
// TRANSCRIPT names the file, PRINTED the one that all the commands write to. What prints anything else ends at once.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

#include "platform/display/Display.h"
#include "platform/wait.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "text/AtsuEdit.h"
#include "ui/ClassLib/window.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

std::string ReadFile(const char* path) {
  std::ostringstream bytes;
  bytes << std::ifstream(path, std::ios::binary).rdbuf();
  return bytes.str();
}
off_t SizeOf(const char* path) {
  struct stat found;
  return stat(path, &found) == 0 ? found.st_size : 0;
}

void RunShell(const std::string& command) {
  if (system(command.c_str()) != 0) fprintf(stderr, "%s: failed\n", command.c_str());
}

// ---- The user's input, posted ----

struct Key {
  uint32_t keysym;
  std::string text;
  uint32_t held = 0;
};
Key ParseKey(std::string name) {  // "ctrl+shift+Home"
  constexpr std::pair<const char*, uint32_t> kHeld[] = {{"ctrl+", Input::kControl}, {"shift+", Input::kShift}};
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

void Post(const std::string& input) {
  static int x, y;
  Display& display = TheDisplay();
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

void Use(std::string input) {
  if (const size_t folder = input.find("$PWD"); folder != input.npos)
    input.replace(folder, 4, std::filesystem::current_path());
  if (IsDisplayInMemory()) return Post(input);
  // The program goes on meanwhile. One step follows another, since the server ignores a key that is still down.
  static FILE* const user = popen("exec sh", "we");
  fprintf(user, "xdotool %s 2>/dev/null\n", input.c_str());
  fflush(user);
}

void Compose() {
  if (!IsDisplayInMemory()) return Use("key n i h o n space Return 2");  // the last one ends it
  TheDisplay().Post({.kind = Input::kText, .composed = ComposedText{u"nihon", 5, {{0, 5, ComposedText::kRaw}}}});
  TheDisplay().Post({.kind = Input::kText, .text = "日本", .composed = ComposedText{}});
}

void CopyElsewhere(const std::string& text) {
  if (IsDisplayInMemory()) return TheDisplay().SetClipboard({{"text/plain", text}});
  RunShell("printf %s '" + text + "' | xclip -selection clipboard 2>/dev/null");
}

void PasteElsewhere() {
  const std::string print = "tr '\\r' '\\n' | head -1 >>\"$PRINTED\"";
  if (!IsDisplayInMemory()) return RunShell("xclip -o -selection clipboard -target UTF8_STRING | " + print + " &");
  FILE* shell = popen(print.c_str(), "w");
  fputs(TheDisplay().Clipboard("text/plain").value_or("").c_str(), shell);
  pclose(shell);
}

// ---- The steps ----

class Player {
 public:
  Player(const char* transcript, const char* printed)
      : path_(printed), transcript_(ReadFile(transcript)), printed_(open(printed, O_WRONLY | O_APPEND | O_CLOEXEC)) {
    std::thread watch([this] {  // another process may have printed something
      for (off_t size = 0;; std::this_thread::sleep_for(10ms))
        if (std::exchange(size, SizeOf(path_)) != SizeOf(path_) || isTimed_) Wake();
    });
    watch.detach();
  }

  void DoWhatIsDue() {
    if (isBusy_ || !OpenedDisplay()) return;
    isBusy_ = true;
    while (FindNext() && IsDue()) {
      const std::string step = next_, line = "-- " + step + "\n";
      if (write(printed_, line.data(), line.size()) < 0) _Exit(1);
      GoOnAt(seen_ + line.size());
      Do(step);
    }
    isBusy_ = false;
  }

 private:
  static constexpr Clock::Span kShown = 200ms;  // by then windows of a screen have their place, and what they show

  bool FindNext() {
    if (static_cast<size_t>(SizeOf(path_)) == seen_) return !next_.empty();
    const std::string all = ReadFile(path_);
    if (!all.ends_with('\n')) return false;
    if (!transcript_.starts_with(all)) _Exit(1);
    answered_ = nullptr;
    GoOnAt(all.size());
    return !next_.empty();
  }
  void GoOnAt(size_t place) {
    alarm(60);  // so that what never comes doesn't hold the test for long
    seen_ = place;
    const std::string line = transcript_.substr(place, transcript_.find('\n', place) - place);
    next_ = line.starts_with("-- ") ? line.substr(3) : "";
    isTimed_ = next_.starts_with("later ") || next_.starts_with("dialog ") || next_.starts_with("picture");
    since_ = Clock::Now();
  }

  bool IsDue() {
    const Window* front = Window::FrontNonFloating();
    if (!hasBegun_) hasBegun_ = front && front->IsActive();
    if (next_.starts_with("later ") && Clock::Now() < since_ + 1s) return false;
    if (next_.starts_with("picture") && !IsDisplayInMemory() && Clock::Now() < since_ + kShown) return false;
    if (!hasBegun_ || !next_.starts_with("dialog ")) return hasBegun_;
    const bool isDialog = front && (front->GetType() == Window::kSheet || front->IsModal());
    if (!isDialog || front == answered_) return false;
    if (IsDisplayInMemory()) return true;  // a dialog there ends when it gets no input
    if (!front->IsActive() || std::exchange(asking_, front) != front) since_ = Clock::Now();
    return Clock::Now() >= since_ + kShown;
  }

  void Do(const std::string& step) {
    if (step.starts_with("later ")) return Do(step.substr(6));
    if (step.starts_with("dialog ")) return Answer(step.substr(7));
    if (step.starts_with("copy ")) return CopyElsewhere(step.substr(6, step.size() - 7));
    if (step == "paste") return PasteElsewhere();
    if (step == "compose") return Compose();
    if (step.starts_with("picture")) return SavePicture(step.substr(7));
    if (step.starts_with("place ")) return ChangeWindow(step.substr(6), 0);
    if (step.starts_with("size ")) return ChangeWindow(step.substr(5), 2);
    if (step == "quit") return TheDisplay().Post({.kind = Input::kCall, .call = [] { MT_ApplicationQuit(0); }});
    Use(step);
  }

  void Answer(const std::string& step) {
    answered_ = Window::FrontNonFloating();
    asking_ = nullptr;
    const Rect dialog = answered_->Place();
    std::istringstream words(step);
    std::string input;
    for (std::string word; words >> word;) {
      int x, y;
      if (word == "at" && words >> x >> y)
        word = "mousemove " + std::to_string((x < 0 ? dialog.right : dialog.left) + x) + " " +
               std::to_string((y < 0 ? dialog.bottom : dialog.top) + y) + " click 1";
      input += word + " ";
    }
    Use(input);
  }

  void SavePicture(const std::string& part) {
    RefreshWindows();
    const Rect content = Window::FrontNonFloating()->Place();
    Box seen = TheDisplay().FrameAt(content.left, content.top)->Bounds();  // with its menus and tools
    std::istringstream(part) >> seen.x >> seen.y >> seen.width >> seen.height;
    const std::string file = getenv("PICTURES") + ("/" + std::to_string(seen_) + ".png");
    if (!SaveScreenshot(TheDisplay(), seen, file.c_str())) _Exit(1);
  }

  void ChangeWindow(const std::string& numbers, intptr_t first) {  // 0: its left and top, 2: its width and height
    RuntimeObject* window = getWindow(0);
    std::istringstream words(numbers);
    for (int32_t number; words >> number;) windowPosSetter(window, first++, number);
    RuntimeUnlockObject(window);
  }

  const char* const path_;
  const std::string transcript_;
  const int printed_;
  size_t seen_ = 0;                    // of what is printed
  std::string next_;                   // the step; empty: none yet
  const Window* answered_ = nullptr;   // the dialog that the last step was for, until something is printed
  const Window* asking_ = nullptr;     // the dialog that the next step is for
  std::atomic<bool> isTimed_ = false;  // it waits for more than what is printed
  Clock::Span since_{};                // the last step or what was printed behind it, or the dialog
  bool hasBegun_ = false;              // the program has a window that takes the user's input
  bool isBusy_ = false;
};

Player* player;

__attribute__((constructor)) void Start() {
  setvbuf(stdout, nullptr, _IOLBF, 0);
  const char *transcript = getenv("TRANSCRIPT"), *printed = getenv("PRINTED");
  if (transcript && printed) player = new Player(transcript, printed);
}
}  // namespace
}  // namespace qz

// Whoever asks for input, or whether there is some, asks here first: Display::Next and Display::HasWaiting.
extern "C" {
bool __real__ZN2qz7Display4NextERNS_5InputE(qz::Display*, qz::Input&);
bool __wrap__ZN2qz7Display4NextERNS_5InputE(qz::Display* display, qz::Input& input) {
  if (qz::player) qz::player->DoWhatIsDue();
  return __real__ZN2qz7Display4NextERNS_5InputE(display, input);
}

using IsLike = std::function<bool(const qz::Input&)>;
bool __real__ZN2qz7Display10HasWaitingERKSt8functionIFbRKNS_5InputEEE(qz::Display*, const IsLike&);
bool __wrap__ZN2qz7Display10HasWaitingERKSt8functionIFbRKNS_5InputEEE(qz::Display* display, const IsLike& isLike) {
  if (qz::player) qz::player->DoWhatIsDue();
  return __real__ZN2qz7Display10HasWaitingERKSt8functionIFbRKNS_5InputEEE(display, isLike);
}

// Nobody sees a caret, which blinks: pictures are the same at every moment.
void __real__ZN2qz8AtsuEdit4IdleEv(qz::AtsuEdit*);
void __wrap__ZN2qz8AtsuEdit4IdleEv(qz::AtsuEdit* edit) {
  __real__ZN2qz8AtsuEdit4IdleEv(edit);
  edit->HideCaret();
}
}
