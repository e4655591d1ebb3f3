// The language's movies, and the players that show them.
#pragma once
#include "files/FolderItemImp/FolderItemImp.h"
#include "platform/toolbox/Gestalt.h"
#include "platform/toolbox/MovieController.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class SubPane;
class Window;

// ---- What programs ask about ----

inline bool IsQuicktimeLoaded() { return Gestalt("qtim"_type).has_value(); }
inline bool IsQT25Installed() { return Gestalt("qtim"_type).value_or(0) >= 0x02500000; }
inline bool IsQT30Installed() { return Gestalt("qtim"_type).value_or(0) > 0x02FFFFFF; }

// ---- Movie ----

ObjectDefinition* MovieClass();

struct MovieObject {
  RuntimeObject object;
  int32_t source;       // not 0: it can load its movie, by an ID in the lower 16 bits
  MovieRef* movie;      // owned; null: it isn't loaded
  int32_t movieFile;    // an open file (platform/files.h), closed with it; 0: none
  uint8_t isNew;        // its end writes the movie into that file, if that is empty
  uint8_t isChanged;    // nothing changes a movie, so there is nothing to write
  int32_t refresh;      // not 0: its players have to look at it anew
  FolderItemImp* file;  // that it lies in; owned, or null
  stringStorage* url;   // counted
};
RuntimeObject* NewMovie(MovieRef movie, int32_t source = 0);  // for the caller; null for null

struct FoundMovie {
  MovieRef movie;    // null: there is none
  bool isTemporary;  // loaded for this call: the object stays without it
};
FoundMovie GetMovieObjectMovie(RuntimeObject* movie);
void LoadMovieObject(RuntimeObject* movie);  // from its resource 'MoVA', which names a file, for good

// A file of its own for a movie, until the application ends. Empty: it can't be written.
std::string WriteTemporaryMovie(std::string_view bytes);

// ---- MoviePlayer ----

ObjectDefinition* MoviePlayerClass();
ObjectDefinition* MoviePlayerActionClass();

void ReloadPlayersOf(RuntimeObject* movie);  // it has another one now
// A player's end of its movie.
void KillMovie(const SubPane* pane);
void KillWindowMovies(const Window* window);
}  // namespace qz
