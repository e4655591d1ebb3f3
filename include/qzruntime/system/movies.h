/* The functions behind the classes Movie, MoviePlayer and MoviePlayerAction.
 *
 * Movies are played by GStreamer. Without it there are none: what would make one answers null, sizes are 0, and players
 * do nothing. */
#pragma once
#include "qzruntime/abi.h"

/* ---- Movie: from FolderItem.OpenAsMovie, or one of these ---- */

/* The application's resource 'moov' of that ID: the bytes of a file. Null: there is none. */
QZ_EXPORT RuntimeObject* RuntimeGetMovieFromResource(int32_t id);
/* Nobody waits for it: its sizes are 0 until they are known. Null: it is no address of a movie. */
QZ_EXPORT RuntimeObject* openURLMovie(stringStorage* url);
QZ_EXPORT void RuntimeMovieDestructor(RuntimeObject* movie);

QZ_EXPORT int32_t movieWidthGetter(RuntimeObject* movie, intptr_t parameter); /* as it is shown */
QZ_EXPORT int32_t movieHeightGetter(RuntimeObject* movie, intptr_t parameter);
QZ_EXPORT int32_t movieBaseWidthGetter(RuntimeObject* movie, intptr_t parameter); /* as it was recorded, upright */
QZ_EXPORT int32_t movieBaseHeightGetter(RuntimeObject* movie, intptr_t parameter);
QZ_EXPORT int32_t movieHandleGetter(RuntimeObject* movie, intptr_t parameter); /* 0: it isn't loaded */

/* ---- MoviePlayer: a control that shows one. What is set besides Movie, Border, Looping and Palindrome counts from
 * the next movie on; PlayerType is only stored ---- */

QZ_EXPORT void MediaCreatePane(RuntimeObject* player);
QZ_EXPORT void RuntimeMediaDestructor(RuntimeObject* player);

/* Play fires Play, as AutoPlay does, and Stop fires Stop; but not while the player's handler of that event is running.
 * All players that show a movie hear Stop at its end. */
QZ_EXPORT void RuntimeMediaPlay(RuntimeObject* player);
QZ_EXPORT void RuntimeMediaStop(RuntimeObject* player);

QZ_EXPORT void mediaMovieSetter(RuntimeObject* player, intptr_t parameter, RuntimeObject* movie);
QZ_EXPORT void MediaBorderSetter(RuntimeObject* player, intptr_t parameter, uint8_t hasBorder);
QZ_EXPORT void mediaControllerLoopingSetter(RuntimeObject* player, intptr_t parameter, uint8_t loops);
QZ_EXPORT void mediaControllerPalindromeSetter(RuntimeObject* player, intptr_t parameter, uint8_t turns);
/* What lies below the movie. */
enum {
  kControllerNone = 0,
  kControllerBadge = 1, /* a small sign, which shows the strip when it is clicked */
  kControllerFull = 2   /* the strip that plays and stops the movie */
};
QZ_EXPORT void MediaControllerSetter(RuntimeObject* player, intptr_t parameter, int32_t kind);

QZ_EXPORT int32_t mediaControllerWidthGetter(RuntimeObject* player, intptr_t parameter); /* with the movie */
QZ_EXPORT int32_t mediaControllerHeightGetter(RuntimeObject* player, intptr_t parameter);
QZ_EXPORT int32_t mediaMovieControllerGetter(RuntimeObject* player, intptr_t parameter); /* a number; 0: it has none */
QZ_EXPORT int32_t getMoviePlayerController(RuntimeObject* player);                       /* the same */
QZ_EXPORT RuntimeObject* WMPMovieControllerGetter(RuntimeObject* player, intptr_t parameter); /* always null */
QZ_EXPORT int32_t MediaVolumeGetter(RuntimeObject* player, intptr_t parameter);               /* always 0 */
QZ_EXPORT void MediaVolumeSetter(RuntimeObject* player, intptr_t parameter, int32_t volume);

/* "getPlayAction" or "getStopAction", regardless of case: a new MoviePlayerAction. Any other name: null. */
QZ_EXPORT RuntimeObject* mediaGetBoundPart(RuntimeObject* player, stringStorage* name);
QZ_EXPORT void mediaActionPerformAction(RuntimeObject* action);
QZ_EXPORT void mediaActionDestructor(RuntimeObject* action);

/* ---- For plug-ins. What stands for a movie itself is only good for these functions, while its object lives ---- */

QZ_EXPORT void* getMovieMovie(RuntimeObject* movie); /* the object's own; null: it has none */
/* Players that show the object show the other one, from its beginning and not playing. What it replaces lives on, so
 * that it can be set again. */
QZ_EXPORT void KOVASetMovieMovie(RuntimeObject* object, void* movie);
/* A new object, which has no movie where that is null, with an open file that closes with it, by the number that a
 * BinaryStream has for it; 0: none. `isNew` 1 writes the movie there at its end. */
QZ_EXPORT RuntimeObject* buildMovie(void* movie, int32_t movieFile, uint8_t isNew);
QZ_EXPORT void markMovieDirty(RuntimeObject* movie);
QZ_EXPORT uint8_t KOVAenterMovies(void); /* whether movies can be played */
