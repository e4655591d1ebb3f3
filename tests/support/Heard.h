// What the application plays goes into a file here, instead of the sound device. For tests in a process of their own:
// ALSA looks only once where sound goes.
#pragma once
#include <cmath>
#include <cstdint>
#include <functional>
#include <numbers>
#include <thread>
#include <vector>

#include "platform/sound/Mixer.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

// Inside `play`, what has been heard so far.
inline std::vector<qz::StereoSample> HeardIn(const TestFolder& folder) {
  const std::string bytes = folder.Read("heard");
  std::vector<qz::StereoSample> heard(bytes.size() / sizeof(qz::StereoSample));
  bytes.copy(reinterpret_cast<char*>(heard.data()), heard.size() * sizeof heard[0]);
  return heard;
}

inline std::vector<qz::StereoSample> Hear(const std::function<void(const TestFolder& folder)>& play) {
  const TestFolder folder;
  const std::string config = folder.Write("asoundrc",
                                          "pcm.null { type null }\n"
                                          "pcm.!default { type file; slave.pcm null; format raw; file \"" +
                                              folder / "heard" + "\" }\n");
  const Ended ended = InChild([&] {
    setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
    play(folder);
    qz::StopMixer();
  });
  EXPECT_EQ(ended.status, 0);
  EXPECT_EQ(ended.errors, "");  // where the libraries like to write
  return HeardIn(folder);
}
inline std::vector<qz::StereoSample> Hear(const std::function<void()>& play) {
  return Hear([&](const TestFolder&) { play(); });
}

inline void WaitUntilTrue(const std::function<bool()>& isTrue) {
  for (int i = 0; i < 20000 && !isTrue(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  EXPECT_TRUE(isTrue());
}

// From the first sample that can be heard to the last.
inline std::vector<qz::StereoSample> WithoutSilence(const std::vector<qz::StereoSample>& heard) {
  auto isHeard = [](qz::StereoSample each) { return each.left || each.right; };
  const auto first = std::find_if(heard.begin(), heard.end(), isHeard);
  return {first, std::find_if(heard.rbegin(), std::make_reverse_iterator(first), isHeard).base()};
}

// How strong a pitch is at the left, where 1 is a sound of that pitch alone.
inline double Strength(const std::vector<qz::StereoSample>& heard, double pitch) {
  double real = 0, imaginary = 0, all = 0;
  for (size_t i = 0; i < heard.size(); ++i) {
    const double angle = 2 * std::numbers::pi * pitch * static_cast<double>(i) / qz::kMixRate;
    real += heard[i].left * std::cos(angle);
    imaginary += heard[i].left * std::sin(angle);
    all += heard[i].left * heard[i].left;
  }
  return 2 * (real * real + imaginary * imaginary) / (all * static_cast<double>(heard.size()) + 1e-9);
}
