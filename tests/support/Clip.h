// A short film as the bytes of an AVI file, without any compression. It can have a sound of one channel, with the rate
// 44100.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace clip {
inline std::string Little(uint32_t value, int bytes = 4) {
  std::string made;
  for (; bytes; --bytes, value >>= 8) made += static_cast<char>(value);
  return made;
}
inline std::string Chunk(const std::string& name, const std::string& data) {
  return name + Little(static_cast<uint32_t>(data.size())) + data + std::string(data.size() % 2, '\0');
}
inline std::string List(const std::string& name, const std::string& data) { return Chunk("LIST", name + data); }

inline std::string Stream(const char* kind, uint32_t scale, uint32_t rate, size_t length, uint32_t sampleSize,
                          const std::string& format) {
  const std::string head = std::string(kind) + std::string(16, '\0') + Little(scale) + Little(rate) + Little(0) +
                           Little(static_cast<uint32_t>(length)) + Little(0) + Little(0xFFFFFFFF) + Little(sampleSize) +
                           std::string(8, '\0');
  return List("strl", Chunk("strh", head) + Chunk("strf", format));
}
}  // namespace clip

// Calls colorAt(picture, x, y) for each pixel, which answers 0x00RRGGBB. The width is a multiple of 4.
template <class ColorAt>
std::string MakeClip(uint32_t width, uint32_t height, uint32_t picturesPerSecond, uint32_t count, ColorAt colorAt,
                     const std::vector<int16_t>& sound = {}) {
  using namespace clip;
  std::string pictures, index;
  auto add = [&](const char* name, const std::string& data) {
    index += name + Little(0x10) + Little(static_cast<uint32_t>(pictures.size()) + 4) +
             Little(static_cast<uint32_t>(data.size()));
    pictures += Chunk(name, data);
  };
  for (uint32_t i = 0; i < count; ++i) {
    std::string pixels;
    for (uint32_t y = height; y-- > 0;)  // from below
      for (uint32_t x = 0; x < width; ++x) pixels += Little(colorAt(i, x, y), 3);
    add("00db", pixels);
    std::string samples;
    for (size_t each = sound.size() * i / count; each < sound.size() * (i + 1) / count; ++each)
      samples += Little(static_cast<uint16_t>(sound[each]), 2);
    if (!samples.empty()) add("01wb", samples);
  }
  const std::string head = Little(1000000 / picturesPerSecond) + Little(0) + Little(0) + Little(0x10) + Little(count) +
                           Little(0) + Little(sound.empty() ? 1 : 2) + Little(0) + Little(width) + Little(height) +
                           std::string(16, '\0');
  const std::string picture = Little(40) + Little(width) + Little(height) + Little(1, 2) + Little(24, 2) + Little(0) +
                              Little(3 * width * height) + std::string(16, '\0');
  const std::string samples =
      Little(1, 2) + Little(1, 2) + Little(44100) + Little(88200) + Little(2, 2) + Little(16, 2);
  std::string streams = Stream("vids", 1, picturesPerSecond, count, 0, picture);
  if (!sound.empty()) streams += Stream("auds", 1, 44100, sound.size(), 2, samples);
  return Chunk("RIFF",
               "AVI " + List("hdrl", Chunk("avih", head) + streams) + List("movi", pictures) + Chunk("idx1", index));
}

inline std::string MakeClip(uint32_t width, uint32_t height, uint32_t picturesPerSecond,
                            const std::vector<uint32_t>& colors, const std::vector<int16_t>& sound = {}) {
  return MakeClip(
      width, height, picturesPerSecond, static_cast<uint32_t>(colors.size()),
      [&](uint32_t picture, uint32_t, uint32_t) { return colors[picture]; }, sound);
}
