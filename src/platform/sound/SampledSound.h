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

// A file with sound, of any kind that libsndfile knows; nothing for others.
std::optional<Samples> ReadSoundFile(std::string_view bytes);
std::optional<Samples> ReadSoundFile(int descriptor);  // from its beginning

std::optional<Samples> ReadMovieSound(const std::string& path);  // that of any file which GStreamer can play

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
