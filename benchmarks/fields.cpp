// Cutting texts into fields and joining them, beside Abseil, GLib and strtok_r. Releasing the results is part of the
// work, and so is copying where the peer gives no texts of its own.
#include "qzruntime/strings/fields.h"

#include <absl/strings/str_join.h>
#include <absl/strings/str_split.h>
#include <glib.h>

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

namespace {
// One random text of words is split, joined and walked field by field, by the runtime and by its
// peers on equal input. BenchFields calls this with growing sizes and fewer repetitions, down to a
// single one for the largest. The words to be joined are made once outside the measured work,
// while every result made inside it is also released there. Texts and arrays from the runtime are
// released by hand at the end, after the last lambda that uses them has run.
void BenchSize(const std::string& size, size_t length, int64_t repetitions) {
  std::minstd_rand random(1);
  std::string source;
  while (source.size() < length) source.append(1 + random() % 9, 'x') += ' ';
  // Each word ends in a space, so the last one is dropped. Otherwise the text would end with an
  // empty field, which strtok_r skips.
  source.pop_back();
  stringStorage* text = NewText(source);
  stringStorage* space = NewText(" ");
  auto report = [&](const char* work, auto ours, const char* peer, auto peers) {
    Report((work + size).c_str(), Measure(ours, repetitions), peer, Measure(peers, repetitions));
  };

  auto split = [&] { RuntimeUnlockArray(StringSplit(text, space)); };
  report("Split ", split, "absl::StrSplit", [&] { Keep(std::vector<std::string>(absl::StrSplit(source, ' '))); });
  report("Split ", split, "g_strsplit", [&] { g_strfreev(g_strsplit(source.c_str(), " ", -1)); });

  RuntimeArray* words = StringSplit(text, space);
  std::vector<std::string> abslWords = absl::StrSplit(source, ' ');
  char** glibWords = g_strsplit(source.c_str(), " ", -1);
  auto join = [&] { RuntimeUnlockString(StringJoin(words, space)); };
  report("Join ", join, "absl::StrJoin", [&] { Keep(absl::StrJoin(abslWords, " ")); });
  report("Join ", join, "g_strjoinv", [&] { g_free(g_strjoinv(" ", glibWords)); });
  g_strfreev(glibWords);
  RuntimeUnlockArray(words);

  auto eachField = [&] {
    // Fields count from 1, and the number of them is asked once before the first step.
    for (int32_t n = 1, count = StringCountFields(text, space); n <= count; ++n)
      RuntimeUnlockString(StringNthField(text, space, n));
  };
  report("NthField for each field of ", eachField, "strtok_r", [&] {
    // strtok_r writes zero bytes over the separators, so every run needs a fresh copy, and the
    // copying is part of its time.
    std::string copy = source;
    char* rest;
    for (char* word = strtok_r(copy.data(), " ", &rest); word; word = strtok_r(nullptr, " ", &rest))
      Keep(std::string(word));
  });
  RuntimeUnlockString(space);
  RuntimeUnlockString(text);
}
}  // namespace

void BenchFields() {
  BenchSize("1 KB", 1'000, 10'000);
  BenchSize("1 MB", 1'000'000, 20);
  BenchSize("100 MB", 100'000'000, 1);
}
