// Types, the best first: "utxt" the text in UTF-16, "TEXT" in the field's own encoding, "ustl" and "styl" its styles
// (StyleData.h). "MTv2" has the number of the text that a drag comes from.
#include "platform/ByteOrder.h"
#include "qzruntime/strings/lineendings.h"
#include "text/UserEdit.h"

namespace qz {
namespace {
constexpr OSType kWideText = "utxt"_type, kPlainText = "TEXT"_type, kRuns = "ustl"_type, kOldStyles = "styl"_type,
                 kSource = "MTv2"_type;
}

// ---- Out ----

Scrap UserEdit::GetSelection(bool styled, bool isDragged) const {
  Scrap scrap;
  if (!HasSelection()) return scrap;
  const uint32_t start = SelStart(), count = SelEnd() - start;
  // Both conversions below share this one copy and hold no reference to the field, so they give
  // the text as it was here even if it has changed by the time they run.
  const auto text = std::make_shared<const std::u16string>(GetUnicodeText(start, count));
  auto inEncoding = [&](uint32_t encoding) {
    return [text, encoding] { return std::string(ConvertUnicodeToString(*text, encoding).Bytes()); };
  };
  scrap.Put(kWideText, inEncoding(kUTF16));
  scrap.Put(kPlainText, inEncoding(TextEncoding()));
  if (isDragged) scrap.Put(kSource, Number());
  if (!styled) return scrap;
  if (std::string runs = GetUStyl(start, count); !runs.empty()) scrap.Put(kRuns, std::move(runs));
  if (std::string styles = GetTEStyl(start, count); !styles.empty()) scrap.Put(kOldStyles, std::move(styles));
  return scrap;
}

void UserEdit::Copy(bool styled) const {
  if (HasSelection()) SetScrap(GetSelection(styled));
}

std::string UserEdit::Number() const {
  std::string number(4, '\0');
  StoreBig<int32_t>(number.data(), handle_.Number());
  return number;
}

// ---- In ----

namespace {
string OnOneLine(const string& text) {
  std::u16string units(ConvertStringToUnicode(text.Bytes(), text.Encoding()).view);
  // With nothing but line ends find_last_not_of gives npos, and npos + 1 is 0, so the whole text
  // goes.
  units.erase(units.find_last_not_of(u"\r\n") + 1);
  size_t length = 0;
  for (size_t i = 0; i < units.size(); ++i) {
    const bool isEnd = units[i] == '\r' || units[i] == '\n';
    // Steps over the CR of a pair, so that CR LF gives one space while two CRs give two. The text
    // shrinks in place, as length never gets ahead of i.
    if (units.compare(i, 2, u"\r\n") == 0) ++i;
    units[length++] = isEnd ? u' ' : units[i];
  }
  units.resize(length);
  return ConvertUnicodeToString(units, kUTF16);
}
}  // namespace

string UserEdit::TextOf(const Scrap& scrap) {
  const std::string wide = scrap.Get(kWideText);
  if (wide.empty()) UpdateSelTextEncoding();
  const string text = wide.empty() ? RawInputDataToString(scrap.Get(kPlainText)) : string(wide, kUTF16);
  if (isOneLine_) return OnOneLine(text);
  const char mark = static_cast<char>(ParagraphMark());
  // A text without a line end has no mark yet, and what comes in keeps its own.
  if (!mark) return text;
  return string::Adopt(RuntimeReplaceLineEndings(text.storage(), string(std::string_view(&mark, 1), kASCII).storage()));
}

void UserEdit::ApplyStyles(const Scrap& scrap, uint32_t start, uint32_t end) {
  const auto from = static_cast<int32_t>(start), to = static_cast<int32_t>(end);
  // The old styles count only where there are no runs; the two are never applied together.
  if (const std::string runs = scrap.Get(kRuns); !runs.empty())
    ApplyUStyl(runs, from, to);
  else if (const std::string styles = scrap.Get(kOldStyles); !styles.empty())
    ApplyTEStyl(styles, from, to);
}

bool UserEdit::Paste(bool styled, const Scrap& scrap) {
  if (IsReadOnly()) return false;
  const string text = TextOf(scrap);
  if (text.empty()) return false;
  // True although nothing went in: the answer tells that there was a text to paste, not that it
  // was allowed.
  if (!MayInsert(text)) return true;
  const Step step(*this);
  // Kept from before the insertion, which leaves the caret behind the new text: from here to
  // SelStart() is then what the styles belong to.
  const uint32_t place = SelStart();
  InsertString(text);
  if (styled) ApplyStyles(scrap, place, SelStart());
  MakeCharPosVisible(SelStart());
  return true;
}

void UserEdit::PasteAt(int32_t x, int32_t y, bool styled, const Scrap& scrap) {
  const Step step(*this);
  const uint32_t place = FindHit(x, y).offset;
  SetSelection(place, place);
  Paste(styled, scrap);
}

// ---- Drags ----

void UserEdit::HandleDragTrack(int32_t x, int32_t y, const Scrap& dragged) {
  const uint32_t place = FindHit(x, y).offset;
  const bool isOnItself = place >= SelStart() && place <= SelEnd() && dragged.Get(kSource) == Number();
  ShowDropCaret(isOnItself ? std::nullopt : std::optional(place));
}

bool UserEdit::HandleDragDrop(int32_t x, int32_t y, const Scrap& dragged, bool copies, bool styled) {
  CancelDragDrop();
  uint32_t place = FindHit(x, y).offset;
  const bool isFromHere = dragged.Get(kSource) == Number();
  const uint32_t start = SelStart(), count = SelEnd() - start;
  // Both ends of the selection count as on itself, for a copy as well. Nobody is asked and no step
  // begins.
  if (isFromHere && place >= start && place <= start + count) return true;
  const string text = TextOf(dragged);
  if (text.empty()) return false;
  // Whatever has happened to the selection meanwhile, only what was dragged may go.
  const bool moves = isFromHere && !copies && GetSelection(false).Get(kWideText) == dragged.Get(kWideText);
  // A copy takes nothing away, so its count is 0. The place is still that in the text before
  // anything is removed.
  if (!IsChangeAllowed(start, moves ? count : 0, place, text, true)) return true;

  const Step step(*this);
  if (moves) {
    DeleteText(start, count);
    // What was removed lay before the place: moving "cd" in "abcdef" from 2 to 6 inserts at 4.
    // Places within the selection have returned above.
    if (place > start) place -= count;
  }
  const uint32_t length = GetTextLength();
  ReplaceText(place, 0, text);
  // The new text's length is what the field has grown by, so it is counted in the field's units
  // whatever encoding the text came in.
  SetSelection(place, place + GetTextLength() - length);
  if (styled) ApplyStyles(dragged, SelStart(), SelEnd());
  return true;
}
}  // namespace qz
