// Styles and layouts for callers outside the library: attributes by number over TextStyle and TextLayout.
#include "qzruntime/text/atsuText.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>

#include "graphics/Graphics.h"
#include "graphics/KovaCoreGraphics.h"
#include "graphics/fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextLayout.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"
#include "text/atsuFonts.h"

namespace qz {
namespace {
// Stores what callers set on styles and layouts as bytes by tag, and interprets them when text is
// measured or drawn. Layouts share the attributes of their styles, so later changes to a style
// reach them, but the text object sees these only after Prepare, which has to come before
// measuring and drawing. To fill a box, BreakLines finds the lines and their heights, then
// DrawLine stretches, aligns and, if need be, turns one line at a time. Offsets from callers pass
// through Within to become the layout's own. The last functions draw into a given port and turn
// bytes into UTF-16.
constexpr int32_t kNotSet = -8801;  // no caller ever sees this one
// Up to here a tag must be in the tables below. Higher ones are the callers' to use, with values
// of whatever size.
constexpr uint32_t kLastOwnTag = 65535;
// 1.0 as a fraction with 30 bits behind the point.
constexpr int32_t kFractOne = 1 << 30;
constexpr int32_t kDownwards = -90 * 65536;  // the rotation of a line that runs from the top down

struct KnownTag {
  uint32_t tag;
  // The exact number of bytes that a value must have.
  size_t size;
};
constexpr KnownTag kStyleTags[] = {
    {kATSUBoldTag, 1},           {kATSUItalicTag, 1},        {kATSUUnderlineTag, 1},
    {kATSUCondensedTag, 1},      {kATSUExtendedTag, 1},      {kATSUFontTag, 4},
    {kATSUSizeTag, 4},           {kATSUColorTag, 6},         {kATSUVerticalCharacterTag, 2},
    {kATSUHangingInhibitTag, 4}, {kATSUBaselineClassTag, 4}, {kATSUPriorityJustificationTag, 80},
    {kATSUNoCaretAngleTag, 1}};
constexpr KnownTag kLineTags[] = {
    {kATSULineWidthTag, 4},   {kATSULineRotationTag, 4},      {kATSULineDirectionTag, 1},
    {kATSULineFlushTag, 4},   {kATSULineJustificationTag, 4}, {kATSULineBaselinesTag, 128},
    {kATSULineOptionsTag, 4}, {kATSULineAscentTag, 4},        {kATSULineDescentTag, 4}};

class Attributes {
 public:
  // Checks for a missing value, then the tag, then the size, and stores nothing if one of them
  // fails. The bytes are copied, so the caller's value may go away afterwards.
  int32_t Set(std::span<const KnownTag> known, uint32_t tag, const void* value, size_t size) {
    if (!value) return kATSUParameterError;
    const auto found = std::find_if(known.begin(), known.end(), [&](const KnownTag& one) { return one.tag == tag; });
    if (found == known.end() && tag <= kLastOwnTag) return kATSUInvalidTag;
    if (found != known.end() && found->size != size) return kATSUInvalidSize;
    values_[tag].assign(static_cast<const char*>(value), size);
    return 0;
  }
  // Whether the tag is set is checked before value is, so an unset tag gives kNotSet even with a
  // null pointer. On failure value isn't touched. The room is an upper limit: a smaller value
  // fills just the first bytes.
  int32_t Get(uint32_t tag, size_t room, void* value) const {
    const auto found = values_.find(tag);
    if (found == values_.end()) return kNotSet;
    if (!value) return kATSUParameterError;
    if (found->second.size() > room) return kATSUInvalidSize;
    memcpy(value, found->second.data(), found->second.size());
    return 0;
  }
  // Get overwrites the default only when it succeeds, so the default also stands in for a stored
  // value that is too large for the type.
  template <class Value>
  Value Or(uint32_t tag, Value value) const {
    Get(tag, sizeof value, &value);
    return value;
  }
  void Clear() { values_.clear(); }

 private:
  std::map<uint32_t, std::string> values_;
};

constexpr struct {
  uint8_t face;
  uint32_t tag;
} kFaces[] = {{kBold, kATSUBoldTag},
              {kItalic, kATSUItalicTag},
              {kUnderline, kATSUUnderlineTag},
              {kCondense, kATSUCondensedTag},
              {kExtend, kATSUExtendedTag}};

uint8_t FaceOf(const Attributes& style) {
  uint8_t face = 0;
  for (const auto& one : kFaces)
    if (style.Or<uint8_t>(one.tag, 0)) face |= one.face;
  return face;
}

TextStyle ToTextStyle(const Attributes& attributes) {
  const auto font = attributes.Or<uint32_t>(kATSUFontTag, 0);
  TextStyle style;
  style.font = FamilyOfFontID(font);
  // The faces switched on by tags are joined with those that the font number brings along: a
  // number for a bold face with the italic tag on gives both.
  style.face = FaceOf(attributes) | FaceOfFontID(font);
  // A size that is unset, 0 or negative leaves the usual one of TextStyle.
  if (const auto size = attributes.Or<int32_t>(kATSUSizeTag, 0); size > 0) style.size = size;
  style.color = attributes.Or(kATSUColorTag, style.color);
  return style;
}

// To callers an unset tag is a success that leaves their value alone, so they have to put a
// default there beforehand.
constexpr int32_t Status(int32_t status) { return status == kNotSet ? 0 : status; }
// Rounds to the nearest point, with halves going up: 2.5 becomes 3 and -2.5 becomes -2.
int16_t WholePoints(Fixed fixed) { return ToCoordinate((fixed + IntToFixed(1) / 2) >> 16); }
// Fixed holds more than 32 bits here; what doesn't fit ends at the limit instead of wrapping
// around.
int32_t ToInt32(Fixed fixed) { return static_cast<int32_t>(std::clamp<Fixed>(fixed, INT32_MIN, INT32_MAX)); }

bool IsBlank(char16_t unit) { return unit == ' ' || unit == '\t' || unit == '\r' || unit == '\n' || unit == 0x3000; }
// Whether a character stands upright in a line that runs down. Brackets and dashes lie; those beyond U+FFFF go by their
// first half.
bool StandsUpright(char16_t unit) {
  auto isIn = [&](char16_t from, char16_t to) { return unit >= from && unit <= to; };
  // These come first because they lie within the wide ranges below: 0x3008, for one, is inside
  // 0x2E80 to 0xA4CF.
  if (isIn(0x3008, 0x3011) || isIn(0x3014, 0x301F) || unit == 0x30FC || isIn(0xFF08, 0xFF09)) return false;
  // 0xD840 to 0xD87F are the first halves of U+20000 to U+2FFFF.
  return isIn(0x2E80, 0xA4CF) || isIn(0xAC00, 0xD7A3) || isIn(0xD840, 0xD87F) || isIn(0xF900, 0xFAFF) ||
         isIn(0xFE30, 0xFE4F) || isIn(0xFF00, 0xFFE6);
}
bool IsCommaOrStop(char16_t unit) { return unit == 0x3001 || unit == 0x3002 || unit == 0xFF0C || unit == 0xFF0E; }

// Outside, offsets are those of the whole text; here they begin with the layout's own.
struct Layout {
  struct Line {
    TextRange range;
    uint32_t shown;  // its length without the blanks at its end
    Fixed ascent, descent;
  };

  TextLayout text;
  uint32_t start = 0;  // in the whole text
  Attributes controls;
  // The entry at 0 must exist: the lookups step back from upper_bound and would otherwise leave
  // the map.
  std::map<uint32_t, std::shared_ptr<Attributes>> styles;  // by where they begin; the first one at 0
  // By the offset at which a line begins. An entry where no line begins has no effect on drawing.
  std::map<uint32_t, Attributes> lineControls;
  // As BreakLines last found them; cloning whole lines relies on them.
  std::set<uint32_t> breaks;  // where lines begin, but the first

  // Line controls and breaks refer to offsets in the old text, so they go. The controls of the
  // whole layout stay.
  void SetWhole(std::u16string_view units, std::shared_ptr<Attributes> style) {
    text.SetText(units);
    start = 0;
    styles = {{0, std::move(style)}};
    lineControls.clear();
    breaks.clear();
  }
  uint32_t Length() const { return static_cast<uint32_t>(text.Text().size()); }
  // Takes 64 bits so that callers can add offset and length without wrapping. For a layout of 5
  // units that starts at 10, offset 12 becomes 2, 3 becomes 0 and 40 becomes 5.
  uint32_t Within(int64_t offset) const {
    return static_cast<uint32_t>(std::clamp<int64_t>(offset - start, 0, Length()));
  }

  void SetStyle(uint32_t from, uint32_t to, std::shared_ptr<Attributes> style) {
    // An empty range changes nothing, except in an empty text, whose one style it replaces.
    if (from >= to && Length() > 0) return;
    // The style at the end of the range is kept before the runs there are erased, then put back
    // behind the new one. With A over ten units, setting B from 3 to 6 leaves A at 0, B at 3 and A
    // at 6.
    auto next = std::prev(styles.upper_bound(to))->second;
    styles.erase(styles.lower_bound(from), styles.upper_bound(to));
    styles[from] = std::move(style);
    if (to < Length()) styles[to] = std::move(next);
  }
  // Styles may have changed since the last time.
  void Prepare() {
    for (auto run = styles.begin(); run != styles.end(); ++run) {
      const uint32_t end = std::next(run) == styles.end() ? Length() : std::next(run)->first;
      text.SetRunStyle({run->first, end - run->first}, ToTextStyle(*run->second));
    }
  }

  template <class Value>
  Value LineControl(uint32_t line, uint32_t tag, Value otherwise) const {
    const auto found = lineControls.find(line);
    // Get returns 0 on success, so the layout's control is asked only if the line has none that
    // fits. If that fails too, otherwise comes back unchanged.
    if (found == lineControls.end() || found->second.Get(tag, sizeof otherwise, &otherwise))
      controls.Get(tag, sizeof otherwise, &otherwise);
    return otherwise;
  }

  std::vector<Line> BreakLines(Fixed width);
  void DrawLine(const Line& line, Fixed width, bool isLast, Fixed x, Fixed y, bool isDownwards);
};

// Fills breaks as well as the result. An empty text has no lines, and a line end at the very end
// of the text opens no further line.
std::vector<Layout::Line> Layout::BreakLines(Fixed width) {
  std::vector<Line> lines;
  const std::u16string& units = text.Text();
  breaks.clear();
  constexpr char16_t kLineEnds[] = u"\n\v\f\r\u0085\u2028\u2029";
  constexpr size_t kShortLine = 200;  // where a return comes soon and all before it fits, nobody looks beyond it
  for (uint32_t from = 0, to; from < units.size(); from = to) {
    std::u16string_view line = std::u16string_view(units).substr(from, kShortLine);
    size_t mark = line.find_first_of(kLineEnds);
    // With the mark at 0 the line is empty and needs no measuring. If no mark is near or the text
    // before it is too wide, BreakLine decides, and the search is repeated within its result, as a
    // mark may lie beyond the first 200 units.
    if (mark && (mark == line.npos || text.GetTypographicBounds({from, static_cast<uint32_t>(mark)}).after > width)) {
      to = text.BreakLine(from, width);
      line = std::u16string_view(units).substr(from, to - from);
      mark = line.find_first_of(kLineEnds);
    }
    // The mark belongs to the line it ends, and a return with a line feed counts as one: in
    // "ab\r\ncd" the mark is at 2 and the next line begins at 4.
    if (mark != line.npos)
      to = static_cast<uint32_t>(from + mark + (units.compare(from + mark, 2, u"\r\n") == 0 ? 2 : 1));
    if (from) breaks.insert(from);
    // Blanks at the end would otherwise count as width and push a centered or right-aligned line
    // to the left.
    uint32_t shown = to - from;
    while (shown > 0 && IsBlank(units[from + shown - 1])) --shown;
    // Measured with its blanks, so that a line holding just a return still has a height. Ascent or
    // descent set for the line or the layout takes precedence over the measured one.
    const TextBounds bounds = text.GetTypographicBounds({from, to - from});
    lines.push_back({{from, to - from},
                     shown,
                     LineControl(from, kATSULineAscentTag, ToInt32(bounds.ascent)),
                     LineControl(from, kATSULineDescentTag, ToInt32(bounds.descent))});
  }
  return lines;
}

// The room left over in the line is split in two: justification puts its share into the gaps
// between words, and flush moves the line by its share of what remains.
void Layout::DrawLine(const Line& line, Fixed width, bool isLast, Fixed x, Fixed y, bool isDownwards) {
  const uint32_t from = line.range.start, to = from + line.shown;
  // Kept from 0 to 1.0, so that no share exceeds the room there is.
  auto fraction = [&](uint32_t tag) { return std::clamp(LineControl(from, tag, 0), 0, kFractOne); };
  constexpr uint32_t kNotTheLast = 0x20;
  const bool isJustified = !(isLast && (LineControl(from, kATSULineOptionsTag, 0u) & kNotTheLast));
  // A line wider than the box has no room to share and starts at the left edge.
  Fixed free = std::max<Fixed>(width - text.GetTypographicBounds({from, line.shown}).after, 0);
  const Fixed stretch = isJustified ? free * fraction(kATSULineJustificationTag) / kFractOne : 0;

  // What is drawn at once: the whole line, or else its words, and characters that stand upright beside others.
  struct Part {
    TextRange range;
    bool isUpright;
    int gaps;  // before it
    Fixed left;
  };
  std::vector<Part> parts;
  const std::u16string& units = text.Text();
  int gaps = 0;
  // Without stretching or turning, one call draws the line as it is.
  if (!stretch && !isDownwards) {
    parts.push_back({line.range, false, 0, 0});
  } else {
    bool isInside = false;
    for (uint32_t at = from, next; at < to; at = next) {
      // Goes on by at least one unit, so that the loop ends, and not into the blanks at the end of
      // the line.
      next = std::clamp(text.StepOn(at, TextStep::kCluster), at + 1, to);
      const auto& style = *std::prev(styles.upper_bound(at))->second;
      const bool isUpright =
          isDownwards && StandsUpright(units[at]) && style.Or<uint16_t>(kATSUVerticalCharacterTag, 0) == 1;
      if (IsBlank(units[at])) {
        isInside = false;
      } else if (isInside && !isUpright && !parts.back().isUpright) {
        // The word grows until a blank or an upright character comes. An upright one is a part by
        // itself, since it is turned about its own center.
        parts.back().range.length = next - parts.back().range.start;
      } else {
        parts.push_back({{at, next - at}, isUpright, 0, 0});
        isInside = true;
      }
    }
    // Parts were gathered in the order of the text. Their places on the line can run the other way
    // in right-to-left text, so they are sorted by left edge before the gaps are counted.
    for (Part& part : parts)
      if (const auto spans = text.GetHighlightSpans(line.range, part.range); !spans.empty()) part.left = spans[0].left;
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.left < b.left; });
    Fixed right = 0;
    constexpr Fixed kNothing = IntToFixed(1) / 4;
    for (Part& part : parts) {
      // Gaps are found by distance, not by blanks: a part has one before it if it starts more than
      // a quarter point past the right edge of the previous part. Neighbors that touch, such as
      // upright characters in a row, are not pulled apart.
      if (&part != &parts[0] && part.left > right + kNothing) ++gaps;
      part.gaps = gaps;
      right = part.left + text.GetTypographicBounds(part.range).after;
    }
  }
  // A single word has no gaps to stretch, so its room stays available to flush. With 100 points
  // free, full justification and centering, a line with four gaps widens each by 25, and the part
  // after two gaps moves by 50. With no gaps, the line moves by 50 as a whole.
  if (gaps) free -= stretch;
  const Fixed flush = free * fraction(kATSULineFlushTag) / kFractOne;
  auto place = [&](const Part& part) { return flush + part.left + (gaps ? stretch * part.gaps / gaps : 0); };
  if (!isDownwards) {
    for (const Part& part : parts) text.DrawText(nullptr, part.range, x + place(part), y);
    return;
  }
  const Rect bounds = GetPortBounds(GetPort());
  const CGContext context = CreateCGContextForPort(GetPort());
  if (!context) return;
  auto points = [](Fixed fixed) { return static_cast<double>(fixed) / IntToFixed(1); };
  // The context counts upwards from the bottom and the port downwards from the top, hence the
  // height minus y. After the turn by -90 degrees, places along the line lead down the screen and
  // ascents point to the right.
  CGContextTranslateCTM(context.get(), points(x), bounds.bottom - bounds.top - points(y));
  CGContextRotateCTM(context.get(), -M_PI / 2);
  for (const Part& part : parts) {
    if (!part.isUpright) {
      text.DrawText(context.get(), part.range, place(part), 0);
      continue;
    }
    const TextBounds size = text.GetTypographicBounds(part.range);
    // The center of the character's box as seen from its place on the baseline. With width 12,
    // ascent 10 and descent 2 it is 6 along and 4 above. The character is turned back about that
    // point and drawn from -6, -4, so that it stays in the middle of the line; a comma is drawn
    // from 0, 2.
    const Fixed halfWidth = size.after / 2, halfHeight = (size.ascent - size.descent) / 2;
    // Puts the line's own coordinates back for the next part.
    CGContextSaveGState(context.get());
    CGContextTranslateCTM(context.get(), points(place(part) + halfWidth), points(halfHeight));
    CGContextRotateCTM(context.get(), M_PI / 2);
    const Fixed aside = IsCommaOrStop(units[part.range.start]) ? halfWidth : 0;  // into the upper right corner
    text.DrawText(context.get(), part.range, aside - halfWidth, aside - halfHeight);
    CGContextRestoreGState(context.get());
  }
}
}  // namespace
}  // namespace qz

struct atsuStyle {
  // Shared with the layouts that use the style, which keep the attributes when the style is
  // disposed of.
  std::shared_ptr<qz::Attributes> attributes = std::make_shared<qz::Attributes>();
};
struct atsuTextLayout : qz::Layout {};

namespace qz {
namespace {
int32_t Set(atsuStyle* style, uint32_t tag, const void* value, size_t size) {
  return style ? style->attributes->Set(kStyleTags, tag, value, size) : int32_t{kATSUParameterError};
}
int32_t Set(atsuTextLayout* layout, uint32_t tag, const void* value, size_t size) {
  return layout ? layout->controls.Set(kLineTags, tag, value, size) : int32_t{kATSUParameterError};
}
int32_t SetLine(atsuTextLayout* layout, uint32_t line, uint32_t tag, const void* value, size_t size) {
  if (!layout) return kATSUParameterError;
  // The entry is made even if the value is then refused. An empty one does no harm, as a tag
  // missing there is looked up in the layout.
  return layout->lineControls[layout->Within(line)].Set(kLineTags, tag, value, size);
}
}  // namespace

// ---- Styles ----

QZ_EXPORT atsuStyle* atsuNewStyle(void) { return new atsuStyle; }
QZ_EXPORT void atsuDisposeStyle(atsuStyle* style) { delete style; }

// This setter and those after it differ in the number of bytes they pass on, and the tag decides
// whether that fits: the bold tag takes the one byte from here but refuses the four of an int.
QZ_EXPORT int32_t atsuSetBooleanAttribute(atsuStyle* style, uint8_t value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetFixedAttribute(atsuStyle* style, int32_t value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetFractAttribute(atsuStyle* style, int32_t value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetIntAttribute(atsuStyle* style, int32_t value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetShortAttribute(atsuStyle* style, int16_t value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
// Stores the pointer itself, not what it points to. Where pointers have eight bytes, no known tag
// takes one, so this serves callers' own tags.
QZ_EXPORT int32_t atsuSetPtrAttribute(atsuStyle* style, void* value, uint32_t tag) {
  return Set(style, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetColor(atsuStyle* style, RGBColor color) {
  return Set(style, kATSUColorTag, &color, sizeof color);
}
QZ_EXPORT int32_t atsuSetBaselineClass(atsuStyle* style, uint32_t baselineClass) {
  return Set(style, kATSUBaselineClassTag, &baselineClass, sizeof baselineClass);
}
// Copies 80 bytes, which the record must have.
QZ_EXPORT int32_t atsuSetPriorityJustOverride(atsuStyle* style, const void* record) {
  return Set(style, kATSUPriorityJustificationTag, record, 80);
}

// An unset tag gives 0 and leaves value as it was.
QZ_EXPORT int32_t atsuGetOneAttribute(atsuStyle* style, uint32_t tag, uint32_t size, void* value) {
  return style ? Status(style->attributes->Get(tag, size, value)) : int32_t{kATSUParameterError};
}

// Replaces the former faces, since tags whose bit is missing are set to 0.
QZ_EXPORT int32_t atsuSetQDStyleBits(atsuStyle* style, uint8_t face) {
  if (!style) return kATSUParameterError;
  for (const auto& one : kFaces) atsuSetBooleanAttribute(style, (face & one.face) != 0, one.tag);
  return 0;
}
// Tells just the faces set by tags. Those that come with the font number are left out.
QZ_EXPORT int32_t atsuGetQDStyleBits(atsuStyle* style, uint8_t* face) {
  if (!style || !face) return kATSUParameterError;
  *face = FaceOf(*style->attributes);
  return 0;
}

// ---- Ports ----

QZ_EXPORT int32_t atsuSetPort(int32_t port, int16_t h, int16_t v) {
  Graphics* graphics = Handle<Graphics>::Find(port);
  // Leaves before the current port has changed.
  if (!graphics || !graphics->OwnerPane()) return kATSUParameterError;
  if (graphics->BeginDrawing())
    graphics->SelectFont();
  else
    SetPort(nullptr);  // what is hidden shows no text either
  MoveTo(h, v);
  return 0;
}
QZ_EXPORT void atsuGetPen(int16_t* h, int16_t* v) {
  const Point pen = GetPen();
  if (h) *h = pen.h;
  if (v) *v = pen.v;
}

QZ_EXPORT int32_t atsuSetStyleFromGrafPtr(atsuStyle* style, int32_t port, uint8_t clearFirst) {
  if (!style) return kATSUParameterError;
  // Port 0 stands for the current port as it is now. For another one the values come from its
  // drawing state, and it isn't made current.
  PortText text = GetPortText();
  RGBColor color = GetForeColor();
  if (port) {
    const Graphics* graphics = Handle<Graphics>::Find(port);
    if (!graphics) return kATSUParameterError;
    const DrawingState& state = graphics->State();
    text = {LookupFont(state.textFont), LookupFontSize(state.textFont, state.textSize), state.textFace};
    color = state.foreColor;
  }
  uint32_t font;
  int16_t intrinsic;
  // Before clearing, so that a failure leaves the style as it was.
  if (const int32_t status = atsuFONDtoFontID(text.font, text.face, &font, &intrinsic)) return status;
  if (clearFirst) style->attributes->Clear();
  constexpr int kUsualSize = 12;
  atsuSetIntAttribute(style, static_cast<int32_t>(font), kATSUFontTag);
  atsuSetFixedAttribute(style, (text.size > 0 ? text.size : kUsualSize) * 65536, kATSUSizeTag);
  // Faces already in the font number aren't set again as tags. For bold and underline, 5, in a
  // family with a bold face, the number carries 1 and just the underline bit, 4, is left;
  // ToTextStyle joins them again.
  atsuSetQDStyleBits(style, static_cast<uint8_t>(text.face & ~intrinsic));
  return atsuSetColor(style, color);
}

// ---- Layouts ----

QZ_EXPORT atsuTextLayout* atsuNewTextLayout(const uint16_t* text, uint32_t offset, uint32_t length, atsuStyle* style) {
  auto* layout = new atsuTextLayout;
  layout->start = offset;
  // The pointer is to the whole text, of which only the layout's part is read. Without a text the
  // layout stays empty.
  if (text) layout->text.SetText({reinterpret_cast<const char16_t*>(text) + offset, length});
  // A layout without a style gets empty attributes, because the lookups need an entry at 0.
  layout->styles[0] = style ? style->attributes : std::make_shared<Attributes>();
  return layout;
}
QZ_EXPORT void atsuDisposeTextLayout(atsuTextLayout* layout) { delete layout; }

QZ_EXPORT int32_t atsuSetRunStyle(atsuTextLayout* layout, uint32_t offset, uint32_t length, atsuStyle* style) {
  if (!layout || !style) return kATSUParameterError;
  // Added up in 64 bits, so a length of ~0u reaches to the end of the layout instead of wrapping.
  layout->SetStyle(layout->Within(offset), layout->Within(int64_t{offset} + length), style->attributes);
  return 0;
}
QZ_EXPORT void atsuGetTextLocation(atsuTextLayout* layout, uint32_t* offset, uint32_t* length) {
  if (offset) *offset = layout ? layout->start : 0;
  if (length) *length = layout ? layout->Length() : 0;
}

QZ_EXPORT int32_t atsuSetBooleanLayoutControl(atsuTextLayout* layout, uint8_t value, uint32_t tag) {
  return Set(layout, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetFixedLayoutControl(atsuTextLayout* layout, int32_t value, uint32_t tag) {
  return Set(layout, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetFractLayoutControl(atsuTextLayout* layout, int32_t value, uint32_t tag) {
  return Set(layout, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetShortLayoutControl(atsuTextLayout* layout, int16_t value, uint32_t tag) {
  return Set(layout, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetPtrLayoutControl(atsuTextLayout* layout, void* value, uint32_t tag) {
  return Set(layout, tag, &value, sizeof value);
}
// Copies 128 bytes, which the record must have.
QZ_EXPORT int32_t atsuSetLayoutBaselineValues(atsuTextLayout* layout, const void* record) {
  return Set(layout, kATSULineBaselinesTag, record, 128);
}
QZ_EXPORT int32_t atsuSetLayoutOptions(atsuTextLayout* layout, uint32_t options) {
  return Set(layout, kATSULineOptionsTag, &options, sizeof options);
}
QZ_EXPORT int32_t atsuSetLayoutLineSpan(atsuTextLayout* layout, int32_t ascent, int32_t descent) {
  const int32_t status = Set(layout, kATSULineAscentTag, &ascent, sizeof ascent);
  return status ? status : Set(layout, kATSULineDescentTag, &descent, sizeof descent);
}

// The offset counts in the whole text. In drawing, the control applies only if a line begins
// exactly there once the text is broken.
QZ_EXPORT int32_t atsuSetFixedLineControl(atsuTextLayout* layout, uint32_t lineStart, int32_t value, uint32_t tag) {
  return SetLine(layout, lineStart, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetFractLineControl(atsuTextLayout* layout, uint32_t lineStart, int32_t value, uint32_t tag) {
  return SetLine(layout, lineStart, tag, &value, sizeof value);
}
QZ_EXPORT int32_t atsuSetLineBaselineValues(atsuTextLayout* layout, uint32_t lineStart, const void* record) {
  return SetLine(layout, lineStart, kATSULineBaselinesTag, record, 128);
}
QZ_EXPORT int32_t atsuSetLineOptions(atsuTextLayout* layout, uint32_t lineStart, uint32_t options) {
  return SetLine(layout, lineStart, kATSULineOptionsTag, &options, sizeof options);
}
QZ_EXPORT int32_t atsuSetLineSpan(atsuTextLayout* layout, uint32_t lineStart, int32_t ascent, int32_t descent) {
  const int32_t status = SetLine(layout, lineStart, kATSULineAscentTag, &ascent, sizeof ascent);
  return status ? status : SetLine(layout, lineStart, kATSULineDescentTag, &descent, sizeof descent);
}

QZ_EXPORT int32_t atsuGetOneLayoutControl(atsuTextLayout* layout, uint32_t tag, uint32_t size, void* value) {
  return layout ? Status(layout->controls.Get(tag, size, value)) : int32_t{kATSUParameterError};
}
QZ_EXPORT int32_t atsuGetOneLineControl(atsuTextLayout* layout, uint32_t lineStart, uint32_t tag, uint32_t size,
                                        void* value) {
  if (!layout) return kATSUParameterError;
  const auto line = layout->lineControls.find(layout->Within(lineStart));
  const int32_t status = line == layout->lineControls.end() ? kNotSet : line->second.Get(tag, size, value);
  // Only an unset tag passes on to the layout. Other failures, such as too little room, go to the
  // caller.
  return status == kNotSet ? atsuGetOneLayoutControl(layout, tag, size, value) : status;
}
QZ_EXPORT int32_t atsuGetLayoutLineSpan(atsuTextLayout* layout, int32_t* ascent, int32_t* descent) {
  const int32_t status = atsuGetOneLayoutControl(layout, kATSULineAscentTag, sizeof *ascent, ascent);
  return status ? status : atsuGetOneLayoutControl(layout, kATSULineDescentTag, sizeof *descent, descent);
}
QZ_EXPORT int32_t atsuGetLineSpan(atsuTextLayout* layout, uint32_t lineStart, int32_t* ascent, int32_t* descent) {
  const int32_t status = atsuGetOneLineControl(layout, lineStart, kATSULineAscentTag, sizeof *ascent, ascent);
  return status ? status : atsuGetOneLineControl(layout, lineStart, kATSULineDescentTag, sizeof *descent, descent);
}

// ---- Drawing ----

QZ_EXPORT int32_t atsuDrawTextInBox(atsuTextLayout* layout, const atsuRect* box) {
  if (!layout) return kATSUParameterError;
  const auto rotation = layout->controls.Or<int32_t>(kATSULineRotationTag, 0);
  // Lines that run across or straight down are drawn. For other angles nothing is drawn, and the
  // result is still 0.
  if (!box || (rotation != 0 && rotation != kDownwards)) return 0;
  const bool isDownwards = rotation == kDownwards;
  // Has to come before BreakLines, which measures with the styles.
  layout->Prepare();
  Fixed width = layout->controls.Or<int32_t>(kATSULineWidthTag, 0);
  // Without a width of its own the layout takes the side of the box along which its lines run.
  if (width <= 0) width = IntToFixed(isDownwards ? box->bottom - box->top : box->right - box->left);
  const std::vector<Layout::Line> lines = layout->BreakLines(width);
  // The tallest ascent and descent hold for all lines, which makes the spacing even: with 10 and 4
  // in a box at 0, the baselines are at 10, 24 and 38.
  Fixed ascent = 0, descent = 0;
  for (const auto& line : lines) {
    ascent = std::max(ascent, line.ascent);
    descent = std::max(descent, line.descent);
  }
  Fixed x = IntToFixed(isDownwards ? box->right : box->left), y = IntToFixed(box->top);
  const Rect port = GetPortBounds(GetPort());
  const Fixed first = IntToFixed(isDownwards ? port.left : port.top),
              last = IntToFixed(isDownwards ? port.right : port.bottom);
  const Fixed reach = ascent + descent;  // of what can show of a line outside the port
  // The coordinate that moves from line to line: down the box, or from its right edge leftwards if
  // the lines run down.
  Fixed& baseline = isDownwards ? x : y;
  for (const auto& line : lines) {
    baseline += isDownwards ? -ascent : ascent;
    // Lines out of sight are skipped but still move the baseline. The box itself cuts nothing off:
    // lines past its end are drawn as long as they are near the port.
    if (baseline > first - reach && baseline < last + reach)
      layout->DrawLine(line, width, &line == &lines.back(), x, y, isDownwards);
    baseline += isDownwards ? -descent : descent;
  }
  return 0;
}

QZ_EXPORT int32_t atsuTextBox(const uint16_t* text, uint32_t length, const atsuRect* box, int16_t justification,
                              int32_t justificationFactor, int16_t orientation, uint8_t) {
  if (!text && length) return kATSUParameterError;
  atsuStyle style;
  if (const int32_t status = atsuSetStyleFromGrafPtr(&style, 0, 0)) return status;
  atsuSetFractAttribute(&style, 1, kATSUHangingInhibitTag);
  const std::unique_ptr<atsuTextLayout> layout(atsuNewTextLayout(text, 0, length, &style));
  int32_t flush = 0;
  if (justification == kJustifyCenter) flush = kFractOne / 2;
  // A value other than left, center or right follows the system's direction.
  if (justification == kJustifyRight ||
      (justification != kJustifyCenter && justification != kJustifyLeft && GetSysDirection()))
    flush = kFractOne;
  constexpr uint32_t kNotTheLast = 0x20;
  const bool isDownwards = orientation == 1;
  atsuSetFractLayoutControl(layout.get(), flush, kATSULineFlushTag);
  atsuSetFractLayoutControl(layout.get(), justificationFactor, kATSULineJustificationTag);
  // Justifying stretches the lines but leaves the last one as it is.
  atsuSetLayoutOptions(layout.get(), kNotTheLast);
  if (isDownwards) {
    // Still takes effect though the layout already exists, because both share the attributes and
    // these are read when drawing.
    atsuSetShortAttribute(&style, 1, kATSUVerticalCharacterTag);
    atsuSetFixedLayoutControl(layout.get(), kDownwards, kATSULineRotationTag);
  }
  return atsuDrawTextInBox(layout.get(), box);
}

QZ_EXPORT int32_t atsuDrawText(const uint16_t* text, uint32_t offset, uint32_t length) {
  if (!text && length) return kATSUParameterError;
  atsuStyle style;
  if (const int32_t status = atsuSetStyleFromGrafPtr(&style, 0, 0)) return status;
  const std::unique_ptr<atsuTextLayout> layout(atsuNewTextLayout(text, offset, length, &style));
  layout->Prepare();
  const Point pen = GetPen();
  // The layout has copied its part, so its own offsets begin at 0 whatever offset was.
  const TextRange all{0, length};
  const uint32_t end = layout->text.IsRightToLeft() ? 0 : length;  // the one at the right
  const TextCaret caret = layout->text.OffsetToPosition(all, end);
  layout->text.DrawText(nullptr, all, IntToFixed(pen.h), IntToFixed(pen.v));
  // Leaves the pen at the right end, in whole points: from 20, a text of 30.6 points moves it to
  // 51.
  MoveTo(ToCoordinate(pen.h + WholePoints(caret.lowerX)), pen.v);
  return 0;
}

QZ_EXPORT int32_t atsuMeasureRotatedTextImage(atsuTextLayout* layout, uint32_t offset, uint32_t length, int32_t x,
                                              int32_t y, atsuPoint* topLeft, atsuPoint* topRight,
                                              atsuPoint* bottomRight, atsuPoint* bottomLeft) {
  if (!layout || !topLeft || !topRight || !bottomRight || !bottomLeft) return kATSUParameterError;
  layout->Prepare();
  const uint32_t from = layout->Within(offset), to = layout->Within(int64_t{offset} + length);
  const TextBounds size = layout->text.GetTypographicBounds({from, to - from});
  // The box around the text's origin, with y growing downwards, so the ascent is negative.
  const double left = -static_cast<double>(size.before), right = static_cast<double>(size.after);
  const double top = -static_cast<double>(size.ascent), bottom = static_cast<double>(size.descent);
  const auto rotation = layout->controls.Or<int32_t>(kATSULineRotationTag, 0);
  const double angle = rotation / 65536.0 * M_PI / 180;
  double sine = std::sin(angle), cosine = std::cos(angle);
  const bool isUpright = rotation % (90 * 65536) == 0;
  // Sine and cosine of a right angle come out slightly off 0 or 1, and the outward rounding below
  // could turn that into a whole point.
  if (isUpright) sine = std::round(sine), cosine = std::round(cosine);
  atsuPoint* const corners[] = {topLeft, topRight, bottomRight, bottomLeft};
  const double places[][2] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  Fixed turned[4][2];
  for (int i = 0; i < 4; ++i) {
    const auto [h, v] = places[i];
    // Positive angles turn counterclockwise on the screen. At -90 degrees a point 10 to the right
    // of the origin ends up 10 below it.
    turned[i][0] = x + std::llround(h * cosine + v * sine);
    turned[i][1] = y + std::llround(v * cosine - h * sine);
  }
  if (isUpright) {  // the corners are those of the image on the screen, in whole points
    auto edge = [&](int axis, bool isLast) {
      const auto [least, most] = std::minmax({turned[0][axis], turned[1][axis], turned[2][axis], turned[3][axis]});
      // Rounds outwards so that nothing of the image is cut: 1.25 to 3.5 becomes 1 to 4. Negating
      // before and after the shift turns rounding down into rounding up.
      return isLast ? -(-most >> 16) * 65536 : (least >> 16) * 65536;
    };
    for (int i = 0; i < 4; ++i) *corners[i] = {ToInt32(edge(0, i == 1 || i == 2)), ToInt32(edge(1, i > 1))};
    return 0;
  }
  // At other angles these are the text's own corners, turned with it and not rounded.
  for (int i = 0; i < 4; ++i) *corners[i] = {ToInt32(turned[i][0]), ToInt32(turned[i][1])};
  return 0;
}

QZ_EXPORT int32_t atsuCloneTextLayout(atsuTextLayout* layout, int32_t offset, int32_t length, uint8_t wholeLines,
                                      atsuTextLayout** clone) {
  if (clone) *clone = nullptr;
  if (!layout || !clone) return kATSUParameterError;
  // A negative offset means the beginning of the layout, and a negative length everything up to
  // its end.
  const int64_t begin = offset < 0 ? layout->start : int64_t{offset};
  uint32_t from = layout->Within(begin), to = length < 0 ? layout->Length() : layout->Within(begin + length);
  if (wholeLines) {
    // Widens the range to the breaks around it: with breaks at 10 and 20, 12 to 15 becomes 10 to
    // 20. An empty range still takes the line it is in, thanks to from + 1. Before the lines have
    // been broken there are no breaks, and the whole text counts as one line.
    const auto next = layout->breaks.lower_bound(std::max(to, from + 1)), first = layout->breaks.upper_bound(from);
    to = next == layout->breaks.end() ? layout->Length() : *next;
    from = first == layout->breaks.begin() ? 0 : *std::prev(first);
  }
  auto* made = new atsuTextLayout;
  // Offsets in the whole text thus mean the same characters in the clone as in the original.
  made->start = layout->start + from;
  made->text.SetText(std::u16string_view(layout->text.Text()).substr(from, to - from));
  made->controls = layout->controls;
  // The style in force at the cut becomes the required entry at 0. Styles are shared with the
  // original, while the controls are copies.
  made->styles[0] = std::prev(layout->styles.upper_bound(from))->second;
  for (const auto& [at, style] : layout->styles)
    if (at > from && at < to) made->styles[at - from] = style;
  for (const uint32_t at : layout->breaks)
    if (at > from && at < to) made->breaks.insert(at - from);
  for (const auto& [at, controls] : layout->lineControls)
    if (at >= from && at < to) made->lineControls[at - from] = controls;
  *clone = made;
  return 0;
}

// ---- A text at a place of a port ----

namespace {
constexpr char kFile[] = "Universal/KovaCoreGraphics";

TextRange RangeIn(const atsuTextLayout& layout, uint32_t start, uint32_t length) {
  // ~0u as start means the beginning of the layout, and as length everything up to its end.
  const uint32_t from = start == ~0u ? 0 : layout.Within(start);
  // The beginning is already relative to the layout, so its start is added again for Within to
  // take off.
  const uint32_t to = length == ~0u ? layout.Length() : layout.Within(int64_t{layout.start} + from + length);
  return {from, to - from};
}

std::optional<std::u16string> Units(std::string_view text, uint32_t encoding) {
  // Without a known encoding, that of the current font's script is assumed.
  if (encoding == kEncodingUnknown || encoding == ~0u) encoding = FontScript();
  if ((encoding & 0xFF00) == 0x100) encoding &= ~0xFFu;  // all versions of Unicode are read alike
  if (!CanConvertText(encoding, kHostUTF16)) return {};
  std::u16string units = ToUniChars(text, encoding);
  constexpr char16_t kNoCharacter = 0xFFFD;
  constexpr size_t kLongestRest = 3;
  // A replacement character at the end usually means that the bytes stop in the middle of a
  // character. It is genuine if the source ends with its UTF-8 bytes, and in UTF-16 it is left
  // alone.
  const bool isMeant = encoding == kUTF16 || text.ends_with("\xEF\xBF\xBD");
  if (isMeant || !units.ends_with(kNoCharacter)) return units;
  // Drops up to three bytes until the end is whole. If "ab" is followed by two bytes of a
  // three-byte character, cutting one still leaves a broken end, and cutting two gives "ab". If
  // three aren't enough, the text stays as first converted.
  for (size_t cut = 1; cut <= std::min(text.size(), kLongestRest); ++cut) {
    std::u16string shorter = ToUniChars(text.substr(0, text.size() - cut), encoding);
    if (!shorter.ends_with(kNoCharacter)) return shorter;
  }
  return units;
}
}  // namespace

QZ_EXPORT int32_t SetATSUIStyleFromPort(int32_t port, atsuStyle* style) {
  // Unlike atsuSetStyleFromGrafPtr, this needs a real port: 0 doesn't stand for the current one
  // here.
  if (port && style) return atsuSetStyleFromGrafPtr(style, port, 0);
  FailedAssertion(kFile, 546, "port and theStyle");
  return kATSUParameterError;
}

QZ_EXPORT int32_t SetLayoutTextAndStyle(atsuTextLayout** layout, const uint16_t* text, uint32_t length,
                                        atsuStyle* style) {
  if (!layout) FailedAssertion(kFile, 646, "layout");
  if (!layout || !style || (!text && length)) return kATSUParameterError;
  // Makes a layout if the caller has none yet. An existing one gets new text and style but keeps
  // its layout controls.
  if (!*layout) return *layout = atsuNewTextLayout(text, 0, length, style), 0;
  (*layout)->SetWhole({reinterpret_cast<const char16_t*>(text), length}, style->attributes);
  return 0;
}

QZ_EXPORT int32_t GetTypographicBounds(atsuTextLayout* layout, uint32_t start, uint32_t length, int32_t* before,
                                       int32_t* after, int32_t* ascent, int32_t* descent) {
  if (!layout) return kATSUParameterError;
  layout->Prepare();
  const TextBounds bounds = layout->text.GetTypographicBounds(RangeIn(*layout, start, length));
  if (before) *before = ToInt32(bounds.before);
  if (after) *after = ToInt32(bounds.after);
  if (ascent) *ascent = ToInt32(bounds.ascent);
  if (descent) *descent = ToInt32(bounds.descent);
  return 0;
}

QZ_EXPORT int32_t RenderLayout(atsuTextLayout* layout, uint32_t start, uint32_t length, int32_t port, void*, int32_t x,
                               int32_t y) {
  if (!layout) return kATSUParameterError;
  // The port stays current afterwards, with its pen at 0, 0.
  if (const int32_t status = atsuSetPort(port, 0, 0)) return status;
  layout->Prepare();
  layout->text.DrawText(nullptr, RangeIn(*layout, start, length), IntToFixed(x), IntToFixed(y));
  return 0;
}

QZ_EXPORT int32_t RenderUniChars(const uint16_t* text, uint32_t length, int32_t port, void* context, atsuStyle* style,
                                 int32_t x, int32_t y) {
  // Nothing to draw is a success, whatever the other arguments are.
  if (!length) return 0;
  if (!text || !style) return kATSUParameterError;
  const std::unique_ptr<atsuTextLayout> layout(atsuNewTextLayout(text, 0, length, style));
  return RenderLayout(layout.get(), 0, length, port, context, x, y);
}

QZ_EXPORT int32_t StuffUniChars(const char* bytes, int32_t length, uint16_t** buffer, int32_t* bufferLength,
                                uint32_t encoding) {
  if (!buffer || !bufferLength) {
    FailedAssertion(kFile, 684, "uniBuffer and uniBufLength");
    return kATSUParameterError;
  }
  // Without bytes, or with a negative length, the text is empty.
  const auto units = Units({bytes, bytes ? static_cast<size_t>(std::max(length, 0)) : 0}, encoding);
  if (!units) return kTextNotConverted;
  const auto count = static_cast<int32_t>(units->size());
  if (!*buffer || count > *bufferLength) {
    constexpr int32_t kStep = 512;
    // Rounded up to the next 512 units: 513 needs 1024, and an empty text still gets 512.
    const int32_t room = (std::max(count, 1) + kStep - 1) / kStep * kStep;
    auto* made = static_cast<uint16_t*>(malloc(static_cast<size_t>(room) * sizeof(uint16_t)));
    if (!made) return kNoMemoryForText;
    // The old buffer is freed, so it must come from malloc or be null. If there is no memory, the
    // function has already returned and the caller still has the old buffer and its length.
    free(std::exchange(*buffer, made));
    *bufferLength = room;
  }
  // No zero is added at the end; the returned count tells the length.
  std::copy(units->begin(), units->end(), *buffer);
  return count;
}

QZ_EXPORT stringStorage* TextToCFStr(const char* bytes, int32_t offset, int32_t length, uint32_t encoding) {
  if (!bytes || length <= 0) return nullptr;
  // The offset counts bytes and isn't checked, so the caller must keep offset and length within
  // the text.
  const auto units = Units({bytes + offset, static_cast<size_t>(length)}, encoding);
  if (!units) return nullptr;
  const std::string_view inHostOrder(reinterpret_cast<const char*>(units->data()), units->size() * sizeof(char16_t));
  // Goes by way of UTF-16, so that the string ends up in UTF-8 whatever encoding the bytes had.
  return ConvertText(string(inHostOrder, kHostUTF16), kHostUTF16, kUTF8).Detach();
}
}  // namespace qz
