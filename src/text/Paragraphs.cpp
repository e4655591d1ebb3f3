#include "text/Paragraphs.h"

#include <algorithm>
#include <utility>

#include "platform/ownmemory.h"
#include "text/TextUnits.h"

namespace qz {
namespace {
constexpr uint32_t kLaidOutAtOnce = 50'000;  // units of one paragraph
constexpr int64_t kMostShaped = 200'000;     // units, beyond what is in use

std::unique_ptr<AtsuPara> NewPara(std::u16string_view text, const TextStyle& style) {
  auto made = std::make_unique<AtsuPara>();
  const CopyStyleSetter setter(style);
  made->ApplyStyleChange(&setter, 0, 0);  // an empty one's style is that of its text
  made->InsertUnicodeText(text, 0);
  return made;
}
}  // namespace

bool HaveSameStyle(const TextStyle& a, const TextStyle& b) {
  return a.font == b.font && a.face == b.face && a.size == b.size && a.color.red == b.color.red &&
         a.color.green == b.color.green && a.color.blue == b.color.blue;
}

void Paragraphs::Totals::operator+=(const Totals& other) {
  units += other.units, lines += other.lines, height += other.height;
  open += other.open, changed += other.changed, shaped += other.shaped;
  placed += other.placed;
}
void Paragraphs::Totals::operator-=(const Totals& other) {
  units -= other.units, lines -= other.lines, height -= other.height;
  open -= other.open, changed -= other.changed, shaped -= other.shaped;
  placed -= other.placed;
}

// ---- One paragraph ----

Paragraphs::Totals Paragraphs::Paragraph::Sums() const {
  const int64_t shaped = use == kNotShaped ? 0 : int64_t{length} + 1;
  const bool isPlaced = alignment.value_or(TextFlush::kLeft) != TextFlush::kLeft;
  if (role == kHidden) return {.units = length, .shaped = shaped, .placed = isPlaced};
  return {length, lines, height, state != kExact, state == kChanged, shaped, isPlaced};
}

std::u16string_view Paragraphs::Paragraph::Text() const {
  return source ? std::u16string_view(source.get() + start, length) : edited->GetText();
}

AtsuPara& Paragraphs::Paragraph::Edited() {
  if (!edited) edited = NewPara(Text(), style);
  return *edited;
}

// Makes the paragraphs of a text, one after another. Short ones are places in it.
class Paragraphs::Division {
 public:
  Division(Paragraphs& owner, const TextUnits& text, const TextStyle& style, std::optional<TextFlush> alignment)
      : owner_(owner), text_(text), style_(style), alignment_(alignment) {
    for (size_t at = 0; (at = FindParagraphMark(text_.view, at)) < text_.view.size(); ++at) ++marks_;
  }
  size_t Marks() const { return marks_; }
  std::u16string_view Rest() const { return text_.view.substr(start_); }  // behind the last one that was made

  Paragraph Next() {
    const std::u16string_view text =
        Rest().substr(0, std::min(FindParagraphMark(text_.view, start_) + 1, text_.view.size()) - start_);
    Paragraph made;
    made.length = static_cast<uint32_t>(text.size());
    made.style = style_;
    made.alignment = alignment_;
    constexpr size_t kLong = 1 << 16;
    if (text.size() > kLong) {  // it is soon seen, and would then be copied again
      made.edited = NewPara(text, style_);
    } else {
      if (!text_.owner) Own();
      made.source = text_.owner;
      made.start = static_cast<uint32_t>(text_.view.data() + start_ - text_.owner.get());
    }
    start_ += text.size();
    owner_.Guess(made);
    return made;
  }

 private:
  void Own() {
    const auto copy = std::make_shared_for_overwrite<char16_t[]>(text_.view.size() + 1);
    UseLargePages(copy.get(), text_.view.size() * sizeof(char16_t));
    std::copy(text_.view.begin(), text_.view.end(), copy.get());
    text_.view = {copy.get(), text_.view.size()};
    text_.owner = copy;
  }

  Paragraphs& owner_;
  TextUnits text_;
  TextStyle style_;
  std::optional<TextFlush> alignment_;
  size_t marks_ = 0, start_ = 0;
};

int32_t Paragraphs::LineHeight(const TextStyle& style) {
  if (!measuredHeight_ || !HaveSameStyle(style, measured_)) {
    measured_ = style;
    measuredHeight_ = NewPara({}, style)->GetHeight();
  }
  return measuredHeight_;
}

void Paragraphs::Guess(Paragraph& paragraph) {
  paragraph.state = kGuessed;
  paragraph.lines = 1;
  paragraph.width = 0;
  if (look_.wrapWidth != AtsuPara::kNoWrap) {
    const int64_t room = std::max(look_.wrapWidth - 2 * look_.leftMargin, 1);
    const int64_t width = paragraph.length * paragraph.style.size / 2 / IntToFixed(1);  // half a point's size each
    paragraph.lines = static_cast<int32_t>(std::min<int64_t>(1 + width / room, std::max(paragraph.length, 1u)));
  }
  paragraph.height =
      static_cast<int32_t>(std::min<int64_t>(int64_t{paragraph.lines} * LineHeight(paragraph.style), INT32_MAX));
}

// ---- Finding one ----

Paragraphs::Paragraphs() { list_.Append(Division(*this, {}, {}, {}).Next()); }

Paragraphs::Seen Paragraphs::PlaceOf(const List::Place& found) const {
  if (found.index == list_.size()) return SeenAtIndex(found.index - 1);
  return {{found.index, static_cast<uint32_t>(found.before.units)}, found.before.height, found.before.lines};
}
Paragraphs::Seen Paragraphs::SeenAtIndex(size_t index) const { return PlaceOf({index, list_.Before(index)}); }
Paragraphs::Seen Paragraphs::SeenAtOffset(uint32_t offset) const {
  return PlaceOf(list_.Find([&](const Totals& upTo) { return upTo.units > offset; }));
}
Paragraphs::Seen Paragraphs::AtHeight(int64_t y) const {
  return SeenPlaceOf(list_.Find([&](const Totals& upTo) { return upTo.height > y; }));
}
Paragraphs::Seen Paragraphs::AtLine(int64_t number) const {
  return SeenPlaceOf(list_.Find([&](const Totals& upTo) { return upTo.lines > number; }));
}

// ---- Text ----

std::u16string_view Paragraphs::Text(size_t index) const {
  const Paragraph& paragraph = list_[index];
  return paragraph.source ? paragraph.Text() : Written(paragraph).GetText();
}

std::u16string Paragraphs::Text(uint32_t start, uint32_t count) const {
  std::u16string text;
  start = std::min(start, Length());
  count = std::min(count, Length() - start);
  text.reserve(count);
  Place place = AtOffset(start);
  for (uint32_t offset = start - place.start; text.size() < count; ++place.index, offset = 0) {
    const std::u16string_view added = Text(place.index).substr(offset, count - text.size());
    // CR and LF that each end a paragraph would be read as one end.
    const bool isSecond = text.ends_with(u'\r') && added.starts_with(u'\n');
    text += added;
    if (isSecond) text[text.size() - added.size()] = u'\r';
  }
  return text;
}

char16_t Paragraphs::UnitAt(uint32_t offset) const {
  if (offset >= Length()) return 0;
  const Place place = AtOffset(offset);
  return Text(place.index)[offset - place.start];
}

void Paragraphs::Changed(Paragraph& paragraph) {
  paragraph.bullets = nullptr;
  // Few are made exact at the next question. Many are left until somebody sees them.
  constexpr int64_t kFew = 16;
  if (paragraph.state != kGuessed) paragraph.state = list_.total().changed < kFew ? kChanged : kGuessed;
  if (paragraph.state == kGuessed) ForgetWidth(std::exchange(paragraph.width, 0));
}

template <class Change>
void Paragraphs::Edit(size_t index, Change change) {
  list_.Update(index, [&](Paragraph& paragraph) {
    change(paragraph.Edited());
    paragraph.source = nullptr;
    paragraph.start = 0;
    paragraph.length = paragraph.edited->GetTextLength();
    paragraph.style = paragraph.edited->GetRunStyle(0).style;
    Changed(paragraph);
  });
}

void Paragraphs::Remove(size_t index, size_t count) {
  for (size_t i = index; i < index + count; ++i) ForgetWidth(list_[i].width);
  list_.Remove(index, count);
}

void Paragraphs::Cut(size_t index, uint32_t offset, uint32_t count) {
  if (!count) return;
  const Paragraph& old = list_[index];
  if (old.edited || (offset > 0 && offset + count < old.length)) {
    Edit(index, [&](AtsuPara& paragraph) { paragraph.DeleteText(offset, count); });
    return;
  }
  list_.Update(index, [&](Paragraph& paragraph) {
    if (!offset) paragraph.start += count;
    paragraph.length -= count;
    Changed(paragraph);
  });
}

void Paragraphs::Replace(uint32_t start, uint32_t count, const TextUnits& text, const std::optional<TextStyle>& style) {
  start = std::min(start, Length());
  Delete(start, std::min(count, Length() - start));
  Insert(start, text, style);
}

void Paragraphs::Delete(uint32_t start, uint32_t count) {
  if (!count) return;
  const Place first = AtOffset(start), last = AtOffset(start + count);
  const uint32_t offset = start - first.start, rest = start + count - last.start;
  if (first.index == last.index) {
    Cut(first.index, offset, count);
    return;
  }
  const size_t between = last.index - first.index;
  if (start + count == Length()) {
    Remove(first.index + 1, between);
    Cut(first.index, offset, list_[first.index].length - offset);
  } else if (offset == 0) {
    Cut(last.index, 0, rest);
    Remove(first.index, between);
  } else {
    Cut(last.index, 0, rest);
    std::unique_ptr<AtsuPara> joined;
    list_.Update(last.index, [&](Paragraph& paragraph) { joined = (paragraph.Edited(), std::move(paragraph.edited)); });
    Remove(first.index + 1, between);
    const bool isShorter = offset < joined->GetTextLength();  // only the shorter part is copied
    Edit(first.index, [&](AtsuPara& paragraph) {
      paragraph.DeleteText(offset, paragraph.GetTextLength() - offset);
      isShorter ? joined->MergeBefore(paragraph) : paragraph.Merge(*joined);
    });
    if (!isShorter) return;
    list_.Update(first.index, [&](Paragraph& paragraph) { paragraph.edited = std::move(joined); });
    Edit(first.index, [](AtsuPara&) {});
  }
}

void Paragraphs::Insert(uint32_t start, const TextUnits& text, const std::optional<TextStyle>& wanted) {
  if (text.view.empty()) return;
  const Place place = AtOffset(start);
  const uint32_t offset = start - place.start, length = list_[place.index].length;
  const std::optional<TextFlush> alignment = list_[place.index].alignment;
  const TextStyle style = wanted.value_or(RunAt(start, true).style);
  auto insert = [&](AtsuPara& paragraph, std::u16string_view units, uint32_t at) {
    if (units.empty()) return;
    paragraph.InsertUnicodeText(units, at);
    const CopyStyleSetter setter(style);
    if (!HaveSameStyle(paragraph.GetRunStyle(at).style, style))
      paragraph.ApplyStyleChange(&setter, static_cast<int32_t>(at), static_cast<int32_t>(at + units.size()));
  };
  const size_t mark = FindParagraphMark(text.view, 0);
  if (length > 0 && mark == text.view.size()) {
    Edit(place.index, [&](AtsuPara& paragraph) { insert(paragraph, text.view, offset); });
    return;
  }
  size_t index = place.index;
  TextUnits added = text;
  std::unique_ptr<AtsuPara> later;  // what stood behind the place
  if (offset > 0) {
    if (offset < length / 2)  // only the shorter part is copied
      list_.Update(index, [&](Paragraph& whole) {
        std::unique_ptr<AtsuPara> earlier = whole.Edited().SplitBefore(offset);
        later = std::exchange(whole.edited, std::move(earlier));
      });
    Edit(index++, [&](AtsuPara& paragraph) {
      if (!later) later = paragraph.Split(offset);
      insert(paragraph, text.view.substr(0, mark + 1), offset);
    });
    added.view.remove_prefix(mark + 1);
  }
  Division division(*this, added, style, alignment);
  list_.InsertAll(index, division.Marks(), [&] { return division.Next(); });
  index += division.Marks();
  if (length == 0) {
    list_.Update(index, [&](Paragraph& last) {
      ForgetWidth(last.width);
      last = division.Next();
    });
  } else if (offset == 0) {
    if (!division.Rest().empty()) Edit(index, [&](AtsuPara& paragraph) { insert(paragraph, division.Rest(), 0); });
  } else {
    insert(*later, division.Rest(), 0);
    Paragraph last;
    last.length = later->GetTextLength();
    last.style = later->GetRunStyle(0).style;
    last.alignment = alignment;
    last.edited = std::move(later);
    Guess(last);
    last.state = kChanged;
    list_.Insert(index, std::move(last));
  }
}

// ---- Styles ----

TextLayout::Run Paragraphs::RunAt(uint32_t offset, bool preferPrevious) const {
  const Place place = AtOffset(offset);
  const Paragraph& paragraph = list_[place.index];
  if (paragraph.source) return {{place.start, paragraph.length}, paragraph.style};
  TextLayout::Run run = Written(paragraph).GetRunStyle(offset - place.start, preferPrevious);
  run.range.start += place.start;
  return run;
}

void Paragraphs::ApplyStyle(const StyleSetter& setter, uint32_t start, uint32_t end) {
  for (Place place = AtOffset(start); place.index < Count() && place.start <= end; ++place.index) {
    const Paragraph& paragraph = list_[place.index];
    const uint32_t length = paragraph.length, from = std::max(start, place.start) - place.start;
    const uint32_t to = std::min(end - place.start, length);
    if (paragraph.source && from == 0 && to == length) {
      list_.Update(place.index, [&](Paragraph& whole) {
        const TextStyle before = whole.style;
        setter.Apply(whole.style);
        for (AtsuPara* shown : {whole.edited.get(), whole.bullets.get()})
          if (shown) shown->ApplyStyleChange(&setter, 0, -1);
        if (!HaveSameShapes(before, whole.style)) Changed(whole);
      });
    } else if (from < to || length == 0) {
      Edit(place.index, [&](AtsuPara& edited) {
        edited.ApplyStyleChange(&setter, static_cast<int32_t>(from), static_cast<int32_t>(to));
      });
    }
    place.start += length;
  }
}

void Paragraphs::SetAlignment(size_t index, std::optional<TextFlush> alignment) {
  list_.Update(index, [&](Paragraph& paragraph) {
    paragraph.alignment = alignment;
    for (AtsuPara* shown : {paragraph.edited.get(), paragraph.bullets.get()})
      if (shown) shown->SetAlignment(alignment);
  });
}

// ---- Heights ----

int32_t Paragraphs::Widest() {
  if (!std::exchange(isWidestGone_, false)) return widest_;
  const int32_t most = std::exchange(widest_, 0);
  for (size_t i = 0; i < Count() && widest_ < most; ++i) widest_ = std::max(widest_, list_[i].width);
  return widest_;
}

void Paragraphs::SetWidth(size_t index, int32_t width) {
  list_.Update(index, [&](Paragraph& paragraph) {
    if (width < paragraph.width) ForgetWidth(paragraph.width);
    paragraph.width = width;
  });
  widest_ = std::max(widest_, width);
}

void Paragraphs::SetLook(const Look& look) {
  if (look == look_) return;
  look_ = look;
  widest_ = 0;
  for (size_t i = 0; i < Count(); ++i)
    list_.Update(i, [&](Paragraph& paragraph) {
      paragraph.bullets = nullptr;
      Guess(paragraph);
    });
}

AtsuPara& Paragraphs::LayOut(size_t index) {
  const Paragraph& known = list_[index];
  if (known.state == kExact && known.use == kJustUsed) return look_.showsBullets ? *known.bullets : *known.edited;
  AtsuPara* shown = nullptr;
  list_.Update(index, [&](Paragraph& paragraph) {
    shown = &paragraph.Edited();
    if (look_.showsBullets) {
      if (!paragraph.bullets) {
        paragraph.bullets = std::make_unique<AtsuPara>();
        paragraph.bullets->Merge(*shown);
        paragraph.bullets->TempSwitchPassword(true);
      }
      shown = paragraph.bullets.get();
    }
    shown->SetMargins(look_.leftMargin, look_.topMargin);
    shown->SetWrapWidth(look_.wrapWidth);
    shown->SetAlignment(paragraph.alignment);
    if (paragraph.length <= kLaidOutAtOnce) shown->RecalculateLineBreaks();
    paragraph.lines = shown->EstimateLineCount();
    paragraph.height = shown->EstimateHeight();
    paragraph.state = shown->IsLaidOut() ? kExact : kPartly;
    paragraph.use = kJustUsed;
  });
  return *shown;
}

size_t Paragraphs::NextToLayOut(bool changed) const {
  return list_.Find([&](const Totals& upTo) { return (changed ? upTo.changed : upTo.open) > 0; }).index;
}

void Paragraphs::LayOutMore(size_t index) {
  constexpr uint32_t kSome = 5000;
  const bool isNew = list_[index].use == kNotShaped;
  LayOut(index).LayOutMore(kSome);
  LayOut(index);  // takes the height
  if (isNew && list_[index].state == kExact) list_.Update(index, Release);
}

void Paragraphs::Release(Paragraph& paragraph) {
  paragraph.use = kNotShaped;
  paragraph.bullets = nullptr;
  if (paragraph.source && paragraph.role != kShowsComposed)
    paragraph.edited = nullptr;
  else
    paragraph.edited->ReleaseShapes();
}

void Paragraphs::ReleaseUnused() {
  if (list_.total().shaped < kMostShaped) return;
  for (int64_t kept = 0;;) {
    const List::Place place = list_.Find([&](const Totals& upTo) { return upTo.shaped > kept; });
    if (place.index == Count()) break;
    list_.Update(place.index, [&](Paragraph& paragraph) {
      if (paragraph.use == kJustUsed) {
        paragraph.use = kShaped;
        kept += paragraph.Sums().shaped;
      } else {
        Release(paragraph);
      }
    });
  }
}
}  // namespace qz
