// A program without a window that plays a sound, one that goes round, a chord and a sentence, each when the one before
// has ended, while its main loop goes on.
//
//   concert
#include <cmath>
#include <fstream>

#include "compiled.h"
#include "qzruntime/files/FileIO/SpecialFolder.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/system/sound.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/values/VariantBoxes.h"

namespace {
// Makes its own tones as temporary sound files, loads them, and lets a repeating timer work
// through a fixed programme. main registers the application object, whose Open handler creates the
// sounds, the note player and the timer before the first tick can need them. NextLine then finds
// them in the globals below, and its last step asks the application to quit.
constexpr int kRate = 22050;

// A tone as a sound file, which fades out.
void WriteTone(const char* path, double pitch, double seconds) {
  // The fraction is cut off: 0.25 seconds give 5512 samples, not 5512.5.
  const auto count = static_cast<uint32_t>(seconds * kRate);
  std::ofstream file(path, std::ios::binary);
  // WAVE numbers are little-endian, so the lowest byte goes first: put(22050, 4) writes 22 56 00
  // 00 in hexadecimal.
  auto put = [&](uint32_t value, int bytes) {
    for (; bytes; --bytes, value >>= 8) file.put(static_cast<char>(value));
  };
  // This size counts what follows it: 4 bytes for WAVE, 24 for the format chunk, 8 for the data
  // header, then two bytes per sample. One second gives 36 + 44100 = 44136.
  file << "RIFF", put(36 + 2 * count, 4);
  file << "WAVEfmt ", put(16, 4), put(1, 2), put(1, 2), put(kRate, 4), put(2 * kRate, 4), put(2, 2), put(16, 2);
  file << "data", put(2 * count, 4);
  // The peak falls in a straight line from 12000 towards 0, within 16 signed bits. The cast keeps
  // the bit pattern of negative samples.
  for (uint32_t i = 0; i < count; ++i)
    put(static_cast<uint16_t>(std::lround(12000 * (1 - i / double(count)) * std::sin(2 * M_PI * pitch * i / kRate))),
        2);
}

RuntimeObject* OpenTone(double pitch, double seconds) {
  RuntimeObject* file = getTemporaryFolderItem();
  // CString points into this string, so it stays locked until WriteTone has returned.
  stringStorage* path = FileShellPathGetter(file, 0);
  WriteTone(CString(path), pitch, seconds);
  RuntimeObject* sound = FolderItemOpenSound(file);
  FolderItemDelete(file);
  RuntimeUnlockString(path);
  RuntimeUnlockObject(file);
  return sound;
}

RuntimeObject *tone, *loop, *ocarina;

void PlayChord(int strength) {
  for (int pitch : {60, 64, 67}) notePlayerPlayNote(ocarina, pitch, strength);
}
void SayGoodbye() {
  RuntimeObject* phrase = StringToVariant(Text("That was all. Thank you for listening."));
  RuntimeSpeak(phrase, 0);
  RuntimeUnlockObject(phrase);
}

// Each half second the next line of the programme.
void NextLine(RuntimeObject*) {
  // Counts ticks of 500 ms, and ticks without a case pass silently. The loop starts at 2 and stops
  // at 6, so it sounds for two seconds.
  static int line;
  switch (line++) {
    case 0:
      return soundPlay(tone);
    case 2:
      return soundPlayLooping(loop);
    case 6:
      return soundStop(loop);
    case 7:
      return PlayChord(100);
    case 11:
      // The same three pitches with strength 0, which in MIDI terms releases the notes.
      return PlayChord(0);
    case 13:
      return SayGoodbye();
    case 20:
      return MT_ApplicationQuit(0);
  }
}

void Open(RuntimeObject*) {
  tone = OpenTone(440, 1);
  loop = OpenTone(294, 0.25);
  ocarina = New("NotePlayer");
  Set(ocarina, "Instrument", 80);
  RuntimeObject* timer = RuntimeNewObject([] {
    RuntimeClass* made = Subclass("Programme", "Timer", 0);
    On(made, "Action", NextLine);
    return made;
  }());
  timerPeriodSetter(timer, 0, 500);
  timerModeSetter(timer, 0, kTimerMultiple);
}
}  // namespace

int main() {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  On(appClass, "Open", Open);
  RegisterApplication(appClass);
  RuntimeRun();
  return RuntimeExit();
}
