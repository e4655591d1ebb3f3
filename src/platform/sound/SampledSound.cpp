#include "platform/sound/SampledSound.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/ByteOrder.h"

namespace qz {
namespace {
constexpr size_t kShortHeader = 22, kLongHeader = 64;
constexpr uint8_t kLongForm = 0xFF;
constexpr double kOne = 65536;  // of a number with 16 bits behind the point

std::optional<size_t> FindSound(std::string_view resource) {
  auto word = [&](size_t at) -> size_t { return at + 2 <= resource.size() ? LoadBig<uint16_t>(&resource[at]) : 0; };
  const size_t format = word(0);
  if (format != 1 && format != 2) return {};
  size_t at = format == 1 ? 4 + 6 * word(2) : 4;
  for (size_t left = word(std::exchange(at, at + 2)); left && at + 8 <= resource.size(); --left, at += 8)
    if (word(at) == 0x8051 || word(at) == 0x8050) return LoadBig<uint32_t>(&resource[at + 4]);
  return {};
}

class SampledVoice final : public Voice {
 public:
  SampledVoice(std::shared_ptr<const std::string> resource, const SampledSound& sound, bool isLooping)
      : resource_(std::move(resource)),
        sound_(sound),
        length_(sound.Length()),
        step_(static_cast<uint64_t>(std::llround(sound.rate / kMixRate * 4294967296.0))),
        isLooping_(isLooping) {}

 private:
  // Places have 32 bits behind the point.
  static constexpr uint64_t kWhole = uint64_t{1} << 32;

  template <int kBits>
  int16_t Sample(size_t index) const {
    if constexpr (kBits == 8) return static_cast<int16_t>((static_cast<uint8_t>(sound_.samples[index]) - 128) * 256);
    return LoadBig<int16_t>(&sound_.samples[2 * index]);
  }
  template <int kBits>
  StereoSample At(size_t place) const {
    const auto channels = static_cast<size_t>(sound_.channels);
    const int16_t left = Sample<kBits>(place * channels);
    return {left, channels > 1 ? Sample<kBits>(place * channels + 1) : left};
  }
  static int16_t Between(int16_t one, int16_t other, int64_t part) {
    return static_cast<int16_t>(one + ((other - one) * part >> 16));
  }

  template <int kBits>
  size_t Copy(StereoSample* to, size_t count) {
    const size_t first = at_ >> 32;
    if (step_ == kWhole) {  // most sounds
      count = std::min(count, length_ - first);
      if (sound_.channels == 1)
        for (size_t i = 0; i < count; ++i) to[i].left = to[i].right = Sample<kBits>(first + i);
      else
        for (size_t i = 0; i < count; ++i) to[i] = At<kBits>(first + i);
      at_ += count << 32;
      return count;
    }
    size_t done = 0;
    for (; done < count && at_ >> 32 < length_; ++done, at_ += step_) {
      const size_t place = at_ >> 32;
      const StereoSample one = At<kBits>(place);
      const StereoSample next = place + 1 < length_ ? At<kBits>(place + 1) : isLooping_ ? At<kBits>(0) : StereoSample{};
      const auto part = static_cast<int64_t>((at_ & (kWhole - 1)) >> 16);
      to[done] = {Between(one.left, next.left, part), Between(one.right, next.right, part)};
    }
    return done;
  }

  size_t Read(StereoSample* to, size_t count) override {
    size_t done = 0;
    for (;;) {
      done += sound_.bits == 8 ? Copy<8>(to + done, count - done) : Copy<16>(to + done, count - done);
      if (done == count || !isLooping_) return done;
      at_ -= length_ << 32;
    }
  }

  const std::shared_ptr<const std::string> resource_;
  const SampledSound sound_;
  const size_t length_;
  const uint64_t step_;
  const bool isLooping_;
  uint64_t at_ = 0;
};
}  // namespace

std::optional<SampledSound> ParseSoundResource(std::string_view resource) {
  const size_t start = FindSound(resource).value_or(resource.size());
  if (start > resource.size() || resource.size() - start < kShortHeader) return {};
  const std::string_view header = resource.substr(start);
  const auto coding = static_cast<uint8_t>(header[20]);
  SampledSound sound{.rate = LoadBig<uint32_t>(&header[8]) / kOne};
  size_t bytes = LoadBig<uint32_t>(&header[4]);
  if (coding == kLongForm) {
    if (header.size() < kLongHeader) return {};
    const size_t channels = bytes, length = LoadBig<uint32_t>(&header[22]);
    sound.bits = LoadBig<int16_t>(&header[48]);
    if (channels < 1 || channels > 256 || (sound.bits != 8 && sound.bits != 16)) return {};
    sound.channels = static_cast<int>(channels);
    bytes = length * channels * static_cast<size_t>(sound.bits / 8);
  } else if (coding != 0) {
    return {};
  }
  sound.samples = header.substr(coding == kLongForm ? kLongHeader : kShortHeader, bytes);
  return sound.Length() && sound.rate >= 1 ? std::optional(sound) : std::nullopt;
}

// Every second sample is left out, after it has gone into the one before.
static Samples Halved(const Samples& samples) {
  const auto channels = static_cast<size_t>(samples.channels);
  Samples half{.channels = samples.channels, .rate = samples.rate / 2};
  for (size_t i = 0; i + 2 * channels <= samples.values.size(); i += 2 * channels)
    for (size_t j = i; j < i + channels; ++j)
      half.values.push_back(static_cast<int16_t>((samples.values[j] + samples.values[j + channels]) / 2));
  return half;
}

std::string ToSoundResource(const Samples& samples) {
  if (samples.rate >= kOne) return ToSoundResource(Halved(samples));  // a higher one can't be written
  constexpr size_t kBegin = 20;
  const auto channels = static_cast<size_t>(samples.channels);
  const size_t length = samples.values.size() / channels;
  if (length > UINT32_MAX) return {};
  std::string made(kBegin + kLongHeader + 2 * samples.values.size(), '\0');
  StoreBig<uint16_t>(&made[0], 1);  // the format
  StoreBig<uint16_t>(&made[2], 1);  // one entry: it is played by the synthesizer for samples
  StoreBig<uint16_t>(&made[4], 5);
  StoreBig<uint32_t>(&made[6], channels > 1 ? 0xC0 : 0x80);
  StoreBig<uint16_t>(&made[10], 1);  // and one command
  StoreBig<uint16_t>(&made[12], 0x8051);
  StoreBig<uint32_t>(&made[16], kBegin);
  char* const header = &made[kBegin];
  StoreBig<uint32_t>(header + 4, static_cast<uint32_t>(channels));
  StoreBig<uint32_t>(header + 8, static_cast<uint32_t>(std::lround(samples.rate * kOne)));
  StoreBig<uint8_t>(header + 20, kLongForm);
  StoreBig<uint8_t>(header + 21, 60);  // the note that it is
  StoreBig<uint32_t>(header + 22, static_cast<uint32_t>(length));
  StoreBig<uint16_t>(header + 48, 16);
  for (size_t i = 0; i < samples.values.size(); ++i) StoreBig<int16_t>(header + kLongHeader + 2 * i, samples.values[i]);
  return made;
}

std::shared_ptr<Voice> NewVoice(std::shared_ptr<const std::string> resource, bool isLooping) {
  const auto sound = resource ? ParseSoundResource(*resource) : std::nullopt;
  return sound ? std::make_shared<SampledVoice>(std::move(resource), *sound, isLooping) : nullptr;
}
}  // namespace qz
