// A window that shows a film: it plays when the strip below is clicked, and says what its player hears of that.
//
//   film             for the user to try
//   film seen.png    does by itself what the script below says, and leaves a picture
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/movies.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"
#include "support/Clip.h"

namespace {
using script::Print;

constexpr int kWidth = 320, kHeight = 180;

// The sun goes over the sea.
uint32_t ColorAt(uint32_t picture, uint32_t x, uint32_t y) {
  const double along = picture / 24.0;
  const double fromSun = std::hypot(x - (40 + 240 * along), y - (110 - 80 * std::sin(along * 3.14)));
  if (y > 130) return 0x1D4E89 + (y + picture) % 12 / 6 * 0x101010;
  return fromSun < 22 ? 0xFFD166 : 0x9BD1E5 - 0x010100 * (y / 4);
}

RuntimeObject* OpenFilm() {
  const char* folder = getenv("TMPDIR");
  std::string path = std::string(folder ? folder : "/tmp") + "/film-XXXXXX";
  close(mkstemp(path.data()));
  std::ofstream(path, std::ios::binary) << MakeClip(kWidth, kHeight, 25, 25, ColorAt);
  stringStorage* name = Literal(path.c_str());
  RuntimeObject* file = New("FolderItem");
  FolderItemPathCtor(file, name, 1);  // as the shell has it
  RuntimeObject* film = FolderItemOpenMovie(file);
  remove(path.c_str());  // it is read all the same
  RuntimeUnlockString(name);
  RuntimeUnlockObject(file);
  return film;
}

RuntimeClass* PlayerClass() {
  RuntimeClass* made = Subclass("Player", "MoviePlayer", 0);
  On(made, "Play", [](RuntimeObject*) { Print("Play"); });
  On(made, "Stop", [](RuntimeObject*) { Print("Stop"); });
  return made;
}

const char* picture;  // where it goes
void LeavePicture() {
  MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, kWidth + 40, kHeight + 56}, picture) ? 0 : 1);
}
const std::vector<script::Step> kScript = {{"mousemove 144 308 click 1", "320 x 180"},  // the button with the triangle
                                           {"click 1", "Play"},
                                           {"mousemove 280 308 click 1 mousemove 144 308 click 1", "Stop"},
                                           {"", "Stop", LeavePicture}};  // at the film's end

void Open(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = New("Window");
  WindowMove(window, 100, 100, kWidth + 40, kHeight + 56);
  stringStorage* title = Literal("Film");
  windowTitleSetter(window, 0, title);
  RuntimeUnlockString(title);
  RuntimeObject* player = WindowAllocateObject(window, PlayerClass());
  RuntimeControlMove(player, 20, 20, kWidth, kHeight + 16);
  for (const char* each : {"Visible", "Enabled", "Speaker", "HasStep", "Border"}) Assign(player, each, uint8_t{1});
  Assign(player, "Controller", int32_t{2});
  RuntimeObject* film = OpenFilm();
  if (!film) Print("There is no film: this needs GStreamer's plugins for AVI files.");
  Assign(player, "Movie", film);
  Print(std::to_string(movieBaseWidthGetter(film, 0)) + " x " + std::to_string(movieBaseHeightGetter(film, 0)));
  RuntimeUnlockObject(film);
  stringStorage* name = Literal("Player");
  WindowAddControl(window, name, player);
  RuntimeUnlockString(name);
  RuntimeUnlockObject(player);
  RuntimeShowWindow(window);
  RuntimeUnlockObject(window);  // it holds itself while it is open
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  picture = count > 1 ? arguments[1] : nullptr;
  script::Run(Open);
  return RuntimeExit();
}
