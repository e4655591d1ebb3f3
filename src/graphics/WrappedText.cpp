// Text in a width.
#include <type_traits>

#include "graphics/Graphics.h"

namespace qz {
namespace {
template <class Text>
Text TakeParagraph(Text& text) {
  const size_t end = std::min(text.find('\r'), text.size());
  const Text paragraph = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  if (text.starts_with('\n')) text.remove_prefix(1);
  return paragraph;
}

// The length of a paragraph's first line.
size_t BreakPlainLine(std::string_view paragraph, int width) {
  const size_t length = StyledLineBreak(paragraph, width);
  return std::min(paragraph.substr(0, length).find('\n'), length - 1) + 1;
}

template <class Text>
Text WithoutBlanks(Text line) {
  while (!line.empty() && (line.back() == ' ' || line.back() == '\t' || line.back() == '\n')) line.remove_suffix(1);
  return line;
}
}  // namespace

// Calls take(line) for each line, until that answers false. A line is a part of layout_, or bytes for the old renderer;
// the blanks at its end are left out.
template <class Take>
void Graphics::TakeWrappedLines(const string& text, int32_t width, Take take) {
  if (state_.usesOldRenderer) {
    const string plain = ToFontScript(text);
    for (std::string_view rest = plain.Bytes(); !rest.empty();) {
      std::string_view paragraph = TakeParagraph(rest);
      do {
        const size_t length = paragraph.empty() ? 0 : BreakPlainLine(paragraph, width);
        if (!take(WithoutBlanks(paragraph.substr(0, length)))) return;
        paragraph.remove_prefix(length);
      } while (!paragraph.empty());
    }
    return;
  }
  const std::u16string units = ToUniChars(text);
  for (std::u16string_view rest = units; !rest.empty();) {
    const std::u16string_view paragraph = TakeParagraph(rest);
    LayOut(paragraph);
    uint32_t start = 0;
    do {
      const uint32_t end = layout_.BreakLine(start, IntToFixed(width));
      const auto length = static_cast<uint32_t>(WithoutBlanks(paragraph.substr(start, end - start)).size());
      if (!take(TextRange{start, length})) return;
      start = end;
    } while (start < paragraph.size());
  }
}

int32_t Graphics::GetWrapHeight(const string& text, int32_t width) {
  if (!OwnerPane()) return 0;
  int64_t lines = 0;
  TakeWrappedLines(text, width, [&](auto) {
    ++lines;
    return true;
  });
  return static_cast<int32_t>(std::min<int64_t>(lines * FontHeight(), INT32_MAX));
}

void Graphics::DrawWrapText(const string& text, const Rect& rect, Alignment alignment) {
  DrawWrapText(text, rect.left, rect.top + FontAscent(), rect.right - rect.left, rect.bottom, alignment);
}

void Graphics::DrawWrapText(const string& text, int32_t left, int32_t baseline, int32_t width, int32_t bottom,
                            Alignment alignment) {
  if (!BeginDrawing()) return;
  int64_t y = baseline;
  TakeWrappedLines(text, width, [&](auto line) {
    if (y > bottom) return false;
    int64_t x = left;
    if constexpr (std::is_same_v<decltype(line), TextRange>) {
      const bool beginsAtRight = alignment == Alignment::kLeft && layout_.IsRightToLeft();
      layout_.SetLineFlush(beginsAtRight ? TextFlush::kRight : static_cast<TextFlush>(alignment), IntToFixed(width));
    } else if (alignment != Alignment::kLeft) {
      const int64_t room = int64_t{width} - TextWidth(line);
      x += alignment == Alignment::kRight ? room : room / 2;
    }
    if (CanSeeLine(x, y)) DrawLine(line, x, y);
    y += FontHeight();
    return true;
  });
}
}  // namespace qz
