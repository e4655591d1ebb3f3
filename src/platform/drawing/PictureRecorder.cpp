/*
 * Turns what is drawn into a port of its own into the bytes of a version 2 picture, gathered in
 * one string. The constructor ties the port to the writer and writes the header. Each drawing
 * operation then compares the port with written_, the state a reader of the bytes would have by
 * then, writes what has changed, and adds its own code and data. Images are cut into pieces and
 * packed row by row. Close() must come last: it adds the end mark, fills in the size and gives the
 * string away.
 */
#include <algorithm>
#include <map>
#include <vector>

#include "platform/ByteOrder.h"
#include "platform/drawing/PictureWriter.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr uint32_t kMacRoman = 0;
constexpr size_t kLongestPart = INT16_MAX;  // sizes have 16 bits, and some readers take them for signed

// Runs of equal bytes become a count and one of them. Answers where the packed bytes end.
char* PackBits(const char* bytes, size_t count, char* packed) {
  // `packed` needs room for `count` bytes and one more for each 128 begun, the most that packing
  // can add.
  const char* const end = bytes + count;
  while (bytes < end) {
    const char *const last = bytes + std::min<ptrdiff_t>(end - bytes, 128), *run = bytes + 1;
    while (run < last && *run == *bytes) ++run;
    // Three equal bytes are the fewest that gain by it, as they become two. AA five times becomes
    // FC AA, where FC is 1 - 5.
    if (run - bytes > 2) {
      *packed++ = static_cast<char>(1 - (run - bytes));
      *packed++ = *bytes;
      bytes = run;
      continue;
    }
    // Up to a run that is worth it. Where two differ, none begins at the first of them, nor at the one before.
    while (last - run > 2 && (run[1] != run[2] || run[0] != run[1])) run += run[1] != run[2] ? 2 : 1;
    if (last - run <= 2) run = last;
    *packed++ = static_cast<char>(run - bytes - 1);
    // 01 02 03 03 03 goes out as 01 01 02, two bytes as they are, and then FE 03 for the run.
    packed = std::copy(bytes, run, packed);
    bytes = run;
  }
  return packed;
}

bool AreEqual(const Region& a, const Region& b) {
  // If either is empty, that settles it, and cairo isn't asked.
  return EmptyRgn(a) || EmptyRgn(b) ? EmptyRgn(a) == EmptyRgn(b) : cairo_region_equal(ToCairo(a), ToCairo(b));
}
bool AreEqual(const RGBColor& a, const RGBColor& b) { return a.red == b.red && a.green == b.green && a.blue == b.blue; }
}  // namespace

PictureRecorder::PictureRecorder(const Rect& frame, int32_t horizontalResolution, int32_t verticalResolution)
    : writer_(std::make_unique<Writer>(frame, horizontalResolution, verticalResolution)) {}
PictureRecorder::~PictureRecorder() = default;
GrafPtr PictureRecorder::port() { return &writer_->port; }
std::string PictureRecorder::Close() { return writer_->Close(); }

PictureRecorder::Writer::Writer(const Rect& frame, int32_t horizontalResolution, int32_t verticalResolution)
    : port(nullptr, frame) {
  port.recorder = this;
  port.SetClip(Region(frame));
  Word(0);  // the size
  Put(frame);
  Operation(0x0011);  // version 2
  Word(0x02FF);
  Operation(0x0C00);
  // -2 says that resolutions follow, which GetPictInfo looks for. They have 16 bits behind the
  // point, so 72 is written as 0x00480000.
  Word(-2);
  Word(0);
  Long(int64_t{horizontalResolution} << 16);
  Long(int64_t{verticalResolution} << 16);
  Put(frame);
  Long(0);
}

std::string PictureRecorder::Writer::Close() {
  Operation(0x00FF);
  // The field gets the low 16 bits of the length: 70000 is stored as 4464.
  StoreBig<uint16_t>(picture_.data(), static_cast<uint16_t>(picture_.size()));
  return std::move(picture_);
}

// ---- Numbers ----

void PictureRecorder::Writer::Operation(int code) {
  // Operations begin at even places; Player::Play passes over the same filling byte.
  if (picture_.size() % 2) Byte(0);
  Word(code);
}
void PictureRecorder::Writer::Word(int value) {
  Byte(value >> 8);
  Byte(value);
}
void PictureRecorder::Writer::Long(int64_t value) {
  Word(static_cast<int>(value >> 16));
  Word(static_cast<int>(value));
}
void PictureRecorder::Writer::Put(Point point) {
  Word(point.v);
  Word(point.h);
}
void PictureRecorder::Writer::Put(const Rect& rect) {
  for (int edge : {rect.top, rect.left, rect.bottom, rect.right}) Word(edge);
}
void PictureRecorder::Writer::Put(const RGBColor& color) {
  for (int part : {color.red, color.green, color.blue}) Word(part);
}

// Its size and bounds. Then, unless it is a rectangle, rows: y, and each x where inside and outside change places
// below.
void PictureRecorder::Writer::Put(const Region& region) {
  // Each part toggles its four corners, and those that neighbours share cancel out. The parts 2 to
  // 6 from y 1 to 3 and 2 to 4 from y 3 to 5 leave y 1: 2 6, y 3: 4 6 and y 5: 2 4, from which
  // TakeRegion gets the same parts back.
  std::map<int, std::vector<int>> rows;
  const Rect bounds = GetRegionBounds(region);
  auto change = [&](int y, int x) {
    std::vector<int>& row = rows[y];
    const auto place = std::lower_bound(row.begin(), row.end(), x);
    place != row.end() && *place == x ? void(row.erase(place)) : void(row.insert(place, x));
  };
  int count = 0;
  ForEachPart(region, kEverywhere, [&](const Rect& part) {
    ++count;
    for (int y : {part.top, part.bottom})
      for (int x : {part.left, part.right}) change(y, x);
  });
  // Ten bytes for size and bounds, two for the last end mark, and for each row four for y and its
  // end mark plus two for each x. Three rows of two make 10 + 2 + 3 * 8 = 36.
  size_t size = 10;
  if (count > 1) {
    size += 2;
    for (const auto& [y, row] : rows) size += row.empty() ? 0 : 4 + 2 * row.size();
  }
  if (size > kLongestPart) {  // its bounds must do
    count = 1;
    size = 10;
  }
  Word(static_cast<int>(size));
  Put(bounds);
  if (count <= 1) return;
  constexpr int kEnd = 0x7FFF;
  for (const auto& [y, row] : rows) {
    if (row.empty()) continue;
    Word(y);
    for (int x : row) Word(x);
    Word(kEnd);
  }
  Word(kEnd);
}

// ---- State ----

void PictureRecorder::Writer::BeginAny() {
  // Some readers refuse a clip beyond the frame.
  if (const Region clip = SectRgn(port.Clip(), Region(port.Bounds())); !AreEqual(clip, written_.clip)) {
    // written_ changes in the same step as the bytes, here and below, so the two can't drift
    // apart.
    Operation(0x0001);
    Put(written_.clip = clip);
  }
  if (!AreEqual(port.foreColor, written_.foreColor)) {
    Operation(0x001A);
    Put(written_.foreColor = port.foreColor);
  }
  if (!AreEqual(port.backColor, written_.backColor)) {
    Operation(0x001B);
    Put(written_.backColor = port.backColor);
  }
}

void PictureRecorder::Writer::Begin(PictureVerb verb) {
  BeginAny();
  if (verb != PictureVerb::kFrame && verb != PictureVerb::kPaint) return;  // the others take only colours
  if (port.penWidth != written_.penWidth || port.penHeight != written_.penHeight) {
    Operation(0x0007);
    Put(Point{written_.penHeight = port.penHeight, written_.penWidth = port.penWidth});
  }
  if (port.penMode != written_.penMode) {
    Operation(0x0008);
    Word(written_.penMode = port.penMode);
  }
  if (port.pattern != written_.pattern) {
    Operation(0x0009);
    for (uint8_t row : written_.pattern = port.pattern) Byte(row);
  }
}

// ---- Operations: those of a kind follow each other in the order of the verbs ----

void PictureRecorder::Writer::Line(Point from, Point to) {
  Begin(PictureVerb::kFrame);
  Operation(0x0020);
  Put(from);
  Put(to);
}

void PictureRecorder::Writer::Rectangle(PictureVerb verb, const Rect& rect) {
  if (EmptyRect(rect)) return;
  Begin(verb);
  Operation(0x0030 + static_cast<int>(verb));
  Put(rect);
}

void PictureRecorder::Writer::RoundRect(PictureVerb verb, const Rect& rect, int ovalWidth, int ovalHeight) {
  Begin(verb);
  // Corners as large as the rectangle make an oval. That needs no corner size, so written_ keeps
  // the last one that went out.
  const bool isOval = ovalWidth >= rect.right - rect.left && ovalHeight >= rect.bottom - rect.top;
  if (!isOval && (ovalWidth != written_.ovalWidth || ovalHeight != written_.ovalHeight)) {
    Operation(0x000B);
    Word(written_.ovalHeight = ovalHeight);
    Word(written_.ovalWidth = ovalWidth);
  }
  Operation((isOval ? 0x0050 : 0x0040) + static_cast<int>(verb));
  Put(rect);
}

void PictureRecorder::Writer::Arc(PictureVerb verb, const Rect& rect, int start, int angle) {
  Begin(verb);
  Operation(0x0060 + static_cast<int>(verb));
  Put(rect);
  Word(start);
  Word(angle);
}

void PictureRecorder::Writer::Polygon(PictureVerb verb, std::span<const Point> points) {
  // At most 32767 / 4 - 3 = 8188 points, which make 32762 bytes with the ten before them; further
  // ones are dropped. There must be at least one, as minmax needs it.
  points = points.first(std::min(points.size(), kLongestPart / sizeof(Point) - 3));
  Begin(verb);
  Operation(0x0070 + static_cast<int>(verb));
  Word(static_cast<int>(10 + 4 * points.size()));
  const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::v);
  const auto [left, right] = std::ranges::minmax(points, {}, &Point::h);
  Put(Rect{top.v, left.h, bottom.v, right.h});
  for (const Point& point : points) Put(point);
}

void PictureRecorder::Writer::Area(PictureVerb verb, const Region& region) {
  if (EmptyRgn(region)) return;
  Begin(verb);
  Operation(0x0080 + static_cast<int>(verb));
  Put(region);
}

void PictureRecorder::Writer::Text(Point at, std::string_view text) {
  BeginAny();
  const PortText& style = port.text;
  if (written_.text != style) {
    const int number = StoredFontNumber(style.font);
    const std::string name = style.font == kSystemFont ? "" : GetFontName(style.font).substr(0, 255);
    // The name goes out before the number is used, so that a reader can look up the font by it.
    // The system font gets no name.
    if (!name.empty() && (!written_.text || written_.text->font != style.font)) {
      Operation(0x002C);
      Word(static_cast<int>(3 + name.size()));
      Word(number);
      Byte(static_cast<int>(name.size()));
      picture_ += name;
    }
    const std::pair<int, int> settings[] = {{0x0003, number}, {0x0005, style.mode}, {0x000D, style.size}};
    for (const auto& [code, value] : settings) {
      Operation(code);
      Word(value);
    }
    Operation(0x0004);
    Byte(style.face);
    written_.text = style;
  }

  const uint32_t script = FontScript();
  constexpr size_t kMost = 255;
  // A text operation counts its bytes in a single byte, so 600 bytes become parts of 255, 255 and
  // 90, each placed where the width of the one before ends. A part that can't be converted is
  // written as it is.
  for (std::string_view part; !text.empty(); text.remove_prefix(part.size())) {
    part = text.substr(0, kMost);
    std::string roman(kMost, '\0');
    const auto length = script == kMacRoman ? std::nullopt : ConvertText(part, script, kMacRoman, roman.data(), kMost);
    length ? roman.resize(std::min(*length, kMost)) : void(roman = part);
    Operation(0x0028);
    Put(at);
    Byte(static_cast<int>(roman.size()));
    picture_ += roman;
    at.h = ToCoordinate(at.h + TextWidth(part));
  }
}

// ---- Pixels ----

void PictureRecorder::Writer::Bits(GrafPtr source, const Rect& from, const Rect& to, int16_t mode) {
  constexpr int kWidest = 4000;  // so that a row's bytes fit into 14 bits
  const Rect part = SectRect(from, source->Bounds());
  if (EmptyRect(part) || EmptyRect(to)) return;
  // Where the source's pixels end, and where a picture is too wide, the target ends or is divided likewise.
  auto across = [&](int h) {
    // Edges are mapped one by one, so neighbouring pieces share an edge in the target. If 100 wide
    // goes to 50 and the pixels end at 80, the target ends at 40.
    return ToCoordinate(to.left + int64_t{h - from.left} * (to.right - to.left) / (from.right - from.left));
  };
  auto down = [&](int v) {
    return ToCoordinate(to.top + int64_t{v - from.top} * (to.bottom - to.top) / (from.bottom - from.top));
  };
  // Of rows this wide, other programs expect the length in the other size: then two narrower pictures.
  const int width = part.right - part.left, widest = width >= 63 && width <= 66 ? 33 : kWidest;
  BeginAny();
  // 66 wide becomes 33 and 33, 63 becomes 33 and 30, and 9000 becomes 4000, 4000 and 1000.
  for (int left = part.left; left < part.right; left += widest) {
    const int right = std::min<int>(left + widest, part.right);
    BitsOf(source, {part.top, ToCoordinate(left), part.bottom, ToCoordinate(right)},
           {down(part.top), across(left), down(part.bottom), across(right)}, mode);
  }
}

void PictureRecorder::Writer::BitsOf(GrafPtr source, const Rect& from, const Rect& to, int16_t mode) {
  const GrafPort::Pixels pixels = source->Direct();
  if (!pixels.topLeft) return;
  const int width = from.right - from.left, rowBytes = 4 * width;
  constexpr int kPixelMap = 0x8000;
  Operation(0x009A);
  Long(0xFF);
  // The high bit marks a pixel map. rowBytes counts four bytes a pixel, although packed rows hold
  // three.
  Word(rowBytes | kPixelMap);
  Put(from);
  Word(0);
  Word(4);  // packed by components
  Long(0);
  Long(72 << 16);
  Long(72 << 16);
  for (int value : {16, 32, 3, 8}) Word(value);  // direct colours of 32 bits: three components of 8
  for (int i = 0; i < 3; ++i) Long(0);
  Put(from);
  Put(to);
  Word(mode);

  constexpr int kShortest = 8;  // shorter rows aren't packed
  const size_t length = static_cast<size_t>(width);
  std::string row(3 * length, '\0'), packed(3 * length + 3 * length / 128 + 1, '\0');
  for (int v = from.top; v < from.bottom; ++v) {
    const uint32_t* first = pixels.At(from.left, v);
    if (rowBytes < kShortest) {
      Long(*first & 0xFFFFFF);  // of a single pixel
      continue;
    }
    // Reds, greens and blues are gathered apart, which is how RowReader::PixelAt finds them again.
    // `scale` steps over the further pixels where the source has several to a point.
    for (size_t i = 0; i < length; ++i, first += pixels.scale) {
      row[i] = static_cast<char>(*first >> 16);
      row[length + i] = static_cast<char>(*first >> 8);
      row[2 * length + i] = static_cast<char>(*first);
    }
    const auto size = static_cast<size_t>(PackBits(row.data(), row.size(), packed.data()) - packed.data());
    // The limit must match that of RowReader. Up to it a row has at most 62 pixels, so 186 bytes
    // and 2 more at worst when packed, and one byte holds the length.
    rowBytes > 250 ? Word(static_cast<int>(size)) : Byte(static_cast<int>(size));
    picture_.append(packed, 0, size);
  }
}
}  // namespace qz
