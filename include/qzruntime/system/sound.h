/* The functions behind the classes Sound and NotePlayer, and Speak.
 *
 * All of it plays beside the application, which never waits. What can't be played stays silent: without a sound device,
 * for instance, or without the program espeak-ng, or fluidsynth with a sound font. */
#pragma once
#include "qzruntime/abi.h"

/* ---- Sound: from FolderItem.OpenAsSound, or a resource of the application ---- */

QZ_EXPORT void RuntimeSoundConstructor(RuntimeObject* sound);
QZ_EXPORT void RuntimeSoundDestructor(RuntimeObject* sound); /* what plays goes on to its end */

QZ_EXPORT void soundPlay(RuntimeObject* sound); /* from the beginning, once */
QZ_EXPORT void soundPlayLooping(RuntimeObject* sound);
QZ_EXPORT void soundStop(RuntimeObject* sound);
QZ_EXPORT uint8_t soundIsPlaying(RuntimeObject* sound);
QZ_EXPORT RuntimeObject* SoundClone(RuntimeObject* sound); /* plays beside the other one */

/* Heard at once. What lies outside counts as the nearest value. */
QZ_EXPORT int32_t SoundPanGetter(RuntimeObject* sound, intptr_t parameter); /* -100 left to 100 right; 0 at first */
QZ_EXPORT void SoundPanSetter(RuntimeObject* sound, intptr_t parameter, int32_t pan);
QZ_EXPORT int32_t SoundVolumeGetter(RuntimeObject* sound, intptr_t parameter); /* 0 to 100, as at first */
QZ_EXPORT void SoundVolumeSetter(RuntimeObject* sound, intptr_t parameter, int32_t volume);

/* ---- NotePlayer: one General MIDI instrument, which counts from 1; at first the piano ---- */

QZ_EXPORT void RuntimeNotePlayerConstructor(RuntimeObject* player);
QZ_EXPORT void RuntimeNotePlayerDestructor(RuntimeObject* player);
QZ_EXPORT void notePlayerInstrumentSetter(RuntimeObject* player, intptr_t parameter, int32_t instrument);
/* 60 is middle C. A velocity of 0 ends the note; 127 is the strongest. */
QZ_EXPORT void notePlayerPlayNote(RuntimeObject* player, int32_t pitch, int32_t velocity);

/* ---- Speak ---- */

/* In the user's language, a number as CStr writes it, behind the texts that wait already or in place of all of them.
 * Nothing happens for Nil and the empty text. The main loop speaks it. */
QZ_EXPORT void RuntimeSpeak(RuntimeObject* text, uint8_t interrupt);
