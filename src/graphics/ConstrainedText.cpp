// Text that must fit on one line.
#include <vector>

#include "graphics/Graphics.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/TextKind.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// Where a text may be cut: at its beginning, between its characters and at its end.
std::vector<uint32_t> Cuts(const string& text) {
  const std::string_view bytes = text.Bytes();
  const TextKind kind = KindOf(text);
  const CharTables& tables = SelectCharTables(text.Encoding());
  std::vector<uint32_t> cuts;
  for (size_t at = 0; at < bytes.size();) {
    cuts.push_back(static_cast<uint32_t>(at));
    if (kind == TextKind::kUTF16) {
      at += 2;
      if (at < bytes.size() && (bytes[at] & 0xFC) == 0xDC) at += 2;  // the other half of a pair
    } else if (kind == TextKind::kUTF8) {
      at = AdvanceUTF8(bytes, at, 1);
    } else {
      at += 1 + (kind == TextKind::kDoubleByte && tables.leadByte[static_cast<uint8_t>(bytes[at])]);
    }
  }
  cuts.push_back(text.Length());
  return cuts;
}

// The longest beginning that is narrower than the width, of a text that isn't.
string Shortened(Graphics& graphics, const string& text, int64_t width) {
  const std::vector<uint32_t> cuts = Cuts(text);
  struct Cut {
    size_t number;
    int64_t width;
  };
  Cut fits{0, 0}, tooLong{cuts.size() - 1, graphics.StringWidth(text)};
  // Most characters are about as wide as the others, so a guess comes close. Halving helps where they aren't.
  for (bool guess = true; tooLong.number - fits.number > 1; guess = !guess) {
    size_t between = tooLong.number - fits.number, step = between / 2;
    if (guess && tooLong.width > fits.width)
      step = between * static_cast<size_t>(width - fits.width) / static_cast<size_t>(tooLong.width - fits.width);
    Cut tried{fits.number + std::clamp<size_t>(step, 1, between - 1), 0};
    tried.width = graphics.StringWidth(left(text, static_cast<int>(cuts[tried.number])));
    (tried.width < width ? fits : tooLong) = tried;
  }
  return left(text, static_cast<int>(cuts[fits.number]));
}
}  // namespace

string Graphics::FittingStart(const string& text, int32_t width) {
  if (HasLongCharacters(text.Encoding())) return FittingStart(text.GetUTF8String(), width);
  if (StringWidth(text) <= width) return text;
  return width > 0 ? Shortened(*this, string(text.Bytes(), EncodingToRead(text)), width) : string();
}

void Graphics::DrawConstrainedString(const string& text, int32_t x, int32_t y, int32_t width, const string& ellipsis,
                                     const Rect* clip) {
  if (HasLongCharacters(text.Encoding()))
    return DrawConstrainedString(text.GetUTF8String(), x, y, width, ellipsis, clip);
  if (StringWidth(text) <= width) return DrawString(text, x, y, clip);
  const uint8_t face = state_.textFace;
  TextFace(face | kCondense);
  if (StringWidth(text) <= width) {
    DrawString(text, x, y, clip);
  } else if (const int32_t room = width - StringWidth(ellipsis); room > 0) {
    const string kept = FittingStart(text, room);
    DrawString(kept, x, y, clip);
    DrawString(ellipsis, ToCoordinate(int64_t{x} + StringWidth(kept)), y, clip);
  }
  TextFace(face);
}
}  // namespace qz
