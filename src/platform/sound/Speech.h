// Texts that are spoken, one after the other, by the program espeak-ng.
//
//   auto greeting = Speak("Good morning", VoiceOfUser());
//   ...
//   if (greeting->IsSpoken()) ...   // the main thread wakes then
//
// Each has a process of its own, whose sound comes through a pipe into the mixer. The next text is best begun while one
// is still being spoken: then there is no pause between them.
#pragma once
#include <atomic>
#include <memory>
#include <string>

#include "platform/process.h"

namespace qz {
class SpokenText {
 public:
  SpokenText(const std::string& text, const std::string& voice);
  bool IsSpoken() const { return isSpoken_; }    // or the program couldn't be started
  bool HasFailed() const { return hasFailed_; }  // the program has no such voice

 private:
  friend class SpeakingVoice;
  StartedProgram program_;
  std::atomic<bool> isSpoken_ = false, hasFailed_ = false;
};

// In UTF-8. An empty voice is the program's own.
std::shared_ptr<SpokenText> Speak(const std::string& text, const std::string& voice);
void StopSpeaking();
std::string VoiceOfUser();  // by his language and country: "de-at"
}  // namespace qz
