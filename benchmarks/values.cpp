// MemoryBlocks beside plain loads and stores; Blowfish beside OpenSSL's.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/blowfish.h>

#include <cstring>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/values/BlowFish.h"
#include "qzruntime/values/MemoryBlock.h"

namespace {
stringStorage* MakeText(const std::string& text) { return NewText(text, kEncodingUTF8); }

void CompareMemory() {
  constexpr int32_t kSize = 4096;
  RuntimeObject* block = newMemoryBlock(kSize);
  std::vector<char> plain(kSize);
  // Runs the work at offsets 0, 4, 8 and so on to 4092, then divides by 4096 / 4 = 1024, so that
  // the report is for one number and not for a pass over the block.
  auto each = [](auto work) {
    return Measure(
               [&] {
                 for (int32_t at = 0; at < kSize; at += 4) work(at);
               },
               10'000) /
           (kSize / 4);
  };
  Report("read a number of a MemoryBlock", each([&](int32_t at) { Keep(memoryGetLong(block, at)); }), "a plain load",
         each([&](int32_t at) {
           // memcpy is a legal load at any alignment, and the swap reverses the order of the
           // bytes, as the plain store below does too.
           uint32_t bits;
           memcpy(&bits, &plain[at], 4);
           Keep(__builtin_bswap32(bits));
         }));
  Report("write a number to a MemoryBlock", each([&](int32_t at) { memorySetLong(block, at, at); }), "a plain store",
         each([&](int32_t at) {
           uint32_t bits = __builtin_bswap32(at);
           memcpy(&plain[at], &bits, 4);
           // Gives the stored byte a use, so the store isn't left without one.
           Keep(plain[at]);
         }));
  RuntimeUnlockObject(block);
}

void CompareCiphers() {
  constexpr int32_t kSize = 65536;
  const std::string key = "a key of some length";
  stringStorage *className = MakeText("_Blowfish"), *keyText = MakeText(key);
  RuntimeObject *cipher = RuntimeNewObject(RuntimeLookupClass(className)), *block = newMemoryBlock(kSize);
  // Leaves the key set in the cipher, which the next line needs.
  double keying = Measure([&] { BlowfishInitialize(cipher, keyText); }, 1000);
  // Enciphers in place, so each pass works on the result of the last. The comparison at the end
  // holds only if both sides start from the same bytes and make the same number of passes, 100
  // here.
  double ours = Measure([&] { BlowfishEncipherByBlock(cipher, block); }, 100);

  BF_KEY schedule;
  auto* bytes = reinterpret_cast<const unsigned char*>(key.data());
  // The timed work also fills the schedule that encipher uses below, so this must come first.
  Report("set a key of Blowfish", keying, "OpenSSL",
         Measure([&] { BF_set_key(&schedule, static_cast<int>(key.size()), bytes); }, 1000));
  std::vector<unsigned char> data(kSize);
  auto encipher = [&] {
    // Blowfish works on 8 bytes at a time, here 65536 / 8 = 8192 blocks, each enciphered by itself
    // in place.
    for (int32_t at = 0; at < kSize; at += 8) BF_ecb_encrypt(&data[at], &data[at], &schedule, BF_ENCRYPT);
  };
  Report("encipher 64 KB with Blowfish", ours, "OpenSSL", Measure(encipher, 100));
  if (memcmp(data.data(), memoryBlockGetPtr(block), kSize) != 0) puts("They differ.");
  RuntimeUnlockObject(cipher), RuntimeUnlockObject(block);
  RuntimeUnlockString(className), RuntimeUnlockString(keyText);
}
}  // namespace

void BenchValues() {
  // Skipped when the runtime has been started already, so this can run alone or after others.
  if (!gInRuntime) RuntimeInit(), RuntimeInitExternalClasses();
  CompareMemory();
  CompareCiphers();
}
