// Reads the operations of a picture, from any program, and hands them on. Nothing is read beyond the data, and sizes
// are looked at before memory is asked for.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

#include "platform/ByteOrder.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/ImageFiles.h"
#include "platform/toolbox/Pictures.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr uint32_t kMacRoman = 0, kWhite = 0xFFFFFF;
constexpr int kLongestSide = INT16_MAX, kMostPixels = 1 << 28;

bool IsPossible(int width, int height) {
  return width >= 1 && height >= 1 && width <= kLongestSide && height <= kLongestSide && width <= kMostPixels / height;
}

// ---- Bytes ----

// Past the end of the data it answers zeros, and isWhole() is false from then on.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : bytes_(bytes) {}

  bool isWhole() const { return isWhole_; }
  std::string_view Rest() const { return bytes_.substr(at_); }
  size_t At() const { return at_; }

  // at_ never passes the end, so the subtraction can't wrap, however large a count the data asks
  // for. A count that doesn't fit takes nothing but moves to the end, so later reads of a byte or
  // more fail too. Callers can read several fields and ask isWhole() once.
  std::string_view Take(size_t count) {
    if (count > bytes_.size() - at_) return isWhole_ = false, at_ = bytes_.size(), std::string_view();
    return bytes_.substr(std::exchange(at_, at_ + count), count);
  }
  template <Number T>
  T Take() {
    const std::string_view taken = Take(sizeof(T));
    return taken.empty() ? T{} : LoadBig<T>(taken.data());
  }
  int16_t Word() { return Take<int16_t>(); }
  Point TakePoint() {
    // Points are stored with the vertical part first; a rectangle is two of them, top left and
    // bottom right.
    const int16_t v = Word();
    return {v, Word()};
  }
  Rect TakeRect() {
    const auto [top, left] = TakePoint();
    const auto [bottom, right] = TakePoint();
    return {top, left, bottom, right};
  }
  RGBColor TakeColor() {
    const auto red = Take<uint16_t>(), green = Take<uint16_t>();
    return {red, green, Take<uint16_t>()};
  }
  Pattern TakePattern() {
    const std::string_view taken = Take(std::tuple_size_v<Pattern>);
    Pattern pattern{};
    std::copy(taken.begin(), taken.end(), pattern.begin());
    return pattern;
  }

 private:
  std::string_view bytes_;
  size_t at_ = 0;
  bool isWhole_ = true;
};

// Its size and bounds, and rows if it isn't a rectangle: y, and each x where inside and outside change places below.
Region TakeRegion(Reader& reader) {
  // The size counts its own two bytes and the eight of the bounds, so 10 means a plain rectangle.
  // The rows get a reader of their own, which keeps a missing end mark from running into the next
  // operation.
  const auto size = reader.Take<uint16_t>();
  const Rect bounds = reader.TakeRect();
  Reader rows(reader.Take(size < 10 ? 0 : size - 10));
  if (size <= 10) return Region(bounds);
  constexpr int kEnd = 0x7FFF;
  constexpr size_t kMostBoxes = 1 << 18;  // a few bytes can repeat thousands of them
  std::vector<cairo_rectangle_int_t> boxes;
  std::vector<int> changes;  // in the row before
  int top = 0;
  // A row lists the places where it differs from the one above. The rows y 1: 2 6, y 3: 4 6, y 5:
  // 2 4 turn `changes` into {2, 6}, then {2, 4}, then nothing, which gives the boxes 2 to 6 from y
  // 1 to 3 and 2 to 4 from y 3 to 5.
  for (int y = rows.Word(); y != kEnd && rows.isWhole(); y = rows.Word()) {
    for (size_t i = 0; i + 1 < changes.size(); i += 2)
      boxes.push_back({changes[i], top, changes[i + 1] - changes[i], y - top});
    for (int x = rows.Word(); x != kEnd && rows.isWhole(); x = rows.Word()) {
      const auto place = std::lower_bound(changes.begin(), changes.end(), x);
      place != changes.end() && *place == x ? void(changes.erase(place)) : void(changes.insert(place, x));
    }
    // Rows must go down the page. One that goes back up once there are boxes, or too many boxes,
    // makes the region fall back to its bounds.
    if ((y < top && !boxes.empty()) || boxes.size() > kMostBoxes) return Region(bounds);
    top = y;
  }
  return FromCairo(cairo_region_create_rectangles(boxes.data(), static_cast<int>(boxes.size())));
}

// ---- From the picture's places to those of the port ----

class Map {
 public:
  // Places are measured from the edge of `from`, scaled by the two sizes and added to the edge of
  // `to`. GetPictInfo refuses a frame with an empty side, so the divisions by its size don't meet
  // a 0.
  Map(const Rect& from, const Rect& to) : from_(from), to_(to) {}

  Point operator()(Point point) const { return {Down(point.v), Across(point.h)}; }
  Rect operator()(const Rect& rect) const {
    // The edges are mapped, not the size, so rectangles that touch in the picture still touch
    // after rounding.
    return {Down(rect.top), Across(rect.left), Down(rect.bottom), Across(rect.right)};
  }
  Region operator()(const Region& region) const {
    std::vector<cairo_rectangle_int_t> boxes;
    ForEachPart(region, kEverywhere, [&](const Rect& part) {
      const Rect mapped = (*this)(part);
      if (!EmptyRect(mapped))
        boxes.push_back({mapped.left, mapped.top, mapped.right - mapped.left, mapped.bottom - mapped.top});
    });
    return FromCairo(cairo_region_create_rectangles(boxes.data(), static_cast<int>(boxes.size())));
  }
  // Something that can be seen stays so.
  int16_t Width(int width) const { return Scaled(width, WidthOf(to_), WidthOf(from_)); }
  int16_t Height(int height) const { return Scaled(height, HeightOf(to_), HeightOf(from_)); }

  // The frame moves, not the target, and the scale stays: after a dh of 10, a place 10 further
  // right lands where the old one did.
  void MoveOrigin(int dh, int dv) { from_ = OffsetRect(from_, dh, dv); }

 private:
  static int WidthOf(const Rect& rect) { return rect.right - rect.left; }
  static int HeightOf(const Rect& rect) { return rect.bottom - rect.top; }
  static int16_t Scaled(int size, int to, int from) {
    // Rounds to the nearest, but not below 1: a pen of 1 in a frame 300 wide, drawn 72 wide, gives
    // (72 + 150) / 300 = 0 and becomes 1. A size of 0 stays 0.
    return size <= 0 ? int16_t{0} : ToCoordinate(std::max<int64_t>((int64_t{size} * to + from / 2) / from, 1));
  }
  static int16_t Placed(int place, int from, int fromSize, int to, int toSize) {
    return ToCoordinate(to + std::llround(double(place - from) * toSize / fromSize));
  }
  int16_t Across(int h) const { return Placed(h, from_.left, WidthOf(from_), to_.left, WidthOf(to_)); }
  int16_t Down(int v) const { return Placed(v, from_.top, HeightOf(from_), to_.top, HeightOf(to_)); }

  Rect from_, to_;
};

// ---- Pixels ----

struct BitsHead {
  int rowBytes = 0;
  Rect bounds{};
  bool isPixelMap = false;
  int packing = 0, pixelSize = 1, components = 1;
  int Width() const { return bounds.right - bounds.left; }
  int Height() const { return bounds.bottom - bounds.top; }
};

BitsHead TakeBitsHead(Reader& reader) {
  BitsHead head;
  const auto rowBytes = reader.Take<uint16_t>();
  // The low 14 bits are the length of a row, and the highest tells a pixel map from a bitmap:
  // 0x8190 is a pixel map with rows of 400 bytes.
  head.rowBytes = rowBytes & 0x3FFF;
  head.isPixelMap = rowBytes & 0x8000;
  head.bounds = reader.TakeRect();
  if (!head.isPixelMap) return head;
  reader.Word();  // the version
  head.packing = reader.Word();
  reader.Take(4 + 8 + 2);  // packed size, resolutions, pixel type
  head.pixelSize = reader.Word();
  head.components = reader.Word();
  reader.Take(2 + 12);
  return head;
}

std::vector<uint32_t> TakeColors(Reader& reader) {
  reader.Take(4);
  const bool isInOrder = reader.Take<uint16_t>() & 0x8000;  // whatever the values are
  // The stored number is that of the last entry, one less than their count, hence `<=` below.
  // Entries that aren't named stay black, and the table has 256 in any case, enough for an index
  // of 8 bits.
  const int last = reader.Take<uint16_t>();
  std::vector<uint32_t> colors(256, 0);
  for (int i = 0; i <= last && reader.isWhole(); ++i) {
    const auto value = reader.Take<uint16_t>();
    const size_t index = isInOrder ? i : value;
    const uint32_t color = ToColor(reader.TakeColor());
    if (index < colors.size()) colors[index] = color;
  }
  return colors;
}

// Answers whether the packed bytes make exactly that many, `unit` of them at a time.
bool UnpackBits(std::string_view packed, size_t unit, std::string& bytes, size_t length) {
  bytes.clear();
  while (!packed.empty() && bytes.size() < length) {
    // A count from 0 up announces count + 1 units as they are; one below 0 announces a single unit
    // to be repeated 1 - count times. FE AA gives AA three times, 02 01 02 03 gives 01 02 03.
    const int count = static_cast<signed char>(packed[0]);
    packed.remove_prefix(1);
    if (count == -128) continue;  // nothing
    const size_t units = static_cast<size_t>(std::abs(count) + 1), taken = (count < 0 ? 1 : units) * unit;
    if (taken > packed.size()) return false;
    for (size_t i = 0; i < (count < 0 ? units : 1); ++i) bytes += packed.substr(0, taken);
    packed.remove_prefix(taken);
  }
  // Both must come out even: RowReader takes a mismatch as the sign that it read the length in the
  // wrong size.
  return packed.empty() && bytes.size() == length;
}

// Hands TakeRows the rows of one image, unpacked. It moves the caller's reader along and keeps
// references to it and to the head, so both must outlive it. PixelAt() reads the row that the last
// successful Next() left in row_.
class RowReader {
 public:
  RowReader(Reader& reader, const BitsHead& head) : reader_(reader), head_(head) {
    // Unpacked rows of 32 bits are shorter than rowBytes if the unused byte is left out: 10 pixels
    // of three components make 30 bytes, not 40.
    if (head.pixelSize == 32 && packing() != 1) rowLength_ = size_t{1} * head.Width() * (packing() == 2 ? 3 : Parts());
    if (head.pixelSize == 32 && packing() == 1) rowLength_ = head.rowBytes;
  }

  // A row as it stands when it isn't packed; null: it doesn't fit.
  const std::string* Next() {
    constexpr int kShortest = 8;
    const bool isPlain = head_.rowBytes < kShortest || packing() == 1 || packing() == 2;
    if (isPlain) {
      row_ = reader_.Take(packing() == 2 && head_.rowBytes >= kShortest ? rowLength_ : head_.rowBytes);
      return reader_.isWhole() ? &row_ : nullptr;
    }
    for (int tries = 0; tries < 2; ++tries) {
      // A try works on a copy of the reader, so a failed one costs nothing and the second starts
      // at the same byte. The size of length that worked is kept for the rows that follow.
      Reader ahead = reader_;
      const size_t length = isLong_ ? ahead.Take<uint16_t>() : ahead.Take<uint8_t>();
      if (UnpackBits(ahead.Take(length), head_.pixelSize == 16 ? 2 : 1, row_, rowLength_) && ahead.isWhole()) {
        reader_ = ahead;
        return &row_;
      }
      isLong_ = !isLong_;  // some programs change the size of the length elsewhere
    }
    return nullptr;
  }

  // Answers a colour as 0xRRGGBB for 16 and 32 bits, but an index into the colour table for 8 bits
  // and fewer.
  uint32_t PixelAt(int x) const {
    const auto* bytes = reinterpret_cast<const uint8_t*>(row_.data());
    const int width = head_.Width();
    if (head_.pixelSize == 16) {
      const uint32_t pixel = LoadBig<uint16_t>(bytes + 2 * x);
      auto part = [&](int shift) { return (pixel >> shift & 31) * 255 / 31; };
      return part(10) << 16 | part(5) << 8 | part(0);
    }
    if (head_.pixelSize == 32) {
      if (packing() == 2 && row_.size() == size_t{3} * width)
        return uint32_t{bytes[3 * x]} << 16 | uint32_t{bytes[3 * x + 1]} << 8 | bytes[3 * x + 2];
      if (packing() <= 2 || head_.rowBytes < 8) return LoadBig<uint32_t>(bytes + 4 * x) & kWhite;
      // The row holds its reds, then its greens, then its blues. With four components and a width
      // of 10, pixel 3 has its red at 10 * 1 + 3 = 13, its green at 23 and its blue at 33.
      const uint8_t* red = bytes + width * (Parts() - 3) + x;  // behind the first bytes of four
      return uint32_t{red[0]} << 16 | uint32_t{red[width]} << 8 | red[2 * width];
    }
    // The leftmost pixel sits in the highest bits. With 2 bits each, pixel 5 is in byte 1 and is
    // shifted down by 8 - 2 * 2 = 4.
    const int perByte = 8 / head_.pixelSize, shift = 8 - head_.pixelSize * (x % perByte + 1);
    return bytes[x / perByte] >> shift & ((1 << head_.pixelSize) - 1);
  }

 private:
  int packing() const { return head_.packing ? head_.packing : head_.pixelSize == 32 ? 4 : 3; }
  int Parts() const { return head_.components == 4 ? 4 : 3; }

  Reader& reader_;
  const BitsHead& head_;
  size_t rowLength_ = static_cast<size_t>(head_.rowBytes);
  // Beyond 250 bytes a row's packed length has two bytes instead of one. It is a first guess,
  // which Next() may turn round.
  bool isLong_ = head_.rowBytes > 250;
  std::string row_;
};

bool IsPossible(const BitsHead& head, const Reader& reader) {
  const int width = head.Width(), height = head.Height();
  constexpr std::array kSizes{1, 2, 4, 8, 16, 32};
  if (!IsPossible(width, height)) return false;
  if (std::ranges::find(kSizes, head.pixelSize) == kSizes.end()) return false;
  if (head.pixelSize == 32 && (head.packing < 0 || head.packing > 4)) return false;  // nobody knows how long a row is
  if (int64_t{width} * head.pixelSize > int64_t{8} * head.rowBytes) return false;
  // At best two packed bytes make 128, or three make 256 with 16 bits, so a row needs more than a
  // 128th of its length. With rows of 4000 bytes, at least 31 must be left in the data for each.
  return reader.Rest().size() / static_cast<size_t>(height) >= static_cast<size_t>(head.rowBytes) / 128;
}

// The pixels in the end; null: they can't be read. Those of one bit have the two colours.
GWorld TakeRows(Reader& reader, const BitsHead& head, const std::vector<uint32_t>& colors) {
  GWorld world = IsPossible(head, reader) ? NewGWorld(32, head.bounds) : nullptr;
  if (!world) return nullptr;
  const PixMap pixels = GetGWorldPixMap(world.get());
  RowReader rows(reader, head);
  for (int y = 0; y < head.Height(); ++y) {
    // One row that can't be read gives up the whole image. The reader then stands somewhere inside
    // it, and callers can't go on from there.
    if (!rows.Next()) return nullptr;
    uint32_t* to = pixels.baseAddr + ptrdiff_t{y} * (pixels.rowBytes / 4);
    // Up to 8 bits, `colors` must have an entry for every value a pixel can take; TakeColors and
    // DoBits see to that.
    for (int x = 0; x < head.Width(); ++x) to[x] = head.pixelSize > 8 ? rows.PixelAt(x) : colors[rows.PixelAt(x)];
  }
  return world;
}

// ---- The player ----

class Player {
 public:
  Player(std::string_view picture, const PictureInfo& info, const Rect& target, PictureProcs& procs)
      : reader_(picture), map_(info.frame, target), procs_(procs), port_(*GetPort()), clip_(port_.Clip()) {
    reader_.Take(10);
    port_.SetClip(SectRgn(clip_, Region(target)));
    // Kept so that a clip in the picture can narrow the view but not widen it past the target or
    // the port's former clip.
    open_ = port_.Clip();
  }
  ~Player() { port_.SetClip(clip_); }

  void Play() {
    while (reader_.isWhole()) {
      const int code = isSecond_ ? reader_.Take<uint16_t>() : reader_.Take<uint8_t>();
      if (!reader_.isWhole() || code == 0xFF || !Do(code)) return;
      // In version 2 operations begin at even places, counted from the start of the picture.
      if (isSecond_ && reader_.At() % 2) reader_.Take(1);
    }
  }

 private:
  bool Do(int code);  // false: the picture ends here
  bool DoShape(int code);
  void DoText(int code);
  bool DoBits(int code);
  void DoCompressed(std::string_view data);
  void TakeColorPattern(Pattern& pattern, std::optional<RGBColor>& color);

  struct Ink {  // how a pattern is painted; a colour of its own makes it plain
    Pattern pattern = kBlackPattern;
    std::optional<RGBColor> color{};
  };
  template <class Draw>
  void Paint(PictureVerb verb, Draw draw);

  Reader reader_;
  Map map_;
  PictureProcs& procs_;
  GrafPort& port_;
  const Region clip_;
  Region open_;            // where the picture may be seen at all
  bool isSecond_ = false;  // the version, with operations of two bytes

  RGBColor foreColor_{}, backColor_{0xFFFF, 0xFFFF, 0xFFFF};
  Ink pen_, fill_, back_{{}, {}};
  Point penSize_{1, 1};
  int16_t penMode_ = kPatCopy;
  Point place_{}, corner_{};

  std::map<int, std::string> fonts_;
  int font_ = 0;
  int16_t textSize_ = 12, textMode_ = kSrcOr;
  uint8_t textFace_ = 0;
  double textScale_ = 1;
  Point textPlace_{};

  // An operation for the last shape draws from these again. Rectangles, round rectangles, ovals
  // and arcs share rect_.
  Rect rect_{};  // the last ones of each kind
  std::vector<Point> polygon_;
  Region region_;
};

// Type 1 is a pattern of pixels, boiled down to its mean colour, and type 2 is a single colour.
// With other types the plain pattern, which is read first, is used.
void Player::TakeColorPattern(Pattern& pattern, std::optional<RGBColor>& color) {
  const int type = reader_.Word();
  pattern = reader_.TakePattern();
  color.reset();
  if (type == 2) color = reader_.TakeColor();
  if (type != 1) return;
  const BitsHead head = TakeBitsHead(reader_);
  const GWorld tile = TakeRows(reader_, head, TakeColors(reader_));
  // Where an unreadable tile ends is unknown. Asking for more than there is ends the data, and
  // with it the loop in Play().
  if (!tile) return void(reader_.Take(std::string_view::npos));
  // From further away a pattern is one colour.
  const PixMap pixels = GetGWorldPixMap(tile.get());
  uint64_t red = 0, green = 0, blue = 0;
  const int64_t count = int64_t{head.Width()} * head.Height();
  for (int y = 0; y < head.Height(); ++y)
    for (int x = 0; x < head.Width(); ++x) {
      const uint32_t pixel = pixels.baseAddr[ptrdiff_t{y} * (pixels.rowBytes / 4) + x];
      red += pixel >> 16 & 0xFF;
      green += pixel >> 8 & 0xFF;
      blue += pixel & 0xFF;
    }
  auto mean = [&](uint64_t sum) { return static_cast<uint32_t>(sum / static_cast<uint64_t>(count)); };
  color = ToRGBColor(mean(red) << 16 | mean(green) << 8 | mean(blue));
}

// Sets up the port from the player's state for one verb, then lets `draw` call the proc. These
// fields are set anew each time, so nothing a proc did to them carries over.
template <class Draw>
void Player::Paint(PictureVerb verb, Draw draw) {
  const Ink& ink = verb == PictureVerb::kFill ? fill_ : verb == PictureVerb::kErase ? back_ : pen_;
  const bool isPen = verb == PictureVerb::kFrame || verb == PictureVerb::kPaint;
  port_.foreColor = ink.color.value_or(foreColor_);
  port_.backColor = backColor_;
  // An ink with its own colour, and inverting, must cover the whole shape, hence the full pattern.
  port_.pattern = ink.color || verb == PictureVerb::kInvert ? kBlackPattern : ink.pattern;
  port_.penMode = verb == PictureVerb::kInvert ? int16_t{kPatXor} : isPen ? penMode_ : int16_t{kPatCopy};
  port_.penWidth = map_.Width(penSize_.h);
  port_.penHeight = map_.Height(penSize_.v);
  // The standard LineProc draws from the port's pen, so place_ must still be the start of the line
  // here.
  port_.pen = map_(place_);
  draw();
}

bool Player::Do(int code) {
  switch (code) {
    case 0x00:
    case 0x17:
    case 0x18:
    case 0x19:
    case 0x1C:
    case 0x1E:
      return true;
    case 0x01:
      // Cut from open_ and not from the present clip, so a later clip may be larger than the one
      // before.
      port_.SetClip(SectRgn(open_, map_(TakeRegion(reader_))));
      return true;
    case 0x02:
      back_ = {reader_.TakePattern(), {}};
      return true;
    case 0x09:
      pen_ = {reader_.TakePattern(), {}};
      return true;
    case 0x0A:
      fill_ = {reader_.TakePattern(), {}};
      return true;
    case 0x12:
    case 0x13:
    case 0x14: {
      Ink& ink = code == 0x12 ? back_ : code == 0x13 ? pen_ : fill_;
      TakeColorPattern(ink.pattern, ink.color);
      return true;
    }
    case 0x03:
      font_ = reader_.Word();
      return true;
    case 0x04:
      textFace_ = reader_.Take<uint8_t>();
      return true;
    case 0x05:
      textMode_ = reader_.Word();
      return true;
    case 0x0D:
      textSize_ = reader_.Word();
      return true;
    case 0x10: {
      const Point numerator = reader_.TakePoint(), denominator = reader_.TakePoint();
      textScale_ = numerator.v > 0 && denominator.v > 0 ? double(numerator.v) / denominator.v : 1;
      return true;
    }
    case 0x07:
      penSize_ = reader_.TakePoint();
      return true;
    case 0x08:
      penMode_ = reader_.Word();
      return true;
    case 0x0B:
      corner_ = reader_.TakePoint();
      return true;
    case 0x0C: {
      const int16_t dh = reader_.Word();
      map_.MoveOrigin(dh, reader_.Word());
      return true;
    }
    case 0x0E:
    case 0x0F: {
      const auto old = reader_.Take<uint32_t>();
      constexpr std::pair<uint32_t, uint32_t> kOld[] = {{30, 0xFFFFFF},  {33, 0},         {69, 0xFCF305},
                                                        {137, 0xF20884}, {205, 0xDD0806}, {273, 0x02ABEA},
                                                        {341, 0x1FB714}, {409, 0x0000D4}};
      for (const auto& [number, color] : kOld)
        if (number == old) (code == 0x0E ? foreColor_ : backColor_) = ToRGBColor(color);
      return true;
    }
    case 0x11:
      // A version 2 picture starts with 00 11 02 FF. Read by single bytes, that is an empty
      // operation, this one, the version and a byte to pass over. The next code is then at the
      // even place 14 and has two bytes.
      isSecond_ = reader_.Take<uint8_t>() == 2;
      if (isSecond_) reader_.Take(1);
      return true;
    case 0x1A:
      foreColor_ = reader_.TakeColor();
      return true;
    case 0x1B:
      backColor_ = reader_.TakeColor();
      return true;
    case 0x20:
    case 0x21:
    case 0x22:
    case 0x23: {
      // Odd codes start the line where the last one ended. From 0x22 on the end is a pair of
      // signed bytes, dh before dv, added to the start.
      if (code == 0x20 || code == 0x22) place_ = reader_.TakePoint();
      const Point from = place_;
      Point to;
      if (code >= 0x22) {
        const int dh = reader_.Take<int8_t>(), dv = reader_.Take<int8_t>();
        to = {ToCoordinate(from.v + dv), ToCoordinate(from.h + dh)};
      } else {
        to = reader_.TakePoint();
      }
      // place_ moves after the line, as Paint takes the start from it. If the data ran out, the
      // end would read as zeros, so nothing is drawn.
      if (reader_.isWhole()) Paint(PictureVerb::kFrame, [&] { procs_.LineProc(map_(to)); });
      place_ = to;
      return true;
    }
    case 0x28:
    case 0x29:
    case 0x2A:
    case 0x2B:
      DoText(code);
      return true;
    case 0x2C: {
      // The record has a reader of its own, so a wrong length for the name can't move the place in
      // the picture.
      Reader data(reader_.Take(reader_.Take<uint16_t>()));
      const int number = data.Word();
      const std::string_view name = data.Take(data.Take<uint8_t>());
      if (data.isWhole()) fonts_[number] = name;
      return true;
    }
    case 0x90:
    case 0x91:
    case 0x98:
    case 0x99:
    case 0x9A:
    case 0x9B:
      return DoBits(code);
    case 0xA0:
      reader_.Take(2);
      return true;
    case 0xA1:
      reader_.Take(2);
      reader_.Take(reader_.Take<uint16_t>());
      return true;
    case 0x8200:
      DoCompressed(reader_.Take(reader_.Take<uint32_t>()));
      return true;
  }
  if (code >= 0x30 && code < 0x90) return DoShape(code);
  constexpr struct {
    int first, last, size;  // below 0: so many bytes hold the length
  } kOthers[] = {{0x06, 0x06, 4}, {0x15, 0x16, 2},  {0x1D, 0x1F, 6},     {0x24, 0x2F, -2},    {0x92, 0xAF, -2},
                 {0xB0, 0xCF, 0}, {0xD0, 0xFE, -4}, {0x8000, 0x80FF, 0}, {0x8100, 0xFFFF, -4}};
  for (const auto& [first, last, size] : kOthers) {
    if (code < first || code > last) continue;
    reader_.Take(size >= 0 ? size : size == -2 ? reader_.Take<uint16_t>() : reader_.Take<uint32_t>());
    return true;
  }
  // The high byte gives half the size of the data: 0x0C00, the header, is followed by 0x0C * 2 =
  // 24 bytes.
  reader_.Take(code >= 0x100 ? (code >> 8) * 2 : 0);
  return code >= 0x100;
}

// Eight operations for each kind of shape: the five verbs, and the same again for the last shape.
bool Player::DoShape(int code) {
  // 0x5A, for one, splits into the kind 0x50, an oval, the bit for the last shape, and verb 2.
  const int kind = code & 0xF0;
  const bool isLast = code & 8;
  const auto verb = static_cast<PictureVerb>(code & 7);
  if (kind < 0x70 && !isLast) rect_ = reader_.TakeRect();
  Point angles{};
  if (kind == 0x60) angles = reader_.TakePoint();
  if (kind == 0x70 && !isLast) {
    const auto size = reader_.Take<uint16_t>();
    reader_.Take(8);
    // The size includes itself and the bounds: 22 leaves 12 bytes, so three points. Below 10 there
    // are none.
    Reader points(reader_.Take(size < 10 ? 0 : size - 10));
    polygon_.clear();
    for (int i = 0; i < (size - 10) / 4; ++i) polygon_.push_back(points.TakePoint());
  }
  if (kind == 0x80 && !isLast) region_ = TakeRegion(reader_);
  if (!reader_.isWhole()) return false;
  if (verb > PictureVerb::kFill) return true;  // free numbers
  Paint(verb, [&] {
    const Rect rect = map_(rect_);
    if (kind == 0x30) procs_.RectProc(verb, rect);
    if (kind == 0x40) procs_.RoundRectProc(verb, rect, map_.Width(corner_.h), map_.Height(corner_.v));
    if (kind == 0x50) procs_.OvalProc(verb, rect);
    if (kind == 0x60) procs_.ArcProc(verb, rect, angles.v, angles.h);
    if (kind == 0x70) {
      std::vector<Point> points;
      for (Point point : polygon_) points.push_back(map_(point));
      procs_.PolyProc(verb, points);
    }
    if (kind == 0x80) procs_.RegionProc(verb, map_(region_));
  });
  return true;
}

void Player::DoText(int code) {
  if (code == 0x28) textPlace_ = reader_.TakePoint();
  // The offsets are unsigned bytes and count from the start of the last text, not from its end. If
  // both are there, the horizontal one comes first.
  if (code == 0x29 || code == 0x2B) textPlace_.h = ToCoordinate(textPlace_.h + reader_.Take<uint8_t>());
  if (code == 0x2A || code == 0x2B) textPlace_.v = ToCoordinate(textPlace_.v + reader_.Take<uint8_t>());
  const std::string_view bytes = reader_.Take(reader_.Take<uint8_t>());
  if (!reader_.isWhole()) return;
  Paint(PictureVerb::kPaint, [&] {
    const std::string& name = fonts_[font_];
    const int size = textSize_ > 0 ? textSize_ : 12;
    // The mapped height of 1000 gives the scale in thousandths: at half size it is 500, and text
    // of 12 becomes 6. The horizontal scale doesn't count.
    const auto scaled =
        static_cast<int16_t>(std::clamp(std::lround(map_.Height(1000) / 1000.0 * size * textScale_), 1L, 32767L));
    port_.text = {GetFNum(name), scaled, textFace_, textMode_};
    port_.pen = map_(textPlace_);
    procs_.TextProc({bytes, name, scaled, textFace_});
  });
}

bool Player::DoBits(int code) {
  // Codes from 0x9A on have no colour table, as the pixels hold the colours; odd codes add a
  // region that masks the image.
  const bool isDirect = code >= 0x9A, hasRegion = code & 1;
  if (isDirect) reader_.Take(4);
  const BitsHead head = TakeBitsHead(reader_);
  std::vector<uint32_t> colors{ToColor(backColor_), ToColor(foreColor_)};
  if (head.isPixelMap && !isDirect) colors = TakeColors(reader_);
  const Rect from = reader_.TakeRect(), to = reader_.TakeRect();
  const int16_t mode = reader_.Word();
  const Region mask = hasRegion ? map_(TakeRegion(reader_)) : Region();
  if (!head.isPixelMap && (mode & 7) == kSrcOr) colors[0] = kWhite;  // only the others are drawn
  if (head.pixelSize > 1 && head.pixelSize <= 8) colors.resize(256);
  const GWorld world = reader_.isWhole() ? TakeRows(reader_, head, colors) : nullptr;
  // The rows have no overall length, so after unreadable ones the next operation can't be found.
  if (!world) return false;
  Paint(PictureVerb::kPaint, [&] { procs_.BitsProc(world.get(), from, map_(to), mode, hasRegion ? &mask : nullptr); });
  return true;
}

// An image with a matrix that places it, and a description that begins with its own size and the coding.
void Player::DoCompressed(std::string_view data) {
  Reader reader(data);
  reader.Take(2);
  double matrix[9];
  for (double& each : matrix) each = reader.Take<int32_t>() / 65536.0;
  const auto matte = reader.Take<uint32_t>();
  reader.Take(10);
  const Rect from = reader.TakeRect();
  reader.Take(4);
  const auto mask = reader.Take<uint32_t>();
  // A copy looks ahead for the size and the coding. The reader itself then passes the whole
  // description, since the size counts from its beginning.
  Reader description = reader;
  const auto size = description.Take<uint32_t>();
  if (matte || mask || description.Take(4) != "jpeg") return;
  reader.Take(size);
  const std::unique_ptr<ImageFile> image = reader.isWhole() ? OpenImageFile(reader.Rest()) : nullptr;
  if (!image) return;
  const GWorld world = NewGWorld(32, {0, 0, ToCoordinate(image->info.height), ToCoordinate(image->info.width)});
  if (!world || !image->Read(GetGWorldPixMap(world.get()))) return;
  // Clamped first, because turning a double that is out of range into an integer is undefined.
  auto place = [](double at) { return ToCoordinate(static_cast<int64_t>(std::clamp(at, -32768.0, 32767.0))); };
  // Of the matrix only the scales (0 and 4) and the offsets (6 and 7) are used. A width of 100
  // with a scale of 0.5 and an offset of 20 goes from 20 to 70.
  const double width = (from.right - from.left) * matrix[0], height = (from.bottom - from.top) * matrix[4];
  const Rect to{place(matrix[7]), place(matrix[6]), place(matrix[7] + height), place(matrix[6] + width)};
  Paint(PictureVerb::kPaint, [&] { procs_.BitsProc(world.get(), from, map_(to), kSrcCopy, nullptr); });
}
}  // namespace

// ---- Drawing ----

void PictureProcs::TextProc(const PictureText& text) {
  // The picture's bytes count as Mac Roman and are converted to the script of the font. If that
  // fails, they are drawn as they are.
  const uint32_t script = FontScript();
  std::string bytes(text.bytes);
  if (script != kMacRoman) {
    std::string converted(LongestConversion(bytes.size(), kMacRoman, script), '\0');
    if (auto length = ConvertText(bytes, kMacRoman, script, converted.data(), converted.size()))
      bytes = converted.substr(0, *length);
  }
  DrawText(bytes);
}

void PictureProcs::LineProc(Point to) { LineTo(to.h, to.v); }
void PictureProcs::RectProc(PictureVerb verb, const Rect& rect) {
  // Apart from framing, the verbs differ in pattern, colour and mode, which Player::Paint has put
  // into the port by now. So painting also serves filling, erasing and inverting, here and in the
  // procs below.
  verb == PictureVerb::kFrame ? FrameRect(rect) : PaintRect(rect);
}
void PictureProcs::RoundRectProc(PictureVerb verb, const Rect& rect, int16_t ovalWidth, int16_t ovalHeight) {
  verb == PictureVerb::kFrame ? FrameRoundRect(rect, ovalWidth, ovalHeight)
                              : PaintRoundRect(rect, ovalWidth, ovalHeight);
}
void PictureProcs::OvalProc(PictureVerb verb, const Rect& rect) {
  verb == PictureVerb::kFrame ? FrameOval(rect) : PaintOval(rect);
}
void PictureProcs::ArcProc(PictureVerb verb, const Rect& rect, int16_t start, int16_t angle) {
  verb == PictureVerb::kFrame ? FrameArc(rect, start, angle) : PaintArc(rect, start, angle);
}
void PictureProcs::PolyProc(PictureVerb verb, std::span<const Point> points) {
  verb == PictureVerb::kFrame ? FramePoly(points) : PaintPoly(points);
}
void PictureProcs::RegionProc(PictureVerb verb, const Region& region) {
  verb == PictureVerb::kFrame ? FrameRgn(region) : PaintRgn(region);
}

void PictureProcs::BitsProc(GrafPtr source, const Rect& from, const Rect& to, int16_t mode, const Region* mask) {
  const Region clip = GetClip();
  if (mask) SetClip(SectRgn(clip, *mask));
  const bool isTransparent = mode == kTransparent || (mode & 0x3F) == kSrcOr;
  CopyBits(source, GetPort(), from, to, isTransparent ? kTransparent : kSrcCopy);
  SetClip(clip);
}

// Answers nothing if the frame is impossible or the start fits neither version. The size in the
// first two bytes is passed over, as 16 bits can't hold that of a larger picture.
std::optional<PictureInfo> GetPictInfo(std::string_view picture) {
  Reader reader(picture);
  reader.Take(2);
  PictureInfo info{reader.TakeRect()};
  if (!reader.isWhole() || !IsPossible(info.frame.right - info.frame.left, info.frame.bottom - info.frame.top))
    return {};
  const std::string_view start = reader.Rest().substr(0, 6);
  if (start.substr(0, 2) == std::string_view("\x11\x01", 2)) return info;
  if (start.substr(0, 4) != std::string_view("\x00\x11\x02\xFF", 4)) return {};
  reader.Take(4);
  // -2 marks the header that holds resolutions, with 16 bits behind the point: 0x00480000 is 72.
  // Without it, or with 0 or less, the defaults stay.
  if (reader.Take<uint16_t>() == 0x0C00 && reader.Word() == -2) {
    reader.Take(2);
    const int32_t across = reader.Take<int32_t>() >> 16, down = reader.Take<int32_t>() >> 16;
    if (across > 0) info.horizontalResolution = across;
    if (down > 0) info.verticalResolution = down;
  }
  return info;
}

void DrawPicture(std::string_view picture, const Rect& target) {
  PictureProcs procs;
  DrawPicture(picture, target, procs);
}

void DrawPicture(std::string_view picture, const Rect& target, PictureProcs& procs) {
  const auto info = GetPictInfo(picture);
  if (!info || EmptyRect(target)) return;
  GrafPort& port = *GetPort();
  // Copies, put back when the picture is done. The clip isn't among them: the player restores it
  // when it is destroyed, at the end of the statement that plays.
  const auto before = std::tuple(port.foreColor, port.backColor, port.pattern, port.penWidth, port.penHeight,
                                 port.penMode, port.pen, port.text);
  Player(picture, *info, target, procs).Play();
  std::tie(port.foreColor, port.backColor, port.pattern, port.penWidth, port.penHeight, port.penMode, port.pen,
           port.text) = before;
}
}  // namespace qz
