#include <algorithm>

#include "text/AtsuEdit.h"

namespace qz {
void AtsuEdit::Compose(const ComposedText& text) {
  if (!IsComposing() && text.text.empty()) return;
  composed_ = readOnly_ ? ComposedText{} : text;
  const auto length = static_cast<uint32_t>(composed_.text.size());
  for (char16_t& unit : composed_.text)
    if (unit < ' ') unit = ' ';  // it makes no paragraphs
  composed_.caret = std::min(composed_.caret, length);
  for (ComposedText::Part& part : composed_.parts) {
    part.start = std::min(part.start, length);
    part.length = std::min(part.length, length - part.start);
  }
  ++changeCount_;
  ShowComposed();
}

// As it would be typed: where the selection is by now, in the style that it would have.
void AtsuEdit::ShowComposed() {
  if (!IsComposing()) return paragraphs_.EndComposing();
  const uint32_t length = GetTextLength();  // in the midst of a change the selection can be behind it
  paragraphs_.Compose(std::min(selStart_, length), std::min(selEnd_, length), composed_.text, composed_.caret,
                      typingStyle_);
}

void AtsuEdit::UnderlineComposed(AtsuPara& paragraph, size_t index, int32_t left, int32_t top) {
  const std::optional<uint32_t> start = paragraphs_.ComposedIn(index);
  if (!start) return;
  for (const ComposedText::Part& part : composed_.parts) {
    const bool isRaw = part.look == ComposedText::kRaw || part.look == ComposedText::kSelectedRaw;
    const bool isSelected = part.look == ComposedText::kSelectedRaw || part.look == ComposedText::kSelectedConverted;
    const uint16_t grey = isRaw ? 0x8000 : 0;
    RGBForeColor({grey, grey, grey});
    PaintRgn(paragraph.GetUnderlineRgn(*start + part.start, *start + part.start + part.length, left, top, bounds_,
                                       isSelected ? 2 : 1));
  }
}
}  // namespace qz
