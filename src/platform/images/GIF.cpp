// Each frame changes what the ones before have left.
#include <gif_lib.h>

#include <cstring>
#include <vector>

#include "platform/images/Formats.h"

namespace qz {
namespace {
// Stands for emptiness: the start of a canvas and what a cleared frame leaves, since these pixels
// carry no opacity.
constexpr uint32_t kWhite = 0xFFFFFF;

struct GIF {
  decltype(DGifOpen)* open;
  decltype(DGifCloseFile)* close;
  decltype(DGifGetRecordType)* nextRecord;
  decltype(DGifGetImageDesc)* readFrameHead;
  decltype(DGifGetLine)* readLine;
  decltype(DGifGetCode)* readCode;
  decltype(DGifGetCodeNext)* readNextCode;
  decltype(DGifGetExtension)* readExtension;
  decltype(DGifGetExtensionNext)* readNextExtension;

  // The search runs once, at the first call. One missing function makes the whole table count as
  // missing, so whoever gets a pointer may call any of its members.
  static const GIF* Get() {
    static GIF functions;
    static const bool isThere = [] {
      const Library library = FindLibrary("libgif.so.7");
      return library && Find(library, "DGifOpen", functions.open) && Find(library, "DGifCloseFile", functions.close) &&
             Find(library, "DGifGetRecordType", functions.nextRecord) &&
             Find(library, "DGifGetImageDesc", functions.readFrameHead) &&
             Find(library, "DGifGetLine", functions.readLine) && Find(library, "DGifGetCode", functions.readCode) &&
             Find(library, "DGifGetCodeNext", functions.readNextCode) &&
             Find(library, "DGifGetExtension", functions.readExtension) &&
             Find(library, "DGifGetExtensionNext", functions.readNextExtension);
    }();
    return isThere ? &functions : nullptr;
  }
};

// The library's source of bytes: UserData points to the rest_ of a Frames, which gets shorter with
// each read. Near the end fewer bytes come than were asked for, and the library takes that as a
// failed read.
int ReadBytes(GifFileType* file, GifByteType* to, int size) {
  auto& rest = *static_cast<std::string_view*>(file->UserData);
  const std::string_view part = rest.substr(0, static_cast<size_t>(size));
  memcpy(to, part.data(), part.size());
  rest.remove_prefix(part.size());
  return static_cast<int>(part.size());
}

// One way through the file.
class Frames {
 public:
  // Opening already reads the head and the common colours through ReadBytes, so rest_ has to be
  // declared before file_. The library keeps the address of rest_, which is why a Frames can't be
  // copied. GIF::Get() must not be null here.
  explicit Frames(std::string_view bytes) : rest_(bytes), file_(GIF::Get()->open(&rest_, ReadBytes, nullptr)) {}
  ~Frames() {
    if (file_) GIF::Get()->close(file_, nullptr);
  }
  Frames(const Frames&) = delete;
  Frames& operator=(const Frames&) = delete;
  const GifFileType* get() const { return file_; }

  size_t RestLength() const { return rest_.size(); }  // behind a whole frame: where the next one begins
  // Places count from the end of the file, so they hold for another Frames over the same bytes.
  // Opening has used up only the head by then; a restLength above the present one would make the
  // subtraction wrap.
  void GoTo(size_t restLength) { rest_.remove_prefix(rest_.size() - restLength); }

  bool Next() {  // to the next frame's head
    // An extension describes just the frame that follows it, so nothing of the frame before may
    // remain.
    transparent_ = -1;
    disposal_ = 0;
    for (GifRecordType record; gif_.nextRecord(file_, &record) == GIF_OK && record != TERMINATE_RECORD_TYPE;) {
      if (record == IMAGE_DESC_RECORD_TYPE) return gif_.readFrameHead(file_) == GIF_OK;
      if (record == EXTENSION_RECORD_TYPE && !ReadExtension()) return false;
    }
    return false;
  }

  // Passes over the packed pixels block by block without unpacking them, which is enough for
  // counting. A null block marks the frame's end.
  bool Skip() {
    GifByteType* block;
    int size;
    bool isWhole = gif_.readCode(file_, &size, &block) == GIF_OK;
    while (isWhole && block) isWhole = gif_.readNextCode(file_, &block) == GIF_OK;
    return isWhole;
  }

  bool DrawOn(const PixMap& canvas) {
    const GifImageDesc& place = file_->Image;
    // A frame's own colours go before the common ones.
    const ColorMapObject* colors = place.ColorMap ? place.ColorMap : file_->SColorMap;
    if (!colors || !IsPossibleSize(place.Width, place.Height)) return false;
    std::vector<GifPixelType> line(static_cast<size_t>(place.Width));
    // Interlaced rows come in four passes. With a height of 10 the order is 0, 8, then 4, then 2,
    // 6, then 1, 3, 5, 7, 9.
    constexpr int kStarts[] = {0, 4, 2, 1}, kSteps[] = {8, 8, 4, 2};
    for (int pass = 0; pass < (place.Interlace ? 4 : 1); ++pass) {
      for (int y = place.Interlace ? kStarts[pass] : 0; y < place.Height; y += place.Interlace ? kSteps[pass] : 1) {
        if (gif_.readLine(file_, line.data(), place.Width) != GIF_OK) return false;
        // Skipped only after reading: lines come in sequence, and the frame has to be read to its
        // end before RestLength() tells where the next one begins.
        if (y + place.Top >= HeightOf(canvas)) continue;
        uint32_t* const row = RowOf(canvas, y + place.Top);
        for (int x = 0; x < std::min(place.Width, WidthOf(canvas) - place.Left); ++x) {
          const int index = line[static_cast<size_t>(x)];
          // The pixel keeps what earlier frames left there.
          if (index == transparent_ || index >= colors->ColorCount) continue;
          const GifColorType& color = colors->Colors[index];
          row[x + place.Left] = uint32_t{color.Red} << 16 | uint32_t{color.Green} << 8 | color.Blue;
        }
      }
    }
    return true;
  }

  // What is where the frame will be, if that comes back afterwards.
  std::vector<uint32_t> TakeRestored(const PixMap& canvas) const {
    // Call this after Next(), which sets disposal_ and the place, and before DrawOn(), which
    // overwrites the pixels. For other disposals it stays empty.
    std::vector<uint32_t> pixels;
    if (disposal_ == kRestore)
      ForEachRow(canvas, [&](uint32_t* row, size_t width) { pixels.insert(pixels.end(), row, row + width); });
    return pixels;
  }
  // Before the next frame.
  void Dispose(const PixMap& canvas, const std::vector<uint32_t>& restored) const {
    if (disposal_ != kClear && disposal_ != kRestore) return;
    // The rows were taken by the same ForEachRow, so they come back in the same order and width,
    // provided the canvas has the same size and Next() hasn't been called since.
    const uint32_t* from = restored.data();
    ForEachRow(canvas, [&](uint32_t* row, size_t width) {
      if (disposal_ == kClear) return void(std::fill_n(row, width, kWhite));
      std::copy_n(from, width, row);
      from += width;
    });
  }

 private:
  static constexpr int kClear = 2, kRestore = 3;

  template <class Do>
  void ForEachRow(const PixMap& canvas, Do act) const {  // of the frame, as far as it is on the canvas
    const GifImageDesc& place = file_->Image;
    // Zero or less when the frame begins at or beyond the right edge.
    const int width = std::min(place.Width, WidthOf(canvas) - place.Left);
    if (width <= 0) return;
    for (int y = place.Top; y < std::min(place.Top + place.Height, HeightOf(canvas)); ++y)
      act(RowOf(canvas, y) + place.Left, static_cast<size_t>(width));
  }

  bool ReadExtension() {
    GifByteType* block;
    int code;
    bool isWhole = gif_.readExtension(file_, &code, &block) == GIF_OK;
    while (isWhole && block) {
      if (code == GRAPHICS_EXT_FUNC_CODE && block[0] >= 4) {  // its length, then flags, the delay, and a colour
        // Flags of 9, binary 1001, give a disposal of 2, which clears, and the lowest bit says
        // that block[4] is the transparent colour. Without that bit, -1 matches no index.
        disposal_ = block[1] >> 2 & 7;
        transparent_ = block[1] & 1 ? block[4] : -1;
      }
      isWhole = gif_.readNextExtension(file_, &block) == GIF_OK;
    }
    return isWhole;
  }

  const GIF& gif_ = *GIF::Get();
  std::string_view rest_;
  GifFileType* const file_;
  int transparent_ = -1, disposal_ = 0;
};

// Frames are asked for one after the other, each by opening the file anew. So what the next one is drawn on stays.
struct NextFrame {
  // At 4 bytes each, 16 MB, as for 2048 by 2048.
  static constexpr size_t kMostPixels = 1 << 22;
  static NextFrame& Get() {
    // Never destroyed, so it can be used until the very end of the process.
    static auto& next = *new NextFrame;
    return next;
  }

  size_t file = 0;  // the hash of its bytes
  // The frame that is to be drawn next on the canvas, counted from 1; 0: nothing is kept. The
  // count is that of the whole file, so it needn't be counted again.
  int32_t index = 0, count = 0;
  size_t restLength = 0;
  std::vector<uint32_t> canvas{};
};

class GIFFile final : public StoredImage {
 public:
  // The first frame needs nothing from before, so the bytes are hashed only for later ones.
  GIFFile(std::string_view bytes, int32_t index)
      : bytes_(bytes), index_(index), hash_(index > 1 ? std::hash<std::string_view>()(bytes) : 0) {
    Frames frames(bytes);
    if (!frames.get() || !IsPossibleSize(frames.get()->SWidth, frames.get()->SHeight)) return;
    info.width = frames.get()->SWidth;
    info.height = frames.get()->SHeight;
    info.depth = 8;
    info.count = GoesOn() ? NextFrame::Get().count : 0;
    while (!GoesOn() && frames.Next()) {
      // Counted before its pixels are passed over: a frame that breaks off still counts, as the
      // last one, and Read() shows what can be had of it.
      ++info.count;
      if (!frames.Skip()) break;
    }
  }
  bool isOpen() const { return info.width && info.count; }

  bool Read(const PixMap& to) override {
    Frames frames(bytes_);
    int32_t i = 1;
    if (GoesOn()) {
      const NextFrame& next = NextFrame::Get();
      i = next.index;
      frames.GoTo(next.restLength);
      for (int32_t y = 0; y < info.height; ++y) std::copy_n(&next.canvas[RowStart(y)], info.width, RowOf(to, y));
    } else {
      for (int32_t y = 0; y < info.height; ++y) std::fill_n(RowOf(to, y), info.width, kWhite);
    }
    for (; i <= index_ && frames.Next(); ++i) {
      // The order matters: save, draw, then dispose. The frame asked for stays undisposed in what
      // the caller gets; KeepNext() disposes of it on a copy.
      const std::vector<uint32_t> restored = frames.TakeRestored(to);
      // A broken frame ends the way, but the rows drawn so far are still an answer.
      if (!frames.DrawOn(to)) break;
      if (i < index_)
        frames.Dispose(to, restored);
      else
        KeepNext(frames, to, restored);
    }
    return true;
  }

 private:
  bool GoesOn() const {
    const NextFrame& next = NextFrame::Get();
    // A kept canvas also serves later frames: kept for 5 and asked for 7, Read() draws 5, 6 and 7.
    // Asked for 4, it begins at the first again.
    return index_ > 1 && next.index > 1 && next.index <= index_ && next.file == hash_;
  }

  size_t RowStart(int32_t y) const { return size_t{1} * y * info.width; }

  std::vector<uint32_t> Copy(const PixMap& pixels) const {
    std::vector<uint32_t> copy(RowStart(info.height));
    for (int32_t y = 0; y < info.height; ++y) std::copy_n(RowOf(pixels, y), info.width, &copy[RowStart(y)]);
    return copy;
  }

  void KeepNext(const Frames& frames, const PixMap& drawn, const std::vector<uint32_t>& restored) const {
    if (index_ == 1) return;
    NextFrame& next = NextFrame::Get();
    // Emptied first, which frees the old canvas before a new one is made. If memory runs out in
    // Copy(), index is 0 and GoesOn() refuses it.
    next = {};
    if (index_ == info.count || RowStart(info.height) > NextFrame::kMostPixels) return;
    std::vector<uint32_t> canvas = Copy(drawn);
    PixMap pixels = drawn;
    // The same bounds over the copy's memory, whose rows follow each other without gaps.
    pixels.baseAddr = canvas.data();
    pixels.rowBytes = info.width * 4;
    frames.Dispose(pixels, restored);
    next = {hash_, index_ + 1, info.count, frames.RestLength(), std::move(canvas)};
  }

  const std::string_view bytes_;
  const int32_t index_;
  const size_t hash_;
};
}  // namespace

OpenedImage OpenGIF(std::string_view bytes, int32_t index) {
  // Has to come before GIFFile, whose Frames use the table unasked.
  if (!GIF::Get()) return nullptr;
  auto file = std::make_unique<GIFFile>(bytes, index);
  return file->isOpen() ? std::move(file) : nullptr;
}
}  // namespace qz
