// Tells what it hears in a file of samples (16 bits, two channels, 44,100 a second): which notes, and for how many
// seconds.
//
//   listener FILE
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

constexpr int kRate = 44100;
using Sound = std::vector<double>;

// Of 1, as far as the sound is that pitch.
static double Strength(const Sound& sound, double pitch) {
  double real = 0, imaginary = 0, all = 1;
  for (size_t i = 0; i < sound.size(); ++i) {
    const double angle = 2 * M_PI * pitch * static_cast<double>(i) / kRate;
    real += sound[i] * std::cos(angle), imaginary += sound[i] * std::sin(angle), all += sound[i] * sound[i];
  }
  return 2 * (real * real + imaginary * imaginary) / (all * static_cast<double>(sound.size()));
}

// "C E G"; empty: none.
static std::string NotesIn(const Sound& sound) {
  const char* const kNotes[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
  std::string notes;
  for (int i = 0; i < 12; ++i)
    if (Strength(sound, 440 * std::exp2((i - 9) / 12.0)) > 0.1)
      notes += (notes.empty() ? "" : " ") + std::string(kNotes[i]);
  return notes;
}

int main(int count, char** arguments) {
  FILE* file = count > 1 ? fopen(arguments[1], "rb") : nullptr;
  if (!file) return 1;
  constexpr size_t kQuarter = kRate / 4, kLeast = 3;  // what is shorter isn't music
  std::vector<std::string> heard;                     // in each quarter of a second
  Sound sound;
  for (int16_t pair[2]; fread(pair, sizeof pair, 1, file) == 1;) {
    sound.push_back(pair[0]);
    if (sound.size() < kQuarter) continue;
    heard.push_back(NotesIn(sound));
    sound.clear();
  }
  fclose(file);

  size_t others = 0;
  auto tellOthers = [&] {
    if (others > kLeast) puts("something else");
    others = 0;
  };
  for (size_t i = 0, end; i < heard.size(); i = end) {
    for (end = i; end < heard.size() && heard[end] == heard[i];) ++end;
    if (heard[i].empty() || end - i < kLeast) {
      others += end - i;
    } else {
      tellOthers();
      printf("%s for %.0f s\n", heard[i].c_str(), static_cast<double>(end - i) / 4);
    }
  }
  tellOthers();
}
