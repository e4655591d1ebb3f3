/*
 * Decodes whole sound files through libsndfile, which is looked up when it is first needed, and
 * hands the samples to a SoundWriter, whose bytes are the result. Both ways in, one for bytes in
 * memory and one for an open descriptor, only open a handle; ReadAndClose then pulls 16-bit
 * samples from it piece by piece until the file ends or the writer refuses more. Without the
 * library the result is nothing.
 */
#include <sndfile.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "platform/libraryfunctions.h"
#include "platform/sound/SampledSound.h"

namespace qz {
namespace {
#define QZ_SNDFILE_FUNCTIONS(EACH) \
  EACH(sf_close)                   \
  EACH(sf_command)                 \
  EACH(sf_open_fd)                 \
  EACH(sf_open_virtual)            \
  EACH(sf_readf_short)
QZ_LIBRARY(SoundFiles, QZ_SNDFILE_FUNCTIONS, "libsndfile.so.1")

struct FileInMemory {
  std::string_view bytes;
  sf_count_t at = 0;

  sf_count_t Size() const { return static_cast<sf_count_t>(bytes.size()); }
  sf_count_t Seek(sf_count_t offset, int from) {
    offset += from == SEEK_CUR ? at : from == SEEK_END ? Size() : 0;
    // A target outside the bytes gives -1 and leaves `at` where it was, so `at` stays within 0 and
    // Size(). With 10 bytes, -4 from SEEK_END leads to 6.
    return offset < 0 || offset > Size() ? -1 : at = offset;
  }
  sf_count_t Read(void* to, sf_count_t count) {
    count = std::clamp<sf_count_t>(count, 0, Size() - at);
    memcpy(to, bytes.data() + at, static_cast<size_t>(count));
    at += count;
    return count;
  }
};
FileInMemory& File(void* file) { return *static_cast<FileInMemory*>(file); }

std::optional<std::string> ReadAndClose(const SoundFiles& files, SNDFILE* open, const SF_INFO& info, uint64_t size) {
  if (!open) return {};
  files.sf_command(open, SFC_SET_SCALE_FLOAT_INT_READ, nullptr, SF_TRUE);  // else 1.0 would become 1
  SoundWriter writer(size);
  writer.Begin(info.channels, info.samplerate);
  writer.Expect(static_cast<uint64_t>(std::max<sf_count_t>(info.frames, 0)));
  // libsndfile knows no more channels.
  const int channels = std::clamp(info.channels, 1, 1024), frames = 4096 / channels;
  int16_t piece[4096];
  bool isTooMuch = false;
  // A piece that isn't full is the last one. With 3 channels a piece has 1365 frames, thus 4095
  // samples, which fit into the array.
  for (sf_count_t got = frames; got == frames && !isTooMuch;) {
    got = std::max<sf_count_t>(files.sf_readf_short(open, piece, frames), 0);
    isTooMuch = !writer.Add({piece, static_cast<size_t>(got * channels)});
  }
  files.sf_close(open);
  std::string made = writer.Finish();
  // Nothing decoded means that it was no sound. When the writer had enough, there is a result even
  // if it is empty.
  return made.empty() && !isTooMuch ? std::nullopt : std::optional(std::move(made));
}
}  // namespace

std::optional<std::string> ReadSoundFile(std::string_view bytes) {
  const SoundFiles* files = SoundFiles::Get();
  if (!files || bytes.empty()) return {};
  SF_VIRTUAL_IO io = {.get_filelen = [](void* file) { return File(file).Size(); },
                      .seek = [](sf_count_t offset, int from, void* file) { return File(file).Seek(offset, from); },
                      .read = [](void* to, sf_count_t count, void* file) { return File(file).Read(to, count); },
                      .write = [](const void*, sf_count_t, void*) -> sf_count_t { return 0; },
                      .tell = [](void* file) { return File(file).at; }};
  // The handle keeps a pointer to this, which is fine because ReadAndClose closes it before
  // returning.
  FileInMemory file{bytes};
  SF_INFO info = {};
  return ReadAndClose(*files, files->sf_open_virtual(&io, SFM_READ, &info, &file), info, bytes.size());
}

std::optional<std::string> ReadSoundFile(int descriptor) {
  const SoundFiles* files = SoundFiles::Get();
  SF_INFO info = {};
  struct stat file;
  if (!files || fstat(descriptor, &file) != 0) return {};
  // With false, sf_close leaves the descriptor open: it still belongs to the caller.
  return ReadAndClose(*files, files->sf_open_fd(descriptor, SFM_READ, &info, false), info,
                      static_cast<uint64_t>(file.st_size));
}
}  // namespace qz
