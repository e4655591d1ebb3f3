/*
 * Paints a list one row at a time. For each wanted part of a row it lays the background, then the
 * triangle, check box, picture and text, and the borders of the whole row come last. Geometry,
 * colours of the look and the presence of handlers are settled before a cell is begun. The
 * application's handlers run in the middle of this and may empty or close the list, so closing is
 * asked about between the steps and entries are looked up anew in each step. A row that is
 * finished leaves the Graphics in the state in which it came.
 */
#include "listbox/CellPainter.h"

#include <algorithm>

#include "controls/DisclosureTriangle.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/fonts.h"
#include "graphics/runPicture.h"
#include "listbox/BoundRows.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"
#include "strings/TextEncodingUtil.h"
#include "strings/fields.h"
#include "strings/numberformat.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int32_t kBehindText = 5;    // free at the right of a cell
// It also decides about the ellipsis of a number: a whole part that would start further left than
// this counts as cut off.
constexpr int32_t kLeastOffset = -4;  // of a text that is too wide for its cell
// Leaves room in 32 bits for adding the cell's left edge to an extreme alignment offset.
constexpr int32_t kMostOffset = 1 << 29;

Rect ToRect(const CellArea& area) {
  return {ToCoordinate(area.top), ToCoordinate(area.left), ToCoordinate(area.bottom), ToCoordinate(area.right)};
}

// Of a very long one only as much as could ever fit: measuring takes its time.
string FirstLine(const string& text, int64_t width) {
  // The search below goes byte by byte, so a text in an encoding of long characters is turned into
  // UTF-8 first.
  const string read = HasLongCharacters(text.Encoding()) ? text.GetUTF8String() : text;
  constexpr int64_t kBytesOfPoint = 8, kAlways = 1000;
  // A width of 166 points allows 1328 bytes, one of 100 the least of 1000. That least also keeps a
  // negative width from becoming a huge unsigned number.
  const auto most = static_cast<size_t>(std::max(width * kBytesOfPoint, kAlways));
  // Without a line end the search gives npos, and the minimum turns that into the limit. In "x\ry"
  // the end is 1, which leaves "x".
  const size_t end = std::min(read.Bytes().substr(0, most).find_first_of("\r\n"), most);
  return end >= read.Length() ? read : left(read, static_cast<int>(end));
}

template <class Event>
bool Handles(RuntimeObject* list, Event event) {
  return (HooksOf(list).*event).HandlerOf(list);
}

// Asks for the second of four answers alone. It may stay empty, and then DrawText takes each
// number as whole.
string DecimalSeparator() {
  string separator;
  GetDigitSeparators(nullptr, &separator, nullptr, nullptr);
  return separator;
}
}  // namespace

// The members are set in the order of their declaration, and limits_ reads content_, so content_
// has to stay declared before it. With whole rows the limits open above and below but not at the
// sides.
RuntimeListbox::Painter::Painter(RuntimeListbox& list, bool hasWholeRows)
    : list_(list),
      content_(list.GetContentRect()),
      limits_{hasWholeRows ? int16_t{INT16_MIN} : content_.top, content_.left,
              hasWholeRows ? int16_t{INT16_MAX} : content_.bottom, content_.right},
      firstRow_(list.GetScrollRow()),
      height_(std::min<int32_t>(list.GetRowHeight(), INT16_MAX)),
      columns_(list.GetColumns(), list.ScrollX(), list.ContentWidth()),
      paintsBackgrounds_(Handles(&list.owner_->control.object, &CommonListboxEvents::CellBackgroundPaint)),
      paintsTexts_(Handles(&list.owner_->control.object, &CommonListboxEvents::CellTextPaint)),
      decimal_(DecimalSeparator()) {
  // The destructor takes this back. Copying is deleted, so the count can't go wrong by a copy.
  ++list_.painters_;
}

int32_t RuntimeListbox::Painter::EndOfRows() const {
  // Rounds up, so that a row cut off at the bottom counts: 100 points hold five rows of 20, and
  // four of 30. The sum is made in 64 bits because the first row may be near INT32_MAX.
  const int64_t end = int64_t{firstRow_} + (content_.bottom - content_.top + height_ - 1) / height_;
  return static_cast<int32_t>(std::min<int64_t>(end, INT32_MAX));
}

uint8_t RuntimeListbox::Painter::LookOf(int32_t row) const {
  const bool isSelected = list_.Selected().Has(row);
  // Set for selected rows alone, so kHasKeys implies kSelected. A selected row of an enabled list
  // gives 7 with the keys and 5 without them.
  const bool hasKeys = isSelected && list_.IsActive() && list_.HasKeys();
  return static_cast<uint8_t>(isSelected * kSelected | hasKeys * kHasKeys | list_.IsEnabled() * kEnabled);
}

void RuntimeListbox::Painter::Clip(Graphics& graphics, const Rect& rect) const {
  graphics.ClipRect(SectRect(rect, limits_));
}

bool RuntimeListbox::Painter::DrawRow(Graphics& graphics, int32_t row, const ColumnEdges::Parts& parts) {
  // Rows below the last one are drawn too, as empty ones, and have nothing to ask a provider for.
  const auto rows = row < list_.GetRowCount() ? list_.bound_ : nullptr;
  const std::optional<BoundRow> bound = rows ? std::optional<BoundRow>(std::in_place, *rows, row) : std::nullopt;
  if (list_.IsClosing()) return false;
  const DrawingState before = graphics.State();
  graphics.TextFont(list_.owner_->font.getFont());
  const DrawingState usual = graphics.State();  // for the application, which may leave another one
  const uint8_t look = LookOf(row);
  const int32_t top = TopOf(row);
  // Scrolled to -50, the first column begins 50 points inside the content. No part covers that
  // strip, so it is filled here.
  if (columns_.edges[0] > 0) {  // it is scrolled beyond its left edge
    Clip(graphics, limits_);
    graphics.RGBForeColor(ToRGBColor(theme::kField));
    graphics.FillRect(ToRect({top, content_.left, top + height_, content_.left + columns_.edges[0]}));
  }
  for (int part = 0; part <= ColumnEdges::kRest; ++part) {
    if (!parts[part]) continue;
    const auto [left, right] = columns_.Of(part);
    Cell cell{row, part, {top, content_.left + left, top + height_, content_.left + right}, {}, look};
    cell.seen = SectRect(ToRect(cell.area), limits_);
    // A cell out of sight costs nothing more, and the handlers are not asked about it.
    if (EmptyRect(cell.seen)) continue;
    if (bound && *bound && part != ColumnEdges::kRest) cell.bound = bound->Field(part);
    if (list_.IsClosing()) return false;
    Clip(graphics, cell.seen);
    if (paintsBackgrounds_ || paintsTexts_) graphics.SetState(usual);
    DrawBackground(graphics, cell);
    if (list_.IsClosing()) return false;
    // The count is asked for again, since the background's handler may have removed the row.
    if (part != ColumnEdges::kRest && row < list_.GetRowCount()) DrawContent(graphics, cell);
    if (list_.IsClosing()) return false;
  }
  // A border may reach over the edge into the neighbouring cell, so it needs the wide clip and has
  // to follow all backgrounds.
  Clip(graphics, limits_);
  DrawBorders(graphics, row, parts);
  graphics.SetState(before);
  return true;
}

// ---- Backgrounds ----

void RuntimeListbox::Painter::DrawBackground(Graphics& graphics, const Cell& cell) const {
  auto fill = [&] {
    graphics.RGBForeColor(ToRGBColor(!(cell.look & kSelected) ? theme::kField
                                     : (cell.look & kHasKeys) ? theme::kAccent
                                                              : theme::kDimSelection));
    graphics.FillRect(cell.seen);
  };
  fill();
  if (!paintsBackgrounds_ || cell.column == ColumnEdges::kRest) return;
  const DrawingState before = graphics.State();
  graphics.RGBForeColor({});
  bool isPainted = false;
  LendGraphics(graphics, ToRect(cell.area), [&](RuntimeObject* lent) {
    // A handler that raises an exception counts as one that has not painted.
    const auto asked = list_.Fire(&CommonListboxEvents::CellBackgroundPaint, lent, cell.row, cell.column);
    isPainted = !asked.raised && asked.result;
  });
  graphics.SetState(before);
  // This covers what the handler drew. In a row that isn't selected its drawing stays, even if it
  // answered false.
  if (!isPainted && (cell.look & kSelected)) fill();  // what is selected has to be seen
}

// ---- What a cell holds ----

void RuntimeListbox::Painter::DrawContent(Graphics& graphics, const Cell& cell) const {
  const CellParts parts = list_.GetParts(cell.row, cell.column, cell.area);
  const CellEntry* entry = list_.FindCell(cell.row, cell.column);
  const bool isOnAccent = cell.look & kHasKeys;
  // GetParts gives a triangle only where the row has an entry, so the result of FindEntry can be
  // used unchecked.
  if (parts.triangle)
    list_.Triangle().drawTriangle(graphics, *parts.triangle, list_.FindEntry(cell.row)->state, isOnAccent);
  if (parts.checkBox && graphics.BeginDrawing()) {
    // The check box is drawn past the Graphics, which would otherwise have applied its origin.
    const auto origin = graphics.State().origin;
    const bool isPressed = list_.pressed_ == Pressed{list_.RowId(cell.row), cell.column};
    DrawThemeCheckBox(OffsetRect(*parts.checkBox, -origin.h, -origin.v), {}, entry && entry->checked,
                      {.pressed = isPressed, .enabled = (cell.look & kEnabled) != 0, .onAccent = isOnAccent});
  }
  if (parts.picture) {
    const PictureContents picture = ContentsOf(entry->picture.get());
    // Plain pixels are used as they are; a picture with objects, or without pixels, is flattened
    // to its size first.
    DrawableRef drawn = picture.pixels && !picture.objects
                            ? DrawableRef(picture.pixels)
                            : Flatten(entry->picture.get(), picture.width, picture.height);
    if (drawn)
      graphics.StretchFromOffscreen(*parts.picture, *drawn.get(),
                                    {0, 0, ToCoordinate(picture.height), ToCoordinate(picture.width)}, true);
  }
  if ((entry || cell.bound) && !list_.IsEdited(cell.row, cell.column)) DrawText(graphics, cell, parts.text);
}

void RuntimeListbox::Painter::DrawText(Graphics& graphics, const Cell& cell, const CellArea& place) const {
  const CellEntry* entry = list_.FindCell(cell.row, cell.column);
  // The list's own entry goes before the provider's text.
  const string text = FirstLine(entry ? entry->text : cell.bound.value_or(string()), int64_t{place.right} - place.left);
  if (text.empty() && !paintsTexts_) return;
  graphics.TextSize(list_.GetCellFontSize(cell.row, cell.column));
  graphics.TextFace(static_cast<uint8_t>((entry ? entry->style : 0) | getMacStyle(list_.owner_->font.getFont())));
  graphics.RGBForeColor(ToRGBColor((cell.look & kHasKeys)   ? theme::kAccentText
                                   : (cell.look & kEnabled) ? theme::kText
                                                            : theme::kDimText));

  const alignmentOptions alignment = list_.GetCellAlignment(cell.row, cell.column);
  const int32_t offset = list_.GetCellAlignmentOffset(cell.row, cell.column);
  bool hasEllipsis = true;
  // Called again after the handler, because widths depend on the font. With 76 points of room, a
  // text of 30 starts at 23 if centred and at 46 if right.
  auto findStart = [&] {
    const int64_t room = int64_t{place.right} - place.left - kBehindText;
    int64_t start = offset;
    if (alignment == alignmentOptions::kCenter) start += (room - graphics.StringWidth(text)) / 2;
    if (alignment == alignmentOptions::kRight) start += room - graphics.StringWidth(text);
    if (alignment == alignmentOptions::kDecimal) {
      // The whole part ends where the room does, moved by the offset; the fraction runs on behind
      // it. With 76 points of room, an offset of -30 and a whole part of 60 the start is -14, so
      // it becomes -4 and an ellipsis shows.
      const size_t whole = decimal_.empty() ? std::string_view::npos : text.Bytes().find(decimal_.Bytes());
      const bool isWhole = whole == std::string_view::npos;
      const int32_t width = graphics.StringWidth(isWhole ? text : left(text, static_cast<int>(whole)));
      start += room - width;
      hasEllipsis = isWhole || start < kLeastOffset;
    }
    return static_cast<int32_t>(std::clamp<int64_t>(start, kLeastOffset, kMostOffset));
  };
  auto findBaseline = [&] { return (place.bottom - place.top - graphics.FontHeight()) / 2 + graphics.FontAscent(); };
  int32_t x = findStart(), y = findBaseline();
  if (paintsTexts_) {
    bool isPainted = false;
    LendGraphics(graphics, ToRect(place), [&](RuntimeObject* lent) {
      const auto asked = list_.Fire(&CommonListboxEvents::CellTextPaint, lent, cell.row, cell.column, x, y);
      isPainted = !asked.raised && asked.result;
    });
    // From here on the entry must not be used, as the handler may have removed it; the text,
    // alignment and offset were taken before.
    if (isPainted || list_.IsClosing()) return;
    x = findStart(), y = findBaseline();  // the handler may have chosen another font, or only another colour
  }
  const int32_t room = place.right - place.left - x;
  if (hasEllipsis) return graphics.DrawConstrainedString(text, place.left + x, place.top + y, room, "...");
  graphics.DrawString(graphics.FittingStart(text, room), place.left + x, place.top + y);
}
}  // namespace qz
