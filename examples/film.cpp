// A window that shows a film: it plays when the strip below is clicked, and says what its player hears of that.
//
//   film FILE
#include <string>

#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/movies.h"
#include "windows.h"

namespace {
const char* path;

RuntimeObject* OpenFilm() {
  RuntimeObject* file = New("FolderItem");
  FolderItemPathCtor(file, Text(path), 1);  // as the shell has it
  RuntimeObject* film = FolderItemOpenMovie(file);
  RuntimeUnlockObject(file);
  return film;
}

RuntimeClass* PlayerClass() {
  RuntimeClass* made = Subclass("Player", "MoviePlayer", 0);
  On(made, "Play", [](RuntimeObject*) { Print("Play"); });
  On(made, "Stop", [](RuntimeObject*) { Print("Stop"); });
  return made;
}

void Open(RuntimeObject*) {
  RuntimeObject* film = OpenFilm();
  if (!film) {
    Print("There is no such film, or GStreamer's plugins for its kind are missing.");
    return MT_ApplicationQuit(1);
  }
  const int32_t width = movieBaseWidthGetter(film, 0), height = movieBaseHeightGetter(film, 0);
  Print(std::to_string(width) + " x " + std::to_string(height));
  RuntimeObject* window = OpenWindow(Subclass("Cinema", "Window", 0), "Film", {100, 100, width + 40, height + 56});
  Add(window, PlayerClass(), "Player", {20, 20, width, height + 16},
      {{"Speaker", true}, {"HasStep", true}, {"Border", true}, {"Controller", 2}, {"Movie", film}});
  RuntimeUnlockObject(film);
}
}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return 1;
  path = arguments[1];
  return RunApplication(Open);
}
