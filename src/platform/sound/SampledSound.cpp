/*
 * Reads and writes sound resources and plays them as voices. ParseSoundResource checks the headers
 * and answers a view into the resource; NewVoice hands it to a SampledVoice, which keeps the
 * resource alive and converts rate and format while the mixer reads. SoundWriter goes the other
 * way: Begin sets channels and rate, Add takes samples piece by piece, and Finish fills in the
 * headers in front of them. Begin must come first, as the others rely on its channels and
 * `joined_`.
 */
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
  // Past the end this answers 0, so a resource that is cut off has an unknown format or no
  // commands.
  auto word = [&](size_t at) -> size_t { return at + 2 <= resource.size() ? LoadBig<uint16_t>(&resource[at]) : 0; };
  const size_t format = word(0);
  if (format != 1 && format != 2) return {};
  // With one entry the count of commands is at 4 + 6 = 10, the first command at 12 and its offset
  // at 16.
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
    // The middle is at 128: 0 becomes -32768, 128 becomes 0 and 255 becomes 32512.
    if constexpr (kBits == 8) return static_cast<int16_t>((static_cast<uint8_t>(sound_.samples[index]) - 128) * 256);
    return LoadBig<int16_t>(&sound_.samples[2 * index]);
  }
  template <int kBits>
  StereoSample At(size_t place) const {
    const auto channels = static_cast<size_t>(sound_.channels);
    const int16_t left = Sample<kBits>(place * channels);
    // One channel goes to both sides; of more than two, only the first two are heard.
    return {left, channels > 1 ? Sample<kBits>(place * channels + 1) : left};
  }
  static int16_t Between(int16_t one, int16_t other, int64_t part) {
    // `part` goes from 0 to 65535: with 32768, 100 and 200 give 150. The product can need more
    // than 32 bits.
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
      // After the last sample comes the first one in a loop, and silence otherwise.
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
      // Copy answers too few only when `at_` has reached the end, so this can't go below 0. The
      // fraction is kept, and the loop doesn't drift. A length of 0 would never get out of here;
      // ParseSoundResource refuses it.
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
  // Where none is found, the start is the very end, and the next line refuses it for want of a
  // header.
  const size_t start = FindSound(resource).value_or(resource.size());
  if (start > resource.size() || resource.size() - start < kShortHeader) return {};
  const std::string_view header = resource.substr(start);
  const auto coding = static_cast<uint8_t>(header[20]);
  SampledSound sound{.rate = LoadBig<uint32_t>(&header[8]) / kOne};
  // The short form has its bytes here, the longer one its channels; that one computes the bytes
  // below.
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
  // A length that goes beyond the end is cut to what is there.
  sound.samples = header.substr(coding == kLongForm ? kLongHeader : kShortHeader, bytes);
  // A rate of 0 would give a step of 0, and the voice would never end.
  return sound.Length() && sound.rate >= 1 ? std::optional(sound) : std::nullopt;
}

// ---- Writing ----

static constexpr size_t kBegin = 20;
static constexpr uint64_t kMostBytes = uint64_t{1} << 30;  // of samples

// A file of 1000 bytes may give 128 MiB and 10240000 bytes more.
SoundWriter::SoundWriter(uint64_t fileSize) : most_((uint64_t{128} << 20) + 10240 * std::min(fileSize, kMostBytes)) {}

void SoundWriter::Begin(int channels, double rate) {
  channels_ = std::max(channels, 1);
  rate_ = rate;
  joined_ = 1;
  // The header has 16 bits for the whole part of the rate: 192000 is halved twice to 48000, and
  // four samples become one.
  for (; rate_ >= kOne; rate_ /= 2) joined_ *= 2;
}

void SoundWriter::Expect(uint64_t frames) try {
  const uint64_t most = std::min(most_, kMostBytes);
  // `frames` is limited before it is multiplied, so that a huge number can't overflow.
  made_.reserve(kBegin + kLongHeader + std::min(most, std::min(frames / joined_, most) * FrameSize()));
} catch (const std::bad_alloc&) {  // perhaps fewer come
}

void SoundWriter::Store(std::span<const int16_t> samples) {
  // The first call also makes room for 84 bytes of headers, all zero; what Finish doesn't set
  // stays so.
  const size_t end = std::max(made_.size(), kBegin + kLongHeader);
  made_.resize(end + sizeof(int16_t) * samples.size());
  for (size_t i = 0; i < samples.size(); ++i) StoreBig<int16_t>(&made_[end + sizeof(int16_t) * i], samples[i]);
}

bool SoundWriter::Add(std::span<const int16_t> samples) try {
  taken_ += samples.size_bytes();
  // Joining makes high rates smaller, but it must end with them, too.
  isRefused_ |= taken_ > std::min(most_, kMostBytes * std::min<size_t>(joined_, 4));
  if (isRefused_) return false;
  if (joined_ == 1) return Store(samples), true;
  rest_.insert(rest_.end(), samples.begin(), samples.end());
  const auto channels = static_cast<size_t>(channels_);
  // Only whole groups are joined. With two channels, `joined_` 4 and 22 values, 16 are taken and
  // halved to 8 and then 4, while 6 wait for the next call.
  const size_t whole = rest_.size() / (joined_ * channels) * joined_ * channels;
  size_t length = whole;
  for (size_t left = joined_; left > 1; left /= 2, length /= 2)
    for (size_t i = 0; i < length / 2; ++i) {
      // The same channel in two neighbouring frames: with two channels, 3 is made of 5 and 7.
      // Reading never falls behind writing, so one array is enough.
      const size_t from = i / channels * 2 * channels + i % channels;
      rest_[i] = static_cast<int16_t>((rest_[from] + rest_[from + channels]) / 2);
    }
  Store({rest_.data(), length});
  rest_.erase(rest_.begin(), rest_.begin() + static_cast<ptrdiff_t>(whole));
  return true;
} catch (const std::bad_alloc&) {
  isRefused_ = true;
  return false;
}

std::string SoundWriter::Finish() {
  if (isRefused_ || made_.size() <= kBegin + kLongHeader) return {};
  StoreBig<uint16_t>(&made_[0], 1);  // the format
  StoreBig<uint16_t>(&made_[2], 1);  // one entry: it is played by the synthesizer for samples
  StoreBig<uint16_t>(&made_[4], 5);
  StoreBig<uint32_t>(&made_[6], channels_ > 1 ? 0xC0 : 0x80);
  StoreBig<uint16_t>(&made_[10], 1);  // and one command
  StoreBig<uint16_t>(&made_[12], 0x8051);
  StoreBig<uint32_t>(&made_[16], kBegin);
  char* const header = &made_[kBegin];
  StoreBig<uint32_t>(header + 4, static_cast<uint32_t>(channels_));
  StoreBig<uint32_t>(header + 8, static_cast<uint32_t>(std::lround(rate_ * kOne)));
  StoreBig<uint8_t>(header + 20, kLongForm);
  StoreBig<uint8_t>(header + 21, 60);  // the note that it is
  // Counted per channel: 400 bytes of samples in stereo are 100.
  StoreBig<uint32_t>(header + 22, static_cast<uint32_t>((made_.size() - kBegin - kLongHeader) / FrameSize()));
  StoreBig<uint16_t>(header + 48, 16);
  if (made_.capacity() / 2 > made_.size()) made_.shrink_to_fit();  // fewer came than were expected
  return std::move(made_);
}

std::string ToSoundResource(const Samples& samples) {
  SoundWriter writer(kMostBytes);
  writer.Begin(samples.channels, samples.rate);
  // The answer can be ignored, since Finish gives an empty string after a refusal.
  writer.Add(samples.values);
  return writer.Finish();
}

std::shared_ptr<Voice> NewVoice(std::shared_ptr<const std::string> resource, bool isLooping) {
  const auto sound = resource ? ParseSoundResource(*resource) : std::nullopt;
  // Moving the pointer leaves the string where it is, so the view in `sound` stays valid.
  return sound ? std::make_shared<SampledVoice>(std::move(resource), *sound, isLooping) : nullptr;
}
}  // namespace qz
