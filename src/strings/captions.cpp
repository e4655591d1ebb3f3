/*
 * Removes the "&" markers of captions and converts texts for the current font. Stripping takes
 * double-byte and UTF-16 characters off the front whole, so that half of one isn't mistaken for a
 * marker. What stays is gathered in a buffer.
 */
#include "strings/captions.h"

#include <string>

#include "platform/toolbox/Script.h"
#include "qzruntime/strings/basicstr.h"
#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"

namespace qz {
string StripAmpersand(const string& caption, uint32_t* mnemonic) {
  using namespace std::string_view_literals;
  TextKind kind = KindOf(caption);
  const bool isWide = kind == TextKind::kUTF16;
  const std::string_view marker = isWide ? "\0&"sv : "&"sv, space = isWide ? "\0 "sv : " "sv;
  std::string_view rest = caption.Bytes();
  auto take = [&] {  // of UTF-8 a byte is enough: no character has an "&" inside
    bool two = kind == TextKind::kUTF16 || (kind == TextKind::kDoubleByte && IsCharDBCS(rest[0], caption.Encoding()));
    std::string_view taken = rest.substr(0, two ? 2 : 1);
    rest.remove_prefix(taken.size());
    return taken;
  };

  uint32_t last = 0;
  std::string shown;
  while (!rest.empty()) {
    std::string_view taken = take();
    if (taken == marker && !rest.starts_with(space)) {
      if (rest.empty()) break;
      // Four bytes hold the longest character of UTF-8, of which take() removes just the first
      // byte.
      string marked(rest.substr(0, 4), caption.Encoding());
      taken = take();
      if (taken.size() == 2) marked = string(taken, caption.Encoding()).GetUTF16String();
      // The second "&" of a pair is shown but leaves an earlier mnemonic: "&a&&" keeps 'a'.
      if (taken != marker) last = StringDBCSAsc(marked.storage());
    }
    shown += taken;
  }
  if (mnemonic) *mnemonic = last;
  // Only markers are left out, so an equal size means equal bytes, and the caption itself can be
  // returned.
  return shown.size() == caption.Length() ? caption : string(shown, caption.Encoding());
}

string ConvertToFontScript(const string& text) {
  bool anyFont = text.Encoding() == kASCII || text.Encoding() == kUnknownEncoding;
  return anyFont ? text : ConvertEncoding(text, FontScript());
}
}  // namespace qz
