// Sounds as samples, in the form in which files and resources keep them ('snd '), and what plays one:
//
//   offset  0   1, a count of entries of 6 bytes, and these; or 2 and another word
//               a count of commands of 8 bytes, and these. 0x8051 or 0x8050 ends in the offset of the sound:
//
//   offset  4   length; in the longer form, channels
//           8   samples per second, 16.16
//          20   coding: 0, or 0xFF for the longer form
//          22   unsigned bytes; in the longer form the length in samples of all channels
//          48   bits: 8, or 16 for signed samples      longer form
//          64   samples                                longer form
//
// all big-endian.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sound/Mixer.h"

namespace qz {
struct Samples {
  int channels = 1;
  double rate = kMixRate;
  std::vector<int16_t> values{};  // of all channels in turn
};
std::string ToSoundResource(const Samples& samples);  // empty: so much doesn't fit

// Makes such a resource of samples as they come out of a file. No length that a file states is believed: a small one
// can go on for years.
class SoundWriter {
 public:
  explicit SoundWriter(uint64_t fileSize);  // which decides how much can be in it

  void Begin(int channels, double rate);  // again where they change: the last ones hold for all that was added
  void Expect(uint64_t frames);           // so many may come of each channel. Saves memory, and no more
  // Of all channels in turn. False: that is too much, or there is no memory.
  bool Add(std::span<const int16_t> samples);
  std::string Finish();  // empty: there were none, or too many

 private:
  size_t FrameSize() const { return sizeof(int16_t) * static_cast<size_t>(channels_); }
  void Store(std::span<const int16_t> samples);

  uint64_t most_;
  int channels_ = 0;
  double rate_ = 0;
  size_t joined_ = 1;          // so many that follow each other become one: a higher rate can't be written
  std::vector<int16_t> rest_;  // of those that will be joined
  uint64_t taken_ = 0;         // bytes
  bool isRefused_ = false;
  std::string made_;
};

// A file with sound, of any kind that libsndfile knows, as such a resource. Nothing for others; empty: it goes on for
// too long, or there is no memory for it, and nobody else should try.
std::optional<std::string> ReadSoundFile(std::string_view bytes);
std::optional<std::string> ReadSoundFile(int descriptor);  // from its beginning

std::string ReadMovieSound(const std::string& path);  // that of any file which GStreamer can play; empty: none

struct SampledSound {  // as it lies in such a resource
  std::string_view samples{};
  int channels = 1, bits = 8;
  double rate = kMixRate;
  size_t Length() const { return samples.size() / static_cast<size_t>(channels * bits / 8); }  // per channel
};
std::optional<SampledSound> ParseSoundResource(std::string_view resource);

// Plays a resource. Nothing that can be heard: null.
std::shared_ptr<Voice> NewVoice(std::shared_ptr<const std::string> resource, bool isLooping);
}  // namespace qz
