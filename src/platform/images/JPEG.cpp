// clang-format off
#include <cstdio>  // jpeglib.h needs it
#include <jpeglib.h>
// clang-format on

#include <csetjmp>

#include "platform/ByteOrder.h"
#include "platform/images/Formats.h"

namespace qz {
namespace {
constexpr int kQuality = 90;
// A pixel is the number 0x00RRGGBB, so its bytes in memory are B, G, R, X on a little-endian
// machine and X, R, G, B on a big-endian one. With this libjpeg reads and writes rows of a PixMap
// directly, without a copy.
constexpr J_COLOR_SPACE kPixels = std::endian::native == std::endian::little ? JCS_EXT_BGRX : JCS_EXT_XRGB;

// The functions of libjpeg, found while the program runs. Their types come from the header through
// decltype, so nothing links to the library, and a system without it merely lacks the format.
struct JPEG {
  decltype(jpeg_std_error)* initErrors;
  decltype(jpeg_CreateDecompress)* initRead;
  decltype(jpeg_mem_src)* readFrom;
  decltype(jpeg_save_markers)* keepMarkers;
  decltype(jpeg_read_header)* readHeader;
  decltype(jpeg_start_decompress)* startReading;
  decltype(jpeg_read_scanlines)* readRows;
  decltype(jpeg_destroy_decompress)* closeRead;
  decltype(jpeg_CreateCompress)* initWrite;
  decltype(jpeg_set_defaults)* setDefaults;
  decltype(jpeg_set_quality)* setQuality;
  decltype(jpeg_start_compress)* startWriting;
  decltype(jpeg_write_scanlines)* writeRows;
  decltype(jpeg_finish_compress)* finishWriting;
  decltype(jpeg_destroy_compress)* closeWrite;

  // Searches once, at the first call, and remembers the outcome. Null if the library or a single
  // function is missing, so whoever gets a pointer can call each member.
  static const JPEG* Get() {
    static JPEG functions;
    static const bool isThere = [] {  // its records are laid out by the version
      const Library library = FindLibrary("libjpeg.so." + std::to_string(JPEG_LIB_VERSION >= 80 ? 8 : 62));
      return library && Find(library, "jpeg_std_error", functions.initErrors) &&
             Find(library, "jpeg_CreateDecompress", functions.initRead) &&
             Find(library, "jpeg_mem_src", functions.readFrom) &&
             Find(library, "jpeg_save_markers", functions.keepMarkers) &&
             Find(library, "jpeg_read_header", functions.readHeader) &&
             Find(library, "jpeg_start_decompress", functions.startReading) &&
             Find(library, "jpeg_read_scanlines", functions.readRows) &&
             Find(library, "jpeg_destroy_decompress", functions.closeRead) &&
             Find(library, "jpeg_CreateCompress", functions.initWrite) &&
             Find(library, "jpeg_set_defaults", functions.setDefaults) &&
             Find(library, "jpeg_set_quality", functions.setQuality) &&
             Find(library, "jpeg_start_compress", functions.startWriting) &&
             Find(library, "jpeg_write_scanlines", functions.writeRows) &&
             Find(library, "jpeg_finish_compress", functions.finishWriting) &&
             Find(library, "jpeg_destroy_compress", functions.closeWrite);
    }();
    return isThere ? &functions : nullptr;
  }
};

// Damage is passed over in silence. Where libjpeg gives up it must not return, and would end the process by itself.
class Errors : public jpeg_error_mgr {
 public:
  Errors() : jpeg_error_mgr() {
    // initErrors fills in all handlers, so the two of our own must be set after it.
    JPEG::Get()->initErrors(this);
    emit_message = [](j_common_ptr, int) {};
    error_exit = [](j_common_ptr codec) { longjmp(static_cast<Errors*>(codec->err)->wayOut_, 1); };
  }

  // False: it gave up. No destructor runs then, so `work` may own nothing.
  template <class Work>
  bool Survive(Work work) {
    // setjmp gives 0 at first and 1 when error_exit jumps back. It has to stand in this function,
    // as the jump is valid just while the function that called setjmp is still running; calls to
    // libjpeg that may fail therefore belong inside `work`.
    if (setjmp(wayOut_)) return false;
    work();
    return true;
  }

 private:
  jmp_buf wayOut_{};
};

// What cameras say about a picture:
// offset  size
//      0     6  "Exif", 0, 0
//      6     2  "II": what follows has the lowest byte first; "MM": the highest
//     10     4  where the fields begin, counted from offset 6 like all places
// There a number (2) says how many they are. Each has 12 bytes: what it is (2), its type (2), a count (4), and its
// value, or the place of two numbers (4 each) whose quotient it is.
class Exif {
 public:
  explicit Exif(std::string_view marker) {
    if (!marker.starts_with(std::string_view("Exif\0\0", 6))) return;
    // Places are counted from behind "Exif" and its zeros, so the view begins there. With any
    // other marker it stays empty, and each value is then 0. The bytes aren't copied: the marker
    // must outlive this.
    bytes_ = marker.substr(6);
    isBig_ = bytes_.starts_with("MM");
  }

  // Walks through the fields until the number matches. A quotient lies elsewhere: the field holds
  // its place, and 3000 and 10 there give 300. Any other type is taken as a 16-bit number in the
  // field itself. A divisor of 0 gives 0, the same as a missing field.
  double ValueOf(uint16_t field) const {  // 0: it isn't there
    constexpr uint16_t kQuotient = 5;
    const size_t fields = Get<uint32_t>(4);
    for (size_t i = 0; i < Get<uint16_t>(fields); ++i) {
      const size_t at = fields + 2 + 12 * i;
      if (Get<uint16_t>(at) != field) continue;
      if (Get<uint16_t>(at + 2) != kQuotient) return Get<uint16_t>(at + 8);
      const size_t numbers = Get<uint32_t>(at + 8);
      const uint32_t divisor = Get<uint32_t>(numbers + 4);
      return divisor ? double(Get<uint32_t>(numbers)) / divisor : 0;
    }
    return 0;
  }

 private:
  template <Number T>
  T Get(size_t at) const {
    // Each place comes from the file and may point anywhere. Beyond the end all numbers are 0, so
    // a list of fields that lies outside is an empty one.
    if (at + sizeof(T) > bytes_.size()) return 0;
    return isBig_ ? LoadBig<T>(&bytes_[at]) : LoadLittle<T>(&bytes_[at]);
  }

  std::string_view bytes_;
  bool isBig_ = false;
};

// Where libjpeg writes to.
struct Written : jpeg_destination_mgr {
  // libjpeg fills the string by itself: Grow gives it room at the start and whenever the room is
  // used up, and the end cuts off what stayed free. After 65,536 bytes with 60,000 free, 5,536
  // remain.
  Written() : jpeg_destination_mgr() {
    init_destination = Grow;
    // TRUE says that there is room again; FALSE would make libjpeg suspend its work.
    empty_output_buffer = [](j_compress_ptr codec) -> boolean { return Grow(codec), TRUE; };
    term_destination = [](j_compress_ptr codec) {
      std::string& bytes = static_cast<Written*>(codec->dest)->bytes;
      bytes.resize(bytes.size() - codec->dest->free_in_buffer);
    };
  }

  static void Grow(j_compress_ptr codec) {  // when all is full
    std::string& bytes = static_cast<Written*>(codec->dest)->bytes;
    const size_t full = bytes.size();
    try {
      // 65,536 bytes at first, then twice as many each time.
      bytes.resize(std::max<size_t>(2 * full, 1 << 16));
    } catch (const std::bad_alloc&) {  // which must not pass through libjpeg
    }
    // An unchanged size means there was no memory. The jump out waits until the catch block is
    // left, as it would otherwise skip the end of the exception.
    if (bytes.size() == full) codec->err->error_exit(reinterpret_cast<j_common_ptr>(codec));
    // resize may have moved the string, so the pointer is taken anew. Writing goes on behind the
    // old bytes, which were all full.
    codec->dest->next_output_byte = reinterpret_cast<JOCTET*>(&bytes[full]);
    codec->dest->free_in_buffer = bytes.size() - full;
  }

  std::string bytes{};
};

class JPEGFile final : public StoredImage {
 public:
  // Reads as far as the header. `bytes` isn't copied and must stay in place until Read is done.
  // The order counts: the error handlers before initRead, which may already fail, and keepMarkers
  // before readHeader, which would else pass over the Exif marker.
  explicit JPEGFile(std::string_view bytes) {
    constexpr int kExif = JPEG_APP0 + 1;
    codec_.err = &errors_;
    isOpen_ = errors_.Survive([&] {
      jpeg_.initRead(&codec_, JPEG_LIB_VERSION, sizeof codec_);
      jpeg_.readFrom(&codec_, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
      jpeg_.keepMarkers(&codec_, kExif, 0xFFFF);
      jpeg_.readHeader(&codec_, TRUE);
    });
    if (!isOpen_) return;
    info.width = static_cast<int32_t>(codec_.image_width);
    info.height = static_cast<int32_t>(codec_.image_height);
    if (codec_.jpeg_color_space == JCS_GRAYSCALE) info.depth = 8;
    if (codec_.saw_JFIF_marker) SetResolution(codec_.density_unit, codec_.X_density, codec_.Y_density);
    for (const jpeg_marker_struct* marker = codec_.marker_list; marker; marker = marker->next) {
      // The loop sees each marker that was kept. One that isn't Exif yields 0 for the turn and so
      // leaves `orientation` alone.
      const Exif exif({reinterpret_cast<const char*>(marker->data), marker->data_length});
      if (const double turn = exif.ValueOf(0x112); turn >= 1 && turn <= 8) orientation = static_cast<int>(turn);
      // JFIF goes first, and Exif counts if there is no JFIF marker or if its unit is 0, which
      // gives a mere ratio. Exif numbers its units 2 for inches and 3 for centimetres, hence the -
      // 1; a missing unit becomes -1, which SetResolution ignores.
      if (!codec_.saw_JFIF_marker || !codec_.density_unit)
        SetResolution(exif.ValueOf(0x128) - 1, exif.ValueOf(0x11A), exif.ValueOf(0x11B));
    }
  }
  // Runs after a failed start too: codec_ begins as zeros, and libjpeg frees nothing for a record
  // without memory of its own.
  ~JPEGFile() override { jpeg_.closeRead(&codec_); }
  bool isOpen() const { return isOpen_; }

  bool Read(const PixMap& to) override {
    // libjpeg doesn't turn inks into RGB, so they come as they are and are mixed here. Either way
    // a pixel takes 4 bytes and fits into its place in `to`.
    const bool hasInks = codec_.out_color_space == JCS_CMYK;
    if (!hasInks) codec_.out_color_space = kPixels;
    // The outcome is left aside on purpose, as the rows read before a fault are worth keeping.
    // output_scanline tells how many there were, and one is enough for success. codec_ goes
    // through the file once, so this is for a single call.
    errors_.Survive([&] {
      jpeg_.startReading(&codec_);
      while (codec_.output_scanline < codec_.output_height) {
        uint32_t* const row = RowOf(to, static_cast<int32_t>(codec_.output_scanline));
        auto* bytes = reinterpret_cast<JSAMPROW>(row);
        jpeg_.readRows(&codec_, &bytes, 1);
        if (hasInks) MixInks(row);
      }
    });
    return codec_.output_scanline > 0;
  }

 private:
  void SetResolution(double unit, double across, double down) {  // 1: dots an inch, 2: dots a centimetre
    if (unit != 1 && unit != 2) return;
    // 100 dots a centimetre are 254 dots an inch.
    const double perInch = unit == 2 ? 2.54 : 1;
    info.horizontalResolution = ToResolution(across * perInch);
    info.verticalResolution = ToResolution(down * perInch);
  }

  // Four inks, which all programs store as what they leave of the light.
  void MixInks(uint32_t* row) const {
    for (int32_t x = 0; x < info.width; ++x) {
      uint8_t ink[4];
      // Copied first, since the mixed pixel overwrites the same 4 bytes.
      memcpy(ink, &row[x], sizeof ink);
      // What an ink leaves is dimmed by what black leaves: 200 with 128 gives 200 * 128 / 255 =
      // 100. The first three inks stand for red, green and blue in this order.
      auto light = [&](int i) { return uint32_t{ink[i]} * ink[3] / 255; };
      row[x] = light(0) << 16 | light(1) << 8 | light(2);
    }
  }

  const JPEG& jpeg_ = *JPEG::Get();
  Errors errors_;
  jpeg_decompress_struct codec_{};
  bool isOpen_ = false;
};
}  // namespace

bool HasJPEG() { return JPEG::Get(); }

OpenedImage OpenJPEG(std::string_view bytes) {
  // Must come before the file is made, as JPEGFile takes the functions for granted.
  if (!HasJPEG()) return nullptr;
  auto file = std::make_unique<JPEGFile>(bytes);
  return file->isOpen() && IsPossibleSize(file->info.width, file->info.height) ? std::move(file) : nullptr;
}

// Needs HasJPEG() to be true. Gives an empty string if libjpeg gives up or memory runs out.
std::string WriteJPEG(const PixMap& pixels, Resolution resolution) {
  const JPEG& jpeg = *JPEG::Get();
  Errors errors;
  jpeg_compress_struct codec{};
  codec.err = &errors;
  // Owns a string, so it stands outside the work that Survive may leave without running
  // destructors.
  Written written;
  const bool isWritten = errors.Survive([&] {
    jpeg.initWrite(&codec, JPEG_LIB_VERSION, sizeof codec);
    codec.dest = &written;
    codec.image_width = static_cast<JDIMENSION>(WidthOf(pixels));
    codec.image_height = static_cast<JDIMENSION>(HeightOf(pixels));
    codec.input_components = 4;
    codec.in_color_space = kPixels;
    // Derives its settings from in_color_space, which must be set before. It also resets sampling
    // and density, so those are changed afterwards.
    jpeg.setDefaults(&codec);
    jpeg.setQuality(&codec, kQuality, TRUE);
    codec.dct_method = JDCT_FASTEST;
    codec.comp_info[0].h_samp_factor = codec.comp_info[0].v_samp_factor = 1;  // colours as sharp as the light
    codec.density_unit = 1;
    codec.X_density = static_cast<uint16_t>(resolution.horizontal);
    codec.Y_density = static_cast<uint16_t>(resolution.vertical);
    jpeg.startWriting(&codec, TRUE);
    while (codec.next_scanline < codec.image_height) {
      auto* row = reinterpret_cast<JSAMPROW>(RowOf(pixels, static_cast<int32_t>(codec.next_scanline)));
      jpeg.writeRows(&codec, &row, 1);
    }
    jpeg.finishWriting(&codec);
  });
  // Needed after a failure as well, as libjpeg's own memory is freed here.
  jpeg.closeWrite(&codec);
  return isWritten ? std::move(written.bytes) : std::string();
}
}  // namespace qz
