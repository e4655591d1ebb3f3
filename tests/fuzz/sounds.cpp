// Sounds in files and in resources, and what is heard first of them.
#include "platform/sound/SampledSound.h"

namespace qz {
static void Hear(std::string resource) {
  const auto voice = NewVoice(std::make_shared<const std::string>(std::move(resource)), true);
  StereoSample heard[1000];
  if (Voice* one = voice.get()) MixVoices(&one, 1, heard, std::size(heard));
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  Hear(std::string(bytes));
  Hear(ReadSoundFile(bytes).value_or(""));
  return 0;
}
}  // namespace qz
