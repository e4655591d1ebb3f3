/*
 * Reads and writes TIFF through libtiff, which is looked up while the program runs and works on
 * memory instead of files. A Memory holds the bytes and the place in them, the callbacks Read,
 * Write, Seek and so on act on it, and File opens and closes libtiff's handle over it. TIFFFile
 * checks a page's fields when it is made, before anything is unpacked, and its Read falls back to
 * a lengthened copy if the file is cut off. WriteTIFF fills a string row by row, and the string is
 * complete once File has been closed.
 */
#include <tiffio.h>

#include <cstring>
#include <vector>

#include "platform/images/Formats.h"

namespace qz {
namespace {
struct TIFFLibrary {
  decltype(TIFFClientOpen)* open;
  decltype(TIFFClose)* close;
  decltype(TIFFSetErrorHandler)* setErrorHandler;
  decltype(TIFFSetWarningHandler)* setWarningHandler;
  decltype(TIFFNumberOfDirectories)* countPages;
  decltype(TIFFSetDirectory)* setPage;
  decltype(TIFFGetField)* getField;
  decltype(TIFFGetFieldDefaulted)* getAnyField;
  decltype(TIFFSetField)* setField;
  decltype(TIFFIsTiled)* isTiled;
  decltype(TIFFTileSize64)* tileSize;
  decltype(TIFFStripSize64)* stripSize;
  decltype(TIFFReadRGBAImageOriented)* read;
  decltype(TIFFWriteScanline)* writeRow;

  // Tries the newer library first and takes the older if there is none. Null if any function is
  // missing, and then the handlers aren't touched.
  static const TIFFLibrary* Get() {
    static TIFFLibrary functions;
    static const bool isThere = [] {
      Library library = FindLibrary("libtiff.so.6");
      if (!library) library = FindLibrary("libtiff.so.5");
      if (!library || !Find(library, "TIFFClientOpen", functions.open) ||
          !Find(library, "TIFFClose", functions.close) ||
          !Find(library, "TIFFSetErrorHandler", functions.setErrorHandler) ||
          !Find(library, "TIFFSetWarningHandler", functions.setWarningHandler) ||
          !Find(library, "TIFFNumberOfDirectories", functions.countPages) ||
          !Find(library, "TIFFSetDirectory", functions.setPage) || !Find(library, "TIFFGetField", functions.getField) ||
          !Find(library, "TIFFGetFieldDefaulted", functions.getAnyField) ||
          !Find(library, "TIFFSetField", functions.setField) || !Find(library, "TIFFIsTiled", functions.isTiled) ||
          !Find(library, "TIFFTileSize64", functions.tileSize) ||
          !Find(library, "TIFFStripSize64", functions.stripSize) ||
          !Find(library, "TIFFReadRGBAImageOriented", functions.read) ||
          !Find(library, "TIFFWriteScanline", functions.writeRow))
        return false;
      functions.setErrorHandler(nullptr);  // or it writes to the application's standard error
      functions.setWarningHandler(nullptr);
      return true;
    }();
    return isThere ? &functions : nullptr;
  }
};

// ---- A file in memory ----

struct Memory {
  // Has either `bytes` or `written`, and `written` decides which one counts. `at` may lie beyond
  // the end: reading there gives nothing, and writing fills the gap with zeros.
  std::string_view bytes{};        // to be read
  std::string* written = nullptr;  // or to be written
  size_t at = 0;
  bool isFull = false;  // there was no memory

  size_t Size() const { return written ? written->size() : bytes.size(); }
};
Memory& ToMemory(thandle_t handle) { return *static_cast<Memory*>(handle); }

tmsize_t Read(thandle_t handle, void* to, tmsize_t size) {
  Memory& memory = ToMemory(handle);
  const std::string_view all = memory.written ? std::string_view(*memory.written) : memory.bytes;
  // substr throws if it starts behind the end, hence the min. It shortens the part by itself if
  // fewer than `size` bytes are left, and libtiff learns that from the result.
  const std::string_view part = all.substr(std::min(memory.at, all.size()), static_cast<size_t>(size));
  memcpy(to, part.data(), part.size());
  memory.at += part.size();
  return static_cast<tmsize_t>(part.size());
}
tmsize_t Write(thandle_t handle, void* from, tmsize_t size) {
  Memory& memory = ToMemory(handle);
  if (!memory.written) return 0;
  const size_t end = memory.at + static_cast<size_t>(size);
  try {
    // Grows only when writing past the end, since libtiff also goes back to change places it wrote
    // before.
    if (end > memory.written->size()) memory.written->resize(end);
  } catch (const std::bad_alloc&) {  // libtiff must see an error, and go on to its end
    memory.isFull = true;
    return 0;
  }
  memcpy(memory.written->data() + memory.at, from, static_cast<size_t>(size));
  memory.at = end;
  return size;
}
toff_t Seek(thandle_t handle, toff_t offset, int from) {
  Memory& memory = ToMemory(handle);
  // A step back arrives as a huge unsigned number, and the sum wraps to the right place: 10 and -4
  // give 6.
  memory.at = static_cast<size_t>(from == SEEK_SET   ? offset
                                  : from == SEEK_CUR ? memory.at + offset
                                                     : memory.Size() + offset);
  return memory.at;
}
int Close(thandle_t) { return 0; }
toff_t SizeOf(thandle_t handle) { return ToMemory(handle).Size(); }
// Hands out the bytes themselves, so reading needs no copy and Unmap has nothing to free. It knows
// just `bytes`, which is why WriteTIFF opens its file without a map.
int Map(thandle_t handle, void** bytes, toff_t* size) {
  const std::string_view all = ToMemory(handle).bytes;
  *bytes = const_cast<char*>(all.data());
  *size = all.size();
  return 1;
}
void Unmap(thandle_t, void*, toff_t) {}

// Owns libtiff's handle, which is null if the file couldn't be opened. The handle keeps the
// address of `memory`, so that must outlive it. Closing a file that is being written still writes
// to it.
class File {
 public:
  File(Memory& memory, const char* mode)
      : tiff_(TIFFLibrary::Get()->open("", mode, &memory, qz::Read, Write, Seek, Close, SizeOf, Map, Unmap)) {}
  ~File() {
    if (tiff_) TIFFLibrary::Get()->close(tiff_);
  }
  File(const File&) = delete;
  File& operator=(const File&) = delete;
  TIFF* get() const { return tiff_; }

 private:
  TIFF* const tiff_;
};

class TIFFFile final : public StoredImage {
 public:
  TIFFFile(std::string_view bytes, int32_t index)
      : memory_{bytes}, page_(static_cast<tdir_t>(index - 1)), file_(memory_, "r") {
    const TIFFLibrary& library = *TIFFLibrary::Get();
    TIFF* const tiff = file_.get();
    if (!tiff) return;
    info.count = static_cast<int32_t>(std::min<uint64_t>(library.countPages(tiff), INT32_MAX));
    // Fields are those of the current page, so this comes before any of them is asked for.
    if (!library.setPage(tiff, page_)) return;
    // libtiff writes through these pointers without knowing their types, so each variable must
    // have the type that belongs to its field: 32 bits for the size, 16 for the counts, float for
    // the resolution.
    uint32_t width = 0, height = 0;
    library.getField(tiff, TIFFTAG_IMAGEWIDTH, &width);
    library.getField(tiff, TIFFTAG_IMAGELENGTH, &height);
    if (!IsPossibleSize(width, height)) return;
    info.width = static_cast<int32_t>(width);
    info.height = static_cast<int32_t>(height);
    uint16_t bits = 1, samples = 1, unit = RESUNIT_INCH;
    library.getAnyField(tiff, TIFFTAG_BITSPERSAMPLE, &bits);
    library.getAnyField(tiff, TIFFTAG_SAMPLESPERPIXEL, &samples);
    library.getAnyField(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
    // Asked before the file counts as open, so that Read isn't reached with parts too large to
    // unpack.
    if (samples > 64 || !HasPossibleParts(tiff, samples)) return;
    uint16_t turn = 1;
    library.getAnyField(tiff, TIFFTAG_ORIENTATION, &turn);
    if (turn >= 1 && turn <= 8) orientation = turn;
    // One or two samples are greys or places in a table, perhaps with an opacity.
    if (samples < 3) info.depth = 8;
    float across = 0, down = 0;
    library.getField(tiff, TIFFTAG_XRESOLUTION, &across);
    library.getField(tiff, TIFFTAG_YRESOLUTION, &down);
    // Without a real unit the numbers are a mere ratio, and the factor 0 drops them.
    const double perInch = unit == RESUNIT_INCH ? 1 : unit == RESUNIT_CENTIMETER ? 2.54 : 0;
    info.horizontalResolution = ToResolution(across * perInch);
    info.verticalResolution = ToResolution(down * perInch);
    isOpen_ = true;
  }
  bool isOpen() const { return isOpen_; }

  bool Read(const PixMap& to) override {
    // The second way copies the whole file, so it is taken only if the first one fails.
    if (!ReadStored(file_, to) && !ReadCutOff(to)) return false;
    for (int32_t y = 0; y < info.height; ++y) {
      uint32_t* const row = RowOf(to, y);
      for (int32_t x = 0; x < info.width; ++x) {  // the colours are multiplied by their opacity
        const uint32_t pixel = row[x], missing = 255 - TIFFGetA(pixel);
        // Adding what the opacity lacks lays the pixel over white. Red at half opacity comes as
        // 128, 0, 0 with 128: 127 is missing, which gives 255, 127, 127. libtiff keeps red in the
        // lowest byte, so the parts change places too.
        row[x] = (TIFFGetR(pixel) + missing) << 16 | (TIFFGetG(pixel) + missing) << 8 | (TIFFGetB(pixel) + missing);
      }
    }
    return true;
  }

 private:
  // What libtiff unpacks at once, however short the file is: a strip or tile, or those of each colour.
  static bool HasPossibleParts(TIFF* tiff, uint16_t samples) {
    const TIFFLibrary& library = *TIFFLibrary::Get();
    uint16_t planes = PLANARCONFIG_CONTIG;
    library.getAnyField(tiff, TIFFTAG_PLANARCONFIG, &planes);
    const uint64_t size = library.isTiled(tiff) ? library.tileSize(tiff) : library.stripSize(tiff);
    // At most 1 GiB in all. If each colour has its own plane, up to four parts are held at once,
    // so with three samples each may take 357,913,941 bytes.
    return size <= (uint64_t{1} << 30) / (planes == PLANARCONFIG_SEPARATE ? std::clamp<uint64_t>(samples, 1, 4) : 1);
  }

  bool ReadStored(const File& file, const PixMap& to) const {
    // Asking for the orientation that the page has makes libtiff leave the pixels as they are
    // stored. It is told no length of a row, so the rows of `to` must follow each other without
    // gaps. The 0 lets it go on after a fault.
    return TIFFLibrary::Get()->read(file.get(), info.width, info.height, to.baseAddr, orientation, 0);
  }

  // libtiff leaves out a strip that isn't whole. With zeros behind the file's end it reads what is there of it.
  bool ReadCutOff(const PixMap& to) const {
    std::string longer(memory_.bytes);
    // In a file of 100 bytes whose strip runs from 98 to 102, the missing two bytes become zeros.
    longer.resize(2 * longer.size());
    Memory memory{longer};
    // Needs a handle of its own, as the first one is bound to the short bytes, and so the page
    // must be set again. The copy, the Memory and the File go away in reverse order, which keeps
    // the bytes alive until the handle is closed.
    const File file(memory, "r");
    return file.get() && TIFFLibrary::Get()->setPage(file.get(), page_) && ReadStored(file, to);
  }

  // Must stay declared before `file_`, which is opened on it and has to be closed before it goes.
  Memory memory_;
  const tdir_t page_;
  const File file_;
  bool isOpen_ = false;
};
}  // namespace

bool HasTIFF() { return TIFFLibrary::Get(); }

OpenedImage OpenTIFF(std::string_view bytes, int32_t index) {
  if (!HasTIFF()) return nullptr;
  auto file = std::make_unique<TIFFFile>(bytes, index);
  // The constructor has already checked the size, so being open is enough here.
  return file->isOpen() ? std::move(file) : nullptr;
}

// Needs HasTIFF() to be true. An empty string means that it failed.
std::string WriteTIFF(const PixMap& pixels, Resolution resolution) {
  const TIFFLibrary& library = *TIFFLibrary::Get();
  std::string written;
  Memory memory{{}, &written};
  {
    // The block ends before the result is looked at: closing writes the last strip and the fields,
    // and may itself run out of memory.
    const File file(memory, "wm");  // without a map
    TIFF* const tiff = file.get();
    if (!tiff) return {};
    const int32_t width = WidthOf(pixels), height = HeightOf(pixels);
    library.setField(tiff, TIFFTAG_IMAGEWIDTH, width);
    library.setField(tiff, TIFFTAG_IMAGELENGTH, height);
    library.setField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    library.setField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    library.setField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    library.setField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // The predictor belongs to this compression, and libtiff knows its field only after the
    // compression is set.
    library.setField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    library.setField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    // Strips of about 64 KiB: a width of 100 gives 65536 / 300 = 218 rows. From a width of 21,846
    // on the quotient is 0, and max keeps one row.
    library.setField(tiff, TIFFTAG_ROWSPERSTRIP, std::max(1, 65536 / (3 * width)));
    library.setField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    // Passed as double, as a float would be in a call with variable arguments.
    library.setField(tiff, TIFFTAG_XRESOLUTION, double(resolution.horizontal));
    library.setField(tiff, TIFFTAG_YRESOLUTION, double(resolution.vertical));
    std::vector<uint8_t> row(size_t{3} * width);
    for (int32_t y = 0; y < height; ++y) {
      const uint32_t* from = RowOf(pixels, y);
      for (size_t x = 0; x < size_t{1} * width; ++x)
        for (size_t part = 0; part < 3; ++part) row[3 * x + part] = static_cast<uint8_t>(from[x] >> (16 - 8 * part));
      // The row is filled afresh each time, which it must be, as libtiff's predictor may change it
      // in place.
      if (library.writeRow(tiff, row.data(), static_cast<uint32_t>(y), 0) < 0) return {};
    }
  }
  // A failed write during closing isn't reported by libtiff, so the Memory remembers it.
  return memory.isFull ? std::string() : written;
}
}  // namespace qz
