#include "system/speech.h"

#include <deque>

#include "platform/sound/Speech.h"
#include "platform/wait.h"
#include "qzruntime/system/sound.h"
#include "qzruntime/values/VariantTexts.h"
#include "strings/KOVAstring.h"
#include "system/sound.h"

namespace qz {
namespace {
struct Utterance {
  std::string text;                    // in UTF-8
  std::shared_ptr<SpokenText> spoken;  // null: it hasn't been started
};
std::deque<Utterance>& Utterances() {
  static auto& utterances = *new std::deque<Utterance>;
  return utterances;
}
bool knowsVoice = true;  // espeak-ng has one for the user's language, as far as we have heard

void Start(Utterance& utterance) {
  utterance.spoken = Speak(utterance.text, knowsVoice ? VoiceOfUser() : std::string());
}
}  // namespace

void ForgetSpeech() {
  StopSpeaking();
  Utterances().clear();
}

bool IsSpeechPending() { return !Utterances().empty(); }

void HandleMacPendingSpeech() {
  constexpr size_t kAtOnce = 2;  // the next one begins where the first ends, without a pause
  std::deque<Utterance>& all = Utterances();
  while (!all.empty() && all.front().spoken && all.front().spoken->IsSpoken()) {
    const bool isVoiceMissing = all.front().spoken->HasFailed() && knowsVoice;
    if (!isVoiceMissing) {
      all.pop_front();
      continue;
    }
    knowsVoice = false;  // so the program speaks as it likes, from this text on
    StopSpeaking();
    for (Utterance& each : all) each.spoken = nullptr;
  }
  for (size_t i = 0; i < all.size() && i < kAtOnce; ++i)
    if (!all[i].spoken) Start(all[i]);
}

QZ_EXPORT void RuntimeSpeak(RuntimeObject* value, uint8_t interrupt) {
  if (!value) return;
  const string text = string::Adopt(runCStr(value));
  if (text.empty()) return;
  if (interrupt) ForgetSpeech();
  Utterances().push_back({std::string(text.GetUTF8String().Bytes()) + " ", nullptr});
  Wake();
}
}  // namespace qz
