/*
 * Runs one process of espeak-ng for each text and brings what they write into the mixer through
 * one SpeakingVoice, which takes the texts in the order they were added. Speak starts the process
 * at once, then queues it at the current voice or begins a new one. Read goes through the front
 * text's header and samples, converts them to the mixer's rate and moves to the next text when the
 * pipe ends. The queue and the end of the voice are guarded by one mutex, as Add and Read may
 * meet.
 */
#include "platform/sound/Speech.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <deque>
#include <mutex>
#include <utility>

#include "platform/ByteOrder.h"
#include "platform/locale.h"
#include "platform/sound/Mixer.h"
#include "platform/wait.h"

namespace qz {
// The program takes what follows two brackets for the names of sounds.
static std::string WithoutSigns(std::string text) {
  // "[[a" becomes "[ [a". The search goes on at the second bracket, so "[[[" becomes "[ [ [".
  for (size_t at = 0; (at = text.find("[[", at)) != text.npos;) text.insert(++at, 1, ' ');
  return text;
}

SpokenText::SpokenText(const std::string& text, const std::string& voice)
    : program_(voice.empty() ? std::vector<std::string>{"espeak-ng", "-b", "1", "--stdin", "--stdout"}
                             : std::vector<std::string>{"espeak-ng", "-b", "1", "--stdin", "--stdout", "-v", voice},
               WithoutSigns(text)) {
  // Without an output nothing will ever come, so nobody should wait for this text.
  isSpoken_ = program_.output() < 0;
}

// Plays the sound of its texts, which comes as a WAV file of 16 bits and one channel, as long as there are any.
class SpeakingVoice final : public Voice {
 public:
  bool Add(const std::shared_ptr<SpokenText>& text) {  // false: it has come to its end
    const std::lock_guard lock(mutex_);
    // Once the voice is over, it stays so: a text added now would never be read.
    if (!isOver_) texts_.push_back(text);
    return !isOver_;
  }

 private:
  static constexpr size_t kHeader = 44, kRate = 24;

  // False: nothing has come yet, or the text is over.
  bool Next(int16_t& sample) {
    if (at_ + 2 > filled_) {
      const size_t left = filled_ - at_;
      // A read may end in the middle of a sample. Its first byte moves to the front, and the next
      // read continues behind it.
      std::copy_n(&bytes_[at_], left, bytes_.begin());
      at_ = 0, filled_ = left;
      const ssize_t got = read(texts_.front()->program_.output(), &bytes_[left], bytes_.size() - left);
      isAtEnd_ = got == 0 || (got < 0 && errno != EAGAIN && errno != EINTR);
      if (got > 0) filled_ += static_cast<size_t>(got);
      if (at_ + 2 > filled_) return false;
    }
    sample = LoadLittle<int16_t>(&bytes_[std::exchange(at_, at_ + 2)]);
    return true;
  }
  bool ReadHeader() {
    int16_t word;
    // header_ counts the bytes passed so far, so a header that comes in parts is continued by the
    // next call. The rate stands in bytes 24 to 27, the low half first: 22050 is 0x5622 and then
    // 0.
    for (; header_ < kHeader && Next(word); header_ += 2) {
      if (header_ == kRate) rate_ = static_cast<uint16_t>(word);
      if (header_ == kRate + 2) rate_ |= static_cast<uint32_t>(static_cast<uint16_t>(word)) << 16;
    }
    return header_ == kHeader && rate_ > 0;
  }
  void EndText() {
    SpokenText& text = *texts_.front();
    // Set before isSpoken_, so that whoever sees the text as spoken gets the final answer from
    // HasFailed too. What is between two samples, part_, before_ and next_, is kept for the next
    // text.
    text.hasFailed_ = header_ < kHeader;
    text.isSpoken_ = true;
    texts_.pop_front();
    at_ = filled_ = header_ = 0;
    isAtEnd_ = false;
    Wake();
  }

  size_t Read(StereoSample* to, size_t count) override {
    const std::lock_guard lock(mutex_);
    for (size_t i = 0; i < count; ++i) {
      while (!texts_.empty() && !Advance())
        if (!isAtEnd_) {  // what hasn't come yet is silence
          std::fill(to + i, to + count, StereoSample{});
          return count;
        } else {
          EndText();
        }
      if (texts_.empty()) {
        // This happens under the same lock as finding the queue empty, so Add either comes before
        // and is heard, or is refused.
        isOver_ = true;
        return i;
      }
      // On the straight line between the two samples: from 100 to 200, with part_ at a quarter of
      // kMixRate, it gives 125.
      const auto value = static_cast<int16_t>(before_ + (next_ - before_) * static_cast<int64_t>(part_) / kMixRate);
      to[i] = {value, value};
    }
    return count;
  }
  bool Advance() {  // by one sample of the mixer's
    if (header_ < kHeader && !ReadHeader()) return false;
    // At half the mixer's rate, part_ goes from 0 to half, then by way of minus half back to 0: a
    // new sample is taken at every second step. If none has come, part_ is unchanged and the next
    // call tries the same step again.
    while (part_ + rate_ >= kMixRate) {
      int16_t sample;
      if (!Next(sample)) return false;
      before_ = std::exchange(next_, sample);
      part_ -= kMixRate;
    }
    part_ += rate_;
    return true;
  }

  std::mutex mutex_;
  std::deque<std::shared_ptr<SpokenText>> texts_;
  bool isOver_ = false;

  std::array<char, 4096> bytes_;  // of the first text
  size_t at_ = 0, filled_ = 0, header_ = 0;
  bool isAtEnd_ = false;
  int64_t rate_ = 0, part_ = 0;  // how far the mixer is between the last two samples
  int16_t before_ = 0, next_ = 0;
};

namespace {
std::shared_ptr<SpeakingVoice>& Speaker() {
  static auto& speaker = *new std::shared_ptr<SpeakingVoice>;
  return speaker;
}
}  // namespace

std::shared_ptr<SpokenText> Speak(const std::string& text, const std::string& voice) {
  auto spoken = std::make_shared<SpokenText>(text, voice);
  if (spoken->IsSpoken()) return Wake(), spoken;
  std::shared_ptr<SpeakingVoice>& speaker = Speaker();
  // The voice may end between the two questions, so the answer of Add counts as well.
  if (speaker && !speaker->HasEnded() && speaker->Add(spoken)) return spoken;
  speaker = std::make_shared<SpeakingVoice>();
  // Before the voice starts: a Read that finds no text would end it at once.
  speaker->Add(spoken);
  StartVoice(speaker);
  return spoken;
}

void StopSpeaking() {
  if (auto speaker = std::exchange(Speaker(), nullptr)) speaker->Stop();
}

std::string VoiceOfUser() {
  std::string name = UserLocaleName("LC_MESSAGES");
  // "de_AT" becomes "de-at".
  std::ranges::transform(name, name.begin(), [](char c) { return c == '_' ? '-' : static_cast<char>(tolower(c)); });
  return name;
}
}  // namespace qz
