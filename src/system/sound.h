// Sound and speech, as far as the library's own code asks for them.
#pragma once
#include <memory>
#include <string>

#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
void InitSounds();
void StopAllSounds();

// For the main loop.
void SoundKeeper();  // forgets sounds that have ended
void NotePlayerTock();
void HandleMacPendingSpeech();  // speaks the next text that waits
bool IsSpeechPending();
void MovieIdle();  // shows what has changed in movies, and tells their players

ObjectDefinition* SoundClass();
ObjectDefinition* NotePlayerClass();

// Sounds are kept as 'snd ' resources, which platform/sound/SampledSound.h draws. What isn't one stays silent.
using SoundHandle = std::shared_ptr<const std::string>;
RuntimeObject* CreateSoundFromHandle(SoundHandle sound);  // for the caller; null: there is none
RuntimeObject* CreateSoundFromResID(int32_t id);          // of the application's resources; read when it first plays
SoundHandle ReadSoundResource(int32_t id);                // null: there is none
SoundHandle GetSoundHandle(RuntimeObject* sound);         // null: it has none, or hasn't been read yet
}  // namespace qz
