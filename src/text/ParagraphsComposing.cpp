// The composed text stands in the AtsuPara that shows its paragraph, as if it had been typed there: laying it out costs
// no more than a key does. Whoever asks what that paragraph says gets a copy without it.
#include <algorithm>

#include "text/Paragraphs.h"

namespace qz {
// ---- Parts of paragraphs ----

Paragraphs::Styled::Styled(const AtsuPara& from, uint32_t start, uint32_t end)
    : text(from.GetText().substr(start, end - start)) {
  do {
    const TextLayout::Run run = from.GetRunStyle(start);
    const uint32_t runEnd = std::min(run.range.start + run.range.length, end);
    runs.push_back(
        {{runs.empty() ? 0 : runs.back().range.start + runs.back().range.length, runEnd - start}, run.style});
    start = runEnd;
  } while (start < end);
}

void Paragraphs::Styled::PutInto(AtsuPara& paragraph, uint32_t offset) const {
  paragraph.InsertUnicodeText(text, offset);
  for (const TextLayout::Run& run : runs) {
    const uint32_t start = offset + run.range.start, end = start + run.range.length;
    if (start == end && paragraph.GetTextLength() > 0) continue;  // only an empty paragraph has a style without text
    const CopyStyleSetter setter(run.style);
    paragraph.ApplyStyleChange(&setter, static_cast<int32_t>(start), static_cast<int32_t>(end));
  }
}

// ---- Composing ----

void Paragraphs::Compose(uint32_t start, uint32_t end, std::u16string_view text, uint32_t caret,
                         const std::optional<TextStyle>& style) {
  if (composed_ && (composed_->start != start || composed_->end != end)) EndComposing();
  if (!composed_) {
    const Place first = AtOffset(start), last = AtOffset(end);
    const uint32_t within = start - first.start;
    AtsuPara* edited = nullptr;
    list_.Update(first.index, [&](Paragraph& paragraph) { edited = &paragraph.Edited(); });
    const bool isOne = first.index == last.index;
    const uint32_t replacedEnd = isOne ? end - first.start : edited->GetTextLength();
    composed_ = {first.index, last.index,
                 start,       end,
                 within,      0,
                 0,           Styled(*edited, within, replacedEnd),
                 0,           edited->GetRunStyle(within, start == end).style};
    edited->DeleteText(within, replacedEnd - within);
    if (!isOne) {
      std::optional<Styled> rest;
      list_.Update(last.index,
                   [&](Paragraph& paragraph) { rest.emplace(paragraph.Edited(), end - last.start, paragraph.length); });
      rest->PutInto(*edited, within);
      composed_->joined = static_cast<uint32_t>(rest->text.size());
      SetRole(first.index + 1, last.index, kHidden);
    }
    SetRole(first.index, first.index, kShowsComposed);
  }
  list_.Update(composed_->first, [&](Paragraph& paragraph) {
    const uint32_t at = composed_->within;
    paragraph.edited->DeleteText(at, composed_->length);
    paragraph.edited->InsertUnicodeText(text, at);
    composed_->length = static_cast<uint32_t>(text.size());
    composed_->caret = caret;
    const CopyStyleSetter setter(style.value_or(composed_->style));
    paragraph.edited->ApplyStyleChange(&setter, static_cast<int32_t>(at), static_cast<int32_t>(at + composed_->length));
    Changed(paragraph);
  });
}

void Paragraphs::EndComposing() {
  if (!composed_) return;
  list_.Update(composed_->first, [&](Paragraph& paragraph) {
    TakeOut(*paragraph.edited);
    Changed(paragraph);
  });
  SetRole(composed_->first, composed_->last, kPlain);
  composed_.reset();
  written_ = nullptr;
}

void Paragraphs::SetRole(size_t first, size_t last, Role role) {
  for (size_t i = first; i <= last; ++i) list_.Update(i, [&](Paragraph& paragraph) { paragraph.role = role; });
}

void Paragraphs::TakeOut(AtsuPara& paragraph) const {
  paragraph.DeleteText(composed_->within, composed_->length + composed_->joined);
  composed_->replaced.PutInto(paragraph, composed_->within);
}

const AtsuPara& Paragraphs::Written(const Paragraph& paragraph) const {
  if (paragraph.role != kShowsComposed) return *paragraph.edited;
  if (!written_) {
    written_ = std::make_unique<AtsuPara>();
    written_->Merge(*paragraph.edited);
    TakeOut(*written_);
  }
  return *written_;
}

// ---- Places ----

Paragraphs::Seen Paragraphs::SeenPlaceOf(const List::Place& found) const {
  const Seen place = PlaceOf(found);
  return list_[place.index].role == kHidden ? SeenAtIndex(composed_->first) : place;
}

Paragraphs::Spot Paragraphs::SpotOf(uint32_t offset) const {
  const Place place = AtOffset(offset);
  if (!composed_ || place.index < composed_->first || place.index > composed_->last)
    return {place.index, offset - place.start};
  const size_t first = composed_->first;
  if (offset < composed_->start) return {first, offset - AtIndex(first).start};
  if (offset <= composed_->end) return {first, composed_->within + composed_->caret};
  return {first, composed_->within + composed_->length + offset - composed_->end};
}

uint32_t Paragraphs::OffsetOf(const Place& place, uint32_t within) const {
  if (!composed_ || place.index != composed_->first || within <= composed_->within) return place.start + within;
  const uint32_t end = composed_->within + composed_->length;
  return within < end ? composed_->start : composed_->end + within - end;
}

std::optional<uint32_t> Paragraphs::ComposedIn(size_t index) const {
  if (!composed_ || index != composed_->first) return {};
  return composed_->within;
}

size_t Paragraphs::NextSeen(size_t index) const {
  return (composed_ && index == composed_->first ? composed_->last : index) + 1;
}
}  // namespace qz
