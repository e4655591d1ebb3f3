#include "platform/toolbox/KeyScript.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "platform/display/Display.h"

namespace qz {
namespace {
constexpr int32_t kRoman = 0;

// What X had before it took over Unicode goes by the second byte.
UScriptCode ScriptOfSymbol(uint32_t symbol) {
  constexpr uint32_t kUnicode = 0x1000000;
  constexpr struct {
    uint32_t set;
    UScriptCode script;
  } kSets[] = {{4, USCRIPT_KATAKANA}, {5, USCRIPT_ARABIC}, {6, USCRIPT_CYRILLIC}, {7, USCRIPT_GREEK},
               {12, USCRIPT_HEBREW},  {13, USCRIPT_THAI},  {14, USCRIPT_HANGUL}};
  for (const auto& each : kSets)
    if (each.set == symbol >> 8) return each.script;
  UErrorCode error = U_ZERO_ERROR;
  return symbol > kUnicode ? uscript_getScript(static_cast<UChar32>(symbol - kUnicode), &error) : USCRIPT_LATIN;
}

int32_t NumberOf(UScriptCode script) {
  constexpr struct {
    UScriptCode script;
    int32_t number;
  } kNumbers[] = {{USCRIPT_KATAKANA, 1},   {USCRIPT_HIRAGANA, 1},   {USCRIPT_BOPOMOFO, 2},  {USCRIPT_HANGUL, 3},
                  {USCRIPT_ARABIC, 4},     {USCRIPT_HEBREW, 5},     {USCRIPT_GREEK, 6},     {USCRIPT_CYRILLIC, 7},
                  {USCRIPT_DEVANAGARI, 9}, {USCRIPT_GURMUKHI, 10},  {USCRIPT_GUJARATI, 11}, {USCRIPT_ORIYA, 12},
                  {USCRIPT_BENGALI, 13},   {USCRIPT_TAMIL, 14},     {USCRIPT_TELUGU, 15},   {USCRIPT_KANNADA, 16},
                  {USCRIPT_MALAYALAM, 17}, {USCRIPT_SINHALA, 18},   {USCRIPT_MYANMAR, 19},  {USCRIPT_KHMER, 20},
                  {USCRIPT_THAI, 21},      {USCRIPT_LAO, 22},       {USCRIPT_GEORGIAN, 23}, {USCRIPT_ARMENIAN, 24},
                  {USCRIPT_TIBETAN, 26},   {USCRIPT_MONGOLIAN, 27}, {USCRIPT_ETHIOPIC, 28}};
  for (const auto& each : kNumbers)
    if (each.script == script) return each.number;
  return kRoman;
}

// Every layout also has keys that write the same everywhere.
int32_t ScriptOfLayout(const std::vector<uint32_t>& symbols) {
  for (uint32_t symbol : symbols)
    if (const int32_t script = NumberOf(ScriptOfSymbol(symbol))) return script;
  return kRoman;
}
}  // namespace

int32_t GetKeyScript() {
  const Display::KeyboardLayouts layouts = TheDisplay().GetKeyboardLayouts();
  return layouts.active < layouts.keys.size() ? ScriptOfLayout(layouts.keys[layouts.active]) : kRoman;
}

void SetKeyScript(int32_t script) {
  const Display::KeyboardLayouts layouts = TheDisplay().GetKeyboardLayouts();
  const auto isIt = [&](const auto& keys) { return ScriptOfLayout(keys) == script; };
  const auto found = std::ranges::find_if(layouts.keys, isIt);
  if (found != layouts.keys.end()) TheDisplay().ChooseKeyboardLayout(found - layouts.keys.begin());
}
}  // namespace qz
