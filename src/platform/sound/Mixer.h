// Plays any number of sounds at once through the system's usual sound device.
//
//   class Hum : public Voice { size_t Read(StereoSample* to, size_t count) override { ... } };
//   auto hum = std::make_shared<Hum>();
//   StartVoice(hum);             // heard at once
//   hum->SetLoudness(128, 256);  // half as loud at the left
//   hum->Stop();
//
// A thread mixes them, which lives while something plays and a moment longer. A clock sets its pace: without a device
// sounds take their time all the same.
#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace qz {
constexpr int kMixRate = 44100;
struct StereoSample {
  int16_t left, right;
};

class Voice {
 public:
  Voice() = default;
  virtual ~Voice() = default;  // on any thread
  Voice(const Voice&) = delete;
  Voice& operator=(const Voice&) = delete;

  void SetLoudness(int left, int right) { left_ = left, right_ = right; }  // 0 to 256, which leaves it as it is
  void Stop() { hasEnded_ = true; }
  bool HasEnded() const { return hasEnded_; }  // the last of it has been heard, or it was stopped

 protected:
  // The next samples, on the mixer's thread, which can't wait. Fewer than `count`: these are the last.
  virtual size_t Read(StereoSample* to, size_t count) = 0;

 private:
  friend class Mixer;
  std::atomic<int> left_ = 256, right_ = 256;
  std::atomic<bool> hasEnded_ = false;
};

void StartVoice(std::shared_ptr<Voice> voice);  // once for each. When it has ended, the main thread wakes
void StopMixer();  // all voices have been stopped; waits until the device is closed, but not for one that hangs

// For measuring: what the thread does for each piece of sound, without a device.
void MixVoices(Voice* const* voices, size_t voiceCount, StereoSample* to, size_t count);
}  // namespace qz
