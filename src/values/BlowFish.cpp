/*
 * Runs the Blowfish cipher over pairs of 32-bit halves, either for an object that carries its own
 * key schedule or for plain functions that share one schedule across the process. A key must be
 * set first, because that fills the tables; enciphering and deciphering only read them. The
 * object's methods fetch their schedule through a check that raises when there is no key, then
 * change two integers or a whole memory block in place.
 */
#include "values/BlowFish.h"

#include <cstring>
#include <string_view>
#include <utility>

#include "platform/ByteOrder.h"
#include "qzruntime/values/BlowFish.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/alert.h"
#include "values/MemoryBlock.h"

namespace qz {
namespace {
constexpr uint32_t kPi[] = {
#include "values/PiTable.inc"
};

// The 18 words of p serve 16 rounds and the final step; the four boxes add 1024 more, so the
// starting table has to supply 1042 words.
struct Schedule {
  uint32_t s[4][256];
  uint32_t p[18];

  // Each byte of x, highest first, picks from its own box. The sums wrap at 32 bits, and the order
  // of add, xor, add must stay, as the two operations don't mix freely.
  uint32_t F(uint32_t x) const { return ((s[0][x >> 24] + s[1][x >> 16 & 255]) ^ s[2][x >> 8 & 255]) + s[3][x & 255]; }

  void Encipher(uint32_t& left, uint32_t& right) const {
    uint32_t l = left, r = right;
    // One pass does two rounds with the halves trading roles, so nothing has to be swapped between
    // rounds.
    for (int i = 0; i < 16; i += 2) {
      l ^= p[i], r ^= F(l);
      r ^= p[i + 1], l ^= F(r);
    }
    // The halves cross over here, and Decipher relies on that to start with p[17] on the left.
    left = r ^ p[17], right = l ^ p[16];
  }
  void Decipher(uint32_t& left, uint32_t& right) const {
    uint32_t l = left, r = right;
    // The same rounds with p taken backwards, from 17 down to 2, leaving p[1] and p[0] for the
    // end.
    for (int i = 17; i > 1; i -= 2) {
      l ^= p[i], r ^= F(l);
      r ^= p[i - 1], l ^= F(r);
    }
    left = r ^ p[0], right = l ^ p[1];
  }

  // The key is laid around p again and again; then the cipher of nothing, of that, and so on takes the place of both.
  void SetKey(std::string_view key) {
    // The key ends at its first zero byte, just as it would as a C string.
    key = key.substr(0, key.find('\0'));
    memcpy(p, kPi, sizeof p);
    memcpy(s, kPi + 18, sizeof s);
    // Covers the 72 bytes of p, highest byte of each word first, so later key bytes have no effect
    // here. The key "abc" puts "abca" over p[0] and "bcab" over p[1]. The test for an empty key
    // also prevents a remainder by zero.
    for (size_t i = 0; i < 4 * std::size(p) && !key.empty(); ++i)
      p[i / 4] ^= static_cast<uint32_t>(static_cast<unsigned char>(key[i % key.size()])) << (24 - 8 * (i % 4));
    uint32_t left = 0, right = 0;
    auto replace = [&](uint32_t* words, size_t count) {
      for (size_t i = 0; i < count; i += 2) {
        // Each pair is enciphered with the tables as replaced so far, and left and right carry on
        // from p into the boxes. Changing the order of the 521 steps (9 for p, 512 for the boxes)
        // would give another schedule.
        Encipher(left, right);
        words[i] = left, words[i + 1] = right;
      }
    };
    replace(p, std::size(p));
    for (auto& box : s) replace(box, std::size(box));
  }
};

struct Blowfish {
  RuntimeObject object;
  Schedule schedule;
  bool hasKey;
};
const Schedule* ScheduleOf(RuntimeObject* cipher) {  // null: it has no key, which was raised
  auto* blowfish = Instance<Blowfish>(cipher);
  if (blowfish->hasKey) return &blowfish->schedule;
  return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(), "The cipher has no key", 0);
}

// Each InitializeBlowfish replaces the key for all users of the three functions at the end.
Schedule processWide;

// The halves follow the block's byte order.
template <auto Load, auto Store>
void ChangeAll(std::span<unsigned char> bytes, auto change) {
  // Steps by whole blocks, so the length must be a multiple of 8, which ChangeBlock has checked.
  for (size_t at = 0; at < bytes.size(); at += 8) {
    uint32_t left = Load(&bytes[at]), right = Load(&bytes[at + 4]);
    change(left, right);
    Store(&bytes[at], left), Store(&bytes[at + 4], right);
  }
}
void ChangeBlock(RuntimeObject* block, const char* complaint, auto change) {
  auto bytes = BytesOf(block);
  // Checked before anything is written, so a refused block keeps its contents.
  if (bytes.size() % 8) return void(RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(), complaint, 0));
  if (bytes.empty()) return;
  if (IsLittleEndian(block))
    ChangeAll<LoadLittle<uint32_t>, StoreLittle<uint32_t>>(bytes, change);
  else
    ChangeAll<LoadBig<uint32_t>, StoreBig<uint32_t>>(bytes, change);
}

// The cipher works on unsigned words; the casts carry the same 32 bits there and back.
void ChangeHalves(int32_t* high, int32_t* low, auto change) {
  auto left = static_cast<uint32_t>(*high), right = static_cast<uint32_t>(*low);
  change(left, right);
  *high = static_cast<int32_t>(left), *low = static_cast<int32_t>(right);
}
}  // namespace

ObjectDefinition* BlowfishClass() {
  static ObjectDefinition* const definition =
      Define({.name = "_Blowfish",
              .objectSize = sizeof(Blowfish),
              .methods = {Method<BlowfishInitialize>("Constructor(init As String)"),
                          Method<BlowfishEncipher>("Encipher(ByRef xl As Integer, ByRef xr As Integer)"),
                          Method<BlowfishEncipherByBlock>("Encipher(block As MemoryBlock)"),
                          Method<BlowfishDecipher>("Decipher(ByRef xl As Integer, ByRef xr As Integer)"),
                          Method<BlowfishDecipherByBlock>("Decipher(block As MemoryBlock)")}});
  return definition;
}

QZ_EXPORT void BlowfishInitialize(RuntimeObject* cipher, stringStorage* key) {
  auto* blowfish = Instance<Blowfish>(cipher);
  // Looks at the first byte alone, which agrees with SetKey's cut at the first zero byte. A failed
  // call also withdraws a key that was set earlier.
  blowfish->hasKey = *CString(key);
  if (!blowfish->hasKey)
    return FailedAssertion("BlowFish", 0, "initStr", "Cannot initialize blowfish with an empty string");
  blowfish->schedule.SetKey(Bytes(key));
}
QZ_EXPORT void BlowfishEncipher(RuntimeObject* cipher, int32_t* high, int32_t* low) {
  if (const Schedule* schedule = ScheduleOf(cipher))
    ChangeHalves(high, low, [&](uint32_t& l, uint32_t& r) { schedule->Encipher(l, r); });
}
QZ_EXPORT void BlowfishDecipher(RuntimeObject* cipher, int32_t* high, int32_t* low) {
  if (const Schedule* schedule = ScheduleOf(cipher))
    ChangeHalves(high, low, [&](uint32_t& l, uint32_t& r) { schedule->Decipher(l, r); });
}
QZ_EXPORT void BlowfishEncipherByBlock(RuntimeObject* cipher, RuntimeObject* block) {
  if (const Schedule* schedule = ScheduleOf(cipher))
    ChangeBlock(block, "The data being encrypted must be in multiples of 8 bytes",
                [&](uint32_t& l, uint32_t& r) { schedule->Encipher(l, r); });
}
QZ_EXPORT void BlowfishDecipherByBlock(RuntimeObject* cipher, RuntimeObject* block) {
  if (const Schedule* schedule = ScheduleOf(cipher))
    ChangeBlock(block, "The data being decrypted must be in multiples of 8 bytes",
                [&](uint32_t& l, uint32_t& r) { schedule->Decipher(l, r); });
}

QZ_EXPORT void InitializeBlowfish(const char* key) { processWide.SetKey(key); }
QZ_EXPORT void Blowfish_encipher(uint32_t* high, uint32_t* low) { processWide.Encipher(*high, *low); }
QZ_EXPORT void Blowfish_decipher(uint32_t* high, uint32_t* low) { processWide.Decipher(*high, *low); }
QZ_EXPORT uint32_t F(uint32_t half) { return processWide.F(half); }
}  // namespace qz
