#include "database/file/Sha256.h"

#ifdef __x86_64__
#include <immintrin.h>
#endif

#include <bit>

#include "platform/ByteOrder.h"

namespace qz::database {
constexpr size_t kPiece = 64;
alignas(16) constexpr uint32_t kRounds[64] = {
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2};

#ifdef __x86_64__
// The same as below by the processor's own instructions, in a ninth of the time. Each takes four words, the first one
// in the lowest place.
__attribute__((target("sha,sse4.1"))) static void MixByProcessor(std::array<uint32_t, 8>& state, const char* block) {
  __m128i words[16];
  for (int i = 0; i < 4; ++i) {
    words[i] = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block) + i);
    words[i] = _mm_shuffle_epi8(words[i], _mm_set_epi64x(0x0C0D0E0F08090A0B, 0x0405060700010203));  // from big-endian
  }
  for (int i = 4; i < 16; ++i) {
    __m128i sum =
        _mm_add_epi32(_mm_sha256msg1_epu32(words[i - 4], words[i - 3]), _mm_alignr_epi8(words[i - 1], words[i - 2], 4));
    words[i] = _mm_sha256msg2_epu32(sum, words[i - 1]);
  }
  auto four = [&](int a, int b, int c, int d) {
    auto word = [&](int i) { return static_cast<int>(state[static_cast<size_t>(i)]); };
    return _mm_set_epi32(word(a), word(b), word(c), word(d));
  };
  __m128i one = four(0, 1, 4, 5), other = four(2, 3, 6, 7);
  for (int i = 0; i < 16; ++i) {
    __m128i added = _mm_add_epi32(words[i], _mm_load_si128(reinterpret_cast<const __m128i*>(kRounds) + i));
    other = _mm_sha256rnds2_epu32(other, one, added);
    one = _mm_sha256rnds2_epu32(one, other, _mm_shuffle_epi32(added, 0x0E));
  }
  one = _mm_add_epi32(one, four(0, 1, 4, 5));
  other = _mm_add_epi32(other, four(2, 3, 6, 7));
  alignas(16) uint32_t mixed[8];
  _mm_store_si128(reinterpret_cast<__m128i*>(mixed), one);
  _mm_store_si128(reinterpret_cast<__m128i*>(mixed) + 1, other);
  state = {mixed[3], mixed[2], mixed[7], mixed[6], mixed[1], mixed[0], mixed[5], mixed[4]};
}
static bool CanMix() { return __builtin_cpu_supports("sha") && __builtin_cpu_supports("sse4.1"); }
#else
static void MixByProcessor(std::array<uint32_t, 8>&, const char*) {}
static bool CanMix() { return false; }
#endif
bool Sha256::mixesByProcessor = CanMix();

void Sha256::Mix(const char* block) {
  if (mixesByProcessor) return MixByProcessor(state_, block);
  uint32_t words[64];
  for (int i = 0; i < 16; ++i) words[i] = LoadBig<uint32_t>(block + 4 * i);
  for (int i = 16; i < 64; ++i) {
    uint32_t x = words[i - 15], y = words[i - 2];
    words[i] = words[i - 16] + words[i - 7] + (std::rotr(x, 7) ^ std::rotr(x, 18) ^ x >> 3) +
               (std::rotr(y, 17) ^ std::rotr(y, 19) ^ y >> 10);
  }
  auto [a, b, c, d, e, f, g, h] = state_;
  for (int i = 0; i < 64; ++i) {
    uint32_t first =
        h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) + kRounds[i] + words[i];
    uint32_t second = (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
    h = g, g = f, f = e, e = d + first, d = c, c = b, b = a, a = first + second;
  }
  const uint32_t added[] = {a, b, c, d, e, f, g, h};
  for (size_t i = 0; i < state_.size(); ++i) state_[i] += added[i];
}

void Sha256::Add(std::string_view bytes) {
  length_ += bytes.size();
  if (!rest_.empty()) {
    std::string_view missing = bytes.substr(0, kPiece - rest_.size());
    rest_ += missing;
    bytes.remove_prefix(missing.size());
    if (rest_.size() < kPiece) return;
    Mix(rest_.data());
  }
  for (; bytes.size() >= kPiece; bytes.remove_prefix(kPiece)) Mix(bytes.data());
  rest_ = bytes;
}

std::string Sha256::Result() const {
  Sha256 last = *this;
  std::string end(1, '\x80');
  end.resize(1 + (kPiece + 55 - length_ % kPiece) % kPiece + 8);
  StoreBig<uint64_t>(end.data() + end.size() - 8, length_ * 8);
  last.Add(end);
  std::string result(32, '\0');
  for (size_t i = 0; i < state_.size(); ++i) StoreBig<uint32_t>(result.data() + 4 * i, last.state_[i]);
  return result;
}
}  // namespace qz::database
