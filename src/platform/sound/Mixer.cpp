/*
 * Keeps one thread that adds up the samples of the playing voices and writes them to the sound
 * device a little before they are due. StartVoice puts a voice into `added_` under the lock and
 * starts the thread if none runs; the thread moves it into `playing_` and calls Play about every
 * 10 ms. Positions are counts of samples since `begun_`: the clock says how many were heard,
 * `written_` how many were handed over, and from these follows how much to mix next.
 */
#include "platform/sound/Mixer.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/sound/SoundDevice.h"
#include "platform/sound/threads.h"
#include "platform/wait.h"

namespace qz {
namespace {
using namespace std::chrono_literals;
using Time = std::chrono::steady_clock::time_point;

constexpr int64_t kAhead = kMixRate * SoundDevice::kBuffered / 1000;  // samples that are written before they are heard
constexpr auto kTurn = 10ms;
constexpr auto kLinger = 1s;    // so long the device stays open for the next sound
constexpr auto kPatience = 1s;  // with a device that closes: when its server hangs, it never ends
constexpr size_t kPiece = 512;

std::chrono::nanoseconds TimeOf(int64_t samples) {
  return std::chrono::nanoseconds(samples * 1'000'000'000 / kMixRate);
}
Time Now() { return std::chrono::steady_clock::now(); }
}  // namespace

class Mixer {
 public:
  static Mixer& Get() {
    static auto& mixer = *new Mixer;
    return mixer;
  }

  void Start(std::shared_ptr<Voice> voice) {
    std::unique_lock lock(mutex_);
    added_.push_back(std::move(voice));
    isAsked_ = true;
    isClosing_ = false;
    // The new thread first needs `mutex_`, so it sees `added_` only after this. Where no thread
    // starts, the voices end at once instead of waiting for ever.
    if (!isRunning_ && !(isRunning_ = StartThread([this] { Run(); })))
      for (auto& each : std::exchange(added_, {})) each->Stop();
    lock.unlock();
    changed_.notify_all();
  }

  void Close() {
    std::unique_lock lock(mutex_);
    // `isAsked_` ends either wait in Run's loop, and `isClosing_` then skips the time for which
    // the device would linger.
    isAsked_ = isClosing_ = true;
    changed_.notify_all();
    changed_.wait_for(lock, kPatience, [this] { return !isRunning_ && !closingDevices_; });
  }

  // Answers how many samples the voice had.
  static size_t Add(Voice& voice, int32_t* sum, size_t count) {
    StereoSample samples[kPiece];
    const size_t got = std::min(voice.Read(samples, count), count);
    const int left = voice.left_.load(std::memory_order_relaxed), right = voice.right_.load(std::memory_order_relaxed);
    for (size_t i = 0; i < got; ++i) {
      // At a loudness of 128 a sample of 1000 adds 1000 * 128 >> 8 = 500. The sum is cut to 16
      // bits only in Limit, after all voices are in it.
      sum[2 * i] += samples[i].left * left >> 8;
      sum[2 * i + 1] += samples[i].right * right >> 8;
    }
    return got;
  }
  static void Limit(const int32_t* sum, StereoSample* to, size_t count) {
    auto limited = [](int32_t value) { return static_cast<int16_t>(std::clamp(value, INT16_MIN, INT16_MAX)); };
    for (size_t i = 0; i < count; ++i) to[i] = {limited(sum[2 * i]), limited(sum[2 * i + 1])};
  }

 private:
  struct Playing {
    std::shared_ptr<Voice> voice;
    int64_t end = -1;  // where its last sample is, once that is known
  };

  void Run() {
    SoundDevice device;
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, kPatience, [this] { return !closingDevices_; });  // some devices bear only one
    Time silentSince = Now();
    for (;;) {
      for (auto& each : std::exchange(added_, {})) {
        if (playing_.empty()) begun_ = Now(), written_ = 0;
        playing_.push_back({std::move(each)});
      }
      isAsked_ = false;
      if (!playing_.empty()) {
        // Voices are read without `mutex_`: the one for notes takes its own lock in Read, and the
        // notes' thread holds that lock while it calls StartVoice. Keeping this one could make
        // both wait for each other.
        lock.unlock();
        Play(device);
        silentSince = Now();
        lock.lock();
        changed_.wait_for(lock, kTurn, [this] { return isAsked_; });
      } else if (isClosing_ || !changed_.wait_until(lock, silentSince + kLinger, [this] { return isAsked_; })) {
        break;
      }
    }
    // The lock was held since the last look at `isAsked_`, so a Start comes either before that and
    // is played, or after this and gets a new thread, which then owns `playing_`.
    isRunning_ = false;  // whoever plays from now on starts another thread
    ++closingDevices_;
    lock.unlock();
    device.Close();
    lock.lock();
    --closingDevices_;
    changed_.notify_all();
  }

  void Play(SoundDevice& device) {
    std::erase_if(playing_, [](const Playing& each) { return each.voice->HasEnded(); });  // stopped meanwhile
    if (playing_.empty()) return;
    const SoundDevice::Room room = device.GetRoom();
    if (room.hasRunDry) begun_ = Now() - TimeOf(written_);
    const int64_t heard = std::chrono::nanoseconds(Now() - begun_).count() * kMixRate / 1'000'000'000;
    int64_t due = heard + kAhead - written_;
    if (due > room.samples) {  // the clock is ahead of the device, or this thread came late: the rest is heard later
      // If 3000 are due and there is room for 1000, the beginning moves 2000 samples later, about
      // 45 ms, so the next turn doesn't try to catch up.
      begun_ += TimeOf(due - room.samples);
      due = room.samples;
    }
    while (due > 0) {
      const size_t count = static_cast<size_t>(std::min<int64_t>(due, kPiece));
      int32_t sum[2 * kPiece] = {};
      for (Playing& each : playing_) {
        if (each.end >= 0 || each.voice->HasEnded()) continue;
        const size_t got = Add(*each.voice, sum, count);
        // With 4096 written and 100 of 512 answered, the end is at 4196. The voice isn't read
        // again, but it is stopped only when the clock has passed that place.
        if (got < count) each.end = written_ + static_cast<int64_t>(got);
      }
      StereoSample mixed[kPiece];
      Limit(sum, mixed, count);
      device.Write(mixed, count);
      written_ += static_cast<int64_t>(count);
      due -= static_cast<int64_t>(count);
    }
    const size_t before = playing_.size();
    std::erase_if(playing_, [&](Playing& each) {
      if (each.end >= 0 && each.end <= heard) each.voice->Stop();
      return each.voice->HasEnded();
    });
    if (playing_.size() != before) Wake();
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::shared_ptr<Voice>> added_;  // this and the next four: under the lock
  bool isRunning_ = false, isAsked_ = false, isClosing_ = false;
  int closingDevices_ = 0;

  std::vector<Playing> playing_;  // these are the thread's own
  Time begun_;                    // when the first sample was heard
  int64_t written_ = 0;
};

void StartVoice(std::shared_ptr<Voice> voice) { Mixer::Get().Start(std::move(voice)); }
void StopMixer() { Mixer::Get().Close(); }

void MixVoices(Voice* const* voices, size_t voiceCount, StereoSample* to, size_t count) {
  while (count) {
    const size_t piece = std::min(count, kPiece);
    int32_t sum[2 * kPiece] = {};
    for (size_t i = 0; i < voiceCount; ++i) Mixer::Add(*voices[i], sum, piece);
    Mixer::Limit(sum, to, piece);
    to += piece, count -= piece;
  }
}
}  // namespace qz
