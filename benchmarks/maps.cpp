// Finding names whatever their case, beside maps with a hash and a comparison to that end.
#include <absl/container/flat_hash_map.h>
#include <glib.h>
#include <strings.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/runtime/stringmap.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

namespace {
// Names of 8 to 24 letters; all maps read the same texts.
std::vector<std::string> MakeNames(size_t count, std::mt19937& random) {
  std::vector<std::string> names(count);
  for (std::string& name : names) {
    name.resize(8 + random() % 17);
    for (char& letter : name) letter = static_cast<char>((random() % 2 ? 'a' : 'A') + random() % 26);
  }
  return names;
}
// The caller owns the texts; CompareMaps gives them back with RuntimeUnlockString at its end.
std::vector<stringStorage*> MakeTexts(const std::vector<std::string>& names) {
  std::vector<stringStorage*> texts;
  for (const std::string& name : names) texts.push_back(NewText(name, kEncodingUTF8));
  return texts;
}
// The GLib functions below get nothing but this pointer, so they rely on a zero after the last
// letter.
const char* CString(const stringStorage* text) { return reinterpret_cast<const char*>(text->text + 1); }
absl::string_view View(const stringStorage* text) { return {CString(text), text->length}; }

// Without a branch: letters would mislead its prediction.
uint64_t Add(uint64_t hash, char letter) {
  // The cast to uint8_t wraps whatever lies below 'A' round to a large number, so one comparison
  // picks out the capitals. 'Q' gives 81 - 65 = 16 and becomes 113, which is 'q'; '0' gives 239
  // and stays as it is.
  return hash * 31 + (letter + 32 * (static_cast<uint8_t>(letter - 'A') < 26));
}

// Multiplying by 31 mixes the upper bits poorly for short names, and flat_hash_map wants entropy
// throughout the hash, hence the second pass through absl::Hash.
struct Hash {
  size_t operator()(absl::string_view name) const {
    uint64_t hash = 0;
    for (char letter : name) hash = Add(hash, letter);
    return absl::Hash<uint64_t>()(hash);
  }
};
// Names that are equal here must also have equal hashes, so this and Add have to ignore case in
// the same way. Comparing the sizes first keeps strncasecmp within both views.
struct Equal {
  bool operator()(absl::string_view a, absl::string_view b) const {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
  }
};

guint HashCString(const void* name) {
  uint64_t hash = 0;
  for (auto* letter = static_cast<const char*>(name); *letter; ++letter) hash = Add(hash, *letter);
  return static_cast<guint>(hash);
}
gboolean EqualCStrings(const void* a, const void* b) {
  return g_ascii_strcasecmp(static_cast<const char*>(a), static_cast<const char*>(b)) == 0;
}

void CompareMaps(size_t count) {
  std::mt19937 random(1);
  auto names = MakeNames(count, random);
  auto keys = MakeTexts(names);
  RuntimeStringMap* ours = newStringMap();
  absl::flat_hash_map<absl::string_view, uintptr_t, Hash, Equal> abseils;
  GHashTable* glibs = g_hash_table_new(HashCString, EqualCStrings);
  for (stringStorage* key : keys) {
    addStringMapEntry(ours, key, 1);
    abseils.emplace(View(key), 1);
    // The value merely has to differ from null, which is what a lookup returns for a missing name.
    // The table gets no destroy functions, so the keys stay the property of this function.
    g_hash_table_insert(glibs, const_cast<char*>(CString(key)), ours);
  }

  // Without the shuffle the lookups would follow the order of insertion, and so the order in which
  // the keys were allocated.
  std::shuffle(names.begin(), names.end(), random);
  // Flipping the bit 0x20 turns 'a' (0x61) into 'A' (0x41) and back; this holds because the names
  // consist of nothing but letters.
  for (std::string& name : names)
    for (char& letter : name) letter = static_cast<char>(letter ^ (random() % 2 ? 0x20 : 0));
  // The generator goes on from where it was, so the unknown names are new ones. With at least 8
  // letters there are 26^8 possible names or more, about 2 * 10^11, which makes a chance hit very
  // unlikely.
  auto known = MakeTexts(names), unknown = MakeTexts(MakeNames(count, random));
  for (auto* wanted : {&known, &unknown}) {
    std::string work = (wanted == &known ? "find a name among " : "miss a name among ") + std::to_string(count);
    double time = MeasureEach(*wanted, [&](stringStorage* name) { return getStringMapEntry(ours, name); });
    Report(work.c_str(), time, "absl::flat_hash_map",
           MeasureEach(*wanted, [&](stringStorage* name) { return abseils.contains(View(name)); }));
    Report(work.c_str(), time, "GHashTable",
           MeasureEach(*wanted, [&](stringStorage* name) { return g_hash_table_lookup(glibs, CString(name)); }));
  }

  // The maps hold pointers into the keys, so the texts are released last.
  g_hash_table_destroy(glibs);
  disposeStringMap(ours);
  for (auto* texts : {&keys, &known, &unknown})
    for (stringStorage* text : *texts) RuntimeUnlockString(text);
}
}  // namespace

void BenchMaps() {
  CompareMaps(1'000);
  CompareMaps(100'000);
}
