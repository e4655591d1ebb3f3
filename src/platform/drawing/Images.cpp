// Pictures with opacity, scaled smoothly. Of a large one only what shows is looked at, so that drawing it costs as much
// as a small one.
#include <cmath>
#include <cstring>
#include <new>
#include <vector>

#include "platform/drawing/Context.h"
#include "platform/drawing/PageImages.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Printing.h"

namespace qz {
namespace {
constexpr uint32_t kOpaque = 0xFF000000, kWhite = 0xFFFFFF;

// One direction of an image, in cells: the image's pixels or, where it gets smaller, as much of it as one of the
// target's pixels covers.
struct Lane {
  double start, step;  // of the image's pixels: where the first cell begins, and how wide each is
  int count;
  double scale, offset;  // the cell at the target's pixel x is scale * x + offset

  bool IsShrunk() const { return step > 1; }
  Lane Between(int first, int until) const { return {start + first * step, step, until - first, scale, offset}; }
  // Where among those of another drawing the first cell is, or would be; none: they lie between each other.
  std::optional<int> PlaceIn(const Lane& other) const {
    const double cells = (start - other.start) / step, whole = std::round(cells);
    constexpr double kSamePlace = 1.0 / 256;  // of a pixel
    const bool isSame = step == other.step && std::abs(cells - whole) < kSamePlace;
    return isSame ? std::optional(static_cast<int>(whole)) : std::nullopt;
  }
};

struct Cells {
  Lane across, down;

  bool AreShrunk() const { return across.IsShrunk() || down.IsShrunk(); }
  size_t Count() const { return size_t{1} * across.count * down.count; }
};

// A part of an image as cairo wants it: one pixel for each cell, its colours multiplied by its opacity.
struct Part {
  Cells cells;
  std::unique_ptr<uint32_t[]> pixels{};
  Surface surface{};  // with them
};
}  // namespace

struct CGImage {
  PixMap colors, mask;  // without a mask, its baseAddr is null
  bool whiteIsTransparent;
  mutable std::unique_ptr<Part> last{};        // most pictures are drawn again in the same size
  mutable std::optional<bool> isPhotograph{};  // none: no page has asked
  mutable bool hasSquarePixels = false;        // on a page, where others are smooth
};

namespace {
int Width(const PixMap& pixels) { return pixels.bounds.right - pixels.bounds.left; }
int Height(const PixMap& pixels) { return pixels.bounds.bottom - pixels.bounds.top; }
uint32_t* At(const PixMap& pixels, int column, int row) {
  return pixels.baseAddr + ptrdiff_t{row} * (pixels.rowBytes / 4) + column;
}

// ---- Opacity ----

void MaskRow(uint32_t* to, const uint32_t* colors, const uint32_t* mask, int count) {
  for (int i = 0; i < count; ++i) {
    uint32_t opacity = Opacity(mask[i]);
    auto multiply = [&](uint32_t colors) {  // two at once, 16 bits apart; divided by 255 and rounded
      uint32_t product = colors * opacity + 0x800080;
      return (product + (product >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    };
    to[i] = opacity << 24 | multiply(colors[i] & 0xFF00FF) | multiply(colors[i] >> 8 & 0xFF) << 8;
  }
}

bool HasOpacities(const CGImage& image) { return image.mask.baseAddr || image.whiteIsTransparent; }

// Some pixels of a row, multiplied by their opacity. They stay until the next call.
const uint32_t* ReadRow(const CGImage& image, int row, int left, int count) {
  const uint32_t* colors = At(image.colors, left, row);
  if (!HasOpacities(image)) return colors;
  static auto& read = *new std::vector<uint32_t>;
  read.assign(count, 0);
  if (image.whiteIsTransparent)
    std::transform(colors, colors + count, read.data(),
                   [](uint32_t pixel) { return (pixel & kWhite) == kWhite ? 0 : pixel | kOpaque; });
  else if (row < Height(image.mask))  // what lies outside a smaller mask is transparent
    MaskRow(read.data(), colors, At(image.mask, left, row), std::min(count, Width(image.mask) - left));
  return read.data();
}

// ---- Making it smaller: each pixel becomes the mean of those that it covers, so that no detail gets lost ----

struct Share {  // of one of the image's pixels in a mean
  int from;
  uint16_t part;  // of 65535
  bool isLast;    // in this mean
};

constexpr int kMostShares = 256;  // of that many, or more, none makes a difference that could be seen

std::vector<Share> Divide(const Lane& lane, int length) {
  std::vector<Share> shares;
  const int next = 1 + static_cast<int>(lane.step) / kMostShares;
  for (int cell = 0; cell < lane.count; ++cell) {
    constexpr double kLeast = 1.0 / 256;  // at the edges only what is there counts
    const double left = std::clamp(lane.start + cell * lane.step, 0.0, length - kLeast);
    const double right = std::clamp<double>(lane.start + (cell + 1) * lane.step, left + kLeast, length);
    int64_t before = 0;
    for (int from = static_cast<int>(left); from < right; from += next) {
      const int64_t upTo = std::lround((std::min<double>(from + next, right) - left) / (right - left) * 65535);
      shares.push_back({from, static_cast<uint16_t>(upTo - before), from + next >= right});
      before = upTo;
    }
  }
  return shares;
}

// Sums are counted in 1/256 of a colour, so that they need no more than 16 bits, which makes them fast.
void AddRow(uint16_t* __restrict sums, const uint8_t* __restrict bytes, uint16_t part, size_t count) {
  for (size_t i = 0; i < count; ++i)
    sums[i] += static_cast<uint16_t>(uint32_t{static_cast<uint16_t>(bytes[i] << 8)} * part >> 16);
}

void TakeMeans(uint32_t* pixels, const uint16_t* sums, const std::vector<Share>& shares) {
  constexpr uint64_t kTwo = 0x0000'FFFF'0000'FFFF, kHalf = 0x0080'0000'0080'0000;
  uint64_t even = kHalf, odd = kHalf;  // two sums each
  for (const Share& share : shares) {
    uint64_t four;
    memcpy(&four, sums + ptrdiff_t{4} * (share.from - shares[0].from), sizeof four);
    even += (four & kTwo) * share.part;
    odd += (four >> 16 & kTwo) * share.part;
    if (!share.isLast) continue;
    const uint64_t bytes = (even >> 24 & 0xFF'0000'00FF) | (odd >> 16 & 0xFF00'0000'FF00);
    *pixels++ = static_cast<uint32_t>(bytes | bytes >> 16);
    even = odd = kHalf;
  }
}

void Shrink(const CGImage& image, const Cells& cells, uint32_t* to, ptrdiff_t stride) {
  const std::vector<Share> rows = Divide(cells.down, Height(image.colors));
  const std::vector<Share> columns = Divide(cells.across, Width(image.colors));
  const int left = columns.front().from, width = columns.back().from + 1 - left;
  // What the rows of a mean lose, as each adds a whole number.
  const auto lost = static_cast<uint16_t>(std::min<double>(cells.down.step, kMostShares) / 2);
  std::vector<uint16_t> sums(size_t{4} * width, lost);
  for (const Share& row : rows) {
    const uint32_t* from = ReadRow(image, row.from, left, width);
    AddRow(sums.data(), reinterpret_cast<const uint8_t*>(from), row.part, sums.size());
    if (!row.isLast) continue;
    TakeMeans(to, sums.data(), columns);
    to += stride;
    std::fill(sums.begin(), sums.end(), lost);
  }
}

// ---- What cairo draws ----

// The cells that show. The image's edge lies at the target's pixel `edge`; each of its pixels is `scale` of those wide,
// less than 0 when it is turned round.
Lane ToCells(double edge, double scale, int length, double shownFrom, double shownTo) {
  const double size = std::abs(scale);
  // Cairo takes the mean of two neighbours. Down to this size hardly anything gets lost by that, and at exactly half of
  // it nothing at all.
  constexpr double kSmallestForTwo = 0.75;
  const bool isHalf = size == 0.5 && edge == std::floor(edge);
  if (size < kSmallestForTwo && !isHalf) {
    const double first = std::floor(shownFrom), last = std::ceil(shownTo);
    const double begin = scale > 0 ? first : last, direction = scale > 0 ? 1 : -1;
    return {(begin - edge) / scale, 1 / size, static_cast<int>(last - first), direction, -direction * begin};
  }
  auto [from, to] = std::minmax({(shownFrom - edge) / scale, (shownTo - edge) / scale});
  // And their neighbours, for the smoothing.
  const int first = static_cast<int>(std::clamp<double>(std::floor(from) - 1, 0, length - 1));
  const int last = static_cast<int>(std::clamp<double>(std::ceil(to) + 1, first + 1, length));
  return {double(first), 1, last - first, 1 / scale, -edge / scale - first};
}

// RGB24 when all are opaque, otherwise ARGB32.
Surface Wrap(uint32_t* pixels, bool areOpaque, int width, int height, int rowBytes) {
  return Surface(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels),
                                                     areOpaque ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32, width,
                                                     height, rowBytes));
}

void Read(const CGImage& image, const Cells& cells, uint32_t* to, ptrdiff_t stride) {
  const auto [across, down] = cells;
  if (across.count <= 0 || down.count <= 0) return;
  if (cells.AreShrunk()) return Shrink(image, cells, to, stride);
  for (int row = 0; row < down.count; ++row, to += stride)
    std::copy_n(ReadRow(image, static_cast<int>(down.start) + row, static_cast<int>(across.start), across.count),
                across.count, to);
}

// Takes over what the last part has of them: somebody may be moving about in the picture. Null without memory.
std::unique_ptr<Part> Make(const CGImage& image, const Cells& cells, const Part* last) {
  const size_t count = cells.Count();
  auto part = std::make_unique<Part>(cells, std::unique_ptr<uint32_t[]>(new (std::nothrow) uint32_t[count]));
  uint32_t* const pixels = part->pixels.get();
  if (!pixels) return nullptr;
  const auto& [across, down] = cells;
  const int width = across.count, height = down.count;
  auto read = [&](int left, int top, int right, int bottom) {
    Read(image, {across.Between(left, right), down.Between(top, bottom)}, pixels + ptrdiff_t{top} * width + left,
         width);
  };
  const auto h = last ? across.PlaceIn(last->cells.across) : std::nullopt;
  const auto v = last ? down.PlaceIn(last->cells.down) : std::nullopt;
  const int left = h ? std::max(-*h, 0) : 0, right = h ? std::min(last->cells.across.count - *h, width) : 0;
  const int top = v ? std::max(-*v, 0) : 0, bottom = v ? std::min(last->cells.down.count - *v, height) : 0;
  if (left < right && top < bottom) {
    const int lastWidth = last->cells.across.count;
    for (int row = top; row < bottom; ++row)
      std::copy_n(last->pixels.get() + ptrdiff_t{row + *v} * lastWidth + left + *h, right - left,
                  pixels + ptrdiff_t{row} * width + left);
    read(0, 0, width, top);
    read(0, top, left, bottom);
    read(right, top, width, bottom);
    read(0, bottom, width, height);
  } else {
    read(0, 0, width, height);
  }
  const bool areOpaque =
      !HasOpacities(image) || std::all_of(pixels, pixels + count, [](uint32_t pixel) { return pixel >= kOpaque; });
  part->surface = Wrap(pixels, areOpaque, width, height, width * 4);
  return part;
}

// The image's own, or those of the last part, where the cells then get their places. Null without memory.
Surface PixelsFor(const CGImage& image, Cells& cells, bool canBeItsOwn) {
  Lane &across = cells.across, &down = cells.down;
  if (canBeItsOwn && !cells.AreShrunk() && !HasOpacities(image)) {
    uint32_t* first = At(image.colors, static_cast<int>(across.start), static_cast<int>(down.start));
    return Wrap(first, true, across.count, down.count, image.colors.rowBytes);
  }
  std::unique_ptr<Part>& last = image.last;
  auto isWithin = [](const Lane& lane, const Lane& other) {
    const std::optional<int> place = lane.PlaceIn(other);
    return place && *place >= 0 && *place + lane.count <= other.count;
  };
  if (!last || !isWithin(across, last->cells.across) || !isWithin(down, last->cells.down))
    last = Make(image, cells, last.get());
  if (!last) return nullptr;
  across.offset += *across.PlaceIn(last->cells.across);
  down.offset += *down.PlaceIn(last->cells.down);
  return Surface(cairo_surface_reference(last->surface.get()));
}

struct Box2D {
  double left, top, right, bottom;
};

// ---- What a printed page gets ----

// The cells that show, and their neighbours. They are counted from the image's edge, so that the place on the page
// makes no difference to the pixels. A photograph has as many as paper can show of that size in inches.
Lane ToPageCells(double edge, double scale, int length, double from, double to, double inches, bool isPhotograph) {
  constexpr double kExact = 1e-6;
  const int most =
      isPhotograph ? static_cast<int>(std::clamp<double>(inches * kDotsOfPhotographs + kExact, 1, length)) : length;
  const double step = double(length) / most, size = scale * step;
  auto [first, last] = std::minmax({(from - edge) / size, (to - edge) / size});
  const int begin = static_cast<int>(std::clamp<double>(std::floor(first + kExact) - 1, 0, most - 1));
  const int end = static_cast<int>(std::clamp<double>(std::ceil(last - kExact) + 1, begin + 1, most));
  return {begin * step, step, end - begin, 1 / size, -edge / size - begin};
}

Cells CellsForPage(cairo_t* painter, const CGImage& image, const CGRect& rect, const Box2D& shown) {
  constexpr double kPointsPerInch = 72;
  const PixMap& colors = image.colors;
  if (!image.isPhotograph) image.isPhotograph = IsPhotograph(colors);
  cairo_matrix_t toPage;
  cairo_get_matrix(painter, &toPage);
  double across, down;  // inches in one of the painter's units
  cairo_surface_get_device_scale(cairo_get_target(painter), &across, &down);
  across *= std::hypot(toPage.xx, toPage.yx) / kPointsPerInch;
  down *= std::hypot(toPage.xy, toPage.yy) / kPointsPerInch;
  return {ToPageCells(rect.x, rect.width / Width(colors), Width(colors), shown.left, shown.right,
                      std::abs(rect.width) * across, *image.isPhotograph),
          ToPageCells(rect.y, rect.height / Height(colors), Height(colors), shown.top, shown.bottom,
                      std::abs(rect.height) * down, *image.isPhotograph)};
}

// Null without memory.
Surface ColorsOf(const CGImage& image, const Cells& cells) {
  const auto& [across, down] = cells;
  if (!cells.AreShrunk())
    return Wrap(At(image.colors, static_cast<int>(across.start), static_cast<int>(down.start)), true, across.count,
                down.count, image.colors.rowBytes);
  Surface colors(cairo_image_surface_create(CAIRO_FORMAT_RGB24, across.count, down.count));
  auto* pixels = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(colors.get()));
  if (!pixels) return nullptr;
  Read({image.colors, {}, false}, cells, pixels, cairo_image_surface_get_stride(colors.get()) / 4);
  cairo_surface_mark_dirty(colors.get());
  return colors;
}

// Where the part shows at all it gets its own colours: those of what is transparent would make a rim.
void TakeShownColors(const Surface& colors, const Part& part) {
  auto* row = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(colors.get()));
  const uint32_t* from = part.pixels.get();
  for (int y = 0; y < part.cells.down.count; ++y, row += cairo_image_surface_get_stride(colors.get()) / 4)
    for (int x = 0; x < part.cells.across.count; ++x, ++from) {
      const uint32_t opacity = *from >> 24;
      if (!opacity) continue;
      auto whole = [&](int shift) {
        return std::min(((*from >> shift & 0xFF) * 255 + opacity / 2) / opacity, 255u) << shift;
      };
      row[x] = whole(16) | whole(8) | whole(0);
    }
  cairo_surface_mark_dirty(colors.get());
}

// Times `alpha`. Null without memory.
Surface OpacitiesOf(const Part& part, double alpha) {
  const auto& [across, down] = part.cells;
  Surface opacities(cairo_image_surface_create(CAIRO_FORMAT_A8, across.count, down.count));
  unsigned char* row = cairo_image_surface_get_data(opacities.get());
  if (!row) return nullptr;
  const uint32_t* from = part.pixels.get();
  for (int i = 0; i < down.count; ++i, from += across.count, row += cairo_image_surface_get_stride(opacities.get()))
    std::transform(from, from + across.count, row,
                   [&](uint32_t pixel) { return static_cast<uint8_t>(std::lround((pixel >> 24) * alpha)); });
  cairo_surface_mark_dirty(opacities.get());
  return opacities;
}

void SetPattern(cairo_t* painter, const Surface& pixels, const Cells& cells, cairo_extend_t extend) {
  cairo_set_source_surface(painter, pixels.get(), 0, 0);
  cairo_pattern_t* pattern = cairo_get_source(painter);
  const cairo_matrix_t matrix{cells.across.scale, 0, 0, cells.down.scale, cells.across.offset, cells.down.offset};
  cairo_pattern_set_matrix(pattern, &matrix);
  cairo_pattern_set_filter(pattern, CAIRO_FILTER_BILINEAR);
  cairo_pattern_set_extend(pattern, extend);
}

// A page gets the opacities by themselves: its readers scale them apart from the colours, which even what is
// transparent must keep for that.
[[nodiscard]] bool SetPageSource(cairo_t* painter, const CGImage& image, const CGRect& rect, const Box2D& shown,
                                 double alpha, Surface& opacities) {
  const Cells cells = CellsForPage(painter, image, rect, shown);
  const Surface colors = ColorsOf(image, cells);
  if (!colors || cairo_surface_status(colors.get()) != CAIRO_STATUS_SUCCESS) return false;
  if (HasOpacities(image)) {
    const std::unique_ptr<Part> part = Make(image, cells, nullptr);
    if (!part) return false;
    const bool isOpaque = cairo_image_surface_get_format(part->surface.get()) == CAIRO_FORMAT_RGB24;
    if (!isOpaque && cells.AreShrunk()) TakeShownColors(colors, *part);
    if (!isOpaque && !(opacities = OpacitiesOf(*part, alpha))) return false;
  }
  PrepareForPage(colors.get(), opacities.get(), *image.isPhotograph);
  SetPattern(painter, colors, cells, CAIRO_EXTEND_NONE);
  if (image.hasSquarePixels) cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_NEAREST);
  return true;
}

// Upright in the rectangle; y grows downwards or, with a negative height, upwards from its lower edge. Only what lies
// in the box is going to be drawn. False: nothing of it shows, or there is no memory for it.
[[nodiscard]] bool SetSource(cairo_t* painter, const CGImage& image, const CGRect& rect, const Box2D& box, double alpha,
                             Surface& opacities) {
  Box2D clip;
  cairo_clip_extents(painter, &clip.left, &clip.top, &clip.right, &clip.bottom);
  const Box2D shown{std::max(box.left, clip.left), std::max(box.top, clip.top), std::min(box.right, clip.right),
                    std::min(box.bottom, clip.bottom)};
  if (!(shown.left < shown.right && shown.top < shown.bottom)) return false;
  if (IsPage(painter)) return SetPageSource(painter, image, rect, shown, alpha, opacities);

  cairo_surface_t* target = cairo_get_target(painter);
  cairo_matrix_t toPixels;
  cairo_get_matrix(painter, &toPixels);
  if (toPixels.xy != 0 || toPixels.yx != 0)  // turned: only the size counts
    toPixels = {std::hypot(toPixels.xx, toPixels.yx), 0, 0, std::hypot(toPixels.xy, toPixels.yy), 0, 0};
  double scale, sameScale;
  cairo_surface_get_device_scale(target, &scale, &sameScale);
  auto toCells = [&](double perPoint, double origin, double edge, double size, int length, double from, double to) {
    perPoint *= scale;
    origin *= scale;
    auto [first, last] = std::minmax({perPoint * from + origin, perPoint * to + origin});
    Lane lane = ToCells(perPoint * edge + origin, perPoint * size / length, length, first, last);
    lane.offset += lane.scale * origin;  // from here on for points
    lane.scale *= perPoint;
    return lane;
  };
  const PixMap& colors = image.colors;
  Cells cells{toCells(toPixels.xx, toPixels.x0, rect.x, rect.width, Width(colors), shown.left, shown.right),
              toCells(toPixels.yy, toPixels.y0, rect.y, rect.height, Height(colors), shown.top, shown.bottom)};

  const bool isOntoItself = cairo_image_surface_get_data(target) == reinterpret_cast<unsigned char*>(colors.baseAddr);
  const Surface pixels = PixelsFor(image, cells, !isOntoItself);
  if (!pixels || cairo_surface_status(pixels.get()) != CAIRO_STATUS_SUCCESS)
    return false;                                        // it would spoil the painter
  SetPattern(painter, pixels, cells, CAIRO_EXTEND_PAD);  // no edge fades into what isn't there
  return true;
}

void Paint(cairo_t* painter, const Surface& opacities, double alpha) {
  if (!opacities) return cairo_paint_with_alpha(painter, alpha);
  cairo_matrix_t place;
  cairo_pattern_get_matrix(cairo_get_source(painter), &place);
  cairo_pattern_t* mask = cairo_pattern_create_for_surface(opacities.get());
  cairo_pattern_set_matrix(mask, &place);
  cairo_pattern_set_filter(mask, cairo_pattern_get_filter(cairo_get_source(painter)));
  cairo_mask(painter, mask);
  cairo_pattern_destroy(mask);
}

// A printed page takes its copy of the pixels now, before anybody changes them.
void ReleaseSource(cairo_t* painter) {
  cairo_surface_t* pixels;
  cairo_pattern_get_surface(cairo_get_source(painter), &pixels);
  cairo_surface_flush(pixels);
  cairo_set_source_rgb(painter, 0, 0, 0);
}
}  // namespace

CGImageRef CreateCGImageForWorld(GrafPtr colors, GrafPtr mask, bool whiteIsTransparent) {
  const PixMap pixels = GetGWorldPixMap(colors);
  if (!pixels.baseAddr) return nullptr;
  return std::make_shared<CGImage>(pixels, mask ? GetGWorldPixMap(mask) : PixMap{}, whiteIsTransparent && !mask);
}

int CGImageGetWidth(const CGImageRef& image) { return Width(image->colors); }
int CGImageGetHeight(const CGImageRef& image) { return Height(image->colors); }

size_t CGImageGetHeldBytes(const CGImageRef& image) {
  return image->last ? image->last->cells.Count() * sizeof(uint32_t) : 0;
}

void CGContextDrawImage(CGContextRef context, const CGRect& rect, const CGImageRef& image) {
  if (!image || !(rect.width > 0 && rect.height > 0)) return;
  CGContextSaveGState(context);
  CGContextClipToRect(context, rect);
  DrawInContext(context, rect, [&](const ContextPainter& target) {
    const Box2D all{rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
    const CGRect upright{rect.x, rect.y + rect.height, rect.width, -rect.height};
    Surface opacities;
    if (!SetSource(target.painter, *image, upright, all, target.alpha, opacities)) return;
    Paint(target.painter, opacities, target.alpha);
    ReleaseSource(target.painter);
  });
  CGContextRestoreGState(context);
}

namespace {
void DrawImageIn(GrafPort& port, const CGImageRef& image, const Rect& part, const Rect& target, double alpha) {
  cairo_t* painter = port.Painter();
  if (!image || !painter || EmptyRect(part) || EmptyRect(target)) return;
  const double h = double(target.right - target.left) / (part.right - part.left);
  const double v = double(target.bottom - target.top) / (part.bottom - part.top);
  // All of the image, placed so that the part fills the target.
  const CGRect all{target.left - part.left * h, target.top - part.top * v, Width(image->colors) * h,
                   Height(image->colors) * v};
  const double left = std::max<double>(target.left, all.x), right = std::min<double>(target.right, all.x + all.width);
  const double top = std::max<double>(target.top, all.y), bottom = std::min<double>(target.bottom, all.y + all.height);
  Surface opacities;
  if (!SetSource(painter, *image, all, {left, top, right, bottom}, alpha, opacities)) return;
  cairo_new_path(painter);
  cairo_rectangle(painter, left, top, right - left, bottom - top);
  if (alpha == 1 && !opacities) {
    cairo_fill(painter);
  } else {
    cairo_save(painter);
    cairo_clip(painter);
    Paint(painter, opacities, alpha);
    cairo_restore(painter);
  }
  ReleaseSource(painter);
  port.Touch(target);
}
}  // namespace

void DrawImage(const CGImageRef& image, const Rect& part, const Rect& target, double alpha) {
  DrawImageIn(*GetPort(), image, part, target, alpha);
}

void PrintSquarePixels(bool areSquare) { GetPort()->printsSquarePixels = areSquare; }

void PrintPhotograph(GrafPort& page, GrafPtr photograph, GrafPtr mask, bool whiteIsTransparent, const Rect& part,
                     const Rect& target) {
  const CGImageRef image = CreateCGImageForWorld(photograph, mask, whiteIsTransparent);
  if (!image) return;
  image->isPhotograph = true;
  const bool isSmaller =
      target.right - target.left < part.right - part.left && target.bottom - target.top < part.bottom - part.top;
  image->hasSquarePixels = page.printsSquarePixels && !isSmaller;
  const Rect bounds = GetPortBounds(photograph);
  DrawImageIn(page, image, OffsetRect(part, -bounds.left, -bounds.top), target, 1);
}
}  // namespace qz
