#include "platform/toolbox/Dialogs.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "system/sound.h"

namespace qz {
__attribute__((weak)) void InitSounds() {}
__attribute__((weak)) void StopAllSounds() {}
__attribute__((weak)) void SysBeep() {}
__attribute__((weak)) void SoundKeeper() {}
__attribute__((weak)) void NotePlayerTock() {}
__attribute__((weak)) void HandleMacPendingSpeech() {}
__attribute__((weak)) bool IsSpeechPending() { return false; }
__attribute__((weak)) void MovieIdle() {}
__attribute__((weak)) bool HasLoadedMovies() { return false; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetSound(RuntimeObject*, int32_t) { return nullptr; }

QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenSound(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenMovie(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenResourceMovie(RuntimeObject*, int32_t) { return nullptr; }
}  // namespace qz
