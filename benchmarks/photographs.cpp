// Picture files beside the libraries that know their formats, called directly, and a recorded image beside
// GraphicsMagick.
#define PrimitiveType MagickPrimitiveType  // the library has one, too
#include <magick/api.h>
#undef PrimitiveType
#include <png.h>
#include <tiffio.h>
#include <turbojpeg.h>

#include <cstdio>
#include <fstream>
#include <memory>
#include <string>

#include "bench.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/saving.h"
#include "qzruntime/graphics/runPicture.h"

namespace {
using namespace qz;

constexpr int32_t kWidth = 2000, kHeight = 1500;

// Soft colours and some noise, as cameras see it.
Object NewPhotograph() {
  Object photograph = Object::Adopt(newPicture(kWidth, kHeight, 32));
  const PixMap pixels = GetGWorldPixMap(ImageOf(photograph.get())->World());
  // A fixed start gives the same noise, and so the same photograph, in each run.
  uint32_t noise = 1;
  for (int32_t y = 0; y < kHeight; ++y)
    for (int32_t x = 0; x < kWidth; ++x) {
      noise = noise * 1664525 + 1013904223;
      // The upper three bits give 0 to 7. In a generator of this kind the upper bits vary better
      // than the lower ones.
      const uint32_t grain = noise >> 29;
      // rowBytes counts bytes and baseAddr points to pixels of four. No channel runs into its
      // neighbour: red reaches at most 199 + 7, green 187 + 7 and blue 174 + 7. At x 100, y 80
      // without grain they are 10, 10 and 9.
      pixels.baseAddr[y * (pixels.rowBytes / 4) + x] =
          (uint32_t(x / 10) + grain) << 16 | (uint32_t(y / 8) + grain) << 8 | (uint32_t(x + y) / 20 + grain);
    }
  return photograph;
}

// The stream is a temporary, so the file is closed when the statement ends and can be read at
// once.
void Write(const std::string& path, const std::string& bytes) { std::ofstream(path, std::ios::binary) << bytes; }

template <class Ours, class Theirs>
void Compare(const char* work, Ours ours, const char* peer, Theirs theirs) {
  // Ours is finished before the peer starts. Since both may write to the same path, the peer's
  // file is the one that stays.
  const double first = Measure(ours, 1);
  Report(work, first, peer, Measure(theirs, 1));
}
}  // namespace

void BenchPhotographs() {
  const Object photograph = NewPhotograph();
  const PixMap pixels = GetGWorldPixMap(ImageOf(photograph.get())->World());
  const std::string path = TemporaryFolder() + "/photograph";
  // The room is left uninitialised, so that the peers' times don't include clearing 12 MB. As a
  // temporary it lives until the end of the call it is passed to.
  auto room = [] { return std::make_unique_for_overwrite<uint32_t[]>(size_t{kWidth} * kHeight); };
  const FolderItemRef file = FolderItemImp::NewFromSystemPath(path);
  auto load = [&] { Keep(LoadPicture(*file).get()); };
  // The format is captured by value, because the parameter is gone by the time the returned
  // function runs.
  auto save = [&](ImageFormat format) { return [&, format] { Write(path, WritePicture(photograph.get(), format)); }; };

  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  std::vector<uint8_t> colors;
  // The pixels are read as one run, which relies on rows without gaps between them. Lowest byte
  // first, 0x123456 becomes 56, 34, 12: the order that PNG_FORMAT_BGR names.
  for (size_t i = 0; i < size_t{kWidth} * kHeight; ++i)
    for (int shift : {0, 8, 16}) colors.push_back(static_cast<uint8_t>(pixels.baseAddr[i] >> shift));
  Compare("photograph of 3 megapixels into a PNG", save(ImageFormat::kPNG), "libpng", [&] {
    png.width = kWidth, png.height = kHeight, png.format = PNG_FORMAT_BGR;
    png_image_write_to_file(&png, path.c_str(), 0, colors.data(), 0, nullptr);
  });
  // libpng has just written over the file. Saving again makes both readers start from our PNG.
  save(ImageFormat::kPNG)();
  Compare("the same out of it", load, "libpng", [&] {
    png_image_begin_read_from_file(&png, path.c_str());
    // The first step of reading has put the file's own format here. It is replaced before the
    // second step, so that the pixels come out with four bytes each, as room() has them.
    png.format = PNG_FORMAT_BGRA;
    png_image_finish_read(&png, nullptr, room().get(), 0, nullptr);
  });

  const tjhandle writer = tjInitCompress(), reader = tjInitDecompress();
  Compare("into a JPEG", save(ImageFormat::kJPEG), "libjpeg-turbo", [&] {
    // With a null pointer and no flag against it, the library allocates the buffer itself, and
    // tjFree has to release it.
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    tjCompress2(writer, reinterpret_cast<unsigned char*>(pixels.baseAddr), kWidth, pixels.rowBytes, kHeight, TJPF_BGRX,
                &bytes, &size, TJSAMP_444, 90, 0);
    Write(path, std::string(reinterpret_cast<char*>(bytes), size));
    tjFree(bytes);
  });
  // Both sides read the JPEG that libjpeg-turbo wrote last.
  Compare("out of it", load, "libjpeg-turbo", [&] {
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    tjDecompress2(reader, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(),
                  reinterpret_cast<unsigned char*>(room().get()), kWidth, 0, kHeight, TJPF_BGRX, 0);
  });
  tjDestroy(writer);
  tjDestroy(reader);

  // Only reading is compared here, so the file is written outside of the measurement.
  save(ImageFormat::kTIFF)();
  Compare("out of a TIFF", load, "libtiff", [&] {
    TIFF* const file = TIFFOpen(path.c_str(), "r");
    // The orientation asks for the top row first. Without it, libtiff would deliver the rows from
    // the bottom up.
    TIFFReadRGBAImageOriented(file, kWidth, kHeight, room().get(), ORIENTATION_TOPLEFT, 0);
    TIFFClose(file);
  });

  InitializeMagick(nullptr);
  ExceptionInfo problem;
  GetExceptionInfo(&problem);
  ::ImageInfo* const info = CloneImageInfo(nullptr);
  // The path has no extension, so the prefix tells GraphicsMagick which format to write and read.
  snprintf(info->filename, sizeof info->filename, "pict:%s", path.c_str());
  Image* image = ConstituteImage(kWidth, kHeight, "BGRP", CharPixel, pixels.baseAddr, &problem);
  snprintf(image->filename, sizeof image->filename, "pict:%s", path.c_str());
  // A PICT file begins with a header of 512 bytes before the picture's own data. Zeros fill it
  // here.
  Compare(
      "into a PICT", [&] { Write(path, std::string(512, '\0') + pictureGetPicHandle(photograph.get())); },
      "GraphicsMagick", [&] { WriteImage(info, image); });
  // Unlike load, this asks for World() too, the picture's pixels, since the peer's ReadImage also
  // ends with pixels.
  Compare(
      "out of it", [&] { Keep(LoadPicture(*file)->World()); }, "GraphicsMagick",
      [&] { DestroyImage(ReadImage(info, &problem)); });
  DestroyImage(image);
  DestroyImageInfo(info);
  DestroyExceptionInfo(&problem);
  DestroyMagick();
  std::remove(path.c_str());
}
