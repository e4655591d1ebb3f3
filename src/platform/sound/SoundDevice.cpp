#include "platform/sound/SoundDevice.h"

#include <alsa/asoundlib.h>

#include <utility>

#include "platform/libraryfunctions.h"

namespace qz {
namespace {
#define QZ_ALSA_FUNCTIONS(EACH)   \
  EACH(snd_lib_error_set_handler) \
  EACH(snd_pcm_avail_update)      \
  EACH(snd_pcm_close)             \
  EACH(snd_pcm_drop)              \
  EACH(snd_pcm_open)              \
  EACH(snd_pcm_recover)           \
  EACH(snd_pcm_set_params)        \
  EACH(snd_pcm_start)             \
  EACH(snd_pcm_writei)
QZ_LIBRARY(Alsa, QZ_ALSA_FUNCTIONS, "libasound.so.2")

using Steady = std::chrono::steady_clock;
void SayNothing(const char*, int, const char*, int, const char*, ...) {}
}  // namespace

void SoundDevice::Open() {
  const Alsa* alsa = Alsa::Get();
  if (!alsa) return;
  alsa->snd_lib_error_set_handler(SayNothing);  // it would tell standard error that there is no device
  if (alsa->snd_pcm_open(&device_, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0) {
    device_ = nullptr;
  } else if (alsa->snd_pcm_set_params(device_, SND_PCM_FORMAT_S16, SND_PCM_ACCESS_RW_INTERLEAVED, 2, kMixRate, 1,
                                      kBuffered * 1000) < 0) {
    Close();
  }
}

SoundDevice::Room SoundDevice::GetRoom() {
  if (const auto begun = Steady::now(); !device_ && begun >= next_) {
    Open();
    // The sound server may be started again. While one hangs, each attempt takes half a minute.
    next_ = Steady::now() + std::chrono::seconds(2) + 10 * (Steady::now() - begun);
  }
  if (!device_) return {INT64_MAX};
  const Alsa* alsa = Alsa::Get();
  snd_pcm_sframes_t room = alsa->snd_pcm_avail_update(device_);
  const bool hasRunDry = room < 0;
  if (hasRunDry && alsa->snd_pcm_recover(device_, static_cast<int>(room), 1) >= 0)
    room = alsa->snd_pcm_avail_update(device_);
  if (room >= 0) return {room, hasRunDry};
  Close();  // it was unplugged
  return {INT64_MAX};
}

void SoundDevice::Write(const StereoSample* samples, size_t count) {
  if (!device_) return;
  const Alsa* alsa = Alsa::Get();
  alsa->snd_pcm_writei(device_, samples, count);
  alsa->snd_pcm_start(device_);  // it would wait until its buffer is full; once it runs, this does nothing
}

void SoundDevice::Close() {
  if (!device_) return;
  const Alsa* alsa = Alsa::Get();
  alsa->snd_pcm_drop(device_);
  alsa->snd_pcm_close(std::exchange(device_, nullptr));
}
}  // namespace qz
