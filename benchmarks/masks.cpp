// Input masks beside regular expressions of the same pattern.
#include <glib.h>

#include "bench.h"
#include "text/editmask.h"

void BenchMasks() {
  using namespace qz;
  // Mask and pattern in a row have to accept the same text. The pattern is anchored at both ends,
  // so it must cover the whole text: in the second row 25 letters or digits and 4 hyphens.
  struct {
    const char *work, *mask, *pattern, *text;
  } cases[] = {
      {"apply a mask to a telephone number", "(###) ###-####", "^\\([0-9]{3}\\) [0-9]{3}-[0-9]{4}$", "(030) 123-4567"},
      {"the same to a key of 25 characters", "AAAAA-AAAAA-AAAAA-AAAAA-AAAAA", "^[A-Za-z0-9]{5}(-[A-Za-z0-9]{5}){4}$",
       "Q7X2M-44KPT-W9ZRB-C3NDH-8LFGV"}};
  for (const auto& c : cases) {
    const string text(c.text, kUTF8), mask(c.mask, kUTF8);
    const double ours = Measure([&] { Keep(ApplyEditMask(text, mask)->fits); }, 100'000);
    // The expression is compiled once, outside the measured call, whereas ApplyEditMask receives
    // its mask as text each time.
    GRegex* regex = g_regex_new(c.pattern, G_REGEX_OPTIMIZE, GRegexMatchFlags{}, nullptr);
    const double peers = Measure([&] { Keep(g_regex_match(regex, c.text, GRegexMatchFlags{}, nullptr)); }, 100'000);
    g_regex_unref(regex);
    Report(c.work, ours, "GRegex", peers);
  }
}
