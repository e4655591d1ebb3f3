// Single notes of General MIDI instruments, by fluidsynth and the system's sound font. Without them nothing is heard.
//
//   NoteChannel piano;
//   piano.Play(60, 100);
#pragma once
#include <memory>

namespace qz {
class Synthesizer;

class NoteChannel {
 public:
  NoteChannel();
  ~NoteChannel();  // it falls silent
  NoteChannel(const NoteChannel&) = delete;
  NoteChannel& operator=(const NoteChannel&) = delete;

  void SetInstrument(int instrument);  // 1 to 128; 1 at first
  void Play(int pitch, int velocity);  // each up to 127, 60 is middle C; a velocity of 0 ends the note

 private:
  std::shared_ptr<Synthesizer> synthesizer_;  // shared by all channels, and gone with the last
  int number_;
};

void StopNotes();
}  // namespace qz
