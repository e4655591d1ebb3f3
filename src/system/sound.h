// Sound, speech and movies, as far as the running application asks for them.
#pragma once

namespace qz {
void InitSounds();
void StopAllSounds();

// For the main loop.
void SoundKeeper();  // frees the channels of sounds that have ended
void NotePlayerTock();
void HandleMacPendingSpeech();  // speaks the next text that waits
bool IsSpeechPending();
void MovieIdle();
bool HasLoadedMovies();
}  // namespace qz
