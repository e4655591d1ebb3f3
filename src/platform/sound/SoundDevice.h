// The system's usual device for sound, by ALSA. Without one, or without ALSA, all that is written is lost.
#pragma once
#include <chrono>

#include "platform/sound/Mixer.h"

typedef struct _snd_pcm snd_pcm_t;

namespace qz {
class SoundDevice {
 public:
  static constexpr int kBuffered = 40;  // milliseconds

  SoundDevice() = default;
  ~SoundDevice() { Close(); }
  SoundDevice(const SoundDevice&) = delete;
  SoundDevice& operator=(const SoundDevice&) = delete;

  struct Room {
    int64_t samples;         // that can be written now
    bool hasRunDry = false;  // all that was written has been heard, too early
  };
  Room GetRoom();  // opens it
  void Write(const StereoSample* samples, size_t count);
  void Close();

 private:
  void Open();
  snd_pcm_t* device_ = nullptr;
  std::chrono::steady_clock::time_point next_;  // when it is tried again
};
}  // namespace qz
