/*
 * Lays out a text once, in the constructor, and then draws it from the stored lines. Each
 * paragraph gets a layout of its own, which the lines point into, so the layouts must live as long
 * as the lines do. Width is that of the widest line, and height the sum of all ascents and
 * descents.
 */
#include "platform/toolbox/TextBlock.h"

#include <algorithm>

#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
TextBlock::TextBlock(std::string_view text, const TextStyle& style, int mostWidth) {
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    auto& layout = paragraphs_.emplace_back(std::make_unique<TextLayout>());
    layout->SetText(ToUTF16(text.substr(0, end)));
    const auto length = static_cast<uint32_t>(layout->Text().size());
    layout->SetRunStyle({0, length}, style);
    uint32_t start = 0;
    // Runs at least once, so an empty paragraph still gives a line with a height: "a\n\nb" makes
    // three. In a longer one, BreakLine must move past start, or the loop wouldn't end.
    do {
      const uint32_t next = length ? layout->BreakLine(start, IntToFixed(mostWidth)) : 0;
      const TextBounds bounds = layout->GetTypographicBounds({start, next - start});
      lines_.push_back({layout.get(), {start, next - start}, bounds});
      width_ = std::max(width_, bounds.after), height_ += bounds.ascent + bounds.descent;
      start = next;
    } while (start < length);
    // CR and LF together are one break: "a\r\nb" loses three characters here. The outer limit
    // serves the last paragraph, which has no break behind it.
    text.remove_prefix(std::min(end + (text.substr(end).starts_with("\r\n") ? 2 : 1), text.size()));
  }
}

void TextBlock::Draw(int x, int y) const {
  Fixed baseline = IntToFixed(y);
  for (const Line& line : lines_) {
    line.layout->DrawText(nullptr, line.range, IntToFixed(x), baseline + line.bounds.ascent);
    baseline += line.bounds.ascent + line.bounds.descent;
  }
}
}  // namespace qz
